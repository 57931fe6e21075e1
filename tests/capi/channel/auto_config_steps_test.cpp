// How the automatic configuration answers to signals that are out of range, and what it leaves when it fails.
#include "tests/capi/channel/playing_core.h"

#include <deque>

namespace test {
namespace {

using testing::DoubleNear;
using testing::ElementsAre;
using testing::Pointwise;

constexpr std::uint32_t kOver = 0x1120, kUnder = 0x1121, kOverflow = 0x80001107, kUnderflow = 0x80001108,
                        kAsperity = 0x80001113, kFailed = 0x8000100A, kFault = 0x80001100;
constexpr double kFirstReference = 0.002333333333333333;

class AmplifyingCore : public PlayingCore {
public:
    using PlayingCore::PlayingCore;

    void ampGain(double gain) override {
        gains.push_back(gain);
        if (std::abs(20 * std::log10(gain / gain_)) >= deadDecibels) gain_ = gain;
    }
    void ampGainQ(double* gain) override { *gain = gain_; }
    void isolatedPulseReference(double amplitude, double width) override { reference = {amplitude, width}; }
    void isolatedPulseReferenceQ(double* amplitude, double* width) override {
        std::tie(*amplitude, *width) = reference;
    }
    void noiseLevelReference(double level) override { noise = level; }
    void noiseLevelReferenceQ(double* level) override { *level = noise; }
    void dataArea_Q(double*, int32_t* lastTrack, double*) override { *lastTrack = 1001; }
    void track_Q(int32_t* track) override { *track = 77; }
    void spinStandObject_Q(platform::component::IUnknown**) override {
        if (objectStatus != 0) fail(objectStatus);
    }

    std::vector<double> gains;
    double deadDecibels = 0; // a smaller change of the gain does nothing
    std::pair<double, double> reference{0.5, 0.25};
    double noise = 0.125;
    std::uint32_t objectStatus = 0x8000111F;

private:
    double gain_ = 1;
};

class CapiAutoConfigSteps : public PlayingSession<AmplifyingCore> {
protected:
    /// With a profile of one point. The first readings have these statuses and the amplitude of the track.
    std::int32_t configure(std::deque<std::uint32_t> statuses = {}) {
        bool written = false;
        player->onRun = [&](const std::string& line) {
            if (line.ends_with("write") || line.ends_with("erase")) written = line.ends_with("write");
        };
        player->onRead = [&](const PlayingCore::Place&) {
            const double half = (written ? signal : noise) / 2;
            if (statuses.empty()) return PlayingCore::Reading{{half, half}, written ? 0 : noiseStatus};
            const std::uint32_t status = statuses.front();
            statuses.pop_front();
            return PlayingCore::Reading{{half, half}, status};
        };
        player->gains.clear();
        EXPECT_STATUS(tkr7300_autoConfigTrackProfile(session, 1e-6, 1), 0);
        return tkr7300_autoConfig(session, &amplitude, &width);
    }

