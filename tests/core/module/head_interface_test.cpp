// What the head interface class sends to its two drivers and makes of their answers.
#include "core/module/head_interface.h"

#include "platform/settings.h"
#include "tests/core/module/two_families_fixture.h"
#include "tests/support/environment.h"
#include "tests/support/expect_status.h"

#include <cmath>
#include <sstream>
#include <string>
#include <utility>

using namespace core;

namespace {

using Line = ModuleTrigLineType;
using SenseMode = ModuleSensCurrPolModeType;
using DataMode = ModuleWritDataPolModeType;

struct CoreHeadInterface
    : TwoFamilies<CSsIfModule, &CSsIfModule::ssIfInit, ssifFunctionSlots, ssifK7161BFunctionSlots> {
    CoreHeadInterface() : TwoFamilies('A', 'B') {}
    double a = 0, b = 0;
    char text1[256] = "x", text2[256] = "x", text3[256] = "x";
};

constexpr char kDefaults[] =
    "segLoopMode 0; trackTime 0.0259965; sectTime 0.0259965; sectCoun 1; measTrigDest 0; measTrigDel 0";

TEST_F(CoreHeadInterface, InitProbesTheAmplifierAndSendsTheDefaults) {
    const std::string senseProbe = "init '' 1 1; idn_Q; sensStimPolWrit_Q 0; sensStimPolWrit 0 0; sensStimPolWrit 0 1; "
                                   "sensStimPolWrit 0 2; sensStimPolWrit 0 0; ";
    plugIn('A');
    EXPECT_CALLS(ssIfInit(record, 0, ""),
                 senseProbe + "writDataPolMode_Q; writDataPolMode 0; writDataPolMode 1; writDataPolMode 0");
    plugIn('B');
    EXPECT_CALLS(ssIfInit(record, 0, ""),
                 senseProbe +
                     "bufBdWritDataPolMode_Q; bufBdWritDataPolMode 0; bufBdWritDataPolMode 1; bufBdWritDataPolMode 2; "
                     "bufBdWritDataPolMode 0; bufBdWritDataFflStat_Q; " +
                     kDefaults);
    EXPECT_CALLS(ssIfReset(record), std::string("reset; ") + kDefaults);

    fake->statuses["sectCoun"] = 0xBFFC0D31;
    EXPECT_CALLS(ssIfReset(record),
                 "reset; segLoopMode 0; trackTime 0.0259965; sectTime 0.0259965; sectCoun 1 ! 8000111e sectCoun");
    EXPECT_STREQ(error.qryFunc(), "CSsIfModule::setDefault ()");
    EXPECT_STREQ(error.qryFile(), "..\\module\\cssifmod");
    EXPECT_STATUS(record.status, 0x8000111E);

    open('A');
    fake->statuses["reset"] = 0xBFFC0D31;
    EXPECT_CALLS(ssIfReset(record), "reset ! 80040d31");
}

TEST_F(CoreHeadInterface, InitGoesOnWhenTheAmplifierHasNoSensePolarity) {
    for (auto [status, expected] : {std::pair{0xBFFC0D13, 0u}, {0xBFFC0D3E, 0x80001112}}) {
        plugIn('B');
        fake->statuses["sensStimPolWrit"] = status;
        EXPECT_STATUS(test::statusThrownBy([&] { module.ssIfInit(record, 0, ""); }), expected);
        EXPECT_TRUE(module.checkSsIfMod());
    }
}

TEST_F(CoreHeadInterface, ProbingEndsInAPolarityModeThatTheAmplifierTakes) {
    open('B');
    static std::int16_t mode;
    ssifK7161BFunctionSlots.sensStimPolWrit = [](std::uint32_t, std::int16_t, std::int16_t code) {
        if (code != 1 && code != 2) return platform::status(0xBFFC0D34);
        mode = code;
        return 0;
    };
    for (auto [found, left] : {std::pair{1, 1}, {0, 2}, {9, 2}, {-1, 2}}) {
        fake->answers["sensStimPolWrit_Q"] = {1.0 * found};
        module.chkSsIfSensCurrPolMode();
        EXPECT_EQ(mode, left) << found;
    }
    EXPECT_FALSE(module.qrySsIfSensCurrPolModeSupport(SenseMode{0}));
    EXPECT_TRUE(module.qrySsIfSensCurrPolModeSupport(SenseMode{1}));
    EXPECT_FALSE(module.qrySsIfSensCurrPolModeSupport(SenseMode{3}));
}

TEST_F(CoreHeadInterface, WithoutAFlipFlopTheWriteDataHaveOneModeUnderAnotherCode) {
    plugIn('B');
    fake->answers = {{"bufBdWritDataFflStat_Q", {0}}, {"bufBdWritDataPolMode_Q", {2}}};
    ssifK7161BFunctionSlots.bufBdWritDataPolMode = [](std::uint32_t session, std::int16_t code) {
        FakeDriver::call("mode", session, code);
        return code == 2 ? 0 : platform::status(0xBFFC0D34);
    };
    module.ssIfInit(record, 0, "");
    fake->takeCalls();
    EXPECT_CALLS(setSsIfWritDataPolMode(DataMode{0}), "mode 0; mode 2");
    EXPECT_CALLS(qrySsIfWritDataPolMode(), "bufBdWritDataPolMode_Q = 0");
    EXPECT_CALLS(setSsIfWritDataPolMode(DataMode{1}), "! 8000111b");
    EXPECT_STREQ(error.qryFunc(), "CSsIfModule::setSsIfWritDataPolMode() ");
    EXPECT_CALLS(setSsIfWritDataSour(SsIfWritDataSourType{5}), "");

    fake->statuses["bufBdWritDataFflStat_Q"] = 0xBFFC0D3D; // then there may be one
    module.ssIfInit(record, 0, "");
    fake->takeCalls();
    EXPECT_CALLS(setSsIfWritDataSour(SsIfWritDataSourType{1}), "bufBdWritDataSour 1 1");
}

TEST_F(CoreHeadInterface, EachFamilyGetsItsOwnFunctionsAndCodes) {
    const double volts[] = {-1, 2}, positions[] = {3, 4};
    std::int32_t number = 0;
    std::uint16_t word = 0;
    expectRows({
        ROW(ssIfHeadPosImm(1e-6), "headPosFineImm 1e-06", kSame),
        ROW(setSsIfPiezCalData(2, volts, positions), "calDataPiez 2 [-1 2] [3 4]", kSame),
        ROW(setSsIfPiezCalData(1, nullptr, nullptr), "calDataPiez 2 [-10 10] [-7.5e-06 7.5e-06]", kSame),
        ROW(setSsIfPiezCalDataOffset(1), "", "calDataPiezOffset 1"),
        ROW(setSsIfHeadPosMoveConfig(1, 2, volts), kRefused, "headPosFineMoveConfig 1 2 [-1 2]"),
        ROW(qrySsIfHeadPosMoveConfigSupport(), "= 0", "= 1", "= 0"),
        ROW(qrySsIfHeadPosStat(), "= 1", "headPosFineStat_Q = 7", "= 0"),
        ROW(qrySsIfHeadPosUserSettleTime(), "= 0", "headPosFineUserSettleTime_Q = 7", "= 0"),
        ROW(setSsIfHeadPosContPol(true), "headPosContPol 0", "headPosFineContPol 0"),
        ROW(setSsIfHeadLoad(1), "headLoad 1", ""),
        ROW(isSsIfHlmUpFace(false), "headFaceDir_Q = 0", "= 1", "= 1"),
        ROW(ssIfSensCurrImm(2, 0.001), "sensStimImm 2 0.001", kSame),
        ROW(ssIfSensCurrImm(3, 0.001), "! 80001003 sense stimulus mode", kSame),
        ROW(setSsIfSensRefDcr(50), "biasDCRRef 50", "sensDCRRef 50"),
        ROW(qrySsIfSensRefDcr(), "biasDCRRef_Q = 7", "sensDCRRef_Q = 7", "= 0.1"),
        ROW(qrySsIfWritRefDcr(), "writDCRRef_Q = 7", kSame, "= 0.1"),
        ROW(measSsIfReadHeadDcr(0.002, &a), "measDCR 1 0.002 = 0", "measDCR 2 0.002 = 0", "= 0"),
        ROW(measSsIfWriteHeadDcr(0.02, &a), "measDCR 3 0.02 = 0", "measDCR 1 0.02 = 0", "= 0"),
        ROW(measSsIfHeadAmpReadDcv(&a), kRefused,
            "bufBdDCMonSour_Q; bufBdDCMonSour 1; bufBdDcMon_Q 1; bufBdDCMonSour 7 = 0", "= 0"),
        ROW(qrySsIfSensCurrPolMode(), "sensStimPolWrit_Q 0 ! 80040d04", kSame, "= 0"),
        ROW(qrySsIfWritDataPolMode(), "writDataPolMode_Q ! 80040d04", "bufBdWritDataPolMode_Q ! 80040d04", "= 0"),
        ROW(setSsIfWritGateSour(ModuleWriteGateType{2}), "", "writGateSour 2"),
        ROW(setSsIfWritGateSour(ModuleWriteGateType{3}), "", "! 80001003 writGateSource"),
        ROW(setSsIfWritDataSour(SsIfWritDataSourType{2}), "", "! 80001003 writDataSource"),
        ROW(updateSsIfHeadAmp(), "headAmpUpdate", "updateHaInfo"),
        ROW(qrySsIfHeadAmpFaultStat(&word), kRefused, "headAmpFaultStat_Q"),
        ROW(setSsIfHeadampProperty(1, 2.5), "headAmpPropertyReal 1 2.5", kRefused),
        ROW(qrySsIfHeadampProperty(1, &number), "headAmpPropertyInt_Q 1", kRefused),
        ROW(setSsIfHeadAmpReg(3, 7, 4, 9), "haReg 3 7 4 9", kSame),
        ROW(qrySsIfHeadAmpMultiChannelSupport(), "haChannel_Q = 1", "= 1", "= 0"),
        ROW(qrySsIfSubModuleIdn(SubModuleType{2}, text1, text2, text3), kRefused, "subModuleInfo_Q 2"),
        ROW(qrySsIfSubModuleIdn(SubModuleType{3}, text1, text2, text3), "headAmpInfo_Q; headAmpSerialNumber_Q",
            "subModuleInfo_Q 3"),
        ROW(qrySsIfSubModuleIdn(SubModuleType{4}, text1, text2, text3), kRefused, kInvalid),
        ROW(setSsIfRpm(0), "indTrigCoun 0", "! 80001003 rpm == 0"),
        ROW(setSsIfOutTrigSectCoun(0), "outTrigSectCoun 0", "! 80001003 count == 0"),
        ROW(qrySsIfRpm(), "indTrigCoun_Q = 7", "trackTime_Q = 9", "= 2400"),
        ROW(qrySsIfMainTriggerDelay(), "trigDel_Q = 7", "indTrigDel_Q = 7", "= 0"),
        ROW(setSsIfSectSourExt(5), "sectTrigSour 1", ""),
        ROW(qrySsIfSectSourExt(), "sectTrigSour_Q = 7", "= 0", "= 1"),
        ROW(setSsIfIndPol(ModulePolarityType{0}), "indPol 1", kSame),
        ROW(qrySsIfIndPol(), "indPol_Q = 1", kSame, "= 0"),
        ROW(setSsIfTrigSourExt(5), "", "indSour 0"),
        ROW(qrySsIfTrigSourExt(), "= 1", "indSour_Q ! 8000111c", "= 1"),
        ROW(setSsIfMeasTrigDest(Line{3}), kRefused, "measTrigDest 8"),
        ROW(setSsIfMeasTrigDest(Line{14}), kRefused, "measTrigDest 512"),
        ROW(setSsIfMeasTrigDest(Line::none), kRefused, "measTrigDest 0"),
        ROW(setSsIfMeasTrigDest(Line{9}), kRefused, "! 80001003 ModuleTrigLineType"),
        ROW(ssIfInitFrun(1, 4096, 1, 2, 3, 4, 5, 2, 6, 7), "initFreeRunSensStim 1 4096 1 2 3 4 5 2 6 7", kSame),
    });
}

TEST_F(CoreHeadInterface, TriggerLinesHaveTheBitsOfTheRevision) {
    constexpr int no = -1;
    const int older[] = {0x80, 0x100, 0x200, 0x4000, 0x1000, 0x2000, no, no, no, no, 0, no};
    const int newer[] = {0x80, 0x400, 0x800, 0x4000, 0x1000, 0x2000, 0x100, 0x200, no, 0x8000, 0, no};
    for (char revision : {'A', 'B'}) {
        open(revision);
        for (int line = 7; line <= 18; ++line) {
            int bit = no;
            outcome([&] { bit = module.qrySsIfTrigPat(true, Line{line}); });
            EXPECT_EQ(bit, (revision == 'A' ? older : newer)[line - 7]) << revision << line;
        }
        EXPECT_CALLS(qrySsIfTrigPat(true, Line{-1}), "! 80001003 ModuleTrigLineType");
        EXPECT_CALLS(qrySsIfTrigPat(false, Line{99}), "= 0");
    }
}

TEST_F(CoreHeadInterface, EveryChangeOfTheTimingSendsTheSectorTimeOrNothing) {
    open('B');
    fake->answers = {{"sectCoun_Q", {100}}, {"indTrigDel_Q", {2e-7}}, {"trackTime_Q", {1e-3}}};
    EXPECT_CALLS(setSsIfRpm(7500), "sectCoun_Q; indTrigDel_Q; trackTime 0.008; sectTime 7.9998e-05");
    EXPECT_CALLS(setSsIfOutTrigSectCoun(2), "trackTime_Q; indTrigDel_Q; sectCoun 2; sectTime 0.0004999");
    EXPECT_CALLS(setSsIfMainTriggerDelay(5e-4), "trackTime_Q; sectCoun_Q; indTrigDel 0.0005; sectTime 5e-06");
    EXPECT_CALLS(setSsIfOutTrigSectCoun(4096), "trackTime_Q; indTrigDel_Q ! 80001003 sectTime out of range");
    EXPECT_CALLS(setSsIfRpm(20), "sectCoun_Q; indTrigDel_Q ! 80001003 sectTime out of range");
    EXPECT_CALLS(setSsIfMainTriggerDelay(NAN), "trackTime_Q; sectCoun_Q ! 80001003 sectTime out of range");

    fake->answers["trackTime_Q"] = {60.0 / 6100};
    EXPECT_CALLS(qrySsIfRpm(), "trackTime_Q = 6100");
    fake->statuses["trackTime_Q"] = 0xBFFC0D3D;
    EXPECT_CALLS(qrySsIfRpm(), "trackTime_Q ! 80001111");
}

TEST_F(CoreHeadInterface, PiezoDataOutOfRangeAreAFaultOfTheStagesMemory) {
    open('B');
    fake->statuses = {{"calDataPiez", 0xBFFC0D13}, {"dataPiezCont", 0xBFFC0D13}};
    EXPECT_CALLS(setSsIfDataPiezCont(1, 2, 3), "dataPiezCont 1 2 3 ! 80001105 Micro Stage Control Data.");
    EXPECT_CALLS(setSsIfPiezCalData(0, &a, &b),
                 "calDataPiez 2 [-10 10] [-7.5e-06 7.5e-06] ! 80001105 Micro Stage Cal. Data.");
    EXPECT_STREQ(error.qryFunc(), "CSsIfModule::setSsIfPiezCalData ()");
}

TEST_F(CoreHeadInterface, WaitsForTheHeadLoaderThroughFailedQueriesButNotForEver) {
    open('A');
    int polls = 0;
    fake->answers["headLoad_Q"] = {1};
    fake->during = [&](const std::string& function) { fake->statuses[function] = ++polls < 3 ? 0xBFFC0D3D : 0; };
    EXPECT_CALLS(waitSsIfHeadLoad(1, 100000000), "headLoad_Q; headLoad_Q; headLoad_Q");
    EXPECT_CALLS(waitSsIfHeadLoad(1, 0), "headLoad_Q");
    EXPECT_STATUS(test::statusThrownBy([&] { module.waitSsIfHeadLoad(0, 3); }), 0x80040D3D);
}

TEST_F(CoreHeadInterface, TheMonitorMeasuresOnlyTheReadSignalAndIsPutBack) {
    open('B');
    fake->answers["bufBdDCMonSour_Q"] = {3};
    fake->statuses = {{"bufBdDcMon_Q", 0xBFFC0D3D}};
    EXPECT_CALLS(measSsIfHeadAmpReadDcv(&a),
                 "bufBdDCMonSour_Q; bufBdDCMonSour 1; bufBdDcMon_Q 1; bufBdDCMonSour 3 ! 80001111");
    fake->statuses = {{"bufBdDCMonSour", 0xBFFC0D3D}};
    EXPECT_CALLS(measSsIfHeadAmpReadDcv(&a), "bufBdDCMonSour_Q; bufBdDCMonSour 1 ! 80001111");
    fake->statuses = {{"bufBdDCMonSour_Q", 0xBFFC0D3D}, {"bufBdDcMon_Q", 0xBFFC0D37}};
    EXPECT_STATUS(module.measSsIfHeadAmpReadDcv(&a), 0x80001107);
    EXPECT_EQ(fake->takeCalls().back(), "bufBdDcMon_Q 1");
}

TEST_F(CoreHeadInterface, DescribesTheAmplifierInTheSameWayOnAllRevisions) {
    auto describe = [&](auto query) {
        ModuleSignalLevelType level{9};
        ModulePolarityType polarity{9};
        std::uint16_t flipFlop = 9;
        (module.*query)(text1, level, polarity, &flipFlop, &a, &b);
        std::ostringstream text;
        text << text1 << ' ' << static_cast<int>(level) << static_cast<int>(polarity) << flipFlop << ' ' << a << ' '
             << b;
        return text.str();
    };
    EXPECT_EQ(describe(&CSsIfModule::qrySsIfHeadAmpInfo), " 110 0 50");
    open('A');
    fake->texts["headAmpInfo_Q"] = {"old"};
    fake->answers["headAmpInfo_Q"] = {1, 1, 1, -100, 75};
    EXPECT_EQ(describe(&CSsIfModule::qrySsIfHeadAmpInfo), "old 001 40 75");
    open('B');
    fake->texts["subModuleInfo_Q"] = {"1", "serial", "3", "new", "5"};
    fake->answers = {{"bufBdWritDataFflStat_Q", {1}},
                     {"inpImp_Q", {100}},
                     {"readGain_Q", {10}},
                     {"headAmpStatus_Q", {1.0 * platform::status(0xBFFC0D35)}}};
    EXPECT_EQ(describe(&CSsIfModule::qrySsIfHeadAmpInfo), "new 111 20 100");
    EXPECT_EQ(describe(&CSsIfModule::qrySsIfHeadAmpBufferInfo), "new 110 0 50");
    for (const auto& [gain, description] : {std::pair{-10, "new 111 20 100"}, {0, "new 111 0 100"}}) {
        fake->answers["readGain_Q"] = {1.0 * gain};
        EXPECT_EQ(describe(&CSsIfModule::qrySsIfHeadAmpInfo), description);
    }
    fake->takeCalls();
    EXPECT_CALLS(qrySsIfHeadAmpBufferSerialNumber(text1), "subModuleInfo_Q 2");
    EXPECT_STREQ(text1, "serial");
    EXPECT_STATUS(module.qrySsIfHeadampStatus(), 0x80001106);
}

TEST_F(CoreHeadInterface, FindsTheDirectoryOfADefinitionFile) {
    test::Environment environment;
    open('B');
    EXPECT_CALLS(setSsIfHeadAmpInfoFile("/a/b.xml"), "haInfoFilePath '/a'; haInfo 5 'b.xml'");
    EXPECT_CALLS(setSsIfHeadAmpInfoFile("D:\\a\\b/c"), "haInfoFilePath 'D:\\a'; haInfo 5 'b/c'");
    EXPECT_CALLS(setSsIfHeadAmpInfoFile(std::string(512, 'x').c_str()), "! 80001003 file name too long");
    platform::createRegKey(platform::kVersionKey);
    platform::writeRegText(platform::kVersionKey, "HampConfigDir", std::string(512, 'x'));
    EXPECT_CALLS(setSsIfHeadAmpInfoFile("b"),
                 "haInfoFilePath 'C:\\Program Files\\Corvane\\K7300\\config\\headamp'; haInfo 5 'b'");
    platform::writeRegText(platform::kVersionKey, "HampConfigDir", "/amps");
    fake->statuses["haInfo"] = 0xBFFC0D33;
    EXPECT_CALLS(setSsIfHeadAmpInfoFile("b"), "haInfoFilePath '/amps'; haInfo 5 'b' ! 80001103 b");
}

TEST_F(CoreHeadInterface, EachKindOfSegmentAndSequenceHasItsOwnFunctions) {
    const double values[] = {1, 2}, widths[] = {3, 4};
    const std::int16_t points[] = {100, 25};
    const std::uint32_t segments[] = {5, 6}, patterns[] = {8, 9};
    open('B');
    CHeadPosSegId position;
    CTrigSegId trigger;
    CBncSegId bnc1, bnc2;
    EXPECT_CALLS(setSsIfSegHeadPos(&position, 2, values), "seqSegHeadPosFine 2 [1 2] null");
    EXPECT_CALLS(setSsIfSegHeadPos(&position, 1, values), "seqSegHeadPosFineRedef 2 1 [1] null");
    EXPECT_CALLS(delSsIfSegHeadPos(&position), "seqSegHeadPosFineDel 2");
    EXPECT_CALLS(setSsIfSegTrigInt(&trigger, 0, nullptr), "seqSegTrigInt 1 [1]");
    EXPECT_CALLS(setSsIfSegTrigPat(&trigger, 0, nullptr), "seqSegTrigPat 1 [0]");
    EXPECT_CALLS(setSsIfSegBnc1(&bnc1, 0, nullptr, nullptr), "seqSegTrigBNC1 1 [0] [1e-07]");
    EXPECT_CALLS(setSsIfSegBnc2(&bnc2, 0, nullptr, nullptr), "seqSegTrigBNC2 1 [0] [1e-07]");
    EXPECT_CALLS(setSsIfSegBnc2(&bnc2, 2, values, widths), "seqSegTrigBNC2 2 [1 2] [3 4]");
    open('A');
    EXPECT_CALLS(setSsIfSegHeadPos(&position, 2, values), "seqSegHeadPosFine 2 [1 2]");

    CTestSeqId id;
    EXPECT_CALLS(setSsIfSeqTrig(&id, 2, points, segments, patterns), "seqTrig 2 [100 25] [5 6] [8 9]");
    EXPECT_EQ(id.pointCount, 125);
    EXPECT_CALLS(delSsIfSeqTrig(&id), "seqTrigDel 3");
    EXPECT_CALLS(delSsIfSeqTrig(&id), "");
    EXPECT_CALLS(setSsIfSeqSensCurr(&id, 0, points, segments), "seqSensStim 0 [] []");
    EXPECT_EQ(id.pointCount, 0);
    fake->statuses["seqSensStimDel"] = 0xBFFC0D12;
    EXPECT_CALLS(delSsIfSeqSensCurr(&id), "seqSensStimDel 4 ! 80040d12");
    EXPECT_CALLS(delSsIfSeqSensCurr(&id), "");
}

TEST_F(CoreHeadInterface, AnotherUnitOfTheSenseStimulusIsAChange) {
    open('B');
    CSensCurrSegId id, other;
    const double value = 0.001;
    EXPECT_CALLS(setSsIfSegSensCurr(&id, 1, &value, 0), "seqSegSensStim 0 1 [0.001]");
    EXPECT_CALLS(setSsIfSegSensCurr(&id, 1, &value, 0), "seqSegSensStimRedef 2 0 1 [0.001]");
    EXPECT_CALLS(setSsIfSegSensCurr(&id, 1, &value, 0), "");
    EXPECT_CALLS(setSsIfSegSensCurr(&id, 1, &value, 1), "seqSegSensStimRedef 2 1 1 [0.001]");
    EXPECT_CALLS(setSsIfSegSensCurr(&id, 0, nullptr, 3), "! 80001003 sense stimulus mode");

    EXPECT_CALLS(setSsIfSegSensCurr(&other, 0, nullptr, 1), "seqSegSensStim 1 1 [0]");
    EXPECT_CALLS(setSsIfSegSensCurr(&other, 0, nullptr, 2), "seqSegSensStim 2 1 [0]");
    EXPECT_CALLS(delSsIfSegSensCurr(&other), "");
}

TEST_F(CoreHeadInterface, StartsItsSequencesInTheDriversOrderAndStopsOnlyAFreeRun) {
    CTestSeqId trigger{1, 10, 0}, writ{2}, sense{3}, position{4}, bnc1{5}, bnc2{6}, unused;
    expectRows({
        ROW(ssIfInitImm(&trigger, &writ, &sense, &position, &bnc1, &bnc2), "initImmSeq 1 2 3 4 5 6",
            "initImmSeq 1 5 6 4 2 3"),
        ROW(ssIfInitImm(&unused, &writ, &sense, &position, &bnc1, &bnc2), "", kSame),
        ROW(ssIfWai(&trigger), "wai", kSame),
        ROW(ssIfWai(&unused), "", kSame),
        ROW(ssIfAborFrun(), "", kSame),
    });
    open('B');
    trigger.spectrum = 1;
    fake->statuses = {{"initImmSeqFrun", 0xBFFC0D3D}, {"aborFreeRun", 0xBFFC0D3D}};
    EXPECT_CALLS(ssIfInitImm(&trigger, &writ, &sense, &position, &bnc1, &bnc2),
                 "initImmSeqFrun 1 5 6 4 2 3 ! 80001111");
    EXPECT_CALLS(ssIfAborFrun(), "aborFreeRun ! 80001111");
    fake->statuses.clear();
    EXPECT_CALLS(ssIfAborFrun(), "aborFreeRun");
    EXPECT_CALLS(ssIfAborFrun(), "");
}

} // namespace
