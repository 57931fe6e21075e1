// Every call with the commands that it sends, by the numbers of the module's manual.
#include "tests/modules/traffic.h"
#include "tests/modules/vmxt7167/fixture.h"

#include <gmock/gmock.h>

#define CALL(name, ...) test::Call(#name "(" #__VA_ARGS__ ")", vmxt7167_##name __VA_OPT__(, ) __VA_ARGS__)

using test::out;
using test::real;

namespace {

constexpr char kPlace[] = ".\\vmxt7167.cpp (", kRange[] = "Out of Range .\\vmxt7167.cpp (",
               kChoice[] = "Invalid Parameter .\\vmxt7167.cpp (";
constexpr std::uint32_t kInvalid = 0xBFFC0D13;

struct K7167Traffic : K7167, test::Traffic {
    K7167Traffic() : Traffic(*module, "dsp ", vmxt7167_error_query, session) {}
};

} // namespace

TEST_F(K7167Traffic, Settings) {
    sends(CALL(sectCoun, 7), "300 7", kPlace);
    sends(CALL(sectCoun_Q, out), "301", "in sectCounQ()");
    sends(CALL(sectPrePattLeng, 29), "310 29", kPlace);
    sends(CALL(sectPrePattLeng_Q, out), "311", "in sectPrePattLengQ()");
    sends(CALL(sectDataLeng, 512), "312 512", kPlace);
    sends(CALL(sectDataLeng_Q, out), "313", "in sectDataLengQ()");
    sends(CALL(sectByteCoun_Q, out), "302", "in sectByteCounQ()");
    sends(CALL(sectStat, 1023, 2), "370 1023 2", "in sectStat()");
    sends(CALL(sectStat_Q, 1023, out), "371 1023", "in sectStatQ()");
    fails(CALL(sectStat, 1024, 1), kInvalid, kRange);
    fails(CALL(sectStat_Q, -1, out), kInvalid, kRange);

    sends(CALL(trigSour, 9), "160 9", kPlace);
    sends(CALL(trigSour_Q, out), "161", "in trigSourQ()");
    sends(CALL(armSour, 8), "162 8", kPlace);
    sends(CALL(armSour_Q, out), "163", "in armSourQ()");
    sends(CALL(sectTrigSour, 1), "332 1", "in sectTrigSour()");
    sends(CALL(sectTrigSour_Q, out), "333", "in sectTrigSour_Q()");
    sends(CALL(writGateDest, 2), "340 2", kPlace);
    sends(CALL(writGateDest_Q, out), "341", "in writGateDestQ()");
    sends(CALL(syncWindMode, 1), "362 1", kPlace);
    sends(CALL(syncWindMode_Q, out), "363", "in syncWindModeQ()");
    sends(CALL(outpGateSel, 127), "150 127", kPlace);
    sends(CALL(outpGateSel_Q, out), "151", "in outpGateSelQ()");
    sends(CALL(outpGatePol, 1), "152 1", kPlace);
    sends(CALL(outpGatePol_Q, out), "153", "in outpGatePolQ()");
    sends(CALL(inpGatePol, 1), "154 1", kPlace);
    sends(CALL(inpGatePol_Q, out), "155", "in inpGatePolQ()");
    fails(CALL(inpGatePol, 2), kInvalid, kChoice);
    sends(CALL(sectTrigEnableDelay, 0.001), "334 " + real(0.001f));
    sends(CALL(gatePer, 0.002), "342 " + real(0.002f));
    sends(CALL(writGateDel, 0.003), "344 " + real(0.003f));
    sends(CALL(writGateAper, 0.004), "346 " + real(0.004f));
    sends(CALL(readGateDel, 0.005), "348 " + real(0.005f));
    sends(CALL(readGateAper, 0.006), "350 " + real(0.006f));
    sends(CALL(syncWind, 0.007), "360 " + real(0.007f));
    sends(CALL(gatePer_Q, out), "");

    sends(CALL(burstThr, 31, 4095), "430 31; 432 4095", kPlace);
    sends(CALL(burstThr_Q, out, out), "431; 433", "in burstLengThrQ()");
    fails(CALL(burstThr, 32, 0), kInvalid, kRange);
    fails(CALL(burstThr, 1, 4096), kInvalid, kRange);
    sends(CALL(errThr, 0.5), "372 " + real(0.5f));
    sends(CALL(rawDataAccStat, 65535), "410 65535", kPlace);
    sends(CALL(rawDataAccStat_Q, out), "411", "in rawDataAccStatQ()");
    sends(CALL(readErrRep, 2147483647), "420 2147483647", kPlace);
    sends(CALL(readErrRep_Q, out), "421", "in readErrRepQ()");
    fails(CALL(readErrRep, 0), kInvalid, kRange);
}

