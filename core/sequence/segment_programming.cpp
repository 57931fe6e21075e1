// How a segment becomes hardware segments: which change makes which list of values stale, and the rule by which each
// test point gets its value.
#include "core/sequence/base/environment.h"
#include "core/sequence/base/errors.h"
#include "core/sequence/segment.h"
#include "core/sequence/system_view.h"

#include <algorithm>
#include <type_traits>

namespace core {
namespace {

using Kind = ModuleSegTypeList;
using Operation = TestOperation;
using Parameter = TestParameterType;
using Points = std::vector<const CTestPrimitive*>;

// What each list depends on.
namespace depends {
using namespace changed;
constexpr UpdateFlags kTrigger = kWholeSegment | kSpindleSpeed;
constexpr UpdateFlags kGates = kWholeSegment | kGate | kSpindleSpeed;
constexpr UpdateFlags kPositions = kWholeSegment | kHeadPosition;
constexpr UpdateFlags kWriteCurrents = kWholeSegment | kEraseCurrent | kWriteCurrent;
constexpr UpdateFlags kStimuli = kWholeSegment | kSenseStimulus;
constexpr UpdateFlags kReadRates = kWholeSegment | kBitRate;
constexpr UpdateFlags kReadPatterns = kWholeSegment | kDataPattern;
constexpr UpdateFlags kWriteRates = kReadRates | kEraseFrequency;
constexpr UpdateFlags kWritePatterns = kReadPatterns | kEraseFrequency;
constexpr UpdateFlags kPrecompensations = kPrecompensation0 | kPrecompensation1 | kPrecompensation2 | kPrecompensation3;
constexpr UpdateFlags kMeasurements = kWholeSegment | kOption;
constexpr UpdateFlags kRanges = kReadRates | kReadPatterns | kSpindleSpeed | kAmplifierGain | kRangeMode | kHeadRadius |
                                kIsolatedPulseReference | kInputRange;
} // namespace depends

constexpr int kPrecompensationValues = 4;
constexpr double kBncPulseWidth = 1e-4; // for a module that only needs a trigger there
constexpr double kMinBertDelay = 1.25e-7, kMinBertAperture = 1e-6, kMaxBertGate = 0.025;

template <typename Enum>
Enum after(Enum first, int steps) {
    return static_cast<Enum>(static_cast<int>(first) + steps);
}

/// The values that `rule` gives for 0 to count - 1.
template <typename Rule>
auto listOf(std::size_t count, Rule rule) {
    std::vector<std::invoke_result_t<Rule, std::size_t>> values(count);
    for (std::size_t i = 0; i < count; ++i)
        values[i] = rule(i);
    return values;
}

struct Gates {
    std::vector<double> delays, apertures;
};

/// A gate depends on the primitive alone, so the points of one that follow each other share the calculation.
template <typename Rule>
Gates gatesOf(const Points& points, Rule rule) {
    Gates gates;
    GateTiming gate;
    for (std::size_t i = 0; i < points.size(); ++i) {
        if (i == 0 || points[i] != points[i - 1]) gate = rule(*points[i]);
        gates.delays.push_back(gate.delay);
        gates.apertures.push_back(gate.aperture);
    }
    return gates;
}

} // namespace

/// Lives for one update of a segment.
class CTestSegment::Programmer {
public:
    Programmer(CTestSegment& segment, UpdateFlags flags)
        : segment_(segment), environment_(segment.environment()), system_(environment_.system()), flags_(flags) {}

    void setSegTrig();
    void setSegBnc(ModuleTrigLineType line, Kind kind);
    void setSegHeadPos();
    void setSegWritCurr();
    void setSegSensCurr();
    void setSegDatGen();
    void setSegParam();
    void setSegBert();

private:
    /// The points of one module, and what it does at each.
    struct Part {
        const CTestModuleInfo* info;
        Points points;

        std::size_t size() const { return points.size(); }
        const CTestModule& module(std::size_t point) const { return *points[point]->searchTestModule(info); }
        const CTestDataPattern& pattern(std::size_t point) const { return *module(point).pattern(); }
    };

