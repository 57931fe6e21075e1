#include "modules/vmxt7161/sequence_kinds.h"

#include "modules/vmxt7161/amplifier/currents.h"

#include <algorithm>

namespace modules::k7161 {

namespace {

// Each makes a segment of the caller's arrays, once the count is known to be good.

auto pulses(const double* delays, const double* widths) {
    return [=](std::size_t count) {
        BncSegments::Segment segment;
        for (std::size_t i = 0; i < count; ++i)
            segment.values.push_back({delays[i], widths[i]});
        return segment;
    };
}

auto stimuli(std::int16_t mode, const double* values) {
    return [=](std::size_t count) {
        auto fits = [mode](double value) { return kWidestStimulus[mode].allows(value); };
        if (mode < 0 || mode >= kStimulusModes || !std::all_of(values, values + count, fits))
            throw CSeqSegErr(driver_status::kOutOfRange);
        return StimulusSegments::Segment{.values = {values, values + count}, .mode = mode};
    };
}

auto linkedPositions(const double* positions, const std::uint32_t* bases) {
    return [=](std::size_t count) {
        PositionSegments::Segment segment{.values = {positions, positions + count}};
        if (bases) segment.links.assign(bases, bases + count);
        return segment;
    };
}

} // namespace

std::uint32_t BncSegments::define(std::int16_t count, const double* delays, const double* widths) {
    return defineFrom(count, pulses(delays, widths));
}

void BncSegments::redefine(std::uint32_t handle, std::int16_t count, const double* delays, const double* widths) {
    redefineFrom(handle, count, pulses(delays, widths));
}

void BncSegments::query(std::uint32_t handle, std::int16_t* count, double* delays, double* widths) {
    const std::vector<Pulse>& values = kept(handle).values;
    *count = static_cast<std::int16_t>(values.size());
    std::ranges::transform(values, delays, &Pulse::delay);
    std::ranges::transform(values, widths, &Pulse::width);
}

std::uint32_t StimulusSegments::define(std::int16_t mode, std::int16_t count, const double* values) {
    return defineFrom(count, stimuli(mode, values));
}

void StimulusSegments::redefine(std::uint32_t handle, std::int16_t mode, std::int16_t count, const double* values) {
    redefineFrom(handle, count, stimuli(mode, values));
}

void StimulusSegments::query(std::uint32_t handle, std::int16_t* mode, std::int16_t* count, double* values) {
    SegmentKind::query(handle, count, values);
    *mode = kept(handle).mode;
}

void StimulusSegments::queryCurrents(std::uint32_t handle, std::int16_t* count, double* currents) {
    errors_.require(kept(handle).mode == kCurrentMode, kInvalidParameterAt);
    SegmentKind::query(handle, count, currents);
}

std::uint32_t PositionSegments::define(std::int16_t count, const double* positions, const std::uint32_t* bases) {
    return defineFrom(count, linkedPositions(positions, bases));
}

void PositionSegments::redefine(std::uint32_t handle, std::int16_t count, const double* positions,
                                const std::uint32_t* bases) {
    redefineFrom(handle, count, linkedPositions(positions, bases));
}

void PositionSegments::query(std::uint32_t handle, std::int16_t* count, double* positions, std::uint32_t* bases) {
    SegmentKind::query(handle, count, positions);
    if (!bases) return;
    std::fill_n(bases, *count, 0);
    std::ranges::copy(kept(handle).links, bases);
}

std::uint32_t CSeq7161::defineSeq(std::int16_t steps, const std::int16_t* counts,
                                  const std::vector<const std::uint32_t*>& segments) {
    errors_.require(set.stepsFit(steps), name_ + "()");
    return errors_.reporting(name_ + "()", [&] { return set.defineSeq(Sequence::from(steps, counts, segments)); });
}

void CSeq7161::querySeq(std::uint32_t handle, std::int16_t* steps, std::int16_t* counts,
                        const std::vector<std::uint32_t*>& segments) {
    errors_.reporting(name_ + "_Q()", [&] { set.querySeq(handle).copyTo(steps, counts, segments); });
}

void CSeq7161::deleteSeq(std::uint32_t handle) {
    errors_.reporting(name_ + "Del()", [&] { set.deleteSeq(handle); });
}

} // namespace modules::k7161
