// The bases of the drivers' module objects. CTkr715x is a module that is driven by its registers: VISA session, errors
// and identification. CVmxt716x adds a processor (DSP), which measures under the trigger system.
#pragma once

#include "modules/common/driver_error.h"
#include "modules/common/dsp_core.h"
#include "modules/common/error_sys.h"
#include "modules/common/trig_sys.h"
#include "modules/common/visa_session.h"

#include <cstdint>
#include <functional>
#include <optional>
#include <string>

namespace modules {

class CTkr715x {
public:
    /// Opens the module; with `idQuery` it must be of this model. Failures are thrown as a DriverError.
    CTkr715x(std::uint16_t modelCode, const std::string& resource, bool idQuery, CErrorSys::Order order);
    CTkr715x(const CTkr715x&) = delete;
    CTkr715x& operator=(const CTkr715x&) = delete;

    std::uint32_t session() const { return visa_.getVi(); }

    std::string driverRevision() const;
    std::string hardware_rev_Q() const; // "C"
    std::string board_rev_Q() const;    // "C.00"
    std::string serial_Q() const;

    CErrorInfo error_query() { return errors_.error_query(); }
    void setErrorCallback(CErrorSys::Callback callback, void* userData) {
        errors_.setErrorCallback(session(), callback, userData);
    }

protected:
    ~CTkr715x() = default;

    [[noreturn]] void errorReport(platform::Status status, std::string text) {
        errors_.errorReport(status, std::move(text));
    }
    void check(platform::Status status, const std::string& text) {
        if (status != 0) errorReport(status, text);
    }

    const CVisa visa_;
    CErrorSys errors_;
};

class CVmxt716x : public CTkr715x {
public:
    /// `codes` translates what the module's processor answers.
    CVmxt716x(std::uint16_t modelCode, const std::string& resource, bool idQuery, CErrorSys::Order order,
              ReturnCodes codes);

    /// The session closes: ends the waits of other threads; no measurement starts any more.
    void close();

    std::string firmwareRevision() { return dsp_.dspFWInfo(); }

    void wai() { trigger_.wai(); }
    void abor() { trigger_.abor(); }

    std::uint32_t dspPeek(std::uint32_t address) { return dsp_.dspPeek(address); }
    void dspPoke(std::uint32_t address, std::uint32_t value) { dsp_.dspPoke(address, value); }

protected:
    ~CVmxt716x() = default;

    /// Starts a measurement with `routine`; a failure is reported with `text`.
    void start(const char* text, std::function<platform::Status()> routine);

    CDspCore dsp_;
    CTrigSys trigger_; // the driver sets its start; an abort and the end of a measurement are set up

private:
    std::optional<CEvent> event_; // the last member: no signal comes while the others go
};

} // namespace modules
