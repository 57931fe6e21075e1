// The numeric containers that the typed functions of tracefold take and return: a vector, a
// waveform of (x, y) points and a matrix of rows, with the exceptions that numeric routines throw.
// Everything here is header-only; tracefold_algorithms.h holds the functions themselves.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <exception>
#include <initializer_list>
#include <string>
#include <utility>
#include <vector>

#pragma GCC visibility push(default)

/// A failure of a numeric routine: which routine, what is wrong, and which of its arguments
/// (counted from 1, 0 for none) is to blame.
class cm_exception : public std::exception {
public:
    explicit cm_exception(std::string place, std::string message, int position1 = 0, int position2 = 0)
        : hasArgPos_(position1 != 0), argPos1_(position1), argPos2_(position2), place_(std::move(place)),
          message_(std::move(message)) {}

    const char* what() const noexcept override { return message_.c_str(); }
    virtual const char* where() const noexcept { return place_.c_str(); }
    /// -1 cm_exception, -2 cm_invalid_arg, -3 cm_size_error, -4 cm_range_error
    virtual int kind() const noexcept { return kind_; }
    virtual int hasArgPos() const noexcept { return hasArgPos_; }
    virtual int argPos1() const noexcept { return argPos1_; }
    virtual int argPos2() const noexcept { return argPos2_; }
    [[noreturn]] virtual void raise() const { throw cm_exception(*this); }

private:
    int hasArgPos_;
    int argPos1_;
    int argPos2_;
    std::string place_;
    std::string message_;

protected:
    int kind_ = -1;
};

class cm_invalid_arg : public cm_exception {
public:
    explicit cm_invalid_arg(std::string place, std::string message, int position1 = 0, int position2 = 0)
        : cm_exception(std::move(place), std::move(message), position1, position2) {
        kind_ = -2;
    }
};

class cm_size_error : public cm_invalid_arg {
public:
    explicit cm_size_error(std::string place, std::string message, int position1 = 0, int position2 = 0)
        : cm_invalid_arg(std::move(place), std::move(message), position1, position2) {
        kind_ = -3;
    }
};

class cm_range_error : public cm_invalid_arg {
public:
    explicit cm_range_error(std::string place, std::string message, int position1 = 0, int position2 = 0)
        : cm_invalid_arg(std::move(place), std::move(message), position1, position2) {
        kind_ = -4;
    }
};

#pragma GCC visibility pop

/// The standard vector with the operations of numerical work added. Ranges a .. b include both ends
/// and must lie inside the vector.
template <class T>
class cm_vector : public std::vector<T> {
public:
    using std::vector<T>::vector;

    T sum() const {
        T total{};
        for (const T& element : *this)
            total += element;
        return total;
    }

    // Of equal extremes the first counts.
    T maxval() const { return extreme("cm_vector<T>::maxval()", isAbove); }
    T minval() const { return extreme("cm_vector<T>::minval()", isBelow); }
    std::size_t maxindex() const { return extremeIndex("cm_vector<T>::maxindex()", isAbove); }
    std::size_t minindex() const { return extremeIndex("cm_vector<T>::minindex()", isBelow); }

    cm_vector subvector(std::size_t a, std::size_t b) const {
        return cm_vector(this->begin() + a, this->begin() + b + 1);
    }
    void eraseRange(std::size_t a, std::size_t b) { this->erase(this->begin() + a, this->begin() + b + 1); }
    void keepRange(std::size_t a, std::size_t b) {
        this->erase(this->begin() + b + 1, this->end());
        this->erase(this->begin(), this->begin() + a);
    }

    /// new[i] = old[(i + k) mod n]
    void rotate(std::ptrdiff_t k) {
        if (this->empty()) return;
        const auto n = static_cast<std::ptrdiff_t>(this->size());
        std::rotate(this->begin(), this->begin() + (k % n + n) % n, this->end());
    }
    void reverse() { std::reverse(this->begin(), this->end()); }

    /// The first of the elements nearest to `value`; -1 when there is none.
    std::ptrdiff_t nearestIndex(T value) const {
        std::ptrdiff_t nearest = this->empty() ? -1 : 0;
        for (std::size_t i = 1; i < this->size(); ++i)
            if (std::abs((*this)[i] - value) < std::abs((*this)[static_cast<std::size_t>(nearest)] - value))
                nearest = static_cast<std::ptrdiff_t>(i);
        return nearest;
    }

    template <class Function>
    cm_vector apply(Function f) const {
        cm_vector result(*this);
        for (T& element : result)
            element = f(element);
        return result;
    }

private:
    static bool isAbove(const T& a, const T& b) { return a > b; }
    static bool isBelow(const T& a, const T& b) { return a < b; }

