// One kind of segment as a driver's callers see it: plain arrays in and out, and failures recorded with the texts of
// the driver's members.
#pragma once

#include "modules/common/error_sys.h"
#include "modules/common/object_registry.h"
#include "modules/common/segments.h"

#include <algorithm>
#include <cstdint>
#include <functional>
#include <string>

namespace modules {

/// What the error query shows when an operation fails.
struct SegmentTexts {
    std::string define, redefine, query, remove;
};

template <typename T>
class SegmentKind {
public:
    using Segment = typename CSegList<T>::Segment;

    SegmentKind(SegmentTexts texts, CErrorSys& errors, typename CSegList<T>::Rules rules, CSegDsp& module)
        : texts(std::move(texts)), list(std::move(rules), module), errors_(errors) {}

    std::uint32_t define(std::int16_t count, const T* values) {
        return errors_.reporting(texts.define, [&] { return list.defineSeg(segment(count, values)); });
    }
    void redefine(std::uint32_t handle, std::int16_t count, const T* values) {
        errors_.reporting(texts.redefine, [&] { list.redefineSeg(handle, segment(count, values)); });
    }
    void query(std::uint32_t handle, std::int16_t* count, T* values) {
        errors_.reporting(texts.query, [&] {
            const auto& kept = list.querySeg(handle).values;
            *count = static_cast<std::int16_t>(kept.size());
            std::copy(kept.begin(), kept.end(), values);
        });
    }
    void remove(std::uint32_t handle) {
        errors_.reporting(texts.remove, [&] { list.deleteSeg(handle); });
    }
    /// Refuses a count before anything is read from the caller's arrays.
    void checkCount(std::int16_t count) const {
        if (count < 1 || static_cast<std::size_t>(count) > list.maxCount())
            throw CSeqSegErr(driver_status::kOutOfRange);
    }

    const SegmentTexts texts;
    CSegList<T> list;

private:
    Segment segment(std::int16_t count, const T* values) const {
        checkCount(count);
        return {.values = {values, values + count}};
    }

    CErrorSys& errors_;
};

/// An operation of one kind of segment as a function of the module object, for an exported line:
/// `of(&Sequences::gateDelays, &SegmentKind<double>::define)`.
template <typename Kind, typename Owner, typename Operation>
auto of(Kind Owner::*kind, Operation operation) {
    return [=](auto& module, auto... arguments) {
        return std::invoke(operation, partOf<Owner>(module).*kind, arguments...);
    };
}

} // namespace modules
