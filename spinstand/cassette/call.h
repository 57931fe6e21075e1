// The border of every cassette library: finds the object of a handle, runs one operation on it and turns
// whatever is thrown into the status that is returned.
#pragma once

#include "platform/handle_table.h"
#include "spinstand/cassette/plugin.h"
#include "spinstand/statuses.h"

namespace cassette {

inline constexpr platform::Border kBorder = {.noMemory = kNoMemory, .unexpected = platform::status(0x80000000)};

template <typename Object, typename Operation>
platform::Status call(const platform::HandleTable<Object>& table, HcpHandle handle, Operation operation) noexcept {
    return kBorder.statusOf([&] {
        auto object = table.find(handle);
        if (!object) throw spinstand::Failure{kInvalidHandle};
        operation(*object);
    });
}

inline void requireArgument(bool valid) {
    if (!valid) throw spinstand::Failure{kInvalidParameter};
}

} // namespace cassette
