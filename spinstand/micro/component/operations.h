// The device sequences behind the micro spinstand's plug-in interfaces. They know nothing of the drive state: service.h
// says when each may run and what state it leaves. A sequence stops at the step that fails; only a spindle that was to
// stop, or that has failed its checks, is switched off then.
#pragma once

#include "spinstand/micro/component/positions.h"

#include <cstdint>
#include <functional>

namespace spinstand::micro {

class Operations {
public:
    /// `tell` gives an event to the client and brings back his answer.
    Operations(CK7849Driver& driver, std::function<HRESULT(SsEventType)> tell)
        : positions(driver), driver_(driver), tell_(std::move(tell)) {}

    void initialize();
    void load();
    /// `isFlying`: the head is known to be on the turning disk.
    void unload(bool isFlying);
    /// After a load or unload that failed: how far it had come.
    enum class Progress { notBegun, underWay, settledAtHome };
    Progress progress() const { return progress_; }

    SsSpindleMode stateAtHome() const { return stateAtHome_; }
    /// Away from home the mode takes effect with the next unload.
    void SetStateAtHome(SsSpindleMode mode, bool isAtHome);
    void SetHeadLoader(bool lowered, bool isAtHome);

    void clamp();
    void release();
    bool GetDiskClamp();

    /// Never outside the speed range.
    std::int32_t GetSpindleRpm();
    void requireInSpeedRange(std::int32_t rpm);
    bool GetInterlock();

    Positions positions;

private:
    CK7849UsbPort& port() { return driver_.port(); }
    void applyAtHome(SsSpindleMode mode);
    bool needsClamp() const { return stateAtHome_ == SSSPINDLE_STOP || hasFailedToClamp_; }
    void requireSpindleCable();
    void cast(SsEventType event);

    CK7849Driver& driver_;
    const std::function<HRESULT(SsEventType)> tell_;
    SsSpindleMode stateAtHome_ = SSSPINDLE_STOP;
    bool hasFailedToClamp_ = false;
    Progress progress_ = Progress::notBegun;
};

inline std::int32_t rounded(double rpm) { return wholeNumber(rpm + 0.5); }

} // namespace spinstand::micro
