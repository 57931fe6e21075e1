// A GPIB instrument: takes commands that end in a line feed or with the message, and answers queries. By itself
// it knows "*IDN?"; others derive from it and answer more.
#pragma once

#include "rig/instrument.h"

#include <condition_variable>

namespace rig {

class __attribute__((visibility("default"))) MessageInstrument : public Instrument {
public:
    static constexpr std::string_view kOptions = "serial firmware idn"; // idn: the whole identification

    explicit MessageInstrument(const BenchEntry& entry);

    ViStatus write(std::span<const std::uint8_t> data, Clock::time_point deadline, std::size_t& written) override;
    ViStatus read(std::span<std::uint8_t> data, Clock::time_point deadline, std::size_t& count) override;
    ViStatus clear() override;

protected:
    /// The answer to one command; empty when there is none. Called with the instrument's lock held.
    virtual std::string answer(std::string_view command);

private:
    void execute(std::string_view line);

    std::mutex mutex_; // guards the answer and what answer() uses
    std::condition_variable answered_;
    std::string answer_;
};

} // namespace rig
