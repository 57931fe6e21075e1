#include "rig/modules/k7161/amplifier.h"

#include "modules/vmxt7161/commands.h"
#include "platform/failure.h"
#include "rig/modules/k7161/refusal.h"
#include "rig/signal/signal_model.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <string>
#include <string_view>
#include <utility>

namespace rig::k7161 {

using namespace modules::k7161;
namespace row = modules::k7161::command;

namespace {

constexpr std::size_t kHeaderWords = 3; // of a block: type, version, time stamp
constexpr std::size_t kUhaWords = 16;   // constants of an amplifier of the UHA type
constexpr double kShuntOhms = 100;      // on which the monitor sees the current of a voltage bias

Amplifier::Words withHeader(Amplifier::Words words) {
    words.insert(words.begin(), {1, 1, 0});
    return words;
}

Amplifier::Words terminated(std::string_view text) {
    Amplifier::Words words(text.begin(), text.end());
    words.push_back(0);
    return words;
}

/// Only what the simulation goes by.
std::map<std::uint32_t, Amplifier::Words> factoryBlocks() {
    const haBdDefInfo_t board{1, "CHIP_SELECT", "BIAS_ON", "FAULT", 1, 0, 1, 0, 0, 1, 0};

    haIcDepInfo_t ic{};
    ic.regHeadSelectMaxVal = 3;
    ic.regGain.push_back({regMap_t::kRegister, 3, 0x03, 0});
    ic.regZin.push_back({regMap_t::kRegister, 3, 0x04, 2});
    ic.senseStimulusMode = ic.sensePolMode = {0, 1, 2, -1, -1, -1, -1, -1};

    haCtrlSWInfo_t control{};
    control.regInitVal.push_back({3, 1});

    auto line = [](float ohms, float step, float lowest, float highest) {
        return calLine_t{ohms, {{}, {step}, {lowest}}, lowest, highest};
    };
    haCalInfo_t calibration{line(12, 4e-4f, 0, 0.1f),
                            line(40, 4e-4f, -0.05f, 0.05f),
                            line(40, 8e-3f, -1, 1),
                            line(40, 8e-5f, -0.01f, 0.01f),
                            {2, 4, {}},
                            1,
                            1};
    for (float gain : {50.f, 100.f, 150.f, 200.f})
        for (float ohms : {50.f, 100.f})
            calibration.gainTable.cells.push_back({ohms, 2 * gain, gain});

    return {{kBoardCode, withHeader(wordsOf(board))},
            {kIcCode, withHeader(wordsOf(ic))},
            {kControlCode, withHeader(wordsOf(control))},
            {kCalibrationCode, withHeader(wordsOf(calibration))},
            {kIcFileCode, terminated("Ic")},
            {kControlFileCode, terminated("Control")},
            {kUhaConstantsCode, withHeader(Amplifier::Words(kUhaWords))}};
}

/// A message holds its block and nothing else.
template <typename Block>
Block decode(const Amplifier::Words& words) try {
    std::size_t next = kHeaderWords;
    auto block = blockFrom<Block>([&] {
        require(next < words.size(), kInvalidBlock);
        return words[next++];
    });
    require(next == words.size(), kInvalidBlock);
    return block;
} catch (const platform::Failure&) {
    throw Refusal{kInvalidBlock};
}

double limited(double value, const calLine_t& line) {
    return std::max<double>(line.calMinVal, std::min<double>(value, line.calMaxVal));
}

void giveRange(DspCommand& command, const calLine_t& line) {
    command.give(line.calMinVal);
    command.give(line.calMaxVal);
}

bool holds(const ModeList& modes, std::int32_t mode) { return mode >= 0 && std::ranges::count(modes, mode) > 0; }

} // namespace

Amplifier::Amplifier(Instrument& module) : module_(module), savedBlocks_(factoryBlocks()) { restart(); }

void Amplifier::restart() {
    areCurrentsOn_ = false;
    writeAmperes_ = stimulus_ = 0;
    stimulusMode_ = polarity_ = 0;
    const auto invalidKinds = invalidKinds_; // a saved block fits another amplifier no better
    for (const auto& [code, words] : savedBlocks_)
        take(code, words);
    invalidKinds_ = invalidKinds;
}

bool Amplifier::execute(DspCommand& command) {
    return executeOnBlocks(command) || executeOnCurrents(command) || executeOnChip(command);
}

// Blocks

bool Amplifier::executeOnBlocks(DspCommand& command) {
    switch (command.number) {
    case row::checkHaInfo.code():
        for (std::int16_t kind : {kIcBlock, kControlBlock, kBoardBlock, kCalibrationBlock, kAllBlocks})
            command.give(statusOf(kind));
        return true;
    case row::setHaInfo.code(): {
        const auto code = command.take<std::uint32_t>();
        require(!areCurrentsOn_ || code == kCalibrationCode, kNotNow);
        take(code, command.takeWords());
        return true;
    }
    case row::saveHaInfo.code(): {
        const auto code = command.take<std::uint32_t>();
        require(blocks_.contains(code));
        savedBlocks_[code] = blocks_[code];
        if (code == kIcFileCode) savedBlocks_[kIcCode] = blocks_[kIcCode];
        if (code == kControlFileCode) savedBlocks_[kControlCode] = blocks_[kControlCode];
        return true;
    }
    case row::haInfoStat_Q.code():
        command.give(statusOf(command.take<std::int16_t>()));
        return true;
    case row::qryHaInfo.code():
        giveBlock(command.take<std::uint32_t>(), command);
        return true;
    case row::uhaCstCalInfo.code():
        take(kUhaConstantsCode, command.takeWords());
        return true;
    case row::uhaCstCalInfo_Q.code():
        giveBlock(kUhaConstantsCode, command);
        return true;
    default:
        return false;
    }
}

void Amplifier::take(std::uint32_t code, Words words) {
    switch (code) {
    case kBoardCode:
        board_ = decode<haBdDefInfo_t>(words);
        lines_ = {board_.ctrlOut0InitStat != 0, board_.ctrlOut1InitStat != 0, board_.ctrlIOInitStat != 0};
        channels_ = {board_.activeChanNo, board_.dummyChanNo};
        invalidKinds_.erase(kBoardBlock);
        break;
    case kIcCode:
        ic_ = decode<haIcDepInfo_t>(words);
        invalidKinds_.erase(kIcBlock);
        break;
    case kControlCode: {
        const auto control = decode<haCtrlSWInfo_t>(words);
        registers_ = {};
        for (const RegisterValue& initial : control.regInitVal)
            registers_[static_cast<std::size_t>(initial.regNo) % registers_.size()] =
                static_cast<std::uint16_t>(initial.regVal);
        invalidKinds_.erase(kControlBlock);
        break;
    }
    case kCalibrationCode:
        calibration_ = decode<haCalInfo_t>(words);
        writeAmperes_ = limited(writeAmperes_, calibration_.calWriteCurrent);
        stimulus_ = limited(stimulus_, senseLine(stimulusMode_));
        invalidKinds_.erase(kCalibrationBlock);
        break;
    case kUhaConstantsCode:
        require(words.size() == kHeaderWords + kUhaWords);
        break;
    default:
        require((code == kIcFileCode || code == kControlFileCode) && !words.empty() && words.back() == 0);
    }
    blocks_[code] = std::move(words);
}

void Amplifier::giveBlock(std::uint32_t code, DspCommand& command) {
    require(blocks_.contains(code) && code != kIcCode && code != kControlCode);
    require(code != kBoardCode || statusOf(kBoardBlock) == 0, kInvalidBlock);
    require(code != kCalibrationCode || statusOf(kCalibrationBlock) == 0, kInvalidBlock);
    command.results = blocks_[code];
}

std::int16_t Amplifier::statusOf(std::int16_t kind) const {
    require(kBoardBlock <= kind && kind <= kAllBlocks);
    const bool isInvalid = kind == kAllBlocks ? !invalidKinds_.empty() : invalidKinds_.contains(kind);
    return isInvalid ? kInvalidBlock : 0;
}

// Currents

bool Amplifier::executeOnCurrents(DspCommand& command) {
    switch (command.number) {
    case row::currStat.code():
        areCurrentsOn_ = command.take() != 0;
        return true;
    case row::writCurrImm.code():
        require(areCurrentsOn_, kNotNow);
        command.give(setWriteCurrent(command.take<double>()));
        return true;
    case row::sensStimImm.code(): {
        require(areCurrentsOn_, kNotNow);
        const std::int32_t mode = command.take();
        require(supports(mode), kUnsupported);
        command.give(setStimulus(mode, command.take<double>()));
        return true;
    }
    case row::writCurrRange_Q.code():
        giveRange(command, calibration_.calWriteCurrent);
        return true;
    case row::sensStimRange_Q.code():
        giveRange(command, senseLine(command.take()));
        return true;
    case row::sensStimSupp_Q.code(): {
        const std::int32_t mode = command.take();
        command.give(supports(mode));
        command.give(supports(mode) && !senseLine(mode).segments.calGain.empty());
        return true;
    }
    case row::stimModeSuppDCR_Q.code():
        command.give(command.take() == (biasesWithVoltage() ? kVoltageMode : kCurrentMode));
        return true;
    case row::sensDCRMeasPreSeq.code():
    case row::sensDCRMeasPostSeq.code():
        return true;
    case row::calcDCR.code(): {
        const std::int32_t element = command.take();
        const auto stimulus = command.take<double>();
        command.give(ohms(element, stimulus, command.take<double>()));
        return true;
    }
    default:
        return false;
    }
}

bool Amplifier::supports(std::int32_t mode) const {
    return mode < kStimulusModes && holds(ic_.senseStimulusMode, mode);
}

const calLine_t& Amplifier::senseLine(std::int32_t mode) const {
    require(0 <= mode && mode < kStimulusModes);
    return calibration_.*kSenseLines[mode];
}

double Amplifier::admit(const char* what, double value, const calLine_t& line) {
    constexpr double kRounding = 1.0001; // the driver knows a range to five digits
    const double taken = limited(value, line);
    if (!(std::abs(value) <= std::abs(taken) * kRounding))
        module_.harm(what + (" of " + std::to_string(value)) + " beyond the amplifier's range");
    return taken;
}

double Amplifier::setWriteCurrent(double amperes) {
    return writeAmperes_ = admit("a write current", amperes, calibration_.calWriteCurrent);
}

double Amplifier::setStimulus(std::int32_t mode, double value) {
    stimulus_ = admit("a sense stimulus", value, senseLine(mode));
    stimulusMode_ = mode;
    return stimulus_;
}

double Amplifier::senseAmperes() const {
    if (!areCurrentsOn_) return 0;
    if (stimulusMode_ == kCurrentMode) return stimulus_;
    if (stimulusMode_ == kVoltageMode) return stimulus_ / SignalModel::kReaderOhms;
    return std::copysign(std::sqrt(std::abs(stimulus_) / SignalModel::kReaderOhms), stimulus_);
}

bool Amplifier::biasesWithVoltage() const { return board_.senseDCRMeasurementMethod == 1; }

double Amplifier::senseMonitorVolts() const {
    return senseAmperes() * (biasesWithVoltage() ? kShuntOhms : SignalModel::kReaderOhms);
}

double Amplifier::ohms(std::int32_t element, double stimulus, double volts) const {
    require(stimulus > 0 && volts > 0, kOverflow);
    return element == kSenseElement && biasesWithVoltage() ? stimulus / (volts / kShuntOhms) : volts / stimulus;
}

// Registers, lines and channels

bool Amplifier::executeOnChip(DspCommand& command) {
    auto takeLine = [&] {
        const auto line = command.take<std::uint32_t>();
        require(line < lines_.size());
        return line;
    };
    switch (command.number) {
    case row::haReg.code():
    case row::haReg_Q.code():
        moveRegisterField(command);
        return true;
    case row::readGain_Q.code():
        command.give(gainCell().gain);
        return true;
    case row::inpImp_Q.code():
        command.give(gainCell().zin);
        return true;
    case row::haIoStat.code(): {
        bool& isHigh = lines_[takeLine()];
        isHigh = command.take() != 0;
        return true;
    }
    case row::haIoStat_Q.code(): {
        const std::uint32_t line = takeLine();
        command.give(lines_[line] << line);
        return true;
    }
    case row::haIoSignalName_Q.code():
        command.results = terminated(
            std::array{board_.ctrlOut0SignalName, board_.ctrlOut1SignalName, board_.ctrlIOSignalName}[takeLine()]);
        return true;
    case row::haChannel.code(): {
        const std::array channels{command.take(), command.take()};
        for (std::int32_t channel : channels)
            require(ic_.regHeadSelectMinVal <= channel && channel <= ic_.regHeadSelectMaxVal);
        channels_ = channels;
        return true;
    }
    case row::haChannel.query:
        command.results.assign(channels_.begin(), channels_.end());
        return true;
    case row::haChannelRange_Q.code():
        command.give(ic_.regHeadSelectMinVal);
        command.give(ic_.regHeadSelectMaxVal);
        return true;
    case row::sensCurrPolWrit.code(): {
        const std::int32_t polarity = command.take();
        require(holds(ic_.sensePolMode, polarity), kUnsupported);
        polarity_ = polarity;
        return true;
    }
    case row::sensCurrPolWrit.query:
        command.give(polarity_);
        return true;
    case row::headAmpFaultStat_Q.code():
        command.give(fault_.bits);
        return true;
    case row::headAmpStatus_Q.code():
        command.give(fault_.code);
        return true;
    default:
        return false;
    }
}

void Amplifier::moveRegisterField(DspCommand& command) {
    const auto [number, upperBit, lowerBit] =
        std::array{command.take<std::uint32_t>(), command.take<std::uint32_t>(), command.take<std::uint32_t>()};
    require(number < registers_.size() && lowerBit <= upperBit && upperBit < 16);
    require(statusOf(kIcBlock) == 0, kInvalidBlock);
    const std::uint32_t mask = (2u << upperBit) - (1u << lowerBit);
    std::uint16_t& value = registers_[number];
    if (command.number == row::haReg_Q.code())
        command.give((value & mask) >> lowerBit);
    else
        value = static_cast<std::uint16_t>((value & ~mask) | (command.take<std::uint32_t>() << lowerBit & mask));
}

/// Each entry holds some bits of the value, which stand so many places further left there.
std::int32_t Amplifier::valueOf(const RoleMap& role) const {
    std::uint32_t value = 0;
    for (const regMap_t& entry : role) {
        const auto number = static_cast<std::size_t>(entry.number);
        const std::uint32_t source =
            entry.kind == regMap_t::kRegister ? registers_[number % registers_.size()] : lines_[number % lines_.size()];
        value |= std::rotr(source & static_cast<std::uint32_t>(entry.mask), entry.shiftNum);
    }
    return static_cast<std::int32_t>(value);
}

GainCell Amplifier::gainCell() const {
    const GainTable& table = calibration_.gainTable;
    const std::int32_t gainRow = std::clamp(valueOf(ic_.regGain), 0, table.gainRowCount - 1);
    const std::int32_t column = std::clamp(valueOf(ic_.regZin), 0, table.zinColumnCount - 1);
    return table.cells[gainRow * table.zinColumnCount + column];
}

} // namespace rig::k7161
