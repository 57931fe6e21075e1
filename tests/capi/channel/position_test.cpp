// Track offset compensation and position control on the built-in bench, whose head the tests let drift.
#include "tests/capi/channel/bench.h"

#include <array>

namespace test {
namespace {

using testing::DoubleNear;
using testing::Each;
using testing::Pointwise;

constexpr std::uint32_t kNoResults = 0x80001005, kInvalidSetup = 0x8000111C, kCalFailed = 0x8000111D,
                        kNoReference = 0x8000111E;
constexpr double kWithin = 0.01e-6;

class CapiCompensation : public ChannelBench {
protected:
    double positionError() const {
        EXPECT_STATUS(tkr7300_measureTrackOffsetPositionError(session), 0) << nextError().text;
        return read(tkr7300_trackOffsetPositionError_Q);
    }
};

TEST_F(CapiCompensation, ItFindsADriftAndTakesItAway) {
    ASSERT_STATUS(tkr7300_trackOffsetCompPattern(session, 1e8, 0.3e-6, 0.001), 0);
    ASSERT_STATUS(tkr7300_trackOffsetCompPatternPosition(session, -1e-6), 0);
    ASSERT_STATUS(tkr7300_trackOffsetCompProfile(session, 51, 1e-6), 0);
    ASSERT_STATUS(tkr7300_trackOffsetCompRevolution(session, 3), 0);
    ASSERT_STATUS(tkr7300_writeTrackOffsetCompPattern(session), 0) << nextError().text;
    // From here on, not even a band erasure touches the pattern.
    ASSERT_STATUS(tkr7300_trackOffsetCompPatternState(session, 1), 0);
    ASSERT_STATUS(tkr7300_eraseBand(session, 2e-6, 0.2e-6), 0);
    ASSERT_STATUS(tkr7300_write(session, 0), 0);
    const double onTheEdge = taaAt(0.25e-6);

    double total = 0;
    for (const double creep : {0.0, 0.1e-6, -0.15e-6, -0.12e-6}) {
        drift(creep);
        total += creep;
        EXPECT_NEAR(positionError(), creep, kWithin);
        EXPECT_NEAR(read(tkr7300_trackOffsetCompValue_Q), creep - total, kWithin) << "measuring corrects nothing";
        ASSERT_STATUS(tkr7300_executeTrackOffsetComp(session), 0);
        double error = 1;
        EXPECT_STATUS(tkr7300_trackOffsetPositionError_Q(session, &error), kNoResults);
        EXPECT_EQ(error, 0);
        EXPECT_NEAR(read(tkr7300_trackOffsetCompValue_Q), -total, kWithin);
        EXPECT_THAT(taaAt(0.25e-6), near(onTheEdge, 0.05));
    }
}

TEST_F(CapiCompensation, ItSaysWhenThePatternTellsNothing) {
    EXPECT_STATUS(tkr7300_executeTrackOffsetComp(session), kNoReference);
    // The reader is too narrow for the first offset of 1 um.
    ASSERT_STATUS(tkr7300_writeTrackOffsetCompPattern(session), 0);
    EXPECT_STATUS(tkr7300_executeTrackOffsetComp(session), kCalFailed);

    ASSERT_STATUS(tkr7300_trackOffsetCompPatternAuto(session), 0) << nextError().text;
    EXPECT_NEAR(std::get<1>(read(tkr7300_trackOffsetCompPattern_Q)), 0.25e-6, 2 * kWithin);
    EXPECT_NEAR(positionError(), 0, kWithin);

    ASSERT_STATUS(tkr7300_trackOffsetCompPatternPosition(session, 1e-7), 0);
    EXPECT_STATUS(tkr7300_executeTrackOffsetComp(session), kNoReference);
    ASSERT_STATUS(tkr7300_trackOffsetCompPatternPosition(session, 0), 0);
    drift(2e-6);
    EXPECT_ERROR(tkr7300_executeTrackOffsetComp(session), kCalFailed, "The marks are lost.");
    EXPECT_EQ(read(tkr7300_trackOffsetCompValue_Q), 0);

    const double reach = std::get<1>(read(tkr7300_trackOffsetRange_Q));
    ASSERT_STATUS(tkr7300_trackOffsetCompPatternPosition(session, reach), 0);
    EXPECT_ERROR(tkr7300_writeTrackOffsetCompPattern(session), kInvalidSetup, "compPos + offset");
    ASSERT_STATUS(tkr7300_trackOffsetCompPatternPosition(session, -reach), 0);
    EXPECT_ERROR(tkr7300_writeTrackOffsetCompPattern(session), kInvalidSetup, "compPos - offset");
}

TEST_F(CapiCompensation, ADriftIsToldRightlyOrNotAtAll) {
    ASSERT_STATUS(tkr7300_trackOffsetCompPatternAuto(session), 0) << nextError().text;
    for (const double side : {1, -1}) {
        drift(side * 0.2e-6);
        EXPECT_NEAR(positionError(), side * 0.2e-6, kWithin);
        // From 0.3 um on, the other mark is below the noise.
        for (int step = 0; step < 4; ++step) {
            drift(side * 0.1e-6);
            EXPECT_STATUS(tkr7300_measureTrackOffsetPositionError(session), kCalFailed) << step;
        }
        drift(side * -0.6e-6);
    }
}

class CapiPositionControl : public ChannelBench {
protected:
    void SetUp() override {
        ChannelBench::SetUp();
        ASSERT_STATUS(tkr7300_positionControlMarkPitch(session, 0.3e-6), 0);
    }

