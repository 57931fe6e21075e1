// A session on the built-in bench whose head can be made to drift, with a read channel that is ready to count.
#pragma once

#include "rig/signal/signal_model.h"
#include "rig/signal/trigger_lines.h"
#include "tests/capi/measuring.h"

#include <algorithm>

namespace test {

inline constexpr double kMicrometre = 1e-6;

class ChannelBench : public MeasuringSession {
protected:
    static constexpr std::int16_t kOwnData = 31, kOtherData = 32;

    /// The bench with the older read channel in place of the newer.
    void openOlder() {
        std::vector<const char*> resources = kWholeBench;
        std::ranges::replace_if(
            resources, [](std::string_view name) { return name == kReadChannel; }, kOlderReadChannel);
        rig::signalModel().reset();
        open(resources);
        driveOn();
    }

    /// A measurement reads a thousand million bits and logs nothing, and the neighbours have data of their own.
    void prepareChannel() const {
        ASSERT_STATUS(tkr7300_BER_sectorCount(session, 4), 0);
        ASSERT_STATUS(tkr7300_BER_sectorFormat(session, 100, 4096), 0);
        ASSERT_STATUS(tkr7300_BER_berDataLoggingMode(session, 0, 2), 0);
        ASSERT_STATUS(tkr7300_BER_berMeasByteCount(session, 1.25e8), 0);
        ASSERT_STATUS(tkr7300_BER_userPattern(session, kOwnData, 0, 16, "B2E4"), 0);
        ASSERT_STATUS(tkr7300_BER_userPattern(session, kOtherData, 0, 8, "D1"), 0);
        ASSERT_STATUS(tkr7300_BER_selectPattern(session, kOwnData), 0);
    }

    /// The spinstand creeps, so that the head is at this much higher a track offset than the system believes.
    static void drift(double metres) { rig::signalModel().moveHeadRadius(-metres); }
    /// The same with each trigger of the head interface, for as long as the result lives.
    static rig::TriggerInput creep(double metresATrigger) {
        return {kParametric, rig::TriggerInput::Role::reader, [=](const rig::Trigger&) {
                    drift(metresATrigger);
                    return platform::Clock::duration{};
                }};
    }
};

} // namespace test
