// Tables that translate numbers: a device's return codes into statuses, one library's statuses into another's,
// statuses into texts. Rows are written the way manuals print them, `{0xBFFC0D13, "Parameter out of range."}`.
#pragma once

#include "platform/status.h"

#include <concepts>
#include <optional>
#include <ranges>
#include <type_traits>

namespace platform {

template <typename Meaning>
struct CodeRow {
    template <std::integral Code, typename Written>
    constexpr CodeRow(Code code, Written meaning)
        : code(static_cast<std::int32_t>(code)), meaning(static_cast<Meaning>(meaning)) {}

    std::int32_t code;
    Meaning meaning;
};

using CodeStatus = CodeRow<Status>;
using StatusText = CodeRow<const char*>;

/// What the first row with this code says: `lookUp(kTexts, status).value_or("Unknown status")`. To search from the
/// end, give `table | std::views::reverse`.
template <std::ranges::range Table>
constexpr auto lookUp(Table&& table, std::int32_t code) {
    using Meaning = decltype(std::ranges::range_value_t<Table>::meaning);
    for (const auto& row : table)
        if (row.code == code) return std::optional<Meaning>(row.meaning);
    return std::optional<Meaning>();
}

} // namespace platform
