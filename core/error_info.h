// The error record of the core: every failure inside it travels as a CTestErrorInfo, thrown by value and caught
// by reference. It also holds the texts of all statuses of the system.
#pragma once

#include "core/export.h"
#include "tkr7300_status.h"

#include <cstdint>

class TKR7300CORE_API CTestErrorInfo {
public:
    struct ErrMsgInfo {
        std::int32_t code;
        const char* text;
    };
    /// The table in the order of the search; its last entry is success.
    static const ErrMsgInfo errMsgInfo[89];

    /// Supplies the text of a code that the table lacks: writes at most 256 characters with the terminator and
    /// returns 0, or returns something else.
    using ExtErrMsgFunc = std::int32_t (*)(std::int32_t code, char* text);

    CTestErrorInfo() = default;
    /// Texts are cut to 255 characters; null stands for an empty one.
    CTestErrorInfo(std::int32_t code, const char* desc, const char* file, const char* func, std::int32_t line);
    /// Raises `base` again from another place.
    CTestErrorInfo(const CTestErrorInfo& base, const char* file, const char* func, std::int32_t line);

    std::int32_t qryCode() const { return code_; }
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
    std::int32_t code_ = 0;
    char desc_[256] = "";
    char file_[256] = "";
    char func_[256] = "";
    std::int32_t line_ = 0;
};

/// Whether an operation goes on after a status: success, a warning, or one of five conditions that a measurement
/// reports beside its results.
constexpr bool isTolerated(std::int32_t code) {
    return code >= 0 || code == tkr7300_ERROR_OVERFLOW || code == tkr7300_ERROR_UNDERFLOW ||
           code == tkr7300_ERROR_PLL_UNLOCK || code == tkr7300_ERROR_THERMAL_ASPERITY ||
           code == tkr7300_ERROR_INACCURATE_BER;
}
