#include "platform/visa/resource_name.h"

#include "platform/text.h"

#include <charconv>

namespace platform::visa {

namespace {

struct BusRow {
    std::string_view prefix;
    ResourceName::Bus bus;
    int highestAddress; // -1: the board number is the whole address
};

constexpr BusRow kBuses[] = {
    {"VXI", ResourceName::Bus::vxi, 255},
    {"GPIB", ResourceName::Bus::gpib, 30},
    {"ASRL", ResourceName::Bus::serial, -1},
};

constexpr int kHighestBoard = 9999;

/// Takes a number off the front of `text`; nothing but its digits.
std::optional<std::uint16_t> takeNumber(std::string_view& text, int highest) {
    unsigned value = 0;
    auto [end, failure] = std::from_chars(text.data(), text.data() + text.size(), value);
    if (failure != std::errc() || value > static_cast<unsigned>(highest)) return std::nullopt;
    text.remove_prefix(static_cast<std::size_t>(end - text.data()));
    return static_cast<std::uint16_t>(value);
}

bool takeText(std::string_view& text, std::string_view expected) {
    if (!equalNoCase(text.substr(0, expected.size()), expected)) return false;
    text.remove_prefix(expected.size());
    return true;
}

} // namespace

std::optional<ResourceName> ResourceName::parse(std::string_view name) {
    for (const BusRow& row : kBuses) {
        std::string_view rest = name;
        if (!takeText(rest, row.prefix)) continue;
        const bool hasAddress = row.highestAddress >= 0;
        auto board = takeNumber(rest, kHighestBoard);
        if (!board && hasAddress && rest.starts_with("::")) board = 0;
        if (!board) return std::nullopt;

        ResourceName result{row.bus, *board, 0, std::string(row.prefix) + std::to_string(*board)};
        if (hasAddress) {
            auto address = takeText(rest, "::") ? takeNumber(rest, row.highestAddress) : std::nullopt;
            if (!address) return std::nullopt;
            result.address = *address;
            result.text += "::" + std::to_string(*address);
        }
        result.text += "::INSTR";
        if (!rest.empty() && !equalNoCase(rest, "::INSTR")) return std::nullopt;
        return result;
    }
    return std::nullopt;
}

} // namespace platform::visa
