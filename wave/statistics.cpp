#include "wave/statistics.h"

namespace tracefold {
namespace {

double sampleCovariance(const cm_vector<double>& x, const cm_vector<double>& y) {
    const auto n = static_cast<double>(x.size());
    const cm_vector<double> dx = x - x[0];
    const cm_vector<double> dy = y - y[0];
    const double meanX = dx.sum() / n;
    const double meanY = dy.sum() / n;
    double sum = 0.0;
    for (std::size_t i = 0; i < x.size(); ++i)
        sum += (dx[i] - meanX) * (dy[i] - meanY);
    return sum / (n - 1.0);
}

} // namespace

void stat(const cm_vector<double>& x, double& minimum, double& maximum, double& middle, double& mean) {
    if (x.empty()) throw cm_size_error("stat(x)", "size must be greater than 1.", 1);
    minimum = maximum = x[0];
    double sum = 0.0;
    for (const double element : x) {
        minimum = element < minimum ? element : minimum;
        maximum = element > maximum ? element : maximum;
        sum += element;
    }
    middle = (minimum + maximum) * 0.5;
    mean = sum / static_cast<double>(x.size());
}

double stddev(const cm_vector<double>& x) {
    if (x.size() < 2) throw cm_size_error("stddev(x)", "size must be greater than 1.", 1);
    return std::sqrt(sampleCovariance(x, x));
}

double covariance(const cm_vector<double>& x, const cm_vector<double>& y) {
    constexpr const char* place = "covariance(x,y)";
    if (x.size() < 2) throw cm_size_error(place, "size must be greater than 1.", 1);
    if (y.size() < 2) throw cm_size_error(place, "size must be greater than 1.", 2);
    if (x.size() != y.size()) throw cm_size_error(place, "size of x and y is not equal.", 1, 2);
    return sampleCovariance(x, y);
}

double corrcoef(const cm_vector<double>& x, const cm_vector<double>& y) {
    constexpr const char* place = "corrcoef(x,y)";
    if (x.size() < 2 || y.size() < 2) throw cm_size_error(place, "size must be greater than 1");
    if (x.size() != y.size()) throw cm_size_error(place, "size of x and y is not equal.");
    const double varianceX = sampleCovariance(x, x);
    const double varianceY = sampleCovariance(y, y);
    if (varianceX == 0.0 || varianceY == 0.0) return 0.0;
    // Not divided by the product of the deviations, whose rounding would keep equal vectors from giving 1.
    return covariance(x, y) / varianceX * std::sqrt(varianceX / varianceY);
}

} // namespace tracefold
