#include "core/spinstand/native_module.h"

#include "core/drivers/function_tables.h"
#include "core/errors/recovery.h"
#include "platform/clock.h"
#include "platform/code_table.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <string>
#include <tuple>

namespace core {

namespace {

using namespace std::chrono_literals;
using std::int16_t;
using std::int32_t;
using std::uint16_t;
using std::uint32_t;

constexpr auto& kAdapter = ssFunctionSlots;
constexpr auto& kPlugIn = vspFunctionSlots;

constexpr int32_t kAdapterTimeOut = platform::status(0xBFFC0D34);
constexpr int32_t kAdapterUnsupported = platform::status(0xBFFC0D39);
constexpr int32_t kAdapterNoCassette = platform::status(0xBFFC0D92);
constexpr int32_t kPlugInNoCassette = platform::status(0xBFFC0D81);
constexpr int32_t kPlugInNoPosition = platform::status(0xBFFC0D83);

constexpr platform::CodeStatus kAdapterStatuses[] = {
    {0xBFFC0D30, VI_ERROR_IO},
    {0xBFFC0D31, VI_ERROR_RSRC_NFOUND},
    {0xBFFC0D32, tkr7300_ERROR_INTERLOCK},
    {0xBFFC0D33, tkr7300_ERROR_SHROUD_OPEN},
    {0xBFFC0D34, VI_ERROR_TMO},
    {0xBFFC0D35, tkr7300_ERROR_NSUP_HGA_CASSETTE},
    {0xBFFC0D36, tkr7300_ERROR_NDEF_HGA},
    {0xBFFC0D37, tkr7300_ERROR_HARD_MISS},
    {0xBFFC0D38, VI_ERROR_RSRC_NFOUND},
    {0xBFFC0D39, tkr7300_ERROR_NSUP_FUNC},
    {0xBFFC0D3B, tkr7300_ERROR_REVISION},
    {0xBFFC0D40, tkr7300_ERROR_MOTOR_FAULT},
    {0xBFFC0D41, tkr7300_ERROR_MOTOR_FAULT},
    {0xBFFC0D50, tkr7300_ERROR_SELFTEST},
    {0xBFFC0D51, tkr7300_ERROR_MEMORY},
    {0xBFFC0D52, tkr7300_ERROR_MEMORY},
    {0xBFFC0D60, tkr7300_ERROR_INV_POSITION},
    {0xBFFC0D61, tkr7300_ERROR_INV_POSITION},
    {0xBFFC0D63, tkr7300_ERROR_TOO_MANY_RETRY},
    {0xBFFC0D64, tkr7300_ERROR_INV_POSITION},
    {0xBFFC0D70, tkr7300_ERROR_INV_PARAMETER},
    {0xBFFC0D71, tkr7300_ERROR_INV_PARAMETER},
    {0xBFFC0D72, VI_ERROR_IO},
    {0xBFFC0D73, tkr7300_ERROR_UNAVAILABLE_PINNO},
    {0xBFFC0D80, VI_ERROR_INV_RSRC_NAME},
    {0xBFFC0D83, tkr7300_ERROR_MEM_ALLOC},
    {0xBFFC0D87, tkr7300_ERROR_INV_SETUP},
    {0xBFFC0D92, tkr7300_ERROR_HARD_MISS},
    {0xBFFC0D93, tkr7300_ERROR_HARD_MISS},
    {0xBFFC0DB6, tkr7300_ERROR_HARD_MISS},
};

constexpr platform::CodeStatus kPlugInStatuses[] = {
    {0xBFFC0D41, VI_ERROR_INV_RSRC_NAME},
    {0xBFFC0D42, VI_ERROR_RSRC_NFOUND},
    {0xBFFC0D43, VI_ERROR_IO},
    {0xBFFC0D44, tkr7300_ERROR_INV_ID},
    {0xBFFC0D45, tkr7300_ERROR_REVISION},
    {0xBFFC0D46, tkr7300_ERROR_NOT_INIT},
    {0xBFFC0D61, tkr7300_ERROR_INV_PARAMETER},
    {0xBFFC0D62, tkr7300_ERROR_MEM_ALLOC},
    {0xBFFC0D63, tkr7300_ERROR_MEMORY},
    {0xBFFC0D81, tkr7300_ERROR_HARD_MISS},
    {0xBFFC0D82, tkr7300_ERROR_HARD_MISS},
    {0xBFFC0D83, tkr7300_ERROR_INV_SETUP},
    {0xBFFC0DA1, tkr7300_ERROR_SELFTEST},
    {0xBFFC0DA2, tkr7300_ERROR_MEMORY},
};

int32_t otherPlugInStatus(int32_t status) {
    constexpr int32_t ownErrors = platform::status(0xBFFC0E00);
    return (status & ownErrors) == ownErrors ? tkr7300_ERROR_SPINSTAND_SPECIFIC : status;
}

std::string describePlugInStatus(uint32_t session, int32_t status) {
    constexpr std::size_t longest = 254; // a description holds one more
    if (otherPlugInStatus(status) != tkr7300_ERROR_SPINSTAND_SPECIFIC) return "";
    char text[1024] = ""; // room for a plug-in that says too much
    kPlugIn.error_message(session, status, text);
    text[longest] = '\0';
    return std::string(text) + ";";
}

BasicFunctions plugInBasics() {
    auto open = [](const char* name, uint16_t, uint16_t, uint32_t* session) { return kPlugIn.open(name, session); };
    return {open, kPlugIn};
}

constexpr std::string_view kWithoutSpace[] = {"isSsSpindleShroudOpen",
                                              "convSsTrack2RadiusSkew",
                                              "setSsProp",
                                              "qrySsProp",
                                              "qrySsMicroPosContCoef",
                                              "qrySsStatus",
                                              "setSsSpindleAccel",
                                              "qrySsSpindleAccel",
                                              "qrySsSpindleAccelRange",
                                              "setSsTtlOutput",
                                              "qrySsTtlOutput",
                                              "qrySsTtlInput",
                                              "sendSsCommand",
                                              "sendSsQuery",
                                              "chkSsHeadFaceSenseSupport"};
constexpr ModuleDescription::TextForm kTextForms[] = {{"", "()", kWithoutSpace}};
constexpr ModuleDescription::FunctionText kTexts[] = {
    {"isSsIndexPolPos", "CSsModule::qrySsIndexPolarity ()"},
    {"type", "CSsModule::qrySsType ()"},
};

constexpr ModuleDescription kModule = {
    .file = "..\\module\\cssmod",
    .index = ModuleIndex::spinstand,
    .driver = {basicFunctions<ssFunctionSlots>, kAdapterStatuses},
    .otherTextForms = kTextForms,
    .functionTexts = kTexts,
    .olderRevisions = "S",
    .olderDriver = {plugInBasics, kPlugInStatuses, otherPlugInStatus, describePlugInStatus},
};

constexpr platform::CodeRow<SsType> kAdapterTypes[] = {
    {0, SsType::loadedByHeadInterface},
    {1, SsType::standard},
    {2, SsType::standard2},
    {3, SsType::faceBySetting},
    {4, SsType::faceBySettingLoadSensor},
    {5, SsType::negativeIndex},
    {10, SsType::faceByDrive},
    {11, SsType::twoLoaders},
    {15, SsType::twoLoadersNegativeIndex},
};

constexpr int32_t kMaxStrategyValues = 10;
constexpr int16_t kMaxCalibrationPoints = 256; // far more than any adapter has
constexpr double kStageVelocity = 0.4;         // metres a second, where none can be set

} // namespace

CSsModule::CSsModule() : driver_(kModule) {}

// Life cycle and identification

void CSsModule::ssInit(RsrcType& record, int count, const char* revision) {
    const bool isPlugIn = kModule.olderRevisions.find(record.revision) != std::string_view::npos;
    driver_.init(record, isPlugIn ? 0 : count, revision);
    if (isPlugIn) {
        try {
            driver_.finish(record, kPlugIn.init(driver_.session()));
        } catch (const CTestErrorInfo& error) {
            ignoreErrors([&] { driver_.close(record); });
            record.status = error.qryCode();
            throw;
        }
    }
    driver_.identify(record, either(kAdapter.idn_Q, kPlugIn.idn_Q));
    record.hardwareRevision[0] = '\0'; // a spinstand's first text is something else
    chkSsHeadFaceSenseSupport();
}

void CSsModule::chkSsHeadFaceSenseSupport() {
    if (onPlugIn()) {
        faceSenseSupport_ = kPlugIn.headFace_Q != nullptr;
        return;
    }
    int16_t face = 0;
    const int32_t status = kAdapter.headFaceDir_Q(driver_.session(), &face);
    if (status == 0 || status == kAdapterNoCassette || status == kAdapterUnsupported)
        faceSenseSupport_ = status != kAdapterUnsupported;
    else
        driver_.check(status);
}

void CSsModule::ssReset(RsrcType& record) {
    motorState_ = 0;
    driver_.reset(record);
}

void CSsModule::ssClose(RsrcType& record) { driver_.close(record); }
void CSsModule::ssSelftest(RsrcType& record) { driver_.selfTest(record); }
void CSsModule::qrySsRevision(char* driver, char* firmware) const { driver_.revisions(driver, firmware); }
void CSsModule::setSsDriveManager(CDriveManager*) {}
bool CSsModule::checkSsMod() const { return driver_.present(); }
uint32_t CSsModule::qrySsSession() const { return driver_.session(); }
SsType CSsModule::qrySsType() { return type(); }

SsType CSsModule::type() const {
    if (onPlugIn()) return SsType::plugIn;
    const int16_t code = driver_.query(adapterOnly(kAdapter.spinstandType_Q), 1)();
    return platform::lookUp(kAdapterTypes, code).value_or(SsType::standard);
}

// Disk, data area and geometry

void CSsModule::qrySsDiskSize(double* diameter, double* minRadius, double* maxRadius) const {
    std::tie(*diameter, *minRadius, *maxRadius) = std::tuple(0.095, 0.0125, 0.0475);
    driver_.call(either(kAdapter.diskSize_Q, kPlugIn.diskSize_Q))(diameter, minRadius, maxRadius);
}

void CSsModule::setSsDataArea(double innerRadius, int32_t maxTrack, double pitch) {
    driver_.call(either(kAdapter.dataArea, kPlugIn.dataArea))(innerRadius, maxTrack, pitch);
}

void CSsModule::qrySsDataArea(double* innerRadius, int32_t* maxTrack, double* pitch) const {
    std::tie(*innerRadius, *maxTrack, *pitch) = std::tuple(0.029, 8000, 2e-6);
    driver_.call(either(kAdapter.dataArea_Q, kPlugIn.dataArea_Q))(innerRadius, maxTrack, pitch);
}

double CSsModule::qrySsDataAreaOuterRadius() const {
    if (!onPlugIn()) return driver_.query(adapterOnly(kAdapter.odRadius_Q))();
    double innerRadius = 0, pitch = 0;
    int32_t maxTrack = 0;
    driver_.call(plugInOnly(kPlugIn.dataArea_Q))(&innerRadius, &maxTrack, &pitch);
    return innerRadius + maxTrack * pitch;
}

void CSsModule::setSsInhibitMargin(double margin) { driver_.call(adapterOnly(kAdapter.inhibitMargin))(margin); }
double CSsModule::qrySsInhibitMargin() const { return driver_.query(adapterOnly(kAdapter.inhibitMargin_Q))(); }

void CSsModule::setSsDriveConfigPivot(double toCenter, double toGap) {
    driver_.call(either(kAdapter.drvConfigPivot, kPlugIn.driveConfigPivot))(toCenter, toGap);
}

void CSsModule::qrySsDriveConfigPivot(double* toCenter, double* toGap) const {
    *toCenter = *toGap = 0;
    driver_.call(either(kAdapter.drvConfigPivot_Q, kPlugIn.driveConfigPivot_Q))(toCenter, toGap);
}

void CSsModule::setSsDriveConfigRadiusSkew(double radius1, double radius2, double skew1, double skew2) {
    driver_.call(either(kAdapter.drvConfigRadiusSkew, kPlugIn.driveConfigRadiusSkew))(radius1, radius2, skew1, skew2);
}

void CSsModule::qrySsDriveConfigRadiusSkew(double* radius1, double* radius2, double* skew1, double* skew2) const {
    *radius1 = *radius2 = *skew1 = *skew2 = 0;
    auto function = either(kAdapter.drvConfigRadiusSkew_Q, kPlugIn.driveConfigRadiusSkew_Q);
    driver_.call(function)(radius1, radius2, skew1, skew2);
}

// The head assembly and its cassette

void CSsModule::setSsHgaCassette(const char* name) {
    driver_.call(either(kAdapter.hgaCassette, kPlugIn.hgaCassette))(name);
}

void CSsModule::qrySsHgaCassette(char* name) const {
    name[0] = '\0';
    driver_.call(either(kAdapter.hgaCassette_Q, kPlugIn.hgaCassette_Q))(name);
}

void CSsModule::setSsHgaDimension(double a, double b, double c, double d, double e) {
    driver_.call(either(kAdapter.hgaDimension, kPlugIn.hgaDimension))(a, b, c, d, e);
}

void CSsModule::qrySsHgaDimension(double* a, double* b, double* c, double* d, double* e) const {
    *a = *b = *c = *d = *e = 0;
    driver_.call(either(kAdapter.hgaDimension_Q, kPlugIn.hgaDimension_Q))(a, b, c, d, e);
}

void CSsModule::setSsHgaCassetteDimension(double offsetX, double offsetY, int16_t count, const double* x,
                                          const double* y) {
    driver_.call(adapterOnly(kAdapter.hgaCassetteDimension))(offsetX, offsetY, count, x, y);
}

void CSsModule::qrySsHgaCassetteDimension(double* offsetX, double* offsetY, int16_t* count, double* x, double* y) {
    std::array<double, kMaxOutlinePoints> allX{1.0, 1.0}, allY{1.0, 0.0};
    *offsetX = *offsetY = 1.0;
    *count = 2;
    driver_.call(adapterOnly(kAdapter.hgaCassetteDimension_Q))(offsetX, offsetY, count, allX.data(), allY.data());
    *count = std::clamp<int16_t>(*count, 0, kMaxOutlinePoints);
    std::copy_n(allX.begin(), *count, x);
    std::copy_n(allY.begin(), *count, y);
}

// The fine positioner

void CSsModule::qrySsMicroPosCalDataOffset(uint16_t* offset) { *offset = 0; }

void CSsModule::qrySsMicroPosCalData(int16_t* count, double* voltages, double* positions, int16_t capacity) {
    std::array<double, kMaxCalibrationPoints> allVoltages{}, allPositions{};
    *count = 0;
    driver_.call(adapterOnly(kAdapter.microPosCalData_Q))(count, allVoltages.data(), allPositions.data());
    *count = std::max<int16_t>(0, std::min({*count, capacity, kMaxCalibrationPoints}));
    std::copy_n(allVoltages.begin(), *count, voltages);
    std::copy_n(allPositions.begin(), *count, positions);
}

void CSsModule::qrySsMicroPosContData(double* first, double* second, double* third) {
    std::tie(*first, *second, *third) = std::tuple(0.0006, 2.5e-7, 0.006);
    driver_.call(adapterOnly(kAdapter.microPosContData_Q))(first, second, third);
}

void CSsModule::qrySsMicroPosStrategyData(int32_t* strategy, int32_t* count, double* values) {
    std::array<double, kMaxStrategyValues> all{0.0003, 4e-8, 0.005, 0.0062, 666.67, 1e-7};
    std::tie(*strategy, *count) = driver_.present() ? std::pair(0, 0) : std::pair(2, 6);
    driver_.call(adapterOnly(kAdapter.finePosStrategy_Q))(strategy, count, all.data());
    *count = std::clamp(*count, 0, kMaxStrategyValues);
    std::copy_n(all.begin(), *count, values);
}

int32_t CSsModule::qrySsMicroPosStrategyDataSizeMax() { return kMaxStrategyValues; }
void CSsModule::qrySsMicroPosRange(double* min, double* max) const { std::tie(*min, *max) = std::pair(-6e-6, 6e-6); }

double CSsModule::qrySsMicroPosContCoef(bool useDefault) const {
    if (useDefault) return 1.0;
    return driver_.query(either(kAdapter.microPosContCoef_Q, kPlugIn.finePositionResolutionPerBit_Q), 1.0)();
}

// Face of the disk, clamp and spindle. The adapter takes speeds and accelerations as doubles.

void CSsModule::setSsDriveFace(bool up) {
    if (driver_.present() && onPlugIn()) plugInFaceUp_ = up;
    driver_.call(adapterOnly(kAdapter.driveFace))(int16_t{!up});
}

bool CSsModule::isSsDrvUpFace() const {
    if (driver_.present() && onPlugIn()) return plugInFaceUp_;
    return driver_.query(adapterOnly(kAdapter.driveFace_Q))() == 0;
}

void CSsModule::setSsDiskClamp(uint16_t clamp) { driver_.call(either(kAdapter.diskClamp, kPlugIn.diskClamp))(clamp); }

void CSsModule::setSsMotor(uint16_t on) {
    if (!driver_.present()) motorState_ = on;
    driver_.call(either(kAdapter.motor, kPlugIn.spindleMotor))(on);
}

uint16_t CSsModule::qrySsMotor() const {
    return driver_.query(either(kAdapter.motor_Q, kPlugIn.spindleMotor_Q), motorState_)();
}

void CSsModule::setSsRpm(uint16_t direction, int32_t rpm) {
    driver_.call(adapterOnly(kAdapter.rpm))(direction, rpm);
    driver_.call(plugInOnly(kPlugIn.spindleSpeed))(rpm);
}

void CSsModule::qrySsRpmRange(int32_t& min, int32_t& max) const {
    auto [lowest, highest] = driver_.queryRange(adapterOnly(kAdapter.rpmRange_Q), {2400, 15000});
    min = static_cast<int32_t>(lowest + 0.5);
    max = static_cast<int32_t>(highest + 0.5);
    driver_.call(plugInOnly(kPlugIn.spindleSpeedRange_Q))(&min, &max);
}

void CSsModule::setSsSpindleAccel(int32_t acceleration) {
    driver_.call(adapterOnly(kAdapter.spindleAccel))(acceleration);
    driver_.call(plugInOnly(kPlugIn.spindleAcceleration))(acceleration);
}

int32_t CSsModule::qrySsSpindleAccel() const {
    constexpr int32_t standard = 10000;
    if (onPlugIn()) return driver_.query(plugInOnly(kPlugIn.spindleAcceleration_Q), standard)();
    return static_cast<int32_t>(driver_.query(adapterOnly(kAdapter.spindleAccel_Q), standard)());
}

void CSsModule::qrySsSpindleAccelRange(int32_t& min, int32_t& max) const {
    auto [lowest, highest] = driver_.queryRange(adapterOnly(kAdapter.spindleAccelRange_Q), {500, 10000});
    min = static_cast<int32_t>(std::ceil(lowest));
    max = static_cast<int32_t>(std::floor(highest));
    if (driver_.present() && onPlugIn() && !kPlugIn.spindleAccelerationRange_Q) min = max = qrySsSpindleAccel();
    driver_.call(plugInOnly(kPlugIn.spindleAccelerationRange_Q))(&min, &max);
}

// Loading the head

void CSsModule::setSsHeadLoadSequence() {
    if (onPlugIn()) driver_.call(needed(plugInOnly(kPlugIn.headLoadSequence)))();
}

void CSsModule::setSsHeadUnloadSequence() {
    if (onPlugIn()) driver_.call(needed(plugInOnly(kPlugIn.headUnloadSequence)))();
}

void CSsModule::setSsHeadLoad(uint16_t load) { driver_.call(either(kAdapter.headLoad, kPlugIn.headLoad))(load); }

uint16_t CSsModule::qrySsHeadLoad() const {
    int16_t loaded = 0;
    auto function = either(kAdapter.headLoad_Q, kPlugIn.headLoad_Q);
    return function && hasPosition(function(driver_.session(), &loaded)) ? loaded : 0;
}

void CSsModule::waitSsHeadLoad(uint16_t state, uint32_t timeoutMs) const {
    auto function = adapterOnly(kAdapter.headLoad_Q);
    if (!function) return;
    const auto hasArrived = [&] {
        int16_t loaded = 0;
        return function(driver_.session(), &loaded) == 0 && loaded == state;
    };
    if (!platform::pollUntil(std::chrono::milliseconds(timeoutMs), hasArrived, 1ms)) driver_.check(kAdapterTimeOut);
}

void CSsModule::setSsHeadLoadPos(double radius, double skew) {
    driver_.call(plugInOnly(kPlugIn.loadPosition))(radius, skew);
}

void CSsModule::qrySsHeadLoadPos(double* radius, double* skew) const {
    if (onPlugIn()) *radius = *skew = 0;
    driver_.call(plugInOnly(kPlugIn.loadPosition_Q))(radius, skew);
}

void CSsModule::moveSsToRampLoadPosition() { driver_.call(adapterOnly(kAdapter.moveHeadToRampLoadPosition))(); }
void CSsModule::moveSsToMediaLoadPosition() { driver_.call(adapterOnly(kAdapter.moveHeadToMediaLoadPosition))(); }
void CSsModule::setSsHeadLoaderSelect(int32_t loader) { driver_.call(adapterOnly(kAdapter.headLoaderSelect))(loader); }
int32_t CSsModule::qrySsHeadLoaderSelect() const { return driver_.query(adapterOnly(kAdapter.headLoaderSelect_Q))(); }
void CSsModule::setSsRampIn(uint16_t in) { driver_.call(adapterOnly(kAdapter.rampIn))(in); }
void CSsModule::qrySsRampIn(uint16_t* in) { *in = driver_.query(adapterOnly(kAdapter.rampIn_Q))(); }

// Moving the head

bool CSsModule::hasPosition(int32_t status, ModuleDriver::Where where) const {
    if (onPlugIn() && status == kPlugInNoPosition) return false;
    driver_.check(status, where);
    return true;
}

void CSsModule::moveSsHomePos() {
    // A plug-in that has no move to the home position gets there by its unload sequence.
    auto function = either(kAdapter.homePos, kPlugIn.homePos);
    driver_.call(needed(function ? function : plugInOnly(kPlugIn.headUnloadSequence)))();
}

void CSsModule::setSsSeekTrack(int32_t track) { driver_.call(either(kAdapter.track, kPlugIn.track))(track); }

int32_t CSsModule::qrySsSeekTrack() const {
    int32_t track = 0;
    auto function = either(kAdapter.track_Q, kPlugIn.track_Q);
    return !function || hasPosition(function(driver_.session(), &track)) ? track : -1;
}

void CSsModule::setSsHeadPos(double radius, double skew, uint16_t lock) {
    driver_.call(adapterOnly(kAdapter.pos))(radius, skew, lock);
    driver_.call(plugInOnly(kPlugIn.headPosition))(radius, skew);
}

void CSsModule::qrySsHeadPos(double* radius, double* skew) const {
    std::tie(*radius, *skew) = std::pair(0.029, 0.0);
    auto function = either(kAdapter.pos_Q, kPlugIn.headPosition_Q);
    if (function && !hasPosition(function(driver_.session(), radius, skew))) *radius = *skew = 0;
}

void CSsModule::convSsTrack2RadiusSkew(int32_t track, double* radius, double* skew) const {
    *radius = *skew = 0;
    driver_.call(either(kAdapter.track2RadiusSkew, kPlugIn.track2RadiusSkew))(track, radius, skew);
}

void CSsModule::waitForSsState() { driver_.call(adapterOnly(kAdapter.wai))(); }

void CSsModule::setSsSettlingTime(int32_t kind, double time) {
    driver_.call(adapterOnly(kAdapter.settlingTime))(kind, time);
}

double CSsModule::qrySsSettlingTime(int32_t kind) { return driver_.query(adapterOnly(kAdapter.settlingTime_Q))(kind); }

// Limits of the stage

void CSsModule::setSsDiskSizeRestriction(uint16_t on) { driver_.call(adapterOnly(kAdapter.diskSizeLimitation))(on); }

void CSsModule::setSsHeadPositionVelocity(double velocity) {
    driver_.call(adapterOnly(kAdapter.stageVelocity))(velocity);
}

void CSsModule::qrySsHeadPositionVelocity(double* velocity) {
    *velocity = driver_.query(adapterOnly(kAdapter.stageVelocity_Q), kStageVelocity)();
}

void CSsModule::qrySsHeadPositionVelocityRange(double* min, double* max) {
    const double slowest = driver_.present() ? kStageVelocity : 0.0004;
    std::tie(*min, *max) = driver_.queryRange(adapterOnly(kAdapter.stageVelocityRange_Q), {slowest, kStageVelocity});
}

void CSsModule::setSsCheckShroudForm(uint16_t on) { driver_.call(adapterOnly(kAdapter.checkShroudForm))(on); }

void CSsModule::qrySsCheckShroudForm(uint16_t* on) {
    *on = driver_.query(adapterOnly(kAdapter.checkShroudForm_Q), !driver_.present())();
}

void CSsModule::setSsShroudForm(double first, double second) {
    driver_.call(adapterOnly(kAdapter.shroudForm))(first, second);
}

void CSsModule::qrySsShroudForm(double* first, double* second) {
    *first = *second = 1.0;
    driver_.call(adapterOnly(kAdapter.shroudForm_Q))(first, second);
}

// Status and sensors

int32_t CSsModule::qrySsStatus() const { return driver_.query(adapterOnly(kAdapter.spinstandStatus_Q))(); }
double CSsModule::qrySsDatIndexDelay() const { return driver_.query(plugInOnly(kPlugIn.dat_indexDelay_Q))(); }

bool CSsModule::isSsSpindleShroudOpen() const {
    // A shroud without a sensor counts as open.
    return driver_.query(either(kAdapter.spindleShroud_Q, kPlugIn.spindleShroud_Q), driver_.present())() != 0;
}

uint16_t CSsModule::isSsIndexPolPos() const {
    if (onPlugIn()) return driver_.query(plugInOnly(kPlugIn.indexPolarity_Q), 1)() != 0;
    const SsType kind = type();
    return kind != SsType::negativeIndex && kind != SsType::twoLoadersNegativeIndex;
}

bool CSsModule::isSsHlmUpFace(bool ignoreError) const {
    int16_t face = 1;
    if (auto function = either(kAdapter.headFaceDir_Q, kPlugIn.headFace_Q)) {
        const int32_t status = function(driver_.session(), &face);
        if (!ignoreError) driver_.check(status);
    }
    return onPlugIn() ? face != 0 : face == 1;
}

uint16_t CSsModule::qrySsHeadCassStat() const {
    auto function = either(kAdapter.headFaceDir_Q, kPlugIn.headFace_Q);
    if (!function) return 1;
    int16_t face = 0;
    const int32_t status = function(driver_.session(), &face);
    if (status != (onPlugIn() ? kPlugInNoCassette : kAdapterNoCassette)) driver_.check(status);
    return status == 0;
}

SsDutType CSsModule::qrySsDutType() {
    const SsDutType dut{driver_.query(plugInOnly(kPlugIn.dutType_Q))()};
    return dut == SsDutType::headStack || dut == SsDutType::other ? dut : SsDutType::headGimbal;
}

uint16_t CSsModule::qrySsLoadable() const {
    if (SsDutType{driver_.query(plugInOnly(kPlugIn.dutType_Q))()} != SsDutType::headStack) return 1;
    return driver_.query(plugInOnly(kPlugIn.stackComb_Q), 1)();
}

// Properties, lines and raw commands of the motion controller

void CSsModule::setSsProp(int32_t id, const double* values) {
    driver_.call(adapterOnly(kAdapter.property))(id, values);
}

void CSsModule::qrySsProp(int32_t id, double* values) const {
    driver_.call(adapterOnly(kAdapter.property_Q))(id, values);
}

void CSsModule::setSsTtlOutput(int32_t line, int32_t level) const {
    driver_.call(needed(adapterOnly(kAdapter.ttlOutput)))(line, level);
}

void CSsModule::qrySsTtlOutput(int32_t line, int32_t* level) {
    driver_.call(needed(adapterOnly(kAdapter.ttlOutput_Q)))(line, level);
}

void CSsModule::qrySsTtlInput(int32_t line, int32_t* level) {
    driver_.call(needed(adapterOnly(kAdapter.ttlInput_Q)))(line, level);
}

void CSsModule::sendSsCommand(const char* command) { driver_.call(needed(adapterOnly(kAdapter.sendCommand)))(command); }

void CSsModule::sendSsQuery(const char* query, char* reply) {
    driver_.call(needed(adapterOnly(kAdapter.sendQuery)))(query, reply);
}

// What the spinstand can do

uint16_t CSsModule::qrySsRampLoadSupport() { return driver_.query(adapterOnly(kAdapter.ramploadSupport_Q))(); }
uint16_t CSsModule::qrySsTiltLoadSupport() const { return driver_.query(adapterOnly(kAdapter.tiltLoadSupport_Q))(); }
uint16_t CSsModule::qrySsHeadFaceSenseSupport() const { return faceSenseSupport_; }
uint16_t CSsModule::qrySsHeadLoadSupport() const { return !onPlugIn() || kPlugIn.headLoad; }
uint16_t CSsModule::qrySsHeadPosSupport() const { return !onPlugIn() || kPlugIn.headPosition; }
uint16_t CSsModule::qrySsHeadPosQuerySupport() const { return !onPlugIn() || kPlugIn.headPosition_Q; }
uint16_t CSsModule::qrySsHeadLoadSequenceSupport() const { return onPlugIn() && kPlugIn.headLoadSequence; }
uint16_t CSsModule::qrySsHeadUnloadSequenceSupport() const { return onPlugIn() && kPlugIn.headUnloadSequence; }

uint16_t CSsModule::qrySsHeadLoadPosSupport() const {
    return !onPlugIn() || (kPlugIn.loadPosition && kPlugIn.loadPosition_Q);
}

uint16_t CSsModule::qrySsHeadLoadQuerySupport() const {
    return onPlugIn() ? kPlugIn.headLoad_Q != nullptr : type() >= SsType::faceBySettingLoadSensor;
}

} // namespace core
