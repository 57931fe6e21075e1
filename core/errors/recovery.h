// The ways in which the core goes on after a failure. Cleaning up never hides the first error.
#pragma once

#include "core/errors/error_info.h"

#include <algorithm>
#include <cstdint>
#include <exception>
#include <initializer_list>

namespace core {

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

/// Runs a step whose failures with one of these codes do no harm.
template <typename Step>
void tolerating(std::initializer_list<std::int32_t> codes, Step&& step) {
    try {
        step();
    } catch (const CTestErrorInfo& error) {
        if (std::ranges::find(codes, error.qryCode()) == codes.end()) throw;
    }
}

/// Runs a step, and when that fails, tries `undo` before the step's error goes on.
template <typename Step, typename Undo>
void undoingOnFailure(Step&& step, Undo&& undo) {
    try {
        step();
    } catch (...) {
        ignoreErrors(undo);
        throw;
    }
}

} // namespace core
