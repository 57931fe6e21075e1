// The read channel IC: its registers, and the definition file that tells the module how to work with it.
#include "modules/vmxt7167/module.h"
#include "modules/vmxt7167/statuses.h"
#include "platform/paths.h"
#include "platform/settings.h"
#include "platform/text.h"

#include <algorithm>

namespace modules::k7167 {

namespace {

// Whole registers travel through these areas, at most kAreaWords at a time.
constexpr std::uint32_t kRegAddrArea = 0x416400, kRegValArea = 0x416800;
constexpr std::size_t kAreaWords = 1024;

constexpr std::int32_t kNoRegister = -1; // passes all checks and goes to the module as it is

constexpr char kDefaultDirectory[] = "C:\\Program Files\\Corvane\\K7300\\config\\readchan";
constexpr std::size_t kLongestDirectory = 511;
constexpr std::size_t kLongestName = 31;

bool isRegister(std::int32_t address) { return address == kNoRegister || (0 <= address && address <= 0x3FFFF); }

std::vector<std::uint32_t> wordsOf(std::span<const std::int32_t> numbers) { return {numbers.begin(), numbers.end()}; }

} // namespace

void CVmxt7167::checkReadChanRegRang(std::int32_t address, std::int32_t upperBit, std::int32_t lowerBit) {
    require(isRegister(address));
    if (address == kNoRegister) return;
    require(0 <= upperBit && upperBit <= 15);
    require(0 <= lowerBit && lowerBit <= upperBit);
}

void CVmxt7167::readChanReg(std::int32_t address, std::int32_t upperBit, std::int32_t lowerBit, std::int32_t value) {
    checkReadChanRegRang(address, upperBit, lowerBit);
    exec(806, "in readChanReg()", address, upperBit, lowerBit, value);
}

std::int32_t CVmxt7167::readChanRegQ(std::int32_t address, std::int32_t upperBit, std::int32_t lowerBit) {
    checkReadChanRegRang(address, upperBit, lowerBit);
    return exec(807, "in readChanRegQ()", address, upperBit, lowerBit).popReturnValue<std::int32_t>();
}

void CVmxt7167::readChanMultReg(std::int32_t count, const std::int32_t* addresses, const std::int32_t* values) {
    require(count >= 1);
    const std::span all(addresses, static_cast<std::size_t>(count));
    require(std::all_of(all.begin(), all.end(), isRegister));
    errors_.reporting("in readChanMultReg()", [&] {
        for (std::size_t done = 0; done < all.size(); done += kAreaWords) {
            const std::size_t chunk = std::min(all.size() - done, kAreaWords);
            dsp_.dspWriteBlock(kRegAddrArea, wordsOf(all.subspan(done, chunk)));
            dsp_.dspWriteBlock(kRegValArea, wordsOf({values + done, chunk}));
            exec(808, place(), chunk);
        }
    });
}

void CVmxt7167::readChanMultRegQ(std::int32_t count, const std::int32_t* addresses, std::int32_t* values) {
    require(count >= 1);
    const std::span all(addresses, static_cast<std::size_t>(count));
    require(std::all_of(all.begin(), all.end(), isRegister));
    std::vector<std::uint32_t> read(all.size());
    errors_.reporting("in readChanMultRegQ()", [&] {
        for (std::size_t done = 0; done < all.size(); done += kAreaWords) {
            const std::size_t chunk = std::min(all.size() - done, kAreaWords);
            dsp_.dspWriteBlock(kRegAddrArea, wordsOf(all.subspan(done, chunk)));
            exec(809, place(), chunk);
            dsp_.dspReadBlock(kRegValArea, std::span(read).subspan(done, chunk));
        }
    });
    std::copy(read.begin(), read.end(), values);
}

std::string CVmxt7167::readChanIdnQ(std::int32_t* revision) {
    if (!readChanInfo_) errorReport(kNoDefinition, "readChanIdnQ()");
    std::uint32_t whole = 0;
    for (const RegisterField& field : readChanInfo_->chipRevisionRegisters())
        whole = static_cast<std::uint32_t>(std::uint64_t{whole} << field.width()) |
                static_cast<std::uint32_t>(readChanRegQ(field.address, field.upperBit, field.lowerBit));
    *revision = static_cast<std::int32_t>(whole);
    return readChanInfo_->icName();
}

void CVmxt7167::updateFilePath() {
    try {
        readChanFileDir_ = platform::readRegText(platform::kVersionKey, "ReadChanBdConfigDir");
        if (readChanFileDir_.size() <= kLongestDirectory) return;
    } catch (const platform::CErr&) {
    }
    readChanFileDir_ = kDefaultDirectory;
}

/// The file that a name means: one without extension, or with ".dat", is the ".xml" file of that name. A directory in
/// the name does not count.
std::filesystem::path CVmxt7167::definitionFile() {
    std::string name = readChanFileName_.substr(readChanFileName_.find_last_of("/\\") + 1);
    if (name.empty()) errorReport(driver_status::kOutOfRange, "readChanInfo");
    if (constexpr std::size_t kExtension = 4; name.size() >= kExtension) {
        const std::string extension = platform::lowerCase(name.substr(name.size() - kExtension));
        if (extension == ".dat") name.resize(name.size() - kExtension);
        if (extension != ".xml") name += ".xml";
    }
    const bool needsSeparator =
        !readChanFileDir_.empty() && readChanFileDir_.find_last_of("/\\") + 1 != readChanFileDir_.size();
    return platform::localPath(readChanFileDir_ + (needsSeparator ? "\\" : "") + name);
}

void CVmxt7167::loadReadChanInfoFile() {
    readChanInfo_.reset();
    try {
        readChanInfo_.emplace(definitionFile());
    } catch (...) {
        errorReport(kFileLoadFailed, "in loadReadChanInfoFile()");
    }
}

void CVmxt7167::readChanInfoFileName(const char* name) {
    readChanFileName_ = std::string(name).substr(0, kLongestName);
    try {
        loadReadChanInfoFile();
    } catch (const platform::Failure&) {
        updateReadChanInfo(); // the module works without a definition
        throw;
    }
    updateReadChanInfo();
}

/// Brings the module in line with the definition in use, or with none.
void CVmxt7167::updateReadChanInfo() {
    updateState();
    allocReadChanRegs();
}

void CVmxt7167::allocReadChanRegs() {
    auto pushField = [](CDspExecParam& list, const RegisterField& field) {
        list.pushParam(field.address, field.upperBit, field.lowerBit);
    };
    auto sendSettings = [&](std::uint32_t command, std::size_t which, std::span<const RegisterSetting> settings,
                            const char* text) {
        CDspExecParam list(dsp_);
        list.pushParam(which, settings.size());
        for (const RegisterSetting& setting : settings) {
            pushField(list, setting.field);
            list.pushParam(setting.value);
        }
        check(list.exec(command), text);
    };

    const ReadChanInfoXmlReader none;
    const ReadChanInfoXmlReader& info = readChanInfo_ ? *readChanInfo_ : none;
    CDspExecParam quality(dsp_);
    quality.pushParam(info.channelQualityRegisters().size());
    for (const RegisterField& field : info.channelQualityRegisters())
        pushField(quality, field);
    check(quality.exec(614), "in allocChanQualRegs()");
    for (std::size_t end = 0; end < ReadChanInfoXmlReader::kSequenceEnds; ++end)
        sendSettings(612, end, info.sequenceRegs(end), "in allocSeqRegs()");
    for (std::size_t operation = 0; operation < ReadChanInfoXmlReader::kOperations; ++operation)
        sendSettings(610, operation, info.operationRegs(operation), "in allocOperRegs()");
}

void CVmxt7167::freeReadChanRegs() {
    exec(615, "in freeChanQualRegs()");
    for (std::size_t end = 0; end < ReadChanInfoXmlReader::kSequenceEnds; ++end)
        exec(613, "in freeSeqRegs()", end);
    for (std::size_t operation = 0; operation < ReadChanInfoXmlReader::kOperations; ++operation)
        exec(611, "in freeOperRegs()", operation);
}

} // namespace modules::k7167
