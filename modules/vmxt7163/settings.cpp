// Settings that are more than a few numbers: clocks that depend on each other, the block pattern, and the offsets of
// data against gate.
#include "modules/common/bits.h"
#include "modules/vmxt7163/module.h"

#include <algorithm>
#include <utility>

namespace modules::k7163 {

void CVmxt7163::chan_bit_rate_imm(double bitRate) {
    errors_.require(bitRate <= maxBitRate_, chanBitRateImm.failure);
    port_.set(chanBitRateImm, {bitRate});
    port_.keep(vcoFreq, port_.query(vcoFreq));
    port_.keep(vcoFreqDiv, {std::max(1.0, port_.query(vcoFreqDiv)[0])});
}

void CVmxt7163::vco_freq(double hertz) {
    port_.set(vcoFreq, {hertz});
    port_.keep(chanBitRateImm, {hertz / port_.kept(vcoFreqDiv)[0]});
}

/// The divider has a first stage that divides by up to 8, and a second one that divides by 16 and counts.
void CVmxt7163::vco_freq_div(std::int16_t divider) {
    port_.checkRange(vcoFreqDiv, {1.0 * divider});
    errors_.require(divider == 1 || divider == 2 || divider == 4 || divider == 8 || divider % 16 == 0,
                    vcoFreqDiv.failure);
    port_.set(vcoFreqDiv, {1.0 * divider});
    port_.keep(chanBitRateImm, {port_.kept(vcoFreq)[0] / divider});
}

/// A word length of 0 stands for none; a word of one bit does not exist.
void CVmxt7163::pre_patt(std::int16_t period, std::int16_t wordLength) {
    port_.checkRange(prePatt, {1.0 * period, 1.0 * wordLength});
    errors_.require(wordLength != 1, prePatt.parameters[1].outside);
    port_.set(prePatt, {1.0 * period, 1.0 * wordLength});
}

void CVmxt7163::block_patt(std::int32_t bits, const char* pattern) {
    port_.checkRange(blockPatt, {1.0 * bits});
    errors_.require(std::all_of(pattern, pattern + bits, [](char bit) { return bit == '0' || bit == '1'; }),
                    "block_patt();  block[] != [0/1]");

    // Only a refusal keeps the handle: without an answer the pattern may be gone, and can't be freed again.
    if (const std::uint32_t handle = std::exchange(blockPatternHandle_, 0)) {
        const platform::Status refusal = port_.attempt(freeBlockPatt, {1.0 * handle}).status();
        if (refusal != 0) blockPatternHandle_ = handle;
        check(refusal, freeBlockPatt.failure);
    }
    std::string accepted(pattern, pattern + bits);
    auto define = [this](const std::string& characters) {
        const auto words = regroupBits<std::uint32_t>(std::span(characters), {1}, {32, FirstBit::lowest});
        CDspExecParam answer = port_.attempt(blockPatt, valuesOf(characters.size()), words);
        if (answer.status() == 0) blockPatternHandle_ = answer.popReturnValue<std::uint32_t>();
        return answer.status();
    };
    if (platform::Status refusal = define(accepted)) {
        define(blockPattern_);
        errorReport(refusal, blockPatt.failure);
    }
    blockPattern_ = std::move(accepted);
}

void CVmxt7163::block_patt_Q(std::int32_t* bits, char* pattern) const {
    *bits = static_cast<std::int32_t>(blockPattern_.copy(pattern, blockPattern_.size()));
}

void CVmxt7163::data_del_offset(double seconds) {
    port_.set(dataDelOffset, {seconds});
    port_.set(dataDel, {seconds + port_.kept(gateDel)[0]});
}

void CVmxt7163::data_aper_offset(double seconds) {
    port_.set(dataAperOffset, {seconds});
    port_.set(dataAper, {seconds + port_.kept(gateAper)[0]});
}

} // namespace modules::k7163
