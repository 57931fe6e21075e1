// What the instrument module classes share. Each of them wraps the driver of its module, whose functions the core
// bound by name; a ModuleDriver holds the session and turns a driver call into one line:
//
//     void CFMatModule::setFMatFilterSelect(std::int16_t filter) { driver_.call(k7162.filtSel)(filter); }
//
// The call passes the session, does nothing while the module is absent, translates the driver's status by the
// class's own table and then the common one, and throws a CTestErrorInfo that names the function it stands in.
//
// The tables belong to the process, and another session may be writing one that this session has no module for. So
// entries are passed by reference, and read only when the module is present and of that family.
#pragma once

#include "core/drivers/resource.h"
#include "core/errors/driver_status.h"
#include "core/errors/error_info.h"
#include "core/module/trigger_lines.h"
#include "platform/code_table.h"

#include <cstdint>
#include <source_location>
#include <span>
#include <string>
#include <string_view>
#include <tuple>
#include <type_traits>
#include <utility>

namespace core {

/// The functions that every driver has under the same names; any function table converts to them.
struct BasicFunctions {
    template <typename Table>
    BasicFunctions(const Table& table) : BasicFunctions(table.init, table) {}
    /// For a driver that opens in a way of its own.
    template <typename Open, typename Table>
    BasicFunctions(Open open, const Table& table)
        : init(open), close(table.close), reset(table.reset), self_test(table.self_test),
          revision_query(table.revision_query) {}

    std::int32_t (*init)(const char* resource, std::uint16_t idQuery, std::uint16_t reset, std::uint32_t* session);
    std::int32_t (*close)(std::uint32_t session);
    std::int32_t (*reset)(std::uint32_t session);
    std::int32_t (*self_test)(std::uint32_t session, std::int16_t* result, char* message);
    std::int32_t (*revision_query)(std::uint32_t session, char* driverRevision, char* instrumentRevision);
};

template <const auto& table>
BasicFunctions basicFunctions() {
    return table;
}

/// What makes one module class different from the others: a constant in its source file.
struct ModuleDescription {
    struct Family {
        BasicFunctions (*functions)() = nullptr;
        std::span<const platform::CodeStatus> statuses;
        std::int32_t (*otherStatus)(std::int32_t) = nullptr; // for all others; without it convDrvStatus()
        std::string (*describe)(std::uint32_t session, std::int32_t status) = nullptr; // for the driver's own errors
    };
    /// What an error writes around "Class::function".
    struct TextForm {
        const char* before = "";
        const char* after = " ()";
        std::span<const std::string_view> functions = {};
    };
    struct FunctionText {
        std::string_view function;
        const char* text;
    };

    const char* file; // as errors name it
    ModuleIndex index;
    Family driver;
    // How errors name a function: in the form of the class, in one that lists it, or by a text of its own.
    TextForm textForm = {};
    std::span<const TextForm> otherTextForms = {};
    std::span<const FunctionText> functionTexts = {};
    // Modules of some revision letters may need an older driver.
    std::string_view olderRevisions = {};
    Family olderDriver = {};
};

/// Drivers number the two polarities the other way round.
constexpr std::int16_t driverPolarity(ModulePolarityType polarity) { return polarity == ModulePolarityType{0} ? 1 : 0; }
constexpr ModulePolarityType corePolarity(std::int16_t polarity) { return ModulePolarityType{polarity == 1 ? 0 : 1}; }

class TKR7300CORE_API ModuleDriver {
    /// What a query's last parameter points to.
    template <typename... Parameters>
    using Answer = std::remove_pointer_t<std::tuple_element_t<sizeof...(Parameters) - 1, std::tuple<Parameters...>>>;

public:
    /// What errors say beside their code: the function that the call stands in, and seldom a description. Give the
    /// description alone; the location comes by itself.
    struct Where {
        Where(const char* description = "", std::source_location location = std::source_location::current())
            : description(description), location(location) {}
        const char* description;
        std::source_location location;
    };

    explicit ModuleDriver(const ModuleDescription& module) : module_(&module) {}

    bool present() const { return session_ != 0; }
    std::uint32_t session() const { return session_; }
    char revision() const { return revision_; }

    /// Opens the driver, whose revision must begin with the first `count` characters of `revision`. The session
    /// stays open when a later step fails.
    void init(RsrcType& record, int count, const char* revision, Where where = {});
    void reset(RsrcType& record, Where where = {}) {
        resetThen(
            record, [] {}, where);
    }
    /// `work` is done whatever the driver answered, and an error of its own comes first.
    template <typename Work>
    void resetThen(RsrcType& record, Work work, Where where = {}) {
        if (!present()) return;
        record.status = basics().reset(session_);
        work();
        finish(record, record.status, where);
    }
    /// The module counts as absent afterwards, also when the driver reports a failure.
    void close(RsrcType& record, Where where = {});
    void selfTest(RsrcType& record, Where where = {});
    /// Two texts of at most 256 characters.
    void revisions(char* driver, char* instrument, Where where = {}) const;

    /// Reads hardware revision, firmware revision and serial number of the instrument into its record.
    using Identify = std::int32_t (*)(std::uint32_t session, char* hardwareRevision, char* driverRevision,
                                      char* firmwareRevision, char* serialNumber);
    void identify(RsrcType& record, const Identify& function, Where where = {});

    /// `call(function)(arguments...)` gives the status; 0 on an absent module.
    template <typename Function>
    [[nodiscard]] auto call(const Function& function, Where where = {}) const {
        return [=, this, tried = tryCall(function)](auto... arguments) { return check(tried(arguments...), where); };
    }

