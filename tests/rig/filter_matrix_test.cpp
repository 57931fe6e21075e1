#include "rig/signal/signal_model.h"
#include "tkr7162.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

constexpr int32_t kOutOfRange = static_cast<int32_t>(0xBFFC0D13), kNoFilter = static_cast<int32_t>(0xBFFC0D31);

class FilterMatrix : public testing::Test {
protected:
    FilterMatrix() { EXPECT_EQ(tkr7162_init("VXI0::4::INSTR", 1, 1, &session), 0); }
    ~FilterMatrix() override { EXPECT_EQ(tkr7162_close(session), 0); }
    uint32_t session = 0;
};

TEST_F(FilterMatrix, GainAmplifiesTheReadSignal) {
    double before = rig::signalModel().readAmplitudeVolts(), atPort = 0;
    int16_t decibels = 0;
    ASSERT_EQ(tkr7162_gain_Q(session, &decibels), 0);
    ASSERT_EQ(tkr7162_gain(session, static_cast<int16_t>(decibels + 6)), 0);
    EXPECT_NEAR(rig::signalModel().readAmplitudeVolts() / before, 2, 0.02);
    ASSERT_EQ(tkr7162_outpGainVal_Q(session, 6, &atPort), 0);
    EXPECT_EQ(atPort, decibels + 6);
    EXPECT_EQ(tkr7162_outpGainVal_Q(session, 7, &atPort), kOutOfRange);
    EXPECT_EQ(tkr7162_gain(session, 33), kOutOfRange);
    ASSERT_EQ(tkr7162_reset(session), 0);
    EXPECT_NEAR(rig::signalModel().readAmplitudeVolts() / before, 1, 0.01);
}

TEST_F(FilterMatrix, SelectsAndDescribesTheFiltersThatAreThere) {
    int16_t selected = -1;
    ASSERT_EQ(tkr7162_filtSel(session, 2), 0);
    EXPECT_EQ(tkr7162_filtSel(session, 3), kNoFilter);
    EXPECT_EQ(tkr7162_filtSel(session, 4), kOutOfRange);
    ASSERT_EQ(tkr7162_filtSel_Q(session, &selected), 0);
    EXPECT_EQ(selected, 2);

    for (int16_t filter = 0; filter < 4; ++filter) {
        uint16_t state = 9;
        int16_t kind = -1, poles, revision;
        double minimum, maximum;
        char name[256], text[256];
        ASSERT_EQ(tkr7162_filtStat_Q(session, filter, &state), 0);
        ASSERT_EQ(tkr7162_filtInfo_Q(session, filter, &kind, &poles, &revision, &minimum, &maximum, name), 0);
        ASSERT_EQ(tkr7162_filtStr_Q(session, filter, text), 0);
        EXPECT_EQ(state, filter < 3) << filter;
        EXPECT_EQ(kind != 0, filter < 3) << filter;
        EXPECT_EQ(name[0] != 0, filter < 3) << filter;
    }
}

TEST_F(FilterMatrix, KeepsTextAndCutoffOfAFilter) {
    char text[256];
    double cutoff = 0;
    ASSERT_EQ(tkr7162_filtStr(session, 1, "bench 2"), 0);
    ASSERT_EQ(tkr7162_filtStr_Q(session, 1, text), 0);
    EXPECT_STREQ(text, "bench 2");
    EXPECT_EQ(tkr7162_filtProg(session, 2, 3e7), 0);
    EXPECT_EQ(tkr7162_filtProg(session, 2, std::nan("")), kOutOfRange);
    ASSERT_EQ(tkr7162_filtProg_Q(session, 2, &cutoff), 0);
    EXPECT_EQ(cutoff, 3e7);
    EXPECT_EQ(tkr7162_filtProg(session, 1, 3e7), kNoFilter) << "its cut-off is fixed";
}

} // namespace
