// The two sides of a run: a sequence that can be run and aborted, and the runner that it tells of its waits for the
// hardware. User sequences and the sequencer's built-in measurements are of the first kind.
#pragma once

#include "core/export.h"
#include "platform/status.h"

namespace core {

/// How a run ends that was aborted; VISA has the same status.
inline constexpr platform::Status kAborted = platform::status(0xBFFF0030);

class TKR7300CORE_API CTestSeqBase {
public:
    virtual ~CTestSeqBase() = default;

    /// Runs to the end in the calling thread.
    virtual void exec() = 0;
    /// Stops the hardware; comes from another thread while exec() waits.
    virtual void abor() = 0;
    /// Another sequence is about to run, so the modules no longer hold this one's results.
    virtual void execOtherSequence() = 0;
};

class TKR7300CORE_API ISeqThread {
public:
    virtual ~ISeqThread() = default;

    virtual bool isAbortRequested() const = 0;
    /// These two surround every wait for the hardware, and throw nothing.
    virtual void seqWaitStart() = 0;
    virtual void seqWaitStop() = 0;
};

} // namespace core
