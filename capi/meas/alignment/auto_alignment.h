// The automatic alignment as a job: it runs the whole procedure, stores the centre of the spindle in the spinstand and
// writes a log. When it fails or is aborted, calibration and erase type are what they were.
#pragma once

#include "alignment/port.h"
#include "capi/meas/alignment/log.h"
#include "capi/meas/alignment/ports.h"

#include <mutex>
#include <string>

namespace capi {

class CAutoAlignment : public CSeqJob, private alignment::Observer {
public:
    explicit CAutoAlignment(CTkr7300MeasBase&);

    void run() override;
    /// From any thread, into 512 characters.
    void currentState(char* text) const;

private:
    void alignAndLog();
    void findCentre();
    void storeCentre(alignment::Counts before);
    void reportFailure(std::int32_t status);

    void stateEntered(const char* text) override;
    void searched(const alignment::Peak& peak) override { log_.appendRecord(peak); }
    void estimated(alignment::Counts place) override { log_.estimate(place); }

    SessionHead head_;
    const CAlignSpinstandLib spinstand_;
    alignment::CAlignStage stage_;
    CAlignLog log_;
    mutable std::mutex stateMutex_; // guards the member below
    std::string state_;
};

} // namespace capi
