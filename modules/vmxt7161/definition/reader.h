// Reads the definition files of a head amplifier. A file holds one block; that of the board names its control file,
// and that one its IC file and its calibration file.
#pragma once

#include "modules/vmxt7161/definition/blocks.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace modules::k7161 {

/// What a file name of a caller, a reference or the module stands for.
struct DefinitionName {
    static constexpr std::size_t kLongest = 31;
    std::string stem; // the module keeps it with the block
    std::string file; // always of the kind ".xml", and without a directory
};

/// Nothing for a base name that is empty or too long.
std::optional<DefinitionName> convXMLFileName(std::string_view fileName);

struct IcTexts {
    std::string chipName, chipDescription;
};

/// A block as it was read, ready for the module.
struct HaInfoFile {
    BlockKind infoKind;
    std::string stem;
    std::vector<std::uint32_t> words = {};
    IcTexts texts = {}; // of an IC block
    // The files that it names.
    std::string infoCtrlInfo = {}, infoIcInfo = {}, infoCalInfo = {};
};

/// Whatever is wrong with a file is thrown as platform::xml::Error.
class HaInfoXmlReader {
public:
    /// `directory` is written as settings have it; an empty one is the working directory.
    explicit HaInfoXmlReader(std::string directory) : directory_(std::move(directory)) {}

    /// The file must hold a block of this kind.
    HaInfoFile readHaInfo(std::int16_t kind, std::string_view fileName) const;
    /// All four blocks, in the order in which the module takes them.
    std::vector<HaInfoFile> readChain(std::string_view boardFileName) const;

private:
    std::string directory_;
};

} // namespace modules::k7161
