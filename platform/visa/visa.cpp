// The exported calls. Each finds its object, which stays alive while the call runs, and lets it do the work;
// what goes wrong on the way becomes a status in one place.
#include "platform/visa/visa.h"

#include "platform/failure.h"
#include "platform/text.h"
#include "platform/visa/objects.h"
#include "platform/visa/status_text.h"

#include <array>
#include <cstdarg>
#include <cstdlib>
#include <cstring>

using namespace platform;
using namespace platform::visa;

namespace {

constexpr Border kBorder = {.noMemory = VI_ERROR_ALLOC, .unexpected = VI_ERROR_SYSTEM_ERROR};
constexpr std::size_t kQueryBuffer = 4096;
constexpr ViBusAddress kA16Size = 64; // bytes that each module has in A16 space

/// What was wrong with the bench when a resource manager last failed to open.
struct SetupFailure {
    std::mutex mutex;
    std::string text;
};
SetupFailure& setupFailure() {
    static auto& failure = *new SetupFailure;
    return failure;
}

/// Keeps the end, where the line and the fault stand, of a text that is too long for viStatusDesc.
void keepSetupFailure(std::string text) {
    if (text.size() > 255) text = "..." + text.substr(text.size() - 252);
    auto& failure = setupFailure();
    std::lock_guard lock(failure.mutex);
    failure.text = std::move(text);
}

template <typename T, typename Operation>
ViStatus call(ViObject handle, Operation operation) {
    return kBorder.statusOf([&] {
        auto object = find<T>(handle);
        return object ? operation(*object) : VI_ERROR_INV_OBJECT;
    });
}

template <typename Access>
ViStatus withMemory(ViSession session, ViUInt16 space, ViBusAddress offset, Access access) {
    return call<Session>(session, [&](Session& s) {
        if (space < VI_A16_SPACE || space > VI_A32_SPACE) return VI_ERROR_INV_SPACE;
        if (offset % 2 != 0 || (space == VI_A16_SPACE && offset >= kA16Size)) return VI_ERROR_INV_OFFSET;
        return access(s.device());
    });
}

template <typename Word>
ViStatus readWord(ViSession session, ViUInt16 space, ViBusAddress offset, Width width, Word* value) {
    if (!value) return VI_ERROR_USER_BUF;
    return withMemory(session, space, offset, [&](Device& device) {
        std::uint32_t word = 0;
        ViStatus status = device.in(space, offset, width, word);
        *value = static_cast<Word>(word);
        return status;
    });
}

ViStatus writeWord(ViSession session, ViUInt16 space, ViBusAddress offset, Width width, std::uint32_t value) {
    return withMemory(session, space, offset, [&](Device& device) { return device.out(space, offset, width, value); });
}

template <typename Operation>
ViStatus withHandlers(ViSession session, ViEventType type, Operation operation) {
    return call<Session>(
        session, [&](Session& s) { return type == VI_EVENT_VXI_SIGP ? operation(s.signals()) : VI_ERROR_INV_EVENT; });
}

/// The size of the buffer behind "%t" or "%4095t"; 0 for any other format.
std::size_t answerSize(const char* format) {
    if (*format++ != '%') return 0;
    char* end = nullptr;
    std::size_t length = *format >= '1' && *format <= '9' ? std::strtoul(format, &end, 10) : kQueryBuffer - 1;
    return std::strcmp(end ? end : format, "t") == 0 ? length + 1 : 0;
}

/// Reads to the end of the message; what the buffer has no room for is dropped.
ViStatus readMessage(Session& session, std::span<char> text) {
    const auto deadline = session.deadline();
    std::size_t length = 0;
    ViStatus status = VI_SUCCESS_MAX_CNT;
    while (status == VI_SUCCESS_MAX_CNT) {
        std::array<std::uint8_t, 512> part;
        std::size_t count = 0;
        status = session.device().read(part, deadline, count);
        std::size_t kept = std::min(count, text.size() - 1 - length);
        std::memcpy(text.data() + length, part.data(), kept);
        length += kept;
    }
    text[length] = '\0';
    return status < VI_SUCCESS ? status : VI_SUCCESS;
}

} // namespace

