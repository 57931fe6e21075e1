// The patterns that frame a sector: preamble, sync marks and the user's own sync pattern, and the byte length in which
// the module counts them. The definition in use decides them; without one they are set by hand.
#include "modules/common/bits.h"
#include "modules/common/dsp_mailbox.h"
#include "modules/vmxt7167/module.h"
#include "modules/vmxt7167/statuses.h"

namespace modules::k7167 {

namespace {

constexpr std::uint32_t kPattBitCoun = 0x413002; // bits of the pattern that the module shows
constexpr std::uint32_t kXferBuf = dsp_mailbox::kParameters;
constexpr std::size_t kMostSyncBytes = 16;

} // namespace

/// Lets the module show a pattern and gives its words, first bit at the top; `bits` gets the length. `readText` is for
/// members that report a failure to read the words under another name.
std::vector<std::uint32_t> CVmxt7167::showPattern(Pattern pattern, std::int16_t dataSegment, std::size_t mostBits,
                                                  std::size_t& bits, const char* text, const char* readText) {
    CDspExecParam list(dsp_);
    list.pushParam(std::uint16_t{pattern});
    if (pattern == kDataSegment) list.pushParam(dataSegment);
    check(list.exec(172), text);
    return errors_.reporting(readText ? readText : text, [&] {
        bits = dsp_.dspPeek(kPattBitCoun);
        if (bits > mostBits) throw platform::Failure{kDataCorrupt};
        std::vector<std::uint32_t> words((bits + 31) / 32);
        dsp_.dspReadBlock(kXferBuf, words);
        return words;
    });
}

void CVmxt7167::userSyncPatt(std::int16_t position, std::int16_t bits, std::uint32_t pattern) {
    require(0 <= position && position <= 256);
    require(0 <= bits && bits <= 32);
    exec(177, "in userSyncPatt()", position, bits, pattern);
}

void CVmxt7167::userSyncPattQ(std::int16_t* position, std::int16_t* bits, std::uint32_t* pattern) {
    auto where = exec(178, "in userSyncPattQ()").popReturnValue<std::int16_t>();
    std::size_t count = 0;
    std::vector<std::uint32_t> words = showPattern(kUserSync, 0, 32, count, "in userSyncPattQ()");
    *position = where;
    *bits = static_cast<std::int16_t>(count);
    *pattern = words.empty() ? 0 : words.front();
}

/// Packs bytes of the present length, each at the low end of its element.
void CVmxt7167::sendPattern(std::uint32_t command, std::span<const std::uint32_t> bytes, const char* text) {
    CDspExecParam list(dsp_);
    list.pushParam(bytes.size() * byteLengVal_).pushWords(regroupBits<std::uint32_t>(bytes, {byteLengVal_}, {32}));
    check(list.exec(command), text);
}

void CVmxt7167::prePatt(std::uint32_t pattern) {
    sendPattern(175, {&pattern, 1}, "in prePatt()");
    prePattVal_ = pattern;
}

std::uint32_t CVmxt7167::prePattQ() {
    std::size_t bits = 0;
    std::vector<std::uint32_t> words = showPattern(kPreamble, 0, 32, bits, "in prePattQ()");
    if (bits != static_cast<std::size_t>(byteLengVal_)) throw platform::Failure{driver_status::kOutOfRange};
    return words.front() >> (32 - byteLengVal_);
}

void CVmxt7167::firstSyncPatt(std::int16_t count, const std::uint32_t* bytes) {
    require(1 <= count && count <= std::int16_t{kMostSyncBytes});
    const std::span pattern(bytes, static_cast<std::size_t>(count));
    sendPattern(176, pattern, "in firstSyncPatt()");
    firstSyncPattVal_.assign(pattern.begin(), pattern.end());
}

/// A sync mark as bytes of the present length.
std::vector<std::uint32_t> CVmxt7167::syncMark(Pattern pattern) {
    const bool isFirst = pattern == kFirstSync;
    std::size_t bits = 0;
    std::vector<std::uint32_t> words =
        showPattern(pattern, 0, kMostSyncBytes * byteLengVal_, bits, isFirst ? "in firstSyncPattQ()" : "in syncPattQ()",
                    isFirst ? "in firstSyncPatQ()" : "in syncPatQ()");
    if (words.empty()) throw platform::Failure{driver_status::kOutOfRange};
    return regroupBits<std::uint32_t>(std::span<const std::uint32_t>(words), {32}, {byteLengVal_}, bits);
}

void CVmxt7167::syncMarkQ(Pattern pattern, std::int16_t* count, std::uint32_t* bytes) {
    *count = 0;
    std::vector<std::uint32_t> mark = syncMark(pattern);
    *count = static_cast<std::int16_t>(mark.size());
    std::copy(mark.begin(), mark.end(), bytes);
}

void CVmxt7167::byteLeng(std::int16_t bits) {
    const std::int16_t before = byteLengVal_;
    set(k7167::byteLeng, bits);
    byteLengVal_ = bits;
    try {
        updateHeaderPatt(true);
    } catch (const platform::Failure& error) {
        if (error.status == kUnsupported) {
            // The definition has no patterns for this length.
            set(k7167::byteLeng, before);
            byteLengVal_ = before;
        }
        throw;
    }
}

/// Sends the patterns that belong to the state of the read channel: with `force` all, else those that changed.
void CVmxt7167::updateHeaderPatt(bool force) {
    if (!readChanInfo_) {
        prePatt(prePattVal_);
        const std::vector<std::uint32_t> mark = firstSyncPattVal_;
        firstSyncPatt(static_cast<std::int16_t>(mark.size()), mark.data());
        return;
    }
    auto preamble = readChanInfo_->preamblePatternQ();
    if (!preamble) errorReport(kUnsupported, "preamble pattern setting.");
    auto mark = readChanInfo_->firstSyncMarkQ();
    if (!mark) errorReport(kUnsupported, "first sync mark pattern setting.");
    if (force || *preamble != prePattVal_) prePatt(*preamble);
    if (force || *mark != firstSyncPattVal_) firstSyncPatt(static_cast<std::int16_t>(mark->size()), mark->data());
}

void CVmxt7167::updateState() {
    if (!readChanInfo_) {
        prePattVal_ = 0;
        firstSyncPattVal_ = {0};
        byteLeng(8);
        return;
    }
    if (const auto& addresses = readChanInfo_->readBackAddresses(); !addresses.empty()) {
        std::vector<std::int32_t> values(addresses.size());
        readChanMultRegQ(static_cast<std::int32_t>(addresses.size()), addresses.data(), values.data());
        readChanInfo_->refreshFieldValues(values);
    }
    auto bits = readChanInfo_->byteLengthQ();
    if (!bits) errorReport(kUnsupported, "byte length setting.");
    if (*bits != byteLengVal_)
        byteLeng(*bits);
    else
        updateHeaderPatt(false);
}

std::int16_t CVmxt7167::prePattRepPerQ() {
    if (!readChanInfo_) errorReport(kNoDefinition, "in prePattRepPerQ()");
    auto period = readChanInfo_->preamblePeriodQ();
    if (!period) errorReport(kUnsupported, "in prePattRepPerQ()");
    return *period;
}

} // namespace modules::k7167
