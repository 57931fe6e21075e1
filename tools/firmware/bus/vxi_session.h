// A VISA session on the module that is updated: its registers, blocks of words in the way that the crate's controller
// can move them, and waiting for it. Every failure is thrown with VISA's status.
#pragma once

#include "platform/clock.h"
#include "platform/visa/owned.h"

#include <cstdint>
#include <span>

namespace firmware {

class CUpVxiSession {
public:
    explicit CUpVxiSession(const char* rsrc);

    std::uint16_t getAttribute(ViAttr attribute) const { return instrument_.attribute16(attribute); }

    // Offsets count in bytes.
    std::uint16_t in16(ViUInt16 space, std::uint32_t offset) const;
    void out16(ViUInt16 space, std::uint32_t offset, std::uint16_t value) const;
    void moveIn32(ViUInt16 space, std::uint32_t offset, std::span<std::uint32_t> words) const;
    void moveOut32(ViUInt16 space, std::uint32_t offset, std::span<const std::uint32_t> words) const;

    // The module's status and control register: what is written switches the modes of its DSP and flash.
    void setMode(std::uint16_t mode) const { out16(VI_A16_SPACE, kStatusAndControl, mode); }
    std::uint16_t status() const { return in16(VI_A16_SPACE, kStatusAndControl); }

    /// What the slot-0 controller can do.
    struct Transfers {
        bool words32 = false;
        bool blocks = false;
    };

private:
    static constexpr std::uint32_t kStatusAndControl = 4;

    const Transfers transfers_;
    const platform::visa::Owned manager_;
    const platform::visa::Owned instrument_;
};

/// Asks until `isReady()` holds; after 10 s it throws `late`. The module gets a last round after the time is up, so a
/// computer that stood still meanwhile does not blame it.
template <typename IsReady>
void awaitModule(IsReady isReady, platform::Status late = VI_ERROR_TMO) {
    constexpr std::chrono::seconds kLongestWait{10};
    constexpr int kQuestionsPerRound = 16;
    const auto round = [&] {
        for (int i = 0; i < kQuestionsPerRound; ++i)
            if (isReady()) return true;
        return false;
    };
    if (!platform::pollUntil(kLongestWait, round, platform::kNoPause)) throw platform::Failure{late};
}

} // namespace firmware
