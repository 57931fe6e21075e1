#include "core/ber/settings.h"
#include "core/sequencer/range.h"

namespace core {
namespace {

constexpr Range kGatePeriods{1e-5, 0.026};
constexpr Range kGateDelays{1.25e-7, 0.025};
constexpr Range kTimes{1e-6, 0.025};
constexpr Range kBurstLengths{1, 31};
constexpr Range kBurstCounts{0, 4095};
constexpr Range kSectors{0, 1023};
constexpr Range kIoAddresses{0, 0x7FFFF};
constexpr std::int16_t kOutputGateSources = 0x77;

/// The client counts polarities the other way round than the module.
std::int16_t clientPolarity(ModulePolarityType polarity) { return polarity == ModulePolarityType{0} ? 1 : 0; }

} // namespace

void CTkr7300Ber::sectorGatePeriod(double period) {
    need(&CBertModule::qryBertGateSettingSupport, "sectorGatePeriod()");
    kSource.require(kGatePeriods.holds(period));
    system_.setBertGatePeriod(period);
}

double CTkr7300Ber::sectorGatePeriodQ() const {
    need(&CBertModule::qryBertGateSettingSupport, "sectorGatePeriodQ()");
    return system_.qryBertGatePeriod();
}

void CTkr7300Ber::checkGate(double delay, double aperture) {
    kSource.require(kGateDelays.holds(delay) && kTimes.holds(aperture));
}

void CTkr7300Ber::writeGate(double delay, double aperture) {
    need(&CBertModule::qryBertGateSettingSupport, "writeGate()");
    checkGate(delay, aperture);
    system_.setBertWritGate(delay, aperture);
}

void CTkr7300Ber::writeGateQ(double* delay, double* aperture) const {
    need(&CBertModule::qryBertGateSettingSupport, "writeGateQ()");
    system_.qryBertWritGate(delay, aperture);
}

void CTkr7300Ber::readGate(double delay, double aperture) {
    need(&CBertModule::qryBertGateSettingSupport, "readGate()");
    checkGate(delay, aperture);
    system_.setBertReadGate(delay, aperture);
}

void CTkr7300Ber::readGateQ(double* delay, double* aperture) const {
    need(&CBertModule::qryBertGateSettingSupport, "readGateQ()");
    system_.qryBertReadGate(delay, aperture);
}

void CTkr7300Ber::syncWindow(double width) {
    need(&CBertModule::qryBertGateSettingSupport, "syncWindow()");
    kSource.require(kTimes.holds(width));
    system_.setBertSyncWindow(width);
}

double CTkr7300Ber::syncWindowQ() const {
    need(&CBertModule::qryBertGateSettingSupport, "syncWindowQ()");
    return system_.qryBertSyncWindow();
}

void CTkr7300Ber::syncWindowMode(std::int16_t mode) {
    need(&CBertModule::qryBertGateSettingSupport, "syncWindowMode()");
    kSource.require(mode == 0 || mode == 1);
    system_.setBertSyncWindowMode(BertWindModeType{mode});
}

bool CTkr7300Ber::syncWindowModeQ() const {
    need(&CBertModule::qryBertGateSettingSupport, "syncWindowModeQ()");
    return system_.qryBertSyncWindowMode() == BertWindModeType{1};
}

void CTkr7300Ber::userSyncPatternState(std::uint16_t on) {
    need(&CBertModule::qryBertUserSyncSupport, "userSyncPatternState()");
    system_.setBertUserSyncPattStat(on);
}

std::uint16_t CTkr7300Ber::userSyncPatternStateQ() const {
    need(&CBertModule::qryBertUserSyncSupport, "userSyncPatternStateQ()");
    return system_.qryBertUserSyncPattStat();
}

void CTkr7300Ber::burstThreshold(std::int16_t length, std::int16_t count) {
    need(&CBertModule::qryBertBurstSupport, "burstThreshold()");
    kSource.require(kBurstLengths.holds(length) && kBurstCounts.holds(count));
    system_.setBertBurstThreshold(length, count);
}

void CTkr7300Ber::burstThresholdQ(std::int16_t* length, std::int16_t* count) const {
    need(&CBertModule::qryBertBurstSupport, "burstThresholdQ()");
    system_.qryBertBurstThreshold(length, count);
}

void CTkr7300Ber::sectorState(std::int16_t sector, std::uint16_t on) {
    need(&CBertModule::qryBertSectorStateSupport, "sectorState()");
    kSource.require(kSectors.holds(sector));
    system_.setBertSectStat(sector, on);
}

std::uint16_t CTkr7300Ber::sectorStateQ(std::int16_t sector) const {
    need(&CBertModule::qryBertSectorStateSupport, "sectorStateQ()");
    kSource.require(kSectors.holds(sector));
    return system_.qryBertSectStat(sector);
}

void CTkr7300Ber::resetSectorState() {
    need(&CBertModule::qryBertSectorStateSupport, "resetSectorState()");
    system_.resetBertSectStat();
}

void CTkr7300Ber::bertSectorTriggerSource(std::int16_t external) {
    need(&CBertModule::qryBertExtSectSupport, "bertSectorTriggerSource()");
    kSource.require(external == 0 || external == 1);
    system_.setBertSectTrigSourExt(external);
}

bool CTkr7300Ber::bertSectorTriggerSourceQ() const {
    need(&CBertModule::qryBertExtSectSupport, "bertSectorTriggerSourceQ()");
    return system_.qryBertSectTrigSourExt() != 0;
}

void CTkr7300Ber::bertSectorTriggerEnableDelay(double delay) {
    need(&CBertModule::qryBertExtSectSupport, "bertSectorTriggerEnableDelay()");
    kSource.require(kTimes.holds(delay));
    system_.setBertSectTrigEnableDelay(delay);
}

double CTkr7300Ber::bertSectorTriggerEnableDelayQ() const {
    need(&CBertModule::qryBertExtSectSupport, "bertSectorTriggerEnableDelayQ()");
    return system_.qryBertSectTrigEnableDelay();
}

void CTkr7300Ber::bertOutputGateSource(std::int16_t sources) {
    need(&CBertModule::qryBertOutpGateSupport, "bertOutputGateSource()");
    kSource.require((sources & ~kOutputGateSources) == 0);
    system_.setBertOutpGateSel(BertOutpGateType{sources});
}

std::int16_t CTkr7300Ber::bertOutputGateSourceQ() const {
    need(&CBertModule::qryBertOutpGateSupport, "bertOutputGateSourceQ()");
    return static_cast<std::int16_t>(system_.qryBertOutpGateSel()) & kOutputGateSources;
}

ModulePolarityType CTkr7300Ber::modulePolarity(std::int16_t polarity) {
    kSource.require(polarity == 0 || polarity == 1);
    return ModulePolarityType{1 - polarity};
}

void CTkr7300Ber::bertOutputGatePolarity(std::int16_t polarity) {
    need(&CBertModule::qryBertOutpGateSupport, "bertOutputGatePolarity()");
    system_.setBertOutpGatePol(modulePolarity(polarity));
}

std::int16_t CTkr7300Ber::bertOutputGatePolarityQ() const {
    need(&CBertModule::qryBertOutpGateSupport, "bertOutputGatePolarityQ()");
    return clientPolarity(system_.qryBertOutpGatePol());
}

void CTkr7300Ber::bertInputGatePolarity(std::int16_t polarity) {
    need(&CBertModule::qryBertInpGateSupport, "bertInputGatePolarity()");
    system_.setBertInpGatePol(modulePolarity(polarity));
}

std::int16_t CTkr7300Ber::bertInputGatePolarityQ() const {
    need(&CBertModule::qryBertInpGateSupport, "bertInputGatePolarityQ()");
    return clientPolarity(system_.qryBertInpGatePol());
}

// Programs compare these texts, so they keep their spelling.
void CTkr7300Ber::channelBoardIoData(std::int32_t address, std::int32_t data) {
    need(&CBertModule::qryBertUserIoAccessSupport, "channelBoradIoData()");
    kSource.require(kIoAddresses.holds(address));
    system_.setBertUserIoData(address, data);
}

std::int32_t CTkr7300Ber::channelBoardIoDataQ(std::int32_t address) const {
    need(&CBertModule::qryBertUserIoAccessSupport, "channelBoradIoDataQ()");
    kSource.require(kIoAddresses.holds(address));
    return system_.qryBertUserIoData(address);
}

void CTkr7300Ber::checkRomAccess(std::int32_t address, std::int32_t count) const {
    kSource.require(rangeOf(system_, &CBertModule::qryBertRomAddrRange).holds(address) && count >= 0);
}

void CTkr7300Ber::channelBoardRomData(std::int32_t address, std::int32_t count, const std::int32_t* data) {
    need(&CBertModule::qryBertEepromAccessSupport, "channelBoradRomData()");
    checkRomAccess(address, count);
    system_.setBertRomData(address, count, data);
}

void CTkr7300Ber::channelBoardRomDataQ(std::int32_t address, std::int32_t count, std::int32_t* data) const {
    need(&CBertModule::qryBertEepromAccessSupport, "channelBoradRomDataQ()");
    checkRomAccess(address, count);
    system_.qryBertRomData(address, count, data);
}

void CTkr7300Ber::channelBoardRomAddressRangeQ(std::int32_t* first, std::int32_t* last) const {
    need(&CBertModule::qryBertEepromAccessSupport, "channelBoradRomAddressRangeQ()");
    system_.qryBertRomAddrRange(first, last);
}

} // namespace core
