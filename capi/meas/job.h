// A job is one measurement. Its constructor, on the caller's thread, checks the arguments, copies the caller's lists
// and prepares sequences; `run`, on the session's job thread, may be called many times; readers give the results of the
// last run; the destructor gives back what it took. A job that needs another simply holds one and calls its `run`.
#pragma once

#include "capi/meas/core_objects.h"

#include <cstdint>
#include <optional>

namespace capi {

class CTkr7300MeasBase;

/// What a job measures. A result query reads the last executed job only when that is of the query's kind.
enum class MeasJobType : std::int32_t {
    other = 0, // has no results that a query could ask for
    erase = 2,
    write = 3,
    eraseWrite = 4,
    wideErase = 6,
    immediateTrigger = 7,
    taa = 8,
    pulseWidth = 9,
    baseline = 10,
    narrowBandTaa = 11,
    parametric = 12,
    resolution = 13,
    overwrite = 14,
    nlts5th = 15,
    partialErasure = 16,
    trackProfile = 17,
    microTrackProfile = 18,
    writeCurrentSweep = 20,
    senseStimulusSweep = 21,
    channelBitRateSweep = 22,
    rollOff = 23,
    precompSweep = 24,
    stability = 25,
    wave = 26,
    baselinePopping = 27,
    snr = 28,
    tripleTrack = 29,
    popcornNoise = 30,
    spectrum = 31,
    spectralSnr = 32,
    absolutePolarity = 33,
    berWrite = 34,
    ber = 35,
    channelQuality = 36,
    berTrackProfile = 37,
    registerSweep = 38,
    ber747 = 39,
    userSequence = 41,
    autoConfig = 43,
    berOptimize = 44,
    berAutoRange = 45,
    popcornNoiseCt = 46,
    shnr = 47,
    writeBurst = 48,
    stabilityAbs = 49,
    adjacentTrackSqueeze = 50,
    spectrumOptSa = 51,
    spectralSnrOptSa = 52,
    channelBitRateSweepOptSa = 53,
    rollOffOptSa = 54,
    sideReading = 55,
    sideErase = 56,
    trackSearch = 57,
    microTrack = 58,
    positionError = 61,
    snrTripleTrack = 62,
    snrTripleTrackNs = 63,
    multipleRegisterSweep = 64,
    autoAlignment = 65,
    sectoredOverwrite = 66,
    controlledWrite = 67,
};

class CSeqJob {
public:
    CSeqJob(CTkr7300MeasBase& meas, MeasJobType type) : meas(meas), type_(type) {}
    CSeqJob(const CSeqJob&) = delete;
    virtual ~CSeqJob() = default;

    MeasJobType typeId() const { return type_; }

    /// Reaches the instruments through `meas.runner`, which ends it with an error when it is aborted.
    virtual void run() = 0;
    virtual void print(std::uint32_t /*fileDescriptor*/) {}
    /// Called before the session lets go of the job, for what may fail and so can't be left to the destructor.
    virtual void release() {}
    /// For a job whose results lie in the core: called before another runs that is to leave them readable, and before
    /// it runs again itself.
    virtual void keepResults() {}
    virtual void dropResults() {}
    /// Called when a run has failed. If that was before its sequence began, the core still has the run before.
    virtual void withholdResults() {}

protected:
    CTkr7300MeasBase& meas;

private:
    MeasJobType type_;
};

/// A job that is one sequence: the derived constructor fills it and sets it up.
class CMeasSeq : public CSeqJob {
public:
    CMeasSeq(CTkr7300MeasBase&, MeasJobType, std::int16_t sectors = 1);

    void run() override;
    void print(std::uint32_t fileDescriptor) override;
    void keepResults() override { sequence.keepResults(); }
    void dropResults() override { sequence.dropResults(); }
    void withholdResults() override { sequence.withholdResults(); }

protected:
    Sequence sequence;
};

/// For a job that keeps its results itself: those of the last run, or tkr7300_ERROR_DATA_CORRUPT when that did not
/// complete.
template <typename Results>
const Results& completed(const std::optional<Results>& results) {
    if (!results) kJobSource.raise(tkr7300_ERROR_DATA_CORRUPT);
    return *results;
}

} // namespace capi
