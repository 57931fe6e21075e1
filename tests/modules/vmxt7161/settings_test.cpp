// The session, and the commands of a few numbers: what the module gets, what is refused before, what reads back.
#include "tests/modules/traffic.h"
#include "tests/modules/vmxt7161/fixture.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <utility>

namespace {

using namespace testing;
using test::out;
using test::real;

#define CALL(name, ...) test::Call(#name "(" #__VA_ARGS__ ")", vmxt7161_##name __VA_OPT__(, ) __VA_ARGS__)

constexpr char kPlace[] = ".\\vmxt7161.cpp (", kOutside[] = "Out of Range .\\vmxt7161.cpp (",
               kInvalid[] = "Invalid Parameter .\\vmxt7161.cpp (";

struct K7161Settings : K7161 {
    test::Traffic traffic() const { return {*module, "dsp ", vmxt7161_error_query, session}; }

    template <typename Value>
    Value ask(std::int32_t (*query)(std::uint32_t, Value*)) const {
        Value value{};
        EXPECT_STATUS(query(session, &value), 0);
        return value;
    }
};

TEST_F(K7161Settings, EachSendsItsCommand) {
    const double volts[] = {-10, 10}, positions[] = {2e-6, -2e-6}, coefficients[] = {0.5};
    const std::pair<test::Call, std::string> rows[] = {
        {CALL(indPol, 1), "100 1"},
        {CALL(indSour, 1), "101 1"},
        {CALL(indTrigDel, 0.026), "102 " + real(0.026f)},
        {CALL(sectCoun, 4096), "103 4096"},
        {CALL(sectTime, 4e-7), "104 " + real(4e-7f)},
        {CALL(trackTime, 0.1), "300 " + real(0.1f)},
        {CALL(measTrigDest, 0x200), "110 512"},
        {CALL(measTrigDel, 1e-4), "111 " + real(1e-4f)},
        {CALL(segLoopMode, 7), "350 7"},
        {CALL(headPosFineImm, -7.5e-6), "130 " + real(-7.5e-6f)},
        {CALL(headPosFineZero, 1e-6), "160 " + real(1e-6f)},
        {CALL(headPosFineContPol, 1), "127 1"},
        {CALL(headPosFineCoef, -2), "128 " + real(-2)},
        {CALL(headPosFineUserSettleTime, 10), "165 " + real(10)},
        {CALL(headPosFineUserSettleTime_Q, out), "166"},
        {CALL(headPosFineStat, 5), "173 1"},
        {CALL(headPosFineStat_Q, out), "174"},
        {CALL(headPosFineMoveConfig, 1, 1, coefficients), "126 1 1 " + real(0.5)},
        {CALL(calDataPiez, 2, volts, positions),
         "124 2 0 " + real(-10) + " " + real(2e-6f) + " " + real(10) + " " + real(-2e-6f)},
        {CALL(writGateSour, 2), "200 2"},
        {CALL(bufBdWritDataSour, 1, 0), "210 1 0"},
        {CALL(bufBdDCMonSour, 1), "221 1"},
        {CALL(bufBdDCMonSour_Q, out), "222"},
        {CALL(bufBdWritDataPolMode, 1), "241 1"},
        {CALL(bufBdDcMon_Q, 1, out, out), "2020 1"},
        {CALL(currStat, 0), "250 0"},
        {CALL(readGain_Q, out), "255"},
        {CALL(inpImp_Q, out), "257"},
        {CALL(sensStimRange_Q, 2, out, out), "258 2"},
        {CALL(writCurrRange_Q, out, out), "259"},
        {CALL(sensStimSupp_Q, 1, out, out), "260 1"},
        {CALL(sensDCRRef, 0.1), "280 " + real(0.1f) + "; 259; 258 0; 258 1; 258 2; 255; 257"},
        {CALL(sensDCRRef_Q, out), "281"},
        {CALL(writDCRRef, 1000), "282 " + real(1000) + "; 259; 258 0; 258 1; 258 2; 255; 257"},
        {CALL(writDCRRef_Q, out), "283"},
        {CALL(sensStimPolWrit, 7, 2), "630 2"},
        {CALL(sensCurrPolWrit_Q, out), "631"},
        {CALL(haChannel, 2, 3), "611 2 3"},
        {CALL(haChannel_Q, out, out), "612"},
        {CALL(haChannelRange_Q, out, out), "632"},
        {CALL(haIoStat, 2, 9), "613 2 9"},
        {CALL(haIoStat_Q, 2, out), "614 2"},
        {CALL(haIoSignalName_Q, 1, out), "615 1"},
        {CALL(haReg, 31, 15, 0, -2), "603 5; 621 31 15 0 -2; 259; 258 0; 258 1; 258 2; 255; 257"},
        {CALL(haReg_Q, 0, 4, 4, out), "603 5; 622 0 4 4"},
        {CALL(haInfoStat_Q, 3, out), "603 3"},
        {CALL(haInfoFileName_Q, 3, out), "604 14"},
        {CALL(headAmpFaultStat_Q, out), "231"},
        {CALL(headAmpStatus_Q, out), "640"},
        {CALL(initFreeRun, 1, -0x8000, 9, 0, 0, 0, 9, 9, 9), "150 1 -32768 " + real(9) + " 0 0 0"},
        {CALL(aborFreeRun), "151 0"},
    };
    for (const auto& [call, commands] : rows)
        traffic().sends(call, commands, kPlace);
}

TEST_F(K7161Settings, WhatIsOutsideItsRangeNeverReachesTheModule) {
    const double rising[] = {-1, 0, 1}, falling[] = {1, 0, -1}, level[] = {0, 1, 1}, tooHigh[] = {0, 1, 10.1};
    const test::Call rows[] = {
        CALL(indPol, 2),
        CALL(indSour, -1),
        CALL(indTrigDel, 1.9e-7),
        CALL(sectCoun, 0),
        CALL(sectCoun, 4097),
        CALL(sectTime, 0.0261),
        CALL(trackTime, NAN),
        CALL(measTrigDest, 3),
        CALL(measTrigDest, 0x400),
        CALL(measTrigDel, 1.1e-4),
        CALL(headPosFineImm, 7.6e-6),
        CALL(headPosFineZero, -7.6e-6),
        CALL(headPosFineContPol, 2),
        CALL(headPosFineUserSettleTime, 10.1),
        CALL(headPosFineMoveConfig, 3, 1, rising),
        CALL(headPosFineMoveConfig, 0, 1, rising),
        CALL(headPosFineMoveConfig, 2, 21, rising),
        CALL(calDataPiez, 1, rising, rising),
        CALL(calDataPiez, 52, rising, rising),
        CALL(calDataPiez, 3, falling, rising),
        CALL(calDataPiez, 3, tooHigh, rising),
        CALL(calDataPiez, 3, rising, level),
        CALL(bufBdWritDataPolMode, 3),
        CALL(bufBdDcMon_Q, 2, out, out),
        CALL(writCurrImm, 0.1001),
        CALL(writCurrImm, -1e-9),
        CALL(sensDCRRef, 0.09),
        CALL(writDCRRef, 1001),
        CALL(haReg, 32, 0, 0, 0),
        CALL(haReg, 0, 16, 0, 0),
        CALL(haReg, 0, 3, 4, 0),
        CALL(haReg_Q, 0, 3, -1, out),
        CALL(haBoardInfo, 4, 0, 0, "", 0, 0, "", 0, "", 0),
        CALL(haBoardInfoEx, 1, 0, 0, "", 0, 0, "", 0, "", 0, 3),
        CALL(haCalInfoWritCurr, 0, 6, out, out, out, 0, 0),
        CALL(haCalInfoWritCurr, 0, -1, out, out, out, 0, 0),
        CALL(haCalInfoGain, 9, 1, out, out, out),
        CALL(haCalInfoGain, 1, 5, out, out, out),
    };
    for (const test::Call& call : rows)
        traffic().fails(call, kOutOfRange, kOutside);
    for (const test::Call& call :
         {CALL(subModuleInfo_Q, 4, out, out, out, out, out), CALL(saveHaInfo, 6), CALL(haInfoFileName_Q, 1, out),
          CALL(haCalInfoSensDCR, 0, 1, 1), CALL(haCalInfoSensDCR, NAN, 1, 1),
          CALL(haCalInfoSensStim, 3, 0, 0, out, out, out, 0, 0)})
        traffic().fails(call, kOutOfRange, kInvalid);
}

TEST_F(K7161Settings, ReadBackUntilAResetAndARefusedOneIsNotKept) {
    EXPECT_EQ(ask(vmxt7161_indTrigDel_Q), 2e-7);
    vmxt7161_indTrigDel(session, 1e-3);
    vmxt7161_headPosFineUserSettleTime(session, 0.25);
    vmxt7161_sensCurrPolWrit(session, 1);
    vmxt7161_cassCheckStat(session, 9);
    vmxt7161_currStat(session, 1);
    refuse("dsp 102");
    EXPECT_STATUS(vmxt7161_indTrigDel(session, 2e-3), kHardwareError);
    EXPECT_EQ(ask(vmxt7161_indTrigDel_Q), 1e-3);
    EXPECT_EQ(ask(vmxt7161_headPosFineUserSettleTime_Q), 0.25);
    EXPECT_EQ(ask(vmxt7161_sensCurrPolWrit_Q), 1);

    ASSERT_STATUS(vmxt7161_reset(session), 0);
    EXPECT_EQ(ask(vmxt7161_indTrigDel_Q), 2e-7);
    EXPECT_EQ(ask(vmxt7161_headPosFineUserSettleTime_Q), 0);
    EXPECT_EQ(ask(vmxt7161_cassCheckStat_Q), 9);
    EXPECT_FALSE(areCurrentsOn());
}

TEST_F(K7161Settings, AResetSendsTheTestModeFirstAndThePositionersLastSetUp) {
    const double volts[] = {-5, 5}, positions[] = {0, 2e-5}, coefficients[] = {1, 2};
    vmxt7161_testMode(session, 3);
    ASSERT_STATUS(vmxt7161_calDataPiez(session, 2, volts, positions), 0);
    ASSERT_STATUS(vmxt7161_headPosFineMoveConfig(session, 1, 2, coefficients), 0);
    vmxt7161_calDataPiezOffset(session, 1);
    vmxt7161_calDataPiezOffset(session, 1);
    EXPECT_EQ(sent("dsp 124").size(), 2u);

    ASSERT_STATUS(vmxt7161_reset(session), 0);
    const Texts commands = sent();
    EXPECT_EQ(commands.front(), "dsp 275 3");
    EXPECT_THAT(commands, IsSupersetOf({"dsp 124 2 1 " + real(-5) + " 0 " + real(5) + " " + real(2e-5f),
                                        "dsp 126 1 2 " + real(1) + " " + real(2)}));
    Texts deletions;
    std::ranges::copy_if(commands, std::back_inserter(deletions), [](const std::string& command) {
        return command.starts_with("dsp 311") || command.starts_with("dsp 321");
    });
    EXPECT_THAT(deletions, ElementsAre("dsp 321 2", "dsp 321 1", "dsp 321 3", "dsp 321 4", "dsp 321 11", "dsp 321 9",
                                       "dsp 321 10", "dsp 311 11"));

    vmxt7161_headPosFineZero(session, 1.5e-5);
    EXPECT_STATUS(vmxt7161_headPosFineImm(session, -1.4e-5), 0);
    EXPECT_STATUS(vmxt7161_headPosFineImm(session, 6e-6), kOutOfRange);
}

TEST_F(K7161Settings, TheControlDataOfOlderStagesSetTheStandardMove) {
    EXPECT_STATUS(vmxt7161_headPosFineMoveConfig(session, 0, 0, nullptr), 0) << "a stage with its own control";
    ASSERT_STATUS(vmxt7161_dataPiezCont(session, 7, 8, 9), 0);
    std::int32_t type = 0, count = 0;
    double coefficients[6] = {};
    ASSERT_STATUS(vmxt7161_headPosFineMoveConfig_Q(session, &type, &count, coefficients), 0);
    EXPECT_EQ(std::pair(type, count), std::pair(2, 6));
    EXPECT_THAT(coefficients, ElementsAre(0.0003, 4e-8, 0.005, 0.0062, 666.67, 1e-7));
}

TEST_F(K7161Settings, ThePolarityModesDependOnTheFlipFlop) {
    EXPECT_EQ(ask(vmxt7161_bufBdWritDataFflStat_Q), 1);
    EXPECT_STATUS(vmxt7161_bufBdWritDataPolMode(session, 2), kUnsupported);
    reopenWith("flipflop=0");
    EXPECT_EQ(ask(vmxt7161_bufBdWritDataPolMode_Q), 2);
    EXPECT_STATUS(vmxt7161_bufBdWritDataPolMode(session, 0), kUnsupported);
    EXPECT_STATUS(vmxt7161_bufBdWritDataPolMode(session, 2), 0);
}

TEST_F(K7161Settings, AFreeRunChecksOnlyWhatItUsesAndAllOfThatFirst) {
    vmxt7161_currStat(session, 1);
    sent();
    EXPECT_STATUS(vmxt7161_initFreeRun(session, 0, 0x1400, 0, 0, 0, 0, 0.01, 0, 0), kOutOfRange);
    EXPECT_THAT(errors(), ElementsAre(StartsWith(kOutside), "initFreeRun()"));
    EXPECT_STATUS(vmxt7161_initFreeRun(session, 2, 0, 0, 0, 0, 0, 0, 0, 0), kOutOfRange);
    EXPECT_STATUS(vmxt7161_initFreeRun(session, 0, 0x0800, 0, 1e-6, 0.027, 1e-6, 0, 0, 0), kOutOfRange);
    EXPECT_STATUS(vmxt7161_initFreeRunSensStim(session, 0, 0x3000, 0, 0, 0, 0, 0.01, 1, 1.1, 0), kOutOfRange);
    EXPECT_THAT(outline(), ElementsAre("260"));

    refuse("dsp 253");
    EXPECT_STATUS(vmxt7161_initFreeRun(session, 0, 0x7000, 0, 0, 0, 0, 0.01, 0.001, 0), kHardwareError);
    EXPECT_THAT(outline(), ElementsAre("260", "252", "260", "253"));
}

TEST_F(K7161Settings, ReturnCodesBecomeStatusesWithTheirTexts) {
    const std::tuple<std::int16_t, std::uint32_t, const char*> rows[] = {
        {-1, 0xBFFC0D40, "Hardware error occurred."},
        {-5, 0xBFFC0D04, "The module refused the command."},
        {-8, 0xBFFC0D35, "Head (cassette) is not mounted on a HLM."},
        {-21, 0xBFFC0D13, "Parameter out of range."},
        {-50, 0xBFFC0D34, "Installed head amplifier does not support this functionarity."},
        {-53, 0xBFFC0D3F, "Hardware error(headamp limitter worked.) occurred."},
    };
    std::vector<std::uint32_t> told;
    auto tell = [](std::uint32_t, std::int32_t status, void* list) {
        static_cast<std::vector<std::uint32_t>*>(list)->push_back(status);
    };
    vmxt7161_set_error_callback(session, tell, &told);
    for (const auto& [code, status, text] : rows) {
        refuse("dsp 100", code);
        EXPECT_STATUS(vmxt7161_indPol(session, 0), status);
        EXPECT_THAT(std::exchange(told, {}), ElementsAre(status));
        char message[256] = "";
        vmxt7161_error_message(session, static_cast<std::int32_t>(status), message);
        EXPECT_STREQ(message, text);
    }
}

TEST_F(K7161Settings, TheModuleAndItsBoardsSayWhoTheyAre) {
    char texts[5][256] = {};
    ASSERT_STATUS(vmxt7161_idn_Q(session, texts[0], texts[1], texts[2], texts[3]), 0);
    EXPECT_THAT(texts, ElementsAre(StrEq("B"), StrEq("C.01.00.01"), StrEq("C.01.00.01"), StrEq("JP00000001"), _));
    auto board = [&](std::int16_t index) {
        return vmxt7161_subModuleInfo_Q(session, index, texts[0], texts[1], texts[2], texts[3], texts[4]);
    };
    ASSERT_STATUS(board(2), 0);
    EXPECT_THAT(texts, ElementsAre(StrEq("K7301-48201"), StrEq("JP73010002"), _, StrEq("Buffer board"), _));
    EXPECT_THAT(sent(), IsEmpty());
    module->fail(rig::Fault::garbage, "dsp 2010 3");
    EXPECT_STATUS(board(3), 0xBFFC0D38);
    ASSERT_STATUS(board(3), 0);
    EXPECT_STREQ(texts[3], "HA4020 board");

    std::int16_t result = 7;
    refuse("dsp 2030", -14);
    EXPECT_STATUS(vmxt7161_self_test(session, &result, texts[0]), 0);
    EXPECT_EQ(std::pair(result, std::string(texts[0])), std::pair(std::int16_t{-1}, std::string("Self test failed.")));
    EXPECT_STATUS(vmxt7161_self_test(session, &result, texts[0]), 0);
    EXPECT_EQ(result, 0);
}

TEST_F(K7161Settings, AFailingInitGivesTheSession0) {
    close();
    EXPECT_STATUS(vmxt7161_reset(session), 0xBFFF000E);
    environment.bench("VXI0::1::INSTR K7161 firmware=C.02.00.01\nVXI0::3::INSTR K7163");
    EXPECT_STATUS(vmxt7161_init(kResource, 1, 1, &session), 0xBFFC0D23);
    EXPECT_EQ(session, 0u);
    EXPECT_STATUS(vmxt7161_init("VXI0::3::INSTR", 1, 0, &session), 0xBFFC0011);
}

} // namespace
