// The one machine that runs the rows of a DSP module's commands.h: it checks the numbers, sends them, reports a refusal
// with the row's text and keeps what the module can't give back. Every part of a module object gets it handed in, and
// reaches through it the processor's memory, the session's errors and the trigger system.
#pragma once

#include "modules/common/dsp/command.h"
#include "modules/common/dsp/dsp_core.h"
#include "modules/common/error_sys.h"
#include "modules/common/trig_sys.h"

#include <cstdint>
#include <functional>
#include <initializer_list>
#include <map>
#include <mutex>
#include <span>
#include <string_view>
#include <type_traits>

namespace modules {

std::uint32_t toDspWord(Form form, double value);

class CommandPort {
public:
    using Words = std::span<const std::uint32_t>;

    CommandPort(CDspCore& dsp, CErrorSys& errors, CTrigSys& trigger) : dsp(dsp), errors(errors), trigger(trigger) {}

    /// Checks the numbers and sends the command, with `words` behind them. The results can be taken from what it gives.
    CDspExecParam run(const Command& command, Values values = {}, Words words = {});
    /// The same without checks or report: a refusal is the status() of what it gives.
    CDspExecParam attempt(const Command& command, Values values = {}, Words words = {});
    /// Runs a command that answers with one number.
    template <typename Result>
    Result read(const Command& command, Values values = {}) {
        return run(command, values).popReturnValue<Result>();
    }
    void checkRange(const Command& command, const Values& values);

    /// Runs the command and keeps its numbers.
    void set(const Command& command, Values values);
    /// Sets each one to its value after a reset, in this order.
    void setDefaults(std::initializer_list<const Command*> commands);
    /// The numbers last set: from the module where the row has a query, else from here.
    Values query(const Command& command);
    /// Sends the row's query with parameters; takeValues() makes the row's numbers of the answer.
    CDspExecParam ask(const Command& command, Words words);
    static Values takeValues(CDspExecParam& answer, const Command& command);

    /// What was set last; as after a reset until then.
    Values kept(const Command& command) const;
    void keep(const Command& command, Values values);
    void forgetKept();

    /// What the trigger system starts from now on. The commands run under a hold and give 0 when the module measures.
    void setStart(std::function<platform::Status()> commands);
    /// Starts a measurement with them; a failure is reported with `text`.
    void start(std::string_view text, std::function<platform::Status()> commands);

    /// Shows a state from 0 to 3 on the module's lights; another one is reported with `text`.
    void showState(std::int16_t state, std::string_view text);

    CDspCore& dsp;
    CErrorSys& errors;
    CTrigSys& trigger;

private:
    mutable std::mutex keptMutex_; // guards kept_: a setting may come from another thread, beside a run
    std::map<const Command*, Values> kept_;
};

/// Hands numbers out to a caller. Whole ones had 32 bits on their way here.
template <typename... Numbers>
void give(const Values& values, Numbers*... results) {
    const double* value = values.data();
    auto next = [&value]<typename Number>(Number* result) {
        if constexpr (std::is_integral_v<Number>)
            *result = static_cast<Number>(static_cast<std::int64_t>(*value++));
        else
            *result = *value++;
    };
    (next(results), ...);
}

} // namespace modules
