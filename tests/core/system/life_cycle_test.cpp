// The module aggregate opens, resets, tests and closes its modules, and routes the signals between them.
#include "platform/settings.h"
#include "tests/core/system/fake_machine.h"
#include "tests/support/expect_status.h"

using namespace core;
using test::Calls;
using CoreSystemLife = test::FakeMachine;

TEST_F(CoreSystemLife, IndexComesFromOutsideOnlyWithASpinstand) {
    open({kHeadInterface});
    EXPECT_EQ(sent("headPosFineStat"), 0);
    EXPECT_EQ(sent("indSour"), 1);
    open({kHeadInterface, kAdapter});
    EXPECT_EQ(sent("indSour"), 0);
}

TEST_F(CoreSystemLife, CloseReachesEveryModuleAndThrowsTheFirstFailure) {
    open({kFilter, kAdapter, kParametric, kCounter});
    during = [&](const std::string&) {
        const std::uint32_t session = driver.lastSession();
        driver.statuses["close"] = session == records[1].session   ? 0xBFFC0D34
                                   : session == records[2].session ? 0xBFFF003E
                                                                   : 0;
    };
    EXPECT_ERROR(system.close(count(), records.data()), 0xBFFF0015, "");
    EXPECT_EQ(calls({"close"}).size(), 4u);
    EXPECT_STATUS(records[2].status, 0xBFFF003E);
    for (const RsrcType& record : records)
        EXPECT_EQ(system.qryInstrSession(record.moduleType), 0u);
}

TEST_F(CoreSystemLife, SelfTestGoesOnAfterAFailure) {
    open({kFilter, kAdapter, kParametric});
    driver.texts["self_test"] = {"Fine"};
    during = [&](const std::string&) {
        driver.statuses["self_test"] = driver.lastSession() == records[1].session ? 0xBFFC0D50 : 0;
    };
    system.selftest(count(), records.data());
    EXPECT_STATUS(records[1].status, 0x80000006);
    EXPECT_STATUS(records[2].status, 0);
    EXPECT_STREQ(records[2].selfTestMessage, "Fine");
}

TEST_F(CoreSystemLife, RefusesInstrumentsThatDoNotExist) {
    open({});
    char text[256];
    EXPECT_ERROR(system.qryInstrSession(InstrType::none), 0x80001003, "");
    EXPECT_ERROR(system.qryInstrRevision(InstrType{-1}, text, text), 0x80001003, "");
    EXPECT_ERROR(system.qrySubModuleIdn(SubModuleType{9}, text, text, text), 0x80001003, "");
}

TEST_F(CoreSystemLife, NewerHeadInterfaceNeedsTheCableCoefficient) {
    platform::deleteRegValue(std::string(platform::kProductKey) + "Calibration", "coef");
    EXPECT_ERROR(open({kHeadInterface}), 0x8000111E, "Cable Calibration Coef");
    system.close(count(), records.data());
    open({kOldHeadInterface});
    system.calData().setCalDataEnable(1);
    EXPECT_EQ(system.calData().qryCalDataEnable(), 0);
}

TEST_F(CoreSystemLife, ResetBringsBackTheDefaultsAndSendsThemAgain) {
    open({kHeadInterface, kGenerator, kReadChannel});
    system.setRpm(7200);
    system.setSensStimMode(1);
    system.setWritDataPolMode(ModuleWritDataPolModeType{1});
    system.setBertReadErrRep(1);
    EXPECT_EQ(calls({"readErrRep"}), Calls{});
    reset();
    EXPECT_EQ(calls({"readErrRep"}), Calls{"readErrRep 1"});
    EXPECT_EQ(system.qryRpm(), 6000);
    EXPECT_EQ(system.qrySensStimMode(), 0);
    system.setWritDataPolMode(ModuleWritDataPolModeType{1}); // the module has forgotten it
    EXPECT_EQ(commands().size(), 1u);
}

