// The analyses of tracefold for C++ callers, on the containers of tracefold_containers.h. Waveforms are equally
// spaced unless said otherwise; results are in the units of the waveform. Every failure is thrown as a
// trfold_errorinfo. Programs that hold plain arrays use tracefold.h.
#pragma once

#include "tracefold_containers.h"

#include <cstdint>
#include <string>

#pragma GCC visibility push(default)

/// What went wrong: a code of the message table, 0 or negative, and a text of up to 255 characters.
class trfold_errorinfo {
public:
    trfold_errorinfo(std::int32_t code, const char* text);

    std::int32_t getNum() const { return code_; }
    const char* getDesc() const { return text_; }

private:
    std::int32_t code_;
    char text_[256];
};

/// The general message for a code; "Unknown status" for a code that has none.
std::string get_trfold_error_message(int code);

/// Finds the bit clock of a record by its written pattern and returns the record with `overSampRate` points to a bit,
/// x in bits. The record may have any increasing x; `bitRate` is in bits per unit of x. The pattern is found by
/// comparing with the record's own first period, or with the ideal waveform when `selfReference` is 0. `clockRatio`
/// takes the nominal over the measured period.
cm_wave<double, double> resampleWave(const cm_wave<double, double>& wave, const cm_vector<int>& writeData,
                                     double bitRate, int overSampRate, int selfReference, double* clockRatio);
/// The mean of up to `count` periods of `period` samples.
cm_wave<double, double> aveWave(const cm_wave<double, double>& wave, int period, int count);

// One period of a pattern with a positive and a negative pulse. `level` is a fraction of the amplitude.

/// Positive amplitude, negative amplitude, their sum, their asymmetry.
cm_vector<double> TAA(const cm_wave<double, double>& wave);
/// Width of the positive pulse, of the negative pulse, their mean, their asymmetry.
cm_vector<double> PWxx(const cm_wave<double, double>& wave, double level);
/// Level after the positive peak, after the negative peak, their mean, their difference.
cm_vector<double> BaseLine(const cm_wave<double, double>& wave);
/// Timing asymmetry, time from the positive to the negative peak, from the negative to the positive peak, 0.
cm_vector<double> TimeAsym(const cm_wave<double, double>& wave);
/// Rows: TAA, PWxx, BaseLine, and the timing of the highest and lowest peak as in TimeAsym.
cm_mat<double> ParamAll(const cm_wave<double, double>& wave, double level);

/// Signal-to-noise ratio in dB, -200 to 200, of samples that repeat every `nCycle`.
double ACSNR(const cm_vector<double>& data, int nCycle);

/// The dipulse response behind one period of a written pattern, centred on 0; x in bits.
cm_wave<double, double> echoDeconv(const cm_wave<double, double>& aveData, const cm_vector<int>& writeData);
/// Swing of a dipulse response in a window of `width` round `bitPosition`, relative to its amplitude.
double DeVal(const cm_wave<double, double>& wave, double bitPosition, double width);

/// Circular autocorrelation of one period, lag 0 in the middle, largest value 1.
cm_wave<double, double> AutoCorr(const cm_wave<double, double>& wave);
/// Twice the largest magnitude of an autocorrelation in a window of `width` round `bitPosition`.
double ACVal(const cm_wave<double, double>& wave, double bitPosition, double width);
/// Correlation of cycle `refCycle` with the stretch round cycle `cmpCycle`, over one cycle of lags. `nCycle` is the
/// length of a cycle in units of x.
cm_wave<double, double> AutoCorr2(const cm_wave<double, double>& wave, int nCycle, int refCycle, int cmpCycle);
/// Twice the largest correlation of two cycles at lags within `width` of `bitPosition`, corrected for noise.
double ac_nlts(const cm_wave<double, double>& wave, int nCycle, int refCycle, int cmpCycle, double bitPosition,
               double width);

#pragma GCC visibility pop
