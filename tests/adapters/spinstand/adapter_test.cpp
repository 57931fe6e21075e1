// What the adapter adds to the spinstand driver.
#include "tests/adapters/spinstand/adapter_fixture.h"

#include <gmock/gmock.h>

namespace {

using test::kLine;
using test::status;
using testing::ElementsAre;

class Adapter : public test::AdapterTest {};

TEST_F(Adapter, AResetLeavesTheSpinstandReadyForADisk) {
    openAdapter();
    double start = 0, pitch = 0, rpm = 0, outer = 0;
    std::int32_t tracks = 0;
    std::int16_t direction = 0;
    ASSERT_EQ(tkr7300ss_dataArea_Q(adapter, &start, &tracks, &pitch), 0);
    EXPECT_DOUBLE_EQ(start, 0.03);
    EXPECT_EQ(tracks, 1000000);
    EXPECT_DOUBLE_EQ(pitch, 1.75e-8);
    EXPECT_EQ(tkr7300ss_odRadius_Q(adapter, &outer), 0);
    EXPECT_DOUBLE_EQ(outer, 0.0475);
    ASSERT_EQ(tkr7300ss_rpm_Q(adapter, &direction, &rpm), 0);
    EXPECT_EQ(direction, 1);
    EXPECT_EQ(rpm, 1000);
    EXPECT_EQ(answer(tkr7300ss_motor_Q), 0);
    EXPECT_EQ(answer(tkr7300ss_diskClamp_Q), 0);
}

TEST_F(Adapter, ATrackIsAPlaceOnTheDisk) {
    openAdapter();
    ASSERT_EQ(tkr7300ss_headLoad(adapter, 0), 0);
    ASSERT_EQ(tkr7300ss_hgaCassette(adapter, test::kCassette), 0);
    ASSERT_EQ(tkr7300ss_hgaDimension(adapter, 0.005, 0.001, 0.002, 0, 0.005), 0);
    machine->startLog();
    ASSERT_EQ(tkr7300ss_track(adapter, 0), 0);
    EXPECT_THAT(sent(), ElementsAre("P101=-15.251413", "P103=-10.819277", "P11=0", "P100=0", "&1B2R", "P10=0P30=0\n"));

    double radius = 0, skew = 0, coefficient = 0;
    ASSERT_EQ(tkr7300ss_track2RadiusSkew(adapter, 0, &radius, &skew), 0);
    EXPECT_NEAR(radius, 0.0475, 1e-12);
    EXPECT_NEAR(skew, 13.166068, 1e-6);

    ASSERT_EQ(tkr7300ss_pos(adapter, 0.03, 20, 1), 0);
    EXPECT_EQ(tkr7300ss_microPosContCoef_Q(adapter, &coefficient), 0);
    EXPECT_NEAR(coefficient, 1.0642, 1e-4);
    ASSERT_EQ(tkr7300ss_pos(adapter, 0.03, 0, 1), 0);
    ASSERT_EQ(tkr7300ss_skewAngle(adapter, 5), 0); // not a commanded position
    EXPECT_EQ(tkr7300ss_microPosContCoef_Q(adapter, &coefficient), 0);
    EXPECT_NEAR(coefficient, 1, 1e-6);
}

TEST_F(Adapter, EveryTypeReachesItsTracksOnBothFaces) {
    for (const char* type : {"k", "h", "n", "g"}) {
        SCOPED_TRACE(type);
        spinstand(type);
        ASSERT_EQ(tkr7300ss_init(kLine, 1, 1, &adapter), 0);
        ASSERT_EQ(tkr7300ss_hgaCassette(adapter, test::kCassette), 0);
        ASSERT_EQ(tkr7300ss_hgaDimension(adapter, 0.005, 0.001, 0.002, 0, 0.005), 0);
        ASSERT_EQ(tkr7300ss_motor(adapter, 1), 0);
        ASSERT_EQ(tkr7300ss_headLoad(adapter, 0), 0);
        for (std::int16_t face : {1, 0}) {
            ASSERT_EQ(tkr7300ss_driveFace(adapter, face), 0);
            for (auto [track, place] : {std::pair(0, 0.0475), {1000000, 0.03}}) {
                double radius = 0, skew = 0;
                EXPECT_EQ(tkr7300ss_track(adapter, track), 0);
                EXPECT_EQ(tkr7300ss_pos_Q(adapter, &radius, &skew), 0);
                EXPECT_NEAR(radius, place, 1e-7);
            }
        }
        EXPECT_EQ(tkr7300ss_close(adapter), 0);
    }
}

TEST_F(Adapter, SpeaksTheLanguageOfTheTestSystem) {
    openAdapter();
    EXPECT_EQ(answer(tkr7300ss_spinstandType_Q), 11);
    EXPECT_EQ(answer(tkr7300ss_spindleShroud_Q), 0); // closed
    machine->set("M13", 0);
    EXPECT_EQ(answer(tkr7300ss_spindleShroud_Q), 1);
    EXPECT_EQ(answer(tkr7300ss_driveFace_Q), 1);
    EXPECT_EQ(tkr7300ss_driveFace(adapter, 2), status(0xBFFC0D70));
    EXPECT_EQ(tkr7300ss_property(adapter, 100, nullptr), status(0xBFFC0D70)); // the driver: not supported

    std::uint32_t driver = 0;
    ASSERT_EQ(tkr7300ss_instrSession_Q(adapter, &driver), 0);
    std::int16_t type = 0;
    EXPECT_EQ(tkr7840_spinstandType_Q(driver, &type), 0);
    EXPECT_EQ(type, 14);
}

TEST_F(Adapter, AFailingQueryLeavesDefinedAnswers) {
    openAdapter();
    tkr7300ss_close(adapter);
    double first = 7, second = 7;
    std::int16_t face = 7;
    // The dispatcher stops calls without a session; ask the adapter itself.
    const auto library = platform::Library::load("tkr7300ss01_32.dll");
#define ADAPTER(name) library->function<decltype(&tkr7300ss_##name)>("tkr7300ss_" #name)
    EXPECT_EQ(ADAPTER(spindleAccelRange_Q)(adapter, &first, &second), status(0xBFFC0D81));
    EXPECT_EQ(first, 500);
    EXPECT_EQ(second, 7500);
    EXPECT_EQ(ADAPTER(pos_Q)(adapter, &first, &second), status(0xBFFC0D81));
    EXPECT_EQ(second, 0);
    EXPECT_EQ(ADAPTER(driveFace_Q)(adapter, &face), status(0xBFFC0D81));
    EXPECT_EQ(face, 1);
    EXPECT_EQ(ADAPTER(skewMode_Q)(adapter, &face), 0);
    EXPECT_EQ(face, 0);
}

TEST_F(Adapter, AStartUpThatFailsLeavesNoSession) {
    openAdapter();
    tkr7300ss_close(adapter);
    machine->fail(rig::Fault::timeOut, "P3=1"); // the direction, which the driver's own reset leaves alone
    EXPECT_EQ(tkr7300ss_init(kLine, 1, 1, &adapter), status(0xBFFC0D30));
    EXPECT_EQ(adapter, 0u);
    EXPECT_EQ(tkr7300ss_init(kLine, 1, 1, &adapter), 0); // the line is free
}

} // namespace
