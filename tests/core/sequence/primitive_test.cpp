#include "tests/core/sequence/fixture.h"

#include <string>

namespace test {
namespace {

using CorePrimitive = Recorded;
using enum TestModule;

TEST_F(CorePrimitive, ModuleIsCompleteWithWhatItsOperationNeeds) {
    auto* reader = new CTestModule(&env, Op::read);
    auto* step = new CTestPrimitive(&env, false);
    EXPECT_RAISES(reader->setTestProperty(TestProperty::option, Option::taa), 0x80001200);
    EXPECT_RAISES(reader->setModule(info(dataGenerator)), 0x80001003);
    reader->setModule(info(parametric));
    EXPECT_RAISES(reader->setModule(info(parametric)), 0x80001200);
    reader->setTestProperty(TestProperty::dataPattern, pattern());
    EXPECT_RAISES(step->addTestModule(reader), 0x80001200);
    EXPECT_RAISES(reader->setTestProperty(TestProperty::option, Option::level), 0x80001003);
    EXPECT_RAISES(reader->setTestProperty(TestProperty::ratio, Option::taa), 0x80001003);
    reader->setTestProperty(TestProperty::option, Option::taa);
    EXPECT_EQ(step->addTestModule(reader)->member(), reader);

    EXPECT_RAISES(segment(1, {step}), 0x80001200);
    step->addTestModule(nullptr);
    EXPECT_RAISES(step->addTestModule(nullptr), 0x80001200);

    EXPECT_RAISES(reader->setTestProperty(TestProperty::repetitionCount, 1000000), 0);
    EXPECT_RAISES(reader->setTestProperty(TestProperty::repetitionCount, 1000001), 0x80001003);
    EXPECT_RAISES(reader->setTestProperty(TestProperty::ratio, 1.01), 0x80001003);
    EXPECT_TRUE(info(gateOutput)->isValidOpt(Option::wave));
    EXPECT_FALSE(info(gateOutput)->isValidOpt(Option::none));
    EXPECT_FALSE(info(parametric)->isValidOpt(Option::any));
}

TEST_F(CorePrimitive, ModulesThatAreThereDecideWhoMayJoin) {
    CTestModule* const modules[] = {
        module(Op::move, headPosition),
        module(Op::write, dataGenerator),
        module(Op::read, parametric, Option::taa),
        module(Op::read, oscilloscope, Option::wave),
        module(Op::read, spectrumAnalyser, Option::level),
        module(Op::write, gateOutput),
        module(Op::write, readChannel),
        module(Op::read, optSpectrumAnalyser, Option::level),
    };
    const char* const refused[] = {"xxxxx.x.", "xx....x.", "x.x.....", "x..x....",
                                   "x...x...", ".....x..", "xx....x.", "x......x"};
    auto mark = [](auto make) { return statusThrownBy(make) == tkr7300_ERROR_INV_PARAMETER ? 'x' : '.'; };
    std::string refusedSectored;
    for (int first = 0; first < kTestModules; ++first) {
        std::string row;
        for (CTestModule* second : modules)
            row += mark([&] { primitive({modules[first], second}); });
        EXPECT_EQ(row, refused[first]) << first;
        refusedSectored += mark([&] { primitive({modules[first]}, true); });
    }
    EXPECT_EQ(refusedSectored, "x..xx.xx");
}

TEST_F(CorePrimitive, IsFoundByOperationModuleAndOption) {
    CTestPrimitive *writing = write(readChannel), *errors = read(readChannel, Option::bitErrorRate);
    CTestPrimitive* quality = read(readChannel, Option::channelQuality);
    CTestSegment* all = segment(1, {writing, errors, quality, read(readChannel, Option::bitErrorRateDummy)});
    auto found = [&](Op operation, Option option, bool forward) {
        const CTestPrimitiveList* node = all->findTestPrimitive(operation, info(readChannel), option, forward);
        return node ? node->member() : nullptr;
    };
    EXPECT_EQ(found(Op::read, Option::bitErrorRateOrQuality, true), errors);
    EXPECT_EQ(found(Op::read, Option::bitErrorRateOrQuality, false), quality);
    EXPECT_EQ(found(Op::eraseWrite, Option::any, false), writing);
    EXPECT_EQ(found(Op::erase, Option::any, true), nullptr);
    EXPECT_EQ(writing->searchTestModule(Op::eraseWrite, nullptr), nullptr);
}

// The gates of test modules and of the two analysers, side by side.
TEST_F(CorePrimitive, GatesKeepTheRulesOfTheirOwner) {
    constexpr bool delay = true, aperture = false;
    constexpr double kRefused = -99, kNeitherSetNorRead = -98;
    struct Case {
        int mode;
        bool isDelay;
        double value;
        Values readBack; // module, analyser, optional analyser
    };
    const Case cases[] = {
        {0, delay, 0.1, {kNeitherSetNorRead, kNeitherSetNorRead, kNeitherSetNorRead}},
        {0, aperture, 0.1, {kNeitherSetNorRead, kNeitherSetNorRead, kNeitherSetNorRead}},
        {1, delay, 1.0, {1, 1, 1}},
        {1, delay, 1.1, {kRefused, kRefused, kRefused}},
        {1, aperture, 0.0, {kRefused, kRefused, kRefused}},
        {1, aperture, 1.1, {1.1, kRefused, kRefused}},
        {2, delay, -0.1, {kRefused, kRefused, kRefused}},
        {2, delay, 5.0, {5, 5, 5}},
        {2, aperture, 0.0, {kRefused, kRefused, kRefused}},
        {3, aperture, -1.0, {-1, -1, -1}},
        {4, delay, 0.2, {0.2, 0.2, 0}},
        {4, aperture, 0.2, {kRefused, kNeitherSetNorRead, 0}},
    };
    auto outcome = [](auto set, auto get) {
        double value = 0;
        const bool refused = statusThrownBy(set) != 0, unreadable = statusThrownBy([&] { get(value); }) != 0;
        return !refused ? value : unreadable ? kNeitherSetNorRead : kRefused;
    };
    CTestModule* writer = module(Op::write, dataGenerator);
    CTestSequence* owner = sequence({});
    for (const Case& c : cases) {
        const TestProperty property = c.isDelay ? TestProperty::triggerDelay : TestProperty::aperture;
        writer->setTestProperty(TestProperty::gateMode, TestGateMode{c.mode});
        Values seen = {outcome([&] { writer->setTestProperty(property, c.value); },
                               [&](double& value) { writer->qryTestProperty(property, value); })};
        for (int modeItem : {15, 27}) {
            const Config item{modeItem + (c.isDelay ? 1 : 2)};
            owner->setTestConfig(Config{modeItem}, TestGateMode{c.mode});
            seen.push_back(outcome([&] { owner->setTestConfig(item, c.value); },
                                   [&](double& value) { owner->qryTestConfig(item, value); }));
        }
        EXPECT_EQ(seen, c.readBack) << c.mode << (c.isDelay ? " delay " : " aperture ") << c.value;
    }
}

} // namespace
} // namespace test
