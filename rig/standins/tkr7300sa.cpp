// Stands in for the adapter library of the system's spectrum analyser.
#include "tkr7300sa.h"

#include "rig/standins/analyser.h"

using namespace rig::standins;

namespace {

constexpr double kLevelBandwidths[] = {1e5, 4e4, 2e4, 1e4, 5e3, 3e3};
constexpr double kSpectrumBandwidths[] = {5e6, 3e6, 1e6, 3e5, 1e5, 3e4, 1e4, 3e3};
constexpr AnalyserModel kModel{
    .frequency = {0, 0, 5e8},
    .levelBandwidths = kLevelBandwidths,
    .spectrumBandwidths = kSpectrumBandwidths,
    .noData = status(0xBFFC0D31),
};

struct Instrument : Analyser {
    static constexpr std::array kErrorTexts{ErrorText{kModel.noData, "No measured data."}};
    static constexpr Identity kIdentity{"A", "A.03.00", "JP71660001"};

    explicit Instrument(std::string name) : Analyser(std::move(name), kModel) {}

    Setting<std::int16_t> trigSour{{0, 0, 8}};
    Setting<std::int16_t> levelSampTime{{0, 0, 1}};

    /// The resource name tells which analyser the adapter serves.
    std::int16_t analyser() const {
        if (resource.find(',') != std::string::npos) return 3;
        return platform::equalNoCase(std::string_view(resource).substr(0, 4), "GPIB") ? 1 : 2;
    }

    /// The input on the front panel, which is the only one of a GPIB analyser, is cabled to BNC 2.
    rig::Lines triggerLine() const {
        constexpr std::int16_t gpib = 1, frontPanel = 8;
        return analyser() == gpib || trigSour.value() == frontPanel ? rig::kBnc2 : rig::backplaneLine(trigSour.value());
    }
};

Driver<Instrument> driver(0x73000001);

} // namespace

#define EXPORT(name) tkr7300sa_##name
#include "rig/standins/exports.inc"

#include "rig/standins/analyser_exports.inc"

SETTING(levelSampTime, int16_t)
SETTING(sweepTimeAuto, uint16_t)
LIMITS(freqRange_Q, frequency, double)
int32_t tkr7300sa_trigSour(uint32_t session, int16_t line) { return driver.set(session, &Instrument::trigSour, line); }
int32_t tkr7300sa_module_Q(uint32_t session, int16_t* analyser) {
    return driver.call(session, [&](Instrument& instrument) { put(analyser, instrument.analyser()); });
}
int32_t tkr7300sa_specBwRange_Q(uint32_t session, double* minimum, double* maximum, double* videoMinimum,
                                double* videoMaximum) {
    return driver.call(session, [&](Instrument&) {
        put(minimum, std::ranges::min(kSpectrumBandwidths));
        put(maximum, std::ranges::max(kSpectrumBandwidths));
        put(videoMinimum, 10);
        put(videoMaximum, 3e6);
    });
}

// -1 stands for the analyser's own number of points.
int32_t tkr7300sa_sweepPoints(uint32_t session, int16_t points) {
    return driver.set(session, &Instrument::sweepPoints, points == -1 ? Analyser::kMostSweepPoints : points);
}
int32_t tkr7300sa_sweepPoints_Q(uint32_t session, int16_t* points) {
    return driver.get(session, &Instrument::sweepPoints, points);
}
int32_t tkr7300sa_sweepTime(uint32_t session, double seconds) {
    return driver.call(session, [&](Instrument& instrument) {
        instrument.sweepTime.set(seconds);
        instrument.sweepTimeAuto.set(0);
    });
}

int32_t tkr7300sa_measStat_Q(uint32_t session, int16_t* points, int32_t* statuses) {
    return driver.afterReadings(session, [&](Instrument& instrument) {
        const auto& levels = instrument.measured(&Analyser::levels).points;
        putList(points, statuses, std::vector<int32_t>(levels.size(), 0)); // the simulated signal is always good
    });
}
int32_t tkr7300sa_levelRawDataPoinMax_Q(uint32_t session, int16_t* points) {
    return driver.call(session, [&](Instrument&) { put(points, Analyser::kLevelTracePoints); });
}
int32_t tkr7300sa_levelRawData_Q(uint32_t session, int16_t* points, double* times, double* levels) {
    return driver.afterReadings(session, [&](Instrument& instrument) {
        const Analyser::Trace& trace = instrument.measured(&Analyser::levels).trace;
        putList(points, times, trace.x);
        putList(nullptr, levels, trace.levels);
    });
}
int32_t tkr7300sa_calLevel(uint32_t session) {
    return driver.call(session, [](Instrument&) {}); // the simulated signal needs none
}
