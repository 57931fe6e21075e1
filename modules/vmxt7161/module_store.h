// How a K7161 learns of segments and sequences. Unlike the other modules it has one command for each sort of thing,
// whose second parameter says what to do, and whose third result is the module's handle.
#pragma once

#include "modules/common/dsp/command_port.h"
#include "modules/common/sequences/seq_set.h"
#include "modules/vmxt7161/commands.h"

#include <cstdint>
#include <span>

namespace modules::k7161 {

class SegmentStore final : public CSegDsp {
public:
    /// A base segment has one value, and commands of its own.
    enum class Sort { lists, baseSegments };
    SegmentStore(CommandPort& port, Sort sort) : port_(port), isBase_(sort == Sort::baseSegments) {}

    std::int32_t define(const SegmentMessage& segment) override;
    void redefine(std::int32_t dspHandle, const SegmentMessage& segment) override;
    void remove(int type, std::int32_t dspHandle) override;
    void removeAll(int type) override;

private:
    std::int32_t sendSegDsp(StoreOperation operation, std::int32_t dspHandle, const SegmentMessage& segment);

    CommandPort& port_;
    const bool isBase_;
};

class SequenceStore final : public CSeqDsp {
public:
    SequenceStore(CommandPort& port, SequenceType type) : port_(port), type_(type) {}

    std::int32_t define(std::size_t steps, std::span<const std::uint32_t> stepWords) override;
    void remove(std::int32_t dspHandle) override { send(kDelete, dspHandle, 0, {}); }
    void removeAll() override { send(kDeleteAll, kNoHandle, 0, {}); }

private:
    std::int32_t send(StoreOperation operation, std::int32_t dspHandle, std::size_t steps,
                      std::span<const std::uint32_t> stepWords);

    CommandPort& port_;
    const SequenceType type_;
};

} // namespace modules::k7161
