#include "core/spinstand/native_drive.h"

#include "core/errors/recovery.h"
#include "core/interface/codes.h"
#include "core/system/system_module.h"
#include "platform/text.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <tuple>

namespace core {

namespace {

using std::int16_t;
using std::int32_t;
using std::uint16_t;

constexpr double kMinSkew = -60, kMaxSkew = 30;
constexpr double kLargestDisk = 0.13;
constexpr double kRounding = 1e-12; // of the radius of a track
constexpr int32_t kMostTracks = 1'000'000;

constexpr int32_t kDefaultRpm = 5400;
constexpr double kDefaultPivot = 0.1;
constexpr double kDefaultPitch = 3e-6;

struct DiskDefaults {
    double millimetres;
    double loadRadius, innerRadius;
    int32_t maxTrack;
    double inputRange, pwReference;
};
constexpr DiskDefaults kDisks[] = {
    {48, 0.0135, 0.0145, 2500, 0.0023169, 3.5e-8},
    {65, 0.0175, 0.0185, 4000, 0.002322, 2.9e-8},
    {95, 0.0200, 0.0215, 8000, 0.0023282, 1.94e-8},
    {130, 0.0275, 0.0290, 11000, 0.0023306, 1.42e-8},
};

struct LoadType {
    int16_t id;
    const char* name;
    const char* refusal;
};
constexpr LoadType kLoadTypes[] = {
    {kNormalLoad, "Normal", ""},
    {kRampLoad, "Rampload", "Rampload is not supported in this configuration"},
    {kTiltLoad, "Tilt", "Tiltload is not supported in this configuration"},
};

} // namespace

// Life cycle and defaults

void CTkr7300Drv::init(CSysModule* system, CDriveManager*) {
    std::lock_guard lock(mutex_);
    system_ = system;
    driveOn_ = polledDriveState_ = false;
    setDefault();
}

void CTkr7300Drv::reset() {
    std::lock_guard lock(mutex_);
    setDefault();
}

void CTkr7300Drv::setDefault() {
    trackPositioned_ = false;
    restrictToDisk_ = true;
    loadType_ = kNormalLoad;
    load_ = unload_ = {kPresentSpeed, {minRadius_, 0}};
    afterLoadByRadiusSkew_ = false;
    afterLoadTrack_ = 0;
    afterLoad_ = afterRampLoad_ = {(maxRadius_ + minRadius_) * 0.5, 0};
    system_->qrySsRpmRange(rpm_.min, rpm_.max);
    system_->qrySsSpindleAccelRange(acceleration_.min, acceleration_.max);
    system_->qrySsHeadPositionVelocity(&rampVelocity_);
    updateHeadPosAtHome();
}

void CTkr7300Drv::setDriveDefault(double* inputRange, double* pwReference) {
    std::lock_guard lock(mutex_);
    tolerating({tkr7300_ERROR_INV_PARAMETER}, [&] { driveState(0); });
    spindleSpeed(kDefaultRpm);
    spindleKnown_ = true;
    tolerating({tkr7300_ERROR_INV_PARAMETER}, [&] { headLoad(0, 0); });
    driveConfigPivot(kDefaultPivot, kDefaultPivot);

    double diameter = 0;
    system_->qrySsDiskSize(&diameter, &minRadius_, &maxRadius_);
    rampReach_ = maxRadius_;
    auto disk = std::ranges::find(kDisks, std::floor(diameter * 1000 + 0.5), &DiskDefaults::millimetres);
    kSource.require(disk != std::end(kDisks));

    dataArea(disk->innerRadius, disk->maxTrack, kDefaultPitch);
    headLoadConfig(0, disk->loadRadius, 0);
    const double middle = (std::max(dataAreaOuterRadius_Q(), disk->innerRadius) + disk->innerRadius) * 0.5;
    headLoadRampConfig(rampVelocity_, middle, afterRampLoad_.skew);
    *inputRange = disk->inputRange;
    *pwReference = disk->pwReference;
}

// Limits

int32_t CTkr7300Drv::getMaxTrack() const {
    double innerRadius = 0, pitch = 0;
    int32_t maxTrack = 0;
    system_->qrySsDataArea(&innerRadius, &maxTrack, &pitch);
    return maxTrack;
}

bool CTkr7300Drv::isHeadOnDisk() const {
    return placeKnown_ && within(system_->qryHeadRadius(), minRadius_ - kStageError, maxRadius_ + kStageError);
}

bool CTkr7300Drv::isAllowed(double radius) const {
    return within(radius, minRadius_, restrictToDisk_ ? maxRadius_ : std::numeric_limits<double>::max());
}

/// The data area may still be that of a larger disk, and the spinstand does not know the size of this one.
void CTkr7300Drv::requireTrack(int32_t number) const {
    double innerRadius = 0, pitch = 0, radius = 0, skew = 0;
    int32_t maxTrack = 0;
    system_->qrySsDataArea(&innerRadius, &maxTrack, &pitch);
    kSource.require(within(number, 0, maxTrack));
    if (!restrictToDisk_ || innerRadius + maxTrack * pitch <= maxRadius_) return;
    system_->convSsTrack2RadiusSkew(number, &radius, &skew);
    kSource.require(radius <= maxRadius_ + kRounding);
}

void CTkr7300Drv::requirePosition(Position position) const {
    kSource.require(isAllowed(position.radius));
    kSource.require(within(position.skew, kMinSkew, kMaxSkew));
}

void CTkr7300Drv::requireVelocity(double velocity) const {
    double min = 0, max = 0;
    system_->qrySsHeadPositionVelocityRange(&min, &max);
    kSource.require(within(velocity, min, max));
}

// Moves

void CTkr7300Drv::track(int32_t number) {
    std::lock_guard lock(mutex_);
    requireTrack(number);
    if (!placeKnown_) kSource.raise(tkr7300_ERROR_INV_DRIVE_CONDITION, "Head Position Unknown");
    if ((restrictToDisk_ && !isHeadOnDisk()) || !system_->qrySsMotor()) return;
    leavePlace(/*forTheDisk=*/true);
    system_->setSsSeekTrack(number);
    updateHeadPosNotHome(true);
}

void CTkr7300Drv::headPosition(double radius, double skew, uint16_t internal, uint16_t) {
    std::lock_guard lock(mutex_);
    requirePosition({radius, skew});
    if (!system_->qrySsHeadPosSupport()) kSource.raise(tkr7300_ERROR_NSUP_FUNC);
    if (!internal && mustLiftToMove()) headLoad(0, 1);
    if (atHome_ || !placeKnown_) updateDriveFace();
    const bool wasAtHome = atHome_;
    leavePlace(checkOnDisk(radius));
    try {
        system_->setSsHeadPos(radius, skew, 1);
    } catch (const CTestErrorInfo& error) {
        // Nothing moves without a cassette, and one is taken only at home.
        if (wasAtHome && error.qryCode() == tkr7300_ERROR_NDEF_HGA) atHome_ = placeKnown_ = true;
        throw;
    }
    updateHeadPosNotHome();
}

/// A lowered head must not be carried over the edge of the disk, nor over a disk that stands.
bool CTkr7300Drv::mustLiftToMove() const {
    if (!restrictToDisk_) return !placeKnown_;
    return !isHeadOnDisk() || (!driveOn_ && system_->qryHeadLoad() && !system_->qrySsMotor());
}

/// Comes before every move. One that fails leaves the head anywhere on its way, which is on the disk if both ends are.
void CTkr7300Drv::leavePlace(bool forTheDisk) {
    placeKnown_ = forTheDisk && isHeadOnDisk();
    atHome_ = trackPositioned_ = false;
}

void CTkr7300Drv::moveHeadToHome() {
    leavePlace();
    system_->moveSsHomePos();
    updateHeadPosAtHome();
}

void CTkr7300Drv::moveHeadToRampLoadPosition() {
    leavePlace();
    system_->moveSsToRampLoadPosition();
    updateHeadPosNotHome();
}

void CTkr7300Drv::moveHeadToMediaLoadPosition() {
    leavePlace();
    system_->moveSsToMediaLoadPosition();
    updateHeadPosNotHome();
}

void CTkr7300Drv::updateHeadPosAtHome() {
    atHome_ = placeKnown_ = true;
    reported_ = {kHomeRadius, 0};
    system_->updateHeadPositionInfo(kHomeRadius, 0, false);
    system_->updateFinePositionInfo(false);
}

void CTkr7300Drv::updateHeadPosNotHome(bool byTrack) {
    Position position;
    system_->qrySsHeadPos(&position.radius, &position.skew);
    placeKnown_ = true;
    trackPositioned_ = byTrack;
    if (position == reported_) return;
    reported_ = {}; // until all has been told, so that the next move tries again
    const bool onDisk = checkOnDisk(position.radius);
    system_->updateHeadPositionInfo(position.radius, position.skew, onDisk);
    system_->updateFinePositionInfo(onDisk);
    system_->updateDatIndexInfo();
    reported_ = position;
}

int16_t CTkr7300Drv::trackMode_Q() const {
    std::lock_guard lock(mutex_);
    return !trackPositioned_;
}

int32_t CTkr7300Drv::track_Q() const { return locked()->qrySsSeekTrack(); }
void CTkr7300Drv::headPosition_Q(double* radius, double* skew) const { locked()->qrySsHeadPos(radius, skew); }

void CTkr7300Drv::track2RadiusSkew(int32_t number, double* radius, double* skew) const {
    std::lock_guard lock(mutex_);
    kSource.require(within(number, 0, getMaxTrack()));
    system_->convSsTrack2RadiusSkew(number, radius, skew);
}

double CTkr7300Drv::calculateTimeToLength_Q(double time) const {
    std::lock_guard lock(mutex_);
    return system_->convTimeToLen(system_->qryHeadRadius(), time);
}

// Disk, data area and geometry

void CTkr7300Drv::diskSize(double diameter) {
    std::lock_guard lock(mutex_);
    kSource.require(within(diameter, 2 * minRadius_, kLargestDisk));
    maxRadius_ = diameter * 0.5;
}

double CTkr7300Drv::diskSize_Q() const {
    std::lock_guard lock(mutex_);
    return 2 * maxRadius_;
}

void CTkr7300Drv::diskSizeRestriction(uint16_t on) {
    std::lock_guard lock(mutex_);
    system_->setSsDiskSizeRestriction(on);
    restrictToDisk_ = on;
}

uint16_t CTkr7300Drv::diskSizeRestriction_Q() const {
    std::lock_guard lock(mutex_);
    return restrictToDisk_;
}

void CTkr7300Drv::dataArea(double innerRadius, int32_t maxTrack, double pitch) {
    std::lock_guard lock(mutex_);
    kSource.require(checkOnDisk(innerRadius));
    kSource.require(within(maxTrack, 0, kMostTracks));
    kSource.require(within(pitch, 0, maxTrack > 0 ? (maxRadius_ - innerRadius) / maxTrack : pitch));
    kSource.require(afterLoadByRadiusSkew_ || afterLoadTrack_ <= maxTrack);
    system_->setSsDataArea(innerRadius, maxTrack, pitch);
}

void CTkr7300Drv::dataArea_Q(double* innerRadius, int32_t* maxTrack, double* pitch) const {
    locked()->qrySsDataArea(innerRadius, maxTrack, pitch);
}

double CTkr7300Drv::dataAreaOuterRadius_Q() const { return locked()->qrySsDataAreaOuterRadius(); }
void CTkr7300Drv::driveConfigPivot(double toCenter, double toGap) { locked()->setSsDriveConfigPivot(toCenter, toGap); }

void CTkr7300Drv::driveConfigPivot_Q(double* toCenter, double* toGap) const {
    locked()->qrySsDriveConfigPivot(toCenter, toGap);
}

void CTkr7300Drv::driveConfigRadiusSkew(double radius1, double radius2, double skew1, double skew2) {
    locked()->setSsDriveConfigRadiusSkew(radius1, radius2, skew1, skew2);
}

void CTkr7300Drv::driveConfigRadiusSkew_Q(double* radius1, double* radius2, double* skew1, double* skew2) const {
    locked()->qrySsDriveConfigRadiusSkew(radius1, radius2, skew1, skew2);
}

// The head assembly and its cassette

void CTkr7300Drv::hgaCassette(const char* name) { locked()->setSsHgaCassette(name); }
void CTkr7300Drv::hgaCassette_Q(char* name) const { locked()->qrySsHgaCassette(name); }

void CTkr7300Drv::hgaDimension(double a, double b, double c, double d, double e) {
    kSource.require(within(a, 0, 0.1) && within(b, 0, 0.01) && within(c, 0, 0.1) && within(d, 0, 0.1) &&
                    within(e, 0.001, 0.01));
    locked()->setSsHgaDimension(a, b, c, d, e);
}

void CTkr7300Drv::hgaDimension_Q(double* a, double* b, double* c, double* d, double* e) const {
    locked()->qrySsHgaDimension(a, b, c, d, e);
}

void CTkr7300Drv::inhibitMargin(double margin) {
    kSource.require(within(margin, 0, 0.01));
    locked()->setSsInhibitMargin(margin);
}

double CTkr7300Drv::inhibitMargin_Q() const { return locked()->qrySsInhibitMargin(); }

void CTkr7300Drv::hgaCassetteDimension(double offsetX, double offsetY, int16_t count, const double* x,
                                       const double* y) {
    constexpr auto isNear = [](double metres) { return within(metres, -1, 1); };
    kSource.require(isNear(offsetX) && isNear(offsetY));
    kSource.require(within(count, 2, kMaxOutlinePoints) && x && y);
    kSource.require(std::all_of(x, x + count, isNear) && std::all_of(y, y + count, isNear));
    locked()->setSsHgaCassetteDimension(offsetX, offsetY, count, x, y);
}

void CTkr7300Drv::hgaCassetteDimension_Q(double* offsetX, double* offsetY, int16_t* count, double* x, double* y) {
    locked()->qrySsHgaCassetteDimension(offsetX, offsetY, count, x, y);
}

// Speeds

void CTkr7300Drv::spindleSpeed(int32_t rpm) {
    std::lock_guard lock(mutex_);
    kSource.require(rpm_.holds(rpm));
    undoingOnFailure([&] { system_->setRpm(rpm); }, [&] { keepSpeedOrSwitchOff(); });
}

int32_t CTkr7300Drv::spindleSpeed_Q() const { return locked()->qryRpm(); }

void CTkr7300Drv::spindleSpeedRange_Q(int32_t* min, int32_t* max) const {
    std::lock_guard lock(mutex_);
    std::tie(*min, *max) = std::pair(rpm_.min, rpm_.max);
}

void CTkr7300Drv::spindleAcceleration(int32_t acceleration) {
    std::lock_guard lock(mutex_);
    kSource.require(acceleration_.holds(acceleration));
    system_->setSsSpindleAccel(acceleration);
}

int32_t CTkr7300Drv::spindleAcceleration_Q() const { return locked()->qrySsSpindleAccel(); }

void CTkr7300Drv::spindleAccelerationRange_Q(int32_t* min, int32_t* max) const {
    std::lock_guard lock(mutex_);
    std::tie(*min, *max) = std::pair(acceleration_.min, acceleration_.max);
}

void CTkr7300Drv::headPositionVelocity(double velocity) {
    std::lock_guard lock(mutex_);
    requireVelocity(velocity);
    system_->setSsHeadPositionVelocity(velocity);
}

double CTkr7300Drv::headPositionVelocity_Q() const {
    double velocity = 0;
    locked()->qrySsHeadPositionVelocity(&velocity);
    return velocity;
}

void CTkr7300Drv::headPositionVelocityRange_Q(double* min, double* max) {
    locked()->qrySsHeadPositionVelocityRange(min, max);
}

// How the head is loaded

int32_t CTkr7300Drv::headLoadConfig(int16_t isStatic, double loadRadius, int32_t afterTrack) {
    std::lock_guard lock(mutex_);
    kSource.require(isAllowed(loadRadius));
    kSource.require(within(afterTrack, 0, getMaxTrack()));
    kSource.require(isStatic == 0 || isStatic == 1);
    load_ = unload_ = {isStatic ? kStandstill : kPresentSpeed, {loadRadius, 0}};
    afterLoadTrack_ = afterTrack;
    afterLoadByRadiusSkew_ = false;
    return 0;
}

int32_t CTkr7300Drv::headLoadConfig(int32_t loadSpeed, double loadRadius, double loadSkew, double afterRadius,
                                    double afterSkew, int32_t unloadSpeed, double unloadRadius, double unloadSkew) {
    std::lock_guard lock(mutex_);
    const Landing load{loadSpeed, {loadRadius, loadSkew}}, unload{unloadSpeed, {unloadRadius, unloadSkew}};
    for (const Landing& landing : {load, unload}) {
        kSource.require(landing.speed == kPresentSpeed || landing.isStatic() || rpm_.holds(landing.speed));
        requirePosition(landing.position);
    }
    requirePosition({afterRadius, afterSkew});
    system_->setSsHeadLoadPos(loadRadius, loadSkew);
    load_ = load;
    unload_ = unload;
    afterLoad_ = {afterRadius, afterSkew};
    afterLoadByRadiusSkew_ = true;
    return 0;
}

void CTkr7300Drv::headLoadConfig_Q(int32_t* loadSpeed, double* loadRadius, double* loadSkew, double* afterRadius,
                                   double* afterSkew, int32_t* unloadSpeed, double* unloadRadius,
                                   double* unloadSkew) const {
    std::lock_guard lock(mutex_);
    Position after = afterLoad_;
    if (!afterLoadByRadiusSkew_) system_->convSsTrack2RadiusSkew(afterLoadTrack_, &after.radius, &after.skew);
    std::tie(*loadSpeed, *loadRadius, *loadSkew) = std::tie(load_.speed, load_.position.radius, load_.position.skew);
    std::tie(*afterRadius, *afterSkew) = std::tie(after.radius, after.skew);
    std::tie(*unloadSpeed, *unloadRadius, *unloadSkew) =
        std::tie(unload_.speed, unload_.position.radius, unload_.position.skew);
}

void CTkr7300Drv::headLoadConfig_Q(int16_t* isStatic, double* loadRadius, int32_t* afterTrack) const {
    std::lock_guard lock(mutex_);
    // The full form can say what this one cannot.
    const bool oneManner = load_.speed == unload_.speed && (load_.isStatic() || load_.speed == kPresentSpeed);
    const bool oneRadius = load_.position == unload_.position && load_.position.skew == 0;
    *isStatic = oneManner ? load_.isStatic() : -1;
    *loadRadius = oneRadius ? load_.position.radius : kNotANumber;
    *afterTrack = afterLoadByRadiusSkew_ ? -1 : afterLoadTrack_;
}

void CTkr7300Drv::headLoadRampConfig(double velocity, double radius, double skew) {
    std::lock_guard lock(mutex_);
    requireVelocity(velocity);
    requirePosition({radius, skew});
    rampVelocity_ = velocity;
    afterRampLoad_ = {radius, skew};
}

void CTkr7300Drv::headLoadRampConfig_Q(double* velocity, double* radius, double* skew) const {
    std::lock_guard lock(mutex_);
    std::tie(*velocity, *radius, *skew) = std::tie(rampVelocity_, afterRampLoad_.radius, afterRampLoad_.skew);
}

bool CTkr7300Drv::offers(int16_t loadType) const {
    if (loadType == kRampLoad) return locked()->qrySsRampLoadSupport();
    if (loadType == kTiltLoad) return locked()->qrySsTiltLoadSupport();
    return loadType == kNormalLoad;
}

void CTkr7300Drv::requireLoadType(int16_t type) const {
    auto known = std::ranges::find(kLoadTypes, type, &LoadType::id);
    kSource.require(known != std::end(kLoadTypes), "loadType");
    if (!offers(type)) kSource.raise(tkr7300_ERROR_NSUP_CONF, known->refusal);
}

void CTkr7300Drv::headLoadType(int16_t type) {
    std::lock_guard lock(mutex_);
    requireLoadType(type);
    loadType_ = type;
    system_->setLoadType(type);
}

int16_t CTkr7300Drv::headLoadType_Q() const {
    std::lock_guard lock(mutex_);
    return loadType_;
}

void CTkr7300Drv::headLoadTypeList_Q(int16_t* count, int16_t* types) const {
    *count = 0;
    for (const LoadType& type : kLoadTypes)
        if (offers(type.id)) types[(*count)++] = type.id;
}

void CTkr7300Drv::headLoadTypeName_Q(int16_t type, char* name) const {
    kSource.require(name != nullptr, "Null Pointer: typeName");
    kSource.require(offers(type), "loadType");
    platform::copyText(name, 256, std::ranges::find(kLoadTypes, type, &LoadType::id)->name);
}

// The spinstand itself

void CTkr7300Drv::spinStandProperty(int32_t id, const double* values) { locked()->setSsProp(id, values); }
void CTkr7300Drv::spinStandProperty_Q(int32_t id, double* values) const { locked()->qrySsProp(id, values); }
void CTkr7300Drv::spinStandTtlOutput(int32_t line, int32_t level) { locked()->setSsTtlOutput(line, level); }
void CTkr7300Drv::spinStandTtlOutput_Q(int32_t line, int32_t* level) { locked()->qrySsTtlOutput(line, level); }
void CTkr7300Drv::spinStandTtlInput_Q(int32_t line, int32_t* level) { locked()->qrySsTtlInput(line, level); }
void CTkr7300Drv::spinStandSendCommand(const char* command) { locked()->sendSsCommand(command); }
void CTkr7300Drv::spinStandSendQuery(const char* query, char* reply) { locked()->sendSsQuery(query, reply); }
void CTkr7300Drv::checkShroudForm(uint16_t on) { locked()->setSsCheckShroudForm(on); }
void CTkr7300Drv::checkShroudForm_Q(uint16_t* on) const { locked()->qrySsCheckShroudForm(on); }
void CTkr7300Drv::shroudForm(double first, double second) { locked()->setSsShroudForm(first, second); }
void CTkr7300Drv::shroudForm_Q(double* first, double* second) const { locked()->qrySsShroudForm(first, second); }
uint16_t CTkr7300Drv::spindleShroud_Q() const { return locked()->isSsSpindleShroudOpen(); }
double CTkr7300Drv::indexDelay_Q() const { return locked()->qrySsDatIndexDelay(); }

void CTkr7300Drv::rampPosition(int16_t in) {
    kSource.require(in == 0 || in == 1);
    locked()->setSsRampIn(in);
}

void CTkr7300Drv::rampPosition_Q(int16_t* in) {
    uint16_t reading = 0;
    *in = 0;
    locked()->qrySsRampIn(&reading);
    *in = reading != 0;
}

void CTkr7300Drv::trackOffsetUserSettlingTime(double time) {
    kSource.require(within(time, 0, 1));
    locked()->setPiezContData(time);
}

double CTkr7300Drv::trackOffsetUserSettlingTime_Q() const { return locked()->qryPiezContData(); }

platform::component::IUnknown* CTkr7300Drv::spinStandObject_Q() const {
    kSource.raise(tkr7300_ERROR_NSUP_FUNC, "spinStandObject_Q");
}

} // namespace core
