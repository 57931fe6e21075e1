// The motion controller of the spinstand on its serial line, with the spinstand behind it. Clients see the variables
// and commands of a real one; tests also see where things are, and can make parts stick.
#pragma once

#include "rig/bus/serial_instrument.h"
#include "rig/motion/machine.h"

namespace rig {

/// Bench options: `type=` k, h, n or g; `set=M954=25,M13=0` for variables that differ from a spinstand fresh from its
/// set-up; `delay=` milliseconds before each answer; in micrometres along X and Y, `spindle=20,500` from the centre of
/// that set-up to the true one and `reader=1,2` from the writer to the reader; `disk=65` for a disk of so many
/// millimetres in place of the one that belongs to the hub, 0 for none. Faults of commands: refused ones are answered
/// by BELL, garbage is characters without end.
///
/// Harm is a lowered head that is moved over a standing disk, has the disk turn backwards under it, or crosses the
/// disk's edge other than on its ramp. The head is the bench's own, whatever cassette a program has selected.
class [[gnu::visibility("default")]] MotionController : public SerialInstrument {
public:
    static constexpr std::string_view kOptions = "type set delay spindle reader disk";
    explicit MotionController(const BenchEntry& entry);

    /// Changes a variable ("M13") as somebody at the machine would. One that shows a moving part keeps the value
    /// until release().
    void set(std::string_view variable, double value);
    void release(std::string_view variable);
    double value(std::string_view variable);

    motion::Head head();
    /// How often the lowered head has come to lie on a standing disk, as it does in a load or unload at rest.
    int restsOnDisk();

    /// Runs a command line past the serial line and its log, and gives the answer.
    std::string execute(std::string_view line);

    /// The stage stops so many counts beside its targets.
    void missTargetBy(double counts);

    /// A bit flips in the first character of the next `times` answers to `question`.
    void damageAnswers(std::string question, int times);
    /// As set(), right after the next line that begins with `start`.
    void setAfter(std::string start, std::string_view variable, double value);

    /// Nothing is answered after `lines` more lines, as if the cable were pulled.
    void pullCableAfter(int lines);
    /// The same from the next line on that begins with `start`.
    void pullCableAt(std::string start);
    void plugCable();
    int linesReceived() const;

private:
    void sessionClosed() override;
    void receive(std::string_view bytes) override;
    void answer(const std::string& line);
    void babble();

    mutable std::mutex mutex_; // guards all below
    motion::Machine machine_;
    Clock::duration delay_{};
    std::string line_;
    int lines_ = 0;
    int lastLine_; // that reaches the controller
    std::optional<std::string> pullAt_;
    std::map<std::string, int> damagedAnswers_;          // how many more, by question
    std::map<std::string, motion::Setting> dueSettings_; // by the start of the line that they wait for
};

} // namespace rig
