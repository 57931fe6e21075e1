// How a failure travels inside a library, and the one place where it becomes the status of a C function.
// Each library states once, as a Border, what it answers for the failures that carry no status of their own:
//
//     constexpr platform::Border kBorder = {.noMemory = kOutOfMemory, .unexpected = kFailed};
//     int32_t library_function() { return kBorder.statusOf([&] { ... }); }
#pragma once

#include "platform/status.h"

#include <new>
#include <type_traits>

namespace platform {

/// Thrown by value, also from one library into another. It is plain data, so it outlives the library that threw it.
/// Errors that carry more than their status derive from it.
struct __attribute__((visibility("default"))) Failure {
    Status status;
};

struct Border {
    Status noMemory;
    Status unexpected;

    /// Runs the body. The status is what it throws, else what it returns, else 0.
    template <typename Body>
    Status statusOf(Body&& body) const noexcept {
        try {
            if constexpr (std::is_void_v<std::invoke_result_t<Body>>) {
                body();
                return 0;
            } else {
                return body();
            }
        } catch (...) {
            return statusOfCaught();
        }
    }

    /// The status of the exception that is being handled, for a border that keeps more of it than its status.
    Status statusOfCaught() const noexcept {
        try {
            throw;
        } catch (const Failure& failure) {
            return failure.status;
        } catch (const std::bad_alloc&) {
            return noMemory;
        } catch (...) {
            return unexpected;
        }
    }
};

/// Throws `invalid` when one of a C function's arguments is a null pointer; arguments of other kinds pass.
template <typename... Arguments>
void requirePointers(Status invalid, const Arguments&... arguments) {
    [[maybe_unused]] constexpr auto isNull = []<typename T>(const T& argument) {
        if constexpr (std::is_pointer_v<T>) return argument == nullptr;
        return false;
    };
    if ((isNull(arguments) || ...)) throw Failure{invalid};
}

} // namespace platform
