// How the definition files of all module drivers are read: what must be there, and the forms of numbers. What is
// missing is thrown as platform::xml::Error.
#pragma once

#include "platform/xml.h"

#include <clocale>
#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <string>
#include <string_view>

namespace modules {

/// The first child of that name.
inline platform::xml::Element need(platform::xml::Element parent, std::string_view name) {
    const platform::xml::Element child = parent.child(name);
    if (!child) throw platform::xml::Error(std::string(parent.name()) + " has no " + std::string(name));
    return child;
}

inline std::string textOf(platform::xml::Element element, const char* attribute) {
    const auto text = element.attribute(attribute);
    if (!text) throw platform::xml::Error(std::string(element.name()) + " has no attribute " + attribute);
    return *text;
}

/// Hexadecimal when "0x" stands in the text, decimal otherwise. Text without a number is 0.
inline std::int32_t numberOf(platform::xml::Element element, const char* attribute) {
    const std::string text = textOf(element, attribute);
    const bool isHex = text.find("0x") != text.npos || text.find("0X") != text.npos;
    return static_cast<std::int32_t>(std::strtoll(text.c_str(), nullptr, isHex ? 16 : 10));
}

/// Decimal, with a point whatever the program's locale, up to the first other character. Text without a number is 0.
inline float realOf(platform::xml::Element element, const char* attribute) {
    static const locale_t plain = newlocale(LC_ALL_MASK, "C", nullptr);
    const std::string text = textOf(element, attribute);
    const std::string decimal = text.substr(0, text.find_first_not_of(" \t\n\r+-.0123456789eE"));
    const float value = strtof_l(decimal.c_str(), nullptr, plain);
    if (!std::isfinite(value)) throw platform::xml::Error(std::string(attribute) + " is too large");
    return value;
}

} // namespace modules
