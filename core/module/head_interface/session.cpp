// Head interface: its statuses, and the way from opening to closing.
#include "core/module/head_interface.h"

#include "core/errors/recovery.h"
#include "core/module/two_families.h"

#include <span>

namespace core {

namespace {

constexpr auto& older = ssifFunctionSlots;
constexpr auto& newer = ssifK7161BFunctionSlots;

constexpr platform::CodeStatus kStatuses[] = {
    {0xBFFC0D31, tkr7300_ERROR_CAL_DATA_CORRUPT}, // the one row that is not the older driver's, too
    {0xBFFC0D03, tkr7300_ERROR_RESET},
    {0xBFFC0D11, tkr7300_ERROR_MEM_ALLOC},
    {0xBFFC0D30, tkr7300_ERROR_MEM_ALLOC},
    {0xBFFC0D33, tkr7300_ERROR_NSUP_HAMP},
    {0xBFFC0D34, tkr7300_ERROR_NSUP_SENS_CURR_POL},
    {0xBFFC0D35, tkr7300_ERROR_HARD_MISS},
    {0xBFFC0D36, tkr7300_ERROR_HARD_MISS},
    {0xBFFC0D37, tkr7300_ERROR_OVERFLOW},
    {0xBFFC0D38, tkr7300_ERROR_MEMORY},
    {0xBFFC0D3A, tkr7300_ERROR_HARD},
    {0xBFFC0D3B, tkr7300_ERROR_HARD_MISS},
    {0xBFFC0D3C, tkr7300_ERROR_SELFTEST},
    {0xBFFC0D3D, tkr7300_ERROR_HARD},
    {0xBFFC0D3E, tkr7300_ERROR_HARD_HAMP},
    {0xBFFC0D3F, tkr7300_ERROR_HARD_HAMP},
};

constexpr ModuleDescription::FunctionText kTexts[] = {
    {"chkSsIfSensCurrPolMode", "CSsIfModule::chkSsIfSensCurrPolMode()"},
    {"chkSsIfWritDataPolMode", "CSsIfModule::chkSsIfWritDataPolMode()"},
    {"qrySsIfHeadampStatus", "CSsIfModule::qrySsIfHeadampStatus()"},
    {"qrySsIfHeadPosZero", "CSsIfModule::qrytSsIfHeadPosZero ()"},
    {"qrySsIfWritDataPolMode", "CSsIfModule::qrySsIfWritDataPolMode() "},
    {"setSsIfHeadCassStatQueryHandler", "CSsIfModule::setSsifHeadCassStatQueryHandler ()"},
    {"setSsIfWritDataPolMode", "CSsIfModule::setSsIfWritDataPolMode() "},
    {"ssIfAborFrun", "CSsIfModule::ssIfAborFrun()"},
};

constexpr ModuleDescription kModule = {
    .file = "..\\module\\cssifmod",
    .index = ModuleIndex::headInterface,
    .driver = {basicFunctions<ssifK7161BFunctionSlots>, kStatuses},
    .functionTexts = kTexts,
    .olderRevisions = "A",
    .olderDriver = {basicFunctions<ssifFunctionSlots>, std::span(kStatuses).subspan(1)},
};

} // namespace

CSsIfModule::CSsIfModule() : driver_(kModule) {}

void CSsIfModule::ssIfInit(RsrcType& record, int count, const char* revision) {
    freeRun_ = false;
    writDataPolModeBeforeTrial_.reset();
    driver_.init(record, count, revision);
    driver_.identify(record, BOTH(idn_Q));
    shared_ = {};
    // Some head amplifiers take no polarity mode at all.
    tolerating({tkr7300_ERROR_INV_PARAMETER}, [this] { chkSsIfSensCurrPolMode(); });
    chkSsIfWritDataPolMode();
    chkHaCtrlUnitRevision();
    setDefault(record.status);
}

void CSsIfModule::ssIfReset(RsrcType& record) {
    freeRun_ = false;
    if (!driver_.present()) return;
    driver_.reset(record);
    writDataPolModeBeforeTrial_.reset();
    shared_ = {};
    setDefault(record.status);
}

void CSsIfModule::chkHaCtrlUnitRevision() {
    haCtrlUnitRevision_ = 0;
    if (!driver_.isOlder()) haCtrlUnitRevision_ = driver_.tryQuery(newer.bufBdWritDataFflStat_Q, 1)() == 0 ? 'B' : 'A';
}

void CSsIfModule::setDefault(std::int32_t& status) {
    setSsIfSegLoopMode(0);
    if (driver_.revision() != 'B') return;

    auto send = [&](auto function, auto value, ModuleDriver::Where where) {
        status = driver_.convStatus(driver_.tryCall(function)(value));
        driver_.check(status, where);
    };
    std::int32_t slowest = 0, fastest = 0;
    qrySsIfRpmRange(&slowest, &fastest);
    send(newer.trackTime, 60.0 / slowest, "trackTime");
    send(newer.sectTime, 60.0 / slowest, "sectTime");
    send(newer.sectCoun, std::int16_t{1}, "sectCoun");
    send(newer.measTrigDest, 0, "measTrigDest");
    send(newer.measTrigDel, 0.0, "measTrigDel");
}

void CSsIfModule::qrySsIfSubModuleIdn(SubModuleType type, char* text1, char* text2, char* text3) const {
    text1[0] = text2[0] = text3[0] = '\0';
    if (!driver_.present()) return;
    if (driver_.isOlder()) {
        if (type != SubModuleType::headAmp) driver_.raise(tkr7300_ERROR_NSUP_FUNC);
        std::int16_t level = 0, polarity = 0;
        std::uint16_t flipFlop = 0;
        double gain = 0.0, impedance = 0.0;
        driver_.call(older.headAmpInfo_Q)(text1, &level, &polarity, &flipFlop, &gain, &impedance);
        driver_.call(older.headAmpSerialNumber_Q)(text2);
    } else {
        driver_.require(SubModuleType{0} <= type && type <= SubModuleType::headAmp);
        char text4[256], text5[256];
        driver_.call(newer.subModuleInfo_Q)(static_cast<std::int16_t>(type), text1, text2, text3, text4, text5);
    }
}

} // namespace core
