// The measurements across the track, on the simulated bench. Its head writes 0.5 um wide, and its reader's edges are
// 0.15 um soft.
#include "tests/capi/measuring.h"

#include <algorithm>
#include <array>

namespace test {
namespace {

using testing::DoubleNear;
using testing::Each;
using testing::FieldsAre;
using testing::Lt;

constexpr double kWidth = 0.5e-6;
/// The steepest line through such an edge needs sqrt(pi) x 0.15 um for the whole height.
constexpr double kFlank = 0.266e-6;
constexpr std::int16_t kPoints = 81;

class CapiTrack : public MeasuringSession {
protected:
    /// From -1 to 1 um.
    static std::vector<double> offsets() {
        std::vector<double> list;
        for (int i = 0; i < kPoints; ++i)
            list.push_back(-1e-6 + i * 25e-9);
        return list;
    }
    std::int32_t profile(std::int16_t seqType, std::int16_t mode, std::int16_t measFunc,
                         const std::vector<double>& list = offsets()) const {
        return tkr7300_measureTrackProfile(session, seqType, mode, measFunc, static_cast<std::int16_t>(list.size()),
                                           list.data());
    }
    /// Offset, flank width and width.
    std::array<double, 3> shape{};
    std::int32_t fit(double base, std::int16_t centre, double low, double high) {
        return tkr7300_calculateRWOffsetAndWidth_Q(session, 1, base, centre, low, high, &shape[0], &shape[1],
                                                   &shape[2]);
    }

