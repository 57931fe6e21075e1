#include "core/facade/facade.h"

#include "core/drivers/loader.h"
#include "core/drivers/serial_number.h"
#include "core/errors/error_queue.h"
#include "core/errors/recovery.h"
#include "core/spinstand/route.h"
#include "platform/settings.h"
#include "platform/text.h"

#include <algorithm>
#include <atomic>
#include <mutex>
#include <string>
#include <utility>

namespace core {
namespace {

constexpr const ErrorSource& kSource = kFacadeSource;

// The sizes of the client's buffers.
constexpr std::size_t kTextSize = 256;
constexpr std::size_t kSerialNumberSize = 50;
constexpr std::size_t kIdentificationSize = 512;
constexpr std::size_t kSelfTestMessageSize = 1024;

std::atomic<std::uint32_t> systemsMade = 0;

} // namespace

CTkr7300::CTkr7300() : handle_(++systemsMade) { CTestErrorQueue::deleteAll(); }

CTkr7300::~CTkr7300() { CTestErrorQueue::deleteAll(); }

template <typename Step>
void CTkr7300::reporting(std::int32_t* statuses, Step step) {
    FirstError error;
    error.attempt(step);
    for (const RsrcType& record : records())
        *statuses++ = record.status;
    try {
        error.raise();
    } catch (const CTestErrorInfo& caught) {
        kSource.raiseAgain(caught);
    }
}

void CTkr7300::init(std::int16_t count, const char* const* names, std::int32_t* statuses) {
    kSource.require(0 <= count && count <= kMaxResources);
    kSource.require(count == 0 || (names && statuses && std::count(names, names + count, nullptr) == 0));
    if (opened_ != Opened::nothing) kSource.raise(tkr7300_ERROR_OPEN);
    count_ = count;
    errorCallback_ = {};
    const std::int32_t loaded = loadRsrc(count, names, statuses, records_, &manager_);
    if (!isTolerated(loaded)) kSource.raise(loaded);
    opened_ = Opened::libraries;

    // The statuses are taken before closing overwrites them.
    undoingOnFailure([&] { reporting(statuses, [&] { open(); }); }, [&] { release(); });
}

void CTkr7300::open() {
    const CSsProgId route = CSsProgId::of(records());
    system_.CreateSsModule(route);
    system_.setSsDriveManager(&driveManager_);
    drive.CreateDrv(route);
    opened_ = Opened::modules;
    system_.init(count_, records_.data());
    drive.init(&system_, &driveManager_);
    opened_ = Opened::all;
    sequencer.init();
    ber.reset();
    setDefault();
}

void CTkr7300::release() {
    const Opened opened = std::exchange(opened_, Opened::nothing);
    FirstError first;
    if (opened >= Opened::all) {
        first.attempt([&] { drive.close(); });
        first.attempt([&] { sequencer.close(); });
    }
    const std::lock_guard noOtherCall(drivers_);
    if (opened >= Opened::modules) first.attempt([&] { system_.close(count_, records_.data()); });
    if (manager_ != 0) viClose(std::exchange(manager_, 0));
    freeAllLibrary(records_);
    first.raise();
}

void CTkr7300::close(std::int32_t* statuses) {
    sequencer.context.endRun();
    reporting(statuses, [&] { release(); });
}

void CTkr7300::requireOpen() const {
    if (opened_ != Opened::all) kSource.raise(tkr7300_ERROR_NOT_INIT);
}

void CTkr7300::reset(std::int32_t* statuses) {
    requireOpen();
    sequencer.context.endRun();
    errorCallback_ = {};
    reporting(statuses, [&] {
        // A spinstand that will not switch off, or a module that will not give up a pattern, needs the reset most.
        FirstError first;
        first.attempt([&] { drive.close(); });
        first.attempt([&] { sequencer.close(); });
        first.attempt([&] {
            system_.reset(count_, records_.data());
            setDefault();
        });
        first.raise();
    });
}

void CTkr7300::self_test(std::int16_t* results, char** messages, std::int32_t* statuses) {
    requireOpen();
    drive.checkDriveOff();
    sequencer.context.endRun();
    FirstError first;
    first.attempt([&] { sequencer.close(); });
    first.attempt([&] {
        system_.selftest(count_, records_.data());
        for (const RsrcType& record : records()) {
            *results++ = record.selfTestResult;
            *statuses++ = record.status;
            platform::copyText(*messages++, kSelfTestMessageSize, record.selfTestMessage);
        }
    });
    std::int32_t statusesOfReset[kMaxResources];
    first.attempt([&] { reset(statusesOfReset); });
    first.raise();
}

void CTkr7300::revision_query(char* revision) { platform::copyText(revision, kTextSize, platform::kDriverRevision); }

void CTkr7300::idnQ(char* revision, char* serialNumber) {
    revision_query(revision);
    std::string number;
    ignoreErrors([&] { number = getRegSerialNumber(); });
    platform::copyText(serialNumber, kSerialNumberSize, number);
}

void CTkr7300::subIdnQ(char** identifications, char** firmwareRevisions, char** serialNumbers) {
    for (const RsrcType& record : records()) {
        const std::string letter = std::string(record.hardwareRevision).substr(0, 1);
        platform::copyText(*identifications++, kIdentificationSize, record.model + letter);
        platform::copyText(*firmwareRevisions++, kIdentificationSize, record.instrRevision);
        platform::copyText(*serialNumbers++, kIdentificationSize, record.serialNumber);
    }
}

void CTkr7300::errorReport(std::int32_t code, const char* description) {
    ignoreErrors([&] { CTestErrorQueue::reportStatus(code, description, kSource.file, "", __LINE__); });
}

void CTkr7300::error_query(std::int32_t* code, char* text) {
    char message[kTextSize];
    CTestErrorQueue::query(*code, message);
    platform::copyText(text, kTextSize, message);
}

void CTkr7300::qryTestErrorMsg(std::int32_t code, char* text) {
    char message[kTextSize];
    CTestErrorInfo::qryTestErrorMsg(code, message);
    platform::copyText(text, kTextSize, message);
}

void CTkr7300::call_error_callback(std::int32_t code) const {
    if (errorCallback_.function) errorCallback_.function(handle_, code, errorCallback_.userData);
}

} // namespace core
