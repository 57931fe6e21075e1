// Polynomials by their coefficients, lowest power first: least-squares fit to points, and evaluation.
#pragma once

#include "tracefold_containers.h"

namespace tracefold {

/// The `neff` coefficients of the polynomial nearest to the points. Where the points don't determine all of them, the
/// superfluous ones are 0.
cm_vector<double> fitPoly(const cm_wave<double, double>& x, int neff);

template <class Coefficients>
double poly(const Coefficients& coeff, double x) {
    if (coeff.empty()) throw cm_size_error("poly(coeff,x)", "size of coeff  must be greter than 0.", 1);
    double value = 0.0;
    double power = 1.0;
    for (const double c : coeff) {
        value += c * power;
        power *= x;
    }
    return value;
}

} // namespace tracefold
