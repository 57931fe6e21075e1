// Settings that depend on what the core reports, and those that are passed on to its primitives.
#include "tests/capi/scripted_core.h"

namespace test {
namespace {

using testing::ElementsAre;

class CapiPrimitives : public ScriptedSession {
protected:
    void SetUp() override {
        openWithOption();
        atOpening = changes();
    }

    /// What the core was told since the last time, without its queries.
    std::vector<std::string> changes() {
        std::vector<std::string> calls = core->takeCalls();
        std::erase_if(calls, [](const std::string& call) { return call.find("Q(") != std::string::npos; });
        return calls;
    }

    std::vector<std::string> atOpening;
};

TEST_F(CapiPrimitives, TheDefaultsReachTheCore) {
    EXPECT_THAT(atOpening, testing::IsSupersetOf({
                               "prmWriteReadGateConfig(1, 1, 0, 0.4, 1, 0.5, 0.4)",
                               "prmWriteReadGateConfig(1, 2, 0, 0.001, 2, 0.001, 0.0008)",
                               "prmParam(1, 0, 1e+08, 1)",
                               "prmGateConfig(1, 2, 0, 1e-06)",
                               "prmParam(1, 7, -1e-06, 0)",
                               "prmGateConfig(1, 2, 0.0003, 0.0001)",
                               "positionControlGateTime(0.0004)",
                               "prmGateConfig(1, 4, 0.004, 0)",
                               "prmParam(1, 7, -2e-06, 1)",
                           }));
    EXPECT_EQ(std::ranges::count(atOpening, "segSweepParam(1, 7, 3e-06, -3e-06)"), 4);
}

TEST_F(CapiPrimitives, GatesAreWorkedOutFromTheirSettings) {
    ASSERT_STATUS(tkr7300_stabilityConfig(session, 0, 0.49, 0.5), 0);
    EXPECT_EQ(changes(), std::vector<std::string>(3, "prmWriteReadGateConfig(1, 1, 0, 0.49, 1, 0.495, 0.5)"));

    ASSERT_STATUS(tkr7300_shnrConfig(session, 3e7, 0.002, 0.0005, 0.001), 0);
    ASSERT_STATUS(tkr7300_burstGateConfig(session, 0.001, 2e-5), 0);
    EXPECT_THAT(changes(), ElementsAre("prmWriteReadGateConfig(1, 2, 0, 0.002, 2, 0.0025, 0.001)",
                                       "prmGateConfig(1, 2, 0.001, 2e-05)"));

    ASSERT_STATUS(tkr7300_positionControlMarkGateConfig(session, 0.0001, 0.001, 0, 0.0005), 0);
    EXPECT_THAT(changes(), ElementsAre("prmGateConfig(1, 2, 0.0001, 0.001)", "prmGateConfig(1, 2, 0.0012, 0.001)",
                                       "prmGateConfig(1, 2, 0.0023, 0.001)", "prmGateConfig(1, 2, 0.0034, 0.001)",
                                       "prmGateConfig(1, 4, 0.0044, 0)", "prmGateConfig(1, 4, 0.0044, 0)",
                                       "positionControlGateTime(0.0044)"));

    ASSERT_STATUS(tkr7300_trackProfilePositionControlMarkGateConfig(session, 0.0001, 0.001, 0, 0.0005), 0);
    EXPECT_THAT(changes(), ElementsAre("prmGateConfig(1, 2, 0.0001, 0.001)", "prmGateConfig(1, 4, 0.0011, 0)",
                                       "prmGateConfig(1, 4, 0.0022, 0)", "prmGateConfig(1, 4, 0.0022, 0)"));
}

TEST_F(CapiPrimitives, MovesFollowTheirPitches) {
    ASSERT_STATUS(tkr7300_positionControlMarkPitch(session, 2e-6), 0);
    EXPECT_THAT(changes(),
                ElementsAre("prmParam(1, 7, 0, 0)", "prmParam(1, 7, 2e-06, 0)", "prmParam(1, 7, -2e-06, 0)"));

    const auto band = [&](double pitch) {
        EXPECT_STATUS(tkr7300_dataArea(session, 0.02, 100, pitch), 0);
        std::vector<std::string> moves = changes();
        EXPECT_EQ(moves.size(), 10u);
        moves.erase(std::unique(moves.begin(), moves.end()), moves.end());
        return moves;
    };
    EXPECT_THAT(band(3e-6),
                ElementsAre("prmParam(1, 7, -3e-06, 1)", "prmParam(1, 7, -1.5e-06, 1)", "prmParam(1, 7, 0, 1)",
                            "prmParam(1, 7, 1.5e-06, 1)", "prmParam(1, 7, 3e-06, 1)"));
    EXPECT_EQ(band(1.2e-5).back(), "prmParam(1, 7, 1e-05, 1)") << "no farther than the fine positioner reaches";
}

TEST_F(CapiPrimitives, NeighboursChangeOnlyWithAnAcceptedNewValue) {
    ASSERT_STATUS(tkr7300_tripleTrackPositionConfig(session, 1e-6, 0.5), 0);
    EXPECT_EQ(changes(), std::vector<std::string>(2, "segSweepParam(1, 7, 1e-06, -1e-06)"));
    EXPECT_STATUS(tkr7300_snrTripleTrackPositionConfig(session, 1e-6, 1.5), 0x80001003);
    EXPECT_STATUS(tkr7300_snrTripleTrackAdjacentTrackConfig(session, 101), 0);
    EXPECT_THAT(changes(), testing::IsEmpty());

    core->onCall = [](const std::string&) { fail(0x80001003); };
    EXPECT_STATUS(tkr7300_snrTripleTrackAdjacentTrackConfig(session, 11), 0x80001003);
    core->onCall = nullptr;
    EXPECT_EQ(read(tkr7300_snrTripleTrackAdjacentTrackConfig_Q), 101);
}

TEST_F(CapiPrimitives, SomeDefaultsComeFromTheInstruments) {
    EXPECT_EQ(read(tkr7300_spectralSnrFrequency_Q), std::tuple(1e6, 5e8));
    EXPECT_THAT(read(tkr7300_microTrackConfig_Q), testing::FieldsAre(5e-6, testing::DoubleEq(1e-6), 0.1));

    // This amplifier's default sense mode is one that it says it does not have.
    EXPECT_EQ(read(tkr7300_stabilityAbsSenseModeConfig_Q), 2);
    EXPECT_ERROR(tkr7300_stabilityAbsSenseModeConfig(session, 2), 0x80001104, "");
    EXPECT_ERROR(tkr7300_stabilityConfig(session, 2, 0.4, 0.4), 0x80001104, "");
    EXPECT_ERROR(tkr7300_shnrWriteModeConfig(session, 1), 0x8000111B, "writMode");

    for (const auto& [diameter, radius] :
         {std::pair{0.048, 0.018}, {0.0478, 0.018}, {0.065, 0.0255}, {0.0644, 0.036}, {0.0951, 0.036}}) {
        core->diskDiameter = diameter;
        ASSERT_STATUS(tkr7300_reset(session, statuses), 0);
        EXPECT_EQ(read(tkr7300_autoAlignmentAssumeRadius_Q), radius) << diameter;
    }
}

TEST_F(CapiPrimitives, BandWidthsAreRoundedDownToWhatTheAnalyserHas) {
    const struct {
        bool separateVideo;
        double rbw, vbw, keptRbw, keptVbw;
    } cases[] = {
        {true, 1e6, 10, 1e6, 3e3},  {false, 1e6, 10, 1e6, 1e6},      {true, 5e6, 3e6, 5e6, 3e6},
        {false, 5e6, 10, 5e6, 3e6}, {true, 9999, 3e6, 3e3, 3e3},     {true, 2999.998, 10, 3e3, 10},
        {true, 5e6, 10, 5e6, 1e4},  {true, 299999, 2999, 1e5, 1000},
    };
    for (const auto& each : cases) {
        core->hasVideoBandWidth = each.separateVideo;
        ASSERT_STATUS(tkr7300_spectrumBandWidth(session, each.rbw, each.vbw), 0);
        EXPECT_EQ(read(tkr7300_spectrumBandWidth_Q), std::tuple(each.keptRbw, each.keptVbw)) << each.rbw;
    }
    EXPECT_ERROR(tkr7300_spectralSnrBandWidth(session, 2999.998, 10), 0x80001003, "rbw");
    EXPECT_ERROR(tkr7300_spectrumBandWidth(session, 1e4, 9.9), 0x80001003, "vbw");
    EXPECT_EQ(read(tkr7300_spectralSnrBandWidth_Q), std::tuple(1e4, 1e4));
}

TEST_F(CapiPrimitives, WhatTheBoardLacksIsRefusedBeforeTheValueIsLookedAt) {
    std::int16_t value = 0;
    ASSERT_STATUS(tkr7300_moduleInit(session, 8), 0);
    EXPECT_ERROR(tkr7300_BER_errorThreshold(session, 5), 0x8000111F, "");
    EXPECT_ERROR(tkr7300_BER_errorThresholdMode_Q(session, &value), 0x8000111F, "");
    EXPECT_ERROR(tkr7300_BER_optimizeState(session, 9, 1), 0x8000111F, "");
    EXPECT_ERROR(tkr7300_BER_optimizeSequenceConfig_Q(session, &value), 0x8000111F, "");
}

} // namespace
} // namespace test
