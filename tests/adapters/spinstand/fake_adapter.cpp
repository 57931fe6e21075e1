// An adapter library without a spinstand: each function only returns a status. Its init answers what the environment
// says, so that tests can have it refuse or fail.
#include "adapters/spinstand/functions.h"

#include <cstdint>
#include <cstdlib>

#ifdef INCOMPLETE
#define tkr7300ss_skewAngle_Q somethingElse
#endif

#define FUNCTION(number, name)                                                                                         \
    extern "C" std::int32_t tkr7300ss_##name() {                                                                       \
        const char* status = std::getenv(number == 1 ? "FAKE_ADAPTER_INIT" : "");                                      \
        return status ? static_cast<std::int32_t>(std::strtoul(status, nullptr, 16)) : 0;                              \
    }

#pragma GCC visibility push(default)
TKR7300SS_FUNCTIONS(FUNCTION)
#pragma GCC visibility pop
