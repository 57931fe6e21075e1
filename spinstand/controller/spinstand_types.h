// The four spinstand types as their motion controllers see them: one record each, with every number in which the
// types differ. The controller code reads these records and knows no variable number of its own that is not the
// same for all types. Compare a record with the variable list of the type's controller programs.
#pragma once

#include "spinstand/pmac/link.h"

#include <array>
#include <cstddef>
#include <cstdint>

namespace spinstand {

/// A table of points in the controller: how many are used, two variables each, and a checksum over all of them.
struct StageTable {
    Variable count;
    struct Point {
        Variable position, deviation; // 1e-7 m
    };
    std::array<Point, 6> points;
    Variable checksum;
};

/// What belongs to X or to Y.
struct StageAxis {
    std::int32_t motor;
    Variable target;                       // counts / 10000
    double lowest, highest;                // targets beyond are cut, in counts
    Variable band;                         // 1/16 count
    Variable home;                         // counts, as the four below
    Variable limitMin, limitMax;           // of targets, unless the limitation is off
    std::array<Variable, 2> spindleCentre; // seen from drive face 0 and 1
    StageTable table;
    std::array<Variable, 2> rampLoad, mediaLoad, loadChecksum; // by head face
    Variable lockRelease;                                      // 1 lets the axis go
    Variable lockSensor;                                       // 1 while it is free
    Variable lockOutput;                                       // cleared when the lock does not close
};

/// Where the controller keeps a family's data and state.
struct DataVariables {
    Variable type, hubSize, statusBits; // hub in mm
    Variable piezoCount;                // followed by 11 pairs and the checksum
    Variable piezoControl;              // the first of three
    Variable checksum;                  // over these:
    std::array<Variable, 16> covers;
};

/// One of the faults that each motor can report: the stage's two and the spindle's.
using MotorFlags = std::array<Variable, 3>;

struct SpinstandType {
    std::int16_t code; // what the type variable holds
    const char* libraryRevision;
    std::array<Variable, 3> firmware; // after the letter in P899
    const char* fixedFirmware;        // in its place, or null
    std::int32_t plcMode;             // I5

    StageAxis x, y;
    bool yRunsWithHead; // Y counts rise with the head's y where X counts fall with its x
    bool oneLock;       // for both axes
    const char* runMove;
    Variable moveDone, moveOrder, homingDone;
    std::int32_t moveRuns;                     // until both axes are in their bands
    double velocity, velocityMin, velocityMax; // m/s
    double accelTime;                          // s

    std::int32_t spindleMotor;
    Variable spindleVelocity, velocityScale, countsPerTurn;
    double rpmMax;
    double spindleAccel;                  // rpm/s, after a reset
    std::array<Variable, 2> accelFactors; // counts per turn * rpm/s / 6e7
    double accelFactorMin, accelFactorMax;
    bool tellsWhyStopped; // P2 is -1 to -3 for a spindle that stopped by itself
    bool keepsAccel;      // in P5 too; the range is told in whole rpm/s

