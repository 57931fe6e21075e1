// The settings of a K7167 that are one number each, as its manual lists them: the command that sets it, its range, the
// value after a reset, and the command that reads it back. CVmxt7167::set() and query() run every row.
#pragma once

#include <cstdint>
#include <limits>
#include <string_view>

namespace modules::k7167 {

struct Setting {
    std::uint16_t command;
    double lowest, highest;
    double atReset;
    std::string_view refusal; // recorded for a value outside the range, with the place unless it names the function
    const char* failure;      // recorded when the module refuses the value; null: the place in the source
    std::uint16_t query;      // 0: the value is kept here, in full precision, and the module gets a float
    const char* queryFailure; // recorded when the module refuses the query
    int line = __builtin_LINE();

    constexpr bool isKept() const { return query == 0; }
    /// Not-a-number is outside.
    constexpr bool allows(double value) const { return lowest <= value && value <= highest; }
};

inline constexpr double kLowest = std::numeric_limits<std::int32_t>::min();
inline constexpr double kHighest = std::numeric_limits<std::int32_t>::max();
inline constexpr std::string_view kRange = "Out of Range";
inline constexpr std::string_view kChoice = "Invalid Parameter";
inline constexpr std::string_view kOutpGateSel = "in outpGateSel()";

// clang-format off

// Sector format              set  lowest   highest  reset  refusal  failure            query
inline constexpr Setting
    sectCoun              {   300,       1,    1024,     1, kRange,  nullptr,             301, "in sectCounQ()"},
    sectPrePattLeng       {   310,      28,   50000,    28, kRange,  nullptr,             311, "in sectPrePattLengQ()"},
    sectDataLeng          {   312,      12, 1000000,    12, kRange,  nullptr,             313, "in sectDataLengQ()"},
    userSyncStat          {   179, kLowest, kHighest,    0, kRange,  nullptr,             180, "in userSyncStatQ()"},
    byteLeng              {   620,       8,      32,     8, kRange,  nullptr,             621, "in byteLengQ()"},

// Triggers and gates: choices
    trigSour              {   160,       0,       9,     0, kChoice, nullptr,             161, "in trigSourQ()"},
    armSour               {   162,       0,       9,     1, kChoice, nullptr,             163, "in armSourQ()"},
    sectTrigSour          {   332,       0,       1,     0, kChoice, "in sectTrigSour()", 333, "in sectTrigSour_Q()"},
    writGateDest          {   340,       0,       2,     1, kChoice, nullptr,             341, "in writGateDestQ()"},
    syncWindMode          {   362,       0,       1,     0, kChoice, nullptr,             363, "in syncWindModeQ()"},
    outpGateSel           {   150,       0,     127,     4, kOutpGateSel, nullptr,        151, "in outpGateSelQ()"},
    outpGatePol           {   152,       0,       1,     0, kChoice, nullptr,             153, "in outpGatePolQ()"},
    inpGatePol            {   154,       0,       1,     0, kChoice, nullptr,             155, "in inpGatePolQ()"},

// Triggers and gates: times in seconds
    gatePer               {   342,    1e-5,   0.026,    1e-5, kRange, "in gatePer()",              0, nullptr},
    writGateDel           {   344, 1.25e-7,   0.025, 1.25e-7, kRange, "in writGateDel()",          0, nullptr},
    writGateAper          {   346,    1e-6,   0.025,    1e-6, kRange, "in writGateAper()",         0, nullptr},
    readGateDel           {   348, 1.25e-7,   0.025, 1.25e-7, kRange, "in radGateDel()",           0, nullptr},
    readGateAper          {   350,    1e-6,   0.025,    1e-6, kRange, "in readGateAper()",         0, nullptr},
    syncWind              {   360,    1e-6,   0.025,    1e-6, kRange, "in syncWind()",             0, nullptr},
    sectTrigEnableDelay   {   334,    1e-6,   0.025,    1e-6, kRange, "in sectTrigEnableDelay()",  0, nullptr},

// Error counting
    errThr                {   372,       0,       1,     0, kRange,  "in errThr()",         0, nullptr},
    burstLengThr          {   430,       1,      31,     1, kRange,  nullptr,             431, "in burstLengThrQ()"},
    burstFlagThr          {   432,       0,    4095,     0, kRange,  nullptr,             433, "in burstFlagThrCounQ()"},
    rawDataAccStat        {   410, kLowest, kHighest,    1, kRange,  nullptr,             411, "in rawDataAccStatQ()"},
    readErrRep            {   420,       1, kHighest,    1, kRange,  nullptr,             421, "in readErrRepQ()"},

// Board memory, in words of 16 bits
    romSize               {   802,       0, 0x3FFFF, 0x2000, kRange, nullptr,             803, "in romSizeQ()"};

// clang-format on

// What a reset sends, in this order.
inline constexpr const Setting* kGatesAtReset[] = {&gatePer,      &writGateDel, &writGateAper, &readGateDel,
                                                   &readGateAper, &syncWind,    &syncWindMode, &sectTrigEnableDelay,
                                                   &writGateDest, &inpGatePol,  &outpGatePol,  &outpGateSel};
inline constexpr const Setting* kSectorsAtReset[] = {&sectCoun, &sectPrePattLeng, &sectDataLeng};
inline constexpr const Setting* kCountingAtReset[] = {&burstLengThr, &burstFlagThr, &errThr, &readErrRep,
                                                      &rawDataAccStat};
inline constexpr const Setting* kTriggersAtReset[] = {&trigSour, &armSour};

} // namespace modules::k7167
