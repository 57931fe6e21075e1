#include "tkr7300/spectrum.h"

#include "capi/call.h"
#include "capi/meas/jobs/signal/spectrum.h"
#include "capi/meas/settings/rules.h"

using namespace capi;

namespace {

int32_t spectralSnr(const Entry& entry, MeasJobType kind, double* signal, double* noise, double* decibels) {
    for (double* output : {signal, noise, decibels})
        if (output) *output = kNotANumber;
    return result(entry, kind, &CSpectralSnrSeq::snrQ, signal, noise, decibels);
}

} // namespace

int32_t tkr7300_spectrumFrequencyRange_Q(uint32_t session, double* minimum, double* maximum) {
    return call(session, &Core::spectrumFrequencyRangeQ, minimum, maximum);
}
int32_t tkr7300_spectrumFrequency(uint32_t session, double start, double stop) {
    return store(session, &Settings::spectrumSpan, rule::span, {start, stop});
}
int32_t tkr7300_spectrumFrequency_Q(uint32_t session, double* start, double* stop) {
    return recall(session, &Settings::spectrumSpan, start, stop);
}
int32_t tkr7300_spectrumBandWidth(uint32_t session, double rbw, double vbw) {
    return store(session, &Settings::spectrumBandWidths, rule::spectrumBandWidths, {rbw, vbw});
}
int32_t tkr7300_spectrumBandWidth_Q(uint32_t session, double* rbw, double* vbw) {
    return recall(session, &Settings::spectrumBandWidths, rbw, vbw);
}
int32_t tkr7300_spectralSnrFrequency(uint32_t session, double start, double stop) {
    return store(session, &Settings::spectralSnrSpan, rule::span, {start, stop});
}
int32_t tkr7300_spectralSnrFrequency_Q(uint32_t session, double* start, double* stop) {
    return recall(session, &Settings::spectralSnrSpan, start, stop);
}
int32_t tkr7300_spectralSnrBandWidth(uint32_t session, double rbw, double vbw) {
    return store(session, &Settings::spectralSnrBandWidths, rule::spectralSnrBandWidths, {rbw, vbw});
}
int32_t tkr7300_spectralSnrBandWidth_Q(uint32_t session, double* rbw, double* vbw) {
    return recall(session, &Settings::spectralSnrBandWidths, rbw, vbw);
}
int32_t tkr7300_spectrumDisplayState(uint32_t session, int16_t on) {
    return call(session, &Core::spectrumDisplayState, on);
}
int32_t tkr7300_spectrumDisplayState_Q(uint32_t session, int16_t* on) {
    return ask(session, on, flag(&Core::spectrumDisplayStateQ));
}

int32_t tkr7300_measureSpectrum(uint32_t session, int16_t seqType, int16_t detector) {
    return measure<CSpectrumSeq>({session, kDriveOn}, MeasJobType::spectrum, seqType, detector);
}
int32_t tkr7300_setupSpectrum(uint32_t session, int16_t seqType, int16_t detector, int32_t* handle) {
    return setup<CSpectrumSeq>(session, handle, MeasJobType::spectrum, seqType, detector);
}
int32_t tkr7300_spectrumData_Q(uint32_t session, double frequency, double* level) {
    return result(session, MeasJobType::spectrum, &CSpectrumSeq::dataQ, frequency, level);
}
int32_t tkr7300_spectrumDataAll_Q(uint32_t session, int16_t* points, double* frequencies, double* levels) {
    return result(session, MeasJobType::spectrum, &CSpectrumSeq::dataAllQ, points, frequencies, levels);
}
int32_t tkr7300_spectrumNoise_Q(uint32_t session, double low, double high, double* volts) {
    return result(session, MeasJobType::spectrum, &CSpectrumSeq::noiseQ, low, high, volts);
}

int32_t tkr7300_measureSpectralSnr(uint32_t session, int16_t seqType) {
    return measure<CSpectralSnrSeq>({session, kDriveOn}, MeasJobType::spectralSnr, seqType);
}
int32_t tkr7300_setupSpectralSnr(uint32_t session, int16_t seqType, int32_t* handle) {
    return setup<CSpectralSnrSeq>(session, handle, MeasJobType::spectralSnr, seqType);
}
int32_t tkr7300_spectralSnr_Q(uint32_t session, double* signal, double* noise, double* decibels) {
    return spectralSnr(session, MeasJobType::spectralSnr, signal, noise, decibels);
}

