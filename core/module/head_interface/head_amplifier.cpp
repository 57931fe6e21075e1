// Head interface: what the head amplifier and its buffer board say of themselves, and their settings.
#include "core/module/head_interface.h"

#include "core/module/two_families.h"
#include "platform/settings.h"
#include "platform/text.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <string>
#include <string_view>

namespace core {

namespace {

constexpr auto& older = ssifFunctionSlots;
constexpr auto& newer = ssifK7161BFunctionSlots;

constexpr std::size_t kTextSize = 256;
constexpr std::size_t kLongestPath = 511;
constexpr char kDefinitionDirectory[] = "C:\\Program Files\\Corvane\\K7300\\config\\headamp";
constexpr std::int16_t kAllDefinitionBlocks = 5;

double decibels(double gain) { return gain > 0.0 ? 20.0 * std::log10(gain) : 0.0; }
/// One that inverts has a negative gain.
double decibelsOfAmplifier(double gain) { return decibels(std::abs(gain)); }

/// Of the newer driver's product information.
struct BoardTexts {
    char serialNumber[kTextSize] = "";
    char name[kTextSize] = "";
};

BoardTexts boardTexts(const ModuleDriver& driver, SubModuleType board, ModuleDriver::Where where = {}) {
    BoardTexts texts;
    char other[3][kTextSize];
    driver.call(newer.subModuleInfo_Q, where)(static_cast<std::int16_t>(board), other[0], texts.serialNumber, other[1],
                                              texts.name, other[2]);
    return texts;
}

/// The description of one of the two boards, in the caller's variables. What a driver doesn't tell is as for a plain
/// cable.
struct BoardInfo {
    char* name;
    ModuleSignalLevelType& level;
    ModulePolarityType& polarity;
    std::uint16_t* flipFlop;
    double* gain;
    double* impedance;

