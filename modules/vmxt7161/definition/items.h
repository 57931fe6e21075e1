// Where the value of a field stands in a definition file, and how it is read there. The field tables of blocks.cpp are
// made of these. A `path` leads from the element in hand through its children, "PowerSupply/VoltPos"; an empty one
// names that element itself. What is missing or wrong is thrown as platform::xml::Error.
#pragma once

#include "modules/vmxt7161/definition/blocks.h"
#include "platform/xml.h"

#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

namespace modules::k7161::items {

using platform::xml::Element;

template <typename Value>
using Item = std::function<Value(Element)>;

Element at(Element element, std::string_view path);

struct Keyword {
    std::string_view text;
    std::int32_t code;
};
using Keywords = std::span<const Keyword>;

inline constexpr Keyword kClockSpeeds[] = {{"10MHz", 0}, {"5MHz", 1}, {"2.5MHz", 2}, {"1.25MHz", 3}, {"625kHz", 4}};
inline constexpr Keyword kLevels[] = {{"Low", 0}, {"High", 1}};
inline constexpr Keyword kBitOrders[] = {{"MSBtoLSB", 0}, {"LSBtoMSB", 1}};
inline constexpr Keyword kStimulusModeNames[] = {{"CurrentMode", 0}, {"VoltageMode", 1}, {"PowerMode", 2}};
inline constexpr Keyword kDataTypes[] = {{"Standard1", 1}};
inline constexpr Keyword kDataVersions[] = {{"1.0", 1}};
inline constexpr std::int32_t kNoMode = -1, kUnknownMode = -2;

Item<std::int32_t> integer(const char* path, const char* attribute);
Item<float> real(const char* path, const char* attribute);
/// Cut to kLongestName.
Item<std::string> name(const char* path, const char* attribute);
/// A text that is none of the keywords reads as `otherwise`; without that it is wrong.
Item<std::int32_t> keyword(const char* path, const char* attribute, Keywords keywords,
                           std::optional<std::int32_t> otherwise = {});

/// For an item in a child element that may be left out.
template <typename Value>
Item<Value> optionalIn(const char* child, Item<Value> item, std::type_identity_t<Value> without) {
    return [=](Element element) { return element.child(child) ? item(element.child(child)) : without; };
}

// Items of the IC block and the control block
CtrlLineNames ctrlLineNames(Element block);
Item<RoleMap> roleMap(const char* role);
Item<ModeList> modeList(const char* path, const char* entry, Keywords modes);
Item<std::array<std::int32_t, 5>> linePatterns(const char* path);
/// The two sets of all bit items of one name below "SerCtrlBits".
Item<std::int32_t> enabledBits(const char* name);
Item<std::int32_t> highBits(const char* name);
Item<CommandSequence> commandSequence(const char* path);

// Items of the calibration block
CalSegments calSegments(Element line);
GainTable gainTable(Element block);

/// The first `most` children of that name; later ones are not looked at.
std::vector<Element> firstChildren(Element parent, std::string_view name, std::size_t most);

} // namespace modules::k7161::items
