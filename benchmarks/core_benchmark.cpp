// What the core costs its clients, each figure beside its mark.
//
//   setting    "ratio": a setting down to its kept value, over a virtual call under a free lock. Below 3.
//   sequence   "share": processor time of a run of 100 points with its results, over the time that the instruments
//              take. It includes their simulation, so the software's own is less. Below 0.01.
#include "core/interface/core.h"
#include "tests/support/bench.h"
#include "tests/support/environment.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <ctime>
#include <limits>
#include <memory>
#include <mutex>
#include <stdexcept>
#include <thread>
#include <vector>

namespace {

using namespace core;

class OpenCore {
public:
    explicit OpenCore(const std::vector<const char*>& resources) {
        setenv("K7300_TIME_SCALE", "1", 1);
        test::prepareInstallation();
        ITkr7300Core* opened = nullptr;
        if (tkr7300core_init(static_cast<std::int16_t>(resources.size()), resources.data(), statuses_, &opened) != 0)
            throw std::runtime_error("the core does not open");
        core_.reset(opened);
    }
    ~OpenCore() { core_->close(statuses_); }
    ITkr7300Core* operator->() const { return core_.get(); }

private:
    test::Environment environment_;
    std::int32_t statuses_[kMaxResources];
    std::unique_ptr<ITkr7300Core> core_;
};

struct Plain {
    virtual ~Plain() = default;
    virtual void noiseLevelReference(double level) {
        const std::lock_guard lock(mutex);
        kept = level;
    }

    std::mutex mutex;
    double kept = 0;
};

template <typename Object>
double secondsForSettings(const Object& object) {
    constexpr int kCalls = 10000;
    const auto start = std::chrono::steady_clock::now();
    for (int i = 0; i < kCalls; ++i)
        object->noiseLevelReference(i);
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count() / kCalls;
}

void setting(benchmark::State& state) {
    std::jthread([] {}).join(); // a process that never had a second thread locks for free
    const OpenCore system({});
    Plain mark;
    Plain* unknown = &mark;
    benchmark::DoNotOptimize(unknown);

    double best = std::numeric_limits<double>::max(), bestMark = best;
    for (auto _ : state) {
        const double seconds = secondsForSettings(system);
        state.SetIterationTime(seconds);
        best = std::min(best, seconds);
        bestMark = std::min(bestMark, secondsForSettings(unknown));
    }
    state.counters["ratio"] = best / bestMark;
}
BENCHMARK(setting)->UseManualTime()->Iterations(500);

void sequence(benchmark::State& state) {
    constexpr std::int16_t kPoints = 100;
    const OpenCore system(test::kWholeBench);
    const auto& hga = test::kBenchHga;
    system->hgaDimension(hga[0], hga[1], hga[2], hga[3], hga[4]);
    system->hgaCassette(test::kBenchCassette);
    system->driveState(1);
    system->senseCurrent(0.005);

    std::uint32_t handle = 0, segment = 0, read = 0, segmentId = 0, readId = 0, end = 0;
    system->createSequence(1, &handle);
    system->createSegment(kPoints, &segment);
    system->createPrimitiveRead(pattern::kSelected, 0, instrument::kParametric, option::kTaa, &read);
    system->addPrimitive(segment, read, &readId);
    system->addPrimitive(segment, 0, &end);
    system->addSegment(handle, segment, &segmentId);
    system->addSegment(handle, 0, &end);
    system->setupSequence(handle);

    double amplitudes[2 * kPoints];
    const std::clock_t processorStart = std::clock();
    const auto start = std::chrono::steady_clock::now();
    for (auto _ : state) {
        system->executeSequence(handle, 1);
        system->prmResultQ(handle, segmentId, readId, amplitudes);
    }
    const double processor = static_cast<double>(std::clock() - processorStart) / CLOCKS_PER_SEC;
    const std::chrono::duration<double> elapsed = std::chrono::steady_clock::now() - start;
    state.counters["share"] = processor / (elapsed.count() - processor);
}
BENCHMARK(sequence)->UseRealTime()->Iterations(5)->Unit(benchmark::kMillisecond);

} // namespace
