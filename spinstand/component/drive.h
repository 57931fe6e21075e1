// One opened spinstand: its parts, and its state. An operation that has no meaning in the present state does nothing;
// one that fails leaves SSDRIVE_OTHER, unless the head is known to be at home.
#pragma once

#include "spinstand/component/load_manager.h"

#include <string>

namespace spinstand::component {

class CDrive {
public:
    CDrive(const std::string& resource, const Client& client);

    SsDriveState state() const { return state_; }

    void Initialize();
    void Reset();
    void LoadHead();
    void UnloadHead();
    void SetSpindleRpm(std::int32_t rpm);
    void SetStateAtHome(SsSpindleMode mode);

    // By hand, without a sequence; the state follows.
    void SetHeadLoader(bool lowered);
    void SetMotorState(bool on);

    /// A disk that runs down under the head after an interlock does not count.
    bool GetMotorState();

    /// Takes the spinstand's faults. One may have stopped the spindle, so the head no longer counts as flying.
    bool GetInterlock();

    // Each part is built on those above it.
    CVaq vaq;
    const CSsType& type;
    const Elements elements;
    CSpindleController spindle;
    CPositionController stage;
    CDriveSettings settings;
    CLoadManager loadManager;

private:
    bool IsState(SsDriveState mask) const { return isState(state_, mask); }
    void GoHomeState();
    void leaveSpeedOf(const LoadConfig& config);
    void requireHomed() const;
    /// Runs steps that move head, stage or spindle.
    template <typename Steps>
    void moving(Steps steps);
    void findStateAnew();

    SsDriveState state_ = SSDRIVE_UNKNOWN;
};

} // namespace spinstand::component