    bool stale(UpdateFlags causes) const { return (flags_ & causes) != 0; }
    const CTestModuleInfo* infoOf(TestModule module) const { return environment_.getTestModuleInfo(module); }
    bool uses(const CTestPrimitive& primitive, TestModule module) const {
        return primitive.isUsedIn(Operation::any, infoOf(module));
    }
    Part partOf(TestModule module) const {
        return {infoOf(module), segment_.qryTestList(segment_.sectors_, Operation::any, infoOf(module))};
    }
    std::vector<double> valuesOf(Parameter type, Operation operation, const CTestModuleInfo* info = nullptr) const {
        if (segment_.qryTestListLen(segment_.sectors_, operation, info) == 0) return {};
        return segment_.qryTestList(type, segment_.sectors_, operation, info);
    }
    /// Only an absolute value is checked when it is set; an offset gets its base here.
    double withinLimits(Parameter type, double value) const {
        environment_.getTestParameterInfo(type).chkMinMax(value);
        return value;
    }
    std::vector<double> checkedValuesOf(Parameter type, Operation operation,
                                        const CTestModuleInfo* info = nullptr) const {
        const std::vector<double> values = valuesOf(type, operation, info);
        return listOf(values.size(), [&](auto i) { return withinLimits(type, values[i]); });
    }
    template <typename T>
    void send(Kind kind, const std::vector<T>& values) {
        system_.setSeg(&segment_.ids_, static_cast<int>(values.size()), values.data(), kind);
    }

    std::int32_t qryTrigInt(const Points& points, std::size_t point) const;
    std::int16_t qryTrigPat(const CTestPrimitive& primitive) const;
    Gates qryGateData(const Part& part) const;
    GateTiming calcGateTime(const CTestPrimitive& primitive, const CTestModule& module) const;
    GateTiming calcBertGateTime(const CTestModule& module) const;

