#include "tests/core/component/scripted_spinstand.h"

#include "interfaces/cassette.h"
#include "interfaces/loading.h"
#include "interfaces/positioning.h"
#include "interfaces/sensors.h"
#include "interfaces/spindle.h"
#include "platform/component/classes.h"

#include <sstream>

namespace test {

using namespace interfaces;

Script& script() {
    static Script one;
    return one;
}

namespace {

class ScriptedCall {
public:
    explicit ScriptedCall(const char* method) : method_(method) { text_ << method; }

    template <typename... Arguments>
    HRESULT operator()(const Arguments&... arguments) {
        (take(arguments), ...);
        if (!method_.starts_with("Get")) script().calls += (script().calls.empty() ? "" : ", ") + text_.str();
        if (const auto result = static_cast<HRESULT>(script().results[method_])) {
            setErrorInfo(ErrorInfo{"", "", method_});
            return result;
        }
        if (const auto& effect = script().effects[method_]) effect();
        return S_OK;
    }

private:
    template <typename Value>
    void take(const Value& input) {
        if constexpr (requires { text_ << input; }) text_ << ' ' << input;
    }
    template <typename Value>
    void take(Value* const& output) {
        const auto& values = script().outputs[method_];
        if (next_ < values.size()) *output = std::any_cast<Value>(values[next_++]);
    }
    void take(const SsRadiusSkew* const& position) { text_ << ' ' << position->Radius << ' ' << position->Skew; }
    void take(const SsDataArea* const&) {}
    void take(const SsHgaDimension* const&) {}
    void take(ISsEvent* const& sink) { script().events = Ref(sink); }
    void take(ISsIfModSensorCallback* const& callback) { script().sensors = Ref(callback); }

    const std::string method_;
    std::ostringstream text_;
    std::size_t next_ = 0;
};

#define SCRIPTED(name, ...)                                                                                            \
    K7300_SIGNATURE(name, __VA_ARGS__) override { return ScriptedCall(#name)(K7300_EACH(K7300_ARGUMENT, __VA_ARGS__)); }

class ScriptedSpinstand final
    : public Object<ISpinstand, ISsIfModSensor, IPosition, IFinePosPiezo, IFinePosDigital16, IDiskSizeRestriction,
                    ILoadConfig, IRamploadConfig, IHeadLoader, IRamp, ISpindle, IClamp, IDatExt, ICassetteType,
                    ICassetteDimension, IInterlock> {
    HRESULT QueryInterface(const InterfaceId& wanted, IUnknown** found) override {
        const auto refusal = script().refusals.find(wanted.guid);
        return refusal == script().refusals.end() ? Object::QueryInterface(wanted, found) : refusal->second;
    }

    K7300_SPINSTAND_METHODS(SCRIPTED)
    K7300_SS_IF_MOD_SENSOR_METHODS(SCRIPTED)
    K7300_POSITION_METHODS(SCRIPTED)
    K7300_FINE_POS_PIEZO_METHODS(SCRIPTED) // the digital positioner's one method among them
    K7300_DISK_SIZE_RESTRICTION_METHODS(SCRIPTED)
    K7300_LOAD_CONFIG_METHODS(SCRIPTED)
    K7300_RAMPLOAD_CONFIG_METHODS(SCRIPTED)
    K7300_HEAD_LOADER_METHODS(SCRIPTED)
    K7300_RAMP_METHODS(SCRIPTED)
    K7300_SPINDLE_METHODS(SCRIPTED)
    K7300_CLAMP_METHODS(SCRIPTED)
    K7300_DAT_EXT_METHODS(SCRIPTED)
    K7300_CASSETTE_TYPE_METHODS(SCRIPTED)
    K7300_CASSETTE_DIMENSION_METHODS(SCRIPTED)
    K7300_INTERLOCK_METHODS(SCRIPTED)
};

constexpr ComponentClass kClass = {.classId = "{AAAAAAAA-0000-0000-0000-000000000005}",
                                   .name = "Test.Scripted",
                                   .versionedName = "Test.Scripted.1",
                                   .title = "Scripted spinstand",
                                   .create = [] { return (new ScriptedSpinstand)->identity(); }};

} // namespace
} // namespace test

K7300_COMPONENT(test::kClass)
