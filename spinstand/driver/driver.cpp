#include "spinstand/driver/driver.h"

#include "platform/settings.h"
#include "platform/text.h"
#include "spinstand/driver/check.h"

#include <string_view>
#include <utility>

namespace spinstand::driver {

namespace {

constexpr std::size_t kTextSize = 256; // of every text buffer of a caller

/// Functions that have always recorded another name than their own; readers of logs know them by it.
constexpr std::pair<std::string_view, const char*> kRecordedTexts[] = {
    {"tkr7840_TargetRPM_Q", "tkr7840_targetRPM_Q()"},
    {"tkr7840_spinstandStatus_Q", "tkr7840_spinstandStatsu_Q()"},
    {"tkr7840_stageAccelTime", "tkr7840_stageAccelTime"},
    {"tkr7840_stageAccelTime_Q", "tkr7840_stageAccelTime_Q"},
    {"tkr7840_settlingTime", "tkr7300_settlingTime()"},
    {"tkr7840_hgaCassetteForm", "tkr7840_cassetteForm()"},
    {"tkr7840_hgaCassetteForm_Q", "tkr7840_cassetteForm_Q()"},
    {"tkr7840_hgaCassetteOffset", "tkr7840_cassetteOffset()"},
    {"tkr7840_hgaCassetteOffset_Q", "tkr7840_cassetteOffset_Q()"},
};

std::string recordedText(std::string_view function) {
    for (const auto& [name, text] : kRecordedTexts)
        if (name == function) return text;
    return std::string(function) + "()";
}

} // namespace

Status CSsDriver::run(const char* function, const std::function<void()>& operation) {
    const std::uint32_t handle = cassette.driverSession;
    std::vector<DueCallback> due;
    Status status = 0;
    {
        std::lock_guard lock(inUse_);
        if (!controller_) return kInvalidId; // closed while this call waited
        ++depth_;
        status = kBorder.statusOf(operation);
        if (status != 0) reportSsError(status, function);
        if (--depth_ == 0) due.swap(dueCallbacks_);
    }
    for (const DueCallback& callback : due)
        callback.function(handle, callback.status, callback.userData);
    return status;
}

void CSsDriver::reportSsError(Status status, const char* function) {
    errorQueue_.push({status, recordedText(function)}, {kQueueOverflow, "QueueIn()"});
    if (callbackEnabled_ && errorCallback_ && status != kHandlerInstalled)
        dueCallbacks_.push_back({errorCallback_, status, errorUserData_});
}

void CSsDriver::close() {
    run("tkr7840_close", [this] {
        // A line that is already dead must not keep the session open.
        const Status failure = kBorder.statusOf([this] { control().close(stageHomed_); });
        kBorder.statusOf([this] { cassette.unloadCassettePlugin(); });
        controller_.reset();
        require(failure == 0, failure);
    });
}

void CSsDriver::reset(bool homing) {
    callbackEnabled_ = false;
    stageHomed_ = false;
    cassette.unloadCassettePlugin(); // no head moves until a reset has told where the stage is
    control().reset(homing);
    driveFace_ = 1; // only now that the disk stands: clients take its sense of rotation from the face
    stageHomed_ = homing;
    control().stageLock(true, kBothAxes);

    diskSizeLimitation_ = 1;
    head_ = {};
    lastTarget_ = RadiusSkew();
    currentTrack_ = -1;
    model.setDefaults();
    cassette.setDefaults();

    const DriveModel::DiskLimits limits = readDiskLimits();
    model.setSpareRadius((limits.innerLimit + limits.outerLimit) / 2);
    control().driveFace(driveFace_);
}

void CSsDriver::error_query(std::int32_t* status, char* message) {
    const CSsErrorInfo entry = errorQueue_.pop().value_or(CSsErrorInfo());
    *status = entry.status;
    platform::copyText(message, kTextSize, statusText(entry.status) + (";" + entry.text));
}

void CSsDriver::set_error_callback(tkr7840_ErrorCallback callback, void* userData) {
    if (callback != errorCallback_) {
        errorCallback_ = callback;
        errorUserData_ = userData;
    }
    callbackEnabled_ = true;
}

void CSsDriver::revision_query(char* driverRevision, char* firmwareRevision) {
    char libraryRevision[kTextSize] = "";
    char extraText[kTextSize] = "";
    idn_Q(libraryRevision, driverRevision, firmwareRevision, extraText);
}

void CSsDriver::idn_Q(char* libraryRevision, char* driverRevision, char* firmwareRevision, char* extraText) {
    control().idn_Q(libraryRevision, firmwareRevision, extraText);
    platform::copyText(driverRevision, kTextSize, platform::kDriverRevision);
}

void CSsDriver::RPM(double rpm) {
    double lowest = 0;
    double highest = 0;
    control().RPMRange_Q(&lowest, &highest);
    requireWithin(lowest, rpm, highest);
    control().RPM(rpm);
}

void CSsDriver::settlingTime(std::int32_t kind, double seconds) {
    requireWithin(0, seconds, 120);
    control().settlingTime(kind, seconds);
}

/// Asks the controller for the disk that is mounted and keeps its limits.
DriveModel::DiskLimits CSsDriver::readDiskLimits() {
    DriveModel::DiskLimits limits;
    double hubDiameter = 0;
    control().diskSize_Q(&limits.diskDiameter, &hubDiameter, &limits.innerLimit, &limits.outerLimit, &limits.skewMin,
                         &limits.skewMax);
    model.setDiskLimits(limits);
    return limits;
}

void CSsDriver::diskSize_Q(double* diskDiameter, double* innerLimit, double* outerLimit, double* smallestSkew,
                           double* largestSkew) {
    const DriveModel::DiskLimits limits = readDiskLimits();
    *diskDiameter = limits.diskDiameter;
    *innerLimit = limits.innerLimit;
    *outerLimit = limits.outerLimit;
    *smallestSkew = limits.skewMin * kDegreesPerRadian;
    *largestSkew = limits.skewMax * kDegreesPerRadian;
}

void CSsDriver::hcm_diskParam_Q(double* diskDiameter, double* hubDiameter) {
    double unused[4];
    control().diskSize_Q(diskDiameter, hubDiameter, &unused[0], &unused[1], &unused[2], &unused[3]);
}

} // namespace spinstand::driver
