// What a sequence answers about its last run. A module delivers the points of the whole sequence in one list; these
// functions find those of one primitive in it, and take the gain of the read path out of their amplitudes.
#include "core/sequence/base/errors.h"
#include "core/sequence/results/buffers.h"
#include "core/sequence/sequence.h"
#include "core/sequence/status_merge.h"

#include <algorithm>
#include <cmath>

namespace core {
namespace {

constexpr int kWholeGate = -1;              // in place of a sub-segment
constexpr double kReferenceFrequency = 5e7; // at which the amplifier's gain holds

/// How a value follows the gain of the read path.
enum class Unit { other, volts, decibels };

double atHead(double value, Unit unit, double gain) {
    if (unit == Unit::volts) return value * (1 / gain);
    return unit == Unit::decibels ? value - 20 * std::log10(gain) : value;
}

Unit unitOfPoints(const CTestModule& reader) {
    switch (reader.qryModule()->qryTestModule()) {
    case TestModule::parametric:
        return reader.option() == TestOption::pulseWidth ? Unit::other : Unit::volts;
    case TestModule::spectrumAnalyser:
    case TestModule::optSpectrumAnalyser:
        return Unit::decibels;
    default:
        return Unit::other;
    }
}

Unit unitOfColumn(Waveform wave, int column) {
    switch (wave) {
    case Waveform::amplitude:
    case Waveform::oscilloscope:
        return Unit::volts;
    case Waveform::baseline:
        return column == 0 ? Unit::volts : Unit::other;
    case Waveform::spectrum:
    case Waveform::level:
    case Waveform::optionalSpectrum:
        return column == 1 ? Unit::decibels : Unit::other;
    default:
        return Unit::other;
    }
}

Waveform waveformOf(TestModule module, TestOption option) {
    struct Row {
        TestModule module;
        TestOption option;
        Waveform wave;
    };
    constexpr Row kRows[] = {
        {TestModule::parametric, TestOption::taa, Waveform::amplitude},
        {TestModule::parametric, TestOption::noiseTaa, Waveform::amplitude},
        {TestModule::parametric, TestOption::pulseWidth, Waveform::pulseWidth},
        {TestModule::parametric, TestOption::baseline, Waveform::baseline},
        {TestModule::parametric, TestOption::noiseBaseline, Waveform::baseline},
        {TestModule::oscilloscope, TestOption::any, Waveform::oscilloscope},
        {TestModule::spectrumAnalyser, TestOption::spectrum, Waveform::spectrum},
        {TestModule::spectrumAnalyser, TestOption::level, Waveform::level},
        {TestModule::optSpectrumAnalyser, TestOption::any, Waveform::optionalSpectrum},
        {TestModule::readChannel, TestOption::bitErrorRateOrQuality, Waveform::sectors},
    };
    for (const Row& row : kRows)
        if (row.module == module && matches(row.option, option)) return row.wave;
    kTestSource.raise(tkr7300_ERROR_INV_PARAMETER);
}

/// Of the signal at each point at which a module of a primitive reads in a segment, loop after loop.
std::vector<double> frequenciesOf(const CTestSegment& segment, const CTestPrimitive& primitive,
                                  const CTestModule& reader, int sectors) {
    constexpr TestParameterType kBitRate = TestParameterType::bitRate;
    std::vector<double> frequencies;
    for (double base : segment.qryTestParameterList(kBitRate))
        for (double rate : primitive.qryTestParameterList(kBitRate, sectors, TestOperation::read, nullptr, base))
            frequencies.push_back(reader.pattern()->frequencyAt(rate));
    return frequencies;
}

const ResultBuffer& filled(const ResultBuffer& buffer) {
    if (buffer.empty()) kTestSource.raise(tkr7300_ERROR_DATA_CORRUPT);
    return buffer;
}

[[noreturn]] void raiseNoMeasurement() { kTestSource.raise(tkr7300_ERROR_INV_BAS_ID, "No Measurement."); }

} // namespace

// Fetching

void CTestSequence::fetchResult() {
    fetchPoints(TestModule::spectrumAnalyser);
    fetchPoints(TestModule::parametric);
    fetchSubsegments();
    fetchPoints(TestModule::readChannel);
    fetchPoints(TestModule::optSpectrumAnalyser);
}

void CTestSequence::fetchPoints(TestModule module) {
    SequenceResults& results = *results_;
    ResultBuffer& buffer = results.points[module];
    int count = 0;
    auto tookPart = [&](ModuleSeqTypeList kind) { return (count = ids_[kind].pointCount) > 0; };
    if (module == TestModule::parametric && tookPart(ModuleSeqTypeList::parametric))
        buffer = results.fetchResultParam(count);
    if (module == TestModule::spectrumAnalyser && tookPart(ModuleSeqTypeList::spectrumAnalyser) && !spectrum_)
        buffer = results.fetchResultSa(count);
    if (module == TestModule::optSpectrumAnalyser && tookPart(ModuleSeqTypeList::optSpectrumAnalyser) && !optSpectrum_)
        buffer = results.fetchResultOptSa(count);
    if (module == TestModule::readChannel && tookPart(ModuleSeqTypeList::readChannel) && measuresErrorsOrQuality())
        buffer = results.fetchResultBert();
}

void CTestSequence::fetchSubsegments() {
    const int count = ids_[ModuleSeqTypeList::parametric].pointCount;
    for (int k = 0; count > 0 && k < std::ssize(configuration_.subsegments()); ++k)
        results_->subsegments[k] = results_->fetchResultParamSubseg(k, count);
}

bool CTestSequence::measuresErrorsOrQuality() const {
    return qryBertOperNum(BertOperType::readErrors) + qryBertOperNum(BertOperType::readQuality) > 0;
}

void CTestSequence::requireExecutionEnded() const {
    if (!executionEnded_) kTestSource.raise(tkr7300_ERROR_DATA_CORRUPT);
}

// Results of points

/// What was fetched stays readable after other sequences ran; what was not is lost then.
const ResultBuffer& CTestSequence::checkTestResult(TestModule module, int subsegment) {
    using enum TestModule;
    kTestSource.require(module == parametric || module == spectrumAnalyser || module == optSpectrumAnalyser ||
                        module == readChannel);
    const bool ofSubsegment = module == parametric && subsegment != kWholeGate;
    const ResultBuffer& buffer = ofSubsegment ? results_->subsegments[subsegment] : results_->points[module];
    if (buffer.empty() && !fetchAfterRun_) {
        requireExecutionEnded();
        ofSubsegment ? fetchSubsegments() : fetchPoints(module);
    }
    return filled(buffer);
}

/// Null if the primitive does not read so.
const CTestModule* CTestSequence::findReader(const CTestSegmentList* segment, const CTestPrimitiveList* primitive,
                                             const CTestModuleInfo* info, TestOption option) const {
    if (!segment || segment->owner() != this) kTestSource.raise(tkr7300_ERROR_INV_SEG_ID);
    if (!primitive || primitive->owner() != segment->member()) kTestSource.raise(tkr7300_ERROR_INV_BAS_ID);
    const CTestModule* reader = primitive->member()->searchTestModule(TestOperation::read, info);
    if (!reader || !matches(option, reader->option())) return nullptr;
    if (reader->option() == TestOption::bitErrorRateDummy) kTestSource.raise(tkr7300_ERROR_DATA_CORRUPT);
    return reader;
}

void CTestSequence::qryTestResultListLen(const CTestSegmentList* segment, const CTestPrimitiveList* primitive,
                                         const CTestModuleInfo* info, TestOption option, const CTestModule*& module,
                                         int& loops, int& points, int& length) {
    module = nullptr;
    loops = points = length = 0;
    module = findReader(segment, primitive, info, option);
    if (!module) return;
    length = checkTestResult(module->qryModule()->qryTestModule(), kWholeGate).length;
    loops = segment->member()->qryNumOfLoop();
    points = primitive->member()->pointsFor(sectors_);
}

std::int32_t CTestSequence::qryTestResultList(const CTestSegmentList* segment, const CTestPrimitiveList* primitive,
                                              const CTestModuleInfo* info, TestOption option, double* values) {
    return qryResultList(segment, primitive, findReader(segment, primitive, info, option), kWholeGate, values, nullptr);
}

std::int32_t CTestSequence::qrySubsegResultList(const CTestSegmentList* segment, const CTestPrimitiveList* primitive,
                                                const CTestModuleInfo* info, TestOption option, std::int16_t subsegment,
                                                double* values) {
    const CTestModule* reader = findReader(segment, primitive, info, option);
    kTestSource.require(0 <= subsegment && subsegment < kMaxSubsegments);
    return qryResultList(segment, primitive, reader, subsegment, values, nullptr);
}

std::int32_t CTestSequence::qryTestMeasStatList(const CTestSegmentList* segment, const CTestPrimitiveList* primitive,
                                                const CTestModuleInfo* info, TestOption option,
                                                std::int32_t* statuses) {
    const CTestModule* reader = findReader(segment, primitive, info, option);
    return qryResultList(segment, primitive, reader, kWholeGate, nullptr, statuses);
}

std::int32_t CTestSequence::qryResultList(const CTestSegmentList* segmentNode, const CTestPrimitiveList* primitive,
                                          const CTestModule* reader, int subsegment, double* values,
                                          std::int32_t* statuses) {
    if (!reader) raiseNoMeasurement();
    const CTestModuleInfo* info = reader->qryModule();
    const ResultBuffer& buffer = checkTestResult(info->qryTestModule(), subsegment);

    const CTestSegment& segment = *segmentNode->member();
    const int loops = segment.qryNumOfLoop();
    if (loops < 1) return 0;
    const int points = primitive->member()->pointsFor(sectors_);
    const int perLoop = segment.qryLoopListLen(sectors_, TestOperation::read, info);
    const int first = qryTestListLen(TestOperation::read, info, segmentNode) +
                      segment.qryLoopListLen(sectors_, TestOperation::read, info, primitive);
    if (first + (loops - 1) * perLoop + points > buffer.count) kTestSource.raise(tkr7300_ERROR_DATA_CORRUPT);

    const Unit unit = values ? unitOfPoints(*reader) : Unit::other;
    const std::vector<double> frequencies = frequenciesOf(segment, *primitive->member(), *reader, sectors_);
    std::int32_t merged = 0;
    for (int point = 0; point < loops * points; ++point) {
        const double gain = unit == Unit::other ? 1.0 : readPathGain(frequencies[point]);
        const int start = (first + point / points * perLoop + point % points) * buffer.length;
        for (int i = start; i < start + buffer.length; ++i) {
            if (values) *values++ = atHead(buffer.values[i], unit, gain);
            if (statuses) *statuses++ = buffer.statuses[i];
            accumlateStatus(merged, buffer.statuses[i]);
        }
    }
    return merged;
}

/// It can be switched, and follows other settings, while the results of a run stay.
void CTestSequence::keepCalibration() {
    calibrationAtExec_.clear();
    const double reference = system().qryCalData(kReferenceFrequency);
    for (const CTestSegment* segment : segments_.members()) {
        if (segment->qryNumOfLoop() < 1) continue;
        for (const CTestPrimitive* primitive : segment->qryTestPrimitiveList())
            for (const CTestModule* module : primitive->qryTestModuleList())
                if (module->qryTestOperation() == TestOperation::read)
                    for (double frequency : frequenciesOf(*segment, *primitive, *module, sectors_))
                        calibrationAtExec_[frequency] = system().qryCalData(frequency) - reference;
    }
}

double CTestSequence::readPathGain(double frequency) const {
    const auto decibels = calibrationAtExec_.find(frequency);
    if (decibels == calibrationAtExec_.end()) kTestSource.raise(tkr7300_ERROR_DATA_CORRUPT);
    return std::pow(10.0, decibels->second * 0.05) * ampGainAtExec_;
}

// Waveforms

const ResultBuffer& CTestSequence::checkTestResultWave(TestModule module, TestOption option) {
    requireExecutionEnded();
    const Waveform wave = waveformOf(module, option);
    if (wave == Waveform::level && !system().qryLevelWaveSupport()) kTestSource.raise(tkr7300_ERROR_NSUP_FUNC);
    ResultBuffer& buffer = results_->waves[wave];
    if (buffer.empty()) buffer = results_->fetchWave(wave);
    return filled(buffer);
}

void CTestSequence::qryTestResultWaveLen(const CTestSegmentList*, const CTestPrimitiveList* primitive,
                                         const CTestModuleInfo* info, TestOption option, int& count, int& length) {
    count = length = 0;
    const CTestModule* reader = primitive->member()->searchTestModule(TestOperation::read, info);
    if (!reader) return;
    const ResultBuffer& buffer = checkTestResultWave(reader->qryModule()->qryTestModule(), option);
    count = buffer.count;
    length = buffer.length;
}

std::int32_t CTestSequence::qryTestResultWave(const CTestSegmentList* segment, const CTestPrimitiveList* primitive,
                                              const CTestModuleInfo* info, TestOption option, double* values) {
    const CTestModule* reader = primitive->member()->searchTestModule(TestOperation::read, info);
    if (!reader) raiseNoMeasurement();
    const TestModule module = reader->qryModule()->qryTestModule();
    const ResultBuffer& buffer = checkTestResultWave(module, option);

    const std::vector<double> frequencies = frequenciesOf(*segment->member(), *primitive->member(), *reader, sectors_);
    const double gain = readPathGain(module == TestModule::oscilloscope ? frequencies.front() : frequencies.back());
    const Waveform wave = waveformOf(module, option);
    for (int i = 0; i < buffer.count * buffer.length; ++i)
        values[i] = atHead(buffer.values[i], unitOfColumn(wave, i % buffer.length), gain);
    return buffer.status;
}

// Raw records of the read channel

void CTestSequence::checkTestResultRawBert() const {
    requireExecutionEnded();
    if (!measuresErrorsOrQuality()) kTestSource.raise(tkr7300_ERROR_INV_SEQ_HNDL, "No Measurement.");
}

void CTestSequence::qryTestResultRawBertErrLen(int& count) {
    checkTestResultRawBert();
    count = system().qryRawPoinBert();
}

std::int32_t CTestSequence::qryTestResultRawBertErr(std::int32_t* first, std::int32_t* second, std::int32_t* third,
                                                    std::int32_t* fourth) {
    checkTestResultRawBert();
    return system().fetchRawBertErrCoun(first, second, third, fourth);
}

void CTestSequence::qryTestResultRawBertSectErrLen(int sector, int& count) {
    checkTestResultRawBert();
    count = system().qryRawPoinBertSect(sector);
}

std::int32_t CTestSequence::qryTestResultRawBertSectErr(int sector, std::int32_t* first, std::int32_t* second,
                                                        std::int32_t* third) {
    int count = 0;
    qryTestResultRawBertSectErrLen(sector, count);
    const SectorRecords& records = results_->fetchRawBertSectErr(sector, count);
    std::ranges::copy(records.fields[0], first);
    std::ranges::copy(records.fields[1], second);
    std::ranges::copy(records.fields[2], third);
    return records.status;
}

void CTestSequence::qryTestResultRawBertUserDataLen(int sector, int& count) {
    checkTestResultRawBert();
    kTestSource.require(0 <= sector && sector < system().qryBertSectCoun());
    count = system().qryBertSectDataLeng();
}

std::int32_t CTestSequence::qryTestResultRawBertUserData(int sector, std::int32_t* data) {
    int count = 0;
    qryTestResultRawBertUserDataLen(sector, count);
    const SectorRecords& records = results_->fetchRawBertUserData(sector, count);
    std::ranges::copy(records.fields[0], data);
    return records.status;
}

std::int32_t CTestSequence::qryTestResultBertErrLengHist(std::int32_t* histogram) {
    checkTestResultRawBert();
    const CTestModuleInfo* readChannel = infoOf(TestModule::readChannel);
    const CTestPrimitiveList* last = nullptr;
    findLastRead(readChannel, last);
    if (!last || last->member()->searchTestModule(readChannel)->option() == TestOption::bitErrorRateDummy)
        kTestSource.raise(tkr7300_ERROR_DATA_CORRUPT);
    return system().fetchBertErrLengHist(histogram);
}

} // namespace core
