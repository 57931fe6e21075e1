// The results of the driver component beyond those that all spinstands share, their texts, and the error that carries
// one to the border of a method.
#pragma once

#include "interfaces/types.h"

#include <source_location>
#include <string>
#include <string_view>

namespace spinstand::component {

using namespace interfaces;

inline constexpr HRESULT kNoResource = platform::status(0x80040401);
inline constexpr HRESULT kNoHead = platform::status(0x80040407);
inline constexpr HRESULT kTimeOut = platform::status(0x80040481);
inline constexpr HRESULT kLoadTypeNotSupported = platform::status(0x80040486);
inline constexpr HRESULT kOpenFailed = platform::status(0x80040487);
inline constexpr HRESULT kNoSensorCallback = platform::status(0x80040489);
inline constexpr HRESULT kLoadRefused = platform::status(0x8004048A);
/// This and all above it are the spinstand driver's, and are told in its words.
inline constexpr HRESULT kDriverFailure = platform::status(0x80040580);
inline constexpr HRESULT kPartsNotBuilt = platform::status(0x80020009);

/// The result that stands for a status of the spinstand driver.
HRESULT resultOf(platform::Status driverStatus);
/// Empty for a result without a text of its own.
const char* textOf(HRESULT result);

/// Its description reads "Desc: 'Time out' File: '.\Element' Line: 57".
struct CSsErrorInfo : Error {
    using Line = std::source_location;
    CSsErrorInfo(HRESULT code, std::string_view text, std::string_view file, std::uint32_t line);
    /// With the text of the code.
    CSsErrorInfo(HRESULT code, std::string_view file, Line at = Line::current())
        : CSsErrorInfo(code, textOf(code), file, at.line()) {}
};

} // namespace spinstand::component