    /// As call(), but the status is the driver's own and nothing is thrown.
    template <typename Function>
    [[nodiscard]] auto tryCall(const Function& function) const {
        return [this, bound = ifPresent(function)](auto... arguments) {
            return bound ? bound(session_, arguments...) : 0;
        };
    }

    /// `query(function)(arguments...)` gives what the driver answers through its last parameter; on an absent
    /// module it gives `absent`.
    template <typename... Parameters>
    [[nodiscard]] auto query(std::int32_t (*const& function)(std::uint32_t, Parameters...),
                             Answer<Parameters...> absent = {}, Where where = {}) const {
        return [absent, called = call(function, where)](auto... arguments) {
            Answer<Parameters...> answer = absent;
            called(arguments..., &answer);
            return answer;
        };
    }

    /// As query() where a failure does no harm; the answer is `absent` then, too.
    template <typename... Parameters>
    [[nodiscard]] auto tryQuery(std::int32_t (*const& function)(std::uint32_t, Parameters...),
                                Answer<Parameters...> absent = {}) const {
        return [absent, tried = tryCall(function)](auto... arguments) {
            Answer<Parameters...> answer = absent;
            return tried(arguments..., &answer) >= 0 ? answer : absent;
        };
    }

    /// Both ends of a range: `std::tie(min, max) = queryRange(function, {0.08, 0.8});`
    template <typename T>
    [[nodiscard]] std::pair<T, T> queryRange(std::int32_t (*const& function)(std::uint32_t, T*, T*),
                                             std::pair<std::type_identity_t<T>, std::type_identity_t<T>> absent,
                                             Where where = {}) const {
        call(function, where)(&absent.first, &absent.second);
        return absent;
    }

    /// `fetch(function)(arguments...)` reads results and gives the status; an absent module has none and throws.
    /// A failure sends `deviceClear`, if there is one, before it is looked at.
    using Command = std::int32_t (*)(std::uint32_t session);
    template <typename Function>
    [[nodiscard]] auto fetch(const Function& function, const Command& deviceClear = nullptr, Where where = {}) const {
        return [this, where, tried = tryCall(function), clear = tryCall(deviceClear)](auto... arguments) {
            if (!present()) raise(tkr7300_ERROR_DATA_CORRUPT, where);
            std::int32_t status = tried(arguments...);
            if (status != 0) clear();
            return check(status, where);
        };
    }

    /// Fetches one status for each measurement point and makes them statuses of the core.
    using Statuses = std::int32_t (*)(std::uint32_t session, std::int16_t* points, std::int32_t* statuses);
    std::int32_t fetchStatuses(const Statuses& function, std::int32_t* statuses, const Command& deviceClear = nullptr,
                               Where where = {}) const;

    // For modules with two driver families: `call(choose(older.function, newer.function))(arguments...)`. What a
    // family lacks is `nothing` to do, or `unsupported` and throws.
    enum class Lacks { nothing, unsupported };
    bool isOlder() const { return module_->olderRevisions.find(revision_) != std::string_view::npos; }
    template <typename Function>
    Function choose(const Function& older, const Function& newer) const {
        return ifPresent(isOlder() ? older : newer);
    }
    template <typename Function>
    Function choose(Lacks lacks, const Function& newer, Where where = {}) const {
        return isOlder() ? lacking<Function>(lacks, where) : ifPresent(newer);
    }
    template <typename Function>
    Function choose(const Function& older, Lacks lacks, Where where = {}) const {
        return isOlder() ? ifPresent(older) : lacking<Function>(lacks, where);
    }

    /// The driver's code of a trigger line; throws unless the line reaches the port.
    std::int16_t trigPort(ModuleTrigLineType line, TrigPort port, Where where = {}) const;

    /// Throws unless a value is one that the module knows; an absent module takes any.
    void require(bool valid, Where where = {}) const {
        if (present() && !valid) raise(tkr7300_ERROR_INV_PARAMETER, where);
    }

    /// For enumerations that the driver numbers as the core does, from 0 to `last`; throws for any other value.
    template <typename Enumeration>
    std::int16_t code(Enumeration value, std::int16_t last, Where where = {}) const {
        require(Enumeration{0} <= value && value <= Enumeration{last}, where);
        return static_cast<std::int16_t>(value);
    }

    /// The driver's status as one of the core. A second conversion changes nothing.
    std::int32_t convStatus(std::int32_t status) const;
    /// The same for the statuses of measurement points, in place.
    void convStatuses(std::int32_t* statuses, int count) const;
    /// Converts a status and throws it unless the operation can go on.
    std::int32_t check(std::int32_t status, Where where = {}) const;
    /// As check(), and the record keeps the status.
    void finish(RsrcType& record, std::int32_t status, Where where = {}) const;
    [[noreturn]] void raise(std::int32_t code, Where where = {}) const;

private:
    const ModuleDescription::Family& family() const { return isOlder() ? module_->olderDriver : module_->driver; }
    BasicFunctions basics() const { return family().functions(); }

    template <typename Function>
    std::decay_t<Function> ifPresent(const Function& function) const {
        return present() ? function : nullptr;
    }
    template <typename Function>
    Function lacking(Lacks lacks, Where where) const {
        if (present() && lacks == Lacks::unsupported) raise(tkr7300_ERROR_NSUP_FUNC, where);
        return nullptr;
    }

    const ModuleDescription* module_;
    std::uint32_t session_ = 0; // 0: the module is absent
    char revision_ = 'A';       // a module that was never opened counts as an older one
};

} // namespace core
