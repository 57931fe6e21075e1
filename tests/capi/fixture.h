// Sessions for the tests of the function interface: one without instruments, and one on a bench.
#pragma once

#include "tests/support/environment.h"
#include "tests/support/expect_status.h"
#include "tkr7300.h"
#include "vmxt7300util.h"

#include <gmock/gmock.h>

#include <cstdint>
#include <string>
#include <tuple>
#include <vector>

/// The call fails, and the session's next error has this status and description.
#define EXPECT_ERROR(call, status, description)                                                                        \
    do {                                                                                                               \
        dropErrors();                                                                                                  \
        EXPECT_STATUS(call, status);                                                                                   \
        EXPECT_THAT(nextError().text, testing::StartsWith(test::messageOf(status) + description + " @ ")) << #call;    \
    } while (false)

namespace test {

inline std::string messageOf(std::uint32_t status) {
    char text[tkr7300_TEXT_SIZE];
    tkr7300_error_message(0, static_cast<std::int32_t>(status), text);
    return text;
}

/// The ten instruments of the built-in bench that open together.
inline const std::vector<const char*> kWholeBench = {"VXI0::1::INSTR",   "VXI0::2::INSTR",   "VXI0::3::INSTR",
                                                     "VXI0::4::INSTR",   "VXI0::5::INSTR",   "VXI0::6::INSTR",
                                                     "GPIB0::18::INSTR", "GPIB0::19::INSTR", "ASRL1::INSTR"};

/// Opens nothing by itself.
class SessionTest : public testing::Test {
protected:
    struct Error {
        std::uint32_t code;
        std::string text;
    };

    ~SessionTest() override { tkr7300_close(session, statuses); }

    /// The drive check is switched off, so that the errors and the traffic are the test's own.
    void open(const std::vector<const char*>& resources = {}) {
        ASSERT_EQ(vmxt7300util_setCableCoef(0), 0);
        ASSERT_STATUS(tkr7300_init(static_cast<std::int16_t>(resources.size()), resources.data(), statuses, &session),
                      0);
        ASSERT_STATUS(tkr7300_driveCheckMode(session, 0, 1), 0);
    }

    /// Mounts a head that reaches all tracks, and puts it on track 1000 with currents that write and read.
    void driveOn() {
        ASSERT_STATUS(tkr7300_hgaDimension(session, 0.06, 0.001, 0.002, 0, 0.005), 0);
        ASSERT_STATUS(tkr7300_hgaCassette(session, "K7846_88137"), 0);
        ASSERT_STATUS(tkr7300_driveState(session, 1), 0) << nextError().text;
        ASSERT_STATUS(tkr7300_track(session, 1000), 0);
        ASSERT_STATUS(tkr7300_writeCurrent(session, 0.02), 0);
        ASSERT_STATUS(tkr7300_eraseCurrent(session, 0.02), 0);
        ASSERT_STATUS(tkr7300_senseCurrent(session, 0.005), 0);
    }

    Error nextError() const {
        std::int32_t code = 0;
        char text[tkr7300_TEXT_SIZE] = "";
        EXPECT_STATUS(tkr7300_error_query(session, &code, text), 0);
        return {static_cast<std::uint32_t>(code), text};
    }
    void dropErrors() const {
        while (nextError().code != 0) {
        }
    }

    /// What a query answers: one value, or a tuple of several.
    template <typename... Values>
    auto read(std::int32_t (*query)(std::uint32_t, Values*...)) const {
        std::tuple<Values...> values{};
        EXPECT_STATUS(std::apply([&](Values&... each) { return query(session, &each...); }, values), 0);
        if constexpr (sizeof...(Values) == 1)
            return std::get<0>(values);
        else
            return values;
    }

    Environment environment;
    std::uint32_t session = 0;
    std::int32_t statuses[tkr7300_MAX_RESOURCES] = {};
};

class BareSession : public SessionTest {
protected:
    void SetUp() override { open(); }
};

class BenchSession : public SessionTest {
protected:
    void SetUp() override { open(kWholeBench); }
};

} // namespace test
