// The four data segments: what the module writes, and what it expects to read. They live in the module alone. Bits
// stand eight a byte, the first one highest.
#pragma once

#include "modules/common/dsp/command_port.h"

#include <cstdint>

namespace modules::k7167 {

class DataSegments {
public:
    explicit DataSegments(CommandPort& port) : port_(port) {}

    void segPranQ(std::int16_t segment, std::int32_t* coefficient, std::int32_t* initialValue);
    std::int16_t segBloc(std::int32_t bits, const std::uint8_t* data);
    void segBlocQ(std::int16_t segment, std::int32_t* bits, std::uint8_t* data);
    std::int16_t segTypeQ(std::int16_t segment);
    void segDataBitQ(std::int16_t segment, std::int32_t* bits, std::uint8_t* data);

    /// Reports an empty segment as `member`.
    void requireDefined(std::int16_t segment, const char* member);
    void clearAll();

private:
    enum Type : std::int16_t { kEmpty = 0, kPseudoRandom = 1, kBlock = 2 };
    void requireType(std::int16_t segment, Type wanted, const char* member);

    CommandPort& port_;
};

} // namespace modules::k7167
