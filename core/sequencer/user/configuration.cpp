#include "core/sequencer/user/configuration.h"

#include "core/sequencer/user/lookup.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <variant>

namespace core {
namespace {

constexpr const ErrorSource& kSource = kSequencerSource;

double asItIs(double value) { return value; }
double halfUp(double value) { return std::trunc(value + 0.5); }
double cut(double value) { return std::trunc(value + 0.01); }
double nearest(double value) { return std::round(value); }

using AskedRange = Range (*)(const CSysModule&);

Range saFrequencies(const CSysModule& system) { return rangeOf(system, &CSysModule::qrySaFreqRange); }
Range bitRates(const CSysModule& system) { return rangeOf(system, &CSysModule::qryChanBitRateRange); }
template <bool video>
Range saBandwidths(const CSysModule& system) {
    Range resolution, videoRange;
    system.qrySaBwRange(&resolution.min, &resolution.max, &videoRange.min, &videoRange.max);
    return video ? videoRange : resolution;
}

constexpr double kInfinity = std::numeric_limits<double>::infinity();
constexpr Range kOptSaFrequencies{0, 1.8e9};
constexpr Range kOptSaBandwidths{1e4, 3e6};

struct Item {
    std::int16_t code;
    TestConfigType type;
    std::variant<Range, AskedRange> limits; // of the rounded value
    double (*round)(double) = asItIs;
    ConfigValue like = 0.0; // a value of the type in which the sequence keeps it
    int first = 0;          // the client's number for that type's 0
};

using enum TestConfigType;
constexpr Item kItems[] = {
    {config::kSaCenterFrequency, saCentre, saFrequencies},
    {config::kSaLevelBandwidth, saBandwidth, Range{3000, 100000}},
    {config::kWaveSampleRate, dsoRate, bitRates},
    {config::kWavePoints, dsoPeriods, Range{2, INT32_MAX}, cut, std::int32_t{}},
    {config::kSenseCurrentPolarity, senseCurrentPolarity, Range{0, 2}, halfUp, ModuleSensCurrPolModeType{}},
    {config::kSaStartFrequency, saStart, saFrequencies},
    {config::kSaStopFrequency, saStop, saFrequencies},
    {config::kSaDetector, saDetector, Range{1, 2}, halfUp, SaDetType{}, 1},
    {config::kSaResolutionBandwidth, saSpectrumBandwidth, saBandwidths<false>},
    {config::kSaVideoBandwidth, saVideoBandwidth, saBandwidths<true>},
    {config::kSaSweepTime, saSweepTime, Range{-kInfinity, kInfinity}},
    {config::kWriteDataPolarity, writeDataPolarity, Range{0, 1}, halfUp, ModuleWritDataPolModeType{}},
    {config::kOptSaCenterFrequency, optSaCentre, kOptSaFrequencies},
    {config::kOptSaLevelBandwidth, optSaBandwidth, kOptSaBandwidths},
    {config::kOptSaStartFrequency, optSaStart, kOptSaFrequencies},
    {config::kOptSaStopFrequency, optSaStop, kOptSaFrequencies},
    {config::kOptSaDetector, optSaDetector, Range{1, 2}, halfUp, OptSaDetType{}, 1},
    {config::kOptSaResolutionBandwidth, optSaSpectrumBandwidth, kOptSaBandwidths},
    {config::kOptSaVideoBandwidth, optSaVideoBandwidth, Range{30, 3e6}},
    {config::kMainTriggerDelayMode, mainTriggerDelayMode, Range{0, 2}, cut, TestMainTrigDelayMode{}},
    {config::kReadErrorRepetition, bertRepetitions, Range{-1, 1000000}, nearest, std::int32_t{}},
    {config::kErrorThreshold, bertErrorThreshold, Range{0, 1}},
};

const Item& itemOf(const CSysModule& system, std::int16_t code) {
    const Item* item = std::ranges::find(kItems, code, &Item::code);
    kSource.require(item != std::end(kItems));
    if (code == config::kErrorThreshold && !system.qryBertErrThresholdSupport()) kSource.raise(tkr7300_ERROR_NSUP_FUNC);
    return *item;
}

Range limitsOf(const CSysModule& system, const Item& item) {
    const Range* fixed = std::get_if<Range>(&item.limits);
    return fixed ? *fixed : std::get<AskedRange>(item.limits)(system);
}

} // namespace

CTestSequence& UserConfiguration::idleSequence(std::uint32_t handle) {
    context_.abort();
    return getTestSequence(context_, handle);
}

void UserConfiguration::seqConfig(std::uint32_t handle, std::int16_t code, double value, std::int32_t status) {
    CTestSequence& sequence = idleSequence(handle);
    const Item& item = itemOf(context_.system, code);
    const double rounded = item.round(value);
    if (!limitsOf(context_.system, item).holds(rounded)) {
        kSource.require(code == config::kSaCenterFrequency);
        if (!isTolerated(status)) kSource.raise(status, "SA center frequency");
    }
    kSource.require(code != config::kReadErrorRepetition || rounded != 0);
    std::visit([&]<typename T>(T) { sequence.setTestConfig(item.type, static_cast<T>(rounded - item.first)); },
               item.like);
}

double UserConfiguration::seqConfigQ(std::uint32_t handle, std::int16_t code) const {
    const CTestSequence& sequence = getTestSequence(context_, handle);
    const Item& item = itemOf(context_.system, code);
    return std::visit(
        [&](auto value) {
            sequence.qryTestConfig(item.type, value);
            return static_cast<double>(value) + item.first;
        },
        item.like);
}

void UserConfiguration::seqSaGateConfig(std::uint32_t handle, std::int16_t mode, double delay, double aperture) {
    CTestSequence& sequence = idleSequence(handle);
    const UserGate gate = UserGate::checked(mode, delay, aperture);
    kSource.require(gate.mode != TestGateMode::fractions || delay + aperture < 1);
    sequence.setTestConfig(saGateMode, gate.mode);
    if (gate.usesDelay()) sequence.setTestConfig(saTriggerDelay, delay);
    if (gate.usesAperture()) sequence.setTestConfig(saAperture, aperture);
}

void UserConfiguration::seqSaGateConfigQ(std::uint32_t handle, std::int16_t* mode, double* delay, double* aperture) {
    const CTestSequence& sequence = idleSequence(handle);
    UserGate gate;
    sequence.qryTestConfig(saGateMode, gate.mode);
    if (gate.usesDelay()) sequence.qryTestConfig(saTriggerDelay, gate.delay);
    if (gate.usesAperture()) sequence.qryTestConfig(saAperture, gate.aperture);
    gate.copyTo(mode, delay, aperture);
}

void UserConfiguration::seqSubsegConfig(std::uint32_t handle, std::int16_t count, const double* values) {
    idleSequence(handle).setTestConfig(subsegments, count, values);
}

void UserConfiguration::seqSubsegConfigQ(std::uint32_t handle, std::int16_t* count, double* values) {
    idleSequence(handle).qryTestConfig(subsegments, count, values);
}

} // namespace core
