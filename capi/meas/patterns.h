// Data patterns as measurements see them: how long one is and which frequency it has, and the optional patterns of the
// core that some measurements write, so that they leave the user's own patterns alone.
#pragma once

#include "capi/meas/common.h"

#include <array>
#include <cstdint>
#include <string>

namespace capi {

/// The bits of a pattern, a character "0" or "1" for each.
std::string patternBits(Core&, std::int16_t number);

/// After how many bits the signal repeats: twice the pattern's length when it has an odd number of transitions.
std::int32_t patternCycleLength(Core&, std::int16_t number);

/// The frequency at which the signal of a pattern repeats. The selectors 0 to 4 are those patterns; -1 and
/// kNarrowBandPattern are the selected one. Any other gives -1.
double patternFrequency(Core&, std::int16_t selector, double bitRate);
inline constexpr std::int16_t kNarrowBandPattern = 5;

/// Whether a measurement can be told to write it: one of the user's, the selected or an erase pattern.
bool isValidWritePattern(std::int16_t number);

enum class OptPatternKind {
    period1,
    period3,
    period15,
    tripleTrackAdjacent,
    absolutePolarity,
    stability,
    rollOff,
    shnr,
    burst,
    stabilityAbs,
    snrTripleTrackAdjacent,
    snrTripleTrackNsAdjacent,
    positionControlMark,
};

/// One optional pattern of each kind, from construction to destruction.
class OptionalPatterns {
public:
    explicit OptionalPatterns(Core&);
    OptionalPatterns(const OptionalPatterns&) = delete;
    ~OptionalPatterns() { clear(); }

    /// The number by which the core knows it.
    std::int16_t operator[](OptPatternKind kind) const { return numbers_[static_cast<std::size_t>(kind)]; }

    /// For the kinds that stand for a pattern of the user's choice.
    void select(OptPatternKind, std::int16_t source);
    std::int16_t selected(OptPatternKind) const;
    void positionControlMarkPattern(std::int16_t source);

    void burstPattern(std::int16_t format, std::int32_t bits, const char* text);

    void absolutePolarityPatternMode(std::int16_t mode);
    std::int16_t absolutePolarityPatternModeQ() const { return usersPolarityPattern_; }
    void absolutePolarityPattern(std::int16_t format, std::int32_t bits, const char* text);
    void absolutePolarityPatternQ(std::int16_t format, std::int32_t* bits, char* text);
    /// Lets the default pattern follow the isolated pulse; nothing while the user's own is in force.
    void updateAbsolutePolarityDefaultPattern(bool force);

private:
    static constexpr std::size_t kKinds = static_cast<std::size_t>(OptPatternKind::positionControlMark) + 1;

    void create(OptPatternKind);
    void load(OptPatternKind, std::int16_t format, std::int32_t bits, const char* text);
    void clear() noexcept;

    Core& core_;
    std::array<std::int16_t, kKinds> numbers_{}; // 0 until created
    bool usersPolarityPattern_ = false;
    std::int16_t isolatedPulseLength_ = -1; // for which the default polarity pattern was built
};

} // namespace capi
