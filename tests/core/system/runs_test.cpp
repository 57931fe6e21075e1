// The module aggregate programs segments and sequences, prepares the modules and runs them.
#include "tests/core/system/fake_machine.h"

using namespace core;
using test::Calls;
using Seq = ModuleSeqTypeList;
using Seg = ModuleSegTypeList;

namespace {

struct CoreSystemRuns : test::FakeMachine {
    /// The instruments that hear of a step, in the order in which they first do.
    std::vector<InstrType> reachedBy(const std::function<void()>& step) {
        std::vector<InstrType> order;
        during = [&](const std::string&) {
            const InstrType type = std::ranges::find(records, driver.lastSession(), &RsrcType::session)->moduleType;
            if (std::ranges::count(order, type) == 0) order.push_back(type);
        };
        step();
        during = [](const std::string&) {};
        return order;
    }

    CTestSegmentId segment;
    CTestSequenceId sequence;
};

} // namespace

TEST_F(CoreSystemRuns, RepeatsAtTheEndOfAListAreLeftToTheModule) {
    open({kHeadInterface, kReadChannel});
    const double positions[] = {1e-6, 1e-6, 2e-6, 2e-6, 2e-6};
    system.setSeg(&segment, 5, positions, Seg::headPosition);
    EXPECT_EQ(commands(), Calls{"seqSegHeadPosFine 3 [1e-06 1e-06 2e-06] null"});

    const double delays[] = {0.001, 0.001, 0.001}, widths[] = {0.001, 0.002, 0.002};
    system.setSeg(&segment, 3, delays, widths, Seg::bnc2);
    EXPECT_THAT(commands(), testing::ElementsAre(testing::EndsWith("2 [0.001 0.001] [0.001 0.002]")));
    EXPECT_NE(segment.bnc2.bnc.driverId, 0u);

    // Two registers a point: only whole points go.
    const std::int32_t addresses[] = {1, 1, 1, 1, 1, 1}, bits[] = {0, 0, 0, 0, 0, 0}, values[] = {0, 1, 1, 1, 1, 1};
    system.setSeg(&segment, 2, 3, addresses, bits, bits, values, Seg::readChannelRegisters);
    EXPECT_THAT(commands(), testing::ElementsAre(testing::EndsWith("[0 1 1 1]")));
}

TEST_F(CoreSystemRuns, KindsWithoutSuchValuesAreLeftAlone) {
    open({kHeadInterface, kScope, kAnalyser});
    const std::int16_t words[] = {1};
    const double numbers[] = {1};
    system.setSeg(&segment, 1, words, Seg::triggerInterval);
    system.setSeg(&segment, 1, numbers, Seg::bnc1);
    system.setSeg(&segment, 1, numbers, Seg::oscilloscope);
    system.delSeg(&segment, Seg::spectrumAnalyser);
    system.delSeq(&sequence, Seq::spectrumAnalyser);
    EXPECT_EQ(driver.takeCalls(), Calls{});
}

TEST_F(CoreSystemRuns, SequencesListTheSegmentsHandlesInTheDriversOrder) {
    open({kOldGenerator, kParametric, kReadChannel});
    CTestSegmentId second;
    const CTestSegmentId* segments[] = {&segment, &second};
    const std::int16_t steps[] = {3, 4};
    const auto number = [](auto&... ids) {
        std::uint32_t handle = 0;
        ((ids.driverId = ++handle), ...);
    };
    CParamSegId& p = second.param;
    number(p.measPar, p.bitRate, p.repPer, p.aper, p.trigDel, p.range);
    CBertSegId& b = second.bert;
    number(b.oper, b.dataSeg, b.regs, b.extWritGateDel, b.extWritGateAper);
    CDatGenSegId& d = second.datGen;
    number(d.bitRate, d.datPat, d.gateAper, d.dataAper, d.precVal0, d.precVal1, d.precVal2, d.precVal3, d.gateDel,
           d.dataDel);
    const std::uint32_t h[][2] = {{0, 0}, {0, 1}, {0, 2}, {0, 3}, {0, 4}, {0, 5},
                                  {0, 6}, {0, 7}, {0, 8}, {0, 9}, {0, 10}};

    CTestSeqId direct[3];
    system.setParamSeq(&direct[0], 2, steps, h[1], h[2], h[3], h[4], h[5], h[6]);
    system.setBertSeq(&direct[1], 2, steps, h[1], h[2], h[3], h[4], h[5]);
    system.setDatGenSeq(&direct[2], 2, steps, h[1], h[2], h[3], h[4], h[5], h[6], h[7], h[8], h[9], h[10]);
    const Calls expected = commands();
    ASSERT_EQ(expected.size(), 3u);
    for (Seq kind : {Seq::parametric, Seq::readChannel, Seq::dataGenerator}) {
        system.setSeq(&sequence, 2, steps, segments, kind);
        EXPECT_EQ(sequence[kind].pointCount, 7);
    }
    EXPECT_EQ(commands(), expected);
    system.delSeq(&sequence, Seq::parametric);
    EXPECT_EQ(sequence[Seq::parametric].driverId, 0u);
    EXPECT_NE(sequence[Seq::readChannel].driverId, 0u);
}

