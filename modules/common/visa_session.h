// A VISA session on one module. Every failure is thrown as a Failure with VISA's status.
#pragma once

#include "platform/visa/visa.h"

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <span>
#include <string>
#include <utility>

namespace modules {

class CVisa {
public:
    explicit CVisa(const std::string& resource);
    ~CVisa();
    CVisa(const CVisa&) = delete;
    CVisa& operator=(const CVisa&) = delete;

    /// The number by which callers name the session.
    ViSession getVi() const { return session_; }

    // One register, or a block of 32-bit words in one transfer. Offsets count in bytes.
    std::uint16_t viIn16(std::uint16_t space, std::uint64_t offset) const;
    void viOut16(std::uint16_t space, std::uint64_t offset, std::uint16_t value) const;
    void viMoveIn32(std::uint16_t space, std::uint64_t offset, std::span<std::uint32_t> words) const;
    void viMoveOut32(std::uint16_t space, std::uint64_t offset, std::span<const std::uint32_t> words) const;

    /// An attribute of 16 bits.
    std::uint16_t viGetAttribute(ViAttr attribute) const;

    /// What all sessions of this driver on the module have in common: one `Shared` from the first that asks until the
    /// last one lets it go.
    template <typename Shared>
    std::shared_ptr<Shared> sharedBySessions() const {
        static auto& mutex = *new std::mutex; // guards the map; both outlive the threads of a process that ends
        static auto& all = *new std::map<Place, std::weak_ptr<Shared>>;
        const Place place{crate_, viGetAttribute(VI_ATTR_VXI_LA)};
        std::lock_guard lock(mutex);
        auto shared = all[place].lock();
        if (!shared) all[place] = shared = std::make_shared<Shared>();
        return shared;
    }

private:
    using Place = std::pair<int, std::uint16_t>; // crate and logical address

    const int crate_;
    ViSession manager_ = 0;
    ViSession session_ = 0;
};

/// Listens to the VXI signals of one module with a session of its own. The handler gets the status word without the
/// module's address, on a thread of the VISA library; when the destructor returns, no call of it is running.
class CEvent {
public:
    using Handler = std::function<void(std::uint16_t message)>;
    CEvent(const std::string& resource, Handler handler);
    ~CEvent();

private:
    static ViStatus onSignal(ViSession session, ViEventType type, ViEvent context, ViAddr self);

    CVisa visa_;
    std::uint16_t address_;
    Handler handler_;
};

} // namespace modules
