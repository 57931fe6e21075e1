#include "tests/tools/stagewright/stagewright_fixture.h"

namespace stagewright {
namespace {

using StagewrightOperations = StagewrightWork;

TEST(StagewrightPresets, PositionsKeepClearOfTheStoppers) {
    using testing::DoubleEq;
    EXPECT_THAT(presetPositions(0.015, 0.045), ElementsAre(DoubleEq(0.01805), DoubleEq(0.03), DoubleEq(0.04195)));
}

TEST(StagewrightPresets, SpeedsStepWithinTheRange) {
    const struct {
        std::int32_t rpm, least, greatest, down, up;
    } cases[] = {{7200, 4000, 15000, 5400, 10000},   {8000, 4000, 15000, 7200, 12000},
                 {4000, 3600, 15000, 3600, 4200},    {15000, 4000, 16000, 12000, 15000},
                 {15500, 4000, 16000, 15000, 15000}, {7200, 6000, 8000, 6000, 8000}};
    for (const auto& [rpm, least, greatest, down, up] : cases) {
        EXPECT_EQ(presetRpm(rpm, Step::down, least, greatest), down) << rpm;
        EXPECT_EQ(presetRpm(rpm, Step::up, least, greatest), up) << rpm;
    }
}

TEST_F(StagewrightOperations, TheSpindleGoesByHandFromEveryModeToEveryOther) {
    for (const SsSpindleMode mode : {SSSPINDLE_RUN, SSSPINDLE_STANDBY, SSSPINDLE_STOP, SSSPINDLE_STANDBY, SSSPINDLE_RUN,
                                     SSSPINDLE_RUN, SSSPINDLE_STOP}) {
        switchSpindle(*stand, mode);
        EXPECT_EQ(stand->ask(&ISpindle::GetMotorState), mode == SSSPINDLE_RUN) << mode;
        EXPECT_EQ(stand->ask(&IClamp::GetDiskClamp), mode != SSSPINDLE_STOP) << mode;
    }
}

TEST_F(StagewrightOperations, ADiskUnderTheHeadKeepsTurningWhenItsReleaseIsRefused) {
    stand->call(&ISpinstand::LoadHead);
    attempt(report, [&] { switchSpindle(*stand, SSSPINDLE_STOP); });
    EXPECT_THAT(takeMessages(), ElementsAre(HasSubstr("Wrong spinstand state")));
    EXPECT_EQ(stand->ask(&ISpinstand::GetDriveState), SSDRIVE_HEADONDISK);
    EXPECT_TRUE(stand->ask(&ISpindle::GetMotorState));

    stand->call(&ISpinstand::UnloadHead);
    switchSpindle(*stand, SSSPINDLE_STOP);
    EXPECT_EQ(stand->ask(&ISpinstand::GetDriveState), SSDRIVE_SSSTOP);
}

TEST_F(StagewrightOperations, BacklashMovesEndAtTheirRadiusAndPutTheLoadPositionBack) {
    set(setting::stopperAngle(STOPPERPOS_ID), {72.0}); // a radius within 3 mm of a stopper would mean the stopper
    stand->call(&Svc::SaveCustomerConfig);
    const Values load = get(setting::loadPosition(SSLOADCONF_LOAD));
    const std::pair<double, const char*> expected[] = {
        {0.02583, "05 00"}, {0.01411, "05 00"}, {0.02209, "05 01"}, {0.03401, "05 01"}, {0.03401, "13 00 00"}};
    for (int i = 0; const auto& [radius, lastStop] : expected) {
        const BacklashMove& move = kBacklashMoves[i++];
        SCOPED_TRACE(move.name);
        measureBacklash(*stand, move, report);
        EXPECT_THAT(sent(), HasSubstr(lastStop));
        EXPECT_EQ(stand->ask(&ISpinstand::GetDriveState), SSDRIVE_HEADONDISK);
        EXPECT_EQ(headRadius(), radius);
        // The moves from a stopper begin beside the disk, with the head down. The reset before each harms nothing.
        EXPECT_THAT(environment.takeHarm(), testing::SizeIs(move.from ? 1 : 0));
        EXPECT_EQ(get(setting::loadPosition(SSLOADCONF_LOAD)), load);
        EXPECT_TRUE(value<bool>(setting::diskSizeRestriction()));
    }
}

TEST_F(StagewrightOperations, AFailedBacklashMoveRestoresOnlyWhatItSaved) {
    const Values load = get(setting::loadPosition(SSLOADCONF_LOAD));
    const auto pulses = device->state().loadPulses;
    device->change([](DeviceState& state) { state.set(spinstand::micro::bit::kCoverIsOpen, true); });
    measureBacklash(*stand, kBacklashMoves[0], report);
    EXPECT_THAT(takeMessages(), ElementsAre(StartsWith("Stagewright: K7849A: ")));
    EXPECT_EQ(get(setting::loadPosition(SSLOADCONF_LOAD)), load);
    EXPECT_EQ(device->state().loadPulses, pulses);
    EXPECT_TRUE(value<bool>(setting::diskSizeRestriction()));

    sent();
    device->fail(Fault::refuse, "01"); // the reset, before anything is saved
    measureBacklash(*stand, kBacklashMoves[0], report);
    EXPECT_EQ(takeMessages().size(), 1u);
    EXPECT_THAT(device->log("3C"), IsEmpty());
}

} // namespace
} // namespace stagewright
