#include "tests/modules/vmxt7167/fixture.h"

#include <gmock/gmock.h>

#include <limits>
#include <numeric>

TEST_F(K7167, TheBoardMemoryIsWrittenAndReadInChunksBehindTheReservedWords) {
    ASSERT_STATUS(vmxt7167_readChanBdInfo(session, 30000, 4e7), 0);
    std::vector<std::int32_t> written(20000), read(20000);
    std::iota(written.begin(), written.end(), 0x12340000);
    EXPECT_STATUS(vmxt7167_writeRom(session, 1023, 1, written.data()), 0xBFFC0D13);
    EXPECT_STATUS(vmxt7167_writeRom(session, 30000 - 1, 2, written.data()), 0xBFFC0D13);
    module->startLog();
    ASSERT_STATUS(vmxt7167_writeRom(session, 1024, 20000, written.data()), 0);
    ASSERT_STATUS(vmxt7167_readRom(session, 1024, 20000, read.data()), 0);
    EXPECT_EQ(module->log("dsp 801"),
              (std::vector<std::string>{"dsp 801 1024 9216", "dsp 801 10240 9216", "dsp 801 19456 1568"}));
    for (std::int32_t& word : written)
        word &= 0xFFFF;
    EXPECT_EQ(read, written);
    module->startLog();
    EXPECT_STATUS(vmxt7167_writeRom(session, 1024, 0, written.data()), 0);
    EXPECT_THAT(module->log("dsp"), testing::IsEmpty());

    std::int32_t value = 0;
    vmxt7167_writeIo(session, 0x7FFFF, 0x12345);
    vmxt7167_readIo(session, 0x7FFFF, &value);
    EXPECT_EQ(value, 0x2345);
    EXPECT_STATUS(vmxt7167_readIo(session, 0x80000, &value), 0xBFFC0D13);
}

TEST_F(K7167, ProductInformationLastsOnTheBoard) {
    vmxt7167_prodInfo(session, "ABCDEFG", "2", "third", "JP123");
    ASSERT_STATUS(vmxt7167_saveProdInfo(session), 0);
    vmxt7167_prodInfo(session, "", "", "", "");
    ASSERT_STATUS(vmxt7167_reset(session), 0);
    char texts[4][16];
    ASSERT_STATUS(vmxt7167_prodInfo_Q(session, texts[0], texts[1], texts[2], texts[3]), 0);
    EXPECT_THAT(texts, testing::ElementsAre(testing::StrEq("ABCDE"), testing::StrEq("2"), testing::StrEq("third"),
                                            testing::StrEq("JP123")));

    // A word that doesn't keep its value spoils the checksum.
    module->fail(rig::Fault::garbage, "dsp 801 0");
    EXPECT_STATUS(vmxt7167_reset(session), 0xBFFC0D49);
    EXPECT_EQ(error(), "in loadProdInfo()");
}

TEST_F(K7167, TheChecksumOfBothBlocksCoversTheirThirdWord) {
    for (auto [address, text] : {std::pair(2, "in loadProdInfo()"), {258, "in loadReadChanBdInfo()"}}) {
        module->setRomWord(address, 1);
        EXPECT_STATUS(vmxt7167_reset(session), 0xBFFC0D49);
        EXPECT_EQ(error(), text);
        module->setRomWord(address, 0);
    }
}

