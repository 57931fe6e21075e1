// What the micro spinstand's component answers. Inside it a failure is thrown with a device status or with a result,
// whichever is at hand; the border of a method makes a result of both and leaves its text.
#pragma once

#include "interfaces/types.h"
#include "spinstand/micro/statuses.h"

#include <cstdint>
#include <string>

namespace spinstand::micro {

using namespace interfaces;

inline constexpr HRESULT kResourceNotFound = platform::status(0x80040401);

/// The result for a device status; a failing result stays as it is.
HRESULT MapDeviceStatus(Status status);
/// With the prefix of the model, which stands alone where there is no text.
std::string ErrorText(HRESULT result);
/// After such a failure the spinstand has to be initialised again.
bool isHardwareFault(HRESULT result);
/// Whether the device holds still while it has this status.
bool isInterlock(Status status);

/// The result of the exception that is being handled.
HRESULT resultOfCaught();

/// The frame of every method: E_POINTER for a null pointer among `checked`, else the work.
template <typename Interface, typename Work, typename... Checked>
HRESULT inFrame(Work work, const Checked&... checked) noexcept {
    return MethodFrame{"", ErrorText}.run<Interface>([&] {
        platform::requirePointers(E_POINTER, checked...);
        try {
            work();
        } catch (...) {
            throw Failure{resultOfCaught()};
        }
    });
}

/// Cut off towards zero; what does not fit gives the nearest number that does, not-a-number 0.
std::int32_t wholeNumber(double value);

} // namespace spinstand::micro