TEST_F(K7167Traffic, PatternsAndDataSegments) {
    const std::uint8_t block[] = {0x25, 0x80};
    const std::uint32_t mark[] = {1, 2, 3, 4};
    sends(CALL(segPran, out, 65535, 9), "170 1 65535 9", "in segPran()");
    sends(CALL(segPran_Q, 0, out, out), "174 0; 173 0", "in segTypeQ()");
    sends(CALL(segBloc, out, 9, block), "170 2 9 629145600", "in segBloc()"); // 0x25800000
    sends(CALL(segBloc_Q, 1, out, out), "174 1; 174 1; 172 0 1");
    sends(CALL(segBitData_Q, 1, out, out), "174 1; 172 0 1");
    fails(CALL(segPran_Q, 1, out, out), 0xBFFC0D44, "data type(2) is mismatch in segPranQ()", "174 1");
    sends(CALL(segType_Q, 3, out), "174 3");
    fails(CALL(segType_Q, 4, out), kInvalid, kRange);
    sends(CALL(segCle, 3), "170 0 3", "in segCle()");

    sends(CALL(userSyncPatt, 256, 32, 0xFFFFFFFF), "177 256 32 -1", "in userSyncPatt()");
    fails(CALL(userSyncPatt, 257, 0, 0), kInvalid, kRange);
    fails(CALL(userSyncPatt, 0, 33, 0), kInvalid, kRange);
    sends(CALL(userSyncPatt_Q, out, out, out), "178; 172 4", "in userSyncPattQ()");
    sends(CALL(userSyncStat, 1), "179 1", kPlace);
    sends(CALL(userSyncStat_Q, out), "180", "in userSyncStatQ()");

    const std::string noLists = "614 0; 612 0 0; 612 1 0; 610 0 0; 610 1 0; 610 2 0";
    fails(CALL(readChanInfoFileName, ""), 0xBFFC0D4F, "readChanInfo", "620 8; 175 8 0; 176 8 0; " + noLists);
    sends(CALL(byteLeng, 10), "620 10; 175 10 0; 176 10 0", kPlace);
    sends(CALL(byteLeng_Q, out), "621", "in byteLengQ()");
    sends(CALL(prePatt, 0x3FF), "175 10 -4194304", "in prePatt()"); // 0xFFC00000
    sends(CALL(prePatt_Q, out), "172 1", "in prePattQ()");
    sends(CALL(firstSyncPatt, 4, mark), "176 40 4202508 67108864", "in firstSyncPatt()"); // 0x0040200C 0x04000000
    sends(CALL(firstSyncPatt_Q, out, out), "172 3", "in firstSyncPattQ()");
    sends(CALL(syncPatt_Q, out, out), "172 2", "in syncPattQ()");
    sends(CALL(updateState), "620 8; 175 8 0; 176 8 0");
}

