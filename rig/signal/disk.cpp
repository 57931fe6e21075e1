#include "rig/signal/disk.h"

#include <algorithm>
#include <cmath>
#include <ranges>
#include <utility>

namespace rig {
namespace {

// What is narrower or weaker than this is forgotten, so that writing again and again leaves no more and more.
constexpr double kLeastMetres = 1e-11, kLeastTurns = 1e-7, kLeastStrength = 5e-4;

struct Span {
    double from, to;
};

/// An arc that passes the index is two spans.
std::vector<Span> spansOf(const Arc& arc) {
    if (arc.length >= 1) return {{0, 1}};
    const double from = arc.start - std::floor(arc.start), to = from + std::max(arc.length, 2 * kLeastTurns);
    if (to <= 1) return {{from, to}};
    return {{from, 1}, {0, to - 1}};
}

double lengthOf(const std::vector<Span>& spans) {
    double length = 0;
    for (const Span& span : spans)
        length += span.to - span.from;
    return length;
}

template <typename Tracks>
auto within(Tracks& tracks, double radius, double distance) {
    return std::ranges::subrange(tracks.lower_bound(radius - distance), tracks.upper_bound(radius + distance));
}

} // namespace

/// What lies beside, before and behind the fresh patch stays; of what lies under it, the share `left`.
std::vector<Disk::Patch> Disk::cover(const std::vector<Patch>& patches, const Patch& fresh, double left) {
    std::vector<Patch> rest;
    const auto keep = [&](const Patch& patch) {
        if (patch.outer - patch.inner > kLeastMetres && patch.to - patch.from > kLeastTurns &&
            patch.strength > kLeastStrength)
            rest.push_back(patch);
    };
    for (const Patch& old : patches) {
        const double inner = std::max(old.inner, fresh.inner), outer = std::min(old.outer, fresh.outer);
        const double from = std::max(old.from, fresh.from), to = std::min(old.to, fresh.to);
        if (inner >= outer || from >= to) {
            rest.push_back(old);
            continue;
        }
        keep({old.inner, inner, old.from, old.to, old.strength, old.isRemnant});
        keep({outer, old.outer, old.from, old.to, old.strength, old.isRemnant});
        keep({inner, outer, old.from, from, old.strength, old.isRemnant});
        keep({inner, outer, to, old.to, old.strength, old.isRemnant});
        keep({inner, outer, from, to, old.strength * left, true});
    }
    return rest;
}

void Disk::write(double radius, const Arc& arc, const Recording& recording, double saturation) {
    Track written{std::make_shared<const Recording>(recording), {}};
    for (const auto& [centre, track] : within(tracks_, radius, 2 * kFarMetres))
        if (track.recording != written.recording && *track.recording == *written.recording)
            written.recording = track.recording;
    for (const Span& span : spansOf(arc))
        written.patches.push_back(
            {radius - kTrackWidthMetres / 2, radius + kTrackWidthMetres / 2, span.from, span.to, saturation, false});

    const auto touched = within(tracks_, radius, kTrackWidthMetres);
    for (auto old = touched.begin(); old != touched.end();) {
        Track& track = old->second;
        const bool leavesNothing = written.recording->isBlank() || track.recording == written.recording;
        for (const Patch& fresh : written.patches)
            track.patches = cover(track.patches, fresh, leavesNothing ? 0 : remnant(saturation));
        old = track.patches.empty() ? tracks_.erase(old) : std::next(old);
    }
    if (!written.recording->isBlank()) tracks_.emplace(radius, std::move(written));
}

double Disk::shareOf(const Patch& patch, double radius) {
    const auto upTo = [](double distance) { return std::erf(distance / kReaderMetres); };
    return patch.strength * (upTo(patch.outer - radius) - upTo(patch.inner - radius)) /
           (2 * upTo(kTrackWidthMetres / 2));
}

std::vector<Disk::Stretch> Disk::listen(double radius, const Arc& arc) const {
    const std::vector<Span> spans = spansOf(arc);
    std::vector<Stretch> stretches;
    for (const Span& span : spans) {
        struct Heard {
            const Track* track;
            const Patch* patch;
            double share;
        };
        std::vector<Heard> heard;
        std::vector<double> borders{span.from, span.to};
        for (const auto& [centre, track] : within(tracks_, radius, kFarMetres))
            for (const Patch& patch : track.patches) {
                if (patch.to <= span.from || patch.from >= span.to) continue;
                heard.push_back({&track, &patch, shareOf(patch, radius)});
                borders.insert(borders.end(), {std::max(patch.from, span.from), std::min(patch.to, span.to)});
            }
        std::ranges::sort(borders);
        borders.erase(std::unique(borders.begin(), borders.end()), borders.end());

        for (std::size_t i = 1; i < borders.size(); ++i) {
            Stretch& stretch = stretches.emplace_back(Stretch{(borders[i] - borders[i - 1]) / lengthOf(spans), {}});
            const Track* last = nullptr;
            for (const auto& [track, patch, share] : heard) {
                if (patch->from > borders[i - 1] || patch->to < borders[i]) continue;
                if (std::exchange(last, track) != track) stretch.sounds.push_back({track->recording.get(), 0});
                stretch.sounds.back().share += share;
            }
        }
    }
    return stretches;
}

std::vector<Disk::Trace> Disk::tracesNear(double radius, const Arc& arc) const {
    const std::vector<Span> spans = spansOf(arc);
    std::vector<Trace> traces;
    for (const auto& [centre, track] : within(tracks_, radius, kFarMetres)) {
        Trace trace{track.recording.get(), centre - radius, 0, 0};
        for (const Patch& patch : track.patches)
            for (const Span& span : spans) {
                const double weight = (std::min(patch.to, span.to) - std::max(patch.from, span.from)) / lengthOf(spans);
                if (patch.isRemnant || weight <= 0) continue;
                trace.whole += weight * (patch.outer - patch.inner) / kTrackWidthMetres;
                trace.share += weight * shareOf(patch, radius);
            }
        if (trace.whole > 0) traces.push_back(trace);
    }
    return traces;
}

} // namespace rig
