#include "tkr7300/amplitude.h"

#include "capi/call.h"
#include "capi/meas/settings/rules.h"

using namespace capi;

int32_t tkr7300_taaReference(uint32_t session, double amplitude) {
    return call(session, &Core::taaReference, amplitude);
}
int32_t tkr7300_taaReference_Q(uint32_t session, double* amplitude) {
    return call(session, &Core::taaReferenceQ, amplitude);
}
int32_t tkr7300_pwReference(uint32_t session, double width) { return call(session, &Core::pwReference, width); }
int32_t tkr7300_pwReference_Q(uint32_t session, double* width) { return call(session, &Core::pwReferenceQ, width); }
int32_t tkr7300_pwReferenceRange_Q(uint32_t session, double* minimum, double* maximum) {
    return call(session, &Core::pwReferenceRangeQ, minimum, maximum);
}
int32_t tkr7300_baselineReference(uint32_t session, double amplitude) {
    return call(session, &Core::baselineReference, amplitude);
}
int32_t tkr7300_baselineReference_Q(uint32_t session, double* amplitude) {
    return call(session, &Core::baselineReferenceQ, amplitude);
}

int32_t tkr7300_pwThreshold(uint32_t session, double threshold, int16_t mode) {
    return call(session, &Core::pwThreshold, threshold, mode);
}
int32_t tkr7300_pwThreshold_Q(uint32_t session, double* threshold, int16_t* mode) {
    return call(session, &Core::pwThresholdQ, threshold, mode);
}
int32_t tkr7300_baselinePllThreshold(uint32_t session, double threshold, int16_t mode) {
    return call(session, &Core::baselinePllThreshold, threshold, mode);
}
int32_t tkr7300_baselinePllThreshold_Q(uint32_t session, double* threshold, int16_t* mode) {
    return call(session, &Core::baselinePllThresholdQ, threshold, mode);
}
int32_t tkr7300_baselineSamplingPhase(uint32_t session, double phase) {
    return call(session, &Core::baselineSamplePhase, phase);
}
int32_t tkr7300_baselineSamplingPhase_Q(uint32_t session, double* phase) {
    return call(session, &Core::baselineSamplePhaseQ, phase);
}

int32_t tkr7300_narrowBandTaaFrequencyMode(uint32_t session, int16_t mode) {
    return store(session, &Settings::narrowBandFrequencyMode, rule::zeroOrOne, mode);
}
int32_t tkr7300_narrowBandTaaFrequencyMode_Q(uint32_t session, int16_t* mode) {
    return recall(session, &Settings::narrowBandFrequencyMode, mode);
}
int32_t tkr7300_narrowBandTaaFrequency(uint32_t session, double frequency) {
    return store(session, &Settings::narrowBandFrequency, rule::narrowBandFrequency, frequency);
}
int32_t tkr7300_narrowBandTaaFrequency_Q(uint32_t session, double* frequency) {
    return ask(session, frequency, &CTkr7300MeasBase::narrowBandTaaFrequencyQ);
}
int32_t tkr7300_narrowBandTaaFrequencyRange_Q(uint32_t session, double* minimum, double* maximum) {
    return call(session, &Core::spectrumFrequencyRangeQ, minimum, maximum);
}

int32_t tkr7300_narrowBandTaaBandWidth(uint32_t session, double bandWidth) {
    return store(session, &Settings::narrowBandWidth, rule::narrowBandWidth, bandWidth);
}
int32_t tkr7300_narrowBandTaaBandWidth_Q(uint32_t session, double* bandWidth) {
    return recall(session, &Settings::narrowBandWidth, bandWidth);
}
int32_t tkr7300_narrowBandTaaOptSaBandWidth(uint32_t session, double bandWidth) {
    return store(session, &Settings::narrowBandOptSaWidth, rule::narrowBandOptSaWidth, bandWidth);
}
int32_t tkr7300_narrowBandTaaOptSaBandWidth_Q(uint32_t session, double* bandWidth) {
    return recall(session, &Settings::narrowBandOptSaWidth, bandWidth);
}
int32_t tkr7300_narrowBandTaaSamplingTimeMode(uint32_t session, int16_t mode) {
    return call(session, &Core::narrowBandTaaSamplingTimeMode, mode);
}
int32_t tkr7300_narrowBandTaaSamplingTimeMode_Q(uint32_t session, int16_t* mode) {
    return call(session, &Core::narrowBandTaaSamplingTimeModeQ, mode);
}
int32_t tkr7300_calibrateNarrowBandTaa(uint32_t session) { return call(session, &Core::calibrateNarrowBandTaa); }

int32_t tkr7300_overwriteEraseOffset(uint32_t session, double offset) {
    return store(session, &Settings::overwriteEraseOffset, rule::eraseOffset, offset);
}
int32_t tkr7300_overwriteEraseOffset_Q(uint32_t session, double* offset) {
    return recall(session, &Settings::overwriteEraseOffset, offset);
}

int32_t tkr7300_absolutePolarityPatternMode(uint32_t session, int16_t mode) {
    return call(session, &OptionalPatterns::absolutePolarityPatternMode, mode);
}
int32_t tkr7300_absolutePolarityPatternMode_Q(uint32_t session, int16_t* mode) {
    return ask(session, mode, &OptionalPatterns::absolutePolarityPatternModeQ);
}
int32_t tkr7300_absolutePolarityPattern(uint32_t session, int16_t format, int32_t bits, const char* text) {
    return call(session, &OptionalPatterns::absolutePolarityPattern, format, bits, text);
}
int32_t tkr7300_absolutePolarityPattern_Q(uint32_t session, int16_t format, int32_t* bits, char* text) {
    return call(session, &OptionalPatterns::absolutePolarityPatternQ, format, bits, text);
}
