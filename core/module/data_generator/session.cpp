// Data generator: its statuses, the way from opening to closing, what it can do, and its settings.
#include "core/module/data_generator.h"

#include "core/module/two_families.h"

namespace core {

namespace {

constexpr auto& older = dgenFunctionSlots;
constexpr auto& newer = dgenK7163CFunctionSlots;

constexpr platform::CodeStatus kStatuses[] = {
    {0xBFFC0D31, tkr7300_ERROR_INTERNAL},
    {0xBFFC0D33, tkr7300_ERROR_MEM_ALLOC},
    {0xBFFC0D35, tkr7300_ERROR_NSUP_FUNC},
    {0xBFFC0D38, tkr7300_ERROR_OPT_FAIL},
    {0xBFFC0D39, tkr7300_ERROR_INTERNAL},
    {0xBFFC0D41, tkr7300_ERROR_INV_PARAMETER},
    {0xBFFC0D43, tkr7300_ERROR_INV_PARAMETER},
    {0xBFFC0D45, tkr7300_ERROR_INV_DATA_TYPE},
    {0xBFFC0D46, tkr7300_ERROR_INV_DATA_TYPE},
    {0xBFFC0D51, tkr7300_ERROR_MEM_ALLOC},
    {0xBFFC0D52, tkr7300_ERROR_MEM_ALLOC},
    {0xBFFC0D53, tkr7300_ERROR_MEM_ALLOC},
    {0xBFFC0D54, tkr7300_ERROR_INV_DATA_TYPE},
    {0xBFFC0D55, tkr7300_ERROR_INV_SEG_HNDL},
    {0xBFFC0D56, tkr7300_ERROR_INV_SEQ_HNDL},
    {0xBFFC0D59, tkr7300_ERROR_MEM_ALLOC},
    {0xBFFC0D61, 0}, // the sequence was aborted
    {0xBFFC0D71, tkr7300_ERROR_SELFTEST},
    {0xBFFC0D72, tkr7300_ERROR_SELFTEST},
    {0xBFFC0D73, tkr7300_ERROR_SELFTEST},
    {0xBFFC0D74, tkr7300_ERROR_SELFTEST},
    {0xBFFC0D75, tkr7300_ERROR_SELFTEST},
    {0xBFFC0D76, tkr7300_ERROR_SELFTEST},
    {0xBFFC0D81, tkr7300_ERROR_CAL_FAILED},
    {0xBFFC0D91, tkr7300_ERROR_CAL_DATA_CORRUPT},
};

constexpr platform::CodeStatus kOlderStatuses[] = {
    {0xBFFC0D03, tkr7300_ERROR_RESET},      {0xBFFC0D33, tkr7300_ERROR_MEM_ALLOC},
    {0xBFFC0D35, tkr7300_ERROR_CAL_FAILED}, {0xBFFC0D60, tkr7300_ERROR_NO_OPTION},
    {0xBFFC0D62, tkr7300_ERROR_NSUP_PREC},
};

constexpr ModuleDescription::FunctionText kTexts[] = {
    {"qryDatGenDataSourExt", "CDatGenModule::qryDatGenDataSourExt()"},
    {"qryDatGenOpt", "CDatGenModule::qryDatGenOpt()"},
    {"setDatGenDataSourExt", "CDatGenModule::setDatGenDataSourExt()"},
    {"setDatGenSeq", "setDatGenSeq ()"},
    {"setDatGenWritGateDest", "CDatGenModule::setDatGenWritGateDest()"},
};

constexpr ModuleDescription kModule = {
    .file = "..\\module\\cdatgenmod",
    .index = ModuleIndex::dataGenerator,
    .driver = {basicFunctions<dgenK7163CFunctionSlots>, kStatuses},
    .functionTexts = kTexts,
    .olderRevisions = "AB",
    .olderDriver = {basicFunctions<dgenFunctionSlots>, kOlderStatuses},
};

} // namespace

CDatGenModule::CDatGenModule() : driver_(kModule) {}

void CDatGenModule::datGenInit(RsrcType& record, int count, const char* revision) {
    driver_.init(record, count, revision);
    char driverRevision[256];
    driver_.tryCall(BOTH(idn_Q))(record.hardwareRevision, driverRevision, record.instrRevision, record.serialNumber);
    hardRevision_ = record.hardwareRevision[0];
    setDefault();
}

void CDatGenModule::datGenReset(RsrcType& record) {
    driver_.resetThen(record, [this] { setDefault(); });
}

void CDatGenModule::setDefault() {
    shared_ = {};
    driver_.call(IF_NEWER(gateContMode))(std::int16_t{1});
    setDatGenSegLoopMode(0);
}

DatGenOptInfoType CDatGenModule::qryDatGenOpt(DatGenOptCategType category) const {
    using enum DatGenOptInfoType;
    const auto code = static_cast<std::int16_t>(category);
    if (category == DatGenOptCategType::precompensation)
        return driver_.isOlder() && driver_.query(older.opt_Q, 1)(code) != 0 ? precompensation : noPrecompensation;
    if (category != DatGenOptCategType::bitRate) return standardRate;
    std::int16_t option = driver_.query(IF_OLDER(opt_Q))(code);
    return option == 1 ? lowRate : option == 4 ? highRate : standardRate;
}

ModulePrecInfoType CDatGenModule::qryDatGenPrecSupportInfo() const {
    if (driver_.revision() != 'A') return ModulePrecInfoType::notSupported;
    bool installed = qryDatGenOpt(DatGenOptCategType::precompensation) == DatGenOptInfoType::precompensation;
    return installed ? ModulePrecInfoType::available : ModulePrecInfoType::noOption;
}

void CDatGenModule::qryDatGenChanBitRateRange(double* min, double* max) const {
    *min = 4e6;
    *max = 6e8;
    if (hardRevision_ > 'A') {
        *max = driver_.queryRange(BOTH(chanBitRateRang_Q), {*min, *max}).second;
        return;
    }
    DatGenOptInfoType option = qryDatGenOpt(DatGenOptCategType::bitRate);
    if (option == DatGenOptInfoType::lowRate) *max = 4e8;
    if (option == DatGenOptInfoType::highRate) *max = 1e9;
}

void CDatGenModule::qryDatGenTrigRange(double* delayMin, double* delayMax, double* apertureMin,
                                       double* apertureMax) const {
    *delayMin = 0.0;
    *delayMax = driver_.isOlder() ? 0.025 : 0.026;
    *apertureMin = driver_.isOlder() ? 1e-7 : 5e-8;
    *apertureMax = 0.026;
}

void CDatGenModule::setDatGenTrigPort(ModuleTrigLineType line) {
    driver_.call(BOTH(trigSour))(
        driver_.trigPort(line, driver_.isOlder() ? TrigPort::backplane : TrigPort::dataGenerator));
}

void CDatGenModule::setDatGenRefClockOutput(std::uint16_t on) {
    if (driver_.isOlder())
        driver_.call(older.clocRefPortSour)(static_cast<std::int16_t>(on ? 3 : 1));
    else
        driver_.call(newer.clocOutSour)(on != 0);
}

void CDatGenModule::setDatGenWritGateDest(ModuleWriteGateType destination) {
    if (driver_.isOlder() || destination == ModuleWriteGateType{0}) return;
    driver_.call(newer.gateDest)(driver_.code(destination, 2, "writeGateSource"));
}

void CDatGenModule::setDatGenWritDataPolMode(ModuleWritDataPolModeType mode) {
    if (!driver_.isOlder()) driver_.call(newer.writeDataPolMode)(driver_.code(mode, 1, "writDataPolMode"));
}
ModuleWritDataPolModeType CDatGenModule::qryDatGenWritDataPolMode() const {
    return ModuleWritDataPolModeType{driver_.query(IF_NEWER(writeDataPolMode_Q))() == 1};
}

void CDatGenModule::setDatGenCalSkewInt(std::int32_t interval) { driver_.call(NEWER_ONLY(calSkewInt))(interval); }
std::int32_t CDatGenModule::qryDatGenCalSkewInt() const { return driver_.query(NEWER_ONLY(calSkewInt_Q), 1)(); }

void CDatGenModule::setDatGenPrec(std::int16_t number, std::int16_t count, const std::int16_t* values) {
    if (driver_.present() && !driver_.isOlder()) driver_.raise(tkr7300_ERROR_NSUP_PREC);
    driver_.call(older.prec)(number, count, values);
}

void CDatGenModule::setDatGenOutpStat(std::uint16_t on) { driver_.call(IF_OLDER(outpStat))(on); }

// The older driver counts levels and data sources from 1.
void CDatGenModule::setDatGenOutp(ModuleSignalLevelType level) {
    driver_.call(IF_OLDER(outp))(static_cast<std::int16_t>(level == ModuleSignalLevelType{0} ? 1 : 2));
}
ModuleSignalLevelType CDatGenModule::qryDatGenOutp() const {
    if (!driver_.present()) return ModuleSignalLevelType{1};
    return ModuleSignalLevelType{driver_.query(IF_OLDER(outp_Q), 1)() != 1};
}
void CDatGenModule::setDatGenDataSourExt(std::uint16_t external) {
    driver_.call(IF_OLDER(dataSour))(static_cast<std::int16_t>(external ? 2 : 1));
}
std::uint16_t CDatGenModule::qryDatGenDataSourExt() const { return driver_.query(IF_OLDER(dataSour_Q))() == 2; }

void CDatGenModule::setDatGenOutpFlipFlop(std::uint16_t on) { driver_.call(IF_OLDER(outpFfl))(on); }
std::uint16_t CDatGenModule::qryDatGenOutpFlipFlop() const { return driver_.query(IF_OLDER(outpFfl_Q), 1)(); }
void CDatGenModule::setDatGenGatePol(ModulePolarityType polarity) {
    driver_.call(IF_OLDER(gatePol))(driverPolarity(polarity));
}
ModulePolarityType CDatGenModule::qryDatGenGatePol() const {
    return corePolarity(driver_.query(IF_OLDER(gatePol_Q))());
}

} // namespace core
