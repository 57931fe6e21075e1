#include "platform/visa/usb.h"

#include "platform/visa/bench.h"

#include <array>
#include <fcntl.h>
#include <iostream>
#include <linux/usb/ch9.h>
#include <linux/usbdevice_fs.h>
#include <sys/ioctl.h>
#include <unistd.h>
#include <vector>

namespace platform::visa {

namespace {

class SimulatedPipes final : public UsbPipes {
public:
    SimulatedPipes(std::shared_ptr<Bench> bench, UsbResource& resource)
        : bench_(std::move(bench)), resource_(resource) {
        resource_.instrument->sessionOpened();
    }
    ~SimulatedPipes() override {
        resource_.instrument->sessionClosed();
        resource_.isInUse = false;
    }
    std::optional<std::size_t> transfer(std::uint16_t pipe, std::span<std::uint8_t> buffer) override {
        return resource_.instrument->transfer(pipe, buffer);
    }

private:
    const std::shared_ptr<Bench> bench_; // owns the resource
    UsbResource& resource_;
};

/// The addresses of the first interface's endpoints, from the descriptors with which a device node begins.
std::vector<std::uint8_t> endpointsOf(std::span<const std::uint8_t> descriptors) {
    enum Field { kLength, kType, kAddress };
    std::vector<std::uint8_t> endpoints;
    int interfaces = 0;
    while (descriptors.size() > kAddress && descriptors[kLength] > kType &&
           descriptors[kLength] <= descriptors.size()) {
        interfaces += descriptors[kType] == USB_DT_INTERFACE;
        if (interfaces == 1 && descriptors[kType] == USB_DT_ENDPOINT) endpoints.push_back(descriptors[kAddress]);
        descriptors = descriptors.subspan(descriptors[kLength]);
    }
    return endpoints;
}

class NodePipes final : public UsbPipes {
public:
    explicit NodePipes(const std::string& node) : file_(open(node.c_str(), O_RDWR | O_NOCTTY | O_CLOEXEC)) {}
    ~NodePipes() override {
        if (file_ >= 0) close(file_); // which gives the interface back
    }
    NodePipes(const NodePipes&) = delete;
    NodePipes& operator=(const NodePipes&) = delete;

    bool claim() {
        unsigned interface = 0;
        if (file_ < 0 || ioctl(file_, USBDEVFS_CLAIMINTERFACE, &interface) != 0) return false;
        std::array<std::uint8_t, 1024> descriptors;
        const ssize_t size = read(file_, descriptors.data(), descriptors.size());
        if (size > 0) endpoints_ = endpointsOf(std::span(descriptors).first(static_cast<std::size_t>(size)));
        return !endpoints_.empty();
    }

    std::optional<std::size_t> transfer(std::uint16_t pipe, std::span<std::uint8_t> buffer) override {
        if (pipe >= endpoints_.size()) return std::nullopt;
        usbdevfs_bulktransfer bulk = {
            .ep = endpoints_[pipe], .len = static_cast<unsigned>(buffer.size()), .timeout = 0, .data = buffer.data()};
        const int moved = ioctl(file_, USBDEVFS_BULK, &bulk);
        if (moved < 0) return std::nullopt;
        return moved;
    }

private:
    const int file_;
    std::vector<std::uint8_t> endpoints_;
};

} // namespace

std::unique_ptr<UsbPipes> openUsb(std::string_view path) {
    std::shared_ptr<Bench> bench;
    try {
        bench = Bench::open();
    } catch (const std::runtime_error& error) {
        std::cerr << error.what() << '\n'; // the status of a failed open has no room for it
        return nullptr;
    }
    UsbResource* resource = bench->findUsb(path);
    if (!resource) return nullptr;
    if (resource->instrument)
        return resource->isInUse.exchange(true) ? nullptr : std::make_unique<SimulatedPipes>(bench, *resource);
    auto pipes = std::make_unique<NodePipes>(resource->node);
    return pipes->claim() ? std::move(pipes) : nullptr;
}

} // namespace platform::visa