ViStatus viOpenDefaultRM(ViSession* manager) {
    if (!manager) return VI_ERROR_USER_BUF;
    *manager = VI_NULL;
    return kBorder.statusOf([&] {
        try {
            *manager = objects().add(std::make_shared<Manager>());
            return VI_SUCCESS;
        } catch (const std::runtime_error& error) {
            keepSetupFailure(error.what());
            return VI_ERROR_INV_SETUP;
        }
    });
}

ViStatus viOpen(ViSession manager, const char* name, ViUInt32 accessMode, ViUInt32 /*timeout*/, ViSession* session) {
    if (!name || !session) return VI_ERROR_USER_BUF;
    *session = VI_NULL;
    if (accessMode != VI_NULL) return VI_ERROR_INV_ACC_MODE;
    return call<Manager>(manager, [&](Manager& m) { return m.open(name, *session); });
}

ViStatus viClose(ViObject object) {
    return kBorder.statusOf([&] {
        auto closed = objects().remove(object);
        if (!closed) return VI_ERROR_INV_OBJECT;
        closed->close();
        return VI_SUCCESS;
    });
}

ViStatus viStatusDesc(ViObject /*object*/, ViStatus status, char text[256]) {
    if (!text) return VI_ERROR_USER_BUF;
    const char* known = statusText(status);
    copyText(text, 256, known ? known : statusText(VI_WARN_UNKNOWN_STATUS));
    auto& failure = setupFailure();
    std::lock_guard lock(failure.mutex);
    if (status == VI_ERROR_INV_SETUP && !failure.text.empty()) copyText(text, 256, failure.text);
    return known ? VI_SUCCESS : VI_WARN_UNKNOWN_STATUS;
}

ViStatus viFindRsrc(ViSession manager, const char* expression, ViFindList* list, ViUInt32* count,
                    char name[VI_FIND_BUFLEN]) {
    if (!expression || !name) return VI_ERROR_USER_BUF;
    return call<Manager>(manager, [&](Manager& m) {
        ViFindList found = VI_NULL;
        ViUInt32 matches = 0;
        if (ViStatus status = m.find(expression, found, matches); status < VI_SUCCESS) return status;
        ViStatus status = viFindNext(found, name);
        if (count) *count = matches;
        if (list)
            *list = found;
        else
            viClose(found);
        return status;
    });
}

ViStatus viFindNext(ViFindList list, char name[VI_FIND_BUFLEN]) {
    if (!name) return VI_ERROR_USER_BUF;
    return call<FindList>(list, [&](FindList& l) { return l.next(name); });
}

ViStatus viGetAttribute(ViObject object, ViAttr attribute, void* value) {
    if (!value) return VI_ERROR_USER_BUF;
    return call<Object>(object, [&](Object& o) { return o.attribute(attribute, value); });
}

ViStatus viSetAttribute(ViObject object, ViAttr attribute, ViAttrState value) {
    return call<Object>(object, [&](Object& o) { return o.setAttribute(attribute, value); });
}

ViStatus viClear(ViSession session) {
    return call<Session>(session, [](Session& s) { return s.device().clear(); });
}

// The operating system and the instruments buffer enough by themselves.
ViStatus viSetBuf(ViSession session, ViUInt16 mask, ViUInt32 /*size*/) {
    const bool isKnown = mask != 0 && (mask & ~(VI_READ_BUF | VI_WRITE_BUF)) == 0;
    return call<Session>(session, [&](Session&) { return isKnown ? VI_SUCCESS : VI_ERROR_INV_MASK; });
}

ViStatus viWrite(ViSession session, const ViUInt8* data, ViUInt32 count, ViUInt32* written) {
    if (written) *written = 0;
    if (!data && count > 0) return VI_ERROR_USER_BUF;
    return call<Session>(session, [&](Session& s) {
        std::size_t moved = 0;
        ViStatus status = s.device().write({data, count}, s.deadline(), moved);
        if (written) *written = static_cast<ViUInt32>(moved);
        return status;
    });
}

