// Read channel: its statuses, the way from opening to closing, and the board's memory and port.
#include "core/module/read_channel.h"

#include "core/module/two_families.h"
#include "platform/text.h"

#include <cstddef>
#include <string>
#include <string_view>

namespace core {

namespace {

constexpr auto& older = bertFunctionSlots;
constexpr auto& newer = bertK7167CFunctionSlots;

constexpr platform::CodeStatus kStatuses[] = {
    {0xBFFC0D03, tkr7300_ERROR_RESET},          {0xBFFC0D31, tkr7300_ERROR_MEM_ALLOC},
    {0xBFFC0D32, tkr7300_ERROR_SELFTEST},       {0xBFFC0D40, tkr7300_ERROR_DATA_CORRUPT},
    {0xBFFC0D41, tkr7300_ERROR_INACCURATE_BER}, {0xBFFC0D42, tkr7300_ERROR_INACCURATE_BER},
    {0xBFFC0D43, tkr7300_ERROR_MEM_ALLOC},      {0xBFFC0D46, tkr7300_ERROR_INV_GATE_TIME},
    {0xBFFC0D47, tkr7300_ERROR_MEM_ALLOC},      {0xBFFC0D49, tkr7300_ERROR_MEMORY},
    {0xBFFC0D4A, tkr7300_ERROR_HARD},           {0xBFFC0D4B, tkr7300_ERROR_INV_SETUP},
    {0xBFFC0D4C, tkr7300_ERROR_NSUP_CONF},      {0xBFFC0D4D, tkr7300_ERROR_HARD},
    {0xBFFC0D4E, tkr7300_ERROR_NSUP_CHAN_IC},   {0xBFFC0D4F, tkr7300_ERROR_NSUP_CHAN_IC},
};

constexpr platform::CodeStatus kOlderStatuses[] = {
    {0xBFFC0D03, tkr7300_ERROR_RESET},          {0xBFFC0D31, tkr7300_ERROR_MEM_ALLOC},
    {0xBFFC0D32, tkr7300_ERROR_SELFTEST},       {0xBFFC0D40, tkr7300_ERROR_DATA_CORRUPT},
    {0xBFFC0D41, tkr7300_ERROR_INACCURATE_BER}, {0xBFFC0D42, tkr7300_ERROR_MEM_ALLOC},
    {0xBFFC0D45, tkr7300_ERROR_HARD},           {0xBFFC0D47, tkr7300_ERROR_MEM_ALLOC},
    {0xBFFC0D49, tkr7300_ERROR_MEMORY},         {0xBFFC0D4A, tkr7300_ERROR_HARD},
    {0xBFFC0D4B, tkr7300_ERROR_INV_SETUP},      {0xBFFC0D4C, tkr7300_ERROR_HARD},
    {0xBFFC0D4D, tkr7300_ERROR_NSUP_CHAN_IC},   {0xBFFC0D4E, tkr7300_ERROR_CONFLICT_PREC_PATTERN},
    {0xBFFC0D4F, tkr7300_ERROR_RESET},          {0xBFFC0D50, tkr7300_ERROR_NSUP_FUNC},
    {0xBFFC0D51, tkr7300_ERROR_CAL_FAILED},     {0xBFFC0D52, tkr7300_ERROR_NSUP_CONF},
};

// Errors say "CBertModule::function()", but for these functions with a blank or two.
// clang-format off
constexpr std::string_view kBlankBehind[] = {
    "bertInit", "bertReset", "bertClose", "bertSelftest", "qryBertRevision", "qryBertSubModuleIdn", "bertInitImm",
    "bertWai", "bertAbor", "setBertTrigPort", "setBertArmPort", "setBertOutpFlipFlop", "qryBertOutpFlipFlop",
    "setBertOutpGateSel", "qryBertOutpGateSel", "setBertOutpGatePol", "qryBertOutpGatePol", "setBertInpGatePol",
    "qryBertInpGatePol", "setBertSectTrigSourExt", "qryBertSectTrigSourExt", "setBertSectTrigEnableDelay",
    "qryBertSectTrigEnableDelay",
};
constexpr std::string_view kBlankInFront[] = {
    "updateBertState", "setBertTracGatePer", "qryBertTracGatePer", "qryBertReadChanInfoFileName", "saveBertReadChanReg",
    "recallBertReadChanReg", "setBertReadChanAdaptReg", "qryBertReadChanAdaptReg", "collectBertReadChanAdaptReg",
    "resumeBertReadChanAdaptReg", "adjustBertChanQualLevel", "execBertChanOpt", "qryBertChanOptSwpSize",
};
constexpr std::string_view kBothBlanks[] = {
    "setBertRomData", "qryBertRomData", "qryBertRomAddrRange", "setBertUserIoData", "qryBertUserIoData",
    "setBertGateJitter", "qryBertGateJitter", "setBertUserSyncPatt", "qryBertUserSyncPatt", "setBertUserSyncPattStat",
    "qryBertUserSyncPattStat", "setBertSectStat", "qryBertSectStat", "resetBertSectStat", "setBertPrecStat",
    "qryBertPrecStat", "setBertDetType", "qryBertDetType", "setBertReadChanProp", "qryBertReadChanProp",
    "qryBertChanOptReadChanRegSize", "qryBertChanOptReadChanReg", "qryBertChanOptSeqType", "setBertInitChanOpt",
    "setBertInitChanQualLevel", "setBertAdjustChanQualLevel", "defBertChanOptHndl", "delBertChanOptHndl",
    "qryBertFetch", "qryBertFetchSect", "qryBertFetchBurst", "qryBertFetchSectBurst", "qryBertFetchChanQual",
    "qryBertFetchRawChanQual", "qryBertFetchErrLengHist", "qryBertFetchErrLengHistSize", "qryBertFetchRawDataSize",
    "qryBertFetchRawData", "qryBertFetchSectRawDataSize", "qryBertFetchSectRawData", "qryBertFetchSectReadData",
    "qryBertSectUserData", "setBertErrThreshold", "qryBertErrThreshold", "setBertBurstThreshold",
    "qryBertBurstThreshold", "setBertReadErrRep", "qryBertReadErrRep", "setBertDataLogMode", "qryBertDataLogMode",
};
// clang-format on
constexpr ModuleDescription::TextForm kTextForms[] = {
    {"", " ()", kBlankBehind},
    {" ", "()", kBlankInFront},
    {" ", " ()", kBothBlanks},
};

constexpr ModuleDescription kModule = {
    .file = "..\\module\\cbertmod",
    .index = ModuleIndex::readChannel,
    .driver = {basicFunctions<bertK7167CFunctionSlots>, kStatuses},
    .textForm = {"", "()"},
    .otherTextForms = kTextForms,
    .olderRevisions = "AB",
    .olderDriver = {basicFunctions<bertFunctionSlots>, kOlderStatuses},
};

constexpr std::size_t kTextSize = 256;
constexpr std::int32_t kFirstUserWord = 1024; // those below hold the board's product information

} // namespace

CBertModule::CBertModule() : driver_(kModule) {}

void CBertModule::bertInit(RsrcType& record, int count, const char* revision) {
    driver_.init(record, count, revision);
    driver_.identify(record, BOTH(idn_Q));
    shared_ = {};
    dataLogMode_ = 1;
    adaptRegAddr_.clear();
    adaptRegValue_.clear();
}

void CBertModule::bertReset(RsrcType& record) {
    driver_.resetThen(record, [this] { shared_ = {}; });
}

void CBertModule::qryBertSubModuleIdn(SubModuleType, char* text1, char* text2, char* text3) const {
    text1[0] = text2[0] = text3[0] = '\0';
    if (!driver_.present()) return;
    char chip[kTextSize] = "", board[kTextSize] = "", boardRevision[kTextSize] = "", logicRevision[kTextSize] = "";
    driver_.call(BOTH(subIdn_Q))(chip, board, boardRevision, logicRevision, text2);
    platform::copyText(text1, kTextSize, std::string(board) + ' ' + boardRevision);
    platform::copyText(text3, kTextSize, std::string(chip) + ' ' + logicRevision);
}

void CBertModule::updateBertState() { driver_.call(BOTH(updateState))(); }

void CBertModule::setBertRomData(std::int32_t address, std::int32_t count, const std::int32_t* data) {
    driver_.call(NEWER_ONLY(writeRom))(address, count, data);
}
void CBertModule::qryBertRomData(std::int32_t address, std::int32_t count, std::int32_t* data) const {
    driver_.call(NEWER_ONLY(readRom))(address, count, data);
}

void CBertModule::qryBertRomAddrRange(std::int32_t* first, std::int32_t* last) const {
    if (!driver_.present()) return;
    *last = driver_.query(NEWER_ONLY(romSize_Q))() - 1;
    *first = kFirstUserWord;
}

void CBertModule::setBertUserIoData(std::int32_t address, std::int32_t value) {
    driver_.call(NEWER_ONLY(writeIo))(address, value);
}
std::int32_t CBertModule::qryBertUserIoData(std::int32_t address) const {
    return driver_.query(NEWER_ONLY(readIo))(address);
}

} // namespace core
