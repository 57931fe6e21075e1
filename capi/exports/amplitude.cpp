#include "tkr7300/amplitude.h"

#include "capi/call.h"
#include "capi/meas/jobs/amplitude.h"
#include "capi/meas/jobs/overwrite.h"
#include "capi/meas/jobs/pattern_comparison.h"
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

int32_t tkr7300_measureOverwrite(uint32_t session, int16_t averages) {
    return measure<COverwriteSeq>({session, kDriveOn}, averages);
}
int32_t tkr7300_setupOverwrite(uint32_t session, int16_t averages, int32_t* handle) {
    return setup<COverwriteSeq>(session, handle, averages);
}
int32_t tkr7300_overwrite_Q(uint32_t session, double* decibels) {
    return result(session, MeasJobType::overwrite, &SeriesJob::meanQ, decibels);
}
int32_t tkr7300_overwriteDataSize_Q(uint32_t session, int32_t* size) {
    return result(session, MeasJobType::overwrite, &SeriesJob::dataSizeQ, size);
}
int32_t tkr7300_overwriteData_Q(uint32_t session, double* values) {
    return result(session, MeasJobType::overwrite, &SeriesJob::dataQ, values);
}
int32_t tkr7300_overwriteStatistic_Q(uint32_t session, double* mean, double* minimum, double* maximum,
                                     double* deviation) {
    return result(session, MeasJobType::overwrite, &SeriesJob::statisticQ, mean, minimum, maximum, deviation);
}

int32_t tkr7300_measureSectoredOverwrite(uint32_t session, int16_t sectors, int16_t gapSectors, int16_t averages) {
    return measure<CSectoredOverwriteSeq>({session, kDriveOn}, sectors, gapSectors, averages);
}
int32_t tkr7300_setupSectoredOverwrite(uint32_t session, int16_t sectors, int16_t gapSectors, int16_t averages,
                                       int32_t* handle) {
    return setup<CSectoredOverwriteSeq>(session, handle, sectors, gapSectors, averages);
}
int32_t tkr7300_sectoredOverwrite_Q(uint32_t session, double* decibels) {
    return result(session, MeasJobType::sectoredOverwrite, &SeriesJob::meanQ, decibels);
}
int32_t tkr7300_sectoredOverwriteDataSize_Q(uint32_t session, int32_t* size) {
    return result(session, MeasJobType::sectoredOverwrite, &SeriesJob::dataSizeQ, size);
}
int32_t tkr7300_sectoredOverwriteData_Q(uint32_t session, double* values) {
    return result(session, MeasJobType::sectoredOverwrite, &SeriesJob::dataQ, values);
}
int32_t tkr7300_sectoredOverwriteStatistic_Q(uint32_t session, double* mean, double* minimum, double* maximum,
                                             double* deviation) {
    return result(session, MeasJobType::sectoredOverwrite, &SeriesJob::statisticQ, mean, minimum, maximum, deviation);
}
int32_t tkr7300_sectoredOverwriteRawDataSize_Q(uint32_t session, int32_t* size) {
    return result(session, MeasJobType::sectoredOverwrite, &CSectoredOverwriteSeq::rawDataSizeQ, size);
}
int32_t tkr7300_sectoredOverwriteReferenceRawData_Q(uint32_t session, double* levels) {
    return result(session, MeasJobType::sectoredOverwrite, &CSectoredOverwriteSeq::referenceRawDataQ, levels);
}
int32_t tkr7300_sectoredOverwriteResidualRawData_Q(uint32_t session, int16_t revolution, double* levels) {
    return result(session, MeasJobType::sectoredOverwrite, &CSectoredOverwriteSeq::residualRawDataQ, revolution,
                  levels);
}

