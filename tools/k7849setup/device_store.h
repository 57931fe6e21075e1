// The devices that this computer has seen and the drivers that it has installed, in place of an operating system's
// device installation. They stand in the registry store, all as texts:
//
//     [SOFTWARE\Corvane\Devices\usb\0001]
//     "HardwareID" = "USB\\Vid_FC7A&Pid_0903&Rev_0100"
//     "Attached" = "1"
//     "ConfigFlags" = "0"
//     "Driver" = "k7849 1.0.1"
//     [SOFTWARE\Corvane\Drivers\oem0.inf]
//     "Version" = "1.0.1"
//     "Source" = "\\program files\\corvane\\k7300\\drivers"
//
// Every failure is thrown as platform::Failure with a number of statuses.h or of the registry store.
#pragma once

#include "tools/k7849setup/inf_file.h"

#include <cstdint>
#include <string>
#include <vector>

namespace k7849setup {

struct Device {
    static constexpr std::uint32_t kReinstall = 0x20; // of the flags: takes its driver anew when it is next attached

    std::uint32_t configFlags() const;
    void setConfigFlags(std::uint32_t flags) const;
    void remove() const;

    std::string key;
    std::string hardwareId;
    bool isAttached;
};

/// The devices, attached or not, whose hardware ID begins with `id`.
std::vector<Device> findDevices(const std::string& enumerator, const std::string& id);

/// Gives the attached ones of these devices the file's driver. One that has it is left alone unless `isForced`.
void installDriver(const std::vector<Device>& devices, const std::string& id, const InfFile& inf, bool isForced);

enum class CopyStyle { addOrReplace, replaceOnly };

struct StoredInf {
    std::string name;
    bool wasThere; // in this version, so that nothing was to do
};
StoredInf storeInf(const InfFile& inf, const std::string& sourceLocation, CopyStyle style);

} // namespace k7849setup
