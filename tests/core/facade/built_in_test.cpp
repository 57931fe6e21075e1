// The fixed sequences: what they do to the simulated disk, and what exactly they send to the drivers.
#include "core/drivers/function_tables.h"
#include "rig/signal/signal_model.h"
#include "tests/core/facade/fixture.h"
#include "tests/core/module/fake_driver.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>
#include <future>
#include <map>
#include <numeric>
#include <thread>

namespace test {
namespace {

using namespace core;
using namespace testing;

class CoreBuiltIn : public OnTheBench {
protected:
    void SetUp() override {
        ASSERT_NO_FATAL_FAILURE(open());
        driveOn();
    }

    double amplitudeAt(double offset) {
        system->readTrackOffset(offset);
        const Sequence sequence(system, {move(), readAmplitude()});
        sequence.run();
        return sequence.results(1).at(0);
    }
    std::int32_t sample(std::int32_t count, std::int16_t pattern = 0) {
        std::int32_t sections = -1;
        system->execHistSample(count, pattern, 1e-4, 3e-4, 2e-4, 3e-4, 1e-3, 0, 0, &sections, 1);
        return sections;
    }
    std::int32_t compare(double positive, double negative) {
        std::int32_t sections = -1, first = -1, second = -1;
        system->execDualCounComptr(100, 0, 1e-4, 3e-4, 2e-4, 3e-4, positive, negative, 0, 0, 0, &sections, 1);
        system->dualCounComptrQ(&first, &second);
        return first + second;
    }