TEST_F(K7167Traffic, SegmentsSequencesAndStarts) {
    const std::int16_t operations[] = {2, 1}, dataSegments[] = {0, 3}, points[] = {1};
    const std::int32_t address[] = {77}, upper[] = {7}, lower[] = {4}, value[] = {0x10003};
    const double seconds[] = {0.001};
    std::uint32_t kinds[5] = {}, sequence = 0;
    // The module numbers what it creates from 1 on.
    sends(CALL(seqSegOper, kinds, 2, operations), "105 1; 106 1 1 2 2 1", "in seqSegOperDef()");
    sends(CALL(seqSegDataSeg, kinds + 1, 2, dataSegments), "105 2; 106 2 2 2 0 3", "in seqSegDataSegDef()");
    sends(CALL(seqSegReadChanReg, kinds + 2, 16, 1, address, upper, lower, value), "105 3; 106 3 3 3 77 117702659 16",
          "in seqSegReadChanRegDef()"); // 0x07040003
    sends(CALL(seqSegExtWritGateDel, kinds + 3, 1, seconds), "105 4; 106 4 4 1 " + real(0.001f),
          "in seqSegExtWritGateDelDef()");
    sends(CALL(seqSegExtWritGateAper, kinds + 4, 1, seconds), "105 5; 106 5 5 1 " + real(0.001f),
          "in seqSegExtWritGateAperDef()");
    sends(CALL(seqSegOperRedef, kinds[0], 1, operations), "106 1 1 1 2", "in seqSegOperRedef()");
    sends(CALL(seqSegDataSegRedef, kinds[1], 1, dataSegments), "106 2 2 1 0");
    sends(CALL(seqSegReadChanRegRedef, kinds[2], 1, 1, address, upper, lower, value), "106 3 3 3 77 117702659 1",
          "in seqSegReadChanRegRedef()");
    sends(CALL(seqSegExtWritGateDelRedef, kinds[3], 1, seconds), "106 4 4 1 " + real(0.001f));
    sends(CALL(seqSegExtWritGateAperRedef, kinds[4], 1, seconds), "106 5 5 1 " + real(0.001f));
    sends(CALL(seqSegOper_Q, kinds[0], out, out), "");
    sends(CALL(seqSegDataSeg_Q, kinds[1], out, out), "");
    sends(CALL(seqSegReadChanReg_Q, kinds[2], out, out, out, out, out, out), "");
    sends(CALL(seqSegExtWritGateDel_Q, kinds[3], out, out), "");
    sends(CALL(seqSegExtWritGateAper_Q, kinds[4], out, out), "");
    fails(CALL(seqSegOper, out, 1, dataSegments), kInvalid, "in seqSegOperDef()");

    sends(CALL(seq, &sequence, 1, points, kinds, kinds + 1, kinds + 2, kinds + 3, kinds + 4),
          "100; 101 6 1 1 1 2 3 4 5", "in seqDef()");
    sends(CALL(seq_Q, sequence, out, out, out, out, out, out, out), "");
    sends(CALL(initImmSeq, sequence), "110 6; 111 0", "in initImmSeq()");
    sends(CALL(wai), "");
    sends(CALL(seqDel, sequence), "102 6");
    fails(CALL(seqDel, sequence), 0xBFFC0D12, "No error");
    sends(CALL(seqSegOperDel, kinds[0]), "107 1 1");
    sends(CALL(seqSegDataSegDel, kinds[1]), "107 2 2");
    sends(CALL(seqSegReadChanRegDel, kinds[2]), "107 3 3");
    sends(CALL(seqSegExtWritGateDelDel, kinds[3]), "107 4 4");
    sends(CALL(seqSegExtWritGateAperDel, kinds[4]), "107 5 5");

    sends(CALL(segPran, out, 3, 1), "170 1 3 1");
    sends(CALL(execWrit, 0), "651 1 0; 652 1", "in execWrit()");
    sends(CALL(wai), "");
    sends(CALL(execRead, 0), "651 2 0; 652 2", "in execRead()");
    sends(CALL(wai), "");
    sends(CALL(frunWrit, 0), "651 1 0; 653 1", "in frunWrit()");
    sends(CALL(abor), "");
    sends(CALL(frunRead, 0), "651 2 0; 653 2", "in frunRead()");
    sends(CALL(abor), "");
}

