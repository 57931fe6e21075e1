// The results of one run, as the modules gave them. A module holds them only until its next run, so a sequence
// keeps copies here; when to fetch which is the sequence's business.
#pragma once

#include "core/sequence/configuration.h"

#include <array>
#include <cstdint>
#include <map>
#include <vector>

namespace core {

/// `count` points of `length` values each.
struct ResultBuffer {
    int count = 0;
    int length = 0;
    std::int32_t status = 0; // of the fetch
    std::vector<double> values = {};
    std::vector<std::int32_t> statuses = {}; // of each value; waveforms have none

    bool empty() const { return count == 0; }
};

/// Lists of records that the read channel made of one sector.
struct SectorRecords {
    int sector = -1;
    int count = 0;
    std::int32_t status = 0;
    std::array<std::vector<std::int32_t>, 3> fields = {};
};

enum class Waveform { amplitude, pulseWidth, baseline, oscilloscope, spectrum, level, optionalSpectrum, sectors };

class SequenceResults {
public:
    explicit SequenceResults(ISysModule& system) : system_(system) {}

    std::map<TestModule, ResultBuffer> points;
    std::map<int, ResultBuffer> subsegments;
    std::map<Waveform, ResultBuffer> waves;
    void freeResultBuf();

    // These only fetch. `count` is the number of points that the module had in the run.
    ResultBuffer fetchResultParam(int count) const;
    ResultBuffer fetchResultParamSubseg(int subsegment, int count) const;
    ResultBuffer fetchResultSa(int count) const;
    ResultBuffer fetchResultOptSa(int count) const;
    ResultBuffer fetchResultBert() const;
    ResultBuffer fetchWave(Waveform wave) const;

    // These keep the sector that was asked for last.
    const SectorRecords& fetchRawBertSectErr(int sector, int count);
    const SectorRecords& fetchRawBertUserData(int sector, int count);

private:
    ResultBuffer fetchWaveBert() const;

    ISysModule& system_;
    SectorRecords sectorErrors_, sectorData_;
};

} // namespace core
