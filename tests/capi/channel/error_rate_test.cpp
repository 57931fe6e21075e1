// Error rates on the built-in bench. Its rate is 1e-6 on the track and ten times worse for each quarter micrometre
// beside it; other data near the reader make it worse still.
#include "tests/capi/channel/bench.h"

#include <array>
#include <chrono>
#include <numeric>
#include <semaphore>

namespace test {
namespace {

using testing::DoubleNear;
using testing::Pointwise;
using Values = std::vector<double>;

constexpr std::int16_t kBerFunction = 11, kBerData = 16;

class CapiErrorRate : public ChannelBench {
public:
    void SetUp() override {
        ChannelBench::SetUp();
        prepareChannel();
    }

    void succeeds(std::int32_t status) const { EXPECT_STATUS(status, 0) << nextError().text; }
    static Values decades(Values rates) {
        for (double& rate : rates)
            rate = std::log10(rate);
        return rates;
    }
    double rate(std::int16_t seqType, std::int16_t points = 1) const {
        succeeds(tkr7300_BER_measureBer(session, seqType, points));
        return std::get<0>(read(tkr7300_BER_ber_Q));
    }

    // The rows of the table below.

    Values besideTheTrack() {
        Values rates{rate(0, 4)};
        for (const double offset : {0.25e-6, -0.5e-6, 1e-6}) {
            succeeds(tkr7300_readTrackOffset(session, offset));
            rates.push_back(rate(2));
        }
        return decades(rates);
    }
    Values whereItWasWritten() {
        succeeds(tkr7300_BER_writeMultiple(session, 0.5e-6, 1024));
        const double beside = rate(2);
        succeeds(tkr7300_BER_write(session, -0.25e-6));
        return decades({beside, rate(2)});
    }
    Values withNeighbours() {
        Values rates;
        for (const auto& [back, fore] : {std::pair{3, 0}, {0, 3}}) {
            succeeds(tkr7300_BER_adjacentTrackPattern(session, back, kOtherData, 0.4e-6, fore, kOtherData, 0.4e-6));
            rates.push_back(rate(0));
        }
        return decades(rates);
    }
    Values bathtub() {
        Values offsets(7);
        succeeds(tkr7300_readTrackOffset(session, 0.25e-6));
        succeeds(tkr7300_BER_measureTrackProfile(session, 0, kBerFunction, 7, 0.75e-6, 2));
        return decades(array(7, tkr7300_BER_trackProfileData_Q, kBerData, offsets.data()));
    }
    Values capability() {
        succeeds(tkr7300_readTrackOffset(session, 0.1e-6));
        succeeds(tkr7300_BER_berMeasByteCount(session, 1e6));
        succeeds(tkr7300_BER_measureTrackProfile(session, 0, kBerFunction, 201, 1.2e-6, 1));
        const auto [otc, plusSide, minusSide] = read(tkr7300_BER_calculateOtc_Q);
        return {otc / kMicrometre, plusSide / kMicrometre, minusSide / kMicrometre};
    }
    Values curve747() {
        const double distances[] = {2.5e-6, 1e-6, 0.5e-6, 0.25e-6, 0.1e-6};
        succeeds(tkr7300_BER_berMeasByteCount(session, 1e6));
        succeeds(tkr7300_BER_747Config(session, kOtherData, 2.5e-6, kOtherData, 21, 1e-6, 1));
        succeeds(tkr7300_BER_measure747(session, 5, distances));
        Values micrometres = array(5, tkr7300_BER_747Data_Q);
        for (double& capability : micrometres)
            capability /= kMicrometre;
        return micrometres;
    }
    Values squeeze() {
        const double distances[] = {2e-6, 1.25e-6, 0.5e-6};
        succeeds(
            tkr7300_BER_measureAdjacentTrackSqueeze(session, 2, kOtherData, 0.75e-6, 1, kOtherData, 3, distances, 2));
        return decades(array(3, tkr7300_BER_adjacentTrackSqueezeData_Q));
    }
    Values afterADrift() {
        succeeds(tkr7300_trackOffsetCompPatternAuto(session));
        succeeds(tkr7300_BER_trackOffsetCompInterval(session, 3000));
        succeeds(tkr7300_trackOffsetCompPatternState(session, 1));
        Values rates{rate(0)};
        drift(0.125e-6);
        succeeds(tkr7300_trackOffsetCompPatternState(session, 0));
        rates.push_back(rate(2));
        succeeds(tkr7300_trackOffsetCompPatternState(session, 1));
        rates.push_back(rate(2));
        return decades(rates);
    }
};

struct Answer {
    const char* name;
    Values (CapiErrorRate::*measure)();
    Values expected;
    double tolerance;

