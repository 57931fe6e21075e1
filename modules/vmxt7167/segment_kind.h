// One kind of segment as the driver's callers see it: plain arrays in and out, and failures recorded under the name of
// the kind.
#pragma once

#include "modules/common/error_sys.h"
#include "modules/common/segments.h"

#include <algorithm>
#include <cstdint>
#include <string>

template <typename T>
class SegmentKind {
public:
    using Segment = typename CSegList<T>::Segment;

    /// `name` is the first part of the member names that the error query shows: "seqSegOper".
    SegmentKind(const char* name, CErrorSys& errors, typename CSegList<T>::Rules rules, CSegDsp& module)
        : list(std::move(rules), module), name_(name), errors_(errors) {}

    std::uint32_t define(std::int16_t count, const T* values) {
        return reporting("Def", [&] { return list.defineSeg(segment(count, values)); });
    }
    void redefine(std::uint32_t handle, std::int16_t count, const T* values) {
        reporting("Redef", [&] { list.redefineSeg(handle, segment(count, values)); });
    }
    void query(std::uint32_t handle, std::int16_t* count, T* values) {
        reporting("Q", [&] {
            const auto& kept = list.querySeg(handle).values;
            *count = static_cast<std::int16_t>(kept.size());
            std::copy(kept.begin(), kept.end(), values);
        });
    }
    void remove(std::uint32_t handle) {
        reporting("Del", [&] { list.deleteSeg(handle); });
    }

    template <typename Body>
    auto reporting(const char* operation, Body body) {
        return errors_.reporting(std::string("in ") + name_ + operation + "()", body);
    }
    /// Refuses a count before anything is read from the caller's arrays.
    void checkCount(std::int16_t count) const {
        if (count < 1 || static_cast<std::size_t>(count) > list.maxCount())
            throw CSeqSegErr(driver_status::kOutOfRange);
    }

    CSegList<T> list;

private:
    Segment segment(std::int16_t count, const T* values) const {
        checkCount(count);
        return {.values = {values, values + count}};
    }

    const char* const name_;
    CErrorSys& errors_;
};
