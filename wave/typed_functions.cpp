// The functions of tracefold_algorithms.h: the analyses for callers with waveforms of points.
#include "wave/analyses.h"
#include "wave/errors.h"

using tracefold::analyse;
using tracefold::UniformWave;

namespace {

using Wave = cm_wave<double, double>;

/// The waveform as the analyses take it. They refuse fewer than two points before they look at the step.
UniformWave uniform(const Wave& wave) {
    return {wave.size() > 0 ? wave.x(0) : 0.0, wave.size() > 1 ? wave.x(1) - wave.x(0) : 0.0, wave.getY()};
}

} // namespace

Wave resampleWave(const Wave& wave, const cm_vector<int>& writeData, double bitRate, int overSampRate,
                  int selfReference, double* clockRatio) {
    return analyse([&] {
        double ratio;
        const Wave result =
            tracefold::resampleWave(wave, writeData, bitRate, overSampRate, selfReference, ratio).points();
        *clockRatio = ratio;
        return result;
    });
}

Wave aveWave(const Wave& wave, int period, int count) {
    return analyse([&] { return tracefold::aveWave(uniform(wave), period, count).points(); });
}

cm_vector<double> TAA(const Wave& wave) {
    return analyse([&] { return tracefold::TAA(uniform(wave)); });
}

cm_vector<double> PWxx(const Wave& wave, double level) {
    return analyse([&] { return tracefold::PWxx(uniform(wave), level); });
}

cm_vector<double> BaseLine(const Wave& wave) {
    return analyse([&] { return tracefold::BaseLine(uniform(wave)); });
}

cm_vector<double> TimeAsym(const Wave& wave) {
    return analyse([&] { return tracefold::TimeAsym(uniform(wave)); });
}

cm_mat<double> ParamAll(const Wave& wave, double level) {
    return analyse([&] { return tracefold::ParamAll(uniform(wave), level); });
}

Wave echoDeconv(const Wave& aveData, const cm_vector<int>& writeData) {
    return analyse([&] { return tracefold::echoDeconv(uniform(aveData), writeData).points(); });
}

Wave AutoCorr(const Wave& wave) {
    return analyse([&] { return tracefold::AutoCorr(uniform(wave)).points(); });
}

Wave AutoCorr2(const Wave& wave, int nCycle, int refCycle, int cmpCycle) {
    return analyse([&] { return tracefold::AutoCorr2(uniform(wave), nCycle, refCycle, cmpCycle).points(); });
}

double ac_nlts(const Wave& wave, int nCycle, int refCycle, int cmpCycle, double bitPosition, double width) {
    return analyse([&] { return tracefold::ac_nlts(uniform(wave), nCycle, refCycle, cmpCycle, bitPosition, width); });
}
