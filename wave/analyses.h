// The analyses behind both interfaces of the library. They are those of tracefold_algorithms.h, under the same names
// and with the same results, but take the equally spaced waveforms of the inside. Failures are thrown as they come up.
// Only those with a waveform to convert have this second form.
#pragma once

#include "wave/uniform_wave.h"

namespace tracefold {

UniformWave resampleWave(UniformWave wave, const cm_vector<int>& writeData, double bitRate, int overSampRate,
                         int selfReference, double& clockRatio);
UniformWave resampleWave(const cm_wave<double, double>& wave, const cm_vector<int>& writeData, double bitRate,
                         int overSampRate, int selfReference, double& clockRatio);
UniformWave aveWave(const UniformWave& wave, int period, int count);

cm_vector<double> TAA(const UniformWave& wave);
cm_vector<double> PWxx(const UniformWave& wave, double level);
cm_vector<double> BaseLine(const UniformWave& wave);
cm_vector<double> TimeAsym(const UniformWave& wave);
cm_mat<double> ParamAll(const UniformWave& wave, double level);

UniformWave echoDeconv(const UniformWave& aveData, const cm_vector<int>& writeData);

UniformWave AutoCorr(const UniformWave& wave);
UniformWave AutoCorr2(const UniformWave& wave, int nCycle, int refCycle, int cmpCycle);
double ac_nlts(const UniformWave& wave, int nCycle, int refCycle, int cmpCycle, double bitPosition, double width);

} // namespace tracefold
