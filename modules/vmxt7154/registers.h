// The register map of the K7154 dual counter, shared with the simulated one. Offsets count in bytes, registers
// have 16 bits. While the flash is switched in, it covers the registers in A24 space.
#pragma once

#include <cstdint>

namespace modules::k7154 {

inline constexpr std::uint16_t kModelCode = 0x2B9;

namespace a16 {
enum Register : std::uint16_t {
    kControl = 4,
    kInterrupt = 28,
    kCpldControl = 32,
    kCpldSelect = 34, // bits 8 to 10: number of the configuration
    kHostRequest = 36,
    kStatus = 38,
};
} // namespace a16

namespace a24 {
enum Register : std::uint16_t {
    kControl = 2, // bits 0 to 3: trigger source, 4 to 7: arm source, 8: gate polarity
    kMeasure = 6, // bits 0 and 1: LED, and the bits below
    kTriggerCountHigh = 10,
    kTriggerCountLow = 14,
    kStartCountHigh = 18, // bits 16 to 20 of the count
    kStartCountLow = 22,
    kStopCountHigh = 26,
    kStopCountLow = 30,
    kFirstResultHigh = 34,
    kFirstResultLow = 38,
    kSecondResultHigh = 42,
    kSecondResultLow = 46,
    kOverflowBits = 50, // bits 0 to 4: of the second counter, 5 to 9: of the first
    kAttenuator = 66,
    kHysteresisDac = 82,
    kPositiveThresholdDac = 90,
    kNegativeThresholdDac = 94,
    kVoltmeterInput = 98,
    kVoltmeter = 102, // bits 0 to 11: reading, 12: overflow
};
} // namespace a24

// a16::kControl, written whole
inline constexpr std::uint16_t kNormal = 0xFFAC;
inline constexpr std::uint16_t kFlashAccess = 0xFFEC;
inline constexpr std::uint16_t kLocalReset = 0xFFBC;

// a16::kInterrupt, beside the level
inline constexpr std::uint16_t kInterrupterOff = 0xFF80;

// a16::kCpldControl
inline constexpr std::uint16_t kCpldStart = 0x0100;
inline constexpr std::uint16_t kCpldDone = 0x0700;

// a16::kStatus
inline constexpr std::uint16_t kSequenceEnded = 0x0100;
inline constexpr std::uint16_t kFirstWithoutOverflow = 0x0800;
inline constexpr std::uint16_t kSecondWithoutOverflow = 0x1000;

// a24::kControl
inline constexpr std::uint16_t kTriggerField = 0x000F; // 0 to 7 trigger lines; 8 and 9 the input, by its polarity
inline constexpr std::uint16_t kArmField = 0x00F0;     // the same, and 0xA0 for the self trigger
inline constexpr std::uint16_t kArmAtOnce = 0x00A0;
inline constexpr std::uint16_t kGatePolarity = 0x0100;

// a24::kMeasure
inline constexpr std::uint16_t kLedField = 0x0003;
inline constexpr std::uint16_t kSelfTrigger = 0x0004;
inline constexpr std::uint16_t kReady = 0x0008;
inline constexpr std::uint16_t kAbort = 0x0010;

/// What the module signals at the end of a measurement, in the high byte of the status word.
inline constexpr std::uint16_t kMeasurementEnded = 0x0100;

/// Both counts have 21 bits. Free run measures until it is aborted.
inline constexpr std::int32_t kFreeRunStopCount = 0x1FFFFF;

// The window counts in steps of 25 ns from these moments after the trigger.
inline constexpr double kCountClockHz = 4e7;
inline constexpr double kFirstStartSeconds = 1e-7;
inline constexpr double kFirstStopSeconds = 1.25e-7;

// Flash: bytes in sectors; byte F stands at A24 offset 4F + 2.
inline constexpr std::uint32_t kFlashSectorSize = 0x4000;
inline constexpr std::uint16_t kCpldRevisionSector = 1;
inline constexpr std::uint32_t kCpldRevisionOffset = 0x3FFC;
inline constexpr std::uint16_t kCalibrationSector = 7;

// Comparators: a threshold converter gives this many steps a volt, an attenuator code stands for 0 to 40 dB.
inline constexpr double kThresholdStepsPerVolt = 4275.740084388186;
inline constexpr std::uint16_t kAttenuatorCodes[] = {
    0x3F, 0x3E, 0x3B, 0x3A, 0x39, 0x38, 0x36, 0x33, 0x32, 0x31, 0x30, 0x2E, 0x2B, 0x2A,
    0x29, 0x28, 0x26, 0x23, 0x22, 0x21, 0x20, 0x1E, 0x1B, 0x1A, 0x19, 0x18, 0x16, 0x13,
    0x12, 0x11, 0x10, 0x0E, 0x0B, 0x0A, 0x09, 0x08, 0x06, 0x03, 0x02, 0x01, 0x00,
};

} // namespace modules::k7154
