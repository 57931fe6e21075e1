// The four data segments: what the module writes, and what it expects to read.
#include "modules/common/bits.h"
#include "modules/vmxt7167/module.h"
#include "modules/vmxt7167/statuses.h"

namespace modules::k7167 {

namespace {

constexpr std::int32_t kMostBits = 32768;

enum Type : std::uint16_t { kEmpty = 0, kPseudoRandom = 1, kBlock = 2 };

std::string typeMismatch(std::int16_t type, const char* member) {
    return "data type(" + std::to_string(type) + ") is mismatch in " + member;
}

} // namespace

std::int16_t CVmxt7167::segPran(std::int32_t coefficient, std::int32_t initialValue) {
    require(3 <= coefficient && coefficient <= 65535);
    require(1 <= initialValue && initialValue <= 65535);
    return exec(170, "in segPran()", kPseudoRandom, coefficient, initialValue).popReturnValue<std::int16_t>();
}

void CVmxt7167::segPranQ(std::int16_t segment, std::int32_t* coefficient, std::int32_t* initialValue) {
    if (std::int16_t type = segTypeQ(segment); type != kPseudoRandom)
        errorReport(kTypeMismatch, typeMismatch(type, "segPranQ()"));
    CDspExecParam list = exec(173, "in segPranQ()", segment);
    *coefficient = list.popReturnValue<std::int32_t>();
    *initialValue = list.popReturnValue<std::int32_t>();
}

std::int16_t CVmxt7167::segBloc(std::int32_t bits, const std::uint8_t* data) {
    require(1 <= bits && bits <= kMostBits);
    const std::span bytes(data, static_cast<std::size_t>(bits + 7) / 8);
    CDspExecParam list(dsp_);
    list.pushParam(kBlock, bits).pushWords(regroupBits<std::uint32_t>(bytes, {8}, {32}));
    check(list.exec(170), "in segBloc()");
    return list.popReturnValue<std::int16_t>();
}

void CVmxt7167::segBlocQ(std::int16_t segment, std::int32_t* bits, std::uint8_t* data) {
    if (std::int16_t type = segTypeQ(segment); type != kBlock)
        errorReport(kTypeMismatch, typeMismatch(type, "segBlocQ()"));
    segDataBitQ(segment, bits, data);
}

void CVmxt7167::segCle(std::int16_t segment) {
    require(0 <= segment && segment <= 3);
    exec(170, "in segCle()", kEmpty, segment);
}

std::int16_t CVmxt7167::segTypeQ(std::int16_t segment) {
    require(0 <= segment && segment <= 3);
    auto type = exec(174, "in segTypeQ()", segment).popReturnValue<std::int32_t>();
    return static_cast<std::int16_t>(type == kPseudoRandom || type == kBlock ? type : +kEmpty);
}

void CVmxt7167::segDataBitQ(std::int16_t segment, std::int32_t* bits, std::uint8_t* data) {
    *bits = 0;
    if (segTypeQ(segment) == kEmpty)
        errorReport(kIllegalSegment, "seg(" + std::to_string(segment) + ") is illegal data segment in segDataBitQ()");
    std::size_t count = 0;
    std::vector<std::uint32_t> words = showPattern(kDataSegment, segment, kMostBits, count, "in segDataBitQ()");
    *bits = static_cast<std::int32_t>(count);
    std::vector<std::uint8_t> bytes =
        regroupBits<std::uint8_t>(std::span<const std::uint32_t>(words), {32}, {8}, (count + 7) / 8 * 8);
    std::copy(bytes.begin(), bytes.end(), data);
}

} // namespace modules::k7167
