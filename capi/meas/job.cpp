#include "capi/meas/job.h"

#include "capi/meas/measurement_base.h"

namespace capi {

CMeasSeq::CMeasSeq(CTkr7300MeasBase& meas, MeasJobType type, std::int16_t sectors)
    : CSeqJob(meas, type), sequence(meas.core, sectors) {}

void CMeasSeq::run() { meas.runner.runSequence(sequence.handle()); }

void CMeasSeq::print(std::uint32_t fileDescriptor) { meas.core.printSequence(fileDescriptor, sequence.handle()); }

} // namespace capi
