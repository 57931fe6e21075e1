// Building, setting up and running the user's own sequences and their segments. The objects live in the environment
// until the user deletes them or the sequencer closes.
#pragma once

#include "core/sequencer/context.h"

#include <cstdint>

namespace core {

class UserSequences {
public:
    explicit UserSequences(SequencerContext& context) : context_(context) {}

    void createSequence(std::int16_t sectors, std::uint32_t* sequence);
    void deleteSequence(std::uint32_t sequence);
    void createSegment(std::int16_t loops, std::uint32_t* segment);
    void deleteSegment(std::uint32_t segment);
    // Adding 0 completes the list, and gives the ID 0.
    void addSegment(std::uint32_t sequence, std::uint32_t segment, std::uint32_t* segmentId);
    void addPrimitive(std::uint32_t segment, std::uint32_t primitive, std::uint32_t* primitiveId);

    void setupSequence(std::uint32_t sequence);
    void freeSequence(std::uint32_t sequence);
    /// Returns at the end of the run, whatever the second argument says.
    void executeSequence(std::uint32_t sequence, bool);
    /// A descriptor that takes no text is no error.
    void printSequence(std::uint32_t fileDescriptor, std::uint32_t sequence) const;

private:
    SequencerContext& context_;
};

} // namespace core
