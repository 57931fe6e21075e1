// The driver component, made by name on a thread of its own, over a simulated spinstand with a 95 mm disk.
#pragma once

#include "interfaces/cassette.h"
#include "interfaces/loading.h"
#include "interfaces/positioning.h"
#include "interfaces/sensors.h"
#include "interfaces/spindle.h"
#include "interfaces/spinstand.h"
#include "platform/component/apartment.h"
#include "platform/component/classes.h"
#include "tests/spinstand/component/driver_spy.h"
#include "tests/spinstand/controller/spinstand_fixture.h"
#include "tests/support/expect_status.h"

#include <gmock/gmock.h>

#include <functional>
#include <optional>
#include <string>

namespace test {

using namespace interfaces;
using testing::HasSubstr;

/// A client's two sinks. Events go into the spy's list, so that their place among the moves shows.
class Listener final : public Object<ISsEvent, ISsIfModSensorCallback> {
public:
    HRESULT OnSsEvent(ISpinstand*, SsEventType event) override {
        spy.note("event " + std::to_string(event));
        return event == refused ? E_FAIL : S_OK;
    }
    HRESULT QueryHeadFace(SsHeadFaceType* sensed) override {
        *sensed = face;
        return faceResult;
    }
    HRESULT QueryHeadLoad(bool* loaded) override {
        *loaded = loadSensor();
        return S_OK;
    }

    std::uint32_t references() {
        AddRef();
        return Release();
    }

    SsEventType refused{};
    SsHeadFaceType face = SSHEADFACE_DOWNFACE;
    HRESULT faceResult = S_OK;
    std::function<bool()> loadSensor = [] { return false; };
};

class ComponentTest : public SpinstandTest {
protected:
    void SetUp() override {
        spy = {};
        ASSERT_STATUS(registerLibrary("vmxt784x.dll"), 0);
        apartment.emplace([] { return createInstance("Vmxt784x.CoDriver"); });
        stand = require<ISpinstand>(apartment->object());
    }

    void initialize(const std::string& settings = "", const std::string& type = "k") {
        stand->Close();
        bench(type, settings);
        ASSERT_STATUS(stand->Open(kLine), 0);
        ASSERT_STATUS(stand->Initialize(), 0);
    }

    /// Initialised, with a cassette and the listener: all that a load needs.
    void prepare(const std::string& settings = "", const std::string& type = "k") {
        initialize(settings, type);
        mountCassette();
        std::int32_t cookie = 0;
        ASSERT_STATUS(stand->Advise(listener.get(), &cookie), 0);
        spy.take();
    }

    void mountCassette() {
        const SsHgaDimension hga = {0.06, 0.001, 0.002, 0, 0.005};
        ASSERT_STATUS(as<IHgaDimension>()->SetHgaDimension(&hga), 0);
        ASSERT_STATUS(as<ICassetteType>()->SetCassetteType("K7846_88137"), 0);
    }

    void load() {
        ASSERT_STATUS(stand->LoadHead(), 0);
        spy.take();
    }

    template <typename Interface>
    Ref<Interface> as() {
        return require<Interface>(*stand);
    }

    /// What a method with one output gives.
    template <typename Interface, typename Value>
    Value get(HRESULT (Interface::*method)(Value*)) {
        Value value{};
        EXPECT_STATUS((*as<Interface>().*method)(&value), 0);
        return value;
    }
    SsDriveState state() { return get(&ISpinstand::GetDriveState); }
    static std::string errorText() { return takeErrorInfo().value().description; }

    Ref<Listener> listener = make<Listener>();
    std::optional<Apartment> apartment;
    Ref<ISpinstand> stand;
};

} // namespace test
