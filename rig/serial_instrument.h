// An instrument on a serial line: bytes come in, bytes go out. It answers VISA directly, or through a
// PseudoTerminal any program that opens a tty device.
#pragma once

#include "rig/instrument.h"

#include <condition_variable>
#include <deque>

namespace rig {

class __attribute__((visibility("default"))) SerialInstrument : public Instrument {
public:
    using Instrument::Instrument;

    ViStatus write(std::span<const std::uint8_t> data, Clock::time_point deadline, std::size_t& written) override;
    ViStatus read(std::span<std::uint8_t> data, Clock::time_point deadline, std::size_t& count) override;
    ViStatus clear() override;

    /// Sends what the instrument says elsewhere; an empty function leads it back to VISA.
    void connect(std::function<void(std::string_view)> receiver);

protected:
    /// Bytes from the other end, from one thread at a time.
    virtual void receive(std::string_view bytes) = 0;
    /// May be called from any thread. `after`: how long the instrument takes; what is on its way arrives in time,
    /// however late the reader looks.
    void send(std::string_view bytes, Clock::duration after = {});

private:
    std::mutex receiveMutex_; // one receive() at a time
    std::mutex mutex_;        // guards the rest
    std::condition_variable sent_;
    struct Byte {
        char value;
        Clock::time_point due;
    };
    std::deque<Byte> output_;
    std::function<void(std::string_view)> receiver_;
};

} // namespace rig
