#include "core/sequence/results/buffers.h"

#include <algorithm>

namespace core {
namespace {

using Numbers = std::vector<double>;
using Integers = std::vector<std::int32_t>;

/// Room for a list that a module fills. It is not told how much room there is, and may send as many values as its
/// 16-bit count can announce, whatever the sequence expects.
template <typename T>
std::vector<T> roomFor(int expected = 0) {
    return std::vector<T>(std::max(expected, INT16_MAX));
}

template <typename T, typename... Columns>
std::vector<T> interleave(int count, const Columns&... columns) {
    std::vector<T> rows;
    rows.reserve(count * sizeof...(columns));
    for (int i = 0; i < count; ++i)
        (rows.push_back(columns[i]), ...);
    return rows;
}

/// Each column has one of the values of every point.
template <typename... Columns>
ResultBuffer bufferOf(std::int32_t status, int count, const Columns&... columns) {
    if (count < 1) return {};
    return {count, sizeof...(columns), status, interleave<double>(count, columns...)};
}

/// The statuses of the points are worth asking for only when the fetch reports something.
template <typename... Columns>
ResultBuffer pointsOf(ISysModule& system, std::int32_t (ISysModule::*qryStatuses)(std::int32_t*), std::int32_t status,
                      int count, const Columns&... columns) {
    Integers statuses = status != 0 ? roomFor<std::int32_t>(count) : Integers(count);
    if (status != 0) (system.*qryStatuses)(statuses.data());
    ResultBuffer buffer = bufferOf(status, count, columns...);
    for (int i = 0; i < count; ++i)
        buffer.statuses.insert(buffer.statuses.end(), buffer.length, statuses[i]);
    return buffer;
}

/// For a waveform of two columns whose length comes with it.
ResultBuffer traceOf(ISysModule& system, std::int32_t (ISysModule::*fetch)(std::int16_t*, double*, double*), int most) {
    Numbers first = roomFor<double>(most), second = roomFor<double>(most);
    std::int16_t count = 0;
    const std::int32_t status = (system.*fetch)(&count, first.data(), second.data());
    return bufferOf(status, count, first, second);
}

/// What the read channel tells of each point or sector; its fetches all write the two counts of reads.
struct BertColumns {
    Integers reads = roomFor<std::int32_t>(), notCounted = roomFor<std::int32_t>();
    Integers errors = roomFor<std::int32_t>(), errorStatuses = roomFor<std::int32_t>();
    Integers bursts = roomFor<std::int32_t>(), burstStatuses = roomFor<std::int32_t>();
    Numbers quality = roomFor<double>();
    std::int32_t errorStatus = 0, qualityStatus = 0;

