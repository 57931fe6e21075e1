// The patterns of the data generator: 80 slots, of which fifteen have a fixed purpose and sixteen are made on demand,
// and the three erase patterns. The selected pattern and the erase pattern in force only stand for one of these, so a
// sequence that uses them follows the selection.
#pragma once

#include "core/sequencer/patterns/owned_pattern.h"

#include <array>
#include <cstdint>

namespace core {

class TKR7300CORE_API DataPatterns {
public:
    static constexpr std::int16_t kFixedSlots[] = {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 20, 21, 22, 23};

    explicit DataPatterns(SequencerContext& context) : context_(context) {}
    ~DataPatterns();

    void create();
    void destroy();

    // For the rest of the sequencer. Each refuses a number that names no pattern.
    CTestDataPattern& slot(std::int16_t number) const;
    CTestDataPattern& slotOrEraseOfType(std::int16_t code) const;
    /// Any code of pattern::.
    CTestDataPattern& byCode(std::int16_t code) const;

    void selectPattern(std::int16_t number);
    std::int16_t selectPatternQ() const { return selectedSlot_; }
    void patternDataQ(std::int16_t number, std::int16_t format, std::int32_t* bits, char* text) const;

    void eraseType(std::int16_t type);
    std::int16_t eraseTypeQ() const { return eraseType_; }
    void eraseAcFrequency(double hertz);
    double eraseAcFrequencyQ() const { return context_.environment.erasFreq; }

    // Repetitive patterns.
    void hfPattern(std::int16_t repetition) { repeat(slot(pattern::kHighFrequency), repetition); }
    void hfPatternQ(std::int16_t* repetition) const { clearAndQuery(pattern::kHighFrequency, repetition); }
    void lfPattern(std::int16_t repetition) { repeat(slot(pattern::kLowFrequency), repetition); }
    void lfPatternQ(std::int16_t* repetition) const { clearAndQuery(pattern::kLowFrequency, repetition); }
    void isolatedPulsePattern(std::int16_t repetition) { repeat(slot(pattern::kIsolatedPulse), repetition); }
    int isolatedPulsePatternQ() const { return slot(pattern::kIsolatedPulse).qryPatRep(); }
    void overwriteHfPattern(std::int16_t repetition) { repeat(slot(pattern::kOverwriteHf), repetition); }
    int overwriteHfPatternQ() const { return slot(pattern::kOverwriteHf).qryPatRep(); }
    void overwriteLfPattern(std::int16_t repetition) { repeat(slot(pattern::kOverwriteLf), repetition); }
    int overwriteLfPatternQ() const { return slot(pattern::kOverwriteLf).qryPatRep(); }
    void repetitivePattern(std::int16_t repetition) { repetitivePatternEx(pattern::kRepetitive, repetition); }
    int repetitivePatternQ() const { return repetitivePatternExQ(pattern::kRepetitive); }
    void repetitivePatternEx(std::int16_t number, std::int16_t repetition) {
        repeat(repetitiveSlot(number, Slots::fixed), repetition);
    }
    int repetitivePatternExQ(std::int16_t number) const { return repetitiveSlot(number, Slots::fixed).qryPatRep(); }
    void optRepetitivePattern(std::int16_t number, std::int16_t repetition) {
        repeat(repetitiveSlot(number, Slots::alsoOptional), repetition);
    }
    int optRepetitivePatternQ(std::int16_t number) const {
        return repetitiveSlot(number, Slots::alsoOptional).qryPatRep();
    }

    // Pseudo-random and other computed patterns.
    void prbsPattern(std::int32_t polynomial) { randomize(slot(pattern::kPrbs), polynomial); }
    std::int32_t prbsPatternQ() const { return slot(pattern::kPrbs).qryPatPrbs(); }
    void optPrbsPattern(std::int16_t number, std::int32_t polynomial) { randomize(ownOptional(number), polynomial); }
    std::int32_t optPrbsPatternQ(std::int16_t number) const { return optional(number).qryPatPrbs(); }
    void nlts5thPattern();
    void rollOffPattern(std::int16_t number);