    double volts[256];
    std::int32_t counts[256];
};

constexpr double kSignal = 1e-4, kNoise = 1e-5; // volts

TEST_F(CoreBuiltIn, WritesAndErasesRevolutionsAtTheirOffset) {
    system->execMultiErase(1, 0.0, 1);
    system->execMultiWrite(2, 2e-6, 1);
    const double whole = amplitudeAt(2e-6);
    EXPECT_GT(whole, kSignal);
    EXPECT_LT(amplitudeAt(-1e-6), kNoise);
    system->execMultiErase(1, 2e-6, 1);
    EXPECT_LT(amplitudeAt(2e-6), kNoise);
    system->execSegmentWriteEx(4, -1e-6, 1e8, pattern::kLowFrequency, 1e-3, 1e-5, 1e-3, 0, 0, 2, 1);
    EXPECT_NEAR(amplitudeAt(-1e-6) / whole, 0.2, 0.03) << "2 ms of a turn of 11 ms";

    EXPECT_INVALID(system->execMultiWrite(1, 1e-3, 1));
    EXPECT_INVALID(system->execSegmentWriteEx(4, 0, 1e8, 0, 1e-3, 1e-5, 1e-3, 0, 0, 5, 1));
    EXPECT_INVALID(system->execSegmentWrite(4, 0, 1e8, 0, 1e-3, 1e-5, 3e-3, 0, 0, 1)); // longer than a section
}

TEST_F(CoreBuiltIn, AnErasureHasItsOwnCurrentAndThePolarityOrFrequencyOfItsType) {
    system->execMultiWrite(1, 0.0, 1);
    system->eraseCurrent(0.0);
    system->execMultiErase(1, 0.0, 1);
    EXPECT_GT(amplitudeAt(0), kSignal);

    static const auto real = dgenK7163CFunctionSlots;
    static std::map<std::int16_t, int> polarityOfSegment;
    dgenK7163CFunctionSlots.segErase = [](auto session, auto segment, auto polarity) {
        const std::int32_t status = real.segErase(session, segment, polarity);
        polarityOfSegment[*segment] = polarity;
        return status;
    };
    system->reset(system.statuses.data());
    dgenK7163CFunctionSlots = real;

    FakeDriver generator(dgenK7163CFunctionSlots);
    const auto eraseAs = [&](std::int16_t type) {
        system->eraseType(type);
        system->execMultiErase(1, 0.0, 1);
        return generator.takeCalls();
    };
    ASSERT_THAT(polarityOfSegment, SizeIs(2));
    for (const auto& [segment, polarity] : polarityOfSegment)
        EXPECT_THAT(eraseAs(polarity),
                    IsSupersetOf<std::string>({"segDataSel " + std::to_string(segment), "chanBitRateImm 1e+08"}));
    EXPECT_THAT(eraseAs(kAcEraseType), Contains("chanBitRateImm 2e+08"));
}

TEST_F(CoreBuiltIn, TheRangeOfAHistogramAllowsForTheCableAtThePatternsFrequency) {
    platform::writeRegDouble(std::string(platform::kProductKey) + "Calibration", "coef", 1e-4);
    system->updateHeadAmp();
    system->ampGain(200);
    system->channelBitRate(2e8);
    system->hfPattern(1);
    static const auto real = paramFunctionSlots;
    static double range;
    paramFunctionSlots.initHistSample = [](auto session, auto samples, auto delay, auto aperture, double volts) {
        return real.initHistSample(session, samples, delay, aperture, range = volts);
    };
    sample(1);
    paramFunctionSlots = real;
    const double decibels = 1e-4 * (std::sqrt(2e8) - std::sqrt(5e7)); // the gain has those at 50 MHz already
    EXPECT_NEAR(range, 1e-3 * system.ask(&Core::ampGainQ) * std::pow(10, decibels / 20), 1e-9);
}

TEST_F(CoreBuiltIn, TheFreeRunningWriteHasTheOutputOnForItsTimeOnly) {
    system->execMultiErase(1, 0.0, 1);
    system->outputState(0);
    struct Seen {
        const OpenCore& system;
        std::promise<std::uint16_t> output = {};
    } seen{system};
    system->setSeqWaitStartFunc(
        [](void* at) {
            auto& [system, output] = *static_cast<Seen*>(at);
            output.set_value(system.ask(&Core::outputStateQ));
        },
        &seen);
    auto run = std::async(std::launch::async, [&] { return statusThrownBy([&] { system->initFreeRunWrit(); }); });
    EXPECT_EQ(seen.output.get_future().get(), 1);
    while (rig::signalModel().readAmplitudeVolts() < 100 * kSignal) // behind the amplifiers
        std::this_thread::yield();
    system->setSeqWaitStartFunc(nullptr, nullptr);
    EXPECT_STATUS(run.get(), 0xBFFF0030);
    EXPECT_EQ(system.ask(&Core::outputStateQ), 0);
    system->outputState(1);
    EXPECT_GT(amplitudeAt(0), kSignal);
}

TEST_F(CoreBuiltIn, AHistogramStaysUntilTheNextOneIsStarted) {
    system->spindleSpeed(6000);
    system->positionControlState(1);
    EXPECT_FAILS(system->histSampleQ(volts, counts), 0x80001005);
    EXPECT_EQ(sample(1000), 9);
    amplitudeAt(0);
    EXPECT_EQ(system->histSampleQ(volts, counts), 0);
    EXPECT_GT(std::accumulate(counts, counts + 256, 0), 0);
    EXPECT_NEAR(volts[255] - volts[0], 1e-3, 1.1e-3);

    EXPECT_EQ(sample(1, 103), 9);
    EXPECT_INVALID(sample(0));
    EXPECT_FAILS(system->histSampleQ(volts, counts), 0x80001005);
    EXPECT_INVALID(sample(1000001));
    std::int32_t sections = -1;
    EXPECT_INVALID(system->execHistSampleEx(1, 103, 0, 0.02, 0.005, 1e-4, 3e-4, 2e-4, 3e-4, 1e-3, 0, 0, &sections, 1));
    EXPECT_EQ(sections, 0);
    EXPECT_INVALID(system->execHistSampleEx(1, 0, 0, 0.2, 0.005, 1e-4, 3e-4, 2e-4, 3e-4, 1e-3, 0, 0, &sections, 1));
}

TEST_F(CoreBuiltIn, TheComparatorsThresholdsAreVoltsAtTheHead) {
    system->execMultiWrite(1, 0.0, 1); // the window lies behind the comparator's own writes
    EXPECT_GT(compare(1e-4, -1e-4), 1000);
    EXPECT_EQ(compare(1e-3, -1e-3), 0);
    EXPECT_INVALID(compare(1e-4, 1e-4));
    EXPECT_FAILS(system->dualCounComptrQ(counts, counts + 1), 0x80001005);
}

TEST_F(CoreBuiltIn, ARunThatFailsStopsEverythingAndReportsItsFirstError) {
    const auto real = std::exchange(paramFunctionSlots.fetchBaseHist_Q,
                                    [](auto...) -> std::int32_t { return platform::status(0xBFFF0015); });
    std::vector<std::string> calls;
    {
        FakeDriver driver(ssifK7161BFunctionSlots, dgenK7163CFunctionSlots);
        driver.otherAnswers = {0, 1};
        driver.answers["trackTime_Q"] = {60.0 / 5400};
        driver.answers["sectCoun_Q"] = driver.answers["currStat_Q"] = {1};
        driver.statuses["aborFrun"] = driver.statuses["abor"] = 0xBFFF003E;
        std::int32_t sections = 0;
        EXPECT_FAILS(
            system->execHistSampleEx(1, 0, 1e-6, 0.03, 0.004, 1e-4, 3e-4, 2e-4, 3e-4, 1e-3, 0, 0, &sections, 1),
            0xBFFF0015);
        calls = driver.takeCalls();
    }
    paramFunctionSlots.fetchBaseHist_Q = real;
    EXPECT_THAT(calls, IsSupersetOf({"sectCoun 12", "gateDel 0.0001", "gateAper 0.0003"}));
    calls.erase(calls.begin(), std::ranges::find(calls, "initImm"));
    EXPECT_THAT(calls, ElementsAre("initImm", "initFreeRunSensStim 0 28675 0 5e-08 0 5e-08 0.03 0 0.004 1e-06", "abor",
                                   "aborFreeRun", "abor", "abor"));
    EXPECT_FAILS(system->histSampleQ(volts, counts), 0x80001005);
}

} // namespace
} // namespace test
