// One trigger on a line of the caller's choice, at the next index, for instruments that the system does not know.
#pragma once

#include "capi/meas/job.h"

#include <cstdint>

namespace capi {

class CTriggerImmediateSeq : public CMeasSeq {
public:
    /// Delay and aperture shape the pulse of the two front connectors; the other lines have no use for them.
    CTriggerImmediateSeq(CTkr7300MeasBase&, std::int16_t line, double delay, double aperture);

    void run() override;

private:
    const std::int16_t line_;
};

} // namespace capi
