#include "modules/vmxt7167/patterns.h"

#include "modules/common/bits.h"
#include "modules/common/dsp_mailbox.h"
#include "modules/vmxt7167/commands.h"
#include "modules/vmxt7167/statuses.h"
#include "platform/recovery.h"

#include <algorithm>

namespace modules::k7167 {

namespace {

constexpr std::uint32_t kPattBitCoun = 0x413002; // bits of the pattern that the module shows
constexpr std::uint32_t kXferBuf = dsp_mailbox::kParameters;
constexpr std::size_t kMostSyncBytes = 16;
constexpr std::int16_t kPlainByteBits = 8; // without a definition

/// A read-back that doesn't fit the byte length leaves no record.
constexpr SettledFailure kMisfit{{driver_status::kOutOfRange}};

} // namespace

ShownPattern showPattern(CommandPort& port, const Command& show, Values values, std::size_t mostBits,
                         const char* readText) {
    const CDspCore::Hold held = port.dsp.hold();
    port.run(show, values);
    return port.errors.reporting(readText ? readText : show.failure, [&] {
        const std::size_t bits = port.dsp.dspPeek(kPattBitCoun);
        if (bits > mostBits) throw platform::Failure{kDataCorrupt};
        ShownPattern shown{bits, std::vector<std::uint32_t>((bits + 31) / 32)};
        port.dsp.dspReadBlock(kXferBuf, shown.words);
        return shown;
    });
}

void Patterns::userSyncPattQ(std::int16_t* position, std::int16_t* bits, std::uint32_t* pattern) {
    const CDspCore::Hold held = port_.dsp.hold();
    const auto where = port_.read<std::int16_t>(userSyncPositionQ);
    const ShownPattern shown = showPattern(port_, showUserSync, {}, 32);
    *position = where;
    *bits = static_cast<std::int16_t>(shown.bits);
    *pattern = shown.words.empty() ? 0 : shown.words.front();
}

/// Asks the module when it is first needed.
std::int16_t Patterns::bitsPerByte() {
    if (!byteLengVal_) {
        const double bits = port_.query(k7167::byteLeng)[0];
        if (!k7167::byteLeng.parameters[0].allows(bits))
            port_.errors.errorReport(kDataCorrupt, k7167::byteLeng.queryFailure);
        byteLengVal_ = static_cast<std::int16_t>(bits);
    }
    return *byteLengVal_;
}

void Patterns::setBitsPerByte(std::int16_t bits) {
    byteLengVal_.reset();
    areInDoubt_ = true;
    port_.run(k7167::byteLeng, valuesOf(bits));
    byteLengVal_ = bits;
}

void Patterns::send(const Command& command, std::span<const std::uint32_t> bytes) {
    const CDspCore::Hold held = port_.dsp.hold();
    const int bits = bitsPerByte();
    const auto words = regroupBits<std::uint32_t>(bytes, {bits}, {32});
    platform::undoingOnFailure([&] { port_.run(command, valuesOf(bytes.size() * bits), words); },
                               [&] { areInDoubt_ = true; });
}

void Patterns::prePatt(std::uint32_t pattern) {
    send(k7167::prePatt, {&pattern, 1});
    prePattVal_ = pattern;
}

std::uint32_t Patterns::prePattQ() {
    const CDspCore::Hold held = port_.dsp.hold();
    const std::size_t bits = bitsPerByte();
    const ShownPattern shown = showPattern(port_, showPreamble, {}, 32);
    if (shown.bits != bits) throw kMisfit;
    return shown.words.front() >> (32 - bits);
}

void Patterns::firstSyncPatt(std::int16_t count, const std::uint32_t* bytes) {
    port_.errors.require(0 <= count && count <= std::int16_t{kMostSyncBytes});
    sendFirstSync({bytes, bytes + count});
}

void Patterns::sendFirstSync(Bytes bytes) {
    port_.errors.require(!bytes.empty());
    send(k7167::firstSyncPatt, bytes);
    firstSyncPattVal_ = std::move(bytes);
}

Patterns::Bytes Patterns::syncMark(const Command& show, const char* readText) {
    const CDspCore::Hold held = port_.dsp.hold();
    const int bits = bitsPerByte();
    const ShownPattern shown = showPattern(port_, show, {}, kMostSyncBytes * bits, readText);
    if (shown.words.empty()) throw kMisfit;
    return regroupBits<std::uint32_t>(std::span(shown.words), {32}, {bits}, shown.bits);
}

void Patterns::giveSyncMark(const Command& show, const char* readText, std::int16_t* count, std::uint32_t* bytes) {
    *count = 0;
    const Bytes mark = syncMark(show, readText);
    *count = static_cast<std::int16_t>(mark.size());
    std::ranges::copy(mark, bytes);
}

void Patterns::firstSyncPattQ(std::int16_t* count, std::uint32_t* bytes) {
    giveSyncMark(showFirstSync, "in firstSyncPatQ()", count, bytes);
}

void Patterns::syncPattQ(std::int16_t* count, std::uint32_t* bytes) {
    giveSyncMark(showSync, "in syncPatQ()", count, bytes);
}

void Patterns::readBack() {
    byteLengVal_.reset();
    prePattVal_ = prePattQ();
    firstSyncPattVal_ = syncMark(showFirstSync, "in firstSyncPatQ()");
    areInDoubt_ = false;
}

void Patterns::byteLeng(std::int16_t bits) {
    port_.checkRange(k7167::byteLeng, valuesOf(bits));
    const CDspCore::Hold held = port_.dsp.hold();
    const std::int16_t before = readChannel_.definition() ? bitsPerByte() : bits;
    setBitsPerByte(bits);
    try {
        updateHeaderPatt();
    } catch (const platform::Failure& failure) {
        if (failure.status == kUnsupported) setBitsPerByte(before); // the definition has no patterns for this length
        throw;
    }
}

/// Sends the patterns that belong to the state of the read channel: all when in doubt, else those that changed.
void Patterns::updateHeaderPatt() {
    const ReadChanInfoXmlReader* definition = readChannel_.definition();
    if (!definition) {
        prePatt(prePattVal_.value_or(0));
        sendFirstSync(firstSyncPattVal_.value_or(Bytes{0}));
        areInDoubt_ = false;
        return;
    }
    const auto preamble = definition->preamblePatternQ();
    if (!preamble) port_.errors.errorReport(kUnsupported, "preamble pattern setting.");
    const auto mark = definition->firstSyncMarkQ();
    if (!mark) port_.errors.errorReport(kUnsupported, "first sync mark pattern setting.");
    if (areInDoubt_ || preamble != prePattVal_) prePatt(*preamble);
    if (areInDoubt_ || mark != firstSyncPattVal_) sendFirstSync(*mark);
    areInDoubt_ = false;
}

void Patterns::updateState() {
    const CDspCore::Hold held = port_.dsp.hold();
    const ReadChanInfoXmlReader* definition = readChannel_.definition();
    if (!definition) {
        prePattVal_.reset();
        firstSyncPattVal_.reset();
        return byteLeng(kPlainByteBits);
    }
    readChannel_.refreshFieldValues();
    const auto bits = definition->byteLengthQ();
    if (!bits) port_.errors.errorReport(kUnsupported, "byte length setting.");
    if (*bits != bitsPerByte())
        byteLeng(*bits);
    else
        updateHeaderPatt();
}

std::int16_t Patterns::prePattRepPerQ() {
    constexpr char text[] = "in prePattRepPerQ()";
    if (!readChannel_.definition()) port_.errors.errorReport(kNoDefinition, text);
    const auto period = readChannel_.definition()->preamblePeriodQ();
    if (!period) port_.errors.errorReport(kUnsupported, text);
    return *period;
}

} // namespace modules::k7167
