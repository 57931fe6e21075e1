#include "modules/vmxt7167/sequences.h"

#include "modules/vmxt7167/board/read_channel.h"
#include "modules/vmxt7167/commands.h"

#include <algorithm>
#include <string>

namespace modules::k7167 {

using platform::Status;

namespace {

constexpr std::int16_t kMostRegistersOfAPoint = 16;

template <typename T>
std::vector<std::uint32_t> asWords(const typename CSegList<T>::Segment& segment) {
    std::vector<std::uint32_t> words;
    for (const T& value : segment.values)
        words.push_back(toDspWord(value));
    return words;
}

/// Pairs of address and field, and at the end how many pairs belong to a point.
std::vector<std::uint32_t> registerWords(const CSegList<Sequences::RegisterEntry>::Segment& segment) {
    std::vector<std::uint32_t> words;
    for (const auto& entry : segment.values)
        words.insert(words.end(), {toDspWord(entry.address), entry.field});
    words.push_back(toDspWord(segment.mode));
    return words;
}

SegmentTexts textsOf(const std::string& kind) {
    auto in = [&](const char* operation) { return "in " + kind + operation + "()"; };
    return {.define = in("Def"), .redefine = in("Redef"), .query = in("Q"), .remove = in("Del")};
}

bool anyEntry(const Sequences::RegisterEntry&) { return true; }

} // namespace

Sequences::Sequences(CommandPort& port)
    : port_(port), store_(port.dsp, kStore),
      operSegList(textsOf("seqSegOper"), port.errors,
                  {.type = 1, .allowed = within<std::int16_t>(1, 4), .encode = asWords<std::int16_t>}, store_),
      dataSegList(textsOf("seqSegDataSeg"), port.errors,
                  {.type = 2, .allowed = within<std::int16_t>(0, 3), .encode = asWords<std::int16_t>}, store_),
      readChanRegSegList(textsOf("seqSegReadChanReg"), port.errors,
                         {.type = 3, .allowed = anyEntry, .encode = registerWords}, store_),
      extWritGateDelSegList(textsOf("seqSegExtWritGateDel"), port.errors,
                            {.type = 4, .allowed = within(1.25e-7, 0.025), .encode = asWords<double>}, store_),
      extWritGateAperSegList(textsOf("seqSegExtWritGateAper"), port.errors,
                             {.type = 5, .allowed = within(1e-6, 0.025), .encode = asWords<double>}, store_),
      seqSet_({.sequences = 32},
              {&operSegList.list, &dataSegList.list, &readChanRegSegList.list, &extWritGateDelSegList.list,
               &extWritGateAperSegList.list},
              store_) {}

/// Checks everything that does not depend on the list.
CSegList<Sequences::RegisterEntry>::Segment
Sequences::registerSegment(std::int16_t setting, std::int16_t count, const std::int32_t* addresses,
                           const std::int32_t* upperBits, const std::int32_t* lowerBits, const std::int32_t* values) {
    port_.errors.require(1 <= setting && setting <= kMostRegistersOfAPoint);
    CSegList<RegisterEntry>::Segment segment{.mode = setting};
    const int checked = std::min<int>(count, static_cast<int>(readChanRegSegList.list.maxCount()));
    for (int i = 0; i < checked; ++i) {
        checkReadChanRegRang(port_.errors, addresses[i], upperBits[i], lowerBits[i]);
        auto byte = [](std::int32_t value) { return static_cast<std::uint32_t>(value) & 0xFF; };
        std::uint32_t value = static_cast<std::uint32_t>(values[i]) & 0xFFFF;
        segment.values.push_back({addresses[i], byte(upperBits[i]) << 24 | byte(lowerBits[i]) << 16 | value});
    }
    return segment;
}

std::uint32_t Sequences::seqSegReadChanRegDef(std::int16_t setting, std::int16_t count, const std::int32_t* addresses,
                                              const std::int32_t* upperBits, const std::int32_t* lowerBits,
                                              const std::int32_t* values) {
    auto& kind = readChanRegSegList;
    auto segment = registerSegment(setting, count, addresses, upperBits, lowerBits, values);
    return port_.errors.reporting(kind.texts.define, [&] {
        kind.checkCount(count);
        return kind.list.defineSeg(segment);
    });
}

void Sequences::seqSegReadChanRegRedef(std::uint32_t handle, std::int16_t setting, std::int16_t count,
                                       const std::int32_t* addresses, const std::int32_t* upperBits,
                                       const std::int32_t* lowerBits, const std::int32_t* values) {
    auto& kind = readChanRegSegList;
    auto segment = registerSegment(setting, count, addresses, upperBits, lowerBits, values);
    port_.errors.reporting(kind.texts.redefine, [&] {
        kind.checkCount(count);
        kind.list.redefineSeg(handle, segment);
    });
}

void Sequences::seqSegReadChanRegQ(std::uint32_t handle, std::int16_t* setting, std::int16_t* count,
                                   std::int32_t* addresses, std::int32_t* upperBits, std::int32_t* lowerBits,
                                   std::int32_t* values) {
    port_.errors.reporting(readChanRegSegList.texts.query, [&] {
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

std::uint32_t Sequences::seqDef(std::int16_t steps, const std::int16_t* counts,
                                SegmentArrays<const std::uint32_t> segments) {
    port_.errors.require(seqSet_.stepsFit(steps));
    return port_.errors.reporting("in seqDef()", [&] {
        Sequence sequence = Sequence::from(steps, counts, segments);
        port_.errors.require(seqSet_.pointsFit(sequence.counts));
        return seqSet_.defineSeq(std::move(sequence));
    });
}

void Sequences::seqQ(std::uint32_t sequence, std::int16_t* steps, std::int16_t* counts,
                     SegmentArrays<std::uint32_t> segments) {
    port_.errors.reporting("in seqQ", [&] { seqSet_.querySeq(sequence).copyTo(steps, counts, segments); });
}

void Sequences::seqDel(std::uint32_t sequence) {
    try {
        seqSet_.deleteSeq(sequence);
    } catch (const CSeqSegErr& error) {
        throw SettledFailure{error};
    }
}

void Sequences::deleteAll() {
    seqSet_.deleteSeqAll();
    operSegList.list.deleteSegAll();
    dataSegList.list.deleteSegAll();
    readChanRegSegList.list.deleteSegAll();
    extWritGateDelSegList.list.deleteSegAll();
    extWritGateAperSegList.list.deleteSegAll();
}

/// Another session's measurement would pass for the one that `go` starts, so the module is asked first.
void Sequences::start(const char* text, const Command& select, Values selection, const Command& go,
                      std::uint32_t value) {
    port_.start(text, [this, &select, selection, &go, value]() -> Status {
        if (port_.dsp.isAnyMeasuring()) return driver_status::kStartIgnored;
        if (const Status status = port_.attempt(select, selection).status()) return status;
        return port_.dsp.dspExec(go.code(), value);
    });
}

void Sequences::initImmSeq(std::uint32_t sequence) {
    constexpr char text[] = "in initImmSeq()";
    const std::int32_t dspHandle = port_.errors.reporting(text, [&] { return seqSet_.queryDspHndl(sequence); });
    start(text, selectSeq, valuesOf(dspHandle), startSeq, 0);
}

void Sequences::operate(const char* text, Operation operation, std::int16_t segment, const Command& go) {
    const Values selection = valuesOf(operation, segment);
    port_.checkRange(selectOper, selection);
    start(text, selectOper, selection, go, operation);
}

void Sequences::execWrit(std::int16_t segment) { operate("in execWrit()", kWrite, segment, startOper); }
void Sequences::execRead(std::int16_t segment) { operate("in execRead()", kRead, segment, startOper); }
void Sequences::frunWrit(std::int16_t segment) { operate("in frunWrit()", kWrite, segment, startFrun); }
void Sequences::frunRead(std::int16_t segment) { operate("in frunRead()", kRead, segment, startFrun); }

} // namespace modules::k7167
