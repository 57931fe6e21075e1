// Sessions for the tests of the function interface: one without instruments, and one on a bench.
#pragma once

#include "tests/support/bench.h"
#include "tests/support/environment.h"
#include "tests/support/expect_status.h"
#include "tkr7300.h"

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
        prepareInstallation();
        ASSERT_STATUS(tkr7300_init(static_cast<std::int16_t>(resources.size()), resources.data(), statuses, &session),
                      0);
        ASSERT_STATUS(tkr7300_driveCheckMode(session, 0, 1), 0);
    }

    /// Mounts a head that reaches all tracks, and puts it on track 1000 with currents that write and read.
    void driveOn() {
        const double* hga = kBenchHga;
        ASSERT_STATUS(tkr7300_hgaDimension(session, hga[0], hga[1], hga[2], hga[3], hga[4]), 0);
        ASSERT_STATUS(tkr7300_hgaCassette(session, kBenchCassette), 0);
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
