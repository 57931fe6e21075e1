// The head amplifier behind a K7161. The module runs it from the four blocks of a definition; this part loads them from
// their files, keeps them in line with the amplifier that is installed, and reaches its registers and lines. No
// amplifier is changed while its currents are on.
#pragma once

#include "modules/common/dsp/command_port.h"
#include "modules/vmxt7161/amplifier/boards.h"
#include "modules/vmxt7161/amplifier/currents.h"
#include "modules/vmxt7161/definition/reader.h"

#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <vector>

namespace modules::k7161 {

/// The stamp of a block that is sent or saved: seconds since 1970.
std::uint32_t timeStamp();

class Amplifier {
public:
    static constexpr std::size_t kLongestDirectory = 511;
    static constexpr std::size_t kLongestSignalName = 16;

    /// When Currents::updateHaStatus() follows a change.
    enum class Refresh { always, withCurrentsOn };

    Amplifier(CommandPort& port, Boards& boards, Currents& currents);

    void currStat(bool on);
    /// Before the currents go on, the definition is checked against the amplifier. A failure leaves them off.
    void switchOn();
    /// Runs `change` with the currents off, and leaves them as they were on every path.
    void withCurrentsOff(Refresh refresh, const std::function<void()>& change);

    // Files
    /// Takes the directory from the settings again, and forgets what was read.
    void updateFilePath();
    void haInfoFilePath(const char* directory);
    const std::string& haInfoFilePath_Q() const { return haInfoDirectory_; }
    /// One block, or with kAllBlocks the board's file and all that it leads to. A wrong file sends nothing.
    void haInfo(std::int16_t kind, const char* fileName);

    // The blocks in the module
    void sendBlock(BlockCode code, std::span<const std::uint32_t> words);
    /// Loads the blocks that don't fit the installed amplifier again, from the files that the module names. When that
    /// fails, the currents stay off.
    void updateHaInfo() { refit(Pause::always); }
    void saveHaInfo(std::int16_t kind);
    platform::Status haInfoStat_Q(std::int16_t kind);
    std::string haInfoFileName_Q(std::int16_t kind);
    /// Empty where they can't be found out.
    IcTexts headAmpIcName_Q();

    // The amplifier itself
    void haReg(std::int16_t number, std::int16_t upperBit, std::int16_t lowerBit, std::int32_t value);
    std::int32_t haReg_Q(std::int16_t number, std::int16_t upperBit, std::int16_t lowerBit);
    bool haIoStat_Q(std::int16_t line);
    std::string haIoSignalName_Q(std::int16_t line);
    void haChannelRange_Q(std::int16_t* minimum, std::int16_t* maximum);
    platform::Status headAmpStatus_Q();

private:
    /// When a check of the definition switches the currents off.
    enum class Pause { always, toSend };

    void switchOff();
    void switchBackOn(bool wereOn);
    std::vector<HaInfoFile> read(std::int16_t kind, const std::string& fileName);
    void send(const HaInfoFile& file);
    void sendFileName(BlockCode code, const std::string& stem);
    void refit(Pause pause);
    void fitBlocks();
    void reload(BlockKind kind);
    void prepareRegister(std::int16_t number, std::int16_t upperBit, std::int16_t lowerBit);

    CommandPort& port_;
    Boards& boards_;
    Currents& currents_;
    std::string haInfoDirectory_;
    std::optional<HaInfoFile> icFile_; // the one that this session has sent or read last
};

} // namespace modules::k7161
