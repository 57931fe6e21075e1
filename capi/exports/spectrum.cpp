#include "tkr7300/spectrum.h"

#include "capi/call.h"
#include "capi/meas/settings/rules.h"

using namespace capi;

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
