// The statuses of the spinstand side with their texts. The spinstand driver,
// the controller libraries and the service programs share them.
#pragma once

#include "platform/code_table.h"
#include "platform/failure.h"

#include <iterator>

namespace spinstand {

using platform::Failure;
using platform::Status;
using platform::status;

inline constexpr Status kCommunication = status(0xBFFC0D30);
inline constexpr Status kResourceNotFound = status(0xBFFC0D31);
inline constexpr Status kInterlock = status(0xBFFC0D32);
inline constexpr Status kShroudOpen = status(0xBFFC0D33);
inline constexpr Status kTimeout = status(0xBFFC0D34);
inline constexpr Status kCassetteNotSupported = status(0xBFFC0D35);
inline constexpr Status kCassetteUndefined = status(0xBFFC0D36);
inline constexpr Status kMissingMedia = status(0xBFFC0D37);
inline constexpr Status kLibraryMismatch = status(0xBFFC0D38);
inline constexpr Status kMissingHard = status(0xBFFC0D39);
inline constexpr Status kFirmwareRevision = status(0xBFFC0D3A);
inline constexpr Status kAmplifierFault = status(0xBFFC0D40);
inline constexpr Status kAmplifierIndicatorFault = status(0xBFFC0D41);
inline constexpr Status kEncoderFault = status(0xBFFC0D42);
inline constexpr Status kSelfTest = status(0xBFFC0D50);
inline constexpr Status kChecksum = status(0xBFFC0D51);
inline constexpr Status kTableChecksum = status(0xBFFC0D52);
inline constexpr Status kOutOfLimit = status(0xBFFC0D60);
inline constexpr Status kHeadInhibitArea = status(0xBFFC0D61);
inline constexpr Status kOutOfBand = status(0xBFFC0D62);
inline constexpr Status kTooManyRetries = status(0xBFFC0D63);
inline constexpr Status kStageInhibitArea = status(0xBFFC0D64);
inline constexpr Status kInvalidParameter = status(0xBFFC0D70);
inline constexpr Status kPropertyNotSupported = status(0xBFFC0D71);
inline constexpr Status kInvalidAnswer = status(0xBFFC0D72);
inline constexpr Status kPinNotAvailable = status(0xBFFC0D73);
inline constexpr Status kInvalidResourceName = status(0xBFFC0D80);
inline constexpr Status kInvalidId = status(0xBFFC0D81);
inline constexpr Status kOutOfMemory = status(0xBFFC0D83);
inline constexpr Status kHandlerInstalled = status(0xBFFC0D84);
inline constexpr Status kCassetteLibrary = status(0xBFFC0D85);
inline constexpr Status kMotionProgram = status(0xBFFC0D86);
inline constexpr Status kCassetteNotSelected = status(0xBFFC0D87);
inline constexpr Status kHeadLoad = status(0xBFFC0D90);
inline constexpr Status kHeadLoadNotSupported = status(0xBFFC0D91);
inline constexpr Status kCassetteNotFound = status(0xBFFC0D92);
inline constexpr Status kHeadLoaderNotFound = status(0xBFFC0D93);
inline constexpr Status kHeadFaceNotSupported = status(0xBFFC0D94);
inline constexpr Status kTilt = status(0xBFFC0D95);
inline constexpr Status kRamp = status(0xBFFC0D96);
inline constexpr Status kAborted = status(0xBFFC0DA0);
inline constexpr Status kQueueOverflow = status(0xBFFC0DB5);
inline constexpr Status kStageLockNotSupported = status(0xBFFC0DB6);
inline constexpr Status kSpindleAccelNotSupported = status(0xBFFC0DB7);
inline constexpr Status kFunctionNotSupported = status(0xBFFC0DB8);
inline constexpr Status kPiezoStrategyNotSupported = status(0xBFFC0DB9);

/// 0xBFFC0D70 stands here twice: the driver reads the table from its first row, the service programs from its last.
inline constexpr platform::StatusText kStatusTexts[] = {
    {0, "No Error"},
    {kInvalidId, "Invalid ID"},
    {kQueueOverflow, "Queue overflow"},
    {kOutOfMemory, "Memory Allocation error"},
    {kInvalidResourceName, "Invalid resource name"},
    {kEncoderFault, "Encoder fault "},
    {kResourceNotFound, "Resource not found"},
    {kInterlock, "Air pressure lost or interlock occurred"},
    {kShroudOpen, "Shroud is open"},
    {kAmplifierFault, "Amplifier fault"},
    {kAmplifierIndicatorFault, "Amplifier's indicator fault"},
    {kSelfTest, "Self test failed"},
    {kChecksum, "Checksum error occurred"},
    {kTableChecksum, "Checksum error occurred"},
    {kOutOfLimit, "Out of limit"},
    {kHeadInhibitArea, "Head moves to inhibit area"},
    {kTimeout, "Timeout error"},
    {kInvalidParameter, "Invalid parameter(s)"},
    {kPropertyNotSupported, "Not support specified property(s)"},
    {kInvalidAnswer, "Invalid status returned"},
    {kPinNotAvailable, "The specified pin is not available"},
    {kInvalidParameter, "Math error"},
    {kHandlerInstalled, "error handler is already installed"},
    {kAborted, "Command Aborted"},
    {status(0x3FFC0D30), "Unknown status"},
    {kMotionProgram, "Can't compelete motion program"},
    {kCassetteNotSelected, "General HGA cassette type is not selected"},
    {kOutOfBand, "Out of position band"},
    {kTooManyRetries, "Too many retry"},
    {kStageInhibitArea, "A stage target position was set to the inhibit area."},
    {kMissingMedia, "Missing media"},
    {kMissingHard, "Missing hard"},
    {kLibraryMismatch, "Spinstand hardware and DLL are mismatched."},
    {kCommunication, "Communication error occured"},
    {kFirmwareRevision, "Invalid Firmware Revision"},
    {kCassetteLibrary, "Invalid HGA cassette DLL"},
    {kCassetteUndefined, "Undefine specified HGA cassette type"},
    {kCassetteNotSupported, "Not support specified HGA cassette"},
    {kHeadLoad, "Head load/unload operation failed"},
    {kHeadLoadNotSupported, "Not support head load/unload operation"},
    {kCassetteNotFound, "HGA cassette not found"},
    {kHeadLoaderNotFound, "HLM not found"},
    {kHeadFaceNotSupported, "Not support head face query"},
    {kTilt, "Tilt operation failed"},
    {kRamp, "Ramp operation failed"},
    {kStageLockNotSupported, "Not support stage lock/unlock operation"},
    {kSpindleAccelNotSupported, "Not support spindle accel operation"},
    {kFunctionNotSupported, "Not support this function"},
    {kPiezoStrategyNotSupported, "Not support piezo control strategy function"},
};
static_assert(std::size(kStatusTexts) == 49);

constexpr const char* statusText(Status status) {
    return platform::lookUp(kStatusTexts, status).value_or("Unknown status");
}

} // namespace spinstand
