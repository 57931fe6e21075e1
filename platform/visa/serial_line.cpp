#include "platform/visa/serial_line.h"
#include "platform/failure.h"

#include <cerrno>
#include <charconv>
#include <fcntl.h>
#include <poll.h>
#include <stdexcept>
#include <sys/file.h>
#include <termios.h>
#include <unistd.h>

namespace platform::visa {

namespace {

struct Speed {
    unsigned baud;
    speed_t code;
};

constexpr Speed kSpeeds[] = {{1200, B1200},   {2400, B2400},   {4800, B4800},     {9600, B9600},    {19200, B19200},
                             {38400, B38400}, {57600, B57600}, {115200, B115200}, {230400, B230400}};

const Speed* findSpeed(unsigned baud) {
    for (const Speed& speed : kSpeeds)
        if (speed.baud == baud) return &speed;
    return nullptr;
}

unsigned number(const std::string& option, const std::string& text) {
    unsigned value = 0;
    auto [end, failure] = std::from_chars(text.data(), text.data() + text.size(), value);
    if (failure != std::errc() || end != text.data() + text.size())
        throw std::runtime_error("no number: " + option + "=" + text);
    return value;
}

ViStatus openFailure(int error) {
    switch (error) {
    case ENOENT:
    case ENODEV:
    case ENXIO:
    case ENOTTY:
        return VI_ERROR_RSRC_NFOUND;
    case EBUSY:
    case EWOULDBLOCK:
        return VI_ERROR_RSRC_BUSY;
    default:
        return VI_ERROR_IO;
    }
}

/// Bytes as they come, nothing echoed, translated or taken for a signal.
void makeRaw(termios& line, const SerialPort& port) {
    cfmakeraw(&line);
    const speed_t speed = findSpeed(port.baud)->code;
    cfsetispeed(&line, speed);
    cfsetospeed(&line, speed);
    line.c_iflag &= ~static_cast<tcflag_t>(IXOFF);
    line.c_cflag &= ~static_cast<tcflag_t>(CSIZE | CSTOPB | CRTSCTS);
    line.c_cflag |= CLOCAL | CREAD | (port.dataBits == 7 ? CS7 : CS8) | (port.stopBits == 2 ? CSTOPB : 0);
    line.c_cc[VMIN] = 1; // so that no data and a line that is gone read differently
    line.c_cc[VTIME] = 0;
}

/// After a transfer that moved nothing: waits until another try is worth it.
ViStatus awaitLine(int file, ssize_t moved, short event, Clock::time_point deadline) {
    using namespace std::chrono;
    if (moved == 0 || (errno != EAGAIN && errno != EINTR)) return VI_ERROR_IO;
    auto left = std::max(Clock::machineDuration(deadline - Clock::now()), Clock::duration::zero());
    timespec timeout{duration_cast<seconds>(left).count(), duration_cast<nanoseconds>(left % seconds(1)).count()};
    pollfd line{file, event, 0};
    if (ppoll(&line, 1, &timeout, nullptr) > 0 || Clock::now() < deadline) return VI_SUCCESS;
    return VI_ERROR_TMO;
}

} // namespace

SerialPort::SerialPort(const BenchEntry& entry) {
    for (const auto& [name, value] : entry.options) {
        if (name == "tty")
            tty = value;
        else if (name == "baud")
            baud = number(name, value);
        else if (name == "bits")
            dataBits = number(name, value);
        else if (name == "stop")
            stopBits = number(name, value);
        else
            throw std::runtime_error("a serial line has no option " + name);
    }
    if (!findSpeed(baud)) throw std::runtime_error("no speed of a serial line: " + std::to_string(baud));
    if (dataBits < 7 || dataBits > 8) throw std::runtime_error("a serial line has 7 or 8 bits");
    if (stopBits < 1 || stopBits > 2) throw std::runtime_error("a serial line has 1 or 2 stop bits");
}

SerialLine::SerialLine(const SerialPort& port)
    : file_(open(port.tty.c_str(), O_RDWR | O_NOCTTY | O_NONBLOCK | O_CLOEXEC)) {
    if (file_ < 0) throw Failure{openFailure(errno)};
    termios line{};
    // Two processes on one line would take each other's answers.
    bool isOurs = flock(file_, LOCK_EX | LOCK_NB) == 0 && tcgetattr(file_, &line) == 0;
    if (isOurs) {
        makeRaw(line, port);
        isOurs = tcsetattr(file_, TCSANOW, &line) == 0;
    }
    if (!isOurs) {
        ViStatus failure = openFailure(errno);
        close(file_);
        throw Failure{failure};
    }
    tcflush(file_, TCIOFLUSH);
}

SerialLine::~SerialLine() { close(file_); }

ViStatus SerialLine::write(std::span<const std::uint8_t> data, Clock::time_point deadline, std::size_t& written) {
    written = 0;
    while (written < data.size()) {
        ssize_t moved = ::write(file_, data.data() + written, data.size() - written);
        if (moved > 0)
            written += static_cast<std::size_t>(moved);
        else if (ViStatus status = awaitLine(file_, moved, POLLOUT, deadline); status < VI_SUCCESS)
            return status;
    }
    return VI_SUCCESS;
}

// Byte by byte, since nothing behind a line feed may be taken.
ViStatus SerialLine::read(std::span<std::uint8_t> data, Clock::time_point deadline, std::size_t& count) {
    count = 0;
    while (count < data.size()) {
        ssize_t moved = ::read(file_, &data[count], 1);
        if (moved > 0) {
            if (data[count++] == '\n') return VI_SUCCESS;
        } else if (ViStatus status = awaitLine(file_, moved, POLLIN, deadline); status < VI_SUCCESS)
            return status;
    }
    return VI_SUCCESS_MAX_CNT;
}

ViStatus SerialLine::clear() { return tcflush(file_, TCIOFLUSH) == 0 ? VI_SUCCESS : VI_ERROR_IO; }

ViStatus SerialLine::setLine(const LineSettings& settings) {
    termios line{};
    if (tcgetattr(file_, &line) != 0) return VI_ERROR_IO;
    line.c_cflag &= ~static_cast<tcflag_t>(PARENB | PARODD | CRTSCTS);
    if (settings.parity != VI_ASRL_PAR_NONE) line.c_cflag |= PARENB;
    if (settings.parity == VI_ASRL_PAR_ODD) line.c_cflag |= PARODD;
    if (settings.flowControl & VI_ASRL_FLOW_RTS_CTS) line.c_cflag |= CRTSCTS;
    line.c_iflag &= ~static_cast<tcflag_t>(IXON | IXOFF);
    if (settings.flowControl & VI_ASRL_FLOW_XON_XOFF) line.c_iflag |= IXON | IXOFF;
    return tcsetattr(file_, TCSANOW, &line) == 0 ? VI_SUCCESS : VI_ERROR_IO;
}

} // namespace platform::visa
