#include "tests/core/sequence/fixture.h"

#include <atomic>
#include <future>
#include <sstream>
#include <thread>

namespace test {
namespace {

using CoreSequence = Recorded;
using Kinds = std::vector<int>;
using enum TestModule;
using testing::ElementsAre;

const Kinds kAllSequences = {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 12};

TEST_F(CoreSequence, GoesFromBuildingToSetUpAndBack) {
    EXPECT_RAISES(CTestSequence(&env, 0), 0x80001003);
    auto* made = new CTestSequence(&env, 2);
    made->addTestSegment(segment(2, {move(), write(dataGenerator, true)}));
    made->addTestSegment(segment(3, {read()}));
    EXPECT_RAISES(made->setup(), 0x80001222);
    EXPECT_RAISES(made->exec(), 0x80001222);
    made->addTestSegment(nullptr);
    EXPECT_RAISES(made->addTestSegment(nullptr), 0x80001223);
    EXPECT_RAISES(made->exec(), 0x80001224);

    made->setup();
    EXPECT_EQ(kinds("setSeq"), kAllSequences);
    const std::map<int, std::vector<int>> steps = {{0, {4, 3}}, {1, {0, 0}}, {2, {0, 0}},  {3, {2, 0}},
                                                   {4, {4, 0}}, {5, {0, 3}}, {6, {4, 0}},  {7, {0, 3}},
                                                   {8, {0, 0}}, {9, {0, 0}}, {10, {0, 0}}, {12, {0, 0}}};
    EXPECT_EQ(system.steps, steps);
    made->setup();
    EXPECT_EQ(system.take(), Calls{});

    made->free();
    EXPECT_EQ(kinds("delSeq"), kAllSequences);
    made->free();
    EXPECT_EQ(system.take(), Calls{});
    EXPECT_RAISES(made->exec(), 0x80001224);
}

TEST_F(CoreSequence, SpectrumIsItsLastPointAndOneModuleWrites) {
    for (TestModule analyser : {spectrumAnalyser, optSpectrumAnalyser}) {
        CTestPrimitive* spectrum = read(analyser, Option::spectrum);
        CTestSegment* once = segment(1, {write(), spectrum});
        EXPECT_RAISES(sequence({segment(2, {move()}), once})->setup(), 0);
        for (CTestSequence* wrong : {sequence({segment(2, {spectrum})}), sequence({segment(1, {spectrum, move()})}),
                                     sequence({segment(1, {spectrum, spectrum})}), sequence({once, once})}) {
            EXPECT_RAISES(wrong->setup(), 0x80001225);
            EXPECT_FALSE(wrong->isSetup());
        }
    }
    EXPECT_RAISES(sequence({segment(1, {write()}), segment(1, {write(readChannel)})})->setup(), 0x80001225);
}

TEST_F(CoreSequence, BothAnalysersMayShareTheirLineInOneRead) {
    for (TestModule analyser : {spectrumAnalyser, optSpectrumAnalyser})
        info(analyser)->setTrig(ModuleTrigLineType::bnc2);
    CTestPrimitive* both = primitive(
        {module(Op::read, spectrumAnalyser, Option::level), module(Op::read, optSpectrumAnalyser, Option::level)});
    EXPECT_RAISES(sequence({segment(3, {both, move()}), segment(1, {both})})->setup(), 0);
    EXPECT_RAISES(sequence({segment(3, {both, move(), read(spectrumAnalyser, Option::level)})})->setup(), 0x80001225);
}

TEST_F(CoreSequence, AModuleTakesTheTriggerOfAnotherOnlyWhereItReadsTheSameThen) {
    for (TestModule sharing : {parametric, gateOutput})
        info(sharing)->setTrig(ModuleTrigLineType{1});
    CTestPrimitive *own = read(), *foreign = read(gateOutput), *weaker = read(), *relative = read();
    weaker->setTestParameter(Param::senseCurrent, -0.003);
    relative->setTestParameterMode(Param::senseCurrent, false);
    CTestPrimitive *sectored = read(parametric, Option::taa, true),
                   *foreignSectored = read(gateOutput, Option::taa, true);
    const struct {
        const char* name;
        CTestSequence* sequence;
        std::uint32_t status;
    } rows[] = {
        {"only reads", sequence({segment(9, {own, foreign, own}), segment(1, {own, move()})}), 0},
        {"no loops", sequence({segment(0, {foreign}), segment(2, {move(), own})}), 0},
        {"a move", sequence({segment(1, {foreign, move()}), segment(1, {own})}), 0x80001225},
        {"an erasure", sequence({segment(1, {foreign, erase(), own})}), 0x80001225},
        {"a write", sequence({segment(1, {foreign, write(), own})}), 0x80001225},
        {"another stimulus", sequence({segment(1, {foreign, weaker})}), 0x80001225},
        {"a relative stimulus", sequence({segment(1, {foreign, relative})}), 0x80001225},
        {"a pulse without a read", sequence({segment(1, {primitive({module(Op::move, gateOutput)}), own})}),
         0x80001225},
        {"the move comes after the second point", sequence({segment(2, {own, move(), foreign})}), 0},
        {"but before the third", sequence({segment(3, {own, move(), foreign})}), 0x80001225},
        {"the same sectors", sequence({segment(2, {foreignSectored, sectored})}, 2), 0},
        {"other sectors", sequence({segment(1, {foreign, sectored})}, 2), 0x80001225},
    };
    for (const auto& [name, made, status] : rows) {
        SCOPED_TRACE(name);
        EXPECT_RAISES(made->setup(), status);
    }
}

TEST_F(CoreSequence, NewLoopCountMustKeepTheseRules) {
    CTestSegment *spectrum = segment(1, {read(spectrumAnalyser, Option::spectrum)}), *idle = segment(0, {write()});
    CTestSequence *swept = run(sequence({spectrum})), *mixed = run(sequence({idle, segment(1, {write(readChannel)})}));
    spectrum->setNumOfLoop(2);
    idle->setNumOfLoop(1);
    for (CTestSequence* wrong : {swept, mixed}) {
        EXPECT_RAISES(wrong->exec(), 0x80001225);
        EXPECT_RAISES(wrong->setup(), 0x80001225);
        EXPECT_FALSE(wrong->isSetup());
    }
}

TEST_F(CoreSequence, FirstReadsOfASegmentThatHadNoLoopsAreRepeatedAsConfigured) {
    CTestSegment* reads = segment(0, {read(readChannel, Option::bitErrorRate)});
    CTestSequence* made = sequence({reads});
    made->setTestConfig(Config::bertRepetitions, 3);
    run(made);
    EXPECT_EQ(env.qryBertRepCoun(), 1);
    reads->setNumOfLoop(1);
    made->exec();
    EXPECT_EQ(env.qryBertRepCoun(), 3);
}

TEST_F(CoreSequence, SharedSegmentGetsTheGatesOfEachMainTriggerDelay) {
    CTestSegment* shared = segment(1, {read()});
    CTestSequence *early = sequence({shared}), *late = sequence({shared}), *between = sequence({segment(1, {move()})});
    for (CTestSequence* made : {late, between})
        made->setTestConfig(Config::mainTriggerDelayMode, TestMainTrigDelayMode::trackOffsetCompensation);
    for (CTestSequence* made : {late, early, between})
        run(made);
    system.take();
    late->exec(); // finds its delay in force, and the segment as `early` left it
    EXPECT_THAT(kinds("setSeg"), testing::Contains(22));
    late->exec();
    EXPECT_EQ(kinds("setSeg"), Kinds{});
}

TEST_F(CoreSequence, StepsBeyondSixteenBitsAreRefused) {
    CTestSegment* many = segment(1024, {write(dataGenerator, true)});
    CTestSequence* made = sequence({many}, 64);
    EXPECT_RAISES(made->setup(), 0x80001003);
    EXPECT_FALSE(made->isSetup());
    EXPECT_FALSE(many->isSetup());
    EXPECT_RAISES(sequence({segment(32767, {move()})})->setup(), 0);
}

TEST_F(CoreSequence, SharedSegmentStaysUntilItsLastSequenceIsFreed) {
    CTestSegment* shared = segment(1, {write(dataGenerator, true)});
    CTestSequence *two = sequence({shared}, 2), *three = sequence({shared, shared}, 3);
    two->setup();
    three->setup();
    EXPECT_EQ(system.segments[8].size(), 3U);
    two->exec();
    EXPECT_EQ(system.segments[8].size(), 2U);

    three->free();
    EXPECT_EQ(kinds("delSeg"), Kinds{});
    two->free();
    const Kinds deleted = kinds("delSeg");
    EXPECT_EQ(deleted.size(), 31U);
    EXPECT_EQ(deleted.back(), 31);
}

TEST_F(CoreSequence, FailedSetUpFreesOnlyWhatItSetUp) {
    CTestSegment *shared = segment(1, {move()}), *own = segment(1, {write()});
    CTestSequence *good = sequence({shared}), *bad = sequence({own, shared});
    good->setup();
    system.failures = {{"setSeg 8", 0x80001001}, {"delSeq 3", 0x80001002}};
    EXPECT_RAISES(bad->setup(), 0x80001001);
    EXPECT_FALSE(bad->isSetup());
    EXPECT_FALSE(own->isSetup());

    system.failures.clear();
    EXPECT_RAISES(good->exec(), 0);
    EXPECT_RAISES(run(bad), 0);
}

TEST_F(CoreSequence, FreeingGoesOnAfterAFailure) {
    CTestSegment* held = segment(1, {move()});
    CTestSequence* made = run(sequence({held}));
    system.failures = {{"delSeq 0", 0x80001001}, {"delSeg 4", 0x80001002}};
    EXPECT_EQ(errorOf([&] { made->free(); }), "..\\ctestseq: delSeq 0");
    EXPECT_EQ(system.take("del").size(), 12U + 31U);
    EXPECT_FALSE(made->isSetup() || held->isSetup());
}

TEST_F(CoreSequence, NewLoopCountRebuildsTheModulesThatTheSegmentUses) {
    CTestSegment* reads = segment(1, {read()});
    CTestSequence *holder = sequence({segment(1, {write()}), reads}), *other = sequence({segment(1, {read()})});
    holder->setup();
    run(other);
    reads->setNumOfLoop(5);
    EXPECT_TRUE(other->qryExecEndStatus());

    system.take();
    other->exec();
    EXPECT_EQ(kinds("setSeq"), Kinds{});
    holder->exec();
    EXPECT_EQ(kinds("setSeq"), (Kinds{0, 1, 2, 3, 4, 5, 7}));
    EXPECT_THAT(system.steps[7], ElementsAre(0, 5));
    reads->setNumOfLoop(6);
    holder->setup();
    EXPECT_EQ(kinds("delSeq"), (Kinds{0, 1, 2, 3, 4, 5, 7}));
}

TEST_F(CoreSequence, MovedTriggerPortReachesTheHeadInterface) {
    CTestSegment* reads = segment(2, {read()});
    CTestSequence* made = run(sequence({reads}));
    info(parametric)->setTrig(ModuleTrigLineType::bnc1);
    env.updateAll();
    sequence({reads})->setup(); // must not build on the segment as it was
    EXPECT_EQ(system.segments[2].size(), 4U);

    system.steps.clear();
    made->exec();
    EXPECT_THAT(system.steps[1], ElementsAre(2));
}

TEST_F(CoreSequence, RunPreparesStartsWaitsChecksAndFetches) {
    CTestSequence* made = sequence({segment(1, {read(readChannel, Option::bitErrorRate)})}, 4);
    made->setup();
    made->setTestConfig(Config::bertRepetitions, 3);
    made->setTestConfig(Config::bertErrorThreshold, 0.5);
    made->setTestConfig(Config::mainTriggerDelayMode, TestMainTrigDelayMode::trackOffsetCompensation);
    made->setTestConfig(Config::optSaCentre, 7e7);
    system.defaultPolarity = 2;
    system.take();
    made->exec();
    EXPECT_THAT(system.take(),
                ElementsAre("setBertReadErrRep 3", "setBertErrThr 0.5", "setTriggerDelay 3e-06", "subseg 0",
                            "setOutTrigSectCoun 4", "setSeg 0", "setSeg 2", "setSeg 3", "setSeg 13", "setSeg 14",
                            "setSeg 15", "setSeg 16", "setSeg 21", "setSeg 22", "setSeg 25", "setSeg 28", "setSeg 29",
                            "updateCalDataTable", "updateHeadAmpGain", "gate 1 0.0002 1e-05 0 1",
                            "gate 1 0.0002 1e-05 0 1", "setupModBert 1", "setupModSsIf 2 0 0",
                            "setupModSa 0.0002 0.00979 2e+08 10000", "setupModOptSa 0.0002 0.00979 7e+07 10000",
                            "setupModDso 1e+08 2", "initImm", "waitStart", "wai", "waitStop", "checkModSsIf",
                            "fetchErrors", "fetchQuality", "fetchBursts"));
    EXPECT_TRUE(made->qryExecEndStatus());

    made->setTestConfig(Config::bertRepetitions, -1);
    made->exec();
    EXPECT_EQ(system.take().at(0), "subseg 0");
    EXPECT_EQ(env.qryBertRepCoun(), 3);

    system.revolution = 4 * 1.4e-4;
    EXPECT_RAISES(made->exec(), 0x80001003);
    EXPECT_FALSE(made->qryExecEndStatus());
}

TEST_F(CoreSequence, SpectrumRunsFreelyWithTheAnalysersSettings) {
    CTestSequence* made = sequence({segment(1, {read(spectrumAnalyser, Option::spectrum)})});
    made->setTestConfig(Config::saGateMode, TestGateMode::delayAndAperture);
    made->setTestConfig(Config::optSaGateMode, TestGateMode::delayOnly);
    made->setTestConfig(Config::senseCurrentPolarity, ModuleSensCurrPolModeType{0});
    made->setTestConfig(Config::saStart, 1e6);
    made->setTestConfig(Config::saDetector, SaDetType{1});
    made->setTestConfig(Config::saSweeps, 100);
    made->setTestConfig(Config::saGatedSweep, false);
    run(made);
    const std::string videoStep = std::to_string(system.saModule().convSpecVbwToEnum(1e4, 1e4));
    EXPECT_THAT(system.take(),
                testing::IsSupersetOf(Calls{"gate 1 2 1e-06 0 0.0008 0 0.003 1",
                                            "gate 1 3 1e-06 0.0001 0.0008 0 0.0004 1", "setupModSsIf 0 0 1",
                                            "setupModSa 0 0.003 10000 " + videoStep + " 0 1e+06 3e+08 0 1 100"}));

    made = sequence({segment(1, {read(optSpectrumAnalyser, Option::spectrum)})});
    made->setTestConfig(Config::optSaGateMode, TestGateMode::fractions);
    run(made); // at its narrowest bandwidth
    const std::string optionalStep = std::to_string(system.optSaModule().convOptSaSpecVbwToEnum(1e4, 1e4));
    EXPECT_THAT(system.take(),
                testing::IsSupersetOf(Calls{"gate 1 1 1e-06 0.0001 0.0014 0 1 1", "setupModSsIf 1 0 1",
                                            "setupModOptSa 0 1 10000 " + optionalStep + " 1 1e+08 3e+08 0 1"}));
}

TEST_F(CoreSequence, FailedOrAbortedRunCleansUpAndTellsItsFirstError) {
    CTestSequence* made = run(sequence({segment(1, {read()})}));
    auto ending = [&](std::uint32_t status, std::size_t count) {
        EXPECT_RAISES(made->exec(), status);
        EXPECT_FALSE(made->qryExecEndStatus());
        const Calls calls = system.take();
        return Calls(calls.end() - count, calls.end());
    };
    system.failures = {{"checkModSsIf", 0x80001002}, {"abor", 0x80001004}, {"initImm", 0x80001001}};
    EXPECT_THAT(ending(0x80001001, 3), ElementsAre("initImm", "abor", "checkModSsIf"));
    system.failures.erase("initImm");
    system.whileWaiting = [] { ErrorSource{"below"}.raise(tkr7300_ERROR_NO_OPTION); };
    EXPECT_THAT(ending(0x8000100D, 4), ElementsAre("wai", "waitStop", "abor", "checkModSsIf"));
    system.whileWaiting = nullptr;
    system.abortRequested = true;
    EXPECT_THAT(ending(0xBFFF0030, 4), ElementsAre("wai", "waitStop", "abor", "checkModSsIf"));
    system.abortRequested = false;
    EXPECT_THAT(ending(0x80001002, 2), ElementsAre("waitStop", "checkModSsIf"));
    system.failures = {{"fetchParam", 0x80001005}};
    EXPECT_THAT(ending(0x80001005, 1), ElementsAre("fetchParam"));
    system.failures.clear();
    EXPECT_RAISES(made->exec(), 0);
}

TEST_F(CoreSequence, OtherSequencesHearOfARun) {
    struct External : CTestSeqBase {
        int notices = 0;
        void exec() override {}
        void abor() override {}
        void execOtherSequence() override { ++notices; }
    } external;
    env.setExtSeq(&external);
    CTestSequence *first = run(sequence({segment(1, {move()})})), *second = run(sequence({segment(1, {move()})}));
    EXPECT_FALSE(first->qryExecEndStatus());
    first->exec();
    EXPECT_FALSE(second->qryExecEndStatus());
    EXPECT_EQ(external.notices, 3);
}

TEST_F(CoreSequence, OtherThreadsNeverReachASequenceThatIsDeleted) {
    CTestSequence* made = run(sequence({segment(1, {move()})}));
    std::promise<void> waiting, released;
    std::atomic<bool> deleted = false;
    system.whileWaiting = [&] {
        waiting.set_value();
        released.get_future().wait();
        EXPECT_FALSE(deleted);
    };
    std::jthread waiter([&] { env.wai(); });
    waiting.get_future().wait();
    system.take();
    env.abort(); // does not queue behind the waiter
    EXPECT_EQ(system.take(), Calls{"abor"});

    std::jthread deleter([&] { delete made, deleted = true; });
    released.set_value();
    deleter.join();
    waiter.join();
    system.take();
    env.abort();
    env.wai();
    EXPECT_EQ(system.take(), Calls{});
}

TEST_F(CoreSequence, ConfigurationRefusesKeepsOrDropsResults) {
    constexpr std::uint32_t kKeeps = 1, kDrops = 0;
    struct Case {
        int item;
        ConfigValue value;
        std::uint32_t outcome;
    };
    const Case cases[] = {
        {6, 1, kKeeps},
        {6, -1, kDrops},
        {6, 0, 0x80001003},
        {6, 1000000, kDrops},
        {6, 1000001, 0x80001003},
        {2, 2e8, kDrops},
        {2, 5, kDrops}, // of another type
        {13, 101, 0x80001003},
        {26, 0, 0x80001003},
        {31, 0.0, kKeeps},
        {31, 1.0, kDrops},
        {31, 1.01, 0x80001003},
        {15, TestGateMode::none, kKeeps},
        {3, TestGateMode{5}, 0x80001003},
        {30, TestMainTrigDelayMode{0}, kKeeps},
        {0, ModuleSensCurrPolModeType{2}, 0x80001104},
        {1, ModuleWritDataPolModeType{1}, 0x8000111B},
    };
    system.polarities = false;
    CTestSequence* made = sequence({segment(1, {move()})});
    for (const Case& c : cases) {
        run(made);
        const std::uint32_t refusal = statusThrownBy([&] { made->setTestConfig(Config{c.item}, c.value); });
        EXPECT_EQ(refusal != 0 ? refusal : made->qryExecEndStatus() ? kKeeps : kDrops, c.outcome) << c.item;
    }
}

TEST_F(CoreSequence, ConfigurationAnswersWhatTheInstrumentsHave) {
    CTestSequence* made = sequence({});
    auto readBack = [&](Config item, double value) {
        made->setTestConfig(item, value);
        made->qryTestConfig(item, value);
        return value;
    };
    EXPECT_EQ(readBack(Config::optSaBandwidth, 3.1e4), 3e4);
    EXPECT_EQ(readBack(Config::optSaSpectrumBandwidth, 1.1e5), 1e5);
    EXPECT_EQ(readBack(Config::optSaVideoBandwidth, 3.1e4), 3e4);
    EXPECT_EQ(readBack(Config::saBandwidth, 3.1e4), system.saModule().qryRealRbw(3.1e4));
    EXPECT_EQ(readBack(Config::dsoPeriods, 9.0), 9.0); // neither set nor read as a double
    std::int32_t periods = 0;
    made->qryTestConfig(Config::dsoPeriods, periods);
    EXPECT_EQ(periods, 2);

    Values boundaries(17, 1e-3), read(16);
    std::int16_t count = 0;
    EXPECT_RAISES(made->setTestConfig(Config::subsegments, 17, boundaries.data()), 0x80001003);
    made->setTestConfig(Config::subsegments, 16, boundaries.data());
    made->qryTestConfig(Config::subsegments, &count, read.data());
    EXPECT_EQ(count, 16);
    EXPECT_EQ(read, Values(16, 1e-3));
}

TEST_F(CoreSequence, PrintsItself) {
    CTestPrimitive* reading = read(parametric, Option::pulseWidth, true);
    const double positions[] = {1, 2.5};
    reading->setTestParameter(Param::headPosition, 2, positions);
    std::ostringstream text;
    sequence({segment(12, {reading})}, 11)->print(text);
    std::string expected = "Sequence: [0-9]+\n  NOS:11 sensCurrPolMode: 1\n"
                           "  Segment: [0-9]+ loopCoun=12 update_mode=0xffffffff\n";
    for (std::string indent : {"    ", "      "}) {
        for (const char* label : {"bitRate", "sensCurr", "sensVolt", "sensPow", "erasCurr", "writCurr"})
            expected += indent + label + ":[0-9]+ par=0 start=0 end=0 coun=0 fix=1 val=[{][}]\n";
        expected += indent + "headPos:[0-9]+ par=0 start=0 end=0 ";
        expected += indent.size() == 4 ? "coun=0 fix=1 val=[{][}]\n    Primitive: [0-9]+ sector=T\n"
                                       : "coun=2 fix=1 val=[{]1, 2.5[}]\n";
    }
    EXPECT_THAT(text.str(), testing::MatchesRegex(expected + "      Module: [0-9]+ ope=Read opt=PW repCoun=1\n"));
}

} // namespace
} // namespace test
