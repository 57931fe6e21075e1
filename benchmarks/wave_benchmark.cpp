// Speed of the waveform library on records as large as a digitizing oscilloscope delivers. Where there is a mark to
// compare with, both run by turns and the counter "ratio" is our best time over that of the mark.
#include "tracefold.h"
#include "wave/correlation.h"

#include "tests/wave/read_back.h"

#include <benchmark/benchmark.h>

#include <chrono>
#include <limits>

#ifdef HAVE_FFTW
#include <fftw3.h>

#include <memory>
#endif

namespace {

template <class Function>
double secondsOf(Function f) {
    const auto start = std::chrono::steady_clock::now();
    f();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

template <class Ours, class Mark>
void compare(benchmark::State& state, Ours ours, Mark mark) {
    double best = std::numeric_limits<double>::max(), bestMark = best;
    for (auto _ : state) {
        const double seconds = secondsOf(ours);
        state.SetIterationTime(seconds);
        best = std::min(best, seconds);
        bestMark = std::min(bestMark, secondsOf(mark));
    }
    state.counters["ratio"] = best / bestMark;
}

cm_vector<double> record(std::size_t size) {
    cm_vector<double> result(size);
    for (std::size_t i = 0; i < size; ++i)
        result[i] = std::sin(0.001 * static_cast<double>(i * i % 100003));
    return result;
}

#ifdef HAVE_FFTW

/// Multiplies complex numbers in place, with the wide instructions where the processor has them, as FFTW does.
[[gnu::target_clones("avx2", "default")]] void multiply(double* __restrict values, const double* __restrict factors,
                                                        std::size_t count) {
    for (std::size_t i = 0; i < 2 * count; i += 2) {
        const double re = values[i], im = values[i + 1];
        values[i] = re * factors[i] - im * factors[i + 1];
        values[i + 1] = im * factors[i] + re * factors[i + 1];
    }
}

/// The correlation by the same method, in overlapping blocks, on FFTW with measured plans.
class FftwCorrelation {
public:
    explicit FftwCorrelation(std::size_t size)
        : size_(size), samples_(fftw_alloc_real(size)), spectrum_(fftw_alloc_complex(size / 2 + 1)),
          factor_(fftw_alloc_complex(size / 2 + 1)),
          forward_(fftw_plan_dft_r2c_1d(static_cast<int>(size), samples_.get(), spectrum_.get(), FFTW_MEASURE)),
          inverse_(fftw_plan_dft_c2r_1d(static_cast<int>(size), spectrum_.get(), samples_.get(), FFTW_MEASURE)) {}
    ~FftwCorrelation() {
        fftw_destroy_plan(forward_);
        fftw_destroy_plan(inverse_);
    }

    cm_vector<double> operator()(const cm_vector<double>& x, const cm_vector<double>& y) {
        const std::size_t leadIn = y.size() - 1, yield = size_ - leadIn;
        std::fill_n(samples_.get(), size_, 0.0);
        for (std::size_t i = 0; i < y.size(); ++i)
            samples_.get()[i] = y[y.size() - 1 - i] / static_cast<double>(size_);
        fftw_execute(forward_);
        std::copy_n(&spectrum_.get()[0][0], 2 * (size_ / 2 + 1), &factor_.get()[0][0]);

        const std::size_t length = x.size() + leadIn;
        cm_vector<double> result;
        result.reserve(length);
        for (std::size_t first = 0; first < length; first += yield) {
            const std::size_t skipped = first < leadIn ? leadIn - first : 0;
            const std::size_t begin = first + skipped - leadIn;
            const std::size_t count = std::min(size_ - skipped, x.size() - std::min(begin, x.size()));
            std::fill_n(samples_.get(), skipped, 0.0);
            std::copy_n(x.begin() + begin, count, samples_.get() + skipped);
            std::fill(samples_.get() + skipped + count, samples_.get() + size_, 0.0);
            fftw_execute(forward_);
            multiply(*spectrum_, *factor_, size_ / 2 + 1);
            fftw_execute(inverse_);
            const double* valid = samples_.get() + leadIn;
            result.insert(result.end(), valid, valid + std::min(yield, length - first));
        }
        return result;
    }

private:
    struct Free {
        void operator()(void* memory) const { fftw_free(memory); }
    };

    std::size_t size_;
    std::unique_ptr<double, Free> samples_;
    std::unique_ptr<fftw_complex, Free> spectrum_, factor_;
    fftw_plan forward_, inverse_;
};

/// The argument is the length of FFTW's transforms; the mark is the fastest of them.
void correlationVersusFftw(benchmark::State& state) {
    const auto x = record(1'000'000), y = record(10'000);
    FftwCorrelation fftw(static_cast<std::size_t>(state.range(0)));
    const auto ours = tracefold::corr(x, y), theirs = fftw(x, y);
    for (std::size_t i = 0; i < ours.size(); ++i)
        if (!(std::abs(ours[i] - theirs[i]) < 1e-8)) return state.SkipWithError("the results differ");
    compare(
        state, [&] { benchmark::DoNotOptimize(tracefold::corr(x, y)); }, [&] { benchmark::DoNotOptimize(fftw(x, y)); });
}
BENCHMARK(correlationVersusFftw)
    ->ArgsProduct({{32768, 40000, 40960, 49152, 51200, 61440, 65536, 81920, 102400, 131072}})
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);

#else

void correlation(benchmark::State& state) {
    const auto x = record(1'000'000), y = record(10'000);
    for (auto _ : state)
        benchmark::DoNotOptimize(tracefold::corr(x, y));
}
BENCHMARK(correlation)->Unit(benchmark::kMillisecond);

#endif

/// Clock recovery and resampling of a record of a million samples, about eight to a bit, at ten points to a bit.
void resampling(benchmark::State& state) {
    const ReadBack signal{pseudoRandom127()};
    const auto period = signal.samples(127 * 8, 0.0, 0.125);
    std::vector<double> samples(1'000'000), result(1'200'000);
    for (std::size_t i = 0; i < samples.size(); ++i)
        samples[i] = period[i % period.size()];
    for (auto _ : state)
        if (tracefold_resampleWaveform(1'000'000, samples.data(), 127, signal.pattern.data(), 8.01, 1.0, 10, 1'200'000,
                                       result.data()) != 0)
            return state.SkipWithError("no bit clock found");
}
BENCHMARK(resampling)->Unit(benchmark::kMillisecond);

/// A spline fit as the textbook writes it, with any distances between the samples.
std::vector<double> plainSplineFit(const std::vector<double>& x, const std::vector<double>& y) {
    const std::size_t n = x.size();
    std::vector<double> h(n), s(n), d(n), r(n), m(n);
    for (std::size_t i = 0; i + 1 < n; ++i) {
        h[i] = x[i + 1] - x[i];
        s[i] = (y[i + 1] - y[i]) / h[i];
    }
    d[1] = 2.0 * (x[2] - x[0]);
    r[1] = s[1] - s[0];
    for (std::size_t i = 1; i + 2 < n; ++i) {
        const double t = h[i] / d[i];
        r[i + 1] = (s[i + 1] - s[i]) - t * r[i];
        d[i + 1] = 2.0 * (x[i + 2] - x[i]) - t * h[i];
    }
    for (std::size_t i = n - 2; i > 0; --i)
        m[i] = (6.0 * r[i] - h[i] * m[i + 1]) / d[i];
    return m;
}

/// An analysis of a period of 10,000 samples, compared with a mere spline fit of the period written twice in a row. The
/// argument is the width of the pulses in samples.
template <class Analysis>
void periodVersusSplineFit(benchmark::State& state, Analysis analysis) {
    const ReadBack signal{.pattern =
                              [] {
                                  cm_vector<int> bits(10'000);
                                  bits[2500] = bits[7600] = 1;
                                  return bits;
                              }(),
                          .width = static_cast<double>(state.range(0))};
    const auto period = signal.samples(10'000, 0.3, 1.0);
    std::vector<double> x(20'000), twice(20'000);
    for (std::size_t i = 0; i < x.size(); ++i) {
        x[i] = static_cast<double>(i);
        twice[i] = period[i % period.size()];
    }
    double results[4];
    if (analysis(period.data(), results) != 0) return state.SkipWithError("the analysis failed");
    compare(
        state, [&] { analysis(period.data(), results); }, [&] { benchmark::DoNotOptimize(plainSplineFit(x, twice)); });
}

int amplitude(const double* period, double* r) { return tracefold_waveTaa_Q(10'000, period, r, r + 1, r + 2, r + 3); }
int width(const double* period, double* r) {
    return tracefold_wavePw_Q(10'000, period, 10, 0.5, r, r + 1, r + 2, r + 3);
}
int baseline(const double* period, double* r) {
    return tracefold_waveBaseLine_Q(10'000, period, r, r + 1, r + 2, r + 3);
}
BENCHMARK_CAPTURE(periodVersusSplineFit, amplitude, amplitude)->Arg(15)->Arg(600)->UseManualTime();
BENCHMARK_CAPTURE(periodVersusSplineFit, width, width)->Arg(15)->Arg(600)->UseManualTime();
BENCHMARK_CAPTURE(periodVersusSplineFit, baseline, baseline)->Arg(15)->Arg(600)->UseManualTime();

} // namespace
