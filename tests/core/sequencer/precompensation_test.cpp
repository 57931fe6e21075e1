// The windows that a data generator with precompensation is given; the bench has no such generator.
#include "core/sequencer/settings/precompensation.h"
#include "tests/core/system/fake_machine.h"

using namespace core;
using test::Calls;

namespace {

struct CorePrecompensationWindows : test::FakeMachine {
    CorePrecompensationWindows() { open({{InstrType::dataGenerator, 'A'}}); }

    SequencerContext context{system};
    DataPatterns patterns{context};
    Precompensation precompensation{context, patterns};
};

// Identifier 8 is "001" before the transition, 13 "110" after it, 6 "11".
TEST_F(CorePrecompensationWindows, HaveTheNamedBitsNextToTheTransitionAndAllOthersFree) {
    precompensation.precompPattern(8, 6, 1);
    commands();
    precompensation.precompPattern(8, 13, 3);
    EXPECT_EQ(commands(), (Calls{"prec 1 4 [30 31 158 159]", "prec 2 0 []", "prec 3 4 [28 29 156 157]"}));
}

TEST_F(CorePrecompensationWindows, GoBackToWhatTheyWereWhenALaterOrderIsRefused) {
    precompensation.precompPattern(8, 13, 1);
    during = [&](const std::string& call) { driver.statuses["prec"] = call.starts_with("prec 3 4") ? 0xBFFC0D13 : 0; };
    commands();
    EXPECT_LT(test::errorOf([&] { precompensation.precompPattern(8, 13, 3); }).qryCode(), 0);
    EXPECT_THAT(commands(), testing::ElementsAre("prec 1 0 []", "prec 2 0 []", "prec 3 4 [28 29 156 157]",
                                                 "prec 1 4 [28 29 156 157]", "prec 2 0 []", "prec 3 0 []"));
    EXPECT_EQ(precompensation.precompPatternQ(8, 13), 1);
}

} // namespace
