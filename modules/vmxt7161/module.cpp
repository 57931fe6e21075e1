#include "modules/vmxt7161/module.h"

#include "modules/vmxt7161/statuses.h"
#include "platform/recovery.h"
#include "platform/settings.h"

namespace modules::k7161 {

namespace {

constexpr std::uint16_t kModelCode = 0x288;
constexpr std::size_t kComparedRevision = 7; // characters
constexpr ErrorRules kErrorRules{platform::QueueOrder::oldestFirst, kErrorTable, ".\\vmxt7161.cpp"};

} // namespace

CVmxt7161::CVmxt7161(const char* resource, std::uint16_t idQuery, std::uint16_t reset)
    : CVmxt716x(kModelCode, resource, idQuery != 0, kErrorRules, {kReturnCodeTable, kRefused}) {
    dsp_.dspOpen();
    if (reset != 0)
        this->reset();
    else
        boards_.identify();
}

void CVmxt7161::close() {
    CVmxt716x::close();
    // Nobody can call again, so it is tried twice. The session closes all the same.
    const auto abort = [this] { sequencer_.aborOwn(); };
    platform::ignoreErrors([&] { platform::tryTwice(abort); });
}

void CVmxt7161::reset() {
    trigger_.abor(); // whoever waits for a sequence goes on, and the processor takes a command again
    port_.run(command::testMode, valuesOf(testMode_));
    dsp_.dspReset();
    sequencer_.forget();
    currents_.noteOff();
    port_.forgetKept();
    dsp_.chkFWRevision(platform::kDriverRevision, kComparedRevision);

    amplifier_.updateFilePath();
    sequencer_.reset();
    positioner_.reset();
    boards_.reset();
    port_.setDefaults({&command::currStat, &command::sensDCRRef, &command::writDCRRef});
    platform::ignoreErrors([this] { amplifier_.updateHaInfo(); }); // a session opens also without a known amplifier
}

platform::Status CVmxt7161::self_test() { return port_.attempt(command::selfTest).status(); }

} // namespace modules::k7161
