// The core's route to a component, put together as the test system does it, over the scripted spinstand.
#pragma once

#include "core/spinstand/component/drive_manager.h"
#include "core/spinstand/drive.h"
#include "core/spinstand/route.h"
#include "core/system/system_module.h"
#include "platform/component/classes.h"
#include "tests/core/component/scripted_spinstand.h"
#include "tests/support/environment.h"
#include "tests/support/expect_status.h"

#include <gmock/gmock.h>

#include <cstdio>
#include <memory>
#include <string>
#include <vector>

namespace test {

using namespace interfaces;
using Doubles = std::vector<double>;

/// "80001003 method": code and description of what a call throws; empty when it succeeds.
template <typename Call>
std::string errorOf(Call call) {
    try {
        call();
        return "";
    } catch (const core::CTestErrorInfo& error) {
        char code[9];
        std::snprintf(code, sizeof code, "%08X", static_cast<unsigned>(error.qryCode()));
        return code + std::string(*error.qryDesc() ? " " : "") + error.qryDesc();
    }
}
#define EXPECT_ERROR(call, text) EXPECT_EQ(test::errorOf([&] { call; }), text)

class RouteTest : public testing::Test {
protected:
    void SetUp() override {
        ASSERT_STATUS(registerLibrary("scripted_spinstand"), 0);
        script() = {};
        script().outputs = {{"Advise", {7}},
                            {"GetDiskSize", {0.01, 0.05}},
                            {"GetDiskSizeRestriction", {true}},
                            {"GetSpindleSpeedRange", {2400, 15000}},
                            {"GetSpindleRpm", {7200}},
                            {"GetDataArea", {SsDataArea{0.02, 1000, 1e-5}}},
                            {"GetPosition", {5, SsRadiusSkew{0.03, 2}}},
                            {"GetLoadTypeList", {std::vector<std::int16_t>{0, 1}, std::vector<std::string>{"a", "b"}}}};
        script().effects["LoadHead"] = [] { state(SSDRIVE_HEADONDISK); };
        script().effects["UnloadHead"] = [] { state(SSDRIVE_SSSTOP); };
        state(SSDRIVE_SSSTOP);
        platform::copyText(record.rsrcName, "ASRL1::INSTR");
    }
    void TearDown() override { system.reset(); } // before its manager

    static void state(SsDriveState code) { script().outputs["GetDriveState"] = {code}; }

    void create(const char* name = "Test.Scripted") {
        const core::CSsProgId route(core::SsDriverType::com, name);
        system->CreateSsModule(route);
        system->setSsDriveManager(&manager);
        drive.CreateDrv(route);
    }
    void initDrive() {
        drive.init(system.get(), &manager);
        drive.reset();
        script().take();
    }
    void open(const char* name = "Test.Scripted") {
        create(name);
        system->ssInit(record, 0, "");
        initDrive();
    }

    struct Drive : core::Ck7300DrvBridge {
        using Ck7300DrvBridge::checkDriveOff, Ck7300DrvBridge::checkDriveOn, Ck7300DrvBridge::checkHomePos;
    };

    Environment environment;
    core::RsrcType record;
    std::unique_ptr<core::CSysModule> system = std::make_unique<core::CSysModule>();
    core::CDriveManager manager{system.get()};
    Drive drive;
};

} // namespace test
