#include "spinstand/micro/driver.h"

#include "spinstand/micro/statuses.h"

#include <algorithm>
#include <chrono>
#include <ctime>

namespace spinstand::micro {

namespace {

constexpr double kRpmAfterReset = 7200;

// Stored dates count 100 ns from 1601 on.
using Ticks = std::chrono::duration<std::int64_t, std::ratio<1, 10'000'000>>;
constexpr std::chrono::sys_days kFirstDay = std::chrono::year{1601} / 1 / 1;

} // namespace

platform::HandleTable<Session>& sessions() {
    static auto& table = *new platform::HandleTable<Session>; // sessions that are left open stay so to the end
    return table;
}

CK7849Driver::Parts& CK7849Driver::parts() {
    if (!parts_) throw Failure{kCommunicationFailure};
    return *parts_;
}

void CK7849Driver::init(std::string_view path, bool withReset) {
    close();
    parts_ = std::make_unique<Parts>(path, backlash_);
    try {
        if (withReset) reset();
        port().run(command::kDeviceMode, kModeNormal);
    } catch (...) {
        closeQuietly();
        throw;
    }
}

void CK7849Driver::close() {
    if (const auto closing = std::move(parts_)) closing->port.run(command::kClose);
}

void CK7849Driver::closeQuietly() noexcept {
    kBorder.statusOf([this] { close(); });
}

void CK7849Driver::reset() {
    spindlePropRecall();
    stagePropRecall();
    calDataPiezoRecall();
    piezoCtrlParamRecall();
    piezoCtrlAdjustRecall();
    spinstandConfigRecall();
    spinstandFactoryRecall();
    stageBacklashCompenRecall();
    port().run(command::kReset);
    eeprom().check();
    spindle().speed(kRpmAfterReset);
}

void CK7849Driver::spinstandFactoryRecall() {
    factory_ = eeprom().recall<FactoryBlock>();
    factory_.reserved = {};
    spinstandType(factory_.type);
    stageFace(factory_.faceDown);
}

void CK7849Driver::spindleProp(const SpindleBlock& block) {
    spindle().read();
    spindle().write(block);
}

void CK7849Driver::spinstandConfig(double pivotToSpindle, double pivotToHead, double headOffset, double innerStopper,
                                   double outerStopper) {
    configuration_ = {static_cast<float>(pivotToSpindle), static_cast<float>(pivotToHead),
                      static_cast<float>(headOffset), static_cast<float>(innerStopper),
                      static_cast<float>(outerStopper)};
}

void CK7849Driver::diskSize(double minMillimetres, double maxMillimetres) {
    factory_.minRadius = static_cast<float>(minMillimetres);
    factory_.maxRadius = static_cast<float>(maxMillimetres);
}

void CK7849Driver::spinstandType(std::int32_t type) {
    factory_.type = type;
    port().run(command::kSpinstandType, type);
}

void CK7849Driver::stageFace(bool down) {
    factory_.faceDown = down;
    port().set(command::kFaceDown, down);
}

void CK7849Driver::stageBacklashCompen(const std::int32_t* pulses) {
    std::copy_n(pulses, backlash_.pulses.size(), backlash_.pulses.begin());
    const auto date = (std::chrono::floor<Ticks>(std::chrono::system_clock::now()) - kFirstDay).count();
    backlash_.dateLow = static_cast<std::uint32_t>(date);
    backlash_.dateHigh = static_cast<std::uint32_t>(date >> 32);
}

std::string CK7849Driver::stageBacklashCompenDate_Q() const {
    const std::uint64_t ticks = std::uint64_t{backlash_.dateHigh} << 32 | backlash_.dateLow;
    const std::time_t seconds = static_cast<std::time_t>(ticks / Ticks::period::den) +
                                std::chrono::seconds(kFirstDay.time_since_epoch()).count();
    std::tm date = {};
    gmtime_r(&seconds, &date);
    return std::to_string(date.tm_mon + 1) + '/' + std::to_string(date.tm_mday) + '/' +
           std::to_string(date.tm_year + 1900);
}

std::string CK7849Driver::fwRevision_Q() {
    BytesOf<Text> text = {};
    port().run(command::kFirmwareRevisionQ, 0, text);
    return {text.begin(), std::ranges::find(text, 0)};
}

void CK7849Driver::posProp_Q(std::int32_t stopper, double* radius, double* skew) const {
    const HeadPlace place = geometry().placeAtStopper(stopper);
    *radius = place.radius;
    *skew = place.skew;
}

void CK7849Driver::loadPositionRadius(double radius) {
    stage().loadPositionPulseCnt(angle2PulseCnt(geometry().radius2StageAngle(radius)));
}

std::int32_t CK7849Driver::stageMoveRadius(double from, double to, std::int32_t made) {
    const std::int32_t pulses = angle2PulseCnt(geometry().radius2StageAngle(to) - geometry().radius2StageAngle(from));
    stage().compensatedMove(pulses - made);
    return pulses;
}

void CK7849Driver::stageMoveFromHome(double toRadius) {
    stage().compensatedMove(angle2PulseCnt(geometry().radius2StageAngle(toRadius)));
}

} // namespace spinstand::micro
