#include "tkr7300/write.h"

#include "capi/call.h"
#include "capi/meas/jobs/track/wide_band.h"
#include "capi/meas/jobs/writing.h"
#include "capi/meas/position/position_control.h"
#include "capi/meas/settings/rules.h"

using namespace capi;

namespace {

template <typename Job>
void runStanding(CTkr7300Meas& meas, double offset) {
    meas.runUnrecorded(meas.kept<Job>().setOffset(offset));
}

void startFreeRun(CTkr7300Meas& meas) {
    meas.run(meas.makeCurrent<CFreeRunWriteSeq>(), Results::none, Returns::onceStarted);
}

} // namespace

int32_t tkr7300_writeCurrent(uint32_t session, double current) { return call(session, &Core::writeCurrent, current); }
int32_t tkr7300_writeCurrent_Q(uint32_t session, double* current) {
    return call(session, &Core::writeCurrentQ, current);
}
int32_t tkr7300_writeCurrentRange_Q(uint32_t session, double* minimum, double* maximum) {
    return call(session, &Core::writeCurrentRangeQ, minimum, maximum);
}
int32_t tkr7300_writeCurrentImmediate(uint32_t session, double current) {
    return call(session, &Core::writeCurrentImmediate, current);
}

int32_t tkr7300_eraseType(uint32_t session, int16_t type) { return call(session, &Core::eraseType, type); }
int32_t tkr7300_eraseType_Q(uint32_t session, int16_t* type) { return call(session, &Core::eraseTypeQ, type); }
int32_t tkr7300_eraseCurrent(uint32_t session, double current) { return call(session, &Core::eraseCurrent, current); }
int32_t tkr7300_eraseCurrent_Q(uint32_t session, double* current) {
    return call(session, &Core::eraseCurrentQ, current);
}
int32_t tkr7300_eraseAcFrequency(uint32_t session, double frequency) {
    return call(session, &Core::eraseAcFrequency, frequency);
}
int32_t tkr7300_eraseAcFrequency_Q(uint32_t session, double* frequency) {
    return call(session, &Core::eraseAcFrequencyQ, frequency);
}

int32_t tkr7300_outputState(uint32_t session, uint16_t on) { return call(session, &Core::outputState, on); }
int32_t tkr7300_outputState_Q(uint32_t session, uint16_t* on) { return call(session, &Core::outputStateQ, on); }
int32_t tkr7300_outpFlipflop(uint32_t session, uint16_t on) { return call(session, &Core::outpFlipFlop, on); }
int32_t tkr7300_outpFlipflop_Q(uint32_t session, uint16_t* on) { return call(session, &Core::outpFlipFlopQ, on); }

int32_t tkr7300_writeDataSource(uint32_t session, int16_t source) {
    return call(session, &Core::writeDataSource, source);
}
int32_t tkr7300_writeDataSource_Q(uint32_t session, int16_t* source) {
    return call(session, &Core::writeDataSourceQ, source);
}
int32_t tkr7300_dataGenerator_refClockOutput(uint32_t session, int16_t on) {
    return call(session, &Core::dataGenerator_refClockOutput, on);
}
int32_t tkr7300_calSkewValidPeriod(uint32_t session, int32_t period) {
    return call(session, &Core::calSkewValidPeriod, period);
}
int32_t tkr7300_calSkewValidPeriod_Q(uint32_t session, int32_t* period) {
    return call(session, &Core::calSkewValidPeriod_Q, period);
}

int32_t tkr7300_write(uint32_t session, double offset) {
    return call({session, kDriveOn}, runStanding<StandingWrite>, offset);
}
int32_t tkr7300_erase(uint32_t session, double offset) {
    return call({session, kDriveOn}, runStanding<StandingErase>, offset);
}
int32_t tkr7300_eraseWrite(uint32_t session, double offset) {
    return runOnce<CWriteEraseSeq>(session, MeasJobType::eraseWrite, offset);
}
int32_t tkr7300_writeMultiple(uint32_t session, double offset, int32_t count) {
    return runOnce<CMultipleWriteSeq>({session, kDriveOn}, MeasJobType::write, offset, count);
}
int32_t tkr7300_setupWriteMultiple(uint32_t session, double offset, int32_t count, int32_t* handle) {
    return setup<CMultipleWriteSeq>(session, handle, MeasJobType::write, offset, count);
}
int32_t tkr7300_eraseMultiple(uint32_t session, double offset, int32_t count) {
    return runOnce<CMultipleWriteSeq>({session, kDriveOn}, MeasJobType::erase, offset, count);
}
int32_t tkr7300_setupEraseMultiple(uint32_t session, double offset, int32_t count, int32_t* handle) {
    return setup<CMultipleWriteSeq>(session, handle, MeasJobType::erase, offset, count);
}

