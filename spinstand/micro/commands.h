// The USB protocol of the K7849, for the driver and for the simulated device. One command is one transaction: a block
// to the device if it has one, the opcode with its arguments, the status byte with the reply, a block from the device.
// Numbers travel high byte first, and a field takes the low bits of what it is given.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

namespace spinstand::micro {

enum Pipe : std::uint16_t { kReplyPipe = 0, kBlockInPipe = 1, kCommandPipe = 2, kBlockOutPipe = 3 };

enum class Bulk { none, out, in, inEvenAfterRefusal };

struct Command {
    std::uint8_t opcode;
    std::uint8_t argumentBytes = 0;
    std::uint8_t replyBytes = 0;
    Bulk bulk = Bulk::none;
    /// At the end of the block, or else of the reply: a device may leave them out.
    std::uint8_t unusedBytes = 0;
};

/// A command whose one byte, sent or received, is a truth value. Every reply but `yes` means no.
struct Flag : Command {
    std::uint8_t yes = 1;
    std::uint8_t no = 0;
};

inline constexpr std::size_t kLongestBlock = 64, kStageBlockBytes = 48, kSpindleBlockBytes = 60;

namespace command {

// clang-format off
//                                           opcode, bytes of arguments and of the reply
inline constexpr Command kOpen              = {0x00};
inline constexpr Command kReset             = {0x01};
inline constexpr Command kClose             = {0x02};
inline constexpr Command kSpindleMotor      = {0x03, 1};              // MotorState
inline constexpr Command kSpindleMotorQ     = {0x04, 0, 1};
inline constexpr Command kStagePosition     = {0x05, 1};              // StagePosition
inline constexpr Command kStagePositionQ    = {0x06, 0, 1};
inline constexpr Command kSpeedCode         = {0x07, 2};
inline constexpr Command kSpeedCodeQ        = {0x08, 0, 2};
inline constexpr Flag    kCounterClockwise  = {{0x0B, 1}};
inline constexpr Flag    kCounterClockwiseQ = {{0x0C, 0, 1}};
inline constexpr Command kMemoryRead        = {0x0D, 3, 0, Bulk::in}; // address (2), length
inline constexpr Command kMemoryWrite       = {0x0E, 3, 0, Bulk::out};
inline constexpr Command kDeviceMode        = {0x11, 1};              // DeviceMode
inline constexpr Command kDeviceStatusQ     = {0x12, 0, 1};           // coded like the status byte
inline constexpr Command kLoadAtPulses      = {0x13, 2};
inline constexpr Command kFirmwareRevisionQ = {0x14, 0, 0, Bulk::in};
inline constexpr Flag    kLockdown          = {{0x20, 1}};
inline constexpr Flag    kLockdownQ         = {{0x21, 0, 1}};
inline constexpr Flag    kStopperDown       = {{0x22, 1}};
inline constexpr Flag    kStopperDownQ      = {{0x23, 0, 1}};
inline constexpr Command kStageMotor        = {0x24, 1};              // off, standby, CW, CCW
inline constexpr Command kStageMotorQ       = {0x25, 0, 1};
inline constexpr Flag    kLockdownSensed    = {{0x26, 0, 1}};
inline constexpr Flag    kStopperSensed     = {{0x27, 0, 1}};
inline constexpr Command kJog               = {0x28, 3};              // inwards, pulses (2)
inline constexpr Command kStageBlock        = {0x33, 0, 0, Bulk::out};
inline constexpr Command kStageBlockQ       = {0x34, 0, 0, Bulk::in, 25};
inline constexpr Flag    kEmergencySensed   = {{0x37, 0, 1}};
inline constexpr Flag    kCoverOpenSensed   = {{0x38, 0, 1}};
inline constexpr Command kMove              = {0x39, 2};              // pulses; positive is inwards
inline constexpr Command kSpinstandType     = {0x3B, 1};
inline constexpr Command kLoadPosition      = {0x3C, 2};              // pulses from home
inline constexpr Command kLoadPositionQ     = {0x3D, 0, 2};
inline constexpr Flag    kFaceDown          = {{0x3E, 1}};
inline constexpr Command kClockSource       = {0x40, 1};
inline constexpr Command kClockSourceQ      = {0x41, 0, 1};
inline constexpr Command kSpindleDriver     = {0x42, 2};              // ready polarity, index divider
inline constexpr Command kSpindleDriverQ    = {0x43, 0, 2};
inline constexpr Command kSpindleBlock      = {0x44, 0, 0, Bulk::out};
inline constexpr Command kSpindleBlockQ     = {0x45, 0, 0, Bulk::inEvenAfterRefusal, 44};
inline constexpr Flag    kSpindleSetSensed  = {{0x46, 0, 1}, 0x20};
inline constexpr Flag    kDriverDownSensed  = {{0x48, 0, 1}, 0, 1};
inline constexpr Flag    kLoaderUpQ         = {{0x49, 0, 1}, 0x10, 0x20};
inline constexpr Flag    kLoaderUp          = {{0x4A, 1}, 0x10, 0x20};
inline constexpr Command kRegisterRead      = {0xE2, 1, 1};
inline constexpr Command kRegisterWrite     = {0xE3, 2, 1, Bulk::none, 1}; // register, value
inline constexpr Command kPiezoDac          = {0xE4, 2};              // channel, value
inline constexpr Flag    kPiezoLoopClosed   = {{0xE5, 1}};
// clang-format on

} // namespace command

enum MotorState : std::int32_t { kMotorOff = 0, kMotorStandby = 1, kMotorRuns = 2, kMotorUnlocked = 3 };
enum StagePosition : std::int32_t { kInner = 0, kOuter = 1, kHome = 2, kLoad = 4, kArbitrary = 5 };
enum DeviceMode : std::int32_t { kModeNormal = 1, kModeCoverOpen = 3 };

/// One signal in a register of the CPLD.
struct Bit {
    std::uint8_t address;
    std::uint8_t number;
    bool activeLevel;

