// What lies between the head and the instruments beside the head amplifier's nominal gain: the cable, whose
// coefficient the installation keeps in the registry, and the measured gains of head amplifier and buffer board.
// Gains in dB, frequencies in Hz.
#pragma once

#include "core/export.h"

#include <atomic>
#include <cstdint>
#include <span>
#include <vector>

namespace core {

class CSysModule;

class TKR7300CORE_API CCalData {
public:
    struct gain_t {
        double frequency, gain;
    };
    /// Where the gain of the whole path is taken.
    static constexpr double kReferenceFrequency = 5e7;

    explicit CCalData(const CSysModule* owner) : owner_(owner) {}

    /// Switches the cable's share; it stays off without a head interface of revision B or later. For any thread.
    void setCalDataEnable(std::uint16_t on);
    std::uint16_t qryCalDataEnable() const { return enable_; }

    /// Reads the coefficient and the tables again.
    void updateCalDataTable();
    double qryCalData(double frequency) const;

    /// The calibration at each of a list of channel bit rates.
    void setChanBitRateTable(std::int16_t count, const double* rates);
    void qryCalDataTable(std::int16_t* count, double* gains) const;

    /// Linear between the points of a table and beyond its ends; 0 for an empty one.
    static double interpolation(std::span<const gain_t> table, double frequency);

private:
    bool isCalibrated() const;
    double qryCablGain(double frequency) const;

    const CSysModule* owner_;
    std::atomic<std::uint16_t> enable_ = 1;
    double cableCoefficient_ = 0; // dB for the root of a hertz
    std::vector<gain_t> buffer_, headAmp_;
    std::vector<double> bitRates_;
};

} // namespace core
