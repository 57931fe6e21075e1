#include "modules/vmxt7161/definition/reader.h"

#include "modules/common/definition_file.h"
#include "modules/vmxt7161/definition/items.h"
#include "platform/paths.h"
#include "platform/text.h"

namespace modules::k7161 {

using namespace items;
using platform::xml::Document;
using platform::xml::Error;

namespace {

constexpr std::string_view kBlockElements[] = {"BdInfo_Top", "IcInfo_Top", "CtrlInfo_Top", "CalInfo_Top"}; // by kind

/// The element of the block, with the items that all blocks have checked.
Element blockElement(const Document& document, std::int16_t kind) {
    if (document.root().name() != "Root_HeadampInfo") throw Error("no definition of a head amplifier");
    const std::vector<Element> children = document.root().children();
    const bool isKnownKind = kBoardBlock <= kind && kind <= kCalibrationBlock;
    if (children.empty() || !isKnownKind || children.front().name() != kBlockElements[kind - kBoardBlock])
        throw Error("the file holds no block of the kind " + std::to_string(kind));
    const Element block = children.front();
    textOf(at(block, "InfoNames/InfoName"), "Name");
    keyword("", "DataType", kDataTypes)(block);
    keyword("", "DataVersion", kDataVersions)(block);
    return block;
}

std::string readRelatedInfo(Element block, const char* name) {
    const Element reference = at(at(block, "RelatedInfo"), name);
    keyword("", "DataTypeInfo", kDataTypes)(reference);
    keyword("", "DataVersionInfo", kDataVersions)(reference);
    return textOf(reference, "NameInfo");
}

HaInfoFile readFile(Element block, BlockKind kind, const std::string& stem) {
    HaInfoFile file{kind, stem};
    switch (kind) {
    case kBoardBlock:
        file.words = wordsOf(readBlock<haBdDefInfo_t>(block));
        file.infoCtrlInfo = readRelatedInfo(block, "InfoCtrlInfo");
        break;
    case kIcBlock:
        file.words = wordsOf(readBlock<haIcDepInfo_t>(block));
        file.texts = {textOf(at(block, "ChipInfo"), "ChipName"), textOf(at(block, "ChipInfo"), "Description")};
        break;
    case kControlBlock:
        file.words = wordsOf(readBlock<haCtrlSWInfo_t>(block));
        file.infoCalInfo = readRelatedInfo(block, "InfoCalInfo");
        file.infoIcInfo = readRelatedInfo(block, "InfoIcInfo");
        break;
    default:
        file.words = wordsOf(readBlock<haCalInfo_t>(block));
    }
    return file;
}

} // namespace

std::optional<DefinitionName> convXMLFileName(std::string_view fileName) {
    const std::string_view base = fileName.substr(fileName.find_last_of("\\/") + 1);
    if (base.empty() || base.size() > DefinitionName::kLongest) return std::nullopt;
    constexpr std::string_view kXml = ".xml";
    const std::string_view ending = base.substr(base.size() < kXml.size() ? 0 : base.size() - kXml.size());
    const bool isXml = platform::equalNoCase(ending, kXml);
    const bool hasEnding = isXml || platform::equalNoCase(ending, ".dat");
    const std::string stem(hasEnding ? base.substr(0, base.size() - ending.size()) : base);
    return DefinitionName{stem, stem + std::string(isXml ? ending : kXml)};
}

HaInfoFile HaInfoXmlReader::readHaInfo(std::int16_t kind, std::string_view fileName) const {
    const auto name = convXMLFileName(fileName);
    if (!name) throw Error("no name of a definition file: " + std::string(fileName));
    const bool needsSeparator = !directory_.empty() && !directory_.ends_with('\\') && !directory_.ends_with('/');
    const auto path = platform::localPath(directory_ + (needsSeparator ? "\\" : "") + name->file);
    const auto document = Document::load(path);
    try {
        return readFile(blockElement(document, kind), static_cast<BlockKind>(kind), name->stem);
    } catch (const Error& error) {
        platform::xml::reportRefusal(path, error.what());
        throw;
    }
}

std::vector<HaInfoFile> HaInfoXmlReader::readChain(std::string_view boardFileName) const {
    const HaInfoFile board = readHaInfo(kBoardBlock, boardFileName);
    const HaInfoFile control = readHaInfo(kControlBlock, board.infoCtrlInfo);
    return {board, readHaInfo(kIcBlock, control.infoIcInfo), control,
            readHaInfo(kCalibrationBlock, control.infoCalInfo)};
}

} // namespace modules::k7161
