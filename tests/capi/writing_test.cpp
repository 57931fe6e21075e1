// Writing, erasing and the immediate trigger, by what they leave on the simulated disk and lines.
#include "rig/instrument.h"
#include "rig/signal/trigger_lines.h"
#include "tests/capi/measuring.h"
#include "tests/modules/traffic.h"

#include <mutex>
#include <thread>
#include <utility>

namespace test {
namespace {

using testing::ElementsAre;

class CapiWriting : public MeasuringSession {
protected:
    /// '#' for each offset with a track, '.' for each without.
    std::string tracksAt(std::initializer_list<double> micrometres) const {
        std::string picture;
        for (double offset : micrometres) {
            const double volts = taaAt(offset * 1e-6);
            picture += volts > 0.8 * kTrackVolts ? '#' : volts < kBlankVolts ? '.' : '?';
        }
        return picture;
    }
    void writeAt(std::initializer_list<double> micrometres) const {
        for (double offset : micrometres)
            ASSERT_STATUS(tkr7300_write(session, offset * 1e-6), 0) << nextError().text;
    }
    void goTo(double radius) const {
        ASSERT_STATUS(tkr7300_headPosition(session, radius, std::get<1>(read(tkr7300_headPosition_Q))), 0);
    }
};

TEST_F(CapiWriting, EachWriteAndEraseActsAtItsOffsetAndEndsTheLastResults) {
    writeAt({-6, 2, 6});
    ASSERT_STATUS(tkr7300_writeMultiple(session, -2e-6, 3), 0);
    ASSERT_STATUS(tkr7300_eraseWrite(session, 4e-6), 0);
    EXPECT_EQ(tracksAt({-6, -4, -2, 0, 2, 4, 6}), "#.#.###");

    ASSERT_STATUS(tkr7300_erase(session, 2e-6), 0);
    double unused = 0;
    EXPECT_ERROR(tkr7300_trackProfileData_Q(session, 1, 1, &unused), 0x80001005, "");
    ASSERT_STATUS(tkr7300_eraseMultiple(session, -6e-6, 2), 0);
    ASSERT_STATUS(tkr7300_writeCurrent(session, 0), 0);
    ASSERT_STATUS(tkr7300_eraseWrite(session, 6e-6), 0);
    EXPECT_EQ(tracksAt({-6, -4, -2, 0, 2, 4, 6}), "..#..#.");
}

TEST_F(CapiWriting, ABandIsErasedFromEndToEnd) {
    writeAt({-3, -2, -1, 0, 1, 2, 3, 4});
    ASSERT_STATUS(tkr7300_eraseBand(session, 1e-6, 0.45e-6), 0); // no whole number of pitches
    EXPECT_EQ(tracksAt({-3, -2, -1, 0, 1, 2, 3, 4}), "##...###");

    std::int32_t handle = 0;
    ASSERT_STATUS(tkr7300_setupEraseBandEx(session, 4e-6, -2e-6, 2e-6, &handle), 0);
    EXPECT_EQ(tracksAt({4}), "#");
    ASSERT_STATUS(tkr7300_measure(session, handle), 0);
    EXPECT_EQ(tracksAt({-3, -2, 2, 3, 4}), "#..#.");

    writeAt({0});
    ASSERT_STATUS(tkr7300_eraseBand(session, 0, 5e-8), 0);
    EXPECT_EQ(tracksAt({-3, 0, 3}), "#.#");
    ASSERT_STATUS(tkr7300_eraseBand(session, 6e-6, 5e-8), 0);
    EXPECT_EQ(tracksAt({-3, 3}), "..");
}

TEST_F(CapiWriting, ArgumentsAreRefusedByName) {
    std::int32_t handle = 0;
    EXPECT_ERROR(tkr7300_write(session, 6.01e-6), 0x80001003, "offset");
    EXPECT_ERROR(tkr7300_erase(session, NAN), 0x80001003, "offset");
    EXPECT_ERROR(tkr7300_writeMultiple(session, 0, 0), 0x80001003, "counts");
    EXPECT_ERROR(tkr7300_eraseMultiple(session, 0, 1000001), 0x80001003, "counts");
    EXPECT_STATUS(tkr7300_setupWriteMultiple(session, 0, 1000000, &handle), 0);
    EXPECT_ERROR(tkr7300_eraseBand(session, 6.1e-6, 4e-8), 0x80001003, "pitch");
    EXPECT_ERROR(tkr7300_eraseBand(session, 6.1e-6, 5e-8), 0x80001003, "range");
    EXPECT_ERROR(tkr7300_eraseBand(session, -1e-6, 5e-8), 0x80001003, "range");
    EXPECT_ERROR(tkr7300_eraseBandEx(session, -7e-6, 7e-6, 0), 0x80001003, "offsStart");
    EXPECT_ERROR(tkr7300_eraseBandEx(session, 0, 7e-6, 1e-6), 0x80001003, "offsStop");
    EXPECT_ERROR(tkr7300_eraseWideBand(session, 0.048, 1e-6), 0x80001003, "range");
    EXPECT_ERROR(tkr7300_eraseWideBand2(session, 0.01, 4e-8), 0x80001003, "pitch");
    EXPECT_ERROR(tkr7300_writeBurst(session, 129, 0), 0x80001003, "segment");
    EXPECT_ERROR(tkr7300_writeBurst(session, 128, 1e-5), 0x80001003, "offset");
    EXPECT_ERROR(tkr7300_triggerImmediate(session, 10, 0, 0), 0x80001003, "trigPort");
    EXPECT_ERROR(tkr7300_triggerImmediate(session, 8, -1e-9, 1e-6), 0x80001003, "delay");
    EXPECT_ERROR(tkr7300_triggerImmediate(session, 9, 0, 9e-7), 0x80001003, "aperture");
    EXPECT_ERROR(tkr7300_triggerImmediate(session, 9, 0.01, 0.001), 0x80001003, "delay+aperture");

    ASSERT_STATUS(tkr7300_driveState(session, 0), 0);
    EXPECT_STATUS(tkr7300_write(session, 1), 0x80001009);
    EXPECT_STATUS(tkr7300_setupEraseBand(session, 1e-6, 1e-6, &handle), 0);
}

TEST_F(CapiWriting, AWideEraseLeavesNothingInItsBandAndEndsWhereItBegan) {
    const double home = std::get<0>(read(tkr7300_headPosition_Q));
    for (double stop : {-15e-6, -5e-6, 5e-6, 15e-6}) {
        goTo(home + stop);
        writeAt({-4, -3, -2, -1, 0, 1, 2, 3, 4, 5});
    }
    ASSERT_STATUS(tkr7300_track(session, 1000), 0);
    ASSERT_STATUS(tkr7300_eraseWideBand(session, 33e-6, 0.3e-6), 0) << nextError().text;
    EXPECT_EQ(read(tkr7300_track_Q), 1000);

    std::string picture;
    for (double stop : {-15e-6, -5e-6, 5e-6, 15e-6}) {
        goTo(home + stop);
        picture += tracksAt({5, 4, 3, 2, 1, 0, -1, -2, -3, -4});
    }
    EXPECT_THAT(picture, testing::MatchesRegex("###[#?]\\.{33}[#?]##"));
}

TEST_F(CapiWriting, AWideEraseTakesTheHeadNoFurtherThanTheDataAreaGoes) {
    const double home = std::get<0>(read(tkr7300_headPosition_Q));
    ASSERT_STATUS(tkr7300_driveState(session, 0), 0);
    ASSERT_STATUS(tkr7300_dataArea(session, home - 8e-6, 25, 1e-6), 0);
    ASSERT_STATUS(tkr7300_driveState(session, 1), 0) << nextError().text;
    const double stops[] = {-17e-6, -12e-6, 0, 20e-6, 25e-6};
    for (double stop : stops) {
        goTo(home + stop);
        writeAt({0});
    }
    goTo(home);
    ASSERT_STATUS(tkr7300_eraseWideBand(session, 80e-6, 0.3e-6), 0) << nextError().text;
    EXPECT_NEAR(std::get<0>(read(tkr7300_headPosition_Q)), home, 1e-7);

    std::string picture;
    for (double stop : stops) {
        goTo(home + stop);
        picture += tracksAt({0});
    }
    EXPECT_EQ(picture, "#...#") << "from each edge the fine positioner reaches 6 um further";
}

TEST_F(CapiWriting, AnAbortedWideEraseBringsTheHeadBack) {
    ASSERT_STATUS(tkr7300_executionMode(session, 0), 0);
    ASSERT_STATUS(tkr7300_eraseWideBand2(session, 0.0475, 5e-8), 0) << nextError().text;
    EXPECT_EQ(read(tkr7300_executeState_Q), 1);
    ASSERT_STATUS(tkr7300_abort(session), 0);
    EXPECT_STATUS(read(tkr7300_lastMeasureState_Q), 0xBFFF0030);
    EXPECT_EQ(read(tkr7300_track_Q), 1000);
}

TEST_F(CapiWriting, ABurstHasItsTransitionsInItsPartOfTheGate) {
    const auto levelAfterBurst = [&](double start, double length) {
        EXPECT_STATUS(tkr7300_burstPatternConfig(session, start, length), 0);
        EXPECT_STATUS(tkr7300_writeBurst(session, 64, 1e-6), 0) << nextError().text;
        EXPECT_STATUS(tkr7300_measureNarrowBandTaa(session, 2, 1), 0);
        return read(tkr7300_narrowBandTaa_Q);
    };
    ASSERT_STATUS(tkr7300_readTrackOffset(session, 1e-6), 0);
    ASSERT_STATUS(tkr7300_burstFrequencyConfig(session, 2e8), 0);
    ASSERT_STATUS(tkr7300_burstGateConfig(session, 1e-5, 2e-5), 0);
    ASSERT_STATUS(tkr7300_narrowBandTaaFrequencyMode(session, 1), 0);
    ASSERT_STATUS(tkr7300_narrowBandTaaFrequency(session, 1e8), 0);
    const double filled = levelAfterBurst(0, 0);
    EXPECT_GT(filled, 1e-5);
    EXPECT_THAT(levelAfterBurst(1e-6, 5e-6) / filled, near(0.25, 0.03));
    EXPECT_THAT(levelAfterBurst(1e-5, 5e-5) / filled, near(0.5, 0.03)) << "the gate cuts it off";
}

TEST_F(CapiWriting, AFreeRunGoesOnUntilItIsAborted) {
    ASSERT_EQ(tracksAt({0}), ".");
    const double blank = rig::signalModel().readAmplitudeVolts();
    ASSERT_STATUS(tkr7300_initiateFreeRunWrite(session), 0);
    while (rig::signalModel().readAmplitudeVolts() < 10 * blank) // the data generator writes on a thread of its own
        std::this_thread::yield();
    EXPECT_STATUS(tkr7300_wai(session, 0.1), 0xBFFF0015);
    ASSERT_STATUS(tkr7300_abortFreeRunWrite(session), 0);
    EXPECT_EQ(read(tkr7300_executeState_Q), 0);
    EXPECT_EQ(tracksAt({0}), "#");
}

TEST_F(CapiWriting, AFreeRunWhoseStopFailsWritesNoOtherTrack) {
    const auto generator = rig::instrument(kDataGenerator);
    ASSERT_STATUS(tkr7300_initiateFreeRunWrite(session), 0);
    generator->fail(rig::Fault::refuse, "dsp 1073");
    EXPECT_STATUS(tkr7300_abortFreeRunWrite(session), 0);
    ASSERT_STATUS(tkr7300_track(session, 2000), 0);
    EXPECT_EQ(tracksAt({0}), ".");

    // The currents stay off until it has been stopped.
    ASSERT_STATUS(tkr7300_initiateFreeRunWrite(session), 0) << nextError().text;
    generator->fail(rig::Fault::refuse, "dsp 1073", 3);
    const std::int32_t refusal = tkr7300_abortFreeRunWrite(session);
    ASSERT_LT(refusal, 0);
    EXPECT_EQ(read(tkr7300_outputState_Q), 0);
    ASSERT_STATUS(tkr7300_track(session, 3000), 0);
    EXPECT_EQ(tkr7300_outputState(session, 1), refusal);
    EXPECT_STATUS(tkr7300_measureTaa(session, 0, 1), 0x80001112);
    ASSERT_STATUS(tkr7300_outputState(session, 1), 0);
    EXPECT_EQ(tracksAt({0}), ".");

    // When they can't be switched off either, that comes before the next seek.
    ASSERT_STATUS(tkr7300_initiateFreeRunWrite(session), 0);
    generator->fail(rig::Fault::refuse, "dsp 1073", 2);
    rig::instrument(kHeadInterface)->fail(rig::Fault::refuse, "dsp 250", 2);
    EXPECT_LT(tkr7300_abortFreeRunWrite(session), 0);
    EXPECT_LT(tkr7300_track(session, 4000), 0);
    ASSERT_STATUS(tkr7300_track(session, 4000), 0);
    ASSERT_STATUS(tkr7300_outputState(session, 1), 0);
    EXPECT_EQ(tracksAt({0}), ".");
}

TEST_F(CapiWriting, AnImmediateTriggerRaisesItsLineOnceAndLeavesTheRoutingAlone) {
    std::mutex mutex; // guards raised
    std::vector<rig::Lines> raised;
    const rig::TriggerInput probe("VXI0::12::INSTR", rig::TriggerInput::Role::reader, [&](const rig::Trigger& trigger) {
        const std::lock_guard lock(mutex);
        raised.push_back(trigger.lines);
        return platform::Clock::duration{};
    });
    ASSERT_STATUS(tkr7300_triggerPort(session, 7, 4), 0);
    ASSERT_STATUS(tkr7300_triggerImmediate(session, 5, -1, 2e-3), 0) << nextError().text;
    const auto head = rig::instrument(kHeadInterface);
    for (const auto& [line, segment, delay, aperture] :
         {std::tuple{8, "dsp 320 3 ", 1e-3f, 2e-3f}, {9, "dsp 320 4 ", 4e-3f, 5e-4f}}) {
        head->startLog();
        ASSERT_STATUS(tkr7300_triggerImmediate(session, line, delay, aperture), 0) << nextError().text;
        EXPECT_THAT(head->log(segment), testing::Contains(testing::EndsWith(real(delay) + " " + real(aperture))));
    }
    std::int16_t line = 0;
    ASSERT_STATUS(tkr7300_triggerPort_Q(session, 7, &line), 0);
    EXPECT_EQ(line, 4);
    const std::lock_guard lock(mutex);
    EXPECT_THAT(raised, ElementsAre(rig::backplaneLine(5), rig::kBnc1, rig::kBnc2));
}

} // namespace
} // namespace test
