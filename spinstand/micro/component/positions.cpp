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
    load_ = unload_ = landing_ = arbitrary_.place = placeOf(min + (max - min) * 0.5);
    way_ = {load_.Radius};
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
    if (code == kLoad) return Position{0, landing_};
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

SsRadiusSkew Positions::Track2RadiusSkew(std::int32_t track) const {
    const double radius = radiusOf(track);
    const StagePosition code = codeOf(radius);
    return code == kArbitrary ? placeOf(radius) : placeAtStopper(code);
}

// Moves

Positions::Way Positions::wayFrom(std::int32_t code) const {
    if (code == kArbitrary) return way_;
    const auto start = entryOf(code);
    if (!start) throw Failure{kInvalidArgument};
    return {start->place.Radius};
}

void Positions::moveFrom(std::int32_t code, double toRadius) {
    const auto [origin, pulses] = wayFrom(code);
    way_ = {origin, driver_.stageMoveRadius(origin, toRadius, pulses)};
    reportMove(code, toRadius);
}

/// A relative move leaves the device's code as it was. The arm has moved, though, also when this command fails.
void Positions::reportMove(std::int32_t start, double reached) {
    arbitrary_ = {trackOf(reached), placeOf(reached)};
    outdatedCode_ = start;
    driver_.port().run(command::kStagePosition, kArbitrary);
    outdatedCode_.reset();
}

void Positions::SeekPosition(double radius) {
    requireInReach(radius);
    const StagePosition target = codeOf(radius);
    const std::int32_t start = presentCode();
    if (target == kArbitrary)
        moveFrom(start, radius);
    else
        driver_.port().run(command::kStagePosition, target);
}

std::int32_t Positions::startOfUnload() {
    requireInReach(unload_.Radius);
    const std::int32_t start = presentCode();
    if (start != kHome && !entryOf(start)) throw Failure{kInvalidArgument};
    return start;
}

void Positions::moveToUnloadPosition(std::int32_t start) {
    if (start != kHome) return moveFrom(start, unload_.Radius);
    driver_.stageMoveFromHome(unload_.Radius);
    way_ = {unload_.Radius};
    reportMove(start, unload_.Radius);
}

// Where the head comes and goes

SsRadiusSkew Positions::GetLoadConfig(SsLoadConfigType type) const {
    require(type == SSLOADCONF_LOAD || type == SSLOADCONF_UNLOAD);
    return type == SSLOADCONF_LOAD ? load_ : unload_;
}

void Positions::SetLoadConfig(SsLoadConfigType type, double radius) {
    requireInReach(radius);
    require(type == SSLOADCONF_LOAD || type == SSLOADCONF_UNLOAD);
    if (type == SSLOADCONF_LOAD) driver_.loadPositionRadius(radius);
    (type == SSLOADCONF_LOAD ? load_ : unload_) = placeOf(radius);
}

} // namespace spinstand::micro
