#include "tests/core/sequence/fixture.h"

namespace test {
namespace {

using CoreSegment = Recorded;
using Kinds = std::vector<int>;
using enum TestModule;

CTestModule* moduleOf(const CTestPrimitive* primitive) { return primitive->qryTestModuleList().front(); }

void setGate(CTestModule* module, int mode, double delay, double aperture) {
    module->setTestProperty(TestProperty::gateMode, TestGateMode{mode});
    module->setTestProperty(TestProperty::triggerDelay, delay);
    if (mode != 4) module->setTestProperty(TestProperty::aperture, aperture);
}

TEST_F(CoreSegment, IsBuiltUntilItIsCompleted) {
    auto* open = new CTestSegment(&env, 1);
    EXPECT_RAISES(open->setup(1), 0x80001220);
    EXPECT_RAISES(sequence({open}), 0x80001220);
    EXPECT_EQ(open->addTestPrimitive(nullptr), nullptr);
    EXPECT_RAISES(open->addTestPrimitive(move()), 0x80001221);
    EXPECT_RAISES(segment(0, {})->qryTestParameterList(Param::bitRate), 0x80001003);
}

TEST_F(CoreSegment, SectoredPrimitiveHasAPointInEachSectorButOneTrigger) {
    CTestPrimitive *whole = write(), *sectored = write(dataGenerator, true);
    whole->setTestParameter(Param::writeCurrent, 9.0);
    sectored->setTestParameterMode(Param::writeCurrent, false);
    sectored->setTestParameter(Param::writeCurrent, 0.0, 3.0);
    CTestSegment* made = segment(3, {whole, sectored});
    made->setTestParameter(Param::writeCurrent, 10.0, 30.0);
    sequence({made}, 4)->setup();

    EXPECT_EQ(system.steps[6], std::vector{15});
    EXPECT_EQ(system.steps[0], std::vector{6});
    EXPECT_EQ(system.segments[0], (Values{7, 0, 7, 0, 7, 0}));
    EXPECT_EQ(system.segments[5], (Values{9, 10, 11, 12, 13, 9, 20, 21, 22, 23, 9, 30, 31, 32, 33}));
}

TEST_F(CoreSegment, HeadInterfaceGetsPositionsCurrentsAndTriggers) {
    CTestPrimitive *moving = move(), *erasing = erase(), *writing = write(), *reading = read();
    moving->setTestParameter(Param::headPosition, 1e-7);
    for (CTestPrimitive* step : {erasing, writing}) {
        step->setTestParameter(Param::eraseCurrent, 0.010);
        step->setTestParameter(Param::writeCurrent, 0.020);
    }
    reading->setTestParameter(Param::senseCurrent, 3.0);
    reading->setTestParameter(Param::senseVoltage, 4.0);
    reading->setTestParameter(Param::sensePower, 5.0);
    CTestSegment* made = setUp(segment(1, {moving, erasing, writing, reading}));

    EXPECT_EQ(system.segments[1], (Values{0x01, 0x0C, 0x0C, 0x12}));
    EXPECT_EQ(system.segments[4], Values{1e-7});
    EXPECT_EQ(system.segments[5], (Values{0.010, 0.020}));
    for (auto [mode, stimulus] : {std::pair{1, 4.0}, {2, 5.0}, {7, 3.0}}) {
        system.stimulusMode = mode;
        env.update(changed::kSenseStimulus);
        made->execUpdate();
        EXPECT_EQ(system.segments[6], Values{stimulus});
    }
}

TEST_F(CoreSegment, SlowInstrumentsStretchTheTriggerInterval) {
    auto intervals = [&](CTestSegment* made) { return setUp(made), system.segments[0]; };
    CTestPrimitive *level = read(spectrumAnalyser, Option::level), *other = read(optSpectrumAnalyser, Option::level);
    EXPECT_EQ(intervals(segment(1, {level})), Values{1});
    EXPECT_EQ(intervals(segment(1, {level, level, other, move(), other})), (Values{2, 1, 1, 7, 2}));
    system.vxiAnalyser = true;
    EXPECT_EQ(intervals(segment(2, {level, other, other})), (Values{1, 2, 1, 1, 2, 2}));

    system.arming = false;
    CTestSegment* errors = segment(
        1, {write(readChannel), read(readChannel, Option::bitErrorRate), read(readChannel, Option::channelQuality)});
    setUp(errors);
    env.updateBertRepCoun(5);
    EXPECT_EQ(reprogrammed(errors), Kinds{0});
    EXPECT_EQ(system.segments[0], (Values{7, -5, 1}));
}

TEST_F(CoreSegment, ReprogramsOnlyWhatAChangeConcerns) {
    const std::pair<UpdateFlags, Kinds> cases[] = {
        {0x1, {8, 18, 20}},
        {0x2, {6}},
        {0x4, {5}},
        {0x10, {9}},
        {0x80, {12}},
        {0x100, {4}},
        {0x200, {7, 9, 10, 11, 12, 17, 20, 25, 26}},
        {0x400, {2, 3, 13, 14, 15, 16, 21, 22, 25, 28, 29}},
        {0x1000, {19}},
        {0x2000, {0, 1, 2, 3, 13, 14, 15, 16, 20, 21, 22, 25, 28, 29}},
        {0x4000, {8, 7, 25, 26}},
        {0x8000, {20}},
        {0x80000, {20}},
        {0x200000, {25, 27}},
        {0x400000, {}},
        {0x2000000, {}},
    };
    CTestSegment* made = setUp(segment(1, {write(), read()}));
    for (const auto& [flags, kinds] : cases) {
        env.update(flags);
        EXPECT_EQ(reprogrammed(made), kinds) << std::hex << flags;
    }
}

TEST_F(CoreSegment, HearsOnlyOfObjectsThatItUses) {
    CTestParameter<double> offset(&env, Param::headPosition);
    CTestPrimitive *moving = move(), *reading = read();
    moving->setTestParameter(Param::headPosition, &offset);
    CTestSegment *moves = setUp(segment(1, {moving})), *reads = setUp(segment(1, {reading}));

    offset.setValue(2e-7);
    moduleOf(reading)->setTestProperty(TestProperty::option, Option::pulseWidth);
    EXPECT_EQ(reprogrammed(moves), Kinds{4});
    EXPECT_EQ(system.segments[4], Values{2e-7});
    EXPECT_EQ(reprogrammed(reads), Kinds{19});
    EXPECT_EQ(system.segments[19], Values{11});

    pattern()->setPatRep(5);
    reads->setTestParameter(Param::senseCurrent, 1.0);
    EXPECT_EQ(reprogrammed(moves), Kinds{});
    EXPECT_THAT(reprogrammed(reads), testing::IsSupersetOf({6, 17}));
    EXPECT_EQ(system.segments[17], Values{5});
    pattern()->setRepPer(7);
    EXPECT_THAT(reprogrammed(reads), testing::Contains(17));
    EXPECT_EQ(system.segments[17], Values{7});
    moving->setTestParameter(Param::headPosition, 0.0);
}

TEST_F(CoreSegment, PatternDecidesOnPrecompensationAndFollowsTheRate) {
    CTestDataPattern* rollOff = newPattern();
    rollOff->setPatRollOff(); // ids 1, 2 and 3
    rollOff->setPrecompState(true);
    CTestPrimitive *plain = write(), *rolling = write();
    moduleOf(rolling)->setTestProperty(TestProperty::dataPattern, rollOff);
    for (CTestPrimitive* step : {plain, rolling}) {
        step->setTestParameter(Param::precompensation2, 1e-9);
        step->setTestParameter(Param::bitRate, 1e8);
    }
    CTestSegment* made = setUp(segment(1, {plain, rolling}));
    EXPECT_EQ(system.segments[11], (Values{0, 1e-9}));
    EXPECT_EQ(system.segments[7], (Values{4, 1}));

    rolling->setTestParameter(Param::bitRate, 2e7);
    made->execUpdate();
    EXPECT_EQ(system.segments[8], (Values{1e8, 8e7}));
    EXPECT_EQ(system.segments[7], (Values{4, 2}));
}

TEST_F(CoreSegment, GateComesFromModeMarginsAndLimits) {
    auto asked = [&](CTestPrimitive* step) {
        system.take();
        setUp(segment(1, {step}), 4);
        return system.take("gate");
    };
    CTestPrimitive *writing = write(dataGenerator, true), *reading = read(parametric, Option::baseline);
    EXPECT_EQ(asked(writing), Calls{"gate 4 0 0 0 1"});
    EXPECT_EQ(asked(reading), Calls{"gate 1 0.0002 1e-05 0 1"});
    reading->setTestParameterMode(Param::senseCurrent, false);
    EXPECT_EQ(asked(reading), Calls{"gate 1 0.001 1e-05 0 1"});
    setGate(moduleOf(reading), 4, 0.005, 0);
    EXPECT_EQ(asked(reading), Calls{"gate 1 0.005 1e-05 0 1"});
    setGate(moduleOf(reading), 1, 0.25, 0.5);
    EXPECT_EQ(asked(reading), Calls{"gate 1 1 0.0001 0.0003 5e-06 0.25 0.5 1"});
    EXPECT_EQ(system.segments[21], Values{0.25});
    EXPECT_EQ(system.segments[22], Values{0.5});
    setGate(moduleOf(writing), 3, 0.001, 0.002);
    EXPECT_EQ(asked(writing), Calls{"gate 4 3 0 0.0001 1e-06 0.001 0.002 0"});
    EXPECT_EQ(system.segments[14], Values(4, 0.001));
    EXPECT_EQ(system.segments[16], Values(4, 0.002));
}

TEST_F(CoreSegment, BncOutputCarriesAGateOrAPulse) {
    info(gateOutput)->setTrig(ModuleTrigLineType::bnc1);
    info(parametric)->setTrig(ModuleTrigLineType::bnc2);
    CTestPrimitive* gated = write(gateOutput);
    setGate(moduleOf(gated), 2, 0.001, 0.002);
    system.revolution = 1.6e-4;
    setUp(segment(1, {gated, read(), read(parametric, Option::taa, true)}), 2);
    EXPECT_EQ(system.segments[2], (Values{0.001, 0.002}));
    EXPECT_EQ(system.segments[3], (Values{0, 0, 0, 1e-4, 4e-5, 4e-5}));
}

TEST_F(CoreSegment, ReadChannelGetsOperationsAndRegistersOfEveryPoint) {
    CTestPrimitive* errors = read(readChannel, Option::bitErrorRate);
    errors->setTestParameterMode(Param::registers, false);
    CTestSegment* made = segment(2, {write(readChannel), errors});
    made->setTestParameterElemCoun(Param::registers, 2);
    made->setTestParameter(Param::registers, CBertRegElem{{16, 7, 0, 1}, {17, 3, 2, 5}},
                           CBertRegElem{{16, 7, 0, 2}, {17, 3, 2, 6}});
    setUp(made);
    EXPECT_EQ(system.segments[27], (Values{-1, -1, 16, 17, -1, -1, 16, 17, // addresses
                                           0,  0,  7,  3,  0,  0,  7,  3,  // high bits
                                           0,  0,  0,  2,  0,  0,  0,  2,  // low bits
                                           0,  0,  1,  5,  0,  0,  2,  6}));
    EXPECT_EQ(system.segments[28], Values(4, 2e-7));

    made = setUp(segment(1, {errors, read(readChannel, Option::channelQuality), errors, write(readChannel),
                             read(readChannel, Option::bitErrorRateDummy)}));
    EXPECT_EQ(system.segments[25], (Values{22, 23, 22, 21, 24}));
    EXPECT_EQ(made->qryBertOperNum(BertOperType::readErrors), 2);
    EXPECT_EQ(made->qryBertOperNum(BertOperType::readQuality), 1);
}

TEST_F(CoreSegment, PrimitiveMaySetMoreRegistersThanItsSegment) {
    CTestPrimitive* errors = read(readChannel, Option::bitErrorRate);
    errors->setTestParameterElemCoun(Param::registers, 2);
    errors->setTestParameter(Param::registers, CBertRegElem{{16, 7, 0, 1}, {17, 3, 2, 5}});
    setUp(segment(1, {write(readChannel), errors}));
    EXPECT_EQ(system.segments[27], (Values{-1, -1, 16, 17, 0, 0, 7, 3, 0, 0, 0, 2, 0, 0, 1, 5}));
}

TEST_F(CoreSegment, SenseCurrentThatBecomesRelativeGetsTimeToSettle) {
    CTestPrimitive* reading = read();
    CTestSegment* made = setUp(segment(1, {reading}));
    for (auto [absolute, delay] : {std::pair{false, 1e-3}, {true, 2e-4}}) {
        reading->setTestParameterMode(Param::senseCurrent, absolute);
        made->execUpdate();
        EXPECT_EQ(system.segments[21], Values{delay});
    }
}

TEST_F(CoreSegment, ReadChannelGateHasLimitsOfItsOwn) {
    CTestPrimitive* writing = write(readChannel);
    CTestSegment* made = setUp(segment(1, {writing}));
    auto outcome = [&](int mode, double delay, double aperture) {
        setGate(moduleOf(writing), mode, delay, aperture);
        return errorOf([&] { made->execUpdate(); });
    };
    EXPECT_EQ(outcome(2, 1.25e-7, 0.025), "none");
    EXPECT_EQ(system.segments[29], Values{0.025});
    EXPECT_EQ(outcome(2, 1.2e-7, 0.025), "..\\ctestseq: Trigger Delay");
    EXPECT_EQ(outcome(2, 0.025, 9e-7), "..\\ctestseq: Aperture Time");
    EXPECT_EQ(outcome(1, 0.1, 0.1), "..\\ctestseq: ");
    system.gateSetting = false;
    EXPECT_EQ(outcome(1, 0.1, 0.1), "none");
    EXPECT_EQ(system.segments[29], Values{0});
}

TEST_F(CoreSegment, AfterAFailureEverythingIsStillPending) {
    CTestSegment* made = setUp(segment(1, {move(), write()}));
    env.update(changed::kHeadPosition | changed::kWriteCurrent);
    system.failures["setSeg 5"] = 0x80001001;
    EXPECT_EQ(errorOf([&] { made->execUpdate(); }), "..\\ctestseq: setSeg 5");
    system.failures.clear();
    EXPECT_EQ(reprogrammed(made), (Kinds{4, 5}));
    EXPECT_EQ(reprogrammed(made), Kinds{});
}

TEST_F(CoreSegment, IdentifiersKeepTheRangesOfTheirCreation) {
    env.getTestParameterInfo(Param::writeCurrent).setMinMax(0.001, 0.05);
    env.getTestParameterInfo(Param::sensePower).setMinMax(0.002, 0.003);
    env.getTestParameterInfo(Param::bitRate).setMinMax(1e7, 1e9);
    system.stimulusMode = 2;
    const CTestSegmentId& ids = *segment(1, {})->qryTestSegmentId();
    env.getTestParameterInfo(Param::writeCurrent).setMinMax(0.0, 0.1);
    EXPECT_EQ(ids.writCurr.writCurr.clipData(1.0), 0.05);
    EXPECT_EQ(ids.sensCurr.sensCurr.defData(), 0.002);
    EXPECT_EQ(ids.datGen.bitRate.defData(), 1e7);
    EXPECT_EQ(ids.param.bitRate.defData(), 1e7);
    EXPECT_EQ(ids.param.aper.defData(), 1e-5);
}

} // namespace
} // namespace test