TEST_F(CoreSystemRuns, DeletingASequenceOfOneKindLeavesTheOthers) {
    open({kHeadInterface, kGenerator, kParametric, kReadChannel});
    const std::pair<Seq, std::string> rows[] = {
        {Seq::trigger, "seqTrigDel"},          {Seq::bnc1, "seqTrigBNC1Del"},
        {Seq::bnc2, "seqTrigBNC2Del"},         {Seq::headPosition, "seqHeadPosDel"},
        {Seq::writeCurrent, "seqWritCurrDel"}, {Seq::senseCurrent, "seqSensStimDel"},
        {Seq::dataGenerator, "seqDel"},        {Seq::parametric, "seqDel"},
        {Seq::readChannel, "seqDel"},
    };
    const auto handleOf = [](Seq kind) { return 10 + static_cast<std::uint32_t>(kind); };
    for (const auto& [kind, function] : rows)
        sequence[kind].driverId = handleOf(kind);
    for (const auto& [kind, function] : rows) {
        system.delSeq(&sequence, kind);
        EXPECT_EQ(commands(), Calls{function + " " + std::to_string(handleOf(kind))});
    }
}

TEST_F(CoreSystemRuns, HeadInterfaceStartsLastAndIsAwaitedFirst) {
    open({kHeadInterface, kGenerator, kParametric, kReadChannel, kScope, kAnalyser, kAdapter, kCounter, kOptAnalyser});
    driver.answers["opc_Q"] = {1};
    for (int kind = 0; kind < kModuleSeqTypes; ++kind)
        sequence[Seq{kind}] = {.driverId = 1, .pointCount = 1};
    using enum InstrType;
    EXPECT_EQ(reachedBy([&] { system.initImm(&sequence); }),
              (std::vector{optSpectrumAnalyser, dualCounter, oscilloscope, spectrumAnalyser, readChannel, parametric,
                           dataGenerator, spinstand, headInterface}));
    EXPECT_EQ(reachedBy([&] { system.wai(&sequence); }),
              (std::vector{headInterface, dataGenerator, parametric, readChannel, oscilloscope, spectrumAnalyser,
                           dualCounter, optSpectrumAnalyser}));

    driver.statuses = {{"abor", 0xBFFF0015}, {"dcl", 0xBFFF0015}};
    EXPECT_EQ(reachedBy([&] { system.abor(); }),
              (std::vector{dualCounter, oscilloscope, optSpectrumAnalyser, spectrumAnalyser, readChannel, parametric,
                           dataGenerator, headInterface}));
}

TEST_F(CoreSystemRuns, PolaritiesLastForOneRunAndTheHeadAmplifierIsChecked) {
    open({kHeadInterface, kGenerator});
    const auto run = [&] {
        system.setupModSsIf(&sequence, ModuleSensCurrPolModeType{1}, ModuleWritDataPolModeType{1}, false);
        system.checkModSsIf(&sequence);
    };
    driver.answers["headAmpStatus_Q"] = {static_cast<double>(tkr7300_ERROR_HARD_HAMP)};
    run();
    EXPECT_EQ(driver.takeCalls(), Calls{});
    sequence[Seq::senseCurrent].pointCount = 1;
    EXPECT_ERROR(run(), 0x80001112, "");
    EXPECT_EQ(commands(), (Calls{"sensStimPolWrit 0 1", "sensStimPolWrit 0 0"}));
    driver.answers["headAmpStatus_Q"] = {static_cast<double>(tkr7300_ERROR_THERMAL_ASPERITY)};
    run();
    commands();
    system.setupModSsIf(&sequence, ModuleSensCurrPolModeType{0}, ModuleWritDataPolModeType{0}, false);
    EXPECT_EQ(commands(), Calls{}) << "it has that polarity";
}

