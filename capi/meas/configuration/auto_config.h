// The automatic configuration prepares the read path for the head in use. On a track of its own it finds the gain, the
// amplitude and width of an isolated pulse, and the level of the noise; these stay in force, all else is put back.
#pragma once

#include "capi/meas/job.h"
#include "capi/meas/settings/settings.h"

#include <optional>

namespace capi {

/// The amplitude in volts, and the width as a length on the track.
struct PulseReference {
    double amplitude;
    double width;

    static PulseReference of(Core&);
    void apply(Core& core) const { core.isolatedPulseReference(amplitude, width); }
};

class CAutoConfig : public CSeqJob {
public:
    /// With the erase band and the profile of the session's settings.
    explicit CAutoConfig(CTkr7300MeasBase&);
    CAutoConfig(CTkr7300MeasBase&, const EraseBand&, const AutoConfigProfile&);

    void run() override;
    void results(double* referenceTaa, double* referenceWidth) const;

private:
    void configure();

    const EraseBand eraseBand_;
    const AutoConfigProfile profile_;
    std::optional<PulseReference> result_;
};

} // namespace capi
