#include "rig/modules/k7161/module.h"

#include "modules/common/rom_block.h"
#include "modules/vmxt7161/commands.h"
#include "rig/models.h"
#include "rig/modules/k7161/refusal.h"
#include "rig/signal/signal_model.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <utility>

namespace rig {

using namespace modules::k7161;
using namespace k7161;
namespace row = modules::k7161::command;

namespace {

const Model<K7161> model("K7161");

// What the module only keeps, goes by and gives back.
constexpr const modules::Command* kSettings[] = {
    &row::indPol,          &row::indSour,         &row::indTrigDel,           &row::sectCoun,
    &row::sectTime,        &row::trackTime,       &row::measTrigDest,         &row::measTrigDel,
    &row::segLoopMode,     &row::headPosFineZero, &row::headPosFineCoef,      &row::headPosFineContPol,
    &row::headPosFineStat, &row::writGateSour,    &row::bufBdWritDataSour,    &row::headPosFineUserSettleTime,
    &row::bufBdDCMonSour,  &row::sensDCRRef,      &row::bufBdWritDataPolMode, &row::headPosFineMoveConfig,
    &row::writDCRRef,      &row::testMode,
};

constexpr double kStandardStroke = 7.5e-6;                       // metres to either side, until a table comes
constexpr double kMonitorVolts = 5, kMonitorStepsPerVolt = 6400; // of its converter

Clock::duration secondsOf(double seconds) {
    return std::chrono::round<Clock::duration>(std::chrono::duration<double>(seconds));
}

} // namespace

K7161::K7161(const BenchEntry& entry) : DspModule(entry, {.refused = kHardwareError, .aborted = kAborted}) {
    restart();
}

K7161::~K7161() {
    shutDown();
    if (writesAlways_) signalModel().watchTrack(nullptr);
}

void K7161::restart() {
    amplifier_.restart();
    sequences_ = {};
    settings_.clear();
    lowestPosition_ = -kStandardStroke;
    highestPosition_ = kStandardStroke;
    position_ = 0;
    watchGate();
    driveHead();
}

void K7161::sessionOpened() {
    std::lock_guard lock(mutex_);
    if (sessions_++ == 0) lines_.emplace(entry().resource);
}

void K7161::sessionClosed() {
    std::lock_guard lock(mutex_);
    if (--sessions_ > 0) return;
    lines_.reset();
    if (std::exchange(drivesHead_, false)) signalModel().releaseHead();
}

K7161::HeadState K7161::headState() {
    std::lock_guard lock(mutex_);
    const auto code = [this](const modules::Command& row) { return static_cast<std::int32_t>(setting(row)); };
    return {amplifier_.areCurrentsOn(),   amplifier_.writeAmperes(),      amplifier_.senseAmperes(),
            amplifier_.channel(),         amplifier_.polarity(),          code(row::writGateSour),
            code(row::bufBdWritDataSour), code(row::bufBdWritDataPolMode)};
}

std::vector<std::uint32_t> K7161::amplifierBlock(std::uint32_t code) {
    std::lock_guard lock(mutex_);
    return amplifier_.block(code);
}

void K7161::invalidateBlock(std::int16_t kind) {
    std::lock_guard lock(mutex_);
    amplifier_.invalidate(kind);
}

void K7161::setAmplifierFault(std::int16_t code, std::uint16_t bits) {
    std::lock_guard lock(mutex_);
    amplifier_.setFault(code, bits);
}

// Commands

std::int16_t K7161::execute(DspCommand& command) try {
    require(keepOrGive(command) || executeOwn(command) || amplifier_.execute(command) || sequences_.execute(command),
            kNotNow);
    drivesHead_ = sessions_ > 0;
    watchGate();
    driveHead();
    return 0;
} catch (const Refusal& refusal) {
    command.results.clear();
    return refusal.code;
}

bool K7161::keepOrGive(DspCommand& command) {
    for (const modules::Command* kept : kSettings) {
        if (command.number == kept->code()) {
            settings_[kept] = command.takeWords();
            return true;
        }
        if (kept->query != 0 && command.number == kept->query) {
            const double value = setting(*kept);
            if (kept->parameters[0].form == modules::Form::real)
                command.give(value);
            else
                command.give(static_cast<std::int32_t>(value));
            return true;
        }
    }
    return false;
}

/// Its first number.
double K7161::setting(const modules::Command& kept) const {
    const auto found = settings_.find(&kept);
    if (found == settings_.end() || found->second.empty()) return kept.parameters[0].atReset;
    if (kept.parameters[0].form == modules::Form::real) return std::bit_cast<float>(found->second.front());
    return static_cast<std::int32_t>(found->second.front());
}

bool K7161::executeOwn(DspCommand& command) {
    switch (command.number) {
    case row::calDataPiez.code():
        takePiezoTable(command);
        return true;
    case row::headPosFineImm.code():
        position_ = command.take<double>();
        return true;
    case row::initImmSeq.code():
        startSequences(command);
        return true;
    case row::initFreeRun.code():
        start({.points = {{command.take(), command.take<std::uint16_t>()}}, .isRepeated = true});
        goOnUnseen();
        return true;
    case row::aborFreeRun.code():
        stopMeasuring();
        return true;
    case row::bufBdDcMon_Q.code():
        giveMonitor(command);
        return true;
    case row::bufBdWritDataFflStat_Q.code():
        command.give(option("flipflop", "1") != "0");
        return true;
    case row::readRom.code():
        giveRom(command);
        return true;
    case row::headCassStat_Q.code():
        command.give(1);
        return true;
    case row::selfTest.code():
        return true;
    default:
        return false;
    }
}

/// The stage is ideal, so only the ends of its table count.
void K7161::takePiezoTable(DspCommand& command) {
    const std::int32_t points = command.take();
    command.take();                                               // the use of the offset
    const std::vector<std::uint32_t> pairs = command.takeWords(); // volts, position
    require(points >= 2 && std::ssize(pairs) == 2 * std::int64_t{points});
    const double first = std::bit_cast<float>(pairs[1]), last = std::bit_cast<float>(pairs.back());
    lowestPosition_ = std::min(first, last);
    highestPosition_ = std::max(first, last);
}

void K7161::giveRom(DspCommand& command) const {
    const modules::ProductInfo boards[] = {
        {{"B01", "00", "K7161-61001", serialNumber(), "K7161", "Head interface", "A01"}},
        {{"A01", "00", "K7301-48101", "JP73010001", "Control unit", "Head amplifier control unit", "A01"}},
        {{"A01", "00", option("buffer", "K7301-48201"), "JP73010002", "Buffer board", "Head amplifier buffer", "A01"}},
        {{"A01", "00", "K7301-48301", "JP73010003", "HA4020 board", "Head amplifier for four heads", "A01"}},
    };
    const auto [board, address, count] =
        std::array{command.take<std::size_t>(), command.take<std::size_t>(), command.take<std::size_t>()};
    require(board < std::size(boards) && address + count <= modules::ProductInfo::kWords);
    const std::vector<std::uint16_t> words = boards[board].block().words();
    command.results.assign(words.begin() + address, words.begin() + address + count);
}

void K7161::giveMonitor(DspCommand& command) const {
    const double source = setting(row::bufBdDCMonSour);
    const bool writesDirectCurrent =
        setting(row::writGateSour) == kGateHeldOpen && setting(row::bufBdWritDataSour) == kConstantWriteData;
    double volts = 0;
    if (source == +kSenseMonitor) volts = amplifier_.senseMonitorVolts();
    if (source == +kWriteMonitor && writesDirectCurrent) volts = amplifier_.writeAmperes() * SignalModel::kWriterOhms;
    require(std::abs(volts) <= kMonitorVolts, kOverflow);
    command.give(std::lround(volts * kMonitorStepsPerVolt));
    command.give(volts);
}

// Triggers

void K7161::startSequences(DspCommand& command) {
    Run run{.points = {}, .isRepeated = command.take() != 0};
    const bool loops = setting(row::segLoopMode) != 0;
    auto unrollNext = [&](SequenceType type) { return sequences_.unroll(command.take(), type, 0, loops); };

    const std::int32_t triggers = command.take();
    const auto intervals = sequences_.unroll(triggers, kTriggerSequence, 0, loops);
    const auto patterns = sequences_.unroll(triggers, kTriggerSequence, 1, loops);
    for (std::size_t i = 0; i < intervals.size(); ++i)
        run.points.push_back({static_cast<std::int32_t>(intervals[i].number),
                              static_cast<std::uint16_t>(static_cast<std::int32_t>(patterns[i].number))});
    // Nothing in the rig goes by the delay or the width of a pulse.
    unrollNext(kBnc1Sequence);
    unrollNext(kBnc2Sequence);
    run.positions.values = unrollNext(kHeadPositionSequence);
    run.writeCurrents.values = unrollNext(kWriteCurrentSequence);
    run.stimuli.values = unrollNext(kSenseStimulusSequence);
    start(std::move(run));
}

void K7161::start(Run run) {
    require(!isMeasuring(), kNotNow);
    measure([this, run = std::move(run)]() mutable { return goOn(run); });
}

/// Fires the trigger that is due, and gives the time to the next one.
std::optional<Clock::duration> K7161::goOn(Run& run) {
    if (run.point == run.points.size()) return std::nullopt;
    const Clock::duration busy = run.trigger < 0 ? Clock::duration{} : fire(run);
    if (++run.trigger >= triggersOf(run.points[run.point].interval)) {
        run.trigger = 0;
        ++run.point;
    }
    if (run.point == run.points.size()) {
        if (!run.isRepeated) return busy;
        run.point = run.positions.next = run.writeCurrents.next = run.stimuli.next = 0;
        goOnUnseen();
    }
    return std::max(busy, timeToTrigger(run.points[run.point].interval));
}

/// A list goes on with each sector, but not with the repetitions of a point. At its end the last value stays.
Clock::duration K7161::fire(Run& run) {
    const auto [interval, pattern] = run.points[run.point];
    auto next = [&](Run::List& list, PatternBit bit) -> const Sequences::Value* {
        const bool goesOn = pattern & bit && (interval == 0 || run.trigger == 0) && list.next < list.values.size();
        return goesOn ? &list.values[list.next++] : nullptr;
    };
    if (const auto* value = next(run.positions, kHeadPositionBit)) position_ = value->number;
    if (const auto* value = next(run.writeCurrents, kWriteCurrentBit)) amplifier_.setWriteCurrent(value->number);
    if (const auto* value = next(run.stimuli, kSenseStimulusBit)) amplifier_.setStimulus(value->mode, value->number);
    driveHead();

    Trigger trigger{static_cast<Lines>(pattern & kAllLines)};
    if (pattern & kMeasurementBit) trigger.lines |= static_cast<Lines>(setting(row::measTrigDest));
    if (interval == 0) {
        trigger.sector = run.trigger;
        trigger.sectors = triggersOf(interval);
    }
    trigger.secondsAfterIndex = setting(row::indTrigDel) + trigger.sector * setting(row::sectTime);
    trigger.secondsOfTurn = setting(row::trackTime);
    return lines_ ? lines_->raise(trigger) : Clock::duration{};
}

std::int32_t K7161::triggersOf(std::int32_t interval) const {
    if (interval == 0) return static_cast<std::int32_t>(setting(row::sectCoun));
    return interval < 0 ? -interval : 1;
}

Clock::duration K7161::timeToTrigger(std::int32_t interval) const {
    return secondsOf(interval == 0 ? setting(row::sectTime) : setting(row::trackTime) * std::max(1, interval));
}

void K7161::watchGate() {
    const bool writes = amplifier_.areCurrentsOn() && setting(row::writGateSour) == kGateHeldOpen;
    if (std::exchange(writesAlways_, writes) == writes) return;
    if (!writes) return signalModel().watchTrack(nullptr);
    signalModel().watchTrack([this] { harm("the head changes its track with the write gate held open"); });
}

/// The stage stops at the ends of its stroke, and rests in the middle while it is switched off.
void K7161::driveHead() {
    if (!drivesHead_) return;
    const double wanted = position_ + setting(row::headPosFineZero);
    SignalModel& signal = signalModel();
    signal.setHeadOffset(setting(row::headPosFineStat) != 0 ? std::clamp(wanted, lowestPosition_, highestPosition_) : 0,
                         setting(row::headPosFineCoef));
    signal.setWriteCurrent(amplifier_.writeAmperes());
    signal.setSenseCurrent(amplifier_.senseAmperes());
    signal.setHeadGain(20 * std::log10(std::abs(amplifier_.readGain())));
}

} // namespace rig