TEST_F(K7167, BoardInformationDecidesTheNextReset) {
    ASSERT_STATUS(vmxt7167_readChanInfoFileName(session, "rc6004"), 0);
    ASSERT_STATUS(vmxt7167_readChanBdInfo(session, 5000, 1.1), 0);
    ASSERT_STATUS(vmxt7167_saveReadChanBdInfo(session), 0);
    open(1);
    char name[256];
    std::int32_t words = 0;
    double clock = 0;
    vmxt7167_readChanInfoFileName_Q(session, name);
    EXPECT_STREQ(name, "rc6004");
    vmxt7167_readChanBdInfo_Q(session, &words, &clock);
    EXPECT_EQ(words, 5000);
    EXPECT_EQ(clock, 1.1f);
    vmxt7167_refCloc_Q(session, &clock);
    EXPECT_EQ(clock, 1.1f);

    // A refused size keeps neither size nor clock.
    for (std::int32_t wrong : {1024, 262144, 262145})
        EXPECT_STATUS(vmxt7167_readChanBdInfo(session, wrong, 2), 0xBFFC0D13) << wrong;
    for (double wrong : {-1.0, std::numeric_limits<double>::quiet_NaN()})
        EXPECT_STATUS(vmxt7167_readChanBdInfo(session, 6000, wrong), 0xBFFC0D13);
    vmxt7167_readChanBdInfo_Q(session, &words, &clock);
    EXPECT_EQ(words, 5000);
    EXPECT_EQ(clock, 1.1f);
}

TEST_F(K7167, TheSelfTestReportsAndResets) {
    vmxt7167_sectCoun(session, 7);
    std::int16_t result = 9;
    char message[256];
    ASSERT_STATUS(vmxt7167_self_test(session, &result, message), 0);
    EXPECT_EQ(result, 0);
    EXPECT_STREQ(message, "Total Test = 12, Pass = 12, fail = 0, skip = 0");
    std::int32_t sectors = 0;
    vmxt7167_sectCoun_Q(session, &sectors);
    EXPECT_EQ(sectors, 1);

    char buffers[32][256];
    char* lines[32];
    for (int i = 0; i < 32; ++i)
        lines[i] = buffers[i];
    std::int16_t counts[4];
    ASSERT_STATUS(vmxt7167_self_test_result_Q(session, counts, counts + 1, counts + 2, counts + 3, lines), 0);
    EXPECT_THAT(counts, testing::ElementsAre(12, 12, 0, 0));
    EXPECT_STREQ(lines[0], "PASS : FPGA Data Check.");
    EXPECT_STREQ(lines[3], "PASS : DC Bus + 1.5V :   1.5V");
    EXPECT_STREQ(lines[12], "");

    // Failed entries show in the result, not in the status.
    module->fail(rig::Fault::garbage, "dsp 701");
    ASSERT_STATUS(vmxt7167_self_test(session, &result, message), 0);
    EXPECT_EQ(result, -1);
    EXPECT_STREQ(message, "Total Test = 12, Pass = 0, fail = 12, skip = 0");
}

TEST_F(K7167, ACommandThatNeverEndsIsAbortedAndTheModuleGoesOn) {
    vmxt7167_memTestTimeout(session, 1);
    module->fail(rig::Fault::timeOut, "dsp 710");
    EXPECT_STATUS(vmxt7167_memTest(session, 1), 0xBFFC0D20);
    EXPECT_STATUS(vmxt7167_memTest(session, 5), 0);
    EXPECT_STATUS(vmxt7167_memTest(session, 4), 0xBFFC0D13);

    module->fail(rig::Fault::timeOut, "dsp 300");
    EXPECT_STATUS(vmxt7167_sectCoun(session, 5), 0xBFFC0D20);
    EXPECT_THAT((std::vector{error(), error(), error()}),
                testing::ElementsAre("The module's processor does not answer.", "in memTest()",
                                     "The module's processor does not answer."));
    EXPECT_STATUS(vmxt7167_reset(session), 0);

    double volts = 0;
    EXPECT_STATUS(vmxt7167_dcBus_Q(session, 4, &volts), 0);
    EXPECT_FLOAT_EQ(static_cast<float>(volts), -5.2f);
    EXPECT_STATUS(vmxt7167_dcBus_Q(session, 8, &volts), 0xBFFC0D13);
    EXPECT_STATUS(vmxt7167_statLED(session, 3), 0);
    EXPECT_STATUS(vmxt7167_statLED(session, 4), 0xBFFC0D13);
}
