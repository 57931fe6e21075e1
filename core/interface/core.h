// The whole test system behind one interface. tkr7300core_init opens it; the flat function interface keeps one such
// object for each session. Operations fail by throwing a CTestErrorInfo (core/errors/error_info.h), and may be called
// from any thread: all but a few wait for one lock, which a running sequence holds to its end.
#pragma once

#include "core/export.h"
#include "core/interface/codes.h"

#include <stdint.h>

namespace platform::component {
class IUnknown;
}

namespace core {

using CoreErrorCallback = void (*)(uint32_t system, int32_t code, void* userData);
/// Writes the text of a status that the core does not know (256 characters at most) and returns 0, or something else.
using ErrorTextSource = int32_t (*)(int32_t code, char* text);
/// Called on the thread of a running sequence when it begins or ends a wait for the hardware.
using WaitHook = void (*)(void* context);

class TKR7300CORE_API ITkr7300Core {
public:
    /// Closes nothing: call `close` first.
    virtual ~ITkr7300Core() = default;

#define OPERATION(Result, name, ...) virtual Result name(__VA_ARGS__) = 0;
#include "core/interface/operations.def"
};

} // namespace core

/// Opens the test system that 0 to 10 resources make up, and gives one status for each. The caller owns the object;
/// when the result is not 0 there is none, and `*system` stays as it was.
extern "C" TKR7300CORE_API int32_t tkr7300core_init(int16_t count, const char* const* names, int32_t* statuses,
                                                    core::ITkr7300Core** system);