TEST_F(K7167Traffic, Fetches) {
    sends(CALL(fetch_Q, out, out, out, out, out), "400 0", "in fetchQ()");
    sends(CALL(fetchChanQual_Q, out, out, out, out), "400 1; 313", "in fetchChanQualQ()");
    sends(CALL(fetchBurst_Q, out, out, out, out, out), "400 2", "in fetchBurstQ()");
    sends(CALL(fetchSect_Q, out, out, out, out, out), "400 3", "in fetchSectQ()");
    sends(CALL(fetchRawChanQual_Q, out, out), "400 4; 313", "in fetchRawChanQualQ()");
    sends(CALL(fetchSectBurst_Q, out, out, out, out, out), "400 5", "in fetchSectBurstQ()");
    sends(CALL(fetchRawDataSize_Q, out), "400 6", "in fetchRawDataSizeQ()");
    sends(CALL(fetchSectRawDataSize_Q, 5, out), "400 8 5", "in fetchSectRawDataSizeQ()");
    sends(CALL(fetchLast_Q, out, out, out), "400 11", "in fetchLastQ()");
    sends(CALL(fetchLastChanQual_Q, out, out, out), "400 12; 313", "in fetchLastChanQualQ()");
    sends(CALL(fetchLastBurst_Q, out, out, out), "400 13", "in fetchLastBurstQ()");
    sends(CALL(segPran, out, 3, 1), "170 1 3 1");
    sends(CALL(sectUserData_Q, 0, 0, out), "174 0; 301; 313; 400 10 0; 400 10 0");
    sends(CALL(fetchSectReadData_Q, 0, out), "313; 400 10 -1; 400 10 -1; 400 14 0");

    // Without records there is no need of arrays.
    module->startLog();
    EXPECT_STATUS(vmxt7167_fetchRawData_Q(session, nullptr, nullptr, nullptr, nullptr), 0);
    EXPECT_STATUS(vmxt7167_fetchSectRawData_Q(session, 5, nullptr, nullptr, nullptr), 0);
    EXPECT_THAT(module->log("dsp"), testing::ElementsAre("dsp 400 6", "dsp 400 7", "dsp 400 8 5", "dsp 400 9"));
}

TEST_F(K7167Traffic, EachResultComesFromItsOwnPlace) {
    std::int16_t count = 0;
    std::int32_t status[2], first[2], second[2], third[2];
    double quality[2];
    auto found = [&] { return std::vector{first[1], second[1], third[1]}; };
    std::uint32_t base = 0;
    auto measure = [&] { // no two numbers are equal, also from one fetch to the next
        base += 100;
        module->setResults({{},
                            {.errorBytes = base + 1,
                             .notCounted = base + 2,
                             .counted = base + 4,
                             .bursts = base + 8,
                             .quality = 12.0 * base}});
    };
    const std::tuple<decltype(&vmxt7167_fetch_Q), std::vector<std::int32_t>> counts[] = {
        {vmxt7167_fetch_Q, {101, 206, 102}},
        {vmxt7167_fetchBurst_Q, {208, 406, 202}},
        {vmxt7167_fetchSect_Q, {301, 606, 302}},
        {vmxt7167_fetchSectBurst_Q, {408, 806, 402}}};
    for (const auto& [fetch, expected] : counts) {
        measure();
        ASSERT_STATUS(fetch(session, &count, status, first, second, third), 0);
        EXPECT_EQ(count, 2);
        EXPECT_EQ(found(), expected);
    }
    measure();
    ASSERT_STATUS(vmxt7167_fetchChanQual_Q(session, &count, quality, second, third), 0);
    EXPECT_EQ(std::tuple(quality[1], second[1], third[1]), std::tuple(500, 1006, 502));
    measure();
    ASSERT_STATUS(vmxt7167_fetchRawChanQual_Q(session, &count, quality), 0);
    EXPECT_EQ(quality[1], 600);
    ASSERT_STATUS(vmxt7167_fetchLast_Q(session, first + 1, second + 1, third + 1), 0);
    EXPECT_EQ(found(), (std::vector{601, 602, 604}));
    measure();
    ASSERT_STATUS(vmxt7167_fetchLastBurst_Q(session, first + 1, second + 1, third + 1), 0);
    EXPECT_EQ(found(), (std::vector{708, 702, 704}));
    measure();
    ASSERT_STATUS(vmxt7167_fetchLastChanQual_Q(session, quality, second, third), 0);
    EXPECT_EQ(std::tuple(quality[0], second[0], third[0]), std::tuple(800, 802, 804));
}

