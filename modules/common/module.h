// The bases of the drivers' module objects. CTkr715x is a module that is driven by its registers: VISA session, errors
// and identification. CVmxt716x adds a processor (DSP), which measures under the trigger system.
#pragma once

#include "modules/common/dsp/command_port.h"
#include "modules/common/dsp/dsp_core.h"
#include "modules/common/error_sys.h"
#include "modules/common/trig_sys.h"
#include "modules/common/visa_session.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace modules {

class CTkr715x {
public:
    /// Opens the module; with `idQuery` it must be of this model. Failures are thrown as a Failure.
    CTkr715x(std::uint16_t modelCode, const std::string& resource, bool idQuery, ErrorRules errorRules);
    CTkr715x(const CTkr715x&) = delete;
    CTkr715x& operator=(const CTkr715x&) = delete;

    std::uint32_t session() const { return visa_.getVi(); }

    std::string driverRevision() const;
    std::string hardware_rev_Q() const; // "C"
    std::string board_rev_Q() const;    // "C.00"
    std::string serial_Q() const;

    CErrorSys& errors() { return errors_; }
    void setErrorCallback(CErrorSys::Callback callback, void* userData) {
        errors_.setErrorCallback(session(), callback, userData);
    }

protected:
    ~CTkr715x() = default;

    [[noreturn]] void errorReport(platform::Status status, std::string_view text, int line = __builtin_LINE()) {
        errors_.errorReport(status, text, line);
    }
    void check(platform::Status status, std::string_view text) { errors_.check(status, text); }

    const CVisa visa_;
    CErrorSys errors_;
};

class CVmxt716x : public CTkr715x {
public:
    /// `codes` translates what the module's processor answers.
    CVmxt716x(std::uint16_t modelCode, const std::string& resource, bool idQuery, ErrorRules errorRules,
              ReturnCodes codes);

    /// The session closes: ends the waits of other threads; no measurement starts any more.
    void close();

    std::string firmwareRevision() { return dsp_.dspFWInfo(); }

    void wai() { trigger_.wai(); }
    void abor() { trigger_.abor(); }

    std::uint32_t dspPeek(std::uint32_t address) { return dsp_.dspPeek(address); }
    void dspPoke(std::uint32_t address, std::uint32_t value) { dsp_.dspPoke(address, value); }

    /// The part of the module object that runs the rows of the driver's commands.h.
    CommandPort& port() { return port_; }

protected:
    ~CVmxt716x() = default;

    CDspCore dsp_;
    CTrigSys trigger_; // starts go through port_; an abort and the end of a measurement are set up
    CommandPort port_{dsp_, errors_, trigger_};

private:
    std::optional<CEvent> event_; // the last member: no signal comes while the others go
};

} // namespace modules
