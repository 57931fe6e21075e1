// The boards between a K7161 and the head: who they are, the buffer board's way with write data, and whether a head
// cassette is mounted.
#pragma once

#include "modules/common/dsp/command_port.h"
#include "modules/common/rom_block.h"
#include "vmxt7161.h"

#include <array>
#include <cstdint>
#include <optional>

namespace modules::k7161 {

class Boards {
public:
    enum SubModule : std::int16_t { kModuleBoard, kControlUnit, kBufferBoard, kAmplifierBoard, kSubModules };

    explicit Boards(CommandPort& port) : port_(port) {}
    /// Finds out what is connected. A board whose ROM can't be read fails only when somebody asks for it.
    void identify();
    void reset();

    void loadProdInfo(std::int16_t subModule);
    /// The amplifier's board is read each time, since users exchange it.
    const ProductInfo& subModuleInfo_Q(std::int16_t subModule);
    /// An amplifier of this type brings its definition with it.
    bool isUHA() const;

    std::uint16_t bufBdWritDataFflStat_Q() const { return flipFlopState_; }
    void bufBdWritDataPolMode(std::int16_t mode);
    void bufBdDcMon_Q(std::uint16_t channel, std::int32_t* adcCount, double* volts);

    void setHeadCassStatQueryHandler(vmxt7161_HeadCassetteHandler handler, void* userData);
    void cassCheckStat(std::uint16_t flag) { cassCheckFlag_ = flag; }
    std::uint16_t cassCheckStat_Q() const { return cassCheckFlag_; }
    /// Without the check a cassette counts as mounted. The host's handler knows better than the module.
    std::uint16_t headCassStat_Q();

private:
    CommandPort& port_;
    std::array<std::optional<ProductInfo>, kSubModules> products_;
    std::uint16_t flipFlopState_ = 0; // not 0: write data pass a flip-flop, whose polarity can be chosen

    vmxt7161_HeadCassetteHandler headCassStatQueryHandler_ = nullptr;
    void* headCassStatQueryUserData_ = nullptr;
    std::uint16_t cassCheckFlag_ = 0;
};

} // namespace modules::k7161
