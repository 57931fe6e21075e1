// What every simulated instrument can do besides its work: write down its traffic, fail on demand, and tell of what
// would have harmed a real head or disk. Tests reach the instruments behind their VISA sessions through
// rig::instrument().
#pragma once

#include "platform/visa/device.h"

#include <atomic>
#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

namespace rig {

using platform::Clock;
using platform::visa::BenchEntry;

enum class Fault {
    none,
    refuse,  // the instrument rejects the command in its own way
    timeOut, // no answer comes
    garbage, // an answer without sense
    cut,     // half of the answer
    lost,    // the command is done, but its answer is lost
};

/// As the option `fail=` of a bench names it.
[[gnu::visibility("default")]] std::string_view nameOf(Fault fault);

class __attribute__((visibility("default"))) Instrument : public platform::visa::Device {
public:
    /// Options of every instrument: `log=FILE` and `fail=FAULT:COMMAND`, where the command may be left out.
    static constexpr std::string_view kCommonOptions = "log fail";

    explicit Instrument(const BenchEntry& entry);

    const BenchEntry& entry() const { return entry_; }

    /// Starts the log, or empties it.
    void startLog();
    /// The commands since then that begin with `start`.
    std::vector<std::string> log(std::string_view start = "") const;

    static constexpr int kAlways = -1;
    /// The next `times` commands that begin with `start` fail.
    void fail(Fault fault, std::string start = "", int times = 1);

    /// From now on `choose` sees each command that fail() has let pass, and says how it is to fail. It runs under the
    /// instrument's locks.
    void failAs(std::function<Fault(std::string_view command)> choose);

    /// Called before each command from now on, on the thread that sends it, which it holds up.
    void beforeCommands(std::function<void()> listener);

    /// Logs a command and says how it is to fail. The instrument calls it, or the stand-in that does its work.
    Fault command(std::string_view text);

    /// Something has happened that would have harmed a real head or disk. It stands in the log behind "harm: ", and in
    /// the file that K7300_HARM_LOG names behind the resource.
    void harm(std::string_view what);

protected:
    /// True when somebody wants to know of commands; spares the texts of fast ones.
    bool isWatched() const { return isWatched_; }
    std::string option(const std::string& name, std::string fallback) const;

private:
    struct Failure {
        Fault fault;
        std::string start;
        int times;
    };

    void record(std::string_view line);

    const BenchEntry entry_;
    std::atomic<bool> isWatched_ = false;
    mutable std::mutex watchMutex_; // guards everything below
    bool isLogging_ = false;
    std::string logFile_;
    std::vector<std::string> log_;
    std::vector<Failure> failures_;
    std::function<Fault(std::string_view)> choose_;
    std::shared_ptr<std::function<void()>> listener_;
};

/// The live instrument behind a resource, "VXI0::3::INSTR"; null when there is none. It is there as soon as a VISA
/// resource manager is open.
[[gnu::visibility("default")]] std::shared_ptr<Instrument> instrument(std::string_view resource);

template <typename T>
std::shared_ptr<T> instrument(std::string_view resource) {
    return std::dynamic_pointer_cast<T>(instrument(resource));
}

} // namespace rig
