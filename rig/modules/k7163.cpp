#include "rig/modules/k7163.h"

#include "modules/vmxt7163/commands.h"
#include "rig/models.h"
#include "rig/signal/point_walk.h"
#include "rig/signal/signal_model.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <utility>

namespace rig {

namespace manual = modules::k7163;
using platform::Clock;

namespace {

const Model<K7163> model("K7163");

// Return codes of the module's manual.
enum : std::int16_t {
    kHardwareError = -1,
    kUnknownCommand = -10,
    kOutOfRange = -11,
    kWrongState = -12,
    kDataFull = -20,
    kSegmentsFull = -21,
    kSequencesFull = -22,
    kNoData = -23,
    kNoSegment = -24,
    kNoSequence = -25,
    kAborted = -30,
    kUnsupported = -100,
};

constexpr std::size_t kDataSegments = 256, kSegmentsOfAType = 128, kSequences = 64;
constexpr auto kRevolution = std::chrono::microseconds(8333); // from one trigger to the next

enum SegmentType : std::size_t { kBitRates, kDataNumbers, kGateDelays, kGateApertures };

// What the module only keeps and gives back.
const modules::Command* const kSettings[] = {
    &manual::clocRefSour,       &manual::clocOutSour,
    &manual::selPatt,           &manual::prePatt,
    &manual::preDataPol,        &manual::postDataPol,
    &manual::trigSour,          &manual::gateDel,
    &manual::gateAper,          &manual::gateDest,
    &manual::dataDel,           &manual::dataAper,
    &manual::dataDelOffset,     &manual::dataAperOffset,
    &manual::gateContMode,      &manual::segLoopMode,
    &manual::segDataSel,        &manual::writeDataPolMode,
    &manual::selDcBus,          &manual::outpPortAux,
    &manual::calSkewStat,       &manual::calSkewSour,
    &manual::calSkewThr,        &manual::calSkewDel,
    &manual::calSkewDelVal,     &manual::calSkewDelSweRangAuto,
    &manual::calSkewDelSweRang, &manual::calSkewInt,
};

/// A segment shorter than the points repeats its last value, or all of them.
std::uint32_t valueAt(const std::vector<std::uint32_t>& values, std::size_t point, bool isLooping) {
    return values[isLooping ? point % values.size() : std::min(point, values.size() - 1)];
}

} // namespace

const K7163::Row K7163::kCommands[] = {
    {manual::makeExistPattern.code(), &K7163::succeed},
    {manual::diagDcBus.code(), &K7163::succeed},
    {manual::chanBitRateImm.code(), &K7163::setBitRate},
    {manual::kStore.createSequence, &K7163::createSequence},
    {manual::kStore.loadSequence, &K7163::loadSequence},
    {manual::kStore.deleteSequence, &K7163::deleteSequence},
    {manual::kStore.createSegment, &K7163::defineSegment},
    {manual::kStore.loadSegment, &K7163::redefineSegment},
    {manual::kStore.deleteSegment, &K7163::deleteSegment},
    {manual::segErase.code(), &K7163::defineDataSegment},
    {manual::segErase.query, &K7163::askDataSegment},
    {manual::segCle.code(), &K7163::clearDataSegment},
    {manual::segType_Q.code(), &K7163::askDataSegment},
    {manual::segChanBitData_Q.code(), &K7163::askDataSegment},
    {manual::startSeq.code(), &K7163::startSequence},
    {manual::selectSeq.code(), &K7163::selectSequence},
    {manual::vcoFreq.code(), &K7163::setVco},
    {manual::vcoFreq.query, &K7163::queryVco},
    {manual::vcoFreqDiv.code(), &K7163::setVco},
    {manual::vcoFreqDiv.query, &K7163::queryVco},
    {manual::parenWrite.code(), &K7163::moveRegister},
    {manual::parenRead.code(), &K7163::moveRegister},
    {manual::loadFreq.code(), &K7163::succeed},
    {manual::repPatt.code(), &K7163::defineSinglePattern},
    {manual::chirPatt.code(), &K7163::defineSinglePattern},
    {manual::pranPatt.code(), &K7163::defineSinglePattern},
    {manual::blockPatt.code(), &K7163::defineSinglePattern},
    {manual::freeBlockPatt.code(), &K7163::freeBlockPattern},
    {manual::patMem.code(), &K7163::movePatternMemory},
    {manual::patMem_Q.code(), &K7163::movePatternMemory},
    {manual::startImm.code(), &K7163::startOutput},
    {manual::trigImm.code(), &K7163::triggerOutput},
    {manual::initFrun.code(), &K7163::startFreeRun},
    {manual::aborFrun.code(), &K7163::stopFreeRun},
    {manual::prepareImm.code(), &K7163::prepareOutput},
    {manual::dcBus_Q.code(), &K7163::readMonitor},
    {manual::dcBusAd_Q.code(), &K7163::readMonitor},
    {manual::loadCalData.code(), &K7163::calibrationData},
    {manual::writeCalData.code(), &K7163::calibrationData},
    {manual::calDataProgDelCsum.code(), &K7163::calibrationData},
    {manual::calDataProgDel.code(), &K7163::calibrationData},
    {manual::calDataProgDel_Q.code(), &K7163::calibrationData},
    {manual::calSkewExec.code(), &K7163::calibrateSkew},
    {manual::calSkewRes_Q.code(), &K7163::calibrateSkew},
    {manual::calSkewList_Q.code(), &K7163::calibrateSkew},
    {manual::tickCount_Q.code(), &K7163::readMonitor},
    {manual::temp_Q.code(), &K7163::readMonitor},
    {manual::skewMonAd_Q.code(), &K7163::readMonitor},
};

K7163::K7163(const BenchEntry& entry) : DspModule(entry, {.refused = kHardwareError, .aborted = kAborted}) {
    for (std::uint32_t setting = 0; setting < 1024; ++setting) {
        flash_.settings.push_back(setting);
        flash_.delays.push_back(std::bit_cast<std::uint32_t>(1e-11f * static_cast<float>(setting)));
    }
    restart();
    listenAs(TriggerInput::Role::writer);
}

void K7163::restart() { state_ = {}; }

std::int16_t K7163::execute(DspCommand& command) {
    for (const modules::Command* setting : kSettings) {
        if (command.number == setting->code()) {
            state_.settings[command.number] = command.takeWords();
            return 0;
        }
        if (command.number == setting->query) {
            command.results = state_.settings[setting->code()];
            command.results.resize(setting->count());
            return 0;
        }
    }
    for (const Row& row : kCommands)
        if (row.command == command.number) return (this->*row.handler)(command);
    return kUnknownCommand;
}

/// The first parameter last set, 0 after power-on.
std::uint32_t K7163::setting(const modules::Command& command) const {
    auto found = state_.settings.find(command.code());
    return found == state_.settings.end() || found->second.empty() ? 0 : found->second.front();
}

/// A handle has 16 bits; the count goes round, past those that are in use.
std::uint32_t K7163::newHandle() {
    std::uint32_t& handle = state_.lastHandle;
    do
        handle = handle % UINT16_MAX + 1;
    while (state_.segments.contains(handle) || state_.sequences.contains(handle));
    return handle;
}

// Clock

/// The oscillator runs above 1.3 GHz; what is slower is divided.
std::int16_t K7163::setBitRate(DspCommand& command) {
    auto rate = command.take<double>();
    if (!(rate >= manual::kLowestBitRate) || (revision() == 'C' && rate > manual::kHighestBitRateOfRevisionC))
        return kOutOfRange;
    std::uint32_t divider = 1;
    while (rate * divider < manual::vcoFreq.parameters[0].lowest)
        divider += divider < 16 ? divider : 16;
    state_.vcoHz = rate * divider;
    state_.vcoDivider = divider;
    return 0;
}

std::int16_t K7163::setVco(DspCommand& command) {
    if (command.number == manual::vcoFreq.code())
        state_.vcoHz = command.take<double>();
    else
        state_.vcoDivider = std::max(1u, command.take<std::uint32_t>());
    return 0;
}

std::int16_t K7163::queryVco(DspCommand& command) {
    if (command.number == manual::vcoFreq.query)
        command.give(state_.vcoHz);
    else
        command.give(state_.vcoDivider);
    return 0;
}

// Patterns and data segments

std::int16_t K7163::defineSinglePattern(DspCommand& command) {
    const std::uint32_t kind = command.number == manual::blockPatt.code()
                                   ? +ChannelData::kBlock
                                   : ChannelData::kRepeat + (command.number - manual::repPatt.code()) / 2;
    state_.singlePatterns[command.number] = {kind, command.takeWords()};
    command.give(newHandle());
    return 0;
}

std::int16_t K7163::freeBlockPattern(DspCommand&) {
    return state_.singlePatterns.erase(manual::blockPatt.code()) ? 0 : kNoData;
}

std::int16_t K7163::defineDataSegment(DspCommand& command) {
    std::uint32_t number = 1;
    while (state_.dataSegments.contains(number))
        ++number;
    if (number > kDataSegments) return kDataFull;
    auto kind = command.take<std::uint32_t>();
    state_.dataSegments[number] = {kind, command.takeWords()};
    command.give(number);
    return 0;
}

/// Its definition, its kind, or its levels on the channel.
std::int16_t K7163::askDataSegment(DspCommand& command) {
    auto found = state_.dataSegments.find(command.take<std::uint32_t>());
    if (found == state_.dataSegments.end()) return kNoData;
    const ChannelData& data = found->second;
    if (command.number == manual::segType_Q.code()) {
        command.give(data.kind);
    } else if (command.number == manual::segErase.query) {
        if (command.take<std::uint32_t>() != data.kind) return kOutOfRange;
        command.results = data.definition;
    } else {
        command.results = data.packedLevels();
        command.results.insert(command.results.begin(), static_cast<std::uint32_t>(data.bits.size()));
    }
    return 0;
}

std::int16_t K7163::clearDataSegment(DspCommand& command) {
    return state_.dataSegments.erase(command.take<std::uint32_t>()) ? 0 : kNoData;
}

// Segments and sequences

std::int16_t K7163::defineSegment(DspCommand& command) {
    auto type = command.take<std::uint32_t>();
    auto sameType = [&](const auto& segment) { return segment.second.type == type; };
    if (std::ranges::count_if(state_.segments, sameType) >= std::ptrdiff_t{kSegmentsOfAType}) return kSegmentsFull;
    auto count = command.take<std::uint32_t>();
    if (count == 0) return kOutOfRange;
    state_.segments[newHandle()] = {type, command.takeWords(count)};
    command.give(state_.lastHandle);
    return 0;
}

std::int16_t K7163::redefineSegment(DspCommand& command) {
    auto found = state_.segments.find(command.take<std::uint32_t>());
    if (found == state_.segments.end() || found->second.type != command.take<std::uint32_t>()) return kNoSegment;
    auto count = command.take<std::uint32_t>();
    if (count == 0) return kOutOfRange;
    found->second.values = command.takeWords(count);
    return 0;
}

std::int16_t K7163::deleteSegment(DspCommand& command) {
    return state_.segments.erase(command.take<std::uint32_t>()) ? 0 : kNoSegment;
}

std::int16_t K7163::createSequence(DspCommand& command) {
    if (state_.sequences.size() >= kSequences) return kSequencesFull;
    state_.sequences[newHandle()].resize(std::min(command.take<std::uint32_t>(), 1024u));
    command.give(state_.lastHandle);
    return 0;
}

std::int16_t K7163::loadSequence(DspCommand& command) {
    auto found = state_.sequences.find(command.take<std::uint32_t>());
    if (found == state_.sequences.end()) return kNoSequence;
    for (Step& step : found->second) {
        step.points = command.take();
        for (std::uint32_t& segment : step.segments) {
            segment = command.take<std::uint32_t>();
            if (!state_.segments.contains(segment)) return kNoSegment;
        }
    }
    return 0;
}

std::int16_t K7163::deleteSequence(DspCommand& command) {
    return state_.sequences.erase(command.take<std::uint32_t>()) ? 0 : kNoSequence;
}

// Output

/// The data segment in use; without one, the single pattern.
const ChannelData* K7163::selectedData() const {
    constexpr std::uint32_t definedBy[] = {manual::repPatt.code(), manual::chirPatt.code(), manual::pranPatt.code(),
                                           manual::blockPatt.code()};
    if (auto data = state_.dataSegments.find(setting(manual::segDataSel)); data != state_.dataSegments.end())
        return &data->second;
    auto pattern = state_.singlePatterns.find(definedBy[setting(manual::selPatt) % std::size(definedBy)]);
    return pattern == state_.singlePatterns.end() ? nullptr : &pattern->second;
}

std::int16_t K7163::prepareOutput(DspCommand&) { return selectedData() ? 0 : kNoData; }

/// -1 stands for endless.
K7163::Piece K7163::writing(std::int32_t count) {
    return [this, count]() mutable -> std::optional<Clock::duration> {
        const ChannelData* data = selectedData();
        if (count == 0 || !data) return std::nullopt;
        if (count > 0) --count;
        data->write(bitRateHz(), gate(setting(manual::gateDel), setting(manual::gateAper)));
        return kRevolution;
    };
}

K7163::Cue K7163::triggers(std::int64_t count) const { return {count, backplaneLine(setting(manual::trigSour))}; }

std::int16_t K7163::startOutput(DspCommand& command) {
    if (isMeasuring()) return kWrongState;
    const std::int32_t count = command.take();
    measure(writing(count), triggers(count));
    state_.isFreeRunning = false;
    return 0;
}

/// One trigger more than come by themselves.
std::int16_t K7163::triggerOutput(DspCommand&) {
    if (awaitsTrigger())
        takeTrigger();
    else if (const ChannelData* data = selectedData(); isMeasuring() && data)
        data->write(bitRateHz());
    return 0;
}

std::int16_t K7163::startFreeRun(DspCommand&) {
    if (isMeasuring()) return kWrongState;
    if (!selectedData()) return kNoData;
    measure([this, write = writing(-1), track = signalModel().headPositionMetres()]() mutable {
        const double before = std::exchange(track, signalModel().headPositionMetres());
        if (std::abs(track - before) > Disk::kTrackWidthMetres / 2 && signalModel().canWrite())
            harm("the head changes its track during a free-running write");
        return write();
    });
    state_.isFreeRunning = true;
    return 0;
}

std::int16_t K7163::stopFreeRun(DspCommand&) {
    if (std::exchange(state_.isFreeRunning, false)) stopMeasuring();
    return 0;
}

std::int16_t K7163::selectSequence(DspCommand& command) {
    return state_.sequences.contains(command.take<std::uint32_t>()) ? 0 : kNoSequence;
}

std::int16_t K7163::startSequence(DspCommand& command) {
    auto found = state_.sequences.find(command.take<std::uint32_t>());
    if (found == state_.sequences.end()) return kNoSequence;
    if (isMeasuring()) return kWrongState;
    state_.isFreeRunning = false;
    PointWalk walk(found->second);
    auto nextPoint = [this, walk]() mutable -> std::optional<Clock::duration> {
        const auto point = walk.next();
        if (!point) return std::nullopt;
        writePoint(point->step, point->index);
        return kRevolution;
    };
    measure(nextPoint, triggers(walk.points()));
    return 0;
}

void K7163::writePoint(const Step& step, std::size_t point) {
    auto value = [&](SegmentType type) {
        auto segment = state_.segments.find(step.segments[type]);
        return segment == state_.segments.end()
                   ? 0
                   : valueAt(segment->second.values, point, setting(manual::segLoopMode) != 0);
    };
    auto data = state_.dataSegments.find(value(kDataNumbers));
    if (data != state_.dataSegments.end())
        data->second.write(std::bit_cast<float>(value(kBitRates)), gate(value(kGateDelays), value(kGateApertures)));
}

/// Without a trigger the module does not know where the index is, and writes all round.
Arc K7163::gate(std::uint32_t delayNanoseconds, std::uint32_t apertureNanoseconds) const {
    return trigger() ? trigger()->writeGate(delayNanoseconds * 1e-9, apertureNanoseconds * 1e-9) : kWholeTurn;
}

// Service

std::int16_t K7163::moveRegister(DspCommand& command) {
    std::uint32_t& value = state_.registers[command.take<std::uint32_t>() % std::size(state_.registers)];
    if (command.number == manual::parenWrite.code())
        value = command.take<std::uint32_t>();
    else
        command.give(value);
    return 0;
}

std::int16_t K7163::movePatternMemory(DspCommand& command) {
    auto count = command.take<std::uint32_t>(), address = command.take<std::uint32_t>();
    if (address > state_.patternMemory.size() || count > state_.patternMemory.size() - address) return kOutOfRange;
    auto first = state_.patternMemory.begin() + address;
    if (command.number == manual::patMem.code())
        std::ranges::copy(command.takeWords(count), first);
    else
        command.results.assign(first, first + count);
    return 0;
}

std::int16_t K7163::readMonitor(DspCommand& command) {
    constexpr double supplyVolts[] = {5.0, 3.3, 1.5, -5.2, -2.0, 12.0, -12.0};
    constexpr double sensorCelsius[] = {36.5, 41.0};
    constexpr double stepsPerVolt = 100;
    auto supply = [&](std::uint32_t channel) { return supplyVolts[channel % std::size(supplyVolts)]; };
    if (command.number == manual::dcBus_Q.code())
        command.give(supply(command.take<std::uint32_t>()));
    else if (command.number == manual::dcBusAd_Q.code())
        command.give(static_cast<std::int32_t>(supply(setting(manual::selDcBus)) * stepsPerVolt));
    else if (command.number == manual::tickCount_Q.code())
        command.give(std::chrono::floor<std::chrono::milliseconds>(Clock::now().time_since_epoch()).count());
    else if (command.number == manual::temp_Q.code())
        command.give(sensorCelsius[command.take<std::uint32_t>() % std::size(sensorCelsius)]);
    else
        command.give(100 * command.take());
    return 0;
}

/// Modules of revision C have none.
std::int16_t K7163::calibrationData(DspCommand& command) {
    if (revision() == 'C') return kUnsupported;
    DelayTable& table = state_.delayTable;
    if (command.number == manual::loadCalData.code()) {
        table = flash_;
    } else if (command.number == manual::writeCalData.code()) {
        flash_ = table;
    } else if (command.number == manual::calDataProgDel.code()) {
        auto count = command.take<std::uint32_t>();
        table = {command.takeWords(count), command.takeWords(count)};
    } else if (command.number == manual::calDataProgDel_Q.code()) {
        command.give(table.settings.size());
        for (const auto* words : {&table.settings, &table.delays})
            command.results.insert(command.results.end(), words->begin(), words->end());
    }
    return 0;
}

/// A sweep over the settings of the delay, the counts it has found, and all sweeps so far.
std::int16_t K7163::calibrateSkew(DspCommand& command) {
    constexpr std::int32_t bestDelay = 20, sweptDelays = 41;
    auto& done = state_.skewCalibrations;
    if (command.number == manual::calSkewExec.code()) {
        done.push_back(command.take<double>());
    } else if (command.number == manual::calSkewRes_Q.code()) {
        for (std::int32_t result :
             {done.empty() ? 0 : 1, bestDelay, sweptDelays, done.empty() ? -1 : 0, sweptDelays - 1})
            command.give(result);
        for (std::int32_t delay = 0; !done.empty() && delay < sweptDelays; ++delay)
            command.give(std::abs(delay - bestDelay));
    } else {
        command.give(done.empty() ? 0 : 1);
        command.give(done.size());
        for (double bitRate : done) {
            command.give(0.1 / bitRate);
            command.give(bestDelay);
            command.give(sweptDelays);
        }
    }
    return 0;
}

} // namespace rig