TEST_F(K7167Traffic, BoardAndReadChannel) {
    const std::int32_t words[] = {0x12345, 6};
    sends(CALL(writeRom, 1024, 2, words), "800 1024 2 9029 6", "in writeRom()");
    sends(CALL(readRom, 5, 2, out), "801 5 2", "in readRom()");
    sends(CALL(romSize_Q, out), "803", "in romSizeQ()");
    sends(CALL(writeIo, 9, -2), "804 9 -2", "in writeIo()");
    sends(CALL(readIo, 9, out), "805 9", "in readIo()");
    fails(CALL(writeIo, -1, 0), kInvalid, kRange);
    sends(CALL(readChanBdInfo, 1025, 2), "802 1025", kPlace);
    sends(CALL(readChanBdInfo_Q, out, out), "");
    // Checksum: 1, the size, 0x4000 of the clock, and "rc8011" as 0x7263, 0x3830, 0x3131.
    sends(CALL(saveReadChanBdInfo), "800 256 23 1 8134 0 0 1025 16384; 801 256 23");
    sends(CALL(prodInfo, "A", "", "", ""), "");
    sends(CALL(chipInfo, "", ""), "");
    sends(CALL(cpldRev, ""), "");
    sends(CALL(saveProdInfo), "800 0 49 0 16641 0 16640 0 0; 801 0 49");
    sends(CALL(prodInfo_Q, out, out, out, out), "");
    sends(CALL(subIdn_Q, out, out, out, out, out), "");
    sends(CALL(idn_Q, out, out, out, out), "");
    sends(CALL(error_query, out, out), "");
    sends(CALL(error_message, 0, out), "");

    sends(CALL(memTest, 5), "710 5", kPlace);
    sends(CALL(memTestResult_Q, out, out, out, out), "711", "in memTestReportQ()");
    fails(CALL(memTestTimeout, -1), kInvalid, kRange);
    sends(CALL(dcBus_Q, 7, out), "1000 7", "in dcBusQ()");
    fails(CALL(dcBus_Q, 8, out), kInvalid, "dcBusQ()");

    sends(CALL(readChanReg, 3, 7, 4, 9), "806 3 7 4 9", "in readChanReg()");
    sends(CALL(readChanReg_Q, 3, 7, 4, out), "807 3 7 4", "in readChanRegQ()");
    sends(CALL(readChanMultReg, 2, words, words), "808 2", kPlace);
    sends(CALL(readChanMultReg_Q, 2, words, out), "809 2", kPlace);
    EXPECT_STATUS(vmxt7167_readChanIdn_Q(session, out, nullptr), kInvalid);
    EXPECT_STATUS(vmxt7167_init(kResource, 1, 0, nullptr), kInvalid);
    EXPECT_STATUS(vmxt7167_init(nullptr, 1, 0, out), kInvalid);
}

