// What the stand-ins for other makers' driver libraries have in common: sessions, errors, and settings that are
// checked, kept and given back. A library is one `Driver<Instrument>`. An Instrument is a table of settings, with what
// they are after a reset, and what it measures; it has a `resource`, kErrorTexts and kIdentity, and one that
// measures has `readings`, one that writes the disk kWrites.
#pragma once

#include "platform/clock.h"
#include "platform/code_table.h"
#include "platform/error_queue.h"
#include "platform/failure.h"
#include "platform/handle_table.h"
#include "platform/text.h"
#include "rig/standins/readings.h"

#include <algorithm>
#include <array>
#include <condition_variable>
#include <cstdint>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <tuple>
#include <type_traits>
#include <utility>
#include <vector>

namespace rig::standins {

using platform::Failure;
using platform::Status;
using platform::status;

// Codes that all drivers of the system share.
constexpr Status kNoMemory = status(0xBFFC0D11);
constexpr Status kSegmentInUse = status(0xBFFC0D12); // or not known at all
constexpr Status kOutOfRange = status(0xBFFC0D13);
constexpr Status kNoSession = status(0xBFFF000E);
constexpr Status kNoResourceName = status(0xBFFF0012);
constexpr Status kTimeOut = status(0xBFFF0015);
constexpr Status kSystemError = status(0xBFFF0000);

constexpr platform::Border kBorder = {.noMemory = kNoMemory, .unexpected = kSystemError};

using ErrorText = platform::StatusText;
constexpr std::array kCommonErrorTexts{
    ErrorText{0, "No error."},
    ErrorText{kNoMemory, "Out of memory."},
    ErrorText{kSegmentInUse, "Unknown segment or sequence, or a segment that a sequence uses."},
    ErrorText{kOutOfRange, "Parameter out of range."},
    ErrorText{kNoSession, "The session is not open."},
    ErrorText{kNoResourceName, "Invalid resource name."},
};

struct Identity {
    std::string_view hardwareRevision, firmwareRevision, serialNumber;
};

constexpr std::size_t kTextSize = 256;

/// Callers may leave out results that they don't want.
template <typename T, typename Value>
requires std::is_arithmetic_v<Value>
void put(T* result, Value value) {
    if (result) *result = static_cast<T>(value);
}
inline void put(char* result, std::string_view text) { platform::copyText(result, kTextSize, text); }

/// Callers have room for the whole list.
template <typename T>
void putList(std::int16_t* count, T* values, const std::vector<T>& list) {
    put(count, list.size());
    if (values) std::copy(list.begin(), list.end(), values);
}

template <typename T>
struct Limited {
    T value, minimum, maximum;
    bool accepts(T candidate) const { return minimum <= candidate && candidate <= maximum; } // no not-a-number
    const Limited& limits() const { return *this; }
};

/// One or more values that are set together, all or none.
template <typename... T>
class Setting {
public:
    Setting(Limited<T>... fields) : fields_(fields...) {}

    void set(T... values) {
        std::apply(
            [&](auto&... field) {
                if (!(field.accepts(values) && ...)) throw Failure{kOutOfRange};
                ((field.value = values), ...);
            },
            fields_);
    }
    void get(T*... values) const {
        std::apply([&](const auto&... field) { (put(values, field.value), ...); }, fields_);
    }
    // Of the first value.
    const auto& limits() const { return std::get<0>(fields_); }
    auto value() const { return limits().value; }

private:
    std::tuple<Limited<T>...> fields_;
};

template <typename Instrument>
class Driver {
public:
    explicit Driver(std::uint32_t firstSession) : sessions_(*new platform::HandleTable<Session>(firstSession)) {}

    Status init(const char* resource, std::uint32_t* session) {
        return kBorder.statusOf([&] {
            if (session) *session = 0;
            if (!session || !resource || !*resource) throw Failure{kNoResourceName};
            *session = sessions_.add(std::make_shared<Session>(resource));
        });
    }

    /// Ends the waits of other threads.
    Status close(std::uint32_t number) {
        const std::shared_ptr<Session> session = sessions_.remove(number);
        if (!session) return kNoSession;
        if constexpr (kMeasures) {
            std::lock_guard lock(session->mutex);
            session->instrument.readings.cancel();
            session->changed.notify_all();
        }
        return 0;
    }

    /// Runs `action(instrument)`, one call of a session at a time. It returns a warning or nothing, and fails by
    /// throwing a Failure.
    template <typename Action>
    Status call(std::uint32_t number, Action action) {
        return locked(number, [&](Session& session, auto&) {
            return recorded(session, [&] { return action(session.instrument); });
        });
    }

