#include "crateflash.h"

#include "platform/failure.h"
#include "platform/text.h"
#include "platform/visa/visa.h"
#include "tools/crateflash/program.h"
#include "tools/crateflash/resource_list.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <mutex>

using crateflash::CVxiRsrcList;
using platform::Failure;

namespace {

constexpr platform::Border kBorder = {.noMemory = VI_ERROR_ALLOC, .unexpected = VI_ERROR_SYSTEM_ERROR};
constexpr platform::Border kExecBorder = {.noMemory = ENOMEM, .unexpected = EINVAL};

using Slot = std::optional<CVxiRsrcList>;
std::mutex mutex;            // guards the slots and their lists
std::array<Slot, 256> slots; // a session is its slot's number plus 1

/// Runs the body on the session's slot; the pointers are the arguments that must not be null.
template <typename Body, typename... Pointers>
platform::Status call(std::uint32_t session, Body body, Pointers... pointers) {
    return kBorder.statusOf([&] {
        std::lock_guard lock(mutex);
        if (session == 0 || session > slots.size() || !slots[session - 1]) throw Failure{VI_ERROR_INV_OBJECT};
        platform::requirePointers(VI_ERROR_INV_PARAMETER, pointers...);
        body(slots[session - 1]);
    });
}

platform::Status find(std::uint32_t session, std::optional<std::int32_t> manufacturer,
                      std::optional<std::int32_t> model, std::int32_t* index) {
    const auto search = [&](Slot& list) { *index = list->find(manufacturer, model, *index); };
    return call(session, search, index);
}

} // namespace

int32_t crateflash_init(uint32_t* session) {
    return kBorder.statusOf([&] {
        platform::requirePointers(VI_ERROR_INV_PARAMETER, session);
        *session = 0;
        const CVxiRsrcList list;
        std::lock_guard lock(mutex);
        const auto slot = std::ranges::find(slots, false, &Slot::has_value);
        if (slot == slots.end()) throw Failure{VI_ERROR_ALLOC};
        *slot = list;
        *session = static_cast<std::uint32_t>(slot - slots.begin() + 1);
    });
}

int32_t crateflash_close(uint32_t session) {
    return call(session, [](Slot& list) { list.reset(); });
}

int32_t crateflash_checkRsrc(uint32_t session, int32_t* count) {
    const auto scan = [&](Slot& list) { *count = list->scan(); };
    return call(session, scan, count);
}

int32_t crateflash_findManf(uint32_t session, int32_t manufacturer, int32_t* index) {
    return find(session, manufacturer, std::nullopt, index);
}

int32_t crateflash_findModel(uint32_t session, int32_t model, int32_t* index) {
    return find(session, std::nullopt, model, index);
}

int32_t crateflash_findManfModel(uint32_t session, int32_t manufacturer, int32_t model, int32_t* index) {
    return find(session, manufacturer, model, index);
}

int32_t crateflash_getAddr(uint32_t session, int32_t index, char* resource) {
    const auto copy = [&](Slot& list) {
        const VxiRsrcRecord* found = list->at(index);
        platform::copyText(resource, sizeof found->resource, found ? found->resource : "");
    };
    return call(session, copy, resource);
}

int32_t crateflash_getRsrc(uint32_t session, int32_t index, VxiRsrcRecord* record) {
    const auto copy = [&](Slot& list) {
        if (const VxiRsrcRecord* found = list->at(index)) *record = *found;
    };
    return call(session, copy, record);
}

int32_t crateflash_exec(const char* program, const char* arguments) {
    return kExecBorder.statusOf([&] {
        platform::requirePointers(EINVAL, program);
        return crateflash::runProgram(program, arguments ? arguments : "");
    });
}
