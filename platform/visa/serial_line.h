// A real serial line: a tty device that a bench file names (`ASRL1::INSTR tty=/dev/ttyUSB0 baud=38400`).
// All sessions of the resource share one of these.
#pragma once

#include "platform/visa/device.h"

#include <string>

namespace platform::visa {

/// What the bench says about a line. Throws std::runtime_error for options that it does not know.
struct SerialPort {
    explicit SerialPort(const BenchEntry& entry);

    std::string tty;
    unsigned baud = 9600;
    unsigned dataBits = 8;
    unsigned stopBits = 1;
};

class SerialLine : public Device {
public:
    /// Opens the device; a failure is thrown as ViStatus.
    explicit SerialLine(const SerialPort& port);
    ~SerialLine() override;
    SerialLine(const SerialLine&) = delete;
    SerialLine& operator=(const SerialLine&) = delete;

    ViStatus write(std::span<const std::uint8_t> data, Clock::time_point deadline, std::size_t& written) override;
    ViStatus read(std::span<std::uint8_t> data, Clock::time_point deadline, std::size_t& count) override;
    ViStatus clear() override;
    ViStatus setLine(const LineSettings& settings) override;

private:
    int file_;
};

} // namespace platform::visa
