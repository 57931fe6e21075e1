// What the function interface adds to a setting: finding the session, its lock, and the look for a running job.
#include "tkr7300.h"

#include <benchmark/benchmark.h>

#include <cstdint>
#include <mutex>

namespace {

struct Settable {
    virtual ~Settable() = default;
    virtual void set(double value) = 0;
};

struct Locked : Settable {
    void set(double value) override {
        const std::lock_guard lock(mutex);
        kept = value;
    }

    std::mutex mutex;
    double kept = 0;
};

void virtualCallUnderALock(benchmark::State& state) {
    Locked object;
    Settable* settable = &object;
    for (auto _ : state) {
        benchmark::DoNotOptimize(settable);
        settable->set(1e-6);
    }
}
BENCHMARK(virtualCallUnderALock);

void setting(benchmark::State& state, std::int32_t (*set)(std::uint32_t, double)) {
    std::uint32_t session = 0;
    if (tkr7300_init(0, nullptr, nullptr, &session) != 0 || set(session, 1e-6) != 0) state.SkipWithError("refused");
    for (auto _ : state)
        set(session, 1e-6);
    tkr7300_close(session, nullptr);
}
BENCHMARK_CAPTURE(setting, keptByTheMeasurements, tkr7300_noiseReference);
BENCHMARK_CAPTURE(setting, keptByTheCore, tkr7300_trackOffsetUserSettlingTime);

} // namespace
