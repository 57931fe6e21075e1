#include "capi/session_table.h"

#include "capi/errors.h"
#include "capi/session.h"
#include "platform/handle_table.h"

#include <atomic>
#include <cstdlib>

namespace capi {
namespace {

// Far from the small numbers of set-ups and sequences, so that one of those is not taken for a session. Never
// destroyed: a program may close its session in a destructor of its own.
constexpr std::uint32_t kFirstHandle = 0x73000001;
auto& sessions = *new platform::HandleTable<CTkr7300App>(kFirstHandle);

std::atomic<bool> optionInstalled = false;
std::atomic<std::uint32_t> openings = 0;

/// A program may end with sessions open. Their threads must then leave the drivers alone, which are being destroyed.
void quietenOpenSessions() {
    for (std::uint32_t count = openings.exchange(0); count > 0; --count)
        if (const auto app = sessions.find(kFirstHandle + count - 1)) app->quieten();
}

} // namespace

void openSession(std::int16_t count, const char* const* resources, std::int32_t* statuses, std::uint32_t* handle) {
    platform::requirePointers(tkr7300_ERROR_INV_PARAMETER, handle);
    *handle = 0;
    if (count > 0) platform::requirePointers(tkr7300_ERROR_INV_PARAMETER, resources, statuses);

    Core* core = nullptr;
    const std::int32_t status = tkr7300core_init(count, resources, statuses, &core);
    if (!core) kAppSource.raise(status);

    const auto app = CTkr7300App::open(std::shared_ptr<Core>(core), count);
    ++openings;
    *handle = sessions.add(app);
    std::atexit(quietenOpenSessions); // each time, to come before the drivers that this session has loaded
    optionInstalled = app->checkPositionControlOption();
}

// The handle stays valid while the user's release and close handlers run.
void closeSession(std::uint32_t handle, std::int32_t* statuses) {
    const auto app = findSession(handle);
    if (!app) kAppSource.raise(tkr7300_ERROR_INV_ID);
    app->endMeasurements();
    sessions.remove(handle);
    app->close(statuses);
}

std::shared_ptr<CTkr7300App> findSession(std::uint32_t handle) { return sessions.find(handle); }

bool positionControlOptionInstalled() { return optionInstalled; }

} // namespace capi