    template <class Beats>
    T extreme(const char* place, Beats beats) const {
        if (this->empty()) throw cm_size_error(place, "invalid size.");
        T best = this->front();
        for (const T& element : *this)
            best = beats(element, best) ? element : best;
        return best;
    }
    template <class Beats>
    std::size_t extremeIndex(const char* place, Beats beats) const {
        if (this->empty()) throw cm_size_error(place, "invalid size.");
        std::size_t best = 0;
        for (std::size_t i = 1; i < this->size(); ++i)
            if (beats((*this)[i], (*this)[best])) best = i;
        return best;
    }
};

template <class T>
cm_vector<T> concat(const cm_vector<T>& x, const cm_vector<T>& y) {
    cm_vector<T> result;
    result.reserve(x.size() + y.size());
    result.insert(result.end(), x.begin(), x.end());
    result.insert(result.end(), y.begin(), y.end());
    return result;
}

// Element by element; y is at least as long as x.
template <class T>
cm_vector<T> operator+(const cm_vector<T>& x, const cm_vector<T>& y) {
    cm_vector<T> result(x);
    for (std::size_t i = 0; i < x.size(); ++i)
        result[i] += y[i];
    return result;
}
template <class T>
cm_vector<T> product(const cm_vector<T>& x, const cm_vector<T>& y) {
    cm_vector<T> result(x);
    for (std::size_t i = 0; i < x.size(); ++i)
        result[i] *= y[i];
    return result;
}
template <class T>
cm_vector<T> operator-(const cm_vector<T>& x, T s) {
    return x.apply([s](T element) { return element - s; });
}
template <class T>
cm_vector<T> operator/(const cm_vector<T>& x, T s) {
    return x.apply([s](T element) { return element / s; });
}

/// start, start + step, start + 2·step ... (n elements)
inline cm_vector<double> linspace(double start, std::size_t n, double step) {
    cm_vector<double> result(n);
    for (std::size_t i = 0; i < n; ++i)
        result[i] = start + static_cast<double>(i) * step;
    return result;
}

template <class X, class Y>
struct cm_point {
    X x{};
    Y y{};
};

/// A waveform: points in the order of insertion, which the analyses expect to be that of x.
template <class X, class Y>
class cm_wave {
public:
    using Point = cm_point<X, Y>;

    cm_wave() = default;
    explicit cm_wave(std::size_t n, Point point = {}) : points_(n, point) {}
    /// ys is at least as long as xs.
    cm_wave(const cm_vector<X>& xs, const cm_vector<Y>& ys) : points_(xs.size()) {
        for (std::size_t i = 0; i < xs.size(); ++i)
            points_[i] = {xs[i], ys[i]};
    }
    /// Equally spaced points: x = start + i·step.
    cm_wave(const cm_vector<Y>& ys, X start, X step) : points_(ys.size()) {
        for (std::size_t i = 0; i < ys.size(); ++i)
            points_[i] = {start + static_cast<X>(i) * step, ys[i]};
    }

    std::size_t size() const { return points_.size(); }
    X x(std::size_t i) const { return points_[i].x; }
    Y y(std::size_t i) const { return points_[i].y; }

    cm_vector<X> getX() const {
        cm_vector<X> xs(size());
        for (std::size_t i = 0; i < size(); ++i)
            xs[i] = x(i);
        return xs;
    }
    cm_vector<Y> getY() const {
        cm_vector<Y> ys(size());
        for (std::size_t i = 0; i < size(); ++i)
            ys[i] = y(i);
        return ys;
    }

    // Ranges a .. b include both ends.
    cm_wave subwave(std::size_t a, std::size_t b) const {
        cm_wave result;
        result.points_ = points_.subvector(a, b);
        return result;
    }
    void eraseRange(std::size_t a, std::size_t b) { points_.eraseRange(a, b); }
    void keepRange(std::size_t a, std::size_t b) { points_.keepRange(a, b); }

    void append(Point point) { points_.push_back(point); }
    void insert(std::size_t position, Point point) { points_.insert(points_.begin() + position, point); }
    void resize(std::size_t n) { points_.resize(n); }

private:
    cm_vector<Point> points_;
};

/// A matrix held as rows.
template <class T>
class cm_mat {
public:
    cm_mat() = default;
    cm_mat(std::size_t rows, const cm_vector<T>& row) : rows_(rows, row) {}
    cm_mat(std::initializer_list<cm_vector<T>> rows) : rows_(rows) {}

    std::size_t rows() const { return rows_.size(); }
    std::size_t cols() const { return rows_.empty() ? 0 : rows_.front().size(); }
    cm_vector<T> row(std::size_t k) const { return rows_[k]; }
    T& operator()(std::size_t r, std::size_t c) { return rows_[r][c]; }
    const T& operator()(std::size_t r, std::size_t c) const { return rows_[r][c]; }
    void swapRows(std::size_t a, std::size_t b) { std::swap(rows_[a], rows_[b]); }

private:
    std::vector<cm_vector<T>> rows_;
};
