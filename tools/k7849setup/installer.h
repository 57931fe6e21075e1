// The operations of k7849setup on the drivers of the K7849 micro spinstand and of its loader. Each prints what it does,
// a line at a time, and gives a result code.
#pragma once

#include "tools/k7849setup/device_store.h"

#include <string>
#include <utility>

namespace k7849setup {

enum Result { kSuccess = 0, kInvalid = -1, kUpdated = -3, kFailure = -100 };

class Installer {
public:
    /// Without a path, the INF file lies in the installation's driver directory.
    explicit Installer(std::string installationPath) : path_(std::move(installationPath)) {}

    Result checkInfPath() const;
    Result preinstallDriver() const;
    Result copyOemInf() const;
    Result checkPlugged() const;
    Result updateDrivers() const;
    Result reinstallDevices() const;
    Result removeDrivers() const;
    Result removeAndPreinstall() const;

private:
    std::string getInfPath() const;
    Result copyInf(const std::string& sourceLocation, CopyStyle style, const char* failureText) const;
    Result updateDriver(const std::string& id) const;
    Result forceUpdateDriver(const std::string& id) const;
    Result install(const std::string& id, bool isForced, const char* successText) const;

    const std::string path_;
};

} // namespace k7849setup
