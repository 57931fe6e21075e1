// The smallest spinstand component with which a session opens, loads the head and seeks: ISpinstand, and one of the
// two fine positioners. It has no hardware; a maker puts his where the state changes, and adds an interface for each
// feature that his spinstand has. All calls come on one thread, so it needs no lock.
#include "interfaces/event_source.h"
#include "interfaces/positioning.h"
#include "interfaces/spinstand.h"
#include "platform/component/classes.h"

#include <cstdint>
#include <string>
#include <vector>

using namespace interfaces;
using std::int16_t;
using std::int32_t;

namespace {

constexpr int16_t kNormalLoad = 0;
constexpr int32_t kSlowest = 2400, kFastest = 15000;
constexpr MethodFrame kFrame = {.source = "Example.Spinstand.1", .describe = [](HRESULT) { return std::string(); }};

class SmallestSpinstand final : public Object<ISpinstand, IFinePosDigital16> {
    /// The work may throw an Error: the client gets its result and its text.
    template <typename Work>
    HRESULT when(SsDriveState needed, Work work) {
        return kFrame.run<ISpinstand>([&] {
            if (!isState(state_, needed)) throw Error{{resultWithout(needed)}, "Not in this state"};
            work();
        });
    }

    template <typename Value>
    static HRESULT put(Value* output, const Value& value) {
        if (output) *output = value;
        return output ? S_OK : E_POINTER;
    }
    template <typename First, typename Second>
    static HRESULT put(First* output, const First& first, Second* other, const Second& second) {
        return failed(put(output, first)) ? E_POINTER : put(other, second);
    }

    HRESULT Open(const std::string& /*resource*/) override {
        if (state_ == SSDRIVE_CLOSED) state_ = SSDRIVE_UNKNOWN;
        return S_OK;
    }
    HRESULT Close() override {
        return when(SSDRIVE_OPEN, [&] { state_ = SSDRIVE_CLOSED; });
    }
    HRESULT Initialize() override { return Reset(); }
    HRESULT Reset() override {
        return when(SSDRIVE_OPEN, [&] { goHome(SSSPINDLE_STOP); });
    }
    HRESULT Advise(ISsEvent* sink, int32_t* cookie) override { return put(cookie, events_.advise(sink)); }
    HRESULT Unadvise(int32_t cookie) override {
        return when(SSDRIVE_OPEN, [&] { events_.unadvise(cookie); });
    }

    // The client switches the currents through the head on these events.
    HRESULT LoadHead() override {
        return when(SSDRIVE_INITIALIZED, [&] {
            check(events_.cast(this, SSEVENT_LOAD));
            state_ = SSDRIVE_HEADONDISK;
        });
    }
    HRESULT UnloadHead() override {
        return when(SSDRIVE_INITIALIZED, [&] {
            events_.cast(this, SSEVENT_UNLOAD);
            goHome(modeAtHome_);
        });
    }
    HRESULT SeekTrack(int32_t track) override {
        return when(SSDRIVE_HEADONDISK, [&] {
            if (track < 0 || track > area_.MaxTrack) throw Error{{E_INVALIDARG}, "No such track"};
            track_ = track;
        });
    }
    HRESULT SetStateAtHome(SsSpindleMode mode) override {
        if (mode != SSSPINDLE_STOP && mode != SSSPINDLE_STANDBY && mode != SSSPINDLE_RUN) return E_INVALIDARG;
        modeAtHome_ = mode;
        if (isState(state_, SSDRIVE_ATHOMEPOS)) goHome(mode);
        return S_OK;
    }
    HRESULT SetSpindleRpm(int32_t rpm) override {
        return rpm < kSlowest || rpm > kFastest ? E_INVALIDARG : put(&rpm_, rpm);
    }
    HRESULT SetDataArea(const SsDataArea* area) override { return area ? put(&area_, *area) : E_POINTER; }
    HRESULT SetLoadType(int16_t id) override { return id == kNormalLoad ? S_OK : E_INVALIDARG; }

    HRESULT GetDriveState(SsDriveState* state) override { return put(state, state_); }
    HRESULT GetStateAtHome(SsSpindleMode* mode) override { return put(mode, modeAtHome_); }
    HRESULT GetPosition(int32_t* track, SsRadiusSkew* at) override { return put(track, track_, at, placeOf(track_)); }
    HRESULT Track2RadiusSkew(int32_t track, SsRadiusSkew* at) override { return put(at, placeOf(track)); }
    HRESULT GetDataArea(SsDataArea* area) override { return put(area, area_); }
    HRESULT GetDiskSize(double* inner, double* outer) override { return put(inner, 0.0125, outer, 0.0475); }
    HRESULT GetSpindleRpm(int32_t* rpm) override { return put(rpm, rpm_); }
    HRESULT GetSpindleSpeedRange(int32_t* min, int32_t* max) override { return put(min, kSlowest, max, kFastest); }
    HRESULT GetLoadType(int16_t* id) override { return put(id, kNormalLoad); }
    HRESULT GetLoadTypeList(std::vector<int16_t>* ids, std::vector<std::string>* names) override {
        return put(ids, {kNormalLoad}, names, {"Normal Load"});
    }
    HRESULT GetFinePosLimit(double* limit) override { return put(limit, 6e-6); }
    HRESULT GetResolutionCoef(double* coefficient) override { return put(coefficient, 1.0); }
    HRESULT SelfTest(std::string* message, bool* passed) override { return put(message, {}, passed, true); }
    HRESULT GetHwRevision(std::string* text) override { return put(text, {"none"}); }
    HRESULT GetFwRevision(std::string* text) override { return put(text, {"none"}); }
    HRESULT GetDrvRevision(std::string* text) override { return put(text, {"1.0"}); }
    HRESULT GetSerialNum(std::string* text) override { return put(text, {}); }

    void goHome(SsSpindleMode mode) { state_ = SSDRIVE_ATHOMEPOS | mode; }
    /// Track 0 is the outermost.
    SsRadiusSkew placeOf(int32_t track) const {
        return {area_.InnerRadius + (area_.MaxTrack - track) * area_.Pitch, 0};
    }

    EventSource events_;
    SsDriveState state_ = SSDRIVE_CLOSED;
    SsSpindleMode modeAtHome_ = SSSPINDLE_STOP;
    SsDataArea area_ = {0.0215, 8000, 3e-6};
    int32_t track_ = 0;
    int32_t rpm_ = 5400;
};

constexpr ComponentClass kClass = {.classId = "{5B0C7E52-3D1A-4C8F-9A64-0E7D21B9C3F8}", // make a new one for yours
                                   .name = "Example.Spinstand",
                                   .versionedName = "Example.Spinstand.1",
                                   .title = "The smallest spinstand",
                                   .create = [] { return (new SmallestSpinstand)->identity(); }};

} // namespace

K7300_COMPONENT(kClass)
