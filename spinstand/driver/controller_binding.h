// The way from a session to its motion controller: finds the controller library that accepts the connected
// spinstand and keeps it, its controller object and the serial line as long as the session lives.
#pragma once

#include "platform/library.h"
#include "spinstand/controller/control.h"

#include <memory>
#include <string>

namespace spinstand::driver {

/// One serial line of this process, held by one session at a time. Opening a session resets the controller on the
/// line, so a second one must not even look at it.
class SerialLineHold {
public:
    /// Throws kResourceNotFound when somebody holds the line.
    explicit SerialLineHold(const std::string& resource);
    ~SerialLineHold();
    SerialLineHold(const SerialLineHold&) = delete;
    SerialLineHold& operator=(const SerialLineHold&) = delete;

private:
    std::string line_;
};

class ControllerBinding {
public:
    ControllerBinding(const std::string& resource, bool reset);

    CControl& control() const { return *control_; }

private:
    bool accepts(std::shared_ptr<platform::Library> library, const std::string& resource, bool reset);

    // The object goes before the library that holds its code, and the line comes free last.
    SerialLineHold line_;
    std::shared_ptr<platform::Library> library_;
    std::unique_ptr<CControl> control_;
};

} // namespace spinstand::driver
