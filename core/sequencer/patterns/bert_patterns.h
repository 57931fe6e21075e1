// The patterns that the read channel module writes for error-rate measurements, numbers 31 to 36 as far as it has
// room for them, and the sync pattern that a user may put before its sectors.
#pragma once

#include "core/sequencer/patterns/owned_pattern.h"

#include <array>
#include <cstdint>

namespace core {

class BertPatterns {
public:
    explicit BertPatterns(SequencerContext& context) : context_(context), system_(context.system) {}

    void create();
    void destroy();

    /// A number, or pattern::kSelected.
    CTestDataPattern& byCode(std::int16_t code) const {
        return code == pattern::kSelected ? existing(selected_) : slot(code);
    }

    void selectBertPattern(std::int16_t number);
    std::int16_t selectBertPatternQ() const { return selectedNumber_; }
    /// 1 pseudo-random, 2 the user's.
    std::int16_t bertDataPatternTypeQ(std::int16_t number) const;
    void bertPatternDataQ(std::int16_t number, std::int16_t format, std::int32_t* bits, char* text) const {
        readBack(slot(number), system_.qryBertPatDataSizeMax(), format, bits, text);
    }
    void bertSectorPatternQ(std::int16_t number, std::int16_t sector, char* text) const;

    void bertPrbsPattern(std::int16_t number, std::int32_t polynomial, std::int32_t seed);
    void bertPrbsPatternQ(std::int16_t number, std::int32_t* polynomial, std::int32_t* seed) const {
        slot(number).qryPatPrbs(polynomial, seed);
    }
    void bertUserPattern(std::int16_t number, std::int16_t format, std::int32_t bits, const char* text);
    /// Gives the bits of a pattern of any kind.
    void bertUserPatternQ(std::int16_t number, std::int16_t format, std::int32_t* bits, char* text) const;

    void userSyncPattern(std::int16_t format, std::int16_t position, std::int32_t bits, const char* text);
    void userSyncPatternQ(std::int16_t format, std::int16_t* position, std::int32_t* bits, char* text) const;

private:
    CTestDataPattern& slot(std::int16_t number) const;

    SequencerContext& context_;
    CSysModule& system_;
    std::array<OwnedPattern, pattern::kLastBert - pattern::kFirstBert + 1> slots_;
    OwnedPattern selected_;
    std::int16_t selectedNumber_ = pattern::kFirstBert;
};

} // namespace core
