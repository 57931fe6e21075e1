// What each module class sends to its driver and makes of the answers.
#include "core/module/dual_counter.h"
#include "core/module/filter_matrix.h"
#include "core/module/optional_analyser.h"
#include "core/module/oscilloscope.h"
#include "core/module/parametric.h"
#include "core/module/spectrum_analyser.h"
#include "tests/core/module/fake_driver.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using namespace core;

namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;

template <typename Action>
std::int32_t codeOf(Action action) {
    try {
        action();
    } catch (const CTestErrorInfo& error) {
        return error.qryCode();
    }
    return 0;
}

CTestSeqId sequenceOf(std::int32_t points, bool spectrum = false) {
    CTestSeqId sequence;
    sequence.pointCount = points;
    sequence.spectrum = spectrum;
    return sequence;
}

struct DualCounter : testing::Test {
    FakeDriver fake{dualCounFunctionSlots};
    RsrcType record;
    CDualCounModule counter;
};

TEST_F(DualCounter, InitSetsThresholdsAndTriggerAndResetDoesNot) {
    counter.dualCounInit(record, 0, "");
    EXPECT_THAT(fake.takeCalls(), ElementsAre("init '' 1 1", "idn_Q", "thr 0.8 -0.8", "trigSour 8", "armSour 9"));
    counter.dualCounReset(record);
    EXPECT_THAT(fake.takeCalls(), ElementsAre("reset"));
}

TEST_F(DualCounter, MapsPortsPolaritiesAndHysteresis) {
    counter.dualCounInit(record, 0, "");
    fake.takeCalls();
    counter.setDualCounTrigPort(ModuleTrigLineType{7});
    counter.setDualCounTrigPort(ModuleTrigLineType::bnc2);
    counter.setDualCounArmPort(ModuleTrigLineType::bnc2);
    counter.setDualCounGatePol(ModulePolarityType{0});
    counter.setDualCounHyst(ModuleComptrHystLevelType{2});
    EXPECT_THAT(fake.takeCalls(), ElementsAre("trigSour 7", "trigSour 8", "armSour 8", "gatePol 1", "hyst 2"));

    EXPECT_EQ(codeOf([&] { counter.setDualCounArmPort(ModuleTrigLineType{10}); }), tkr7300_ERROR_INV_PARAMETER);
    EXPECT_EQ(codeOf([&] { counter.setDualCounHyst(ModuleComptrHystLevelType{3}); }), tkr7300_ERROR_INV_PARAMETER);
    EXPECT_THAT(fake.takeCalls(), IsEmpty());

    fake.answers["trigPol_Q"] = {1};
    EXPECT_EQ(counter.qryDualCounTrigPol(), ModulePolarityType{0});
    fake.answers["hyst_Q"] = {3};
    EXPECT_EQ(codeOf([&] { counter.qryDualCounHyst(); }), tkr7300_ERROR_INV_PARAMETER);
}

TEST_F(DualCounter, MeasuresWithAndWithoutASequence) {
    counter.dualCounInit(record, 0, "");
    fake.takeCalls();
    CTestSeqId none = sequenceOf(0), some;
    const std::int16_t points[] = {100, 20, 5};
    counter.setDualCounSeq(&some, 3, points);
    EXPECT_EQ(some.pointCount, 125);
    for (CTestSeqId* sequence : {&none, &some}) {
        counter.dualCounInitImm(sequence);
        counter.dualCounWai(sequence);
    }
    EXPECT_THAT(fake.takeCalls(), ElementsAre("initImmSeq", "wai"));

    counter.dualCounInitComptr(5, ModuleComptrHystLevelType{1}, 1e-6, 1e-3, 0.5, -0.25);
    EXPECT_THAT(fake.takeCalls(),
                ElementsAre("trigCoun 5", "hyst 1", "trigDel 1e-06", "aper 0.001", "thr 0.5 -0.25", "initImmSeq"));
    fake.answers["fetch_Q"] = {12, 34};
    std::int32_t first = 0, second = 0;
    EXPECT_EQ(counter.fetchDualCounResult(&first, &second), 0);
    EXPECT_EQ(second, 34);
}

