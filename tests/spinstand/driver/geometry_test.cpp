// The drive that the spinstand imitates.
#include "tests/spinstand/driver/driver_fixture.h"

#include <cmath>
#include <functional>
#include <limits>

namespace {

using test::status;

constexpr double kNaN = std::numeric_limits<double>::quiet_NaN();

struct Area {
    double inner, outer, innerSkew, outerSkew, spare, pitch;
    std::int32_t tracks, spareTracks;
};

class Geometry : public test::DriverTest {
protected:
    Area area() const {
        Area a{};
        EXPECT_EQ(tkr7840_seekingParam_Q(session, &a.inner, &a.outer, &a.innerSkew, &a.outerSkew, &a.spare, &a.tracks,
                                         &a.pitch, &a.spareTracks),
                  0);
        return a;
    }
};

TEST_F(Geometry, AResetPutsTheStandardDriveOnTheMountedDisk) {
    openDriver();
    const Area standard = area();
    EXPECT_EQ(standard.inner, 0.021);
    EXPECT_NEAR(standard.outer, 0.023, 1e-15);
    EXPECT_NEAR(standard.innerSkew, 5.4541992152739525, 1e-9);
    EXPECT_NEAR(standard.outerSkew, 6.030657703876749, 1e-9);
    EXPECT_DOUBLE_EQ(standard.spare, 0.03);
    EXPECT_EQ(standard.tracks, 1000000);
    EXPECT_EQ(read(tkr7840_confStat_Q), 1);

    double diameter, inner, outer, lowest, highest;
    ASSERT_EQ(tkr7840_diskSize_Q(session, &diameter, &inner, &outer, &lowest, &highest), 0);
    EXPECT_DOUBLE_EQ(diameter, 0.095);
    EXPECT_DOUBLE_EQ(inner, 0.0125);
    EXPECT_DOUBLE_EQ(outer, 0.0475);
    EXPECT_DOUBLE_EQ(lowest, -60);
    EXPECT_DOUBLE_EQ(highest, 30);
}

TEST_F(Geometry, ADataAreaEndsAtTheEdgeOfTheDisk) {
    openDriver();
    ASSERT_EQ(tkr7840_seekingParam(session, 0.021, 0.03, 1000000, 0.0001, 0), 0);
    EXPECT_EQ(area().tracks, 265);
    EXPECT_NEAR(area().outer, 0.0475, 1e-15);

    double radius = 0, skew = 0;
    ASSERT_EQ(tkr7840_track2RadiusSkew(session, -1, &radius, &skew), 0); // beyond the edge, but only a conversion
    EXPECT_NEAR(radius, 0.0476, 1e-15);
}

TEST_F(Geometry, ValuesThatDoNotHoldChangeNothing) {
    openDriver();
    const std::function<std::int32_t()> refused[] = {
        [&] { return tkr7840_driveParamPivot(session, 0.1, 0.0005); }, // the gap lies further out than the arm is long
        [&] { return tkr7840_driveParamPivot(session, 1.1, 0.1); },
        [&] { return tkr7840_driveParamPivot(session, kNaN, 0.1); },
        [&] { return tkr7840_driveParamAngle(session, 0.022, 0.022, 5, 6); },
        [&] { return tkr7840_driveParamAngle(session, 0.021, 0.023, 5, 31); },
        [&] { return tkr7840_seekingParam(session, 0.021, 0.03, 1000, 0.0011, 0); },
        [&] { return tkr7840_seekingParam(session, 0.01, 0.03, 1000, 1e-6, 0); }, // on the hub
        [&] { return tkr7840_seekingParam(session, 0.021, 0.03, 1000001, 1e-9, 0); },
        [&] { return tkr7840_seekingParam(session, 0.021, 0.03, 1000, kNaN, 0); },
        [&] { return tkr7840_hgaDimension(session, 0.1, 0.001, 0.1, 0.1, 0.0005); },
    };
    for (std::size_t i = 0; i < std::size(refused); ++i)
        EXPECT_EQ(refused[i](), status(0xBFFC0D70)) << i;

    double L, R, radius1, radius2, skew1, skew2, dimensions[5];
    tkr7840_driveParamPivot_Q(session, &L, &R);
    EXPECT_NEAR(L, 0.1, 1e-12);
    EXPECT_NEAR(R, 0.1, 1e-12);
    tkr7840_driveParamAngle_Q(session, &radius1, &radius2, &skew1, &skew2);
    EXPECT_DOUBLE_EQ(radius2, 0.023);
    EXPECT_NEAR(skew2, 6.030657703876749, 1e-9);
    EXPECT_NEAR(area().outer, 0.023, 1e-15);
    tkr7840_hgaDimension_Q(session, &dimensions[0], &dimensions[1], &dimensions[2], &dimensions[3], &dimensions[4]);
    EXPECT_EQ(dimensions[4], 0.01);
}

TEST_F(Geometry, TwoReferencesGiveThePivotAndBack) {
    openDriver();
    ASSERT_EQ(tkr7840_driveParamPivot(session, 0.05, 0.045), 0);
    double radius1, radius2, skew1, skew2;
    ASSERT_EQ(tkr7840_driveParamAngle_Q(session, &radius1, &radius2, &skew1, &skew2), 0);
    ASSERT_EQ(tkr7840_driveParamPivot(session, 0.1, 0.1), 0);

    double distance = 0;
    EXPECT_EQ(tkr7840_getPivotToCenter(session, radius1, skew1, radius2, skew2, 0.001, &distance), 0);
    EXPECT_NEAR(distance, 0.05, 1e-12);
    EXPECT_EQ(tkr7840_getPivotToGap(session, radius1, skew1, radius2, skew2, 0.001, &distance), 0);
    EXPECT_NEAR(distance, 0.045, 1e-12);
    EXPECT_EQ(tkr7840_getPivotToGap(session, radius1, skew1, radius1, skew1, 0.001, &distance), status(0xBFFC0D70));
    EXPECT_NEAR(distance, 0.045, 1e-12); // what the references before give

    ASSERT_EQ(tkr7840_driveParamAngle(session, radius1, radius2, skew1, skew2), 0);
    double L, R;
    tkr7840_driveParamPivot_Q(session, &L, &R);
    EXPECT_NEAR(L, 0.05, 1e-12);
    EXPECT_NEAR(R, 0.045, 1e-12);
}

} // namespace
