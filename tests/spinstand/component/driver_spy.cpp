#include "tests/spinstand/component/driver_spy.h"

#include "platform/library.h"
#include "tkr7840.h"

#include <sstream>

using test::spy;

namespace {

enum class Noted { no, yes };

template <typename... Arguments>
int32_t pass(Noted noted, const char* function, uint32_t session, Arguments... arguments) {
    std::ostringstream call;
    call << function + sizeof "tkr7840";
    ((call << ' ' << arguments), ...);
    if (noted == Noted::yes) spy.note(call.str());
    if (!spy.failing.empty() && call.str().starts_with(spy.failing)) return static_cast<int32_t>(spy.failure);
    static const auto driver = platform::Library::load("tkr7840_32.dll");
    return driver->function<int32_t (*)(uint32_t, Arguments...)>(function)(session, arguments...);
}

} // namespace

int32_t tkr7840_spindleMotor(uint32_t id, int16_t on) { return pass(Noted::yes, __func__, id, on); }
int32_t tkr7840_spindleDirection(uint32_t id, int16_t way) { return pass(Noted::yes, __func__, id, way); }
int32_t tkr7840_RPM(uint32_t id, double rpm) { return pass(Noted::yes, __func__, id, rpm); }
int32_t tkr7840_diskClamp(uint32_t id, int16_t on) { return pass(Noted::yes, __func__, id, on); }
int32_t tkr7840_headLoad(uint32_t id, int16_t load) { return pass(Noted::yes, __func__, id, load); }
int32_t tkr7840_homePosition(uint32_t id) { return pass(Noted::yes, __func__, id); }
int32_t tkr7840_stageVelocity(uint32_t id, double speed) { return pass(Noted::yes, __func__, id, speed); }
int32_t tkr7840_moveHeadToRampLoadPosition(uint32_t id) { return pass(Noted::yes, __func__, id); }
int32_t tkr7840_moveHeadToMediaLoadPosition(uint32_t id) { return pass(Noted::yes, __func__, id); }
int32_t tkr7840_seekPosition(uint32_t id, double radius, double skew, int16_t lock) {
    return pass(Noted::yes, __func__, id, radius, skew, lock);
}

int32_t tkr7840_wai(uint32_t id) { return pass(Noted::no, __func__, id); }
int32_t tkr7840_reset_nohoming(uint32_t id) { return pass(Noted::no, __func__, id); }
int32_t tkr7840_ramploadSupport_Q(uint32_t id, int16_t* has) { return pass(Noted::no, __func__, id, has); }
int32_t tkr7840_spinstandType_Q(uint32_t id, int16_t* type) {
    const int32_t status = pass(Noted::no, __func__, id, type);
    *type = spy.type.value_or(*type);
    return status;
}
