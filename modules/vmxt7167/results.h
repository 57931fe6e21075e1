// What the module has counted, and the data behind it. The numbers come as results of a fetch command, or stand in the
// processor's memory, where they are read in blocks. A fetch waits for the end of the measurement, then holds the
// module.
#pragma once

#include "modules/common/dsp/command_port.h"
#include "modules/vmxt7167/commands.h"
#include "modules/vmxt7167/data_segments.h"

#include <cstdint>
#include <functional>
#include <vector>

namespace modules::k7167 {

/// A kind of error count: the command that brings it into the processor's memory, and where it stands there, one word
/// for each read point or sector.
struct CountFetch {
    const Command& command;
    std::uint32_t errors, notCounted, counted, status; // areas
    std::uint32_t overflow;                            // bits of a status word that say so
};

// clang-format off
//                                 errors    not counted counted status    overflow
inline constexpr CountFetch
    pointErrors  {fetchQ,          0x413400, 0x413800, 0x413C00, 0x414800, 0x3},
    pointBursts  {fetchBurstQ,     0x414400, 0x413800, 0x413C00, 0x414800, 0xC},
    sectorErrors {fetchSectQ,      0x414C00, 0x415000, 0x415400, 0x416000, 0x3},
    sectorBursts {fetchSectBurstQ, 0x415C00, 0x415000, 0x415400, 0x416000, 0xC};
// clang-format on

class Results {
public:
    Results(CommandPort& port, DataSegments& dataSegments) : port_(port), dataSegments_(dataSegments) {}

    void burstThr(std::int16_t length, std::int16_t flag);
    void burstThrQ(std::int16_t* length, std::int16_t* flag);

    /// Fills the arrays also when the module reports a failure with its numbers. `sectors` are all that were read.
    void fetch(const CountFetch& what, std::int16_t* count, std::int32_t* statuses, std::int32_t* errors,
               std::int32_t* sectors, std::int32_t* notCounted);
    void fetchChanQualQ(std::int16_t* count, double* quality, std::int32_t* sectors, std::int32_t* notCounted);
    void fetchRawChanQualQ(std::int16_t* count, double* quality);

    // Totals of the last read point
    void fetchLast(const Command& what, std::int32_t* errors, std::int32_t* notCounted, std::int32_t* counted);
    void fetchLastChanQualQ(double* quality, std::int32_t* notCounted, std::int32_t* counted);

    // Records of wrong bytes. Their arrays may be null while there are none.
    std::int32_t fetchRawDataSizeQ();
    std::int32_t fetchSectRawDataSizeQ(std::int32_t sector);
    void fetchRawDataQ(std::int32_t* sectors, std::int32_t* positions, std::int32_t* read, std::int32_t* written);
    void fetchSectRawDataQ(std::int32_t sector, std::int32_t* positions, std::int32_t* read, std::int32_t* written);

    void sectUserDataQ(std::int16_t segment, std::int32_t sector, std::int32_t* data);
    void fetchSectReadDataQ(std::int32_t sector, std::int32_t* data);

private:
    struct Fetched {
        platform::Status status;
        std::size_t count;
    };
    /// Records that come chunk by chunk.
    struct Records {
        const Command& command;
        Values values = {};
        std::size_t words;      // of each
        std::int32_t announced; // more are damaged data
        const char* text = command.failure;
        const char* readText = text;
    };
    using TakeRecord = std::function<void(std::size_t number, const std::int32_t* record)>;

    [[nodiscard]] CDspCore::Hold holdAfterEnd();
    double sectorBytes();
    Fetched fetchCount(const Command& command);
    template <typename Number>
    std::vector<Number> readArea(std::uint32_t address, std::size_t count);
    void checkQuality(platform::Status status, const char* text);
    void fetchChunks(const Records& records, const TakeRecord& take);
    std::int32_t sectRefDataQ(std::int32_t segment, std::int32_t sector, std::int32_t* data);

    CommandPort& port_;
    DataSegments& dataSegments_;
};

} // namespace modules::k7167
