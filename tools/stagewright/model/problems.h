// How the work tells the operator what went wrong without knowing of windows. A step throws; `attempt` turns what it
// threw into a message for whoever shows them.
#pragma once

#include <functional>
#include <stdexcept>
#include <string>

namespace stagewright {

inline constexpr char kProgramName[] = "Stagewright";

struct Message {
    std::string text;
    std::string title = kProgramName;
    bool isFromDriver = false;
    bool operator==(const Message&) const = default;
};

using Action = std::function<void()>;
using Report = std::function<void(const Message&)>;

/// A field of a file is not what its place asks for.
struct FieldError : std::runtime_error {
    using runtime_error::runtime_error;
};

/// A Report for failures that the operator learns of in another way.
inline void ignore(const Message&) {}

/// False when the work failed; that has been reported then.
bool attempt(const Report& report, const Action& work);

} // namespace stagewright
