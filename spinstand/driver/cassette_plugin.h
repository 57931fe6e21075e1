// An open session on a cassette plug-in: the library that knows the outline of the cassette in use and moves the
// head without a collision. Closing it frees the library. Failures are thrown with the driver's own statuses.
#pragma once

#include "platform/imports.h"
#include "spinstand/cassette/plugin.h"
#include "spinstand/point.h"

#include <memory>
#include <string>

namespace spinstand::driver {

class CassettePlugin {
public:
    /// Binds the library's functions and opens a session for the named cassette.
    CassettePlugin(std::shared_ptr<platform::Library> library, std::uint32_t driverSession, const std::string& name);
    ~CassettePlugin();
    CassettePlugin(const CassettePlugin&) = delete;
    CassettePlugin& operator=(const CassettePlugin&) = delete;

    /// The status of closing the session; the destructor does the same and drops it.
    platform::Status close();

    void moveHead(Point from, Point to, bool mirrored) const;
    Point offset_Q() const;
    void hgaCassette_Q(char* name) const;

private:
    struct Functions : platform::Imports {
        K7300_IMPORT(tkr7840_hcp_init);
        K7300_IMPORT(tkr7840_hcp_close);
        K7300_IMPORT(tkr7840_hcp_moveHead);
        K7300_IMPORT(tkr7840_hcp_offset_Q);
        K7300_IMPORT(tkr7840_hcp_hgaCassette_Q);
    };

    const Functions plugin_;
    HcpHandle handle_ = 0;
    bool isOpen_ = false;
};

/// The driver's status for one of a plug-in.
platform::Status mapCassetteStatus(platform::Status status);

} // namespace spinstand::driver
