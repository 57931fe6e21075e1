// The stand-ins for the drivers of the two spectrum analysers. What both can do is tested on both.
#include "rig/signal/signal_model.h"
#include "tkr7300sa.h"
#include "vmx7721.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <vector>

namespace {

constexpr int32_t code(uint32_t value) { return static_cast<int32_t>(value); }
constexpr int32_t kOutOfRange = code(0xBFFC0D13);

struct Functions {
    const char* name;
    int32_t noData;
    double highestFrequency;
#define FUNCTION(name) decltype(&vmx7721_##name) name;
#define FUNCTIONS                                                                                                      \
    FUNCTION(init)                                                                                                     \
    FUNCTION(close)                                                                                                    \
    FUNCTION(reset)                                                                                                    \
    FUNCTION(dcl)                                                                                                      \
    FUNCTION(wai) FUNCTION(opc_Q) FUNCTION(levelMeas) FUNCTION(levelData_Q) FUNCTION(specBw) FUNCTION(specMeas)        \
        FUNCTION(specData_Q) FUNCTION(sweepTime_Q) FUNCTION(delayTime) FUNCTION(delayTime_Q) FUNCTION(revision_query)
    FUNCTIONS
};
#undef FUNCTION
#define FUNCTION(name) &vmx7721_##name,
constexpr Functions kOptional{"vmx7721", code(0xBFFC0D30), 1.8e9, FUNCTIONS};
#undef FUNCTION
#define FUNCTION(name) &tkr7300sa_##name,
constexpr Functions kAdapter{"tkr7300sa", code(0xBFFC0D31), 5e8, FUNCTIONS};

void PrintTo(const Functions& functions, std::ostream* out) { *out << functions.name; }

class AnalyserStandIn : public testing::TestWithParam<Functions> {
protected:
    AnalyserStandIn() { EXPECT_EQ(api.init("GPIB0::18::INSTR", 1, 1, &session), 0); }
    ~AnalyserStandIn() override { EXPECT_EQ(api.close(session), 0); }
    const Functions& api = GetParam();
    uint32_t session = 0;
};

INSTANTIATE_TEST_SUITE_P(Both, AnalyserStandIn, testing::Values(kOptional, kAdapter),
                         [](const auto& info) { return info.param.name; });

TEST_P(AnalyserStandIn, MeasuresOneLevelForEachPoint) {
    std::vector<double> levels(4, 99);
    EXPECT_EQ(api.levelData_Q(session, levels.data()), api.noData);
    ASSERT_EQ(api.levelMeas(session, 1e7, 6, 3), 0);
    ASSERT_EQ(api.wai(session, 10000), 0);
    ASSERT_EQ(api.levelData_Q(session, levels.data()), 0);
    double expected = rig::signalModel().readLevelDbm(1e7, 1e4);
    for (int point = 0; point < 3; ++point)
        EXPECT_NEAR(levels[point], expected, 0.1);
    EXPECT_EQ(levels[3], 99);

    ASSERT_EQ(api.levelMeas(session, 1e7, 6, 3), 0);
    ASSERT_EQ(api.dcl(session), 0);
    EXPECT_EQ(api.levelData_Q(session, levels.data()), api.noData) << "stopped before the end";
}

TEST_P(AnalyserStandIn, SweepsTheSpectrumOfTheTrack) {
    std::vector<double> frequencies(801), levels(801);
    int16_t points = 0, complete = 0;
    ASSERT_EQ(api.specBw(session, 6, 1, 1), 0);
    ASSERT_EQ(api.specMeas(session, 0, 2e7, 2, 1), 0);
    ASSERT_EQ(api.opc_Q(session, &complete), 0);
    EXPECT_EQ(complete, 1);
    ASSERT_EQ(api.specData_Q(session, &points, frequencies.data(), levels.data()), 0);
    ASSERT_EQ(points, 801);
    EXPECT_EQ(frequencies[800], 2e7);
    auto highest = std::max_element(levels.begin(), levels.end());
    EXPECT_NEAR(frequencies[highest - levels.begin()], 1e7, 1e5);
    EXPECT_EQ(api.levelData_Q(session, levels.data()), api.noData) << "not measured this time";
}

TEST_P(AnalyserStandIn, RefusesWhatLiesOutsideItsRanges) {
    EXPECT_EQ(api.levelMeas(session, api.highestFrequency, 1, 1), 0);
    EXPECT_EQ(api.levelMeas(session, api.highestFrequency * 1.01, 1, 1), kOutOfRange);
    EXPECT_EQ(api.levelMeas(session, std::nan(""), 1, 1), kOutOfRange);
    EXPECT_EQ(api.levelMeas(session, 1e7, 7, 1), kOutOfRange);
    EXPECT_EQ(api.levelMeas(session, 1e7, 1, 0), kOutOfRange);
    EXPECT_EQ(api.specMeas(session, 2e7, 1e7, 1, 1), kOutOfRange);
    EXPECT_EQ(api.specBw(session, 1, 7, 1), kOutOfRange);
    EXPECT_EQ(api.specBw(session, 9, 1, 1), kOutOfRange);

    double seconds = 0;
    char driver[256], instrument[256];
    EXPECT_EQ(api.delayTime(session, 0.002), 0);
    EXPECT_EQ(api.delayTime_Q(session, &seconds), 0);
    EXPECT_EQ(seconds, 0.002);
    EXPECT_EQ(api.revision_query(session, driver, instrument), 0);
    EXPECT_EQ(std::string(driver).substr(0, 7), "C.01.00");
}

TEST(AnalyserAdapter, TellsWhichAnalyserItServes) {
    for (auto [resource, expected] :
         {std::pair{"GPIB0::18::INSTR", 1}, {"VXI0::7::INSTR", 2}, {"VXI0::3::INSTR,1", 3}}) {
        uint32_t session = 0;
        int16_t analyser = 0;
        ASSERT_EQ(tkr7300sa_init(resource, 1, 1, &session), 0);
        EXPECT_EQ(tkr7300sa_module_Q(session, &analyser), 0);
        EXPECT_EQ(analyser, expected) << resource;
        EXPECT_EQ(tkr7300sa_close(session), 0);
    }
}

TEST(AnalyserAdapter, KeepsItsOwnSettings) {
    uint32_t session = 0;
    ASSERT_EQ(tkr7300sa_init("VXI0::7::INSTR", 1, 1, &session), 0);
    double seconds = 0;
    uint16_t automatic = 9;
    ASSERT_EQ(tkr7300sa_sweepTime(session, 0.5), 0);
    ASSERT_EQ(tkr7300sa_sweepTime_Q(session, &seconds), 0);
    ASSERT_EQ(tkr7300sa_sweepTimeAuto_Q(session, &automatic), 0);
    EXPECT_EQ(seconds, 0.5);
    EXPECT_EQ(automatic, 0);
    ASSERT_EQ(tkr7300sa_sweepTimeAuto(session, 1), 0);
    ASSERT_EQ(tkr7300sa_specBw(session, 8, 1, 1), 0);
    ASSERT_EQ(tkr7300sa_specMeas(session, 0, 5e8, 1, 1), 0);
    ASSERT_EQ(tkr7300sa_sweepTime_Q(session, &seconds), 0);
    EXPECT_GT(seconds, 1) << "a narrow bandwidth takes long";

    int16_t points = 0;
    std::vector<double> x(801), levels(801);
    EXPECT_EQ(tkr7300sa_sweepPoints(session, 1), kOutOfRange);
    ASSERT_EQ(tkr7300sa_sweepPoints(session, 11), 0);
    ASSERT_EQ(tkr7300sa_specData_Q(session, &points, x.data(), levels.data()), 0);
    EXPECT_EQ(points, 11);
    ASSERT_EQ(tkr7300sa_sweepPoints(session, -1), 0);
    ASSERT_EQ(tkr7300sa_sweepPoints_Q(session, &points), 0);
    EXPECT_EQ(points, 801);

    std::vector<int32_t> statuses(3, 5);
    ASSERT_EQ(tkr7300sa_levelMeas(session, 1e7, 1, 2), 0);
    ASSERT_EQ(tkr7300sa_measStat_Q(session, &points, statuses.data()), 0);
    EXPECT_EQ(points, 2);
    EXPECT_EQ(statuses, (std::vector<int32_t>{0, 0, 5}));
    int16_t most = 0;
    ASSERT_EQ(tkr7300sa_levelRawDataPoinMax_Q(session, &most), 0);
    ASSERT_EQ(tkr7300sa_levelRawData_Q(session, &points, x.data(), levels.data()), 0);
    EXPECT_EQ(points, most);
    EXPECT_EQ(x[points - 1], 0.005) << "as long as the gate is open";
    EXPECT_EQ(tkr7300sa_close(session), 0);
}

} // namespace