TEST_F(CoreSystemLife, WriteDataTakeTheWayThatTheRevisionsAllow) {
    const struct {
        Instrument generator, readChannel;
        bool external;
        SsIfWritDataSourType source;
        int gate;
    } cases[] = {
        {kGenerator, kOldReadChannel, false, SsIfWritDataSourType::dataGenerator, 1},
        {kGenerator, kReadChannel, true, SsIfWritDataSourType::readChannel, 1},
        {kOldGenerator, kReadChannel, false, SsIfWritDataSourType::readChannel, 1},
        {kOldGenerator, kOldReadChannel, false, SsIfWritDataSourType::readChannel, 0},
    };
    driver.answers["bufBdWritDataFflStat_Q"] = {1}; // a buffer board with two inputs
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        open({kHeadInterface, c.generator, c.readChannel});
        system.setSsIfWritDataSour(c.source);
        system.setSsIfWritGateSour(ModuleWriteGateType{c.gate});
        const Calls expected = commands();
        ASSERT_EQ(expected.size(), 2u);
        system.setDataSourExt(!c.external);
        commands();
        system.setDataSourExt(c.external ? 5 : 0);
        EXPECT_THAT(commands(), testing::IsSupersetOf(expected));
        system.setDataSourExt(c.external);
        EXPECT_EQ(commands(), Calls{});
        system.close(count(), records.data());
    }
}

TEST_F(CoreSystemLife, ASwitchThatOnlySomeModulesTookIsSentAgainEitherWay) {
    open({kHeadInterface, kOldGenerator, kOldReadChannel});
    const std::function<void(bool)> switches[] = {[&](bool on) { system.setDataSourExt(on); },
                                                  [&](bool on) { system.setOutpFlipFlop(on); }};
    for (const auto& set : switches) {
        set(true);
        commands();
        set(false);
        const Calls back = commands();
        ASSERT_GE(back.size(), 2u);
        const std::string last = back.back().substr(0, back.back().find(' '));
        driver.statuses[last] = 0xBFFC0D13;
        EXPECT_LT(test::errorOf([&] { set(true); }).qryCode(), 0);
        driver.statuses[last] = 0;
        commands();
        set(false);
        EXPECT_EQ(commands(), back);
    }
}

TEST_F(CoreSystemLife, ResistanceKeepsTheStatusOfItsMeasurement) {
    open({kHeadInterface});
    double ohms = -1;
    EXPECT_STATUS(system.qryReadHeadDcr(&ohms), 0x80001005);
    driver.answers["measDCR"] = {42};
    system.measReadHeadDcr(0.001);
    EXPECT_STATUS(system.qryReadHeadDcr(&ohms), 0);
    EXPECT_EQ(ohms, 42);

    driver.statuses["measDCR"] = 0x80001104;
    EXPECT_ERROR(system.measReadHeadDcr(0.001), 0x8000111B, "sense stimulus mode");
    EXPECT_STATUS(system.qryReadHeadDcr(&ohms), 0x80001005);
    driver.statuses["measDCR"] = 0x80001111;
    EXPECT_ERROR(system.measWriteHeadDcr(0.001), 0x80001111, "");
    EXPECT_STATUS(system.qryWriteHeadDcr(&ohms), 0x80001111);
    EXPECT_EQ(ohms, 0);
}

TEST_F(CoreSystemLife, OnlyAHeadStackHasChannelsToChooseFrom) {
    std::int16_t min = -1, max = -1;
    open({});
    EXPECT_ERROR(system.qryHeadAmpChannelRange(&min, &max), 0x8000111F, "Multi Channel");
    driver.answers["haChannel_Q"] = {2, 3};
    driver.answers["haChannelRange_Q"] = {0, 7};
    for (int dutType : {0, 1}) {
        driver.answers["dutType_Q"] = {static_cast<double>(dutType)};
        open({kHeadInterface, kPlugIn});
        system.qryHeadAmpChannelRange(&min, &max);
        EXPECT_EQ(max - min, dutType == 1 ? 7 : 0);
    }
    system.setHeadAmpChannel(5);
    EXPECT_EQ(commands(), Calls{"haChannel 5 3"});
    EXPECT_EQ(system.qryHeadAmpChannel(), 5);

    driver.statuses["haChannel"] = 0x80001111; // the module may have taken it all the same
    EXPECT_ERROR(system.setHeadAmpChannel(6), 0x80001111, "");
    EXPECT_EQ(commands(), (Calls{"haChannel 6 3", "haChannel 5 3"}));
}

TEST_F(CoreSystemLife, TheWriteDataGoOffAlsoWhenTheCurrentsDoNot) {
    open({kHeadInterface, kOldGenerator});
    driver.statuses["currStat"] = 0x80001111;
    EXPECT_ERROR(system.setOutputState(1), 0x80001111, "");
    EXPECT_ERROR(system.setOutputState(0), 0x80001111, "");
    EXPECT_EQ(commands(), (Calls{"currStat 1", "currStat 0", "outpStat 0"}));
}
