#include "tests/capi/scripted_core.h"

// A program's own definition comes before that of a library.
int32_t tkr7300core_init(int16_t, const char* const*, int32_t*, core::ITkr7300Core** system) {
    *system = test::ScriptedSession::makeCore();
    return 0;
}
