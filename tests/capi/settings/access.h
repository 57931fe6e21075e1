// Setters and queries of any form as functions over a list of numbers, so that they can stand in one table.
#pragma once

#include "tests/capi/answers.h"

#include <functional>

namespace test {

/// A setter and its query, over a list of numbers.
struct Access {
    const char* name;
    std::function<std::int32_t(std::uint32_t, const Values&)> set;
    std::function<Values(std::uint32_t)> get;
};

/// The `keys` stand before the values in both calls: a line, an element.
template <typename... Types>
Access accessTo(const char* name, auto set, auto get, auto... keys) {
    const auto setAll = [=](std::uint32_t session, const Values& values) {
        auto next = values.begin();
        return std::apply([&](Types... each) { return set(session, keys..., each...); },
                          std::tuple<Types...>{static_cast<Types>(*next++)...});
    };
    return {name, setAll, [=](std::uint32_t session) { return answersOf(get, session, 1, keys...); }};
}
template <typename... Types>
Access plain(const char* name, std::int32_t (*set)(std::uint32_t, Types...), auto get) {
    return accessTo<Types...>(name, set, get);
}
#define PLAIN(name) plain(#name, tkr7300_##name, tkr7300_##name##_Q)
#define KEYED(name, Type, key) accessTo<Type>(#name " " #key, tkr7300_##name, tkr7300_##name##_Q, key)

} // namespace test
