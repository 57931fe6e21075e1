#include "tools/k7849setup/installer.h"

#include "platform/visa/maker.h"
#include "tools/k7849setup/statuses.h"

#include <cstdio>

namespace k7849setup {

using platform::Status;

namespace {

constexpr char kEnumerator[] = "usb";
constexpr char kSystemDrive[] = "C:";
constexpr char kDriverDirectory[] = "\\program files\\corvane\\k7300\\drivers";

std::string hardwareId(unsigned product) {
    char id[32];
    std::snprintf(id, sizeof id, "USB\\Vid_%04X&Pid_%04X", unsigned{platform::visa::kUsbVendorId}, product);
    return id;
}

const std::string kDeviceId = hardwareId(0x0903);
const std::string kLoaderId = hardwareId(0x0902);

Result say(const std::string& line, Result result = kSuccess) {
    std::puts(line.c_str());
    std::fflush(stdout);
    return result;
}

std::string numberOf(Status error) { return std::to_string(static_cast<std::uint32_t>(error)); }

Result forEachMatch(const std::string& id, void (*act)(const Device&, const std::string& id)) {
    std::vector<Device> devices;
    if (kBorder.statusOf([&] { devices = findDevices(kEnumerator, id); }))
        return say(std::string("SetupDiGetClassDevs for enumerator:") + kEnumerator + " Failed", kFailure);
    for (const Device& device : devices) {
        say("found a match: hwid= " + device.hardwareId);
        act(device, id);
    }
    return say("no more items");
}

void markForReinstall(const Device& device, const std::string& id) {
    say(device.isAttached ? "the device seems to be attached" : "this device is not attached");
    std::uint32_t flags = 0;
    if (device.isAttached)
        say("Device is attached, Can NOT reinstall: " + id);
    else if (const Status unread = kBorder.statusOf([&] { flags = device.configFlags(); }))
        say("Can't read registry property. " + id + " GetLastError: " + numberOf(unread));
    else if (const Status error = kBorder.statusOf([&] { device.setConfigFlags(flags | Device::kReinstall); }))
        say("Could not mark device for reinstall " + id + " GetLastError returned: " + numberOf(error));
    else
        say("Marked device for reinstall " + id);
}

void removeDevice(const Device& device, const std::string& id) {
    const Status error = kBorder.statusOf([&] { device.remove(); });
    say(error ? "Can't remove device " + id + " GetLastError: " + numberOf(error) : "Removed device: " + id);
}

} // namespace

std::string Installer::getInfPath() const {
    return (path_.empty() ? std::string(kSystemDrive) + kDriverDirectory : path_) + "\\k7849.inf";
}

Result Installer::checkInfPath() const {
    say("checking inf path");
    if (kBorder.statusOf([&] { InfFile{getInfPath()}; }))
        return say("Invalid Handle while trying to open inf file", kInvalid);
    say("Inf File Exists and can be opened by setupApi");
    return say("Closing Inf file");
}

Result Installer::preinstallDriver() const {
    say("preinstalling");
    return copyInf("", CopyStyle::addOrReplace, "preinstall failed");
}

Result Installer::copyOemInf() const {
    say("copying oem inf");
    return copyInf(path_.empty() ? kDriverDirectory : path_, CopyStyle::replaceOnly, "copoeminf failed");
}

Result Installer::copyInf(const std::string& sourceLocation, CopyStyle style, const char* failureText) const {
    StoredInf stored{};
    if (kBorder.statusOf([&] { stored = storeInf(InfFile(getInfPath()), sourceLocation, style); }))
        return say(failureText, kFailure);
    if (stored.wasThere) return say("File Exists as " + stored.name);
    return say("SetupCopyOEMInf SUCCEEDED. Destination Inf Filename is : " + stored.name);
}

Result Installer::checkPlugged() const { return updateDriver(kDeviceId); }

Result Installer::updateDrivers() const {
    forceUpdateDriver(kDeviceId);
    forceUpdateDriver(kLoaderId);
    return kSuccess;
}

Result Installer::updateDriver(const std::string& id) const {
    say("checking if device " + id + " is unplugged");
    return install(id, false, "The device is plugged in, driver updated");
}

Result Installer::forceUpdateDriver(const std::string& id) const {
    say("forced updating device " + id);
    return install(id, true, "Driver updated");
}

Result Installer::install(const std::string& id, bool isForced, const char* successText) const {
    const Status error = kBorder.statusOf([&] {
        const InfFile inf(getInfPath());
        installDriver(findDevices(kEnumerator, id), id, inf, isForced);
    });
    if (error == 0) return say(successText, kUpdated);
    if (error == kFileNotFound) return say("Inf file NOT FOUND", kInvalid);
    if (error == kNoSuchDevice) return say("DEVICE NOT PLUGGED IN", kFailure);
    return say("Can't update driver " + id + " GetLastError: " + numberOf(error), kFailure);
}

Result Installer::reinstallDevices() const {
    say("reinstalling");
    for (const std::string& id : {kDeviceId, kLoaderId})
        if (forEachMatch(id, markForReinstall) == kFailure) return say("failed to re-install device " + id, kFailure);
    return kSuccess;
}

Result Installer::removeDrivers() const {
    forEachMatch(kDeviceId, removeDevice);
    forEachMatch(kLoaderId, removeDevice);
    return kSuccess;
}

Result Installer::removeAndPreinstall() const {
    removeDrivers();
    return preinstallDriver();
}

} // namespace k7849setup
