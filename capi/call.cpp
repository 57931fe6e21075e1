#include "capi/call.h"

#include "capi/session_table.h"
#include "core/errors/recovery.h"

namespace capi {

std::int32_t detail::enter(const Entry& entry, const void* work, void (*perform)(const void*, Parts)) noexcept {
    if (entry.guards.has(kPositionControl) && !positionControlOptionInstalled()) return tkr7300_ERROR_NO_OPTION;
    const auto app = findSession(entry.session);
    if (!app) return tkr7300_ERROR_INV_ID;
    try {
        const auto entered = entry.guards.has(kNoLock) ? std::unique_lock<SessionLock>() : app->enter();
        entry.guards.check(*app);
        perform(work, {*app});
        return 0;
    } catch (const SessionClosed&) {
        return tkr7300_ERROR_INV_ID;
    } catch (...) {
        const CTestErrorInfo error = caughtError();
        core::ignoreErrors([&] { app->recordError(error); });
        return error.qryCode();
    }
}

} // namespace capi
