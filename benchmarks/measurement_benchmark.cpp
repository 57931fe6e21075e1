// What the software costs a measurement. "share" is the processor time of tkr7300_measureTaa with 100 averages, from
// building its job to reading its result, over the time that the instruments take. It includes their simulation, so
// the software's own is less. The mark is 0.01.
#include "tests/support/bench.h"
#include "tests/support/environment.h"
#include "tkr7300.h"

#include <benchmark/benchmark.h>

#include <chrono>
#include <cstdint>
#include <cstdlib>
#include <ctime>

namespace {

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

    double taa = 0, first = 0, second = 0, asymmetry = 0;
    const std::clock_t processorStart = std::clock();
    const auto start = std::chrono::steady_clock::now();
    for (auto _ : state)
        if (tkr7300_measureTaa(session, 0, 100) != 0 || tkr7300_taa_Q(session, &taa, &first, &second, &asymmetry) != 0)
            state.SkipWithError("the measurement failed");
    const double processor = static_cast<double>(std::clock() - processorStart) / CLOCKS_PER_SEC;
    const std::chrono::duration<double> elapsed = std::chrono::steady_clock::now() - start;
    state.counters["share"] = processor / (elapsed.count() - processor);
    tkr7300_close(session, statuses);
}
BENCHMARK(measureTaa)->UseRealTime()->Iterations(5)->Unit(benchmark::kMillisecond);

} // namespace
