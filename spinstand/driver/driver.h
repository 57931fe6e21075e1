// One session of the spinstand driver. It has a controller library move the stage and a cassette plug-in plan every
// head move, and keeps the errors that nobody has read yet. The functions of tkr7840.h are calls of its members and of
// its parts: the drive model, the cassette and the controller.
#pragma once

#include "platform/error_queue.h"
#include "spinstand/driver/cassette_host.h"
#include "spinstand/driver/controller_binding.h"
#include "spinstand/driver/drive_model.h"
#include "spinstand/statuses.h"

#include "tkr7840.h"

#include <functional>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

namespace spinstand::driver {

inline constexpr platform::Border kBorder = {.noMemory = kOutOfMemory, .unexpected = kInvalidAnswer};

class CSsDriver {
public:
    CSsDriver(const std::string& resource, bool reset) : controller_(std::in_place, resource, reset) {}

    /// The number by which callers, plug-ins and call-backs know the session.
    void setHandle(std::uint32_t handle) { cassette.driverSession = handle; }

    /// Runs one exported function on the session and records its failure under the function's name. Calls of several
    /// threads come one after the other; a cassette plug-in calls back on the thread that called it. The user's
    /// call-back runs when the outermost function has ended, so it may call anything, tkr7840_close included.
    Status run(const char* function, const std::function<void()>& operation);

    /// Stops head and spindle, locks the stage and frees the line. The session is of no use afterwards, also when
    /// a step failed; only the user's call-back hears of that.
    void close();

    // The parts that functions of the interface reach directly, from inside run().
    CControl& control() const { return controller_->control(); }
    /// The controller for what moves the stage in another way than a seek: from here on only a measurement tells
    /// where the head is.
    CControl& movingControl() {
        lastTarget_.reset();
        return control();
    }
    DriveModel model;
    CassetteHost cassette;

    void reset(bool homing);
    void error_query(std::int32_t* status, char* message);
    void set_error_callback(tkr7840_ErrorCallback callback, void* userData);
    void revision_query(char* driverRevision, char* firmwareRevision);
    void idn_Q(char* libraryRevision, char* driverRevision, char* firmwareRevision, char* extraText);
    void RPM(double rpm);
    void settlingTime(std::int32_t kind, double seconds);
    void diskSize_Q(double* diskDiameter, double* innerLimit, double* outerLimit, double* smallestSkew,
                    double* largestSkew);

    // Stage moves in counts. Each ends with the lock of the axes that moved.
    void XCounter(double x);
    void XCounter_Q(double* x);
    void YCounter(double y);
    void YCounter_Q(double* y);
    void XYCounter(double x, double y);
    void jogX(double step);
    void jogY(double step);

    // Head position and seeks; metres and degrees.
    void XPosition(double x);
    void XPosition_Q(double* x);
    void YPosition(double y);
    void YPosition_Q(double* y);
    void XYPosition(double x, double y);
    void homePosition();
    void seekRadius(double radius);
    void seekRadius_Q(double* radius);
    void seekSkewAngle(double skew);
    void seekSkewAngle_Q(double* skew);
    void seekPosition(double radius, double skew, std::int16_t lock);
    void seekPosition_Q(double* radius, double* skew);
    void seekTrack(std::int32_t track);
    void seekTrack_Q(std::int32_t* track);
    void diskSizeLimitation(std::int16_t on) { diskSizeLimitation_ = on; }
    void diskSizeLimitation_Q(std::int16_t* on) { *on = diskSizeLimitation_; }
    void driveFace(std::int16_t face);
    void driveFace_Q(std::int16_t* face) { *face = driveFace_; }

    // Spindle centre, in counts.
    void cal(double x1, double y1, double x2, double y2, double x3, double y3);
    void calData(double x, double y);
    void calData_Q(double* x, double* y);

    // For cassette plug-ins.
    void hcm_diskParam_Q(double* diskDiameter, double* hubDiameter);
    void hcm_moveHead(double x, double y, std::int32_t mode);

private:
    /// A head position as radius and skew; the skew in radians.
    struct RadiusSkew {
        double radius = 0;
        double skew = 0;
    };

    struct CSsErrorInfo {
        Status status = 0;
        std::string text; // which function failed
    };
    static constexpr std::size_t kMostErrors = 127;

    /// A call of the user's function that is due.
    struct DueCallback {
        tkr7840_ErrorCallback function;
        Status status;
        void* userData;
    };

    void reportSsError(Status status, const char* function);
    DriveModel::DiskLimits readDiskLimits();

    void measureHead();
    Point headPosition() const;
    Point cassetteOffsets() const;
    RadiusSkew reportedPosition();
    void moveHeadTo(double radius, double skew);
    void moveToRadius(double radius);
    void moveToSkew(double skew);
    void moveToTrack(std::int32_t track);

    std::recursive_mutex inUse_; // held by every call on the session; guards all other members
    int depth_ = 0;              // of calls within one another
    std::vector<DueCallback> dueCallbacks_;
    platform::ErrorQueue<CSsErrorInfo> errorQueue_{kMostErrors, platform::QueueOrder::oldestFirst,
                                                   platform::WhenFull::noteAtEnd};
    tkr7840_ErrorCallback errorCallback_ = nullptr;
    void* errorUserData_ = nullptr;
    bool callbackEnabled_ = false;

    std::optional<ControllerBinding> controller_; // empty once the session is closed
    bool stageHomed_ = false;                     // by the last reset, so the way home is known
    std::int16_t driveFace_ = 1;

    std::int16_t diskSizeLimitation_ = 1;
    Point head_;                                          // as last measured
    std::optional<RadiusSkew> lastTarget_ = RadiusSkew(); // of the last head move; empty when the stage has left it
    std::int32_t currentTrack_ = -1;
};

} // namespace spinstand::driver
