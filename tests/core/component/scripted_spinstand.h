// A spinstand component, "Test.Scripted", that answers what a test has written down for it: drivers that lack
// interfaces, fail at any step or give unsound arrays. The test and the component take turns, so there is no lock.
#pragma once

#include "interfaces/spinstand.h"

#include <any>
#include <cstdint>
#include <functional>
#include <map>
#include <string>
#include <utility>
#include <vector>

namespace test {

struct Script {
    /// By method: its outputs in their order, its failure (with the method's name as the text), what else it does.
    std::map<std::string, std::vector<std::any>> outputs;
    std::map<std::string, std::uint32_t> results;
    std::map<std::string, std::function<void()>> effects;
    /// What the question for an interface answers in place of it.
    std::map<interfaces::Guid, interfaces::HRESULT> refusals;

    interfaces::Ref<interfaces::ISsEvent> events;
    interfaces::Ref<interfaces::ISsIfModSensorCallback> sensors;

    /// The calls that are no questions, with their inputs: "SetStateAtHome 4, LoadHead".
    std::string calls;
    std::string take() { return std::exchange(calls, ""); }

    template <typename... Interfaces>
    void lack() {
        ((refusals[Interfaces::kGuid] = interfaces::E_NOINTERFACE), ...);
    }
};

K7300_COMPONENT_API Script& script();

} // namespace test
