// One opened spinstand: its parts, and its state. An operation that has no meaning in the present state does nothing;
// one that fails leaves the state, unless the head may be on the disk by then.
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
    void SetStateAtHome(SsSpindleMode mode);

    // By hand, without a sequence; the state follows.
    void SetHeadLoader(bool lowered);
    void SetMotorState(bool on);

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

    SsDriveState state_ = SSDRIVE_UNKNOWN;
};

} // namespace spinstand::component
