#include "spinstand/micro/component/positions.h"

#include <cmath>

namespace spinstand::micro {

namespace {

// All in metres.
constexpr double kTolerance = 1e-9;
constexpr double kFirstPitch = 1e-7;
constexpr double kStopperWindow = 0.003 + 0.00001;

constexpr std::int32_t kNoTrack = -1;
constexpr Position kOffTheDisk = {kNoTrack, {0.1, 0}};

void require(bool valid) {
    if (!valid) throw Failure{E_INVALIDARG};
}

} // namespace

bool DiskRadii::holds(double radius) const { return min - kTolerance <= radius && radius <= max + kTolerance; }

void Positions::initialize() {
    const double inner = placeAtStopper(kInner).Radius, outer = placeAtStopper(kOuter).Radius;
    dataArea_ = {inner, wholeNumber((outer - inner) / kFirstPitch + 1), kFirstPitch};
    const auto [min, max] = disk();
    load_ = unload_ = placeOf(min + (max - min) * 0.5);
    if (!hasMoved_) arbitrary_.place = load_;
    numberTracks();
    driver_.loadPositionRadius(load_.Radius);
    diskSizeRestriction = true;
    outdatedCode_.reset();
}

DiskRadii Positions::disk() const {
    return {driver_.factory().minRadius * kMetresPerMillimetre, driver_.factory().maxRadius * kMetresPerMillimetre};
}

void Positions::requireInReach(double radius) const {
    DiskRadii reach = disk();
    if (!diskSizeRestriction) reach.max = driver_.geometry().outermostRadius();
    require(reach.holds(radius));
}

// Tracks: 0 is the outermost

void Positions::SetDataArea(const SsDataArea& area) {
    require(area.Pitch > 0 && area.MaxTrack >= 0);
    require(disk().holds(area.InnerRadius) && disk().holds(area.InnerRadius + area.MaxTrack * area.Pitch));
    dataArea_ = area;
    numberTracks();
}

void Positions::numberTracks() {
    innerTrack_ = trackOf(placeAtStopper(kInner).Radius);
    outerTrack_ = trackOf(placeAtStopper(kOuter).Radius);
    arbitrary_.track = trackOf(arbitrary_.place.Radius);
}

double Positions::radiusOf(std::int32_t track) const {
    require(0 <= track && track <= dataArea_.MaxTrack);
    return dataArea_.InnerRadius + (dataArea_.MaxTrack - track) * dataArea_.Pitch;
}

std::int32_t Positions::trackOf(double radius) const {
    const auto& [inner, maxTrack, pitch] = dataArea_;
    const double track = maxTrack - std::floor((radius - (inner - pitch * 0.5)) / pitch);
    return 0 <= track && track <= maxTrack ? static_cast<std::int32_t>(track) : kNoTrack;
}

// The places of the device

SsRadiusSkew Positions::placeAtStopper(StagePosition stopper) const {
    const auto [radius, skew] = driver_.geometry().placeAtStopper(stopper);
    return {radius, skew};
}

StagePosition Positions::codeOf(double radius) const {
    for (StagePosition stopper : {kInner, kOuter})
        if (std::abs(radius - placeAtStopper(stopper).Radius) < kStopperWindow) return stopper;
    return kArbitrary;
}

std::optional<Position> Positions::entryOf(std::int32_t code) const {
    if (code == kInner) return Position{innerTrack_, placeAtStopper(kInner)};
    if (code == kOuter) return Position{outerTrack_, placeAtStopper(kOuter)};
    if (code == kLoad) return Position{0, load_};
    if (code == kArbitrary) return arbitrary_;
    return std::nullopt;
}

std::int32_t Positions::presentCode() {
    std::int32_t code = driver_.port().run(command::kStagePositionQ);
    if (code == outdatedCode_) {
        code = kArbitrary;
        driver_.port().run(command::kStagePosition, code);
    }
    outdatedCode_.reset();
    return code;
}

Position Positions::GetPosition() { return entryOf(presentCode()).value_or(kOffTheDisk); }

SsRadiusSkew Positions::Track2RadiusSkew(std::int32_t track) const { return entryOf(codeOf(radiusOf(track)))->place; }

// Moves

void Positions::moveFrom(std::int32_t code, double toRadius) {
    const auto start = entryOf(code);
    if (!start) throw Failure{kInvalidArgument};
    driver_.stageMoveRadius(start->place.Radius, toRadius);
}

void Positions::arriveAt(SsRadiusSkew place) {
    arbitrary_ = {trackOf(place.Radius), place};
    hasMoved_ = true;
}

/// A relative move leaves the device's code as it was. The arm has moved, though, also when this command fails.
void Positions::reportMove(std::int32_t start, SsRadiusSkew reached) {
    try {
        driver_.port().run(command::kStagePosition, kArbitrary);
    } catch (const Failure&) {
        arriveAt(reached);
        outdatedCode_ = start;
        throw;
    }
}

void Positions::SeekPosition(double radius) {
    requireInReach(radius);
    const StagePosition target = codeOf(radius);
    const std::int32_t start = presentCode();
    if (target == kArbitrary) {
        moveFrom(start, radius);
        reportMove(start, placeOf(radius));
        arriveAt(placeOf(radius));
    } else {
        driver_.port().run(command::kStagePosition, target);
    }
}

void Positions::moveToUnloadPosition() {
    requireInReach(unload_.Radius);
    const std::int32_t start = presentCode();
    if (start == kHome) {
        driver_.port().set(command::kLoaderUp, true); // at home it is down, and the head would swing into the disk
        driver_.stageMoveFromHome(unload_.Radius);
    } else {
        moveFrom(start, unload_.Radius);
    }
    reportMove(start, unload_);
}

// Where the head comes and goes

SsRadiusSkew Positions::GetLoadConfig(SsLoadConfigType type) const {
    require(type == SSLOADCONF_LOAD || type == SSLOADCONF_UNLOAD);
    return type == SSLOADCONF_LOAD ? load_ : unload_;
}

void Positions::SetLoadConfig(SsLoadConfigType type, double radius) {
    requireInReach(radius);
    require(type == SSLOADCONF_LOAD || type == SSLOADCONF_UNLOAD);
    (type == SSLOADCONF_LOAD ? load_ : unload_) = placeOf(radius);
    if (type == SSLOADCONF_LOAD) driver_.loadPositionRadius(radius);
}

} // namespace spinstand::micro
