// The K7164 parametric module as its driver shows it: settings, segments and sequences, and measurements of the rig's
// read signal with one pair of results for each point.
#pragma once

#include "rig/standins/driver.h"
#include "rig/standins/segments.h"

#include <array>
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

namespace rig::standins {

class Parametric {
public:
    static constexpr Status kNoData = status(0xBFFC0D32);
    static constexpr Status kOverRange = status(0x3FFC0D37);
    static constexpr std::array kErrorTexts{ErrorText{kNoData, "No measured data."},
                                            ErrorText{kOverRange, "The signal was above the range."}};
    static constexpr Identity kIdentity{"B", "B.01.04", "JP71640001"};

    enum Measurement : std::int16_t { taa = 0, baseline = 1, pulseWidth = 2, peakNoise = 16, baselineNoise = 17 };

    /// One part of a sequence: so many points with one segment of each kind.
    struct Step {
        std::int16_t points;
        std::uint32_t measPar, chanBitRate, chanBitRepPer, aper, trigDel, rang;
        bool uses(std::uint32_t segment) const;
    };

    struct Pair {
        double positive, negative;
    };
    struct Histogram {
        std::array<double, 256> volts;
        std::array<std::int32_t, 256> positiveCounts, negativeCounts;
    };
    struct Results {
        std::vector<Pair> points;
        std::vector<std::vector<Pair>> subsegments; // the same points, measured in one part of the gate each
        std::vector<Status> statuses;
        std::map<std::int16_t, std::vector<Pair>> raw; // along the track, by measurement
        std::optional<Histogram> histogram;
    };

    explicit Parametric(std::string name) : resource(std::move(name)) {}
    std::string resource;

    // After a reset, minimum, maximum.
    Setting<double, double> taaRef{{0.175, 0.005, 0.4}, {0.175, 0.005, 0.4}};
    Setting<double, double> baseRef{{0, -1.6, 1.6}, {0, -1.6, 1.6}};
    Setting<double> pwRef{{1e-8, 5e-10, 3.5e-8}};
    Setting<double, std::uint16_t> pwThr{{0.5, 0.2, 0.8}, {1, 0, 1}};
    Setting<double, std::uint16_t> basePllThr{{0.5, 0.2, 0.8}, {1, 0, 1}};
    Setting<std::int16_t> basePllRefSour{{0, 0, 1}};
    Setting<double> baseSampPhas{{0, -90, 90}};
    Setting<double> noiseRange{{0.08, 0.08, 0.8}};
    Setting<double> noiseFreq{{1e8, 0, 5e8}};
    Setting<std::int16_t> trigSour{{0, 0, 7}};
    Setting<std::int16_t> trigPol{{0, 0, 1}};
    Setting<std::int16_t> gatePol{{0, 0, 1}};
    Setting<std::uint16_t> segLoopMode{{0, 0, 1}};
    Limited<double> gateAper{1e-5, 1e-5, 0.025}; // as reported; segments go down to half of it
    Limited<double> histAper{1e-6, 1e-6, 0.025};
    std::vector<double> subsegmentLengths;

    Segments<std::int16_t> measPar{0, 17, isMeasurement};
    Segments<double> chanBitRate{4e6, 3e9};
    Segments<std::int16_t> chanBitRepPer{1, 128};
    Segments<double> aper{5e-6, 0.025};
    Segments<double> trigDel{0, 0.025};
    Segments<double> rang{0.08, 0.8};

    /// Refuses a segment that a sequence uses.
    template <typename T>
    void removeSegment(Segments<T>& segments, std::uint32_t segment) {
        if (isUsed(segment)) throw Failure{kSegmentInUse};
        segments.remove(segment);
    }
    std::uint32_t defineSequence(std::vector<Step> steps);
    Numbered<std::vector<Step>> sequences;

    // A start only arms the module.
    void startSequence(std::uint32_t sequence);
    void startHistogram(std::int32_t samples, double triggerDelay, double aperture, double range);
    Readings readings;
    /// Of what was started last; fails when that was nothing, or was aborted.
    const Results& results() const;

private:
    struct Point {
        std::int16_t measurement;
        double range;           // volts
        double delay, aperture; // seconds
    };

    bool isUsed(std::uint32_t segment) const;
    static bool isMeasurement(std::int16_t code);
    std::vector<Point> pointsOf(const std::vector<Step>& steps);
    void start(std::size_t count, Readings::Take take);
    Pair measure(std::int16_t measurement, const Arc& gate) const;
    void measurePoint(const Point& point);
    void measureAlongTrack(const Point& point);

    Results results_;
    bool isComplete_ = false;
};

} // namespace rig::standins
