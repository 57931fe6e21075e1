// A session of the function interface: a core, the measurement object on it, the errors of both, and the watch over the
// drive. It does only what concerns all of them; exported functions go straight to the part that does their work.
#pragma once

#include "capi/drive_check.h"
#include "capi/error_list.h"
#include "capi/meas/measurement.h"
#include "capi/session_lock.h"
#include "capi/user_measurement.h"

#include <atomic>
#include <cstdint>
#include <memory>
#include <mutex>
#include <set>

namespace capi {

/// A call found its session, but that was closed before the call's turn came. There is nowhere to record this.
struct SessionClosed : platform::Failure {
    SessionClosed() : Failure{tkr7300_ERROR_INV_ID} {}
};

class CTkr7300App : public std::enable_shared_from_this<CTkr7300App> {
public:
    /// A complete session on an open core. When that can't be made, the core is closed.
    static std::shared_ptr<CTkr7300App> open(std::shared_ptr<Core>, std::int16_t resources);

    Core& core() { return *core_; }
    CTkr7300Meas& meas() { return meas_; }
    CErrorList& errors() { return *errors_; }
    DriveCheck& driveCheck() { return driveCheck_; }
    ITkr7300App& userMeasurements() { return userMeasurements_; }

    /// Gives the caller the session to itself: takes the lock and aborts a job in the background. A call from inside a
    /// job has it already. May throw SessionClosed.
    std::unique_lock<SessionLock> enter();

    /// Of a call that has failed. Inside a job the call-back waits for the job's end, as for the job's own error.
    void recordError(const CTestErrorInfo&);

    // Arrays have an entry for each resource.
    void reset(std::int32_t* statuses);
    void selfTest(std::int16_t* results, char** messages, std::int32_t* statuses);
    void subIdnQ(char** models, char** firmwareRevisions, char** serialNumbers);
    bool checkPositionControlOption();

    /// The first half of closing: waits for a call that is under way, releases all jobs, and lets no call in any more.
    /// Only one caller gets through, and not a job.
    void endMeasurements();
    /// The second half: ends the threads and closes the instruments. `statuses` may be null.
    void close(std::int32_t* statuses);

    /// Stops what the session does by itself, and keeps it open. From any thread.
    void quieten() noexcept;

    bool isPresent(std::int16_t module) const { return present_.contains(module); }
    void moduleInit(std::int16_t module);

    void udsState(std::int16_t on) { udsState_ = on != 0; }
    std::int16_t udsStateQ() const { return udsState_; }

private:
    CTkr7300App(std::shared_ptr<Core>, std::int16_t resources);

    void startDriveCheck();
    void makeSafe();
    void jobFailed(const CTestErrorInfo&);
    template <typename Step>
    void startAnew(Step resetsCore);
    void requireTexts(char* const* texts) const;

    const std::shared_ptr<Core> core_; // shared with a drive check that may be left behind
    const std::int16_t resources_;
    const std::shared_ptr<CErrorList> errors_ = std::make_shared<CErrorList>();
    SessionLock lock_;
    CTkr7300Meas meas_;
    UserMeasurements userMeasurements_{meas_, lock_};
    std::set<std::int16_t> present_; // of the modules that a system may lack
    bool closed_ = false;
    std::atomic<bool> udsState_ = true;
    DriveCheck driveCheck_;
};

} // namespace capi
