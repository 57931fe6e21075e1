#include "alignment/stage.h"

#include "platform/clock.h"

#include <cmath>

namespace alignment {
namespace {

constexpr std::chrono::milliseconds kPauseAfterJog{20};

struct TypeSigns {
    std::int16_t spinstandType;
    std::array<Signs, 2> faces;
};

// clang-format off
constexpr TypeSigns kTypeSigns[] = {
    //       face 0          face 1
    { 3, {{{+1, +1, +1}, {-1, +1, +1}}}},
    { 4, {{{+1, +1, -1}, {-1, +1, -1}}}},
    { 7, {{{-1, +1, -1}, {+1, +1, +1}}}},
    {13, {{{-1, +1, +1}, {-1, -1, +1}}}},
    {14, {{{-1, +1, +1}, {-1, -1, +1}}}},
    {17, {{{-1, -1, +1}, {-1, +1, +1}}}},
    {18, {{{-1, -1, +1}, {-1, +1, +1}}}},
};
// clang-format on

void check(platform::Status status, const char* description) {
    if (status < 0) throw Error{{status}, description};
}

} // namespace

std::optional<std::array<Signs, 2>> signsOf(std::int16_t spinstandType) {
    for (const TypeSigns& row : kTypeSigns)
        if (row.spinstandType == spinstandType) return row.faces;
    return std::nullopt;
}

Counts CAlignStage::inDriverCounts(Distance distance) const {
    return turned({distance.x * kCountsPerMetre, distance.y * kCountsPerMetre});
}

Counts CAlignStage::readCounters() {
    Counts counts;
    check(driver_.tkr7840_XCounter_Q(session_, &counts.x), "readCounters for X");
    check(driver_.tkr7840_YCounter_Q(session_, &counts.y), "readCounters for Y");
    return turned(counts);
}

void CAlignStage::moveToCounters(Counts place) {
    const Counts to = turned(place);
    check(driver_.tkr7840_XYCounter(session_, to.x, to.y), "moveToCounters");
}

void CAlignStage::stageJog(Distance distance) {
    const Counts step = inDriverCounts(distance);
    if (std::abs(step.x) > 0) check(driver_.tkr7840_jogX(session_, step.x), "stageJog for X");
    if (std::abs(step.y) > 0) check(driver_.tkr7840_jogY(session_, step.y), "stageJog for Y");
    platform::sleepFor(kPauseAfterJog);
}

// The driver refuses three places on a line, and a centre that is no number.
void CAlignStage::calculateData(const std::array<Counts, 3>& places) {
    const Counts a = turned(places[0]), b = turned(places[1]), c = turned(places[2]);
    check(driver_.tkr7840_cal(session_, a.x, a.y, b.x, b.y, c.x, c.y), "calculateData");
}

void CAlignStage::shiftCentre(Distance distance) {
    const Counts centre = calData_Q(), shift = inDriverCounts(distance);
    calData({centre.x + shift.x, centre.y + shift.y});
}

Counts CAlignStage::calData_Q() {
    Counts centre;
    check(driver_.tkr7840_calData_Q(session_, &centre.x, &centre.y), "calData_Q");
    return centre;
}

void CAlignStage::calData(Counts centre) { check(driver_.tkr7840_calData(session_, centre.x, centre.y), "calData"); }

void CAlignStage::storeCalData() { check(driver_.tkr7840_storeCalData(session_), "storeCalData"); }

} // namespace alignment
