// A VISA session that closes itself.
#pragma once

#include "platform/visa/visa.h"

#include <utility>

namespace core {

class VisaSession {
public:
    VisaSession() = default;
    ~VisaSession() {
        if (id_ != VI_NULL) viClose(id_);
    }
    VisaSession(const VisaSession&) = delete;
    VisaSession& operator=(const VisaSession&) = delete;

    ViSession id() const { return id_; }
    /// For the call that opens it.
    ViSession* out() { return &id_; }
    /// Leaves closing to the caller.
    ViSession release() { return std::exchange(id_, VI_NULL); }

private:
    ViSession id_ = VI_NULL;
};

} // namespace core
