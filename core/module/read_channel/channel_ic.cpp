// Read channel: registers and settings of the IC, and their optimisation.
#include "core/module/read_channel.h"

#include "core/module/read_channel/words.h"
#include "core/module/two_families.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace core {

namespace {

constexpr auto& older = bertFunctionSlots;
constexpr auto& newer = bertK7167CFunctionSlots;

constexpr std::int32_t kMostAdaptiveRegisters = 256;
constexpr std::int32_t kLastAddress = 0x3FFFF;
constexpr std::int16_t kLastConfiguration = 3;
constexpr std::int16_t kDetectors = 4; // the driver's code of each is one higher, and 0 for the last

std::int16_t qryBertOptCategType(BertOptCategType category) {
    auto number = static_cast<std::int32_t>(category);
    return static_cast<std::int16_t>(0 <= number && number <= 3 ? number + 1 : 0);
}

BertOptSeqType sequenceKind(std::int16_t code) {
    return code == 1 ? BertOptSeqType::writeAndRead : code == 2 ? BertOptSeqType::read : BertOptSeqType::none;
}

} // namespace

void CBertModule::qryBertReadChanIdn(char* name) const { driver_.query(BOTH(readChanIdn_Q))(name); }

void CBertModule::qryBertReadChanInfoFileName(char* name) const {
    name[0] = '\0';
    driver_.call(NEWER_ONLY(readChanInfoFileName_Q))(name);
}

void CBertModule::qryBertCodeRate(double* rate) const { driver_.call(OLDER_ONLY(codeRate_Q))(rate); }
std::int16_t CBertModule::qryBertReadChanRegCoun() const { return driver_.query(OLDER_ONLY(readChanRegCoun_Q))(); }
void CBertModule::qryBertReadChanRegAddr(std::int16_t* addresses) const {
    driver_.call(OLDER_ONLY(readChanRegAddr_Q))(addresses);
}
std::int16_t CBertModule::qryBertReadChanRegBitLeng() const {
    return driver_.query(OLDER_ONLY(readChanRegBitLeng_Q))();
}

void CBertModule::setBertReadChanReg(std::int32_t address, std::int32_t upperBit, std::int32_t lowerBit,
                                     std::int32_t value) {
    driver_.call(BOTH(readChanReg))(address, upperBit, lowerBit, value);
}

void CBertModule::qryBertReadChanReg(std::int32_t address, std::int32_t upperBit, std::int32_t lowerBit,
                                     std::int32_t* value) const {
    driver_.call(BOTH(readChanReg_Q))(address, upperBit, lowerBit, value);
    if (driver_.present() && driver_.isOlder()) *value &= 0xFFFF;
}

void CBertModule::setBertReadChanMultReg(std::int32_t count, const std::int32_t* addresses,
                                         const std::int32_t* values) {
    if (!driver_.present()) return;
    if (driver_.isOlder())
        driver_.call(older.readChanMultReg)(count, narrowed<std::uint16_t>(addresses, count).data(),
                                            narrowed<std::uint16_t>(values, count).data());
    else
        driver_.call(newer.readChanMultReg)(count, addresses, values);
}

void CBertModule::qryBertReadChanMultReg(std::int32_t count, const std::int32_t* addresses,
                                         std::int32_t* values) const {
    if (!driver_.present()) return;
    if (driver_.isOlder()) {
        Words words(count);
        driver_.call(older.readChanMultReg_Q)(count, narrowed<std::uint16_t>(addresses, count).data(), words.data());
        words.widenTo(values);
    } else {
        driver_.call(newer.readChanMultReg_Q)(count, addresses, values);
    }
}

void CBertModule::setBertReadChanAdaptReg(std::int32_t count, const std::int32_t* addresses) {
    if (!driver_.present()) return;
    auto read = driver_.call(NEWER_ONLY(readChanMultReg_Q));
    driver_.require(0 <= count && count <= kMostAdaptiveRegisters);
    std::vector<std::int32_t> declared(addresses, addresses + count), values(count);
    driver_.require(
        std::ranges::all_of(declared, [](std::int32_t address) { return 0 <= address && address <= kLastAddress; }));
    if (count > 0) read(count, declared.data(), values.data());
    // Only now, so that no address ever stands beside a value that is not its own.
    adaptRegAddr_ = std::move(declared);
    adaptRegValue_ = std::move(values);
}

void CBertModule::qryBertReadChanAdaptReg(std::int32_t* count, std::int32_t* addresses) const {
    if (!driver_.present()) return;
    if (driver_.isOlder()) driver_.raise(tkr7300_ERROR_NSUP_FUNC);
    *count = static_cast<std::int32_t>(adaptRegAddr_.size());
    std::ranges::copy(adaptRegAddr_, addresses);
}

void CBertModule::collectBertReadChanAdaptReg() {
    auto count = static_cast<std::int32_t>(adaptRegAddr_.size());
    if (driver_.isOlder())
        driver_.call(older.readChanAdaptRegCollect)();
    else if (count > 0)
        driver_.call(newer.readChanMultReg_Q)(count, adaptRegAddr_.data(), adaptRegValue_.data());
}

void CBertModule::resumeBertReadChanAdaptReg() {
    auto count = static_cast<std::int32_t>(adaptRegAddr_.size());
    if (driver_.isOlder())
        driver_.call(older.readChanAdaptRegResume)();
    else if (count > 0)
        driver_.call(newer.readChanMultReg)(count, adaptRegAddr_.data(), adaptRegValue_.data());
}

