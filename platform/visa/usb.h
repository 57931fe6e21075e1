// Devices on a USB port. They are no VISA resources, but stand on the same bench, under their device path:
// `\\.\K7849-0 K7849` is a simulated one, `\\.\K7849-0 node=/dev/bus/usb/001/005` a real one. Link k7300usb.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string_view>

namespace platform::visa {

/// The bulk pipes of an open device, numbered in the order in which it lists them. Nobody else can open it meanwhile.
class UsbPipes {
public:
    virtual ~UsbPipes() = default;
    /// Sends the buffer or fills it, as the pipe's direction says, and waits as long as that takes. The bytes that were
    /// moved; nothing when the transfer failed.
    virtual std::optional<std::size_t> transfer(std::uint16_t pipe, std::span<std::uint8_t> buffer) = 0;
};

/// Null when the bench has no such device, or it is in use or cannot be opened.
[[gnu::visibility("default")]] std::unique_ptr<UsbPipes> openUsb(std::string_view path);

} // namespace platform::visa
