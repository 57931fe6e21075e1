// The commands of a K7161 as its manual lists them: how each number travels, its range and its value after a reset.
// CommandPort runs the rows. Where a row has fewer numbers than its command, the rest follows as a list of words.
#pragma once

#include "modules/common/dsp/command.h"
#include "modules/common/error_sys.h"

#include <cstdint>

namespace modules::k7161 {

/// The bits of a trigger pattern beside the ten lines of the backplane. Each one takes the next value of its list.
enum PatternBit : std::uint16_t {
    kBnc1Bit = 0x0400,
    kBnc2Bit = 0x0800,
    kWriteCurrentBit = 0x1000,
    kSenseStimulusBit = 0x2000,
    kHeadPositionBit = 0x4000,
    kMeasurementBit = 0x8000, // has no list; raises the line that measTrigDest names
};

enum StimulusMode : std::int16_t { kCurrentMode, kVoltageMode, kPowerMode, kStimulusModes };
enum HeadElement : std::int16_t { kWriteElement = 1, kSenseElement };

enum SegmentType {
    kPatternSegment = 1,
    kIntervalSegment,
    kBnc1Segment,
    kBnc2Segment,
    kWriteCurrentSegment = 9,
    kSenseStimulusSegment,
    kHeadPositionSegment
};
enum SequenceType {
    kTriggerSequence = 1,
    kWriteCurrentSequence,
    kSenseStimulusSequence,
    kHeadPositionSequence,
    kBnc1Sequence,
    kBnc2Sequence
};
/// What a command about a segment or a sequence does; only that about sequences deletes them all.
enum StoreOperation { kDefine, kRedefine, kDelete, kDeleteAll };
inline constexpr std::int32_t kNoHandle = -1;

/// By which the module names the blocks of an amplifier's definition, and the two file names that it keeps.
enum BlockCode {
    kBoardCode = 1,
    kCalibrationCode,
    kIcCode,
    kControlCode,
    kUhaConstantsCode = 10,
    kIcFileCode = 13,
    kControlFileCode
};

// What a measurement of resistance switches to.
inline constexpr std::int16_t kGateHeldOpen = 3, kConstantWriteData = 2;
enum MonitorSource : std::int16_t { kSenseMonitor = 1, kWriteMonitor };

constexpr Number whole(double lowest = -kNoLimit, double highest = kNoLimit, double atReset = 0) {
    return {Form::integer, lowest, highest, atReset, kOutOfRangeAt};
}
constexpr Number real(double lowest = -kNoLimit, double highest = kNoLimit, double atReset = 0) {
    return {Form::real, lowest, highest, atReset, kOutOfRangeAt};
}

inline constexpr Number kBncDelay = real(0, 0.026), kBncWidth = real(5e-8, 0.026);

// clang-format off

namespace command {

// Track timing                  number          lowest, highest, at reset         query
inline constexpr Command
    indPol                      {  100, kPlace, {whole(0, 1)}},
    indSour                     {  101, kPlace, {whole(0, 1)}},
    indTrigDel                  {  102, kPlace, {real(2e-7, 0.026, 2e-7)}},
    sectCoun                    {  103, kPlace, {whole(1, 4096, 1)}},
    sectTime                    {  104, kPlace, {real(4e-7, 0.026, 0.0099998)}},
    trackTime                   {  300, kPlace, {real(1e-6, 0.1, 0.01)}},
    measTrigDest                {  110, kPlace, {whole(0, 0x200)}},
    measTrigDel                 {  111, kPlace, {real(0, 1e-4)}},

// Fine positioner
    calDataPiez                 {  124, kPlace, {whole(2, 51), whole()}},          // points, use of the offset
    headPosFineMoveConfig       {  126, kPlace, {whole(0, 2), whole(0, 20)}},      // type, coefficients
    headPosFineContPol          {  127, kPlace, {whole(0, 1)}},
    headPosFineCoef             {  128, kPlace, {real(-kNoLimit, kNoLimit, 1)}},
    headPosFineImm              {  130, kPlace, {real()}},
    headPosFineZero             {  160, kPlace, {real()}},
    headPosFineUserSettleTime   {  165, kPlace, {real(0, 10)},                     166, kPlace},
    headPosFineStat             {  173, kPlace, {whole(0, 1, 1)},                  174, kPlace},

// Segments, sequences and free run. Type, operation and the module's handle come first.
    baseSegment                 {  310, kPlace, {whole(), whole(), whole()}},
    deleteBaseSegments          {  311, kPlace, {whole()}},
    segment                     {  320, kPlace, {whole(), whole(), whole()}},
    deleteSegments              {  321, kPlace, {whole()}},
    sequence                    {  330, kPlace, {whole(), whole(), whole()}},
    segLoopMode                 {  350, kPlace, {whole()}},
    initImmSeq                  { 2000, kPlace, {whole()}},                        // free run; six sequences follow
    initFreeRun                 {  150, kPlace, {whole(0, 1), whole()}},           // interval, pattern; four times follow
    aborFreeRun                 {  151, kPlace, {whole()}},

// Write gate and buffer board
    writGateSour                {  200, kPlace, {whole()}},
    bufBdWritDataSour           {  210, kPlace, {whole(), whole()}},
    bufBdDCMonSour              {  221, kPlace, {whole()},                         222, kPlace},
    bufBdWritDataPolMode        {  241, kPlace, {whole(0, 2)}},
    bufBdDcMon_Q                { 2020, kPlace, {whole(0, 1)}},                    // channel
    bufBdWritDataFflStat_Q      { 2021, kPlace},
    headCassStat_Q              {  230, kPlace},

// Currents
    currStat                    {  250, kPlace, {whole()}},
    writCurrImm                 {  252, kPlace, {real()}},
    sensStimImm                 {  253, kPlace, {whole(), real()}},
    readGain_Q                  {  255, kPlace},
    inpImp_Q                    {  257, kPlace},
    sensStimRange_Q             {  258, kPlace, {whole()}},
    writCurrRange_Q             {  259, kPlace},
    sensStimSupp_Q              {  260, kPlace, {whole()}},
    sensCurrPolWrit             {  630, kPlace, {whole()},                         631, kPlace},

// Resistance
    sensDCRRef                  {  280, kPlace, {real(0.1, 1000, 50)},             281, kPlace},
    writDCRRef                  {  282, kPlace, {real(0.1, 1000, 10)},             283, kPlace},
    calcDCR                     {  284, kPlace, {whole(), real(), real()}},        // element, stimulus, reading
    stimModeSuppDCR_Q           {  650, kPlace, {whole()}},
    sensDCRMeasPreSeq           {  651, kPlace},
    sensDCRMeasPostSeq          {  652, kPlace},

// Head amplifier: its definition, by block code or by kind of block
    checkHaInfo                 {  600, kPlace},
    setHaInfo                   {  601, kPlace, {whole()}},
    saveHaInfo                  {  602, kPlace, {whole(), whole()}},               // code, time
    haInfoStat_Q                {  603, kPlace, {whole()}},
    qryHaInfo                   {  604, kPlace, {whole()}},
    uhaCstCalInfo               {  605, kPlace, {whole(), whole(), whole()}},      // code, 1, time
    uhaCstCalInfo_Q             {  606, kPlace},

// Head amplifier: channels, lines and registers
    haChannel                   {  611, kPlace, {whole(), whole()},                612, kPlace},
    haChannelRange_Q            {  632, kPlace},
    haIoStat                    {  613, kPlace, {whole(), whole()}},
    haIoStat_Q                  {  614, kPlace, {whole()}},
    haIoSignalName_Q            {  615, kPlace, {whole()}},
    haReg                       {  621, kPlace, {whole(0, 31), whole(0, 15), whole(0, 15), whole()}},
    haReg_Q                     {  622, kPlace, {whole(0, 31), whole(0, 15), whole(0, 15)}},
    headAmpFaultStat_Q          {  231, kPlace},
    headAmpStatus_Q             {  640, kPlace},

// The module as a whole
    testMode                    {  275, kPlace, {whole()}},
    readRom                     { 2010, kPlace, {whole(), whole(), whole()}},      // board, address, words
    selfTest                    { 2030, kPlace};

} // namespace command

// clang-format on

} // namespace modules::k7161
