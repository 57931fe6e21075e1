#include "tests/core/sequence/recording_system.h"

#include "core/errors/error_info.h"

#include <algorithm>
#include <numeric>
#include <utility>

namespace test {

RecordingSystem::Calls RecordingSystem::take(const std::string& prefix) {
    Calls calls = std::exchange(calls_, {});
    std::erase_if(calls, [&](const std::string& call) { return !call.starts_with(prefix); });
    return calls;
}

void RecordingSystem::record(const std::string& call) const {
    calls_.push_back(call);
    for (const auto& [prefix, code] : failures)
        if (call.starts_with(prefix)) ErrorSource{"below"}.raise(static_cast<I32>(code), call.c_str());
}

std::int16_t RecordingSystem::qryTrigPat(const TriggerUse& use) const {
    int pattern = 0, bit = 0;
    for (bool used : {use.move, use.read, use.write, use.dataGenerator, use.parametric, use.oscilloscope,
                      use.spectrumAnalyser, use.gateOutput, use.readChannel, use.optSpectrumAnalyser, use.dualCounter})
        pattern |= used << bit++;
    return static_cast<I16>(pattern);
}

void RecordingSystem::calcGateTiming(int sectors, double start, double end, double from, double length, double& delay,
                                     double& aperture) const {
    note("gate", sectors, start, end, from, length);
    delay = start;
    aperture = revolution / sectors - start - end;
}

void RecordingSystem::calcGateTiming(int sectors, GateMode mode, double minDelay, double endMargin, double minAperture,
                                     double wantedDelay, double wantedAperture, double& delay, double& aperture,
                                     bool strict) const {
    note("gate", sectors, mode, minDelay, endMargin, minAperture, wantedDelay, wantedAperture, strict);
    delay = wantedDelay;
    aperture = wantedAperture;
}

void RecordingSystem::setSeq(CTestSequenceId* id, I16 count, const I16* counts, const CTestSegmentId* const*,
                             ModuleSeqTypeList kind) {
    note("setSeq", kind);
    steps[static_cast<int>(kind)].assign(counts, counts + count);
    (*id)[kind].pointCount = std::accumulate(counts, counts + count, 0);
}

void RecordingSystem::wai(CTestSequenceId*) {
    note("wai");
    if (whileWaiting) whileWaiting();
}

std::int32_t RecordingSystem::fetchResultParamSubseg(I16 subsegment, double* a, double* b) {
    const I32 status = fetch("Subseg" + std::to_string(subsegment), nullptr, a, b);
    a[0] += 1000 * (subsegment + 1);
    return status;
}

std::int32_t RecordingSystem::copyStatuses(I32* statuses) const {
    std::ranges::copy(pointStatuses, statuses);
    return 0;
}

} // namespace test
