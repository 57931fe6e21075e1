// Head interface: write current, sense stimulus, their polarities and sources, and the resistances of the head.
#include "core/module/head_interface.h"

#include "core/errors/recovery.h"
#include "core/module/two_families.h"

#include <cstddef>
#include <tuple>
#include <utility>

namespace core {

namespace {

constexpr auto& older = ssifFunctionSlots;
constexpr auto& newer = ssifK7161BFunctionSlots;

constexpr std::int16_t kAmperes = 0; // the stimulus mode whose polarity stands for all
constexpr platform::Status kUnknownAnswer = platform::status(0xBFFC0D04);
/// What the newer driver calls write data polarity mode 0 where the write data pass no flip-flop.
constexpr std::int16_t kModeWithoutFlipFlop = 2;

template <std::size_t modes, typename Mode>
bool supports(const std::array<bool, modes>& support, Mode mode) {
    auto index = static_cast<std::size_t>(mode);
    return index < modes && support[index];
}

} // namespace

std::int16_t CSsIfModule::sensStimModeTo35(std::int16_t mode) const {
    driver_.require(0 <= mode && mode <= 2, "sense stimulus mode");
    return mode;
}

void CSsIfModule::ssIfWritCurrImm(double current) { driver_.call(BOTH(writCurrImm))(current); }
void CSsIfModule::ssIfSensCurrImm(std::int16_t mode, double value) {
    driver_.call(BOTH(sensStimImm))(sensStimModeTo35(mode), value);
}
void CSsIfModule::setSsIfCurrStat(std::uint16_t on) { driver_.call(BOTH(currStat))(on); }
std::uint16_t CSsIfModule::qrySsIfCurrStat() const { return driver_.query(BOTH(currStat_Q))(); }

void CSsIfModule::qrySsIfWritCurrRange(double* min, double* max) const {
    std::tie(*min, *max) = driver_.queryRange(BOTH(writCurrRange_Q), {0.0, 0.1});
}

void CSsIfModule::qrySsIfSensStimSupport(std::int16_t mode, std::uint16_t* supported, std::uint16_t* calibrated) const {
    *supported = *calibrated = 1;
    driver_.call(BOTH(sensStimSupp_Q))(sensStimModeTo35(mode), supported, calibrated);
}

void CSsIfModule::qrySsIfSensStimRange(std::int16_t mode, double* min, double* max) const {
    *max = mode == 1 ? 0.03 : mode == 2 ? 0.0015 : 0.05;
    *min = -*max;
    driver_.call(BOTH(sensStimRange_Q))(sensStimModeTo35(mode), min, max);
}

void CSsIfModule::setSsIfWritRefDcr(double resistance) { driver_.call(BOTH(writDCRRef))(resistance); }
double CSsIfModule::qrySsIfWritRefDcr() const { return driver_.query(BOTH(writDCRRef_Q), 0.1)(); }
void CSsIfModule::setSsIfSensRefDcr(double resistance) {
    driver_.call(driver_.choose(older.biasDCRRef, newer.sensDCRRef))(resistance);
}
double CSsIfModule::qrySsIfSensRefDcr() const {
    return driver_.query(driver_.choose(older.biasDCRRef_Q, newer.sensDCRRef_Q), 0.1)();
}

std::int32_t CSsIfModule::measSsIfReadHeadDcr(double stimulus, double* resistance) {
    *resistance = 0.0;
    const std::int16_t reader = driver_.isOlder() ? 1 : 2;
    return driver_.call(BOTH(measDCR))(reader, stimulus, resistance);
}

std::int32_t CSsIfModule::measSsIfReadHeadDcrEx(std::int16_t mode, double stimulus, double* resistance) {
    *resistance = 0.0;
    return driver_.call(BOTH(measSensDCR))(sensStimModeTo35(mode), stimulus, resistance);
}

std::int32_t CSsIfModule::measSsIfWriteHeadDcr(double stimulus, double* resistance) {
    *resistance = 0.0;
    const std::int16_t writer = driver_.isOlder() ? 3 : 1;
    return driver_.call(BOTH(measDCR))(writer, stimulus, resistance);
}

std::int32_t CSsIfModule::measSsIfHeadAmpReadDcv(double* volts) {
    constexpr std::int16_t kReadSignal = 1;
    constexpr std::uint16_t kChannel = 1;
    *volts = 0.0;
    if (!driver_.present()) return 0;
    if (driver_.revision() != 'B') driver_.raise(tkr7300_ERROR_NSUP_FUNC);

    std::uint16_t before = 0;
    bool saved = driver_.tryCall(newer.bufBdDCMonSour_Q)(&before) >= 0;
    driver_.call(newer.bufBdDCMonSour)(kReadSignal);
    std::int32_t count = 0;
    std::int32_t status = driver_.tryCall(newer.bufBdDcMon_Q)(kChannel, &count, volts);
    if (saved) driver_.tryCall(newer.bufBdDCMonSour)(static_cast<std::int16_t>(before));
    return driver_.check(status);
}

/// Of the trial of a mode. Only a refusal of the mode itself tells that it is lacking; any other failure is thrown.
bool CSsIfModule::isAccepted(std::int32_t status, ModuleDriver::Where where) const {
    tolerating({tkr7300_ERROR_NSUP_SENS_CURR_POL, tkr7300_ERROR_INV_PARAMETER}, [&] { driver_.check(status, where); });
    return status == 0;
}

void CSsIfModule::chkSsIfSensCurrPolMode() {
    if (!driver_.present()) return;
    auto mode = ModuleSensCurrPolModeType{driver_.query(BOTH(sensStimPolWrit_Q))(kAmperes)};
    for (std::int16_t code = 0; code < std::ssize(sensCurrPolModeSupport_); ++code)
        sensCurrPolModeSupport_[code] = isAccepted(driver_.tryCall(BOTH(sensStimPolWrit))(kAmperes, code));
    if (!qrySsIfSensCurrPolModeSupport(mode)) mode = qrySsIfSensCurrPolModeDefault();
    driver_.call(BOTH(sensStimPolWrit))(kAmperes, static_cast<std::int16_t>(mode));
}

bool CSsIfModule::qrySsIfSensCurrPolModeSupport(ModuleSensCurrPolModeType mode) const {
    return supports(sensCurrPolModeSupport_, mode);
}

ModuleSensCurrPolModeType CSsIfModule::qrySsIfSensCurrPolModeDefault() const {
    return ModuleSensCurrPolModeType{sensCurrPolModeSupport_[0] ? 0 : sensCurrPolModeSupport_[2] ? 2 : 1};
}

void CSsIfModule::setSsIfSensCurrPolMode(ModuleSensCurrPolModeType mode) {
    driver_.call(BOTH(sensStimPolWrit))(kAmperes, static_cast<std::int16_t>(mode));
}

ModuleSensCurrPolModeType CSsIfModule::qrySsIfSensCurrPolMode() const {
    std::int16_t code = driver_.query(BOTH(sensStimPolWrit_Q))(kAmperes);
    if (code < 0 || code >= std::ssize(sensCurrPolModeSupport_)) driver_.check(kUnknownAnswer);
    return ModuleSensCurrPolModeType{code};
}

void CSsIfModule::chkSsIfWritDataPolMode() {
    if (!driver_.present()) return;
    auto setMode = driver_.choose(older.writDataPolMode, newer.bufBdWritDataPolMode);
    auto& before = writDataPolModeBeforeTrial_;
    if (!before) before = driver_.query(driver_.choose(older.writDataPolMode_Q, newer.bufBdWritDataPolMode_Q))();
    FirstError trial;
    trial.attempt([&] {
        const auto takes = [&](std::int16_t code) { return isAccepted(driver_.tryCall(setMode)(code)); };
        std::array support{takes(0), takes(1)};
        if (!driver_.isOlder() && takes(kModeWithoutFlipFlop)) support[0] = true;
        writDataPolModeSupport_ = support;
    });
    driver_.call(setMode)(*before);
    before.reset();
    trial.raise();
}

bool CSsIfModule::qrySsIfWritDataPolModeSupport(ModuleWritDataPolModeType mode) const {
    return supports(writDataPolModeSupport_, mode);
}

void CSsIfModule::setSsIfWritDataPolMode(ModuleWritDataPolModeType mode) {
    if (!driver_.present()) return;
    if (!qrySsIfWritDataPolModeSupport(mode)) driver_.raise(tkr7300_ERROR_NSUP_CONF);
    auto send = driver_.tryCall(driver_.choose(older.writDataPolMode, newer.bufBdWritDataPolMode));
    auto code = static_cast<std::int16_t>(mode);
    std::int32_t status = send(code);
    if (status != 0 && code == 0 && !driver_.isOlder()) status = send(kModeWithoutFlipFlop);
    driver_.check(status);
    writDataPolModeBeforeTrial_.reset();
}

ModuleWritDataPolModeType CSsIfModule::qrySsIfWritDataPolMode() const {
    std::int16_t code = driver_.isOlder()
                            ? driver_.query(older.writDataPolMode_Q, 0, "tkr7161_writDataPolMode_Q")()
                            : driver_.query(newer.bufBdWritDataPolMode_Q, 0, "vmxt7161_bufBdWritDataPolMode_Q")();
    if (code == kModeWithoutFlipFlop && !driver_.isOlder()) code = 0;
    if (code != 0 && code != 1) driver_.check(kUnknownAnswer);
    return ModuleWritDataPolModeType{code};
}

void CSsIfModule::setSsIfWritGateSour(ModuleWriteGateType source) {
    if (driver_.isOlder()) return;
    driver_.call(newer.writGateSour)(driver_.code(source, 2, "writGateSource"));
}

void CSsIfModule::setSsIfWritDataSour(SsIfWritDataSourType source) {
    if (driver_.isOlder() || haCtrlUnitRevision_ == 'B') return;
    std::int16_t code = driver_.code(source, 1, "writDataSource");
    driver_.call(newer.bufBdWritDataSour)(code, code);
}

} // namespace core
