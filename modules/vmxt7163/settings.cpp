// Settings that are more than a few numbers: clocks that depend on each other, the block pattern, and the offsets of
// data against gate.
#include "modules/common/bits.h"
#include "modules/vmxt7163/module.h"

#include <algorithm>

namespace modules::k7163 {

void CVmxt7163::chan_bit_rate_imm(double bitRate) {
    require(bitRate <= maxBitRate_, chanBitRateImm.failure);
    set(chanBitRateImm, {bitRate});
    keep(vcoFreq, query(vcoFreq));
    keep(vcoFreqDiv, {std::max(1.0, query(vcoFreqDiv)[0])});
}

void CVmxt7163::vco_freq(double hertz) {
    set(vcoFreq, {hertz});
    keep(chanBitRateImm, {hertz / kept(vcoFreqDiv)[0]});
}

/// The divider has a first stage that divides by up to 8, and a second one that divides by 16 and counts.
void CVmxt7163::vco_freq_div(std::int16_t divider) {
    checkRange(vcoFreqDiv, {1.0 * divider});
    require(divider == 1 || divider == 2 || divider == 4 || divider == 8 || divider % 16 == 0, vcoFreqDiv.failure);
    set(vcoFreqDiv, {1.0 * divider});
    keep(chanBitRateImm, {kept(vcoFreq)[0] / divider});
}

/// A word length of 0 stands for none; a word of one bit does not exist.
void CVmxt7163::pre_patt(std::int16_t period, std::int16_t wordLength) {
    checkRange(prePatt, {1.0 * period, 1.0 * wordLength});
    require(wordLength != 1, prePatt.parameters[1].outside);
    set(prePatt, {1.0 * period, 1.0 * wordLength});
}

void CVmxt7163::block_patt(std::int32_t bits, const char* pattern) {
    checkRange(blockPatt, {1.0 * bits});
    require(std::all_of(pattern, pattern + bits, [](char bit) { return bit == '0' || bit == '1'; }),
            "block_patt();  block[] != [0/1]");

    if (blockPatternHandle_ != 0) run(freeBlockPatt, {1.0 * blockPatternHandle_});
    blockPatternHandle_ = 0;
    std::string accepted(pattern, pattern + bits);
    auto define = [this](const std::string& characters) {
        CDspExecParam list(dsp_);
        list.pushParam(characters.size());
        list.pushWords(regroupBits<std::uint32_t>(std::span(characters), {1}, {32, FirstBit::lowest}));
        platform::Status status = list.exec(blockPatt.number.command);
        if (status == 0) blockPatternHandle_ = list.popReturnValue<std::uint32_t>();
        return status;
    };
    if (platform::Status refusal = define(accepted)) {
        define(blockPattern_);
        errorReport(refusal, blockPatt.failure);
    }
    blockPattern_ = std::move(accepted);
}

void CVmxt7163::data_del_offset(double seconds) {
    set(dataDelOffset, {seconds});
    set(dataDel, {seconds + kept(gateDel)[0]});
}

void CVmxt7163::data_aper_offset(double seconds) {
    set(dataAperOffset, {seconds});
    set(dataAper, {seconds + kept(gateAper)[0]});
}

} // namespace modules::k7163
