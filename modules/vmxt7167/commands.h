// The commands of a K7167 as its manual lists them: how each number travels, its range and its value after a reset.
// CommandPort runs every row; what needs more has a member in one of the parts of CVmxt7167.
#pragma once

#include "modules/common/dsp/command.h"
#include "modules/common/error_sys.h"

namespace modules::k7167 {

using enum Form;

inline constexpr const char *kRange = kOutOfRangeAt, *kChoice = kInvalidParameterAt;

inline constexpr std::int32_t kMostSegmentBits = 32768;
inline constexpr Number kDataSegment{integer, 0, 3, 0, kRange};
inline constexpr Number kSector{integer, 0, 1023, 0, kRange};
inline constexpr Number kIoAddress{integer, 0, 0x7FFFF, 0, kRange};

// clang-format off

// Sector format         number  refused as                       lowest  highest  at reset  outside    query
inline constexpr Command
    sectCoun            {   300, kPlace,                   {{integer,  1,    1024,  1, kRange}},          301, "in sectCounQ()"},
    sectPrePattLeng     {   310, kPlace,                   {{integer, 28,   50000, 28, kRange}},          311, "in sectPrePattLengQ()"},
    sectDataLeng        {   312, kPlace,                   {{integer, 12, 1000000, 12, kRange}},          313, "in sectDataLengQ()"},
    sectByteCounQ       {   302, "in sectByteCounQ()"},
    sectStat            {   370, "in sectStat()",          {kSector, {integer}}},
    sectStatQ           {   371, "in sectStatQ()",         {kSector}},

// Patterns that frame a sector; the packed bits follow their count
    byteLeng            {   620, kPlace,                   {{integer, 8, 32, 8, kRange}},                 621, "in byteLengQ()"},
    prePatt             {   175, "in prePatt()",           {{integer}}},
    firstSyncPatt       {   176, "in firstSyncPatt()",     {{integer}}},
    userSyncPatt        {   177, "in userSyncPatt()",      {{integer, 0, 256, 0, kRange},  // position
                                                            {integer, 0,  32, 0, kRange},  // bits
                                                            {integer}}},
    userSyncPositionQ   {   178, "in userSyncPattQ()"},
    userSyncStat        {   179, kPlace,                   {{integer}},                                   180, "in userSyncStatQ()"},

// Each of these puts a pattern into the processor's memory
    showDataSegment {{ 172, 0 }, "in segDataBitQ()",       {kDataSegment}},
    showPreamble    {{ 172, 1 }, "in prePattQ()"},
    showSync        {{ 172, 2 }, "in syncPattQ()"},
    showFirstSync   {{ 172, 3 }, "in firstSyncPattQ()"},
    showUserSync    {{ 172, 4 }, "in userSyncPattQ()"},

// Data segments; the operation is also the segment's type
    segCle          {{ 170, 0 }, "in segCle()",            {kDataSegment}},
    segPran         {{ 170, 1 }, "in segPran()",           {{integer, 3, 65535, 0, kRange},
                                                            {integer, 1, 65535, 0, kRange}},              173, "in segPranQ()"},
    segBloc         {{ 170, 2 }, "in segBloc()",           {{integer, 1, kMostSegmentBits, 0, kRange}}},
    segTypeQ            {   174, "in segTypeQ()",          {kDataSegment}},

// Triggers and gates: choices
    trigSour            {   160, kPlace,                   {{integer, 0,   9, 0, kChoice}},               161, "in trigSourQ()"},
    armSour             {   162, kPlace,                   {{integer, 0,   9, 1, kChoice}},               163, "in armSourQ()"},
    sectTrigSour        {   332, "in sectTrigSour()",      {{integer, 0,   1, 0, kChoice}},               333, "in sectTrigSour_Q()"},
    writGateDest        {   340, kPlace,                   {{integer, 0,   2, 1, kChoice}},               341, "in writGateDestQ()"},
    syncWindMode        {   362, kPlace,                   {{integer, 0,   1, 0, kChoice}},               363, "in syncWindModeQ()"},
    outpGateSel         {   150, kPlace,                   {{integer, 0, 127, 4, "in outpGateSel()"}},    151, "in outpGateSelQ()"},
    outpGatePol         {   152, kPlace,                   {{integer, 0,   1, 0, kChoice}},               153, "in outpGatePolQ()"},
    inpGatePol          {   154, kPlace,                   {{integer, 0,   1, 0, kChoice}},               155, "in inpGatePolQ()"},

// Triggers and gates: times in seconds
    gatePer             {   342, "in gatePer()",           {{real,    1e-5, 0.026,    1e-5, kRange}}},
    writGateDel         {   344, "in writGateDel()",       {{real, 1.25e-7, 0.025, 1.25e-7, kRange}}},
    writGateAper        {   346, "in writGateAper()",      {{real,    1e-6, 0.025,    1e-6, kRange}}},
    readGateDel         {   348, "in radGateDel()",        {{real, 1.25e-7, 0.025, 1.25e-7, kRange}}},
    readGateAper        {   350, "in readGateAper()",      {{real,    1e-6, 0.025,    1e-6, kRange}}},
    syncWind            {   360, "in syncWind()",          {{real,    1e-6, 0.025,    1e-6, kRange}}},
    sectTrigEnableDelay {   334, "in sectTrigEnableDelay()", {{real,  1e-6, 0.025,    1e-6, kRange}}},

// Starts, reported with the text of the member that asks for them
    selectSeq           {   110, "",                       {{integer}}},
    startSeq            {   111, ""},
    selectOper          {   651, "",                       {{integer}, kDataSegment}},
    startOper           {   652, ""},
    startFrun           {   653, ""},

// Error counting
    errThr              {   372, "in errThr()",            {{real,    0,        1, 0, kRange}}},
    burstLengThr        {   430, kPlace,                   {{integer, 1,       31, 1, kRange}},           431, "in burstLengThrQ()"},
    burstFlagThr        {   432, kPlace,                   {{integer, 0,     4095, 0, kRange}},           433, "in burstFlagThrCounQ()"},
    rawDataAccStat      {   410, kPlace,                   {{integer, 0,    65535, 1, kRange}},           411, "in rawDataAccStatQ()"},
    readErrRep          {   420, kPlace,                   {{integer, 1, kNoLimit, 1, kRange}},           421, "in readErrRepQ()"},

// Results
    fetchQ                {{ 400,  0 }, "in fetchQ()"},
    fetchChanQualQ        {{ 400,  1 }, "in fetchChanQualQ()"},
    fetchBurstQ           {{ 400,  2 }, "in fetchBurstQ()"},
    fetchSectQ            {{ 400,  3 }, "in fetchSectQ()"},
    fetchRawChanQualQ     {{ 400,  4 }, "in fetchRawChanQualQ()"},
    fetchSectBurstQ       {{ 400,  5 }, "in fetchSectBurstQ()"},
    fetchRawDataSizeQ     {{ 400,  6 }, "in fetchRawDataSizeQ()"},
    fetchRawDataQ         {{ 400,  7 }, "in fetchRawDataQ()"},
    fetchSectRawDataSizeQ {{ 400,  8 }, "in fetchSectRawDataSizeQ()", {{integer}}}, // sector
    fetchSectRawDataQ     {{ 400,  9 }, "in fetchSectRawDataQ()"},
    sectRefDataQ          {{ 400, 10 }, "in sectRefDataQ()",          {{integer}}}, // data segment
    fetchLastQ            {{ 400, 11 }, "in fetchLastQ()"},
    fetchLastChanQualQ    {{ 400, 12 }, "in fetchLastChanQualQ()"},
    fetchLastBurstQ       {{ 400, 13 }, "in fetchLastBurstQ()"},
    fetchLastSectQ        {{ 400, 14 }, "in fetchLastSectQ()",        {{integer}}}, // sector

// Read channel IC: a field (address, upper bit, lower bit), a count of whole registers, lists for the module's own use
    readChanReg         {   806, "in readChanReg()",       {{integer}, {integer}, {integer}, {integer}}},
    readChanRegQ        {   807, "in readChanRegQ()",      {{integer}, {integer}, {integer}}},
    readChanMultReg     {   808, kPlace,                   {{integer}}},
    readChanMultRegQ    {   809, kPlace,                   {{integer}}},
    allocOperRegs       {   610, "in allocOperRegs()",     {{integer}, {integer}}}, // which, count
    freeOperRegs        {   611, "in freeOperRegs()",      {{integer}}},
    allocSeqRegs        {   612, "in allocSeqRegs()",      {{integer}, {integer}}},
    freeSeqRegs         {   613, "in freeSeqRegs()",       {{integer}}},
    allocChanQualRegs   {   614, "in allocChanQualRegs()", {{integer}}},
    freeChanQualRegs    {   615, "in freeChanQualRegs()"},

// Board: ROM (address and count, in words of 16 bits) and registers
    writeRom            {   800, "in writeRom()",          {{integer}, {integer}}},
    readRom             {   801, "in readRom()",           {{integer}, {integer}}},
    romSize             {   802, kPlace,                   {{integer, 0, 0x3FFFF, 0x2000, kRange}},       803, "in romSizeQ()"},
    writeIo             {   804, "in writeIo()",           {kIoAddress, {integer}}},
    readIo              {   805, "in readIo()",            {kIoAddress}},

// Tests and monitors
    selfTest            {   700, "",                       {{integer}}},
    selfTestResultQ     {   701, "in self_test_result_Q"},
    memTest             {   710, kPlace,                   {{integer}}},
    memTestResultQ      {   711, "in memTestReportQ()"},
    dcBusQ              {  1000, "in dcBusQ()",            {{integer, 0, 7, 0, "dcBusQ()"}}};

// clang-format on

inline constexpr StoreCommands kStore{.dialect = StoreCommands::createsEmpty,
                                      .createSequence = 100,
                                      .loadSequence = 101,
                                      .deleteSequence = 102,
                                      .createSegment = 105,
                                      .loadSegment = 106,
                                      .deleteSegment = 107,
                                      .deleteSequences = 103,
                                      .deleteSegments = 108};

} // namespace modules::k7167
