#include "spinstand/micro/component/service.h"

#include <algorithm>
#include <mutex>

namespace spinstand::micro {

namespace {

constexpr char kDevicePath[] = R"(\\.\K7849-0)";

} // namespace

CK7849Service::CK7849Service(std::function<HRESULT(SsEventType)> tell)
    : operations_(session_->driver, std::move(tell)) {
    session_->belongsToComponent = true;
    number_ = sessions().add(session_);
}

CK7849Service::~CK7849Service() { sessions().remove(number_); }

CK7849Driver& CK7849Service::driver() {
    if (!isAttached_) throw Failure{E_FAIL};
    return session_->driver;
}

void CK7849Service::open() {
    isAttached_ = true;
    if (kBorder.statusOf([this] { driver().init(kDevicePath, false); }) != 0) throw Failure{kResourceNotFound};
}

void CK7849Service::LoadHead() {
    if (isState(state_, SSDRIVE_OTHER)) UnloadHead();
    run(rule::kLoadHead, [this] {
        if (isAtHome()) operations_.load();
    });
}

void CK7849Service::UnloadHead() {
    run(rule::kUnloadHead, [this] {
        if (!isAtHome()) operations_.unload(isHeadOnDisk());
    });
}

void CK7849Service::SetSpindleRpm(std::int32_t rpm) {
    run(rule::kDevice, [&] {
        operations_.requireInSpeedRange(rpm);
        const bool lifts = !isAtHome() && driver().spindle().restsForNewSpeed(), lowers = lifts && isHeadOnDisk();
        if (lifts) run(rule::kLiftHead, [this] { driver().port().set(command::kLoaderUp, true); });
        driver().spindle().wholeSpeed(rpm);
        if (lowers) run(rule::kLowerHead, [this] { driver().port().set(command::kLoaderUp, false); });
    });
}

void CK7849Service::run(const Rule& rule, const std::function<void()>& work) {
    std::lock_guard lock(session_->mutex);
    enforce(rule.guard);
    try {
        work();
    } catch (...) {
        state_ = stateAfter(rule.onFailure, resultOfCaught());
        throw;
    }
    const auto fits = [this](const Rule::Transition& next) { return next.to && isState(state_, next.from); };
    if (const auto next = std::ranges::find_if(rule.next, fits); next != std::end(rule.next))
        state_ = next->to == SSDRIVE_ATHOMEPOS ? stateAtHome() : next->to;
}

void CK7849Service::enforce(Rule::Guard guard) const {
    const auto need = [this](SsDriveState needed) {
        if (!isState(state_, needed)) throw Failure{resultWithout(needed)};
    };
    if (guard == Rule::always) return;
    if (guard == Rule::closed) return need(SSDRIVE_CLOSED);
    need(SSDRIVE_OPEN);
    if (guard == Rule::opened) return;
    if (guard == Rule::notInitialized) return need(SSDRIVE_UNKNOWN);
    need(SSDRIVE_INITIALIZED);
    if (guard == Rule::headOnDisk) need(SSDRIVE_HEADONDISK);
    if (guard == Rule::atRestAtHome && state_ != SSDRIVE_SSSTANDBY) need(SSDRIVE_SSSTOP);
}

SsDriveState CK7849Service::stateAfter(Rule::OnFailure onFailure, HRESULT failure) const {
    if (onFailure == Rule::stays || state_ == SSDRIVE_CLOSED) return state_; // the client's sink may have closed it
    if (onFailure == Rule::unknown || isHardwareFault(failure)) return SSDRIVE_UNKNOWN;
    if (onFailure == Rule::hardware) return state_;
    if (operations_.progress() == Operations::Progress::settledAtHome) return stateAtHome();
    if (operations_.progress() == Operations::Progress::underWay) return SSDRIVE_OTHER;

    const auto is = [&](Status status) { return failure == MapDeviceStatus(status); };
    return is(E_INVALIDARG) || is(kInvalidArgument) || is(kNoSpindleCable) || is(kCoverOpen) ? state_ : SSDRIVE_OTHER;
}

} // namespace spinstand::micro
