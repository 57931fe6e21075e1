// What a driver component calls back: the events around a load, and the sensors of the head interface. The calls come
// on the component's thread while the core's caller waits for it, so they take no lock of the core.
#pragma once

#include "interfaces/spinstand.h"

#include <atomic>
#include <mutex>

namespace core {

class CSysModule;

/// A driver may keep a sink for longer than the system lives; after detach() it answers E_FAIL.
class SystemLink {
public:
    explicit SystemLink(CSysModule& system) : system_(&system) {}
    void detach();

protected:
    /// No exception leaves it: one that the work does not handle is E_FAIL.
    template <typename Work>
    interfaces::HRESULT withSystem(Work work);

private:
    // Guards system_ while it is used. Recursive, since the system may ask the driver, and the driver call back again.
    std::recursive_mutex mutex_;
    CSysModule* system_;
};

/// Switches the currents through the head off before an unload, and on before a load.
class CSsEventSink final : public interfaces::Object<interfaces::ISsEvent>, public SystemLink {
public:
    using SystemLink::SystemLink;
    interfaces::HRESULT OnSsEvent(interfaces::ISpinstand* source, interfaces::SsEventType event) override;
    /// Should this fail, the next event or finishSwitchingOff() sends the currents' state again.
    void switchOff(CSysModule& system);
    /// A driver goes on with its unload whatever the sink answers. If the currents may still be on, this switches them
    /// off, or throws.
    void finishSwitchingOff(CSysModule& system);

private:
    std::atomic<bool> offIsOwed_ = false;
};

class CSsIfModSensorSink final : public interfaces::Object<interfaces::ISsIfModSensorCallback>, public SystemLink {
public:
    using SystemLink::SystemLink;
    interfaces::HRESULT QueryHeadFace(interfaces::SsHeadFaceType* face) override;
    interfaces::HRESULT QueryHeadLoad(bool* loaded) override;
};

} // namespace core
