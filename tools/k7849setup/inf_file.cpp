#include "tools/k7849setup/inf_file.h"

#include "platform/paths.h"
#include "platform/text.h"
#include "tools/k7849setup/statuses.h"

#include <fstream>

namespace k7849setup {

InfFile::InfFile(const std::string& path) {
    std::ifstream file(platform::localPath(path));
    if (!file) throw platform::Failure{kFileNotFound};
    bool isUsb = false;
    for (std::string line; std::getline(file, line);) {
        line = platform::lowerCase(line.substr(0, line.find(';')));
        std::erase_if(line, [](char c) { return c == ' ' || c == '\t' || c == '\r' || c == '"'; });
        const std::size_t equals = line.find('=');
        if (equals == line.npos) continue;
        const std::string key = line.substr(0, equals);
        const std::string value = line.substr(equals + 1);
        if (key == "class")
            isUsb = value == "usb";
        else if (key == "driverver")
            version = value;
        else if (const std::size_t comma = value.find(",usb\\"); comma != value.npos)
            drivers[value.substr(comma + 1)] = value.substr(0, comma);
    }
    if (!isUsb) throw platform::Failure{kWrongClass};
}

} // namespace k7849setup
