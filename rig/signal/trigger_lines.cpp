#include "rig/signal/trigger_lines.h"

#include "platform/visa/resource_name.h"

#include <algorithm>
#include <deque>
#include <mutex>
#include <set>
#include <utility>

namespace rig {

using platform::Clock;
using platform::visa::ResourceName;

namespace {

struct Wiring {
    std::mutex inputsMutex; // guards inputs; held while a trigger goes round
    std::deque<const TriggerInput*> inputs;
    std::mutex cratesMutex; // guards drivenCrates; nothing else is locked under it
    std::multiset<std::uint16_t> drivenCrates;
};

/// It outlives the threads of the instruments and the libraries of the stand-ins.
Wiring& wiring() {
    static Wiring& all = *new Wiring;
    return all;
}

std::optional<std::uint16_t> crateOf(std::string_view resource) {
    const auto name = ResourceName::parse(resource);
    if (name && name->bus == ResourceName::Bus::vxi) return name->board;
    return std::nullopt;
}

} // namespace

bool isTriggered(std::string_view resource) {
    const auto crate = crateOf(resource);
    std::lock_guard lock(wiring().cratesMutex);
    return crate ? wiring().drivenCrates.contains(*crate) : !wiring().drivenCrates.empty();
}

TriggerInput::TriggerInput(std::string_view resource, Role role, Handler handler)
    : crate_(crateOf(resource)), handler_(std::move(handler)) {
    std::lock_guard lock(wiring().inputsMutex);
    if (role == Role::writer)
        wiring().inputs.push_front(this);
    else
        wiring().inputs.push_back(this);
}

TriggerInput::~TriggerInput() {
    std::lock_guard lock(wiring().inputsMutex);
    std::erase(wiring().inputs, this);
}

TriggerOutput::TriggerOutput(std::string_view resource) : crate_(crateOf(resource).value()) {
    std::lock_guard lock(wiring().cratesMutex);
    wiring().drivenCrates.insert(crate_);
}

TriggerOutput::~TriggerOutput() {
    std::lock_guard lock(wiring().cratesMutex);
    wiring().drivenCrates.erase(wiring().drivenCrates.find(crate_));
}

Clock::duration TriggerOutput::raise(const Trigger& trigger) const {
    Clock::duration busy{};
    std::lock_guard lock(wiring().inputsMutex);
    for (const TriggerInput* input : wiring().inputs)
        if (input->crate_.value_or(crate_) == crate_) busy = std::max(busy, input->handler_(trigger));
    return busy;
}

} // namespace rig
