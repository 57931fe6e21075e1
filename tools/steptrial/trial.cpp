#include "tools/steptrial/trial.h"

#include "spinstand/statuses.h"

#include <cmath>
#include <utility>

namespace steptrial {

namespace {

constexpr double kCountsPerMm = 10000;
constexpr double kMetresPerMm = 0.001;
constexpr std::int16_t kUp = 0;
constexpr std::int16_t kDown = 1;
constexpr platform::Border kBorder = {.noMemory = spinstand::kOutOfMemory, .unexpected = spinstand::kAborted};

/// Without the last bits of the conversion, so that a limit as it is shown is within the range.
double inMillimetres(double metres) { return std::round(metres * 1e9) / 1e6; }

std::int32_t wholeCounts(double counts) { return static_cast<std::int32_t>(std::lrint(counts)); }

} // namespace

bool Trial::attempt(const std::function<void()>& task) { return reportError(kBorder.statusOf(task)); }

bool Trial::reportError(std::int32_t status) {
    if (status != 0) report_(status, driver_.textOf(&Driver::tkr7840_error_message, handle_, status));
    return status == 0;
}

void Trial::openDriver() {
    if (reportError(driver_.call(&Driver::tkr7840_init, "ASRL1::INSTR", 1, 1, &handle_)))
        attempt([this] { call(&Driver::tkr7840_spinstandType_Q, &type_); });
}

void Trial::closeDriver() {
    if (handle_ != 0) driver_.call(&Driver::tkr7840_close, std::exchange(handle_, 0));
}

Trial::Counts Trial::getCounters() {
    Counts counts;
    call(&Driver::tkr7840_XCounter_Q, &counts.x);
    call(&Driver::tkr7840_YCounter_Q, &counts.y);
    return counts;
}

void Trial::setStepSize(double millimetres) { stepCounts_ = millimetres * kCountsPerMm; }

void Trial::jogStep(Direction direction) {
    const bool countsRunLeft = type_ == 17 || type_ == 18;
    const double step = direction == Direction::up || direction == Direction::right ? stepCounts_ : -stepCounts_;
    attempt([&] {
        Counts target = getCounters();
        if (direction == Direction::up || direction == Direction::down)
            target.y += step;
        else
            target.x += countsRunLeft ? -step : step;
        call(&Driver::tkr7840_XYCounter, target.x, target.y);
    });
}

void Trial::setHeadLoad(bool down) {
    attempt([&] { call(&Driver::tkr7840_headLoad, down ? kDown : kUp); });
}

void Trial::setRampIn(bool in) {
    attempt([&] { call(&Driver::tkr7840_rampIn, in); });
}

void Trial::goTo(Place place) {
    attempt([&] {
        call(&Driver::tkr7840_headLoad, kUp);
        moveTo(place);
    });
}

void Trial::moveTo(Place place) {
    call(place == Place::ramp    ? &Driver::tkr7840_moveHeadToRampLoadPosition
         : place == Place::media ? &Driver::tkr7840_moveHeadToMediaLoadPosition
                                 : &Driver::tkr7840_homePosition);
}

const char* Trial::getHeadFaceDir() {
    std::int16_t face = -1;
    if (driver_.call(&Driver::tkr7840_headFaceDir_Q, handle_, &face) != 0) face = -1;
    return face == 0 ? "Down" : face == 1 ? "Up" : "UNKNOWN";
}

double Trial::getLoadPositions() {
    double distance = 20;
    attempt([&] {
        std::int32_t rampX = 0;
        std::int32_t mediaX = 0;
        std::int32_t y = 0;
        call(&Driver::tkr7840_rampLoadPosition_Q, &rampX, &y);
        call(&Driver::tkr7840_mediaLoadPosition_Q, &mediaX, &y);
        distance = (static_cast<double>(mediaX) - rampX) / kCountsPerMm;
    });
    return distance;
}

void Trial::storeLoadPositions(double distance) {
    attempt([&] {
        if (!isAllowedDistance(distance)) throw platform::Failure{spinstand::kInvalidParameter};
        const Counts here = getCounters();
        const std::int32_t x = wholeCounts(here.x);
        const std::int32_t y = wholeCounts(here.y);
        call(&Driver::tkr7840_rampLoadPosition, x, y);
        call(&Driver::tkr7840_mediaLoadPosition, wholeCounts(x + distance * kCountsPerMm), y);
        call(&Driver::tkr7840_storeRamploadData);
    });
}

std::optional<platform::Range> Trial::getStageVelocityRange() {
    platform::Range range{};
    if (!attempt([&] { call(&Driver::tkr7840_stageVelocityRange_Q, &range.min, &range.max); })) return {};
    return platform::Range{inMillimetres(range.min), inMillimetres(range.max)};
}

void Trial::loadTest(double speed) {
    runTest([&](double usualVelocity) {
        moveTo(Place::home);
        call(&Driver::tkr7840_headLoad, kUp);
        moveTo(Place::ramp);
        call(&Driver::tkr7840_headLoad, kDown);
        call(&Driver::tkr7840_stageVelocity, speed * kMetresPerMm);
        moveTo(Place::media);
        call(&Driver::tkr7840_stageVelocity, usualVelocity);
    });
}

void Trial::unloadTest(double speed) {
    runTest([&](double usualVelocity) {
        moveTo(Place::media);
        call(&Driver::tkr7840_stageVelocity, speed * kMetresPerMm);
        moveTo(Place::ramp);
        call(&Driver::tkr7840_stageVelocity, usualVelocity);
        call(&Driver::tkr7840_headLoad, kUp);
        moveTo(Place::home);
        call(&Driver::tkr7840_headLoad, kDown);
    });
}

/// The head is made safe before a report waits for the operator. He also hears when that fails.
void Trial::runTest(const std::function<void(double)>& steps) {
    double usualVelocity = 0;
    if (!attempt([&] { call(&Driver::tkr7840_stageVelocity_Q, &usualVelocity); })) return;
    const std::int32_t failure = kBorder.statusOf([&] { steps(usualVelocity); });
    if (failure == 0) return;
    const std::int32_t lifted = driver_.call(&Driver::tkr7840_headLoad, handle_, kUp);
    const std::int32_t restored = driver_.call(&Driver::tkr7840_stageVelocity, handle_, usualVelocity);
    for (std::int32_t status : {failure, lifted, restored})
        reportError(status);
}

} // namespace steptrial