    constexpr bool isActiveIn(std::uint8_t value) const { return (value >> number & 1) == activeLevel; }
    constexpr std::uint8_t put(std::uint8_t value, bool active) const {
        return static_cast<std::uint8_t>((value & ~(1 << number)) | (active == activeLevel) << number);
    }
};

namespace bit {

// clang-format off
inline constexpr Bit kVacuumOk       = {0, 2, false};
inline constexpr Bit kOverheat       = {0, 3, false};
inline constexpr Bit kSpindleAt24V   = {0, 4, true};
inline constexpr Bit kEmergency      = {0, 5, true};
inline constexpr Bit kSpindleSet     = {0, 6, true};
inline constexpr Bit kCoverIsOpen    = {0, 7, false};
inline constexpr Bit kClamp          = {2, 5, false};
inline constexpr Bit kSpindleCable   = {3, 3, true};
inline constexpr Bit kSwitchedToCw   = {3, 4, true};
inline constexpr Bit kAtHome         = {4, 5, false};
inline constexpr Bit kAtOuter        = {4, 6, false};
inline constexpr Bit kAtInner        = {4, 7, false};
inline constexpr Bit kLockedDown     = {5, 7, true};
inline constexpr Bit kPiezoBalanced  = {6, 3, false};
inline constexpr Bit kStopperIsUp    = {6, 4, true};
inline constexpr Bit kStopperIsDown  = {6, 5, true};
// clang-format on

inline constexpr std::uint8_t kDiskSizeRegister = 3, kDiskSizeMask = 0x07, kLargeDisk = 0, kSmallDisk = 4;
inline constexpr std::uint8_t kRegionRegister = 6, kRegionMask = 0x06;

} // namespace bit

constexpr std::uint32_t numberIn(std::span<const std::uint8_t> bytes) {
    std::uint32_t number = 0;
    for (std::uint8_t byte : bytes)
        number = number << 8 | byte;
    return number;
}

/// Whether a field without a sign carries all of the number.
constexpr bool fitsIn(std::size_t bytes, std::int64_t number) { return number >> 8 * bytes == 0; }

constexpr void putNumber(std::span<std::uint8_t> bytes, std::uint32_t number) {
    for (std::size_t i = bytes.size(); i-- > 0; number >>= 8)
        bytes[i] = static_cast<std::uint8_t>(number);
}

/// The arguments of a command that has two, the second one byte wide.
constexpr std::uint32_t twoArguments(std::uint32_t first, std::uint32_t second) { return first << 8 | (second & 0xFF); }

} // namespace spinstand::micro