    /// The same when the instrument has taken its readings, or was aborted; other calls go on meanwhile.
    template <typename Action>
    Status afterReadings(std::uint32_t number, Action action, std::optional<std::chrono::milliseconds> patience = {}) {
        return locked(number, [&](Session& session, std::unique_lock<std::mutex>& lock) {
            return recorded(session, [&] {
                auto over = [&] { return !session.instrument.readings.awaitTrigger(); };
                if (!patience)
                    session.changed.wait(lock, over);
                else if (!platform::waitFor(session.changed, lock, *patience, over))
                    throw Failure{kTimeOut};
                session.instrument.readings.catchUp();
                return action(session.instrument);
            });
        });
    }

    Status reset(std::uint32_t number) {
        return call(number, [](Instrument& instrument) { instrument = Instrument(instrument.resource); });
    }

    // `setting` points to a member of the Instrument.
    template <typename Member, typename... T>
    Status set(std::uint32_t session, Member setting, T... values) {
        return call(session, [&](Instrument& instrument) { (instrument.*setting).set(values...); });
    }
    template <typename Member, typename... T>
    Status get(std::uint32_t session, Member setting, T*... values) {
        return call(session, [&](Instrument& instrument) { (instrument.*setting).get(values...); });
    }
    /// The limits of a setting's value, or of the first where they are several.
    template <typename Member, typename T>
    Status limits(std::uint32_t session, Member setting, T* minimum, T* maximum) {
        return call(session, [&](Instrument& instrument) {
            put(minimum, (instrument.*setting).limits().minimum);
            put(maximum, (instrument.*setting).limits().maximum);
        });
    }

    /// The call-back gets each error before the function that failed returns; null removes it.
    using ErrorCallback = void (*)(std::uint32_t session, Status error, void* userData);
    Status setErrorCallback(std::uint32_t number, ErrorCallback callback, void* userData) {
        return locked(number, [&](Session& session, auto&) {
            session.onError = {callback, userData};
            return 0;
        });
    }

    /// The oldest error that was not asked for yet.
    Status takeError(std::uint32_t number, std::int32_t* code, char* message) {
        return locked(number, [&](Session& session, auto&) {
            const Status error = session.errors.pop().value_or(0);
            put(code, error);
            put(message, errorText(error));
            return 0;
        });
    }

    static std::string_view errorText(Status error) {
        if (auto text = platform::lookUp(kCommonErrorTexts, error)) return *text;
        return platform::lookUp(Instrument::kErrorTexts, error).value_or("Unknown status.");
    }

private:
    static constexpr bool kMeasures = requires(Instrument instrument) { instrument.readings; };
    static constexpr bool kWrites = requires { requires Instrument::kWrites; };

    struct Session {
        explicit Session(const char* resource) : instrument(resource) {
            if constexpr (kMeasures)
                triggers.emplace(resource, kWrites ? TriggerInput::Role::writer : TriggerInput::Role::reader,
                                 [this](const Trigger& trigger) {
                                     std::lock_guard lock(mutex);
                                     instrument.readings.onTrigger(trigger);
                                     if (!instrument.readings.awaitTrigger()) changed.notify_all();
                                     return platform::Clock::duration{};
                                 });
        }
        std::mutex mutex; // guards instrument and onError
        Instrument instrument;
        std::pair<ErrorCallback, void*> onError;
        platform::ErrorQueue<Status> errors{kMostErrors, platform::QueueOrder::oldestFirst,
                                            platform::WhenFull::dropNew};
        std::condition_variable changed;
        std::optional<TriggerInput> triggers; // the last member: no trigger comes while the others go
    };
    static constexpr std::size_t kMostErrors = 30;

    template <typename Action>
    Status locked(std::uint32_t number, Action action) {
        std::shared_ptr<Session> session = sessions_.find(number);
        if (!session) return kNoSession;
        std::unique_lock lock(session->mutex);
        const Status result = action(*session, lock);
        session->changed.notify_all();
        const auto [callback, userData] = session->onError;
        lock.unlock();
        if (callback && result < 0) callback(number, result, userData);
        return result;
    }

    template <typename Action>
    static Status recorded(Session& session, Action action) {
        Status result = kBorder.statusOf(action);
        if (result < 0) session.errors.push(result);
        return result;
    }

    // Never destroyed: a program may close its session in a destructor of its own.
    platform::HandleTable<Session>& sessions_;
};

} // namespace rig::standins
