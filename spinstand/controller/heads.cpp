#include "spinstand/controller/heads.h"

#include "platform/recovery.h"
#include "spinstand/controller/checksum.h"

#include <algorithm>
#include <iterator>
#include <span>

namespace spinstand {

using namespace std::chrono_literals;

namespace {

constexpr Variable kLoadOutput{'M', 4};
constexpr Variable kLoadedSensor{'M', 54};
constexpr Variable kUnloadedSensor{'M', 55};
constexpr Variable kLoaderLow{'M', 44}; // the loader's state in two bits
constexpr Variable kLoaderHigh{'M', 45};
constexpr Variable kFace1Sensor{'M', 50};
constexpr Variable kFace0Sensor{'M', 51};
constexpr Variable kLoaderType{'M', 56};
constexpr Variable kLoaderReady{'M', 57};

constexpr auto kLoadTime = 3s;

struct TtlLine {
    std::int32_t line;
    Variable variable;
};
constexpr TtlLine kOutputs[] = {{15, {'M', 40}}, {16, {'M', 41}}};
constexpr TtlLine kInputs[] = {{4, {'M', 52}}, {5, {'M', 53}}};

Variable findLine(std::span<const TtlLine> lines, std::int32_t line) {
    auto found = std::ranges::find(lines, line, &TtlLine::line);
    if (found == lines.end()) throw Failure{kPinNotAvailable};
    return found->variable;
}

} // namespace

void Heads::load(bool on) {
    if (safety_.interlock()) throw Failure{kInterlock};
    CPmacLink& link = machine_.link;
    const bool wasOn = link.getVariable(kLoadOutput) == 1;
    link.request(kLoadOutput, on);
    const bool arrived = pollUntil(kLoadTime, [&] {
        return link.getVariable(kLoadOutput) == on && link.getVariable(kLoadedSensor) == on &&
               link.getVariable(kUnloadedSensor) == !on;
    });
    if (!arrived) {
        link.request(kLoadOutput, 0);
        throw Failure{kHeadLoad};
    }
    if (on && !wasOn) settling.start(settlingTime);
    if (safety_.interlock()) throw Failure{kInterlock};
}

bool Heads::isLoaded() {
    CPmacLink& link = machine_.link;
    bool loaded = false;
    const bool arrived = pollUntil(kLoadTime, [&] {
        const std::int32_t output = link.getVariable(kLoadOutput);
        loaded = output == 1;
        return (output == 0 || output == 1) && link.getVariable(kLoadedSensor) == output &&
               link.getVariable(kUnloadedSensor) == 1 - output;
    });
    if (!arrived) throw Failure{kHeadLoad};
    return loaded;
}

bool Heads::hasRamp() { return machine_.link.getVariable(kLoaderType) == static_cast<std::int32_t>(Loader::ramp); }
bool Heads::hasTilt() { return machine_.link.getVariable(kLoaderType) == static_cast<std::int32_t>(Loader::tilt); }

/// Answers only for the loader that the caller expects, and only while it stands still.
std::int32_t Heads::loaderState(Loader loader) {
    CPmacLink& link = machine_.link;
    if (link.getVariable(kLoaderType) != static_cast<std::int32_t>(loader) || link.getVariable(kLoaderReady) != 1)
        throw Failure{kRamp};
    const std::int32_t low = link.getVariable(kLoaderLow);
    return low + 2 * link.getVariable(kLoaderHigh);
}

/// 0 or 1. Whatever keeps the loader from telling it is `failure`.
std::int32_t Heads::settledState(Loader loader, Status failure) {
    std::int32_t state = -1;
    try {
        state = loaderState(loader);
    } catch (const Failure&) {
    }
    if (state != 0 && state != 1) throw Failure{failure};
    return state;
}

void Heads::setLoader(std::int32_t state) {
    machine_.link.request(kLoaderLow, state);
    machine_.link.request(kLoaderHigh, 0);
}

/// A loader whose command was refused is ready, too: where it was.
void Heads::awaitLoader(Loader loader, std::int32_t wanted, Status failure) {
    const bool isReady = pollUntil(kLoadTime, [this] { return machine_.link.getVariable(kLoaderReady) != 0; });
    if (!isReady || settledState(loader, failure) != wanted) throw Failure{failure};
}

void Heads::tilt(bool on) {
    const std::int32_t wanted = on ? 0 : 1;
    if (loaderState(Loader::tilt) == wanted) return;
    setLoader(wanted);
    if (on) settling.start(settlingTime);
    awaitLoader(Loader::tilt, wanted, kTilt);
}

bool Heads::isTilted() { return settledState(Loader::tilt, kTilt) == 0; }

void Heads::rampIn(bool in) {
    const std::int32_t wanted = in ? 1 : 0;
    const std::int32_t state = loaderState(Loader::ramp);
    face(); // a ramp moves only to a cassette that is there
    if (state == wanted) return;
    setLoader(wanted);
    awaitLoader(Loader::ramp, wanted, kRamp);
    platform::sleepFor(500ms);
}

bool Heads::isRampIn() { return settledState(Loader::ramp, kRamp) == 1; }

std::size_t Heads::face() {
    const std::int32_t face1 = machine_.link.getVariable(kFace1Sensor);
    const std::int32_t face0 = machine_.link.getVariable(kFace0Sensor);
    if (face1 == 1 && face0 == 0) return 1;
    if (face1 == 0 && face0 == 1) return 0;
    throw Failure{face1 == 0 && face0 == 0 ? kCassetteNotFound : kHeadLoaderNotFound};
}

void Heads::position(LoadPoint point, std::int32_t x, std::int32_t y) {
    const auto variables = point == LoadPoint::ramp ? &StageAxis::rampLoad : &StageAxis::mediaLoad;
    const std::size_t side = face();
    const Variable ofX = (machine_.type.x.*variables)[side], ofY = (machine_.type.y.*variables)[side];
    store_.note(ofX);
    store_.note(ofY);
    platform::undoingOnFailure(
        [&] {
            machine_.link.setVariable(ofX, x);
            machine_.link.setVariable(ofY, y);
        },
        [this] { store_.putBack(); });
    unstored_[ofX.number] = x;
    unstored_[ofY.number] = y;
}

LoadPosition Heads::position_Q(LoadPoint point) {
    const auto variables = point == LoadPoint::ramp ? &StageAxis::rampLoad : &StageAxis::mediaLoad;
    const std::size_t side = face();
    const std::int32_t x = machine_.link.getVariable((machine_.type.x.*variables)[side]);
    return {x, machine_.link.getVariable((machine_.type.y.*variables)[side])};
}

std::int32_t Heads::positionChecksum(const StageAxis& axis, std::size_t face) {
    return checksum(machine_.link, std::array{axis.rampLoad[face], axis.mediaLoad[face]});
}

bool Heads::positionsValid(std::size_t face) {
    for (const StageAxis* axis : {&machine_.type.x, &machine_.type.y})
        if (!checksumHolds(machine_.link, axis->loadChecksum[face], positionChecksum(*axis, face))) return false;
    return true;
}

void Heads::checkPositions() {
    if (!positionsValid(face())) throw Failure{kChecksum};
}

bool Heads::hasRampPositions() {
    if (!hasRamp()) return false;
    std::size_t side = 0;
    try {
        side = face();
    } catch (const Failure& failure) {
        if (failure.status != kCassetteNotFound) throw;
        return positionsValid(1) || positionsValid(0); // no cassette says which side counts
    }
    return positionsValid(side);
}

void Heads::storePositions() {
    const std::size_t side = face();
    store_.save([&] {
        for (const auto& [number, counts] : unstored_)
            if (store_.note({'P', number})) machine_.link.setVariable({'P', number}, counts); // it had been put back
        for (const StageAxis* axis : {&machine_.type.x, &machine_.type.y}) {
            store_.note(axis->loadChecksum[side]);
            machine_.link.setVariable(axis->loadChecksum[side], positionChecksum(*axis, side));
        }
    });
    unstored_.clear();
}

void Heads::output(std::int32_t line, std::int32_t level) {
    const Variable variable = findLine(kOutputs, line);
    if (level != 0 && level != 1) throw Failure{kInvalidParameter};
    machine_.link.setVariable(variable, level);
}

std::int32_t Heads::output_Q(std::int32_t line) { return machine_.link.getVariable(findLine(kOutputs, line)); }

std::int32_t Heads::input_Q(std::int32_t line) { return machine_.link.getVariable(findLine(kInputs, line)); }

} // namespace spinstand
