#include "core/module/dual_counter.h"

#include "core/drivers/function_tables.h"
#include "core/module/sequence.h"

namespace core {

namespace {

constexpr auto& k7154 = dualCounFunctionSlots;

constexpr platform::CodeStatus kStatuses[] = {
    {0xBFFC0D03, tkr7300_ERROR_RESET},     {0xBFFC0D31, tkr7300_ERROR_MEMORY}, // system checksum
    {0xBFFC0D32, tkr7300_ERROR_MEMORY},                                        // invalid calibration data
    {0xBFFC0D37, tkr7300_ERROR_MEMORY},                                        // corrupt calibration data
    {0xBFFC0D33, tkr7300_ERROR_INV_SETUP}, {0xBFFC0D34, tkr7300_ERROR_HARD},
    {0xBFFC0D35, tkr7300_ERROR_OVERFLOW},  {0xBFFC0D36, tkr7300_ERROR_DATA_CORRUPT},
};

constexpr ModuleDescription kModule = {
    .file = "..\\module\\cdcounmod",
    .index = ModuleIndex::dualCounter,
    .driver = {basicFunctions<dualCounFunctionSlots>, kStatuses},
};

constexpr std::int16_t kTriggerInput = 8;
constexpr std::int16_t kArmAtOnce = 9;

constexpr bool isHysteresis(int level) { return 0 <= level && level <= 2; }

} // namespace

CDualCounModule::CDualCounModule() : driver_(kModule) {}

void CDualCounModule::dualCounInit(RsrcType& record, int count, const char* revision) {
    driver_.init(record, count, revision);
    driver_.identify(record, k7154.idn_Q);
    setDefault();
}

void CDualCounModule::setDefault() {
    setDualCounThr(0.8, -0.8);
    setDualCounTrig();
}

void CDualCounModule::setDualCounTrig() {
    driver_.call(k7154.trigSour)(kTriggerInput);
    driver_.call(k7154.armSour)(kArmAtOnce);
}

void CDualCounModule::setDualCounGatePol(ModulePolarityType polarity) {
    driver_.call(k7154.gatePol)(driverPolarity(polarity));
}
void CDualCounModule::setDualCounTrigPol(ModulePolarityType polarity) {
    driver_.call(k7154.trigPol)(driverPolarity(polarity));
}
void CDualCounModule::setDualCounArmPol(ModulePolarityType polarity) {
    driver_.call(k7154.armPol)(driverPolarity(polarity));
}

ModulePolarityType CDualCounModule::qryDualCounGatePol() const {
    return corePolarity(driver_.query(k7154.gatePol_Q)());
}
ModulePolarityType CDualCounModule::qryDualCounTrigPol() const {
    return corePolarity(driver_.query(k7154.trigPol_Q)());
}
ModulePolarityType CDualCounModule::qryDualCounArmPol() const { return corePolarity(driver_.query(k7154.armPol_Q)()); }

void CDualCounModule::setDualCounTrigPort(ModuleTrigLineType line) {
    driver_.call(k7154.trigSour)(driver_.trigPort(line, TrigPort::withBnc));
}
void CDualCounModule::setDualCounArmPort(ModuleTrigLineType line) {
    driver_.call(k7154.armSour)(driver_.trigPort(line, TrigPort::withBnc));
}

void CDualCounModule::setDualCounTrigCoun(std::int32_t count) { driver_.call(k7154.trigCoun)(count); }
std::int32_t CDualCounModule::qryDualCounTrigCoun() const { return driver_.query(k7154.trigCoun_Q)(); }
void CDualCounModule::setDualCounAper(double aperture) { driver_.call(k7154.aper)(aperture); }
double CDualCounModule::qryDualCounAper() const { return driver_.query(k7154.aper_Q)(); }
void CDualCounModule::setDualCounTrigDel(double delay) { driver_.call(k7154.trigDel)(delay); }
double CDualCounModule::qryDualCounTrigDel() const { return driver_.query(k7154.trigDel_Q)(); }
void CDualCounModule::setDualCounThr(double positive, double negative) { driver_.call(k7154.thr)(positive, negative); }

void CDualCounModule::qryDualCounThr(double* positive, double* negative) const {
    *positive = *negative = 0.0;
    driver_.call(k7154.thr_Q)(positive, negative);
}

void CDualCounModule::setDualCounHyst(ModuleComptrHystLevelType level) {
    auto number = static_cast<std::int32_t>(level);
    driver_.require(isHysteresis(number));
    driver_.call(k7154.hyst)(static_cast<std::int16_t>(number));
}

ModuleComptrHystLevelType CDualCounModule::qryDualCounHyst() const {
    std::int16_t level = driver_.query(k7154.hyst_Q, 1)();
    driver_.require(isHysteresis(level));
    return ModuleComptrHystLevelType{level};
}

void CDualCounModule::qryDualCounTrigRange(double* delayMin, double* delayMax, double* apertureMin,
                                           double* apertureMax) const {
    *delayMin = 1e-7;
    *delayMax = 0.024;
    *apertureMin = 2.5e-8;
    *apertureMax = 0.025;
}

void CDualCounModule::qryDualCounThrRange(double* positiveMin, double* positiveMax, double* negativeMin,
                                          double* negativeMax) const {
    *positiveMin = 0.005;
    *positiveMax = 0.8;
    *negativeMin = -0.8;
    *negativeMax = -0.005;
}

void CDualCounModule::setDualCounSeq(CTestSeqId* sequence, std::int16_t steps, const std::int16_t* points) {
    if (driver_.present()) sequence->pointCount = sumPoints(steps, points);
}

void CDualCounModule::dualCounInitImm(CTestSeqId* sequence) {
    if (sequence->pointCount > 0) driver_.call(k7154.initImmSeq)();
}

void CDualCounModule::dualCounWai(CTestSeqId* sequence) {
    if (sequence->pointCount > 0) driver_.call(k7154.wai)();
}

void CDualCounModule::dualCounAbor() { driver_.call(k7154.abor)(); }

void CDualCounModule::dualCounInitComptr(std::int32_t triggers, ModuleComptrHystLevelType hysteresis, double delay,
                                         double aperture, double positive, double negative) {
    setDualCounTrigCoun(triggers);
    setDualCounHyst(hysteresis);
    setDualCounTrigDel(delay);
    setDualCounAper(aperture);
    setDualCounThr(positive, negative);
    driver_.call(k7154.initImmSeq)();
}

std::int32_t CDualCounModule::fetchDualCounResult(std::int32_t* first, std::int32_t* second) {
    return driver_.fetch(k7154.fetch_Q)(first, second);
}

} // namespace core