int32_t tkr7300_eraseBand(uint32_t session, double range, double pitch) {
    return runOnce<CEraseBandSeq>({session, kDriveOn}, range, pitch);
}
int32_t tkr7300_setupEraseBand(uint32_t session, double range, double pitch, int32_t* handle) {
    return setup<CEraseBandSeq>(session, handle, range, pitch);
}
int32_t tkr7300_eraseBandEx(uint32_t session, double start, double stop, double pitch) {
    return runOnce<CEraseBandSeq>({session, kDriveOn}, start, stop, pitch);
}
int32_t tkr7300_setupEraseBandEx(uint32_t session, double start, double stop, double pitch, int32_t* handle) {
    return setup<CEraseBandSeq>(session, handle, start, stop, pitch);
}

int32_t tkr7300_eraseWideBand(uint32_t session, double range, double pitch) {
    return measure<CEraseWideBandSeq>({session, kDriveOn}, range, pitch);
}
int32_t tkr7300_eraseWideBand2(uint32_t session, double range, double pitch) {
    return measure<CEraseWideBandSeq>({session, kDriveOn}, range, pitch);
}

int32_t tkr7300_initiateFreeRunWrite(uint32_t session) { return call(session, startFreeRun); }
int32_t tkr7300_abortFreeRunWrite(uint32_t session) { return call({session, kNoLock}, &JobRunner::abort); }

int32_t tkr7300_writeMultiplePositionControlState(uint32_t session, int16_t on) {
    return store({session, kPositionControl}, &Settings::writeMultiplePositionControlState, rule::any, on);
}
int32_t tkr7300_writeMultiplePositionControlState_Q(uint32_t session, int16_t* on) {
    return recall({session, kPositionControl}, &Settings::writeMultiplePositionControlState, on);
}

int32_t tkr7300_writeMultiplePositionControl(uint32_t session, double offset, int32_t count, int32_t interval) {
    return measure<CControlledWriteSeq>({session, kPositionControl | kDriveOn}, MeasJobType::write, offset, count,
                                        interval);
}
int32_t tkr7300_setupWriteMultiplePositionControl(uint32_t session, double offset, int32_t count, int32_t interval,
                                                  int32_t* handle) {
    return setup<CControlledWriteSeq>({session, kPositionControl}, handle, MeasJobType::write, offset, count, interval);
}
int32_t tkr7300_eraseMultiplePositionControl(uint32_t session, double offset, int32_t count, int32_t interval) {
    return measure<CControlledWriteSeq>({session, kPositionControl | kDriveOn}, MeasJobType::erase, offset, count,
                                        interval);
}
int32_t tkr7300_setupEraseMultiplePositionControl(uint32_t session, double offset, int32_t count, int32_t interval,
                                                  int32_t* handle) {
    return setup<CControlledWriteSeq>({session, kPositionControl}, handle, MeasJobType::erase, offset, count, interval);
}
int32_t tkr7300_writeMultiplePositionControlMarkData_Q(uint32_t session, int16_t* points, double* offsets,
                                                       double* upperLevels, double* lowerLevels, double* signals) {
    return result({session, kPositionControl}, MeasJobType::controlledWrite, &CControlledWriteSeq::markDataQ, points,
                  offsets, upperLevels, lowerLevels, signals);
}
int32_t tkr7300_writeMultiplePositionControlInfoData_Q(uint32_t session, int16_t* entries, double* upperLevels,
                                                       double* lowerLevels, double* errors) {
    return result({session, kPositionControl}, MeasJobType::controlledWrite, &CControlledWriteSeq::infoDataQ, entries,
                  upperLevels, lowerLevels, errors);
}
int32_t tkr7300_writeMultiplePositionControlZeroOffsetData_Q(uint32_t session, int16_t* entries, double* values) {
    return result({session, kPositionControl}, MeasJobType::controlledWrite, &CControlledWriteSeq::zeroOffsetDataQ,
                  entries, values);
}

int32_t tkr7300_burstPatternConfig(uint32_t session, double start, double length) {
    return store(session, &Settings::burstPattern, rule::burstPattern, {start, length});
}
int32_t tkr7300_burstPatternConfig_Q(uint32_t session, double* start, double* length) {
    return recall(session, &Settings::burstPattern, start, length);
}
int32_t tkr7300_burstFrequencyConfig(uint32_t session, double frequency) {
    return store(session, &Settings::burstFrequency, rule::burstFrequency, frequency);
}
int32_t tkr7300_burstFrequencyConfig_Q(uint32_t session, double* frequency) {
    return recall(session, &Settings::burstFrequency, frequency);
}
int32_t tkr7300_burstGateConfig(uint32_t session, double gateDelay, double gateAperture) {
    return store(session, &Settings::burstGate, rule::burstGate, {gateDelay, gateAperture});
}
int32_t tkr7300_burstGateConfig_Q(uint32_t session, double* gateDelay, double* gateAperture) {
    return recall(session, &Settings::burstGate, gateDelay, gateAperture);
}

int32_t tkr7300_writeBurst(uint32_t session, int16_t sectors, double offset) {
    return measure<CWriteBurstSeq>({session, kDriveOn}, sectors, offset);
}
int32_t tkr7300_setupWriteBurst(uint32_t session, int16_t sectors, double offset, int32_t* handle) {
    return setup<CWriteBurstSeq>(session, handle, sectors, offset);
}
