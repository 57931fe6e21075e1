#include "modules/vmxt7167/board/information.h"

#include "modules/vmxt7167/statuses.h"
#include "platform/text.h"

#include <algorithm>

namespace modules::k7167 {

namespace {

constexpr std::int32_t kProductBlock = 0;
constexpr std::int32_t kBoardBlock = 256, kBoardWords = 23;
constexpr std::int32_t kLargestRom = 262144;
constexpr std::size_t kFileNameSize = 32;

struct BoardBlock {
    std::int32_t romWords;
    double referenceClock;
    std::string definitionName;

    static BoardBlock from(RomBlock block) {
        return {fromDspWord<std::int32_t>(block.takeNumber()), fromDspWord<double>(block.takeNumber()),
                block.takeText(kFileNameSize)};
    }
    RomBlock toRom() const {
        RomBlock block;
        block.addNumber(toDspWord(romWords));
        block.addNumber(toDspWord(referenceClock));
        block.addText(definitionName, kFileNameSize);
        return block;
    }
};

} // namespace

void BoardInformation::set(std::initializer_list<std::pair<Field, const char*>> texts) {
    for (const auto& [field, text] : texts)
        productTexts_[field] = std::string(text).substr(0, ProductInfo::kSizes[field] - 1);
}

void BoardInformation::copy(std::initializer_list<std::pair<Field, char*>> buffers) const {
    for (const auto& [field, buffer] : buffers)
        platform::copyText(buffer, ProductInfo::kSizes[field], productTexts_[field].value_or(""));
}

void BoardInformation::prodInfo(const char* text1, const char* text2, const char* text3, const char* serial) {
    set({{kRevision, text1}, {kBoardStep, text2}, {kPartNumber, text3}, {kSerialNumber, serial}});
}

void BoardInformation::prodInfoQ(char* text1, char* text2, char* text3, char* serial) const {
    copy({{kRevision, text1}, {kBoardStep, text2}, {kPartNumber, text3}, {kSerialNumber, serial}});
}

void BoardInformation::chipInfo(const char* name, const char* description) {
    set({{kName, name}, {kDescription, description}});
}

void BoardInformation::chipInfoQ(char* name, char* description) const {
    copy({{kName, name}, {kDescription, description}});
}

void BoardInformation::subIdnQ(char* name, char* text3, char* text1, char* revision, char* serial) const {
    copy(
        {{kName, name}, {kPartNumber, text3}, {kRevision, text1}, {kLogicRevision, revision}, {kSerialNumber, serial}});
}

void BoardInformation::saveProdInfo() {
    const CDspCore::Hold held = port_.dsp.hold();
    const bool knowsAll = std::ranges::all_of(productTexts_, [](const auto& text) { return text.has_value(); });
    const std::optional<RomBlock> old = knowsAll ? std::nullopt : rom_.loadBlock(kProductBlock, ProductInfo::kWords);
    ProductInfo product = old ? ProductInfo::from(*old) : ProductInfo();
    for (std::size_t field = 0; field < productTexts_.size(); ++field)
        if (productTexts_[field]) product.texts[field] = *productTexts_[field];
    rom_.saveBlock(kProductBlock, product.block(), "in saveProdInfo()");
}

void BoardInformation::loadProdInfo() {
    const std::optional<RomBlock> block = rom_.loadBlock(kProductBlock, ProductInfo::kWords);
    if (!block) port_.errors.errorReport(kRomDamaged, "in loadProdInfo()");
    std::ranges::copy(ProductInfo::from(*block).texts, productTexts_.begin());
}

void BoardInformation::readChanBdInfo(std::int32_t romWords, double referenceClock) {
    port_.errors.require(Rom::kReservedWords < romWords && romWords <= kLargestRom);
    port_.errors.require(referenceClock >= 0, "in readChanBdInfo()");
    rom_.romSize(romWords);
    refClocVal_ = referenceClock;
}

void BoardInformation::readChanBdInfoQ(std::int32_t* romWords, double* referenceClock) const {
    *romWords = rom_.size();
    *referenceClock = refClocQ();
}

void BoardInformation::setDefinitionName(const std::string& name) {
    readChanFileName_ = name.substr(0, kFileNameSize - 1);
}

void BoardInformation::saveReadChanBdInfo() {
    const CDspCore::Hold held = port_.dsp.hold();
    BoardBlock board{rom_.size(), 0, ""};
    if (!refClocVal_ || !readChanFileName_)
        if (const auto old = rom_.loadBlock(kBoardBlock, kBoardWords)) board = BoardBlock::from(*old);
    if (refClocVal_) board = {rom_.size(), *refClocVal_, board.definitionName};
    if (readChanFileName_) board.definitionName = *readChanFileName_;
    rom_.saveBlock(kBoardBlock, board.toRom(), "in saveReadChanBddInfo()");
}

void BoardInformation::loadReadChanBdInfo() {
    const std::optional<RomBlock> block = rom_.loadBlock(kBoardBlock, kBoardWords);
    if (!block) port_.errors.errorReport(kRomDamaged, "in loadReadChanBdInfo()");
    const BoardBlock board = BoardBlock::from(*block);
    rom_.romSize(board.romWords);
    refClocVal_ = board.referenceClock;
    readChanFileName_ = board.definitionName;
}

} // namespace modules::k7167
