#include "tests/core/facade/fixture.h"

#include <gmock/gmock.h>

namespace test {
namespace {

using namespace core;
using CorePatterns = WithoutInstruments;
using CorePrecompensation = WithoutInstruments;
using CorePatternsOnBench = OnTheBench;

TEST_F(CorePatterns, EachKindKeepsWithinItsLimitsAndSlots) {
    expectLimits(system, &Core::hfPattern, &Core::hfPatternQ, 1, 50);
    expectLimits(system, &Core::prbsPattern, &Core::prbsPatternQ, 3, 1023);
    system->repetitivePatternEx(9, 33);
    EXPECT_EQ(system.ask(&Core::repetitivePatternExQ, 9), 33);
    EXPECT_EQ(system.ask(&Core::repetitivePatternQ), 10);
    const std::int16_t optional = system.ask(&Core::createOptDataPattern);
    for (const std::int16_t slot : {-1, 0, 7, 11, 19, 24, 80, int{optional}}) {
        EXPECT_INVALID(system->repetitivePatternEx(slot, 5)) << slot;
        EXPECT_INVALID(system->userPatternEx(slot, 1, 1, "1")) << slot;
    }
    for (const std::int16_t slot : {-1, 11, 80, 101, int{optional}})
        EXPECT_INVALID(system->selectPattern(slot)) << slot;

    std::int32_t bits = 5;
    char text[] = "?";
    EXPECT_INVALID(system->patternDataQ(11, 1, &bits, text));
    EXPECT_EQ(bits, 0);
    EXPECT_STREQ(text, "");
}

TEST_F(CorePatterns, UserBitsAreReadAndWrittenInBothFormats) {
    struct Case {
        std::int16_t format;
        std::int32_t bits;
        const char *text, *hexadecimal, *binary;
    };
    for (const Case& given : {Case{1, 5, "10110111", "B0", "10110"}, Case{0, 10, "aFf?", "AFC", "1010111111"},
                              Case{0, 1, "F", "8", "1"}, Case{1, 9, "000000001", "008", "000000001"}}) {
        system->userPatternEx(20, given.format, given.bits, given.text);
        std::int32_t bits = 0;
        EXPECT_EQ(system.ask(&Core::userPatternQ, 0, &bits), given.hexadecimal);
        EXPECT_EQ(system.ask(&Core::userPatternExQ, 20, 1, &bits), given.binary);
        EXPECT_EQ(bits, given.bits);
    }
    EXPECT_FAILS(system->userPattern(1, 4, "1012"), 0x80001004);
    EXPECT_FAILS(system->userPattern(0, 8, "-1"), 0x80001004);
    EXPECT_FAILS(system->userPattern(1, 4, "101"), 0x80001008);
    EXPECT_INVALID(system->userPattern(2, 4, "1010"));
    EXPECT_INVALID(system->userPattern(1, 0, ""));
    EXPECT_INVALID(system->userPattern(1, 4, nullptr));
    EXPECT_EQ(system.ask(&Core::userPatternLenQ, 20), 9);

    const std::string longest(130048 / 4 + 1, '9');
    system->userPattern(0, 130048, longest.c_str());
    EXPECT_INVALID(system->userPattern(0, 130049, longest.c_str()));
}

TEST_F(CorePatterns, SixteenOptionalOnesComeAndGoUnlessTheyAreInUse) {
    for (std::int16_t number = 51; number <= 66; ++number)
        EXPECT_EQ(system.ask(&Core::createOptDataPattern), number);
    EXPECT_FAILS(system.ask(&Core::createOptDataPattern), 0x80000002);
    system->clearOptDataPattern(52);
    system->clearOptDataPattern(52);
    EXPECT_FALSE(system.ask(&Core::isOptDataPattern, 52));
    EXPECT_EQ(system.ask(&Core::createOptDataPattern), 52);

    EXPECT_FAILS(system.ask(&Core::optDataPatternTypeQ, 53), 0x80001115);
    system->optPrbsPattern(53, 7);
    EXPECT_EQ(system.ask(&Core::optDataPatternTypeQ, 53), 3);
    EXPECT_FAILS(system->optUserPatternRepPer(53, 4), 0x80001115);
    system->optUserPattern(53, 1, 8, "10001000", 4);
    EXPECT_EQ(system.ask(&Core::optDataPatternTypeQ, 53), 20);
    EXPECT_EQ(system.ask(&Core::optUserPatternRepPer_Q, 53), 4);

    system->optSelectPattern(51, 53);
    EXPECT_INVALID(system->clearOptDataPattern(53));
    system->clearOptDataPattern(51);
    system->selectPattern(53);
    const double expected = system.ask(&Core::inputRangeQ);
    system->optUserPatternRepPer(53, 8);
    EXPECT_GT(system.ask(&Core::inputRangeQ), expected) << "its pulses stand further apart";
    EXPECT_INVALID(system->clearOptDataPattern(53));
    system->optSelectPattern(66, 53); // closing has to find its way through these
}

TEST_F(CorePatterns, AnOptionalOneCanStandForAnotherButNotForOneThatDoes) {
    const std::int16_t first = system.ask(&Core::createOptDataPattern),
                       second = system.ask(&Core::createOptDataPattern);
    EXPECT_INVALID(system.ask(&Core::optSelectPatternQ, first));
    EXPECT_INVALID(system->optSelectPattern(first, second));
    for (const std::int16_t source : {-1, 2, 23, 101, 102, 103, 104}) {
        system->optSelectPattern(first, source);
        EXPECT_EQ(system.ask(&Core::optSelectPatternQ, first), source);
    }
    EXPECT_EQ(system.ask(&Core::optDataPatternTypeQ, first), -1);
    EXPECT_INVALID(system->optSelectPattern(second, first));
    EXPECT_INVALID(system->optRepetitivePattern(first, 3));
    EXPECT_INVALID(system->rollOffPattern(first));
    system->optRepetitivePattern(second, 3);
    EXPECT_INVALID(system->optSelectPattern(second, 2));
}

TEST_F(CorePatternsOnBench, TheModulesGiveBackWhatTheyWereGiven) {
    ASSERT_NO_FATAL_FAILURE(open());
    std::int32_t bits = 0;
    system->userPatternEx(22, 0, 12, "C5A");
    EXPECT_EQ(system.ask(&Core::patternDataQ, 22, 1, &bits), "110001011010");
    EXPECT_EQ(system.ask(&Core::patternDataQ, 22, 2, &bits).substr(0, 2), "\xC5\xA0");

    system->bertUserPattern(32, 0, 16, "12AB");
    EXPECT_EQ(system.ask(&Core::bertUserPatternQ, 32, 0, &bits), "12AB");
    EXPECT_EQ(system.ask(&Core::bertDataPatternTypeQ, 32), 2);
    EXPECT_INVALID(system.ask(&Core::bertUserPatternQ, 32, 2, &bits));
    system->sectorFormat(100, 12);
    EXPECT_THAT(system.ask(&Core::bertSectorPatternQ, 32, 0), testing::StartsWith("12AB12AB"));
    EXPECT_INVALID(system.ask(&Core::bertSectorPatternQ, 32, 1));
    system->bertPrbsPattern(34, 137, 5);
    EXPECT_EQ(system.ask(&Core::bertPrbsPatternQ, 34, &bits), 5);
    EXPECT_EQ(system.ask(&Core::bertDataPatternTypeQ, 34), 1);
    expectLimits(system, &Core::selectBertPattern, &Core::selectBertPatternQ, 31, 34);

    std::int16_t position = 0;
    system->userSyncPattern(1, 7, 10, "1011001110");
    EXPECT_EQ(system.ask(&Core::userSyncPatternQ, 0, &position, &bits), "B38");
    EXPECT_EQ(std::pair(int{position}, bits), std::pair(7, 10));
    EXPECT_INVALID(system->userSyncPattern(0, 7, 33, "FFFFFFFFF"));
}

TEST_F(CorePrecompensation, APairTakesOnlyItsOwnWindowsFromAnOrder) {
    system->precompPattern(0, 0, 2);
    system->precompPattern(1, 1, 0);
    for (const auto& [preceding, following] : {std::pair{1, 2}, {2, 1}, {2, 2}, {2, 0}, {0, 2}})
        EXPECT_EQ(system.ask(&Core::precompPatternQ, preceding, following), 2);
    EXPECT_EQ(system.ask(&Core::precompPatternQ, 1, 1), 0);
    EXPECT_FAILS(system.ask(&Core::precompPatternQ, 0, 0), 0x8000100B);

    // Before the transition a longer pattern adds an older bit in front, after it a later one behind.
    EXPECT_EQ(system.ask(&Core::precompPatternQ, 5, 4), 0);   // 10|01
    EXPECT_EQ(system.ask(&Core::precompPatternQ, 4, 4), 2);   // 01|01
    EXPECT_EQ(system.ask(&Core::precompPatternQ, 13, 11), 2); // 110|100
}

TEST_F(CorePrecompensation, EveryLongestPairHasAnOrderOfItsOwnUntilAllIsCleared) {
    for (std::int16_t preceding = 7; preceding <= 14; ++preceding)
        for (std::int16_t following = 7; following <= 14; ++following)
            system->precompPattern(preceding, following, (preceding + following) % 4);
    for (std::int16_t preceding = 7; preceding <= 14; ++preceding)
        for (std::int16_t following = 7; following <= 14; ++following)
            EXPECT_EQ(system.ask(&Core::precompPatternQ, preceding, following), (preceding + following) % 4);
    system->precompDelay(3, -1.9e-9);
    EXPECT_EQ(system.ask(&Core::precompDelayQ, 3), -1.9e-9);
    EXPECT_INVALID(system->precompPattern(15, 0, 1));
    EXPECT_INVALID(system->precompPattern(0, 0, 4));
    EXPECT_INVALID(system->precompDelay(1, 2e-9));
    EXPECT_INVALID(system->precompDelay(0, 1e-9));

    system->clearPrecomp();
    EXPECT_EQ(system.ask(&Core::precompPatternQ, 0, 0), 0);
    EXPECT_EQ(system.ask(&Core::precompDelayQ, 3), 0.0);
}

TEST_F(CorePatternsOnBench, AGeneratorThatRefusesPrecompensationLeavesTheTableAsItWas) {
    ASSERT_NO_FATAL_FAILURE(open({kDataGenerator}));
    EXPECT_FAILS(system->precompPattern(1, 1, 2), 0x80001130);
    EXPECT_EQ(system.ask(&Core::precompPatternQ, 0, 0), 0);
    EXPECT_FAILS(system->precompState(0, 1), 0x80001130);
    EXPECT_EQ(system.ask(&Core::precompStateQ, 0), 0);
}

} // namespace
} // namespace test
