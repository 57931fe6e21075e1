// The component's side of ISpinstand::Advise and Unadvise: it holds the client's one event sink and tells it the
// events.
#pragma once

#include "interfaces/spinstand.h"

#include <cstdint>

namespace interfaces {

class EventSource {
public:
    /// Takes the place of the sink before it, and gives the cookie.
    std::int32_t advise(ISsEvent* sink) {
        sink_ = Ref(sink);
        return kCookie;
    }

    /// Any other cookie is accepted and does nothing.
    void unadvise(std::int32_t cookie) {
        if (cookie == kCookie) sink_ = {};
    }

    /// The sink's answer; S_OK without a sink.
    HRESULT cast(ISpinstand* source, SsEventType event) const {
        const Ref<ISsEvent> sink = sink_; // it may take itself off during the call
        return sink ? sink->OnSsEvent(source, event) : S_OK;
    }

private:
    static constexpr std::int32_t kCookie = 1;
    Ref<ISsEvent> sink_;
};

} // namespace interfaces
