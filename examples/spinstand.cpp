// Moves the head of the spinstand over the disk, as every measurement does first.
#include "examples/sections.h"

#include "tkr7300ss.h"

#include <cstdint>
#include <cstdio>
#include <stdexcept>
#include <string>

namespace {

constexpr char kLine[] = "ASRL1::INSTR";

class Spinstand {
public:
    Spinstand() { check(tkr7300ss_init(kLine, 1, 1, &session)); }
    ~Spinstand() { tkr7300ss_close(session); }
    Spinstand(const Spinstand&) = delete;
    Spinstand& operator=(const Spinstand&) = delete;

    void check(std::int32_t status) const {
        if (status == 0) return;
        char text[256];
        if (tkr7300ss_error_message(session, status, text) != 0) // there is no session to ask
            std::snprintf(text, sizeof text, "no session, status 0x%08X", static_cast<unsigned>(status));
        throw std::runtime_error(std::string("spinstand: ") + text);
    }

    std::uint32_t session = 0;
};

/// A cassette without a definition file: where the head sits in it, and its outline towards the spindle; metres.
void selectCassette(const Spinstand& spinstand) {
    const double x[] = {0.005, 0.005};
    const double y[] = {-0.005, -0.035};
    spinstand.check(tkr7300ss_hgaCassetteDimension(spinstand.session, 0.01, -0.005, 2, x, y));
    spinstand.check(tkr7300ss_hgaDimension(spinstand.session, 0.005, 0.001, 0.002, 0, 0.005));
    spinstand.check(tkr7300ss_hgaCassette(spinstand.session, "PLAINJIG1"));
}

} // namespace

void tracksOfTheSpinstand() {
    std::printf("Spinstand on %s:\n", kLine);
    std::fflush(stdout); // its start takes a while
    Spinstand spinstand;
    selectCassette(spinstand);
    spinstand.check(tkr7300ss_rpm(spinstand.session, 1, 7200));
    spinstand.check(tkr7300ss_motor(spinstand.session, 1)); // the head flies only over a disk that turns
    spinstand.check(tkr7300ss_headLoad(spinstand.session, 1));

    for (std::int32_t track : {0, 250000, 500000, 1000000}) {
        double radius = 0;
        double skew = 0;
        spinstand.check(tkr7300ss_track(spinstand.session, track));
        spinstand.check(tkr7300ss_pos_Q(spinstand.session, &radius, &skew));
        std::printf("  track %7d  radius %.4f mm  skew %.3f degrees\n", track, radius * 1000, skew);
    }
}