TEST_F(DualCounter, AnAbsentOneHasDefaults) {
    EXPECT_EQ(counter.qryDualCounGatePol(), ModulePolarityType{1});
    EXPECT_EQ(counter.qryDualCounHyst(), ModuleComptrHystLevelType{1});
    counter.setDualCounArmPort(ModuleTrigLineType{10});
    std::int32_t count;
    EXPECT_EQ(codeOf([&] { counter.fetchDualCounResult(&count, &count); }), tkr7300_ERROR_DATA_CORRUPT);
    EXPECT_THAT(fake.takeCalls(), IsEmpty());
}

struct Oscilloscope : testing::Test {
    Oscilloscope() {
        scope.dsoInit(record, 0, "");
        initCalls = fake.takeCalls();
    }

    FakeDriver fake{dsoFunctionSlots};
    RsrcType record;
    CDsoModule scope;
    std::vector<std::string> initCalls;
    CTestSeqId sequence = sequenceOf(1);
};

TEST_F(Oscilloscope, SendsItsRangeAtEachStart) {
    EXPECT_THAT(initCalls,
                ElementsAre("init '' 1 1", "timeOut 5000", "delayTime 0", "trigSetup 2 1.4 1", "chanSetup 1 0.75 0"));
    scope.setDsoInputRange(1.0);
    EXPECT_THAT(fake.takeCalls(), IsEmpty());
    scope.dsoInitImm(&sequence);
    EXPECT_THAT(fake.takeCalls(), ElementsAre("chanSetup 1 1.25 0", "dig 1"));
    scope.setDsoInputRange(0.02);
    scope.dsoInitImm(&sequence);
    EXPECT_THAT(fake.takeCalls(), Contains("chanSetup 1 0.03 0"));
    CTestSeqId none;
    scope.dsoInitImm(&none);
    EXPECT_THAT(fake.takeCalls(), IsEmpty());
}

TEST_F(Oscilloscope, WaitsUntilTheWaveformIsThere) {
    int polls = 0;
    fake.during = [&](const std::string& function) {
        if (function == "opc_Q" && ++polls == 3) fake.answers["opc_Q"] = {1};
    };
    scope.dsoInitImm(&sequence);
    scope.dsoWai(&sequence);
    EXPECT_EQ(polls, 4);
}

TEST_F(Oscilloscope, AnAbortEndsTheWait) {
    scope.dsoInitImm(&sequence);
    fake.during = [&](const std::string& function) {
        if (function != "opc_Q") return;
        scope.dsoAbor();
        fake.statuses["opc_Q"] = 0xBFFF0015; // the device clear breaks the query off
    };
    scope.dsoWai(&sequence);
    EXPECT_THAT(fake.takeCalls(), Contains("dcl"));
}

TEST_F(Oscilloscope, GivesUpWhenNoTriggerComes) {
    fake.answers["acqTime_Q"] = {0.5};
    scope.dsoInitImm(&sequence);
    EXPECT_EQ(codeOf([&] { scope.dsoWai(&sequence); }), VI_ERROR_TMO);
}

TEST_F(Oscilloscope, AFailedWaveformClearsTheDevice) {
    fake.statuses["wave_Q"] = 0xBFFC0D08;
    double volts[2];
    EXPECT_EQ(codeOf([&] { scope.fetchDsoWave(2, volts); }), VI_ERROR_ALLOC);
    EXPECT_THAT(fake.takeCalls(), ElementsAre("wave_Q 1 2", "dcl"));
}

struct Analyser : testing::Test {
    void open(int kind) {
        fake.answers["module_Q"] = {static_cast<double>(kind)};
        analyser.saInit(record, 0, "");
        fake.takeCalls();
    }

    FakeDriver fake{saFunctionSlots};
    RsrcType record;
    CSaModule analyser;
    CTestSeqId level = sequenceOf(40), spectrum = sequenceOf(1, true);
};

