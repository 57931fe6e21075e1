// Where the head of the micro spinstand is and can go, in tracks, radii and skews. The device knows only five places:
// home, the two stoppers, the load position and "somewhere else"; what radius each one stands for is kept here.
#pragma once

#include "spinstand/micro/component/results.h"
#include "spinstand/micro/driver.h"

#include <cstdint>
#include <optional>

namespace spinstand::micro {

struct Position {
    std::int32_t track = 0;
    SsRadiusSkew place = {};
};

struct DiskRadii {
    double min, max; // metres
    bool holds(double radius) const;
};

class Positions {
public:
    explicit Positions(CK7849Driver& driver) : driver_(driver) {}

    /// Tracks from stopper to stopper, and the head comes and goes in the middle of the disk.
    void initialize();

    DiskRadii disk() const;
    const SsDataArea& dataArea() const { return dataArea_; }
    void SetDataArea(const SsDataArea& area);

    /// Within 3 mm of a stopper the head goes to that stopper.
    void SeekPosition(double radius);
    void SeekTrack(std::int32_t track) { SeekPosition(radiusOf(track)); }
    Position GetPosition();
    /// Away from the stoppers this is the place of the last seek, whatever the track.
    SsRadiusSkew Track2RadiusSkew(std::int32_t track) const;

    SsRadiusSkew GetLoadConfig(SsLoadConfigType type) const;
    void SetLoadConfig(SsLoadConfigType type, double radius);

    void requireLoadInReach() const { requireInReach(load_.Radius); }
    /// The first half of an unload.
    void moveToUnloadPosition();
    /// The unload got no further, and the next move starts there.
    void stayAtUnloadPosition() { arriveAt(unload_); }

    bool diskSizeRestriction = true;

private:
    void requireInReach(double radius) const;
    double radiusOf(std::int32_t track) const;
    std::int32_t trackOf(double radius) const;
    SsRadiusSkew placeOf(double radius) const { return {radius, driver_.geometry().radius2Skew(radius)}; }
    SsRadiusSkew placeAtStopper(StagePosition stopper) const;
    StagePosition codeOf(double radius) const;
    /// Nothing at home, and for a code without a meaning.
    std::optional<Position> entryOf(std::int32_t code) const;
    /// The device's code of the arm's place, set right first if it has missed the last move.
    std::int32_t presentCode();
    void moveFrom(std::int32_t code, double toRadius);
    void reportMove(std::int32_t start, SsRadiusSkew reached);
    void arriveAt(SsRadiusSkew place);
    void numberTracks();

    CK7849Driver& driver_;
    SsDataArea dataArea_ = {};
    std::int32_t innerTrack_ = 0, outerTrack_ = 0;
    SsRadiusSkew load_ = {}, unload_ = {};
    Position arbitrary_;
    bool hasMoved_ = false; // to an arbitrary position
    /// Where the device still believes the arm to be, since it refused to hear of a move.
    std::optional<std::int32_t> outdatedCode_;
};

} // namespace spinstand::micro
