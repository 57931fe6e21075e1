#include "core/drivers/serial_number.h"

#include "platform/registry.h"
#include "platform/settings.h"

namespace core {

std::string getRegSerialNumber() {
    std::string serial =
        platform::readRegText(std::string(platform::kProductKey) + platform::kDriverRevision, "SerialNumber");
    if (serial.size() > 49) throw platform::CErr(platform::registry::kMoreData, "", __FILE__, __LINE__);
    return serial;
}

} // namespace core
