// The procedure on its port, with a track that lies where the test wants it.
#include "alignment/procedure.h"
#include "tests/support/expect_status.h"

#include <gmock/gmock.h>

#include <cmath>
#include <cstdio>
#include <string>
#include <utility>
#include <vector>

namespace alignment {
namespace {

using namespace testing;

constexpr double kMicrometre = 1e-6, kCountsPerMicrometre = 10;
const Profile kOffsets = profileOffsets(-6e-6, 6e-6);

TEST(AlignmentProfile, ShowsOneTrackOnlyWhenItRisesOnceAndFallsAgain) {
    const struct {
        std::vector<std::pair<int, double>> points; // all others are 0
        std::int32_t crossings;
        bool isOneTrack;
        double micrometres;
    } cases[] = {
        {{{40, 2}, {41, 3}}, 2, true, -1.08},
        {{{40, 3}, {41, 1}, {42, 3}}, 2, true, -1.2}, // at the threshold between two equal peaks
        {{{40, 2}, {60, 3}}, 4, false, 1.2},
        {{{0, 2}}, 1, false, -6},
        {{{0, 2}, {100, 3}}, 2, false, 6},
        {{{50, 1}}, 0, false, 0},
    };
    for (const auto& [points, crossings, isOneTrack, micrometres] : cases) {
        Profile profile{};
        for (const auto& [point, amplitude] : points)
            profile[point] = amplitude;
        EXPECT_THAT(peakOf(profile, kOffsets, 1),
                    FieldsAre(DoubleNear(micrometres * kMicrometre, 1e-15), _, 1, crossings, isOneTrack))
            << PrintToString(points);
    }
}

/// The track runs straight along Y, but each move along Y shifts it by the next of `drifts`. Micrometres throughout.
class AlignmentProcedure : public Test, Stage, Head, Observer {
protected:
    Procedure procedure(const Variant& variant) { return {variant, *this, *this, *this, traits}; }

    /// Starts anew. Gives the status and description of the failure, if there is one.
    std::string roughTune(const Variant& variant, double trackAt, std::vector<double> shifts = {}) {
        x = y = 0;
        track = trackAt;
        drifts = std::move(shifts);
        looks.clear();
        steps.clear();
        try {
            procedure(variant).roughTune();
            return "";
        } catch (const Error& error) {
            char text[80];
            std::snprintf(text, sizeof text, "%X %s", static_cast<unsigned>(error.status), error.description);
            return text;
        }
    }

    TrackTraits traits{.erasedLevel = 0, .writtenLevel = 1, .width = 0.5e-6};
    double x = 0, y = 0, track = 0;
    std::vector<double> drifts;
    std::size_t failingProfile = 0; // counted from 1

    std::vector<double> looks, erasures; // X of each
    std::vector<std::pair<double, double>> steps;
    std::string story; // a letter or word for all that the head did
    bool isReferenceAutomatic = false;

private:
    static double rounded(double metres) { return std::round(metres / kMicrometre * 100) / 100; }

    Counts readCounters() override { return {x * kCountsPerMicrometre, y * kCountsPerMicrometre}; }
    void moveToCounters(Counts to) override {
        x = to.x / kCountsPerMicrometre;
        y = to.y / kCountsPerMicrometre;
    }
    void stageJog(Distance step) override {
        x += rounded(step.x);
        y += rounded(step.y);
        if (step.y == 0) return;
        if (steps.size() < drifts.size()) track += drifts[steps.size()];
        steps.emplace_back(rounded(step.x), rounded(step.y));
    }
    void calculateData(const std::array<Counts, 3>&) override { story += " circle"; }
    void shiftCentre(Distance) override { story += " shift"; }

