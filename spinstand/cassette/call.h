// The border of every cassette library: finds the object of a handle, runs one operation on it and turns
// whatever is thrown into the status that is returned.
#pragma once

#include "platform/handle_table.h"
#include "spinstand/cassette/plugin.h"
#include "spinstand/statuses.h"

#include <new>

namespace cassette {

template <typename Operation>
platform::Status guarded(Operation operation) noexcept {
    try {
        operation();
        return 0;
    } catch (const spinstand::Failure& failure) {
        return failure.status;
    } catch (const std::bad_alloc&) {
        return kNoMemory;
    } catch (...) {
        return platform::status(0x80000000);
    }
}

template <typename Object, typename Operation>
platform::Status call(const platform::HandleTable<Object>& table, HcpHandle handle, Operation operation) noexcept {
    return guarded([&] {
        auto object = table.find(handle);
        if (!object) throw spinstand::Failure{kInvalidHandle};
        operation(*object);
    });
}

inline void requireArgument(bool valid) {
    if (!valid) throw spinstand::Failure{kInvalidParameter};
}

} // namespace cassette
