// Amplitude, pulse width, baseline and narrow-band amplitude on the simulated bench.
#include "tests/capi/measuring.h"

namespace test {
namespace {

using CapiAmplitude = MeasuringSession;

TEST_F(CapiAmplitude, TheSequenceTypeSaysWhetherTheTrackIsWritten) {
    const auto taaAfter = [&](std::int16_t seqType) {
        EXPECT_STATUS(tkr7300_measureTaa(session, seqType, 3), 0) << nextError().text;
        return std::get<0>(read(tkr7300_taa_Q));
    };
    ASSERT_STATUS(tkr7300_erase(session, 0), 0);
    EXPECT_LT(taaAfter(2), 5e-5);
    const double written = taaAfter(1);
    EXPECT_GT(written, 5e-4);
    EXPECT_THAT(taaAfter(2), near(written));
}

} // namespace
} // namespace test
