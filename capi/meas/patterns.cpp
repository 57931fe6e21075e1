#include "capi/meas/patterns.h"

#include "core/errors/recovery.h"

#include <algorithm>

namespace capi {
namespace {

constexpr Range kFormats{core::kHexadecimalText, core::kBinaryText};
constexpr Range kUserPatternBits{1, 130048};
/// What the data generator's memory holds, which is a little more than a user may load.
constexpr std::size_t kLongestPattern = 131072;
constexpr std::int16_t kKeepPeriod = -1;

bool isUsersPattern(std::int16_t number) {
    return Range{pattern::kHighFrequency, pattern::kRepetitive4}.holds(number) ||
           Range{pattern::kUser, pattern::kLastUser}.holds(number);
}

} // namespace

std::string patternBits(Core& core, std::int16_t number) {
    if (number == pattern::kSelected) number = answer(core, &Core::selectPatternQ);
    std::string text(kLongestPattern, '\0');
    std::int32_t bits = 0;
    core.patternDataQ(number, core::kBinaryText, &bits, text.data());
    text.resize(bits);
    return text;
}

std::int32_t patternCycleLength(Core& core, std::int16_t number) {
    const std::string bits = patternBits(core, number);
    const bool endsReversed = std::ranges::count(bits, '1') % 2 != 0;
    return static_cast<std::int32_t>(bits.size()) * (endsReversed ? 2 : 1);
}

double patternFrequency(Core& core, std::int16_t selector, double bitRate) {
    if (selector < pattern::kSelected || selector > kNarrowBandPattern) return -1;
    if (selector == kNarrowBandPattern) selector = pattern::kSelected;
    const std::int32_t length = patternCycleLength(core, selector);
    return length > 0 ? bitRate / length : 0; // without a data generator a pattern has no bits
}

bool isValidWritePattern(std::int16_t number) {
    return number == pattern::kSelected || isUsersPattern(number) ||
           Range{pattern::kErase, pattern::kEraseOfType0 + core::kAcEraseType}.holds(number);
}

OptionalPatterns::OptionalPatterns(Core& core) : core_(core) {
    using enum OptPatternKind;
    try {
        for (OptPatternKind kind :
             {period1, period3, period15, tripleTrackAdjacent, snrTripleTrackAdjacent, snrTripleTrackNsAdjacent,
              absolutePolarity, stability, rollOff, shnr, burst, stabilityAbs, positionControlMark})
            create(kind);
    } catch (...) {
        clear();
        throw;
    }
}

void OptionalPatterns::create(OptPatternKind kind) {
    const std::int16_t number = numbers_[static_cast<std::size_t>(kind)] = answer(core_, &Core::createOptDataPattern);
    switch (kind) {
        using enum OptPatternKind;
    case period1:
    case burst:
        return core_.optRepetitivePattern(number, 1);
    case period3:
        return core_.optRepetitivePattern(number, 3);
    case period15:
        return core_.optRepetitivePattern(number, 15);
    case rollOff:
        return core_.rollOffPattern(number);
    case absolutePolarity:
        return updateAbsolutePolarityDefaultPattern(true);
    case tripleTrackAdjacent:
    case snrTripleTrackAdjacent:
    case snrTripleTrackNsAdjacent:
        return select(kind, pattern::kErase);
    case stability:
    case stabilityAbs:
    case shnr:
        return select(kind, pattern::kSelected);
    case positionControlMark:
        return select(kind, pattern::kHighFrequency);
    }
}

void OptionalPatterns::clear() noexcept {
    for (std::int16_t number : numbers_)
        if (number != 0) core::ignoreErrors([&] { core_.clearOptDataPattern(number); });
}

void OptionalPatterns::select(OptPatternKind kind, std::int16_t source) {
    core_.optSelectPattern((*this)[kind], source);
}

std::int16_t OptionalPatterns::selected(OptPatternKind kind) const {
    return answer(core_, &Core::optSelectPatternQ, (*this)[kind]);
}

void OptionalPatterns::positionControlMarkPattern(std::int16_t source) {
    kMeasSource.require(isUsersPattern(source));
    select(OptPatternKind::positionControlMark, source);
}

void OptionalPatterns::load(OptPatternKind kind, std::int16_t format, std::int32_t bits, const char* text) {
    requireWithin(kFormats, format, "dataForm");
    requireWithin(kUserPatternBits, bits, "bitLength");
    core_.optUserPattern((*this)[kind], format, bits, text, kKeepPeriod);
}

void OptionalPatterns::burstPattern(std::int16_t format, std::int32_t bits, const char* text) {
    load(OptPatternKind::burst, format, bits, text);
}

void OptionalPatterns::absolutePolarityPatternMode(std::int16_t mode) {
    kMeasSource.require(mode == 0 || mode == 1);
    if (usersPolarityPattern_ && mode == 0) isolatedPulseLength_ = -1;
    usersPolarityPattern_ = mode == 1;
    updateAbsolutePolarityDefaultPattern(false);
}

void OptionalPatterns::absolutePolarityPattern(std::int16_t format, std::int32_t bits, const char* text) {
    load(OptPatternKind::absolutePolarity, format, bits, text);
    if (!usersPolarityPattern_) return updateAbsolutePolarityDefaultPattern(true);

    const std::int16_t number = (*this)[OptPatternKind::absolutePolarity];
    std::int16_t shortest = 0, longest = 0;
    core_.repPerRangeQ(&shortest, &longest);
    const auto period = std::clamp<std::int32_t>(patternCycleLength(core_, number) / 2, shortest, longest);
    core_.optUserPatternRepPer(number, static_cast<std::int16_t>(period));
}

void OptionalPatterns::absolutePolarityPatternQ(std::int16_t format, std::int32_t* bits, char* text) {
    requireWithin(kFormats, format, "dataForm");
    updateAbsolutePolarityDefaultPattern(false);
    std::int16_t period = 0;
    core_.optUserPatternQ((*this)[OptPatternKind::absolutePolarity], format, bits, text, &period);
}

// A single transition, and half a cycle later three in a row, as far as the cycle has room for them.
void OptionalPatterns::updateAbsolutePolarityDefaultPattern(bool force) {
    if (usersPolarityPattern_) return;
    const std::int16_t length = answer(core_, &Core::isolatedPulsePatternQ);
    if (length == isolatedPulseLength_ && !force) return;

    isolatedPulseLength_ = -1;
    std::string text(2 * length, '0');
    for (int position : {0, length - 1, +length, length + 1})
        if (0 <= position && position < 2 * length) text[position] = '1';
    core_.optUserPattern((*this)[OptPatternKind::absolutePolarity], core::kBinaryText, 2 * length, text.c_str(),
                         length);
    isolatedPulseLength_ = length;
}

} // namespace capi
