// What the module has counted, and the data behind it. All of it is fetched with one command and an operation number;
// the numbers come as results of the command or stand in the processor's memory, where they are read in blocks.
#include "modules/common/dsp_mailbox.h"
#include "modules/vmxt7167/module.h"
#include "modules/vmxt7167/statuses.h"

#include <algorithm>

namespace modules::k7167 {

using platform::Status;

namespace {

constexpr std::uint32_t kFetch = 400;
constexpr std::size_t kAreaWords = 1024;

// Result areas, one word for each read point or sector.
constexpr std::uint32_t kMeasAreaB = 0x413800, kMeasAreaC = 0x413C00, kChanQualArea = 0x414000;
constexpr std::uint32_t kRawChanQualArea = 0x415800;

// Variables by which data come in chunks, and the area for one chunk.
constexpr std::uint32_t kRawReadPos = 0x413101, kRawSectStart = 0x413102, kRawDataStat = 0x413103;
constexpr std::uint32_t kChunkCoun = 0x413105, kFetchSectNo = 0x413106, kRefReadPos = 0x413107;
constexpr std::uint32_t kXferBuf = dsp_mailbox::kParameters;
constexpr std::uint32_t kRawOverflow = 0x20000;

} // namespace

/// Waits for the end of the measurement, runs a fetch and gives how many numbers stand in its areas. A failure that
/// the module reports is returned, since its numbers are worth having.
CVmxt7167::Fetched CVmxt7167::fetchCount(std::uint32_t operation, const char* text) {
    trigger_.wai();
    CDspExecParam list(dsp_);
    Status status = list.pushParam(operation).exec(kFetch);
    auto count = list.popReturnValue<std::uint32_t>();
    if (count > kAreaWords) errorReport(kDataCorrupt, text);
    return {status, count};
}

template <typename Number>
std::vector<Number> CVmxt7167::readArea(std::uint32_t address, std::size_t count) {
    std::vector<std::uint32_t> words(count);
    dsp_.dspReadBlock(address, words);
    std::vector<Number> numbers(count);
    std::transform(words.begin(), words.end(), numbers.begin(), fromDspWord<Number>);
    return numbers;
}

void CVmxt7167::fetch(const CountFetch& what, std::int16_t* count, std::int32_t* statuses, std::int32_t* errors,
                      std::int32_t* sectors, std::int32_t* notCounted) {
    const auto [status, found] = fetchCount(what.operation, what.text);
    const auto errorArea = readArea<std::int32_t>(what.errors, found);
    const auto notCountedArea = readArea<std::uint32_t>(what.notCounted, found);
    const auto countedArea = readArea<std::uint32_t>(what.counted, found);
    const auto statusArea = readArea<std::uint32_t>(what.status, found);
    *count = static_cast<std::int16_t>(found);
    for (std::size_t i = 0; i < found; ++i) {
        statuses[i] = statusArea[i] & what.overflow ? kOverflow : 0;
        errors[i] = errorArea[i];
        sectors[i] = static_cast<std::int32_t>(countedArea[i] + notCountedArea[i]);
        notCounted[i] = static_cast<std::int32_t>(notCountedArea[i]);
    }
    check(status, what.text);
}

/// The core fetches the quality after every measurement, also of a read channel that has none: then the module refuses,
/// and that is no failure.
void CVmxt7167::checkQuality(Status status, const char* text) {
    for (Status failure : {kDataCorrupt, kDataIncorrect, kTimeOut, kHardware})
        if (status == failure) errorReport(status, text);
}

void CVmxt7167::fetchChanQualQ(std::int16_t* count, double* quality, std::int32_t* sectors, std::int32_t* notCounted) {
    constexpr char text[] = "in fetchChanQualQ()";
    const auto [status, found] = fetchCount(1, text);
    *count = static_cast<std::int16_t>(found);
    const double bytes = query(sectDataLeng);
    errors_.reporting(text, [&, found = found] {
        const auto sums = readArea<float>(kChanQualArea, found);
        const auto notCountedArea = readArea<std::uint32_t>(kMeasAreaB, found);
        const auto countedArea = readArea<std::uint32_t>(kMeasAreaC, found);
        for (std::size_t i = 0; i < found; ++i) {
            quality[i] = sums[i] / bytes;
            sectors[i] = static_cast<std::int32_t>(countedArea[i] + notCountedArea[i]);
            notCounted[i] = static_cast<std::int32_t>(notCountedArea[i]);
        }
    });
    checkQuality(status, text);
}

void CVmxt7167::fetchRawChanQualQ(std::int16_t* count, double* quality) {
    constexpr char text[] = "in fetchRawChanQualQ()";
    const auto [status, found] = fetchCount(4, text);
    *count = static_cast<std::int16_t>(found);
    const double bytes = query(sectDataLeng);
    errors_.reporting(text, [&, found = found] {
        const auto sums = readArea<std::int32_t>(kRawChanQualArea, found);
        for (std::size_t i = 0; i < found; ++i)
            quality[i] = sums[i] / bytes;
    });
    checkQuality(status, text);
}

void CVmxt7167::fetchLast(const LastFetch& what, std::int32_t* errors, std::int32_t* notCounted,
                          std::int32_t* counted) {
    trigger_.wai();
    CDspExecParam list = exec(kFetch, what.text, what.operation);
    for (std::int32_t* number : {errors, notCounted, counted})
        *number = list.popReturnValue<std::int32_t>();
}

void CVmxt7167::fetchLastChanQualQ(double* quality, std::int32_t* notCounted, std::int32_t* counted) {
    trigger_.wai();
    CDspExecParam list = exec(kFetch, "in fetchLastChanQualQ()", 12);
    const auto sum = list.popReturnValue<double>();
    *notCounted = list.popReturnValue<std::int32_t>();
    *counted = list.popReturnValue<std::int32_t>();
    *quality = sum / query(sectDataLeng);
}

std::int32_t CVmxt7167::fetchRawDataSizeQ() {
    trigger_.wai();
    return exec(kFetch, "in fetchRawDataSizeQ()", 6).popReturnValue<std::int32_t>();
}

std::int32_t CVmxt7167::fetchSectRawDataSizeQ(std::int32_t sector) {
    trigger_.wai();
    return exec(kFetch, "in fetchSectRawDataSizeQ()", 8, sector).popReturnValue<std::int32_t>();
}

/// Fetches records of `Words` words, chunk by chunk until there are no more, and hands out each one with its number.
/// More of them than announced are damaged data.
template <std::size_t Words, typename Take, typename... Numbers>
void CVmxt7167::fetchChunks(const char* text, const char* readText, std::size_t announced, Take take,
                            Numbers... command) {
    for (std::size_t done = 0;;) {
        exec(kFetch, text, command...);
        const std::size_t count = dsp_.dspPeek(kChunkCoun);
        if (count == 0) return;
        if (count > std::min<std::size_t>(announced - done, dsp_mailbox::kParameterWords / Words))
            errorReport(kDataCorrupt, text);
        const auto words = errors_.reporting(readText, [&] { return readArea<std::int32_t>(kXferBuf, count * Words); });
        for (std::size_t i = 0; i < count; ++i)
            take(done++, &words[i * Words]);
    }
}

void CVmxt7167::fetchRawDataQ(std::int32_t* sectors, std::int32_t* positions, std::int32_t* read,
                              std::int32_t* written) {
    constexpr char text[] = "in fetchRawDataQ()";
    const std::size_t announced = static_cast<std::size_t>(std::max(0, fetchRawDataSizeQ()));
    dsp_.dspPoke(kRawReadPos, 0);
    auto take = [&](std::size_t i, const std::int32_t* record) {
        sectors[i] = record[0];
        positions[i] = record[1];
        read[i] = record[2];
        written[i] = record[3];
    };
    fetchChunks<4>(text, text, announced, take, 7);
}

void CVmxt7167::fetchSectRawDataQ(std::int32_t sector, std::int32_t* positions, std::int32_t* read,
                                  std::int32_t* written) {
    constexpr char text[] = "in fetchSectRawDataQ()";
    const std::size_t announced = static_cast<std::size_t>(std::max(0, fetchSectRawDataSizeQ(sector)));
    dsp_.dspPoke(kRawReadPos, 0);
    dsp_.dspPoke(kFetchSectNo, toDspWord(sector));
    auto take = [&](std::size_t i, const std::int32_t* record) {
        positions[i] = record[0];
        read[i] = record[1];
        written[i] = record[2];
    };
    fetchChunks<3>(text, text, announced, take, 9);
}

/// What a data segment writes to a sector, or what the last read expected there (segment -1). Gives the bytes.
std::size_t CVmxt7167::sectRefDataQ(std::int32_t segment, std::int32_t sector, std::int32_t* data) {
    const std::size_t bytes = static_cast<std::size_t>(std::max(0, query(sectDataLeng)));
    dsp_.dspPoke(kFetchSectNo, toDspWord(sector));
    dsp_.dspPoke(kRefReadPos, 0);
    auto take = [&](std::size_t i, const std::int32_t* byte) { data[i] = *byte; };
    fetchChunks<1>("in sectRefDataQ()", "in fetchRefDataQ()", bytes, take, 10, segment);
    return bytes;
}

void CVmxt7167::sectUserDataQ(std::int16_t segment, std::int32_t sector, std::int32_t* data) {
    if (segTypeQ(segment) == 0)
        errorReport(kIllegalSegment, "seg(" + std::to_string(segment) + ") is illegal data segment in sectUserDataQ()");
    require(0 <= sector && sector < query(sectCoun));
    sectRefDataQ(segment, sector, data);
}

/// Rebuilds what was read from what was written and the records of wrong bytes.
void CVmxt7167::fetchSectReadDataQ(std::int32_t sector, std::int32_t* data) {
    constexpr char text[] = "in fetchSectReadDataQ()";
    trigger_.wai();
    const std::size_t bytes = sectRefDataQ(-1, sector, data);

    CDspExecParam list(dsp_);
    const Status status = list.pushParam(14, sector).exec(kFetch);
    const auto errors = list.popReturnValue<std::int32_t>();
    const bool isCorrupt = list.popReturnValue<std::int32_t>() != 0;
    if (status != kOverflow) check(status, "in fetchLastSectQ()");
    if (isCorrupt) errorReport(kDataCorrupt, text);
    if (errors == 0 && status == 0) return; // after an overflow there may be errors without a count

    const std::size_t announced = static_cast<std::size_t>(std::max(0, fetchSectRawDataSizeQ(sector)));
    dsp_.dspPoke(kFetchSectNo, toDspWord(sector));
    dsp_.dspPoke(kRawReadPos, dsp_.dspPeek(kRawSectStart));
    auto take = [&](std::size_t, const std::int32_t* record) {
        const auto position = static_cast<std::uint32_t>(record[0]);
        if (position >= bytes) errorReport(kDataCorrupt, text);
        data[position] = record[1];
    };
    fetchChunks<3>(text, text, announced, take, 9);
    if (dsp_.dspPeek(kRawDataStat) == kRawOverflow) errorReport(kOverflow, text);
}

} // namespace modules::k7167
