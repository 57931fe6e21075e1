// The component's only way to the spinstand: one session of the spinstand driver. Its calls run one after the other,
// and each failing status is thrown as a CSsErrorInfo. The members are those calls that need more than their arguments.
#pragma once

#include "platform/range.h"
#include "spinstand/component/statuses.h"
#include "tkr7840.h"

#include <cstdint>
#include <mutex>
#include <string>
#include <vector>

namespace spinstand::component {

using platform::Range;
using platform::WholeRange;

struct Identification {
    std::string controllerLibrary, driver, firmware, extraText;
};

struct Outline {
    std::vector<double> x, y;
};

enum class Loader : std::int32_t { standard = 0, tilt = 1 };

class CVaq {
public:
    static constexpr std::size_t kTextSize = 256;
    static constexpr std::size_t kOutlinePoints = 256;

    /// Opens the session and puts the driver's settings back; nothing moves.
    explicit CVaq(const std::string& resource);
    ~CVaq();
    CVaq(const CVaq&) = delete;
    CVaq& operator=(const CVaq&) = delete;

    /// `call(tkr7840_diskClamp, true)`
    template <typename Function, typename... Arguments>
    void call(Function function, Arguments... arguments) {
        std::lock_guard lock(mutex_);
        if (const platform::Status status = function(session_, arguments...)) raise(status);
    }

    /// The one output of a query: `ask(tkr7840_diskClamp_Q)`.
    template <typename Value>
    Value ask(std::int32_t (*query)(std::uint32_t, Value*)) {
        Value value{};
        call(query, &value);
        return value;
    }

    /// The whole numbers within the range that a query gives.
    WholeRange wholeRange(std::int32_t (*query)(std::uint32_t, double*, double*));
    Identification identification();
    Range diskRadii();
    SsRadiusSkew position();
    SsDataArea dataArea();
    /// Leaves the spare tracks as they are.
    void dataArea(const SsDataArea& area);
    void headLoad(Loader loader, bool lowered);
    bool headLoad_Q(Loader loader);
    /// A spinstand that can't tell has none.
    bool hasTiltLoader();
    void cassetteDimension(double offsetX, double offsetY, const Outline& outline);
    Outline cassetteDimension_Q(double* offsetX, double* offsetY);
    void piezoCalibration(std::vector<double>& voltages, std::vector<double>& positions);

private:
    [[noreturn]] void raise(platform::Status status) const;

    // Guards the session. A member that makes two calls holds it over both; it is never held while the client is
    // called.
    std::recursive_mutex mutex_;
    std::uint32_t session_ = 0;
};

} // namespace spinstand::component
