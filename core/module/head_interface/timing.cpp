// Head interface: speed, sectors and triggers. The older driver takes the first two as they are; the newer one wants
// the time of a track and of a sector, so each change sends both.
#include "core/module/head_interface.h"

#include "core/module/two_families.h"

#include <cmath>

namespace core {

namespace {

constexpr auto& older = ssifFunctionSlots;
constexpr auto& newer = ssifK7161BFunctionSlots;

constexpr double kMinute = 60.0;
constexpr double kShortestSector = 4e-7;
constexpr double kLongestTime = 0.026; // of a sector, a delay or a pulse
constexpr double kOlderLongestTime = 0.025;
constexpr std::int32_t kOlderSlowest = 2400;

} // namespace

double CSsIfModule::calcSectTimeAndCheck(double triggerDelay, double trackTime, std::int16_t sectors) const {
    double sectorTime = (trackTime - triggerDelay) / sectors;
    driver_.require(kShortestSector <= sectorTime && sectorTime <= kLongestTime, "sectTime out of range");
    return sectorTime;
}

void CSsIfModule::setSsIfRpm(std::int32_t rpm) {
    if (driver_.isOlder()) {
        driver_.call(older.indTrigCoun)(rpm);
        return;
    }
    driver_.require(rpm != 0, "rpm == 0");
    double trackTime = kMinute / rpm;
    std::int16_t sectors = driver_.query(newer.sectCoun_Q, 0, "sectCoun_Q")();
    double delay = driver_.query(newer.indTrigDel_Q, 0.0, "intTrigDel_Q")();
    double sectorTime = calcSectTimeAndCheck(delay, trackTime, sectors);
    driver_.call(newer.trackTime, "trackTime")(trackTime);
    driver_.call(newer.sectTime, "sectTime")(sectorTime);
}

std::int32_t CSsIfModule::qrySsIfRpm() const {
    if (driver_.isOlder()) return driver_.query(older.indTrigCoun_Q, kOlderSlowest)();
    double trackTime = driver_.query(newer.trackTime_Q, kMinute / kOlderSlowest)();
    return static_cast<std::int32_t>(std::lround(kMinute / trackTime));
}

void CSsIfModule::qrySsIfRpmRange(std::int32_t* min, std::int32_t* max) const {
    *min = driver_.isOlder() ? kOlderSlowest : static_cast<std::int32_t>(std::ceil(kMinute / kLongestTime));
    *max = driver_.isOlder() ? 25000 : 60000000;
}

void CSsIfModule::setSsIfOutTrigSectCoun(std::int16_t sectors) {
    if (driver_.isOlder()) {
        driver_.call(older.outTrigSectCoun, "outTrigSectCoun")(sectors);
        return;
    }
    driver_.require(sectors != 0, "count == 0");
    double trackTime = driver_.query(newer.trackTime_Q, 0.0, "trackTime_Q")();
    double delay = driver_.query(newer.indTrigDel_Q, 0.0, "indTrigDel_Q")();
    double sectorTime = calcSectTimeAndCheck(delay, trackTime, sectors);
    driver_.call(newer.sectCoun, "sectCoun")(sectors);
    driver_.call(newer.sectTime, "sectTime")(sectorTime);
}

void CSsIfModule::qrySsIfOutTrigSectCounRange(std::int16_t* min, std::int16_t* max) const {
    *min = 1;
    *max = driver_.isOlder() ? 128 : 4096;
}

void CSsIfModule::setSsIfMainTriggerDelay(double delay) {
    if (driver_.isOlder()) {
        driver_.call(older.trigDel, "trigDel")(delay);
        return;
    }
    double trackTime = driver_.query(newer.trackTime_Q, 0.0, "trackTime_Q")();
    std::int16_t sectors = driver_.query(newer.sectCoun_Q, 0, "sectCoun_Q")();
    double sectorTime = calcSectTimeAndCheck(delay, trackTime, sectors);
    driver_.call(newer.indTrigDel, "indTrigDel")(delay);
    driver_.call(newer.sectTime, "sectTime")(sectorTime);
}

double CSsIfModule::qrySsIfMainTriggerDelay() const {
    return driver_.query(driver_.choose(older.trigDel_Q, newer.indTrigDel_Q))();
}

double CSsIfModule::qrySsIfMainTriggerDelayMin() const { return driver_.isOlder() ? 0.0 : 2e-7; }

void CSsIfModule::qrySsIfMainTriggerDelayRange(double* min, double* max) const {
    *min = qrySsIfMainTriggerDelayMin();
    *max = driver_.isOlder() ? kOlderLongestTime : kLongestTime;
}

void CSsIfModule::qrySsIfBNCTrigRange(double* delayMin, double* delayMax, double* widthMin, double* widthMax) const {
    *delayMin = 0.0;
    *widthMin = driver_.isOlder() ? 1e-7 : 5e-8;
    *delayMax = *widthMax = driver_.isOlder() ? kOlderLongestTime : kLongestTime;
}

void CSsIfModule::setSsIfSectSourExt(std::uint16_t external) { driver_.call(IF_OLDER(sectTrigSour))(external != 0); }
std::uint16_t CSsIfModule::qrySsIfSectSourExt() const {
    return driver_.query(IF_OLDER(sectTrigSour_Q), !driver_.present())();
}
void CSsIfModule::setSsIfInpSectCoun(std::int16_t sectors) { driver_.call(IF_OLDER(inpTrigSectCoun))(sectors); }
std::int16_t CSsIfModule::qrySsIfInpSectCoun() const { return driver_.query(IF_OLDER(inpTrigSectCoun_Q))(); }

void CSsIfModule::setSsIfIndPol(ModulePolarityType polarity) { driver_.call(BOTH(indPol))(driverPolarity(polarity)); }
ModulePolarityType CSsIfModule::qrySsIfIndPol() const { return corePolarity(driver_.query(BOTH(indPol_Q), 1)()); }

// Index source 0 is the spindle, 1 the module's own clock.
void CSsIfModule::setSsIfTrigSourExt(std::uint16_t external) { driver_.call(IF_NEWER(indSour))(external == 0); }

std::uint16_t CSsIfModule::qrySsIfTrigSourExt() const {
    std::int16_t source = driver_.query(IF_NEWER(indSour_Q))();
    if (source != 0 && source != 1) driver_.raise(tkr7300_ERROR_INV_SETUP);
    return source == 0;
}

void CSsIfModule::setSsIfMeasTrigDest(ModuleTrigLineType line) {
    driver_.call(NEWER_ONLY(measTrigDest))(driver_.trigPort(line, TrigPort::measurement, "ModuleTrigLineType"));
}
void CSsIfModule::setSsIfMeasTrigDel(double delay) { driver_.call(NEWER_ONLY(measTrigDel))(delay); }
double CSsIfModule::qrySsIfMeasTrigDel() const { return driver_.query(NEWER_ONLY(measTrigDel_Q))(); }

std::uint16_t CSsIfModule::qrySsIfTrigPat(bool used, ModuleTrigLineType line) const {
    if (!used) return 0;
    auto bit = trigLineCode(line, driver_.isOlder() ? TrigPort::olderPattern : TrigPort::pattern);
    if (!bit) driver_.raise(tkr7300_ERROR_INV_PARAMETER, "ModuleTrigLineType");
    return *bit;
}

} // namespace core
