// The four data segments: what the module writes, and what it expects to read. They live in the module alone. Bits
// stand eight a byte, the first one highest.
#pragma once

#include "modules/common/dsp/command_port.h"

#include <cstdint>
#include <memory>
#include <set>

namespace modules::k7167 {

class DataSegments {
public:
    DataSegments(CommandPort& port, const CVisa& visa) : port_(port), places_(visa.sharedBySessions<Places>()) {}

    void segCle(std::int16_t segment);
    std::int16_t segPran(std::int32_t coefficient, std::int32_t initialValue);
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
    /// What the sessions on one module know of its segments; guarded by the hold.
    struct Places {
        std::set<std::int16_t> free; // cleared, and handed to nobody since
        bool mayHoldStray = false;   // a definition has failed, which the module may have put into one of them
    };

    std::int16_t define(const Command& kind, Values values, CommandPort::Words words = {});
    void requireType(std::int16_t segment, Type wanted, const char* member);

    CommandPort& port_;
    const std::shared_ptr<Places> places_;
};

} // namespace modules::k7167
