// Register segments, sequences, and the starts of a measurement.
#include "modules/vmxt7167/module.h"
#include "modules/vmxt7167/statuses.h"

#include <algorithm>

namespace modules::k7167 {

using platform::Status;

/// Checks everything that does not depend on the list. `setting` is how many registers belong to a point.
CSegList<CVmxt7167::RegisterEntry>::Segment
CVmxt7167::registerSegment(std::int16_t setting, std::int16_t count, const std::int32_t* addresses,
                           const std::int32_t* upperBits, const std::int32_t* lowerBits, const std::int32_t* values) {
    require(1 <= setting && setting <= 16);
    for (std::int16_t i = 0; i < std::min<std::int16_t>(count, 1024); ++i)
        checkReadChanRegRang(addresses[i], upperBits[i], lowerBits[i]);

    CSegList<RegisterEntry>::Segment segment{.mode = setting};
    for (std::int16_t i = 0; i < std::min<std::int16_t>(count, 1024); ++i) {
        auto byte = [](std::int32_t value) { return static_cast<std::uint32_t>(value) & 0xFF; };
        std::uint32_t value = static_cast<std::uint32_t>(values[i]) & 0xFFFF;
        segment.values.push_back({addresses[i], byte(upperBits[i]) << 24 | byte(lowerBits[i]) << 16 | value});
    }
    return segment;
}

std::uint32_t CVmxt7167::seqSegReadChanRegDef(std::int16_t setting, std::int16_t count, const std::int32_t* addresses,
                                              const std::int32_t* upperBits, const std::int32_t* lowerBits,
                                              const std::int32_t* values) {
    auto& kind = readChanRegSegList;
    auto segment = registerSegment(setting, count, addresses, upperBits, lowerBits, values);
    return errors_.reporting(kind.texts.define, [&] {
        kind.checkCount(count);
        return kind.list.defineSeg(segment);
    });
}

void CVmxt7167::seqSegReadChanRegRedef(std::uint32_t handle, std::int16_t setting, std::int16_t count,
                                       const std::int32_t* addresses, const std::int32_t* upperBits,
                                       const std::int32_t* lowerBits, const std::int32_t* values) {
    auto& kind = readChanRegSegList;
    auto segment = registerSegment(setting, count, addresses, upperBits, lowerBits, values);
    errors_.reporting(kind.texts.redefine, [&] {
        kind.checkCount(count);
        kind.list.redefineSeg(handle, segment);
    });
}

void CVmxt7167::seqSegReadChanRegQ(std::uint32_t handle, std::int16_t* setting, std::int16_t* count,
                                   std::int32_t* addresses, std::int32_t* upperBits, std::int32_t* lowerBits,
                                   std::int32_t* values) {
    errors_.reporting(readChanRegSegList.texts.query, [&] {
        const auto& segment = readChanRegSegList.list.querySeg(handle);
        *setting = segment.mode;
        *count = static_cast<std::int16_t>(segment.values.size());
        for (const RegisterEntry& entry : segment.values) {
            *addresses++ = entry.address;
            *upperBits++ = static_cast<std::int32_t>(entry.field >> 24);
            *lowerBits++ = static_cast<std::int32_t>(entry.field >> 16 & 0xFF);
            *values++ = static_cast<std::int32_t>(entry.field & 0xFFFF);
        }
    });
}

std::uint32_t CVmxt7167::seqDef(std::int16_t steps, const std::int16_t* counts,
                                SegmentArrays<const std::uint32_t> segments) {
    require(seqSet_.stepsFit(steps));
    return errors_.reporting("in seqDef()", [&] {
        Sequence sequence = Sequence::from(steps, counts, segments);
        require(seqSet_.pointsFit(sequence.counts));
        return seqSet_.defineSeq(std::move(sequence));
    });
}

void CVmxt7167::seqQ(std::uint32_t sequence, std::int16_t* steps, std::int16_t* counts,
                     SegmentArrays<std::uint32_t> segments) {
    errors_.reporting("in seqQ", [&] { seqSet_.querySeq(sequence).copyTo(steps, counts, segments); });
}

void CVmxt7167::initImmSeq(std::uint32_t sequence) {
    constexpr char text[] = "in initImmSeq()";
    const std::int32_t dspHandle = errors_.reporting(text, [&] { return seqSet_.queryDspHndl(sequence); });
    port_.start(text, [this, dspHandle]() -> Status {
        if (Status status = dsp_.dspExecWait(110, dspHandle)) return status;
        dsp_.dspExec(111, 0);
        return 0;
    });
}

/// Once, or until an abort.
void CVmxt7167::operate(Operation operation, Repeat repeat, std::int16_t segment) {
    require(0 <= segment && segment <= 3);
    const std::string text = std::string("in ") + (repeat == Repeat::once ? "exec" : "frun") +
                             (operation == Operation::write ? "Writ()" : "Read()");
    port_.start(text.c_str(), [this, operation, repeat, segment]() -> Status {
        const auto number = static_cast<std::int32_t>(operation);
        if (Status status = CDspExecParam(dsp_).pushParam(number, segment).exec(651)) return status;
        dsp_.dspExec(repeat == Repeat::once ? 652 : 653, number);
        return 0;
    });
}

} // namespace modules::k7167
