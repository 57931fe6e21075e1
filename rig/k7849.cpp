#include "rig/k7849.h"

#include "rig/models.h"
#include "rig/signal/signal_model.h"
#include "spinstand/micro/geometry.h"
#include "spinstand/micro/statuses.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <numbers>
#include <utility>

namespace rig {

using namespace spinstand::micro;
using namespace spinstand::micro::command;

namespace {

using State = K7849::State;
using std::uint32_t;

constexpr std::uint8_t kCommandFailed = 0x01, kSenselessStatus = 0xEE;
constexpr char kFirmware[sizeof(Text)] = "K7849 1.00";
// Where single commands reach into the spindle's block.
constexpr std::size_t kRotationByte = 0, kClockByte = 3, kDriverBytes = 4;

void require(bool condition, Status refusal = kInvalidArgument) {
    if (!condition) throw Failure{refusal};
}

template <typename Block>
void store(State& state, const Block& block) {
    std::memcpy(&state.memory[Block::kAddress], &block, sizeof block);
}

template <typename Block>
Block stored(const State& state) {
    BytesOf<Block> bytes;
    std::copy_n(&state.memory[Block::kAddress], bytes.size(), bytes.begin());
    return std::bit_cast<Block>(bytes);
}

std::string hexOf(std::span<const std::uint8_t> packet) {
    std::string text;
    for (std::uint8_t byte : packet) {
        char digits[4];
        std::snprintf(digits, sizeof digits, text.empty() ? "%02X" : " %02X", byte);
        text += digits;
    }
    return text;
}

// The arm

void showSensors(State& state) {
    state.set(bit::kAtHome, state.position == kHome);
    state.set(bit::kAtOuter, state.position == kOuter);
    state.set(bit::kAtInner, state.position == kInner);
    state.set(bit::kLockedDown, state.lockdown);
    state.set(bit::kStopperIsUp, !state.stopperDown);
    state.set(bit::kStopperIsDown, state.stopperDown);
}

double millimetresAt(const State& state, double degreesFromHome) {
    const auto arm = stored<ConfigurationBlock>(state);
    const double angle = (degreesFromHome + kHomeAngle) * std::numbers::pi / 180;
    const double along = arm.pivotToHead, across = arm.headOffset;
    return std::hypot(arm.pivotToSpindle - along * std::sin(angle) - across * std::cos(angle),
                      along * std::cos(angle) - across * std::sin(angle));
}

void swingTo(State& state, double degreesFromHome) {
    require(!state.is(bit::kEmergency), kEmergencySwitchOn);
    state.degreesFromHome = degreesFromHome;
    const double radius = millimetresAt(state, degreesFromHome);
    if (std::isfinite(radius)) signalModel().setHeadRadius(radius * kMetresPerMillimetre);
}

enum class Zone { outside, overDisk, inside };

Zone zoneAt(const State& state, double degreesFromHome) {
    constexpr double kMargin = 0.1;                // mm; a little more than a pulse
    constexpr double kAtSpindle = 90 - kHomeAngle; // further on the radius grows again
    const auto disk = stored<FactoryBlock>(state);
    const double radius = millimetresAt(state, std::min(degreesFromHome, kAtSpindle));
    if (radius < disk.minRadius - kMargin) return Zone::inside;
    return radius <= disk.maxRadius + kMargin ? Zone::overDisk : Zone::outside;
}

bool restsOnDisk(const State& state) {
    return state.loader != kLoaderUp.yes && (state.motor == kMotorOff || state.motor == kMotorStandby) &&
           zoneAt(state, state.degreesFromHome) == Zone::overDisk;
}

/// What a command has done to the head, if anything. The arm was at `from` before it.
const char* harmDone(const State& state, double from, bool rested) {
    if (state.loader == kLoaderUp.yes) return nullptr;
    if (zoneAt(state, from) != zoneAt(state, state.degreesFromHome)) return "the lowered head crosses the disk's edge";
    if (!restsOnDisk(state)) return nullptr;
    if (!rested) return "the lowered head is on a disk that stands";
    return from != state.degreesFromHome ? "the lowered head slides over a disk that stands" : nullptr;
}

double degreesOf(uint32_t pulses) { return static_cast<std::int16_t>(pulses) * kDegreesPerPulse; }

void goTo(State& state, uint32_t position) {
    const auto arm = stored<ConfigurationBlock>(state);
    require(position <= kArbitrary && position != 3);
    if (position == kInner) swingTo(state, arm.innerStopper - kHomeAngle);
    if (position == kOuter) swingTo(state, arm.outerStopper - kHomeAngle);
    if (position == kHome) swingTo(state, 0);
    if (position == kLoad) swingTo(state, degreesOf(state.loadPulses));
    state.position = position;
}

// The commands

struct Call {
    State& state;
    uint32_t argument;
    K7849::Bytes& block; // as it came, or as it is to go
    uint32_t reply = 0;

