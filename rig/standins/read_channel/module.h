// The K7167 read channel module of revisions A and B as its driver shows it: settings, patterns and sequences that
// write the rig's disk and count the errors of reading it, one point for each trigger; a count of errors takes one for
// each of its repetitions.
#pragma once

#include "rig/signal/channel_data.h"
#include "rig/standins/read_channel/channel_ic.h"
#include "rig/standins/read_channel/statuses.h"
#include "rig/standins/read_channel/track_reading.h"
#include "rig/standins/segments.h"

#include <array>
#include <cstdint>
#include <optional>
#include <random>
#include <string>
#include <utility>
#include <vector>

namespace rig::standins::read_channel {

class Module {
public:
    static constexpr std::array kErrorTexts{
        ErrorText{kNoData, "No measured data."},
        ErrorText{kOverflow, "A counter has overflowed."},
        ErrorText{kNoPatternPlace, "All data segments are defined."},
        ErrorText{kWrongPattern, "The data segment is not defined, or of another type."},
        ErrorText{kInvalidSetup, "The set-up is invalid."},
    };
    static constexpr Identity kIdentity{"B", "B.02.01", "JP71670001"};
    static constexpr bool kWrites = true;
    static constexpr double kCodeRate = 17.0 / 16; // channel bits for each user bit
    static constexpr std::int32_t kSyncBytes = 4;
    static constexpr std::int16_t kTestSignals = 2;

    explicit Module(std::string name) : resource(std::move(name)) {}
    std::string resource;

    // After a reset, minimum, maximum.
    Setting<std::int16_t> writGatePol{{0, 0, 1}}, readGatePol{{0, 0, 1}}, trigPol{{0, 0, 1}}, clocSour{{0, 0, 1}};
    Setting<std::int16_t> trigSour{{0, 0, 7}};
    Setting<double> trigDel{{0, 0, 0.025}};
    Setting<double> gateJitter{{0, 0, 1e-4}};
    Setting<std::uint16_t> outpFfl{{1, 0, UINT16_MAX}}, precStat{{0, 0, UINT16_MAX}};
    Setting<double> refCloc{{2.5e7, 1e6, 1e8}};
    Setting<double> userDataRate{{1e8, 5e7, 5e8}};
    Setting<double> inpRang{{0.3, 0, 100}};
    Setting<double> erasFreq{{5e8, 1e6, 5e8}};
    Setting<std::int32_t> sectCoun{{32, 1, 1024}};
    Setting<std::int32_t> sectDataLeng{{512, 12, 1000000}};
    Setting<std::int32_t> sectPrePattLeng{{100, 28, 50000}};
    Setting<std::int32_t> tracPrePattLeng{{1000, 0, 1000000}};
    Setting<std::int32_t> gapLeng{{30, 1, 10000000}};
    Setting<std::int16_t, std::uint16_t, std::uint16_t> writDataMode{
        {0, 0, 18}, {0, 0, UINT16_MAX}, {0, 0, UINT16_MAX}};
    Setting<std::int32_t> readErrRep{{1, 1, INT32_MAX}};
    Setting<std::uint16_t, std::uint16_t> dataLogMode{{1, 0, UINT16_MAX}, {1, 0, 1}};
    Setting<double> filtProgFc{{5e7, 1e6, 2.5e8}};
    Setting<double> filtProgBoost{{6, 0, 15}}; // dB
    Setting<std::int16_t> detType{{1, 0, 3}};
    Setting<std::int16_t> testSignSel{{0, 0, kTestSignals - 1}};
    /// By kind of bit pattern, and by number; a property has one value.
    Setting<double>& precVal(std::int16_t pattern);
    Setting<double>& property(std::int32_t number);

    /// The time of all sectors. Setting it widens the gaps between them.
    double trackPeriod() const;
    void setTrackPeriod(double seconds);
    std::int32_t sectorBytes() const { return sectPrePattLeng.value() + kSyncBytes + sectDataLeng.value(); }

    enum PatternType : std::int16_t { repetitive = 0, chirp = 1, erase = 2, pseudoRandom = 3, block = 5 };
    struct Pattern {
        PatternType type;
        std::int32_t first, second; // the numbers that defined it
        ChannelData data;
    };
    std::int16_t addPattern(PatternType type, std::int32_t first, std::int32_t second = 0,
                            const std::uint8_t* bits = nullptr);
    const Pattern& pattern(std::int16_t number, std::optional<PatternType> type = {}) const;
    void clearPattern(std::int16_t number);
    std::vector<std::uint16_t> sectorData(std::int16_t number) const;

    enum Operation : std::int16_t { write = 1, countErrors = 2 }; // 3 and 4 read as well
    struct Registers {
        std::int16_t perPoint;
        std::vector<Field> fields;
    };
    struct Step {
        std::int16_t points;
        std::uint32_t oper, dataSeg, registers;
    };
    Segments<std::int16_t> oper{1, 4};
    Segments<std::int16_t> dataSeg{0, kPatterns - 1};
    Numbered<Registers> registers;
    Numbered<std::vector<Step>> sequences;
    /// Refuses a segment that a sequence uses.
    template <typename Store>
    void removeSegment(Store& segments, std::uint32_t segment) {
        if (isUsed(segment)) throw Failure{kSegmentInUse};
        segments.remove(segment);
    }
    std::uint32_t defineSequence(std::vector<Step> steps);

    void startSequence(std::uint32_t sequence);
    Readings readings;
    /// Of the sequence that was started last; they fail when it has not read, or was aborted.
    const std::vector<Count>& points() const;
    const TrackReading& lastReading() const;

    ChannelIc ic;
    /// The module optimises one register at a time.
    std::uint32_t beginOptimisation(std::int16_t category, std::uint32_t registerSegment);
    bool continueOptimisation(std::uint32_t handle) { return optimisation(handle).endRun(ic); }
    void endOptimisation(std::uint32_t handle);

    // The quality counter clips at its range. Each adjustment widens it a step when the noise, that of the last read
    // or a given one, is beyond it, and tells whether it did.
    void narrowQualityRange() { qualityRange_ = kNarrowestRange; }
    bool adjustQualityRange(std::optional<double> noise = {});

private:
    static constexpr std::int16_t kPatterns = 6;
    static constexpr double kNarrowestRange = 4, kWidestRange = 4096; // thousandths of the signal

    struct Point {
        std::int16_t operation, pattern;
        std::vector<Field> fields;
        bool isOptimised;
    };

    bool isUsed(std::uint32_t segment) const;
    double byteSeconds() const { return kByteBits / userDataRate.value(); }
    Optimisation& optimisation(std::uint32_t handle);
    std::vector<Point> pointsOf(const std::vector<Step>& steps);
    rig::Pattern onTrack(std::int16_t number);
    void doPoint(const Point& point);
    void readTrack(std::int16_t number);

    std::vector<Setting<double>> precVals_{4, Setting<double>{{0, -1e-8, 1e-8}}};
    std::vector<Setting<double>> properties_{16, Setting<double>{{0, -1e12, 1e12}}};
    std::array<std::optional<Pattern>, kPatterns> patterns_;
    std::optional<Optimisation> optimisation_;
    std::uint32_t optimisationHandle_ = 0;
    double qualityRange_ = kWidestRange, noise_ = 0;
    std::vector<Count> points_;
    std::optional<TrackReading> lastReading_;
    bool isComplete_ = false;
    std::mt19937 chance_; // the same in every run
};

} // namespace rig::standins::read_channel
