/* Spectra and the spectral signal-to-noise ratio, each with settings of its own. They need the analyser, and fail
   without it. The OptSa functions use the optional analyser and answer tkr7300_ERROR_NOT_INIT without that. */
#pragma once

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

/* The span lies within the analyser's range and is all of it at first. The resolution band width (3 kHz to 5 MHz)
   and the video band width (10 Hz to 3 MHz) are 10 kHz at first. They are rounded down to steps of 1, 3, 10; the
   video band width then lies at most five steps below the other and never above it, and equals it where the analyser
   has none. */
int32_t tkr7300_spectrumFrequencyRange_Q(uint32_t session, double* minimum, double* maximum);
int32_t tkr7300_spectrumFrequency(uint32_t session, double start, double stop);
int32_t tkr7300_spectrumFrequency_Q(uint32_t session, double* start, double* stop);
int32_t tkr7300_spectrumBandWidth(uint32_t session, double rbw, double vbw);
int32_t tkr7300_spectrumBandWidth_Q(uint32_t session, double* rbw, double* vbw);
int32_t tkr7300_spectralSnrFrequency(uint32_t session, double start, double stop);
int32_t tkr7300_spectralSnrFrequency_Q(uint32_t session, double* start, double* stop);
int32_t tkr7300_spectralSnrBandWidth(uint32_t session, double rbw, double vbw);
int32_t tkr7300_spectralSnrBandWidth_Q(uint32_t session, double* rbw, double* vbw);
int32_t tkr7300_spectrumDisplayState(uint32_t session, int16_t on);
int32_t tkr7300_spectrumDisplayState_Q(uint32_t session, int16_t* on);

/* The sequence type says what comes before the sweep: 0 erase and write, 1 write, 2 nothing. The analyser has the
   detectors 1 and 2. The trace is at most 801 levels in dBm at the head; `Data_Q` gives that of the point nearest to a
   frequency, `Noise_Q` the volts rms of the noise between two. That suits noise only: a pattern's line may fall between
   points that are further apart than the resolution band width. Frequencies lie within the span of the sweep. */
int32_t tkr7300_measureSpectrum(uint32_t session, int16_t seqType, int16_t detector);
int32_t tkr7300_setupSpectrum(uint32_t session, int16_t seqType, int16_t detector, int32_t* handle);
int32_t tkr7300_spectrumData_Q(uint32_t session, double frequency, double* level);
int32_t tkr7300_spectrumDataAll_Q(uint32_t session, int16_t* points, double* frequencies, double* levels);
int32_t tkr7300_spectrumNoise_Q(uint32_t session, double low, double high, double* volts);

/* Volts rms at the frequency of the selected pattern, against those of the noise over the span, which is taken between
   the pattern's harmonics. What can't be told, as when they leave no room between them, is 9.91e37. */
int32_t tkr7300_measureSpectralSnr(uint32_t session, int16_t seqType);
int32_t tkr7300_setupSpectralSnr(uint32_t session, int16_t seqType, int32_t* handle);
int32_t tkr7300_spectralSnr_Q(uint32_t session, double* signal, double* noise, double* decibels);

/* The optional analyser spans 0 to 1.8 GHz, with a resolution of 10 kHz to 3 MHz and a video band width from 30 Hz. */
int32_t tkr7300_spectrumOptSaFrequency(uint32_t session, double start, double stop);
int32_t tkr7300_spectrumOptSaFrequency_Q(uint32_t session, double* start, double* stop);
int32_t tkr7300_spectrumOptSaBandWidth(uint32_t session, double rbw, double vbw);
int32_t tkr7300_spectrumOptSaBandWidth_Q(uint32_t session, double* rbw, double* vbw);
int32_t tkr7300_spectralSnrOptSaFrequency(uint32_t session, double start, double stop);
int32_t tkr7300_spectralSnrOptSaFrequency_Q(uint32_t session, double* start, double* stop);
int32_t tkr7300_spectralSnrOptSaBandWidth(uint32_t session, double rbw, double vbw);
int32_t tkr7300_spectralSnrOptSaBandWidth_Q(uint32_t session, double* rbw, double* vbw);
int32_t tkr7300_spectrumOptSaDisplayState(uint32_t session, int16_t on);
int32_t tkr7300_spectrumOptSaDisplayState_Q(uint32_t session, int16_t* on);

int32_t tkr7300_measureSpectrumOptSa(uint32_t session, int16_t seqType, int16_t detector);
int32_t tkr7300_setupSpectrumOptSa(uint32_t session, int16_t seqType, int16_t detector, int32_t* handle);
int32_t tkr7300_spectrumOptSaData_Q(uint32_t session, double frequency, double* level);
int32_t tkr7300_spectrumOptSaDataAll_Q(uint32_t session, int16_t* points, double* frequencies, double* levels);
int32_t tkr7300_spectrumOptSaNoise_Q(uint32_t session, double low, double high, double* volts);

int32_t tkr7300_measureSpectralSnrOptSa(uint32_t session, int16_t seqType);
int32_t tkr7300_setupSpectralSnrOptSa(uint32_t session, int16_t seqType, int32_t* handle);
int32_t tkr7300_spectralSnrOptSa_Q(uint32_t session, double* signal, double* noise, double* decibels);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
