// The settings of a K7849, each block as it lies in the device's settings memory, with the values that the driver has
// before it has read any. There are no others: nothing is kept in files or the registry.
#pragma once

#include <array>
#include <bit>
#include <cstdint>
#include <numeric>
#include <span>

namespace spinstand::micro {

inline constexpr std::uint16_t kMemoryBytes = 0x2000;
/// The checksum covers the addresses below this one, and is stored high byte first.
inline constexpr std::uint16_t kSummedBytes = 0x06FF, kChecksumAddress = 0x1FFE;

constexpr std::uint16_t checksumOf(std::span<const std::uint8_t> summed) {
    return static_cast<std::uint16_t>(std::accumulate(summed.begin(), summed.end(), 0u));
}

/// Filled up with zeros; a text of full length has no terminator.
using Text = std::array<char, 32>;

struct StageBlock {
    static constexpr std::uint16_t kAddress = 0x0010;
    std::int32_t GearInvert = 0;
    /// tStprUp, tStprDn, tStprThru, tBrake, tSettle, tCover, tLockdown, tStopper, tMove, tMotorOff (ms), nBacklash.
    std::array<std::int32_t, 11> values = {};
};

struct BacklashBlock {
    static constexpr std::uint16_t kAddress = 0x0040;
    enum Use { kOutwardsFromInner, kInwardsFromInner, kInwardsFromOuter, kOutwardsFromOuter, kLoadPosition };
    std::array<std::int32_t, 5> pulses = {};
    /// The last change, in 100 ns since 1601 (UTC).
    std::uint32_t dateLow = 0, dateHigh = 0;
};

struct SpindleBlock {
    static constexpr std::uint16_t kAddress = 0x00C0;
    std::int32_t Rotation = 0;
    std::int32_t BrakeTime = 100; // ms, like all times here
    std::int32_t RefClock = 0;
    float RefFreq = 12.096e6f; // Hz, before any division
    std::int32_t ReadyPol = 0;
    std::int32_t IndexDiv = 4;
    std::int32_t Driver = 4;
    std::int32_t PoleNum = 8;
    float minRpm = 4000, maxRpm = 15000;
    std::int32_t tRdy = 0, tSpindleSet = 0, tSpindleOff = 0, tLock = 0, tLockSettle = 0;
};

struct IdentityBlock {
    static constexpr std::uint16_t kAddress = 0x0100;
    Text hardwareRevision = {}, serialNumber = {}, piezoSerialNumber = {};
    std::int16_t settingsUnknown = 0;
};

struct PiezoAdjustBlock {
    static constexpr std::uint16_t kAddress = 0x0300;
    std::array<std::int32_t, 6> dacs = {};
    std::int32_t loopClosed = 0;
};

struct PiezoCalibrationBlock {
    static constexpr std::uint16_t kAddress = 0x0400;
    std::array<float, 2> reserved = {-3e-6f, 3e-6f};
    float minVolts = -1.5f, maxVolts = 1.5f;
    float minMetres = -4.5e-6f, maxMetres = 4.5e-6f;
    std::array<float, 5> coefficients = {0, 3e-6f, 0, 0, 0}; // of the polynomial from volts to metres
};

struct PiezoControlBlock {
    static constexpr std::uint16_t kAddress = 0x0480;
    /// Lth, Ta, Ks, Lstep and Tstep, each for both channels.
    std::array<std::array<float, 2>, 5> pairs = {
        {{0, 1e-7f}, {0.005f, 0.0062f}, {0, 666.67f}, {4e-8f, 0}, {0.0003f, 0}}};
};

struct ConfigurationBlock {
    static constexpr std::uint16_t kAddress = 0x0600;
    float pivotToSpindle = 58.62f, pivotToHead = 50.96f, headOffset = 0; // mm; the offset is across the arm
    float innerStopper = 70.28f, outerStopper = 43.3f;                   // degrees of the arm
};

struct FactoryBlock {
    static constexpr std::uint16_t kAddress = 0x0680;
    std::int32_t type = 1;
    float minRadius = 10, maxRadius = 32.5f; // mm
    std::uint8_t faceDown = 0;
    std::array<std::uint8_t, 3> reserved = {};
};

static_assert(std::endian::native == std::endian::little, "blocks are stored as they lie in memory");
static_assert(sizeof(StageBlock) == 48 && sizeof(BacklashBlock) == 28 && sizeof(SpindleBlock) == 60);
static_assert(sizeof(IdentityBlock) == 98 && sizeof(ConfigurationBlock) == 20 && sizeof(FactoryBlock) == 16);
static_assert(sizeof(PiezoAdjustBlock) == 28 && sizeof(PiezoCalibrationBlock) == 44 && sizeof(PiezoControlBlock) == 40);

template <typename Block>
using BytesOf = std::array<std::uint8_t, sizeof(Block)>;

} // namespace spinstand::micro
