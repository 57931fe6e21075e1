// The stand-in for the parametric module's driver, used as the core uses the real one.
#include "rig/signal/signal_model.h"
#include "tkr7164.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <numeric>
#include <vector>

namespace {

constexpr int32_t code(uint32_t value) { return static_cast<int32_t>(value); }
constexpr int32_t kSegmentInUse = code(0xBFFC0D12), kOutOfRange = code(0xBFFC0D13), kNoData = code(0xBFFC0D32);
constexpr int32_t kOverRange = 0x3FFC0D37;

class Parametric : public testing::Test {
protected:
    Parametric() { EXPECT_EQ(tkr7164_init("VXI0::5::INSTR", 1, 1, &session), 0); }
    ~Parametric() override { EXPECT_EQ(tkr7164_close(session), 0); }

    uint32_t segment(int32_t (*define)(uint32_t, uint32_t*, int16_t, const double*), std::vector<double> values) {
        uint32_t number = 0;
        EXPECT_EQ(define(session, &number, static_cast<int16_t>(values.size()), values.data()), 0);
        return number;
    }
    uint32_t segment(int32_t (*define)(uint32_t, uint32_t*, int16_t, const int16_t*), std::vector<int16_t> values) {
        uint32_t number = 0;
        EXPECT_EQ(define(session, &number, static_cast<int16_t>(values.size()), values.data()), 0);
        return number;
    }

    /// A sequence of one step.
    uint32_t sequence(int16_t points, std::vector<int16_t> measurements, std::vector<double> ranges = {0.8}) {
        measPar = segment(tkr7164_seqSegMeasPar, measurements);
        uint32_t rate = segment(tkr7164_seqSegChanBitRate, {1e8});
        uint32_t period = segment(tkr7164_seqSegChanBitRepPer, std::vector<int16_t>{10});
        uint32_t aperture = segment(tkr7164_seqSegAper, {5e-6});
        uint32_t delay = segment(tkr7164_seqSegTrigDel, {0});
        uint32_t range = segment(tkr7164_seqSegRang, ranges);
        uint32_t number = 0;
        EXPECT_EQ(tkr7164_seq(session, &number, 1, &points, &measPar, &rate, &period, &aperture, &delay, &range), 0);
        return number;
    }