    // The user's own bits.
    void userPattern(std::int16_t format, std::int32_t bits, const char* text) {
        userPatternEx(pattern::kUser, format, bits, text);
    }
    void userPatternQ(std::int16_t format, std::int32_t* bits, char* text) const {
        userPatternExQ(pattern::kUser, format, bits, text);
    }
    void userPatternEx(std::int16_t number, std::int16_t format, std::int32_t bits, const char* text) {
        setBits(userSlot(number, Slots::fixed), format, bits, text);
    }
    void userPatternExQ(std::int16_t number, std::int16_t format, std::int32_t* bits, char* text) const {
        queryBits(userSlot(number, Slots::fixed), format, bits, text);
    }
    std::int32_t userPatternLenQ(std::int16_t number) const { return lengthOf(userSlot(number, Slots::fixed)); }
    /// A period that is not positive stays as it is.
    void optUserPattern(std::int16_t number, std::int16_t format, std::int32_t bits, const char* text,
                        std::int16_t period);
    void optUserPatternQ(std::int16_t number, std::int16_t format, std::int32_t* bits, char* text,
                         std::int16_t* period) const;
    std::int32_t optUserPatternLenQ(std::int16_t number) const {
        return lengthOf(userSlot(number, Slots::alsoOptional));
    }
    void optUserPatternRepPer(std::int16_t number, std::int16_t period);
    int optUserPatternRepPer_Q(std::int16_t number) const { return slotWithUserBits(number).qryRepPer(); }
    void repPerRangeQ(std::int16_t* min, std::int16_t* max) const { context_.system.qryRepPerRange(min, max); }

    // Optional patterns hold bits of any kind, or stand for another pattern.
    bool isOptDataPattern(std::int16_t number) const { return isOptional(number) && slots_[number]; }
    std::int16_t createOptDataPattern();
    void clearOptDataPattern(std::int16_t number);
    void optSelectPattern(std::int16_t number, std::int16_t source);
    std::int16_t optSelectPatternQ(std::int16_t number) const;
    std::int16_t optDataPatternTypeQ(std::int16_t number) const;

private:
    enum class Slots { fixed, alsoOptional };

    static bool isOptional(std::int16_t number) {
        return pattern::kFirstOptional <= number && number <= pattern::kLastOptional;
    }
    OwnedPattern make() const;
    CTestDataPattern& optional(std::int16_t number) const;
    /// One that stands for no other.
    CTestDataPattern& ownOptional(std::int16_t number) const;
    CTestDataPattern& repetitiveSlot(std::int16_t number, Slots allowed) const;
    CTestDataPattern& userSlot(std::int16_t number, Slots allowed) const;
    CTestDataPattern& slotWithUserBits(std::int16_t number) const;

    /// After a change of a pattern: the oscilloscope's input range goes by the period of the selected one.
    void followPeriod(const CTestDataPattern& pattern);
    void repeat(CTestDataPattern& pattern, std::int16_t repetition);
    void clearAndQuery(std::int16_t number, std::int16_t* repetition) const;
    void randomize(CTestDataPattern& pattern, std::int32_t polynomial);
    void setBits(CTestDataPattern& pattern, std::int16_t format, std::int32_t bits, const char* text);
    static void queryBits(const CTestDataPattern& pattern, std::int16_t format, std::int32_t* bits, char* text);
    static std::int32_t lengthOf(const CTestDataPattern& pattern);

    SequencerContext& context_;
    std::array<OwnedPattern, pattern::kSlots> slots_;
    std::array<OwnedPattern, 3> eraseOfType_;
    OwnedPattern selected_, erase_;
    std::int16_t selectedSlot_ = pattern::kIsolatedPulse;
    std::int16_t eraseType_ = 0;
};

} // namespace core