    CTestSegment& segment_;
    const CTestEnvironment& environment_;
    ISysModule& system_;
    UpdateFlags flags_;
};

void CTestSegment::setSegment(UpdateFlags flags) {
    Programmer programmer(*this, flags);
    relabelErrors([&] { programmer.setSegTrig(); });
    relabelErrors([&] { programmer.setSegBnc(ModuleTrigLineType::bnc1, Kind::bnc1); });
    relabelErrors([&] { programmer.setSegBnc(ModuleTrigLineType::bnc2, Kind::bnc2); });
    relabelErrors([&] { programmer.setSegHeadPos(); });
    relabelErrors([&] { programmer.setSegWritCurr(); });
    relabelErrors([&] { programmer.setSegSensCurr(); });
    relabelErrors([&] { programmer.setSegDatGen(); });
    relabelErrors([&] { programmer.setSegParam(); });
    relabelErrors([&] { programmer.setSegBert(); });
}

void CTestSegment::delSegment() {
    FirstError error;
    auto remove = [&](Kind kind) { error.attempt([&] { environment().system().delSeg(&ids_, kind); }); };
    for (Kind kind = Kind::triggerInterval; kind <= Kind::writeGateAperture; kind = after(kind, 1))
        remove(kind);
    remove(Kind::optSpectrumAnalyser);
    relabelErrors([&] { error.raise(); });
}

// The head interface

void CTestSegment::Programmer::setSegTrig() {
    const bool repetitions =
        stale(changed::kRepetitionCount) &&
        segment_.findTestPrimitive(Operation::read, infoOf(TestModule::readChannel), TestOption::bitErrorRate, true);
    if (!stale(depends::kTrigger) && !repetitions) return;
    // The head interface itself repeats the trigger of a sectored primitive.
    const Points points = segment_.qryTestList(1, Operation::any, nullptr);
    send(Kind::triggerInterval, listOf(points.size(), [&](auto i) { return qryTrigInt(points, i); }));
    if (stale(depends::kTrigger))
        send(Kind::triggerPattern, listOf(points.size(), [&](auto i) { return qryTrigPat(*points[i]); }));
}

std::int32_t CTestSegment::Programmer::qryTrigInt(const Points& points, std::size_t point) const {
    const CTestPrimitive& primitive = *points[point];
    // An analyser on the GPIB needs a turn of the disk before it can take the next trigger.
    for (TestModule analyser : {TestModule::spectrumAnalyser, TestModule::optSpectrumAnalyser}) {
        if (!uses(primitive, analyser)) continue;
        if (analyser == TestModule::spectrumAnalyser && system_.qryVxiTriggerSupport(InstrType::spectrumAnalyser))
            return 1;
        const bool followed = point + 1 < points.size() ? uses(*points[point + 1], analyser) : points.size() > 1;
        return followed ? 2 : 1;
    }
    const CTestModule* reader = primitive.searchTestModule(Operation::read, infoOf(TestModule::readChannel));
    if (!reader) return system_.qryTrigInt(primitive.qrySectored());
    // A read channel that cannot repeat a read by itself gets a trigger for each repetition.
    const bool repeated = reader->option() == TestOption::bitErrorRate && !system_.qryBertArmingSupport();
    return repeated ? -environment_.qryBertRepCoun() : 1;
}

std::int16_t CTestSegment::Programmer::qryTrigPat(const CTestPrimitive& primitive) const {
    return system_.qryTrigPat({
        .move = uses(primitive, TestModule::headPosition),
        .read = primitive.isUsedIn(Operation::read, nullptr),
        .write = primitive.isUsedIn(Operation::eraseWrite, nullptr),
        .dataGenerator = uses(primitive, TestModule::dataGenerator),
        .parametric = uses(primitive, TestModule::parametric),
        .oscilloscope = uses(primitive, TestModule::oscilloscope),
        .spectrumAnalyser = uses(primitive, TestModule::spectrumAnalyser),
        .gateOutput = uses(primitive, TestModule::gateOutput),
        .readChannel = uses(primitive, TestModule::readChannel),
        .optSpectrumAnalyser = uses(primitive, TestModule::optSpectrumAnalyser),
    });
}

void CTestSegment::Programmer::setSegBnc(ModuleTrigLineType line, Kind kind) {
    if (!stale(depends::kGates)) return;
    const Points points = segment_.qryTestList(segment_.sectors_, line);
    const Gates gates = gatesOf(points, [&](const CTestPrimitive& primitive) {
        const CTestModule& module = *primitive.searchTestModule(line);
        if (module.qryModule() == infoOf(TestModule::gateOutput)) return calcGateTime(primitive, module);
        const double sector = system_.qryGateTime(primitive.pointsFor(segment_.sectors_));
        return GateTiming{.delay = 0.0, .aperture = sector < kBncPulseWidth ? sector / 2 : kBncPulseWidth};
    });
    system_.setSeg(&segment_.ids_, static_cast<int>(points.size()), gates.delays.data(), gates.apertures.data(), kind);
}

void CTestSegment::Programmer::setSegHeadPos() {
    if (stale(depends::kPositions))
        send(Kind::headPosition,
             checkedValuesOf(Parameter::headPosition, Operation::move, infoOf(TestModule::headPosition)));
}

void CTestSegment::Programmer::setSegWritCurr() {
    if (!stale(depends::kWriteCurrents)) return;
    const Points points = segment_.qryTestList(segment_.sectors_, Operation::eraseWrite, nullptr);
    const std::vector<double> erasing = valuesOf(Parameter::eraseCurrent, Operation::eraseWrite);
    const std::vector<double> writing = valuesOf(Parameter::writeCurrent, Operation::eraseWrite);
    send(Kind::writeCurrent, listOf(points.size(), [&](auto i) {
             return points[i]->isUsedIn(Operation::erase, nullptr) ? withinLimits(Parameter::eraseCurrent, erasing[i])
                                                                   : withinLimits(Parameter::writeCurrent, writing[i]);
         }));
}

void CTestSegment::Programmer::setSegSensCurr() {
    if (stale(depends::kStimuli))
        send(Kind::senseCurrent, checkedValuesOf(senseParameter(system_.qrySensStimMode()), Operation::read));
}

// The modules that write and measure

void CTestSegment::Programmer::setSegDatGen() {
    using namespace depends;
    if (!stale(kWriteRates | kWritePatterns | kPrecompensations | kGates)) return;
    const Part part = partOf(TestModule::dataGenerator);
    const std::vector<double> rates = valuesOf(Parameter::bitRate, Operation::any, part.info);
    auto rollsOff = [&](std::size_t i) { return part.pattern(i).qryPatType() == TestDataPatternType::rollOff; };

    bool patternsFollowRates = false;
    if (stale(kWriteRates)) {
        send(Kind::dataGeneratorBitRate,
             listOf(part.size(), [&](auto i) { return part.pattern(i).clockFor(rates[i]); }));
        for (std::size_t i = 0; i < part.size(); ++i)
            patternsFollowRates |= rollsOff(i);
    }
    if (stale(kWritePatterns) || patternsFollowRates)
        send(Kind::dataPattern, listOf(part.size(), [&](auto i) {
                 const CTestDataPattern& pattern = part.pattern(i);
                 return rollsOff(i) ? pattern.qryDatGenDatPatRollOffId(rates[i]) : pattern.qryDatGenDatPatId();
             }));
    for (int k = 0; k < kPrecompensationValues; ++k) {
        if (!stale(kWholeSegment | kDataPattern | kPrecompensation0 << k)) continue;
        std::vector<double> delays = valuesOf(after(Parameter::precompensation0, k), Operation::any, part.info);
        for (std::size_t i = 0; i < part.size(); ++i)
            if (!part.pattern(i).qryPrecompState()) delays[i] = 0.0;
        send(after(Kind::precompensation0, k), delays);
    }
    if (stale(kGates)) {
        const Gates gates = qryGateData(part);
        send(Kind::gateDelay, gates.delays);
        send(Kind::dataDelay, gates.delays);
        send(Kind::gateAperture, gates.apertures);
        send(Kind::dataAperture, gates.apertures);
    }
}

void CTestSegment::Programmer::setSegParam() {
    using namespace depends;
    if (!stale(kMeasurements | kRanges | kGates)) return;
    const Part part = partOf(TestModule::parametric);
    const std::vector<double> rates = valuesOf(Parameter::bitRate, Operation::any, part.info);
    const auto clocks = listOf(part.size(), [&](auto i) { return part.pattern(i).clockFor(rates[i]); });
    const auto periods =
        listOf(part.size(), [&](auto i) { return static_cast<std::int16_t>(part.pattern(i).qryRepPer()); });

    if (stale(kReadRates)) send(Kind::parametricBitRate, clocks);
    if (stale(kReadPatterns)) send(Kind::repetitionPeriod, periods);
    if (stale(kMeasurements))
        send(Kind::measurement, listOf(part.size(), [&](auto i) {
                 // The options of this module have the same numbers in both enumerations.
                 return system_.qryParamOption(static_cast<ParamOptionType>(part.module(i).option()));
             }));
    if (stale(kRanges))
        send(Kind::range, listOf(part.size(), [&](auto i) { return system_.qryParamRang(clocks[i], periods[i]); }));
    if (stale(kGates)) {
        const Gates gates = qryGateData(part);
        send(Kind::parametricTriggerDelay, gates.delays);
        send(Kind::parametricAperture, gates.apertures);
    }
}

void CTestSegment::Programmer::setSegBert() {
    using namespace depends;
    if (!stale(kWritePatterns | kRegisters | kGates)) return;
    const Part part = partOf(TestModule::readChannel);

    send(Kind::readChannelOperation,
         listOf(part.size(), [&](auto i) { return system_.qryBertOper(part.module(i).bertOperation()); }));
    if (stale(kWritePatterns))
        send(Kind::readChannelDataSegment,
             listOf(part.size(), [&](auto i) { return part.pattern(i).qryBertDatPatId(); }));
    if (stale(kRegisters)) {
        const int registers = segment_.qryRegistersPerPoint();
        std::vector<CBertRegElem> elements;
        if (part.size() > 0) elements = segment_.qryTestRegisterList(segment_.sectors_, Operation::any, part.info);
        const RegisterLists lists(elements, registers);
        system_.setSeg(&segment_.ids_, registers, static_cast<int>(part.size()), lists.addresses.data(),
                       lists.highBits.data(), lists.lowBits.data(), lists.values.data(), Kind::readChannelRegisters);
    }
    if (stale(kGates)) {
        const Gates gates = qryGateData(part);
        send(Kind::writeGateDelay, gates.delays);
        send(Kind::writeGateAperture, gates.apertures);
    }
}

// Gates

Gates CTestSegment::Programmer::qryGateData(const Part& part) const {
    return gatesOf(part.points, [&](const CTestPrimitive& primitive) {
        const CTestModule& module = *primitive.searchTestModule(part.info);
        return part.info == infoOf(TestModule::readChannel) ? calcBertGateTime(module)
                                                            : calcGateTime(primitive, module);
    });
}

GateTiming CTestSegment::Programmer::calcGateTime(const CTestPrimitive& primitive, const CTestModule& module) const {
    Gate::Frame frame{.sectors = primitive.pointsFor(segment_.sectors_),
                      .limits = module.qryModule()->qryGateLimits(module.option()),
                      .strict = module.qryModule() != infoOf(TestModule::dataGenerator)};
    if (module.qryTestOperation() == Operation::read) {
        // A sense current that follows the segment's may change from point to point, and needs time to settle.
        if (primitive.qryTestParameterMode(Parameter::senseCurrent))
            system_.qryReadGateMargin(frame.startMargin, frame.endMargin);
        else
            system_.qrySensCurrGateMargin(frame.startMargin, frame.endMargin);
    }
    return module.gate().timing(system_, frame);
}

GateTiming CTestSegment::Programmer::calcBertGateTime(const CTestModule& module) const {
    GateTiming timing;
    if (!system_.qryBertGateSettingSupport()) return timing;
    const Gate& gate = module.gate();
    if (gate.mode == TestGateMode::none) {
        system_.qryBertWritGate(&timing.delay, &timing.aperture);
        return timing;
    }
    kTestSource.require(gate.mode == TestGateMode::delayAndAperture);
    timing = {gate.delay(), gate.aperture()};
    kTestSource.require(kMinBertDelay <= timing.delay && timing.delay <= kMaxBertGate, "Trigger Delay");
    kTestSource.require(kMinBertAperture <= timing.aperture && timing.aperture <= kMaxBertGate, "Aperture Time");
    return timing;
}

} // namespace core