    MotorFlags encoderFault, atLimit, amplifierFault;
    DataVariables data;
    bool hubMustMatch; // else the next larger disk is taken
};

namespace types {

constexpr Variable I(std::int16_t number) { return {'I', number}; }
constexpr Variable P(std::int16_t number) { return {'P', number}; }
constexpr Variable M(std::int16_t number) { return {'M', number}; }

inline constexpr StageAxis kMotor1 = {
    .motor = 1,
    .target = P(101),
    .lowest = -500000,
    .highest = 500000,
    .band = I(128),
    .home = M(115),
    .limitMin = P(616),
    .limitMax = P(617),
    .spindleCentre = {M(127), M(126)},
    .table =
        {M(134),
         {{{M(136), M(144)}, {M(160), M(176)}, {M(177), M(178)}, {M(179), M(183)}, {M(184), M(185)}, {M(186), M(195)}}},
         M(196)},
    .rampLoad = {P(666), P(667)},
    .mediaLoad = {P(668), P(669)},
    .loadChecksum = {P(670), P(671)},
    .lockRelease = P(10),
    .lockSensor = M(15),
    .lockOutput = M(5),
};

inline constexpr StageAxis kMotor3 = {
    .motor = 3,
    .target = P(103),
    .lowest = -500000,
    .highest = 500000,
    .band = I(328),
    .home = M(315),
    .limitMin = P(716),
    .limitMax = P(717),
    .spindleCentre = {M(327), M(326)},
    .table =
        {M(334),
         {{{M(336), M(344)}, {M(360), M(376)}, {M(377), M(378)}, {M(379), M(383)}, {M(384), M(385)}, {M(386), M(395)}}},
         M(396)},
    .rampLoad = {P(766), P(767)},
    .mediaLoad = {P(768), P(769)},
    .loadChecksum = {P(770), P(771)},
    .lockRelease = P(30),
    .lockSensor = M(16),
    .lockOutput = M(6),
};

} // namespace types

inline constexpr SpinstandType kK7840k = [] {
    using namespace types;
    return SpinstandType{
        .code = 14,
        .libraryRevision = "K.01.00",
        .firmware = {M(958), M(959), M(956)},
        .fixedFirmware = nullptr,
        .plcMode = 2,
        .x = kMotor1,
        .y = kMotor3,
        .yRunsWithHead = false,
        .oneLock = false,
        .runMove = "&1B2R",
        .moveDone = P(100),
        .moveOrder = P(11),
        .homingDone = P(954),
        .moveRuns = 5,
        .velocity = 0.4,
        .velocityMin = 0.0004,
        .velocityMax = 0.4,
        .accelTime = 0.1,
        .spindleMotor = 5,
        .spindleVelocity = M(574),
        .velocityScale = I(509),
        .countsPerTurn = M(524),
        .rpmMax = 20000,
        .spindleAccel = 10000,
        .accelFactors = {I(517), I(519)},
        .accelFactorMin = 0.02,
        .accelFactorMax = 0.375,
        .tellsWhyStopped = false,
        .keepsAccel = false,
        .encoderFault = {M(118), M(318), M(518)},
        .atLimit = {M(130), M(330), M(530)},
        .amplifierFault = {M(143), M(343), M(543)},
        .data = {.type = M(955),
                 .hubSize = M(954),
                 .statusBits = M(957),
                 .piezoCount = M(961),
                 .piezoControl = M(990),
                 .checksum = M(960),
                 .covers = {M(115), M(124), M(125), M(126), M(127), M(315), M(324), M(325), M(326), M(327), M(524),
                            M(525), M(952), M(953), M(954), M(955)}},
        .hubMustMatch = false,
    };
}();

/// Type k with the stage motors exchanged; the Y motor reaches further.
inline constexpr SpinstandType kK7840g = [] {
    SpinstandType type = kK7840k;
    type.code = 13;
    type.libraryRevision = "G.01.00";
    type.x = types::kMotor3;
    type.y = types::kMotor1;
    type.y.lowest = -750000;
    type.y.highest = 750000;
    return type;
}();

inline constexpr SpinstandType kK7840h = [] {
    using namespace types;
    return SpinstandType{
        .code = 17,
        .libraryRevision = "H.01.00",
        .firmware = {P(858), P(859), P(856)},
        .fixedFirmware = nullptr,
        .plcMode = 3,
        .x = {.motor = 1,
              .target = P(101),
              .lowest = 0,
              .highest = 1000000,
              .band = I(128),
              .home = P(615),
              .limitMin = P(616),
              .limitMax = P(617),
              .spindleCentre = {P(627), P(626)},
              .table = {P(651),
                        {{{P(652), P(653)},
                          {P(654), P(655)},
                          {P(656), P(657)},
                          {P(658), P(659)},
                          {P(660), P(661)},
                          {P(662), P(663)}}},
                        P(664)},
              .rampLoad = {P(766), P(767)},
              .mediaLoad = {P(768), P(769)},
              .loadChecksum = {P(770), P(771)},
              .lockRelease = P(10),
              .lockSensor = M(15),
              .lockOutput = M(5)},
        .y = {.motor = 2,
              .target = P(102),
              .lowest = 0,
              .highest = 1000000,
              .band = I(228),
              .home = P(715),
              .limitMin = P(716),
              .limitMax = P(717),
              .spindleCentre = {P(727), P(726)},
              .table = {P(751),
                        {{{P(752), P(753)},
                          {P(754), P(755)},
                          {P(756), P(757)},
                          {P(758), P(759)},
                          {P(760), P(761)},
                          {P(762), P(763)}}},
                        P(764)},
              .rampLoad = {P(666), P(667)},
              .mediaLoad = {P(668), P(669)},
              .loadChecksum = {P(670), P(671)},
              .lockRelease = P(10),
              .lockSensor = M(15),
              .lockOutput = M(5)},
        .yRunsWithHead = true,
        .oneLock = true,
        .runMove = "&1B3R",
        .moveDone = P(800),
        .moveOrder = P(801),
        .homingDone = P(950),
        .moveRuns = 6,
        .velocity = 0.2,
        .velocityMin = 0.01,
        .velocityMax = 0.2,
        .accelTime = 0.18,
        .spindleMotor = 3,
        .spindleVelocity = M(374),
        .velocityScale = I(309),
        .countsPerTurn = P(824),
        .rpmMax = 20000,
        .spindleAccel = 7500,
        .accelFactors = {I(317), I(319)},
        .accelFactorMin = 0.1,
        .accelFactorMax = 0.512,
        .tellsWhyStopped = true,
        .keepsAccel = true,
        .encoderFault = {M(118), M(218), M(318)},
        .atLimit = {M(130), M(230), M(330)},
        .amplifierFault = {M(143), M(243), M(343)},
        .data = {.type = P(855),
                 .hubSize = P(854),
                 .statusBits = P(857),
                 .piezoCount = P(861),
                 .piezoControl = P(890),
                 .checksum = P(860),
                 .covers = {P(615), P(624), P(625), P(626), P(627), P(715), P(724), P(725), P(726), P(727), P(824),
                            P(825), P(852), P(853), P(854), P(855)}},
        .hubMustMatch = false,
    };
}();

/// Type h with a faster spindle and a slower stage.
inline constexpr SpinstandType kK7840n = [] {
    SpinstandType type = kK7840h;
    type.code = 18;
    type.libraryRevision = "N.01.00";
    type.fixedFirmware = "C.01.00.01";
    type.velocity = 0.125;
    type.velocityMin = 0.02;
    type.velocityMax = 0.125;
    type.accelTime = 0.25;
    type.rpmMax = 30000;
    type.spindleAccel = 1875;
    type.accelFactorMax = 0.41;
    type.hubMustMatch = true;
    return type;
}();

} // namespace spinstand
