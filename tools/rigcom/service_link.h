// The serial link as the service functions use it: it resets the controller when it comes and goes, switches the PLC
// programs, and takes an answer that is no number for 0. It neither saves nor starts a controller that is half written.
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

    /// Goes back to what was saved ("$$$"), or clears everything ("$$$***").
    void reset(std::string_view text);

    void disablePlcs() { setVariable(kPlcMode, 0); }
    /// The three variables that say how the controller talks and which PLC programs it runs.
    void setModes(std::int16_t plcMode);
    /// Sets them, saves, and starts the controller anew.
    void setPlcMode(std::int16_t mode);
    void save();
    std::string getMDefinition(std::int16_t number) { return query(name({'M', number}) + "->"); }

    /// From the first line of a download or restore until one has come to its end. Setting the modes and saving
    /// throw kDataError meanwhile.
    void setHalfWritten(bool isHalfWritten) { isHalfWritten_ = isHalfWritten; }
    bool isHalfWritten() const { return isHalfWritten_; }

private:
    void restart();
    void requireWhole() const;

    bool isHalfWritten_ = false;
};

} // namespace rigcom
