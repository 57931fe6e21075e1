// Cross-correlation of sample vectors, fast enough for long records against long patterns.
#pragma once

#include "tracefold_containers.h"

namespace tracefold {

/// The full correlation, p + q - 1 values for p and q elements: value n is the sum of x[k + lag]·y[k] over all k with
/// lag = n - (q - 1).
cm_vector<double> corr(const cm_vector<double>& x, const cm_vector<double>& y);

} // namespace tracefold