int32_t tkr7300_measureNlts5th(uint32_t session, int16_t averages) {
    return measure<CNlts5thSeq>({session, kDriveOn}, averages);
}
int32_t tkr7300_setupNlts5th(uint32_t session, int16_t averages, int32_t* handle) {
    return setup<CNlts5thSeq>(session, handle, averages);
}
int32_t tkr7300_nlts5th_Q(uint32_t session, double* shift) {
    return result(session, MeasJobType::nlts5th, &SeriesJob::meanQ, shift);
}
int32_t tkr7300_nlts5thDataSize_Q(uint32_t session, int32_t* size) {
    return result(session, MeasJobType::nlts5th, &SeriesJob::dataSizeQ, size);
}
int32_t tkr7300_nlts5thData_Q(uint32_t session, double* values) {
    return result(session, MeasJobType::nlts5th, &SeriesJob::dataQ, values);
}
int32_t tkr7300_nlts5thStatistic_Q(uint32_t session, double* mean, double* minimum, double* maximum,
                                   double* deviation) {
    return result(session, MeasJobType::nlts5th, &SeriesJob::statisticQ, mean, minimum, maximum, deviation);
}

int32_t tkr7300_measurePartialErasure(uint32_t session, int16_t averages) {
    return measure<CPartialErasureSeq>({session, kDriveOn}, averages);
}
int32_t tkr7300_setupPartialErasure(uint32_t session, int16_t averages, int32_t* handle) {
    return setup<CPartialErasureSeq>(session, handle, averages);
}
int32_t tkr7300_partialErasure_Q(uint32_t session, double* erasure) {
    return result(session, MeasJobType::partialErasure, &SeriesJob::meanQ, erasure);
}
int32_t tkr7300_partialErasureDataSize_Q(uint32_t session, int32_t* size) {
    return result(session, MeasJobType::partialErasure, &SeriesJob::dataSizeQ, size);
}
int32_t tkr7300_partialErasureData_Q(uint32_t session, double* values) {
    return result(session, MeasJobType::partialErasure, &SeriesJob::dataQ, values);
}
int32_t tkr7300_partialErasureStatistic_Q(uint32_t session, double* mean, double* minimum, double* maximum,
                                          double* deviation) {
    return result(session, MeasJobType::partialErasure, &SeriesJob::statisticQ, mean, minimum, maximum, deviation);
}

int32_t tkr7300_measureResolution(uint32_t session, int16_t averages) {
    return measure<CResolutionSeq>({session, kDriveOn}, averages);
}
int32_t tkr7300_setupResolution(uint32_t session, int16_t averages, int32_t* handle) {
    return setup<CResolutionSeq>(session, handle, averages);
}
int32_t tkr7300_resolution_Q(uint32_t session, double* resolution) {
    return result(session, MeasJobType::resolution, &SeriesJob::meanQ, resolution);
}
int32_t tkr7300_resolutionDataSize_Q(uint32_t session, int32_t* size) {
    return result(session, MeasJobType::resolution, &SeriesJob::dataSizeQ, size);
}
int32_t tkr7300_resolutionData_Q(uint32_t session, double* values) {
    return result(session, MeasJobType::resolution, &SeriesJob::dataQ, values);
}
int32_t tkr7300_resolutionStatistic_Q(uint32_t session, double* mean, double* minimum, double* maximum,
                                      double* deviation) {
    return result(session, MeasJobType::resolution, &SeriesJob::statisticQ, mean, minimum, maximum, deviation);
}

