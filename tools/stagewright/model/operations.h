// What the buttons do that take more than one call of the driver, and the numbers that they propose. Radii are metres.
#pragma once

#include "tools/stagewright/model/device.h"
#include "tools/stagewright/model/problems.h"

#include <array>
#include <cstdint>
#include <optional>

namespace stagewright {

/// What instruments take for not-a-number: the radius alone is given.
inline constexpr double kNoSkew = 9.91e37;

void initializeOrReset(const Device& device);
void setLoadRadius(const Device& device, SsLoadConfigType type, double radius, std::int32_t rpm = kAtTargetRpm);
void seek(const Device& device, SsRadiusSkew position);
SsRadiusSkew stopperPosition(const Device& device, StopperPositionType stopper);
/// Motor and clamp by hand: the disk is clamped before it turns, and stands before it is released.
void switchSpindle(const Device& device, SsSpindleMode mode);

/// Just inside each stopper, and half-way between them.
std::array<double, 3> presetPositions(double innerRadius, double outerRadius);

enum class Step { down = -1, up = 1 };
/// The usual speed next to the first one at or above `rpm`, kept within the range.
std::int32_t presetRpm(std::int32_t rpm, Step step, std::int32_t minRpm, std::int32_t maxRpm);
void stepSpindleSpeed(const Device& device, Step step);

/// A way to a radius, after which the engineer measures where the head really stands.
struct BacklashMove {
    const char* name;
    /// Without one, the head is loaded straight at the radius.
    std::optional<StopperPositionType> from;
    double radius;
};

inline constexpr BacklashMove kBacklashMoves[] = {{"A (ID->OUTER)", STOPPERPOS_ID, 0.02583},
                                                  {"B (ID->INNER)", STOPPERPOS_ID, 0.01411},
                                                  {"C (OD->INNER)", STOPPERPOS_OD, 0.02209},
                                                  {"D (OD->OUTER)", STOPPERPOS_OD, 0.03401},
                                                  {"E(HOME->INNER)", std::nullopt, 0.03401}};

/// The head stays loaded. Load position and disk size restriction are put back, also when the move fails.
void measureBacklash(const Device& device, const BacklashMove& move, const Report& report);

} // namespace stagewright
