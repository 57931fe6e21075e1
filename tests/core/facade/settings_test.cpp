#include "core/drivers/function_tables.h"
#include "tests/core/facade/fixture.h"

#include <cmath>
#include <functional>

namespace test {
namespace {

using namespace core;
using CoreSettings = WithoutInstruments;
using CoreSettingsOnBench = OnTheBench;

TEST_F(CoreSettings, OperationsNeedTheirStateOfTheDrive) {
    const CTestErrorInfo error = errorOf([&] { system.ask(&Core::calculateTimeToLengthQ, 0.001); });
    EXPECT_STATUS(error.qryCode(), 0x80001009);
    EXPECT_STREQ(error.qryDesc(), "Drive On");
    std::int32_t sections = 0;
    EXPECT_FAILS(system->track(1), 0x80001009);
    EXPECT_FAILS(system->executeSequence(0, 1), 0x80001009);
    EXPECT_FAILS(system->execHistSample(1, 0, 0, 0, 0, 0, 0, 0, 0, &sections, 1), 0x80001009);
    EXPECT_FAILS(system->execDualCounComptr(1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, &sections, 1), 0x80001009);

    system->driveState(5);
    EXPECT_EQ(system.ask(&Core::driveState_Q), 1);
    EXPECT_NEAR(system.ask(&Core::calculateTimeToLengthQ, 0.001), 0.0163991136517387, 1e-15);
    EXPECT_FAILS(system->diskSize(0.065), 0x80001009);
    EXPECT_FAILS(system->dataArea(0.02, 100, 1e-6), 0x80001009);
    EXPECT_FAILS(system->inhibitMargin(0.001), 0x80001009);
    EXPECT_FAILS(system->hgaCassette("any"), 0x80001009);
}

TEST_F(CoreSettings, TheGateIsWhatRevolutionAndTriggerDelayLeave) {
    EXPECT_NEAR(system.ask(&Core::triggerGateTimeQ, 1), 0.0107111111, 1e-10);
    EXPECT_NEAR(system.ask(&Core::triggerGateTimeQ, 4), 0.0023777778, 1e-10);
    EXPECT_INVALID(system.ask(&Core::triggerGateTimeQ, 0));
    EXPECT_INVALID(system.ask(&Core::triggerGateTimeQ, 81));

    system->trackOffsetCompPatternGateTime(0.002);
    system->trackOffsetCompPatternState(1);
    EXPECT_NEAR(system.ask(&Core::triggerGateTimeQ, 1), 0.0087111111, 1e-10);
    system->positionControlState(1);
    system->positionControlGateTime(0.0005);
    EXPECT_EQ(system.ask(&Core::trackOffsetCompPatternStateQ), 0);
    EXPECT_EQ(system.ask(&Core::triggerDelayTimeQ), 0.0005);
    EXPECT_EQ(system.ask(&Core::systemTriggerDelayQ, 2), 0.002);
    EXPECT_INVALID(system.ask(&Core::systemTriggerDelayQ, 3));
}

TEST_F(CoreSettingsOnBench, WhatIsRefusedIsNotKeptToSpoilLaterRuns) {
    ASSERT_NO_FATAL_FAILURE(open());
    driveOn();
    EXPECT_INVALID(system->taaReference(NAN));
    EXPECT_INVALID(system->baselineReference(NAN));
    EXPECT_INVALID(system->noiseLevelReference(NAN));
    system->ampGain(200);

    system->trackOffsetCompPatternState(1);
    EXPECT_INVALID(system->trackOffsetCompPatternGateTime(1.0));
    EXPECT_EQ(system.ask(&Core::trackOffsetCompPatternGateTimeQ), 0.001);
    system->positionControlGateTime(1.0);
    EXPECT_INVALID(system->positionControlState(1));
    EXPECT_EQ(system.ask(&Core::positionControlStateQ), 0);
    EXPECT_EQ(system.ask(&Core::trackOffsetCompPatternStateQ), 1);

    EXPECT_INVALID(system->execMultiWrite(0, 0.0, 1));
    EXPECT_INVALID(system->execMultiErase(-1, 0.0, 1));
    Sequence(system, {move(), readAmplitude()}).run();
}

TEST_F(CoreSettingsOnBench, EachSettingKeepsWithinItsLimits) {
    ASSERT_NO_FATAL_FAILURE(open());
    const auto withinItsRange = [&](auto set, auto query, auto range) {
        double low = 0, high = 0;
        (*system.*range)(&low, &high);
        expectLimits(system, set, query, low, high);
        return low;
    };
    EXPECT_EQ(withinItsRange(&Core::channelBitRate, &Core::channelBitRateQ, &Core::channelBitRateRangeQ), 5e7);
    withinItsRange(&Core::writeCurrent, &Core::writeCurrentQ, &Core::writeCurrentRangeQ);
    withinItsRange(&Core::eraseCurrent, &Core::eraseCurrentQ, &Core::writeCurrentRangeQ);
    withinItsRange(&Core::senseCurrent, &Core::senseCurrentQ, &Core::senseCurrentRangeQ);
    system->measurementMode(1); // else the reference follows the isolated pulse
    withinItsRange(&Core::pwReference, &Core::pwReferenceQ, &Core::pwReferenceRangeQ);
    withinItsRange(&Core::readTrackOffset, &Core::readTrackOffsetQ, &Core::trackOffsetRangeQ);
    withinItsRange(&Core::writeTrackOffset, &Core::writeTrackOffsetQ, &Core::trackOffsetRangeQ);
    withinItsRange(&Core::trackOffsetCompValue, &Core::trackOffsetCompValueQ, &Core::trackOffsetRangeQ);
    expectLimits(system, &Core::writeReferenceDcr, &Core::writeReferenceDcrQ, 0.1, 1000);
    expectLimits(system, &Core::senseReferenceDcr, &Core::senseReferenceDcrQ, 0.1, 1000);
    expectLimits(system, &Core::baselineSamplePhase, &Core::baselineSamplePhaseQ, -90, 90);
    expectLimits(system, &Core::measurementMode, &Core::measurementModeQ, 0, 1);
    expectLimits(system, &Core::eraseType, &Core::eraseTypeQ, 0, 2);
    expectLimits(system, &Core::writeDataSource, &Core::writeDataSourceQ, 0, 1);
    expectLimits(system, &Core::readErrorRepetition, &Core::readErrorRepetitionQ, 1, 1000000);
    expectLimits(system, &Core::spinStandInterface_indexTriggerSource, &Core::spinStandInterface_indexTriggerSourceQ, 0,
                 1);

    const std::function<void()> refused[] = {
        [&] { system->selectFilter(4); },
        [&] { system->waveAverage(2); },
        [&] { system->waveOverSampleRate(3); },
        [&] { system->pwThreshold(0.19, 1); },
        [&] { system->baselinePllThreshold(0.5, 0); },
        [&] { system->inputRange(0); },
        [&] { system->isolatedPulseReference(1e-3, 0); },
        [&] { system->calSkewValidPeriod(0); },
        [&] { system->writeCurrentImmediate(0.11); },
        [&] { system->measureWriteHeadDcr(0.11); },
        [&] { system->senseCurrentImmediate(0.06); },
        [&] { system->trackOffsetImmediate(1e-3); },
        [&] { system->senseCurrentPolarityMode(3); },
        [&] { system->eraseAcFrequency(1.0); },
    };
    for (const auto& call : refused)
        EXPECT_INVALID(call()) << &call - refused;

    double level = 0;
    system->pwThreshold(0.8, 2);
    EXPECT_EQ(system.ask(&Core::pwThresholdQ, &level), 2);
    EXPECT_EQ(level, 0.8);
    EXPECT_EQ(system.ask(&Core::baselinePllThresholdQ, &level), 1);
}

TEST_F(CoreSettingsOnBench, EachStimulusModeHasAValueAndLimitsOfItsOwn) {
    ASSERT_NO_FATAL_FAILURE(open({kHeadInterface}));
    system->senseStimulus(0.004);
    system->senseStimulusMode(kSenseVoltageMode);
    EXPECT_EQ(system.ask(&Core::senseStimulusQ), 0.0);
    expectLimits(system, &Core::senseStimulus, &Core::senseStimulusQ, -1.0, 1.0);
    EXPECT_EQ(system.ask(&Core::senseCurrentQ), 0.004);
    EXPECT_STREQ(errorOf([&] { system->senseStimulusMode(3); }).qryDesc(), "sensStimMode");
    EXPECT_EQ(system.ask(&Core::senseStimulusMode_Q), kSenseVoltageMode);
}

TEST_F(CoreSettingsOnBench, CurrentsFollowAHeadAmplifierWithNarrowerLimits) {
    ASSERT_NO_FATAL_FAILURE(open({kHeadInterface}));
    static std::function<void(std::int32_t changes)> announce;
    auto& driver = ssifK7161BFunctionSlots;
    const auto real = driver;
    driver.set_update_headamp_callback = [](std::uint32_t session, auto callback, void* user) {
        announce = [=](std::int32_t changes) { callback(session, changes, user); };
        return 0;
    };
    system->reset(system.statuses.data());
    system->eraseCurrent(0.09);
    system->writeCurrent(0.01);
    driver.writCurrRange_Q = [](auto, double* min, double* max) {
        *min = 0.02, *max = 0.05;
        return 0;
    };
    announce(0);
    EXPECT_EQ(system.ask(&Core::eraseCurrentQ), 0.09);
    announce(~0);
    driver = real;
    EXPECT_EQ(system.ask(&Core::eraseCurrentQ), 0.05);
    EXPECT_EQ(system.ask(&Core::writeCurrentQ), 0.02);
    EXPECT_INVALID(system->writeCurrent(0.06));
}

TEST_F(CoreSettings, TheHeadAmplifiersFileNameIsCutAndForgottenAtAReset) {
    system->headAmpInfoFile(std::string(600, 'x').c_str());
    EXPECT_EQ(system.ask(&Core::headAmpInfoFileQ), std::string(511, 'x'));
    system->reset(nullptr);
    EXPECT_EQ(system.ask(&Core::headAmpInfoFileQ), "");
}

TEST_F(CoreSettingsOnBench, ARefusedTriggerPortChangesNothing) {
    ASSERT_NO_FATAL_FAILURE(open());
    driveOn();
    const Sequence sequence(system, {move(), write(instrument::kDataGenerator), readAmplitude()});
    sequence.run();
    EXPECT_FAILS(system->triggerPort(instrument::kParametric, 7), 0x80001002);
    for (const auto& [instrument, line] : {std::pair{3, 10}, {3, -1}, {11, 4}, {0, 4}, {1, 4}, {6, 4}, {9, 4}})
        EXPECT_INVALID(system->triggerPort(instrument, line)) << instrument;
    EXPECT_EQ(system.ask(&Core::triggerPortQ, instrument::kParametric), 1);
    EXPECT_EQ(system.ask(&Core::triggerPortQ, instrument::kDualCounter), 0);
    EXPECT_EQ(sequence.results(2).size(), 2U);
}

TEST_F(CoreSettings, LineSevenIsFreeWithoutAMeasurementTrigger) {
    system->triggerPort(instrument::kDataGenerator, 7);
    EXPECT_EQ(system.ask(&Core::triggerPortQ, instrument::kDataGenerator), 7);
}

} // namespace
} // namespace test
