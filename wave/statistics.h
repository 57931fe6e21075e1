// Basic statistics of sample vectors. All sums run over distances from the first element: the computed mean of equal
// elements can miss them by a digit, and their variance must be exactly 0.
#pragma once

#include "tracefold_containers.h"

namespace tracefold {

void stat(const cm_vector<double>& x, double& minimum, double& maximum, double& middle, double& mean);

// Of a sample: the divisor is n - 1.
double stddev(const cm_vector<double>& x);
double covariance(const cm_vector<double>& x, const cm_vector<double>& y);

/// Correlation coefficient, -1 .. 1: exactly 1 for equal vectors, 0 when one of them is constant.
double corrcoef(const cm_vector<double>& x, const cm_vector<double>& y);

} // namespace tracefold
