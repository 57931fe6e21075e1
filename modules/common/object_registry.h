// The open module objects of one driver by their session, and the one place where a failure inside a driver becomes
// the status that an exported function returns. Each driver has one registry in its exports.cpp, which is never
// destroyed, since threads may still be in a call when the process ends.
#pragma once

#include "modules/common/driver_error.h"
#include "platform/text.h"

#include <cstdint>
#include <functional>
#include <initializer_list>
#include <map>
#include <memory>
#include <mutex>
#include <new>
#include <string>
#include <utility>

namespace modules {

template <typename Object>
class ObjectRegistry {
public:
    static constexpr std::size_t kTextSize = 256;

    /// The driver's statuses for a session that is not open, and for a lack of memory unless VISA's will do.
    explicit ObjectRegistry(std::uint32_t invalidSession, std::uint32_t noMemory = 0xBFFF003C)
        : invalidSession_(platform::status(invalidSession)), noMemory_(platform::status(noMemory)) {}

    /// Makes an object from the arguments and hands out its session.
    template <typename... Arguments>
    platform::Status open(std::uint32_t* session, Arguments... arguments) {
        return statusOf([&] {
            auto object = std::make_shared<Object>(arguments...);
            std::uint32_t number = object->session();
            {
                std::lock_guard lock(mutex_);
                objects_[number] = std::move(object);
            }
            *session = number;
        });
    }

    /// Takes the object out and calls its close(). It is destroyed when the last running call returns. A session that
    /// is not open is no failure.
    platform::Status close(std::uint32_t session) {
        return statusOf([&] {
            std::unique_lock lock(mutex_);
            auto node = objects_.extract(session);
            lock.unlock();
            if (!node.empty()) node.mapped()->close();
        });
    }

    /// The object holds as long as the pointer, whoever closes the session. Null when the session is not open.
    std::shared_ptr<Object> getObjectPtr(std::uint32_t session) {
        std::lock_guard lock(mutex_);
        auto found = objects_.find(session);
        return found == objects_.end() ? nullptr : found->second;
    }

    /// Runs `member` (a member function, or any function of the object) with the arguments.
    template <typename Member, typename... Arguments>
    platform::Status call(std::uint32_t session, Member member, Arguments... arguments) {
        return statusOf([&] { std::invoke(member, *object(session), arguments...); });
    }

    /// The same, and writes what it gives through `result`, which stays as it was when the call fails.
    template <typename Result, typename Member, typename... Arguments>
    platform::Status ask(std::uint32_t session, Result* result, Member member, Arguments... arguments) {
        return statusOf([&] { *result = static_cast<Result>(std::invoke(member, *object(session), arguments...)); });
    }

    /// Writes what the functions of the object say into buffers of `kTextSize` characters.
    using TextOf = std::function<std::string(Object&)>;
    platform::Status texts(std::uint32_t session, std::initializer_list<std::pair<char*, TextOf>> all) {
        return call(session, [&](Object& object) {
            for (const auto& [buffer, text] : all)
                platform::copyText(buffer, kTextSize, text(object));
        });
    }
    /// Takes one error out of the object's queue.
    platform::Status error_query(std::uint32_t session, std::int32_t* code, char* text) {
        return call(session, [=](Object& object) {
            const auto error = object.error_query();
            *code = error.code;
            platform::copyText(text, kTextSize, error.text);
        });
    }

private:
    std::shared_ptr<Object> object(std::uint32_t session) {
        auto object = getObjectPtr(session);
        if (!object) throw DriverError(invalidSession_);
        return object;
    }

    template <typename Body>
    platform::Status statusOf(Body body) const noexcept {
        try {
            body();
            return 0;
        } catch (const DriverError& error) {
            return error.status;
        } catch (const std::bad_alloc&) {
            return noMemory_;
        } catch (...) {
            return driver_status::kFailed;
        }
    }

    const platform::Status invalidSession_;
    const platform::Status noMemory_;
    std::mutex mutex_; // guards objects_
    std::map<std::uint32_t, std::shared_ptr<Object>> objects_;
};

} // namespace modules
