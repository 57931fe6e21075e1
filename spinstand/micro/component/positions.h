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
    /// Where a seek takes the head.
    SsRadiusSkew Track2RadiusSkew(std::int32_t track) const;

    SsRadiusSkew GetLoadConfig(SsLoadConfigType type) const;
    void SetLoadConfig(SsLoadConfigType type, double radius);

    void requireLoadInReach() const { requireInReach(load_.Radius); }
    /// The arm stays there whatever becomes of the load position afterwards.
    void arriveAtLoadPosition() { landing_ = load_; }
    /// The code of the arm's place. Moves nothing, and fails unless there is a way to the unload position.
    std::int32_t startOfUnload();
    void moveToUnloadPosition(std::int32_t start);

    bool diskSizeRestriction = true;

private:
    /// The relative moves since the arm left a stopper or the load position. Each is reckoned from that origin, so
    /// that what one loses to whole pulses is made up for by the next.
    struct Way {
        double origin = 0; // radius
        std::int32_t pulses = 0;
    };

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
    Way wayFrom(std::int32_t code) const;
    void moveFrom(std::int32_t code, double toRadius);
    void reportMove(std::int32_t start, double reached);
    void numberTracks();

    CK7849Driver& driver_;
    SsDataArea dataArea_ = {};
    std::int32_t innerTrack_ = 0, outerTrack_ = 0;
    SsRadiusSkew load_ = {}, unload_ = {};
    SsRadiusSkew landing_ = {}; // the load position when the arm went there
    Position arbitrary_;
    Way way_; // to arbitrary_
    /// Where the device still believes the arm to be, since it refused to hear of a move.
    std::optional<std::int32_t> outdatedCode_;
};

} // namespace spinstand::micro
