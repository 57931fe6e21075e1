#include "rig/bus/pseudo_terminal.h"

#include <cerrno>
#include <cstdlib>
#include <fcntl.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <system_error>
#include <termios.h>
#include <unistd.h>

namespace rig {

namespace {

// Flow control characters of the program's end: a kernel buffer does their work here.
constexpr char kXon = 0x11;
constexpr char kXoff = 0x13;

int checked(int result, const char* what) {
    if (result < 0) throw std::system_error(errno, std::generic_category(), what);
    return result;
}

} // namespace

PseudoTerminal::File::~File() {
    if (number >= 0) close(number);
}

PseudoTerminal::PseudoTerminal(std::shared_ptr<SerialInstrument> instrument) : instrument_(std::move(instrument)) {
    instrumentEnd_.number = checked(posix_openpt(O_RDWR | O_NOCTTY | O_NONBLOCK | O_CLOEXEC), "pseudo-terminal");
    checked(grantpt(instrumentEnd_.number), "pseudo-terminal");
    checked(unlockpt(instrumentEnd_.number), "pseudo-terminal");
    char name[128];
    if (int error = ptsname_r(instrumentEnd_.number, name, sizeof name); error != 0)
        throw std::system_error(error, std::generic_category(), "pseudo-terminal");
    name_ = name;
    programEnd_.number = checked(open(name, O_RDWR | O_NOCTTY | O_CLOEXEC), name);
    termios line{};
    checked(tcgetattr(programEnd_.number, &line), name);
    cfmakeraw(&line);
    checked(tcsetattr(programEnd_.number, TCSANOW, &line), name);
    stop_.number = checked(eventfd(0, EFD_CLOEXEC), "event");

    talker_ = std::jthread([this](const std::stop_token& stop) { talk(stop); });
    listener_ = std::jthread([this] { listen(); });
}

PseudoTerminal::~PseudoTerminal() { eventfd_write(stop_.number, 1); }

/// Like on a real line, what nobody takes is lost.
void PseudoTerminal::talk(const std::stop_token& stop) {
    for (std::string bytes; !(bytes = instrument_->next(stop)).empty();)
        [[maybe_unused]] ssize_t taken = ::write(instrumentEnd_.number, bytes.data(), bytes.size());
}

void PseudoTerminal::listen() {
    pollfd files[] = {{instrumentEnd_.number, POLLIN, 0}, {stop_.number, POLLIN, 0}};
    while (poll(files, 2, -1) >= 0 || errno == EINTR) {
        if (files[1].revents) return;
        char bytes[512];
        ssize_t count = ::read(instrumentEnd_.number, bytes, sizeof bytes);
        if (count <= 0) continue;
        std::string text(bytes, static_cast<std::size_t>(count));
        std::erase_if(text, [](char c) { return c == kXon || c == kXoff; });
        std::size_t written = 0;
        instrument_->write({reinterpret_cast<const std::uint8_t*>(text.data()), text.size()}, Clock::now(), written);
    }
}

} // namespace rig
