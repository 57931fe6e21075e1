// The numbers by which users of ITkr7300Core name instruments, patterns and the pieces of their own sequences.
// They are plain 16-bit numbers, because they arrive from C and the core checks them.
#pragma once

#include <cstdint>

namespace core {

/// What a query gives for a value that is not in force.
constexpr double kNotANumber = 9.91e37;

constexpr std::int16_t kMaxResources = 10;
/// The most sectors of a user sequence.
constexpr std::int16_t kMaxSectors = 80;

namespace instrument {
enum : std::int16_t {
    kHeadInterface = 0,
    kFilterMatrix = 1,
    kDataGenerator = 2,
    kParametric = 3,
    kOscilloscope = 4,
    kSpectrumAnalyser = 5,
    kSpinstand = 6,
    kNone = 7, // a trigger line of its own, which a segment drives like that of a module
    kReadChannel = 8,
    kDualCounter = 9,
    kOptionalAnalyser = 10,
};
}

/// For triggerPort, in place of a line: gives kNone back what it had before its last change. That may be no line at
/// all, which triggerPortQ can't tell from line 0.
constexpr std::int16_t kFormerLine = -100;

namespace pattern {
enum : std::int16_t {
    kSelected = -1,
    kHighFrequency = 0,
    kLowFrequency = 1,
    kIsolatedPulse = 2,
    kPrbs = 3,
    kRepetitive = 4,
    kNlts5th = 5,
    kOverwriteHf = 6,
    kOverwriteLf = 7,
    kRepetitive2 = 8,
    kRepetitive3 = 9,
    kRepetitive4 = 10,
    kUser = 20,
    kLastUser = 23,
    kFirstBert = 31, // those of the read channel module
    kLastBert = 36,
    kFirstOptional = 51, // made by createOptDataPattern
    kLastOptional = 66,
    kSlots = 80,
    kErase = 101,        // that of the erase type in force
    kEraseOfType0 = 102, // those of the types 1 and 2 follow
};
}

enum TextFormat : std::int16_t { kHexadecimalText = 0, kBinaryText = 1 };

/// 0 and 1 are the two polarities of DC erasure.
constexpr std::int16_t kAcEraseType = 2;

enum SenseStimulusMode : std::int16_t { kSenseCurrentMode = 0, kSenseVoltageMode = 1, kSensePowerMode = 2 };

/// What a read primitive measures.
namespace option {
enum : std::int16_t {
    kBerWithoutResults = 0,
    kTaa = 1,
    kPulseWidth = 2,
    kBaseline = 6,
    kLevel = 7, // of the spectrum at its centre frequency
    kWaveform = 8,
    kBer = 11,
    kChannelQuality = 12,
    kSpectrum = 13,
};
}

/// What a segment or a primitive can set for itself.
namespace parameter {
enum : std::int16_t {
    kBitRate = 0,
    kEraseCurrent = 1,
    kWriteCurrent = 2,
    kSenseCurrent = 3,
    kPrecompDelay1 = 4,
    kPrecompDelay2 = 5,
    kPrecompDelay3 = 6,
    kTrackOffset = 7,
    kPrecompDelay0 = 8,
    kSenseVoltage = 9,
    kSensePower = 10,
};
}

namespace gate {
enum : std::int16_t {
    kOff = 0,
    kFractions = 1, // delay and aperture are parts of a sector
    kTimes = 2,
    kDelayAndGap = 3, // the aperture names the time that stays free after the gate
    kDelayOnly = 4,
};
}

/// The items of seqConfig.
namespace config {
enum : std::int16_t {
    kSaCenterFrequency = 0,
    kSaLevelBandwidth = 1,
    kWaveSampleRate = 2,
    kWavePoints = 3,
    kSenseCurrentPolarity = 4,
    kSaStartFrequency = 5,
    kSaStopFrequency = 6,
    kSaDetector = 7,
    kSaResolutionBandwidth = 8,
    kSaVideoBandwidth = 9,
    kSaSweepTime = 10, // 0 is automatic
    kWriteDataPolarity = 24,
    kOptSaCenterFrequency = 100,
    kOptSaLevelBandwidth = 101,
    kOptSaStartFrequency = 105,
    kOptSaStopFrequency = 106,
    kOptSaDetector = 107,
    kOptSaResolutionBandwidth = 108,
    kOptSaVideoBandwidth = 109,
    kMainTriggerDelayMode = 200,
    kReadErrorRepetition = 1000, // -1 leaves the system's in force
    kErrorThreshold = 1001,
};
}

/// The values of config::kMainTriggerDelayMode: where after the index a sequence's revolution begins.
namespace trigger_delay {
enum : std::int16_t {
    kAutomatic = 0, // behind the compensation pattern or the marks of position control, if one of them is on
    kMinimum = 1,
    kBehindCompensationPattern = 2,
};
}

} // namespace core
