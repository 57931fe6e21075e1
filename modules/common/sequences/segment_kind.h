// One kind of segment as a driver's callers see it: plain arrays in and out, and failures recorded with the texts of
// the driver's members.
#pragma once

#include "modules/common/error_sys.h"
#include "modules/common/object_registry.h"
#include "modules/common/sequences/segments.h"

#include <algorithm>
#include <cstdint>
#include <functional>
#include <string>
#include <vector>

namespace modules {

/// What the error query shows when an operation fails.
struct SegmentTexts {
    std::string define, redefine, query, remove;
};

template <typename T>
class SegmentKind {
public:
    using Segment = typename CSegList<T>::Segment;

    SegmentKind(SegmentTexts texts, CErrorSys& errors, typename CSegList<T>::Rules rules, CSegDsp& module,
                CSegBase* base = nullptr)
        : texts(std::move(texts)), list(std::move(rules), module, base), errors_(errors) {}

    std::uint32_t define(std::int16_t count, const T* values) { return defineFrom(count, plain(values)); }
    void redefine(std::uint32_t handle, std::int16_t count, const T* values) {
        redefineFrom(handle, count, plain(values));
    }
    void query(std::uint32_t handle, std::int16_t* count, T* values) {
        const std::vector<T>& found = kept(handle).values;
        *count = static_cast<std::int16_t>(found.size());
        std::copy(found.begin(), found.end(), values);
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

protected:
    // For kinds whose callers hand over more than one array: `make(count)` builds the segment once the count is good.
    template <typename Make>
    std::uint32_t defineFrom(std::int16_t count, Make make) {
        return errors_.reporting(texts.define, [&] {
            checkCount(count);
            return list.defineSeg(make(static_cast<std::size_t>(count)));
        });
    }
    template <typename Make>
    void redefineFrom(std::uint32_t handle, std::int16_t count, Make make) {
        errors_.reporting(texts.redefine, [&] {
            checkCount(count);
            list.redefineSeg(handle, make(static_cast<std::size_t>(count)));
        });
    }
    const Segment& kept(std::uint32_t handle) {
        return *errors_.reporting(texts.query, [&] { return &list.querySeg(handle); });
    }

    CErrorSys& errors_;

private:
    static auto plain(const T* values) {
        return [values](std::size_t count) { return Segment{.values = {values, values + count}}; };
    }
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
