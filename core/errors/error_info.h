// The error record of the core: every failure inside it travels as a CTestErrorInfo, thrown by value and caught
// by reference. It also holds the texts of all statuses of the system.
#pragma once

#include "core/export.h"
#include "platform/code_table.h"
#include "platform/failure.h"
#include "tkr7300_status.h"

#include <cstdint>
#include <source_location>

namespace core {

class TKR7300CORE_API CTestErrorInfo : public platform::Failure {
public:
    using ErrMsgInfo = platform::StatusText;
    /// The table in the order of the search; its last entry is success.
    static const ErrMsgInfo errMsgInfo[89];

    /// Supplies the text of a code that the table lacks: writes at most 256 characters with the terminator and
    /// returns 0, or returns something else.
    using ExtErrMsgFunc = std::int32_t (*)(std::int32_t code, char* text);

    CTestErrorInfo() : Failure{0} {}
    /// Texts are cut to 255 characters; null stands for an empty one.
    CTestErrorInfo(std::int32_t code, const char* desc, const char* file, const char* func, std::int32_t line);
    /// Raises `base` again from another place.
    CTestErrorInfo(const CTestErrorInfo& base, const char* file, const char* func, std::int32_t line);

    std::int32_t qryCode() const { return status; }
    const char* qryDesc() const { return desc_; }
    const char* qryFile() const { return file_; }
    const char* qryFunc() const { return func_; }
    std::int32_t qryLine() const { return line_; }

    /// The code, and one text made of its message and everything else in the record.
    void qryTestErrorDesc(std::int32_t& code, char (&text)[256]) const;

    static void qryTestErrorMsg(std::int32_t code, char (&text)[256]);

    /// One function for the whole process; null removes it.
    static void setExtErrorMsgFunc(ExtErrMsgFunc function);

private:
    char desc_[256] = "";
    char file_[256] = "";
    char func_[256] = "";
    std::int32_t line_ = 0;
};

/// Raises errors under the source name by which users know them. Each part of the core has one as a constant:
///
///     constexpr ErrorSource kSource{"..\\ctestseq"};
///     kSource.require(low <= count && count <= high, "count");
struct ErrorSource {
    const char* file;

    using Line = std::source_location;
    [[noreturn]] void raise(std::int32_t code, const char* desc = "", const char* func = "",
                            Line at = Line::current()) const {
        throw CTestErrorInfo(code, desc, file, func, static_cast<std::int32_t>(at.line()));
    }
    /// The code and description of an error from below, as one of this source.
    [[noreturn]] void raiseAgain(const CTestErrorInfo& error, const char* func = "", Line at = Line::current()) const {
        throw CTestErrorInfo(error, file, func, static_cast<std::int32_t>(at.line()));
    }
    /// Refuses an invalid parameter.
    void require(bool valid, const char* desc = "", const char* func = "", Line at = Line::current()) const {
        if (!valid) raise(tkr7300_ERROR_INV_PARAMETER, desc, func, at);
    }
};

/// For the checks of parameters: not-a-number is within no range.
constexpr bool within(double value, double low, double high) { return low <= value && value <= high; }

/// What the core reports for an exception that is none of its own.
constexpr platform::Border kCoreBorder = {.noMemory = tkr7300_ERROR_MEM_ALLOC, .unexpected = tkr7300_ERROR_INTERNAL};

/// Whether an operation goes on after a status: success, a warning, or one of five conditions that a measurement
/// reports beside its results.
constexpr bool isTolerated(std::int32_t code) {
    return code >= 0 || code == tkr7300_ERROR_OVERFLOW || code == tkr7300_ERROR_UNDERFLOW ||
           code == tkr7300_ERROR_PLL_UNLOCK || code == tkr7300_ERROR_THERMAL_ASPERITY ||
           code == tkr7300_ERROR_INACCURATE_BER;
}

} // namespace core
