#include "core/sequence/primitive/module_info.h"

#include <algorithm>
#include <array>
#include <ostream>
#include <span>
#include <vector>

namespace core {
namespace {

struct Measurement {
    TestOption option;
    GateLimit limits;
};

struct Description {
    bool sectored;
    std::vector<TestOperation> operations;
    std::vector<TestModule> conflicts;
    GateLimit limits; // for an option that is none of its measurements
    std::vector<Measurement> measurements = {};
};

const Description& describe(TestModule module) {
    using enum TestModule;
    using Op = TestOperation;
    using Option = TestOption;
    // Never destroyed: a measurement may still run when the process ends.
    // clang-format off
    static const auto& kDescriptions = *new const std::array<Description, kTestModules>{{
        {.sectored = false, .operations = {Op::move},
         .conflicts = {headPosition, dataGenerator, parametric, spectrumAnalyser, oscilloscope, readChannel},
         .limits = {0.0, 4e-5, 1e-6}},
        {.sectored = true, .operations = {Op::erase, Op::write},
         .conflicts = {headPosition, dataGenerator, readChannel},
         .limits = {0.0, 1e-4, 1e-6}},
        {.sectored = true, .operations = {Op::read},
         .conflicts = {headPosition, parametric},
         .limits = {1e-6, 0.0, 8e-4},
         .measurements = {{Option::taa,           {1e-6, 3e-5, 5e-6}},
                          {Option::pulseWidth,    {1e-6, 3e-5, 5e-6}},
                          {Option::baseline,      {1e-4, 3e-4, 5e-6}},
                          {Option::noiseTaa,      {1e-4, 3e-4, 5e-6}},
                          {Option::noiseBaseline, {1e-6, 1e-4, 8e-4}}}},
        {.sectored = false, .operations = {Op::read},
         .conflicts = {headPosition, oscilloscope},
         .limits = {0.0, 1e-4, 0.0},
         .measurements = {{Option::wave, {0.0, 1e-4, 0.0}}}},
        {.sectored = false, .operations = {Op::read},
         .conflicts = {headPosition, spectrumAnalyser},
         .limits = {1e-6, 0.0, 1.4e-3},
         .measurements = {{Option::level,    {1e-6, 1e-4, 8e-4}},
                          {Option::spectrum, {1e-6, 0.0,  8e-4}}}},
        {.sectored = true, .operations = {Op::move, Op::erase, Op::write, Op::read},
         .conflicts = {gateOutput},
         .limits = {0.0, 1e-4, 1e-6},
         .measurements = {{Option::any, {0.0, 1e-4, 1e-6}}}},
        {.sectored = false, .operations = {Op::write, Op::read},
         .conflicts = {headPosition, dataGenerator, readChannel},
         .limits = {0.0, 1e-4, 0.0},
         .measurements = {{Option::bitErrorRate,      {0.0, 1e-4, 0.0}},
                          {Option::channelQuality,    {0.0, 1e-4, 0.0}},
                          {Option::bitErrorRateDummy, {0.0, 1e-4, 0.0}}}},
        {.sectored = false, .operations = {Op::read},
         .conflicts = {headPosition, optSpectrumAnalyser},
         .limits = {1e-6, 1e-4, 1.4e-3},
         .measurements = {{Option::level,    {1e-6, 1e-4, 8e-4}},
                          {Option::spectrum, {1e-6, 1e-4, 8e-4}}}},
    }};
    // clang-format on
    return kDescriptions.at(static_cast<std::size_t>(module));
}

template <typename Enum>
const char* nameOf(Enum value, std::span<const char* const> names) {
    const auto index = static_cast<std::size_t>(value);
    return index < names.size() ? names[index] : "UNKNOWN";
}

} // namespace

bool CTestModuleInfo::isValidOpe(TestOperation operation) const {
    return std::ranges::count(describe(module_).operations, operation) > 0;
}

bool CTestModuleInfo::isValidOpt(TestOption option) const {
    auto offers = [&](const Measurement& measurement) { return matches(measurement.option, option); };
    return option != TestOption::none && std::ranges::any_of(describe(module_).measurements, offers);
}

bool CTestModuleInfo::isOpt(TestOperation operation) const {
    return operation == TestOperation::read && !describe(module_).measurements.empty();
}

bool CTestModuleInfo::isSectored(bool wanted) const { return !wanted || describe(module_).sectored; }

bool CTestModuleInfo::isConflict(TestModule other) const {
    return std::ranges::count(describe(module_).conflicts, other) > 0;
}

GateLimit CTestModuleInfo::qryGateLimits(TestOption option) const {
    const Description& description = describe(module_);
    auto found = std::ranges::find(description.measurements, option, &Measurement::option);
    return found != description.measurements.end() ? found->limits : description.limits;
}

std::ostream& operator<<(std::ostream& out, TestOperation operation) {
    constexpr const char* kNames[] = {"Move", "Erase", "Write", "Read", "EraseWrite", "Dont'Care"};
    return out << nameOf(operation, kNames);
}

std::ostream& operator<<(std::ostream& out, TestOption option) {
    constexpr const char* kNames[] = {"TAA",  "PW",    "Base",     "NoiseTaa", "NoiseBase", "Level",     "Spec",
                                      "Wave", "Empty", "DontCare", "Ber",      "Cq",        "Ber_Dummy", "Ber_Cq"};
    return out << nameOf(option, kNames);
}

} // namespace core
