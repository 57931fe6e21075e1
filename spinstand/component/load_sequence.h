// The steps of one load or one unload. The head meets the disk only where the settings say, with the disk turning the
// way that suits its face, and with the client told in time to switch its amplifier.
#pragma once

#include "spinstand/component/controllers.h"
#include "spinstand/component/drive_settings.h"

#include <optional>

namespace spinstand::component {

/// What the sequences work with, whatever the load type.
struct Mechanics {
    CVaq& vaq;
    IElemFaceSensor& faceSensor;
    CSpindleController& spindle;
    CPositionController& stage;
    const CDriveSettings& settings;
    const Client& client;
};

class CLoadSequence : Mechanics {
public:
    CLoadSequence(const Mechanics& mechanics, IElemHeadLoader& loader, bool overRamp)
        : Mechanics(mechanics), loader_(loader), overRamp_(overRamp) {}

    /// Gives the face that it has found: true for up. Without a previous one it begins at home.
    bool Load(std::optional<bool> previousFace);
    /// A head that was not loaded in good order, or whose way is barred, is lifted where it is. One that will not lift
    /// is not moved, and its disk goes on turning.
    void Unload(bool wasLoadedInOrder);

private:
    struct Snapshot {
        bool loaded, overDisk, turning, directionOk, atHome;
        bool isFlying() const { return loaded && turning && directionOk; }
    };
    Snapshot look();

    void loadDynamic();
    void loadStatic();
    void loadOverRamp();
    /// Brings a flying head to where it is lifted. False when it is lifted already.
    bool prepareLift();
    /// Runs a move of the stage at the ramp's speed, and goes back to `normalSpeed` whatever happens.
    void slide(void (CPositionController::*move)(), double normalSpeed);

    IElemHeadLoader& loader_;
    const bool overRamp_;
};

} // namespace spinstand::component
