#include "tkr7300/waveform.h"

#include "capi/call.h"

using namespace capi;

int32_t tkr7300_waveOverSampleRate(uint32_t session, int32_t samplesPerBit) {
    return call({session, kOscilloscope}, &Core::waveOverSampleRate, samplesPerBit);
}
int32_t tkr7300_waveOverSampleRate_Q(uint32_t session, int32_t* samplesPerBit) {
    return call({session, kOscilloscope}, &Core::waveOverSampleRateQ, samplesPerBit);
}
int32_t tkr7300_waveAverage(uint32_t session, int32_t periods) {
    return call({session, kOscilloscope}, &Core::waveAverage, periods);
}
int32_t tkr7300_waveAverage_Q(uint32_t session, int32_t* periods) {
    return call({session, kOscilloscope}, &Core::waveAverageQ, periods);
}
int32_t tkr7300_waveDelayTime(uint32_t session, double seconds) {
    return call({session, kOscilloscope}, &Core::waveDelayTime, seconds);
}
int32_t tkr7300_waveDelayTime_Q(uint32_t session, double* seconds) {
    return call({session, kOscilloscope}, &Core::waveDelayTimeQ, seconds);
}
int32_t tkr7300_sampCloc_Q(uint32_t session, double* frequency) {
    return call(session, &Core::waveSampClocQ, frequency);
}
