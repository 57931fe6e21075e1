// An open core for a test, and short ways to ask it and to see it fail.
#pragma once

#include "core/errors/error_info.h"
#include "core/interface/core.h"
#include "tests/support/environment.h"
#include "tests/support/expect_status.h"

#include <cstdint>
#include <memory>
#include <string>
#include <tuple>
#include <type_traits>
#include <vector>

#define EXPECT_FAILS(call, status) EXPECT_STATUS(test::statusThrownBy([&] { call; }), status)
#define EXPECT_INVALID(call) EXPECT_FAILS(call, 0x80001003)

namespace test {

using Core = core::ITkr7300Core;

/// Closes the core when it goes.
class OpenCore {
public:
    explicit OpenCore(const std::vector<const char*>& resources = {}) : statuses(resources.size(), -1) {
        Core* opened = nullptr;
        status =
            tkr7300core_init(static_cast<std::int16_t>(resources.size()), resources.data(), statuses.data(), &opened);
        core_.reset(opened);
    }
    ~OpenCore() {
        if (core_) {
            EXPECT_FAILS(core_->close(statuses.data()), 0);
        }
    }

    Core* operator->() const { return core_.get(); }
    Core& operator*() const { return *core_; }

    /// What an operation gives through its last parameter: `ask(&Core::precompDelayQ, 2)`.
    template <typename Result, typename... Parameters, typename... Arguments>
    auto ask(Result (Core::*operation)(Parameters...), Arguments... arguments) const {
        using Last = std::tuple_element_t<sizeof...(Arguments), std::tuple<Parameters...>>;
        if constexpr (std::is_same_v<Last, char*>) {
            char text[2048] = "?";
            (*core_.*operation)(arguments..., text);
            return std::string(text);
        } else {
            std::remove_pointer_t<Last> answer = 77;
            (*core_.*operation)(arguments..., &answer);
            return answer;
        }
    }

    std::int32_t status = 0;
    std::vector<std::int32_t> statuses;

private:
    std::unique_ptr<Core> core_;
};

/// The error that a call throws; code 0 if none.
template <typename Call>
core::CTestErrorInfo errorOf(Call call) {
    try {
        call();
    } catch (const core::CTestErrorInfo& error) {
        return error;
    }
    return {};
}

class WithoutInstruments : public testing::Test {
protected:
    void SetUp() override { ASSERT_STATUS(system.status, 0); }

    Environment environment;
    OpenCore system;
};

} // namespace test
