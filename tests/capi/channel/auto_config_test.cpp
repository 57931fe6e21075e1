// The automatic configuration on the built-in bench, whose isolated pulse is 1 mV high and 2 ns wide.
#include "tests/capi/measuring.h"

#include <numbers>

namespace test {
namespace {

class CapiAutoConfig : public MeasuringSession {
protected:
    void SetUp() override {
        MeasuringSession::SetUp();
        ASSERT_STATUS(tkr7300_autoConfigTrackProfile(session, 1e-6, 21), 0);
        ASSERT_STATUS(tkr7300_writeTrackOffset(session, 1e-7), 0);
        ASSERT_STATUS(tkr7300_readTrackOffset(session, 2e-7), 0);
        ASSERT_STATUS(tkr7300_isolatedPulsePattern(session, 20), 0);
        ASSERT_STATUS(tkr7300_selectPattern(session, tkr7300_PATTERN_LF), 0);
        ASSERT_STATUS(tkr7300_channelBitRate(session, 3e8), 0);
        ASSERT_STATUS(tkr7300_pwThreshold(session, 0.3, 1), 0);
        ASSERT_STATUS(tkr7300_measurementMode(session, 1), 0);
    }

    auto settings() const {
        return std::tuple(read(tkr7300_writeTrackOffset_Q), read(tkr7300_readTrackOffset_Q),
                          read(tkr7300_isolatedPulsePattern_Q), read(tkr7300_selectPattern_Q),
                          read(tkr7300_channelBitRate_Q), read(tkr7300_pwThreshold_Q), read(tkr7300_measurementMode_Q),
                          read(tkr7300_track_Q), read(tkr7300_headPosition_Q));
    }

    double amplitude = 0, width = 0;
};

TEST_F(CapiAutoConfig, TheReferencesFitTheSignalAndAllElseIsAsBefore) {
    const auto before = settings();
    ASSERT_STATUS(tkr7300_autoConfig(session, &amplitude, &width), 0) << nextError().text;
    EXPECT_EQ(settings(), before);
    EXPECT_EQ(read(tkr7300_isolatedPulseReference_Q), std::tuple(amplitude, width));

    double radius = 0, skew = 0;
    ASSERT_STATUS(tkr7300_track(session, std::get<1>(read(tkr7300_dataArea_Q)) / 2), 0);
    ASSERT_STATUS(tkr7300_headPosition_Q(session, &radius, &skew), 0);
    const double metresASecond = 2 * std::numbers::pi * radius * read(tkr7300_spindleSpeed_Q) / 60;
    EXPECT_THAT(width, near(2e-9 * metresASecond, 0.1));
    EXPECT_THAT(amplitude, near(1e-3 * (1 - std::exp(-2.0)), 0.1)); // 20 mA do not quite saturate the disk
    EXPECT_LT(taaAt(0), amplitude / 10) << "the track is erased again";
}

} // namespace
} // namespace test
