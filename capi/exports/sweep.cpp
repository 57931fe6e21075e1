#include "tkr7300/sweep.h"

#include "capi/call.h"
#include "capi/meas/jobs/sweeps/sweep.h"

using namespace capi;

int32_t tkr7300_measureWriteCurrentSweep(uint32_t session, int16_t measFunc, int16_t points, const double* currents) {
    return measure<CSweepSeq>({session, kDriveOn}, MeasJobType::writeCurrentSweep, measFunc, points, currents);
}
int32_t tkr7300_setupWriteCurrentSweep(uint32_t session, int16_t measFunc, int16_t points, const double* currents,
                                       int32_t* handle) {
    return setup<CSweepSeq>(session, handle, MeasJobType::writeCurrentSweep, measFunc, points, currents);
}
int32_t tkr7300_writeCurrentSweepData_Q(uint32_t session, int16_t dataType, double* values) {
    return result(session, MeasJobType::writeCurrentSweep, &CSweepSeq::dataQ, dataType, values);
}

int32_t tkr7300_measureSenseStimulusSweep(uint32_t session, int16_t measFunc, int16_t points, const double* stimuli) {
    return measure<CSweepSeq>({session, kDriveOn}, MeasJobType::senseStimulusSweep, measFunc, points, stimuli);
}
int32_t tkr7300_setupSenseStimulusSweep(uint32_t session, int16_t measFunc, int16_t points, const double* stimuli,
                                        int32_t* handle) {
    return setup<CSweepSeq>(session, handle, MeasJobType::senseStimulusSweep, measFunc, points, stimuli);
}
int32_t tkr7300_senseStimulusSweepData_Q(uint32_t session, int16_t dataType, double* values) {
    return result(session, MeasJobType::senseStimulusSweep, &CSweepSeq::dataQ, dataType, values);
}
int32_t tkr7300_measureSenseCurrentSweep(uint32_t session, int16_t measFunc, int16_t points, const double* currents) {
    return measure<CSweepSeq>({session, kSenseCurrentMode | kDriveOn}, MeasJobType::senseStimulusSweep, measFunc,
                              points, currents);
}
int32_t tkr7300_setupSenseCurrentSweep(uint32_t session, int16_t measFunc, int16_t points, const double* currents,
                                       int32_t* handle) {
    return setup<CSweepSeq>({session, kSenseCurrentMode}, handle, MeasJobType::senseStimulusSweep, measFunc, points,
                            currents);
}
int32_t tkr7300_senseCurrentSweepData_Q(uint32_t session, int16_t dataType, double* values) {
    return result({session, kSenseCurrentMode}, MeasJobType::senseStimulusSweep, &CSweepSeq::dataQ, dataType, values);
}

int32_t tkr7300_measureChannelBitRateSweep(uint32_t session, int16_t measFunc, int16_t points, const double* bitRates) {
    return measure<CSweepSeq>({session, kDriveOn}, MeasJobType::channelBitRateSweep, measFunc, points, bitRates);
}
int32_t tkr7300_setupChannelBitRateSweep(uint32_t session, int16_t measFunc, int16_t points, const double* bitRates,
                                         int32_t* handle) {
    return setup<CSweepSeq>(session, handle, MeasJobType::channelBitRateSweep, measFunc, points, bitRates);
}
int32_t tkr7300_channelBitRateSweepData_Q(uint32_t session, int16_t dataType, double* values) {
    return result(session, MeasJobType::channelBitRateSweep, &CSweepSeq::dataQ, dataType, values);
}

int32_t tkr7300_measureRollOff(uint32_t session, int16_t measFunc, int16_t points, const double* bitRates) {
    return measure<CSweepSeq>({session, kDriveOn}, MeasJobType::rollOff, measFunc, points, bitRates);
}
int32_t tkr7300_setupRollOff(uint32_t session, int16_t measFunc, int16_t points, const double* bitRates,
                             int32_t* handle) {
    return setup<CSweepSeq>(session, handle, MeasJobType::rollOff, measFunc, points, bitRates);
}
int32_t tkr7300_rollOffData_Q(uint32_t session, int16_t dataType, double* values) {
    return result(session, MeasJobType::rollOff, &CSweepSeq::dataQ, dataType, values);
}
int32_t tkr7300_calculateD50_Q(uint32_t session, int16_t dataType, double* bitRate) {
    return result(session, MeasJobType::rollOff, &CSweepSeq::d50Q, dataType, bitRate);
}

int32_t tkr7300_measureChannelBitRateSweepOptSa(uint32_t session, int16_t measFunc, int16_t points,
                                                const double* bitRates) {
    return measure<CSweepSeq>({session, kOptionalAnalyser | kDriveOn}, MeasJobType::channelBitRateSweepOptSa, measFunc,
                              points, bitRates);
}
int32_t tkr7300_setupChannelBitRateSweepOptSa(uint32_t session, int16_t measFunc, int16_t points,
                                              const double* bitRates, int32_t* handle) {
    return setup<CSweepSeq>({session, kOptionalAnalyser}, handle, MeasJobType::channelBitRateSweepOptSa, measFunc,
                            points, bitRates);
}
int32_t tkr7300_channelBitRateSweepOptSaData_Q(uint32_t session, int16_t dataType, double* values) {
    return result({session, kOptionalAnalyser}, MeasJobType::channelBitRateSweepOptSa, &CSweepSeq::dataQ, dataType,
                  values);
}
int32_t tkr7300_measureRollOffOptSa(uint32_t session, int16_t measFunc, int16_t points, const double* bitRates) {
    return measure<CSweepSeq>({session, kOptionalAnalyser | kDriveOn}, MeasJobType::rollOffOptSa, measFunc, points,
                              bitRates);
}
int32_t tkr7300_setupRollOffOptSa(uint32_t session, int16_t measFunc, int16_t points, const double* bitRates,
                                  int32_t* handle) {
    return setup<CSweepSeq>({session, kOptionalAnalyser}, handle, MeasJobType::rollOffOptSa, measFunc, points,
                            bitRates);
}
int32_t tkr7300_rollOffOptSaData_Q(uint32_t session, int16_t dataType, double* values) {
    return result({session, kOptionalAnalyser}, MeasJobType::rollOffOptSa, &CSweepSeq::dataQ, dataType, values);
}
int32_t tkr7300_calculateD50OptSa_Q(uint32_t session, int16_t dataType, double* bitRate) {
    return result({session, kOptionalAnalyser}, MeasJobType::rollOffOptSa, &CSweepSeq::d50Q, dataType, bitRate);
}

int32_t tkr7300_measurePrecompSweep(uint32_t session, int16_t measFunc, int16_t points, const double* delays) {
    return measure<CSweepSeq>({session, kDriveOn}, MeasJobType::precompSweep, measFunc, points, delays);
}
int32_t tkr7300_setupPrecompSweep(uint32_t session, int16_t measFunc, int16_t points, const double* delays,
                                  int32_t* handle) {
    return setup<CSweepSeq>(session, handle, MeasJobType::precompSweep, measFunc, points, delays);
}
int32_t tkr7300_precompSweepData_Q(uint32_t session, int16_t dataType, double* values) {
    return result(session, MeasJobType::precompSweep, &CSweepSeq::dataQ, dataType, values);
}
