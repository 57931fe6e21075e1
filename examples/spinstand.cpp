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

/// The head of the simulated bench; metres.
void selectCassette(const Spinstand& spinstand) {
    spinstand.check(tkr7300ss_hgaDimension(spinstand.session, 0.06, 0.001, 0.002, 0, 0.005));
    spinstand.check(tkr7300ss_hgaCassette(spinstand.session, "K7846_88137"));
}

/// A head flies only over a disk that turns its way, and it must be lifted to pass the disk's edge.
void loadHead(const Spinstand& spinstand, std::int32_t track) {
    std::int16_t isUp = 0;
    spinstand.check(tkr7300ss_headFaceDir_Q(spinstand.session, &isUp));
    spinstand.check(tkr7300ss_driveFace(spinstand.session, !isUp));
    spinstand.check(tkr7300ss_rpm(spinstand.session, !isUp, 7200));
    spinstand.check(tkr7300ss_motor(spinstand.session, 1));
    spinstand.check(tkr7300ss_headLoad(spinstand.session, 0));
    spinstand.check(tkr7300ss_track(spinstand.session, track));
    spinstand.check(tkr7300ss_headLoad(spinstand.session, 1));
}

} // namespace

void tracksOfTheSpinstand() {
    std::printf("Spinstand on %s:\n", kLine);
    std::fflush(stdout); // its start takes a while
    Spinstand spinstand;
    selectCassette(spinstand);
    loadHead(spinstand, 250000);

    for (std::int32_t track : {250000, 500000, 750000, 1000000}) {
        double radius = 0;
        double skew = 0;
        spinstand.check(tkr7300ss_track(spinstand.session, track));
        spinstand.check(tkr7300ss_pos_Q(spinstand.session, &radius, &skew));
        std::printf("  track %7d  radius %.4f mm  skew %.3f degrees\n", track, radius * 1000, skew);
    }
}