TEST_F(Analyser, AsksForItsIdentityUnlessTheLoaderKnowsIt) {
    analyser.saInit(record, 0, "");
    EXPECT_THAT(fake.takeCalls(), ElementsAre("init '' 1 1", "idn_Q", "module_Q", "timeOut 10000", "delayTime 0",
                                              "apertureTime 0.005", "sweepPoints -1"));
    std::strcpy(record.serialNumber, "JP1");
    analyser.saInit(record, 0, "");
    EXPECT_THAT(fake.takeCalls(), testing::Not(Contains("idn_Q")));
}

TEST_F(Analyser, CanDoWhatItsKindCan) {
    struct {
        int answer;
        bool videoBandwidth, levelWave, gatedSweep, sweepTime;
    } kinds[] = {
        {1, true, false, true, false},
        {2, false, true, true, false},
        {3, true, true, false, true},
        {9, true, false, true, false},
    };
    for (const auto& kind : kinds) {
        open(kind.answer);
        EXPECT_EQ(analyser.qrySaSpecVbwSupport(), kind.videoBandwidth) << kind.answer;
        EXPECT_EQ(analyser.qrySaLevelWaveSupport(), kind.levelWave) << kind.answer;
        EXPECT_EQ(analyser.qrySaSpecGatedSweepSupport(), kind.gatedSweep) << kind.answer;
        EXPECT_EQ(analyser.qrySaSpecSweepTimeSupport(), kind.sweepTime) << kind.answer;
        analyser.setSaTrigPort(ModuleTrigLineType::bnc1);
        EXPECT_EQ(fake.takeCalls().size(), kind.levelWave ? 1u : 0u) << kind.answer;
    }
}

TEST_F(Analyser, SendsTheSettingsOfAMeasurementWhenItStarts) {
    open(3);
    analyser.setSaRbw(4e4);
    analyser.setSaCentFreq(2e8);
    analyser.saInitImm(&level);
    EXPECT_THAT(fake.takeCalls(), ElementsAre("levelMeas 2e+08 2 40"));

    analyser.setSaSpec(1e5, 3, 0, 1e6, 2e8, 0.5, SaDetType{0}, 3);
    analyser.saInitImm(&spectrum);
    analyser.setSaSpec(1e5, 3, 0, 1e6, 2e8, 0.0, SaDetType{0}, 3);
    analyser.saInitImm(&spectrum);
    EXPECT_THAT(fake.takeCalls(), ElementsAre("specBw 5 3 2", "sweepTime 0.5", "specMeas 1e+06 2e+08 1 3",
                                              "specBw 5 3 2", "sweepTimeAuto 1", "specMeas 1e+06 2e+08 1 3"));

    analyser.setSaDelayTime(1e-3);
    analyser.setSaDelayTime(1e-3);
    EXPECT_THAT(fake.takeCalls(), ElementsAre("delayTime 0.001"));
}

TEST_F(Analyser, WaitsAsLongAsTheSweepsMayTake) {
    open(1);
    struct {
        double sweepTime;
        std::int16_t sweeps;
        const char* wait;
    } cases[] = {{0.5, 3, "wai 14000"}, {0.0001, 1, "wai 12000"}, {1e9, 100, "wai 1073741823"}};
    for (const auto& row : cases) {
        analyser.setSaSpec(3000, 1, 1, 0, 5e8, 0, SaDetType{1}, row.sweeps);
        fake.answers["sweepTime_Q"] = {row.sweepTime};
        analyser.saInitImm(&spectrum);
        analyser.saWai(&spectrum);
        EXPECT_THAT(fake.takeCalls(), Contains(row.wait));
    }
    analyser.saInitImm(&level);
    analyser.saWai(&level);
    EXPECT_THAT(fake.takeCalls(), Contains("wai 10000"));
}

