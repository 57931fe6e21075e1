// Sequences on the simulated rig, through the module aggregate, the module classes and the real drivers.
#include "core/drivers/loader.h"
#include "core/sequencer/seq_thread.h"
#include "core/spinstand/route.h"
#include "core/system/system_module.h"
#include "rig/instrument.h"
#include "tests/core/sequence/composer.h"
#include "tests/support/bench.h"
#include "tests/support/environment.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <functional>
#include <iterator>

namespace test {
namespace {

using enum TestModule;

constexpr double kTrack = 4e-6;    // the offset in metres at which the tests write, clear of the rig's own track
constexpr int kOffsets = 9;        // read, around the track
constexpr int kErrorCount = 2;     // among the read channel's values
constexpr int kRepetitions = 1000; // of a read, so that even the track has some errors
constexpr int kOnTrack = kOffsets / 2;

class Rig {
protected:
    Rig() {
        prepareInstallation();
        std::int32_t statuses[kCount];
        EXPECT_EQ(loadRsrc(kCount, kResources, statuses, records, &manager), 0);
        system.CreateSsModule(CSsProgId());
        system.init(kCount, records.data());
    }
    ~Rig() {
        system.close(kCount, records.data());
        viClose(manager);
        freeAllLibrary(records);
    }

    static constexpr const char* kResources[] = {kHeadInterface, kFilterMatrix, kDataGenerator,
                                                 kParametric,    kReadChannel,  kSpectrumAnalyser};
    static constexpr int kCount = std::size(kResources);
    Environment environment;
    RsrcTable records;
    ViSession manager = VI_NULL;
    CSysModule system;
};

class CoreSequenceOnRig : public testing::Test, public Rig, public Composer {
protected:
    CoreSequenceOnRig() {
        env.init(&system, &runner);
        runner.setExecFunc([](void* sequence, void*) { static_cast<CTestSequence*>(sequence)->exec(); }, nullptr);
        runner.setAborFunc([](void* sequence, void*) { static_cast<CTestSequence*>(sequence)->abor(); }, nullptr);
        double slowest = 0, fastest = 0;
        system.qryChanBitRateRange(&slowest, &fastest);
        env.getTestParameterInfo(Param::bitRate).setMinMax(slowest, fastest);
        route(dataGenerator, InstrType::dataGenerator, 0);
        route(parametric, InstrType::parametric, 1);
        route(readChannel, InstrType::readChannel, 2);
        route(spectrumAnalyser, InstrType::spectrumAnalyser, 9);
        system.setMeasTriggerPort(ModuleTrigLineType{7});
        system.setSsIfHeadPosStat(1); // the fine positioner is there without a spinstand
        system.setRpm(6000);
        system.setBertSectorFormat(100, 1024);
        system.setBertGatePeriod(1e-3);
        system.setAmpGain(150);
        system.setOutputState(1);
    }

    void route(TestModule module, InstrType instrument, int line) {
        info(module)->setTrig(ModuleTrigLineType{line});
        system.setTriggerPort(instrument, ModuleTrigLineType{line});
        env.updateAll();
    }

    CTestPrimitive* driven(CTestPrimitive* step) {
        step->setTestParameter(Param::bitRate, 1e8);
        step->setTestParameter(Param::writeCurrent, 0.04);
        step->setTestParameter(Param::senseCurrent, 0.005);
        return step;
    }
    /// Writes a track, and reads across it.
    CTestSequence* profile(CTestPrimitive* writing, CTestPrimitive* reading) {
        CTestPrimitive *toTrack = move(), *across = move();
        toTrack->setTestParameter(Param::headPosition, kTrack);
        across->setTestParameterMode(Param::headPosition, false);
        across->setTestParameter(Param::headPosition, kTrack);
        sweep = segment(kOffsets, {across, driven(reading)});
        sweep->setTestParameter(Param::headPosition, -0.8e-6, 0.8e-6);
        CTestSequence* made = sequence({segment(1, {toTrack, driven(writing)}), sweep});
        made->setTestConfig(Config::bertRepetitions, kRepetitions);
        made->setup();
        return made;
    }
    /// One of the values of each point.
    Values column(const CTestPrimitive* reading, int which) {
        const Values all = resultsOf(reading);
        Values values;
        for (std::size_t i = which; i < all.size(); i += shapeOf(reading)[2])
            values.push_back(all[i]);
        return values;
    }

