#include "core/spinstand/component/drive_manager.h"

#include "core/errors/recovery.h"
#include "core/system/system_module.h"
#include "interfaces/positioning.h"
#include "interfaces/spindle.h"
#include "platform/component/classes.h"

#include <algorithm>
#include <cmath>

namespace core {

using namespace interfaces;

namespace {

constexpr ErrorSource kSource{"..\\CDriveManager"};

} // namespace

CDriveManager::~CDriveManager() { close(); }

void CDriveManager::open(const std::string& progId) {
    close();
    try {
        auto apartment = std::make_unique<Apartment>([progId] { return createInstance(progId); });
        Ref<ISpinstand> spinstand = require<ISpinstand>(apartment->object());
        eventSink_ = make<CSsEventSink>(system_);
        sensorSink_ = make<CSsIfModSensorSink>(system_);
        apartment_ = std::move(apartment);
        std::lock_guard lock(mutex_);
        spinstand_ = std::move(spinstand);
    } catch (const Error&) {
        kSource.raise(tkr7300_ERROR_FUNCTION_NOT_LOADED, "The spinstand driver was not loaded.");
    }
}

void CDriveManager::close() {
    if (!apartment_) return;
    {
        std::lock_guard lock(mutex_);
        spinstand_ = {};
    }
    apartment_.reset();
    eventSink_->detach();
    sensorSink_->detach();
    loadTypes_.clear();
}

Ref<ISpinstand> CDriveManager::getSpinstand() const {
    std::lock_guard lock(mutex_);
    return spinstand_;
}

DriverCalls CDriveManager::driver() const { return {getSpinstand(), kSource}; }

void CDriveManager::openSpinstand(const char* resource) {
    driver().call(&ISpinstand::Open, resource);
    driver().call(&ISpinstand::Initialize);
    driver().call(&ISpinstand::Advise, eventSink_.get(), &cookie_);
    driver().callIfOffered(&ISsIfModSensor::SetSensorCallback, sensorSink_.get());
}

void CDriveManager::closeSpinstand() {
    FirstError first;
    first.attempt([&] { driver().call(&ISpinstand::Unadvise, cookie_); });
    first.attempt([&] { driver().callIfOffered(&ISsIfModSensor::ReleaseSensorCallback); });
    first.attempt([&] { driver().call(&ISpinstand::Close); });
    first.raise();
}

/// A driver that has lost its state to a fault refuses a reset.
void CDriveManager::resetSpinstand() {
    driver().call(isState(qryDriveState(), SSDRIVE_UNKNOWN) ? &ISpinstand::Initialize : &ISpinstand::Reset);
}

void CDriveManager::finishUnload() {
    if (!eventSink_) return;
    eventSink_->finishSwitchingOff(system_);
    // A driver tells of no unload when the head is at home already, nor after a fault that has cost it its state.
    if (!isHeadOnDisk() && (system_.isOutputLost() || system_.qryOutputState() != 0)) eventSink_->switchOff(system_);
}

bool CDriveManager::selfTest(std::string& message) {
    bool passed = false;
    message.clear();
    driver().call(&ISpinstand::SelfTest, &message, &passed);
    return passed;
}

SsDriveState CDriveManager::qryDriveState() const {
    return driver().askIfOffered(&ISpinstand::GetDriveState).value_or(SSDRIVE_CLOSED);
}

bool CDriveManager::isSpindleRunning() const {
    const SsDriveState state = qryDriveState();
    if (isState(state, SSDRIVE_OTHER)) return driver().askIfOffered(&ISpindle::GetMotorState).value_or(false);
    return isState(state, SSDRIVE_SSRUN) || isState(state, SSDRIVE_HEADONDISK);
}

void CDriveManager::updateHeadPosition() {
    if (!isHeadOnDisk()) return;
    const DriverCalls calls = driver();
    std::int32_t track = 0;
    SsRadiusSkew position{};
    calls.call(&ISpinstand::GetPosition, &track, &position);
    system_.updateHeadPositionInfo(position.Radius, position.Skew, 1);

    double coefficient = 0;
    if (!calls.callIfOffered(&IFinePosPiezo::GetResolutionCoef, &coefficient))
        calls.call(&IFinePosDigital16::GetResolutionCoef, &coefficient);
    system_.setSsIfHeadPosContPol(coefficient >= 0);
    system_.setSsIfHeadPosContCoef(std::abs(coefficient));

    if (!system_.qryIndexDelayMode()) return;
    if (const auto delay = calls.askIfOffered(&IDatExt::GetIndexDelay)) system_.setIndexTriggerDelay(*delay);
}

const std::vector<CDriveManager::LoadTypeEntry>& CDriveManager::qryLoadTypeList() {
    if (loadTypes_.empty()) {
        std::vector<std::int16_t> ids;
        std::vector<std::string> names;
        driver().call(&ISpinstand::GetLoadTypeList, &ids, &names);
        driver().requireSound(ids.size() == names.size());
        for (std::size_t i = 0; i < ids.size(); ++i)
            loadTypes_.push_back({ids[i], names[i]});
    }
    return loadTypes_;
}

const CDriveManager::LoadTypeEntry* CDriveManager::qryLoadType(std::int16_t id) {
    const auto found = std::ranges::find(qryLoadTypeList(), id, &LoadTypeEntry::id);
    return found == loadTypes_.end() ? nullptr : &*found;
}

} // namespace core
