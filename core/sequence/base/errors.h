// How the objects of test sequences raise errors, and how they go on cleaning up after one.
#pragma once

#include "core/errors/error_info.h"

#include <exception>

namespace core {

inline constexpr ErrorSource kTestSource{"..\\ctestseq"};

/// Runs a step that programs the modules; what fails below is raised again as an error of the test sequence.
template <typename Step>
void relabelErrors(Step&& step, ErrorSource::Line at = ErrorSource::Line::current()) {
    try {
        step();
    } catch (const CTestErrorInfo& error) {
        kTestSource.raiseAgain(error, "", at);
    }
}

/// For steps that must all be tried whatever becomes of the others. The first failure is the one that counts.
class FirstError {
public:
    template <typename Step>
    void attempt(Step&& step) noexcept {
        try {
            step();
        } catch (...) {
            if (!error_) error_ = std::current_exception();
        }
    }
    bool occurred() const { return error_ != nullptr; }
    void raise() const {
        if (error_) std::rethrow_exception(error_);
    }

private:
    std::exception_ptr error_;
};

/// For a step whose failure nobody could be told of: in a destructor, or while another error is on its way.
template <typename Step>
void ignoreErrors(Step&& step) noexcept {
    FirstError().attempt(step);
}

} // namespace core
