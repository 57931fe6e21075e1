// The commands by which a K7167 learns of segments and sequences.
#pragma once

#include "modules/common/dsp_core.h"
#include "modules/common/seq_set.h"

namespace modules::k7167 {

class ModuleStore final : public CSegDsp, public CSeqDsp {
public:
    explicit ModuleStore(CDspCore& dsp) : dsp_(dsp) {}

    std::int32_t define(const SegmentMessage& segment) override;
    void redefine(std::int32_t dspHandle, const SegmentMessage& segment) override;
    void remove(int type, std::int32_t dspHandle) override;
    void removeAll(int type) override;

    std::int32_t define(std::size_t steps, std::span<const std::uint32_t> stepWords) override;
    void remove(std::int32_t dspHandle) override;
    void removeAll() override;

private:
    CDspCore& dsp_;
};

} // namespace modules::k7167
