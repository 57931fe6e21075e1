#include "core/sequencer/user/lookup.h"

#include "platform/code_table.h"

#include <limits>

namespace core {
namespace {

constexpr const ErrorSource& kSource = kSequencerSource;

constexpr platform::CodeRow<TestModule> kModules[] = {
    {+instrument::kHeadInterface, TestModule::headPosition},
    {+instrument::kDataGenerator, TestModule::dataGenerator},
    {+instrument::kParametric, TestModule::parametric},
    {+instrument::kOscilloscope, TestModule::oscilloscope},
    {+instrument::kSpectrumAnalyser, TestModule::spectrumAnalyser},
    {+instrument::kNone, TestModule::gateOutput},
    {+instrument::kReadChannel, TestModule::readChannel},
    {+instrument::kOptionalAnalyser, TestModule::optSpectrumAnalyser},
};

constexpr platform::CodeRow<TestOption> kOptions[] = {
    {+option::kBerWithoutResults, TestOption::bitErrorRateDummy},
    {+option::kTaa, TestOption::taa},
    {+option::kPulseWidth, TestOption::pulseWidth},
    {+option::kBaseline, TestOption::baseline},
    {+option::kLevel, TestOption::level},
    {+option::kWaveform, TestOption::wave},
    {+option::kBer, TestOption::bitErrorRate},
    {+option::kChannelQuality, TestOption::channelQuality},
    {+option::kSpectrum, TestOption::spectrum},
};

constexpr platform::CodeRow<TestParameterType> kParameters[] = {
    {+parameter::kBitRate, TestParameterType::bitRate},
    {+parameter::kEraseCurrent, TestParameterType::eraseCurrent},
    {+parameter::kWriteCurrent, TestParameterType::writeCurrent},
    {+parameter::kSenseCurrent, TestParameterType::senseCurrent},
    {+parameter::kPrecompDelay1, TestParameterType::precompensation1},
    {+parameter::kPrecompDelay2, TestParameterType::precompensation2},
    {+parameter::kPrecompDelay3, TestParameterType::precompensation3},
    {+parameter::kTrackOffset, TestParameterType::headPosition},
    {+parameter::kPrecompDelay0, TestParameterType::precompensation0},
    {+parameter::kSenseVoltage, TestParameterType::senseVoltage},
    {+parameter::kSensePower, TestParameterType::sensePower},
};

template <typename Table>
auto translate(const Table& table, std::int16_t code) {
    const auto meaning = platform::lookUp(table, code);
    kSource.require(meaning.has_value());
    return *meaning;
}

template <typename Object>
Object& find(const SequencerContext& context, std::uint32_t handle, std::int32_t otherwise) {
    Object* object = context.environment.getObject<Object>(handle);
    if (!object) kSource.raise(otherwise);
    return *object;
}

} // namespace

CTestSequence& getTestSequence(const SequencerContext& context, std::uint32_t handle) {
    return find<CTestSequence>(context, handle, tkr7300_ERROR_INV_SEQ_HNDL);
}

CTestSegment& getTestSegment(const SequencerContext& context, std::uint32_t handle) {
    return find<CTestSegment>(context, handle, tkr7300_ERROR_INV_SEG_HNDL);
}

CTestPrimitive& getTestPrimitive(const SequencerContext& context, std::uint32_t handle) {
    return find<CTestPrimitive>(context, handle, tkr7300_ERROR_INV_BAS_HNDL);
}

const CTestSegmentList& getTestSegmentList(const SequencerContext& context, std::uint32_t id) {
    return find<CTestSegmentList>(context, id, tkr7300_ERROR_INV_SEG_ID);
}

const CTestPrimitiveList& getTestPrimitiveList(const SequencerContext& context, std::uint32_t id) {
    return find<CTestPrimitiveList>(context, id, tkr7300_ERROR_INV_BAS_ID);
}

const CTestSegment& segmentOf(const SequencerContext& context, const CTestSequence& sequence, std::uint32_t id) {
    const CTestSegmentList& node = getTestSegmentList(context, id);
    if (node.owner() != &sequence) kSource.raise(tkr7300_ERROR_INV_SEG_ID);
    return *node.member();
}

CTestModuleInfo& moduleInfoOf(SequencerContext& context, std::int16_t instrument) {
    return *context.environment.getTestModuleInfo(translate(kModules, instrument));
}

TestOption optionOf(std::int16_t code) { return translate(kOptions, code); }

TestParameterType parameterTypeOf(std::int16_t code) { return translate(kParameters, code); }

std::int16_t pointCount(std::int64_t points) {
    kSource.require(points <= std::numeric_limits<std::int16_t>::max());
    return static_cast<std::int16_t>(points);
}

UserGate UserGate::checked(std::int16_t mode, double delay, double aperture) {
    const UserGate result{enumerated<TestGateMode>(mode, gate::kDelayOnly), delay, aperture};
    if (mode != gate::kOff) kSource.require(delay >= 0);
    if (mode == gate::kFractions) kSource.require(delay < 1);
    if (mode == gate::kFractions || mode == gate::kTimes) kSource.require(aperture > 0);
    return result;
}

void UserGate::copyTo(std::int16_t* modeOut, double* delayOut, double* apertureOut) const {
    *modeOut = static_cast<std::int16_t>(mode);
    *delayOut = usesDelay() ? delay : kNotANumber;
    *apertureOut = usesAperture() ? aperture : kNotANumber;
}

} // namespace core
