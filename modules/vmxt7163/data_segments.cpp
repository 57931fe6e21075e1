// Data segments that are more than a few numbers: blocks of bits, and the bits that a segment puts on the channel.
#include "modules/common/bits.h"
#include "modules/vmxt7163/module.h"
#include "modules/vmxt7163/statuses.h"

#include <algorithm>
#include <functional>

namespace modules::k7163 {

namespace {

constexpr Packing kCallersBytes{8, FirstBit::highest};
constexpr Packing kModulesWords{32, FirstBit::lowest};

constexpr std::size_t bytesFor(std::int32_t bits) { return static_cast<std::size_t>(bits + 7) / 8; }

/// The next `bits` of an answer, whose last word is filled up.
std::vector<std::uint32_t> takeBits(CDspExecParam& list, std::int32_t bits) {
    std::vector<std::uint32_t> words(static_cast<std::size_t>(bits + 31) / 32);
    for (std::uint32_t& word : words)
        word = list.popReturnValue<std::uint32_t>();
    return words;
}

} // namespace

std::int16_t CVmxt7163::defineSegment(const Command& kind, Values values, CommandPort::Words words) {
    const auto number = port_.run(kind, values, words).popReturnValue<std::int16_t>();
    if (number < 1 || number > kDataSegments) errorReport(kHardwareError, kind.failure);
    return number;
}

CDspExecParam CVmxt7163::askSegment(const Command& kind, std::int16_t dataSegment) {
    const std::uint32_t words[] = {toDspWord(dataSegment), toDspWord(kind.number.operation)};
    return port_.ask(kind, words);
}

Values CVmxt7163::seg_Q(const Command& kind, std::int16_t dataSegment) {
    CDspExecParam list = askSegment(kind, dataSegment);
    return CommandPort::takeValues(list, kind);
}

std::int16_t CVmxt7163::seg_bloc(std::int32_t bits, const std::uint8_t* packedBits) {
    port_.checkRange(segBloc, {1.0 * bits});
    const std::span bytes(packedBits, bytesFor(bits));
    return defineSegment(segBloc, {1.0 * bits}, regroupBits<std::uint32_t>(bytes, kCallersBytes, kModulesWords, bits));
}

void CVmxt7163::seg_bloc_Q(std::int16_t dataSegment, std::int32_t* bits, std::uint8_t* packedBits) {
    *bits = 0;
    CDspExecParam list = askSegment(segBloc, dataSegment);
    const auto count = takeCount(list, kMostPatternBits, segBloc);
    const std::vector<std::uint32_t> words = takeBits(list, count);
    std::ranges::copy(regroupBits<std::uint8_t>(std::span(words), kModulesWords, kCallersBytes, count), packedBits);
    *bits = count;
}

/// The module gives the levels on the channel, one more than there are bits: a bit is 1 where the level changes.
void CVmxt7163::seg_chan_bit_data_Q(std::int16_t dataSegment, std::int32_t* bits, std::uint8_t* packedBits) {
    CDspExecParam list = port_.run(segChanBitData_Q, {1.0 * dataSegment});
    const auto count = takeCount(list, kMostPatternBits, segChanBitData_Q);
    const std::vector<std::uint32_t> words = takeBits(list, count + 1);
    std::vector<std::uint8_t> levels = regroupBits<std::uint8_t>(std::span(words), kModulesWords, {1}, count + 1);
    std::vector<std::uint8_t> changes(count);
    std::transform(levels.begin() + 1, levels.end(), levels.begin(), changes.begin(), std::bit_xor());
    std::ranges::copy(regroupBits<std::uint8_t>(std::span<const std::uint8_t>(changes), {1}, kCallersBytes),
                      packedBits);
    *bits = count;
}

} // namespace modules::k7163
