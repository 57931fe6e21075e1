// Segments as the modules' drivers keep them: lists of values that sequences refer to by number, one value for each
// point. All kinds of segments and the sequences of a library share one run of numbers.
#pragma once

#include "rig/standins/driver.h"

#include <algorithm>
#include <atomic>
#include <cstdint>
#include <map>
#include <span>
#include <vector>

namespace rig::standins {

constexpr std::size_t kMostSegmentValues = 1024;

/// The numbers go on after a reset, so that an old one names nothing new.
inline std::uint32_t newHandle() {
    static std::atomic<std::uint32_t> next{1};
    return next++;
}

/// A list as C callers hand it over; it may be neither empty nor longer than `most`.
template <typename T>
std::span<const T> listed(std::int16_t count, const T* values, std::size_t most = kMostSegmentValues) {
    if (count < 1 || static_cast<std::size_t>(count) > most || !values) throw Failure{kOutOfRange};
    return {values, static_cast<std::size_t>(count)};
}

/// One number of each row goes to the caller as a list of its own.
template <typename T, typename Row, typename Member>
void putColumn(T* values, const std::vector<Row>& rows, Member Row::*member) {
    for (std::size_t i = 0; values && i < rows.size(); ++i)
        values[i] = static_cast<T>(rows[i].*member);
}

/// What the sequences of a module may refer to: a map that fails with the drivers' own status.
template <typename T>
class Numbered {
public:
    std::uint32_t add(T object) {
        std::uint32_t number = newHandle();
        objects_.emplace(number, std::move(object));
        return number;
    }
    T& at(std::uint32_t number) {
        auto found = objects_.find(number);
        if (found == objects_.end()) throw Failure{kSegmentInUse};
        return found->second;
    }
    void remove(std::uint32_t number) {
        at(number);
        objects_.erase(number);
    }
    template <typename Matches>
    bool any(Matches matches) const {
        return std::any_of(objects_.begin(), objects_.end(), [&](const auto& row) { return matches(row.second); });
    }

private:
    std::map<std::uint32_t, T> objects_;
};

/// The segments of one kind. Every value must lie within the limits, and pass `accepts` where not all of these do.
template <typename T>
class Segments : public Numbered<std::vector<T>> {
public:
    Segments(T minimum, T maximum, bool (*accepts)(T) = nullptr)
        : limits_{minimum, minimum, maximum}, accepts_(accepts) {}

    std::uint32_t define(std::span<const T> values) { return this->add(checked(values)); }
    void redefine(std::uint32_t segment, std::span<const T> values) { this->at(segment) = checked(values); }
    const Limited<T>& limits() const { return limits_; }

private:
    std::vector<T> checked(std::span<const T> values) const {
        for (T value : values)
            if (!limits_.accepts(value) || (accepts_ && !accepts_(value))) throw Failure{kOutOfRange};
        return {values.begin(), values.end()};
    }

    Limited<T> limits_;
    bool (*accepts_)(T);
};

} // namespace rig::standins
