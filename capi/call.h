// The one way into a session, and the few forms that an exported function takes. A call tests the option, finds the
// session, takes its lock, aborts a job in the background, tries its guards, refuses null pointers and does its work;
// whatever fails after the session was found is recorded there and becomes the status.
//
//     return call(session, &Core::hfPattern, period);
//     return call({session, kReadChannel | kDriveOn}, &Core::userDataBitRate, bitRate);
//
// The work is a member of one of the session's parts (see Parts), or a function whose first parameter is such a part.
#pragma once

#include "capi/errors.h"
#include "capi/guards.h"
#include "capi/session.h"

#include <algorithm>
#include <cstdint>
#include <functional>
#include <tuple>
#include <type_traits>

namespace capi {

struct Entry {
    Entry(std::uint32_t session, Guards guards = {}) : session(session), guards(guards) {}

    std::uint32_t session;
    Guards guards;
};

struct Parts {
    CTkr7300App& app;

    operator CTkr7300App&() const { return app; }
    operator Core&() const { return app.core(); }
    operator CErrorList&() const { return app.errors(); }
    operator DriveCheck&() const { return app.driveCheck(); }
    operator CTkr7300Meas&() const { return app.meas(); }
    operator JobRunner&() const { return app.meas().runner; }
    operator Settings&() const { return app.meas().settings; }
    operator CMeasPrimitiveSet&() const { return app.meas().primitives(); }
    operator OptionalPatterns&() const { return app.meas().primitives().patterns; }
};

namespace detail {

std::int32_t enter(const Entry&, const void* work, void (*perform)(const void* work, Parts)) noexcept;

template <typename Work, typename... Arguments>
decltype(auto) perform(Parts parts, const Work& work, Arguments... arguments) {
    return work(parts, arguments...);
}
template <typename Member, typename Part, typename... Arguments>
decltype(auto) perform(Parts parts, Member Part::*member, Arguments... arguments) {
    Part& part = parts;
    return (part.*member)(arguments...);
}

/// `pointers` are those of the caller's arguments that must not be null; others among them pass.
template <typename Work, typename... Pointers>
std::int32_t enterWith(const Entry& entry, const Work& work, Pointers... pointers) {
    const auto checked = [&](Parts parts) {
        platform::requirePointers(tkr7300_ERROR_INV_PARAMETER, pointers...);
        work(parts);
    };
    return enter(entry, &checked, [](const void* it, Parts parts) { (*static_cast<decltype(&checked)>(it))(parts); });
}

template <typename Source, typename Reader, typename... Arguments>
void read(Source& source, Reader reader, Arguments... arguments) {
    if constexpr (std::is_void_v<decltype((source.*reader)(arguments...))>)
        (source.*reader)(arguments...);
    else if (const std::int32_t status = (source.*reader)(arguments...); status < 0)
        kMeasSource.raise(status);
}

/// The fields of a record of settings, in their order.
template <std::size_t count, typename Record>
auto fieldsOf(const Record& record) {
    if constexpr (count == 1) {
        return std::tuple(record);
    } else if constexpr (count == 2) {
        const auto& [a, b] = record;
        return std::tuple(a, b);
    } else if constexpr (count == 3) {
        const auto& [a, b, c] = record;
        return std::tuple(a, b, c);
    } else if constexpr (count == 4) {
        const auto& [a, b, c, d] = record;
        return std::tuple(a, b, c, d);
    } else if constexpr (count == 5) {
        const auto& [a, b, c, d, e] = record;
        return std::tuple(a, b, c, d, e);
    } else {
        const auto& [a, b, c, d, e, f] = record;
        return std::tuple(a, b, c, d, e, f);
    }
}

} // namespace detail

/// What the work returns is dropped.
template <typename Work, typename... Arguments>
std::int32_t call(const Entry& entry, Work work, Arguments... arguments) {
    return detail::enterWith(
        entry, [&](Parts parts) { detail::perform(parts, work, arguments...); }, arguments...);
}

/// What the work returns goes to `result`.
template <typename Result, typename Work, typename... Arguments>
std::int32_t ask(const Entry& entry, Result* result, Work work, Arguments... arguments) {
    return detail::enterWith(
        entry, [&](Parts parts) { *result = detail::perform(parts, work, arguments...); }, result, arguments...);
}

/// The work fills its outputs and returns the status of a measurement, which becomes that of the call.
template <typename Work, typename... Arguments>
std::int32_t report(const Entry& entry, Work work, Arguments... arguments) {
    return call(
        entry,
        [work](CTkr7300App& app, Arguments... passed) {
            if (const std::int32_t status = detail::perform({app}, work, passed...)) kAppSource.raise(status);
        },
        arguments...);
}

/// The same, but a warning is dropped.
template <typename Work, typename... Arguments>
std::int32_t reportError(const Entry& entry, Work work, Arguments... arguments) {
    return report(
        entry,
        [work](CTkr7300App& app, Arguments... passed) { return std::min(detail::perform({app}, work, passed...), 0); },
        arguments...);
}

/// For `ask`: a switch that the core gives unsigned and the caller takes signed.
template <typename Query, typename... About>
auto flag(Query query, About... about) {
    return [=](Core& core) { return static_cast<std::int16_t>(answer(core, query, about...)); };
}

/// For an array that may be null when it is empty.
template <typename Element>
Element* arrayOf(std::int32_t count, Element* elements) {
    static Element untouched{};
    return elements || count > 0 ? elements : &untouched;
}

// Settings of the measurements. A field is a member of Settings, or `in` one of its blocks.

template <typename Block, typename Value, typename Holder>
auto in(Block Settings::*block, Value Holder::*field) {
    return [=](Settings& settings) -> Value& { return settings.*block.*field; };
}

/// Stores a value that its rule (settings/rules.h) has accepted.
template <typename Field, typename Rule>
std::int32_t store(const Entry& entry, Field field, const Rule& rule,
                   std::remove_reference_t<std::invoke_result_t<Field, Settings&>> value) {
    return call(entry, [&](CTkr7300MeasBase& meas) {
        rule(meas, value);
        std::invoke(field, meas.settings) = value;
    });
}

/// Gives it back, one output for each of its fields.
template <typename Field, typename... Outputs>
std::int32_t recall(const Entry& entry, Field field, Outputs*... outputs) {
    return detail::enterWith(
        entry,
        [&](Settings& settings) {
            std::tie(*outputs...) = detail::fieldsOf<sizeof...(Outputs)>(std::invoke(field, settings));
        },
        outputs...);
}

// Jobs. The arguments go to the job's constructor, behind the measurement object.

/// Builds the current job, and runs it as the execution mode says.
template <typename Job, typename... Arguments>
std::int32_t measure(const Entry& entry, Arguments... arguments) {
    return detail::enterWith(
        entry, [&](CTkr7300Meas& meas) { meas.run(meas.makeCurrent<Job>(arguments...)); }, arguments...);
}

/// Builds a set-up.
template <typename Job, typename... Arguments>
std::int32_t setup(const Entry& entry, std::int32_t* handle, Arguments... arguments) {
    return detail::enterWith(
        entry, [&](CTkr7300Meas& meas) { meas.setup<Job>(handle, arguments...); }, handle, arguments...);
}

/// Builds a temporary job and runs it to its end. Afterwards there are no results to read.
template <typename Job, typename... Arguments>
std::int32_t runOnce(const Entry& entry, Arguments... arguments) {
    return detail::enterWith(
        entry,
        [&](CTkr7300Meas& meas) {
            Job job(meas, arguments...);
            meas.runUnrecorded(job);
        },
        arguments...);
}

/// Calls a reader of the last executed job, which must be of this kind. A reader returns nothing, or the status of the
/// measurement after it has filled its outputs; then an error becomes the status of the call.
template <typename Reader, typename Job, typename... Arguments>
std::int32_t result(const Entry& entry, MeasJobType kind, Reader Job::*reader, Arguments... arguments) {
    const auto read = [&](Job& job) { detail::read(job, reader, arguments...); };
    return detail::enterWith(
        entry, [&](CTkr7300Meas& meas) { meas.readLastExecuted<Job>(kind, read); }, arguments...);
}

/// The same for a reader of one of the job's members.
template <typename Part, typename Job, typename Reader, typename... Arguments>
std::int32_t result(const Entry& entry, MeasJobType kind, const Part Job::*part, Reader Part::*reader,
                    Arguments... arguments) {
    const auto read = [&](Job& job) { detail::read(job.*part, reader, arguments...); };
    return detail::enterWith(
        entry, [&](CTkr7300Meas& meas) { meas.readLastExecuted<Job>(kind, read); }, arguments...);
}

/// Stands before a `result` whose outputs are 0 when there is nothing to read.
template <typename... Outputs>
void clear(Outputs*... outputs) {
    ((outputs ? void(*outputs = 0) : void()), ...);
}

} // namespace capi
