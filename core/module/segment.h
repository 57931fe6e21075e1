// Programs the hardware segments of the instrument modules. For each kind of segment a driver has three functions,
// define, redefine and delete, and a module keeps one default segment that serves every identifier without values of
// its own. A module class has one line for each:
//
//     void CParamModule::setParamSegAper(CParamSegId* id, int count, const double* seconds) {
//         Segment(driver_, SEGMENT_FUNCTIONS(k7164, seqSegAper), id->aper, shared_.aper).set(count, seconds);
//     }
#pragma once

#include "core/module/module_driver.h"
#include "core/module/segment_id.h"
#include "platform/status.h"

#include <algorithm>
#include <cstdint>
#include <functional>
#include <limits>
#include <span>
#include <utility>

namespace core {

/// The functions may be lambdas where a driver wants more than handle, count and values.
template <typename Define, typename Redefine, typename Delete>
struct SegmentFunctions {
    Define define;     // (session, std::uint32_t* segment, std::int16_t count, const T* values...)
    Redefine redefine; // (session, std::uint32_t segment, std::int16_t count, const T* values...)
    Delete remove;     // (session, std::uint32_t segment)
};
template <typename Define, typename Redefine, typename Delete>
SegmentFunctions(Define, Redefine, Delete) -> SegmentFunctions<Define, Redefine, Delete>;

/// Drivers name the three alike: seqSegAper, seqSegAperRedef, seqSegAperDel.
#define SEGMENT_FUNCTIONS(table, name)                                                                                 \
    SegmentFunctions { std::cref((table).name), std::cref((table).name##Redef), std::cref((table).name##Del) }

/// Where a driver wants a form (see CTestSegId::updateForm) between the handle and the count.
template <typename Function>
auto withForm(Function function, std::int16_t form) {
    return [=](std::uint32_t session, auto segment, std::int16_t count, const auto*... lists) {
        return function(session, segment, form, count, lists...);
    };
}

template <typename Functions, typename T>
class Segment {
public:
    /// `shared` is the module's default segment of this kind, 0 before its first use. Where a kind has several, one for
    /// each mode, `allShared` holds them, since an identifier may go from one to another.
    Segment(const ModuleDriver& driver, const Functions& functions, CTestSegId<T>& id, std::uint32_t& shared,
            std::span<const std::uint32_t> allShared = {}, ModuleDriver::Where where = {})
        : driver_(driver), functions_(functions), id_(id), shared_(shared), allShared_(allShared), where_(where) {}

    /// Gives the segment `count` values of each list that its identifier has; without values it takes the shared
    /// segment. The driver is asked only when something changed.
    template <typename... Lists>
    void set(int count, const Lists*... lists) {
        if (!driver_.present()) return;
        if (count < 1) return setDefaults(std::index_sequence_for<Lists...>());
        if (count > std::numeric_limits<std::int16_t>::max()) driver_.raise(tkr7300_ERROR_INV_PARAMETER, where_);
        if (isShared(id_.driverId)) id_.driverId = 0; // others use that one
        if (!update(count, lists...)) return;

        auto points = static_cast<std::int16_t>(count);
        if (id_.driverId != 0)
            redefine(points, lists...);
        else
            id_.driverId = define(points, lists...); // keeps no values: update() stores them once there is a segment
        id_.setValid();
    }

    /// As set(), and already the values of a definition are kept, so that an equal call after it sends nothing.
    template <typename... Lists>
    void setAndKeep(int count, const Lists*... lists) {
        std::uint32_t before = id_.driverId;
        set(count, lists...);
        if (count < 1 || id_.driverId == before) return;
        update(count, lists...);
        id_.setValid();
    }

    /// What set() does without values, for a kind whose default is not the identifier's. A segment of the
    /// identifier's own goes; while a sequence holds on to it, it stays with the identifier and gets the default.
    template <typename... Values>
    void setDefault(const Values&... values) {
        if (shared_ == 0) shared_ = define(1, &values...);
        if (id_.driverId != 0 && !isShared(id_.driverId)) {
            std::int32_t status = functions_.remove(driver_.session(), id_.driverId);
            if (status == kInUse) {
                id_.setInvalid();
                return redefine(1, &values...);
            }
            id_.driverId = shared_;
            driver_.check(status, where_);
        }
        id_.driverId = shared_;
    }

    /// The shared segment stays for the others. Only one that is in use keeps its handle: after any other failure the
    /// driver has forgotten it, and would refuse it for ever.
    void remove() {
        if (!driver_.present() || id_.driverId == 0) return;
        const std::int32_t status = isShared(id_.driverId) ? 0 : functions_.remove(driver_.session(), id_.driverId);
        if (status != kInUse) id_.driverId = 0;
        driver_.check(status, where_);
    }

private:
    static constexpr platform::Status kInUse = platform::status(0xBFFC0D12);

    bool isShared(std::uint32_t segment) const {
        return segment == shared_ || std::ranges::find(allShared_, segment) != allShared_.end();
    }

    template <std::size_t... list>
    void setDefaults(std::index_sequence<list...>) {
        setDefault(id_.defData(list)...);
    }

    template <typename... Lists>
    void redefine(std::int16_t count, const Lists*... lists) {
        driver_.check(functions_.redefine(driver_.session(), id_.driverId, count, lists...), where_);
    }

    template <typename... Lists>
    std::uint32_t define(std::int16_t count, const Lists*... lists) {
        std::uint32_t segment = 0;
        driver_.check(functions_.define(driver_.session(), &segment, count, lists...), where_);
        return segment;
    }

    /// Every list is asked, since each keeps its values.
    template <typename... Lists>
    bool update(int count, const Lists*... lists) {
        std::size_t list = 0;
        bool changed = false;
        ((changed |= id_.update(list++, std::span<const T>(lists, count))), ...);
        return changed;
    }

    const ModuleDriver& driver_;
    Functions functions_;
    CTestSegId<T>& id_;
    std::uint32_t& shared_;
    std::span<const std::uint32_t> allShared_;
    ModuleDriver::Where where_;
};

} // namespace core
