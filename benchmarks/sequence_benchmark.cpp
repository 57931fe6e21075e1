// What the drivers add to a sequence: a track profile is defined, run, fetched and deleted on the simulated rig. "Time"
// is all of it and "CPU" the drivers' own work on the calling thread; `instrument` is what the revolutions of the disk
// take, and `added` the rest.
#include "examples/track_profile.h"
#include "platform/clock.h"

#include <benchmark/benchmark.h>

#include <chrono>
#include <vector>

namespace {

using Seconds = std::chrono::duration<double>;

void profileInOneSequence(benchmark::State& state) {
    std::vector<double> offsets;
    for (int point = 0; point < state.range(); ++point)
        offsets.push_back(2e-6 * point / static_cast<double>(state.range()) - 1e-6);
    const auto revolutions = Seconds(TrackProfile::kRevolutionSeconds * static_cast<double>(offsets.size() + 1));
    const Seconds instrument =
        platform::Clock::machineDuration(std::chrono::round<platform::Clock::duration>(revolutions));

    const TrackProfile profile;
    const auto start = std::chrono::steady_clock::now();
    for (auto _ : state)
        benchmark::DoNotOptimize(profile.measure(0, offsets));
    const Seconds each = Seconds(std::chrono::steady_clock::now() - start) / static_cast<double>(state.iterations());

    state.counters["instrument_ms"] = instrument.count() * 1e3;
    state.counters["added_ms"] = (each - instrument).count() * 1e3;
}
BENCHMARK(profileInOneSequence)->Arg(9)->Arg(101)->UseRealTime()->Unit(benchmark::kMillisecond);

} // namespace
