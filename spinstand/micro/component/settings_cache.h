// The service interface of the micro spinstand. It keeps a copy of the settings so that a set-up program can edit them
// value by value: each change goes through to the driver at once with its whole group, and a Recall or a reset refills
// the copy. Sensors and the parts that move are not copied.
#pragma once

#include "interfaces/micro_service.h"
#include "spinstand/micro/component/codings.h"
#include "spinstand/micro/component/properties.h"
#include "spinstand/micro/component/service.h"

#include <array>
#include <cstdint>
#include <functional>
#include <string>

namespace spinstand::micro {

class SettingsCache : public IVmxK7849SvcEx {
public:
    K7300_MICRO_SERVICE_METHODS(K7300_OVERRIDE)

protected:
    ~SettingsCache() = default;
    virtual CK7849Service& service() = 0;
    /// A reset puts the stored settings into effect, some of them also when it fails. The copy follows.
    void resetBy(const std::function<void()>& reset);

private:
    // By the ids of the properties.
    using StageValues = std::array<double, std::size(kStageProperties)>;
    using SpindleValues = std::array<double, std::size(kSpindleProperties)>;

    CK7849Driver& driver() { return service().driver(); }
    CK7849UsbPort& port() { return driver().port(); }

    // The shapes of the methods.
    HRESULT perform(void (CK7849Driver::*operation)());
    HRESULT turn(const Switch& which, bool on);
    HRESULT sense(const Switch& which, bool* on);
    HRESULT sense(const Bit& bit, bool* active);

    void sendConfiguration();
    // These keep only what the device has taken: that is what a Save would store.
    void sendStageBlock(const StageValues& values);
    void sendSpindleBlock(const SpindleValues& values, std::int32_t minRpm, std::int32_t maxRpm);
    void sendPiezoAdjustment(const PiezoAdjustBlock& block);

    // From what the driver has in effect; they send nothing.
    void copyFactoryBlock();
    void copyConfiguration();
    void copyStageBlock();
    void copySpindleBlock();
    void copyPiezoData();

    std::string hardwareRevision_, serialNumber_, piezoSerialNumber_;

    bool settingsUnknown_ = false;
    std::int16_t type_ = 0;
    SsHeadFaceType face_ = SSHEADFACE_UPFACE;
    double minRadius_ = 0, maxRadius_ = 0; // mm

    std::array<double, 3> distances_ = {};     // by StageConfigType, mm
    std::array<double, 2> stopperAngles_ = {}; // by StopperPositionType

    StageValues stage_ = {};
    SpindleValues spindle_ = {};
    std::int32_t minRpm_ = 0, maxRpm_ = 0;

    PiezoAdjustBlock adjustment_;
    struct Calibration {
        double minVolts = 0, maxVolts = 0, minMetres = 0, maxMetres = 0;
        Reals coefficients = Reals(std::size(kPiezoCoefficients));
    } calibration_;
    std::array<std::array<double, 2>, 5> control_ = {}; // Lth, Ta, Ks, Lstep, Tstep
};

/// The piezo's calibration as both interfaces give it.
void putCalibrationTable(const CK7849Piezo& piezo, Reals* voltages, Reals* positions);

/// The piezo's control data, likewise.
void putPairs(const auto& pairs, const std::array<Reals*, 5>& outputs) {
    for (std::size_t i = 0; i < outputs.size(); ++i)
        outputs[i]->assign(pairs[i].begin(), pairs[i].end());
}

} // namespace spinstand::micro
