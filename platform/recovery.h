// The ways to go on after a failure, for all libraries. Cleaning up never hides the first error.
#pragma once

#include <exception>

namespace platform {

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

/// Runs a step, and once more when it fails. The first error goes on also when the second try succeeds.
template <typename Step>
void tryTwice(Step&& step) {
    undoingOnFailure(step, step);
}

/// Runs a step, then `after` on every path.
template <typename Step, typename After>
void followedBy(Step&& step, After&& after) {
    undoingOnFailure(step, after);
    after();
}

} // namespace platform