    std::int32_t markProfile() {
        return tkr7300_positionControlMarkProfileData_Q(session, &count, &offsets[0], &upper[0], &lower[0],
                                                        &signals[0]);
    }

    std::int16_t count = 0;
    std::array<double, 5> offsets{}, upper{}, lower{}, signals{};
};

TEST_F(CapiPositionControl, FourMarksInOneTurnBringTheHeadBack) {
    EXPECT_ERROR(markProfile(), kNoResults, "");
    EXPECT_STATUS(tkr7300_executePositionControlComp(session), kNoReference);
    ASSERT_STATUS(tkr7300_write(session, 0.2e-6), 0); // what lay there does not matter
    ASSERT_STATUS(tkr7300_writePositionControlMark(session), 0) << nextError().text;
    ASSERT_STATUS(markProfile(), 0);
    EXPECT_EQ(count, 5);
    EXPECT_THAT(offsets, Pointwise(DoubleNear(1e-15), {-0.12e-6, -0.06e-6, 0.0, 0.06e-6, 0.12e-6}));
    for (std::size_t i = 0; i < 5; ++i) {
        EXPECT_THAT(upper[i], near(lower[4 - i]));
        EXPECT_NEAR(signals[i], 20 * std::log10(upper[i] / lower[i]), 1e-9);
    }
    EXPECT_GT(signals[4], 20);

    ASSERT_STATUS(tkr7300_positionControlState(session, 1), 0);
    ASSERT_STATUS(tkr7300_eraseBand(session, 1e-6, 0.2e-6), 0);
    drift(-0.09e-6);
    ASSERT_STATUS(tkr7300_executePositionControlComp(session), 0) << nextError().text;
    EXPECT_NEAR(read(tkr7300_trackOffsetCompValue_Q), 0.09e-6, kWithin);
}

TEST_F(CapiPositionControl, AHeadOverOneMarkOrBeyondItGetsNoCorrection) {
    for (const auto& [pitch, range, away] : {std::tuple{0.3e-6, 0.4, 0.3e-6},
                                             {0.3e-6, 0.4, -0.5e-6},
                                             {0.3e-6, 1, 0.45e-6},
                                             {0.35e-6, 0.4, 0.65e-6},
                                             {0.35e-6, 0.4, 0.59e-6},
                                             {0.4e-6, 0.1, -0.28e-6}}) {
        ASSERT_STATUS(tkr7300_trackOffsetCompValue(session, 0), 0);
        ASSERT_STATUS(tkr7300_positionControlMarkPitch(session, pitch), 0);
        ASSERT_STATUS(tkr7300_positionControlMarkProfile(session, 5, range), 0);
        ASSERT_STATUS(tkr7300_writePositionControlMark(session), 0);
        drift(away);
        EXPECT_ERROR(tkr7300_executePositionControlComp(session), kCalFailed, "The marks are lost.");
        EXPECT_EQ(read(tkr7300_trackOffsetCompValue_Q), 0) << away;
    }
}

TEST_F(CapiPositionControl, BothMarksAreHeardBeyondAShortReferenceAndOverMarksThatWereNotErased) {
    for (const auto& [range, eraseCurrent, away] : {std::tuple{0.1, 0.02, 0.1e-6}, {0.4, 0, 0.05e-6}}) {
        ASSERT_STATUS(tkr7300_positionControlMarkProfile(session, 5, range), 0);
        ASSERT_STATUS(tkr7300_eraseCurrent(session, eraseCurrent), 0);
        ASSERT_STATUS(tkr7300_writePositionControlMark(session), 0);
        const double before = read(tkr7300_trackOffsetCompValue_Q);
        drift(away);
        ASSERT_STATUS(tkr7300_executePositionControlComp(session), 0) << nextError().text;
        EXPECT_NEAR(read(tkr7300_trackOffsetCompValue_Q), before - away, kWithin);
    }
}

TEST_F(CapiPositionControl, RefusedGatesLeaveTheMarksAsTheyWere) {
    ASSERT_STATUS(tkr7300_positionControlState(session, 1), 0);
    ASSERT_STATUS(tkr7300_write(session, 0.3e-6), 0);
    EXPECT_LT(tkr7300_positionControlMarkGateConfig(session, 0, 0.003, 1e-5, 8e-5), 0);
    ASSERT_STATUS(tkr7300_writePositionControlMark(session), 0) << nextError().text;
    EXPECT_STATUS(markProfile(), 0);
    EXPECT_THAT(upper[2], near(lower[2]));
    EXPECT_THAT(taaAt(0.3e-6), near(kTrackVolts)) << "the data behind them";
}

TEST_F(CapiPositionControl, MarksThatTheReaderDoesNotHearTellNoPosition) {
    ASSERT_STATUS(tkr7300_writePositionControlMark(session), 0);
    ASSERT_STATUS(tkr7300_positionControlMarkPitch(session, 1e-6), 0);
    EXPECT_STATUS(tkr7300_executePositionControlComp(session), kNoReference);
    ASSERT_STATUS(tkr7300_writePositionControlMark(session), 0);
    EXPECT_ERROR(markProfile(), kNoResults, "PES data corrupt");
    EXPECT_STATUS(tkr7300_executePositionControlComp(session), kCalFailed);
    EXPECT_STATUS(tkr7300_writeMultiplePositionControl(session, 0, 1, 1), kCalFailed);
}

TEST_F(CapiPositionControl, ManyWritesGoInBlocksBehindTheirMarks) {
    const auto info = [&] {
        return tkr7300_writeMultiplePositionControlInfoData_Q(session, &count, &upper[0], &lower[0], &signals[0]);
    };
    EXPECT_ERROR(tkr7300_writeMultiplePositionControl(session, 0, 0, 1), 0x80001003, "counts");
    EXPECT_ERROR(tkr7300_eraseMultiplePositionControl(session, 0, 1, 1001), 0x80001003, "interval");
    ASSERT_STATUS(tkr7300_writeMultiplePositionControl(session, 1e-6, 10, 3), 0) << nextError().text;
    ASSERT_STATUS(info(), 0);
    EXPECT_EQ(count, 5);
    EXPECT_THAT(upper, Each(near(lower[0], 0.05)));
    EXPECT_THAT(signals, Each(DoubleNear(0, kWithin)));
    ASSERT_STATUS(
        tkr7300_writeMultiplePositionControlMarkData_Q(session, &count, &offsets[0], &upper[0], &lower[0], &signals[0]),
        0);
    EXPECT_DOUBLE_EQ(offsets[2], 1e-6);

    ASSERT_STATUS(tkr7300_positionControlState(session, 1), 0);
    const double written = taaAt(1e-6);
    EXPECT_GT(written, 1e-4);
    EXPECT_STATUS(info(), kNoResults);
    ASSERT_STATUS(tkr7300_eraseMultiplePositionControl(session, 1e-6, 1000, 1000), 0);
    ASSERT_STATUS(info(), 0);
    EXPECT_EQ(count, 2);
    EXPECT_LT(taaAt(1e-6), written / 10);
}

TEST_F(CapiPositionControl, BetweenTheBlocksACreepIsCorrectedOrOnlyRecorded) {
    constexpr double kATrigger = 1e-9;
    const auto creeping = creep(kATrigger);
    std::int32_t handle = 0;
    ASSERT_STATUS(tkr7300_setupWriteMultiplePositionControl(session, 0, 45, 20, &handle), 0);
    const double triggers[] = {23, 23, 8}; // a block's writes, two moves and the read of the marks
    for (const std::int16_t corrects : {0, 1}) {
        ASSERT_STATUS(tkr7300_writeMultiplePositionControlState(session, corrects), 0);
        ASSERT_STATUS(tkr7300_measure(session, handle), 0) << nextError().text;
        std::array<double, 5> errors{}, zeros{};
        ASSERT_STATUS(tkr7300_writeMultiplePositionControlInfoData_Q(session, &count, &upper[0], &lower[0], &errors[0]),
                      0);
        ASSERT_STATUS(tkr7300_writeMultiplePositionControlZeroOffsetData_Q(session, &count, &zeros[0]), 0);
        EXPECT_EQ(count, 4);
        for (std::size_t i = 1; i < 4; ++i) {
            EXPECT_NEAR(errors[i] - (corrects ? 0 : errors[i - 1]), triggers[i - 1] * kATrigger, 3 * kATrigger);
            EXPECT_NEAR(zeros[i] - zeros[i - 1], corrects ? -errors[i] : 0, 1e-15);
        }
    }
}

TEST_F(CapiPositionControl, AProfileKnowsWhereTheHeadReallyWas) {
    constexpr std::int16_t kPoints = 201, kForward = 2, kBackward = 3;
    std::vector<double> listed;
    for (int i = 0; i < kPoints; ++i)
        listed.push_back((i - 100) * 5e-9);
    // Where the profile is centred, without and with correction.
    const auto middles = [&](std::int16_t dataType) {
        std::array<double, 2> middle{};
        for (const std::int16_t correction : {0, 1}) {
            double flank = 0, width = 0;
            EXPECT_STATUS(tkr7300_calculateRWOffsetAndWidthPositionControl_Q(
                              session, dataType, -1, 0, 0.3, 0.7, correction, &middle[correction], &flank, &width),
                          0);
        }
        return middle;
    };
    const auto creeping = creep(0.05e-9); // a scan has 1005 triggers

    for (const auto& [measFunc, dataType] : {std::pair{5, 15}, {1, 1}}) {
        ASSERT_STATUS(tkr7300_eraseBand(session, 1e-6, 0.2e-6), 0);
        ASSERT_STATUS(tkr7300_measureTrackProfilePositionControl(session, 0, 3, measFunc, kPoints, listed.data(), 1), 0)
            << nextError().text;
        EXPECT_THAT(middles(dataType), Pointwise(DoubleNear(kWithin), {-0.055e-6, 0.0}));
    }
    const std::vector<double> real = array(kPoints, tkr7300_trackProfileOffsetCorrected_Q, 7);
    EXPECT_NEAR(real[100], 0.05e-6, kWithin);
    const auto marks = [&](std::int16_t direction, std::int16_t type) {
        return array(kPoints, tkr7300_trackProfilePositionControlMarkData_Q, direction, type);
    };
    EXPECT_GT(marks(kForward, 101).back(), 1.3 * marks(kForward, 101).front());
    EXPECT_LT(marks(kForward, 102).back(), marks(kForward, 102).front() / 1.3);
    EXPECT_GT(marks(kBackward, 101).front(), 1.2 * marks(kBackward, 101).back());
    const auto onTheFlank = [&](std::int16_t direction, std::int16_t correction) {
        return array(kPoints, tkr7300_trackProfilePositionControlData_Q, direction, 1, correction)[150];
    };
    EXPECT_LT(onTheFlank(kBackward, 0), 0.9 * onTheFlank(kForward, 0));
    EXPECT_THAT(onTheFlank(kBackward, 1), near(onTheFlank(kForward, 1), 0.05));

    std::array<double, 10> sampled{}, first{}, second{};
    ASSERT_STATUS(tkr7300_trackProfilePositionControlPesData_Q(session, &count, &sampled[0], &first[0], &second[0]), 0);
    EXPECT_EQ(count, 10);
    EXPECT_DOUBLE_EQ(sampled.back(), 0.12e-6);
    EXPECT_THAT(first.back(), near(second.front(), 0.05));
    EXPECT_STATUS(tkr7300_trackProfilePositionControlMarkData_Q(session, 1, 100, listed.data()), 0x80001003);
}

TEST_F(CapiPositionControl, ATripleTrackKeepsItsMarksThroughAllThreeProfiles) {
    constexpr std::int16_t kPoints = 81;
    ASSERT_STATUS(tkr7300_tripleTrackPositionConfig(session, 0.35e-6, 1), 0);
    ASSERT_STATUS(tkr7300_tripleTrackWindowConfig(session, 1, 0.4, 1, 0), 0);
    const auto measure = [&](std::int16_t controlled) {
        EXPECT_STATUS(tkr7300_eraseBand(session, 1.2e-6, 0.2e-6), 0);
        EXPECT_STATUS(tkr7300_measureTripleTrackPositionControl(session, 0, 1, -1e-6, 1e-6, kPoints, controlled), 0)
            << nextError().text;
        std::array<double, 7> r{};
        EXPECT_STATUS(tkr7300_tripleTrack_Q(session, 1, 0, &r[0], &r[1], &r[2], &r[3], &r[4], &r[5], &r[6]), 0);
        return std::array{r[0], r[2], r[5]}; // width, offset and off-track read capability
    };
    const auto steady = measure(0);
    EXPECT_STATUS(tkr7300_tripleTrackPositionControlMarkData_Q(session, 101, 1, upper.data()), kNoResults);

    const auto creeping = creep(0.1e-9); // a scan has 405 triggers, and some 120 pass before the reference
    EXPECT_THAT(measure(1), Pointwise(DoubleNear(1.5 * kWithin), steady));
    const auto profile = [&](std::int16_t correction) {
        std::vector<double> values(kPoints);
        EXPECT_STATUS(tkr7300_tripleTrackPositionControlProfile_Q(session, 1, 1, correction, values.data(), &upper[0],
                                                                  &upper[1], &upper[2], &upper[3]),
                      0);
        return values;
    };
    EXPECT_THAT(profile(1)[50], near(0.5, 0.1));
    EXPECT_LT(profile(0)[50], 0.43);
    const auto marks = [&](std::int16_t profileType) {
        return array(kPoints, tkr7300_tripleTrackPositionControlMarkData_Q, 101, profileType);
    };
    EXPECT_GT(marks(3).back(), 2 * marks(1).front());
    EXPECT_ERROR(tkr7300_tripleTrackPositionControlMarkData_Q(session, 103, 1, upper.data()), 0x80001003, "dataType");
    EXPECT_ERROR(tkr7300_tripleTrackPositionControlMarkData_Q(session, 101, 4, upper.data()), 0x80001003,
                 "profileType");
}

TEST_F(CapiPositionControl, WithoutMarksAProfileIsAPlainOne) {
    double value = 0;
    EXPECT_STATUS(tkr7300_measureTrackProfilePositionControl(session, 2, 1, 1, 1, &value, 1), kInvalidSetup);
    ASSERT_STATUS(tkr7300_measureTrackProfilePositionControl(session, 2, 1, 1, 1, &value, 0), 0);
    EXPECT_STATUS(tkr7300_trackProfilePositionControlData_Q(session, 1, 1, 1, &value), 0);
    EXPECT_STATUS(tkr7300_trackProfilePositionControlMarkData_Q(session, 1, 101, &value), kNoResults);
    EXPECT_STATUS(tkr7300_trackProfileOffsetCorrected_Q(session, 0, &value), kNoResults);
}

} // namespace
} // namespace test
