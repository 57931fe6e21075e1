#include "tools/rigcom/service_link.h"

namespace rigcom {

namespace {

constexpr std::int32_t kAcknowledging = 2; // the mode of I3 with ACK and BELL
constexpr std::int16_t kLastPlcMode = 3;
constexpr Variable kClearedAtConnect{'M', 99};

} // namespace

ServiceLink::ServiceLink(const char* resource) : CPmacLink(kInvalidParameter, NoNumber::isZero, Refusal::isSilent) {
    open(resource);
    restart();
    write("I3=2");
    pause();
    resync();
    setVariable(kClearedAtConnect, 0);
    if (getVariable(kPlcStatus) != 0) setVariable(kPlcStatus, 0);
}

void ServiceLink::disconnect() {
    setVariable(kIoMode, kAcknowledging);
    setVariable(kPlcStatus, 0);
    restart();
}

void ServiceLink::setModes(std::int16_t plcMode) {
    setVariable(kIoMode, kAcknowledging);
    setVariable(kPlcMode, plcMode);
    setVariable(kPlcStatus, 0);
}

void ServiceLink::setPlcMode(std::int16_t mode) {
    if (mode < 0 || mode > kLastPlcMode) throw Failure{kInvalidParameter};
    setModes(mode);
    save();
    restart();
}

void ServiceLink::save() {
    commandTolerant("SAVE");
    resync();
}

void ServiceLink::restart() {
    write("$$$");
    for (int i = 0; i < 3; ++i)
        pause();
    resync();
}

} // namespace rigcom
