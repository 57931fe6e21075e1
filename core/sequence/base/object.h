// The root of all objects that test sequences are made of. Each is listed in its environment under a number, by which
// clients name it, and counts the other objects that refer to it. It belongs to whoever made it, who deletes it
// before its environment, and not while it isUsed().
#pragma once

#include "core/export.h"

#include <cstdint>

namespace core {

class CTestEnvironment;

class TKR7300CORE_API CTestObjectHndl {
public:
    enum class ObjectType : std::int32_t {
        module = 0,
        primitive = 1,
        segment = 2,
        sequence = 3,
        moduleList = 4,
        primitiveList = 5,
        segmentList = 6,
        parameter = 7,
        dataPattern = 8,
    };

    CTestObjectHndl(CTestEnvironment* environment, ObjectType type);
    virtual ~CTestObjectHndl();
    CTestObjectHndl(const CTestObjectHndl&) = delete;
    CTestObjectHndl& operator=(const CTestObjectHndl&) = delete;

    /// Releases what the object holds in the modules.
    virtual void close() {}

    /// Never 0, and unlike the number of every other object of the process.
    std::uint32_t qryObjHndl() const { return handle_; }
    ObjectType qryObjType() const { return type_; }

    void link() { ++links_; }
    void unlink() { --links_; }
    bool isUsed() const { return links_ != 0; }

protected:
    CTestEnvironment& environment() const { return *environment_; }

private:
    CTestEnvironment* environment_;
    ObjectType type_;
    std::uint32_t handle_;
    std::int32_t links_ = 0;
};

/// A pointer to another object, which counts as used as long as it is held.
template <typename Object>
class Link {
public:
    Link() = default;
    explicit Link(Object* object) { reset(object); }
    ~Link() { reset(); }
    Link(const Link&) = delete;
    Link& operator=(const Link&) = delete;

    void reset(Object* object = nullptr) {
        if (object) object->link();
        if (object_) object_->unlink();
        object_ = object;
    }
    Object* get() const { return object_; }
    Object* operator->() const { return object_; }
    explicit operator bool() const { return object_ != nullptr; }

private:
    Object* object_ = nullptr;
};

/// For objects that may stand for another one of their kind, which `qryReference()` tells: the one at the end of
/// that chain. Chains never close on themselves, so two have a member in common just when they end alike.
template <typename Object>
const Object& chainEnd(const Object& first) {
    const Object* last = &first;
    while (last->qryReference())
        last = last->qryReference();
    return *last;
}

template <typename Object>
bool chainHolds(const Object* first, const Object* wanted) {
    for (const Object* member = first; member; member = member->qryReference())
        if (member == wanted) return true;
    return false;
}

} // namespace core
