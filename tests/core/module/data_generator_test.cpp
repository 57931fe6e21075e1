// What the data generator class sends to its two drivers and makes of their answers.
#include "core/module/data_generator.h"

#include "tests/core/module/two_families_fixture.h"
#include "tests/support/expect_status.h"

#include <utility>

using namespace core;

namespace {

using Line = ModuleTrigLineType;

struct CoreDataGenerator
    : TwoFamilies<CDatGenModule, &CDatGenModule::datGenInit, dgenFunctionSlots, dgenK7163CFunctionSlots> {
    CoreDataGenerator() : TwoFamilies('B', 'C') {}
    CDatGenSegId id, other;
};

TEST_F(CoreDataGenerator, SendsItsDefaultsWhateverIdentificationAndResetAnswer) {
    plugIn('D');
    fake->statuses = {{"idn_Q", 0xBFFC0D31}, {"reset", 0xBFFC0D81}};
    EXPECT_CALLS(datGenInit(record, 0, ""), "init '' 1 1; idn_Q; gateContMode 1; segLoopMode 0");
    EXPECT_CALLS(setDatGenSegBitRate(&id, 0, nullptr), "seqSegChanBitRate 1 [2e+06]");
    EXPECT_CALLS(datGenReset(record), "reset; gateContMode 1; segLoopMode 0 ! 8000111d");
    EXPECT_STREQ(error.qryFunc(), "CDatGenModule::datGenReset ()");
    EXPECT_STATUS(record.status, 0x8000111D);
    EXPECT_CALLS(setDatGenSegBitRate(&other, 0, nullptr), "seqSegChanBitRate 1 [2e+06]");

    fake->statuses["gateContMode"] = 0xBFFC0D31;
    EXPECT_CALLS(datGenReset(record), "reset; gateContMode 1 ! 80001100");
    EXPECT_STREQ(error.qryFunc(), "CDatGenModule::setDefault ()");
}

TEST_F(CoreDataGenerator, EachFamilyHasItsOwnStatuses) {
    const struct {
        std::uint32_t driver;
        const char *older, *newer;
    } cases[] = {
        {0xBFFC0D35, "wai ! 8000111d", "wai ! 8000111f"},
        {0xBFFC0D61, "wai ! 80100d61", "wai"}, // aborted
        {0xBFFC0D62, "wai ! 80001130", "wai ! 80100d62"},
    };
    for (const auto& row : cases) {
        for (char revision : {'B', 'C'}) {
            open(revision);
            fake->statuses["wai"] = row.driver;
            EXPECT_CALLS(datGenWai(), revision == 'B' ? row.older : row.newer);
        }
    }
}

TEST_F(CoreDataGenerator, EachFamilyGetsItsOwnFunctionsAndCodes) {
    const std::int16_t values[] = {4, 5};
    const CTestSeqId plain{3, 10, 0}, spectrum{3, 10, 1}, unused;
    expectRows({
        ROW(setDatGenTrigPort(Line{7}), "trigSour 7", kSame),
        ROW(setDatGenTrigPort(Line{8}), kInvalid, kSame),
        ROW(setDatGenTrigPort(Line{13}), kInvalid, "trigSour 8"),
        ROW(setDatGenTrigPort(Line{15}), kInvalid, "trigSour 10"),
        ROW(setDatGenRefClockOutput(5), "clocRefPortSour 3", "clocOutSour 1"),
        ROW(setDatGenRefClockOutput(0), "clocRefPortSour 1", "clocOutSour 0"),
        ROW(setDatGenWritGateDest(ModuleWriteGateType{0}), "", kSame),
        ROW(setDatGenWritGateDest(ModuleWriteGateType{2}), "", "gateDest 2"),
        ROW(setDatGenWritGateDest(ModuleWriteGateType{3}), "", "! 80001003 writeGateSource"),
        ROW(setDatGenWritDataPolMode(ModuleWritDataPolModeType{2}), "", "! 80001003 writDataPolMode"),
        ROW(qryDatGenCalSkewInt(), kRefused, "calSkewInt_Q = 7", "= 1"),
        ROW(setDatGenPrec(1, 2, values), "prec 1 2 [4 5]", "! 80001130"),
        ROW(setDatGenOutp(ModuleSignalLevelType{1}), "outp 2", ""),
        ROW(qryDatGenOutp(), "outp_Q = 1", "= 0", "= 1"),
        ROW(setDatGenDataSourExt(0), "dataSour 1", ""),
        ROW(qryDatGenOutpFlipFlop(), "outpFfl_Q = 7", "= 1", "= 1"),
        ROW(setDatGenGatePol(ModulePolarityType{0}), "gatePol 1", ""),
        ROW(qryDatGenGatePol(), "gatePol_Q = 1", "= 1", "= 1"),
        ROW(qryDatGenOpt(DatGenOptCategType::precompensation), "opt_Q 1 = 4", "= 3", "= 4"),
        ROW(qryDatGenPrecSupportInfo(), "= 2", kSame, "= 0"),
        ROW(datGenInitFreeRunWrit(1e8, 3, 4, 5, 6, 7), "initFrun 1e+08 3 4 5 6 7",
            "chanBitRateImm 1e+08; segDataSel 3; initFrun"),
        ROW(datGenInitTrigFreeRun(1e8, 3, 4, 5, 6, 7, 8, 9), "initTrigFrun 1e+08 3 4 5 6 7 8 9",
            "chanBitRateImm 1e+08; segDataSel 3; gateAper 4; dataAper 4; gateDel 9; dataDel 9; trigCoun -1; initImm"),
        ROW(datGenInitImm(10, 1e8, 3, 4, 5, 6, 7, 8, 9), "initImm 10 1e+08 3 4 5 6 7 8 9",
            "chanBitRateImm 1e+08; segDataSel 3; gateAper 4; dataAper 4; gateDel 9; dataDel 9; trigCoun 10; initImm"),
        ROW(datGenAborFreeRunWrit(), "aborFrun", "abor"),
        ROW(datGenInitImm(&plain), "initImmSeq 3", kSame),
        ROW(datGenInitImm(&spectrum), "initImmSeqFrun 3", "initImmSeq 3"),
        ROW(datGenInitImm(&unused), "", kSame),
        ROW(datGenWai(&plain), "wai", kSame),
        ROW(datGenWai(&spectrum), "", kSame),
    });
}

TEST_F(CoreDataGenerator, TheHighestBitRateFollowsTheBoardOrItsOption) {
    const struct {
        char revision;
        const char* board;
        double option, maximum;
    } cases[] = {{'D', "C.1", 4, 1.9e9}, {'D', "A", 4, 6e8}, {'B', "", 1, 4e8}, {'A', "A", 4, 1e9}, {'A', "A", 2, 6e8}};
    for (const auto& row : cases) {
        plugIn(row.revision);
        fake->texts["idn_Q"] = {row.board};
        fake->answers = {{"opt_Q", {row.option}}, {"chanBitRateRang_Q", {1e6, 1.9e9}}};
        module.datGenInit(record, 0, "");
        double min = 0, max = 0;
        module.qryDatGenChanBitRateRange(&min, &max);
        EXPECT_EQ(std::pair(min, max), std::pair(4e6, row.maximum)) << row.revision << row.board;
    }
    fake->answers["opt_Q"] = {0};
    EXPECT_EQ(module.qryDatGenPrecSupportInfo(), ModulePrecInfoType::noOption);
}

TEST_F(CoreDataGenerator, ANewPatternTakesThePlaceOfTheOldOne) {
    open('C');
    fake->otherAnswers = {5};
    std::int16_t pattern = -1;
    EXPECT_CALLS(setDatGenPatPrbs(137, &pattern), "segPran 137 1 0");
    EXPECT_CALLS(setDatGenPatUser(10, "\xB7\x40", &pattern), "segCle 5; segBloc 10 1011011101");
    EXPECT_CALLS(setDatGenPatErase(true, &pattern), "segCle 5; segErase 1");
    EXPECT_CALLS(setDatGenPatRep(65537, &pattern), "segCle 5; segRep 32767");
    fake->statuses["segCle"] = 0xBFFC0D45;
    EXPECT_CALLS(setDatGenPatNlts5th(&pattern), "segCle 5 ! 80001004");
    EXPECT_EQ(pattern, 5);
}

TEST_F(CoreDataGenerator, TheDefaultDataSegmentHasAPatternOfItsOwn) {
    open('C');
    fake->answers["segRep"] = {9};
    fake->statuses["seqSegDataSeg"] = 0xBFFC0D52;
    EXPECT_CALLS(setDatGenSegDatPat(&id, 0, nullptr),
                 "segRep 1; seqSegDataSeg 1 [9]; segCle 9 ! 80000002 seqSegDataSeg");
    fake->statuses.clear();
    EXPECT_CALLS(setDatGenSegDatPat(&id, 0, nullptr), "segRep 1; seqSegDataSeg 1 [9]");
    EXPECT_CALLS(setDatGenSegDatPat(&other, 0, nullptr), "");

    const std::int16_t pattern = 2;
    EXPECT_CALLS(setDatGenSegDatPat(&id, 1, &pattern), "seqSegDataSeg 1 [2]");
    for (int again = 0; again < 2; ++again) // its bits may be others by now
        EXPECT_CALLS(setDatGenSegDatPat(&id, 1, &pattern), "seqSegDataSegRedef 4 1 [2]");
    fake->statuses["seqSegDataSegDel"] = 0xBFFC0D12;
    EXPECT_CALLS(setDatGenSegDatPat(&id, 0, nullptr), "seqSegDataSegDel 4; seqSegDataSegRedef 4 1 [9]");
}

TEST_F(CoreDataGenerator, SequencesHoldTheKindsOfSegmentsThatTheFamilyHas) {
    const double value = 1e-3;
    open('A');
    EXPECT_CALLS(setDatGenSegPrecVal0(&id, 0, nullptr), "seqSegPrecVal 1 [-2e-09]");
    EXPECT_CALLS(setDatGenSegPrecVal2(&id, 0, nullptr), "");
    EXPECT_EQ(id.precVal2.driverId, id.precVal0.driverId);
    EXPECT_CALLS(setDatGenSegGateDel(&id, 1, &value), "seqSegTrigDel 1 [0.001]");
    EXPECT_CALLS(setDatGenSegGateAper(&id, 1, &value), "seqSegAper 1 [0.001]");
    EXPECT_CALLS(delDatGenSegGateDel(&id), "seqSegTrigDelDel 3");
    EXPECT_CALLS(setDatGenSegDataAper(&id, 1, &value), "");

    const std::int16_t points = 7, none = 0;
    const std::uint32_t s[] = {0, 1, 2, 3, 4, 5, 6, 7, 8, 9};
    CTestSeqId sequence;
    expectRows({
        ROW(setDatGenSeq(&sequence, 1, &points, s, s + 1, s + 2, s + 3, s + 4, s + 5, s + 6, s + 7, s + 8, s + 9),
            "seq 1 [7] [0] [1] [2] [4] [5] [6] [7] [8]", "seq 1 [7] [0] [1] [8] [2] [9] [3]"),
    });
    EXPECT_EQ(sequence.pointCount, 7);
    open('C');
    EXPECT_CALLS(setDatGenSegPrecVal1(&id, 1, &value), "");
    EXPECT_CALLS(setDatGenSeq(&sequence, 1, &none, s, s, s, s, s, s, s, s, s, s), "");
    EXPECT_EQ(sequence.pointCount, 0);
    fake->statuses["seq"] = 0xBFFC0D53;
    outcome([&] { module.setDatGenSeq(&sequence, 1, &points, s, s, s, s, s, s, s, s, s, s); });
    EXPECT_STREQ(error.qryFunc(), "setDatGenSeq ()");
}

} // namespace
