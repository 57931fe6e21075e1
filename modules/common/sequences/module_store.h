// The commands by which a module learns of segments and sequences. Their numbers stand as a record in the driver's
// commands.h.
#pragma once

#include "modules/common/dsp/command.h"
#include "modules/common/dsp/dsp_core.h"
#include "modules/common/sequences/seq_set.h"

#include <cstdint>

namespace modules {

class ModuleStore final : public CSegDsp, public CSeqDsp {
public:
    ModuleStore(CDspCore& dsp, const StoreCommands& commands) : dsp_(dsp), commands_(commands) {}

    std::int32_t define(const SegmentMessage& segment) override;
    void redefine(std::int32_t dspHandle, const SegmentMessage& segment) override;
    void remove(int type, std::int32_t dspHandle) override;
    void removeAll(int type) override;

    std::int32_t define(std::size_t steps, std::span<const std::uint32_t> stepWords) override;
    void remove(std::int32_t dspHandle) override;
    void removeAll() override;

private:
    bool createsEmpty() const { return commands_.dialect == StoreCommands::createsEmpty; }
    CDspExecParam naming(int type, std::int32_t dspHandle);
    std::int32_t takeHandle(CDspExecParam& answer) const;

    CDspCore& dsp_;
    const StoreCommands& commands_;
};

} // namespace modules
