#include "modules/vmxt7161/amplifier/block_items.h"

#include "modules/vmxt7161/statuses.h"
#include "platform/text.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace modules::k7161 {

namespace {

constexpr Number kBoardTypes = whole(1, 3), kDcrMethods = whole(0, 2);

/// Type, version and time stamp lead every block that the module gives back.
void skipHeader(CDspExecParam& answer) {
    for (int word = 0; word < 3; ++word)
        answer.popReturnValue<std::uint32_t>();
}

} // namespace

/// The defaults serve only where the module itself says that it has no valid block. After any other failure they would
/// go to the module in place of a good one.
template <typename Block>
Block BlockItems::read(BlockKind kind, BlockCode code) {
    CDspExecParam answer = port_.attempt(command::qryHaInfo, valuesOf(code));
    if (answer.status() != 0) {
        CDspExecParam state = port_.attempt(command::haInfoStat_Q, valuesOf(kind));
        if (state.status() == 0 && state.popReturnValue<std::int16_t>() != 0) return {};
        port_.errors.errorReport(answer.status(), kPlace);
    }
    return port_.errors.reporting(kPlace, [&] {
        skipHeader(answer);
        return blockFrom<Block>([&] { return answer.popReturnValue<std::uint32_t>(); });
    });
}

// Board

void BlockItems::haBoardInfo(std::int16_t boardType, std::int16_t activeChannel, std::int16_t dummyChannel,
                             const char* ioName, bool ioWrite, bool ioState, const char* out0Name, bool out0State,
                             const char* out1Name, bool out1State, std::int16_t dcrMethod) {
    port_.errors.require(kBoardTypes.allows(boardType));
    port_.errors.require(kDcrMethods.allows(dcrMethod));
    const haBdDefInfo_t board{.boardType = boardType,
                              .ctrlOut0SignalName = out0Name,
                              .ctrlOut1SignalName = out1Name,
                              .ctrlIOSignalName = ioName,
                              .ctrlIOReadWrite = !ioWrite,
                              .ctrlIOInitStat = ioState,
                              .ctrlOut0InitStat = out0State,
                              .ctrlOut1InitStat = out1State,
                              .activeChanNo = activeChannel,
                              .dummyChanNo = dummyChannel,
                              .senseDCRMeasurementMethod = dcrMethod};
    amplifier_.withCurrentsOff(Amplifier::Refresh::withCurrentsOn,
                               [&] { amplifier_.sendBlock(kBoardCode, wordsOf(board)); });
}

void BlockItems::haBoardInfo_Q(std::int16_t* boardType, std::int16_t* activeChannel, std::int16_t* dummyChannel,
                               char* ioName, std::uint16_t* ioWrite, std::uint16_t* ioState, char* out0Name,
                               std::uint16_t* out0State, char* out1Name, std::uint16_t* out1State,
                               std::int16_t* dcrMethod) {
    const auto board = read<haBdDefInfo_t>(kBoardBlock, kBoardCode);
    give(valuesOf(board.boardType, board.activeChanNo, board.dummyChanNo), boardType, activeChannel, dummyChannel);
    platform::copyText(ioName, kLongestName + 1, board.ctrlIOSignalName);
    platform::copyText(out0Name, kLongestName + 1, board.ctrlOut0SignalName);
    platform::copyText(out1Name, kLongestName + 1, board.ctrlOut1SignalName);
    *ioWrite = board.ctrlIOReadWrite == 0;
    *ioState = board.ctrlIOInitStat != 0;
    *out0State = board.ctrlOut0InitStat != 0;
    *out1State = board.ctrlOut1InitStat != 0;
    if (dcrMethod) *dcrMethod = static_cast<std::int16_t>(board.senseDCRMeasurementMethod);
}

// Calibration

haCalInfo_t BlockItems::qryHaCalInfo() { return read<haCalInfo_t>(kCalibrationBlock, kCalibrationCode); }

void BlockItems::setHaCalInfo(const haCalInfo_t& calibration) {
    amplifier_.sendBlock(kCalibrationCode, wordsOf(calibration));
}

calLine_t haCalInfo_t::*BlockItems::memberOf(Line line) {
    if (!line.isSense) return &haCalInfo_t::calWriteCurrent;
    port_.errors.require(0 <= line.mode && line.mode < kStimulusModes, kInvalidParameterAt);
    return kSenseLines[line.mode];
}

