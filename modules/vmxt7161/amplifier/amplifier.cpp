#include "modules/vmxt7161/amplifier/amplifier.h"

#include "modules/vmxt7161/statuses.h"
#include "platform/recovery.h"
#include "platform/settings.h"

#include <array>
#include <cstring>
#include <ctime>
#include <utility>
#include <vector>

namespace modules::k7161 {

using platform::Status;

namespace {

constexpr char kStandardDirectory[] = "C:\\Program Files\\Corvane\\K7300\\config\\headamp";

// By kind of block. Of the IC block and the control block the module saves only the name of the file.
constexpr BlockCode kSentAs[] = {kBoardCode, kIcCode, kControlCode, kCalibrationCode};
constexpr BlockCode kSavedAs[] = {kBoardCode, kIcFileCode, kControlFileCode, kCalibrationCode};

bool hasFileName(std::int16_t kind) { return kind == kIcBlock || kind == kControlBlock; }

/// A character a word, up to a terminator.
std::string takeText(CDspExecParam& answer, std::size_t longest) {
    std::string text;
    while (text.size() < longest) {
        const auto character = answer.popReturnValue<char>();
        if (character == '\0') break;
        text += character;
    }
    return text;
}

Status takeStatus(CDspExecParam& answer) { return dspRetCodeToStatus(answer.popReturnValue<std::int16_t>()); }

} // namespace

std::uint32_t timeStamp() { return static_cast<std::uint32_t>(std::time(nullptr)); }

Amplifier::Amplifier(CommandPort& port, Boards& boards, Currents& currents)
    : port_(port), boards_(boards), currents_(currents) {
    updateFilePath();
}

void Amplifier::currStat(bool on) {
    if (on) switchOn();
    currents_.want(on);
    if (!on) currents_.switchTo(false);
}

void Amplifier::switchOn() {
    if (currents_.areReady()) return currents_.switchTo(true);
    fitBlocks();
    currents_.switchTo(true);
    platform::undoingOnFailure([&] { currents_.updateHaStatus(); }, [&] { currents_.switchTo(false); });
}

void Amplifier::withCurrentsOff(Refresh refresh, const std::function<void()>& change) {
    const bool wereOn = currents_.currStat_Q();
    auto work = [&] {
        switchOff(); // they may be off also when this fails
        change();
    };
    auto tellHost = [&] {
        if (refresh == Refresh::always || wereOn) currents_.updateHaStatus();
    };
    platform::followedBy([&] { platform::followedBy(work, [&] { switchBackOn(wereOn); }); }, tellHost);
}

void Amplifier::switchOff() {
    if (currents_.currStat_Q()) currents_.switchTo(false);
}

void Amplifier::switchBackOn(bool wereOn) {
    if (wereOn && currents_.areWanted() && !currents_.areSurelyOn()) currents_.switchTo(true);
}

// Files

void Amplifier::updateFilePath() {
    haInfoDirectory_ = platform::directorySetting("HampConfigDir", kStandardDirectory, kLongestDirectory);
    icFile_.reset();
}

void Amplifier::haInfoFilePath(const char* directory) {
    port_.errors.require(strnlen(directory, kLongestDirectory + 1) <= kLongestDirectory);
    haInfoDirectory_ = directory;
}

std::vector<HaInfoFile> Amplifier::read(std::int16_t kind, const std::string& fileName) {
    port_.errors.require(!boards_.isUHA(), kInvalidParameterAt);
    port_.errors.require(kind == kAllBlocks || convXMLFileName(fileName), "haInfo");
    const HaInfoXmlReader reader(haInfoDirectory_);
    try {
        return kind == kAllBlocks ? reader.readChain(fileName) : std::vector{reader.readHaInfo(kind, fileName)};
    } catch (const platform::xml::Error&) {
        port_.errors.errorReport(kInvalidData, kInvalidDataAt);
    }
}

void Amplifier::haInfo(std::int16_t kind, const char* fileName) {
    const std::vector<HaInfoFile> files = read(kind, fileName);
    withCurrentsOff(Refresh::always, [&] {
        for (const HaInfoFile& file : files)
            send(file);
    });
}

// The blocks in the module

void Amplifier::send(const HaInfoFile& file) {
    if (hasFileName(file.infoKind)) sendFileName(kSavedAs[file.infoKind - kBoardBlock], file.stem);
    sendBlock(kSentAs[file.infoKind - kBoardBlock], file.words);
    if (file.infoKind == kIcBlock) icFile_ = file;
}

/// A name that leaves room has its own terminator before the one that all have.
void Amplifier::sendFileName(BlockCode code, const std::string& stem) {
    std::vector<std::uint32_t> words;
    for (char character : stem)
        words.push_back(toDspWord(static_cast<signed char>(character)));
    words.insert(words.end(), stem.size() < DefinitionName::kLongest ? 2 : 1, 0);
    port_.run(command::setHaInfo, valuesOf(code), words);
}

void Amplifier::sendBlock(BlockCode code, std::span<const std::uint32_t> words) {
    constexpr std::uint32_t dataType = 1, dataVersion = 1;
    std::vector<std::uint32_t> message{dataType, dataVersion, timeStamp()};
    message.insert(message.end(), words.begin(), words.end());
    port_.run(command::setHaInfo, valuesOf(code), message);
}

/// No current goes back into an amplifier that its definition may not fit.
void Amplifier::refit(Pause pause) {
    const bool wereOn = currents_.currStat_Q();
    auto work = [&] {
        if (pause == Pause::always) switchOff();
        fitBlocks();
        switchBackOn(wereOn);
    };
    platform::followedBy(work, [&] { currents_.updateHaStatus(); });
}

/// Leaves the currents off when it has sent a block. Its callers refresh the status.
void Amplifier::fitBlocks() {
    platform::ignoreErrors([this] { boards_.loadProdInfo(Boards::kAmplifierBoard); });
    enum { ic, control, uha = 4 };
    std::array<Status, 5> statuses;
    CDspExecParam answer = port_.run(command::checkHaInfo);
    for (Status& status : statuses)
        status = takeStatus(answer);
    if (boards_.isUHA()) return port_.errors.check(statuses[uha], kPlace);

    // The control block has its turn also when the IC block fails, and then the later failure counts.
    Status failure = 0;
    for (const auto& [kind, status] :
         {std::pair(kIcBlock, statuses[ic]), std::pair(kControlBlock, statuses[control])}) {
        try {
            if (status != 0) reload(kind);
        } catch (const platform::Failure& failed) {
            failure = failed.status;
        }
    }
    if (failure != 0) throw SettledFailure{failure};
}

void Amplifier::reload(BlockKind kind) {
    const std::string stem = haInfoFileName_Q(kind);
    if (stem.empty()) port_.errors.errorReport(kInvalidData, kInvalidDataAt);
    const HaInfoFile file = read(kind, stem).front();
    switchOff();
    send(file);
}

void Amplifier::saveHaInfo(std::int16_t kind) {
    port_.errors.require(kBoardBlock <= kind && kind <= kAllBlocks, kInvalidParameterAt);
    const std::uint32_t time = timeStamp();
    if (kind == kAllBlocks) port_.errors.require(haInfoStat_Q(kAllBlocks) == 0, kInvalidParameterAt);
    for (BlockCode code : kind == kAllBlocks ? std::span<const BlockCode>(kSavedAs)
                                             : std::span<const BlockCode>(kSavedAs).subspan(kind - kBoardBlock, 1))
        port_.run(command::saveHaInfo, valuesOf(code, time));
}

Status Amplifier::haInfoStat_Q(std::int16_t kind) {
    return dspRetCodeToStatus(port_.read<std::int16_t>(command::haInfoStat_Q, valuesOf(kind)));
}

std::string Amplifier::haInfoFileName_Q(std::int16_t kind) {
    port_.errors.require(hasFileName(kind), kInvalidParameterAt);
    CDspExecParam answer = port_.run(command::qryHaInfo, valuesOf(kSavedAs[kind - kBoardBlock]));
    return takeText(answer, DefinitionName::kLongest);
}

/// The texts don't travel with the block, so they come from the file that the module names.
IcTexts Amplifier::headAmpIcName_Q() {
    if (boards_.isUHA()) return {"UHA", ""};
    if (haInfoStat_Q(kIcBlock) != 0) platform::ignoreErrors([this] { refit(Pause::toSend); });
    if (haInfoStat_Q(kIcBlock) != 0) return {};
    const std::string stem = haInfoFileName_Q(kIcBlock);
    try {
        if (!icFile_ || icFile_->stem != stem) icFile_ = HaInfoXmlReader(haInfoDirectory_).readHaInfo(kIcBlock, stem);
    } catch (const platform::xml::Error&) {
        return {};
    }
    return icFile_->texts;
}

// The amplifier itself

/// The module finds a register through the definition.
void Amplifier::prepareRegister(std::int16_t number, std::int16_t upperBit, std::int16_t lowerBit) {
    port_.checkRange(command::haReg_Q, valuesOf(number, upperBit, lowerBit));
    port_.errors.require(lowerBit <= upperBit);
    if (haInfoStat_Q(kAllBlocks) != 0) refit(Pause::toSend);
}

void Amplifier::haReg(std::int16_t number, std::int16_t upperBit, std::int16_t lowerBit, std::int32_t value) {
    prepareRegister(number, upperBit, lowerBit);
    // The module may have written it although its answer was lost.
    platform::followedBy([&] { port_.run(command::haReg, valuesOf(number, upperBit, lowerBit, value)); },
                         [&] { currents_.updateHaStatus(); });
}

std::int32_t Amplifier::haReg_Q(std::int16_t number, std::int16_t upperBit, std::int16_t lowerBit) {
    prepareRegister(number, upperBit, lowerBit);
    return port_.read<std::int32_t>(command::haReg_Q, valuesOf(number, upperBit, lowerBit));
}

bool Amplifier::haIoStat_Q(std::int16_t line) {
    return port_.read<std::int16_t>(command::haIoStat_Q, valuesOf(line)) != 0;
}

std::string Amplifier::haIoSignalName_Q(std::int16_t line) {
    CDspExecParam answer = port_.run(command::haIoSignalName_Q, valuesOf(line));
    return takeText(answer, kLongestSignalName);
}

void Amplifier::haChannelRange_Q(std::int16_t* minimum, std::int16_t* maximum) {
    CDspExecParam answer = port_.run(command::haChannelRange_Q);
    give(CommandPort::takeValues(answer, command::haChannel), minimum, maximum);
}

Status Amplifier::headAmpStatus_Q() { return dspRetCodeToStatus(port_.read<std::int16_t>(command::headAmpStatus_Q)); }

} // namespace modules::k7161
