// Commands of the read channel module but for its measurements, which stand in k7167_measurement.cpp.
#include "rig/modules/k7167.h"

#include "modules/common/rom_block.h"
#include "modules/vmxt7167/commands.h"
#include "rig/models.h"

#include <algorithm>

namespace rig {

namespace manual = modules::k7167;

namespace {

const Model<K7167> model("K7167");

// Return codes of the module's manual.
enum : std::int16_t {
    kRefusedParameter = -1,
    kUnknownHandle = -10,
    kNoRoom = -12,
    kTimeOut = -15,
    kAllSegmentsDefined = -80,
    kHardwareError = -100,
    kUnknownCommand = -101,
};

constexpr std::size_t kSegmentsOfAType = 128;
constexpr std::size_t kSequences = 32;
constexpr std::uint32_t kPatternBits = 0x413002; // bit count of the pattern that was shown last
constexpr std::uint32_t kRegisterAddresses = 0x416400, kRegisterValues = 0x416800;

// Settings that the module only keeps and gives back, with the value after power-on.
struct Setting {
    const modules::Command& command;
    std::uint32_t atPowerOn = 0;
};
constexpr Setting kSettings[] = {
    {manual::outpGateSel},      {manual::outpGatePol},    {manual::inpGatePol},      {manual::trigSour},
    {manual::armSour},          {manual::userSyncStat},   {manual::sectCoun, 1},     {manual::sectPrePattLeng, 28},
    {manual::sectDataLeng, 12}, {manual::sectTrigSour},   {manual::writGateDest},    {manual::syncWindMode},
    {manual::rawDataAccStat},   {manual::readErrRep, 1},  {manual::burstLengThr, 1}, {manual::burstFlagThr},
    {manual::byteLeng, 8},      {manual::romSize, 0x2000}};

// Patterns by the number that the pattern query has for them.
enum : std::uint32_t { kDataSegment, kPreamble, kSync, kFirstSync, kUserSync };

constexpr std::size_t kRomWords = 0x40000, kBoardBlock = 256;

/// As the board leaves the factory: who it is, and which read channel it carries.
std::vector<std::uint16_t> factoryRom() {
    const modules::ProductInfo product{
        {"C01", "00", "K7167-21004", "JP00000001", "RC8011", "Read channel, 8 and 10 bits", "A01"}};
    modules::RomBlock board;
    board.addNumber(0x2000);                             // words of the ROM
    board.addNumber(std::bit_cast<std::uint32_t>(4e7f)); // reference clock
    board.addText("rc8011", 32);

    std::vector<std::uint16_t> rom(kRomWords);
    std::ranges::copy(product.block().words(), rom.begin());
    std::ranges::copy(board.words(), rom.begin() + kBoardBlock);
    return rom;
}

std::vector<bool> bitsOf(const std::vector<std::uint32_t>& words, std::size_t count) {
    std::vector<bool> bits(std::min(count, words.size() * 32));
    for (std::size_t i = 0; i < bits.size(); ++i)
        bits[i] = words[i / 32] >> (31 - i % 32) & 1;
    return bits;
}

/// A feedback shift register of 16 bits; the coefficient names its taps.
std::vector<bool> pseudoRandomBits(std::int32_t coefficient, std::int32_t initialValue) {
    constexpr std::size_t kShownBits = 32768;
    std::vector<bool> bits(kShownBits);
    auto state = static_cast<std::uint16_t>(initialValue);
    for (std::size_t i = 0; i < bits.size(); ++i) {
        bits[i] = std::popcount(static_cast<std::uint16_t>(state & coefficient)) & 1;
        state = static_cast<std::uint16_t>(state << 1 | bits[i]);
    }
    return bits;
}

} // namespace

const K7167::Row K7167::kCommands[] = {
    {manual::kStore.createSequence, &K7167::createSequence},
    {manual::kStore.loadSequence, &K7167::loadSequence},
    {manual::kStore.deleteSequence, &K7167::deleteSequence},
    {manual::kStore.deleteSequences, &K7167::deleteSequences},
    {manual::kStore.createSegment, &K7167::createSegment},
    {manual::kStore.loadSegment, &K7167::loadSegment},
    {manual::kStore.deleteSegment, &K7167::deleteSegment},
    {manual::kStore.deleteSegments, &K7167::deleteSegments},
    {manual::selectSeq.code(), &K7167::selectSequence},
    {manual::startSeq.code(), &K7167::startSequence},
    {manual::segCle.code(), &K7167::defineDataSegment},
    {manual::showDataSegment.code(), &K7167::showPattern},
    {manual::segPran.query, &K7167::queryDataSegment},
    {manual::segTypeQ.code(), &K7167::queryDataSegmentType},
    {manual::prePatt.code(), &K7167::setPattern},
    {manual::firstSyncPatt.code(), &K7167::setPattern},
    {manual::userSyncPatt.code(), &K7167::setUserSync},
    {manual::userSyncPositionQ.code(), &K7167::queryUserSync},
    {manual::sectByteCounQ.code(), &K7167::sectorBytes},
    {manual::sectTrigEnableDelay.code(), &K7167::succeed},
    {manual::gatePer.code(), &K7167::setGatePeriod},
    {manual::writGateDel.code(), &K7167::succeed},
    {manual::writGateAper.code(), &K7167::succeed},
    {manual::readGateDel.code(), &K7167::succeed},
    {manual::readGateAper.code(), &K7167::succeed},
    {manual::syncWind.code(), &K7167::succeed},
    {manual::sectStat.code(), &K7167::sectorState},
    {manual::sectStatQ.code(), &K7167::querySectorState},
    {manual::errThr.code(), &K7167::setErrorThreshold},
    {manual::fetchQ.code(), &K7167::fetch},
    {manual::allocOperRegs.code(), &K7167::loadRegisterList},
    {manual::freeOperRegs.code(), &K7167::freeRegisterList},
    {manual::allocSeqRegs.code(), &K7167::loadRegisterList},
    {manual::freeSeqRegs.code(), &K7167::freeRegisterList},
    {manual::allocChanQualRegs.code(), &K7167::succeed},
    {manual::freeChanQualRegs.code(), &K7167::succeed},
    {manual::selectOper.code(), &K7167::selectOperation},
    {manual::startOper.code(), &K7167::startOperation},
    {manual::startFrun.code(), &K7167::startOperation},
    {manual::selfTest.code(), &K7167::succeed},
    {manual::selfTestResultQ.code(), &K7167::selfTestResult},
    {manual::memTest.code(), &K7167::succeed},
    {manual::memTestResultQ.code(), &K7167::memoryTestResult},
    {manual::writeRom.code(), &K7167::writeRom},
    {manual::readRom.code(), &K7167::readRom},
    {manual::writeIo.code(), &K7167::writeIo},
    {manual::readIo.code(), &K7167::readIo},
    {manual::readChanReg.code(), &K7167::writeRegister},
    {manual::readChanRegQ.code(), &K7167::readRegister},
    {manual::readChanMultReg.code(), &K7167::moveRegisters},
    {manual::readChanMultRegQ.code(), &K7167::moveRegisters},
    {manual::dcBusQ.code(), &K7167::supplyVoltage},
};

K7167::K7167(const BenchEntry& entry)
    : DspModule(entry, {.refused = kHardwareError, .aborted = kTimeOut}), rom_(factoryRom()) {
    restart();
    listenAs(TriggerInput::Role::writer);
}

void K7167::restart() {
    state_ = {};
    for (const Setting& setting : kSettings)
        state_.settings[setting.command.code()] = setting.atPowerOn;
    state_.patterns[kPreamble] = state_.patterns[kFirstSync] = std::vector<bool>(8);
}

std::int16_t K7167::execute(DspCommand& command) {
    for (const Setting& setting : kSettings) {
        const std::uint32_t set = setting.command.code(), query = setting.command.query;
        if (command.number == set) state_.settings[set] = command.take<std::uint32_t>();
        if (command.number == query) command.give(state_.settings[set]);
        if (command.number == set || command.number == query) return 0;
    }
    for (const Row& row : kCommands)
        if (row.command == command.number) return (this->*row.handler)(command);
    return kUnknownCommand;
}

// Data segments and patterns

std::int16_t K7167::defineDataSegment(DspCommand& command) {
    DataSegment segment{.type = command.take<std::uint32_t>()};
    if (segment.type == 0) {
        auto number = command.take<std::uint32_t>();
        if (number >= state_.dataSegments.size()) return kRefusedParameter;
        state_.dataSegments[number] = {};
        return 0;
    }
    auto free = std::find_if(state_.dataSegments.begin(), state_.dataSegments.end(),
                             [](const DataSegment& old) { return old.type == 0; });
    if (free == state_.dataSegments.end()) return kAllSegmentsDefined;
    if (segment.type == 1) {
        segment.coefficient = command.take();
        segment.initialValue = command.take();
        segment.bits = pseudoRandomBits(segment.coefficient, segment.initialValue);
    } else {
        auto bits = command.take<std::uint32_t>();
        segment.bits = bitsOf(command.takeWords(), bits);
    }
    *free = std::move(segment);
    command.give(free - state_.dataSegments.begin());
    return 0;
}

std::int16_t K7167::queryDataSegment(DspCommand& command) {
    const DataSegment& segment = state_.dataSegments[command.take<std::uint32_t>() % 4];
    command.give(segment.coefficient);
    command.give(segment.initialValue);
    return 0;
}

std::int16_t K7167::queryDataSegmentType(DspCommand& command) {
    command.give(state_.dataSegments[command.take<std::uint32_t>() % 4].type);
    return 0;
}

/// Packs a pattern into the parameter area, first bit in the top bit of the first word.
std::int16_t K7167::showPattern(DspCommand& command) {
    auto number = command.take<std::uint32_t>();
    const std::vector<bool>& bits = number == kDataSegment ? state_.dataSegments[command.take<std::uint32_t>() % 4].bits
                                                           : state_.patterns[number == kSync ? kFirstSync : number];
    std::vector<std::uint32_t> words((bits.size() + 31) / 32);
    for (std::size_t i = 0; i < bits.size(); ++i)
        words[i / 32] |= static_cast<std::uint32_t>(bits[i]) << (31 - i % 32);
    setMemory(modules::dsp_mailbox::kParameters, words);
    setMemory(kPatternBits, static_cast<std::uint32_t>(bits.size()));
    return 0;
}

std::int16_t K7167::setPattern(DspCommand& command) {
    auto bits = command.take<std::uint32_t>();
    state_.patterns[command.number == manual::prePatt.code() ? kPreamble : kFirstSync] =
        bitsOf(command.takeWords(), bits);
    return 0;
}

std::int16_t K7167::setUserSync(DspCommand& command) {
    state_.userSyncPosition = command.take<std::uint32_t>();
    auto bits = command.take<std::uint32_t>();
    state_.patterns[kUserSync] = bitsOf(command.takeWords(), bits);
    return 0;
}

std::int16_t K7167::queryUserSync(DspCommand& command) {
    command.give(state_.userSyncPosition);
    return 0;
}

/// Preamble, sync mark and data.
std::int16_t K7167::sectorBytes(DspCommand& command) {
    command.give(setting(manual::sectPrePattLeng) + state_.patterns[kFirstSync].size() / setting(manual::byteLeng) +
                 setting(manual::sectDataLeng));
    return 0;
}

std::int16_t K7167::sectorState(DspCommand& command) {
    auto sector = command.take<std::uint32_t>();
    state_.sectorStates[sector] = command.take<std::uint32_t>();
    return 0;
}

std::int16_t K7167::querySectorState(DspCommand& command) {
    auto found = state_.sectorStates.find(command.take<std::uint32_t>());
    command.give(found == state_.sectorStates.end() ? 1u : found->second);
    return 0;
}

std::int16_t K7167::setGatePeriod(DspCommand& command) {
    state_.gatePeriodSeconds = command.take<double>();
    return 0;
}

std::int16_t K7167::setErrorThreshold(DspCommand& command) {
    state_.errorThreshold = command.take<double>();
    return 0;
}

// Segments and sequences

std::int16_t K7167::createSegment(DspCommand& command) {
    auto type = command.take<std::uint32_t>();
    auto sameType = [&](const auto& segment) { return segment.second.type == type; };
    if (std::count_if(state_.segments.begin(), state_.segments.end(), sameType) >= std::ptrdiff_t{kSegmentsOfAType})
        return kNoRoom;
    state_.segments[++state_.lastHandle] = {type, {}};
    command.give(state_.lastHandle);
    return 0;
}

std::int16_t K7167::loadSegment(DspCommand& command) {
    auto type = command.take<std::uint32_t>();
    auto found = state_.segments.find(command.take());
    if (found == state_.segments.end() || found->second.type != type) return kUnknownHandle;
    found->second.values = command.takeWords(command.take<std::uint32_t>());
    return 0;
}

std::int16_t K7167::deleteSegment(DspCommand& command) {
    command.take();
    return state_.segments.erase(command.take()) ? 0 : kUnknownHandle;
}

std::int16_t K7167::deleteSegments(DspCommand& command) {
    auto type = command.take<std::uint32_t>();
    std::erase_if(state_.segments, [&](const auto& segment) { return segment.second.type == type; });
    return 0;
}

std::int16_t K7167::createSequence(DspCommand& command) {
    if (state_.sequences.size() >= kSequences) return kNoRoom;
    state_.sequences[++state_.lastHandle] = {};
    command.give(state_.lastHandle);
    return 0;
}

std::int16_t K7167::loadSequence(DspCommand& command) {
    auto found = state_.sequences.find(command.take());
    if (found == state_.sequences.end()) return kUnknownHandle;
    std::vector<Step> steps(std::min(command.take<std::uint32_t>(), 1024u));
    for (Step& step : steps) {
        step.points = command.take();
        for (std::int32_t& segment : step.segments) {
            segment = command.take();
            if (!state_.segments.contains(segment)) return kUnknownHandle;
        }
    }
    found->second = std::move(steps);
    return 0;
}

std::int16_t K7167::deleteSequence(DspCommand& command) {
    return state_.sequences.erase(command.take()) ? 0 : kUnknownHandle;
}

std::int16_t K7167::deleteSequences(DspCommand&) {
    state_.sequences.clear();
    return 0;
}

// Read channel and board

/// A list for an operation or for before and after a sequence.
std::int16_t K7167::loadRegisterList(DspCommand& command) {
    auto& list = state_.registerLists[{command.number, command.take<std::uint32_t>()}];
    list.resize(std::min(command.take<std::uint32_t>(), 16u));
    for (RegisterField& field : list) {
        field.address = command.take();
        field.upperBit = command.take();
        field.lowerBit = command.take();
        field.value = command.take<std::uint32_t>();
    }
    return 0;
}

std::int16_t K7167::freeRegisterList(DspCommand& command) {
    state_.registerLists.erase({command.number - 1, command.take<std::uint32_t>()});
    return 0;
}

namespace {

std::uint32_t maskOf(std::int32_t upperBit, std::int32_t lowerBit) {
    return 0xFFFFu >> (15 - (upperBit & 15)) & 0xFFFFu << (lowerBit & 15);
}

} // namespace

/// Address -1 stands for no register.
void K7167::setRegister(const RegisterField& field) {
    if (field.address < 0) return;
    std::uint16_t& value = state_.registers[field.address];
    std::uint32_t mask = maskOf(field.upperBit, field.lowerBit);
    value = static_cast<std::uint16_t>((value & ~mask) | (field.value << (field.lowerBit & 15) & mask));
}

std::int16_t K7167::writeRegister(DspCommand& command) {
    RegisterField field;
    field.address = command.take();
    field.upperBit = command.take();
    field.lowerBit = command.take();
    field.value = command.take<std::uint32_t>();
    setRegister(field);
    return 0;
}

std::int16_t K7167::readRegister(DspCommand& command) {
    std::uint32_t value = readRegister(command.take());
    auto upperBit = command.take(), lowerBit = command.take();
    command.give((value & maskOf(upperBit, lowerBit)) >> (lowerBit & 15));
    return 0;
}

std::uint16_t K7167::readRegister(std::int32_t address) const {
    constexpr std::int32_t kRevisionAddress = 0;
    constexpr std::uint16_t kChipRevision = 0x0102;
    if (address == kRevisionAddress) return kChipRevision;
    auto found = state_.registers.find(address);
    return found == state_.registers.end() ? 0 : found->second;
}

/// Whole registers: writes or reads those whose addresses stand in the memory.
std::int16_t K7167::moveRegisters(DspCommand& command) {
    auto count = std::min(command.take<std::uint32_t>(), 1024u);
    for (std::uint32_t i = 0; i < count; ++i) {
        auto address = static_cast<std::int32_t>(memory(kRegisterAddresses + i));
        if (command.number == manual::readChanMultReg.code())
            setRegister({address, 15, 0, memory(kRegisterValues + i)});
        else
            setMemory(kRegisterValues + i, address < 0 ? 0u : readRegister(address));
    }
    return 0;
}

void K7167::setRomWord(std::size_t address, std::uint16_t word) {
    std::lock_guard lock(mutex_);
    rom_.at(address) = word;
}

std::int16_t K7167::writeRom(DspCommand& command) {
    auto address = command.take<std::uint32_t>();
    auto words = command.takeWords(command.take<std::uint32_t>());
    if (address + words.size() > rom_.size()) return kRefusedParameter;
    std::copy(words.begin(), words.end(), rom_.begin() + address);
    return 0;
}

std::int16_t K7167::readRom(DspCommand& command) {
    auto address = command.take<std::uint32_t>(), count = command.take<std::uint32_t>();
    if (count > modules::dsp_mailbox::kParameterWords || address > rom_.size() - count) return kRefusedParameter;
    command.results.assign(rom_.begin() + address, rom_.begin() + address + count);
    return 0;
}

std::int16_t K7167::writeIo(DspCommand& command) {
    auto address = command.take<std::uint32_t>();
    state_.io[address] = command.take<std::uint32_t>();
    return 0;
}

std::int16_t K7167::readIo(DspCommand& command) {
    command.give(state_.io[command.take<std::uint32_t>()]);
    return 0;
}

namespace {

constexpr double kSupplyVolts[] = {0.0, 1.5, 3.3, 5.0, -5.2, 12.0, -12.0, -2.0};
constexpr int kSelfTests = 12;

} // namespace

std::int16_t K7167::selfTestResult(DspCommand& command) {
    for (int test = 0; test < kSelfTests; ++test)
        command.give(0);
    for (double volts : kSupplyVolts)
        command.give(volts);
    return 0;
}

std::int16_t K7167::memoryTestResult(DspCommand& command) {
    command.results.assign(4, 0);
    return 0;
}

std::int16_t K7167::supplyVoltage(DspCommand& command) {
    command.give(kSupplyVolts[command.take<std::uint32_t>() % std::size(kSupplyVolts)]);
    return 0;
}

} // namespace rig
