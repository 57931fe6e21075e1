// The micro spinstand behind its component: owns the driver and the drive state. Every operation of the plug-in
// interfaces runs under a Rule, which says in which states it may, and where success and failure lead.
#pragma once

#include "spinstand/micro/component/operations.h"

#include <cstdint>
#include <functional>
#include <memory>

namespace spinstand::micro {

/// Reasons for SSDRIVE_OTHER with the head over the disk.
inline constexpr SsDriveState kSpindleStopped = SSDRIVE_OTHER + 1, kHeadLifted = SSDRIVE_OTHER + 2,
                              kStoppedAndLifted = SSDRIVE_OTHER + 4;

struct Rule {
    enum Guard { always, closed, opened, notInitialized, initialized, headOnDisk, atRestAtHome };
    /// What a failure does to the state. With all but the first, a hardware fault leads to SSDRIVE_UNKNOWN.
    enum OnFailure { stays, hardware, sequence, unknown };
    /// `from` may be a group of states. SSDRIVE_ATHOMEPOS as `to` takes the spindle's mode at home along.
    struct Transition {
        SsDriveState from = 0, to = 0;
    };

    Guard guard;
    OnFailure onFailure;
    /// After success; without one that fits, the state stays.
    Transition next[3] = {};
};

namespace rule {

// clang-format off
inline constexpr Rule kAlways       = {Rule::always,         Rule::stays};
inline constexpr Rule kOpen         = {Rule::closed,         Rule::stays,    {{SSDRIVE_CLOSED, SSDRIVE_UNKNOWN}}};
inline constexpr Rule kClose        = {Rule::opened,         Rule::stays,    {{SSDRIVE_OPEN, SSDRIVE_CLOSED}}};
inline constexpr Rule kAdvise       = {Rule::opened,         Rule::stays};
inline constexpr Rule kIdentify     = {Rule::opened,         Rule::hardware};
inline constexpr Rule kInitialize   = {Rule::notInitialized, Rule::stays,    {{SSDRIVE_OPEN, SSDRIVE_ATHOMEPOS}}};
inline constexpr Rule kReset        = {Rule::initialized,    Rule::unknown,  {{SSDRIVE_OPEN, SSDRIVE_ATHOMEPOS}}};
inline constexpr Rule kSetting      = {Rule::initialized,    Rule::stays};
inline constexpr Rule kDevice       = {Rule::initialized,    Rule::hardware};
inline constexpr Rule kSeek         = {Rule::headOnDisk,     Rule::hardware};
inline constexpr Rule kLoadHead     = {Rule::initialized,    Rule::sequence, {{SSDRIVE_OPEN, SSDRIVE_HEADONDISK}}};
inline constexpr Rule kUnloadHead   = {Rule::initialized,    Rule::sequence, {{SSDRIVE_HEADONDISK, SSDRIVE_ATHOMEPOS},
                                                                              {SSDRIVE_OTHER, SSDRIVE_ATHOMEPOS}}};
inline constexpr Rule kSelfTest     = {Rule::initialized,    Rule::sequence, {{SSDRIVE_OPEN, SSDRIVE_ATHOMEPOS}}};
inline constexpr Rule kModeAtHome   = {Rule::initialized,    Rule::hardware, {{SSDRIVE_ATHOMEPOS, SSDRIVE_ATHOMEPOS}}};
inline constexpr Rule kLiftHead     = {Rule::initialized,    Rule::hardware, {{SSDRIVE_HEADONDISK, kHeadLifted},
                                                                              {kSpindleStopped, kStoppedAndLifted}}};
inline constexpr Rule kLowerHead    = {Rule::initialized,    Rule::hardware, {{kHeadLifted, SSDRIVE_HEADONDISK},
                                                                              {kStoppedAndLifted, kSpindleStopped}}};
inline constexpr Rule kStartMotor   = {Rule::initialized,    Rule::hardware, {{SSDRIVE_ATHOMEPOS, SSDRIVE_SSRUN},
                                                                              {kSpindleStopped, SSDRIVE_HEADONDISK},
                                                                              {kStoppedAndLifted, kHeadLifted}}};
inline constexpr Rule kStopMotor    = {Rule::initialized,    Rule::hardware, {{SSDRIVE_ATHOMEPOS, SSDRIVE_SSSTANDBY},
                                                                              {SSDRIVE_HEADONDISK, kSpindleStopped},
                                                                              {kHeadLifted, kStoppedAndLifted}}};
inline constexpr Rule kClampDisk    = {Rule::atRestAtHome,   Rule::hardware, {{SSDRIVE_SSSTOP, SSDRIVE_SSSTANDBY}}};
inline constexpr Rule kReleaseDisk  = {Rule::atRestAtHome,   Rule::hardware, {{SSDRIVE_SSSTANDBY, SSDRIVE_SSSTOP}}};
// clang-format on

} // namespace rule

class CK7849Service {
public:
    explicit CK7849Service(std::function<HRESULT(SsEventType)> tell);
    ~CK7849Service();
    CK7849Service(const CK7849Service&) = delete;
    CK7849Service& operator=(const CK7849Service&) = delete;

    void run(const Rule& rule, const std::function<void()>& work);

    /// The work of rule::kOpen. There is only one device path.
    void open();
    void LoadHead();
    void UnloadHead();
    /// A flying head is lifted while the motor has to rest, and stays up after a failure.
    void SetSpindleRpm(std::int32_t rpm);

    SsDriveState GetDriveState() const { return state_; }
    bool isAtHome() const { return isState(state_, SSDRIVE_ATHOMEPOS); }
    bool isHeadOnDisk() const { return isState(state_, SSDRIVE_HEADONDISK); }
    std::int32_t GetSession() const { return static_cast<std::int32_t>(number_); }

    /// E_FAIL before the first try to open the device.
    CK7849Driver& driver();
    Operations& operations() { return operations_; }

private:
    void enforce(Rule::Guard guard) const;
    SsDriveState stateAfter(Rule::OnFailure onFailure, HRESULT failure) const;
    SsDriveState stateAtHome() const { return SSDRIVE_ATHOMEPOS | operations_.stateAtHome(); }

    const std::shared_ptr<Session> session_ = std::make_shared<Session>();
    Operations operations_;
    std::uint32_t number_;
    bool isAttached_ = false;
    SsDriveState state_ = SSDRIVE_CLOSED;
};

} // namespace spinstand::micro
