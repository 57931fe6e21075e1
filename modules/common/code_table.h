// Tables that translate numbers, searched from the top: return codes of a module's processor into statuses,
// statuses into texts.
#pragma once

#include "platform/status.h"

#include <cstdint>
#include <span>
#include <string_view>

namespace modules {

struct ReturnCode {
    constexpr ReturnCode(std::int16_t code, std::uint32_t status) : code(code), status(platform::status(status)) {}
    std::int16_t code;
    platform::Status status;
};

struct StatusText {
    constexpr StatusText(std::uint32_t status, std::string_view text) : status(platform::status(status)), text(text) {}
    platform::Status status;
    std::string_view text;
};

/// What a module's processor means by a return code. Codes that the table does not hold are `other`.
struct ReturnCodes {
    std::span<const ReturnCode> table;
    platform::Status other;

    constexpr platform::Status status(std::int16_t code) const {
        if (code == 0) return 0;
        for (const ReturnCode& row : table)
            if (row.code == code) return row.status;
        return other;
    }
};

/// Empty when the table has no text for the status.
constexpr std::string_view textOf(std::span<const StatusText> table, platform::Status status) {
    for (const StatusText& row : table)
        if (row.status == status) return row.text;
    return {};
}

} // namespace modules
