// The error-rate settings on both generations of the read channel module.
#include "core/drivers/function_tables.h"
#include "tests/core/facade/fixture.h"
#include "tests/core/module/fake_driver.h"

#include <gmock/gmock.h>

#include <functional>

namespace test {
namespace {

using namespace core;
using namespace testing;

struct Refusal {
    const char* description;
    std::function<void()> call;
};

void expectUnsupported(std::initializer_list<Refusal> refusals) {
    for (const auto& [description, call] : refusals) {
        const CTestErrorInfo error = errorOf(call);
        EXPECT_STATUS(error.qryCode(), 0x8000111F) << description;
        EXPECT_STREQ(error.qryDesc(), description);
        EXPECT_STREQ(error.qryFile(), "..\\ctkr7300ber");
    }
}

class CoreBerNewer : public OnTheBench {
    void SetUp() override { open({kHeadInterface, kReadChannel}); }
};

class CoreBerOlder : public OnTheBench {
    void SetUp() override { open({kOlderReadChannel}); }

protected:
    std::tuple<int, int, int, int> trackFormat() const {
        std::int32_t prePattern = 0, gap = 0;
        std::int16_t sectors = 0;
        std::uint16_t automatic = 0;
        system->trackFormatQ(&prePattern, &sectors, &automatic, &gap);
        return {prePattern, sectors, automatic, gap};
    }
};

TEST_F(CoreBerNewer, RefusesWhatOnlyTheOlderCanDoWhateverTheValue) {
    double cutoff = 1, boost = 1;
    expectUnsupported({
        {"userDataBitRate()", [&] { system->userDataBitRate(0); }},
        {"trackFormat()", [&] { system->trackFormat(1000, 1, 0, 10); }},
        {"bertTrigDelayTime()", [&] { system.ask(&Core::bertTrigDelayTimeQ); }},
        {"channelIcLowPassFilterQ()", [&] { system->channelIcLowPassFilterQ(&cutoff, &boost); }},
        {"channelIcRegisterRecall()", [&] { system->channelIcRegistersRecall(0); }},
        {"initChannelQualityLevel()", [&] { system->initChannelQualityLevel(); }},
    });
    EXPECT_EQ(cutoff + boost, 0.0);
}

TEST_F(CoreBerOlder, RefusesWhatOnlyTheNewerCanDo) {
    std::int32_t count = 5;
    expectUnsupported({
        {"writeGate()", [&] { system->writeGate(0, 0); }},
        {"burstThreshold()", [&] { system->burstThreshold(1, 1); }},
        {"resetSectorState()", [&] { system->sectorStateReset(); }},
        {"channelBoradIoData()", [&] { system->channelBoardIoData(0, 0); }},
        {"channelIcAdaptiveRegisterQ()", [&] { system->channelIcAdaptiveRegisterQ(&count, nullptr); }},
        {"bertInputGatePolarity()", [&] { system->bertInputGatePolarity(0); }},
    });
    EXPECT_EQ(count, 0);
}

TEST_F(CoreBerNewer, GatesSectorsAndRegistersKeepWithinTheirLimits) {
    std::int32_t prePattern = 0;
    std::uint16_t logging = 0;
    EXPECT_EQ(system.ask(&Core::sectorFormatQ, &prePattern), 1024);
    EXPECT_EQ(prePattern, 100);
    EXPECT_EQ(system.ask(&Core::berDataLoggingModeQ, &logging), 1);

    expectLimits(system, &Core::sectorGatePeriod, &Core::sectorGatePeriodQ, 1e-5, 0.026);
    expectLimits(system, &Core::syncWindow, &Core::syncWindowQ, 1e-6, 0.025);
    expectLimits(system, &Core::syncWindowMode, &Core::syncWindowModeQ, 0, 1);
    expectLimits(system, &Core::bertSectorTriggerSource, &Core::bertSectorTriggerSourceQ, 0, 1);
    expectLimits(system, &Core::bertOutputGatePolarity, &Core::bertOutputGatePolarityQ, 0, 1);
    expectLimits(system, &Core::bertInputGatePolarity, &Core::bertInputGatePolarityQ, 0, 1);
    expectLimits(system, &Core::bertOutputGateSource, &Core::bertOutputGateSourceQ, 0, 0x77);
    system->burstThreshold(31, 4095);
    system->sectorState(1023, 0);
    EXPECT_EQ(system.ask(&Core::sectorStateQ, 1023), 0);
    system->sectorStateReset();
    EXPECT_EQ(system.ask(&Core::sectorStateQ, 1023), 1);

    const std::int32_t addresses[] = {3, 0x40000}, values[] = {0x10000, 1};
    const std::function<void()> refused[] = {
        [&] { system->bertOutputGateSource(0x08); },
        [&] { system->burstThreshold(32, 0); },
        [&] { system->sectorState(1024, 0); },
        [&] { system->writeGate(1e-7, 1e-4); },
        [&] { system->readGate(1e-4, 0.026); },
        [&] { system->sectorFormat(27, 1024); },
        [&] { system->berDataLoggingMode(1, 0); },
        [&] { system->channelIcRegister(3, 4, 5, 0); },
        [&] { system->channelIcMultipleRegisters(1, addresses, values); },
        [&] { system->channelIcAdaptiveRegister(2, addresses); },
        [&] { system->channelBoardRomData(-1, 1, values); },
        [&] { system->channelBoardIoData(0x80000, 0); },
    };
    for (const auto& call : refused)
        EXPECT_STREQ(errorOf(call).qryFile(), "..\\ctkr7300ber") << &call - refused;
}

TEST_F(CoreBerOlder, TheSectorCountIsPartOfTheTrackFormat) {
    system->trackFormat(2000, 8, 0, 50);
    system->sectorCount(4);
    EXPECT_INVALID(system->sectorCount(2000));
    EXPECT_INVALID(system->trackFormat(1000, 1, 0, 0));
    EXPECT_EQ(trackFormat(), std::tuple(2000, 4, 0, 50));
    expectLimits(system, &Core::channelIcDetectorType, &Core::channelIcDetectorTypeQ, 0, 3);
    EXPECT_INVALID(system->userDataBitRate(4.9e7));
}

TEST_F(CoreBerOlder, AnAutomaticGapFollowsSpeedAndDelay) {
    FakeDriver driver(bertFunctionSlots);
    driver.otherAnswers = {1};
    const auto gatePeriods = [&] {
        auto calls = driver.takeCalls();
        std::erase_if(calls, [](const std::string& call) { return !call.starts_with("tracGatePer "); });
        return calls;
    };
    system->spindleSpeed(6000);
    EXPECT_THAT(gatePeriods(), IsEmpty());
    system->trackFormat(1000, 1, 1, 0);
    system->bertTrigDelayTime(1e-3);
    system->spindleSpeed(7500);
    system->trackOffsetCompPatternState(1);
    EXPECT_THAT(gatePeriods(),
                ElementsAre("tracGatePer 0.0094", "tracGatePer 0.0086", "tracGatePer 0.0066", "tracGatePer 0.0056"));

    driver.statuses["tracGatePer"] = 0xBFFC0D13;
    EXPECT_INVALID(system->bertTrigDelayTime(2e-3));
    EXPECT_EQ(system.ask(&Core::bertTrigDelayTimeQ), 1e-3);
}

TEST_F(CoreBerOlder, ASettingThatIsHalfRefusedIsPutBack) {
    FakeDriver driver(bertFunctionSlots);
    driver.otherAnswers = {7};
    const auto settings = [&] {
        auto calls = driver.takeCalls();
        std::erase_if(calls, [](const std::string& call) { return call.find("_Q") != call.npos; });
        return calls;
    };
    driver.statuses["filtProgBoost"] = driver.statuses["sectCoun"] = 0xBFFC0D13;
    EXPECT_INVALID(system->channelIcLowPassFilter(1, 2));
    EXPECT_THAT(settings(), ElementsAre("filtProgFc 1", "filtProgBoost 2", "filtProgFc 7", "filtProgBoost 7"));
    EXPECT_INVALID(system->trackFormat(200, 3, 1, 0));
    EXPECT_THAT(settings(), ElementsAre("gapLeng 1", "tracPrePattLeng 200", "sectCoun 3", "gapLeng 7",
                                        "tracPrePattLeng 7", "sectCoun 7"));
    EXPECT_EQ(std::get<2>(trackFormat()), 0);

    const double delays[] = {10, 20, 30};
    driver.during = [&](auto) { driver.statuses["precVal"] = driver.lastCall() == "precVal 3 30" ? 0xBFFC0D13 : 0; };
    EXPECT_INVALID(system->channelIcPrecompDelay(delays));
    EXPECT_THAT(settings(), ElementsAre("precVal 2 10", "precVal 1 20", "precVal 3 30", "precVal 2 7", "precVal 1 7",
                                        "precVal 3 7"));
}

} // namespace
} // namespace test
