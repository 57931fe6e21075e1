#include "capi/user_measurement.h"

#include <cstring>

namespace capi {
namespace {

constexpr Range kNameLengths{1, 511};

template <typename Handler, typename... Arguments>
void callHandler(Handler handler, Arguments... arguments) {
    const std::int32_t status = handler ? handler(arguments...) : 0;
    if (status < 0) kMeasSource.raise(status);
}

} // namespace

/// All of them belong to the present registration: those of an earlier one went with it.
class UserMeasurements::Job : public CSeqJob {
public:
    Job(CTkr7300MeasBase& meas, UserMeasurements* owner, intptr_t userData)
        : CSeqJob(meas, MeasJobType::other), userData(userData), owner_(owner) {}

    void run() override { callHandler(owner_->registered_.execute, owner_, userData); }
    void release() override { callHandler(owner_->registered_.release, owner_, userData); }

    const intptr_t userData;

private:
    UserMeasurements* owner_;
};

void UserMeasurements::callInitHandler() { callHandler(registered_.init, this); }

void UserMeasurements::callCloseHandler() { callHandler(registered_.close, this); }

void UserMeasurements::registerUserMeasurement(const char* name, intptr_t value, SessionHandler init,
                                               SessionHandler close, JobHandler execute, JobHandler release) {
    kMeasSource.require(name && kNameLengths.holds(std::strlen(name)));
    const bool all = init && close && execute && release;
    const bool none = !init && !close && !execute && !release;
    kMeasSource.require(all || none, "Invalid Handler.");

    meas_.runner.makeIdle();
    if (registered_.name != name || none)
        meas_.releaseWhere([](const CSeqJob& job) { return dynamic_cast<const Job*>(&job) != nullptr; });
    registered_ = {name, value, init, close, execute, release};
}

void UserMeasurements::userMeasurementValueQ(const char* name, intptr_t* value) {
    requireName(name);
    *value = registered_.value;
}

void UserMeasurements::createUserMeasurement(const char* name, intptr_t userData) {
    requireHandlers(name);
    meas_.makeCurrent<Job>(this, userData);
}

void UserMeasurements::userMeasurementDataQ(const char* name, intptr_t* userData) {
    requireName(name);
    *userData = userJob(meas_.currentJob()).userData;
}

void UserMeasurements::setupUserMeasurement(const char* name, intptr_t userData, int32_t* setup) {
    *setup = 0;
    requireHandlers(name);
    meas_.setup<Job>(setup, this, userData);
}

void UserMeasurements::setupUserMeasurementDataQ(const char* name, int32_t setup, intptr_t* userData) {
    requireName(name);
    *userData = userJob(&meas_.setupJob(setup)).userData;
}

void UserMeasurements::lastUserMeasurementDataQ(const char* name, intptr_t* userData) {
    if (!name || registered_.name != name) kMeasSource.raise(tkr7300_ERROR_DATA_CORRUPT);
    *userData = meas_.readLastExecuted<Job>(MeasJobType::other, [](const Job& job) { return job.userData; });
}

void UserMeasurements::measureUserMeasurement() { meas_.run(userJob(meas_.currentJob())); }

// A job has the session to itself: whoever holds the lock meanwhile is waiting for it.
void UserMeasurements::lock() {
    if (!meas_.runner.isInsideJob()) lock_.lock();
}

void UserMeasurements::unlock() {
    if (!meas_.runner.isInsideJob()) lock_.unlock();
}

void UserMeasurements::requireName(const char* name) const {
    kMeasSource.require(name && *name && registered_.name == name);
}

void UserMeasurements::requireHandlers(const char* name) const {
    requireName(name);
    kMeasSource.require(registered_.execute != nullptr, "Invalid Handler.");
}

UserMeasurements::Job& UserMeasurements::userJob(CSeqJob* job) {
    auto* usersJob = dynamic_cast<Job*>(job);
    kMeasSource.require(usersJob != nullptr);
    return *usersJob;
}

} // namespace capi
