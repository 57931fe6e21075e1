#include "core/sequence/configuration.h"

#include "core/sequence/base/errors.h"

#include <iterator>

namespace core {
namespace {

using enum TestConfigType;

struct Item {
    TestConfigType item;
    ConfigValue initial;        // and the type of its values
    bool quietWhenSame = false; // giving it the value that it has keeps the results
};

constexpr double kFirstBandwidth = 1e4;
constexpr Item kItems[] = {
    {senseCurrentPolarity, ModuleSensCurrPolModeType{}},
    {writeDataPolarity, ModuleWritDataPolModeType{}},
    {saCentre, 2e8},
    {saBandwidth, kFirstBandwidth},
    {dsoRate, 1e8},
    {dsoPeriods, 2},
    {bertRepetitions, 1, true},
    {saStart, 1e8},
    {saStop, 3e8},
    {saDetector, SaDetType{}},
    {saSpectrumBandwidth, kFirstBandwidth},
    {saVideoBandwidth, kFirstBandwidth},
    {saGatedSweep, true},
    {saSweeps, 1},
    {saSweepTime, 0.0},
    {saGateMode, TestGateMode::none, true},
    {saTriggerDelay, 0.0},
    {saAperture, 0.0},
    {optSaCentre, 2e8},
    {optSaBandwidth, kFirstBandwidth},
    {optSaStart, 1e8},
    {optSaStop, 3e8},
    {optSaDetector, OptSaDetType{}},
    {optSaSpectrumBandwidth, kFirstBandwidth},
    {optSaVideoBandwidth, kFirstBandwidth},
    {optSaGatedSweep, true},
    {optSaSweeps, 1},
    {optSaGateMode, TestGateMode::none, true},
    {optSaTriggerDelay, 0.0},
    {optSaAperture, 0.0},
    {mainTriggerDelayMode, TestMainTrigDelayMode{}, true},
    {bertErrorThreshold, 0.0, true},
};

constexpr std::int32_t kMaxRepetitions = 1000000, kMaxSweeps = 100;

/// Null unless there is such an item and it has the type of `like`.
const Item* rowOf(TestConfigType item, const ConfigValue& like) {
    for (const Item& row : kItems)
        if (row.item == item && row.initial.index() == like.index()) return &row;
    return nullptr;
}

template <typename T>
void requireWithin(const ConfigValue& value, T min, T max) {
    kTestSource.require(min <= std::get<T>(value) && std::get<T>(value) <= max);
}

} // namespace

SequenceConfiguration::SequenceConfiguration(const ISysModule& system)
    : system_(system), saVideoStep_(system.saModule().convSpecVbwToEnum(kFirstBandwidth, kFirstBandwidth)),
      optSaVideoStep_(system.optSaModule().convOptSaSpecVbwToEnum(kFirstBandwidth, kFirstBandwidth)) {
    static_assert(std::size(kItems) == kSingleItems);
    for (const Item& row : kItems)
        values_[static_cast<std::size_t>(row.item)] = row.initial;
}

bool SequenceConfiguration::set(TestConfigType item, ConfigValue value) {
    if (std::holds_alternative<TestGateMode>(value)) requireWithin(value, TestGateMode::none, TestGateMode::delayOnly);
    const Item* row = rowOf(item, value);
    if (!row) return true;
    value = accepted(item, value);
    if (row->quietWhenSame && value == query(item, value)) return false;
    store(item, value);
    return true;
}

/// Refuses a value, or makes it one that the instrument has.
ConfigValue SequenceConfiguration::accepted(TestConfigType item, const ConfigValue& value) const {
    switch (item) {
    case senseCurrentPolarity:
        if (!system_.qrySensCurrPolModeSupport(std::get<ModuleSensCurrPolModeType>(value)))
            kTestSource.raise(tkr7300_ERROR_NSUP_SENS_CURR_POL);
        break;
    case writeDataPolarity:
        if (!system_.qryWritDataPolModeSupport(std::get<ModuleWritDataPolModeType>(value)))
            kTestSource.raise(tkr7300_ERROR_NSUP_CONF);
        break;
    case bertRepetitions:
        if (value != ConfigValue(-1)) requireWithin(value, 1, kMaxRepetitions);
        break;
    case bertErrorThreshold:
        requireWithin(value, 0.0, 1.0);
        break;
    case saSweeps:
    case optSaSweeps:
        requireWithin(value, 1, kMaxSweeps);
        break;
    case saBandwidth:
        return system_.saModule().qryRealRbw(std::get<double>(value));
    case saSpectrumBandwidth:
        return system_.saModule().qryRealSpecRbw(std::get<double>(value));
    case optSaBandwidth:
        return system_.optSaModule().qryOptSaRealRbw(std::get<double>(value));
    case optSaSpectrumBandwidth:
        return system_.optSaModule().qryOptSaRealSpecRbw(std::get<double>(value));
    default:
        break;
    }
    return value;
}

// Most items live in values_; these two functions know the others.

void SequenceConfiguration::store(TestConfigType item, const ConfigValue& value) {
    auto number = [&] { return std::get<double>(value); };
    switch (item) {
    case saVideoBandwidth:
        saVideoStep_ = system_.saModule().convSpecVbwToEnum(get<double>(saSpectrumBandwidth), number());
        break;
    case optSaVideoBandwidth:
        optSaVideoStep_ = system_.optSaModule().convOptSaSpecVbwToEnum(get<double>(optSaSpectrumBandwidth), number());
        break;
    case saGateMode:
        saGate_.mode = std::get<TestGateMode>(value);
        break;
    case saTriggerDelay:
        saGate_.setDelay(number());
        break;
    case saAperture:
        saGate_.setAperture(number());
        break;
    case optSaGateMode:
        optSaGate_.mode = std::get<TestGateMode>(value);
        break;
    case optSaTriggerDelay:
        optSaGate_.setDelay(number());
        break;
    case optSaAperture:
        optSaGate_.setAperture(number());
        break;
    case senseCurrentPolarity:
        defaultPolarity_ = false;
        [[fallthrough]];
    default:
        values_[static_cast<std::size_t>(item)] = value;
    }
}

std::optional<ConfigValue> SequenceConfiguration::query(TestConfigType item, const ConfigValue& like) const {
    if (!rowOf(item, like)) return std::nullopt;
    switch (item) {
    case saVideoBandwidth:
        return system_.saModule().convSpecVbwFromEnum(get<double>(saSpectrumBandwidth), saVideoStep_);
    case optSaVideoBandwidth:
        return system_.optSaModule().convOptSaSpecVbwFromEnum(get<double>(optSaSpectrumBandwidth), optSaVideoStep_);
    case saGateMode:
        return saGate_.mode;
    case saTriggerDelay:
        return saGate_.delay();
    case saAperture:
        return saGate_.aperture();
    case optSaGateMode:
        return optSaGate_.mode;
    case optSaTriggerDelay:
        return optSaGate_.delay();
    case optSaAperture:
        return optSaGate_.aperture();
    case senseCurrentPolarity:
        if (defaultPolarity_) return system_.qryDefaultSensCurrPolMode();
        [[fallthrough]];
    default:
        return values_[static_cast<std::size_t>(item)];
    }
}

void SequenceConfiguration::setSubsegments(int count, const double* boundaries) {
    kTestSource.require(0 <= count && count <= kMaxSubsegments && (boundaries || count == 0));
    subsegments_.assign(boundaries, boundaries + count);
}

} // namespace core