    std::span<std::uint8_t> memory() const {
        const uint32_t address = argument >> 8, length = argument & 0xFF;
        require(0 < length && length <= kLongestBlock && address + length <= kMemoryBytes);
        return std::span(state.memory).subspan(address, length);
    }
    std::uint8_t& cpldRegister(uint32_t address) const {
        require(address < state.registers.size());
        return state.registers[address];
    }
    void take(std::span<std::uint8_t> place) const {
        require(block.size() == place.size(), kCommandFailed);
        std::ranges::copy(block, place.begin());
    }
    void give(const auto& bytes) const { block.assign(std::begin(bytes), std::end(bytes)); }
    void answer(const Flag& flag, bool yes) { reply = yes ? flag.yes : flag.no; }
};

template <uint32_t State::*value, uint32_t highest = 0xFFFF>
void keep(Call& call) {
    require(call.argument <= highest);
    call.state.*value = call.argument;
}

template <uint32_t State::*value>
void tell(Call& call) {
    call.reply = call.state.*value;
}

template <std::size_t offset, std::size_t bytes>
void keepInSpindleBlock(Call& call) {
    putNumber(std::span(call.state.spindleBlock).subspan(offset, bytes), call.argument);
}

template <std::size_t offset, std::size_t bytes>
void tellOfSpindleBlock(Call& call) {
    call.reply = numberIn(std::span(call.state.spindleBlock).subspan(offset, bytes));
}

void switchMotor(Call& call) {
    require(call.argument != kMotorRuns || !call.state.is(bit::kEmergency), kEmergencySwitchOn);
    keep<&State::motor, kMotorRuns>(call);
}

void moveLoader(Call& call) {
    require(call.argument == kLoaderUp.yes || call.argument == kLoaderUp.no);
    call.state.loader = call.argument;
}

void loadAtPulses(Call& call) {
    swingTo(call.state, degreesOf(call.state.loadPulses + call.argument));
    call.state.position = kLoad;
}

void jog(Call& call) {
    const bool inwards = call.argument >> 16;
    swingTo(call.state, call.state.degreesFromHome + (inwards ? 1 : -1) * degreesOf(call.argument));
}

void setDac(Call& call) {
    require(call.argument >> 8 < call.state.dacs.size());
    call.state.dacs[call.argument >> 8] = call.argument & 0xFF;
}

struct Row {
    Command command;
    void (*run)(Call&);
};

// clang-format off
constexpr Row kRows[] = {
    {kOpen,              [](Call&) {}},
    {kReset,             [](Call& c) { c.state.deviceStatus = 0; }},
    {kClose,             [](Call&) {}},
    {kSpindleMotor,      switchMotor},
    {kSpindleMotorQ,     tell<&State::motor>},
    {kStagePosition,     [](Call& c) { goTo(c.state, c.argument); }},
    {kStagePositionQ,    tell<&State::position>},
    {kSpeedCode,         keep<&State::speedCode>},
    {kSpeedCodeQ,        tell<&State::speedCode>},
    {kCounterClockwise,  keepInSpindleBlock<kRotationByte, 1>},
    {kCounterClockwiseQ, tellOfSpindleBlock<kRotationByte, 1>},
    {kMemoryRead,        [](Call& c) { c.give(c.memory()); }},
    {kMemoryWrite,       [](Call& c) { c.take(c.memory()); }},
    {kDeviceMode,        keep<&State::mode>},
    {kDeviceStatusQ,     tell<&State::deviceStatus>},
    {kLoadAtPulses,      loadAtPulses},
    {kFirmwareRevisionQ, [](Call& c) { c.give(kFirmware); }},
    {kLockdown,          keep<&State::lockdown, 1>},
    {kLockdownQ,         tell<&State::lockdown>},
    {kStopperDown,       keep<&State::stopperDown, 1>},
    {kStopperDownQ,      tell<&State::stopperDown>},
    {kStageMotor,        keep<&State::stageMotor, 3>},
    {kStageMotorQ,       tell<&State::stageMotor>},
    {kLockdownSensed,    tell<&State::lockdown>},
    {kStopperSensed,     tell<&State::stopperDown>},
    {kJog,               jog},
    {kStageBlock,        [](Call& c) { c.take(c.state.stageBlock); }},
    {kStageBlockQ,       [](Call& c) { c.give(c.state.stageBlock); }},
    {kEmergencySensed,   [](Call& c) { c.answer(kEmergencySensed, c.state.is(bit::kEmergency)); }},
    {kCoverOpenSensed,   [](Call& c) { c.answer(kCoverOpenSensed, c.state.is(bit::kCoverIsOpen)); }},
    {kMove,              [](Call& c) { swingTo(c.state, c.state.degreesFromHome + degreesOf(c.argument)); }},
    {kSpinstandType,     keep<&State::type>},
    {kLoadPosition,      keep<&State::loadPulses>},
    {kLoadPositionQ,     tell<&State::loadPulses>},
    {kFaceDown,          keep<&State::faceDown, 1>},
    {kClockSource,       keepInSpindleBlock<kClockByte, 1>},
    {kClockSourceQ,      tellOfSpindleBlock<kClockByte, 1>},
    {kSpindleDriver,     keepInSpindleBlock<kDriverBytes, 2>},
    {kSpindleDriverQ,    tellOfSpindleBlock<kDriverBytes, 2>},
    {kSpindleBlock,      [](Call& c) { c.take(c.state.spindleBlock); }},
    {kSpindleBlockQ,     [](Call& c) { c.give(c.state.spindleBlock); }},
    {kSpindleSetSensed,  [](Call& c) { c.answer(kSpindleSetSensed, c.state.is(bit::kSpindleSet)); }},
    {kDriverDownSensed,  tell<&State::driverUp>},
    {kLoaderUpQ,         tell<&State::loader>},
    {kLoaderUp,          moveLoader},
    {kRegisterRead,      [](Call& c) { c.reply = c.cpldRegister(c.argument); }},
    {kRegisterWrite,     [](Call& c) { c.cpldRegister(c.argument >> 8) = static_cast<std::uint8_t>(c.argument); }},
    {kPiezoDac,          setDac},
    {kPiezoLoopClosed,   keep<&State::piezoLoop, 1>},
};
// clang-format on

Text textOf(std::string_view words) {
    Text text = {};
    words.copy(text.data(), text.size());
    return text;
}

const Model<K7849> model("K7849");

} // namespace

K7849::K7849(const BenchEntry& entry) : Instrument(entry), refusal_(kCommandFailed) {
    store(state_, StageBlock{0, {200, 200, 100, 50, 100, 5000, 300, 300, 3000, 1000, 0}});
    store(state_, SpindleBlock{});
    store(state_, IdentityBlock{textOf("A.01"), textOf(option("serial", "JP00007849")), textOf("PZ00000001")});
    store(state_, PiezoCalibrationBlock{});
    store(state_, PiezoControlBlock{});
    store(state_, ConfigurationBlock{});
    store(state_, FactoryBlock{.minRadius = 12.5f, .maxRadius = 47.5f});
    const std::span memory(state_.memory);
    putNumber(memory.subspan(kChecksumAddress), checksumOf(memory.first(kSummedBytes)));

    for (const Bit& active : {bit::kVacuumOk, bit::kSpindleAt24V, bit::kSpindleSet, bit::kSpindleCable,
                              bit::kSwitchedToCw, bit::kPiezoBalanced})
        state_.set(active, true);
    for (const Bit& inactive : {bit::kOverheat, bit::kEmergency, bit::kCoverIsOpen, bit::kClamp})
        state_.set(inactive, false);
    showSensors(state_);
}

K7849::State K7849::state() const {
    std::lock_guard lock(mutex_);
    return state_;
}

void K7849::change(const std::function<void(State&)>& change) {
    std::lock_guard lock(mutex_);
    change(state_);
}

void K7849::refuse(std::uint8_t status, std::string start, int times) {
    std::lock_guard lock(mutex_);
    refusal_ = status;
    fail(Fault::refuse, std::move(start), times);
}

void K7849::vanishAfter(int transfers) {
    std::lock_guard lock(mutex_);
    transfersLeft_ = transfers;
}

bool K7849::plugIn() {
    std::lock_guard lock(mutex_);
    blockOut_.clear();
    reply_ = blockIn_ = std::nullopt;
    return std::exchange(transfersLeft_, std::nullopt).value_or(0) < 0;
}

std::optional<std::size_t> K7849::transfer(std::uint16_t pipe, std::span<std::uint8_t> buffer) {
    std::lock_guard lock(mutex_);
    if (transfersLeft_ && --*transfersLeft_ < 0) return std::nullopt;
    if (buffer.empty() || buffer.size() > kLongestBlock || pipe > kBlockOutPipe) return std::nullopt;
    if (pipe == kBlockOutPipe) blockOut_.assign(buffer.begin(), buffer.end());
    if (pipe == kCommandPipe) execute(buffer);
    if (pipe == kBlockOutPipe || pipe == kCommandPipe) return buffer.size();

    // A real host would wait for ever for what is not there, and have an overrun with a buffer too small.
    const auto waiting = std::exchange(pipe == kReplyPipe ? reply_ : blockIn_, std::nullopt);
    if (!waiting || waiting->size() > buffer.size()) return std::nullopt;
    std::ranges::copy(*waiting, buffer.begin());
    return waiting->size();
}

void K7849::sessionClosed() { signalModel().setHeadLifted(false); }

void K7849::execute(std::span<const std::uint8_t> packet) {
    const Fault fault = isWatched() ? command(hexOf(packet)) : Fault::none;
    const auto row = std::ranges::find(kRows, packet[0], [](const Row& each) { return each.command.opcode; });
    const Command known = row == std::end(kRows) ? Command{} : row->command;
    Bytes block = std::exchange(blockOut_, {});
    Call call = {state_, numberIn(packet.subspan(1)), block};

    const double from = state_.degreesFromHome;
    const bool rested = restsOnDisk(state_);
    const Status status = kBorder.statusOf([&] {
        require(row != std::end(kRows) && packet.size() == 1u + known.argumentBytes, kCommandFailed);
        require(fault != Fault::refuse, refusal_);
        require(fault != Fault::garbage, kSenselessStatus);
        row->run(call);
    });
    if (const char* what = harmDone(state_, from, rested)) harm(what + (" (" + hexOf(packet) + ")"));
    signalModel().setHeadLifted(state_.loader == kLoaderUp.yes);
    if (known.opcode != kRegisterRead.opcode) showSensors(state_);

    reply_ = Bytes(1u + known.replyBytes, static_cast<std::uint8_t>(status));
    putNumber(std::span(*reply_).subspan(1), call.reply);
    // A block that nobody fetched stays in the pipe, ahead of the next one.
    if (!blockIn_ && known.bulk == Bulk::in && status == 0) blockIn_ = block;
    if (!blockIn_ && known.bulk == Bulk::inEvenAfterRefusal) blockIn_ = status == 0 ? block : Bytes(kSpindleBlockBytes);

    if (Bytes& last = blockIn_ ? *blockIn_ : *reply_; fault == Fault::cut) last.resize(last.size() / 2);
    if (fault == Fault::timeOut || fault == Fault::lost) reply_ = blockIn_ = std::nullopt;
}

} // namespace rig
