// Puts a serial instrument on a pseudo-terminal, so that programs reach it through a tty device with a real line
// discipline. A bench names that device: `ASRL1::INSTR tty=/dev/pts/5`.
#pragma once

#include "rig/bus/serial_instrument.h"

#include <thread>

namespace rig {

class __attribute__((visibility("default"))) PseudoTerminal {
public:
    explicit PseudoTerminal(std::shared_ptr<SerialInstrument> instrument);
    ~PseudoTerminal();
    PseudoTerminal(const PseudoTerminal&) = delete;
    PseudoTerminal& operator=(const PseudoTerminal&) = delete;

    /// The tty device for the program at the other end.
    const std::string& name() const { return name_; }

private:
    void listen();
    void talk(const std::stop_token& stop);

    struct File {
        int number = -1;
        ~File();
    };

    const std::shared_ptr<SerialInstrument> instrument_;
    File instrumentEnd_;
    File programEnd_; // stays open, so that the line lives while no program has it
    File stop_;
    std::string name_;
    std::jthread listener_;
    std::jthread talker_;
};

} // namespace rig
