#include "core/serial_number.h"

#include "modules/common/win32_reg.h"
#include "platform/registry.h"

std::string getRegSerialNumber() {
    std::string serial = readRegText(std::string(kProductKey) + kDriverRevision, "SerialNumber");
    if (serial.size() > 49) throw CErr(platform::registry::kMoreData, "", __FILE__, __LINE__);
    return serial;
}
