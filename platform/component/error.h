// How the text of a failure gets from a component to its client. A failing method leaves it with the calling thread
// (`MethodFrame`), and the client picks it up together with the result (`check`).
#pragma once

#include "platform/component/unknown.h"
#include "platform/failure.h"

#include <optional>
#include <string>

namespace platform::component {

struct ErrorInfo {
    std::string guid;   // of the interface through which the method was called
    std::string source; // the name of the component's class
    std::string description;
};

K7300_COMPONENT_API void setErrorInfo(std::optional<ErrorInfo> info) noexcept;
/// What the thread's last failing method left. It can be taken once.
K7300_COMPONENT_API std::optional<ErrorInfo> takeErrorInfo() noexcept;

/// A failing result with its text, which may be empty.
struct K7300_COMPONENT_API Error : Failure {
    std::string description;
};

/// Throws the failure of a method as an Error; any other result passes.
K7300_COMPONENT_API HRESULT check(HRESULT result);

/// The border of a component: no exception leaves a method, and each failure leaves its text.
///
///     constexpr MethodFrame kFrame = {.source = "Maker.Spinstand.1", .describe = textOf};
///     HRESULT LoadHead() override { return kFrame.run<ISpinstand>([&] { ... }); }
struct K7300_COMPONENT_API MethodFrame {
    const char* source;
    /// The text of a failure that was not thrown as an Error.
    std::string (*describe)(HRESULT result);
    /// The result for an exception that is no Failure.
    HRESULT unexpected = E_FAIL;

    template <typename Interface, typename Body>
    HRESULT run(Body&& body) const noexcept {
        try {
            body();
            return S_OK;
        } catch (...) {
            return reportCaught(Interface::kGuid);
        }
    }

    HRESULT reportCaught(Guid guid) const noexcept;
};

} // namespace platform::component
