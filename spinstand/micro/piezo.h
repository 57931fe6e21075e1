// The piezo fine positioner of a K7849. The device takes only the DAC values and the switch of the loop; calibration
// and control data are kept here for whoever drives the piezo.
#pragma once

#include "spinstand/micro/blocks.h"
#include "spinstand/micro/usb_port.h"

#include <array>
#include <cstdint>

namespace spinstand::micro {

class CK7849Piezo {
public:
    explicit CK7849Piezo(CK7849UsbPort& port) : port_(port) {}

    void adjust(const PiezoAdjustBlock& block);
    const PiezoAdjustBlock& adjustment() const { return adjustment_; }

    /// Five coefficients.
    void calibrate(double minVolts, double maxVolts, double minMetres, double maxMetres, const double* coefficients);
    void calibration_Q(double* minVolts, double* maxVolts, double* minMetres, double* maxMetres,
                       double* coefficients) const;
    /// Evenly spaced voltages with their positions. The last entry is the stored maximum, and is always written.
    void calibrationTable(std::int32_t count, double* volts, double* metres) const;

    /// Two values each.
    void setControl(const double* lth, const double* ta, const double* ks, const double* lstep, const double* tstep);
    void control_Q(double* lth, double* ta, double* ks, double* lstep, double* tstep) const;

    PiezoCalibrationBlock calibration;
    PiezoControlBlock control;

private:
    CK7849UsbPort& port_;
    PiezoAdjustBlock adjustment_;
};

} // namespace spinstand::micro
