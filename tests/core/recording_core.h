// A core that does nothing but write down what is asked of it, a line for each call: "headPosition(0.02, -5)".
// Pointers other than texts show as "*" or "null". A test derives from it and overrides what has to answer.
#pragma once

#include "core/interface/core.h"
#include "core/interface/forwarding.h"

#include <functional>
#include <mutex>
#include <sstream>
#include <string>
#include <type_traits>
#include <utility>
#include <vector>

namespace test {

class RecordingCore : public core::ITkr7300Core {
public:
    using CoreErrorCallback = core::CoreErrorCallback;
    using ErrorTextSource = core::ErrorTextSource;
    using WaitHook = core::WaitHook;

#define OPERATION(Result, name, ...)                                                                                   \
    Result name(K7300_PARAMETERS(__VA_ARGS__)) override {                                                              \
        record(#name __VA_OPT__(, ) K7300_ARGUMENTS(__VA_ARGS__));                                                     \
        return Result();                                                                                               \
    }
#include "core/interface/operations.def"

    /// The calls since the last time.
    std::vector<std::string> takeCalls() {
        const std::lock_guard lock(mutex_);
        return std::exchange(calls_, {});
    }

    /// Sees the name of each operation after it is written down, and may throw in its place.
    std::function<void(const std::string& name)> onCall;
    /// Where it is set, it says how each pointer to data shows.
    std::function<std::string(const void*)> textOfPointer;

private:
    template <typename... Arguments>
    void record(const char* name, Arguments... arguments) {
        std::ostringstream line;
        [[maybe_unused]] const char* separator = "";
        line << name << '(';
        (print(line << std::exchange(separator, ", "), arguments), ...);
        line << ')';
        {
            const std::lock_guard lock(mutex_);
            calls_.push_back(line.str());
        }
        if (onCall) onCall(name);
    }

    template <typename T>
    void print(std::ostream& line, T argument) const {
        if constexpr (std::is_convertible_v<T, const void*>)
            if (textOfPointer) return void(line << textOfPointer(argument));
        if constexpr (std::is_same_v<T, const char*>)
            line << (argument ? '"' + std::string(argument) + '"' : "null");
        else if constexpr (std::is_pointer_v<T>)
            line << (argument ? "*" : "null");
        else
            line << argument;
    }

    std::mutex mutex_; // guards the calls
    std::vector<std::string> calls_;
};

} // namespace test
