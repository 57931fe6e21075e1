#include "tkr7300/noise.h"

#include "capi/call.h"
#include "capi/meas/settings/rules.h"

using namespace capi;

int32_t tkr7300_noiseReference(uint32_t session, double amplitude) {
    return store(session, &Settings::noiseReference, rule::noiseReference, amplitude);
}
int32_t tkr7300_noiseReference_Q(uint32_t session, double* amplitude) {
    return recall(session, &Settings::noiseReference, amplitude);
}

int32_t tkr7300_popcornNoiseConfig(uint32_t session, double threshold, double writeTime, double delay,
                                   double readTime) {
    return store(session, &Settings::popcornNoise, rule::popcornNoise, {threshold, writeTime, delay, readTime});
}
int32_t tkr7300_popcornNoiseConfig_Q(uint32_t session, double* threshold, double* writeTime, double* delay,
                                     double* readTime) {
    return recall(session, &Settings::popcornNoise, threshold, writeTime, delay, readTime);
}
int32_t tkr7300_popcornNoiseWriteModeConfig(uint32_t session, int16_t writeMode) {
    return store(session, &Settings::popcornNoiseWriteMode, rule::writeMode, writeMode);
}
int32_t tkr7300_popcornNoiseWriteModeConfig_Q(uint32_t session, int16_t* writeMode) {
    return recall(session, &Settings::popcornNoiseWriteMode, writeMode);
}
int32_t tkr7300_popcornNoiseWritePatternConfig(uint32_t session, int16_t pattern) {
    return store(session, &Settings::popcornNoiseWritePattern, rule::writePattern, pattern);
}
int32_t tkr7300_popcornNoiseWritePatternConfig_Q(uint32_t session, int16_t* pattern) {
    return recall(session, &Settings::popcornNoiseWritePattern, pattern);
}

int32_t tkr7300_popcornNoiseCtConfig(uint32_t session, double positiveThreshold, double negativeThreshold,
                                     double writeTime, double delay, double readTime) {
    return store({session, kDualCounter}, &Settings::popcornNoiseCt, rule::popcornNoiseCt,
                 {positiveThreshold, negativeThreshold, writeTime, delay, readTime});
}
int32_t tkr7300_popcornNoiseCtConfig_Q(uint32_t session, double* positiveThreshold, double* negativeThreshold,
                                       double* writeTime, double* delay, double* readTime) {
    return recall({session, kDualCounter}, &Settings::popcornNoiseCt, positiveThreshold, negativeThreshold, writeTime,
                  delay, readTime);
}
int32_t tkr7300_popcornNoiseCtWriteModeConfig(uint32_t session, int16_t writeMode) {
    return store({session, kDualCounter}, &Settings::popcornNoiseCtWriteMode, rule::writeMode, writeMode);
}
int32_t tkr7300_popcornNoiseCtWriteModeConfig_Q(uint32_t session, int16_t* writeMode) {
    return recall({session, kDualCounter}, &Settings::popcornNoiseCtWriteMode, writeMode);
}
int32_t tkr7300_popcornNoiseCtWritePatternConfig(uint32_t session, int16_t pattern) {
    return store({session, kDualCounter}, &Settings::popcornNoiseCtWritePattern, rule::writePattern, pattern);
}
int32_t tkr7300_popcornNoiseCtWritePatternConfig_Q(uint32_t session, int16_t* pattern) {
    return recall({session, kDualCounter}, &Settings::popcornNoiseCtWritePattern, pattern);
}
int32_t tkr7300_popcornNoiseCtHysteresisConfig(uint32_t session, int16_t level) {
    return store({session, kDualCounter}, &Settings::popcornNoiseCtHysteresis, rule::hysteresis, level);
}
int32_t tkr7300_popcornNoiseCtHysteresisConfig_Q(uint32_t session, int16_t* level) {
    return recall({session, kDualCounter}, &Settings::popcornNoiseCtHysteresis, level);
}

int32_t tkr7300_execHistSample(uint32_t session, int32_t count, double writeDelay, double writeTime, double readDelay,
                               double readTime, double range, int16_t writeMode, int16_t senseMode, int32_t* sections) {
    return call(session, &JobRunner::execHistSampleOfSelected, count, writeDelay, writeTime, readDelay, readTime, range,
                writeMode, senseMode, sections);
}
int32_t tkr7300_histSample_Q(uint32_t session, double* levels, int32_t* counts) {
    return reportError(session, &Core::histSampleQ, levels, counts);
}

