#include "core/spinstand/component/component_module.h"

#include "core/spinstand/component/drive_manager.h"
#include "interfaces/positioning.h"
#include "platform/text.h"

#include <algorithm>
#include <array>
#include <optional>
#include <vector>

namespace core {

using namespace interfaces;

namespace {

constexpr ErrorSource kSource{"..\\CVspv2SsModule"};
constexpr std::size_t kTextSize = 256;

/// The piezo's control bands, a row in each array.
struct ControlData {
    std::vector<double> lth, ta, ks, lstep, tstep;

    /// None from a driver without a piezo.
    static std::optional<ControlData> of(const DriverCalls& driver) {
        ControlData data;
        if (driver && driver.callIfOffered(&IFinePosPiezo::GetControlData, &data.lth, &data.ta, &data.ks, &data.lstep,
                                           &data.tstep))
            return data;
        return std::nullopt;
    }
};

} // namespace

CVspv2SsModule::~CVspv2SsModule() {
    if (manager_) manager_->close();
}

DriverCalls CVspv2SsModule::driver() const {
    return {manager_ ? manager_->getSpinstand() : Ref<ISpinstand>(), kSource};
}

DriverCalls CVspv2SsModule::openedDriver() const { return checkSsMod() ? driver() : DriverCalls({}, kSource); }

bool CVspv2SsModule::checkSsMod() const { return manager_ && manager_->isDriveOpened(); }

void CVspv2SsModule::ssInit(RsrcType& record, int, const char*) {
    record.status = 0;
    record.session = 0;
    record.hardwareRevision[0] = record.instrRevision[0] = record.serialNumber[0] = '\0';
    try {
        if (!manager_) kSource.raise(tkr7300_ERROR_NOT_INIT);
        manager_->open(progId_);
        manager_->openSpinstand(record.rsrcName);
        platform::copyText(record.hardwareRevision, kTextSize, driver().ask(&ISpinstand::GetHwRevision));
        platform::copyText(record.instrRevision, kTextSize, driver().ask(&ISpinstand::GetFwRevision));
        platform::copyText(record.serialNumber, kTextSize, driver().ask(&ISpinstand::GetSerialNum));
        finePosLimit_ = driver().ask(&ISpinstand::GetFinePosLimit);
    } catch (const CTestErrorInfo& error) {
        record.status = error.status;
        throw;
    }
}

void CVspv2SsModule::ssReset(RsrcType&) {
    if (checkSsMod()) manager_->resetSpinstand();
}

void CVspv2SsModule::ssClose(RsrcType&) {
    if (checkSsMod()) manager_->closeSpinstand();
}

void CVspv2SsModule::ssSelftest(RsrcType& record) {
    std::string message;
    if (checkSsMod()) {
        record.selfTestResult = manager_->selfTest(message) ? 0 : 1;
    } else {
        record.status = 0;
        record.selfTestResult = 0;
    }
    platform::copyText(record.selfTestMessage, message);
}

void CVspv2SsModule::qrySsRevision(char* driverRevision, char* firmware) const {
    const DriverCalls opened = openedDriver();
    platform::copyText(driverRevision, kTextSize, opened.ask(&ISpinstand::GetDrvRevision));
    platform::copyText(firmware, kTextSize, opened.ask(&ISpinstand::GetFwRevision));
}

void CVspv2SsModule::qrySsDiskSize(double* diameter, double* minRadius, double* maxRadius) const {
    *minRadius = 0.0125;
    *maxRadius = 0.0475;
    openedDriver().call(&ISpinstand::GetDiskSize, minRadius, maxRadius);
    *diameter = 2 * *maxRadius;
}

void CVspv2SsModule::qrySsHeadPos(double* radius, double* skew) const {
    std::int32_t track = 0;
    SsRadiusSkew position = {0.029, 0};
    openedDriver().call(&ISpinstand::GetPosition, &track, &position);
    *radius = position.Radius;
    *skew = position.Skew;
}

void CVspv2SsModule::qrySsMicroPosRange(double* min, double* max) const {
    *max = checkSsMod() ? finePosLimit_ : kStandardFinePosLimit;
    *min = -*max;
}

void CVspv2SsModule::qrySsMicroPosCalData(std::int16_t* count, double* voltages, double* positions,
                                          std::int16_t capacity) {
    *count = 0;
    std::vector<double> allVoltages, allPositions;
    driver().callIfOffered(&IFinePosPiezo::GetCalibrationData, &allVoltages, &allPositions);
    driver().requireSound(allVoltages.size() == allPositions.size());
    *count = static_cast<std::int16_t>(std::min<std::ptrdiff_t>(capacity, std::ssize(allVoltages)));
    std::copy_n(allVoltages.begin(), *count, voltages);
    std::copy_n(allPositions.begin(), *count, positions);
}

void CVspv2SsModule::qrySsMicroPosContData(double* first, double* second, double* third) {
    const ControlData data = ControlData::of(driver()).value_or(
        ControlData{.lth = {}, .ta = {0.006}, .ks = {}, .lstep = {2.5e-7}, .tstep = {0.0006}});
    driver().requireSound(!data.tstep.empty() && !data.lstep.empty() && !data.ta.empty());
    *first = data.tstep[0];
    *second = data.lstep[0];
    *third = data.ta[0];
}

void CVspv2SsModule::qrySsMicroPosStrategyData(std::int32_t* strategy, std::int32_t* count, double* values) {
    std::array twoBands = {0.0003, 4e-8, 0.005, 0.0062, 666.67, 1e-7};
    if (const auto data = ControlData::of(driver())) {
        const auto& [lth, ta, ks, lstep, tstep] = *data;
        const std::size_t rows = lth.size();
        driver().requireSound(rows >= 2 && ta.size() == rows && ks.size() == rows && lstep.size() == rows &&
                              tstep.size() == rows);
        twoBands = {tstep[0], lstep[0], ta[0], ta[1], ks[1], lth[1]};
    }
    *strategy = 2;
    *count = twoBands.size();
    std::ranges::copy(twoBands, values);
}

void CVspv2SsModule::waitForSsState() { driver().callIfOffered(&IAdditionalWaiting::Wait); }

void CVspv2SsModule::setSsSettlingTime(std::int32_t kind, double time) {
    driver().callIfOffered(&IAdditionalWaiting::SetSettlingTime, kind, time);
}

double CVspv2SsModule::qrySsSettlingTime(std::int32_t kind) {
    double time = 0;
    driver().callIfOffered(&IAdditionalWaiting::GetSettlingTime, kind, &time);
    return time;
}

} // namespace core
