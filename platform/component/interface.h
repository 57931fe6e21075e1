// How an interface is written: once, as a list of methods with a pair (type, name) for each parameter. From the list
// come the abstract class and its proxy, which hands every call to the thread that owns the object (apartment.h).
//
//     #define ILAMP_METHODS(METHOD) METHOD(SetLamp, (bool, on)) METHOD(GetLamp, (bool*, on))
//     K7300_INTERFACE(ILamp, "{...}", ILAMP_METHODS);
//
//     if (auto lamp = query<ILamp>(*object)) check(lamp->SetLamp(true));
#pragma once

#include "platform/component/error.h"
#include "platform/component/object.h"

#include <memory>
#include <utility>

namespace platform::component {

/// A call that another thread makes while its caller waits, so nothing of it is copied.
class Call {
public:
    template <typename Body>
    Call(const Body& body)
        : body_(&body), run_([](const void* body) -> HRESULT { return (*static_cast<const Body*>(body))(); }) {}
    HRESULT operator()() const { return run_(body_); }

private:
    const void* body_;
    HRESULT (*run_)(const void*);
};

/// Runs the call on the object's thread, and brings back its result and its error text.
K7300_COMPONENT_API HRESULT callAtHome(Home& home, Call call) noexcept;
/// Asks the object for an interface, and gives a proxy of it.
K7300_COMPONENT_API HRESULT queryAtHome(const std::shared_ptr<Home>& home, const InterfaceId& wanted,
                                        IUnknown** found) noexcept;

/// Arguments go through as they are, interfaces too: a client's sink is called on the object's thread. Behind a proxy
/// of its own it would wait for a client who is waiting.
template <typename Interface>
class Proxy : public Counted<Interface> {
public:
    Proxy(std::shared_ptr<Home> home, IUnknown* target)
        : home_(std::move(home)), target_(static_cast<Interface*>(target)) {}

    HRESULT QueryInterface(const InterfaceId& wanted, IUnknown** found) final {
        return queryAtHome(home_, wanted, found);
    }

protected:
    const std::shared_ptr<Home> home_;
    Interface* const target_; // the home holds the reference, and runs no call once it has let go of it
};

template <typename Interface>
inline constexpr InterfaceId kInterfaceId = {
    Interface::kGuid, [](std::shared_ptr<Home> home, IUnknown* target) -> IUnknown* {
        return new typename Interface::template Forwarder<Proxy<Interface>>(std::move(home), target);
    }};

/// Another interface of the same object; null when it is not offered. Every other failure is thrown as an Error.
template <typename Interface>
Ref<Interface> query(IUnknown& object) {
    IUnknown* found = nullptr;
    if (HRESULT result = object.QueryInterface(kInterfaceId<Interface>, &found); result != E_NOINTERFACE) check(result);
    return Ref<Interface>::adopt(static_cast<Interface*>(found));
}

/// As query(), but "not offered" is thrown, too.
template <typename Interface>
Ref<Interface> require(IUnknown& object) {
    if (auto found = query<Interface>(object)) return found;
    throw Error{{E_NOINTERFACE}, ""};
}

} // namespace platform::component

#define K7300_INTERFACE(Name, guid, METHODS)                                                                           \
    class Name : public ::platform::component::IUnknown {                                                              \
    public:                                                                                                            \
        static constexpr ::platform::component::Guid kGuid = guid;                                                     \
        METHODS(K7300_ABSTRACT_METHOD)                                                                                 \
                                                                                                                       \
        template <typename Base>                                                                                       \
        class Forwarder final : public Base {                                                                          \
        public:                                                                                                        \
            using Base::Base;                                                                                          \
            METHODS(K7300_FORWARDING_METHOD)                                                                           \
        };                                                                                                             \
                                                                                                                       \
    protected:                                                                                                         \
        ~Name() = default;                                                                                             \
    }

#define K7300_SIGNATURE(name, ...) ::platform::component::HRESULT name(K7300_EACH(K7300_PARAMETER, __VA_ARGS__))
#define K7300_ABSTRACT_METHOD(...) virtual K7300_SIGNATURE(__VA_ARGS__) = 0;
#define K7300_FORWARDING_METHOD(name, ...)                                                                             \
    K7300_SIGNATURE(name, __VA_ARGS__) override {                                                                      \
        return callAtHome(*this->home_, [&] { return this->target_->name(K7300_EACH(K7300_ARGUMENT, __VA_ARGS__)); }); \
    }

/// `ILAMP_METHODS(K7300_OVERRIDE)` declares all methods of an interface in the class that implements it.
#define K7300_OVERRIDE(...) K7300_SIGNATURE(__VA_ARGS__) override;

#define K7300_PARAMETER(type, name) type name
#define K7300_ARGUMENT(type, name) name

// Applies a macro to each of up to 16 pairs, with commas between. Every scan of the text unfolds one more.
#define K7300_EACH(macro, ...) __VA_OPT__(K7300_SCAN(K7300_SCAN(K7300_EACH_NEXT(macro, __VA_ARGS__))))
#define K7300_EACH_NEXT(macro, pair, ...)                                                                              \
    macro pair __VA_OPT__(, K7300_EACH_AGAIN K7300_PARENTHESES(macro, __VA_ARGS__))
#define K7300_EACH_AGAIN() K7300_EACH_NEXT
#define K7300_PARENTHESES ()
#define K7300_SCAN(...) K7300_SAME(K7300_SAME(K7300_SAME(K7300_SAME(K7300_SAME(K7300_SAME(K7300_SAME(__VA_ARGS__)))))))
#define K7300_SAME(...) __VA_ARGS__
