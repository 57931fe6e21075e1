#include "core/spinstand/component/component_drive.h"

#include "core/errors/recovery.h"
#include "core/spinstand/component/drive_manager.h"
#include "core/system/system_module.h"
#include "interfaces/cassette.h"
#include "interfaces/loading.h"
#include "interfaces/positioning.h"
#include "interfaces/sensors.h"
#include "interfaces/spindle.h"
#include "platform/text.h"

#include <algorithm>
#include <limits>
#include <numbers>
#include <string>
#include <vector>

namespace core {

using namespace interfaces;

namespace {

constexpr char kNotOnThisRoute[] = "not supported on VSP";
constexpr std::size_t kCassetteNameSize = 65;

bool isOutlineSize(std::ptrdiff_t points) { return within(points, 2, kMaxOutlinePoints); }

template <typename Query>
void readLevel(const DriverCalls& driver, Query query, std::int32_t line, std::int32_t* level) {
    SsTtlLevel read = SSTTL_LOW;
    driver.call(query, line, &read);
    if (driver) *level = read == SSTTL_HIGH;
}

} // namespace

DriverCalls CVspv2Drv::driver() const {
    return {driveManager_ ? driveManager_->getSpinstand() : Ref<ISpinstand>(), kSource};
}

void CVspv2Drv::refuse(std::int32_t status, const char* description) const {
    if (driver()) kSource.raise(status, description);
}

void CVspv2Drv::checkOnDisk(HRESULT result) const {
    if (result == kWrongState) kSource.raise(tkr7300_ERROR_INV_DRIVE_CONDITION);
    driver().check(result);
}

Range CVspv2Drv::radiusLimits() const {
    Range radii;
    driver().call(&ISpinstand::GetDiskSize, &radii.min, &radii.max);
    if (!diskSizeRestriction_Q()) radii.max = std::numeric_limits<double>::max();
    return radii;
}

WholeRange CVspv2Drv::tracks() const { return {0, driver().ask(&ISpinstand::GetDataArea).MaxTrack}; }

// The head

std::int16_t CVspv2Drv::trackMode_Q() const { return !positionedByTrack_; }

void CVspv2Drv::track(std::int32_t number) {
    if (!driver()) return;
    checkOnDisk(driver().attempt(&ISpinstand::SeekTrack, number));
    positionedByTrack_ = true;
    driveManager_->updateHeadPosition();
}

std::int32_t CVspv2Drv::track_Q() const {
    std::int32_t number = 0;
    SsRadiusSkew position{};
    driver().call(&ISpinstand::GetPosition, &number, &position);
    return number;
}

void CVspv2Drv::headPosition(double radius, double skew, std::uint16_t, std::uint16_t) {
    if (!driver()) return;
    kSource.require(radiusLimits().holds(radius) && kSkews.holds(skew));
    const SsRadiusSkew position = {radius, skew};
    checkOnDisk(driver().attempt(&IPosition::SeekPosition, &position));
    positionedByTrack_ = false;
    driveManager_->updateHeadPosition();
}

void CVspv2Drv::headPosition_Q(double* radius, double* skew) const {
    if (!driver()) return;
    std::int32_t number = 0;
    SsRadiusSkew position{};
    driver().call(&ISpinstand::GetPosition, &number, &position);
    put(position, radius, skew);
}

void CVspv2Drv::track2RadiusSkew(std::int32_t number, double* radius, double* skew) const {
    if (!driver()) return;
    kSource.require(tracks().holds(number));
    SsRadiusSkew position{};
    driver().call(&ISpinstand::Track2RadiusSkew, number, &position);
    put(position, radius, skew);
}

void CVspv2Drv::diskSizeRestriction(std::uint16_t on) {
    driver().call(&IDiskSizeRestriction::SetDiskSizeRestriction, on);
}

std::uint16_t CVspv2Drv::diskSizeRestriction_Q() const {
    return driver().askIfOffered(&IDiskSizeRestriction::GetDiskSizeRestriction).value_or(true);
}

void CVspv2Drv::headPositionVelocity(double velocity) {
    if (!driver()) return;
    Range range;
    headPositionVelocityRange_Q(&range.min, &range.max);
    kSource.require(range.holds(velocity));
    driver().call(&IStageSpeed::SetStageSpeed, velocity);
}

double CVspv2Drv::headPositionVelocity_Q() const { return driver().ask(&IStageSpeed::GetStageSpeed); }

void CVspv2Drv::headPositionVelocityRange_Q(double* min, double* max) {
    *min = 0.0004;
    *max = 0.4;
    driver().call(&IStageSpeed::GetStageSpeedRange, min, max);
}

void CVspv2Drv::trackOffsetUserSettlingTime(double time) {
    if (!driver()) return;
    kSource.require(within(time, 0, 1));
    driveManager_->system().setPiezContData(time);
}

double CVspv2Drv::trackOffsetUserSettlingTime_Q() const {
    return driver() ? driveManager_->system().qryPiezContData() : 0;
}

// The spindle

void CVspv2Drv::spindleSpeed(std::int32_t rpm) {
    if (driver()) {
        WholeRange range;
        spindleSpeedRange_Q(&range.min, &range.max);
        kSource.require(range.holds(rpm));
    }
    CSysModule& system = driveManager_->system();
    const auto change = [&] {
        driver().call(&ISpinstand::SetSpindleRpm, rpm);
        system.updateSpindleSpeedInfo(rpm);
    };
    undoingOnFailure(change, [&] { keepSpeedOrSwitchOff(); });
}

std::int32_t CVspv2Drv::spindleSpeed_Q() const {
    return driver() ? driver().ask(&ISpinstand::GetSpindleRpm) : driveManager_->system().qryRpm();
}

void CVspv2Drv::spindleSpeedRange_Q(std::int32_t* min, std::int32_t* max) const {
    *min = 2400;
    *max = 15000;
    driver().call(&ISpinstand::GetSpindleSpeedRange, min, max);
}

void CVspv2Drv::spindleAcceleration(std::int32_t acceleration) {
    if (!driver()) return;
    WholeRange range;
    spindleAccelerationRange_Q(&range.min, &range.max);
    kSource.require(range.holds(acceleration));
    driver().call(&ISpindleAccel::SetSpindleAccel, acceleration);
}

std::int32_t CVspv2Drv::spindleAcceleration_Q() const { return driver().ask(&ISpindleAccel::GetSpindleAccel); }

void CVspv2Drv::spindleAccelerationRange_Q(std::int32_t* min, std::int32_t* max) const {
    *min = 500;
    *max = 10000;
    driver().call(&ISpindleAccel::GetSpindleAccelRange, min, max);
}

double CVspv2Drv::calculateTimeToLength_Q(double time) const {
    constexpr double kRadiansPerSecondAtOneRpm = 2 * std::numbers::pi / 60;
    std::int32_t number = 0, rpm = 0;
    SsRadiusSkew position{};
    checkOnDisk(driver().attempt(&ISpinstand::GetPosition, &number, &position));
    checkOnDisk(driver().attempt(&ISpinstand::GetSpindleRpm, &rpm));
    return rpm * position.Radius * time * kRadiansPerSecondAtOneRpm;
}

/// A component tells whether it is closed, the drive whether it is open.
std::uint16_t CVspv2Drv::spindleShroud_Q() const {
    return driver() && !driver().ask(&ISpindleShroud::GetSpindleShroud);
}

double CVspv2Drv::indexDelay_Q() const { return driver().askIfOffered(&IDatExt::GetIndexDelay).value_or(0); }

// The head assembly and its cassette

void CVspv2Drv::hgaCassette(const char* name) { driver().call(&ICassetteType::SetCassetteType, name ? name : ""); }

void CVspv2Drv::hgaCassette_Q(char* name) const {
    const std::string type = driver().ask(&ICassetteType::GetCassetteType);
    if (type.empty()) return;
    std::fill_n(name, kCassetteNameSize, '\0');
    platform::copyText(name, kCassetteNameSize, type);
}

void CVspv2Drv::hgaDimension(double a, double b, double c, double d, double e) {
    const SsHgaDimension dimension = {a, b, c, d, e};
    driver().call(&IHgaDimension::SetHgaDimension, &dimension);
}

void CVspv2Drv::hgaDimension_Q(double* a, double* b, double* c, double* d, double* e) const {
    if (!driver()) return;
    const SsHgaDimension dimension = driver().ask(&IHgaDimension::GetHgaDimension);
    *a = dimension.Dimension1;
    *b = dimension.Dimension2;
    *c = dimension.Dimension3;
    *d = dimension.Dimension4;
    *e = dimension.Dimension5;
}

void CVspv2Drv::inhibitMargin(double margin) { driver().call(&ICassetteInhibitMargin::SetInhibitMargin, margin); }
double CVspv2Drv::inhibitMargin_Q() const { return driver().ask(&ICassetteInhibitMargin::GetInhibitMargin); }

void CVspv2Drv::hgaCassetteDimension(double offsetX, double offsetY, std::int16_t count, const double* x,
                                     const double* y) {
    if (!driver()) return;
    const auto isCoordinate = [](double value) { return within(value, -1, 1); };
    kSource.require(x && y && isCoordinate(offsetX) && isCoordinate(offsetY) && isOutlineSize(count));
    const std::vector formX(x, x + count), formY(y, y + count);
    kSource.require(std::ranges::all_of(formX, isCoordinate) && std::ranges::all_of(formY, isCoordinate));
    driver().call(&ICassetteDimension::SetCassetteDimension, offsetX, offsetY, formX, formY);
}

void CVspv2Drv::hgaCassetteDimension_Q(double* offsetX, double* offsetY, std::int16_t* count, double* x, double* y) {
    if (!driver()) return;
    kSource.require(offsetX && offsetY && count && x && y);
    std::vector<double> formX, formY;
    driver().call(&ICassetteDimension::GetCassetteDimension, offsetX, offsetY, &formX, &formY);
    driver().requireSound(formX.size() == formY.size());
    kSource.require(isOutlineSize(std::ssize(formX)), "Invalid Spinstand Driver's return value");
    std::ranges::copy(formX, x);
    std::ranges::copy(formY, y);
    *count = static_cast<std::int16_t>(formX.size());
}

void CVspv2Drv::hgaFace(std::int16_t) { refuse(tkr7300_ERROR_NSUP_FUNC); }
std::int16_t CVspv2Drv::hgaFace_Q() const { return driver().ask(&IFaceSense::SenseFace) != SSHEADFACE_UPFACE; }

void CVspv2Drv::checkShroudForm(std::uint16_t on) { driver().call(&IShroudAvoidanceCheck::SetCheckShroudForm, on); }

void CVspv2Drv::checkShroudForm_Q(std::uint16_t* on) const {
    if (driver()) *on = driver().ask(&IShroudAvoidanceCheck::GetCheckShroudForm);
}

void CVspv2Drv::shroudForm(double first, double second) {
    driver().call(&IShroudAvoidanceCheck::SetShroudForm, first, second);
}

void CVspv2Drv::shroudForm_Q(double* first, double* second) const {
    driver().call(&IShroudAvoidanceCheck::GetShroudForm, first, second);
}

// Disk, data area and the geometry of the drive

void CVspv2Drv::diskSize(double) { refuse(tkr7300_ERROR_NSUP_FUNC); }

double CVspv2Drv::diskSize_Q() const {
    Range radii;
    driver().call(&ISpinstand::GetDiskSize, &radii.min, &radii.max);
    return 2 * radii.max;
}

void CVspv2Drv::dataArea(double innerRadius, std::int32_t maxTrack, double pitch) {
    const SsDataArea area = {innerRadius, maxTrack, pitch};
    driver().call(&ISpinstand::SetDataArea, &area);
}

void CVspv2Drv::dataArea_Q(double* innerRadius, std::int32_t* maxTrack, double* pitch) const {
    if (!driver()) return;
    const SsDataArea area = driver().ask(&ISpinstand::GetDataArea);
    *innerRadius = area.InnerRadius;
    *maxTrack = area.MaxTrack;
    *pitch = area.Pitch;
}

double CVspv2Drv::dataAreaOuterRadius_Q() const {
    const SsDataArea area = driver().ask(&ISpinstand::GetDataArea);
    return area.InnerRadius + area.MaxTrack * area.Pitch;
}

void CVspv2Drv::driveConfigPivot(double toCenter, double toGap) {
    driver().call(&IDriveConfig::SetDrivePivot, toCenter, toGap);
}

void CVspv2Drv::driveConfigPivot_Q(double* toCenter, double* toGap) const {
    driver().call(&IDriveConfig::GetDrivePivot, toCenter, toGap);
}

void CVspv2Drv::driveConfigRadiusSkew(double radius1, double radius2, double skew1, double skew2) {
    const SsRadiusSkew first = {radius1, skew1}, second = {radius2, skew2};
    driver().call(&IDriveConfig::SetDriveRadiusSkew, &first, &second);
}

void CVspv2Drv::driveConfigRadiusSkew_Q(double* radius1, double* radius2, double* skew1, double* skew2) const {
    if (!driver()) return;
    SsRadiusSkew first{}, second{};
    driver().call(&IDriveConfig::GetDriveRadiusSkew, &first, &second);
    put(first, radius1, skew1);
    put(second, radius2, skew2);
}

// The spinstand itself

void CVspv2Drv::spinStandProperty(std::int32_t, const double*) { refuse(tkr7300_ERROR_NSUP_CONF, kNotOnThisRoute); }
void CVspv2Drv::spinStandProperty_Q(std::int32_t, double*) const { refuse(tkr7300_ERROR_NSUP_CONF, kNotOnThisRoute); }
void CVspv2Drv::spinStandSendCommand(const char*) { refuse(tkr7300_ERROR_NSUP_CONF, kNotOnThisRoute); }
void CVspv2Drv::spinStandSendQuery(const char*, char*) { refuse(tkr7300_ERROR_NSUP_CONF, kNotOnThisRoute); }

void CVspv2Drv::spinStandTtlOutput(std::int32_t line, std::int32_t level) {
    if (!driver()) return;
    kSource.require(level == SSTTL_LOW || level == SSTTL_HIGH, "TTL level");
    driver().call(&IExtIO::SetTtlOutput, line, SsTtlLevel{level});
}

void CVspv2Drv::spinStandTtlOutput_Q(std::int32_t line, std::int32_t* level) {
    readLevel(driver(), &IExtIO::GetTtlOutput, line, level);
}

void CVspv2Drv::spinStandTtlInput_Q(std::int32_t line, std::int32_t* level) {
    readLevel(driver(), &IExtIO::GetTtlInput, line, level);
}

void CVspv2Drv::rampPosition(std::int16_t in) {
    if (!driver()) return;
    kSource.require(in == 0 || in == 1, "ramp position");
    driver().call(&IRamp::SetRampPosition, in);
}

void CVspv2Drv::rampPosition_Q(std::int16_t* in) {
    if (driver()) *in = driver().ask(&IRamp::GetRampPosition);
}

IUnknown* CVspv2Drv::spinStandObject_Q() const {
    return driveManager_ ? driveManager_->getSpinstand().detach() : nullptr;
}

void CVspv2Drv::setDriveDefault(double* inputRange, double* pwReference) {
    *inputRange = 0.0023282;
    *pwReference = 1.94e-08;
}

} // namespace core
