// The base of whatever implements interfaces: a component, or a client's event sink. It counts the references and
// answers the question for an interface from the list of its bases.
//
//     class Sink final : public Object<ISsEvent> { ... };
//     Ref<Sink> sink = make<Sink>();
#pragma once

#include "platform/component/unknown.h"

#include <atomic>
#include <cstdint>
#include <utility>

namespace platform::component {

/// The count of references alone. An object is born with one and goes with the last.
template <typename... Interfaces>
class Counted : public Interfaces... {
public:
    Counted() = default;
    Counted(const Counted&) = delete;
    Counted& operator=(const Counted&) = delete;

    std::uint32_t AddRef() final { return ++references_; }
    std::uint32_t Release() final {
        const std::uint32_t left = --references_;
        if (left == 0) delete this;
        return left;
    }

protected:
    virtual ~Counted() = default;

private:
    std::atomic<std::uint32_t> references_ = 1;
};

template <typename First, typename... Others>
class Object : public Counted<First, Others...> {
public:
    /// The one pointer that stands for the object as a whole.
    IUnknown* identity() { return static_cast<First*>(this); }

    HRESULT QueryInterface(const InterfaceId& wanted, IUnknown** found) override {
        if (!found) return E_POINTER;
        *found = wanted.guid == IUnknown::kGuid || wanted.guid == First::kGuid ? identity() : nullptr;
        ((*found = wanted.guid == Others::kGuid ? static_cast<Others*>(this) : *found), ...);
        if (!*found) return E_NOINTERFACE;
        this->AddRef();
        return S_OK;
    }
};

template <typename Class, typename... Arguments>
Ref<Class> make(Arguments&&... arguments) {
    return Ref<Class>::adopt(new Class(std::forward<Arguments>(arguments)...));
}

} // namespace platform::component
