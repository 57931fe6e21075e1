// What the installer needs of an INF file: its version, and the driver that it has for each hardware ID.
#pragma once

#include <map>
#include <string>

namespace k7849setup {

struct InfFile {
    /// Throws platform::Failure: kFileNotFound, or kWrongClass for a file that is not of the class "USB".
    explicit InfFile(const std::string& path);

    std::string version;
    std::map<std::string, std::string> drivers; // by hardware ID in lower case
};

} // namespace k7849setup
