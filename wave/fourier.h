// The discrete Fourier transform behind the correlation. It serves convolution only, which allows two short cuts:
//
// - The order of the spectrum doesn't matter, as long as both factors have the same one. So no step sorts it.
// - Samples are kept in fours (one vector register), and the transform runs over the fours, the same for each of the
//   four places. What is left to do between the places, a product of two short polynomials, happens when two spectra
//   are multiplied. So no step moves a sample to another place either.
//
// Every place goes through the same operations in the same order whatever the width of the registers, so the result
// is the same to the last digit on every machine.
#pragma once

#include <cstddef>
#include <vector>

namespace tracefold {

/// Four consecutive complex samples, or one line of their spectrum.
struct alignas(64) Four {
    double re[4];
    double im[4];
};

/// One line of the spectrum of the fixed factor: delayed by four samples and undelayed. Four neighbours that begin at
/// place 4 - d are its spectrum delayed by d samples.
struct alignas(64) DelayedFour {
    double re[8];
    double im[8];
};

/// w, w² and w³, w being a root of unity.
struct Twiddle {
    double re[3];
    double im[3];
};

/// The three steps of a convolution for one width of vector registers. n, the number of fours, is a power of two;
/// `twiddles` are those of twiddlesFor(n).
struct FourierSteps {
    void (*forward)(Four* samples, std::size_t n, const Twiddle* twiddles);
    void (*multiply)(Four* spectrum, std::size_t n, const DelayedFour* factor);
    void (*inverse)(Four* spectrum, std::size_t n, const Twiddle* twiddles); // returns n times the samples
};

extern const FourierSteps kFourierSteps2;
extern const FourierSteps kFourierSteps4;

/// The widest steps that this processor runs.
const FourierSteps& fourierSteps();

/// The factors for transforms of n fours, made once for each n and then kept.
const Twiddle* twiddlesFor(std::size_t n);

} // namespace tracefold
