#include "spinstand/micro/spindle.h"

#include "platform/recovery.h"
#include "spinstand/micro/statuses.h"

#include <algorithm>
#include <cmath>

namespace spinstand::micro {

namespace {

struct WireField {
    std::int32_t SpindleBlock::*member;
    std::size_t offset, bytes;
};

constexpr WireField kWireFields[] = {
    {&SpindleBlock::Rotation, 0, 1},     {&SpindleBlock::BrakeTime, 1, 2},    {&SpindleBlock::RefClock, 3, 1},
    {&SpindleBlock::ReadyPol, 4, 1},     {&SpindleBlock::IndexDiv, 5, 1},     {&SpindleBlock::tRdy, 6, 2},
    {&SpindleBlock::tSpindleSet, 8, 2},  {&SpindleBlock::tSpindleOff, 10, 2}, {&SpindleBlock::tLock, 12, 2},
    {&SpindleBlock::tLockSettle, 14, 2},
};

constexpr bool isClockSource(std::int32_t source) { return 0 <= source && source <= 3; }
constexpr float divisorOf(std::int32_t source) { return source == 1 || source == 3 ? 4 : 1; }

// The types of the motor's driver. 0 to 2 divide the reference for each pole; 3 takes a new code only at rest.
constexpr std::int32_t kLastPoleDriver = 2, kRestingDriver = 3, kStandardDriver = 4;
constexpr double kRestingDriverOffset = 2, kHighestCode = 0xFFFF;

constexpr bool countsPoles(std::int32_t type) { return 0 <= type && type <= kLastPoleDriver; }
constexpr double poleFactor(std::int32_t type) { return type == kLastPoleDriver ? 1.0 / 60 : 64.0 / 3; }
constexpr double lowestCode(std::int32_t type) { return type == kRestingDriver ? kRestingDriverOffset + 1 : 1; }

double codeOf(const SpindleBlock& spindle, double rpm) {
    const double clock = spindle.RefFreq;
    if (countsPoles(spindle.Driver))
        return std::trunc((clock / (spindle.PoleNum * rpm * poleFactor(spindle.Driver)) + 1) * 0.5);
    if (spindle.Driver == kRestingDriver) return std::trunc(clock / (2 * rpm)) + kRestingDriverOffset;
    return spindle.Driver == kStandardDriver ? std::trunc(clock * 5 / (rpm * 4)) : 0;
}

std::optional<double> rpmOf(const SpindleBlock& spindle, double code) {
    const double clock = spindle.RefFreq;
    if (countsPoles(spindle.Driver)) return clock / (spindle.PoleNum * poleFactor(spindle.Driver)) * 0.5 / code;
    if (spindle.Driver == kRestingDriver) return clock / ((code - kRestingDriverOffset) * 2);
    if (spindle.Driver == kStandardDriver) return clock * 5 / (code * 4);
    return std::nullopt;
}

} // namespace

void CK7849Spindle::speed(double rpm) { sendCode(codeOf(kept_, rpm)); }

/// Codes are cut off, so a speed that was rounded up for telling would get the next faster one, again and again.
void CK7849Spindle::wholeSpeed(std::int32_t rpm) {
    const auto isToldSo = [&](double code) { return std::round(rpmOf(kept_, code).value_or(0)) == rpm; };
    const double code = codeOf(kept_, rpm);
    sendCode(!isToldSo(code) && isToldSo(code + 1) ? code + 1 : code);
}

bool CK7849Spindle::restsForNewSpeed() const { return kept_.Driver == kRestingDriver; }

void CK7849Spindle::sendCode(double code) {
    if (!(lowestCode(kept_.Driver) <= code && code <= kHighestCode)) throw Failure{kInvalidArgument};
    const bool mustRest = restsForNewSpeed();
    const std::int32_t motor = mustRest ? port_.run(command::kSpindleMotorQ) : kMotorOff;
    const auto send = [&] {
        if (mustRest) port_.run(command::kSpindleMotor, kMotorOff);
        port_.run(command::kSpeedCode, static_cast<std::uint32_t>(code));
    };
    platform::followedBy(send, [&] {
        if (mustRest) port_.run(command::kSpindleMotor, motor); // a head may be flying
    });
}

std::optional<double> CK7849Spindle::speed_Q() {
    const double code = port_.run(command::kSpeedCodeQ);
    const auto rpm = rpmOf(kept_, code);
    return rpm && (code < lowestCode(kept_.Driver) || !std::isfinite(*rpm)) ? 0 : rpm;
}

bool CK7849Spindle::travelsWhole(std::int32_t SpindleBlock::*member, std::int32_t value) {
    const auto field = std::ranges::find(kWireFields, member, &WireField::member);
    return field == std::end(kWireFields) || fitsIn(field->bytes, value);
}

void CK7849Spindle::write(const SpindleBlock& block) {
    std::array<std::uint8_t, kSpindleBlockBytes> wire = {};
    for (const auto& [member, offset, bytes] : kWireFields)
        putNumber(std::span(wire).subspan(offset, bytes), block.*member);
    port_.run(command::kSpindleBlock, 0, wire);
    kept_ = block;
    kept_.RefFreq /= divisorOf(block.RefClock);
}

SpindleBlock CK7849Spindle::read() {
    std::array<std::uint8_t, kSpindleBlockBytes> wire = {};
    port_.run(command::kSpindleBlockQ, 0, wire);
    for (const auto& [member, offset, bytes] : kWireFields)
        kept_.*member = static_cast<std::int32_t>(numberIn(std::span(wire).subspan(offset, bytes)));
    return kept();
}

SpindleBlock CK7849Spindle::kept() const {
    SpindleBlock block = kept_;
    block.RefFreq *= divisorOf(block.RefClock);
    return block;
}

void CK7849Spindle::refClock(std::int32_t source, double frequency) {
    kept_.RefClock = source;
    if (isClockSource(source)) kept_.RefFreq = static_cast<float>(frequency) / divisorOf(source);
    port_.run(command::kClockSource, source);
}

void CK7849Spindle::refClock_Q(std::int32_t* source, double* frequency) {
    *source = kept_.RefClock = port_.run(command::kClockSourceQ);
    if (isClockSource(*source)) *frequency = kept_.RefFreq * divisorOf(*source);
}

void CK7849Spindle::driver(std::int32_t type, std::int32_t poles, std::int32_t readyPolarity,
                           std::int32_t indexDivider) {
    kept_.Driver = type;
    kept_.PoleNum = poles;
    kept_.ReadyPol = readyPolarity;
    kept_.IndexDiv = indexDivider;
    port_.run(command::kSpindleDriver, twoArguments(readyPolarity, indexDivider));
}

void CK7849Spindle::driver_Q(std::int32_t* type, std::int32_t* poles, std::int32_t* readyPolarity,
                             std::int32_t* indexDivider) {
    const std::int32_t both = port_.run(command::kSpindleDriverQ);
    *type = kept_.Driver;
    *poles = kept_.PoleNum;
    *readyPolarity = kept_.ReadyPol = both >> 8;
    *indexDivider = kept_.IndexDiv = both & 0xFF;
}

} // namespace spinstand::micro
