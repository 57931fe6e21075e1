// The driver's model of one K7161 head interface: a few parts on one command port, and what concerns them all. One
// thread uses a session at a time, but an abort may come from any other.
#pragma once

#include "modules/common/module.h"
#include "modules/vmxt7161/amplifier/amplifier.h"
#include "modules/vmxt7161/amplifier/block_items.h"
#include "modules/vmxt7161/amplifier/boards.h"
#include "modules/vmxt7161/amplifier/currents.h"
#include "modules/vmxt7161/amplifier/resistance.h"
#include "modules/vmxt7161/positioner.h"
#include "modules/vmxt7161/sequencer.h"

#include <cstdint>
#include <tuple>

namespace modules::k7161 {

class CVmxt7161 : public CVmxt716x {
public:
    CVmxt7161(const char* resource, std::uint16_t idQuery, std::uint16_t reset);
    ~CVmxt7161() { CVmxt716x::close(); }
    /// Ends the triggers that this session has started.
    void close();

    void reset();
    /// 0, or the status of what the module has found.
    platform::Status self_test();
    /// It goes to the module with the next reset.
    void testMode(std::int32_t mode) { testMode_ = mode; }
    std::int32_t testMode_Q() const { return testMode_; }

    auto parts() { return std::tie(boards_, positioner_, currents_, amplifier_, blockItems_, resistance_, sequencer_); }

private:
    std::int32_t testMode_ = 0;
    Boards boards_{port_};
    Positioner positioner_{port_};
    Currents currents_{port_, session()};
    Amplifier amplifier_{port_, boards_, currents_};
    BlockItems blockItems_{port_, amplifier_};
    Resistance resistance_{port_, boards_, currents_, amplifier_};
    Sequencer sequencer_{port_, positioner_, currents_};
};

} // namespace modules::k7161