int32_t tkr7300_stabilityConfig(uint32_t session, int16_t senseMode, double writeRatio, double readRatio) {
    return store(session, &Settings::stability, rule::stability, {senseMode, writeRatio, readRatio});
}
int32_t tkr7300_stabilityConfig_Q(uint32_t session, int16_t* senseMode, double* writeRatio, double* readRatio) {
    return recall(session, &Settings::stability, senseMode, writeRatio, readRatio);
}
int32_t tkr7300_stabilityWritePatternConfig(uint32_t session, int16_t pattern) {
    return call({session, plainPattern(pattern)}, &OptionalPatterns::select, OptPatternKind::stability, pattern);
}
int32_t tkr7300_stabilityWritePatternConfig_Q(uint32_t session, int16_t* pattern) {
    return ask(session, pattern, &OptionalPatterns::selected, OptPatternKind::stability);
}
int32_t tkr7300_stabilityWriteModeConfig(uint32_t session, int16_t writeMode) {
    return store(session, &Settings::stabilityWriteMode, rule::writeMode, writeMode);
}
int32_t tkr7300_stabilityWriteModeConfig_Q(uint32_t session, int16_t* writeMode) {
    return recall(session, &Settings::stabilityWriteMode, writeMode);
}
int32_t tkr7300_stabilitySequenceConfig(uint32_t session, int16_t seqType) {
    return store(session, &Settings::stabilitySequence, rule::stabilitySequence, seqType);
}
int32_t tkr7300_stabilitySequenceConfig_Q(uint32_t session, int16_t* seqType) {
    return recall(session, &Settings::stabilitySequence, seqType);
}

int32_t tkr7300_stabilityAbsSenseModeConfig(uint32_t session, int16_t senseMode) {
    return store(session, &Settings::stabilityAbsSenseMode, rule::senseMode, senseMode);
}
int32_t tkr7300_stabilityAbsSenseModeConfig_Q(uint32_t session, int16_t* senseMode) {
    return recall(session, &Settings::stabilityAbsSenseMode, senseMode);
}
int32_t tkr7300_stabilityAbsWritePatternConfig(uint32_t session, int16_t pattern) {
    return call({session, plainPattern(pattern)}, &OptionalPatterns::select, OptPatternKind::stabilityAbs, pattern);
}
int32_t tkr7300_stabilityAbsWritePatternConfig_Q(uint32_t session, int16_t* pattern) {
    return ask(session, pattern, &OptionalPatterns::selected, OptPatternKind::stabilityAbs);
}
int32_t tkr7300_stabilityAbsWriteModeConfig(uint32_t session, int16_t writeMode) {
    return store(session, &Settings::stabilityAbsWriteMode, rule::writeMode, writeMode);
}
int32_t tkr7300_stabilityAbsWriteModeConfig_Q(uint32_t session, int16_t* writeMode) {
    return recall(session, &Settings::stabilityAbsWriteMode, writeMode);
}
int32_t tkr7300_stabilityAbsSequenceConfig(uint32_t session, int16_t seqType) {
    return store(session, &Settings::stabilityAbsSequence, rule::stabilitySequence, seqType);
}
int32_t tkr7300_stabilityAbsSequenceConfig_Q(uint32_t session, int16_t* seqType) {
    return recall(session, &Settings::stabilityAbsSequence, seqType);
}

int32_t tkr7300_baselinePoppingConfig(uint32_t session, double frequency) {
    return store(session, &Settings::baselinePoppingFrequency, rule::analyserFrequency, frequency);
}
int32_t tkr7300_baselinePoppingConfig_Q(uint32_t session, double* frequency) {
    return recall(session, &Settings::baselinePoppingFrequency, frequency);
}

int32_t tkr7300_shnrConfig(uint32_t session, double frequency, double writeTime, double delay, double readTime) {
    return store(session, &Settings::shnr, rule::shnr, {frequency, writeTime, delay, readTime});
}
int32_t tkr7300_shnrConfig_Q(uint32_t session, double* frequency, double* writeTime, double* delay, double* readTime) {
    return recall(session, &Settings::shnr, frequency, writeTime, delay, readTime);
}
int32_t tkr7300_shnrWritePatternConfig(uint32_t session, int16_t pattern) {
    return call({session, plainPattern(pattern)}, &OptionalPatterns::select, OptPatternKind::shnr, pattern);
}
int32_t tkr7300_shnrWritePatternConfig_Q(uint32_t session, int16_t* pattern) {
    return ask(session, pattern, &OptionalPatterns::selected, OptPatternKind::shnr);
}
int32_t tkr7300_shnrWriteCurrentConfig(uint32_t session, double current) {
    return call(session, &CMeasPrimitiveSet::shnrWriteCurrent, current);
}
int32_t tkr7300_shnrWriteCurrentConfig_Q(uint32_t session, double* current) {
    return ask(session, current, &CMeasPrimitiveSet::shnrWriteCurrentQ);
}
int32_t tkr7300_shnrWriteModeConfig(uint32_t session, int16_t writeMode) {
    return store(session, &Settings::shnrWriteMode, rule::writeMode, writeMode);
}
int32_t tkr7300_shnrWriteModeConfig_Q(uint32_t session, int16_t* writeMode) {
    return recall(session, &Settings::shnrWriteMode, writeMode);
}
