#include "modules/vmxt7167/board/read_channel.h"

#include "modules/vmxt7167/commands.h"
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

bool isRegister(std::int32_t address) { return address == kNoRegister || (0 <= address && address <= 0x3FFFF); }

std::vector<std::uint32_t> wordsOf(std::span<const std::int32_t> numbers) { return {numbers.begin(), numbers.end()}; }

std::vector<std::uint32_t> wordsOf(const std::vector<RegisterField>& fields) {
    std::vector<std::uint32_t> words;
    for (const RegisterField& field : fields)
        words.insert(words.end(), {toDspWord(field.address), toDspWord(field.upperBit), toDspWord(field.lowerBit)});
    return words;
}

std::vector<std::uint32_t> wordsOf(const std::vector<RegisterSetting>& settings) {
    std::vector<std::uint32_t> words;
    for (const auto& [field, value] : settings)
        words.insert(words.end(), {toDspWord(field.address), toDspWord(field.upperBit), toDspWord(field.lowerBit),
                                   toDspWord(value)});
    return words;
}

} // namespace

void checkReadChanRegRang(CErrorSys& errors, std::int32_t address, std::int32_t upperBit, std::int32_t lowerBit) {
    errors.require(isRegister(address));
    if (address == kNoRegister) return;
    errors.require(0 <= upperBit && upperBit <= 15);
    errors.require(0 <= lowerBit && lowerBit <= upperBit);
}

ReadChannel::ReadChannel(CommandPort& port, const CVisa& visa)
    : port_(port), session_(visa.getVi()), listOwners_(visa.sharedBySessions<ListOwners>()),
      readChanFileDir_(platform::directorySetting("ReadChanBdConfigDir", kDefaultDirectory, kLongestDirectory)) {}

void ReadChannel::readChanReg(std::int32_t address, std::int32_t upperBit, std::int32_t lowerBit, std::int32_t value) {
    checkReadChanRegRang(port_.errors, address, upperBit, lowerBit);
    port_.run(k7167::readChanReg, valuesOf(address, upperBit, lowerBit, value));
}

std::int32_t ReadChannel::readChanRegQ(std::int32_t address, std::int32_t upperBit, std::int32_t lowerBit) {
    checkReadChanRegRang(port_.errors, address, upperBit, lowerBit);
    return port_.read<std::int32_t>(k7167::readChanRegQ, valuesOf(address, upperBit, lowerBit));
}

std::span<const std::int32_t> ReadChannel::checkAddresses(std::int32_t count, const std::int32_t* addresses) {
    port_.errors.require(count >= 1);
    const std::span all(addresses, static_cast<std::size_t>(count));
    port_.errors.require(std::ranges::all_of(all, isRegister));
    return all;
}

void ReadChannel::readChanMultReg(std::int32_t count, const std::int32_t* addresses, const std::int32_t* values) {
    const auto all = checkAddresses(count, addresses);
    const CDspCore::Hold held = port_.dsp.hold();
    port_.errors.reporting("in readChanMultReg()", [&] {
        for (std::size_t done = 0; done < all.size(); done += kAreaWords) {
            const std::size_t chunk = std::min(all.size() - done, kAreaWords);
            port_.dsp.dspWriteBlock(kRegAddrArea, wordsOf(all.subspan(done, chunk)));
            port_.dsp.dspWriteBlock(kRegValArea, wordsOf(std::span(values + done, chunk)));
            port_.run(k7167::readChanMultReg, valuesOf(chunk));
        }
    });
}

void ReadChannel::readChanMultRegQ(std::int32_t count, const std::int32_t* addresses, std::int32_t* values) {
    const auto all = checkAddresses(count, addresses);
    std::vector<std::uint32_t> read(all.size());
    const CDspCore::Hold held = port_.dsp.hold();
    port_.errors.reporting("in readChanMultRegQ()", [&] {
        for (std::size_t done = 0; done < all.size(); done += kAreaWords) {
            const std::size_t chunk = std::min(all.size() - done, kAreaWords);
            port_.dsp.dspWriteBlock(kRegAddrArea, wordsOf(all.subspan(done, chunk)));
            port_.run(k7167::readChanMultRegQ, valuesOf(chunk));
            port_.dsp.dspReadBlock(kRegValArea, std::span(read).subspan(done, chunk));
        }
    });
    std::ranges::copy(read, values);
}

