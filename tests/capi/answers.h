// What a query of any form answers, as one list of numbers: that of a session, or that of an instrument's driver.
#pragma once

#include "tests/support/expect_status.h"
#include "tkr7300.h"

#include <cstdint>
#include <tuple>
#include <type_traits>
#include <utility>
#include <vector>

namespace test {

using Values = std::vector<double>;

/// The `keys` are the query's inputs. Each output behind them has room for `size` values, which are 0 at first.
template <typename... Parameters, typename... Keys>
Values answersOf(std::int32_t (*query)(std::uint32_t, Parameters...), std::uint32_t session, std::size_t size = 1,
                 Keys... keys) {
    return [&]<std::size_t... index>(std::index_sequence<index...>) {
        using All = std::tuple<std::vector<std::remove_pointer_t<Parameters>>...>;
        auto outputs = std::make_tuple(std::tuple_element_t<sizeof...(Keys) + index, All>(size)...);
        EXPECT_STATUS(query(session, keys..., std::get<index>(outputs).data()...), 0);
        Values values;
        (values.insert(values.end(), std::get<index>(outputs).begin(), std::get<index>(outputs).end()), ...);
        return values;
    }
    (std::make_index_sequence<sizeof...(Parameters) - sizeof...(Keys)>());
}

/// For asking the driver of one of the session's instruments, past the core.
inline std::uint32_t driverOf(std::uint32_t session, std::int16_t module) {
    return static_cast<std::uint32_t>(answersOf(tkr7300_instrSession_Q, session, 1, module).front());
}

} // namespace test
