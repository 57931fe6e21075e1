// The serial link as the service functions use it: it resets the controller when it comes and goes, switches the PLC
// programs, and takes an answer that is no number for 0.
#pragma once

#include "spinstand/pmac/link.h"
#include "tools/rigcom/statuses.h"

namespace rigcom {

using spinstand::Variable;

inline constexpr Variable kIoMode{'I', 3};
inline constexpr Variable kPlcMode{'I', 5};
inline constexpr Variable kPlcStatus{'I', 9};

class ServiceLink : public spinstand::CPmacLink {
public:
    /// Connects: resets the controller and brings it into the ACK and BELL mode.
    explicit ServiceLink(const char* resource);
    /// Resets the controller. The line closes when the link goes, also without this.
    void disconnect();

    void disablePlcs() { setVariable(kPlcMode, 0); }
    /// The three variables that say how the controller talks and which PLC programs it runs.
    void setModes(std::int16_t plcMode);
    /// Sets them, saves, and starts the controller anew.
    void setPlcMode(std::int16_t mode);
    void save();
    std::string getMDefinition(std::int16_t number) { return query(name({'M', number}) + "->"); }

private:
    void restart();
};

} // namespace rigcom
