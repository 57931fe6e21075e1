// The head between the spinstand and the head interface: who loads it, who senses it, and its fine positioner.
#include "tests/core/system/fake_machine.h"

using namespace core;
using test::Calls;
using CoreSystemHead = test::FakeMachine;

TEST_F(CoreSystemHead, KindOfSpinstandSaysWhoLoadsAndWhoSenses) {
    open({kOldHeadInterface, kAdapter});
    Calls heard;
    during = [&](const std::string& call) {
        const char* who = driver.lastSession() == records[0].session ? "interface " : "spinstand ";
        if (call.starts_with("headLoad")) heard.push_back(who + call);
    };
    const std::pair<double, Calls> cases[] = {
        {0, {"interface headLoad 1", "interface headLoad_Q"}},
        {2, {"spinstand headLoad 1", "interface headLoad_Q", "interface headLoad_Q"}},
        {4, {"spinstand headLoad 1", "spinstand headLoad_Q"}},
        {15, {"spinstand headLoaderSelect 0", "spinstand headLoad 1", "spinstand headLoad_Q"}},
    };
    for (const auto& [type, expected] : cases) {
        driver.answers["spinstandType_Q"] = {type};
        system.setHeadLoad(1, 7200); // the spindle stands, so the speed does not count
        EXPECT_EQ(system.qryHeadLoad(), 1);
        EXPECT_EQ(std::exchange(heard, {}), expected) << type;
    }
    EXPECT_EQ(calls({"rpm"}), Calls{});
}

TEST_F(CoreSystemHead, LoadsNothingWithoutASpinstand) {
    driver.answers["headLoad_Q"] = {1};
    open({kOldHeadInterface});
    system.setHeadLoad(1, -1);
    EXPECT_EQ(commands(), Calls{});
    EXPECT_EQ(system.qryHeadLoad(), 0);
}

TEST_F(CoreSystemHead, SpinstandWithoutAHeadInterfaceUsesItsOwnLoaderOrRefuses) {
    open({kAdapter});
    for (double type : {4, 2}) { // with a sensor and without
        driver.answers["spinstandType_Q"] = {type};
        for (std::uint16_t load : {1, 0}) {
            system.setHeadLoad(load, -1);
            EXPECT_EQ(commands(), Calls{"headLoad " + std::to_string(load)});
            EXPECT_EQ(system.qryHeadLoad(), load);
        }
    }
    driver.answers["spinstandType_Q"] = {0};
    EXPECT_ERROR(system.setHeadLoad(0, -1), 0x8000111B, "The head is loaded by the head interface");
}

TEST_F(CoreSystemHead, NegativeIndexOfASpinstandIsToldToTheHeadInterface) {
    open({kHeadInterface, kAdapter});
    for (auto [type, expected] : {std::pair(5.0, Calls{"indPol 0"}), {11.0, Calls{}}}) {
        driver.answers["spinstandType_Q"] = {type};
        reset();
        EXPECT_EQ(calls({"indPol"}), expected);
    }
}

TEST_F(CoreSystemHead, FinePositionerHasTheSpinstandsCoefficientOnlyOnTheDisk) {
    driver.answers["microPosContCoef_Q"] = {0.9};
    open({kHeadInterface, kAdapter});
    system.updateFinePositionInfo(1);
    system.updateFinePositionInfo(0);
    EXPECT_EQ(commands(), (Calls{"headPosFineCoef 0.9", "headPosFineCoef 1"}));
}

TEST_F(CoreSystemHead, FinePositionerTurnsOverWithTheHeadOnSomeSpinstands) {
    open({kHeadInterface, kAdapter});
    for (auto [type, reversed] : {std::pair(1, 1), {5, 1}, {10, 0}, {11, 0}}) {
        driver.answers["spinstandType_Q"] = {static_cast<double>(type)};
        system.setHeadPosContPol(0);
        EXPECT_EQ(sent("headPosFineContPol"), reversed) << type;
    }
}

TEST_F(CoreSystemHead, SettlingTimesAreTheSpinstands) {
    open({kAdapter});
    system.setSettlingTime(0x00200002, 120);
    EXPECT_EQ(commands(), Calls{"settlingTime 2 120"});
    EXPECT_ERROR(system.setSettlingTime(0x00100002, 120.5), 0x80001003, "");
    EXPECT_ERROR(system.qrySettlingTime(0x00100002), 0x80001003, "Settling Time: Invalid Element Code");
}

TEST_F(CoreSystemHead, OlderHeadInterfaceAddsTheUsersSettlingTimeToTheSpinstands) {
    driver.answers["microPosContData_Q"] = {1, 2, 0.005};
    open({kOldHeadInterface, kAdapter});
    system.setPiezContData(0.25);
    EXPECT_EQ(commands(), Calls{"dataPiezCont 1 2 0.255"});
}
