// The instruments that VISA finds: what the bench file of K7300_BENCH lists, or the built-in bench of the
// instrument library. Instruments stay powered, with all that was set, while the bench stays as it is.
#pragma once

#include "platform/visa/device.h"
#include "platform/visa/resource_name.h"
#include "platform/visa/serial_line.h"
#include "platform/visa/signal_queue.h"

#include <atomic>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

namespace platform::visa {

/// A bench that cannot be used; the text names the file and the line.
class BenchError : public std::runtime_error {
    using runtime_error::runtime_error;
};

class Resource {
public:
    Resource(ResourceName name, std::shared_ptr<Device> instrument);
    Resource(ResourceName name, SerialPort port);

    const ResourceName name;
    const std::shared_ptr<SignalSource> signals = std::make_shared<SignalSource>();

    /// The device behind the resource. A real line opens with its first session and closes with its last one; a
    /// failure is thrown as ViStatus.
    std::shared_ptr<Device> connect();

private:
    const std::shared_ptr<Device> instrument_; // null for a real line
    const std::optional<SerialPort> port_;
    std::mutex mutex_; // guards line_
    std::weak_ptr<Device> line_;
};

/// What stands behind the path of a USB device (usb.h).
struct UsbResource {
    std::shared_ptr<Device> instrument; // null for a real device
    std::string node;
    std::atomic<bool> isInUse = false; // a real device knows that itself
};

class Bench {
public:
    /// The present bench; it is read anew when nobody holds it. Throws BenchError.
    static std::shared_ptr<Bench> open();

    /// `origin` stands in error texts.
    Bench(const std::string& origin, std::string_view text);

    Resource* find(const ResourceName& name) const;
    UsbResource* findUsb(std::string_view path);
    const std::vector<std::unique_ptr<Resource>>& resources() const { return resources_; }

private:
    void add(const BenchEntry& entry);
    void addUsb(const BenchEntry& entry);

    std::vector<std::unique_ptr<Resource>> resources_; // in the order of the bench file
    std::map<std::string, UsbResource> usbResources_;  // by their paths in lower case
};

} // namespace platform::visa
