#include "spinstand/micro/piezo.h"

#include <algorithm>

namespace spinstand::micro {

namespace {

void take(std::span<float> kept, const double* given) {
    std::transform(given, given + kept.size(), kept.begin(), [](double value) { return static_cast<float>(value); });
}

} // namespace

void CK7849Piezo::adjust(const PiezoAdjustBlock& block) {
    for (std::uint32_t channel = 0; channel < block.dacs.size(); ++channel) {
        port_.run(command::kPiezoDac, twoArguments(channel, block.dacs[channel]));
        adjustment_.dacs[channel] = block.dacs[channel] & 0xFF;
    }
    adjustment_.loopClosed = block.loopClosed & 0xFF;
    port_.set(command::kPiezoLoopClosed, block.loopClosed != 0);
}

void CK7849Piezo::calibrate(double minVolts, double maxVolts, double minMetres, double maxMetres,
                            const double* coefficients) {
    calibration.minVolts = static_cast<float>(minVolts);
    calibration.maxVolts = static_cast<float>(maxVolts);
    calibration.minMetres = static_cast<float>(minMetres);
    calibration.maxMetres = static_cast<float>(maxMetres);
    take(calibration.coefficients, coefficients);
}

void CK7849Piezo::calibration_Q(double* minVolts, double* maxVolts, double* minMetres, double* maxMetres,
                                double* coefficients) const {
    *minVolts = calibration.minVolts;
    *maxVolts = calibration.maxVolts;
    *minMetres = calibration.minMetres;
    *maxMetres = calibration.maxMetres;
    std::ranges::copy(calibration.coefficients, coefficients);
}

void CK7849Piezo::calibrationTable(std::int32_t count, double* volts, double* metres) const {
    const std::int32_t last = std::max(count, 1) - 1;
    const auto& c = calibration.coefficients;
    for (std::int32_t i = 0; i < last; ++i) {
        const double step = (double{calibration.maxVolts} - calibration.minVolts) / last;
        const double v = volts[i] = calibration.minVolts + i * step;
        metres[i] = c[0] + v * (c[1] + v * (c[2] + v * (c[3] + v * c[4])));
    }
    volts[last] = calibration.maxVolts;
    metres[last] = calibration.maxMetres;
}

void CK7849Piezo::setControl(const double* lth, const double* ta, const double* ks, const double* lstep,
                             const double* tstep) {
    auto pair = control.pairs.begin();
    for (const double* given : {lth, ta, ks, lstep, tstep})
        take(*pair++, given);
}

void CK7849Piezo::control_Q(double* lth, double* ta, double* ks, double* lstep, double* tstep) const {
    auto pair = control.pairs.begin();
    for (double* wanted : {lth, ta, ks, lstep, tstep})
        std::ranges::copy(*pair++, wanted);
}

} // namespace spinstand::micro
