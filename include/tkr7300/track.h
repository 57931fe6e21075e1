/* Across the track: profiles, the micro track, and a track between two neighbours. Positions and ranges are track
   offsets and lie within tkr7300_trackOffsetRange_Q. */
#pragma once

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

/* A micro track is made by erasing on both sides, from start inwards by steps of at least 1e-9, until ratio of the
   amplitude is left (0.01 to 1, at first 0.1). */
int32_t tkr7300_microTrackConfig(uint32_t session, double start, double step, double ratio);
int32_t tkr7300_microTrackConfig_Q(uint32_t session, double* start, double* step, double* ratio);

/* With the position-control option: the gates of the marks that a profile writes. Delays are 0 to 0.005 s, apertures
   1e-6 to 0.005 s. */
int32_t tkr7300_trackProfilePositionControlMarkGateConfig(uint32_t session, double writeDelay, double writeAperture,
                                                          double readDelay, double readAperture);
int32_t tkr7300_trackProfilePositionControlMarkGateConfig_Q(uint32_t session, double* writeDelay, double* writeAperture,
                                                            double* readDelay, double* readAperture);

/* Triple track. The flanks of a profile are fitted between two fractions of its peak (0 to 1), and when mode is not
   0 in a window of at most high - low. The neighbours lie at plus and minus the squeeze position (at first 3e-6) and
   carry a pattern of pattern.h (at first the erase pattern, never -1). The write position for the off-track read
   capability is 0 to 1, at first 0.65. */
int32_t tkr7300_tripleTrackWindowConfig(uint32_t session, int16_t mode, double size, double high, double low);
int32_t tkr7300_tripleTrackWindowConfig_Q(uint32_t session, int16_t* mode, double* size, double* high, double* low);
int32_t tkr7300_tripleTrackPositionConfig(uint32_t session, double squeezePosition, double otrcWritePosition);
int32_t tkr7300_tripleTrackPositionConfig_Q(uint32_t session, double* squeezePosition, double* otrcWritePosition);
int32_t tkr7300_tripleTrackAdjacentTrackConfig(uint32_t session, int16_t pattern);
int32_t tkr7300_tripleTrackAdjacentTrackConfig_Q(uint32_t session, int16_t* pattern);

/* Triple track by signal-to-noise ratio. Beside the three above it has a band that is erased first (pitch 5e-8 to
   6e-6), thresholds for the ratio (0 to 50) and the noise (0 to 1), two noise constants (0 to 10), and a filter (1
   to 31). */
int32_t tkr7300_snrTripleTrackWindowConfig(uint32_t session, int16_t mode, double size, double high, double low);
int32_t tkr7300_snrTripleTrackWindowConfig_Q(uint32_t session, int16_t* mode, double* size, double* high, double* low);
int32_t tkr7300_snrTripleTrackPositionConfig(uint32_t session, double squeezePosition, double otrcWritePosition);
int32_t tkr7300_snrTripleTrackPositionConfig_Q(uint32_t session, double* squeezePosition, double* otrcWritePosition);
int32_t tkr7300_snrTripleTrackAdjacentTrackConfig(uint32_t session, int16_t pattern);
int32_t tkr7300_snrTripleTrackAdjacentTrackConfig_Q(uint32_t session, int16_t* pattern);
int32_t tkr7300_snrTripleTrackEraseBandConfig(uint32_t session, double range, double pitch);
int32_t tkr7300_snrTripleTrackEraseBandConfig_Q(uint32_t session, double* range, double* pitch);
int32_t tkr7300_snrTripleTrackSnrThresholdConfig(uint32_t session, double threshold);
int32_t tkr7300_snrTripleTrackSnrThresholdConfig_Q(uint32_t session, double* threshold);
int32_t tkr7300_snrTripleTrackNoiseThresholdConfig(uint32_t session, double threshold);
int32_t tkr7300_snrTripleTrackNoiseThresholdConfig_Q(uint32_t session, double* threshold);
int32_t tkr7300_snrTripleTrackNoiseConstantConfig(uint32_t session, int16_t mode, double ngConstant, double niConstant);
int32_t tkr7300_snrTripleTrackNoiseConstantConfig_Q(uint32_t session, int16_t* mode, double* ngConstant,
                                                    double* niConstant);
int32_t tkr7300_snrTripleTrackFilterConfig(uint32_t session, int16_t on, int16_t factor);
int32_t tkr7300_snrTripleTrackFilterConfig_Q(uint32_t session, int16_t* on, int16_t* factor);
int32_t tkr7300_snrTripleTrackSectorNormalizeConfig(uint32_t session, int16_t on);
int32_t tkr7300_snrTripleTrackSectorNormalizeConfig_Q(uint32_t session, int16_t* on);

/* Its second form keeps settings of its own, and two more: what the write position refers to (1 or 2), and an erase
   offset (from 0, at first 5e-8). */
int32_t tkr7300_snrTripleTrackNsWindowConfig(uint32_t session, int16_t mode, double size, double high, double low);
int32_t tkr7300_snrTripleTrackNsWindowConfig_Q(uint32_t session, int16_t* mode, double* size, double* high,
                                               double* low);
int32_t tkr7300_snrTripleTrackNsPositionConfig(uint32_t session, double squeezePosition, double otrcWritePosition);
int32_t tkr7300_snrTripleTrackNsPositionConfig_Q(uint32_t session, double* squeezePosition, double* otrcWritePosition);
int32_t tkr7300_snrTripleTrackNsAdjacentTrackConfig(uint32_t session, int16_t pattern);
int32_t tkr7300_snrTripleTrackNsAdjacentTrackConfig_Q(uint32_t session, int16_t* pattern);
int32_t tkr7300_snrTripleTrackNsEraseBandConfig(uint32_t session, double range, double pitch);
int32_t tkr7300_snrTripleTrackNsEraseBandConfig_Q(uint32_t session, double* range, double* pitch);
int32_t tkr7300_snrTripleTrackNsSnrThresholdConfig(uint32_t session, double threshold);
int32_t tkr7300_snrTripleTrackNsSnrThresholdConfig_Q(uint32_t session, double* threshold);
int32_t tkr7300_snrTripleTrackNsNoiseThresholdConfig(uint32_t session, double threshold);
int32_t tkr7300_snrTripleTrackNsNoiseThresholdConfig_Q(uint32_t session, double* threshold);
int32_t tkr7300_snrTripleTrackNsNoiseConstantConfig(uint32_t session, int16_t mode, double ngConstant,
                                                    double niConstant);
int32_t tkr7300_snrTripleTrackNsNoiseConstantConfig_Q(uint32_t session, int16_t* mode, double* ngConstant,
                                                      double* niConstant);
int32_t tkr7300_snrTripleTrackNsFilterConfig(uint32_t session, int16_t on, int16_t factor);
int32_t tkr7300_snrTripleTrackNsFilterConfig_Q(uint32_t session, int16_t* on, int16_t* factor);
int32_t tkr7300_snrTripleTrackNsOtrcWritePositionBaseConfig(uint32_t session, int16_t base);
int32_t tkr7300_snrTripleTrackNsOtrcWritePositionBaseConfig_Q(uint32_t session, int16_t* base);
int32_t tkr7300_snrTripleTrackNsEraseOffsetConfig(uint32_t session, double offset);
int32_t tkr7300_snrTripleTrackNsEraseOffsetConfig_Q(uint32_t session, double* offset);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
