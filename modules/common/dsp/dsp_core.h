// Access to the processor (DSP) of a module: its memory, and numbered commands with parameters and results. The
// drivers of the K7161, K7163 and K7167 are built on it. A failed access is thrown as a Failure; a command that
// the module refuses gives its return code as a status.
#pragma once

#include "modules/common/visa_session.h"
#include "platform/code_table.h"

#include <atomic>
#include <bit>
#include <concepts>
#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace modules {

/// A value as the processor takes it: one word of 32 bits. Signed numbers are sign-extended, real ones become floats.
template <typename Number>
constexpr std::uint32_t toDspWord(Number value) {
    if constexpr (std::floating_point<Number>)
        return std::bit_cast<std::uint32_t>(static_cast<float>(value));
    else
        return static_cast<std::uint32_t>(value);
}

template <typename Number>
constexpr Number fromDspWord(std::uint32_t word) {
    if constexpr (std::floating_point<Number>)
        return std::bit_cast<float>(word);
    else
        return static_cast<Number>(word);
}

/// What a module's processor means by a return code. Codes that the table does not hold are `other`.
struct ReturnCodes {
    std::span<const platform::CodeStatus> table;
    platform::Status other;
};

class CDspCore {
public:
    /// How long a command may take, in seconds. One that is still at work then is aborted before the next is sent.
    static constexpr std::int32_t kTimeout = 30;

    CDspCore(const CVisa& visa, ReturnCodes codes);

    /// Waits until the processor runs.
    void dspOpen();
    /// Starts the processor anew; everything defined in the module is gone.
    void dspReset();

    std::string dspFWInfo();
    /// Throws when the firmware differs from `revision` in the first `count` characters.
    void chkFWRevision(std::string_view revision, std::size_t count);

    /// Keeps the commands of all other sessions and threads away from the module, for a call that needs several
    /// exchanges or finds its results in the processor's memory. Holds nest. Nobody waits for a measurement under one.
    using Hold = std::unique_lock<std::recursive_mutex>;
    [[nodiscard]] Hold hold();

    /// Sends a command that starts a measurement. Gives 0 as soon as the module measures, else its answer.
    [[nodiscard]] platform::Status dspExec(std::uint32_t command, std::uint32_t value);
    /// Sends a command with one value and gives the module's answer as a status.
    template <typename Number>
    platform::Status dspExecWait(std::uint32_t command, Number value, std::int32_t seconds = kTimeout) {
        std::uint32_t word = toDspWord(value);
        std::vector<std::uint32_t> results;
        return exec(command, {&word, 1}, results, seconds);
    }
    /// The same with any number of parameters and results.
    platform::Status exec(std::uint32_t command, std::span<const std::uint32_t> parameters,
                          std::vector<std::uint32_t>& results, std::int32_t seconds = kTimeout);

    /// Ends the running measurement and the running command, whoever waits for them.
    void dspAbort();

    /// Runs the commands of a start under a hold. When they give 0, the measurement is this session's.
    platform::Status startOwn(const std::function<platform::Status()>& commands);
    /// Whether the last measurement that began on the module is this session's.
    bool startedLast() const;
    /// Whether one has begun, or may have, since this session's last, or that was aborted with a command that hung.
    bool isSuperseded() const;
    /// Whether the last start was one of this session that failed and could not be taken back: it may be running.
    bool isStartInDoubt() const;
    /// Whether this session's measurement is running.
    bool dspMeasuring();
    /// Whether anybody's is. The answer lasts as long as the caller's hold.
    bool isAnyMeasuring();
    /// dspAbort(), unless another session has started a measurement since this one did.
    void abortOwn();

    void dspLedDisp(std::uint16_t pattern);

    // Memory by word addresses of the processor.
    std::uint32_t dspPeek(std::uint32_t address);
    void dspPoke(std::uint32_t address, std::uint32_t value);
    void dspReadBlock(std::uint32_t address, std::span<std::uint32_t> words);
    void dspWriteBlock(std::uint32_t address, std::span<const std::uint32_t> words);

private:
    struct Exchange;

    platform::Status statusOf(std::uint32_t returnCode) const;
    void awaitLastCommand();
    void send(std::uint32_t command, std::span<const std::uint32_t> parameters);
    void awaitReady(std::uint16_t statusBit, std::int32_t seconds);

    const CVisa& visa_;
    const ReturnCodes codes_;
    const std::shared_ptr<Exchange> exchange_;
    std::atomic<std::uint64_t> ownStart_ = 0;      // the module's count of starts after this session's last one
    std::atomic<std::uint64_t> doubtfulStart_ = 0; // the same after one that is in doubt
};

/// One command with its parameters and, after exec(), its results, both in order. It can be filled and run again.
class CDspExecParam {
public:
    explicit CDspExecParam(CDspCore& dsp) : dsp_(dsp) {}

    template <typename... Numbers>
    CDspExecParam& pushParam(Numbers... values) {
        (words_.push_back(toDspWord(values)), ...);
        return *this;
    }
    CDspExecParam& pushWords(std::span<const std::uint32_t> words) {
        words_.insert(words_.end(), words.begin(), words.end());
        return *this;
    }

    /// Runs the command and consumes the parameters; gives the module's answer as a status.
    platform::Status exec(std::uint32_t command);
    /// The same to undo what has failed half-way: a failure of its own would hide the first one.
    void execUndo(std::uint32_t command);

    /// Of the last exec().
    platform::Status status() const { return status_; }

    /// The next result. A refused command may leave some out: they are 0. Fewer results than the driver knows of
    /// after a successful one are thrown as no answer.
    template <typename Number>
    Number popReturnValue() {
        return fromDspWord<Number>(next());
    }

private:
    std::uint32_t next();

    CDspCore& dsp_;
    std::vector<std::uint32_t> words_;
    std::vector<std::uint32_t> results_;
    std::size_t taken_ = 0;
    platform::Status status_ = 0;
};

} // namespace modules
