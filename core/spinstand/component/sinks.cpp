#include "core/spinstand/component/sinks.h"

#include "core/errors/recovery.h"
#include "core/system/system_module.h"

namespace core {

using namespace interfaces;

namespace {

constexpr HRESULT kHardwareFailure = platform::status(0x80040420);

} // namespace

void SystemLink::detach() {
    std::lock_guard lock(mutex_);
    system_ = nullptr;
}

template <typename Work>
HRESULT SystemLink::withSystem(Work work) {
    std::lock_guard lock(mutex_);
    try {
        return system_ ? work(*system_) : E_FAIL;
    } catch (...) {
        return E_FAIL;
    }
}

HRESULT CSsEventSink::OnSsEvent(ISpinstand*, SsEventType event) {
    if (event != SSEVENT_LOAD && event != SSEVENT_UNLOAD) return S_OK;
    return withSystem([this, on = event == SSEVENT_LOAD](CSysModule& system) {
        const auto follow = [&] {
            if (offIsOwed_ || (system.qryOutputState() != 0) != on) system.setOutputState(on);
            offIsOwed_ = false;
        };
        undoingOnFailure(follow, [&] { switchOff(system); });
        return S_OK;
    });
}

void CSsEventSink::switchOff(CSysModule& system) {
    offIsOwed_ = true;
    finishSwitchingOff(system);
}

void CSsEventSink::finishSwitchingOff(CSysModule& system) {
    if (offIsOwed_) system.setOutputState(0);
    offIsOwed_ = false;
}

HRESULT CSsIfModSensorSink::QueryHeadFace(SsHeadFaceType* face) {
    if (!face) return E_POINTER;
    return withSystem([&](CSysModule& system) {
        bool up = false;
        tolerating({tkr7300_ERROR_HARD_MISS}, [&] { up = system.isHlmUpFace(1); });
        *face = up ? SSHEADFACE_UPFACE : SSHEADFACE_DOWNFACE;
        return S_OK;
    });
}

HRESULT CSsIfModSensorSink::QueryHeadLoad(bool* loaded) {
    if (!loaded) return E_POINTER;
    return withSystem([&](CSysModule& system) {
        try {
            *loaded = system.qrySsIfHeadLoad();
        } catch (const CTestErrorInfo& error) {
            if (error.status == tkr7300_ERROR_HARD) return kHardwareFailure;
            if (error.status != tkr7300_ERROR_HARD_MISS) throw;
            *loaded = false;
        }
        return S_OK;
    });
}

} // namespace core
