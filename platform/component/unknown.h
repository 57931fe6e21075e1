// What every interface of a component begins with: a count of references, and the question for another interface.
// Also the results that all components share, and `Ref`, which holds one reference.
#pragma once

#include "platform/status.h"

#include <cstdint>
#include <memory>
#include <string_view>
#include <utility>

#define K7300_COMPONENT_API __attribute__((visibility("default")))

namespace platform::component {

/// What every method answers; failures are negative.
using HRESULT = Status;

inline constexpr HRESULT S_OK = 0;
inline constexpr HRESULT E_NOTIMPL = status(0x80004001);
inline constexpr HRESULT E_NOINTERFACE = status(0x80004002); // "not offered", and nothing else
inline constexpr HRESULT E_POINTER = status(0x80004003);
inline constexpr HRESULT E_FAIL = status(0x80004005);
inline constexpr HRESULT E_OUTOFMEMORY = status(0x8007000E);
inline constexpr HRESULT E_INVALIDARG = status(0x80070057);

constexpr bool failed(HRESULT result) { return result < 0; }

/// The identifier of an interface or a class, in capitals and braces: "{AC6BD6DC-D3FE-46F8-A82E-ADA730955D46}".
using Guid = std::string_view;

class IUnknown;
class Home;

/// What a client asks for. It brings the maker of its own proxy along, so the layer needs no list of all interfaces.
struct InterfaceId {
    Guid guid;
    IUnknown* (*makeProxy)(std::shared_ptr<Home> home, IUnknown* target);
};

class IUnknown {
public:
    static constexpr Guid kGuid = "{00000000-0000-0000-C000-000000000046}";
    template <typename Base>
    using Forwarder = Base;

    /// Gives the base of the wanted interface with one reference added, or null. Clients use `query` (interface.h).
    virtual HRESULT QueryInterface(const InterfaceId& wanted, IUnknown** found) = 0;
    /// Both answer the new count.
    virtual std::uint32_t AddRef() = 0;
    virtual std::uint32_t Release() = 0;

protected:
    ~IUnknown() = default;
};

/// One reference to an object, or none.
template <typename Interface>
class Ref {
public:
    Ref() = default;
    /// Adds a reference of its own.
    explicit Ref(Interface* object) : object_(object) {
        if (object_) object_->AddRef();
    }
    /// Takes over the reference that the caller holds.
    static Ref adopt(Interface* object) {
        Ref ref;
        ref.object_ = object;
        return ref;
    }
    Ref(const Ref& other) : Ref(other.object_) {}
    Ref(Ref&& other) noexcept : object_(other.detach()) {}
    Ref& operator=(Ref other) noexcept {
        std::swap(object_, other.object_);
        return *this;
    }
    ~Ref() {
        if (object_) object_->Release();
    }

    Interface* get() const { return object_; }
    Interface* operator->() const { return object_; }
    Interface& operator*() const { return *object_; }
    explicit operator bool() const { return object_ != nullptr; }
    /// Hands the reference to the caller.
    Interface* detach() { return std::exchange(object_, nullptr); }

private:
    Interface* object_ = nullptr;
};

} // namespace platform::component