    double signal = kFirstReference, noise = 3e-5;
    std::uint32_t noiseStatus = 0;
    double amplitude = 0, width = 0;
};

TEST_F(CapiAutoConfigSteps, TheGainFollowsTheStatusAtThePeak) {
    const struct {
        std::deque<std::uint32_t> statuses;
        std::vector<double> gains;
    } cases[] = {
        {{0, kOverflow, kOverflow}, {150, 75, 37.5}},
        {{0, kUnder, kOverflow}, {150, 300, 300 / 1.12}},
        {{0, kOverflow, kUnderflow, kOver}, {150, 75, 84, 84 / 1.26}},
    };
    for (const auto& each : cases) {
        ASSERT_STATUS(configure(each.statuses), 0);
        EXPECT_THAT(player->gains, Pointwise(DoubleNear(1e-9), each.gains));
    }

    signal = kFirstReference / 2;
    ASSERT_STATUS(configure({0, kAsperity}), 0);
    EXPECT_THAT(player->gains, ElementsAre(150, 300, 600));

    signal = kFirstReference / 1.01;
    player->deadDecibels = 1.5;
    ASSERT_STATUS(configure(), 0);
    EXPECT_THAT(player->gains, Pointwise(DoubleNear(0.01), {150.0, 151.5, 168.3, 188.84}));

    signal = 0;
    configure();
    EXPECT_THAT(player->gains, ElementsAre(150, 1));
}

TEST_F(CapiAutoConfigSteps, AWeakSignalGetsMorePulsesAndTheRangeGrowsUntilItFits) {
    ASSERT_STATUS(configure({0, 0, kUnder, 0, kOverflow, kOver}), 0);
    EXPECT_THAT(takeCalls("isolatedPulsePattern"),
                ElementsAre("isolatedPulsePattern(15)", "isolatedPulsePattern(5)", "isolatedPulsePattern(20)"));
    EXPECT_THAT(player->takeRuns(), testing::IsSupersetOf({"@1 taa", "@0 erase write", "@1 pw"}));

    ASSERT_STATUS(configure({0, 0, 0, 0, 0, 0, 0, 0, kOverflow, kOver}), 0);
    EXPECT_DOUBLE_EQ(amplitude, kFirstReference * 1.25 * 1.1);
}

TEST_F(CapiAutoConfigSteps, TheNoiseLevelIsThatOfTheErasedTrackOrTheLeast) {
    for (const auto& [erased, status, expected] :
         {std::tuple{3e-5, 0u, 3e-5}, {1e-7, 0u, 1e-6}, {3e-5, kUnder, 1e-6}}) {
        noise = erased;
        noiseStatus = status;
        ASSERT_STATUS(configure(), 0);
        EXPECT_EQ(player->noise, expected);
        EXPECT_EQ(player->reference, std::pair(kFirstReference, 5e-7));
    }
}

TEST_F(CapiAutoConfigSteps, OnlyASpinstandWithoutAnObjectIsSentToTheMiddle) {
    const auto seeks = [&] {
        std::vector<std::string> calls = takeCalls("track");
        std::erase_if(calls, [](const std::string& call) { return !call.starts_with("track("); });
        return calls;
    };
    ASSERT_STATUS(configure(), 0);
    EXPECT_THAT(seeks(), ElementsAre("track(500)", "track(77)"));
    for (const std::uint32_t status : {0u, kFault}) {
        player->objectStatus = status;
        EXPECT_STATUS(configure(), status);
        EXPECT_THAT(seeks(), ElementsAre("track(77)"));
    }
}

TEST_F(CapiAutoConfigSteps, AFailureRestoresAllThatItCanAndStaysTheError) {
    player->onCall = [](const std::string& name) {
        if (name == "inputRange") fail(kFault);
    };
    EXPECT_STATUS(configure(std::deque(11, kOver)), kFailed);
    EXPECT_EQ(player->gains.size(), 11u);
    EXPECT_EQ(std::pair(amplitude, width), std::pair(9.91e37, 9.91e37));
    EXPECT_EQ(player->reference, std::pair(0.5, 0.25));
    EXPECT_EQ(player->noise, 0.125);
    EXPECT_EQ(takeCalls("track").back(), "track(77)");
}

TEST_F(CapiAutoConfigSteps, WhatCanNotBePutBackAtOnceIsTriedOnceMore) {
    const std::pair<const char*, const char*> steps[] = {{"isolatedPulsePattern", "(20)"},
                                                         {"selectPattern", "(0)"},
                                                         {"channelBitRate", "(0)"},
                                                         {"pwThreshold", "(0, 0)"},
                                                         {"track", "(77)"}};
    for (const auto& [step, before] : steps) {
        player->takeCalls();
        player->onCall = [step, calls = 0](const std::string& name) mutable {
            if (name == step && ++calls == 2) fail(kFault); // the first has set the job's own value
        };
        EXPECT_STATUS(configure(), kFault);
        const std::string putBack = std::string(step) + before;
        EXPECT_THAT(takeCalls(step), testing::Contains(putBack).Times(2));
    }
}

} // namespace
} // namespace test
