// The component "Vmxt784x.CoDriver": the plug-in interfaces over the spinstand driver. Each method names the interface
// under which its failures are told, the pointers that it checks, and its work. Any thread may call; one at a time
// is served.
#include "interfaces/cassette.h"
#include "interfaces/loading.h"
#include "interfaces/positioning.h"
#include "interfaces/sensors.h"
#include "interfaces/spindle.h"
#include "interfaces/spinstand.h"
#include "platform/component/classes.h"
#include "spinstand/component/drive.h"

#include <cmath>
#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <numbers>
#include <string>
#include <vector>

namespace spinstand::component {

namespace {

using platform::Failure;
using std::int32_t;
using Doubles = std::vector<double>;

constexpr char kVersionedName[] = "Vmxt784x.CoDriver.1";
constexpr double kFinePosLimit = 6e-6;
constexpr SsDriveState kAnyState = 0;

std::string describe(HRESULT result) { return CSsErrorInfo(result, ".\\CoDriver").description; }
constexpr MethodFrame kFrame = {kVersionedName, describe};
constexpr MethodFrame kOpenFrame = {kVersionedName, describe, kOpenFailed};

class CCoDriver final
    : public Object<ISpinstand, IFinePosPiezo, IPosition, ILoadConfig, IRamploadConfig, IStageSpeed, ISpindleAccel,
                    IDriveConfig, ICassetteType, ICassetteDimension, IHgaDimension, ICassetteInhibitMargin,
                    IShroudAvoidanceCheck, IDiskSizeRestriction, IFaceSense, IInterlock, IExtIO, ISpindleShroud,
                    ISsIfModSensor, IHeadLoader, ISpindle, IAdditionalWaiting> {

    // The shapes of the methods

    /// The state is checked first, then the pointers among `checked`.
    template <typename Interface, SsDriveState needed = SSDRIVE_INITIALIZED, typename Work, typename... Checked>
    HRESULT serve(Work work, const Checked&... checked) {
        return kFrame.run<Interface>([&] {
            std::lock_guard lock(mutex_);
            const std::shared_ptr<CDrive> inUse = drive_; // a call-back may close it
            if (!isState(state(), needed)) throw Failure{resultWithout(needed)};
            platform::requirePointers(E_POINTER, checked...);
            work();
        });
    }

    /// A method that is a function of the driver with the same arguments.
    template <typename Interface, typename Function, typename... Arguments>
    HRESULT pass(Function function, Arguments... arguments) {
        return serve<Interface>([&] { vaq().call(function, arguments...); }, arguments...);
    }

    /// A method that is a query of the driver with one output of another type: a flag, or a number that is cut off.
    template <typename Interface, typename Query, typename Result>
    HRESULT convert(Query query, Result* result) {
        return serve<Interface>([&] { *result = static_cast<Result>(vaq().ask(query)); }, result);
    }

    template <typename Interface, typename Query>
    HRESULT wholeRange(Query query, int32_t* minimum, int32_t* maximum) {
        return serve<Interface>([&] { put(vaq().wholeRange(query), minimum, maximum); }, minimum, maximum);
    }

    template <typename Value>
    static void put(platform::BasicRange<Value> range, Value* minimum, Value* maximum) {
        range.copyTo(minimum, maximum);
    }

    HRESULT whenOpened(void (CDrive::*operation)()) {
        return serve<ISpinstand, kAnyState>([&] {
            if (drive_) std::invoke(operation, *drive_);
        });
    }

    HRESULT identify(const std::string& known, std::string* text) {
        return serve<ISpinstand, SSDRIVE_OPEN>([&] { *text = known; }, text);
    }

    template <typename Query>
    HRESULT ttlLevel(Query query, int32_t channel, SsTtlLevel* level) {
        const auto work = [&] {
            int32_t read = 0;
            vaq().call(query, channel, &read);
            *level = read == 1 ? SSTTL_HIGH : SSTTL_LOW;
        };
        return serve<IExtIO>(work, level);
    }

    // Life cycle, identification, and the ways back to the client

    HRESULT Open(const std::string& resource) override {
        return kOpenFrame.run<ISpinstand>([&] {
            std::lock_guard lock(mutex_);
            if (!drive_) drive_ = std::make_shared<CDrive>(resource, client_);
            identification_ = vaq().identification();
        });
    }
    HRESULT Close() override {
        return serve<ISpinstand, kAnyState>([&] { drive_.reset(); });
    }
    HRESULT Initialize() override { return whenOpened(&CDrive::Initialize); }
    HRESULT Reset() override { return whenOpened(&CDrive::Reset); }
    HRESULT GetDriveState(SsDriveState* code) override {
        return serve<ISpinstand, kAnyState>([&] { *code = state(); }, code);
    }
    HRESULT SelfTest(std::string* message, bool* passed) override {
        const auto work = [&] {
            std::int16_t result = 0;
            char text[CVaq::kTextSize] = "";
            vaq().call(tkr7840_self_test, &result, text);
            *passed = result == 0;
            *message = text;
        };
        return serve<ISpinstand>(work, message, passed);
    }
    HRESULT GetHwRevision(std::string* text) override { return identify(identification_.controllerLibrary, text); }
    HRESULT GetFwRevision(std::string* text) override { return identify(identification_.firmware, text); }
    HRESULT GetDrvRevision(std::string* text) override { return identify(identification_.driver, text); }
    HRESULT GetSerialNum(std::string* text) override { return identify(identification_.extraText, text); }

    HRESULT Advise(ISsEvent* sink, int32_t* cookie) override {
        return serve<ISpinstand, SSDRIVE_OPEN>([&] { *cookie = client_.events.advise(sink); }, cookie, sink);
    }
    HRESULT Unadvise(int32_t cookie) override {
        return serve<ISpinstand, SSDRIVE_OPEN>([&] { client_.events.unadvise(cookie); });
    }
    HRESULT HasSensorCallback(bool* isSet) override {
        return serve<ISsIfModSensor>([&] { *isSet = static_cast<bool>(client_.sensors); }, isSet);
    }
    HRESULT SetSensorCallback(ISsIfModSensorCallback* callback) override {
        return serve<ISsIfModSensor>([&] { client_.sensors = Ref(callback); }, callback);
    }
    HRESULT ReleaseSensorCallback() override {
        return serve<ISsIfModSensor>([&] { client_.sensors = {}; });
    }

    // Loading

    HRESULT LoadHead() override { return whenOpened(&CDrive::LoadHead); }
    HRESULT UnloadHead() override { return whenOpened(&CDrive::UnloadHead); }
    HRESULT GetLoadTypeList(std::vector<std::int16_t>* ids, std::vector<std::string>* names) override {
        const auto work = [&] {
            ids->clear();
            names->clear();
            for (const CLoadManager::Entry& entry : drive_->loadManager.GetEntries()) {
                ids->push_back(entry.id);
                names->push_back(entry.name);
            }
        };
        return serve<ISpinstand>(work, ids, names);
    }
    HRESULT GetLoadType(std::int16_t* id) override {
        return serve<ISpinstand>([&] { *id = drive_->loadManager.GetSelected().id; }, id);
    }
    HRESULT SetLoadType(std::int16_t id) override {
        return serve<ISpinstand>([&] { drive_->loadManager.Select(id); });
    }
    HRESULT GetLoadConfig(SsLoadConfigType type, SsRadiusSkew* position, int32_t* rpm) override {
        const auto work = [&] {
            const LoadConfig& config = settings().config(type);
            *position = config.position;
            *rpm = config.rpm;
        };
        return serve<ILoadConfig>(work, position, rpm);
    }
    HRESULT SetLoadConfig(SsLoadConfigType type, const SsRadiusSkew* position, int32_t rpm) override {
        return serve<ILoadConfig>([&] { settings().config(type) = {*position, rpm}; }, position);
    }
    HRESULT GetRampLoadSpeed(double* speed) override {
        return serve<IRamploadConfig>([&] { *speed = settings().GetRampLoadSpeed(); }, speed);
    }
    HRESULT SetRampLoadSpeed(double speed) override {
        return serve<IRamploadConfig>([&] {
            if (speed == 0 || std::isnan(speed)) throw Failure{E_POINTER}; // not E_INVALIDARG: clients know it so
            settings().SetRampLoadSpeed(speed);
        });
    }
    HRESULT GetHeadLoader(bool* lowered) override {
        return serve<IHeadLoader>([&] { *lowered = drive_->loadManager.GetSelected().loader->headLoad_Q(); }, lowered);
    }
    HRESULT SetHeadLoader(bool lowered) override {
        return serve<IHeadLoader>([&] { drive_->SetHeadLoader(lowered); });
    }

    // The disk and the head's place on it

    HRESULT SeekTrack(int32_t track) override {
        return serve<ISpinstand, SSDRIVE_HEADONDISK>([&] { drive_->stage.SeekTrack(track); });
    }
    HRESULT SeekPosition(const SsRadiusSkew* position) override {
        return serve<IPosition, SSDRIVE_HEADONDISK>([&] { drive_->stage.SeekPosition(*position); }, position);
    }
    HRESULT GetPosition(int32_t* track, SsRadiusSkew* position) override {
        return serve<ISpinstand>([&] { *position = drive_->stage.GetPosition(*track); }, track, position);
    }
    HRESULT Track2RadiusSkew(int32_t track, SsRadiusSkew* at) override {
        return serve<ISpinstand>([&] { vaq().call(tkr7840_track2RadiusSkew, track, &at->Radius, &at->Skew); }, at);
    }
    HRESULT GetDiskSize(double* minRadius, double* maxRadius) override {
        return serve<ISpinstand>([&] { put(vaq().diskRadii(), minRadius, maxRadius); }, minRadius, maxRadius);
    }
    HRESULT GetDataArea(SsDataArea* area) override {
        return serve<ISpinstand>([&] { *area = vaq().dataArea(); }, area);
    }
    HRESULT SetDataArea(const SsDataArea* area) override {
        return serve<ISpinstand>([&] { vaq().dataArea(*area); }, area);
    }
    HRESULT GetDiskSizeRestriction(bool* on) override {
        return convert<IDiskSizeRestriction>(tkr7840_diskSizeLimitation_Q, on);
    }
    HRESULT SetDiskSizeRestriction(bool on) override {
        return pass<IDiskSizeRestriction>(tkr7840_diskSizeLimitation, on);
    }
    HRESULT GetStageSpeedRange(double* minimum, double* maximum) override {
        return pass<IStageSpeed>(tkr7840_stageVelocityRange_Q, minimum, maximum);
    }
    HRESULT GetStageSpeed(double* speed) override { return pass<IStageSpeed>(tkr7840_stageVelocity_Q, speed); }
    HRESULT SetStageSpeed(double speed) override { return pass<IStageSpeed>(tkr7840_stageVelocity, speed); }
    HRESULT GetDrivePivot(double* toCenter, double* toGap) override {
        return pass<IDriveConfig>(tkr7840_driveParamPivot_Q, toCenter, toGap);
    }
    HRESULT SetDrivePivot(double toCenter, double toGap) override {
        return pass<IDriveConfig>(tkr7840_driveParamPivot, toCenter, toGap);
    }
    HRESULT GetDriveRadiusSkew(SsRadiusSkew* a, SsRadiusSkew* b) override {
        return serve<IDriveConfig>(
            [&] { vaq().call(tkr7840_driveParamAngle_Q, &a->Radius, &b->Radius, &a->Skew, &b->Skew); }, a, b);
    }
    HRESULT SetDriveRadiusSkew(const SsRadiusSkew* a, const SsRadiusSkew* b) override {
        return serve<IDriveConfig>([&] { vaq().call(tkr7840_driveParamAngle, a->Radius, b->Radius, a->Skew, b->Skew); },
                                   a, b);
    }
    HRESULT Wait() override { return pass<IAdditionalWaiting>(tkr7840_wai); }
    HRESULT GetSettlingTime(int32_t kind, double* seconds) override {
        return pass<IAdditionalWaiting>(tkr7840_settlingTime_Q, kind, seconds);
    }
    HRESULT SetSettlingTime(int32_t kind, double seconds) override {
        return pass<IAdditionalWaiting>(tkr7840_settlingTime, kind, seconds);
    }

    // The fine positioner

    HRESULT GetFinePosLimit(double* limit) override {
        return serve<ISpinstand, kAnyState>([&] { *limit = kFinePosLimit; }, limit);
    }
    HRESULT GetCalibrationData(Doubles* voltages, Doubles* positions) override {
        return serve<IFinePosPiezo>([&] { vaq().piezoCalibration(*voltages, *positions); }, voltages, positions);
    }
    HRESULT GetControlData(Doubles* lth, Doubles* ta, Doubles* ks, Doubles* lstep, Doubles* tstep) override {
        const auto work = [&] {
            *lth = *ta = *ks = *lstep = *tstep = {};
            for (const PiezoControlRow& row : drive_->type.piezoControlData(vaq())) {
                lth->push_back(row.lth);
                ta->push_back(row.ta);
                ks->push_back(row.ks);
                lstep->push_back(row.lstep);
                tstep->push_back(row.tstep);
            }
        };
        return serve<IFinePosPiezo>(work, lth, ta, ks, lstep, tstep);
    }
    HRESULT GetResolutionCoef(double* coefficient) override {
        const auto work = [&] {
            const double size = 1 / std::cos(vaq().position().Skew * std::numbers::pi / 180);
            *coefficient = drive_->type.isResolutionPositive(vaq()) ? size : -size;
        };
        return serve<IFinePosPiezo>(work, coefficient);
    }

    // The spindle

    HRESULT GetStateAtHome(SsSpindleMode* mode) override {
        return serve<ISpinstand>([&] { *mode = settings().modeAtHome; }, mode);
    }
    HRESULT SetStateAtHome(SsSpindleMode mode) override {
        return serve<ISpinstand>([&] { drive_->SetStateAtHome(mode); });
    }
    HRESULT GetSpindleSpeedRange(int32_t* minRpm, int32_t* maxRpm) override {
        return wholeRange<ISpinstand>(tkr7840_RPMRange_Q, minRpm, maxRpm);
    }
    HRESULT GetSpindleRpm(int32_t* rpm) override {
        return serve<ISpinstand>([&] { *rpm = settings().GetTargetRpm(); }, rpm);
    }
    HRESULT SetSpindleRpm(int32_t rpm) override {
        return serve<ISpinstand>([&] { drive_->SetSpindleRpm(rpm); });
    }
    HRESULT GetSpindleAccelRange(int32_t* minimum, int32_t* maximum) override {
        return wholeRange<ISpindleAccel>(tkr7840_spindleAccelRange_Q, minimum, maximum);
    }
    HRESULT GetSpindleAccel(int32_t* accel) override { return convert<ISpindleAccel>(tkr7840_spindleAccel_Q, accel); }
    HRESULT SetSpindleAccel(int32_t accel) override { return pass<ISpindleAccel>(tkr7840_spindleAccel, accel); }
    HRESULT GetSpeedRange(int32_t* minRpm, int32_t* maxRpm) override { return GetSpindleSpeedRange(minRpm, maxRpm); }
    HRESULT GetSpeed(int32_t* rpm) override { return GetSpindleRpm(rpm); }
    HRESULT SetSpeed(int32_t rpm) override { return SetSpindleRpm(rpm); }
    HRESULT GetAccelRange(int32_t* least, int32_t* most) override { return GetSpindleAccelRange(least, most); }
    HRESULT GetAccel(int32_t* accel) override { return GetSpindleAccel(accel); }
    HRESULT SetAccel(int32_t accel) override { return SetSpindleAccel(accel); }
    HRESULT GetMotorState(bool* on) override {
        return serve<ISpindle>([&] { *on = drive_->GetMotorState(); }, on);
    }
    HRESULT SetMotorState(bool on) override {
        return serve<ISpindle>([&] { drive_->SetMotorState(on); });
    }
    HRESULT GetDirection(SsSpindleDirection* direction) override {
        return serve<ISpindle>([&] { *direction = SsSpindleDirection{vaq().ask(tkr7840_spindleDirection_Q) != 0}; },
                               direction);
    }
    HRESULT SetDirection(SsSpindleDirection direction) override {
        return serve<ISpindle>([&] {
            if (vaq().ask(tkr7840_spindleMotor_Q)) throw Failure{kWrongState};
            vaq().call(tkr7840_spindleDirection, direction != 0);
        });
    }
    HRESULT GetSpindleShroud(bool* state) override { return convert<ISpindleShroud>(tkr7840_spindleShroud_Q, state); }

    // Head, cassette and shroud

    HRESULT GetCassetteType(std::string* type) override {
        const auto work = [&] {
            char name[CVaq::kTextSize] = "";
            vaq().call(tkr7840_hgaCassette_Q, name);
            *type = name;
        };
        return serve<ICassetteType>(work, type);
    }
    HRESULT SetCassetteType(const std::string& type) override {
        return pass<ICassetteType>(tkr7840_hgaCassette, type.c_str());
    }
    HRESULT GetCassetteDimension(double* offsetX, double* offsetY, Doubles* formX, Doubles* formY) override {
        const auto work = [&] {
            const Outline outline = vaq().cassetteDimension_Q(offsetX, offsetY);
            *formX = outline.x;
            *formY = outline.y;
        };
        return serve<ICassetteDimension>(work, offsetX, offsetY, formX, formY);
    }
    HRESULT SetCassetteDimension(double offsetX, double offsetY, const Doubles& formX, const Doubles& formY) override {
        return serve<ICassetteDimension>([&] {
            if (formX.size() != formY.size() || formX.size() > CVaq::kOutlinePoints) throw Failure{E_INVALIDARG};
            vaq().cassetteDimension(offsetX, offsetY, {formX, formY});
        });
    }
    HRESULT GetHgaDimension(SsHgaDimension* hga) override {
        const auto work = [&] {
            vaq().call(tkr7840_hgaDimension_Q, &hga->Dimension1, &hga->Dimension2, &hga->Dimension3, &hga->Dimension4,
                       &hga->Dimension5);
        };
        return serve<IHgaDimension>(work, hga);
    }
    HRESULT SetHgaDimension(const SsHgaDimension* hga) override {
        const auto work = [&] {
            vaq().call(tkr7840_hgaDimension, hga->Dimension1, hga->Dimension2, hga->Dimension3, hga->Dimension4,
                       hga->Dimension5);
        };
        return serve<IHgaDimension>(work, hga);
    }
    HRESULT GetInhibitMargin(double* margin) override {
        return pass<ICassetteInhibitMargin>(tkr7840_inhibitMargin_Q, margin);
    }
    HRESULT SetInhibitMargin(double margin) override {
        return pass<ICassetteInhibitMargin>(tkr7840_inhibitMargin, margin);
    }
    HRESULT GetShroudForm(double* first, double* second) override {
        return pass<IShroudAvoidanceCheck>(tkr7840_shroudForm_Q, first, second);
    }
    HRESULT SetShroudForm(double first, double second) override {
        return pass<IShroudAvoidanceCheck>(tkr7840_shroudForm, first, second);
    }
    HRESULT GetCheckShroudForm(bool* on) override {
        return convert<IShroudAvoidanceCheck>(tkr7840_checkShroudForm_Q, on);
    }
    HRESULT SetCheckShroudForm(bool on) override { return pass<IShroudAvoidanceCheck>(tkr7840_checkShroudForm, on); }

    // Sensors and lines

    HRESULT SenseFace(SsHeadFaceType* face) override {
        return serve<IFaceSense>(
            [&] { *face = drive_->elements.faceSensor->senseFace() ? SSHEADFACE_UPFACE : SSHEADFACE_DOWNFACE; }, face);
    }
    HRESULT GetInterlock(bool* active) override {
        return serve<IInterlock>([&] { *active = drive_->GetInterlock(); }, active);
    }
    HRESULT GetTtlOutput(int32_t line, SsTtlLevel* level) override {
        return ttlLevel(tkr7840_ttlOutput_Q, line, level);
    }
    HRESULT GetTtlInput(int32_t line, SsTtlLevel* level) override { return ttlLevel(tkr7840_ttlInput_Q, line, level); }
    HRESULT SetTtlOutput(int32_t line, SsTtlLevel level) override {
        return serve<IExtIO>([&] {
            if (level != SSTTL_LOW && level != SSTTL_HIGH) throw Failure{E_INVALIDARG};
            vaq().call(tkr7840_ttlOutput, line, level);
        });
    }

    SsDriveState state() const { return drive_ ? drive_->state() : SSDRIVE_CLOSED; }
    CVaq& vaq() { return drive_->vaq; }
    CDriveSettings& settings() { return drive_->settings; }

    // Guards all below, over a whole method: a sequence must not be cut into. So the client's sinks are called with it
    // held, and it is recursive for those that call back.
    std::recursive_mutex mutex_;
    Client client_{.source = this};
    Identification identification_;
    std::shared_ptr<CDrive> drive_; // null while closed
};

constexpr ComponentClass kCoDriver = {.classId = "{F3B48897-8BBD-436A-98F8-BAA1851DBECD}",
                                      .name = "Vmxt784x.CoDriver",
                                      .versionedName = kVersionedName,
                                      .title = "CoDriver Class",
                                      .typeLibrary = "{4A883D44-E29A-4AF9-8CD4-AF2E90C53A6C}",
                                      .create = [] { return (new CCoDriver)->identity(); }};

} // namespace

} // namespace spinstand::component

K7300_COMPONENT(spinstand::component::kCoDriver)
