#include "wave/polynomial.h"

#include <numeric>

namespace tracefold {
namespace {

/// One column of the least-squares system: a power of x, or the right-hand side.
struct Column {
    std::size_t power = 0;
    cm_vector<double> values;
    double startNorm = -1.0; // squared; -1 for a column of zeros, which is never worth choosing
    double norm = 0.0;       // squared, of the rows not yet worked off

    double normFrom(std::size_t row) const {
        return std::inner_product(values.begin() + row, values.end(), values.begin() + row, 0.0);
    }
};

std::vector<Column> buildSystem(const cm_wave<double, double>& x, std::size_t neff) {
    std::vector<Column> columns(neff + 1);
    cm_vector<double> power(x.size(), 1.0);
    for (std::size_t k = 0; k < neff; ++k) {
        const double norm = std::inner_product(power.begin(), power.end(), power.begin(), 0.0);
        columns[k] = {k, power, norm == 0.0 ? -1.0 : norm, norm};
        power = product(power, x.getX());
    }
    columns[neff].values = x.getY();
    return columns;
}

/// Brings the column that has kept most of its length to place j.
void pivot(std::vector<Column>& columns, std::size_t j, std::size_t neff) {
    std::size_t best = j;
    double largest = 0.0;
    for (std::size_t l = j; l < neff; ++l) {
        const double kept = columns[l].norm / columns[l].startNorm;
        if (kept > largest) {
            largest = kept;
            best = l;
        }
    }
    std::swap(columns[j], columns[best]);
}

/// Householder reflection that clears column j below the diagonal, applied to all columns after it.
void reflect(std::vector<Column>& columns, std::size_t j, double sigma) {
    cm_vector<double>& v = columns[j].values;
    if (v[j] < 0.0) sigma = -sigma;
    v[j] += sigma;
    const double beta = 1.0 / (sigma * v[j]);
    for (std::size_t k = j + 1; k < columns.size(); ++k) {
        cm_vector<double>& a = columns[k].values;
        const double s = beta * std::inner_product(v.begin() + j, v.end(), a.begin() + j, 0.0);
        for (std::size_t i = j; i < v.size(); ++i)
            a[i] -= s * v[i];
        columns[k].norm -= a[j] * a[j];
    }
    v[j] = -sigma;
}

} // namespace

cm_vector<double> fitPoly(const cm_wave<double, double>& x, int neff) {
    if (neff < 1) throw cm_range_error("fitPoly(x,neff)", "order neff must be greter than 0.", 2);
    const auto count = static_cast<std::size_t>(neff);
    if (count > x.size())
        throw cm_range_error("fitPoly(x,neff)", "order neff must be smaller than or equal to the size of waveform.", 1,
                             2);

    std::vector<Column> columns = buildSystem(x, count);
    std::size_t rank = 0;
    for (; rank < count; ++rank) {
        if (rank > 0) pivot(columns, rank, count);
        const double norm = columns[rank].normFrom(rank);
        if (!(norm / columns[rank].startNorm >= 1e-16)) break;
        reflect(columns, rank, std::sqrt(norm));
    }

    cm_vector<double> coefficients(count);
    for (std::size_t i = rank; i-- > 0;) {
        double rest = columns[count].values[i];
        for (std::size_t k = i + 1; k < rank; ++k)
            rest -= columns[k].values[i] * coefficients[columns[k].power];
        coefficients[columns[i].power] = rest / columns[i].values[i];
    }
    return coefficients;
}

} // namespace tracefold
