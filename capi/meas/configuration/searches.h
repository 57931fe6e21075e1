// The searches of the automatic configuration. Each measures and corrects a setting of the core up to ten times, and
// then gives up with tkr7300_ERROR_AUTO_CONFIG_FAILED.
#pragma once

#include "capi/meas/configuration/auto_config.h"

#include <cstdint>

namespace capi {

inline constexpr ErrorSource kAutoConfigSource{"..\\meas\\autocfg"};
inline constexpr int kAutoConfigTries = 10;

/// The status of a point, of those of its two halves: an error before a warning, too much before too little.
constexpr std::int32_t combinedStatus(std::int32_t first, std::int32_t second) {
    if (first == 0 || second == 0) return first == 0 ? second : first;
    return first < 0 || (second > 0 && first == tkr7300_WARNING_MEAS_OVER) ? first : second;
}

constexpr bool isTooWeak(std::int32_t status) {
    return status == tkr7300_WARNING_MEAS_UNDER || status == tkr7300_ERROR_UNDERFLOW;
}

/// Sets the gain at which the peak of the track's profile is within range, and gives the offset of that peak.
double adjustGain(CTkr7300MeasBase&, const AutoConfigProfile&);

// These read the track at the read offset.

/// The status of a measurement of its pulse width.
std::int32_t checkSignal(CTkr7300MeasBase&);
void findReferenceAmplitude(CTkr7300MeasBase&);
void findReferenceWidth(CTkr7300MeasBase&);

} // namespace capi
