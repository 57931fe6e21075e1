#include "modules/vmxt7167/board/information.h"

#include "modules/vmxt7167/statuses.h"
#include "platform/text.h"

#include <algorithm>

namespace modules::k7167 {

namespace {

constexpr std::int32_t kProductBlock = 0, kProductWords = 49;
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
        block.putNumber(toDspWord(romWords));
        block.putNumber(toDspWord(referenceClock));
        block.putText(definitionName, kFileNameSize);
        return block;
    }
};

} // namespace

void BoardInformation::set(std::initializer_list<std::pair<Field, const char*>> texts) {
    for (const auto& [field, text] : texts)
        productTexts_[field] = std::string(text).substr(0, kFieldSizes[field] - 1);
}

void BoardInformation::copy(std::initializer_list<std::pair<Field, char*>> buffers) const {
    for (const auto& [field, buffer] : buffers)
        platform::copyText(buffer, kFieldSizes[field], productTexts_[field].value_or(""));
}

void BoardInformation::prodInfo(const char* text1, const char* text2, const char* text3, const char* serial) {
    set({{prodText1, text1}, {prodText2, text2}, {prodText3, text3}, {serialNumber, serial}});
}

void BoardInformation::prodInfoQ(char* text1, char* text2, char* text3, char* serial) const {
    copy({{prodText1, text1}, {prodText2, text2}, {prodText3, text3}, {serialNumber, serial}});
}

void BoardInformation::chipInfo(const char* name, const char* description) {
    set({{chipName, name}, {chipDescription, description}});
}

void BoardInformation::chipInfoQ(char* name, char* description) const {
    copy({{chipName, name}, {chipDescription, description}});
}

void BoardInformation::subIdnQ(char* name, char* text3, char* text1, char* revision, char* serial) const {
    copy({{chipName, name}, {prodText3, text3}, {prodText1, text1}, {cpldRevision, revision}, {serialNumber, serial}});
}

void BoardInformation::saveProdInfo() {
    const CDspCore::Hold held = port_.dsp.hold();
    const bool knowsAll = std::ranges::all_of(productTexts_, [](const auto& text) { return text.has_value(); });
    std::optional<RomBlock> old = knowsAll ? std::nullopt : rom_.loadBlock(kProductBlock, kProductWords);
    RomBlock block;
    for (std::size_t field = 0; field < kFieldSizes.size(); ++field) {
        const std::string onBoard = old ? old->takeText(kFieldSizes[field]) : "";
        block.putText(productTexts_[field].value_or(onBoard), kFieldSizes[field]);
    }
    rom_.saveBlock(kProductBlock, block, "in saveProdInfo()");
}

void BoardInformation::loadProdInfo() {
    std::optional<RomBlock> block = rom_.loadBlock(kProductBlock, kProductWords);
    if (!block) port_.errors.errorReport(kRomDamaged, "in loadProdInfo()");
    for (std::size_t field = 0; field < kFieldSizes.size(); ++field)
        productTexts_[field] = block->takeText(kFieldSizes[field]);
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
