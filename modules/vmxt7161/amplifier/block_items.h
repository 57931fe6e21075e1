// Single items of the board block and the calibration block that a K7161 holds. A change reads the block from the
// module, replaces the item and sends the block again; nothing of it is kept here.
#pragma once

#include "modules/common/dsp/command_port.h"
#include "modules/vmxt7161/amplifier/amplifier.h"
#include "modules/vmxt7161/definition/blocks.h"

#include <array>
#include <cstdint>

namespace modules::k7161 {

class BlockItems {
public:
    BlockItems(CommandPort& port, Amplifier& amplifier) : port_(port), amplifier_(amplifier) {}

    void haBoardInfo(std::int16_t boardType, std::int16_t activeChannel, std::int16_t dummyChannel, const char* ioName,
                     bool ioWrite, bool ioState, const char* out0Name, bool out0State, const char* out1Name,
                     bool out1State, std::int16_t dcrMethod);
    /// `dcrMethod` may be null.
    void haBoardInfo_Q(std::int16_t* boardType, std::int16_t* activeChannel, std::int16_t* dummyChannel, char* ioName,
                       std::uint16_t* ioWrite, std::uint16_t* ioState, char* out0Name, std::uint16_t* out0State,
                       char* out1Name, std::uint16_t* out1State, std::int16_t* dcrMethod);

    /// The line of the write current, or that of a mode of the sense stimulus.
    struct Line {
        bool isSense = false;
        std::int16_t mode = 0;
    };
    /// An array that the count leaves empty may be null.
    void haCalInfoLine(Line line, double resistance, std::int16_t count, const std::int32_t* crossings,
                       const double* gains, const double* offsets, double minimum, double maximum);
    void haCalInfoLine_Q(Line line, double* resistance, std::int16_t* count, std::int32_t* crossings, double* gains,
                         double* offsets, double* minimum, double* maximum);

    void haCalInfoGain(std::int16_t rows, std::int16_t columns, const double* impedances, const double* voltageGains,
                       const double* gains);
    void haCalInfoGain_Q(std::int16_t* rows, std::int16_t* columns, double* impedances, double* voltageGains,
                         double* gains);
    void haCalInfoSensDCR(double gain, double offset, double resistance);
    /// Writes its results also when it fails because the block has no such calibration.
    void haCalInfoSensDCR_Q(double* gain, double* offset, double* resistance);

    using UhaConstants = std::array<double, 15>;
    void uhaCstCalInfo(const UhaConstants& constants);
    UhaConstants uhaCstCalInfo_Q();

private:
    template <typename Block>
    Block read(BlockKind kind, BlockCode code);
    haCalInfo_t qryHaCalInfo();
    void setHaCalInfo(const haCalInfo_t& calibration);
    calLine_t haCalInfo_t::*memberOf(Line line);

    CommandPort& port_;
    Amplifier& amplifier_;
};

} // namespace modules::k7161