int32_t tkr7300_spectrumOptSaFrequency(uint32_t session, double start, double stop) {
    return store({session, kOptionalAnalyser}, &Settings::spectrumOptSaSpan, rule::optSaSpan, {start, stop});
}
int32_t tkr7300_spectrumOptSaFrequency_Q(uint32_t session, double* start, double* stop) {
    return recall({session, kOptionalAnalyser}, &Settings::spectrumOptSaSpan, start, stop);
}
int32_t tkr7300_spectrumOptSaBandWidth(uint32_t session, double rbw, double vbw) {
    return store({session, kOptionalAnalyser}, &Settings::spectrumOptSaBandWidths, rule::optSaBandWidths, {rbw, vbw});
}
int32_t tkr7300_spectrumOptSaBandWidth_Q(uint32_t session, double* rbw, double* vbw) {
    return recall({session, kOptionalAnalyser}, &Settings::spectrumOptSaBandWidths, rbw, vbw);
}
int32_t tkr7300_spectralSnrOptSaFrequency(uint32_t session, double start, double stop) {
    return store({session, kOptionalAnalyser}, &Settings::spectralSnrOptSaSpan, rule::optSaSpan, {start, stop});
}
int32_t tkr7300_spectralSnrOptSaFrequency_Q(uint32_t session, double* start, double* stop) {
    return recall({session, kOptionalAnalyser}, &Settings::spectralSnrOptSaSpan, start, stop);
}
int32_t tkr7300_spectralSnrOptSaBandWidth(uint32_t session, double rbw, double vbw) {
    return store({session, kOptionalAnalyser}, &Settings::spectralSnrOptSaBandWidths, rule::optSaBandWidths,
                 {rbw, vbw});
}
int32_t tkr7300_spectralSnrOptSaBandWidth_Q(uint32_t session, double* rbw, double* vbw) {
    return recall({session, kOptionalAnalyser}, &Settings::spectralSnrOptSaBandWidths, rbw, vbw);
}
int32_t tkr7300_spectrumOptSaDisplayState(uint32_t session, int16_t on) {
    return call({session, kOptionalAnalyser}, &Core::spectrumOptSaDisplayState, on);
}
int32_t tkr7300_spectrumOptSaDisplayState_Q(uint32_t session, int16_t* on) {
    return ask({session, kOptionalAnalyser}, on, flag(&Core::spectrumOptSaDisplayStateQ));
}

int32_t tkr7300_measureSpectrumOptSa(uint32_t session, int16_t seqType, int16_t detector) {
    return measure<CSpectrumSeq>({session, kOptionalAnalyser | kDriveOn}, MeasJobType::spectrumOptSa, seqType,
                                 detector);
}
int32_t tkr7300_setupSpectrumOptSa(uint32_t session, int16_t seqType, int16_t detector, int32_t* handle) {
    return setup<CSpectrumSeq>({session, kOptionalAnalyser}, handle, MeasJobType::spectrumOptSa, seqType, detector);
}
int32_t tkr7300_spectrumOptSaData_Q(uint32_t session, double frequency, double* level) {
    return result({session, kOptionalAnalyser}, MeasJobType::spectrumOptSa, &CSpectrumSeq::dataQ, frequency, level);
}
int32_t tkr7300_spectrumOptSaDataAll_Q(uint32_t session, int16_t* points, double* frequencies, double* levels) {
    return result({session, kOptionalAnalyser}, MeasJobType::spectrumOptSa, &CSpectrumSeq::dataAllQ, points,
                  frequencies, levels);
}
int32_t tkr7300_spectrumOptSaNoise_Q(uint32_t session, double low, double high, double* volts) {
    return result({session, kOptionalAnalyser}, MeasJobType::spectrumOptSa, &CSpectrumSeq::noiseQ, low, high, volts);
}

int32_t tkr7300_measureSpectralSnrOptSa(uint32_t session, int16_t seqType) {
    return measure<CSpectralSnrSeq>({session, kOptionalAnalyser | kDriveOn}, MeasJobType::spectralSnrOptSa, seqType);
}
int32_t tkr7300_setupSpectralSnrOptSa(uint32_t session, int16_t seqType, int32_t* handle) {
    return setup<CSpectralSnrSeq>({session, kOptionalAnalyser}, handle, MeasJobType::spectralSnrOptSa, seqType);
}
int32_t tkr7300_spectralSnrOptSa_Q(uint32_t session, double* signal, double* noise, double* decibels) {
    return spectralSnr({session, kOptionalAnalyser}, MeasJobType::spectralSnrOptSa, signal, noise, decibels);
}
