#include "spinstand/driver/controller_binding.h"

#include "platform/imports.h"
#include "platform/visa/resource_name.h"

#include <mutex>
#include <set>

namespace spinstand::driver {

namespace {

// Tried in this order. Some serve spinstands of other types and need not be installed.
constexpr const char* kControllerLibraries[] = {
    "k7840f.dll", "k7840h.dll", "k7840n.dll", "k7840b.dll", "k7840g.dll",
    "k7840c.dll", "k7840k.dll", "k7840d.dll", "k7840e.dll",
};

std::mutex linesMutex;                        // guards heldLines
auto& heldLines = *new std::set<std::string>; // never destroyed, like the sessions that hold them

struct ControllerLibrary : platform::Imports {
    K7300_IMPORT(CControl_getClassPtr);
};

} // namespace

SerialLineHold::SerialLineHold(const std::string& resource) : line_(platform::visa::ResourceName::canonical(resource)) {
    std::lock_guard lock(linesMutex);
    if (!heldLines.insert(line_).second) throw Failure{kResourceNotFound};
}

SerialLineHold::~SerialLineHold() {
    std::lock_guard lock(linesMutex);
    heldLines.erase(line_);
}

ControllerBinding::ControllerBinding(const std::string& resource, bool reset) : line_(resource) {
    for (const char* name : kControllerLibraries)
        if (auto library = platform::Library::loadIfInstalled(name);
            library && accepts(std::move(library), resource, reset))
            return;
    throw Failure{kLibraryMismatch};
}

/// False when the library does not serve the connected spinstand; any other trouble ends the search.
bool ControllerBinding::accepts(std::shared_ptr<platform::Library> library, const std::string& resource, bool reset) {
    const ControllerLibrary controller{{library, kMissingHard}};
    CControl* control = nullptr;
    const Status status = controller.CControl_getClassPtr(resource.c_str(), reset, &control);
    if (status == kLibraryMismatch) return false;
    if (status != 0) throw Failure{status};
    if (!control) throw Failure{kOutOfMemory};
    library_ = std::move(library);
    control_.reset(control);
    return true;
}

} // namespace spinstand::driver
