#include "core/ber/settings.h"
#include "core/sequencer/register_field.h"
#include "core/sequencer/user/results.h"

#include <span>
#include <vector>

namespace core {
namespace {

constexpr Range kAddresses{0, kLargestRegisterField.address};
constexpr Range kValues{0, kLargestRegisterField.value};
constexpr Range kSaveSlots{0, 3};
constexpr std::int32_t kMostRegisters = 256;

} // namespace

void CTkr7300Ber::checkField(std::int32_t address, std::int32_t highBit, std::int32_t lowBit) {
    kSource.require(kAddresses.holds(address));
    kSource.require(0 <= lowBit && lowBit <= highBit && highBit <= kLargestRegisterField.highBit);
}

void CTkr7300Ber::checkAddresses(std::int32_t count, std::int32_t leastCount, const std::int32_t* addresses) {
    kSource.require(leastCount <= count && count <= kMostRegisters);
    for (const std::int32_t address : std::span(addresses, count))
        kSource.require(kAddresses.holds(address));
}

void CTkr7300Ber::channelIcRegister(std::int32_t address, std::int32_t highBit, std::int32_t lowBit,
                                    std::int32_t value) {
    checkField(address, highBit, lowBit);
    kSource.require(kValues.holds(value));
    system_.setBertReadChanReg(address, highBit, lowBit, value);
}

void CTkr7300Ber::channelIcRegisterQ(std::int32_t address, std::int32_t highBit, std::int32_t lowBit,
                                     std::int32_t* value) const {
    checkField(address, highBit, lowBit);
    system_.qryBertReadChanReg(address, highBit, lowBit, value);
}

void CTkr7300Ber::channelIcMultipleRegisters(std::int32_t count, const std::int32_t* addresses,
                                             const std::int32_t* values) {
    checkAddresses(count, 1, addresses);
    for (const std::int32_t value : std::span(values, count))
        kSource.require(kValues.holds(value));
    system_.setBertReadChanMultReg(count, addresses, values);
}

void CTkr7300Ber::channelIcMultipleRegistersQ(std::int32_t count, const std::int32_t* addresses,
                                              std::int32_t* values) const {
    checkAddresses(count, 1, addresses);
    system_.qryBertReadChanMultReg(count, addresses, values);
}

void CTkr7300Ber::channelIcRegistersSave(std::int16_t slot) {
    need(&CBertModule::qryBertSaveRecallRegisterSupport, "channelIcRegisterSave()");
    kSource.require(kSaveSlots.holds(slot));
    system_.saveBertReadChanReg(BertRegConfType{slot});
}

void CTkr7300Ber::channelIcRegistersRecall(std::int16_t slot) {
    need(&CBertModule::qryBertSaveRecallRegisterSupport, "channelIcRegisterRecall()");
    kSource.require(kSaveSlots.holds(slot));
    system_.recallBertReadChanReg(BertRegConfType{slot});
    updateGapLength(false);
}

std::int16_t CTkr7300Ber::channelIcRegisterNumberQ() const {
    needChannelParameters("channelIcRegisterNumberQ()");
    return system_.qryBertReadChanRegCoun();
}

void CTkr7300Ber::channelIcRegisterAddressListQ(std::int16_t* addresses) const {
    needChannelParameters("channelIcRegisterAddressListQ()");
    system_.qryBertReadChanRegAddr(addresses);
}

std::int16_t CTkr7300Ber::channelIcRegisterBitLengthQ() const {
    needChannelParameters("channelIcRegisterBitLengthQ()");
    return system_.qryBertReadChanRegBitLeng();
}

void CTkr7300Ber::channelIcAdaptiveRegister(std::int32_t count, const std::int32_t* addresses) {
    need(&CBertModule::qryBertAdaptRegisterSupport, "channelIcAdaptiveRegister()");
    checkAddresses(count, 0, addresses);
    system_.setBertReadChanAdaptReg(count, addresses);
}

void CTkr7300Ber::channelIcAdaptiveRegisterQ(std::int32_t* count, std::int32_t* addresses) const {
    *count = 0;
    need(&CBertModule::qryBertAdaptRegisterSupport, "channelIcAdaptiveRegisterQ()");
    system_.qryBertReadChanAdaptReg(count, addresses);
}

void CTkr7300Ber::initChannelIcOptimize(std::int16_t count, const std::int16_t* categories) {
    need(&CBertModule::qryBertOptimizeRegisterSupport, "initChannelIcOptimize()");
    kSource.require(count >= 1);
    std::vector<BertOptCategType> types;
    for (const std::int16_t category : std::span(categories, count))
        types.push_back(convOptCategType(category, kSource));
    system_.setBertInitChanOpt(count, types.data());
}

void CTkr7300Ber::initChannelQualityLevel() {
    need(&CBertModule::qryBertOptimizeRegisterSupport, "initChannelQualityLevel()");
    system_.setBertInitChanQualLevel();
}

std::int16_t CTkr7300Ber::channelIcOptimizeSequenceTypeQ(std::int16_t category) const {
    need(&CBertModule::qryBertOptimizeRegisterSupport, "channelIcOptimizeSequenceTypeQ()");
    constexpr std::int16_t writeAndRead = 1, read = 2, none = 3;
    const BertOptSeqType type = system_.qryBertChanOptSeqType(convOptCategType(category, kSource));
    if (type == BertOptSeqType::writeAndRead) return writeAndRead;
    return type == BertOptSeqType::none ? none : read;
}

std::uint16_t CTkr7300Ber::adjustChannelQualityLevel() {
    need(&CBertModule::qryBertOptimizeRegisterSupport, "adjustChannelQualityLevel()");
    return system_.adjustBertChanQualLevel();
}

std::int16_t CTkr7300Ber::channelIcOptimizeSweepLengthQ() const {
    need(&CBertModule::qryBertOptimizeRegisterSupport, "channelIcOptimizeSweepLengthQ()");
    return system_.qryBertChanOptSwpSize();
}

} // namespace core