    CSeqThread runner{false};
    CTestSegment* sweep = nullptr;
};

/// Whether the values get better up to the middle and worse after it.
template <typename Better>
bool bestOnTrack(const Values& values, Better better) {
    return values.size() == kOffsets && better(values[kOnTrack], values.front()) &&
           better(values[kOnTrack], values.back()) && std::is_sorted(values.begin() + kOnTrack, values.end(), better) &&
           std::is_sorted(values.rbegin() + kOnTrack, values.rend(), better);
}

TEST_F(CoreSequenceOnRig, AmplitudeAndErrorCountAreBestOnTheWrittenTrack) {
    CTestPrimitive *amplitude = read(), *errors = read(readChannel, Option::bitErrorRate);
    CTestSequence* withGenerator = profile(write(), amplitude);
    CTestSequence* withChannel = profile(write(readChannel), errors);

    runner.exec(withGenerator, true);
    const Values volts = column(amplitude, 0);
    runner.exec(withChannel, true);
    const Values counts = column(errors, kErrorCount);
    EXPECT_GT(volts.at(kOnTrack), 100 * volts.front());
    EXPECT_TRUE(bestOnTrack(volts, std::greater())) << testing::PrintToString(volts);
    EXPECT_TRUE(bestOnTrack(counts, std::less())) << testing::PrintToString(counts);
}

TEST_F(CoreSequenceOnRig, AbortEndsALongRunAndTheNextOneWorks) {
    CTestPrimitive *errors = read(readChannel, Option::bitErrorRate), *amplitude = read();
    CTestSequence *other = profile(write(), amplitude), *made = profile(write(readChannel), errors);
    sweep->setNumOfLoop(100);
    made->setTestConfig(Config::bertRepetitions, 1000000); // a day on the rig, far beyond the test's time limit

    runner.exec(made, false);
    runner.abort();
    EXPECT_RAISES(runner.checkLastSequenceStatus(), 0xBFFF0030);
    EXPECT_RAISES(resultsOf(errors), 0x80001005);

    runner.exec(other, true);
    EXPECT_TRUE(bestOnTrack(column(amplitude, 0), std::greater()));
    sweep->setNumOfLoop(kOffsets);
    made->setTestConfig(Config::bertRepetitions, kRepetitions);
    runner.exec(made, true);
    EXPECT_TRUE(bestOnTrack(column(errors, kErrorCount), std::less()));
}

TEST_F(CoreSequenceOnRig, RunsOnAfterNewLoopCountsAndAMovedTriggerPort) {
    CTestPrimitive* level = read(spectrumAnalyser, Option::level);
    CTestSequence* made = profile(write(), level);
    made->setTestConfig(Config::saCentre, 2.5e7);
    for (int loops : {0, 3, 0, kOffsets}) {
        sweep->setNumOfLoop(loops);
        runner.exec(made, true);
    }
    EXPECT_TRUE(bestOnTrack(column(level, 0), std::greater()));

    route(spectrumAnalyser, InstrType::spectrumAnalyser, 8);
    runner.exec(made, true);
    EXPECT_TRUE(bestOnTrack(column(level, 0), std::greater()));
}

TEST_F(CoreSequenceOnRig, RunsAgainAfterAModuleRefusedToDeleteASegment) {
    CTestPrimitive* amplitude = read();
    CTestSequence* made = profile(write(), amplitude);
    for (auto [module, deletion] : {std::pair{kHeadInterface, "dsp 320 "}, {kDataGenerator, "dsp 514 "}}) {
        rig::instrument(module)->fail(rig::Fault::refuse, deletion);
        EXPECT_THROW(made->free(), CTestErrorInfo) << module;
        made->setup();
        runner.exec(made, true);
        EXPECT_TRUE(bestOnTrack(column(amplitude, 0), std::greater())) << module;
    }
}

TEST_F(CoreSequenceOnRig, PatternIsWrittenThoughTheAnswerToItsClearingWasLost) {
    CTestPrimitive* amplitude = read();
    CTestSequence* made = profile(write(), amplitude);
    rig::instrument(kDataGenerator)->fail(rig::Fault::refuse, "in ");
    EXPECT_THROW(pattern()->setPatRep(3), CTestErrorInfo);
    runner.exec(made, true);
    const double written = column(amplitude, 0).at(kOnTrack);

    pattern()->setPatRep(3);
    pattern()->setPatRep(2);
    runner.exec(made, true);
    EXPECT_NEAR(written / column(amplitude, 0).at(kOnTrack), 1.0, 0.1);
}

TEST_F(CoreSequenceOnRig, EachSectorIsReadWithItsOwnStimulus) {
    CTestPrimitive* amplitude = driven(read(parametric, Option::taa, true));
    amplitude->setTestParameter(Param::senseCurrent, 0.001, 0.004);
    CTestSequence* made = sequence({segment(2, {driven(write()), amplitude})}, 4);
    made->setup();
    runner.exec(made, true);
    const Values volts = column(amplitude, 0);
    ASSERT_EQ(volts.size(), 8U);
    for (std::size_t i = 0; i < volts.size(); ++i)
        EXPECT_NEAR(volts[i] / volts[0], 1 + i % 4, 0.2) << i;
}

TEST_F(CoreSequenceOnRig, ModulesHavePlacesForSequencesThatDoNotUseThem) {
    CTestSegment *writing = segment(1, {driven(write())}), *channel = segment(1, {driven(write(readChannel))});
    for (int i = 0; i < 40; ++i)
        ASSERT_STATUS(statusThrownBy([&] { sequence({writing})->setup(); }), 0) << i;
    EXPECT_RAISES(sequence({channel})->setup(), 0);
}

TEST_F(CoreSequenceOnRig, SeveralRegistersAreSweptAtOnce) {
    CTestPrimitive* errors = read(readChannel, Option::bitErrorRate);
    errors->setTestParameterMode(Param::registers, false);
    CTestSequence* made = profile(write(readChannel), errors);
    sweep->setTestParameterElemCoun(Param::registers, 2);
    sweep->setTestParameter(Param::registers, CBertRegElem{{0x10, 7, 0, 0}, {0x11, 7, 0, 5}},
                            CBertRegElem{{0x10, 7, 0, 80}, {0x11, 7, 0, 5}});
    runner.exec(made, true);
    std::int32_t first = 0, second = 0;
    system.qryBertReadChanReg(0x10, 7, 0, &first);
    system.qryBertReadChanReg(0x11, 7, 0, &second);
    EXPECT_EQ(std::pair(first, second), std::pair(80, 5));
}

} // namespace
} // namespace test
