// What the software costs a measurement. "share" is the processor time of tkr7300_measureTaa with 100 averages, from
// building its job to reading its result, over the time that the instruments take. The thread that plays the
// turning disk is left out; the simulation of single commands is not. The mark is 0.01.
#include "rig/signal/trigger_lines.h"
#include "tests/support/bench.h"
#include "tests/support/environment.h"
#include "tkr7300.h"

#include <benchmark/benchmark.h>

#include <atomic>
#include <chrono>
#include <cstdint>
#include <cstdlib>
#include <ctime>

namespace {

double processorSeconds(clockid_t clock) {
    timespec time{};
    clock_gettime(clock, &time);
    return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) * 1e-9;
}

bool openOnATrack(std::uint32_t* session, std::int32_t* statuses) {
    const auto& bench = test::kWholeBench;
    const auto& hga = test::kBenchHga;
    test::prepareInstallation();
    return tkr7300_init(static_cast<std::int16_t>(bench.size()), bench.data(), statuses, session) == 0 &&
           tkr7300_hgaDimension(*session, hga[0], hga[1], hga[2], hga[3], hga[4]) == 0 &&
           tkr7300_hgaCassette(*session, test::kBenchCassette) == 0 && tkr7300_driveState(*session, 1) == 0 &&
           tkr7300_writeCurrent(*session, 0.02) == 0 && tkr7300_senseCurrent(*session, 0.005) == 0;
}

void measureTaa(benchmark::State& state) {
    setenv("K7300_TIME_SCALE", "1", 1);
    const test::Environment environment;
    std::uint32_t session = 0;
    std::int32_t statuses[tkr7300_MAX_RESOURCES];
    if (!openOnATrack(&session, statuses)) state.SkipWithError("the bench does not open");

    // It hears each trigger on the disk's thread, after the instruments.
    std::atomic<double> diskSeconds = 0;
    const rig::TriggerInput probe(test::kParametric, rig::TriggerInput::Role::reader, [&](const rig::Trigger&) {
        diskSeconds = processorSeconds(CLOCK_THREAD_CPUTIME_ID);
        return platform::Clock::duration{};
    });
    const auto softwareSeconds = [&] { return processorSeconds(CLOCK_PROCESS_CPUTIME_ID) - diskSeconds; };
    tkr7300_measureTaa(session, 0, 1);

    double taa = 0, first = 0, second = 0, asymmetry = 0;
    const double before = softwareSeconds();
    const auto start = std::chrono::steady_clock::now();
    for (auto _ : state)
        if (tkr7300_measureTaa(session, 0, 100) != 0 || tkr7300_taa_Q(session, &taa, &first, &second, &asymmetry) != 0)
            state.SkipWithError("the measurement failed");
    const double software = softwareSeconds() - before;
    const std::chrono::duration<double> elapsed = std::chrono::steady_clock::now() - start;
    state.counters["share"] = software / (elapsed.count() - software);
    tkr7300_close(session, statuses);
}
BENCHMARK(measureTaa)->UseRealTime()->Iterations(5)->Unit(benchmark::kMillisecond);

} // namespace
