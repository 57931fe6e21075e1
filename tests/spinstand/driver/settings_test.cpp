// What is set through the driver reads back from the controller.
#include "tests/spinstand/driver/driver_fixture.h"

#include <array>

namespace {

using test::status;

class Settings : public test::DriverTest {
protected:
    template <typename Value>
    struct Setting {
        const char* name;
        std::int32_t (*set)(std::uint32_t, Value);
        std::int32_t (*query)(std::uint32_t, Value*);
        Value value;
    };

    template <typename Value, std::size_t N>
    void readBack(const Setting<Value> (&settings)[N]) {
        for (const auto& setting : settings) {
            EXPECT_NE(read(setting.query), setting.value) << setting.name;
            EXPECT_EQ(setting.set(session, setting.value), 0) << setting.name;
            EXPECT_EQ(read(setting.query), setting.value) << setting.name;
        }
    }
};

#define SETTING(name, value)                                                                                           \
    { #name, tkr7840_##name, tkr7840_##name##_Q, value }

TEST_F(Settings, ReadBack) {
    openDriver();
    readBack<std::int16_t>({
        SETTING(headLoad, 1),
        SETTING(headLoad, 0),
        SETTING(diskClamp, 1),
        SETTING(spindleDirection, 1),
        SETTING(spindleMotor, 1),
        SETTING(unclampOnStop, 1),
        SETTING(stageLimitation, 0),
        SETTING(diskSizeLimitation, 0),
        SETTING(checkShroudForm, 0),
        SETTING(driveFace, 0),
    });
    readBack<double>({
        {"RPM", tkr7840_RPM, tkr7840_TargetRPM_Q, 7200},
        SETTING(spindleAccel, 5000),
        SETTING(timeOutSpindle, 30000),
        SETTING(timeOutXYStage, 12000),
        SETTING(XBand, 40),
        SETTING(YBand, 50),
        SETTING(stageVelocity, 0.25),
        SETTING(stageAccelTime, 0.5),
        SETTING(inhibitMargin, 0.002),
    });

    double x = 0, y = 0, z = 0, seconds = 0;
    ASSERT_EQ(tkr7840_homePosDef(session, 90000, -2000), 0);
    ASSERT_EQ(tkr7840_homePosDef_Q(session, &x, &y), 0);
    EXPECT_EQ(x, 90000);
    EXPECT_EQ(y, -2000);
    ASSERT_EQ(tkr7840_dataPiezCont(session, 0.5, 0.000002, 0.25), 0);
    ASSERT_EQ(tkr7840_dataPiezCont_Q(session, &x, &y, &z), 0);
    EXPECT_NEAR(x, 0.5, 1e-9);
    EXPECT_NEAR(y, 0.000002, 1e-12);
    EXPECT_NEAR(z, 0.25, 1e-9);
    ASSERT_EQ(tkr7840_settlingTime(session, 2, 120), 0);
    ASSERT_EQ(tkr7840_settlingTime_Q(session, 2, &seconds), 0);
    EXPECT_EQ(seconds, 120);

    std::int32_t level = 0;
    ASSERT_EQ(tkr7840_ttlOutput(session, 16, 1), 0);
    ASSERT_EQ(tkr7840_ttlOutput_Q(session, 16, &level), 0);
    EXPECT_EQ(level, 1);
    EXPECT_EQ(tkr7840_ttlOutput(session, 14, 1), status(0xBFFC0D73));
}

TEST_F(Settings, TablesReadBack) {
    openDriver();
    const double first[] = {-1, 0, 1}, second[] = {-1e-6, 0, 1e-6}, values[] = {0.0025, 12000, 1.001};
    std::array<double, 11> a{}, b{};
    std::int32_t mode = 0, count = 0;
    ASSERT_EQ(tkr7840_calDataPiez(session, 3, first, second), 0);
    ASSERT_EQ(tkr7840_calDataPiez_Q(session, &count, a.data(), b.data()), 0);
    EXPECT_EQ(count, 3);
    EXPECT_NEAR(a[2], 1, 1e-4);
    EXPECT_NEAR(b[0], -1e-6, 1e-11);
    EXPECT_EQ(tkr7840_calDataPiez(session, 12, first, second), status(0xBFFC0D70));

    ASSERT_EQ(tkr7840_piezoStrategy(session, 2, 3, values), 0);
    ASSERT_EQ(tkr7840_piezoStrategy_Q(session, &mode, &count, a.data()), 0);
    EXPECT_EQ(mode, 2);
    EXPECT_EQ(count, 3);
    EXPECT_NEAR(a[2], 1.001, 1e-12);
}

} // namespace