void BlockItems::haCalInfoLine(Line line, double resistance, std::int16_t count, const std::int32_t* crossings,
                               const double* gains, const double* offsets, double minimum, double maximum) {
    const auto member = memberOf(line);
    port_.errors.require(0 <= count && count <= CalSegments::kMost);
    port_.errors.require((count < 1 || (gains && offsets)) && (count < 2 || crossings), kInvalidParameterAt);
    const CalSegments segments{
        {crossings, crossings + std::max(count - 1, 0)}, {gains, gains + count}, {offsets, offsets + count}};

    haCalInfo_t calibration = qryHaCalInfo();
    calibration.*
        member = {static_cast<float>(resistance), segments, static_cast<float>(minimum), static_cast<float>(maximum)};
    setHaCalInfo(calibration);
}

void BlockItems::haCalInfoLine_Q(Line line, double* resistance, std::int16_t* count, std::int32_t* crossings,
                                 double* gains, double* offsets, double* minimum, double* maximum) {
    const auto member = memberOf(line);
    const calLine_t found = qryHaCalInfo().*member;
    give(valuesOf(found.calRValue, found.segments.calGain.size(), found.calMinVal, found.calMaxVal), resistance, count,
         minimum, maximum);
    std::ranges::copy(found.segments.calCrossPos, crossings);
    std::ranges::copy(found.segments.calGain, gains);
    std::ranges::copy(found.segments.calOffs, offsets);
}

void BlockItems::haCalInfoGain(std::int16_t rows, std::int16_t columns, const double* impedances,
                               const double* voltageGains, const double* gains) {
    port_.errors.require(GainTable::fits(rows, columns));
    haCalInfo_t calibration = qryHaCalInfo();
    calibration.gainTable = {columns, rows, {}};
    for (int cell = 0; cell < rows * columns; ++cell)
        calibration.gainTable.cells.push_back({static_cast<float>(impedances[cell]),
                                               static_cast<float>(voltageGains[cell]),
                                               static_cast<float>(gains[cell])});
    setHaCalInfo(calibration);
}

void BlockItems::haCalInfoGain_Q(std::int16_t* rows, std::int16_t* columns, double* impedances, double* voltageGains,
                                 double* gains) {
    const GainTable table = qryHaCalInfo().gainTable;
    give(valuesOf(table.gainRowCount, table.zinColumnCount), rows, columns);
    for (const GainCell& cell : table.cells)
        give({cell.zin, cell.voltageGain, cell.gain}, impedances++, voltageGains++, gains++);
}

void BlockItems::haCalInfoSensDCR(double gain, double offset, double resistance) {
    port_.errors.require(std::abs(static_cast<float>(gain)) > 0, kInvalidParameterAt); // as the module gets it
    haCalInfo_t calibration = qryHaCalInfo();
    calibration.senseDcrValid = 1;
    calibration.senseDcrGain = static_cast<float>(gain);
    calibration.senseDcrOffset = static_cast<float>(offset);
    calibration.senseDcrResistance = static_cast<float>(resistance);
    setHaCalInfo(calibration);
}

void BlockItems::haCalInfoSensDCR_Q(double* gain, double* offset, double* resistance) {
    const haCalInfo_t calibration = qryHaCalInfo();
    give({calibration.senseDcrGain, calibration.senseDcrOffset, calibration.senseDcrResistance}, gain, offset,
         resistance);
    if (calibration.senseDcrValid != 1) throw SettledFailure{kDataMissing};
}

// The constants of an amplifier of the UHA type travel with a spare one behind them.

void BlockItems::uhaCstCalInfo(const UhaConstants& constants) {
    std::vector<std::uint32_t> words;
    for (double constant : constants)
        words.push_back(toDspWord(constant));
    words.push_back(toDspWord(0.0));
    port_.run(command::uhaCstCalInfo, valuesOf(kUhaConstantsCode, 1, timeStamp()), words);
}

BlockItems::UhaConstants BlockItems::uhaCstCalInfo_Q() {
    CDspExecParam answer = port_.run(command::uhaCstCalInfo_Q);
    skipHeader(answer);
    UhaConstants constants;
    for (double& constant : constants)
        constant = answer.popReturnValue<double>();
    return constants;
}

} // namespace modules::k7161
