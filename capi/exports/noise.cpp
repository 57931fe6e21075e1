#include "tkr7300/noise.h"

#include "capi/call.h"
#include "capi/meas/jobs/noise/head_noise.h"
#include "capi/meas/jobs/noise/popcorn.h"
#include "capi/meas/jobs/noise/snr.h"
#include "capi/meas/jobs/noise/stability.h"
#include "capi/meas/settings/rules.h"

using namespace capi;

int32_t tkr7300_noiseReference(uint32_t session, double amplitude) {
    return store(session, &Settings::noiseReference, rule::noiseReference, amplitude);
}
int32_t tkr7300_noiseReference_Q(uint32_t session, double* amplitude) {
    return recall(session, &Settings::noiseReference, amplitude);
}

int32_t tkr7300_measureSnr(uint32_t session, int16_t averages) {
    return measure<CSnrSeq>({session, kDriveOn}, averages);
}
int32_t tkr7300_setupSnr(uint32_t session, int16_t averages, int32_t* handle) {
    return setup<CSnrSeq>(session, handle, averages);
}
int32_t tkr7300_snr_Q(uint32_t session, double* signal, double* noise, double* decibels, double* crestFactor) {
    return result(session, MeasJobType::snr, &CSnrSeq::snrQ, signal, noise, decibels, crestFactor);
}
int32_t tkr7300_snrDataSize_Q(uint32_t session, int32_t* size) {
    return result(session, MeasJobType::snr, &SeriesJob::dataSizeQ, size);
}
int32_t tkr7300_snrData_Q(uint32_t session, double* values) {
    return result(session, MeasJobType::snr, &SeriesJob::dataQ, values);
}
int32_t tkr7300_snrStatistic_Q(uint32_t session, double* mean, double* minimum, double* maximum, double* deviation) {
    return result(session, MeasJobType::snr, &SeriesJob::statisticQ, mean, minimum, maximum, deviation);
}
int32_t tkr7300_crestFactorDataSize_Q(uint32_t session, int32_t* size) {
    return result(session, MeasJobType::snr, &SeriesJob::dataSizeQ, size);
}
int32_t tkr7300_crestFactorData_Q(uint32_t session, double* values) {
    return result(session, MeasJobType::snr, &CSnrSeq::crestFactorDataQ, values);
}
int32_t tkr7300_crestFactorStatistic_Q(uint32_t session, double* mean, double* minimum, double* maximum,
                                       double* deviation) {
    return result(session, MeasJobType::snr, &CSnrSeq::crestFactorStatisticQ, mean, minimum, maximum, deviation);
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

int32_t tkr7300_measurePopcornNoise(uint32_t session, int32_t count) {
    return measure<CPopcornNoiseSeq>({session, kDriveOn}, count);
}
int32_t tkr7300_setupPopcornNoise(uint32_t session, int32_t count, int32_t* handle) {
    return setup<CPopcornNoiseSeq>(session, handle, count);
}
int32_t tkr7300_popcornNoise_Q(uint32_t session, int32_t* count) {
    return result(session, MeasJobType::popcornNoise, &CPopcornNoiseSeq::countQ, count);
}
int32_t tkr7300_popcornNoiseHistogram_Q(uint32_t session, double* levels, int32_t* counts) {
    return result(session, MeasJobType::popcornNoise, &CPopcornNoiseSeq::histogramQ, levels, counts);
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

int32_t tkr7300_measurePopcornNoiseCt(uint32_t session, int32_t count) {
    return measure<CPopcornNoiseCtSeq>({session, kDualCounter | kDriveOn}, count);
}
int32_t tkr7300_setupPopcornNoiseCt(uint32_t session, int32_t count, int32_t* handle) {
    return setup<CPopcornNoiseCtSeq>({session, kDualCounter}, handle, count);
}
int32_t tkr7300_popcornNoiseCt_Q(uint32_t session, int32_t* positive, int32_t* negative) {
    return result({session, kDualCounter}, MeasJobType::popcornNoiseCt, &CPopcornNoiseCtSeq::countsQ, positive,
                  negative);
}

int32_t tkr7300_execHistSample(uint32_t session, int32_t count, double writeDelay, double writeTime, double readDelay,
                               double readTime, double range, int16_t writeMode, int16_t senseMode, int32_t* sections) {
    return call(session, &CTkr7300Meas::execHistSample, count, writeDelay, writeTime, readDelay, readTime, range,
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

int32_t tkr7300_measureStability(uint32_t session, int16_t measFunc, int16_t sectors, int16_t revolutions) {
    return measure<CStabilitySeq>({session, kDriveOn}, measFunc, sectors, revolutions);
}
int32_t tkr7300_setupStability(uint32_t session, int16_t measFunc, int16_t sectors, int16_t revolutions,
                               int32_t* handle) {
    return setup<CStabilitySeq>(session, handle, measFunc, sectors, revolutions);
}
int32_t tkr7300_stability_Q(uint32_t session, int16_t sector, int16_t dataType, double* mean, double* minimum,
                            double* maximum, double* deviation) {
    clear(mean, minimum, maximum, deviation);
    return result(session, MeasJobType::stability, &StabilityJob::sectorStatisticQ, sector, dataType, mean, minimum,
                  maximum, deviation);
}
int32_t tkr7300_stabilityData_Q(uint32_t session, int16_t sector, int16_t dataType, double* values) {
    return result(session, MeasJobType::stability, &StabilityJob::dataQ, sector, dataType, values);
}
int32_t tkr7300_stabilityStatistic_Q(uint32_t session, int16_t dataType, double* mean, double* minimum, double* maximum,
                                     double* deviation) {
    clear(mean, minimum, maximum, deviation);
    return result(session, MeasJobType::stability, &StabilityJob::statisticQ, dataType, mean, minimum, maximum,
                  deviation);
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

int32_t tkr7300_measureStabilityAbs(uint32_t session, int16_t measFunc, double writeTime, double delay, double readTime,
                                    int16_t count) {
    return measure<CStabilityAbsSeq>({session, kDriveOn}, measFunc, writeTime, delay, readTime, count);
}
int32_t tkr7300_setupStabilityAbs(uint32_t session, int16_t measFunc, double writeTime, double delay, double readTime,
                                  int16_t count, int32_t* handle) {
    return setup<CStabilityAbsSeq>(session, handle, measFunc, writeTime, delay, readTime, count);
}
int32_t tkr7300_stabilityAbsDataSize_Q(uint32_t session, int16_t* sectors, int16_t* revolutions) {
    clear(sectors, revolutions);
    return result(session, MeasJobType::stabilityAbs, &StabilityJob::dataSizeQ, sectors, revolutions);
}
int32_t tkr7300_stabilityAbs_Q(uint32_t session, int16_t sector, int16_t dataType, double* mean, double* minimum,
                               double* maximum, double* deviation) {
    clear(mean, minimum, maximum, deviation);
    return result(session, MeasJobType::stabilityAbs, &StabilityJob::sectorStatisticQ, sector, dataType, mean, minimum,
                  maximum, deviation);
}
int32_t tkr7300_stabilityAbsData_Q(uint32_t session, int16_t sector, int16_t dataType, double* values) {
    return result(session, MeasJobType::stabilityAbs, &StabilityJob::dataQ, sector, dataType, values);
}
int32_t tkr7300_stabilityAbsStatistic_Q(uint32_t session, int16_t dataType, double* mean, double* minimum,
                                        double* maximum, double* deviation) {
    clear(mean, minimum, maximum, deviation);
    return result(session, MeasJobType::stabilityAbs, &StabilityJob::statisticQ, dataType, mean, minimum, maximum,
                  deviation);
}

int32_t tkr7300_baselinePoppingConfig(uint32_t session, double frequency) {
    return store(session, &Settings::baselinePoppingFrequency, rule::analyserFrequency, frequency);
}
int32_t tkr7300_baselinePoppingConfig_Q(uint32_t session, double* frequency) {
    return recall(session, &Settings::baselinePoppingFrequency, frequency);
}

int32_t tkr7300_measureBaselinePopping(uint32_t session, int16_t points, const double* stimuli) {
    return measure<CBaselinePoppingSeq>({session, kDriveOn}, points, stimuli);
}
int32_t tkr7300_setupBaselinePopping(uint32_t session, int16_t points, const double* stimuli, int32_t* handle) {
    return setup<CBaselinePoppingSeq>(session, handle, points, stimuli);
}
int32_t tkr7300_baselinePoppingData_Q(uint32_t session, double* ratios) {
    return result(session, MeasJobType::baselinePopping, &CBaselinePoppingSeq::dataQ, ratios);
}
int32_t tkr7300_baselinePoppingMax_Q(uint32_t session, double* ratio) {
    return result(session, MeasJobType::baselinePopping, &CBaselinePoppingSeq::maximumQ, ratio);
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

int32_t tkr7300_measureShnr(uint32_t session, int16_t stimulusCount, const double* stimuli, int16_t offsetCount,
                            const double* offsets, int16_t averages) {
    return measure<CShnrSeq>({session, kDriveOn}, stimulusCount, stimuli, offsetCount, offsets, averages);
}
int32_t tkr7300_setupShnr(uint32_t session, int16_t stimulusCount, const double* stimuli, int16_t offsetCount,
                          const double* offsets, int16_t averages, int32_t* handle) {
    return setup<CShnrSeq>(session, handle, stimulusCount, stimuli, offsetCount, offsets, averages);
}
int32_t tkr7300_shnr_Q(uint32_t session, double* level, double* reference, double* decibels) {
    return result(session, MeasJobType::shnr, &CShnrSeq::shnrQ, level, reference, decibels);
}
int32_t tkr7300_shnrData_Q(uint32_t session, int16_t stimulus, double* levels, double* reference, double* decibels) {
    return result(session, MeasJobType::shnr, &CShnrSeq::dataQ, stimulus, levels, reference, decibels);
}