    ResultBuffer buffer(int count) const {
        if (count < 1) return {};
        const std::int32_t status = errorStatus != 0 ? errorStatus : qualityStatus;
        ResultBuffer result = bufferOf(status, count, reads, notCounted, errors, quality, bursts);
        result.statuses = interleave<std::int32_t>(count, errorStatuses, errorStatuses, errorStatuses,
                                                   Integers(count, qualityStatus), burstStatuses);
        return result;
    }
};

template <typename Fetch>
const SectorRecords& keep(SectorRecords& kept, int sector, int count, Fetch fetch) {
    if (kept.sector == sector && kept.count == count) return kept;
    SectorRecords records{.sector = sector, .count = count};
    records.fields.fill(roomFor<std::int32_t>(count));
    records.status = fetch(records.fields[0].data(), records.fields[1].data(), records.fields[2].data());
    for (Integers& field : records.fields)
        field.resize(std::max(count, 0));
    return kept = std::move(records);
}

} // namespace

void SequenceResults::freeResultBuf() {
    points.clear();
    subsegments.clear();
    waves.clear();
    sectorErrors_ = sectorData_ = {};
}

ResultBuffer SequenceResults::fetchResultParam(int count) const {
    Numbers positive = roomFor<double>(count), negative = roomFor<double>(count);
    const std::int32_t status = system_.fetchResultParam(positive.data(), negative.data());
    return pointsOf(system_, &ISysModule::qryMeasStatParam, status, count, positive, negative);
}

ResultBuffer SequenceResults::fetchResultParamSubseg(int subsegment, int count) const {
    Numbers positive = roomFor<double>(count), negative = roomFor<double>(count);
    const std::int32_t status =
        system_.fetchResultParamSubseg(static_cast<std::int16_t>(subsegment), positive.data(), negative.data());
    return pointsOf(system_, &ISysModule::qryMeasStatParam, status, count, positive, negative);
}

ResultBuffer SequenceResults::fetchResultSa(int count) const {
    Numbers levels = roomFor<double>(count);
    const std::int32_t status = system_.fetchResultSa(levels.data());
    return pointsOf(system_, &ISysModule::qryMeasStatSa, status, count, levels);
}

ResultBuffer SequenceResults::fetchResultOptSa(int count) const {
    Numbers levels = roomFor<double>(count);
    const std::int32_t status = system_.fetchResultOptSa(levels.data());
    return pointsOf(system_, &ISysModule::qryMeasStatOptSa, status, count, levels);
}

ResultBuffer SequenceResults::fetchResultBert() const {
    BertColumns columns;
    std::int32_t *reads = columns.reads.data(), *notCounted = columns.notCounted.data();
    std::int16_t count = 0, otherCount = 0;
    columns.errorStatus =
        system_.fetchResultBertErrCoun(&count, columns.errorStatuses.data(), columns.errors.data(), reads, notCounted);
    columns.qualityStatus = system_.fetchResultBertChanQualMon(&otherCount, columns.quality.data(), reads, notCounted);
    if (system_.qryBertBurstSupport())
        system_.fetchResultBertBurstCoun(&otherCount, columns.burstStatuses.data(), columns.bursts.data(), reads,
                                         notCounted);
    return columns.buffer(count);
}

ResultBuffer SequenceResults::fetchWaveBert() const {
    std::uint16_t sectorLog = 0, rawLog = 0;
    system_.qryBertDataLogMode(&sectorLog, &rawLog);
    const int sectors = std::min<int>(system_.qryBertSectCoun(), INT16_MAX);
    if (sectors < 1) return {};

    BertColumns columns;
    std::int32_t *reads = columns.reads.data(), *notCounted = columns.notCounted.data();
    std::int16_t count = 0;
    if (sectorLog)
        columns.errorStatus = system_.fetchResultBertErrCounSect(&count, columns.errorStatuses.data(),
                                                                 columns.errors.data(), reads, notCounted);
    columns.qualityStatus = system_.fetchRawBertChanQualMon(&count, columns.quality.data());
    if (sectorLog && system_.qryBertBurstSupport())
        system_.fetchResultBertBurstCounSect(&count, columns.burstStatuses.data(), columns.bursts.data(), reads,
                                             notCounted);
    return columns.buffer(sectors);
}

ResultBuffer SequenceResults::fetchWave(Waveform wave) const {
    switch (wave) {
    case Waveform::amplitude:
        return traceOf(system_, &ISysModule::fetchTaaWaveParam, system_.qryPwWavePoinMaxParam());
    case Waveform::pulseWidth:
        return traceOf(system_, &ISysModule::fetchPwWaveParam, system_.qryPwWavePoinMaxParam());
    case Waveform::spectrum:
        return traceOf(system_, &ISysModule::fetchWaveSa, system_.qryWavePoinMaxSa());
    case Waveform::level:
        return traceOf(system_, &ISysModule::fetchLevelWaveSa, system_.qryLevelWavePoinMaxSa());
    case Waveform::optionalSpectrum:
        return traceOf(system_, &ISysModule::fetchWaveOptSa, system_.qryWavePoinMaxOptSa());
    case Waveform::baseline: {
        const int count = system_.qryBaseHistPoinParam();
        Numbers volts = roomFor<double>(count);
        Integers positive = roomFor<std::int32_t>(count), negative = roomFor<std::int32_t>(count);
        const std::int32_t status = system_.fetchBaseHistParam(volts.data(), positive.data(), negative.data());
        return bufferOf(status, count, volts, positive, negative);
    }
    case Waveform::oscilloscope: {
        const int count = system_.qryWavePoinDso();
        Numbers volts = roomFor<double>(count);
        const std::int32_t status = system_.fetchWaveDso(count, volts.data());
        return bufferOf(status, count, volts);
    }
    case Waveform::sectors:
        return fetchWaveBert();
    }
    return {};
}

const SectorRecords& SequenceResults::fetchRawBertSectErr(int sector, int count) {
    return keep(sectorErrors_, sector, count, [&](std::int32_t* first, std::int32_t* second, std::int32_t* third) {
        return system_.fetchRawBertErrCounSect(sector, first, second, third);
    });
}

const SectorRecords& SequenceResults::fetchRawBertUserData(int sector, int count) {
    return keep(sectorData_, sector, count, [&](std::int32_t* data, std::int32_t*, std::int32_t*) {
        return system_.fetchRawBertReadDataSect(sector, data);
    });
}

} // namespace core
