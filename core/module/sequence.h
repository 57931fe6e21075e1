// What the module classes do alike with the hardware sequences of a test sequence.
#pragma once

#include "core/module/module_driver.h"
#include "core/module/segment_id.h"

#include <cstdint>
#include <numeric>
#include <utility>

namespace core {

/// The points of a sequence, of which every step has a number of its own.
inline std::int32_t sumPoints(std::int16_t steps, const std::int16_t* points) {
    return steps > 0 ? std::accumulate(points, points + steps, std::int32_t{0}) : 0;
}

/// Defines and deletes one sequence in a driver: `Sequence(driver_, id).define(k7164.seq, steps, points, segments...)`.
class Sequence {
public:
    Sequence(const ModuleDriver& driver, CTestSeqId* id, ModuleDriver::Where where = {})
        : driver_(driver), id_(id), where_(where) {}

    template <typename Define, typename... Segments>
    void define(const Define& function, std::int16_t steps, const std::int16_t* points, Segments... segments) {
        if (!driver_.present()) return;
        id_->pointCount = sumPoints(steps, points);
        driver_.call(function, where_)(&id_->driverId, steps, points, segments...);
    }

    /// For modules with few places for sequences: one in which the module has no point takes none of them.
    template <typename Define, typename... Segments>
    void defineIfUsed(const Define& function, std::int16_t steps, const std::int16_t* points, Segments... segments) {
        if (sumPoints(steps, points) != 0)
            define(function, steps, points, segments...);
        else if (driver_.present())
            id_->pointCount = 0;
    }

    /// A driver forgets the handle also when its module fails to delete the sequence.
    void remove(std::int32_t (*const& function)(std::uint32_t session, std::uint32_t sequence)) {
        if (!driver_.present() || id_->driverId == 0) return;
        driver_.call(function, where_)(std::exchange(id_->driverId, 0));
    }

private:
    const ModuleDriver& driver_;
    CTestSeqId* id_;
    ModuleDriver::Where where_;
};

} // namespace core
