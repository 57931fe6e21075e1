// The component "Vmxt7849.CoDriver": the plug-in interfaces of the micro spinstand, beside its service interface. Each
// method names the interface under which its failures are told, its rule, its work, and the pointers that it checks
// before all else. All calls come on one thread.
#include "interfaces/event_source.h"
#include "interfaces/loading.h"
#include "interfaces/positioning.h"
#include "interfaces/sensors.h"
#include "interfaces/spindle.h"
#include "platform/component/classes.h"
#include "spinstand/micro/component/settings_cache.h"

#include <cmath>
#include <cstdint>
#include <string>

namespace spinstand::micro {

namespace {

using std::int16_t, std::int32_t, std::string;
using namespace rule;

constexpr int16_t kVerticalLoad = 0x1002;
constexpr double kFinePosLimit = 4e-6; // metres
constexpr double kNotGivenAbove = 1e30;

class CCoDriver final
    : public Object<ICoDriver, IFinePosPiezo, ISpinstand, ILoadConfig, IPosition, IFaceSense, IHeadLoader, IInterlock,
                    ISpindle, ISpindleIndex, IClamp, IDiskSizeRestriction, SettingsCache> {

    // The shapes of the methods

    template <typename Interface, typename Work, typename... Checked>
    HRESULT serve(const Rule& rule, Work work, Checked*... checked) {
        return inFrame<Interface>([&] { service_.run(rule, work); }, checked...);
    }

    template <typename Interface, typename Value, typename Work>
    HRESULT ask(const Rule& rule, Value* output, Work work) {
        return serve<Interface>(
            rule, [&] { *output = work(); }, output);
    }

    /// The output is empty after a failure.
    template <typename Interface = ISpinstand, typename Value, typename Work>
    HRESULT clearAndAsk(const Rule& rule, Value* output, Work work) {
        if (output) *output = {};
        return ask<Interface>(rule, output, work);
    }

    template <typename Interface>
    HRESULT speedRange(int32_t* minRpm, int32_t* maxRpm) {
        const auto work = [&] {
            const SpindleBlock spindle = driver().spindle().read();
            *minRpm = rounded(spindle.minRpm);
            *maxRpm = rounded(spindle.maxRpm);
        };
        return serve<Interface>(kDevice, work, minRpm, maxRpm);
    }

    HRESULT identify(Text IdentityBlock::*field, string* text) {
        return clearAndAsk(kIdentify, text, [&] { return string(viewOf(driver().identity().*field)); });
    }

    void initialize() {
        resetBy([this] { operations().initialize(); });
    }

    static HRESULT withoutText(HRESULT result) {
        setErrorInfo(std::nullopt);
        return result;
    }

    // Life cycle, identification, and the way back to the client

    HRESULT get_ViHandle(int32_t* session) override {
        return ask<ICoDriver>(kAlways, session, [&] { return service_.GetSession(); });
    }
    HRESULT Open(const string&) override {
        return serve<ISpinstand>(kOpen, [&] { service_.open(); });
    }
    HRESULT Close() override {
        return serve<ISpinstand>(kClose, [&] { driver().close(); });
    }
    HRESULT Initialize() override {
        return serve<ISpinstand>(kInitialize, [&] { initialize(); });
    }
    HRESULT Reset() override {
        return serve<ISpinstand>(kReset, [&] { initialize(); });
    }
    HRESULT GetDriveState(SsDriveState* state) override {
        return clearAndAsk(kAlways, state, [&] { return service_.GetDriveState(); });
    }
    HRESULT SelfTest(string* message, bool* passed) override {
        if (passed) *passed = false;
        const auto work = [&] {
            operations().unload(service_.isHeadOnDisk());
            *message = "Pass.";
            *passed = true;
        };
        return serve<ISpinstand>(kSelfTest, work, message, passed);
    }
    HRESULT GetHwRevision(string* text) override { return identify(&IdentityBlock::hardwareRevision, text); }
    HRESULT GetSerialNum(string* text) override { return identify(&IdentityBlock::serialNumber, text); }
    HRESULT GetFwRevision(string* text) override {
        return clearAndAsk(kIdentify, text, [&] { return driver().fwRevision_Q(); });
    }
    HRESULT GetDrvRevision(string* text) override {
        return clearAndAsk(kIdentify, text, [&] { return driver().driverRevision_Q(); });
    }
    HRESULT Advise(ISsEvent* sink, int32_t* cookie) override {
        return serve<ISpinstand>(
            kAdvise, [&] { *cookie = events_.advise(sink); }, sink, cookie);
    }
    HRESULT Unadvise(int32_t cookie) override {
        return serve<ISpinstand>(kAdvise, [&] { events_.unadvise(cookie); });
    }

    // Loading

    HRESULT LoadHead() override {
        return inFrame<ISpinstand>([&] { service_.LoadHead(); });
    }
    HRESULT UnloadHead() override {
        return inFrame<ISpinstand>([&] { service_.UnloadHead(); });
    }
    HRESULT GetLoadTypeList(Ids* ids, Names* names) override {
        return serve<ISpinstand>(
            kDevice, [&] { *ids = {kVerticalLoad}, *names = {"Vertical Load"}; }, ids, names);
    }
    HRESULT GetLoadType(int16_t* id) override {
        return clearAndAsk(kSetting, id, [] { return kVerticalLoad; });
    }
    HRESULT SetLoadType(int16_t id) override {
        return serve<ISpinstand>(kSetting, [&] {
            if (id != kVerticalLoad) throw Failure{E_INVALIDARG};
        });
    }
    HRESULT GetLoadConfig(SsLoadConfigType type, SsRadiusSkew* place, int32_t* rpm) override {
        const auto work = [&] {
            *place = positions().GetLoadConfig(type);
            *rpm = kAtTargetRpm;
        };
        return serve<ILoadConfig>(kSetting, work, place, rpm);
    }
    HRESULT SetLoadConfig(SsLoadConfigType type, const SsRadiusSkew* place, int32_t rpm) override {
        const auto work = [&] {
            positions().SetLoadConfig(type, place->Radius);
            // The skew follows from the radius, and the spindle keeps its speed.
            if (std::abs(place->Skew) <= kNotGivenAbove || rpm != kAtTargetRpm) throw Failure{kArgumentIgnored};
        };
        return serve<ILoadConfig>(kDevice, work, place);
    }
    HRESULT GetHeadLoader(bool* lowered) override {
        return ask<IHeadLoader>(kDevice, lowered, [&] { return kHeadLowered.get(port()); });
    }
    HRESULT SetHeadLoader(bool lowered) override {
        return serve<IHeadLoader>(lowered ? kLowerHead : kLiftHead,
                                  [&] { operations().SetHeadLoader(lowered, service_.isAtHome()); });
    }

    // The disk and the head's place on it

    HRESULT SeekTrack(int32_t track) override {
        return serve<ISpinstand>(kSeek, [&] { positions().SeekTrack(track); });
    }
    HRESULT SeekPosition(const SsRadiusSkew* place) override {
        return serve<IPosition>(
            kSeek, [&] { positions().SeekPosition(place->Radius); }, place);
    }
    HRESULT GetPosition(int32_t* track, SsRadiusSkew* place) override {
        const auto work = [&] {
            const Position position = positions().GetPosition();
            *track = position.track;
            *place = position.place;
        };
        return serve<ISpinstand>(kDevice, work, track, place);
    }
    HRESULT Track2RadiusSkew(int32_t track, SsRadiusSkew* place) override {
        return clearAndAsk(kSetting, place, [&] { return positions().Track2RadiusSkew(track); });
    }
    HRESULT GetDiskSize(double* min, double* max) override {
        return serve<ISpinstand>(
            kDevice, [&] { *min = positions().disk().min, *max = positions().disk().max; }, min, max);
    }
    HRESULT GetDataArea(SsDataArea* area) override {
        return clearAndAsk(kSetting, area, [&] { return positions().dataArea(); });
    }
    HRESULT SetDataArea(const SsDataArea* area) override {
        return serve<ISpinstand>(
            kSetting, [&] { positions().SetDataArea(*area); }, area);
    }
    HRESULT GetDiskSizeRestriction(bool* on) override {
        return ask<IDiskSizeRestriction>(kSetting, on, [&] { return positions().diskSizeRestriction; });
    }
    HRESULT SetDiskSizeRestriction(bool on) override {
        return serve<IDiskSizeRestriction>(kSetting, [&] { positions().diskSizeRestriction = on; });
    }

    // The fine positioner

    HRESULT GetFinePosLimit(double* limit) override {
        return clearAndAsk(kDevice, limit, [] { return kFinePosLimit; });
    }
    HRESULT GetCalibrationData(Reals* volts, Reals* metres) override {
        return serve<IFinePosPiezo>(
            kDevice, [&] { putCalibrationTable(driver().piezo(), volts, metres); }, volts, metres);
    }
    HRESULT GetControlData(Reals* lth, Reals* ta, Reals* ks, Reals* lstep, Reals* tstep) override {
        const auto work = [&] { putPairs(driver().piezo().control.pairs, {lth, ta, ks, lstep, tstep}); };
        return serve<IFinePosPiezo>(kDevice, work, lth, ta, ks, lstep, tstep);
    }
    HRESULT GetResolutionCoef(double* coefficient) override {
        return clearAndAsk<IFinePosPiezo>(kDevice, coefficient, [&] { return driver().resolutionCoef_Q(); });
    }

    // The spindle

    HRESULT GetStateAtHome(SsSpindleMode* mode) override {
        return clearAndAsk(kSetting, mode, [&] { return operations().stateAtHome(); });
    }
    HRESULT SetStateAtHome(SsSpindleMode mode) override {
        return serve<ISpinstand>(kModeAtHome, [&] { operations().SetStateAtHome(mode, service_.isAtHome()); });
    }
    HRESULT GetSpindleSpeedRange(int32_t* min, int32_t* max) override { return speedRange<ISpinstand>(min, max); }
    HRESULT GetSpeedRange(int32_t* min, int32_t* max) override { return speedRange<ISpindle>(min, max); }
    HRESULT GetSpindleRpm(int32_t* rpm) override {
        return clearAndAsk(kDevice, rpm, [&] { return operations().GetSpindleRpm(); });
    }
    HRESULT GetSpeed(int32_t* rpm) override {
        return ask<ISpindle>(kDevice, rpm, [&] { return operations().GetSpindleRpm(); });
    }
    HRESULT SetSpindleRpm(int32_t rpm) override {
        return inFrame<ISpinstand>([&] { service_.SetSpindleRpm(rpm); });
    }
    HRESULT SetSpeed(int32_t rpm) override {
        return inFrame<ISpindle>([&] { service_.SetSpindleRpm(rpm); });
    }
    HRESULT GetMotorState(bool* on) override {
        return ask<ISpindle>(kDevice, on, [&] { return port().run(command::kSpindleMotorQ) == kMotorRuns; });
    }
    HRESULT SetMotorState(bool on) override {
        return serve<ISpindle>(on ? kStartMotor : kStopMotor,
                               [&] { port().run(command::kSpindleMotor, on ? kMotorRuns : kMotorStandby); });
    }
    HRESULT GetDirection(SsSpindleDirection* direction) override {
        return ask<ISpindle>(kDevice, direction,
                             [&] { return SsSpindleDirection{port().is(command::kCounterClockwiseQ)}; });
    }
    HRESULT SetDirection(SsSpindleDirection) override { return withoutText(E_NOTIMPL); }
    HRESULT GetAccelRange(int32_t* min, int32_t* max) override {
        return withoutText(min && max ? E_NOTIMPL : E_POINTER);
    }
    HRESULT GetAccel(int32_t* accel) override {
        return accel ? withoutText(E_NOTIMPL) : inFrame<ISpindle>([] {}, accel);
    }
    HRESULT SetAccel(int32_t) override { return withoutText(E_NOTIMPL); }
    /// Leaves the client's own idea of the edge in place.
    HRESULT GetIndexEdge(bool* rising) override {
        return inFrame<ISpindleIndex>([] {}, rising);
    }
    HRESULT GetDiskClamp(bool* on) override {
        return ask<IClamp>(kDevice, on, [&] { return operations().GetDiskClamp(); });
    }
    HRESULT SetDiskClamp(bool on) override {
        return serve<IClamp>(on ? kClampDisk : kReleaseDisk,
                             [&] { on ? operations().clamp() : operations().release(); });
    }

    // Sensors

    /// There is no sensor for it: this is the setting.
    HRESULT SenseFace(SsHeadFaceType* face) override {
        return ask<IFaceSense>(kDevice, face, [&] { return faceOf(driver().factory().faceDown); });
    }
    HRESULT GetInterlock(bool* active) override {
        return ask<IInterlock>(kSetting, active, [&] { return operations().GetInterlock(); });
    }

    CK7849Service& service() override { return service_; }
    CK7849Driver& driver() { return service_.driver(); }
    CK7849UsbPort& port() { return driver().port(); }
    Operations& operations() { return service_.operations(); }
    Positions& positions() { return operations().positions; }

    EventSource events_;
    CK7849Service service_{[this](SsEventType event) { return events_.cast(this, event); }};
};

constexpr ComponentClass kCoDriver = {.classId = "{F950761E-F6B7-4E39-A9D3-54629C5646D4}",
                                      .name = kMicroSpinstandClass,
                                      .versionedName = "Vmxt7849.CoDriver.1",
                                      .title = "CoDriver Class",
                                      .typeLibrary = "{1E9889BA-D7E7-44CD-9456-C953B76C19AF}",
                                      .create = [] { return (new CCoDriver)->identity(); }};

} // namespace

} // namespace spinstand::micro

K7300_COMPONENT(spinstand::micro::kCoDriver)
