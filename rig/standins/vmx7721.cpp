// Stands in for the driver library of the GPIB spectrum analyser 7721.
#include "vmx7721.h"

#include "rig/standins/analyser.h"

using namespace rig::standins;

namespace {

constexpr double kBandwidths[] = {3e6, 1e6, 3e5, 1e5, 3e4, 1e4};
constexpr AnalyserModel kModel{
    .frequency = {0, 0, 1.8e9},
    .levelBandwidths = kBandwidths,
    .spectrumBandwidths = kBandwidths,
    .noData = status(0xBFFC0D30),
};

struct Instrument : Analyser {
    static constexpr std::array kErrorTexts{ErrorText{kModel.noData, "No measured data."}};
    static constexpr Identity kIdentity{"A", "A.01.03", "JP77210001"};

    explicit Instrument(std::string name) : Analyser(std::move(name), kModel) {}

    static rig::Lines triggerLine() { return rig::kBnc2; }
};

Driver<Instrument> driver(0x77210001);

} // namespace

#define EXPORT(name) vmx7721_##name
#include "rig/standins/exports.inc"

#include "rig/standins/analyser_exports.inc"
