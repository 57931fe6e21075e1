#include "tkr7300/amplitude.h"

#include "capi/call.h"
#include "capi/meas/jobs/amplitude.h"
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

int32_t tkr7300_measureTaa(uint32_t session, int16_t seqType, int16_t averages) {
    return measure<CTaaSeq>({session, kDriveOn}, MeasJobType::taa, seqType, averages);
}
int32_t tkr7300_setupTaa(uint32_t session, int16_t seqType, int16_t averages, int32_t* handle) {
    return setup<CTaaSeq>(session, handle, MeasJobType::taa, seqType, averages);
}
int32_t tkr7300_taa_Q(uint32_t session, double* taa, double* first, double* second, double* asymmetry) {
    return result(session, MeasJobType::taa, &CTaaSeq::pairs, &PairRead::summaryQ, taa, first, second, asymmetry);
}
int32_t tkr7300_taaDataSize_Q(uint32_t session, int32_t* size) {
    return result(session, MeasJobType::taa, &CTaaSeq::pairs, &PairRead::dataSizeQ, size);
}
int32_t tkr7300_taaData_Q(uint32_t session, int16_t dataType, double* values) {
    return result(session, MeasJobType::taa, &CTaaSeq::pairs, &PairRead::dataQ, dataType, values);
}
int32_t tkr7300_taaStatistic_Q(uint32_t session, int16_t dataType, double* mean, double* minimum, double* maximum,
                               double* deviation) {
    return result(session, MeasJobType::taa, &CTaaSeq::pairs, &PairRead::statisticQ, dataType, mean, minimum, maximum,
                  deviation);
}
int32_t tkr7300_taaRawDataSize_Q(uint32_t session, int32_t* size) {
    return result(session, MeasJobType::taa, &CTaaSeq::pairs, &PairRead::rawDataSizeQ, size);
}
int32_t tkr7300_taaRawData_Q(uint32_t session, int16_t dataType, double* values) {
    return result(session, MeasJobType::taa, &CTaaSeq::pairs, &PairRead::rawDataQ, dataType, values);
}
int32_t tkr7300_taaRawStatistic_Q(uint32_t session, int16_t dataType, double* mean, double* minimum, double* maximum,
                                  double* deviation) {
    return result(session, MeasJobType::taa, &CTaaSeq::pairs, &PairRead::rawStatisticQ, dataType, mean, minimum,
                  maximum, deviation);
}
int32_t tkr7300_taaModulation_Q(uint32_t session, double* modulation, double* positive, double* negative) {
    return result(session, MeasJobType::taa, &CTaaSeq::pairs, &PairRead::modulationQ, modulation, positive, negative);
}

int32_t tkr7300_measurePw(uint32_t session, int16_t seqType, int16_t averages) {
    return measure<CTaaSeq>({session, kDriveOn}, MeasJobType::pulseWidth, seqType, averages);
}
int32_t tkr7300_setupPw(uint32_t session, int16_t seqType, int16_t averages, int32_t* handle) {
    return setup<CTaaSeq>(session, handle, MeasJobType::pulseWidth, seqType, averages);
}
int32_t tkr7300_pw_Q(uint32_t session, double* width, double* first, double* second, double* asymmetry) {
    return result(session, MeasJobType::pulseWidth, &CTaaSeq::pairs, &PairRead::summaryQ, width, first, second,
                  asymmetry);
}
int32_t tkr7300_pwDataSize_Q(uint32_t session, int32_t* size) {
    return result(session, MeasJobType::pulseWidth, &CTaaSeq::pairs, &PairRead::dataSizeQ, size);
}
int32_t tkr7300_pwData_Q(uint32_t session, int16_t dataType, double* values) {
    return result(session, MeasJobType::pulseWidth, &CTaaSeq::pairs, &PairRead::dataQ, dataType, values);
}
int32_t tkr7300_pwStatistic_Q(uint32_t session, int16_t dataType, double* mean, double* minimum, double* maximum,
                              double* deviation) {
    return result(session, MeasJobType::pulseWidth, &CTaaSeq::pairs, &PairRead::statisticQ, dataType, mean, minimum,
                  maximum, deviation);
}
int32_t tkr7300_pwRawDataSize_Q(uint32_t session, int32_t* size) {
    return result(session, MeasJobType::pulseWidth, &CTaaSeq::pairs, &PairRead::rawDataSizeQ, size);
}
int32_t tkr7300_pwRawData_Q(uint32_t session, int16_t dataType, double* values) {
    return result(session, MeasJobType::pulseWidth, &CTaaSeq::pairs, &PairRead::rawDataQ, dataType, values);
}
int32_t tkr7300_pwRawStatistic_Q(uint32_t session, int16_t dataType, double* mean, double* minimum, double* maximum,
                                 double* deviation) {
    return result(session, MeasJobType::pulseWidth, &CTaaSeq::pairs, &PairRead::rawStatisticQ, dataType, mean, minimum,
                  maximum, deviation);
}