ViStatus viRead(ViSession session, ViUInt8* data, ViUInt32 count, ViUInt32* read) {
    if (read) *read = 0;
    if (!data && count > 0) return VI_ERROR_USER_BUF;
    return call<Session>(session, [&](Session& s) {
        std::size_t moved = 0;
        ViStatus status = s.device().read({data, count}, s.deadline(), moved);
        if (read) *read = static_cast<ViUInt32>(moved);
        return status;
    });
}

ViStatus viQueryf(ViSession session, const char* writeFormat, const char* readFormat, ...) {
    if (!writeFormat || !readFormat) return VI_ERROR_USER_BUF;
    std::va_list arguments;
    va_start(arguments, readFormat);
    char* answer = va_arg(arguments, char*);
    va_end(arguments);
    const std::size_t size = answerSize(readFormat);
    if (size == 0 || std::strchr(writeFormat, '%')) return VI_ERROR_INV_FMT;
    if (!answer) return VI_ERROR_USER_BUF;
    answer[0] = '\0';
    const auto* question = reinterpret_cast<const ViUInt8*>(writeFormat);
    ViStatus status = viWrite(session, question, static_cast<ViUInt32>(std::strlen(writeFormat)), nullptr);
    if (status < VI_SUCCESS) return status;
    return call<Session>(session, [&](Session& s) { return readMessage(s, {answer, size}); });
}

ViStatus viIn16(ViSession session, ViUInt16 space, ViBusAddress offset, ViUInt16* value) {
    return readWord(session, space, offset, Width::bits16, value);
}

ViStatus viOut16(ViSession session, ViUInt16 space, ViBusAddress offset, ViUInt16 value) {
    return writeWord(session, space, offset, Width::bits16, value);
}

ViStatus viIn32(ViSession session, ViUInt16 space, ViBusAddress offset, ViUInt32* value) {
    return readWord(session, space, offset, Width::bits32, value);
}

ViStatus viOut32(ViSession session, ViUInt16 space, ViBusAddress offset, ViUInt32 value) {
    return writeWord(session, space, offset, Width::bits32, value);
}

ViStatus viMoveIn32(ViSession session, ViUInt16 space, ViBusAddress offset, ViUInt32 count, ViUInt32* values) {
    if (!values && count > 0) return VI_ERROR_USER_BUF;
    return withMemory(session, space, offset, [&](Device& device) {
        return device.moveIn(space, offset, {values, count});
    });
}

ViStatus viMoveOut32(ViSession session, ViUInt16 space, ViBusAddress offset, ViUInt32 count, const ViUInt32* values) {
    if (!values && count > 0) return VI_ERROR_USER_BUF;
    return withMemory(session, space, offset, [&](Device& device) {
        return device.moveOut(space, offset, {values, count});
    });
}

ViStatus viInstallHandler(ViSession session, ViEventType type, ViHndlr handler, ViAddr userHandle) {
    if (!handler) return VI_ERROR_INV_HNDLR_REF;
    return withHandlers(session, type, [&](SignalQueue& queue) {
        return queue.install({session, handler, userHandle});
    });
}

ViStatus viUninstallHandler(ViSession session, ViEventType type, ViHndlr handler, ViAddr userHandle) {
    return withHandlers(session, type, [&](SignalQueue& queue) {
        return queue.uninstall({session, handler, userHandle});
    });
}

ViStatus viEnableEvent(ViSession session, ViEventType type, ViUInt16 mechanism, ViUInt32 /*context*/) {
    return withHandlers(session, type,
                        [&](SignalQueue& queue) { return mechanism == VI_HNDLR ? queue.enable() : VI_ERROR_INV_MECH; });
}

ViStatus viDisableEvent(ViSession session, ViEventType type, ViUInt16 mechanism) {
    return withHandlers(session, type, [&](SignalQueue& queue) {
        if (mechanism != VI_HNDLR) return VI_ERROR_INV_MECH;
        queue.disable();
        return VI_SUCCESS;
    });
}
