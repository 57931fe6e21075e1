// Measurements on the simulated rig, from the resource name to the results: the loader finds the instrument and its
// driver, the module class does the rest.
#include "core/drivers/loader.h"
#include "core/module/dual_counter.h"
#include "core/module/filter_matrix.h"
#include "core/module/optional_analyser.h"
#include "core/module/parametric.h"
#include "core/module/spectrum_analyser.h"
#include "rig/signal/signal_model.h"
#include "tests/support/environment.h"

#include <gtest/gtest.h>

#include <vector>

using namespace core;

namespace {

constexpr char kRevision[] = "C.01.00.01";
constexpr int kRevisionLength = 7;

class Measurement : public testing::Test {
protected:
    RsrcType& load(const char* name) {
        std::int32_t status = 0;
        EXPECT_EQ(loadRsrc(1, &name, &status, records, &manager), 0) << name;
        return records[0];
    }
    ~Measurement() override {
        freeAllLibrary(records);
        if (manager) viClose(manager);
    }

    test::Environment environment;
    RsrcTable records;
    ViSession manager = VI_NULL;
};

TEST_F(Measurement, ParametricMeasuresTheTrack) {
    RsrcType& record = load("VXI0::4::INSTR");
    CParamModule module;
    module.paramInit(record, kRevisionLength, kRevision);
    module.paramSelftest(record);
    EXPECT_EQ(record.selfTestResult, 0);
    EXPECT_STRNE(record.serialNumber, "");
    double min, max;
    module.qryParamTaaRefMinMax(min, max);
    EXPECT_EQ(std::pair(min, max), std::pair(0.01, 0.8));

    CParamSegId segment;
    const std::int16_t measurements[] = {module.qryParamMeasType(ParamOptionType::taa),
                                         module.qryParamMeasType(ParamOptionType::pulseWidth)};
    const double range = 0.8, rate = 1e8;
    const std::int16_t period = 10;
    module.setParamSegMeasPar(&segment, 2, measurements);
    module.setParamSegRang(&segment, 1, &range);
    module.setParamSegBitRate(&segment, 1, &rate);
    module.setParamSegRepPer(&segment, 1, &period);
    module.setParamSegTrigDel(&segment, 0, nullptr);
    module.setParamSegAper(&segment, 0, nullptr);

    CTestSeqId sequence;
    const std::int16_t points = 2;
    module.setParamSeq(&sequence, 1, &points, &segment.measPar.driverId, &segment.bitRate.driverId,
                       &segment.repPer.driverId, &segment.aper.driverId, &segment.trigDel.driverId,
                       &segment.range.driverId);
    module.paramInitImm(&sequence);
    module.paramWai(&sequence);
    double positive[2], negative[2];
    EXPECT_EQ(module.fetchParamResult(positive, negative), 0);
    double amplitude = rig::signalModel().readAmplitudeVolts();
    EXPECT_NEAR(positive[0] + negative[0], amplitude, 0.01 * amplitude);
    EXPECT_GT(positive[1], 0);
    EXPECT_LT(positive[1], 1e-7);

    // The sequence still plays the old range, and that is no reason not to go back to the default.
    module.setParamSegRang(&segment, 0, nullptr);
    EXPECT_THROW(module.delParamSegMeasPar(&segment), CTestErrorInfo);
    module.delParamSeq(&sequence);
    module.delParamSegMeasPar(&segment);
    module.paramClose(record);
    EXPECT_FALSE(module.checkParamMod());
}

TEST_F(Measurement, FilterMatrixKeepsItsFilterAndGain) {
    RsrcType& record = load("VXI0::2::INSTR");
    CFMatModule module;
    module.fMatInit(record, kRevisionLength, kRevision);
    module.setFMatFilterSelect(1);
    EXPECT_EQ(module.qryFMatFilterSelect(), 1);
    EXPECT_THROW(module.setFMatFilterSelect(9), CTestErrorInfo);
    EXPECT_EQ(module.qryFMatFilterSelect(), 1);
    std::int16_t kind, order, gain;
    double low, high;
    char name[256] = "", text[256] = "";
    module.qryFMatFilterInformation(1, &kind, &order, &gain, &low, &high, name, text);
    EXPECT_STRNE(name, "");
    module.fMatClose(record);
}

TEST_F(Measurement, DualCounterCountsPulses) {
    RsrcType& record = load("VXI0::6::INSTR");
    CDualCounModule module;
    module.dualCounInit(record, kRevisionLength, kRevision);
    module.dualCounInitComptr(1, ModuleComptrHystLevelType{1}, 1e-6, 1e-3, 0.1, -0.1);
    std::int32_t positive = -1, negative = -1;
    EXPECT_EQ(module.fetchDualCounResult(&positive, &negative), 0);
    EXPECT_GT(positive, 0);
    EXPECT_GT(negative, 0);

    // The driver refuses thresholds that differ too much.
    EXPECT_THROW(module.setDualCounThr(0.8, -0.05), CTestErrorInfo);
    double thresholds[2];
    module.qryDualCounThr(&thresholds[0], &thresholds[1]);
    EXPECT_EQ(thresholds[0], 0.1);
    module.dualCounClose(record);
}

/// Both analysers, through functions that differ in their names only.
template <typename Module>
void measureLevelAndSpectrum(Module& module, void (Module::*start)(CTestSeqId*), void (Module::*wait)(CTestSeqId*),
                             std::int32_t (Module::*levels)(double*),
                             std::int32_t (Module::*wave)(std::int16_t*, double*, double*)) {
    CTestSeqId sequence;
    sequence.pointCount = 3;
    (module.*start)(&sequence);
    (module.*wait)(&sequence);
    std::vector<double> level(3, 99);
    EXPECT_EQ((module.*levels)(level.data()), 0);
    for (double decibels : level)
        EXPECT_LT(decibels, 30);

    sequence.spectrum = 1;
    (module.*start)(&sequence);
    (module.*wait)(&sequence);
    std::vector<double> frequencies(801), spectrum(801);
    std::int16_t points = 0;
    EXPECT_EQ((module.*wave)(&points, frequencies.data(), spectrum.data()), 0);
    ASSERT_GT(points, 1);
    EXPECT_LT(frequencies[0], frequencies[points - 1]);
}

TEST_F(Measurement, SpectrumAnalyserMeasuresLevelAndSpectrum) {
    RsrcType& record = load("GPIB0::18::INSTR");
    CSaModule module;
    module.saInit(record, kRevisionLength, kRevision);
    EXPECT_FALSE(module.qrySaLevelWaveSupport()); // the GPIB kind
    measureLevelAndSpectrum(module, &CSaModule::saInitImm, &CSaModule::saWai, &CSaModule::fetchSaResult,
                            &CSaModule::fetchSaSpecWave);
    module.saClose(record);
}

TEST_F(Measurement, OptionalSpectrumAnalyserMeasuresLevelAndSpectrum) {
    RsrcType& record = load("GPIB0::19::INSTR");
    COptSaModule module;
    module.optSaInit(record, kRevisionLength, kRevision);
    measureLevelAndSpectrum(module, &COptSaModule::optSaInitImm, &COptSaModule::optSaWai,
                            &COptSaModule::fetchOptSaResult, &COptSaModule::fetchOptSaSpecWave);
    module.optSaClose(record);
}

} // namespace
