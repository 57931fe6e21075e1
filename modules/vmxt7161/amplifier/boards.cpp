#include "modules/vmxt7161/amplifier/boards.h"

#include "modules/vmxt7161/commands.h"
#include "modules/vmxt7161/statuses.h"
#include "platform/recovery.h"

#include <utility>
#include <vector>

namespace modules::k7161 {

namespace {

constexpr char kUhaPartNumber[] = "K7301-48213";
constexpr std::int16_t kWithoutFlipFlop = 2; // the only polarity mode of such a board

} // namespace

void Boards::identify() {
    for (std::int16_t subModule = 0; subModule < kSubModules; ++subModule)
        platform::ignoreErrors([&] { loadProdInfo(subModule); });
    flipFlopState_ = port_.read<std::uint16_t>(command::bufBdWritDataFflStat_Q);
    port_.keep(command::bufBdWritDataPolMode, valuesOf(flipFlopState_ != 0 ? 0 : kWithoutFlipFlop));
}

void Boards::reset() {
    identify();
    port_.setDefaults({&command::writGateSour, &command::bufBdWritDataSour, &command::bufBdDCMonSour});
    port_.run(command::bufBdWritDataPolMode, port_.kept(command::bufBdWritDataPolMode));
}

void Boards::loadProdInfo(std::int16_t subModule) {
    products_[subModule].reset();
    CDspExecParam answer = port_.run(command::readRom, valuesOf(subModule, 0, ProductInfo::kWords));
    std::vector<std::uint16_t> words(ProductInfo::kWords);
    for (std::uint16_t& word : words)
        word = answer.popReturnValue<std::uint16_t>();
    RomBlock block(std::move(words));
    if (!block.isSound()) port_.errors.errorReport(kRomDamaged, kPlace);
    products_[subModule] = ProductInfo::from(std::move(block));
}

const ProductInfo& Boards::subModuleInfo_Q(std::int16_t subModule) {
    port_.errors.require(0 <= subModule && subModule < kSubModules, kInvalidParameterAt);
    if (subModule == kAmplifierBoard || !products_[subModule]) loadProdInfo(subModule);
    return *products_[subModule];
}

bool Boards::isUHA() const {
    const auto& buffer = products_[kBufferBoard];
    return buffer && buffer->texts[ProductInfo::kPartNumber].starts_with(kUhaPartNumber);
}

void Boards::bufBdWritDataPolMode(std::int16_t mode) {
    port_.checkRange(command::bufBdWritDataPolMode, valuesOf(mode));
    if ((mode == kWithoutFlipFlop) != (flipFlopState_ == 0)) port_.errors.errorReport(kUnsupported, kPlace);
    port_.set(command::bufBdWritDataPolMode, valuesOf(mode));
}

void Boards::bufBdDcMon_Q(std::uint16_t channel, std::int32_t* adcCount, double* volts) {
    CDspExecParam answer = port_.run(command::bufBdDcMon_Q, valuesOf(channel));
    const auto count = answer.popReturnValue<std::int32_t>();
    *volts = answer.popReturnValue<double>();
    *adcCount = count;
}

void Boards::setHeadCassStatQueryHandler(vmxt7161_HeadCassetteHandler handler, void* userData) {
    headCassStatQueryHandler_ = handler;
    headCassStatQueryUserData_ = userData;
}

std::uint16_t Boards::headCassStat_Q() {
    if (cassCheckFlag_ == 0) return 1;
    if (headCassStatQueryHandler_) return headCassStatQueryHandler_(headCassStatQueryUserData_);
    const platform::Status status = port_.attempt(command::headCassStat_Q).status();
    if (status == kNoHeadLoader || status == kNoCassette) return 0;
    port_.errors.check(status, kPlace);
    return 1;
}

} // namespace modules::k7161