int32_t tkr7300_measureParametric(uint32_t session, int16_t averages) {
    return measure<CParametricSeq>({session, kDriveOn}, averages);
}
int32_t tkr7300_setupParametric(uint32_t session, int16_t averages, int32_t* handle) {
    return setup<CParametricSeq>(session, handle, averages);
}
int32_t tkr7300_parametric_Q(uint32_t session, double* hfTaa, double* lfTaa, double* isolatedPulseTaa, double* width,
                             void* /*unused*/, double* ratio) {
    if (ratio) *ratio = kNotANumber;
    return result(session, MeasJobType::parametric, &CParametricSeq::summaryQ, hfTaa, lfTaa, isolatedPulseTaa, width,
                  ratio);
}
int32_t tkr7300_parametricHfTaa_Q(uint32_t session, double* taa, double* first, double* second, double* asymmetry) {
    return result(session, MeasJobType::parametric, &CParametricSeq::hf, &PairRead::summaryQ, taa, first, second,
                  asymmetry);
}
int32_t tkr7300_parametricHfTaaDataSize_Q(uint32_t session, int32_t* size) {
    return result(session, MeasJobType::parametric, &CParametricSeq::hf, &PairRead::dataSizeQ, size);
}
int32_t tkr7300_parametricHfTaaData_Q(uint32_t session, int16_t dataType, double* values) {
    return result(session, MeasJobType::parametric, &CParametricSeq::hf, &PairRead::dataQ, dataType, values);
}
int32_t tkr7300_parametricHfTaaStatistic_Q(uint32_t session, int16_t dataType, double* mean, double* minimum,
                                           double* maximum, double* deviation) {
    return result(session, MeasJobType::parametric, &CParametricSeq::hf, &PairRead::statisticQ, dataType, mean, minimum,
                  maximum, deviation);
}
int32_t tkr7300_parametricLfTaa_Q(uint32_t session, double* taa, double* first, double* second, double* asymmetry) {
    return result(session, MeasJobType::parametric, &CParametricSeq::lf, &PairRead::summaryQ, taa, first, second,
                  asymmetry);
}
int32_t tkr7300_parametricLfTaaDataSize_Q(uint32_t session, int32_t* size) {
    return result(session, MeasJobType::parametric, &CParametricSeq::lf, &PairRead::dataSizeQ, size);
}
int32_t tkr7300_parametricLfTaaData_Q(uint32_t session, int16_t dataType, double* values) {
    return result(session, MeasJobType::parametric, &CParametricSeq::lf, &PairRead::dataQ, dataType, values);
}
int32_t tkr7300_parametricLfTaaStatistic_Q(uint32_t session, int16_t dataType, double* mean, double* minimum,
                                           double* maximum, double* deviation) {
    return result(session, MeasJobType::parametric, &CParametricSeq::lf, &PairRead::statisticQ, dataType, mean, minimum,
                  maximum, deviation);
}
int32_t tkr7300_parametricIsolatedPulseTaa_Q(uint32_t session, double* taa, double* first, double* second,
                                             double* asymmetry) {
    return result(session, MeasJobType::parametric, &CParametricSeq::isolatedPulse, &PairRead::summaryQ, taa, first,
                  second, asymmetry);
}
int32_t tkr7300_parametricIsolatedPulseTaaDataSize_Q(uint32_t session, int32_t* size) {
    return result(session, MeasJobType::parametric, &CParametricSeq::isolatedPulse, &PairRead::dataSizeQ, size);
}
int32_t tkr7300_parametricIsolatedPulseTaaData_Q(uint32_t session, int16_t dataType, double* values) {
    return result(session, MeasJobType::parametric, &CParametricSeq::isolatedPulse, &PairRead::dataQ, dataType, values);
}
int32_t tkr7300_parametricIsolatedPulseTaaStatistic_Q(uint32_t session, int16_t dataType, double* mean, double* minimum,
                                                      double* maximum, double* deviation) {
    return result(session, MeasJobType::parametric, &CParametricSeq::isolatedPulse, &PairRead::statisticQ, dataType,
                  mean, minimum, maximum, deviation);
}
int32_t tkr7300_parametricPw_Q(uint32_t session, double* width, double* first, double* second, double* asymmetry) {
    return result(session, MeasJobType::parametric, &CParametricSeq::pulseWidth, &PairRead::summaryQ, width, first,
                  second, asymmetry);
}
int32_t tkr7300_parametricPwDataSize_Q(uint32_t session, int32_t* size) {
    return result(session, MeasJobType::parametric, &CParametricSeq::pulseWidth, &PairRead::dataSizeQ, size);
}
int32_t tkr7300_parametricPwData_Q(uint32_t session, int16_t dataType, double* values) {
    return result(session, MeasJobType::parametric, &CParametricSeq::pulseWidth, &PairRead::dataQ, dataType, values);
}
int32_t tkr7300_parametricPwStatistic_Q(uint32_t session, int16_t dataType, double* mean, double* minimum,
                                        double* maximum, double* deviation) {
    return result(session, MeasJobType::parametric, &CParametricSeq::pulseWidth, &PairRead::statisticQ, dataType, mean,
                  minimum, maximum, deviation);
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

int32_t tkr7300_measureAbsolutePolarity(uint32_t session, int16_t averages) {
    return measure<CAbsolutePolaritySeq>({session, kDriveOn}, averages);
}
int32_t tkr7300_setupAbsolutePolarity(uint32_t session, int16_t averages, int32_t* handle) {
    return setup<CAbsolutePolaritySeq>(session, handle, averages);
}
int32_t tkr7300_absolutePolarity_Q(uint32_t session, double* polarity, double* isolatedPulseTaa) {
    return result(session, MeasJobType::absolutePolarity, &CAbsolutePolaritySeq::polarityQ, polarity, isolatedPulseTaa);
}
int32_t tkr7300_absolutePolarityIsolatedPulseTaa_Q(uint32_t session, double* taa, double* first, double* second,
                                                   double* asymmetry) {
    return result(session, MeasJobType::absolutePolarity, &CAbsolutePolaritySeq::isolatedPulse, &PairRead::summaryQ,
                  taa, first, second, asymmetry);
}
int32_t tkr7300_absolutePolarityIsolatedPulseTaaDataSize_Q(uint32_t session, int32_t* size) {
    return result(session, MeasJobType::absolutePolarity, &CAbsolutePolaritySeq::isolatedPulse, &PairRead::dataSizeQ,
                  size);
}
int32_t tkr7300_absolutePolarityIsolatedPulseTaaData_Q(uint32_t session, int16_t dataType, double* values) {
    return result(session, MeasJobType::absolutePolarity, &CAbsolutePolaritySeq::isolatedPulse, &PairRead::dataQ,
                  dataType, values);
}
int32_t tkr7300_absolutePolarityIsolatedPulseTaaStatistic_Q(uint32_t session, int16_t dataType, double* mean,
                                                            double* minimum, double* maximum, double* deviation) {
    return result(session, MeasJobType::absolutePolarity, &CAbsolutePolaritySeq::isolatedPulse, &PairRead::statisticQ,
                  dataType, mean, minimum, maximum, deviation);
}
int32_t tkr7300_absolutePolarityTribitTaa_Q(uint32_t session, double* taa, double* first, double* second,
                                            double* asymmetry) {
    return result(session, MeasJobType::absolutePolarity, &CAbsolutePolaritySeq::tribit, &PairRead::summaryQ, taa,
                  first, second, asymmetry);
}
int32_t tkr7300_absolutePolarityTribitTaaDataSize_Q(uint32_t session, int32_t* size) {
    return result(session, MeasJobType::absolutePolarity, &CAbsolutePolaritySeq::tribit, &PairRead::dataSizeQ, size);
}
int32_t tkr7300_absolutePolarityTribitTaaData_Q(uint32_t session, int16_t dataType, double* values) {
    return result(session, MeasJobType::absolutePolarity, &CAbsolutePolaritySeq::tribit, &PairRead::dataQ, dataType,
                  values);
}
int32_t tkr7300_absolutePolarityTribitTaaStatistic_Q(uint32_t session, int16_t dataType, double* mean, double* minimum,
                                                     double* maximum, double* deviation) {
    return result(session, MeasJobType::absolutePolarity, &CAbsolutePolaritySeq::tribit, &PairRead::statisticQ,
                  dataType, mean, minimum, maximum, deviation);
}
