#include "core/system/cable_calibration.h"

#include "core/system/system_module.h"
#include "platform/settings.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <string>

namespace core {

namespace {

constexpr ErrorSource kSource{"..\\csysmodule"};

double readCableCoefficient() {
    try {
        return platform::readRegDouble(std::string(platform::kProductKey) + "Calibration", "coef");
    } catch (const platform::CErr&) {
        kSource.raise(tkr7300_ERROR_CAL_DATA_CORRUPT, "Cable Calibration Coef");
    }
}

using TableQuery = void (CSsIfModule::*)(std::int16_t* count, double* frequencies, double* gains) const;

std::vector<CCalData::gain_t> readTable(const CSsIfModule& module, TableQuery query, int mostPoints) {
    constexpr std::size_t room = 256; // a driver isn't told how many points it may write
    std::array<double, room> frequencies{}, gains{};
    std::int16_t count = 0;
    if (mostPoints > 0) (module.*query)(&count, frequencies.data(), gains.data());
    std::vector<CCalData::gain_t> table;
    for (int i = 0; i < std::min<int>(count, mostPoints); ++i)
        table.push_back({frequencies[i], gains[i]});
    return table;
}

} // namespace

bool CCalData::isCalibrated() const { return owner_->hasRevision(InstrType::headInterface, 'B'); }

void CCalData::setCalDataEnable(std::uint16_t on) { enable_ = isCalibrated() ? on : 0; }

void CCalData::updateCalDataTable() {
    if (isCalibrated()) cableCoefficient_ = readCableCoefficient();
    buffer_ = readTable(*owner_, &CSsIfModule::qrySsIfCalDataOnsGain, owner_->qrySsIfCalDataOnsPoinMax());
    headAmp_ = readTable(*owner_, &CSsIfModule::qrySsIfCalDataHaGain, owner_->qrySsIfCalDataHaPoinMax());
}

double CCalData::qryCalData(double frequency) const {
    return qryCablGain(frequency) + interpolation(headAmp_, kReferenceFrequency) +
           interpolation(buffer_, kReferenceFrequency);
}

/// Pulses that stand far apart are no slower for that: their width gives the lowest frequency that counts.
double CCalData::qryCablGain(double frequency) const {
    if (!enable_) return 0;
    const double pulseWidth = owner_->qryPwReference();
    const double lowest = pulseWidth > 0 ? 1 / (3 * pulseWidth) : 0;
    return cableCoefficient_ * std::sqrt(std::max(lowest, frequency));
}

double CCalData::interpolation(std::span<const gain_t> table, double frequency) {
    if (table.size() < 2) return table.empty() ? 0 : table[0].gain;
    auto above = std::find_if(table.begin() + 1, table.end() - 1,
                              [&](const gain_t& point) { return frequency <= point.frequency; });
    const gain_t &from = above[-1], &to = above[0];
    if (from.frequency == to.frequency) return frequency <= from.frequency ? from.gain : to.gain;
    return from.gain + (frequency - from.frequency) * (to.gain - from.gain) / (to.frequency - from.frequency);
}

void CCalData::setChanBitRateTable(std::int16_t count, const double* rates) {
    bitRates_.assign(rates, rates + std::max<int>(count, 0));
}

void CCalData::qryCalDataTable(std::int16_t* count, double* gains) const {
    *count = static_cast<std::int16_t>(bitRates_.size());
    std::ranges::transform(bitRates_, gains, [this](double rate) { return qryCalData(rate); });
}

} // namespace core
