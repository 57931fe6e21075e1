// The four blocks that describe a head amplifier: board, IC, control and calibration. Each stands in a definition file
// of its own and travels to the module as a list of words; blocks.cpp has one table of fields for each, which serves
// the file, the way to the module and the way back.
#pragma once

#include "platform/xml.h"

#include <array>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <string>
#include <vector>

namespace modules::k7161 {

enum BlockKind : std::int16_t { kBoardBlock = 1, kIcBlock, kControlBlock, kCalibrationBlock, kAllBlocks };

inline constexpr std::size_t kLongestName = 15; // of a signal or a control line

/// A list that travels with its count in front.
template <typename Entry, std::size_t kCapacity>
struct CountedList : std::vector<Entry> {
    static constexpr std::size_t kMost = kCapacity;
};

/// A list that travels with a 0 behind it; no entry begins with one.
template <typename Entry, std::size_t kCapacity>
struct EndedList : std::vector<Entry> {
    static constexpr std::size_t kMost = kCapacity;
};

using CtrlLineNames = std::array<std::string, 3>;

// Board

struct haBdDefInfo_t {
    std::int32_t boardType = 2; // 1 conventional, 2 AOC, 3 HSA
    std::string ctrlOut0SignalName = {}, ctrlOut1SignalName = {}, ctrlIOSignalName = {};
    std::int32_t ctrlIOReadWrite = 0; // 0 write, 1 read
    std::int32_t ctrlIOInitStat = 0, ctrlOut0InitStat = 0, ctrlOut1InitStat = 0;
    std::int32_t activeChanNo = 0, dummyChanNo = 0;
    std::int32_t senseDCRMeasurementMethod = 0; // 0 and 2 bias the element with a current, 1 with a voltage
};

// IC

/// Where some bits of a value go: to a field of a register, or to a control line.
struct regMap_t {
    enum Kind : std::int32_t { kRegister = 1, kControlLine = 2 };
    std::int32_t kind, number, mask, shiftNum;
};
using RoleMap = EndedList<regMap_t, 8>;

struct regMapElem_t {
    std::int32_t number, addr, writeMask, readMask, preserveBit;
};

/// In the sets of control bits, bit 0 stands for write transfers and bit 1 for read transfers.
struct SerialProtocol {
    std::int32_t serClkSpeed;
    std::array<std::int32_t, 5> serLinePat; // by phase: the clock's level, plus twice that of data enable
    std::int32_t serResetBitEnable, serStartBitEnable, serStopBitEnable, serTranBitEnable;
    std::int32_t serResetBitStat, serStartBitStat, serStopBitStat, serTranBitStat;
    std::int32_t serAddrBitLength, serAddrBitOrder, serDataBitLength, serDataBitOrder;
    std::int32_t serBitPatWriteReadBitMask, serBitPatWriteReadWritePat, serBitPatWriteReadReadPat;
    std::int32_t serBitPatChipSelectBitMask, serBitPatChipSelectPat;
};

/// The mode that each code of a register stands for; -1 for none, -2 for an unknown one.
using ModeList = std::array<std::int32_t, 8>;

struct haIcDepInfo_t {
    float voltPosDefVal, voltNegDefVal;
    std::int32_t regSenseStimulusMinVal, regSenseStimulusMaxVal;
    std::int32_t regWriteCurrentMinVal, regWriteCurrentMaxVal;
    std::int32_t regHeadSelectMinVal, regHeadSelectMaxVal;
    SerialProtocol serial;
    CountedList<regMapElem_t, 32> regMapElem;
    RoleMap regHeadSelect, regSenseStimulus, regWriteCurrent, regZin, regGain, regSenseStimulusMode, regSensePolMode;
    ModeList senseStimulusMode, sensePolMode;
    CtrlLineNames ctrlLineName;
};

// Control

struct RegisterValue {
    std::int32_t regNo, regVal;
};

/// One step that the module takes on the amplifier; the driver only carries it there.
struct comType_t {
    std::int32_t cmdCode;
    std::array<std::int32_t, 16> param;
};
using CommandSequence = EndedList<comType_t, 32>;

struct haCtrlSWInfo_t {
    CountedList<RegisterValue, 32> regInitVal;
    CommandSequence seqInit, seqCurrentOn, seqCurrentOff, seqSenseStimulus, seqWriteCurrent;
    std::array<CommandSequence, 4> seqSenseStimulusMode; // a file fills the first one
    CommandSequence seqSenseDCRMeasurementPre, seqSenseDCRMeasurementPost;
    std::int32_t infoCalInfoDataType;
    CtrlLineNames ctrlLineName;
};

// Calibration

/// Straight pieces of a line, and the converter values at which they meet: one fewer than there are pieces.
struct CalSegments {
    static constexpr std::int32_t kMost = 5;
    std::vector<std::int32_t> calCrossPos;
    std::vector<float> calGain, calOffs;
};

struct calLine_t {
    float calRValue = 0;
    CalSegments segments = {};
    float calMinVal = 0, calMaxVal = 0;
};

struct GainCell {
    float zin, voltageGain, gain;
};

struct GainTable {
    static constexpr bool fits(std::int64_t rows, std::int64_t columns) {
        return 1 <= rows && rows <= 8 && 1 <= columns && columns <= 4;
    }
    std::int32_t zinColumnCount = 1, gainRowCount = 1;
    std::vector<GainCell> cells = {{50, 1, 1}}; // row by row
};

struct haCalInfo_t {
    calLine_t calWriteCurrent, calSenseCurrent, calSenseVoltage, calSensePower;
    GainTable gainTable;
    std::int32_t senseDcrValid = 0;
    float senseDcrGain = 0, senseDcrOffset = 0, senseDcrResistance = 0;
};

/// The lines of the sense stimulus by its mode.
inline constexpr calLine_t haCalInfo_t::*kSenseLines[] = {&haCalInfo_t::calSenseCurrent, &haCalInfo_t::calSenseVoltage,
                                                          &haCalInfo_t::calSensePower};

// For each of the four blocks.

/// From its element in a definition file. What is missing or wrong there is thrown as platform::xml::Error.
template <typename Block>
Block readBlock(platform::xml::Element element);

template <typename Block>
std::vector<std::uint32_t> wordsOf(Block block);

/// A count beyond its table is thrown as a Failure with kInvalidData.
template <typename Block>
Block blockFrom(const std::function<std::uint32_t()>& nextWord);

} // namespace modules::k7161
