// Read channel: patterns, and the sectors in which they are written.
#include "core/module/read_channel.h"

#include "core/module/two_families.h"

namespace core {

namespace {

constexpr auto& older = bertFunctionSlots;
constexpr auto& newer = bertK7167CFunctionSlots;

constexpr std::int16_t kSectors = 1024;

constexpr platform::CodeRow<BertPatType> kPatternTypes[] = {{1, BertPatType::pseudoRandom}, {2, BertPatType::block}};
constexpr platform::CodeRow<BertPatType> kOlderPatternTypes[] = {
    {1, BertPatType::chirp},
    {2, BertPatType::erase},
    {3, BertPatType::pseudoRandom},
    {5, BertPatType::block},
};

/// The driver numbers the two kinds of DC erase the other way round; this serves both ways.
std::int16_t otherEraseCode(std::int32_t code) { return code == 0 ? 1 : code == 2 ? 2 : 0; }

/// Codes that the driver doesn't have count as its first.
std::int16_t codeUpTo(std::int32_t last, std::int32_t code) {
    return static_cast<std::int16_t>(0 <= code && code <= last ? code : 0);
}
std::int16_t encodingCode(std::int32_t encoding) { return codeUpTo(18, encoding); }
std::int16_t qryBertPrecPatType(BertPrecPatType pattern) { return codeUpTo(3, static_cast<std::int32_t>(pattern)); }

/// For the answers that size buffers, and by which error rates are divided.
template <typename Size>
Size aboveZero(const ModuleDriver& driver, Size size, ModuleDriver::Where where = {}) {
    if (size <= 0) driver.raise(tkr7300_ERROR_DATA_CORRUPT, where);
    return size;
}

} // namespace

void CBertModule::freeBertPat(std::int16_t* pattern) {
    if (!driver_.present() || *pattern < 0) return;
    driver_.call(BOTH(segCle))(*pattern);
    *pattern = -1;
}

void CBertModule::setBertPatPran(std::int32_t coefficient, std::int32_t initialValue, std::int16_t* pattern) {
    freeBertPat(pattern);
    driver_.call(BOTH(segPran))(pattern, coefficient, initialValue);
}
void CBertModule::qryBertPatPran(std::int16_t pattern, std::int32_t* coefficient, std::int32_t* initialValue) const {
    driver_.call(BOTH(segPran_Q))(pattern, coefficient, initialValue);
}

void CBertModule::setBertPatBloc(std::int32_t count, const char* bits, std::int16_t* pattern) {
    freeBertPat(pattern);
    driver_.call(BOTH(segBloc))(pattern, count, reinterpret_cast<const std::uint8_t*>(bits));
}
void CBertModule::qryBertPatBloc(std::int16_t pattern, std::int32_t* count, char* bits) const {
    driver_.call(BOTH(segBloc_Q))(pattern, count, reinterpret_cast<std::uint8_t*>(bits));
}

void CBertModule::setBertPatRep(std::int16_t period, std::int16_t* pattern) {
    freeBertPat(pattern);
    driver_.call(OLDER_ONLY(segRep))(pattern, period);
}
std::int16_t CBertModule::qryBertPatRep(std::int16_t pattern) const {
    return driver_.query(OLDER_ONLY(segRep_Q), 1)(pattern);
}

void CBertModule::setBertPatChir(std::int16_t start, std::int16_t stop, std::int16_t* pattern) {
    auto define = OLDER_ONLY(segChir);
    freeBertPat(pattern);
    driver_.call(define)(pattern, start, stop);
}
void CBertModule::qryBertPatChir(std::int16_t pattern, std::int16_t* start, std::int16_t* stop) const {
    driver_.call(OLDER_ONLY(segChir_Q))(pattern, start, stop);
}

void CBertModule::setBertPatErase(ModuleErasType kind, std::int16_t* pattern) {
    auto define = OLDER_ONLY(segErase);
    freeBertPat(pattern);
    driver_.call(define)(pattern, otherEraseCode(static_cast<std::int32_t>(kind)));
}

ModuleErasType CBertModule::qryBertPatErase(std::int16_t pattern) const {
    std::int16_t code = driver_.query(OLDER_ONLY(segErase_Q))(pattern);
    return ModuleErasType{otherEraseCode(codeUpTo(2, code))};
}

BertPatType CBertModule::qryBertPatType(std::int16_t pattern) const {
    if (!driver_.present()) return BertPatType::erase;
    std::int16_t code = driver_.query(BOTH(segType_Q))(pattern);
    auto type = driver_.isOlder() ? platform::lookUp(kOlderPatternTypes, code) : platform::lookUp(kPatternTypes, code);
    return type.value_or(BertPatType::repetitive);
}

void CBertModule::qryBertPatBitData(std::int16_t pattern, std::int32_t* count, char* bits) const {
    driver_.call(BOTH(segBitData_Q))(pattern, count, reinterpret_cast<std::uint8_t*>(bits));
}

void CBertModule::setBertErasFreq(double frequency) { driver_.call(OLDER_ONLY(erasFreq))(frequency); }
double CBertModule::qryBertErasFreq() const { return driver_.query(OLDER_ONLY(erasFreq_Q), 5e8)(); }

void CBertModule::qryBertErasFreqRange(double* min, double* max) const {
    if (!driver_.isOlder()) driver_.raise(tkr7300_ERROR_NSUP_FUNC);
    *min = 1e6;
    *max = 5e8;
}

void CBertModule::setBertSectCoun(std::int32_t sectors) { driver_.call(BOTH(sectCoun))(sectors); }
std::int32_t CBertModule::qryBertSectCoun() const { return aboveZero(driver_, driver_.query(BOTH(sectCoun_Q), 32)()); }
void CBertModule::setBertSectDataLeng(std::int32_t length) { driver_.call(BOTH(sectDataLeng))(length); }
std::int32_t CBertModule::qryBertSectDataLeng() const {
    return aboveZero(driver_, driver_.query(BOTH(sectDataLeng_Q), 1000)());
}
void CBertModule::setBertSectPrePattLeng(std::int32_t length) { driver_.call(BOTH(sectPrePattLeng))(length); }
std::int32_t CBertModule::qryBertSectPrePattLeng() const { return driver_.query(BOTH(sectPrePattLeng_Q), 100)(); }
void CBertModule::setBertTracPrePattLeng(std::int32_t length) { driver_.call(OLDER_ONLY(tracPrePattLeng))(length); }
std::int32_t CBertModule::qryBertTracPrePattLeng() const {
    return driver_.query(OLDER_ONLY(tracPrePattLeng_Q), 1000)();
}
void CBertModule::setBertGapLeng(std::int32_t length) { driver_.call(OLDER_ONLY(gapLeng))(length); }
std::int32_t CBertModule::qryBertGapLeng() const { return driver_.query(OLDER_ONLY(gapLeng_Q), 30)(); }
std::int32_t CBertModule::qryBertSectByteCoun() const { return driver_.query(BOTH(sectByteCoun_Q), 512)(); }
std::int16_t CBertModule::qryBertByteLeng() const { return aboveZero(driver_, driver_.query(BOTH(byteLeng_Q), 8)()); }
std::int16_t CBertModule::qryBertPrePattRepPer() const { return driver_.query(BOTH(prePattRepPer_Q), 2)(); }

void CBertModule::setBertSectStat(std::int16_t sector, std::uint16_t on) {
    driver_.call(NEWER_ONLY(sectStat))(sector, on);
}
std::uint16_t CBertModule::qryBertSectStat(std::int16_t sector) const {
    return driver_.query(NEWER_ONLY(sectStat_Q))(sector);
}

void CBertModule::resetBertSectStat() {
    auto setState = driver_.call(NEWER_ONLY(sectStat));
    for (std::int16_t sector = 0; sector < kSectors; ++sector)
        setState(sector, std::uint16_t{1});
}

void CBertModule::setBertWritDataMode(BertEndecType encoding, std::uint16_t value1, std::uint16_t value2) {
    driver_.call(OLDER_ONLY(writDataMode))(encodingCode(static_cast<std::int32_t>(encoding)), value1, value2);
}

void CBertModule::qryBertWritDataMode(BertEndecType* encoding, std::uint16_t* value1, std::uint16_t* value2) const {
    if (!driver_.present()) return;
    std::int16_t code = 0;
    driver_.call(OLDER_ONLY(writDataMode_Q))(&code, value1, value2);
    *encoding = BertEndecType{encodingCode(code)};
}

void CBertModule::setBertPrecVal(BertPrecPatType pattern, double value) {
    driver_.call(OLDER_ONLY(precVal))(qryBertPrecPatType(pattern), value);
}
double CBertModule::qryBertPrecVal(BertPrecPatType pattern) const {
    return driver_.query(OLDER_ONLY(precVal_Q))(qryBertPrecPatType(pattern));
}
void CBertModule::setBertPrecStat(std::uint16_t on) { driver_.call(OLDER_ONLY(precStat))(on); }
std::uint16_t CBertModule::qryBertPrecStat() const { return driver_.query(OLDER_ONLY(precStat_Q))(); }

} // namespace core
