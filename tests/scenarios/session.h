// The one session of a scenario's run, and steps that are calls on it.
#pragma once

#include "tests/support/bench.h"
#include "tests/support/expect_status.h"
#include "tests/support/fail_then_go_on.h"
#include "tkr7300.h"

/// `STEP(track, 1000)` is `tkr7300_track(session, 1000)`.
#define STEP(function, ...)                                                                                            \
    (test::Step{#function "(" #__VA_ARGS__ ")",                                                                        \
                [=] { return tkr7300_##function(test::session __VA_OPT__(, ) __VA_ARGS__); }})

namespace test {

inline std::uint32_t session = 0;
inline std::int32_t statuses[tkr7300_MAX_RESOURCES];

/// Without the drive check.
inline void openSession(const std::vector<const char*>& resources) {
    prepareInstallation();
    ASSERT_STATUS(tkr7300_init(static_cast<std::int16_t>(resources.size()), resources.data(), statuses, &session), 0);
    ASSERT_STATUS(tkr7300_driveCheckMode(session, 0, 1), 0);
}

inline void closeSession() { tkr7300_close(session, statuses); }

/// Describes a head that reaches all tracks.
inline std::int32_t mountHead() {
    const double* hga = kBenchHga;
    const std::int32_t status = tkr7300_hgaDimension(session, hga[0], hga[1], hga[2], hga[3], hga[4]);
    return status != 0 ? status : tkr7300_hgaCassette(session, kBenchCassette);
}

/// Puts that head on track 1000, with currents that write, erase and read.
inline void driveOn() {
    ASSERT_STATUS(mountHead(), 0);
    ASSERT_STATUS(tkr7300_driveState(session, 1), 0);
    ASSERT_STATUS(tkr7300_track(session, 1000), 0);
    ASSERT_STATUS(tkr7300_writeCurrent(session, 0.02), 0);
    ASSERT_STATUS(tkr7300_eraseCurrent(session, 0.02), 0);
    ASSERT_STATUS(tkr7300_senseCurrent(session, 0.005), 0);
}

} // namespace test
