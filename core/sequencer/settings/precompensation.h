// Write precompensation shifts a transition by one of three delays, the orders, according to the bits around it.
// A window is the four bits before a transition (bits 7 to 4, the newest last) and the four after it (bits 3 to 0);
// each of the 256 belongs to one order or to none. Users name many windows at once by a pair of identifiers.
#pragma once

#include "core/sequencer/patterns/data_patterns.h"

#include <array>
#include <cstdint>

namespace core {

class TKR7300CORE_API Precompensation {
public:
    Precompensation(SequencerContext& context, DataPatterns& patterns) : context_(context), patterns_(patterns) {}

    void init();

    void precompDelay(std::int16_t order, double seconds);
    double precompDelayQ(std::int16_t order) const;
    /// An identifier names the 0 to 3 bits next to the transition: 0 none, 1 and 2 "0" and "1", 3 to 6 "00" to "11",
    /// 7 to 14 "000" to "111". Order 0 is none.
    void precompPattern(std::int16_t preceding, std::int16_t following, std::int16_t order);
    /// Fails when the windows of the pair belong to several orders.
    std::int16_t precompPatternQ(std::int16_t preceding, std::int16_t following) const;
    void precompState(std::int16_t slot, std::uint16_t on);
    bool precompStateQ(std::int16_t slot) const { return patterns_.slot(slot).qryPrecompState(); }
    void clearPrecomp();

private:
    using OrderOfWindow = std::array<std::int16_t, 256>;

    void change(const OrderOfWindow& orders);
    void updatePrecPat(const OrderOfWindow& orders);

    SequencerContext& context_;
    DataPatterns& patterns_;
    OrderOfWindow orders_{}; // as the data generator has them
};

} // namespace core
