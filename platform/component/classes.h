// Components are made by name. A library that holds one describes its class once, with K7300_COMPONENT; registering
// writes the names and the library's place into the registry store, where `createInstance` finds them.
#pragma once

#include "platform/component/unknown.h"

#include <string_view>

namespace platform::component {

inline constexpr HRESULT kUnknownClassName = status(0x800401F3);
inline constexpr HRESULT kClassNotRegistered = status(0x80040154);
inline constexpr HRESULT kLibraryNotFound = status(0x800401F8);
inline constexpr HRESULT kNoComponentLibrary = status(0x800401F9); // it lacks the exported functions
inline constexpr HRESULT kClassNotInLibrary = status(0x80040111);
inline constexpr HRESULT kRegistryNotWritten = status(0x80040151);

struct K7300_COMPONENT_API ComponentClass {
    Guid classId;
    const char* name;          // "Vmxt784x.CoDriver"
    const char* versionedName; // "Vmxt784x.CoDriver.1"
    const char* title;
    Guid typeLibrary = {}; // only written down, for programs that list the classes
    /// A new object with one reference: `[] { return (new Class)->identity(); }`.
    IUnknown* (*create)();

    /// The library is the one in which this description lies.
    HRESULT enter() const noexcept;
    HRESULT remove() const noexcept;
    HRESULT instantiate(const char* wantedClassId, IUnknown** object) const noexcept;
};

/// A new object on the calling thread, by either name or by the identifier in braces. Failures are thrown as an Error.
/// The library stays loaded from then on.
K7300_COMPONENT_API Ref<IUnknown> createInstance(std::string_view name);

/// Have a library ("vmxt784x.dll", with or without a directory) enter or remove its class.
K7300_COMPONENT_API HRESULT registerLibrary(std::string_view library) noexcept;
K7300_COMPONENT_API HRESULT unregisterLibrary(std::string_view library) noexcept;

} // namespace platform::component

/// The exported functions of a component's library.
#define K7300_COMPONENT(componentClass)                                                                                \
    extern "C" K7300_COMPONENT_API std::int32_t DllRegisterServer() { return (componentClass).enter(); }               \
    extern "C" K7300_COMPONENT_API std::int32_t DllUnregisterServer() { return (componentClass).remove(); }            \
    extern "C" K7300_COMPONENT_API std::int32_t DllGetClassObject(const char* classId,                                 \
                                                                  ::platform::component::IUnknown** object) {          \
        return (componentClass).instantiate(classId, object);                                                          \
    }
