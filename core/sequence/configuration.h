// What is set once for a whole sequence rather than for each point: polarities, the spectrum analysers with their
// gates, the oscilloscope, error rate settings, sub-segments. Frequencies and bandwidths in Hz, times in seconds.
#pragma once

#include "core/sequence/primitive/gate.h"
#include "core/sequence/system_view.h"

#include <array>
#include <cstdint>
#include <optional>
#include <variant>
#include <vector>

namespace core {

using TestMainTrigDelayMode = ISysModule::MainTrigDelayMode;

/// Values are of type double unless another is named.
enum class TestConfigType : std::int32_t {
    senseCurrentPolarity = 0, // ModuleSensCurrPolModeType
    writeDataPolarity = 1,    // ModuleWritDataPolModeType
    saCentre = 2,
    saBandwidth = 3,
    dsoRate = 4,
    dsoPeriods = 5,      // std::int32_t
    bertRepetitions = 6, // std::int32_t; -1 leaves the system's in force
    saStart = 7,
    saStop = 8,
    saDetector = 9, // SaDetType
    saSpectrumBandwidth = 10,
    saVideoBandwidth = 11,
    saGatedSweep = 12, // bool
    saSweeps = 13,     // std::int32_t
    saSweepTime = 14,
    saGateMode = 15, // TestGateMode
    saTriggerDelay = 16,
    saAperture = 17,
    optSaCentre = 18,
    optSaBandwidth = 19,
    optSaStart = 20,
    optSaStop = 21,
    optSaDetector = 22, // OptSaDetType
    optSaSpectrumBandwidth = 23,
    optSaVideoBandwidth = 24,
    optSaGatedSweep = 25, // bool
    optSaSweeps = 26,     // std::int32_t
    optSaGateMode = 27,   // TestGateMode
    optSaTriggerDelay = 28,
    optSaAperture = 29,
    mainTriggerDelayMode = 30, // TestMainTrigDelayMode
    bertErrorThreshold = 31,
    subsegments = 32, // a list of boundaries
};

inline constexpr int kMaxSubsegments = 16;

using ConfigValue = std::variant<double, std::int32_t, bool, SaDetType, OptSaDetType, ModuleSensCurrPolModeType,
                                 ModuleWritDataPolModeType, TestGateMode, TestMainTrigDelayMode>;

class TKR7300CORE_API SequenceConfiguration {
public:
    explicit SequenceConfiguration(const ISysModule& system);

    /// A value of another type than the item's is ignored. False when the results of the last run stay valid.
    bool set(TestConfigType item, ConfigValue value);
    void setSubsegments(int count, const double* boundaries);

    /// Nothing unless the item has the type of `like`.
    std::optional<ConfigValue> query(TestConfigType item, const ConfigValue& like) const;
    template <typename T>
    T get(TestConfigType item) const {
        return std::get<T>(query(item, T()).value());
    }
    /// The analysers know a video bandwidth as a step that depends on the spectrum's bandwidth.
    std::int16_t saVideoStep() const { return saVideoStep_; }
    std::int16_t optSaVideoStep() const { return optSaVideoStep_; }
    const Gate& saGate() const { return saGate_; }
    const Gate& optSaGate() const { return optSaGate_; }
    const std::vector<double>& subsegments() const { return subsegments_; }

private:
    static constexpr std::size_t kSingleItems = 32;

    void store(TestConfigType item, const ConfigValue& value);
    ConfigValue accepted(TestConfigType item, const ConfigValue& value) const;

    const ISysModule& system_;
    std::array<ConfigValue, kSingleItems> values_;
    bool defaultPolarity_ = true; // the sense current's follows the system's until it is set
    std::int16_t saVideoStep_, optSaVideoStep_;
    Gate saGate_{Gate::Of::analyser}, optSaGate_{Gate::Of::optionalAnalyser};
    std::vector<double> subsegments_;
};

} // namespace core
