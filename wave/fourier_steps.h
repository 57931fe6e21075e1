// The steps of fourier.h for vector registers of `kWidth` doubles, which the including file sets before. Included by
// one file for each width; those are compiled for different processors, so nothing in here may be shared between them
// and no inline function of the standard library is called.
#include "wave/fourier.h"

namespace tracefold {
namespace {

typedef double Vector __attribute__((vector_size(kWidth * sizeof(double)), may_alias));
typedef Vector UnalignedVector __attribute__((aligned(8)));

struct Complex {
    Vector re, im;
};

inline Complex operator+(const Complex& a, const Complex& b) { return {a.re + b.re, a.im + b.im}; }
inline Complex operator-(const Complex& a, const Complex& b) { return {a.re - b.re, a.im - b.im}; }
inline Complex timesI(const Complex& a) { return {-a.im, a.re}; }
inline Complex times(const Complex& a, double re, double im) { return {a.re * re - a.im * im, a.re * im + a.im * re}; }

inline Complex load(const Four& four, int place) {
    return {*reinterpret_cast<const Vector*>(four.re + place), *reinterpret_cast<const Vector*>(four.im + place)};
}
inline void store(Four& four, int place, const Complex& value) {
    *reinterpret_cast<Vector*>(four.re + place) = value.re;
    *reinterpret_cast<Vector*>(four.im + place) = value.im;
}

/// Times a power of w; no w stands for 1.
inline Complex turned(const Complex& a, const Twiddle* w, int power) {
    return w ? times(a, w->re[power - 1], w->im[power - 1]) : a;
}
inline Complex turnedBack(const Complex& a, const Twiddle* w, int power) {
    return w ? times(a, w->re[power - 1], -w->im[power - 1]) : a;
}

/// Transform of 4 values, the results in the order 0, 2, 1, 3.
[[gnu::always_inline]] inline void forward4(Four* x, std::size_t stride, const Twiddle* w) {
    for (int place = 0; place < 4; place += kWidth) {
        const Complex a = load(x[0], place), b = load(x[stride], place);
        const Complex c = load(x[2 * stride], place), d = load(x[3 * stride], place);
        const Complex even = a + c, odd = b + d;
        const Complex difference = a - c, other = timesI(b - d);
        store(x[0], place, even + odd);
        store(x[stride], place, turned(even - odd, w, 2));
        store(x[2 * stride], place, turned(difference - other, w, 1));
        store(x[3 * stride], place, turned(difference + other, w, 3));
    }
}

/// Undoes forward4, up to a factor of 4.
[[gnu::always_inline]] inline void inverse4(Four* x, std::size_t stride, const Twiddle* w) {
    for (int place = 0; place < 4; place += kWidth) {
        const Complex first = load(x[0], place), second = turnedBack(load(x[stride], place), w, 2);
        const Complex third = turnedBack(load(x[2 * stride], place), w, 1);
        const Complex fourth = turnedBack(load(x[3 * stride], place), w, 3);
        const Complex even = first + second, odd = first - second;
        const Complex difference = third + fourth, other = timesI(third - fourth);
        store(x[0], place, even + difference);
        store(x[stride], place, odd + other);
        store(x[2 * stride], place, even - difference);
        store(x[3 * stride], place, odd - other);
    }
}

/// Transform of 2 values, forward and inverse.
inline void both2(Four* x) {
    for (int place = 0; place < 4; place += kWidth) {
        const Complex a = load(x[0], place), b = load(x[1], place);
        store(x[0], place, a + b);
        store(x[1], place, a - b);
    }
}

// The problem is divided by recursion: all but the first steps find their data in the nearest cache.

void forward(Four* x, std::size_t n, const Twiddle* w) {
    if (n == 2) both2(x);
    if (n < 4) return;
    const std::size_t quarter = n / 4;
    forward4(x, quarter, nullptr);
    for (std::size_t j = 1; j < quarter; ++j)
        forward4(x + j, quarter, w + j);
    if (quarter > 1)
        for (std::size_t part = 0; part < n; part += quarter)
            forward(x + part, quarter, w + quarter);
}

void inverse(Four* x, std::size_t n, const Twiddle* w) {
    if (n == 2) both2(x);
    if (n < 4) return;
    const std::size_t quarter = n / 4;
    if (quarter > 1)
        for (std::size_t part = 0; part < n; part += quarter)
            inverse(x + part, quarter, w + quarter);
    inverse4(x, quarter, nullptr);
    for (std::size_t j = 1; j < quarter; ++j)
        inverse4(x + j, quarter, w + j);
}

// Sample d of a four meets the factor delayed by d samples.
void multiply(Four* x, std::size_t n, const DelayedFour* factor) {
    for (std::size_t i = 0; i < n; ++i) {
        const auto delayed = [&](int d, int place) -> Complex {
            const Vector re = *reinterpret_cast<const UnalignedVector*>(factor[i].re + 4 - d + place);
            const Vector im = *reinterpret_cast<const UnalignedVector*>(factor[i].im + 4 - d + place);
            return times({re, im}, x[i].re[d], x[i].im[d]);
        };
        Complex sums[4 / kWidth];
        for (int place = 0; place < 4; place += kWidth)
            sums[place / kWidth] = (delayed(0, place) + delayed(1, place)) + (delayed(2, place) + delayed(3, place));
        for (int place = 0; place < 4; place += kWidth)
            store(x[i], place, sums[place / kWidth]);
    }
}

} // namespace
} // namespace tracefold