    std::array<double, 7> results{};
    std::int32_t resultsOf(decltype(&tkr7300_tripleTrack_Q) query, std::int16_t dataType, std::int16_t centre = 0) {
        results.fill(-1);
        return std::apply([&](auto&... each) { return query(session, dataType, centre, &each...); }, results);
    }
    /// The results when the neighbours leave so much to either side of the middle, and the side tracks lie a width
    /// away.
    static auto tripleTrack(const testing::Matcher<double>& peak, double left) {
        return testing::ElementsAre(near(kWidth, 0.02), near(kFlank, 0.04), DoubleNear(0, 5e-9), peak,
                                    near(heard(0, -left, left)), near((kWidth - kFlank) / 2, 0.06),
                                    DoubleNear(left - kFlank / 2, 1e-8));
    }
    std::vector<double> values = std::vector<double>(kPoints);
    std::array<double, 4> lines{};
    std::int32_t profileOf(decltype(&tkr7300_tripleTrackProfile_Q) query, std::int16_t dataType, std::int16_t type) {
        return std::apply([&](auto&... each) { return query(session, dataType, type, values.data(), &each...); },
                          lines);
    }
};

TEST_F(CapiTrack, AProfileHasTheWrittenWidthAndLiesWhereItWasWritten) {
    ASSERT_STATUS(tkr7300_writeTrackOffset(session, 0.2e-6), 0);
    std::vector<double> list = offsets();
    std::ranges::rotate(list, list.begin() + 45); // the list need not be in order
    for (const auto& [measFunc, dataType] : {std::pair{5, 15}, {1, 1}}) {
        ASSERT_STATUS(profile(0, 1, measFunc, list), 0) << nextError().text;
        EXPECT_THAT(value(tkr7300_calculateTrackWidth_Q, dataType), near(kWidth, 0.02));
        EXPECT_THAT(value(tkr7300_calculateReadWriteOffset_Q, dataType), near(0.2e-6));
    }
    values = array(kPoints, tkr7300_trackProfileData_Q, 1, 1);
    for (std::size_t i = 0; i < list.size(); ++i)
        EXPECT_NEAR(values[i] / kTrackVolts, heard(list[i], -0.05e-6, 0.45e-6), 0.01) << list[i];

    for (std::int16_t centre : {0, 1, 2}) {
        ASSERT_STATUS(fit(-1, centre, 0.3, 0.7), 0);
        EXPECT_THAT(shape, testing::ElementsAre(near(0.2e-6), near(kFlank, 0.03), near(kWidth, 0.02)));
    }
    ASSERT_STATUS(fit(kTrackVolts / 2, 0, 0, 0.6), 0);
    EXPECT_THAT(shape[2], near(0.36e-6, 0.03)) << "at three quarters of the peak";
}

TEST_F(CapiTrack, OnlySequenceTypeZeroErasesTheBand) {
    double innerRadius = 0, pitch = 0;
    std::int32_t tracks = 0;
    ASSERT_STATUS(tkr7300_dataArea_Q(session, &innerRadius, &tracks, &pitch), 0);
    ASSERT_STATUS(tkr7300_write(session, -pitch), 0);
    for (const auto& [seqType, track, old] : {std::tuple{2, 0, 1}, {1, 1, 1}, {0, 1, 0}}) {
        ASSERT_STATUS(profile(seqType, 1, 1, {0, -pitch}), 0);
        EXPECT_THAT(array(2, tkr7300_trackProfileData_Q, 1, 1),
                    testing::ElementsAre(DoubleNear(track * kTrackVolts, 2e-5), DoubleNear(old * kTrackVolts, 2e-5)));
    }
}

TEST_F(CapiTrack, BothScansAreGivenInTheOrderOfTheListAndTheirMeanToo) {
    const std::vector<double> list{0, 0.25e-6, 1e-6};
    ASSERT_STATUS(profile(0, 3, 1, list), 0);
    const auto scan = [&](std::int16_t direction) { return array(3, tkr7300_trackProfileData_Q, direction, 1); };
    const std::vector<double> mean = scan(1), forward = scan(2), backward = scan(3);
    for (std::size_t i = 0; i < list.size(); ++i) {
        EXPECT_THAT(backward[i], near(forward[i]));
        EXPECT_NE(backward[i], forward[i]);
        EXPECT_DOUBLE_EQ(mean[i], (forward[i] + backward[i]) / 2);
    }

    ASSERT_STATUS(profile(2, 2, 1, list), 0);
    EXPECT_EQ(scan(1), scan(3));
    EXPECT_THAT(scan(1).front(), near(kTrackVolts));
    EXPECT_ERROR(tkr7300_trackProfileData_Q(session, 2, 1, values.data()), 0x80001005, "");
}

TEST_F(CapiTrack, AProfileRefusesWhatItCannotDoOrGive) {
    EXPECT_ERROR(profile(0, 4, 1), 0x80001003, "mode");
    EXPECT_ERROR(profile(0, 1, 1, std::vector<double>(202)), 0x80001003, "points");
    EXPECT_ERROR(profile(0, 1, 1, {0, 7e-6}), 0x80001003, "offset[]");
    EXPECT_ERROR(profile(3, 1, 2), 0x80001003, "");
    EXPECT_ERROR(profile(3, 1, 1), 0x80001003, "seqType");

    ASSERT_STATUS(profile(0, 1, 1, {0, 0.1e-6, 0.3e-6, 0.5e-6}), 0);
    EXPECT_ERROR(tkr7300_trackProfileData_Q(session, 3, 1, values.data()), 0x80001005, "");
    EXPECT_ERROR(tkr7300_trackProfileData_Q(session, 4, 1, values.data()), 0x80001003, "");
    EXPECT_ERROR(tkr7300_trackProfileData_Q(session, 1, 15, values.data()), 0x80001004, "");
    EXPECT_ERROR(tkr7300_trackProfileData_Q(session, 1, 5, values.data()), 0x80001003, "");
    EXPECT_ERROR(tkr7300_calculateTrackWidth_Q(session, 1, values.data()), 0x80001006, "");
    shape.fill(1);
    EXPECT_ERROR(fit(-1, 0, 0, 1), 0x80001006, "");
    EXPECT_THAT(shape, Each(0));
    EXPECT_ERROR(fit(-1, 0, -0.1, 1), 0x80001003, "thresLow");
    EXPECT_ERROR(fit(-1, 0, 0, 1.1), 0x80001003, "thresHigh");
    EXPECT_ERROR(fit(-1, 0, 0.5, 0.5), 0x80001003, "thresHigh or thresLow");
    EXPECT_ERROR(fit(-0.5, 0, 0, 1), 0x80001003, "level0pct");
    EXPECT_ERROR(fit(-1, 3, 0, 1), 0x80001003, "rwOffsPos");
}

TEST_F(CapiTrack, AMicroTrackIsTrimmedUntilLittleEnoughIsLeft) {
    ASSERT_STATUS(tkr7300_writeTrackOffset(session, 1e-6), 0);
    ASSERT_STATUS(tkr7300_readTrackOffset(session, 1e-6), 0);
    std::int32_t handle = 0;
    ASSERT_STATUS(tkr7300_setupResolution(session, 1, &handle), 0);
    ASSERT_STATUS(tkr7300_measure(session, handle), 0);
    const double resolution = read(tkr7300_resolution_Q);
    ASSERT_STATUS(tkr7300_microTrackConfig(session, 0.5e-6, 0.05e-6, 0.5), 0);
    ASSERT_STATUS(tkr7300_createMicroTrack(session), 0) << nextError().text;
    EXPECT_EQ(read(tkr7300_resolution_Q), resolution) << "the results of a set-up stay";
    // The step before left 0.2 um, of which the reader hears two thirds.
    EXPECT_THAT(taaAt(1e-6) / kTrackVolts, near(heard(0, -0.05e-6, 0.05e-6)));

    ASSERT_STATUS(tkr7300_microTrackConfig(session, 0.7e-6, 0.4e-6, 0.1), 0);
    EXPECT_ERROR(tkr7300_createMicroTrack(session), 0x8000100C, "");
    EXPECT_ERROR(tkr7300_trackProfileData_Q(session, 1, 1, values.data()), 0x80001005, "");
    ASSERT_STATUS(tkr7300_channelBitRate(session, 4e8), 0);
    ASSERT_STATUS(tkr7300_measure(session, handle), 0);
    EXPECT_LT(read(tkr7300_resolution_Q), 0.96 * resolution) << "until it runs again";
}

TEST_F(CapiTrack, AMicroTrackProfileShowsWhatItsErasuresLeave) {
    const std::vector<double> list = offsets();
    const auto expectStrip = [&](double from, double to) {
        values = array(kPoints, tkr7300_microTrackProfileData_Q, 1);
        const double scale = values[kPoints / 2] / heard(0, from, to);
        for (std::size_t i = 0; i < list.size(); ++i)
            EXPECT_NEAR(values[i] / scale, heard(list[i], from, to), 0.01) << list[i];
    };
    ASSERT_STATUS(tkr7300_measureMicroTrackProfile(session, 0, 1, 1, 0.3e-6, kPoints, list.data()), 0);
    expectStrip(-0.25e-6, 0.05e-6);

    std::int32_t handle = 0, other = 0;
    ASSERT_STATUS(tkr7300_setupMicroTrackProfile(session, 1, 3, 2, 0.4e-6, kPoints, list.data(), &handle), 0);
    ASSERT_STATUS(tkr7300_measure(session, handle), 0);
    expectStrip(-0.15e-6, 0.15e-6);
    EXPECT_ERROR(tkr7300_modifyMicroTrackProfileErasePosition(session, handle, 7e-6), 0x80001003, "erasPos");
    ASSERT_STATUS(tkr7300_modifyMicroTrackProfileErasePosition(session, handle, 0.26e-6), 0);
    EXPECT_ERROR(tkr7300_microTrackProfileData_Q(session, 1, values.data()), 0x80001005, "");
    ASSERT_STATUS(tkr7300_measure(session, handle), 0);
    EXPECT_THAT(read(tkr7300_microTrackProfileTrackWidth_Q), near(0.25e-6, 0.02)) << "the reader's own";

    ASSERT_STATUS(tkr7300_setupTrackProfile(session, 0, 1, 5, kPoints, list.data(), &other), 0);
    EXPECT_ERROR(tkr7300_modifyMicroTrackProfileErasePosition(session, other, 0), 0x80001003,
                 "Specified handle is not Micro Track Profile");
    EXPECT_ERROR(tkr7300_measureMicroTrackProfile(session, 2, 1, 1, 0, kPoints, list.data()), 0x80001003, "seqType");
    EXPECT_ERROR(tkr7300_measureMicroTrackProfile(session, 0, 1, 3, 0, kPoints, list.data()), 0x80001003, "erasMode");
}

TEST_F(CapiTrack, ASearchEndsOnTheTrackHoweverFarItIs) {
    const auto [home, skew] = read(tkr7300_headPosition_Q);
    ASSERT_STATUS(tkr7300_driveState(session, 0), 0);
    ASSERT_STATUS(tkr7300_dataArea(session, home - 1e-6, 25, 1e-6), 0);
    ASSERT_STATUS(tkr7300_driveState(session, 1), 0) << nextError().text;
    ASSERT_STATUS(tkr7300_headPosition(session, home, skew), 0);
    ASSERT_STATUS(tkr7300_write(session, 0), 0);
    ASSERT_STATUS(tkr7300_readTrackOffset(session, 1e-6), 0);
    for (const auto& [search, away, range] : {std::tuple{&tkr7300_searchTrack, 3e-6, 8e-6},
                                              {&tkr7300_searchTrack2, -17e-6, 40e-6},
                                              {&tkr7300_searchTrack2, 7.5e-6, 35e-6}, // ends at the area's inner edge
                                              {&tkr7300_searchTrack2NarrowBand, 14.9e-6, 30e-6}}) {
        ASSERT_STATUS(tkr7300_headPosition(session, home + away, skew), 0);
        ASSERT_STATUS(search(session, range, 1e-7), 0) << nextError().text;
        EXPECT_NEAR(std::get<0>(read(tkr7300_headPosition_Q)), home + 1e-6, 1.5e-7) << away;
        EXPECT_GT(taaAt(1e-6), 0.8 * kTrackVolts) << away;
    }
    EXPECT_ERROR(tkr7300_searchTrack2(session, 0.0476, 6e-6), 0x80001003, "range");
    EXPECT_ERROR(tkr7300_searchTrack2(session, 0.01, 5e-8), 0x80001003, "pitch");
}

TEST_F(CapiTrack, ATripleTrackMeasuresWidthSqueezeAndOffTrackCapability) {
    ASSERT_STATUS(tkr7300_tripleTrackPositionConfig(session, 0.35e-6, 1), 0);
    ASSERT_STATUS(tkr7300_tripleTrackWindowConfig(session, 1, 0.4, 1, 0), 0);
    for (const auto& [measFunc, dataType] : {std::pair{5, 15}, {1, 1}}) {
        ASSERT_STATUS(tkr7300_eraseBand(session, 1e-6, 0.4e-6), 0);
        ASSERT_STATUS(tkr7300_measureTripleTrack(session, 0, measFunc, 1e-6, -1e-6, kPoints), 0) << nextError().text;
        ASSERT_STATUS(resultsOf(tkr7300_tripleTrack_Q, dataType), 0);
        EXPECT_THAT(results, tripleTrack(testing::Gt(0), 0.1e-6));
    }
    EXPECT_THAT(results[3], near(kTrackVolts));

    ASSERT_STATUS(profileOf(tkr7300_tripleTrackProfile_Q, 1, 1), 0);
    EXPECT_EQ(values[kPoints / 2], 1);
    EXPECT_THAT(lines, testing::ElementsAre(near(1 / kFlank, 0.04), near(0.5 + kWidth / 2 / kFlank, 0.04),
                                            near(-1 / kFlank, 0.04), near(0.5 + kWidth / 2 / kFlank, 0.04)));
    ASSERT_STATUS(profileOf(tkr7300_tripleTrackProfile_Q, 1, 3), 0);
    EXPECT_THAT(std::tuple(values[20], values[40], values[60]), FieldsAre(near(1, 0.02), Lt(0.03), near(1, 0.02)));

    EXPECT_ERROR(profileOf(tkr7300_tripleTrackProfile_Q, 1, 4), 0x80001003, "profileType");
    EXPECT_ERROR(resultsOf(tkr7300_tripleTrack_Q, 15), 0x80001003, "dataType");
    EXPECT_ERROR(resultsOf(tkr7300_tripleTrack_Q, 1, 3), 0x80001003, "rwOffsPos");
    EXPECT_THAT(results, Each(0));
}

TEST_F(CapiTrack, ATripleTrackWithoutFlanksKeepsTheProfilesThatItHas) {
    ASSERT_STATUS(tkr7300_measureTripleTrack(session, 1, 1, 1e-6, 0, kPoints), 0);
    EXPECT_ERROR(resultsOf(tkr7300_tripleTrack_Q, 1), 0x80001006, "");
    ASSERT_STATUS(profileOf(tkr7300_tripleTrackProfile_Q, 1, 2), 0);
    EXPECT_THAT(std::tuple(values.front(), values.back()), FieldsAre(near(1), Lt(0.01))) << "by rising offset";
    EXPECT_ERROR(profileOf(tkr7300_tripleTrackProfile_Q, 1, 3), 0x80001005, "");

    EXPECT_ERROR(tkr7300_measureTripleTrack(session, 2, 1, 0, 0, 1), 0x80001003, "seqType");
    EXPECT_ERROR(tkr7300_measureTripleTrack(session, 0, 2, 0, 0, 1), 0x80001003, "measFunc");
    EXPECT_ERROR(tkr7300_measureTripleTrack(session, 0, 1, 0, 0, 202), 0x80001003, "points");
    EXPECT_ERROR(tkr7300_measureTripleTrack(session, 0, 1, 7e-6, 0, 1), 0x80001003, "start");
    EXPECT_ERROR(tkr7300_measureTripleTrack(session, 0, 1, 0, -7e-6, 1), 0x80001003, "stop");
}

TEST_F(CapiTrack, TheSignalToNoiseFormsGiveTheProfilesAndResultsOfATripleTrack) {
    ASSERT_STATUS(tkr7300_snrTripleTrackPositionConfig(session, 0.35e-6, 1), 0);
    ASSERT_STATUS(tkr7300_snrTripleTrackNsPositionConfig(session, 0.3e-6, 1), 0);
    ASSERT_STATUS(tkr7300_snrTripleTrackWindowConfig(session, 1, 0.4, 1, 0), 0);
    ASSERT_STATUS(tkr7300_snrTripleTrackNsWindowConfig(session, 1, 0.4, 1, 0), 0);
    for (const auto& [measure, summary, profile, left] :
         {std::tuple{&tkr7300_measureSnrTripleTrack, &tkr7300_snrTripleTrack_Q, &tkr7300_snrTripleTrackProfile_Q,
                     0.1e-6},
          {&tkr7300_measureSnrTripleTrackNs, &tkr7300_snrTripleTrackNs_Q, &tkr7300_snrTripleTrackNsProfile_Q,
           0.05e-6}}) {
        ASSERT_STATUS(measure(session, 0, 1, -1e-6, 1e-6, kPoints), 0) << nextError().text;
        const auto middleAndSides = [&](std::int16_t type) {
            EXPECT_STATUS(profileOf(profile, 1, type), 0);
            return std::tuple(values[20] / kTrackVolts, values[40] / kTrackVolts, values[60] / kTrackVolts);
        };
        EXPECT_THAT(middleAndSides(1), FieldsAre(Lt(0.02), near(1), Lt(0.02)));
        EXPECT_THAT(middleAndSides(2), FieldsAre(Lt(0.02), near(heard(0, -left, left)), Lt(0.02)));
        EXPECT_THAT(middleAndSides(3), FieldsAre(near(1, 0.02), Lt(0.03), near(1, 0.02)));
        EXPECT_ERROR(profileOf(profile, 1, 10), 0x80001005, "");
        EXPECT_ERROR(profileOf(profile, 1, 11), 0x80001003, "profileType");
        EXPECT_ERROR(resultsOf(summary, 15), 0x80001003, "dataType");
        EXPECT_ERROR(resultsOf(summary, 1, 3), 0x80001003, "rwOffsPos");
        EXPECT_THAT(results, Each(0));
        ASSERT_STATUS(resultsOf(summary, 1), 0);
        EXPECT_THAT(results, tripleTrack(near(kTrackVolts), left));
    }
    EXPECT_ERROR(resultsOf(tkr7300_snrTripleTrack_Q, 1), 0x80001005, "");
    EXPECT_ERROR(profileOf(tkr7300_snrTripleTrackProfile_Q, 1, 1), 0x80001005, "");
    EXPECT_ERROR(tkr7300_measureSnrTripleTrack(session, 0, 5, 0, 0, 1), 0x80001003, "measFunc");
    EXPECT_STATUS(tkr7300_measureSnrTripleTrackNs(session, 1, 5, 0, 0, 1), 0);
}

} // namespace
} // namespace test