    void seek(double, double skew) override { story += " " + PrintToString(skew) + ":"; }
    void write() override {
        story += 'w';
        track = x;
    }
    void eraseBand(double pitch) override {
        story += pitch == traits.width / 2 ? 'e' : pitch == traits.width ? 'E' : '.';
        erasures.push_back(x);
    }
    const Profile& offsets() const override { return kOffsets; }
    Profile measureProfile() override {
        story += isReferenceAutomatic ? 'P' : 'p';
        looks.push_back(x);
        if (looks.size() == failingProfile) throw platform::Failure{kAborted};
        Profile profile;
        for (std::size_t i = 0; i < profile.size(); ++i)
            profile[i] = std::exp(-std::pow((x - kOffsets[i] / kMicrometre - track) / 0.3, 2));
        return profile;
    }
    double measureTrackWidth() override { return 0.4e-6; }
    void automaticReference(bool on) override { isReferenceAutomatic = on; }
};

TEST_F(AlignmentProcedure, PreprocessingLearnsTheTrackAndClearsBothSides) {
    x = 100;
    procedure(kInLibrary).preprocess();
    EXPECT_EQ(story, ".pwP" + std::string(16, 'e') + "w");
    EXPECT_THAT(traits, FieldsAre(0, DoubleNear(1, 1e-9), 0.4e-6));
    EXPECT_THAT(erasures, ElementsAre(100, 36, 44, 52, 60, 68, 76, 84, 92, 100, 108, 116, 124, 132, 140, 148, 156));
    EXPECT_EQ(track, 100);
}

TEST_F(AlignmentProcedure, AFailureDoesNotLeaveTheAutomaticReferenceOff) {
    failingProfile = 1;
    EXPECT_STATUS(test::statusThrownBy([&] { procedure(kInSession).preprocess(); }), 0xBFFF0030);
    EXPECT_EQ(story, ".p");
    EXPECT_TRUE(isReferenceAutomatic);
}

TEST_F(AlignmentProcedure, TheSearchWidensUntilItGivesUp) {
    std::vector<double> places = {0, -8, 8, -16, 16, -24, 24, -32, 32, -40, 40, -48, 48, -56, 56, -64};
    EXPECT_EQ(roughTune(kInSession, 66), "80001006 track search failed");
    EXPECT_EQ(looks, places);
    EXPECT_EQ(x, 64);

    EXPECT_EQ(roughTune(kInLibrary, 66), "");
    places.push_back(64);
    EXPECT_EQ(roughTune(kInLibrary, 71), "80001006 track search failed");
    EXPECT_EQ(looks, places);
    EXPECT_EQ(x, 64);
}

TEST_F(AlignmentProcedure, TheRoughTuneWalksUphillAndForeseesTheDrift) {
    using Steps = std::vector<std::pair<double, double>>;
    EXPECT_EQ(roughTune(kInSession, 0, {3.6, 12, 9.6, 0.6}), "");
    EXPECT_EQ(steps, (Steps{{0, 100}, {10.8, 200}, {22.8, 300}, {6.07, 200}})); // the last after a search
    EXPECT_EQ(roughTune(kInLibrary, 0, {-2.4, 4.8, 0.6}), "");
    EXPECT_EQ(steps, (Steps{{0, 100}, {7.2, -300}, {-1.6, -200}}));

    for (const Variant& variant : {kInSession, kInLibrary}) {
        EXPECT_EQ(roughTune(variant, 0, {0.9, 5}), "");
        EXPECT_THAT(looks, SizeIs(2));
    }
}

TEST_F(AlignmentProcedure, TheRoughTuneHasItsLimits) {
    const struct {
        const Variant& variant;
        std::vector<std::pair<std::size_t, double>> runs; // of equal drifts, after a probe that went uphill
        const char* failure;
    } cases[] = {
        {kInSession, {{19, 2}}, ""},
        {kInSession, {{20, 2}}, "80001006 too many steps on rough tune"},
        {kInLibrary, {{20, 2}}, ""},
        {kInLibrary, {{21, 2}}, "BFFF0030 too many steps on rough tune"},
        {kInSession, {{10, -2}, {1, 2}, {5, -2}}, ""},
        {kInSession, {{11, -2}}, "80001006 too many fails on rough tune"},
        {kInLibrary, {{11, -2}}, "BFFF0030 too many fails on rough tune"},
    };
    for (const auto& [variant, runs, failure] : cases) {
        std::vector<double> shifts{2};
        for (const auto& [count, drift] : runs)
            shifts.insert(shifts.end(), count, drift);
        EXPECT_EQ(roughTune(variant, 0, shifts), failure) << PrintToString(runs);
    }
}

TEST_F(AlignmentProcedure, TheFineTuneErasesEachTrackWhenItHasServed) {
    constexpr double kRadius = 0.001; // so small that the short arc keeps the straight track in reach
    const SkewPair pairs[] = {{10, -15}, {30, -60}};
    const std::string wide(16, 'e');
    procedure(kInSession).fineTune(kRadius, pairs);
    EXPECT_EQ(std::exchange(story, ""), "pppe circle 0:" + wide + "wp 10:p -15:pe circle 0:" + wide +
                                            "wp 30:p -60:pe circle 0:ewp -20:ewp shift 0:");
    procedure(kInLibrary).fineTune(kRadius, pairs);
    EXPECT_EQ(story, "pppE circle 0:" + wide + "wp 10:p -15:pE circle 0:wp 30:p -60:pE circle 0:ewpe -20:ewp shift 0:");
}

} // namespace
} // namespace alignment
