// What the read channel class sends to its two drivers and makes of their answers.
#include "core/module/read_channel.h"

#include "tests/core/module/two_families_fixture.h"
#include "tests/support/expect_status.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <string>
#include <tuple>
#include <utility>

using namespace core;

namespace {

struct CoreReadChannel : TwoFamilies<CBertModule, &CBertModule::bertInit, bertFunctionSlots, bertK7167CFunctionSlots> {
    CoreReadChannel() : TwoFamilies('B', 'C') {}
    CBertSegId id, other;
    std::int16_t count = 0;
    std::int32_t a[16] = {}, b[16] = {}, c[16] = {}, d[16] = {};
};

TEST_F(CoreReadChannel, EachFamilyGetsItsOwnFunctionsAndCodes) {
    const std::int32_t addresses[] = {0x10, 0x10020}, values[] = {0x12345, 7};
    const BertOptCategType categories[] = {BertOptCategType{3}, BertOptCategType{4}};
    id.regs.driverId = 44;
    expectRows({
        ROW(setBertTrigPort(ModuleTrigLineType{8}), kInvalid, kSame),
        ROW(setBertArmPort(ModuleTrigLineType{3}), kRefused, "armSour 3"),
        ROW(setBertArmPort(ModuleTrigLineType{8}), kRefused, kInvalid),
        ROW(setBertWritGateDest(ModuleWriteGateType{2}), "", kSame),
        ROW(setBertWritGateDest(ModuleWriteGateType{3}), "", kInvalid),
        ROW(setBertWritGate(1.25e-7, 0.025), kRefused, "writGateDel 1.25e-07; writGateAper 0.025"),
        ROW(setBertReadGate(0.025, 1e-6), kRefused, "readGateDel 0.025; readGateAper 1e-06"),
        ROW(setBertWritGate(1e-6, 0.0251), kRefused, kInvalid),
        ROW(setBertReadGate(NAN, 1e-3), kRefused, kInvalid),
        ROW(qryBertGatePeriod(), kRefused, "gatePer_Q = 7", "= 1e-05"),
        ROW(setBertSyncWindowMode(BertWindModeType{2}), kRefused, kInvalid),
        ROW(setBertOutpGateSel(BertOutpGateType{0x77}), kRefused, "outpGateSel 119"),
        ROW(setBertOutpGateSel(BertOutpGateType{0x08}), kRefused, kInvalid),
        ROW(setBertWritGatePol(ModulePolarityType{0}), "writGatePol 1", ""),
        ROW(qryBertReadGatePol(), "readGatePol_Q = 1", "= 1", "= 1"),
        ROW(setBertInpGatePol(ModulePolarityType{1}), kRefused, "inpGatePol 0"),
        ROW(setBertSectTrigSourExt(5), kRefused, "sectTrigSour 1"),
        ROW(qryBertSectTrigSourExt(), "= 0", "sectTrigSour_Q = 0", "= 0"),
        ROW(qryBertOutpFlipFlop(), "outpFfl_Q = 7", "= 1", "= 1"),
        ROW(setBertRefCloc(1e7), "refCloc 1e+07", kRefused),
        ROW(qryBertRefCloc(), "refCloc_Q = 7", kSame, "= 1e+08"),
        ROW(qryBertTracGatePer(), "tracGatePer_Q = 7", kRefused, "= 0.004"),
        ROW(qryBertSectDataLeng(), "sectDataLeng_Q = 7", kSame, "= 1000"),
        ROW(qryBertPatCoun(), "= 6", "= 4", "= 6"),
        ROW(qryBertArmingSupport(), "= 0", "= 1", "= 0"),
        ROW(setBertWritDataMode(BertEndecType{18}, 1, 2), "writDataMode 18 1 2", kRefused),
        ROW(setBertWritDataMode(BertEndecType{19}, 1, 2), "writDataMode 0 1 2", kRefused),
        ROW(setBertPrecVal(BertPrecPatType{4}, 0.5), "precVal 0 0.5", kRefused),
        ROW(setBertReadChanMultReg(2, addresses, values), "readChanMultReg 2 [16 32] [9029 7]",
            "readChanMultReg 2 [16 65568] [74565 7]"),
        ROW(qryBertReadChanMultReg(2, addresses, a), "readChanMultReg_Q 2 [16 32]", "readChanMultReg_Q 2 [16 65568]"),
        ROW(collectBertReadChanAdaptReg(), "readChanAdaptRegCollect", ""),
        ROW(resumeBertReadChanAdaptReg(), "readChanAdaptRegResume", ""),
        ROW(saveBertReadChanReg(BertRegConfType{4}), kInvalid, kRefused),
        ROW(setBertDetType(BertDetType{0}), "detType 1", kRefused),
        ROW(setBertDetType(BertDetType{3}), "detType 0", kRefused),
        ROW(setBertDetType(BertDetType{4}), kInvalid, kRefused),
        ROW(qryBertDetType(), "detType_Q = 0", kRefused, "= 0"),
        ROW(qryBertChanOptSwpSize(), "= 8", kRefused, "= 8"),
        ROW(qryBertChanOptSeqType(BertOptCategType{0}), "chanOptSeqType_Q 1 = 2", kRefused, "= 1"),
        ROW(setBertInitChanOpt(2, categories), "initChanOpt 2 [4 0]; initChanQualLevel", kRefused),
        ROW(setBertInitChanOpt(0, categories), "", kRefused),
        ROW(defBertChanOptHndl(BertOptCategType{1}, &id), "chanOptHndlDef 2 44 = 7", kRefused, "= 0"),
        ROW(qryBertOperType(BertOperType{0}), "= 2", kSame, "= 2"),
        ROW(qryBertFetchBurst(&count, a, b, c, d), kRefused, "fetchBurst_Q = 0", "= 0"),
        ROW(qryBertFetchSectBurst(&count, a, b, c, d), kRefused, "fetchSectBurst_Q = 0", "= 0"),
        ROW(qryBertFetchErrLengHist(a), "fetchErrLengHist_Q = 0", kRefused, "= 0"),
        ROW(qryBertFetchRawData(a, b, c, d), "fetchRawDataSize_Q; fetchRawData_Q = 0", "fetchRawData_Q = 0", "= 0"),
        ROW(qryBertFetchSectReadData(2, a), "sectDataLeng_Q; fetchSectReadData_Q 2 = 0", "fetchSectReadData_Q 2 = 0",
            "= 0"),
        ROW(qryBertSectUserData(1, 2, a), "sectDataLeng_Q; sectUserData_Q 1 2", "sectUserData_Q 1 2"),
        ROW(setBertErrThreshold(0.5), "", "errThr 0.5"),
        ROW(setBertDataLogMode(2, 1), "dataLogMode 2 1", "rawDataAccStat 1"),
    });
}

TEST_F(CoreReadChannel, ErrorsNameTheirFunctionInOneOfFourForms) {
    open('B');
    fake->statuses = {{"trigSour", 0xBFFC0D42}, {"updateState", 0xBFFC0D4C}, {"initChanOpt", 0xBFFC0D50}};
    EXPECT_CALLS(setBertGatePeriod(1), kRefused);
    EXPECT_STREQ(error.qryFunc(), "CBertModule::setBertGatePeriod()");
    EXPECT_STREQ(error.qryFile(), "..\\module\\cbertmod");
    EXPECT_CALLS(setBertTrigPort(ModuleTrigLineType{1}), "trigSour 1 ! 80000002");
    EXPECT_STREQ(error.qryFunc(), "CBertModule::setBertTrigPort ()");
    EXPECT_CALLS(updateBertState(), "updateState ! 80001111");
    EXPECT_STREQ(error.qryFunc(), " CBertModule::updateBertState()");
    const BertOptCategType category{0};
    EXPECT_CALLS(setBertInitChanOpt(1, &category), "initChanOpt 1 [1] ! 8000111f");
    EXPECT_STREQ(error.qryFunc(), " CBertModule::setBertInitChanOpt ()");
}

TEST_F(CoreReadChannel, OverflowIsAStatusOfThePointOrTheFetchAndNoError) {
    open('C');
    bertK7167CFunctionSlots.fetch_Q = [](std::uint32_t, std::int16_t* points, std::int32_t* statuses, std::int32_t*,
                                         std::int32_t*, std::int32_t*) {
        *points = 2;
        statuses[0] = 0;
        statuses[1] = statuses[2] = platform::status(0xBFFC0D41);
        return platform::status(0xBFFC0D42);
    };
    EXPECT_STATUS(module.qryBertFetch(&count, a, b, c, d), 0x80001118);
    EXPECT_STATUS(a[0], 0);
    EXPECT_STATUS(a[1], 0x80001118);
    EXPECT_STATUS(a[2], 0xBFFC0D41); // beyond the points
}

TEST_F(CoreReadChannel, WordsOfTheOlderDriverAreWidenedWithZerosAndAnAbsentModuleWritesNone) {
    a[0] = count = -1;
    module.qryBertFetchSectReadData(0, a);
    module.qryBertReadChanMultReg(1, b, a);
    module.qryBertReadChanReg(0, 15, 0, a);
    module.qryBertFetch(&count, a, b, c, d);
    EXPECT_EQ(a[0], -1);

    open('B');
    fake->answers = {{"readChanReg_Q", {-2}},
                     {"readChanMultReg_Q", {65533}},
                     {"fetchSectRawDataSize_Q", {1}},
                     {"fetchSectRawData_Q", {5, 65535, 65534}}};
    module.qryBertReadChanReg(0, 15, 0, a);
    module.qryBertReadChanMultReg(1, d, b);
    EXPECT_EQ(std::pair(a[0], b[0]), std::pair(65534, 65533));
    module.qryBertFetchSectRawData(0, a, b, c);
    EXPECT_EQ(std::tuple(a[0], b[0], c[0]), std::tuple(5, 65535, 65534));
}

TEST_F(CoreReadChannel, TheBoardsTextsAreJoinedAndCut) {
    char text1[256], text2[256], text3[256];
    open('C');
    fake->texts["subIdn_Q"] = {"1", "2", "3", "4", "5"};
    module.qryBertSubModuleIdn(SubModuleType::readChannel, text1, text2, text3);
    EXPECT_EQ(std::string(text1) + '|' + text2 + '|' + text3, "2 3|5|1 4");
    fake->texts["subIdn_Q"].assign(5, std::string(255, 'x'));
    module.qryBertSubModuleIdn(SubModuleType::readChannel, text1, text2, text3);
    EXPECT_EQ(std::strlen(text1), 255u);
}

TEST_F(CoreReadChannel, PatternsHaveTheCodesOfTheFamily) {
    open('B');
    std::int16_t pattern = -1;
    for (auto [kind, code] : {std::pair{0, 1}, {1, 0}, {2, 2}}) {
        fake->answers["segErase_Q"] = {1.0 * code};
        EXPECT_CALLS(setBertPatErase(ModuleErasType{kind}, &pattern), "segErase " + std::to_string(code));
        EXPECT_CALLS(qryBertPatErase(0), "segErase_Q 0 = " + std::to_string(kind));
    }
    fake->answers = {{"segErase_Q", {7}}, {"segType_Q", {5}}};
    EXPECT_CALLS(qryBertPatErase(0), "segErase_Q 0 = 1");
    EXPECT_EQ(module.qryBertPatType(0), BertPatType::block);

    open('C');
    pattern = 1;
    EXPECT_CALLS(setBertPatChir(1, 2, &pattern), kRefused);
    EXPECT_CALLS(setBertPatRep(1, &pattern), "segCle 1 ! 8000111f");
    EXPECT_EQ(pattern, -1);
}

TEST_F(CoreReadChannel, ARefusedListOfAdaptiveRegistersLeavesTheOldOne) {
    open('C');
    const std::int32_t first[] = {0x10, 0x20}, bad[] = {1, 0x40000};
    bertK7167CFunctionSlots.readChanMultReg_Q = [](std::uint32_t session, std::int32_t count,
                                                   const std::int32_t* addresses, std::int32_t* values) {
        std::transform(addresses, addresses + count, values, [](std::int32_t address) { return address + 61; });
        return FakeDriver::call("readChanMultReg_Q", session, count, addresses);
    };
    EXPECT_CALLS(setBertReadChanAdaptReg(2, first), "readChanMultReg_Q 2 [16 32]");
    EXPECT_CALLS(setBertReadChanAdaptReg(2, bad), kInvalid);
    EXPECT_CALLS(setBertReadChanAdaptReg(257, bad), kInvalid);
    EXPECT_CALLS(setBertReadChanAdaptReg(-1, bad), kInvalid);
    fake->statuses["readChanMultReg_Q"] = 0xBFFC0D4A;
    EXPECT_CALLS(setBertReadChanAdaptReg(1, bad), "readChanMultReg_Q 1 [1] ! 80001111");
    module.bertReset(record);
    EXPECT_CALLS(resumeBertReadChanAdaptReg(), "reset; readChanMultReg 2 [16 32] [77 93]");
    EXPECT_CALLS(setBertReadChanAdaptReg(0, nullptr), "");
    EXPECT_CALLS(resumeBertReadChanAdaptReg(), "");
}

TEST_F(CoreReadChannel, SegmentsKeepTheirValuesAtOnceButForThePatterns) {
    open('C');
    const std::int16_t values[] = {1, 2};
    EXPECT_CALLS(setBertSegOper(&id, 2, values), "seqSegOper 2 [1 2]");
    EXPECT_CALLS(setBertSegOper(&id, 2, values), "");
    EXPECT_CALLS(setBertSegOper(&id, 1, values), "seqSegOperRedef 2 1 [1]");
    EXPECT_CALLS(setBertSegDataSeg(&id, 2, values), "seqSegDataSeg 2 [1 2]");
    for (int again = 0; again < 2; ++again)
        EXPECT_CALLS(setBertSegDataSeg(&id, 2, values), "seqSegDataSegRedef 3 2 [1 2]");

    EXPECT_CALLS(setBertSegOper(&other, 0, nullptr), "seqSegOper 1 [1]");
    fake->statuses["reset"] = 0xBFFC0D03;
    EXPECT_CALLS(bertReset(record), "reset ! 80000005");
    other.oper.driverId = 0;
    EXPECT_CALLS(setBertSegOper(&other, 0, nullptr), "seqSegOper 1 [1]");
}

TEST_F(CoreReadChannel, OtherRegistersForEachPointAreAChange) {
    const std::int32_t address[] = {1, 2}, upper[] = {7, 7}, lower[] = {0, 0}, value[] = {0x12345, 4};
    open('C');
    EXPECT_CALLS(setBertSegReadChanReg(&id, 1, 2, address, upper, lower, value),
                 "seqSegReadChanReg 1 2 [1 2] [7 7] [0 0] [74565 4]");
    EXPECT_CALLS(setBertSegReadChanReg(&id, 1, 2, address, upper, lower, value), "");
    EXPECT_CALLS(setBertSegReadChanReg(&id, 2, 2, address, upper, lower, value),
                 "seqSegReadChanRegRedef 2 2 2 [1 2] [7 7] [0 0] [74565 4]");
    EXPECT_CALLS(setBertSegReadChanReg(&id, 2, 0, address, upper, lower, value),
                 "seqSegReadChanReg 1 1 [-1] [0] [0] [0]; seqSegReadChanRegDel 2");
    open('B');
    EXPECT_CALLS(setBertSegReadChanReg(&other, 2, 2, address, upper, lower, value),
                 "seqSegReadChanMultReg 2 2 [1 2] [7 7] [0 0] [9029 4]");
    EXPECT_CALLS(setBertSegExtWritGateDel(&other, 0, nullptr), "");
}

} // namespace
