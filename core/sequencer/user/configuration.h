// What a user sets once for a whole sequence: the items of config::, the analyser's gate and the sub-segments.
// Every item crosses the interface as a double, whatever it is inside.
#pragma once

#include "core/sequencer/context.h"

#include <cstdint>

namespace core {

class UserConfiguration {
public:
    explicit UserConfiguration(SequencerContext& context) : context_(context) {}

    /// A centre frequency that the analyser cannot reach is refused with `status`, unless that is a tolerated one.
    void seqConfig(std::uint32_t sequence, std::int16_t item, double value, std::int32_t status);
    double seqConfigQ(std::uint32_t sequence, std::int16_t item) const;
    void seqSaGateConfig(std::uint32_t sequence, std::int16_t mode, double delay, double aperture);
    void seqSaGateConfigQ(std::uint32_t sequence, std::int16_t* mode, double* delay, double* aperture);
    void seqSubsegConfig(std::uint32_t sequence, std::int16_t count, const double* values);
    void seqSubsegConfigQ(std::uint32_t sequence, std::int16_t* count, double* values);

private:
    CTestSequence& idleSequence(std::uint32_t handle);

    SequencerContext& context_;
};

} // namespace core
