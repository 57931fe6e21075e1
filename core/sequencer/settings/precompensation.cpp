#include "core/sequencer/settings/precompensation.h"

#include "core/errors/recovery.h"

#include <bit>
#include <vector>

namespace core {
namespace {

constexpr const ErrorSource& kSource = kSequencerSource;

constexpr Range kDelays{-1.9e-9, 1.9e-9};
constexpr Range kIdentifiers{0, 14};
constexpr std::int16_t kNoOrder = 0, kLastOrder = 3;
constexpr int kBitsEachSide = 4;

/// An identifier plus 1 is its bits behind a leading 1.
struct Bits {
    explicit Bits(std::int16_t identifier) {
        kSource.require(kIdentifiers.holds(identifier));
        const unsigned marked = identifier + 1;
        length = std::bit_width(marked) - 1;
        value = marked - std::bit_floor(marked);
    }

    unsigned length;
    unsigned value;
};

std::vector<unsigned> windowsOf(std::int16_t precedingIdentifier, std::int16_t followingIdentifier) {
    const Bits preceding(precedingIdentifier), following(followingIdentifier);
    const unsigned freeBelow = kBitsEachSide - following.length;
    const unsigned fixed = (preceding.value << following.length | following.value) << freeBelow;
    const unsigned mask = ((1U << (preceding.length + following.length)) - 1) << freeBelow;

    std::vector<unsigned> windows;
    for (unsigned window = 0; window < 1U << 2 * kBitsEachSide; ++window)
        if ((window & mask) == fixed) windows.push_back(window);
    return windows;
}

std::int16_t checkedOrder(std::int16_t order) {
    kSource.require(kNoOrder < order && order <= kLastOrder);
    return order;
}

} // namespace

void Precompensation::init() {
    for (const Parameter& delay : context_.precompDelays)
        context_.setLimits(delay.qryType(), kDelays);
    context_.precompDelays[kNoOrder].setValue(0.0);
}

void Precompensation::precompDelay(std::int16_t order, double seconds) {
    kSource.require(kDelays.holds(seconds));
    context_.set(context_.precompDelays[checkedOrder(order)], seconds);
}

double Precompensation::precompDelayQ(std::int16_t order) const {
    return context_.precompDelays[checkedOrder(order)].qryValue();
}

void Precompensation::precompPattern(std::int16_t preceding, std::int16_t following, std::int16_t order) {
    kSource.require(kNoOrder <= order && order <= kLastOrder);
    OrderOfWindow orders = orders_;
    for (const unsigned window : windowsOf(preceding, following))
        orders[window] = order;
    context_.abort();
    change(orders);
}

std::int16_t Precompensation::precompPatternQ(std::int16_t preceding, std::int16_t following) const {
    const std::vector<unsigned> windows = windowsOf(preceding, following);
    const std::int16_t order = orders_[windows.front()];
    for (const unsigned window : windows)
        if (orders_[window] != order) kSource.raise(tkr7300_ERROR_CONFLICT_PREC_PATTERN);
    return order;
}

void Precompensation::precompState(std::int16_t slot, std::uint16_t on) {
    CTestDataPattern& pattern = patterns_.slot(slot);
    context_.abort();
    pattern.setPrecompState(on != 0);
}

void Precompensation::clearPrecomp() {
    for (std::int16_t order = 1; order <= kLastOrder; ++order)
        precompDelay(order, 0.0);
    for (const std::int16_t slot : DataPatterns::kFixedSlots)
        precompState(slot, 0);
    change({});
}

void Precompensation::change(const OrderOfWindow& orders) {
    // The generator may take one order and refuse the next.
    undoingOnFailure([&] { updatePrecPat(orders); }, [&] { updatePrecPat(orders_); });
    orders_ = orders;
}

void Precompensation::updatePrecPat(const OrderOfWindow& orders) {
    for (std::int16_t order = 1; order <= kLastOrder; ++order) {
        OrderOfWindow windows{};
        std::int16_t count = 0;
        for (std::size_t window = 0; window < orders.size(); ++window)
            if (orders[window] == order) windows[count++] = static_cast<std::int16_t>(window);
        context_.system.setPrec(order, count, windows.data());
    }
}

} // namespace core