void CBertModule::resetBertReadChan() { driver_.call(OLDER_ONLY(readChanReset))(); }
void CBertModule::resetBertReadChanFirCoef() { driver_.call(OLDER_ONLY(firTapReset))(); }
void CBertModule::saveBertReadChanReg(BertRegConfType configuration) {
    driver_.call(OLDER_ONLY(readChanRegSave))(driver_.code(configuration, kLastConfiguration));
}
void CBertModule::recallBertReadChanReg(BertRegConfType configuration) {
    driver_.call(OLDER_ONLY(readChanRegRecall))(driver_.code(configuration, kLastConfiguration));
}

void CBertModule::setBertFiltProgFc(double frequency) { driver_.call(OLDER_ONLY(filtProgFc))(frequency); }
void CBertModule::qryBertFiltProgFc(double* frequency) const { driver_.call(OLDER_ONLY(filtProgFc_Q))(frequency); }
void CBertModule::setBertFiltProgBoost(double boost) { driver_.call(OLDER_ONLY(filtProgBoost))(boost); }
void CBertModule::qryBertFiltProgBoost(double* boost) const { driver_.call(OLDER_ONLY(filtProgBoost_Q))(boost); }

void CBertModule::setBertDetType(BertDetType detector) {
    driver_.call(OLDER_ONLY(detType))(
        static_cast<std::int16_t>((driver_.code(detector, kDetectors - 1) + 1) % kDetectors));
}

BertDetType CBertModule::qryBertDetType() const {
    std::int16_t code = driver_.query(OLDER_ONLY(detType_Q), 1)();
    return BertDetType{0 <= code && code < kDetectors ? (code + kDetectors - 1) % kDetectors : 0};
}

void CBertModule::setBertReadChanProp(std::int32_t property, const double* values) {
    driver_.call(OLDER_ONLY(readChanProp))(property, values);
}
void CBertModule::qryBertReadChanProp(std::int32_t property, double* values) const {
    driver_.call(OLDER_ONLY(readChanProp_Q))(property, values);
}
void CBertModule::qryBertTestSignCoun(std::int16_t* count) const { driver_.call(OLDER_ONLY(testSignCoun_Q))(count); }
void CBertModule::qryBertTestSignStr(std::int16_t index, char* text1, char* text2) const {
    driver_.call(OLDER_ONLY(testSignStr_Q))(index, text1, text2);
}
void CBertModule::setBertTestSignSel(std::int16_t selection) { driver_.call(OLDER_ONLY(testSignSel))(selection); }
void CBertModule::qryBertTestSignSel(std::int16_t* selection) const {
    driver_.call(OLDER_ONLY(testSignSel_Q))(selection);
}

std::int16_t CBertModule::qryBertChanOptSwpSize() const {
    if (!driver_.isOlder()) driver_.raise(tkr7300_ERROR_NSUP_FUNC);
    return 8;
}

std::int16_t CBertModule::qryBertChanOptReadChanRegSize(BertOptCategType category) const {
    return driver_.query(OLDER_ONLY(chanOptReadChanRegSize_Q))(qryBertOptCategType(category));
}

void CBertModule::qryBertChanOptReadChanReg(BertOptCategType category, std::int16_t index, BertOptSeqType* kind,
                                            std::int16_t* value1, std::int16_t* value2, std::int16_t* value3,
                                            std::int16_t* value4, std::int16_t* values) const {
    if (!driver_.present()) return;
    std::int16_t code = 0;
    driver_.call(OLDER_ONLY(chanOptReadChanReg_Q))(qryBertOptCategType(category), index, &code, value1, value2, value3,
                                                   value4, values);
    *kind = sequenceKind(code);
}

BertOptSeqType CBertModule::qryBertChanOptSeqType(BertOptCategType category) const {
    return sequenceKind(driver_.query(OLDER_ONLY(chanOptSeqType_Q), 2)(qryBertOptCategType(category)));
}

void CBertModule::setBertInitChanOpt(std::int16_t count, const BertOptCategType* categories) {
    auto init = OLDER_ONLY(initChanOpt);
    if (!driver_.present() || count < 1) return;
    std::vector<std::int16_t> codes(count);
    std::transform(categories, categories + count, codes.begin(), qryBertOptCategType);
    driver_.call(init)(count, codes.data());
    driver_.call(older.initChanQualLevel)();
}

void CBertModule::setBertInitChanQualLevel() { driver_.call(OLDER_ONLY(initChanQualLevel))(); }
std::uint16_t CBertModule::setBertAdjustChanQualLevel(double level) {
    return driver_.query(OLDER_ONLY(adjustChanQualLevel))(level);
}
std::uint16_t CBertModule::adjustBertChanQualLevel() { return driver_.query(OLDER_ONLY(adjChanQualLevel))(); }

std::uint32_t CBertModule::defBertChanOptHndl(BertOptCategType category, const CBertSegId* id) {
    return driver_.query(OLDER_ONLY(chanOptHndlDef))(qryBertOptCategType(category), id->regs.driverId);
}
void CBertModule::delBertChanOptHndl(std::uint32_t handle) { driver_.call(OLDER_ONLY(chanOptHndlDel))(handle); }
std::uint16_t CBertModule::execBertChanOpt(std::uint32_t handle) {
    return driver_.query(OLDER_ONLY(execChanOpt))(handle);
}

} // namespace core
