// The one way to a K7849: runs the rows of commands.h over its pipes. A status of the device is thrown as it is; a
// transfer that fails, or ends before the bytes that are needed, is kCommunicationFailure. Nothing is tried again.
#pragma once

#include "platform/visa/usb.h"
#include "spinstand/micro/commands.h"

#include <cstdint>
#include <memory>
#include <mutex>
#include <span>
#include <string_view>

namespace spinstand::micro {

class CK7849UsbPort {
public:
    /// Opens the device and greets it. It is let go with the port, whether command::kClose was sent or not.
    explicit CK7849UsbPort(std::string_view path);

    /// Gives the reply. `block` is what the command sends or receives on the side.
    std::int32_t run(const Command& command, std::uint32_t arguments = 0, std::span<std::uint8_t> block = {});

    void set(const Flag& flag, bool on) { run(flag, on ? flag.yes : flag.no); }
    bool is(const Flag& flag) { return run(flag) == flag.yes; }

    std::uint8_t peek(std::int32_t address) { return static_cast<std::uint8_t>(run(command::kRegisterRead, address)); }
    void poke(std::int32_t address, std::int32_t value) { run(command::kRegisterWrite, twoArguments(address, value)); }
    void set(const Bit& bit, bool active) { poke(bit.address, bit.put(peek(bit.address), active)); }
    bool is(const Bit& bit) { return bit.isActiveIn(peek(bit.address)); }

private:
    std::size_t transfer(Pipe pipe, std::span<std::uint8_t> buffer, std::size_t needed);

    /// Keeps a transaction whole: a component's session may be used from its client's thread while its service
    /// interface reads the sensors on the component's own.
    std::mutex mutex_;
    const std::unique_ptr<platform::visa::UsbPipes> pipes_;
};

} // namespace spinstand::micro