TEST_F(Analyser, GivesOnlyWhatWasMeasured) {
    open(2);
    double levels[40];
    std::int16_t points;
    std::int32_t status = 5;
    EXPECT_EQ(analyser.qrySaMeasStat(&status), 0);
    EXPECT_EQ(status, 5);

    analyser.saInitImm(&level);
    EXPECT_EQ(codeOf([&] { analyser.fetchSaSpecWave(&points, levels, levels); }), tkr7300_ERROR_DATA_CORRUPT);
    EXPECT_EQ(analyser.fetchSaResult(levels), 0);
    fake.statuses["specMeas"] = 0xBFFC0D30;
    EXPECT_EQ(codeOf([&] { analyser.saInitImm(&spectrum); }), tkr7300_ERROR_INTERNAL);
    EXPECT_EQ(codeOf([&] { analyser.fetchSaResult(levels); }), tkr7300_ERROR_DATA_CORRUPT);

    fake.answers["levelSampTime_Q"] = {2};
    EXPECT_EQ(codeOf([&] { analyser.qrySaSamplingTimeMode(); }), tkr7300_ERROR_INTERNAL);
}

TEST_F(Analyser, RoundsBandwidthsToItsSteps) {
    open(1);
    analyser.setSaRbw(4500);
    EXPECT_EQ(analyser.qrySaRbw(), 3000);
    EXPECT_EQ(analyser.qryRealRbw(4e4), 4e4);
    EXPECT_EQ(analyser.qryRealSpecRbw(1e9), 5e6);
    for (double bandwidth : {3e6, 1e6, 3e5, 1e5, 3e4, 1e4, 3e3})
        for (std::int16_t step = 1; step <= 6; ++step)
            EXPECT_EQ(analyser.convSpecVbwToEnum(bandwidth, analyser.convSpecVbwFromEnum(bandwidth, step)), step);
    // The widest bandwidth is no mirror.
    EXPECT_EQ(analyser.convSpecVbwFromEnum(5e6, 2), 3e6);
    EXPECT_EQ(analyser.convSpecVbwToEnum(5e6, 1e6), 2);
    EXPECT_EQ(analyser.convSpecVbwFromEnum(3e3, 99), 10); // the last step
    open(2);
    EXPECT_EQ(analyser.convSpecVbwToEnum(1e5, 10), 1);
}

TEST(OptAnalyser, FollowsTheSamePatternWithStepsOfItsOwn) {
    FakeDriver fake(optSaFunctionSlots);
    fake.texts["idn_Q"] = {"hardware", "driver", "F.2", "JP9"};
    RsrcType record;
    COptSaModule analyser;
    analyser.optSaInit(record, 0, "");
    EXPECT_STREQ(record.hardwareRevision, "");
    EXPECT_STREQ(record.instrRevision, "F.2");
    EXPECT_STREQ(record.serialNumber, "JP9");
    EXPECT_THAT(fake.takeCalls(),
                ElementsAre("init '' 1 1", "idn_Q", "timeOut 10000", "delayTime 0", "apertureTime 0.005"));

    CTestSeqId level = sequenceOf(3), spectrum = sequenceOf(1, true);
    analyser.setOptSaRbw(2e6);
    EXPECT_EQ(analyser.qryOptSaRbw(), 1e6);
    analyser.optSaInitImm(&level);
    std::int32_t statuses[] = {9, 9, 9, 9};
    EXPECT_EQ(analyser.qryOptSaMeasStat(statuses), 0);
    EXPECT_THAT(statuses, ElementsAre(0, 0, 0, 9));

    analyser.optSaInitImm(&spectrum);
    fake.answers["sweepTime_Q"] = {2.5};
    analyser.optSaWai(&spectrum);
    EXPECT_THAT(fake.takeCalls(), ElementsAre("levelMeas 1e+08 2 3", "specBw 6 1 1", "specMeas 0 1.8e+09 2 1",
                                              "sweepTime_Q", "wai 16000"));
    double value;
    EXPECT_EQ(codeOf([&] { analyser.fetchOptSaResult(&value); }), tkr7300_ERROR_DATA_CORRUPT);
    for (double bandwidth : {3e6, 1e6, 3e5, 1e5, 3e4, 1e4})
        for (std::int16_t step = 1; step <= 6; ++step)
            EXPECT_EQ(analyser.convOptSaSpecVbwToEnum(bandwidth, analyser.convOptSaSpecVbwFromEnum(bandwidth, step)),
                      step);
}

