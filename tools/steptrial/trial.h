// All that the ramp load program does to the spinstand, without its windows. It works through the spinstand driver.
// A task ends at its first failure, which is reported to the operator. Lengths are in mm, speeds in mm/s.
#pragma once

#include "platform/range.h"
#include "tkr7840.h"
#include "tools/common/late_library.h"

#include <functional>
#include <optional>
#include <string>

namespace steptrial {

enum class Direction { up, right, down, left };
enum class Place { ramp, media, home };

/// From the ramp to the media load position.
constexpr bool isAllowedDistance(double distance) { return 0 <= distance && distance <= 100; }

class Trial {
public:
    using Report = std::function<void(std::int32_t status, const std::string& text)>;
    explicit Trial(Report report) : report_(std::move(report)) {}
    ~Trial() { closeDriver(); }

    void openDriver();
    void closeDriver();

    void setStepSize(double millimetres);
    void jogStep(Direction direction);
    void setHeadLoad(bool down);
    void setRampIn(bool in);
    /// Lifts the head first.
    void goTo(Place place);

    /// "Down", "Up" or "UNKNOWN".
    const char* getHeadFaceDir();
    /// The distance between the stored positions; 20 when they can't be read.
    double getLoadPositions();
    /// The ramp load position is where the stage stands, the media load position `distance` further in X.
    void storeLoadPositions(double distance);

    std::optional<platform::Range> getStageVelocityRange();
    /// Puts the head on the ramp and takes it from there to the media at `speed`; the other one takes it back. A test
    /// that fails lifts the head. The stage has its old speed afterwards.
    void loadTest(double speed);
    void unloadTest(double speed);

private:
    struct Driver : platform::Imports {
        K7300_IMPORT(tkr7840_init);
        K7300_IMPORT(tkr7840_close);
        K7300_IMPORT(tkr7840_error_message);
        K7300_IMPORT(tkr7840_spinstandType_Q);
        K7300_IMPORT(tkr7840_homePosition);
        K7300_IMPORT(tkr7840_headLoad);
        K7300_IMPORT(tkr7840_headFaceDir_Q);
        K7300_IMPORT(tkr7840_XCounter_Q);
        K7300_IMPORT(tkr7840_YCounter_Q);
        K7300_IMPORT(tkr7840_XYCounter);
        K7300_IMPORT(tkr7840_stageVelocity);
        K7300_IMPORT(tkr7840_stageVelocity_Q);
        K7300_IMPORT(tkr7840_stageVelocityRange_Q);
        K7300_IMPORT(tkr7840_rampLoadPosition);
        K7300_IMPORT(tkr7840_rampLoadPosition_Q);
        K7300_IMPORT(tkr7840_mediaLoadPosition);
        K7300_IMPORT(tkr7840_mediaLoadPosition_Q);
        K7300_IMPORT(tkr7840_storeRamploadData);
        K7300_IMPORT(tkr7840_moveHeadToRampLoadPosition);
        K7300_IMPORT(tkr7840_moveHeadToMediaLoadPosition);
        K7300_IMPORT(tkr7840_rampIn);
    };
    struct Counts {
        double x = 0;
        double y = 0;
    };

    /// Throws a Failure.
    template <typename Function, typename... Arguments>
    void call(Function Driver::*function, Arguments... arguments) {
        if (const auto status = driver_.call(function, handle_, arguments...)) throw platform::Failure{status};
    }
    /// False after a failure, which is reported.
    bool attempt(const std::function<void()>& task);
    bool reportError(std::int32_t status);
    Counts getCounters();
    void moveTo(Place place);
    void runTest(const std::function<void(double usualVelocity)>& steps);

    const Report report_;
    tools::LateLibrary<Driver> driver_{"tkr7840_32.dll"};
    std::uint32_t handle_ = 0;
    std::int16_t type_ = 0;
    double stepCounts_ = 10000;
};

} // namespace steptrial
