// How the read channel module runs its sequences on the disk of the signal model, and what it answers about them.
#include "rig/modules/k7167.h"

#include "modules/vmxt7167/commands.h"
#include "rig/signal/channel_data.h"
#include "rig/signal/point_walk.h"
#include "rig/signal/signal_model.h"

#include <algorithm>
#include <cmath>

namespace rig {

namespace manual = modules::k7167;
using platform::Clock;

namespace {

enum Operation : std::uint32_t { kWrite = 1 }; // all others read
enum SegmentType { kOperations, kDataSegments, kRegisters };

enum : std::int16_t { kUnknownHandle = -10, kInvalidSetup = -11, kOverflow = -30, kNoPattern = -82 };

constexpr double kBitRateHz = 2e8;
constexpr auto kRevolution = std::chrono::microseconds(8333);
constexpr std::size_t kMostRawRecords = 0x4000;
constexpr double kMostErrors = 0x7FFFFFFF;
constexpr std::uint32_t kErrorOverflow = 0x3, kBurstOverflow = 0xC;

// Result areas and variables in the processor's memory.
constexpr std::uint32_t kPointAreas = 0x413400;  // errors, not counted, counted, quality, bursts, status
constexpr std::uint32_t kSectorAreas = 0x414C00; // errors, not counted, counted, raw quality, bursts, status
constexpr std::uint32_t kAreaWords = 0x400;
constexpr std::uint32_t kRawReadPosition = 0x413101;
constexpr std::uint32_t kRawSectorStart = 0x413102;
constexpr std::uint32_t kRawState = 0x413103; // kRawOverflow when records are missing
constexpr std::uint32_t kRawOverflow = 0x20000;
constexpr std::uint32_t kChunkCount = 0x413105;
constexpr std::uint32_t kFetchSector = 0x413106;
constexpr std::uint32_t kReferencePosition = 0x413107;

/// A segment shorter than the points repeats its last value.
std::uint32_t valueAt(const std::vector<std::uint32_t>& values, std::size_t point) {
    return values.empty() ? 0 : values[std::min(point, values.size() - 1)];
}

/// The channel codes its data: a 1 is a transition, and the sync mark gives one to data without any.
Pattern coded(const std::vector<bool>& data) {
    ChannelData track{};
    track.bits = data;
    track.bits.insert(track.bits.begin(), true);
    return track.onTrack(kBitRateHz);
}

} // namespace

const Recording& K7167::DataSegment::onTrack() { return recording ? *recording : recording.emplace(coded(bits)); }

std::int16_t K7167::selectSequence(DspCommand& command) {
    state_.selectedSequence = command.take();
    return state_.sequences.contains(state_.selectedSequence) ? 0 : kUnknownHandle;
}

std::int16_t K7167::startSequence(DspCommand&) {
    auto found = state_.sequences.find(state_.selectedSequence);
    if (found == state_.sequences.end()) return kUnknownHandle;
    if (isMeasuring()) return kInvalidSetup;
    state_.points.clear();
    applyRegisters(manual::allocSeqRegs.code(), 0);
    PointWalk walk(found->second);
    auto nextPoint = [this, walk]() mutable -> std::optional<Clock::duration> {
        if (const auto point = walk.next()) return doPoint(point->step, point->index);
        applyRegisters(manual::allocSeqRegs.code(), 1);
        applyRegisters(manual::allocOperRegs.code(), 0);
        return std::nullopt;
    };
    measure(nextPoint,
            {walk.points(), backplaneLine(setting(manual::trigSour)), backplaneLine(setting(manual::armSour))});
    return 0;
}

std::int16_t K7167::selectOperation(DspCommand& command) {
    state_.selectedOperation = command.take<std::uint32_t>();
    state_.selectedDataSegment = command.take<std::uint32_t>() % 4;
    bool isDefined = state_.dataSegments[state_.selectedDataSegment].type != 0;
    return isDefined ? 0 : kNoPattern;
}

/// Once, or each revolution until an abort.
std::int16_t K7167::startOperation(DspCommand& command) {
    if (isMeasuring()) return kInvalidSetup;
    state_.points.clear();
    measure([this, once = command.number == manual::startOper.code(),
             done = false]() mutable -> std::optional<Clock::duration> {
        if (once && done) return std::nullopt;
        done = true;
        state_.points.clear();
        return std::max<Clock::duration>(kRevolution, operate(state_.selectedOperation, state_.selectedDataSegment));
    });
    return 0;
}

Clock::duration K7167::doPoint(const Step& step, std::size_t point) {
    auto values = [&](SegmentType type) -> const std::vector<std::uint32_t>& {
        return state_.segments[step.segments[type]].values;
    };
    // Pairs of address and field, and last how many of them belong to a point.
    const auto& registers = values(kRegisters);
    const std::size_t fields = registers.size() / 2;
    const std::size_t perPoint = fields ? registers.back() : 0;
    for (std::size_t i = point * perPoint; i < std::min(fields, (point + 1) * perPoint); ++i) {
        std::uint32_t field = registers[2 * i + 1];
        setRegister({static_cast<std::int32_t>(registers[2 * i]), static_cast<std::int32_t>(field >> 24),
                     static_cast<std::int32_t>(field >> 16 & 0xFF), field & 0xFFFF});
    }
    return operate(valueAt(values(kOperations), point), valueAt(values(kDataSegments), point) % 4);
}

/// Gives how long the operation takes.
Clock::duration K7167::operate(std::uint32_t operation, std::uint32_t dataSegment) {
    const auto gate = std::chrono::duration<double>(state_.gatePeriodSeconds * setting(manual::sectCoun));
    if (operation == kWrite) {
        applyRegisters(manual::allocOperRegs.code(), 2);
        signalModel().write(state_.dataSegments[dataSegment].onTrack(),
                            trigger() ? trigger()->restOfTurn() : kWholeTurn);
        return std::chrono::duration_cast<Clock::duration>(gate);
    }
    applyRegisters(manual::allocOperRegs.code(), 1);
    state_.readDataSegment = dataSegment;
    readTrack();
    return std::chrono::duration_cast<Clock::duration>(gate * setting(manual::readErrRep));
}

void K7167::readTrack() {
    SignalModel& disk = signalModel();
    const double bitErrorRate = disk.readBitErrorRate(&state_.dataSegments[state_.readDataSegment].onTrack());
    const double byteErrorRate = 1 - std::pow(1 - bitErrorRate, setting(manual::byteLeng));
    // Noise in thousandths of the signal, for each byte.
    const double noise = std::min(1000.0, 1000 * disk.readNoiseVolts() / disk.readAmplitudeVolts());
    const double quality = setting(manual::sectDataLeng) * noise;

    state_.sectors.clear();
    state_.rawRecords.clear();
    state_.rawOverflow = false;
    Count total{.quality = quality};
    for (std::uint32_t sector = 0; sector < setting(manual::sectCoun); ++sector) {
        if (auto state = state_.sectorStates.find(sector); state != state_.sectorStates.end() && state->second == 0)
            continue;
        Count count = readSector(sector, byteErrorRate);
        count.quality = quality;
        total.errorBytes = static_cast<std::uint32_t>(std::min(kMostErrors, 0.0 + total.errorBytes + count.errorBytes));
        total.bursts = static_cast<std::uint32_t>(std::min(kMostErrors, 0.0 + total.bursts + count.bursts));
        total.notCounted += count.notCounted;
        total.counted += count.counted;
        state_.sectors.push_back(count);
    }
    if (total.errorBytes >= kMostErrors) total.status |= kErrorOverflow;
    if (total.bursts >= kMostErrors) total.status |= kBurstOverflow;
    state_.points.push_back(total);
}

/// Reads a sector as often as the repetition says. The last read is kept byte by byte, where raw data are wanted.
K7167::Count K7167::readSector(std::uint32_t sector, double byteErrorRate) {
    const std::uint32_t bytes = setting(manual::sectDataLeng), repetitions = setting(manual::readErrRep);
    double errors = 0;
    auto addReads = [&](double reads) {
        double expected = reads * bytes * byteErrorRate;
        if (expected > 0)
            errors += static_cast<double>(std::poisson_distribution<std::int64_t>(expected)(state_.noise));
    };
    if (setting(manual::rawDataAccStat) != 0 && !state_.rawOverflow) {
        addReads(repetitions - 1.0);
        const std::vector<std::uint32_t> written = sectorData(state_.readDataSegment);
        const std::uint32_t allBits = 0xFFFFFFFFu >> (32 - setting(manual::byteLeng));
        std::geometric_distribution<std::uint64_t> gap(byteErrorRate);
        for (std::uint64_t position = gap(state_.noise); position < bytes; position += 1 + gap(state_.noise)) {
            ++errors;
            if (state_.rawRecords.size() == kMostRawRecords) {
                state_.rawOverflow = true;
                break;
            }
            std::uint32_t wrongBit = 1u << state_.noise() % setting(manual::byteLeng) & allBits;
            std::uint32_t byte = written[position];
            state_.rawRecords.push_back({sector, static_cast<std::uint32_t>(position), byte ^ wrongBit, byte});
        }
    } else {
        addReads(repetitions);
    }

    Count count;
    const double ratio = errors / bytes / repetitions;
    const bool isCounted = state_.errorThreshold == 0 || ratio <= state_.errorThreshold;
    (isCounted ? count.counted : count.notCounted) = repetitions;
    if (isCounted) {
        count.errorBytes = static_cast<std::uint32_t>(std::min(errors, kMostErrors));
        // Runs of wrong bytes as long as the threshold.
        count.bursts =
            static_cast<std::uint32_t>(count.errorBytes * std::pow(byteErrorRate, setting(manual::burstLengThr) - 1.0));
    }
    return count;
}

/// The bits of a data segment, repeated over the sector and cut into read-channel bytes.
std::vector<std::uint32_t> K7167::sectorData(std::uint32_t dataSegment) const {
    const std::vector<bool>& bits = state_.dataSegments[dataSegment].bits;
    const std::uint32_t byteLength = setting(manual::byteLeng);
    std::vector<std::uint32_t> data(setting(manual::sectDataLeng));
    if (bits.empty()) return data;
    std::size_t bit = 0;
    for (std::uint32_t& byte : data)
        for (std::uint32_t i = 0; i < byteLength; ++i, bit = bit + 1 == bits.size() ? 0 : bit + 1)
            byte = byte << 1 | bits[bit];
    return data;
}

void K7167::setResults(std::vector<Count> points) {
    std::lock_guard lock(mutex_);
    state_.points = points;
    state_.sectors = std::move(points);
}

std::int16_t K7167::fetch(DspCommand& command) {
    const auto operation = command.take();
    const Count last = state_.points.empty() ? Count{} : state_.points.back();

    auto fill = [&](const std::vector<Count>& counts, std::uint32_t areas, bool isSectors) {
        for (std::uint32_t i = 0; i < std::min<std::size_t>(counts.size(), kAreaWords); ++i) {
            const Count& count = counts[i];
            std::uint32_t quality = isSectors ? static_cast<std::uint32_t>(count.quality)
                                              : std::bit_cast<std::uint32_t>(static_cast<float>(count.quality));
            std::uint32_t area = areas + i;
            for (std::uint32_t value :
                 {count.errorBytes, count.notCounted, count.counted, quality, count.bursts, count.status}) {
                setMemory(area, value);
                area += kAreaWords;
            }
        }
        command.give(counts.size());
    };
    auto sectorRecords = [&](std::uint32_t sector) {
        return std::count_if(state_.rawRecords.begin(), state_.rawRecords.end(),
                             [&](const RawRecord& record) { return record.sector == sector; });
    };

    switch (operation) {
    case manual::fetchQ.number.operation:
    case manual::fetchChanQualQ.number.operation:
    case manual::fetchBurstQ.number.operation:
        fill(state_.points, kPointAreas, false);
        return 0;
    case manual::fetchSectQ.number.operation:
    case manual::fetchRawChanQualQ.number.operation:
    case manual::fetchSectBurstQ.number.operation:
        fill(state_.sectors, kSectorAreas, true);
        return 0;
    case manual::fetchRawDataSizeQ.number.operation:
        command.give(state_.rawRecords.size());
        return 0;
    case manual::fetchRawDataQ.number.operation:
        fetchRawRecords(std::nullopt);
        return 0;
    case manual::fetchSectRawDataSizeQ.number.operation:
        command.give(sectorRecords(command.take<std::uint32_t>()));
        return 0;
    case manual::fetchSectRawDataQ.number.operation:
        fetchRawRecords(memory(kFetchSector));
        return 0;
    case manual::sectRefDataQ.number.operation:
        fetchSectorData(command.take());
        return 0;
    case manual::fetchLastQ.number.operation:
        command.give(last.errorBytes);
        command.give(last.notCounted);
        command.give(last.counted);
        return 0;
    case manual::fetchLastChanQualQ.number.operation:
        command.give(last.quality);
        command.give(last.notCounted);
        command.give(last.counted);
        return 0;
    case manual::fetchLastBurstQ.number.operation:
        command.give(last.bursts);
        command.give(last.notCounted);
        command.give(last.counted);
        return 0;
    case manual::fetchLastSectQ.number.operation: {
        auto sector = command.take<std::uint32_t>();
        auto first = std::find_if(state_.rawRecords.begin(), state_.rawRecords.end(),
                                  [&](const RawRecord& record) { return record.sector == sector; });
        setMemory(kRawSectorStart, static_cast<std::uint32_t>(first - state_.rawRecords.begin()));
        command.give(sectorRecords(sector));
        command.give(0);
        return state_.rawOverflow ? kOverflow : 0;
    }
    default:
        return kInvalidSetup;
    }
}

/// The next records from the read position on, four words each, or three for those of one sector.
void K7167::fetchRawRecords(std::optional<std::uint32_t> sector) {
    constexpr std::uint32_t kMostInAChunk = 1024;
    std::vector<std::uint32_t> words;
    std::uint32_t position = memory(kRawReadPosition), count = 0;
    for (; position < state_.rawRecords.size() && count < kMostInAChunk; ++position) {
        const RawRecord& record = state_.rawRecords[position];
        if (sector && record.sector != *sector) continue;
        if (!sector) words.push_back(record.sector);
        words.insert(words.end(), {record.position, record.read, record.written});
        ++count;
    }
    setMemory(modules::dsp_mailbox::kParameters, words);
    setMemory(kRawReadPosition, position);
    setMemory(kChunkCount, count);
    setMemory(kRawState, state_.rawOverflow ? kRawOverflow : 0);
}

/// The next bytes that a data segment writes to a sector; -1 stands for what the last read expected.
void K7167::fetchSectorData(std::int32_t dataSegment) {
    const auto data =
        sectorData(dataSegment < 0 ? state_.readDataSegment : static_cast<std::uint32_t>(dataSegment) % 4);
    const std::size_t first = std::min<std::size_t>(memory(kReferencePosition), data.size());
    const std::size_t count = std::min<std::size_t>(data.size() - first, modules::dsp_mailbox::kParameterWords);
    setMemory(modules::dsp_mailbox::kParameters, std::span(data).subspan(first, count));
    setMemory(kReferencePosition, static_cast<std::uint32_t>(first + count));
    setMemory(kChunkCount, static_cast<std::uint32_t>(count));
}

void K7167::applyRegisters(std::uint32_t command, std::uint32_t list) {
    if (auto found = state_.registerLists.find({command, list}); found != state_.registerLists.end())
        for (const RegisterField& field : found->second)
            setRegister(field);
}

} // namespace rig