TEST_F(CoreSystemRuns, AnalysersHearOfTheirGatesOnlyWhenThoseChange) {
    const struct {
        Seq kind;
        std::function<void(double aperture)> level;
        std::function<void(double aperture, double start)> spectrum;
    } analysers[] = {
        {Seq::spectrumAnalyser, [&](double aperture) { system.setupModSa(&sequence, 0.001, aperture, 1e7, 1e4); },
         [&](double aperture, double start) {
             system.setupModSa(&sequence, 0.001, aperture, 1e4, 1, 0, start, 1e7, 0, SaDetType{0}, 1);
         }},
        {Seq::optSpectrumAnalyser, [&](double aperture) { system.setupModOptSa(&sequence, 0.001, aperture, 1e7, 1e4); },
         [&](double aperture, double start) {
             system.setupModOptSa(&sequence, 0.001, aperture, 1e4, 1, 0, start, 1e7, OptSaDetType{0}, 1);
         }},
    };
    open({kAnalyser, kOptAnalyser});
    for (const auto& [kind, level, spectrum] : analysers) {
        SCOPED_TRACE(static_cast<int>(kind));
        level(0.002);
        EXPECT_EQ(driver.takeCalls(), Calls{}); // it takes no part

        sequence[kind].pointCount = 1;
        const auto sentFor = [&, &setUp = level](double aperture) {
            setUp(aperture);
            return calls({"delayTime", "apertureTime"});
        };
        EXPECT_EQ(sentFor(0.002), (Calls{"delayTime 0.001", "apertureTime 0.002"}));
        EXPECT_EQ(sentFor(0.002), Calls{});
        EXPECT_EQ(sentFor(0.003), Calls{"apertureTime 0.003"});
        reset();
        commands();
        EXPECT_EQ(sentFor(0.003), (Calls{"delayTime 0.001", "apertureTime 0.003"}));
        during = [](const std::string& call) {
            if (call.find("0.004") != call.npos) throw CTestErrorInfo(tkr7300_ERROR_HARD, "", "", "", 0);
        };
        EXPECT_THROW(level(0.004), CTestErrorInfo);
        commands();
        EXPECT_EQ(sentFor(0.003), Calls{"apertureTime 0.003"}) << "it may have taken the other one";

        EXPECT_ERROR(spectrum(0.006, 1e7), 0x80001003, "SA Sweep Frequency");
        spectrum(0.006, 1e6);
        EXPECT_EQ(calls({"delayTime", "apertureTime"}), Calls{"apertureTime 0.006"});
        EXPECT_EQ(sequence[kind].spectrum, 1);
    }
}

TEST_F(CoreSystemRuns, OscilloscopeMustComeNearTheClockAndTheTime) {
    open({kScope});
    sequence[Seq::oscilloscope].pointCount = 1;
    system.setWaveOverSampleRate(4);
    system.setWaveAverage(1);
    const auto setUp = [&](double clock, double time) {
        driver.answers["sampCloc_Q"] = {clock};
        driver.answers["acqTime_Q"] = {time};
        system.setupModDso(&sequence, 1e8, 1000);
    };
    setUp(3.7e8, 1.013e-5);
    EXPECT_EQ(commands(), (Calls{"sampCloc 4e+08", "acqTime 1.02204e-05"}));
    EXPECT_ERROR(setUp(3.5e8, 1.013e-5), 0x80001001, "Can't set required sampling clock .");
    EXPECT_ERROR(setUp(4e8, 1.011e-5), 0x80001001, "Can't set required sampling time .");
}

TEST_F(CoreSystemRuns, TrackDataOfAnOlderReadChannelMustFitIntoARevolution) {
    driver.answers["tracGatePer_Q"] = {0.0093};
    open({kOldReadChannel});
    sequence[Seq::readChannel].pointCount = 1;
    system.setupModBert(&sequence, false);
    EXPECT_EQ(system.qryDataSourExt(), 1);
    system.setBertTrigDel(4e-4);
    EXPECT_ERROR(system.setupModBert(&sequence, false), 0x80001117, "BER Trigger Setting Conflict.");
    sequence[Seq::readChannel].pointCount = 0;
    system.setupModBert(&sequence, false);
    EXPECT_EQ(system.qryDataSourExt(), 0);
}

TEST_F(CoreSystemRuns, ComparatorsThresholdsDifferTenfoldAtMost) {
    open({kCounter});
    const auto start = [&](double positive, double negative) {
        system.initDualCounComptr(1, ModuleComptrHystLevelType{0}, 0.001, 0.001, positive, negative);
    };
    EXPECT_ERROR(start(0.5, -0.04), 0x80001003, "Threshold");
    EXPECT_ERROR(start(0.04, -0.5), 0x80001003, "Threshold");
    EXPECT_ERROR(start(100, -100), 0x80001003, "Threshold");
    EXPECT_EQ(commands(), Calls{});
    start(0.4, -0.04);
    EXPECT_EQ(calls({"thr"}), Calls{"thr 0.4 -0.04"});
}
