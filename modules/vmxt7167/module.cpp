#include "modules/vmxt7167/module.h"

#include "modules/vmxt7167/commands.h"
#include "modules/vmxt7167/statuses.h"
#include "platform/settings.h"
#include "platform/text.h"

namespace modules::k7167 {

namespace {

constexpr std::uint16_t kModelCode = 0x26D;
constexpr ErrorRules kErrorRules{platform::QueueOrder::oldestFirst, kErrorTable, ".\\vmxt7167.cpp"};

} // namespace

CVmxt7167::CVmxt7167(const char* resource, std::uint16_t idQuery, std::uint16_t reset)
    : CVmxt716x(kModelCode, resource, idQuery != 0, kErrorRules, kReturnCodes) {
    dsp_.dspOpen();
    if (reset != 0) this->reset();
}

void CVmxt7167::close() {
    CVmxt716x::close();
    readChannel_.freeReadChanRegs(); // other calls may still be running, so nothing else changes here
}

void CVmxt7167::reset() {
    trigger_.abor(); // the module may be measuring, or stuck in a command
    const CDspCore::Hold held = dsp_.hold();
    sequences_.deleteAll();

    dsp_.dspReset();
    dsp_.chkFWRevision(platform::kDriverRevision, 7);
    diagnostics_.memTestTimeout(Diagnostics::kMemTestSecondsAtReset);
    information_.loadProdInfo();
    information_.loadReadChanBdInfo();

    port_.setDefaults({&gatePer, &writGateDel, &writGateAper, &readGateDel, &readGateAper, &syncWind, &syncWindMode,
                       &sectTrigEnableDelay, &writGateDest, &inpGatePol, &outpGatePol, &outpGateSel});
    dataSegments_.clearAll();
    patterns_.readBack(); // they stay as the module has them until the definition is applied
    port_.setDefaults({&sectCoun, &sectPrePattLeng, &sectDataLeng, &userSyncPatt});
    port_.setDefaults({&burstLengThr, &burstFlagThr, &errThr, &readErrRep, &rawDataAccStat, &trigSour, &armSour});

    readChannel_.loadReadChanInfoFile(information_.readChanInfoFileNameQ());
    updateReadChanInfo();
}

void CVmxt7167::self_test(std::int16_t* result, char* message) {
    auto resetQuietly = [this] {
        try {
            reset();
        } catch (const platform::Failure&) {
        }
    };
    try {
        const test_t test = diagnostics_.runSelfTest();
        *result = test.code;
        platform::copyText(message, kTextSize, test.text);
    } catch (const platform::Failure&) {
        resetQuietly();
        throw;
    }
    resetQuietly();
}

void CVmxt7167::readChanInfoFileName(const char* name) {
    information_.setDefinitionName(name);
    try {
        readChannel_.loadReadChanInfoFile(information_.readChanInfoFileNameQ());
    } catch (const platform::Failure&) {
        updateReadChanInfo(); // the module works without a definition
        throw;
    }
    updateReadChanInfo();
}

/// Brings the module in line with the definition in use, or with none.
void CVmxt7167::updateReadChanInfo() {
    const CDspCore::Hold held = dsp_.hold();
    patterns_.updateState();
    readChannel_.allocReadChanRegs();
}

} // namespace modules::k7167
