// VISA for C++ callers: a status as an exception, and objects that close themselves.
#pragma once

#include "platform/failure.h"
#include "platform/visa/visa.h"

#include <cstdint>

namespace platform::visa {

/// Throws an error as Failure; warnings pass.
inline void check(ViStatus status) {
    if (status < VI_SUCCESS) throw Failure{status};
}

/// A resource manager, session or find list, made by the VISA call that `open` makes with the place for its number.
class Owned {
public:
    template <typename Open>
    explicit Owned(Open open) {
        check(open(&id_));
    }
    Owned(const Owned& manager, const char* resource) { check(viOpen(manager.id_, resource, VI_NULL, VI_NULL, &id_)); }
    ~Owned() { viClose(id_); }
    Owned(const Owned&) = delete;
    Owned& operator=(const Owned&) = delete;

    ViObject id() const { return id_; }

    std::uint16_t attribute16(ViAttr attribute) const {
        std::uint16_t value = 0;
        check(viGetAttribute(id_, attribute, &value));
        return value;
    }

private:
    ViObject id_ = VI_NULL;
};

} // namespace platform::visa
