#include "modules/vmxt7167/results.h"

#include "modules/common/dsp_mailbox.h"
#include "modules/vmxt7167/statuses.h"

#include <algorithm>

namespace modules::k7167 {

using platform::Status;

namespace {

constexpr std::int32_t kExpectedAtLastRead = -1; // in place of a data segment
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

void Results::burstThr(std::int16_t length, std::int16_t flag) {
    port_.checkRange(burstFlagThr, valuesOf(flag)); // before anything is sent
    const CDspCore::Hold held = port_.dsp.hold();
    port_.run(burstLengThr, valuesOf(length));
    port_.run(burstFlagThr, valuesOf(flag));
}

void Results::burstThrQ(std::int16_t* length, std::int16_t* flag) {
    const CDspCore::Hold held = port_.dsp.hold();
    give({port_.query(burstLengThr)[0], port_.query(burstFlagThr)[0]}, length, flag);
}

/// A wait that ends because the session closes has no results, and the module keeps only those of its last start.
CDspCore::Hold Results::holdAfterEnd() {
    port_.trigger.wai();
    if (port_.trigger.isClosed()) throw platform::Failure{kInvalidSession};
    CDspCore::Hold held = port_.dsp.hold();
    if (port_.dsp.isSuperseded()) port_.errors.errorReport(kDataCorrupt, "the results are not those of this start");
    return held;
}

double Results::sectorBytes() {
    const double bytes = port_.query(sectDataLeng)[0];
    if (!sectDataLeng.parameters[0].allows(bytes)) port_.errors.errorReport(kDataCorrupt, sectDataLeng.queryFailure);
    return bytes;
}

/// Runs a fetch and gives how many numbers stand in its areas. A failure that the module reports is returned, since
/// its numbers are worth having.
Results::Fetched Results::fetchCount(const Command& command) {
    CDspExecParam answer = port_.attempt(command);
    const auto count = answer.popReturnValue<std::uint32_t>();
    if (count > kAreaWords) port_.errors.errorReport(kDataCorrupt, command.failure);
    return {answer.status(), count};
}

template <typename Number>
std::vector<Number> Results::readArea(std::uint32_t address, std::size_t count) {
    std::vector<std::uint32_t> words(count);
    port_.dsp.dspReadBlock(address, words);
    std::vector<Number> numbers(count);
    std::transform(words.begin(), words.end(), numbers.begin(), fromDspWord<Number>);
    return numbers;
}

void Results::fetch(const CountFetch& what, std::int16_t* count, std::int32_t* statuses, std::int32_t* errors,
                    std::int32_t* sectors, std::int32_t* notCounted) {
    const CDspCore::Hold held = holdAfterEnd();
    const auto [status, found] = fetchCount(what.command);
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
    port_.errors.check(status, what.command.failure);
}

/// The core fetches the quality after every measurement, also of a read channel that has none: then the module refuses,
/// and that is no failure.
void Results::checkQuality(Status status, const char* text) {
    for (Status failure : {kDataCorrupt, kDataIncorrect, kTimeOut, kHardware})
        if (status == failure) port_.errors.errorReport(status, text);
}

void Results::fetchChanQualQ(std::int16_t* count, double* quality, std::int32_t* sectors, std::int32_t* notCounted) {
    const char* const text = k7167::fetchChanQualQ.failure;
    const CDspCore::Hold held = holdAfterEnd();
    const auto [status, found] = fetchCount(k7167::fetchChanQualQ);
    *count = static_cast<std::int16_t>(found);
    const double bytes = sectorBytes();
    port_.errors.reporting(text, [&, found = found] {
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

void Results::fetchRawChanQualQ(std::int16_t* count, double* quality) {
    const char* const text = k7167::fetchRawChanQualQ.failure;
    const CDspCore::Hold held = holdAfterEnd();
    const auto [status, found] = fetchCount(k7167::fetchRawChanQualQ);
    *count = static_cast<std::int16_t>(found);
    const double bytes = sectorBytes();
    port_.errors.reporting(text, [&, found = found] {
        const auto sums = readArea<std::int32_t>(kRawChanQualArea, found);
        for (std::size_t i = 0; i < found; ++i)
            quality[i] = sums[i] / bytes;
    });
    checkQuality(status, text);
}

void Results::fetchLast(const Command& what, std::int32_t* errors, std::int32_t* notCounted, std::int32_t* counted) {
    const CDspCore::Hold held = holdAfterEnd();
    CDspExecParam answer = port_.run(what);
    for (std::int32_t* number : {errors, notCounted, counted})
        *number = answer.popReturnValue<std::int32_t>();
}

void Results::fetchLastChanQualQ(double* quality, std::int32_t* notCounted, std::int32_t* counted) {
    const CDspCore::Hold held = holdAfterEnd();
    CDspExecParam answer = port_.run(k7167::fetchLastChanQualQ);
    const auto sum = answer.popReturnValue<double>();
    *notCounted = answer.popReturnValue<std::int32_t>();
    *counted = answer.popReturnValue<std::int32_t>();
    *quality = sum / sectorBytes();
}

std::int32_t Results::fetchRawDataSizeQ() {
    const CDspCore::Hold held = holdAfterEnd();
    return port_.read<std::int32_t>(k7167::fetchRawDataSizeQ);
}

std::int32_t Results::fetchSectRawDataSizeQ(std::int32_t sector) {
    const CDspCore::Hold held = holdAfterEnd();
    return port_.read<std::int32_t>(k7167::fetchSectRawDataSizeQ, valuesOf(sector));
}

/// Fetches until there are no more, and hands out each record with its number.
void Results::fetchChunks(const Records& records, const TakeRecord& take) {
    const auto announced = static_cast<std::size_t>(std::max(0, records.announced));
    for (std::size_t done = 0;;) {
        port_.errors.check(port_.attempt(records.command, records.values).status(), records.text);
        const std::size_t count = port_.dsp.dspPeek(kChunkCoun);
        if (count == 0) return;
        if (count > std::min(announced - done, dsp_mailbox::kParameterWords / records.words))
            port_.errors.errorReport(kDataCorrupt, records.text);
        const auto words = port_.errors.reporting(
            records.readText, [&] { return readArea<std::int32_t>(kXferBuf, count * records.words); });
        for (std::size_t i = 0; i < count; ++i)
            take(done++, &words[i * records.words]);
    }
}

void Results::fetchRawDataQ(std::int32_t* sectors, std::int32_t* positions, std::int32_t* read, std::int32_t* written) {
    const CDspCore::Hold held = holdAfterEnd();
    const auto count = port_.read<std::int32_t>(k7167::fetchRawDataSizeQ);
    if (count > 0) platform::requirePointers(driver_status::kOutOfRange, sectors, positions, read, written);
    port_.dsp.dspPoke(kRawReadPos, 0);
    auto take = [&](std::size_t i, const std::int32_t* record) {
        sectors[i] = record[0];
        positions[i] = record[1];
        read[i] = record[2];
        written[i] = record[3];
    };
    fetchChunks({.command = k7167::fetchRawDataQ, .words = 4, .announced = count}, take);
}

void Results::fetchSectRawDataQ(std::int32_t sector, std::int32_t* positions, std::int32_t* read,
                                std::int32_t* written) {
    const CDspCore::Hold held = holdAfterEnd();
    const auto count = port_.read<std::int32_t>(k7167::fetchSectRawDataSizeQ, valuesOf(sector));
    if (count > 0) platform::requirePointers(driver_status::kOutOfRange, positions, read, written);
    port_.dsp.dspPoke(kRawReadPos, 0);
    port_.dsp.dspPoke(kFetchSectNo, toDspWord(sector));
    auto take = [&](std::size_t i, const std::int32_t* record) {
        positions[i] = record[0];
        read[i] = record[1];
        written[i] = record[2];
    };
    fetchChunks({.command = k7167::fetchSectRawDataQ, .words = 3, .announced = count}, take);
}

/// What a data segment writes to a sector. Gives the number of bytes.
std::int32_t Results::sectRefDataQ(std::int32_t segment, std::int32_t sector, std::int32_t* data) {
    const auto bytes = static_cast<std::int32_t>(sectorBytes());
    port_.dsp.dspPoke(kFetchSectNo, toDspWord(sector));
    port_.dsp.dspPoke(kRefReadPos, 0);
    fetchChunks({.command = k7167::sectRefDataQ,
                 .values = valuesOf(segment),
                 .words = 1,
                 .announced = bytes,
                 .readText = "in fetchRefDataQ()"},
                [&](std::size_t i, const std::int32_t* byte) { data[i] = *byte; });
    return bytes;
}

void Results::sectUserDataQ(std::int16_t segment, std::int32_t sector, std::int32_t* data) {
    const CDspCore::Hold held = port_.dsp.hold();
    dataSegments_.requireDefined(segment, "sectUserDataQ()");
    port_.errors.require(0 <= sector && sector < port_.query(sectCoun)[0]);
    sectRefDataQ(segment, sector, data);
}

/// Rebuilds what was read from what was written and the records of wrong bytes.
void Results::fetchSectReadDataQ(std::int32_t sector, std::int32_t* data) {
    constexpr char text[] = "in fetchSectReadDataQ()";
    const CDspCore::Hold held = holdAfterEnd();
    const std::int32_t bytes = sectRefDataQ(kExpectedAtLastRead, sector, data);

    CDspExecParam answer = port_.attempt(fetchLastSectQ, valuesOf(sector));
    const auto errors = answer.popReturnValue<std::int32_t>();
    const bool isCorrupt = answer.popReturnValue<std::int32_t>() != 0;
    if (answer.status() != kOverflow) port_.errors.check(answer.status(), fetchLastSectQ.failure);
    if (isCorrupt) port_.errors.errorReport(kDataCorrupt, text);
    if (errors == 0 && answer.status() == 0) return; // after an overflow there may be errors without a count

    const auto count = port_.read<std::int32_t>(k7167::fetchSectRawDataSizeQ, valuesOf(sector));
    port_.dsp.dspPoke(kFetchSectNo, toDspWord(sector));
    port_.dsp.dspPoke(kRawReadPos, port_.dsp.dspPeek(kRawSectStart));
    auto take = [&](std::size_t, const std::int32_t* record) {
        const std::int32_t position = record[0];
        if (position < 0 || position >= bytes) port_.errors.errorReport(kDataCorrupt, text);
        data[position] = record[1];
    };
    fetchChunks({.command = k7167::fetchSectRawDataQ, .words = 3, .announced = count, .text = text}, take);
    if (port_.dsp.dspPeek(kRawDataStat) == kRawOverflow) port_.errors.errorReport(kOverflow, text);
}

} // namespace modules::k7167
