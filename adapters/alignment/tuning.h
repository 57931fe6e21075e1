// The alignment procedure on the library's two sessions, in the three steps that its caller starts, and the results
// that the caller may ask for meanwhile.
#pragma once

#include "adapters/alignment/spinstand.h"
#include "adapters/alignment/worker.h"
#include "alignment/procedure.h"

#include <cstdint>
#include <mutex>

namespace adapters::align {

/// Written by the worker and read by any thread.
class Results final : public alignment::Observer {
public:
    void trackProfileData_Q(std::int16_t* valid, double* amplitudes);
    void peakDetect_Q(std::int16_t* found, double* offset, double* level) const;
    void estimatePos_Q(double* x, double* y) const;
    void readWriteGap_Q(double* offset, double* gap) const;

    void profileChecked(const alignment::Profile&, const alignment::Peak&) override;
    void estimated(alignment::Counts) override;
    void gapMeasured(alignment::Distance) override;

private:
    mutable std::mutex resultLock_; // guards all below
    alignment::Profile profile_{};
    bool profileValid_ = false; // it shows one track and has not been read
    alignment::Peak peak_;
    alignment::Counts estimate_;
    alignment::Distance gap_;
};

class Tuning {
public:
    enum Mode : std::int16_t { kStep = 0, kSweep = 1 };

    Tuning(std::uint32_t testSystem, const CAlignSpinstand&);

    // The work takes signs and radius as they are at its start.
    void preProcess(alignment::Signs);
    void tuneStart(std::int16_t mode, alignment::Signs, double radius);
    void postProcess();

    Results& results() { return results_; }
    Worker& worker() { return worker_; }

private:
    class FlatHead;
    template <typename Step>
    void perform(alignment::Signs, const std::stop_token&, Step);

    const std::uint32_t testSystem_;
    const CAlignSpinstand& spinstand_;
    // Only the work changes these two.
    std::int32_t profileHandle_ = 0;
    alignment::TrackTraits track_;
    Results results_;
    Worker worker_; // the last, so that it has ended before anything that it uses goes
};

} // namespace adapters::align
