// Read channel: gates, triggers, clocks and synchronisation.
#include "core/module/read_channel.h"

#include "core/module/two_families.h"

namespace core {

namespace {

constexpr auto& older = bertFunctionSlots;
constexpr auto& newer = bertK7167CFunctionSlots;

constexpr std::int32_t kOutputGates = 0x77;

/// Both times are tested before either is sent.
bool isGate(double delay, double aperture) {
    return 1.25e-7 <= delay && delay <= 0.025 && 1e-6 <= aperture && aperture <= 0.025;
}

} // namespace

void CBertModule::setBertTrigPort(ModuleTrigLineType line) {
    driver_.call(BOTH(trigSour))(driver_.trigPort(line, TrigPort::backplane));
}
void CBertModule::setBertArmPort(ModuleTrigLineType line) {
    driver_.call(NEWER_ONLY(armSour))(driver_.trigPort(line, TrigPort::backplane));
}

void CBertModule::setBertWritGateDest(ModuleWriteGateType destination) {
    if (!driver_.isOlder()) driver_.code(destination, 2); // the module keeps the one that it has
}

void CBertModule::setBertWritGate(double delay, double aperture) {
    auto setDelay = NEWER_ONLY(writGateDel);
    driver_.require(isGate(delay, aperture));
    driver_.call(setDelay)(delay);
    driver_.call(newer.writGateAper)(aperture);
}

void CBertModule::qryBertWritGate(double* delay, double* aperture) const {
    driver_.call(NEWER_ONLY(writGateDel_Q))(delay);
    driver_.call(newer.writGateAper_Q)(aperture);
}

void CBertModule::setBertReadGate(double delay, double aperture) {
    auto setDelay = NEWER_ONLY(readGateDel);
    driver_.require(isGate(delay, aperture));
    driver_.call(setDelay)(delay);
    driver_.call(newer.readGateAper)(aperture);
}

void CBertModule::qryBertReadGate(double* delay, double* aperture) const {
    driver_.call(NEWER_ONLY(readGateDel_Q))(delay);
    driver_.call(newer.readGateAper_Q)(aperture);
}

void CBertModule::setBertGatePeriod(double period) { driver_.call(NEWER_ONLY(gatePer))(period); }
double CBertModule::qryBertGatePeriod() const { return driver_.query(NEWER_ONLY(gatePer_Q), 1e-5)(); }
void CBertModule::setBertSyncWindow(double window) { driver_.call(NEWER_ONLY(syncWind))(window); }
double CBertModule::qryBertSyncWindow() const { return driver_.query(NEWER_ONLY(syncWind_Q), 1e-6)(); }
void CBertModule::setBertSyncWindowMode(BertWindModeType mode) {
    driver_.call(NEWER_ONLY(syncWindMode))(driver_.code(mode, 1));
}
BertWindModeType CBertModule::qryBertSyncWindowMode() const {
    return BertWindModeType{driver_.query(NEWER_ONLY(syncWindMode_Q))() != 0};
}

void CBertModule::setBertOutpGateSel(BertOutpGateType selection) {
    auto select = NEWER_ONLY(outpGateSel);
    driver_.require((static_cast<std::int32_t>(selection) & ~kOutputGates) == 0);
    driver_.call(select)(static_cast<std::int16_t>(selection));
}
BertOutpGateType CBertModule::qryBertOutpGateSel() const {
    return BertOutpGateType{driver_.query(NEWER_ONLY(outpGateSel_Q))() & kOutputGates};
}

void CBertModule::setBertOutpGatePol(ModulePolarityType polarity) {
    driver_.call(NEWER_ONLY(outpGatePol))(driverPolarity(polarity));
}
ModulePolarityType CBertModule::qryBertOutpGatePol() const {
    return corePolarity(driver_.query(NEWER_ONLY(outpGatePol_Q))());
}
void CBertModule::setBertInpGatePol(ModulePolarityType polarity) {
    driver_.call(NEWER_ONLY(inpGatePol))(driverPolarity(polarity));
}
ModulePolarityType CBertModule::qryBertInpGatePol() const {
    return corePolarity(driver_.query(NEWER_ONLY(inpGatePol_Q))());
}
void CBertModule::setBertWritGatePol(ModulePolarityType polarity) {
    driver_.call(IF_OLDER(writGatePol))(driverPolarity(polarity));
}
ModulePolarityType CBertModule::qryBertWritGatePol() const {
    return corePolarity(driver_.query(IF_OLDER(writGatePol_Q))());
}
void CBertModule::setBertReadGatePol(ModulePolarityType polarity) {
    driver_.call(IF_OLDER(readGatePol))(driverPolarity(polarity));
}
ModulePolarityType CBertModule::qryBertReadGatePol() const {
    return corePolarity(driver_.query(IF_OLDER(readGatePol_Q))());
}

void CBertModule::setBertSectTrigSourExt(std::uint16_t external) {
    driver_.call(NEWER_ONLY(sectTrigSour))(external != 0);
}
std::uint16_t CBertModule::qryBertSectTrigSourExt() const { return driver_.query(IF_NEWER(sectTrigSour_Q))() == 1; }
void CBertModule::setBertSectTrigEnableDelay(double delay) { driver_.call(NEWER_ONLY(sectTrigEnableDelay))(delay); }
double CBertModule::qryBertSectTrigEnableDelay() const {
    return driver_.query(NEWER_ONLY(sectTrigEnableDelay_Q), 1e-6)();
}

void CBertModule::setBertUserSyncPatt(std::int16_t position, std::int16_t bits, std::uint32_t pattern) {
    driver_.call(NEWER_ONLY(userSyncPatt))(position, bits, pattern);
}
void CBertModule::qryBertUserSyncPatt(std::int16_t* position, std::int16_t* bits, std::uint32_t* pattern) const {
    driver_.call(NEWER_ONLY(userSyncPatt_Q))(position, bits, pattern);
}
void CBertModule::setBertUserSyncPattStat(std::uint16_t on) { driver_.call(NEWER_ONLY(userSyncStat))(on); }
std::uint16_t CBertModule::qryBertUserSyncPattStat() const { return driver_.query(NEWER_ONLY(userSyncStat_Q))(); }

void CBertModule::setBertOutpFlipFlop(std::uint16_t on) { driver_.call(IF_OLDER(outpFfl))(on); }
std::uint16_t CBertModule::qryBertOutpFlipFlop() const { return driver_.query(IF_OLDER(outpFfl_Q), 1)(); }
void CBertModule::setBertTrigDel(double delay) { driver_.call(OLDER_ONLY(trigDel))(delay); }
double CBertModule::qryBertTrigDel() const { return driver_.query(OLDER_ONLY(trigDel_Q))(); }
void CBertModule::setBertGateJitter(double jitter) { driver_.call(OLDER_ONLY(gateJitter))(jitter); }
double CBertModule::qryBertGateJitter() const { return driver_.query(OLDER_ONLY(gateJitter_Q))(); }
void CBertModule::setBertTracGatePer(double period) { driver_.call(OLDER_ONLY(tracGatePer))(period); }
double CBertModule::qryBertTracGatePer() const { return driver_.query(OLDER_ONLY(tracGatePer_Q), 0.004)(); }
void CBertModule::setBertInpRang(double volts) { driver_.call(OLDER_ONLY(inpRang))(volts); }
double CBertModule::qryBertInpRang() const { return driver_.query(OLDER_ONLY(inpRang_Q), 0.3)(); }

void CBertModule::setBertRefCloc(double frequency) { driver_.call(OLDER_ONLY(refCloc))(frequency); }
double CBertModule::qryBertRefCloc() const { return driver_.query(BOTH(refCloc_Q), 1e8)(); }
void CBertModule::setBertUserDataRate(double rate) { driver_.call(OLDER_ONLY(userDataRate))(rate); }
void CBertModule::qryBertUserDataRate(double* rate) const { *rate = driver_.query(OLDER_ONLY(userDataRate_Q), 1e8)(); }

} // namespace core
