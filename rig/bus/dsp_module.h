// A VXI module with a processor (DSP): runs numbered commands and measures on its own time, as
// modules/common/dsp_mailbox.h describes. A module derives from it, answers the commands in execute() and cuts its
// measurements into pieces.
//
// Commands appear in the log, and can be told to fail, as "dsp" with the number and the first parameters:
// "dsp 310 28". A command acts at once, but the processor stays busy, and the answer away, for the time it takes.
#pragma once

#include "modules/common/dsp_mailbox.h"
#include "rig/bus/vxi_module.h"
#include "rig/signal/trigger_lines.h"

#include <bit>
#include <concepts>
#include <condition_variable>
#include <optional>
#include <span>
#include <thread>

namespace rig {

/// A command with its parameters, which the processor has taken out of the mailbox, and the results for it.
class DspCommand {
public:
    DspCommand(std::uint32_t number, std::vector<std::uint32_t> parameters)
        : number(number), parameters_(std::move(parameters)) {}

    const std::uint32_t number;

    /// The next parameter; 0 behind the last one.
    template <typename Number = std::int32_t>
    Number take() {
        std::uint32_t word = taken_ < parameters_.size() ? parameters_[taken_++] : 0;
        if constexpr (std::floating_point<Number>)
            return std::bit_cast<float>(word);
        else
            return static_cast<Number>(word);
    }
    /// Up to `count` of the parameters that are left.
    std::vector<std::uint32_t> takeWords(std::size_t count = SIZE_MAX);

    template <typename Number>
    void give(Number value) {
        if constexpr (std::floating_point<Number>)
            results.push_back(std::bit_cast<std::uint32_t>(static_cast<float>(value)));
        else
            results.push_back(static_cast<std::uint32_t>(value));
    }
    std::vector<std::uint32_t> results;

private:
    std::vector<std::uint32_t> parameters_;
    std::size_t taken_ = 0;
};

class [[gnu::visibility("default")]] DspModule : public VxiModule {
public:
    /// `firmware` is the revision text, "C.01.00.01".
    static constexpr std::string_view kOptions = "revision serial slot flash firmware";

    // Blocks of the processor's memory move as a whole.
    ViStatus moveIn(ViUInt16 space, ViBusAddress offset, std::span<std::uint32_t> values) override;
    ViStatus moveOut(ViUInt16 space, ViBusAddress offset, std::span<const std::uint32_t> values) override;

    /// Commands that are told to fail with Fault::refuse get this return code from now on.
    void refuseWith(std::int16_t code);
    /// How long each command takes from now on.
    void setCommandTime(platform::Clock::duration time);

protected:
    /// What the module's processor answers by itself.
    struct ReturnCodes {
        std::int16_t refused;
        std::int16_t aborted;
    };
    DspModule(const BenchEntry& entry, ReturnCodes codes);
    ~DspModule() override;

    // The module's own part. Both run with `mutex_` held.
    /// Does a command and gives its return code, 0 for success.
    virtual std::int16_t execute(DspCommand & command) = 0;
    /// Back to the state after power-on, but for what lasts (ROM, flash).
    virtual void restart() = 0;

    /// Does the next piece of a measurement and says how long it takes; nothing when the last one is over.
    using Piece = std::function<std::optional<platform::Clock::duration>()>;
    void measure(Piece next);
    /// The triggers that a measurement waits for.
    struct Cue {
        static constexpr std::int64_t kEndless = -1;
        std::int64_t count;
        Lines line;
        Lines armingLine = 0; // where there is one, it must have risen since the last piece
    };
    /// One piece for each trigger, where a head interface drives the line; else on the module's own time.
    void measure(Piece next, Cue cue);
    bool awaitsTrigger() const { return cue_.has_value(); }
    /// Does the piece that awaits its trigger, and gives how long it takes.
    platform::Clock::duration takeTrigger();
    /// The trigger that the piece at work is for; null for one on the module's own time.
    const Trigger* trigger() const { return trigger_; }
    /// Tells the host that the measurement has ended, while its pieces go on.
    void goOnUnseen();
    void stopMeasuring();
    bool isMeasuring() const { return static_cast<bool>(next_); }
    /// For the constructor of a module that measures on triggers.
    void listenAs(TriggerInput::Role role);
    /// Every derived class calls it in its destructor: no piece runs afterwards.
    void shutDown();

    // The processor's memory by word address; a word outside reads 0 and keeps nothing.
    std::uint32_t memory(std::uint32_t address) const;
    void setMemory(std::uint32_t address, std::uint32_t value);
    void setMemory(std::uint32_t address, std::span<const std::uint32_t> words);

private:
    void control(std::uint16_t bits);
    std::uint16_t status();
    void boot();
    void runCommand();
    void answer(std::int16_t code, std::span<const std::uint32_t> results);
    void answerWhenDue();
    void work(std::stop_token stop);
    platform::Clock::duration onTrigger(const Trigger& trigger);
    std::uint32_t* memoryAt(ViUInt16 space, ViBusAddress offset, std::size_t count);

    ReturnCodes codes_;
    std::vector<std::uint32_t> memory_;
    bool isHanging_ = false;   // a command that never ends by itself
    bool losesAnswer_ = false; // the next look into the memory is a bus error
    platform::Clock::duration commandTime_ = std::chrono::microseconds(50);
    struct Answer {
        platform::Clock::time_point due;
        std::int16_t code;
        std::vector<std::uint32_t> results;
    };
    std::optional<Answer> answer_; // of the command at work
    Piece next_;                   // set while measuring
    std::optional<Cue> cue_;       // set while its pieces wait for triggers
    const Trigger* trigger_ = nullptr;
    bool isArmed_ = false;
    bool isUnseen_ = false;
    std::uint64_t measurement_ = 0;
    std::condition_variable_any changed_;
    std::jthread worker_;
    std::optional<TriggerInput> triggers_;
};

} // namespace rig
