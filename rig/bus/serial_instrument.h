// An instrument on a serial line: bytes come in, bytes go out. It answers VISA directly, or through a
// PseudoTerminal any program that opens a tty device.
#pragma once

#include "rig/instrument.h"

#include <condition_variable>
#include <deque>
#include <stop_token>

namespace rig {

class __attribute__((visibility("default"))) SerialInstrument : public Instrument {
public:
    using Instrument::Instrument;

    ViStatus write(std::span<const std::uint8_t> data, Clock::time_point deadline, std::size_t& written) override;
    ViStatus read(std::span<std::uint8_t> data, Clock::time_point deadline, std::size_t& count) override;
    ViStatus clear() override;

    /// The bytes that come next, for whoever leads them on to another line; none when `stop` is requested first.
    std::string next(const std::stop_token& stop);

protected:
    /// Bytes from the other end, from one thread at a time.
    virtual void receive(std::string_view bytes) = 0;
    /// May be called from any thread. `after`: how long the instrument takes; what is on its way arrives in time,
    /// however late the reader looks.
    void send(std::string_view bytes, Clock::duration after = {});

private:
    std::mutex receiveMutex_; // one receive() at a time
    std::mutex mutex_;        // guards the rest
    std::condition_variable_any sent_;
    struct Byte {
        char value;
        Clock::time_point due;
    };
    std::deque<Byte> output_;
};

} // namespace rig