    friend void PrintTo(const Answer& answer, std::ostream* out) { *out << answer.name; }
};

// Rates are in decades, widths in micrometres. A neighbour at d micrometres multiplies the rate by 1 + 10^(3 - 4 d),
// and each tenth of the track that it cuts off adds 0.6 decades.
const Answer kAnswers[] = {
    {"BesideTheTrack", &CapiErrorRate::besideTheTrack, {-6, -5, -4, -2}, 0.06},
    {"WhereItWasWritten", &CapiErrorRate::whereItWasWritten, {-4, -5}, 0.03},
    {"NeighboursBeforeAndAfter", &CapiErrorRate::withNeighbours, {-4.39, -1.89}, 0.06},
    {"Bathtub", &CapiErrorRate::bathtub, {-4, -5, -6, -5, -4, -3, -2}, 0.06},
    {"OffTrackCapability", &CapiErrorRate::capability, {1.5, 0.65, 0.85}, 0.01},
    {"Curve747", &CapiErrorRate::curve747, {1.5, 0.99, 0.5, 0, 0}, 0.02},
    {"Squeeze", &CapiErrorRate::squeeze, {-5.7, -5.7, -4.92}, 0.06},
    {"CompensationBeforeAndAfterADrift", &CapiErrorRate::afterADrift, {-6, -5.5, -6}, 0.08},
};

class CapiErrorRateAnswers : public CapiErrorRate, public testing::WithParamInterface<Answer> {};

TEST_P(CapiErrorRateAnswers, FollowTheSignalModel) {
    const Answer& answer = GetParam();
    EXPECT_THAT((this->*answer.measure)(), Pointwise(DoubleNear(answer.tolerance), answer.expected));
}

INSTANTIATE_TEST_SUITE_P(, CapiErrorRateAnswers, testing::ValuesIn(kAnswers), testing::PrintToStringParamName());

TEST_F(CapiErrorRate, PointsSectorsAndWrongBytesAddUpToTheTotal) {
    const auto sum = [](const auto& counts) { return std::accumulate(counts.begin(), counts.end(), 0); };
    std::array<std::int32_t, 4> errors{}, notCounted{};
    succeeds(tkr7300_BER_berMeasByteCount(session, 1));
    succeeds(tkr7300_readTrackOffset(session, 0.75e-6));
    rate(0, 3);
    std::int32_t handle = 0;
    succeeds(tkr7300_BER_setupBer(session, 1, 2, &handle)); // leaves the results alone
    succeeds(tkr7300_BER_berData_Q(session, errors.data(), notCounted.data()));
    EXPECT_EQ(read(tkr7300_BER_ber_Q), std::tuple(sum(errors) / 8.0 / (12 * 4096), sum(errors), 12, 0));
    EXPECT_STATUS(tkr7300_BER_sectorErrorCountSize_Q(session, &errors[0]), 0x80001005) << "nothing was logged";
    EXPECT_STATUS(tkr7300_BER_errorLengthHistogram_Q(session, errors.data()), 0x8000111F);
    EXPECT_STATUS(tkr7300_BER_optimize(session), 0x8000111F);

    succeeds(tkr7300_BER_berDataLoggingMode(session, 1, 1));
    rate(2);
    const std::int32_t total = std::get<1>(read(tkr7300_BER_ber_Q));
    ASSERT_GT(total, 50);
    ASSERT_EQ(read(tkr7300_BER_sectorErrorCountSize_Q), 4);
    succeeds(tkr7300_BER_sectorErrorCount_Q(session, errors.data(), notCounted.data()));
    EXPECT_EQ(sum(errors), total);
    ASSERT_EQ(read(tkr7300_BER_errorRawDataSize_Q), total);
    std::vector<std::int32_t> sectors(total), positions(total), readBytes(total), writtenBytes(total);
    succeeds(tkr7300_BER_errorRawData_Q(session, &sectors[0], &positions[0], &readBytes[0], &writtenBytes[0]));
    EXPECT_EQ(std::ranges::count(sectors, 3), errors[3]);
    EXPECT_THAT(readBytes, Pointwise(testing::Ne(), writtenBytes));
}

TEST_F(CapiErrorRate, TheCountsOfASetUpOutlastAMicroTrack) {
    succeeds(tkr7300_BER_berMeasByteCount(session, 1));
    succeeds(tkr7300_BER_berDataLoggingMode(session, 1, 1));
    succeeds(tkr7300_BER_adjacentTrackPattern(session, 0, kOtherData, 0, 3, kOtherData, 0.4e-6));
    std::int32_t handle = 0;
    succeeds(tkr7300_BER_setupBer(session, 0, 1, &handle));
    succeeds(tkr7300_measure(session, handle));
    const auto counts = [&] {
        std::array<std::int32_t, 4> errors{}, notCounted{};
        succeeds(tkr7300_BER_sectorErrorCount_Q(session, errors.data(), notCounted.data()));
        return std::pair(read(tkr7300_BER_ber_Q), errors);
    };
    const auto before = counts();

    succeeds(tkr7300_createMicroTrack(session));
    EXPECT_EQ(counts(), before);
    succeeds(tkr7300_BER_adjacentTrackPattern(session, 0, kOtherData, 0, 0, kOtherData, 0));
    succeeds(tkr7300_measure(session, handle));
    EXPECT_LT(std::get<0>(read(tkr7300_BER_ber_Q)), std::get<0>(before.first) / 10);
}

TEST_F(CapiErrorRate, TheErrorThresholdActsAgainAfterAReset) {
    for (int round = 0; round < 2; ++round) {
        Values offsets(3);
        succeeds(tkr7300_BER_berMeasByteCount(session, 1e5));
        succeeds(tkr7300_BER_errorThreshold(session, 1e-3));
        succeeds(tkr7300_BER_measureTrackProfile(session, 0, kBerFunction, 3, 1e-6, 1));
        EXPECT_THAT(array(3, tkr7300_BER_trackProfileData_Q, kBerData, offsets.data()),
                    testing::ElementsAre(1, testing::Lt(1e-4), 1));
        succeeds(tkr7300_reset(session, statuses));
        driveOn();
        prepareChannel();
    }
}

TEST_F(CapiErrorRate, TheLargestJobsFitIntoTheModules) {
    const Values distances(101, 2e-6);
    const std::vector<std::int32_t> addresses{1, 2, 3, 4, 5}, msbs(5, 7), zeros(500);
    succeeds(tkr7300_BER_berMeasByteCount(session, 1));
    succeeds(tkr7300_BER_adjacentTrackPattern(session, 3, kOtherData, 2e-6, 3, kOtherData, 2e-6));
    EXPECT_LT(rate(0, 64), 1e-5);
    succeeds(
        tkr7300_BER_measureAdjacentTrackSqueeze(session, 3, kOtherData, 1e-6, 3, kOtherData, 101, &distances[0], 1));
    succeeds(tkr7300_BER_measureChannelIcMultipleRegisterSweep(session, 1, 5, &addresses[0], &msbs[0], &zeros[0], 100,
                                                               &zeros[0]));
}

TEST_F(CapiErrorRate, AnAbortedSweepLeavesTheRegistersAsTheyWere) {
    const std::vector<std::int32_t> addresses{1, 2}, msbs(2, 7), lsbs(2, 0), values(200, 9);
    succeeds(tkr7300_BER_channelIcRegister(session, 2, 7, 0, 0x55));
    // The sweep sticks in its third step.
    std::binary_semaphore stuck{0};
    const rig::TriggerInput brake(kParametric, rig::TriggerInput::Role::reader, [&, triggers = 0](const auto&) mutable {
        if (++triggers != 14) return platform::Clock::duration{};
        stuck.release();
        return platform::Clock::duration{std::chrono::hours(1)};
    });
    succeeds(tkr7300_executionMode(session, 0));
    succeeds(tkr7300_BER_measureChannelIcMultipleRegisterSweep(session, 1, 2, &addresses[0], &msbs[0], &lsbs[0], 100,
                                                               &values[0]));
    stuck.acquire();
    EXPECT_STATUS(read(tkr7300_lastMeasureState_Q), 0xBFFF0030);
    std::int32_t value = 0;
    succeeds(tkr7300_BER_channelIcRegister_Q(session, 2, 7, 0, &value));
    EXPECT_EQ(value, 0x55);
}

/// The older channel's registers are a little off after a reset; the filter's, 0x10, is best at 10.
class CapiOlderChannel : public CapiErrorRate {
    void SetUp() override {
        openOlder();
        prepareChannel();
    }
};

TEST_F(CapiOlderChannel, ASweepFindsTheBestValueAndTheOptimisationKeepsIt) {
    const auto filter = [&] {
        std::int32_t value = 0;
        succeeds(tkr7300_BER_channelIcRegister_Q(session, 0x10, 3, 0, &value));
        return value;
    };
    const std::int32_t before = filter(), values[] = {6, 8, 10, 12, 14};
    succeeds(tkr7300_BER_autoRangeChannelQuality(session));
    for (const std::int16_t seqType : {1, 2}) {
        std::array<double, 5> qualities{};
        std::array<std::int32_t, 5> errors{}, notCounted{};
        succeeds(tkr7300_BER_measureChannelIcRegisterSweep(session, seqType, 0x10, 3, 0, 5, values));
        succeeds(tkr7300_BER_channelIcRegisterSweepData_Q(session, &qualities[0], &errors[0], &notCounted[0]));
        EXPECT_EQ(std::ranges::min_element(qualities) - qualities.begin(), 2) << testing::PrintToString(qualities);
        EXPECT_EQ(filter(), before);
    }

    const auto quality = [&] {
        succeeds(tkr7300_BER_measureChannelQuality(session, 1));
        return std::get<0>(read(tkr7300_BER_channelQuality_Q));
    };
    const double mistuned = quality();
    EXPECT_THAT(rate(0), near(1.86e-6, 0.15));
    succeeds(tkr7300_BER_optimize(session));
    EXPECT_EQ(filter(), 10);
    EXPECT_THAT(rate(0), near(1e-6, 0.15));
    EXPECT_THAT(quality(), near(mistuned / 1.86, 0.05));
}

// The head moves on only after all revolutions of a point. The rates are 1.86 times those of a tuned channel.
TEST_F(CapiOlderChannel, EachPointOfAProfileIsReadAtItsOffset) {
    succeeds(tkr7300_BER_berMeasByteCount(session, 2e7));
    EXPECT_THAT(bathtub(), Pointwise(DoubleNear(0.08), Values{-3.73, -4.73, -5.73, -4.73, -3.73, -2.73, -1.76}));
    succeeds(tkr7300_readTrackOffset(session, 0));
    EXPECT_THAT(curve747(), Pointwise(DoubleNear(0.02), Values{1.365, 0.92, 0.43, 0, 0}));
}

TEST_F(CapiOlderChannel, TheHistogramCountsTheErrors) {
    std::array<std::int32_t, 10> histogram{};
    rate(0);
    succeeds(tkr7300_BER_errorLengthHistogram_Q(session, histogram.data()));
    EXPECT_THAT(1.0 * histogram[0], near(std::get<1>(read(tkr7300_BER_ber_Q)), 0.02));
}

} // namespace
} // namespace test
