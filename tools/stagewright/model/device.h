// The program's one way to the spinstand: a driver object made by name, and its twelve interfaces. A call names the
// method, which tells the interface, and its failure is thrown with the driver's text.
//
//     device.call(&ISpinstand::SetSpindleRpm, 7200);
//     auto [radius, skew] = device.askAll(&Svc::Stopper2RadiusSkew, STOPPERPOS_ID);
#pragma once

#include "interfaces/loading.h"
#include "interfaces/micro_service.h"
#include "interfaces/positioning.h"
#include "interfaces/sensors.h"
#include "interfaces/spindle.h"
#include "interfaces/spinstand.h"
#include "platform/component/classes.h"

#include <cstddef>
#include <tuple>
#include <type_traits>
#include <utility>

namespace stagewright {

using namespace interfaces;
using Svc = IVmxK7849SvcEx;

class Device {
public:
    /// A new driver object; the spinstand is not yet open.
    Device() : Device(createInstance(kMicroSpinstandClass)) {}

    template <typename Interface, typename... Parameters>
    void call(HRESULT (Interface::*method)(Parameters...), std::type_identity_t<Parameters>... arguments) const {
        check((std::get<Ref<Interface>>(interfaces_).get()->*method)(arguments...));
    }

    /// The outputs of a method, which follow its arguments.
    template <typename Interface, typename... Parameters, typename... Arguments>
    auto askAll(HRESULT (Interface::*method)(Parameters...), Arguments... arguments) const {
        using Values = std::tuple<std::remove_pointer_t<Parameters>...>;
        return [&]<std::size_t... i>(std::index_sequence<i...>) {
            std::tuple<std::tuple_element_t<sizeof...(Arguments) + i, Values>...> outputs;
            call(method, arguments..., &std::get<i>(outputs)...);
            return outputs;
        }
        (std::make_index_sequence<sizeof...(Parameters) - sizeof...(Arguments)>());
    }

    /// The first of them.
    template <typename Method, typename... Arguments>
    auto ask(Method method, Arguments... arguments) const {
        return std::get<0>(askAll(method, arguments...));
    }

    /// A spinstand that can't tell where its head loader stands has none, until it is opened again.
    void probeHeadLoader() {
        bool isLowered = false;
        auto& loader = std::get<Ref<IHeadLoader>>(interfaces_);
        if (loader && failed(loader->GetHeadLoader(&isLowered))) loader = {};
    }
    /// Ask before every call of IHeadLoader.
    bool hasHeadLoader() const { return static_cast<bool>(std::get<Ref<IHeadLoader>>(interfaces_)); }

private:
    template <typename... Interfaces>
    struct References {
        using Tuple = std::tuple<Ref<Interfaces>...>;
        static Tuple of(IUnknown& object) { return Tuple{require<Interfaces>(object)...}; }
    };
    using All = References<ISpinstand, IFinePosPiezo, IPosition, ILoadConfig, IHeadLoader, ISpindle, IClamp, IFaceSense,
                           ISpindleIndex, IInterlock, Svc, IDiskSizeRestriction>;

    explicit Device(const Ref<IUnknown>& object) : interfaces_(All::of(*object)) {}

    All::Tuple interfaces_;
};

} // namespace stagewright
