// A VISA session on one module. Every failure is thrown as a DriverError with VISA's status.
#pragma once

#include "platform/visa/visa.h"

#include <cstdint>
#include <functional>
#include <span>
#include <string>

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

private:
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
