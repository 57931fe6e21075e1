#include "tests/core/sequence/fixture.h"

#include <functional>
#include <tuple>

namespace test {
namespace {

using CorePattern = Recorded;
using Pattern = CTestDataPattern;
using enum TestModule;

TEST_F(CorePattern, ProgramsItsModuleOnceForEachChange) {
    struct Case {
        TestModule module;
        std::function<void(Pattern&)> set;
        Calls calls;
        int period;
    };
    const Case cases[] = {
        {dataGenerator, [](Pattern& p) { p.setPatErase(ModuleErasType::dcPositive); }, {"patErase 1"}, 1},
        {dataGenerator, [](Pattern& p) { p.setPatErase(ModuleErasType::dcNegative); }, {"patErase 0"}, 1},
        {dataGenerator, [](Pattern& p) { p.setPatErase(ModuleErasType::ac); }, {"patRep 1"}, 1},
        {dataGenerator, [](Pattern& p) { p.setPatRep(128); }, {"patRep 128"}, 128},
        {dataGenerator, [](Pattern& p) { p.setPatRepFlux(1e8); }, {"patRep 1"}, 1},
        {dataGenerator, [](Pattern& p) { p.setPatPrbs(128); }, {"patPrbs 128"}, 127},
        {dataGenerator, [](Pattern& p) { p.setPatPrbs(1000); }, {"patPrbs 1000"}, 128},
        {dataGenerator, [](Pattern& p) { p.setPatNlts5th(); }, {"patNlts5th"}, 15},
        {dataGenerator, [](Pattern& p) { p.setPatRollOff(); }, {"patRep 1", "patRep 4", "patRep 16"}, 1},
        {readChannel, [](Pattern& p) { p.setPatErase(ModuleErasType::ac); }, {"bertErase 2"}, 1},
        {readChannel, [](Pattern& p) { p.setPatRep(3); }, {"bertRep 3"}, 3},
        {readChannel, [](Pattern& p) { p.setPatPrbs(9, 5); }, {"bertPrbs 9 5"}, 7},
        {readChannel, [](Pattern& p) { p.setPatChirp(9, 4); }, {"bertChir 9 4"}, 9},
    };
    for (const Case& c : cases) {
        Pattern& made = *newPattern(c.module);
        c.set(made);
        c.set(made);
        EXPECT_EQ(system.take(), c.calls);
        EXPECT_EQ(made.qryRepPer(), c.period) << c.calls[0];
    }
}

TEST_F(CorePattern, RefusesWhatItsModuleOrKindHasNot) {
    Pattern &generator = *newPattern(), &channel = *newPattern(readChannel);
    EXPECT_RAISES(generator.qryPatRep(), 0x80001115);
    EXPECT_RAISES(generator.setDatGenPatEraseAc(1e7), 0x80001115);
    EXPECT_RAISES(generator.setPatPrbs(9, 5), 0x80001115);
    EXPECT_RAISES(generator.setPatChirp(1, 2), 0x80001115);
    EXPECT_RAISES(generator.setPatRep(129), 0x80001003);
    EXPECT_RAISES(generator.setPatRepFlux(3e6), 0x80001003);
    EXPECT_RAISES(generator.qryBertDatPatId(), 0x80001003);
    EXPECT_RAISES(channel.setPatPrbs(9), 0x80001115);
    EXPECT_RAISES(channel.setPatNlts5th(), 0x80001115);
    EXPECT_RAISES(channel.setPatRollOff(), 0x80001003);
    system.precompensation = ModulePrecInfoType::noOption;
    EXPECT_RAISES(generator.setPrecompState(true), 0x8000100D);
    system.precompensation = ModulePrecInfoType::notSupported;
    EXPECT_RAISES(generator.setPrecompState(true), 0x80001130);
    EXPECT_EQ(system.take(), Calls{});
}

TEST_F(CorePattern, SlowPatternsGetSeveralClocksToABit) {
    Pattern &rollOff = *newPattern(), &erasing = *newPattern();
    rollOff.setPatRollOff(); // ids 1, 2 and 3
    erasing.setPatErase(ModuleErasType::ac);
    for (auto [rate, clock, id] : {std::tuple{1e7, 1.6e8, 3}, {1.3e7, 5.2e7, 2}, {5.2e7, 5.2e7, 1}}) {
        EXPECT_EQ(rollOff.clockFor(rate), clock);
        EXPECT_EQ(rollOff.qryDatGenDatPatRollOffId(rate), id);
        erasing.setDatGenPatEraseAc(rate);
        EXPECT_EQ(erasing.clockFor(1e9), clock);
    }
    system.take();
    rollOff.close();
    EXPECT_EQ(system.take(), (Calls{"freePat 1", "freePat 2", "freePat 3"}));
}

TEST_F(CorePattern, StandsForAnotherButNeverForItself) {
    Pattern *slot = newPattern(), *selected = newPattern();
    selected->set(slot);
    selected->setPatUser(9, "\x41\x80rest");
    std::int32_t bits = 0;
    EXPECT_EQ(std::string(slot->qryPatUser(&bits), 2), "\x41\x80");
    EXPECT_EQ(bits, 9);
    EXPECT_EQ(selected->qryDatGenDatPatId(), slot->qryDatGenDatPatId());
    EXPECT_TRUE(selected->cmpDataPattern(slot, false));
    EXPECT_FALSE(slot->cmpDataPattern(selected, false));
    EXPECT_RAISES(slot->set(selected), 0x80001003);
    EXPECT_RAISES(slot->set(slot), 0x80001003);
}

TEST_F(CorePattern, ModuleGetsTheFormerPatternBackAndSegmentsItsNewId) {
    CTestSegment* writing = setUp(segment(1, {write()}));
    system.take();
    system.failures["patPrbs"] = 0x80001001;
    EXPECT_RAISES(pattern()->setPatPrbs(9), 0x80001001);
    EXPECT_EQ(system.take(), (Calls{"patPrbs 9", "patRep 2"}));
    EXPECT_EQ(pattern()->qryPatRep(), 2);
    writing->execUpdate();
    EXPECT_EQ(system.segments[7], Values{2});

    system.failures["patRep"] = 0x80001002;
    EXPECT_RAISES(pattern()->setPatPrbs(9), 0x80001001);
    writing->execUpdate();
    EXPECT_EQ(system.segments[7], Values{-1}); // which no module takes

    system.failures.clear();
    pattern()->setPatRep(2); // a change now, since the module has lost it
    writing->execUpdate();
    EXPECT_EQ(system.segments[7], Values{3});
}

TEST_F(CorePattern, SameUserBitsAreProgrammedAgainAndSegmentsFollow) {
    CTestSegment* writing = setUp(segment(1, {write()}));
    for (double id : {2, 3}) {
        pattern()->setPatUser(8, "A");
        writing->execUpdate();
        EXPECT_EQ(system.segments[7], Values{id});
    }
}

TEST_F(CorePattern, ClockFollowsAChangeOfPattern) {
    CTestPrimitive* step = write();
    step->setTestParameter(Param::bitRate, 1e7);
    CTestSegment* writing = setUp(segment(1, {step}));
    auto clock = [&] { return writing->execUpdate(), system.segments[8].at(0); };

    pattern()->setPatRepFlux(3e8);
    EXPECT_EQ(clock(), 3e8);
    pattern()->setPatRep(3);
    EXPECT_EQ(clock(), 1e7);
    pattern()->setPatRollOff();
    EXPECT_EQ(clock(), 1.6e8);
    pattern()->setPatErase(ModuleErasType::dcNegative);
    EXPECT_EQ(clock(), 1e7);
    pattern()->setPatErase(ModuleErasType::dcPositive);
    EXPECT_EQ(clock(), 5e7);
}

} // namespace
} // namespace test
