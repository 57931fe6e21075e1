// A thread that owns one object: it makes the object, runs every call on it and lets it go. So a component needs no
// lock of its own, and any thread may use it through a proxy.
#pragma once

#include "platform/component/unknown.h"

#include <chrono>
#include <functional>
#include <memory>
#include <thread>

namespace platform::component {

inline constexpr HRESULT kDisconnected = status(0x80010108);   // the call of a proxy met the end of its apartment
inline constexpr HRESULT kComponentThrew = status(0x80010105); // an exception left a method

/// On the machine's clock: the time scale makes hardware faster, not the loading of a library.
struct Patience {
    std::chrono::milliseconds toStart{30000};
    std::chrono::milliseconds toStop{10000};
};

class K7300_COMPONENT_API Apartment {
public:
    /// Runs `create` on a new thread. Throws its failure as an Error, E_FAIL when it takes too long; an object that
    /// comes too late goes at once, so `create` must own what it uses.
    explicit Apartment(std::function<Ref<IUnknown>()> create, Patience patience = {});

    /// Lets the running call finish; waiting and later ones fail with kDisconnected. A thread that does not end in time
    /// is left to itself with all that it needs.
    ~Apartment();

    Apartment(const Apartment&) = delete;
    Apartment& operator=(const Apartment&) = delete;

    /// A proxy, and so is each interface that it hands out. Proxies may outlive the apartment.
    IUnknown& object() const { return *proxy_; }

private:
    void stop();

    const Patience patience_;
    const std::shared_ptr<Home> home_;
    const Ref<IUnknown> proxy_;
    std::thread thread_;
};

} // namespace platform::component