TEST(FilterMatrix, NamesItsFiltersBySubModule) {
    FakeDriver fake(fMatFunctionSlots);
    RsrcType record;
    CFMatModule matrix;
    matrix.fMatInit(record, 0, "");
    fake.takeCalls();
    fake.texts["filtInfo_Q"] = {"LPF"};
    fake.texts["filtStr_Q"] = {"spare"};
    char name[256], revision[256] = "?", text[256];
    matrix.qryFMatSubModuleIdn(SubModuleType{5}, name, revision, text);
    EXPECT_THAT(fake.takeCalls(), ElementsAre("filtInfo_Q 1", "filtStr_Q 1"));
    EXPECT_STREQ(name, "LPF");
    EXPECT_STREQ(revision, "");
    EXPECT_STREQ(text, "spare");
    EXPECT_EQ(codeOf([&] { matrix.qryFMatSubModuleIdn(SubModuleType::headAmp, name, revision, text); }),
              tkr7300_ERROR_INV_PARAMETER);

    matrix.setFMatFilterGain(12.9);
    EXPECT_THAT(fake.takeCalls(), ElementsAre("gain 12"));
    EXPECT_EQ(codeOf([&] { matrix.setFMatFilterGain(1e9); }), tkr7300_ERROR_INV_PARAMETER);
    for (auto [gain, clipped] : {std::pair{-2.0, 0.0}, {40.0, 32.0}, {12.5, 12.5}}) {
        matrix.clipFMatFilterGain(gain);
        EXPECT_EQ(gain, clipped);
    }
    fake.statuses["filtSel_Q"] = 0xBFFC0D31;
    EXPECT_EQ(matrix.qryFMatFilterSelect(), 0);
}

TEST(Parametric, SendsReferencesPerPeakAndSequencesWithTheirPoints) {
    FakeDriver fake(paramFunctionSlots);
    RsrcType record;
    CParamModule parametric;
    parametric.paramInit(record, 0, "");
    EXPECT_THAT(fake.takeCalls(), ElementsAre("init '' 1 1", "idn_Q", "segLoopMode 0"));
    parametric.setParamTaaReference(0.4);
    parametric.setParamBasePllRefSourData(0);
    EXPECT_EQ(codeOf([&] { parametric.setParamTrigPort(ModuleTrigLineType::bnc1); }), tkr7300_ERROR_INV_PARAMETER);
    EXPECT_THAT(fake.takeCalls(), ElementsAre("taaRef 0.2 0.2", "basePllRefSour 1"));

    CTestSeqId sequence;
    const std::int16_t points[] = {100, 50};
    const std::uint32_t measPar[] = {1, 2}, bitRate[] = {3, 3}, repPer[] = {4, 4}, aper[] = {5, 5}, delay[] = {6, 6},
                        range[] = {7, 7};
    parametric.setParamSeq(&sequence, 2, points, measPar, bitRate, repPer, aper, delay, range);
    EXPECT_EQ(sequence.pointCount, 150);
    EXPECT_THAT(fake.takeCalls(), ElementsAre("seq 2 [100 50] [1 2] [3 3] [4 4] [5 5] [6 6] [7 7]"));
    std::string id = std::to_string(sequence.driverId);
    parametric.paramInitImm(&sequence);
    parametric.delParamSeq(&sequence);
    parametric.delParamSeq(&sequence);
    EXPECT_THAT(fake.takeCalls(), ElementsAre("initImmSeq " + id, "seqDel " + id));

    std::int32_t statuses[] = {0x3FFC0D39, 0, 7};
    fake.answers["measStat_Q"] = {2};
    fake.statuses["measStat_Q"] = 0xBFFC0D35;
    EXPECT_EQ(parametric.qryParamMeasStat(statuses), tkr7300_ERROR_OVERFLOW);
    EXPECT_THAT(statuses, ElementsAre(tkr7300_WARNING_MEAS, 0, 7));
}

} // namespace
