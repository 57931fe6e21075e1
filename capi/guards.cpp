#include "capi/guards.h"

#include "capi/errors.h"
#include "capi/session.h"

namespace capi {
namespace {

struct Condition {
    const Guards& guard;
    bool (*holds)(CTkr7300App&);
    std::int32_t status;
    std::int32_t line; // by which logs of test programs know the error
    const char* description = "";
};

template <std::int16_t module>
bool present(CTkr7300App& app) {
    return app.isPresent(module);
}

template <auto query>
bool yes(CTkr7300App& app) {
    return answer(app.core(), query) != 0;
}

template <auto query>
bool zero(CTkr7300App& app) {
    return !yes<query>(app);
}

constexpr Condition kConditions[] = {
    {kOptionalAnalyser, present<instrument::kOptionalAnalyser>, tkr7300_ERROR_NOT_INIT, 10846},
    {kReadChannel, present<instrument::kReadChannel>, tkr7300_ERROR_NOT_INIT, 10834},
    {kOscilloscope, present<instrument::kOscilloscope>, tkr7300_ERROR_NOT_INIT, 10828},
    {kDualCounter, present<instrument::kDualCounter>, tkr7300_ERROR_NOT_INIT, 10840},
    {kDriveOff, zero<&Core::driveState_Q>, tkr7300_ERROR_INV_DRIVE_CONDITION, 10822},
    {kSenseCurrentMode, zero<&Core::senseStimulusMode_Q>, tkr7300_ERROR_INV_SETUP, 11327},
    {kDriveOn, yes<&Core::driveState_Q>, tkr7300_ERROR_INV_DRIVE_CONDITION, 10815},
    {kErrorThreshold, yes<&Core::errorThresholdSupportQ>, tkr7300_ERROR_NSUP_FUNC, __LINE__},
    {kOptimization, yes<&Core::bertOptimizeSupportQ>, tkr7300_ERROR_NSUP_FUNC, __LINE__},
    {kUdsState, [](CTkr7300App& app) { return app.udsStateQ() != 0; }, tkr7300_ERROR_INV_PARAMETER, 7753, "config"},
};

} // namespace

void Guards::check(CTkr7300App& app) const {
    for (const Condition& condition : kConditions)
        if (has(condition.guard) && !condition.holds(app))
            throw CTestErrorInfo(condition.status, condition.description, kAppSource.file, "", condition.line);
    for (std::int16_t number : patterns)
        if (number != pattern::kSelected && answer(app.core(), &Core::isOptDataPattern, number))
            throw CTestErrorInfo(tkr7300_ERROR_INV_PARAMETER, "Data Pattern", kAppSource.file, "", 10856);
}

} // namespace capi