    void read(const ModuleDriver& driver, SubModuleType board,
              std::source_location at = std::source_location::current()) {
        name[0] = '\0';
        level = ModuleSignalLevelType{1};
        polarity = ModulePolarityType{1};
        *flipFlop = 0;
        *gain = 0.0;
        *impedance = 50.0;
        if (driver.isOlder()) {
            std::int16_t levelWord = 0, polarityWord = 0;
            const auto& query = board == SubModuleType::headAmp ? older.headAmpInfo_Q : older.headAmpBufferInfo_Q;
            driver.call(query, {"", at})(name, &levelWord, &polarityWord, flipFlop, gain, impedance);
            level = ModuleSignalLevelType{levelWord == 1 ? 0 : 1};
            polarity = corePolarity(polarityWord);
            *gain = decibelsOfAmplifier(*gain);
        } else {
            platform::copyText(name, kTextSize, boardTexts(driver, board, {"subModuleInfo_Q", at}).name);
        }
    }
};

} // namespace

void CSsIfModule::qrySsIfHeadAmpInfo(char* name, ModuleSignalLevelType& level, ModulePolarityType& polarity,
                                     std::uint16_t* flipFlop, double* gain, double* impedance) const {
    BoardInfo{name, level, polarity, flipFlop, gain, impedance}.read(driver_, SubModuleType::headAmp);
    if (driver_.isOlder()) return;
    driver_.call(newer.bufBdWritDataFflStat_Q, "bufBdWritDataFflStat_Q")(flipFlop);
    driver_.call(newer.inpImp_Q, "inpImp_Q")(impedance);
    *gain = decibelsOfAmplifier(driver_.query(newer.readGain_Q, 0.0, "readGain_Q")());
}

void CSsIfModule::qrySsIfHeadAmpBufferInfo(char* name, ModuleSignalLevelType& level, ModulePolarityType& polarity,
                                           std::uint16_t* flipFlop, double* gain, double* impedance) const {
    BoardInfo{name, level, polarity, flipFlop, gain, impedance}.read(driver_, SubModuleType::headAmpBuffer);
}

void CSsIfModule::qrySsIfHeadAmpSerialNumber(char* serialNumber) const {
    serialNumber[0] = '\0';
    if (driver_.isOlder())
        driver_.call(older.headAmpSerialNumber_Q)(serialNumber);
    else
        platform::copyText(serialNumber, kTextSize, boardTexts(driver_, SubModuleType::headAmp).serialNumber);
}

void CSsIfModule::qrySsIfHeadAmpBufferSerialNumber(char* serialNumber) const {
    serialNumber[0] = '\0';
    if (driver_.isOlder())
        driver_.call(older.headAmpBufferSerialNumber_Q)(serialNumber);
    else
        platform::copyText(serialNumber, kTextSize, boardTexts(driver_, SubModuleType::headAmpBuffer).serialNumber);
}

void CSsIfModule::qrySsIfHeadAmpIcName(char* name, char* description) const {
    name[0] = description[0] = '\0';
    driver_.call(BOTH(headAmpIcName_Q))(name, description);
}

std::int32_t CSsIfModule::qrySsIfHeadampStatus() const {
    return driver_.convStatus(driver_.query(BOTH(headAmpStatus_Q))());
}
void CSsIfModule::qrySsIfHeadAmpFaultStat(std::uint16_t* faults) const {
    driver_.call(NEWER_ONLY(headAmpFaultStat_Q))(faults);
}
void CSsIfModule::updateSsIfHeadAmp() { driver_.call(driver_.choose(older.headAmpUpdate, newer.updateHaInfo))(); }

void CSsIfModule::setSsIfHeadAmpInfoFile(const char* file) {
    if (!driver_.present()) return;
    if (driver_.isOlder()) driver_.raise(tkr7300_ERROR_NSUP_FUNC);
    const std::string_view path = file;
    driver_.require(path.size() <= kLongestPath, "file name too long");

    std::size_t separator = path.rfind('\\');
    if (separator == path.npos) separator = path.rfind('/');
    const bool isBare = separator == path.npos;
    const std::string directory = isBare
                                      ? platform::directorySetting("HampConfigDir", kDefinitionDirectory, kLongestPath)
                                      : std::string(path.substr(0, separator));
    const char* name = isBare ? file : file + separator + 1;
    driver_.call(newer.haInfoFilePath, directory.c_str())(directory.c_str());
    driver_.call(newer.haInfo, name)(kAllDefinitionBlocks, name);
}

void CSsIfModule::setSsIfHeadampProperty(std::int32_t property, std::int32_t value) {
    driver_.call(OLDER_ONLY(headAmpPropertyInt))(property, value);
}
void CSsIfModule::setSsIfHeadampProperty(std::int32_t property, double value) {
    driver_.call(OLDER_ONLY(headAmpPropertyReal))(property, value);
}
void CSsIfModule::qrySsIfHeadampProperty(std::int32_t property, std::int32_t* value) const {
    *value = 0;
    driver_.call(OLDER_ONLY(headAmpPropertyInt_Q))(property, value);
}
void CSsIfModule::qrySsIfHeadampProperty(std::int32_t property, double* value) const {
    *value = 0.0;
    driver_.call(OLDER_ONLY(headAmpPropertyReal_Q))(property, value);
}

void CSsIfModule::setSsIfHeadAmpReg(std::int16_t reg, std::int16_t upperBit, std::int16_t lowerBit,
                                    std::int32_t value) {
    driver_.call(BOTH(haReg))(reg, upperBit, lowerBit, value);
}
void CSsIfModule::qrySsIfHeadAmpReg(std::int16_t reg, std::int16_t upperBit, std::int16_t lowerBit,
                                    std::int32_t* value) const {
    driver_.call(BOTH(haReg_Q))(reg, upperBit, lowerBit, value);
}

bool CSsIfModule::qrySsIfHeadAmpMultiChannelSupport() const {
    if (!driver_.isOlder()) return true;
    std::int16_t active = 0, dummy = 0;
    return driver_.present() && driver_.tryCall(older.haChannel_Q)(&active, &dummy) == 0;
}

void CSsIfModule::setSsIfHeadAmpChannel(std::int16_t active, std::int16_t dummy) {
    driver_.call(BOTH(haChannel))(active, dummy);
}
void CSsIfModule::qrySsIfHeadAmpChannel(std::int16_t* active, std::int16_t* dummy) const {
    *active = *dummy = 0;
    driver_.call(BOTH(haChannel_Q))(active, dummy);
}
void CSsIfModule::qrySsIfHeadAmpChannelRange(std::int16_t* min, std::int16_t* max) const {
    *min = *max = 0;
    driver_.call(BOTH(haChannelRange_Q))(min, max);
}

void CSsIfModule::qrySsIfCalDataHaGain(std::int16_t* count, double* frequencies, double* gains) const {
    *count = 2;
    frequencies[0] = 1e6;
    frequencies[1] = 1e9;
    gains[0] = gains[1] = 0.0;
}

void CSsIfModule::qrySsIfCalDataOnsGain(std::int16_t* count, double* frequencies, double* gains) const {
    qrySsIfCalDataHaGain(count, frequencies, gains);
    driver_.call(IF_NEWER(calDataOnsGain_Q))(count, frequencies, gains);
    std::transform(gains, gains + *count, gains, decibels);
}

void CSsIfModule::setSsIfUpdateHeadampCallback(UpdateHeadampCallback callback, void* user) {
    driver_.call(BOTH(set_update_headamp_callback))(callback, user);
}
void CSsIfModule::setSsIfHeadCassStatQueryHandler(HeadCassStatQueryHandler handler, void* user) {
    driver_.call(BOTH(setHeadCassStatQueryHandler))(handler, user);
}

} // namespace core
