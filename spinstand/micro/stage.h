// The stage of a K7849, the arm that carries the head: its properties and its moves by pulses.
#pragma once

#include "spinstand/micro/blocks.h"
#include "spinstand/micro/usb_port.h"

#include <cstdint>

namespace spinstand::micro {

class CK7849Stage {
public:
    CK7849Stage(CK7849UsbPort& port, const BacklashBlock& backlash) : port_(port), backlash_(backlash) {}

    void write(const StageBlock& block);
    StageBlock read();
    /// As last written or read.
    const StageBlock& kept() const { return kept_; }

    void jog(bool inwards, std::int32_t pulses);
    /// Positive is inwards. A move that starts at a stopper takes up the backlash first.
    void compensatedMove(std::int32_t pulses);
    void loadPositionPulseCnt(std::int32_t pulses);

private:
    CK7849UsbPort& port_;
    const BacklashBlock& backlash_;
    StageBlock kept_;
};

} // namespace spinstand::micro
