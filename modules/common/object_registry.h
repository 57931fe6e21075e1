// The open module objects of one driver by their session, and the way from an exported function to its member: null
// pointers are refused, a failure that nobody has recorded is recorded, and the host's call-back runs when no lock is
// held. Each driver has one registry in its exports.cpp, which is never destroyed, since threads may still be in a call
// when the process ends.
#pragma once

#include "modules/common/error_sys.h"
#include "platform/failure.h"
#include "platform/text.h"

#include <cstdint>
#include <functional>
#include <initializer_list>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <tuple>
#include <type_traits>
#include <utility>

namespace modules {

/// An argument that is a pointer and may be null, such as an array that turns out to need no element.
template <typename Pointer>
struct MayBeNull {
    explicit MayBeNull(Pointer pointer) : pointer(pointer) {}
    operator Pointer() const { return pointer; }
    Pointer pointer;
};

/// The object itself, or the one of its `parts()` (a `std::tie`) that has this type.
template <typename Part, typename Object>
Part& partOf(Object& object) {
    if constexpr (std::is_base_of_v<Part, Object>)
        return object;
    else
        return std::get<Part&>(object.parts());
}

template <typename Object>
class ObjectRegistry {
public:
    static constexpr std::size_t kTextSize = modules::kTextSize;

    /// The driver's statuses for a session that is not open, and for a lack of memory.
    ObjectRegistry(platform::Status invalidSession, platform::Status noMemory)
        : invalidSession_(invalidSession), border_{.noMemory = noMemory, .unexpected = driver_status::kFailed} {}

    /// Makes an object from the arguments and hands out its session.
    template <typename... Arguments>
    platform::Status open(std::uint32_t* session, Arguments... arguments) {
        return border_.statusOf([&] {
            platform::requirePointers(driver_status::kOutOfRange, session, arguments...);
            auto object = std::make_shared<Object>(arguments...);
            const std::uint32_t number = object->session();
            std::lock_guard lock(mutex_);
            objects_[number] = std::move(object);
            *session = number;
        });
    }

    /// Takes the object out and calls its close(). It is destroyed when the last running call returns. A session that
    /// is not open is no failure.
    platform::Status close(std::uint32_t session) {
        std::unique_lock lock(mutex_);
        const auto node = objects_.extract(session);
        lock.unlock();
        return node.empty() ? 0 : attend(node.mapped(), [](Object& object) { object.close(); });
    }

    /// The object holds as long as the pointer, whoever closes the session. Null when the session is not open.
    std::shared_ptr<Object> getObjectPtr(std::uint32_t session) {
        std::lock_guard lock(mutex_);
        auto found = objects_.find(session);
        return found == objects_.end() ? nullptr : found->second;
    }

    /// Runs `member` with the arguments: a member function of the object or of one of its parts, or any function of
    /// the object. Every pointer among the arguments is required, unless it comes as MayBeNull.
    template <typename Member, typename... Arguments>
    platform::Status call(std::uint32_t session, Member member, Arguments... arguments) {
        return attend(getObjectPtr(session), [&](Object& object) {
            platform::requirePointers(driver_status::kOutOfRange, arguments...);
            std::invoke(member, receiver(object, member), arguments...);
        });
    }

    /// The same, and writes what it gives through `result`, which stays as it was when the call fails.
    template <typename Result, typename Member, typename... Arguments>
    platform::Status ask(std::uint32_t session, Result* result, Member member, Arguments... arguments) {
        return attend(getObjectPtr(session), [&](Object& object) {
            platform::requirePointers(driver_status::kOutOfRange, result, arguments...);
            *result = static_cast<Result>(std::invoke(member, receiver(object, member), arguments...));
        });
    }

    /// Writes what the functions of the object say into buffers of `kTextSize` characters.
    using TextOf = std::function<std::string(Object&)>;
    platform::Status texts(std::uint32_t session, std::initializer_list<std::pair<char*, TextOf>> all) {
        return call(session, [&](Object& object) {
            for (const auto& [buffer, text] : all) {
                platform::requirePointers(driver_status::kOutOfRange, buffer);
                platform::copyText(buffer, kTextSize, text(object));
            }
        });
    }

    // What all drivers export about their errors.
    platform::Status error_query(std::uint32_t session, std::int32_t* code, char* text) {
        return call(session, &takeError, code, text);
    }
    platform::Status error_message(std::uint32_t session, platform::Status status, char* text) {
        return texts(session, {{text, [status](Object& object) { return object.errors().error_message(status); }}});
    }
    platform::Status set_error_callback(std::uint32_t session, CErrorSys::Callback callback, void* userData) {
        return call(session, &Object::setErrorCallback, MayBeNull(callback), MayBeNull(userData));
    }

private:
    template <typename Function, typename Part>
    static Part& receiver(Object& object, Function Part::*) {
        return partOf<Part>(object);
    }
    template <typename Function>
    static Object& receiver(Object& object, const Function&) {
        return object;
    }

    static void takeError(Object& object, std::int32_t* code, char* text) {
        const CErrorInfo error = object.errors().error_query();
        *code = error.code;
        platform::copyText(text, kTextSize, error.text);
    }

    template <typename Body>
    platform::Status attend(const std::shared_ptr<Object>& object, Body body) const noexcept {
        if (!object) return invalidSession_;
        return border_.statusOf([&] {
            CErrorSys& errors = object->errors();
            platform::Status status = 0;
            try {
                body(*object);
            } catch (const SettledFailure& failure) {
                status = failure.status;
            } catch (...) {
                status = border_.statusOfCaught();
                errors.record(status, errors.error_message(status));
            }
            errors.tellHost();
            return status;
        });
    }

    const platform::Status invalidSession_;
    const platform::Border border_;
    std::mutex mutex_; // guards objects_
    std::map<std::uint32_t, std::shared_ptr<Object>> objects_;
};

} // namespace modules
