#include "tkr7300/trigger.h"

#include "capi/call.h"
#include "capi/meas/jobs/immediate_trigger.h"

#include <algorithm>

using namespace capi;

namespace {

int32_t ignore(uint32_t session) {
    return call(session, [](Core&) {});
}

} // namespace

int32_t tkr7300_indexTriggerSource(uint32_t session, int16_t source) {
    return call(session, &Core::spinStandInterface_indexTriggerSource, source);
}
int32_t tkr7300_indexTriggerSource_Q(uint32_t session, int16_t* source) {
    return call(session, &Core::spinStandInterface_indexTriggerSourceQ, source);
}
int32_t tkr7300_spinStandInterface_indexTriggerSource(uint32_t session, int16_t source) {
    return call(session, &Core::spinStandInterface_indexTriggerSource, source);
}

int32_t tkr7300_trigDelayTime(uint32_t session, double seconds) {
    return call(session, &Core::triggerDelayTime, seconds);
}
int32_t tkr7300_trigDelayTime_Q(uint32_t session, double* seconds) {
    return call(session, &Core::triggerDelayTimeQ, seconds);
}
int32_t tkr7300_spinStandInterface_indexTriggerDelay(uint32_t session, double seconds) {
    return call(session, &Core::spinStandInterface_indexTriggerDelay, seconds);
}
int32_t tkr7300_spinStandInterface_indexTriggerDelay_Q(uint32_t session, double* seconds) {
    return call(session, &Core::spinStandInterface_indexTriggerDelayQ, seconds);
}

int32_t tkr7300_spinStand_indexDelay_Q(uint32_t session, double* seconds) {
    return call(session, &Core::spinStand_indexDelayQ, seconds);
}
int32_t tkr7300_dat_indexTriggerDelayMode(uint32_t session, uint16_t mode) {
    return call(session, &Core::dat_indexDelayMode, mode);
}
int32_t tkr7300_dat_indexTriggerDelayMode_Q(uint32_t session, uint16_t* mode) {
    return call(session, &Core::dat_indexDelayModeQ, mode);
}

int32_t tkr7300_sectSourExt(uint32_t session, uint16_t external) { return call(session, &Core::sectSourExt, external); }
int32_t tkr7300_sectSourExt_Q(uint32_t session, uint16_t* external) {
    return call(session, &Core::sectSourExtQ, external);
}
int32_t tkr7300_inpSectCoun(uint32_t session, int16_t count) { return call(session, &Core::inpSectCoun, count); }
int32_t tkr7300_inpSectCoun_Q(uint32_t session, int16_t* count) { return call(session, &Core::inpSectCounQ, count); }

int32_t tkr7300_triggerGateTime_Q(uint32_t session, int16_t sectors, double* seconds) {
    return call(session, &Core::triggerGateTimeQ, sectors, seconds);
}

int32_t tkr7300_triggerPort(uint32_t session, int16_t module, int16_t line) {
    // Below -1 lies core::kFormerLine, which is for the immediate trigger alone.
    return call(session, &Core::triggerPort, module, std::max<int16_t>(line, -1));
}
int32_t tkr7300_triggerPort_Q(uint32_t session, int16_t module, int16_t* line) {
    return call(session, &Core::triggerPortQ, module, line);
}

int32_t tkr7300_triggerImmediate(uint32_t session, int16_t line, double delay, double aperture) {
    return measure<CTriggerImmediateSeq>({session, kDriveOn}, line, delay, aperture);
}

int32_t tkr7300_rbw(uint32_t session, double) { return ignore(session); }
int32_t tkr7300_rbw_Q(uint32_t session, double*) { return ignore(session); }
int32_t tkr7300_vbw(uint32_t session, double) { return ignore(session); }
int32_t tkr7300_vbw_Q(uint32_t session, double*) { return ignore(session); }
int32_t tkr7300_acqStat_Q(uint32_t session, void*) { return ignore(session); }
int32_t tkr7300_writeDelayTime(uint32_t session, double) { return ignore(session); }
int32_t tkr7300_writeDelayTime_Q(uint32_t session, double*) { return ignore(session); }
int32_t tkr7300_readDelayTime(uint32_t session, double) { return ignore(session); }
int32_t tkr7300_readDelayTime_Q(uint32_t session, double*) { return ignore(session); }
int32_t tkr7300_readMRDelayTime(uint32_t session, double) { return ignore(session); }
int32_t tkr7300_readMRDelayTime_Q(uint32_t session, double*) { return ignore(session); }
int32_t tkr7300_writeAperTime_Q(uint32_t session, double*) { return ignore(session); }
int32_t tkr7300_readAperTime_Q(uint32_t session, double*) { return ignore(session); }
int32_t tkr7300_readMRAperTime_Q(uint32_t session, double*) { return ignore(session); }
