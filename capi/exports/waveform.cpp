#include "tkr7300/waveform.h"

#include "capi/call.h"
#include "capi/meas/jobs/signal/waveform.h"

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

int32_t tkr7300_measureWave(uint32_t session, int16_t seqType) {
    return measure<CWaveSeq>({session, kOscilloscope}, seqType);
}
int32_t tkr7300_setupWave(uint32_t session, int16_t seqType, int32_t* handle) {
    return setup<CWaveSeq>({session, kOscilloscope}, handle, seqType);
}
int32_t tkr7300_waveDataSize_Q(uint32_t session, int32_t* size) {
    clear(size);
    return result({session, kOscilloscope}, MeasJobType::wave, &CWaveSeq::dataSizeQ, size);
}
int32_t tkr7300_waveData_Q(uint32_t session, double* volts) {
    return result({session, kOscilloscope}, MeasJobType::wave, &CWaveSeq::dataQ, volts);
}
int32_t tkr7300_waveAverageDataSize_Q(uint32_t session, int32_t* size) {
    clear(size);
    return result({session, kOscilloscope}, MeasJobType::wave, &CWaveSeq::averageDataSizeQ, size);
}
int32_t tkr7300_waveAverageData_Q(uint32_t session, double* volts) {
    return result({session, kOscilloscope}, MeasJobType::wave, &CWaveSeq::averageDataQ, volts);
}

int32_t tkr7300_waveTaa_Q(uint32_t session, double* taa, double* positive, double* negative, double* asymmetry) {
    return result({session, kOscilloscope}, MeasJobType::wave, &CWaveSeq::taaQ, taa, positive, negative, asymmetry);
}
int32_t tkr7300_wavePw_Q(uint32_t session, double threshold, double* width, double* positive, double* negative,
                         double* asymmetry) {
    return result({session, kOscilloscope}, MeasJobType::wave, &CWaveSeq::pulseWidthQ, threshold, width, positive,
                  negative, asymmetry);
}
int32_t tkr7300_waveBaseline_Q(uint32_t session, double* baseline, double* first, double* second, double* difference) {
    return result({session, kOscilloscope}, MeasJobType::wave, &CWaveSeq::baselineQ, baseline, first, second,
                  difference);
}
int32_t tkr7300_waveTimeAsymmetry_Q(uint32_t session, double* asymmetry, double* first, double* second) {
    return result({session, kOscilloscope}, MeasJobType::wave, &CWaveSeq::timeAsymmetryQ, asymmetry, first, second);
}

int32_t tkr7300_waveAutoCorrelationSnr_Q(uint32_t session, double* decibels) {
    return result({session, kOscilloscope}, MeasJobType::wave, &CWaveSeq::snrQ, decibels);
}

int32_t tkr7300_waveDipulseExtractionDataSize_Q(uint32_t session, int32_t* size) {
    clear(size);
    return result({session, kOscilloscope}, MeasJobType::wave, &CWaveSeq::averageDataSizeQ, size);
}
int32_t tkr7300_waveDipulseExtraction_Q(uint32_t session, double* x, double* y) {
    return result({session, kOscilloscope}, MeasJobType::wave, &CWaveSeq::dipulseQ, x, y);
}
int32_t tkr7300_waveDipulseExtractionNlts_Q(uint32_t session, double position, double* nlts) {
    return result({session, kOscilloscope}, MeasJobType::wave, &CWaveSeq::dipulseNltsQ, position, nlts);
}
int32_t tkr7300_waveCorrelationDataSize_Q(uint32_t session, int32_t* size) {
    clear(size);
    return result({session, kOscilloscope}, MeasJobType::wave, &CWaveSeq::averageDataSizeQ, size);
}
int32_t tkr7300_waveCorrelation_Q(uint32_t session, double* x, double* y) {
    return result({session, kOscilloscope}, MeasJobType::wave, &CWaveSeq::correlationQ, x, y);
}
int32_t tkr7300_waveTimeCorrelationNlts_Q(uint32_t session, double position, double* nlts) {
    return result({session, kOscilloscope}, MeasJobType::wave, &CWaveSeq::correlationNltsQ, position, nlts);
}

int32_t tkr7300_waveTcNlts2_Q(uint32_t session, void*, void*, void*) {
    return call({session, kOscilloscope}, [](Core&) {});
}
