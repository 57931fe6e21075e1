// Head interface: the piezo fine positioner, and the head loader of revision A.
#include "core/module/head_interface.h"

#include "core/module/two_families.h"
#include "platform/clock.h"

#include <chrono>

namespace core {

namespace {

constexpr auto& older = ssifFunctionSlots;
constexpr auto& newer = ssifK7161BFunctionSlots;

constexpr platform::Status kOutOfRange = platform::status(0xBFFC0D13);
constexpr platform::Status kHardwareError = platform::status(0xBFFC0D3D);

/// The piezo's data come from the memory of the stage, so values out of range are a fault of that memory.
void checkStageData(const ModuleDriver& driver, std::int32_t status, ModuleDriver::Where where) {
    driver.check(status == kOutOfRange ? tkr7300_ERROR_MEMORY : status, where);
}

} // namespace

void CSsIfModule::ssIfHeadPosImm(double position) { driver_.call(BOTH(headPosFineImm))(position); }

void CSsIfModule::setSsIfPiezCalDataOffset(std::uint16_t on) {
    driver_.call(IF_NEWER(calDataPiezOffset), "Micro Stage Cal. Data. Offset")(on);
}

void CSsIfModule::setSsIfPiezCalData(std::int16_t count, const double* volts, const double* positions) {
    static constexpr double kVolts[] = {-10.0, 10.0}, kPositions[] = {-7.5e-6, 7.5e-6};
    auto send = driver_.tryCall(BOTH(calDataPiez));
    std::int32_t status = count < 2 ? send(std::int16_t{2}, kVolts, kPositions) : send(count, volts, positions);
    checkStageData(driver_, status, "Micro Stage Cal. Data.");
}

void CSsIfModule::setSsIfDataPiezCont(double value1, double value2, double value3) {
    checkStageData(driver_, driver_.tryCall(BOTH(dataPiezCont))(value1, value2, value3), "Micro Stage Control Data.");
}
void CSsIfModule::qrySsIfDataPiezCont(double* value1, double* value2, double* value3) const {
    driver_.call(BOTH(dataPiezCont_Q))(value1, value2, value3);
}

void CSsIfModule::setSsIfHeadPosMoveConfig(std::int32_t type, std::int32_t order, const double* coefficients) {
    driver_.call(NEWER_ONLY(headPosFineMoveConfig))(type, order, coefficients);
}
void CSsIfModule::qrySsIfHeadPosMoveConfig(std::int32_t* type, std::int32_t* order, double* coefficients) const {
    driver_.call(NEWER_ONLY(headPosFineMoveConfig_Q))(type, order, coefficients);
}

void CSsIfModule::setSsIfHeadPosStat(std::uint16_t on) { driver_.call(IF_NEWER(headPosFineStat))(on); }
std::uint16_t CSsIfModule::qrySsIfHeadPosStat() const {
    return driver_.query(IF_NEWER(headPosFineStat_Q), driver_.present())(); // on revision A it is always on
}

void CSsIfModule::setSsIfHeadPosUserSettleTime(double seconds) {
    driver_.call(IF_NEWER(headPosFineUserSettleTime))(seconds);
}
double CSsIfModule::qrySsIfHeadPosUserSettleTime() const {
    return driver_.query(IF_NEWER(headPosFineUserSettleTime_Q))();
}

void CSsIfModule::setSsIfHeadPosContCoef(double coefficient) { driver_.call(BOTH(headPosFineCoef))(coefficient); }
void CSsIfModule::setSsIfHeadPosContPol(bool positive) {
    driver_.call(driver_.choose(older.headPosContPol, newer.headPosFineContPol))(!positive);
}

void CSsIfModule::setSsIfHeadPosZero(double position) {
    driver_.call(BOTH(headPosFineZero), "Micro Stage Zero Position.")(position);
}
double CSsIfModule::qrySsIfHeadPosZero() const { return driver_.query(BOTH(headPosFineZero_Q))(); }

void CSsIfModule::setSsIfHeadLoad(std::uint16_t state) { driver_.call(IF_OLDER(headLoad))(state); }
std::uint16_t CSsIfModule::qrySsIfHeadLoad() const { return driver_.query(IF_OLDER(headLoad_Q))(); }

void CSsIfModule::waitSsIfHeadLoad(std::uint16_t state, std::uint32_t timeoutMs) const {
    if (!driver_.present() || !driver_.isOlder()) return;
    const auto hasArrived = [&] {
        std::uint16_t now = 0;
        return driver_.tryCall(older.headLoad_Q)(&now) == 0 && now == state;
    };
    if (platform::pollUntil(std::chrono::milliseconds(timeoutMs), hasArrived, std::chrono::milliseconds(1))) return;
    // Not by the module's table, so that a time-out differs from a fault that the driver reports.
    driver_.raise(convDrvStatus(kHardwareError, ModuleIndex::headInterface));
}

bool CSsIfModule::isSsIfHlmUpFace(bool quiet) const {
    constexpr std::int16_t kUp = 1;
    std::int16_t direction = kUp;
    std::int32_t status = driver_.tryCall(IF_OLDER(headFaceDir_Q))(&direction);
    if (!quiet) driver_.check(status);
    return direction == kUp;
}

} // namespace core
