#include "tools/stagewright/model/operations.h"

#include <algorithm>

namespace stagewright {

namespace {

constexpr std::array<std::int32_t, 7> gRpmPresets = {4000, 4200, 5400, 7200, 10000, 12000, 15000};
constexpr double kOffStopper = 0.00305; // a radius within 3.01 mm of a stopper means the stopper
constexpr double kBacklashLoadRadius = 0.05;

void moveForBacklash(const Device& device, const BacklashMove& move) {
    device.call(&IDiskSizeRestriction::SetDiskSizeRestriction, false);
    setLoadRadius(device, SSLOADCONF_LOAD, move.from ? kBacklashLoadRadius : move.radius);
    device.call(&ISpinstand::LoadHead);
    if (!move.from) return;
    seek(device, {stopperPosition(device, *move.from).Radius, kNoSkew});
    seek(device, {move.radius, kNoSkew});
}

} // namespace

void initializeOrReset(const Device& device) {
    const bool isUnknown = device.ask(&ISpinstand::GetDriveState) == SSDRIVE_UNKNOWN;
    device.call(isUnknown ? &ISpinstand::Initialize : &ISpinstand::Reset);
}

void setLoadRadius(const Device& device, SsLoadConfigType type, double radius, std::int32_t rpm) {
    const SsRadiusSkew position = {radius, kNoSkew};
    device.call(&ILoadConfig::SetLoadConfig, type, &position, rpm);
}

void seek(const Device& device, SsRadiusSkew position) { device.call(&IPosition::SeekPosition, &position); }

SsRadiusSkew stopperPosition(const Device& device, StopperPositionType stopper) {
    const auto [radius, skew] = device.askAll(&Svc::Stopper2RadiusSkew, stopper);
    return {radius, skew};
}

void switchSpindle(const Device& device, SsSpindleMode mode) {
    const bool turns = mode == SSSPINDLE_RUN, isClamped = mode != SSSPINDLE_STOP;
    // Away from home the driver refuses the release: let it do so before the disk has stopped under the head.
    if (!isClamped && !isState(device.ask(&ISpinstand::GetDriveState), SSDRIVE_ATHOMEPOS))
        device.call(&IClamp::SetDiskClamp, isClamped);
    if (!turns && device.ask(&ISpindle::GetMotorState)) device.call(&ISpindle::SetMotorState, false);
    if (device.ask(&IClamp::GetDiskClamp) != isClamped) device.call(&IClamp::SetDiskClamp, isClamped);
    if (turns && !device.ask(&ISpindle::GetMotorState)) device.call(&ISpindle::SetMotorState, true);
}

std::array<double, 3> presetPositions(double innerRadius, double outerRadius) {
    return {innerRadius + kOffStopper, innerRadius + (outerRadius - innerRadius) / 2, outerRadius - kOffStopper};
}

std::int32_t presetRpm(std::int32_t rpm, Step step, std::int32_t minRpm, std::int32_t maxRpm) {
    const auto index = std::ranges::lower_bound(gRpmPresets, rpm) - gRpmPresets.begin() + static_cast<int>(step);
    const std::int32_t preset = index < 0 ? 0 : gRpmPresets[std::min(index, std::ssize(gRpmPresets) - 1)];
    return std::min(std::max(preset, minRpm), maxRpm);
}

void stepSpindleSpeed(const Device& device, Step step) {
    const std::int32_t rpm = device.ask(&ISpinstand::GetSpindleRpm);
    const auto [minRpm, maxRpm] = device.askAll(&ISpinstand::GetSpindleSpeedRange);
    device.call(&ISpinstand::SetSpindleRpm, presetRpm(rpm, step, minRpm, maxRpm));
}

void measureBacklash(const Device& device, const BacklashMove& move, const Report& report) {
    attempt(report, [&] {
        initializeOrReset(device);
        const auto load = device.askAll(&ILoadConfig::GetLoadConfig, SSLOADCONF_LOAD);
        const bool wasRestricted = device.ask(&IDiskSizeRestriction::GetDiskSizeRestriction);

        attempt(report, [&] { moveForBacklash(device, move); });
        attempt(report, [&] { setLoadRadius(device, SSLOADCONF_LOAD, std::get<0>(load).Radius, std::get<1>(load)); });
        device.call(&IDiskSizeRestriction::SetDiskSizeRestriction, wasRestricted);
    });
}

} // namespace stagewright
