// The simulated micro spinstand, and its component made by name on a thread of its own.
#pragma once

#include "interfaces/loading.h"
#include "interfaces/micro_service.h"
#include "interfaces/positioning.h"
#include "interfaces/sensors.h"
#include "interfaces/spindle.h"
#include "interfaces/spinstand.h"
#include "platform/component/apartment.h"
#include "platform/component/classes.h"
#include "rig/k7849.h"
#include "tests/support/environment.h"
#include "tests/support/expect_status.h"
#include "tests/support/instrument_log.h"

#include <gmock/gmock.h>

#include <functional>
#include <optional>
#include <string>

namespace test {

using namespace interfaces;
using rig::Fault;
using DeviceState = rig::K7849::State;

class MicroDevice : public testing::Test {
protected:
    MicroDevice() {
        // The comment makes it a new bench for every test, and so a new device.
        environment.bench(std::string(rig::kMicroSpinstand) + " K7849 # " +
                          environment.directory().filename().string());
        viOpenDefaultRM(&manager_);
        device = rig::instrument<rig::K7849>(rig::kMicroSpinstand);
        device->startLog();
    }
    ~MicroDevice() override { viClose(manager_); }

    /// The packets since the last look: "38, 11 01".
    std::string sent() {
        std::string all;
        for (const std::string& packet : takeLog(*device))
            all += (all.empty() ? "" : ", ") + packet;
        return all;
    }
    /// For tests that swing the arm about and care nothing for the head.
    void liftHead() {
        device->change([](DeviceState& state) { state.loader = spinstand::micro::command::kLoaderUp.yes; });
    }
    void setRegister(int address, std::uint8_t value) {
        device->change([&](DeviceState& state) { state.registers[address] = value; });
    }

    Environment environment;
    std::shared_ptr<rig::K7849> device;

private:
    ViSession manager_ = VI_NULL;
};

class EventSink final : public Object<ISsEvent> {
public:
    HRESULT OnSsEvent(ISpinstand*, SsEventType event) override { return onEvent(event); }
    std::function<HRESULT(SsEventType)> onEvent;
};

class MicroComponent : public MicroDevice {
protected:
    void SetUp() override {
        ASSERT_STATUS(registerLibrary("vmxt7849_32.dll"), 0);
        apartment.emplace([] { return createInstance("Vmxt7849.CoDriver"); });
        stand = as<ISpinstand>();
        service = as<IVmxK7849SvcEx>();
    }

    void open() { succeed(stand->Open("")); }
    void initialize() {
        open();
        succeed(stand->Initialize());
    }
    void load() {
        initialize();
        succeed(stand->LoadHead());
    }
    /// A step on the way, whose packets are of no interest.
    void succeed(HRESULT result) {
        EXPECT_STATUS(result, 0);
        sent();
    }
    HRESULT seek(double radius) {
        const SsRadiusSkew place = {radius, 0};
        return as<IPosition>()->SeekPosition(&place);
    }

    template <typename Interface>
    Ref<Interface> as() {
        return require<Interface>(apartment->object());
    }

    /// What a method gives through its last parameter.
    template <typename Interface, typename... Parameters, typename... Arguments>
    auto get(HRESULT (Interface::*method)(Parameters...), Arguments... arguments) {
        std::remove_pointer_t<std::tuple_element_t<sizeof...(Arguments), std::tuple<Parameters...>>> value{};
        EXPECT_STATUS((*as<Interface>().*method)(arguments..., &value), 0);
        return value;
    }
    SsDriveState state() { return get(&ISpinstand::GetDriveState); }
    static std::string errorText() { return takeErrorInfo().value().description; }

    std::optional<Apartment> apartment;
    Ref<ISpinstand> stand;
    Ref<IVmxK7849SvcEx> service;
};

} // namespace test
