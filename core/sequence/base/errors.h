// How the objects of test sequences raise errors.
#pragma once

#include "core/errors/error_info.h"
#include "core/errors/recovery.h"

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

} // namespace core
