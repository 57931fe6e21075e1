// The spindle of a K7849: its speed and its properties. The device knows speeds only as codes; what these depend on
// (the reference frequency, the type of the motor's driver, the number of poles) and the speed range are kept here.
#pragma once

#include "spinstand/micro/blocks.h"
#include "spinstand/micro/usb_port.h"

#include <cstdint>
#include <optional>

namespace spinstand::micro {

class CK7849Spindle {
public:
    explicit CK7849Spindle(CK7849UsbPort& port) : port_(port) {}

    /// A speed without a code is refused before anything is sent.
    void speed(double rpm);
    /// Likewise, but the rounded speed of a code gives that code.
    void wholeSpeed(std::int32_t rpm);
    /// Whether the motor is switched off for a moment when its speed is set.
    bool restsForNewSpeed() const;
    /// 0 for a code that stands for no speed; nothing for an unknown type of driver.
    std::optional<double> speed_Q();

    static bool travelsWhole(std::int32_t SpindleBlock::*member, std::int32_t value);
    void write(const SpindleBlock& block);
    // What is given to these two is kept even when the device refuses it.
    void refClock(std::int32_t source, double frequency);
    void driver(std::int32_t type, std::int32_t poles, std::int32_t readyPolarity, std::int32_t indexDivider);

    SpindleBlock read();
    /// As last written or read.
    SpindleBlock kept() const;
    /// The frequency is not written for an unknown source.
    void refClock_Q(std::int32_t* source, double* frequency);
    void driver_Q(std::int32_t* type, std::int32_t* poles, std::int32_t* readyPolarity, std::int32_t* indexDivider);

private:
    void sendCode(double code);

    CK7849UsbPort& port_;
    SpindleBlock kept_; // with RefFreq as it reaches the motor's driver, after the division
};

} // namespace spinstand::micro