    uint32_t session = 0;
    uint32_t measPar = 0; // of the last sequence
};

TEST_F(Parametric, MeasuresTheTrackUnderTheHead) {
    // The last value of a segment serves all points after it.
    uint32_t number = sequence(5, {0, 2, 1, 0});
    ASSERT_EQ(tkr7164_initImmSeq(session, number), 0);
    ASSERT_EQ(tkr7164_wai(session), 0);

    int16_t points = 0;
    double positive[5], negative[5];
    ASSERT_EQ(tkr7164_fetch_Q(session, &points, positive, negative), 0);
    ASSERT_EQ(points, 5);
    double amplitude = rig::signalModel().readAmplitudeVolts();
    for (int taa : {0, 3, 4})
        EXPECT_NEAR(positive[taa] + negative[taa], amplitude, 0.01 * amplitude);
    EXPECT_NEAR(positive[1], 1.94e-9, 2e-11);
    EXPECT_NEAR(negative[1], 2.06e-9, 2e-11);
    EXPECT_NEAR(positive[2] + negative[2], 0, 1e-4);

    int32_t statuses[5] = {1, 1, 1, 1, 1};
    ASSERT_EQ(tkr7164_measStat_Q(session, &points, statuses), 0);
    EXPECT_EQ(std::accumulate(statuses, statuses + 5, 0), 0);

    double rawPositive[4096], rawNegative[4096];
    ASSERT_EQ(tkr7164_fetchTaaRaw_Q(session, &points, rawPositive, rawNegative), 0);
    ASSERT_GT(points, 1);
    EXPECT_NEAR(rawPositive[points - 1] + rawNegative[points - 1], amplitude, 0.01 * amplitude);
}

TEST_F(Parametric, MeasuresWhenTheOthersAreDone) {
    uint32_t number = sequence(1, {0});
    double onTrack = rig::signalModel().readAmplitudeVolts();
    ASSERT_EQ(tkr7164_initImmSeq(session, number), 0);
    rig::signalModel().setHeadOffset(0.5e-6); // the head interface moves after the start
    int16_t points = 0;
    double positive = 0, negative = 0;
    ASSERT_EQ(tkr7164_fetch_Q(session, &points, &positive, &negative), 0);
    EXPECT_LT(positive + negative, onTrack / 2);

    ASSERT_EQ(tkr7164_initImmSeq(session, number), 0);
    ASSERT_EQ(tkr7164_abor(session), 0);
    EXPECT_EQ(tkr7164_fetch_Q(session, &points, &positive, &negative), kNoData);
    rig::signalModel().reset();
}

TEST_F(Parametric, WarnsOfASignalAboveTheRange) {
    uint32_t number = sequence(3, {0}, {0.8, 0.08, 0.8});
    ASSERT_EQ(tkr7164_initImmSeq(session, number), 0);
    int16_t points = 0;
    double positive[3], negative[3];
    EXPECT_EQ(tkr7164_fetch_Q(session, &points, positive, negative), kOverRange);
    int32_t statuses[3];
    ASSERT_EQ(tkr7164_measStat_Q(session, &points, statuses), 0);
    EXPECT_EQ(std::vector(statuses, statuses + points), (std::vector<int32_t>{0, kOverRange, 0}));
}

TEST_F(Parametric, LoopModeStartsShortSegmentsAgain) {
    ASSERT_EQ(tkr7164_segLoopMode(session, 1), 0);
    ASSERT_EQ(tkr7164_initImmSeq(session, sequence(4, {0, 2})), 0);
    int16_t points = 0;
    double positive[4], negative[4];
    ASSERT_EQ(tkr7164_fetch_Q(session, &points, positive, negative), 0);
    EXPECT_GT(positive[2], 0.1);
    EXPECT_LT(positive[3], 1e-6);
}

TEST_F(Parametric, MeasuresPartsOfTheGate) {
    double lengths[] = {2e-6, 1e-6}, readBack[16] = {};
    int16_t points = 0;
    ASSERT_EQ(tkr7164_subseg(session, 2, lengths), 0);
    ASSERT_EQ(tkr7164_subseg_Q(session, &points, readBack), 0);
    EXPECT_EQ(points, 2);
    EXPECT_EQ(readBack[1], 1e-6);
    ASSERT_EQ(tkr7164_initImmSeq(session, sequence(3, {0})), 0);
    double positive[3], negative[3];
    ASSERT_EQ(tkr7164_fetchSubseg_Q(session, 1, &points, positive, negative), 0);
    EXPECT_EQ(points, 3);
    EXPECT_GT(positive[2], 0.1);
    EXPECT_EQ(tkr7164_fetchSubseg_Q(session, 2, &points, positive, negative), kOutOfRange);
}

TEST_F(Parametric, HistogramHoldsEverySample) {
    double volts[256];
    int32_t positive[256], negative[256];
    EXPECT_EQ(tkr7164_fetchBaseHist_Q(session, volts, positive, negative), kNoData);
    ASSERT_EQ(tkr7164_initHistSample(session, 100001, 0.001, 1e-6, 0.08), 0);
    ASSERT_EQ(tkr7164_fetchBaseHist_Q(session, volts, positive, negative), 0);
    EXPECT_EQ(std::accumulate(positive, positive + 256, 0) + std::accumulate(negative, negative + 256, 0), 100001);
    EXPECT_GT(positive[128], positive[132]);
    EXPECT_NEAR(volts[255], 0.04, 0.0002);
    EXPECT_EQ(tkr7164_initHistSample(session, 0, 0.001, 1e-6, 0.08), kOutOfRange);
}

TEST_F(Parametric, SegmentsStayAsLongAsASequenceUsesThem) {
    uint32_t number = sequence(1, {0, 16, 17});
    int16_t count = 0, values[8], steps = 0, points[8];
    uint32_t ids[6][8];
    ASSERT_EQ(tkr7164_seqSegMeasPar_Q(session, measPar, &count, values), 0);
    EXPECT_EQ(std::vector(values, values + count), (std::vector<int16_t>{0, 16, 17}));
    ASSERT_EQ(tkr7164_seq_Q(session, number, &steps, points, ids[0], ids[1], ids[2], ids[3], ids[4], ids[5]), 0);
    EXPECT_EQ(steps, 1);
    EXPECT_EQ(ids[0][0], measPar);

    EXPECT_EQ(tkr7164_seqSegMeasParDel(session, measPar), kSegmentInUse);
    EXPECT_EQ(tkr7164_seqSegAperDel(session, measPar), kSegmentInUse) << "not of this kind";
    ids[0][0] = ids[1][0];
    EXPECT_EQ(tkr7164_seq(session, &number, 1, points, ids[0], ids[1], ids[2], ids[3], ids[4], ids[5]), kSegmentInUse);
    EXPECT_EQ(tkr7164_seqDel(session, number), 0);
    EXPECT_EQ(tkr7164_seqSegMeasParDel(session, measPar), 0);
    EXPECT_EQ(tkr7164_initImmSeq(session, number), kSegmentInUse);
}

TEST_F(Parametric, RefusesWhatLiesOutsideItsRanges) {
    double minimum = 0, maximum = 0;
    ASSERT_EQ(tkr7164_taaRefRange_Q(session, &minimum, &maximum), 0);
    EXPECT_EQ(minimum, 0.005);
    EXPECT_EQ(maximum, 0.4);
    ASSERT_EQ(tkr7164_gateAperRange_Q(session, &minimum, &maximum), 0);
    EXPECT_EQ(minimum, 1e-5);

    double positive = 0, negative = 0;
    EXPECT_EQ(tkr7164_taaRef(session, 0.2, 0.1), 0);
    EXPECT_EQ(tkr7164_taaRef(session, 0.3, 0.41), kOutOfRange);
    EXPECT_EQ(tkr7164_taaRef(session, std::numeric_limits<double>::quiet_NaN(), 0.1), kOutOfRange);
    ASSERT_EQ(tkr7164_taaRef_Q(session, &positive, &negative), 0);
    EXPECT_EQ(positive, 0.2) << "a refused pair changes neither value";
    EXPECT_EQ(negative, 0.1);

    uint32_t segment = 0;
    int16_t measurement = 3;
    EXPECT_EQ(tkr7164_seqSegMeasPar(session, &segment, 1, &measurement), kOutOfRange);
    EXPECT_EQ(tkr7164_seqSegMeasPar(session, &segment, 0, &measurement), kOutOfRange);
    double aperture = 4e-6;
    EXPECT_EQ(tkr7164_seqSegAper(session, &segment, 1, &aperture), kOutOfRange);
    EXPECT_EQ(tkr7164_trigSour(session, 8), kOutOfRange);

    int32_t error = 0;
    char text[256];
    ASSERT_EQ(tkr7164_error_query(session, &error, text), 0);
    EXPECT_EQ(error, kOutOfRange);
    EXPECT_STREQ(text, "Parameter out of range.");
    ASSERT_EQ(tkr7164_reset(session), 0);
    ASSERT_EQ(tkr7164_taaRef_Q(session, &positive, &negative), 0);
    EXPECT_EQ(positive, 0.175);
}

TEST(ParametricSession, IdentifiesItselfAndCloses) {
    uint32_t session = 5;
    EXPECT_EQ(tkr7164_init("", 1, 1, &session), code(0xBFFF0012));
    EXPECT_EQ(session, 0u);
    ASSERT_EQ(tkr7164_init("VXI0::5::INSTR", 1, 1, &session), 0);
    char driver[256], instrument[256], hardware[256], serial[256], message[1024];
    int16_t result = -1;
    ASSERT_EQ(tkr7164_revision_query(session, driver, instrument), 0);
    EXPECT_EQ(std::string(driver).substr(0, 7), "C.01.00");
    ASSERT_EQ(tkr7164_idn_Q(session, hardware, driver, instrument, serial), 0);
    EXPECT_STRNE(serial, "");
    ASSERT_EQ(tkr7164_self_test(session, &result, message), 0);
    EXPECT_EQ(result, 0);
    EXPECT_EQ(tkr7164_close(session), 0);
    EXPECT_EQ(tkr7164_wai(session), code(0xBFFF000E));
}

} // namespace
