// A session that is ready to measure, and short forms of the result queries that most measurements have. The disk is
// blank around its track. Link k7300rig.
#pragma once

#include "rig/signal/signal_model.h"
#include "tests/capi/fixture.h"

#include <cmath>
#include <cstdint>
#include <vector>

namespace test {

/// What isolated pulses give that were written and are read with the currents of `driveOn`, and less than which is no
/// track at all.
inline constexpr double kTrackVolts = 0.865e-3, kBlankVolts = 1e-5;

/// Within a share of the expected value.
inline testing::Matcher<double> near(double expected, double share = 0.01) {
    return testing::DoubleNear(expected, std::abs(expected) * share);
}

/// What the reader hears of a saturated strip, in shares of a whole track.
inline double heard(double offset, double from, double to) {
    const auto upTo = [](double distance) { return std::erf(distance / 0.15e-6); };
    return (upTo(to - offset) - upTo(from - offset)) / (2 * upTo(0.25e-6));
}

class MeasuringSession : public BenchSession {
protected:
    void SetUp() override {
        rig::signalModel().reset();
        BenchSession::SetUp();
        driveOn();
    }

    /// The `size` values that a query writes into its last argument. It must not write more.
    template <typename Query, typename... Arguments>
    std::vector<double> array(std::size_t size, Query query, Arguments... arguments) const {
        constexpr double kUntouched = -12345;
        std::vector<double> values(size + 1, kUntouched);
        EXPECT_STATUS(query(session, arguments..., values.data()), 0);
        EXPECT_EQ(values.back(), kUntouched);
        values.pop_back();
        EXPECT_THAT(values, testing::Each(testing::Ne(kUntouched)));
        return values;
    }
    template <typename Query, typename... Arguments>
    double value(Query query, Arguments... arguments) const {
        return array(1, query, arguments...).front();
    }

    /// The amplitude of what lies at this offset.
    double taaAt(double offset) const {
        EXPECT_STATUS(tkr7300_measureTrackProfile(session, 2, 1, 1, 1, &offset), 0) << nextError().text;
        return value(tkr7300_trackProfileData_Q, 1, 1);
    }
};

} // namespace test