TEST_F(K7167Traffic, SelfTestResetAndClose) {
    environment.write("home/config/readchan/rc8011.xml", R"(<Root_ReadChanIc><FileInfo Name="t" DataVersion="1.0"/>
<ReadChanIcInfo Name="T"/><RegisterInfo><AddressList><Address AddressID="A" Description="" Number="5" DataWidth="16">
<Register RegisterID="R" Description="" UpperBit="7" LowerBit="4"/></Address></AddressList></RegisterInfo><ControlInfo>
<ByteLengthList><ByteLength ByteLength="9"/></ByteLengthList>
<PreambleList><Preamble Period="2"><PreamblePattern><SymbolPattern Symbol="1"/></PreamblePattern></Preamble></PreambleList>
<FirstSyncMarkList><FirstSyncMark><FirstSyncPattern><SymbolPattern Symbol="2"/></FirstSyncPattern></FirstSyncMark>
</FirstSyncMarkList><ChipRevisionRegister/><ChannelQualityRegister><RegisterID RegisterID="R"/></ChannelQualityRegister>
<OperationIdle><RegisterSetting RegisterID="R" Value="11"/></OperationIdle>
<OperationRead><RegisterSetting RegisterID="R" Value="12"/></OperationRead>
<OperationWrite><RegisterSetting RegisterID="R" Value="13"/></OperationWrite>
<SeqPreprocess><RegisterSetting RegisterID="R" Value="14"/></SeqPreprocess>
<SeqPostprocess><RegisterSetting RegisterID="R" Value="15"/></SeqPostprocess></ControlInfo></Root_ReadChanIc>)");
    const std::string delay = real(1.25e-7f), microsecond = real(1e-6f);
    const std::string reset = "103; 108 1; 108 2; 108 3; 108 4; 108 5; 801 0 49; 801 256 23; 802 8192; 342 " +
                              real(1e-5f) + "; 344 " + delay + "; 346 " + microsecond + "; 348 " + delay + "; 350 " +
                              microsecond + "; 360 " + microsecond + "; 362 0; 334 " + microsecond +
                              "; 340 1; 154 0; 152 0; 150 4; 170 0 0; 170 0 1; 170 0 2; 170 0 3; 621; 172 1; 172 3; "
                              "300 1; 310 28; 312 12; 177 0 0 0; 430 1; 432 0; 372 0; 420 1; 410 1; 160 0; 162 1; "
                              "620 9; 175 9 8388608; 176 9 16777216; 614 1 5 7 4; 612 0 1 5 7 4 14; 612 1 1 5 7 4 15; "
                              "610 0 1 5 7 4 11; 610 1 1 5 7 4 12; 610 2 1 5 7 4 13";
    sends(CALL(reset), reset);
    sends(CALL(self_test, out, out), "700 0; 701; " + reset);
    sends(CALL(close), "615; 613 0; 613 1; 611 0; 611 1; 611 2");
}

TEST_F(K7167Traffic, ReturnCodesBecomeStatuses) {
    const std::pair<std::int16_t, std::uint32_t> cases[] = {
        {-1, 0xBFFC0D13},  {-2, 0xBFFC0D13},  {-3, 0xBFFC0D32},   {-10, 0xBFFC0D12}, {-11, 0xBFFC0D4B},
        {-20, 0xBFFC0D4B}, {-12, 0xBFFC0D11}, {-13, 0xBFFC0D11},  {-14, 0xBFFC0D11}, {-27, 0xBFFC0D11},
        {-15, 0xBFFF0015}, {-21, 0xBFFC0D46}, {-30, 0xBFFC0D41},  {-31, 0xBFFC0D40}, {-32, 0xBFFC0D42},
        {-50, 0xBFFC0D4D}, {-80, 0xBFFC0D43}, {-81, 0xBFFC0D47},  {-82, 0xBFFC0D48}, {-90, 0xBFFC0D49},
        {-4, 0x80000000},  {1, 0x80000000},   {-100, 0xBFFC0D4A}, {-101, 0xBFFC0D04}};
    for (auto [code, status] : cases) {
        module->refuseWith(code);
        module->fail(rig::Fault::refuse, "dsp");
        fails(CALL(segCle, 0), status, "in segCle()", "170 0 0");
    }
}
