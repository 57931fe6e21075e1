#include "wave/spline.h"

#include <cstdint>
#include <limits>

namespace tracefold {
namespace {

constexpr std::size_t kMaxPoints = std::numeric_limits<std::int32_t>::max();

void checkKnots(std::size_t count) {
    if (count < 4) throw cm_size_error("fitCspline(x)", "Waveform size is invalid.", 1);
}

/// The distance to the next knot, which must lie further on.
double checkedInterval(double h) {
    if (!(h > 0.0 && std::isfinite(h))) throw cm_invalid_arg("fitCspline(x)", "Waveform data is invalid.", 1);
    return h;
}

void checkSpline(std::size_t knots, std::size_t derivatives) {
    constexpr const char* place = "cspline(x,y2,xin)";
    if (knots < 2) throw cm_size_error(place, "x is invalid size.", 1);
    if (derivatives == 0) throw cm_size_error(place, "y2 is invalid size.", 2);
    if (knots != derivatives) throw cm_size_error(place, "size of x and y2 must be equal.", 1, 2);
}

/// Pivots of the elimination of the rows (1 4 1): p = 1 / (4 - previous p). They settle at 2 - sqrt(3).
constexpr auto kPivots = [] {
    std::array<double, 20> pivots{};
    double p = 0.0;
    for (double& pivot : pivots)
        pivot = p = 1.0 / (4.0 - p);
    return pivots;
}();

double pivotOfRow(std::size_t i) { return kPivots[std::min(i, kPivots.size()) - 1]; }

double valueAt(const UniformWave& x, const cm_vector<double>& y2, double xin) {
    const double position = (xin - x.start) / x.step;
    const double last = static_cast<double>(x.size() - 2);
    const auto k = static_cast<std::size_t>(position > 0.0 ? std::min(position, last) : 0.0);
    return poly(splineSegment(x, y2, k), xin - x.x(k));
}

} // namespace

// Row i of the system, h the distances between knots and s the slopes between them:
// h[i-1]·m[i-1] + 2(h[i-1] + h[i])·m[i] + h[i]·m[i+1] = 6(s[i] - s[i-1])
cm_vector<double> fitCspline(const cm_wave<double, double>& x) {
    checkKnots(x.size());
    const std::size_t n = x.size();
    cm_vector<double> m(n); // first the right-hand side, then the solution
    cm_vector<double> diagonal(n);

    double h = checkedInterval(x.x(1) - x.x(0));
    double slope = (x.y(1) - x.y(0)) / h;
    for (std::size_t i = 1; i + 1 < n; ++i) {
        const double t = i == 1 ? 0.0 : h / diagonal[i - 1];
        diagonal[i] = 2.0 * (x.x(i + 1) - x.x(i - 1)) - t * h;
        h = checkedInterval(x.x(i + 1) - x.x(i));
        const double nextSlope = (x.y(i + 1) - x.y(i)) / h;
        m[i] = (nextSlope - slope) - t * m[i - 1];
        slope = nextSlope;
    }
    for (std::size_t i = n - 2; i > 0; --i)
        m[i] = (6.0 * m[i] - (x.x(i + 1) - x.x(i)) * m[i + 1]) / diagonal[i];
    return m;
}

// With equal distances the rows are m[i-1] + 4·m[i] + m[i+1] = 6(y[i-1] - 2·y[i] + y[i+1]) / h²,
// whose pivots are known beforehand: no division is left in the loops.
cm_vector<double> fitCspline(const UniformWave& x) {
    checkKnots(x.size());
    const double h = checkedInterval(x.step);
    const double scale = 6.0 / h / h;
    const std::size_t n = x.size();
    const cm_vector<double>& y = x.samples;

    cm_vector<double> m(n);
    for (std::size_t i = 1; i + 1 < n; ++i)
        m[i] = (scale * ((y[i + 1] - y[i]) - (y[i] - y[i - 1])) - m[i - 1]) * pivotOfRow(i);
    for (std::size_t i = n - 2; i > 0; --i)
        m[i] -= m[i + 1] * pivotOfRow(i);
    return m;
}

cm_wave<double, double> cspline(const cm_wave<double, double>& x, const cm_vector<double>& y2,
                                const cm_vector<double>& xin) {
    checkSpline(x.size(), y2.size());
    cm_vector<double> values(xin.size());
    std::size_t k = 0;
    for (std::size_t j = 0; j < xin.size(); ++j) {
        if (j > 0 && !(xin[j] >= xin[j - 1])) throw cm_invalid_arg("cspline(x,y2,xin)", "invalid data Xin.", 3);
        while (k + 2 < x.size() && x.x(k + 1) < xin[j])
            ++k;
        const double h = x.x(k + 1) - x.x(k);
        values[j] = poly(cubicBetween(x.y(k), x.y(k + 1), y2[k], y2[k + 1], h), xin[j] - x.x(k));
    }
    return {xin, values};
}

double cspline(const UniformWave& x, const cm_vector<double>& y2, double xin) {
    checkSpline(x.size(), y2.size());
    return valueAt(x, y2, xin);
}

UniformWave cspline(const UniformWave& x, const cm_vector<double>& y2, double start, double step, std::size_t count) {
    checkSpline(x.size(), y2.size());
    UniformWave result{start, step, cm_vector<double>(count)};
    for (std::size_t i = 0; i < count; ++i)
        result.samples[i] = valueAt(x, y2, result.x(i));
    return result;
}

UniformWave resample(const UniformWave& x, double offset, double interval) {
    constexpr const char* place = "resample(x,offset,interval,type)";
    if (x.size() == 0) throw cm_size_error(place, "invalid argument(size of x).", 1);
    if (!(interval > 0.0)) throw cm_range_error(place, "invalid argument(interval).", 3);
    const double span = static_cast<double>(x.size() - 1) * x.step;
    const double count = std::floor((span - offset) / interval) + 1.0;
    if (!(count >= 1.0 && count <= kMaxPoints)) throw cm_range_error(place, "invalid argument(x,interval).", 1, 3);
    return cspline(x, fitCspline(x), x.start + offset, interval, static_cast<std::size_t>(count));
}

} // namespace tracefold
