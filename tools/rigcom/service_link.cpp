#include "tools/rigcom/service_link.h"

namespace rigcom {

namespace {

constexpr std::int32_t kAcknowledging = 2; // the mode of I3 with ACK and BELL
constexpr std::int16_t kLastPlcMode = 3;
constexpr Variable kClearedAtConnect{'M', 99};

} // namespace

ServiceLink::ServiceLink(const char* resource) : CPmacLink(kInvalidParameter, NoNumber::isZero) {
    open(resource);
    restart();
    write("I3=2");
    pause();
    resync();
    setVariable(kClearedAtConnect, 0);
    if (getVariable(kPlcStatus) != 0) setVariable(kPlcStatus, 0);
}

void ServiceLink::disconnect() {
    request(kIoMode, kAcknowledging); // a refusal must not hold up the reset
    request(kPlcStatus, 0);
    restart();
    if (isHalfWritten_) disablePlcs();
}

void ServiceLink::reset(std::string_view text) {
    resetController(text);
    if (isHalfWritten_) disablePlcs();
}

void ServiceLink::requireWhole() const {
    if (isHalfWritten_) throw Failure{kDataError};
}

void ServiceLink::setModes(std::int16_t plcMode) {
    requireWhole();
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
    requireWhole();
    if (!commandTolerant("SAVE")) throw Failure{spinstand::kInvalidAnswer};
    resync();
}

void ServiceLink::restart() {
    write("$$$");
    for (int i = 0; i < 3; ++i)
        pause();
    resync();
}

} // namespace rigcom