void ReadChannel::readChanIdnQ(char* name, std::int32_t* revision) {
    if (!readChanInfo_) port_.errors.errorReport(kNoDefinition, "readChanIdnQ()");
    const CDspCore::Hold held = port_.dsp.hold();
    std::uint32_t whole = 0;
    for (const RegisterField& field : readChanInfo_->chipRevisionRegisters())
        whole = static_cast<std::uint32_t>(std::uint64_t{whole} << field.width()) |
                static_cast<std::uint32_t>(readChanRegQ(field.address, field.upperBit, field.lowerBit));
    *revision = static_cast<std::int32_t>(whole);
    platform::copyText(name, kTextSize, readChanInfo_->icName());
}

/// The file that a name means: one without extension, or with ".dat", is the ".xml" file of that name. A directory in
/// the name does not count.
std::filesystem::path ReadChannel::definitionFile(const std::string& name) {
    std::string file = name.substr(name.find_last_of("/\\") + 1);
    port_.errors.require(!file.empty(), "readChanInfo");
    if (constexpr std::size_t kExtension = 4; file.size() >= kExtension) {
        const std::string extension = platform::lowerCase(file.substr(file.size() - kExtension));
        if (extension == ".dat") file.resize(file.size() - kExtension);
        if (extension != ".xml") file += ".xml";
    }
    const bool needsSeparator =
        !readChanFileDir_.empty() && readChanFileDir_.find_last_of("/\\") + 1 != readChanFileDir_.size();
    return platform::localPath(readChanFileDir_ + (needsSeparator ? "\\" : "") + file);
}

void ReadChannel::loadReadChanInfoFile(const std::string& name) {
    readChanInfo_.reset();
    try {
        readChanInfo_.emplace(definitionFile(name));
    } catch (...) {
        port_.errors.errorReport(kFileLoadFailed, "in loadReadChanInfoFile()");
    }
}

void ReadChannel::refreshFieldValues() {
    const std::vector<std::int32_t>& addresses = readChanInfo_->readBackAddresses();
    if (addresses.empty()) return;
    std::vector<std::int32_t> values(addresses.size());
    readChanMultRegQ(static_cast<std::int32_t>(addresses.size()), addresses.data(), values.data());
    readChanInfo_->refreshFieldValues(values);
}

void ReadChannel::allocReadChanRegs() {
    const ReadChanInfoXmlReader none;
    const ReadChanInfoXmlReader& info = readChanInfo_ ? *readChanInfo_ : none;
    const CDspCore::Hold held = port_.dsp.hold();
    auto load = [this](const Command& alloc, const Command& free, std::size_t which, const auto& settings) {
        port_.run(alloc, valuesOf(which, settings.size()), wordsOf(settings));
        (*listOwners_)[{&free, which}] = session_;
    };
    const auto& quality = info.channelQualityRegisters();
    port_.run(allocChanQualRegs, valuesOf(quality.size()), wordsOf(quality));
    (*listOwners_)[{&freeChanQualRegs, 0}] = session_;
    for (std::size_t end = 0; end < ReadChanInfoXmlReader::kSequenceEnds; ++end)
        load(allocSeqRegs, freeSeqRegs, end, info.sequenceRegs(end));
    for (std::size_t operation = 0; operation < ReadChanInfoXmlReader::kOperations; ++operation)
        load(allocOperRegs, freeOperRegs, operation, info.operationRegs(operation));
}

void ReadChannel::freeReadChanRegs() {
    const CDspCore::Hold held = port_.dsp.hold();
    for (const Command* free : {&freeChanQualRegs, &freeSeqRegs, &freeOperRegs})
        for (const auto& [list, owner] : *listOwners_)
            if (list.first == free && owner == session_) port_.run(*free, valuesOf(list.second));
}

} // namespace modules::k7167
