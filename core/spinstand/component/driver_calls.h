// How the core calls a driver component: by naming a method. The interface that has the method is asked for at each
// use, and a failure becomes the core's error, with the driver's description, under the caller's source name.
//
//     driver().call(&IStageSpeed::SetStageSpeed, speed);
//     double speed = driver().ask(&IStageSpeed::GetStageSpeed);
#pragma once

#include "core/errors/error_info.h"
#include "interfaces/spinstand.h"

#include <optional>
#include <type_traits>
#include <utility>

namespace core {

/// Without a driver every call succeeds and leaves its outputs as they are.
class DriverCalls {
public:
    using HRESULT = interfaces::HRESULT;

    DriverCalls(interfaces::Ref<interfaces::ISpinstand> driver, ErrorSource source)
        : driver_(std::move(driver)), source_(source) {}

    explicit operator bool() const { return static_cast<bool>(driver_); }

    /// The result as it is, E_NOINTERFACE when the interface is not offered; for `check`.
    template <typename Interface, typename... Parameters>
    HRESULT attempt(HRESULT (Interface::*method)(Parameters...), std::type_identity_t<Parameters>... arguments) const {
        if (!driver_) return interfaces::S_OK;
        interfaces::Ref<Interface> found;
        const HRESULT result = find(found);
        return found ? (*found.*method)(arguments...) : result;
    }

    template <typename Method, typename... Arguments>
    void call(Method method, Arguments&&... arguments) const {
        check(attempt(method, arguments...));
    }

    /// False when the interface is not offered.
    template <typename Method, typename... Arguments>
    bool callIfOffered(Method method, Arguments&&... arguments) const {
        return checkUnlessAbsent(attempt(method, arguments...));
    }

    /// The one output of a method.
    template <typename Interface, typename Value>
    Value ask(HRESULT (Interface::*method)(Value*)) const {
        Value value{};
        call(method, &value);
        return value;
    }

    /// None without a driver, too.
    template <typename Interface, typename Value>
    std::optional<Value> askIfOffered(HRESULT (Interface::*method)(Value*)) const {
        Value value{};
        return driver_ && callIfOffered(method, &value) ? std::optional(value) : std::nullopt;
    }

    template <typename Interface>
    bool offers() const {
        interfaces::Ref<Interface> found;
        return driver_ && checkUnlessAbsent(find(found));
    }

    /// Throws a failure, with the text that the driver has left for it.
    void check(HRESULT result) const;
    /// For an answer that can't be right, such as two arrays that differ in length.
    void requireSound(bool sound) const;

private:
    template <typename Interface>
    HRESULT find(interfaces::Ref<Interface>& found) const {
        if constexpr (std::is_same_v<Interface, interfaces::ISpinstand>) {
            found = driver_;
            return interfaces::S_OK;
        } else {
            interfaces::IUnknown* unknown = nullptr;
            const HRESULT result = driver_->QueryInterface(interfaces::kInterfaceId<Interface>, &unknown);
            found = interfaces::Ref<Interface>::adopt(static_cast<Interface*>(unknown));
            return result;
        }
    }
    bool checkUnlessAbsent(HRESULT result) const;

    const interfaces::Ref<interfaces::ISpinstand> driver_;
    const ErrorSource source_;
};

} // namespace core