int32_t tkr7300_measureBaseline(uint32_t session, int16_t seqType, int16_t averages) {
    return measure<CTaaSeq>({session, kDriveOn}, MeasJobType::baseline, seqType, averages);
}
int32_t tkr7300_setupBaseline(uint32_t session, int16_t seqType, int16_t averages, int32_t* handle) {
    return setup<CTaaSeq>(session, handle, MeasJobType::baseline, seqType, averages);
}
int32_t tkr7300_baseline_Q(uint32_t session, double* baseline, double* first, double* second, double* difference) {
    return result(session, MeasJobType::baseline, &CTaaSeq::pairs, &PairRead::summaryQ, baseline, first, second,
                  difference);
}
int32_t tkr7300_baselineDataSize_Q(uint32_t session, int32_t* size) {
    return result(session, MeasJobType::baseline, &CTaaSeq::pairs, &PairRead::dataSizeQ, size);
}
int32_t tkr7300_baselineData_Q(uint32_t session, int16_t dataType, double* values) {
    return result(session, MeasJobType::baseline, &CTaaSeq::pairs, &PairRead::dataQ, dataType, values);
}
int32_t tkr7300_baselineStatistic_Q(uint32_t session, int16_t dataType, double* mean, double* minimum, double* maximum,
                                    double* deviation) {
    return result(session, MeasJobType::baseline, &CTaaSeq::pairs, &PairRead::statisticQ, dataType, mean, minimum,
                  maximum, deviation);
}
int32_t tkr7300_baselineHistogram_Q(uint32_t session, double* levels, int32_t* firstCounts, int32_t* secondCounts) {
    return result(session, MeasJobType::baseline, &CTaaSeq::pairs, &PairRead::histogramQ, levels, firstCounts,
                  secondCounts);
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

int32_t tkr7300_measureNarrowBandTaa(uint32_t session, int16_t seqType, int16_t averages) {
    return measure<CNarrowBandTaaSeq>({session, kDriveOn}, seqType, averages);
}
int32_t tkr7300_setupNarrowBandTaa(uint32_t session, int16_t seqType, int16_t averages, int32_t* handle) {
    return setup<CNarrowBandTaaSeq>(session, handle, seqType, averages);
}
int32_t tkr7300_narrowBandTaa_Q(uint32_t session, double* amplitude) {
    return result(session, MeasJobType::narrowBandTaa, &SeriesJob::meanQ, amplitude);
}
int32_t tkr7300_narrowBandTaaDataSize_Q(uint32_t session, int32_t* size) {
    return result(session, MeasJobType::narrowBandTaa, &SeriesJob::dataSizeQ, size);
}
int32_t tkr7300_narrowBandTaaData_Q(uint32_t session, double* values) {
    return result(session, MeasJobType::narrowBandTaa, &SeriesJob::dataQ, values);
}
int32_t tkr7300_narrowBandTaaStatistic_Q(uint32_t session, double* mean, double* minimum, double* maximum,
                                         double* deviation) {
    return result(session, MeasJobType::narrowBandTaa, &SeriesJob::statisticQ, mean, minimum, maximum, deviation);
}
int32_t tkr7300_narrowBandTaaRawDataSize_Q(uint32_t session, int32_t* size) {
    return result(session, MeasJobType::narrowBandTaa, &CNarrowBandTaaSeq::rawDataSizeQ, size);
}
int32_t tkr7300_narrowBandTaaRawData_Q(uint32_t session, double* times, double* amplitudes) {
    return result(session, MeasJobType::narrowBandTaa, &CNarrowBandTaaSeq::rawDataQ, times, amplitudes);
}
int32_t tkr7300_narrowBandTaaRawStatistic_Q(uint32_t session, double* mean, double* minimum, double* maximum,
                                            double* deviation) {
    return result(session, MeasJobType::narrowBandTaa, &CNarrowBandTaaSeq::rawStatisticQ, mean, minimum, maximum,
                  deviation);
}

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
