#include "tests/modules/vmxt7167/fixture.h"

#include <gmock/gmock.h>

#include <cmath>

using testing::HasSubstr;
using testing::StartsWith;

TEST_F(K7167, SaysWhoItIs) {
    char hardware[256], driver[256], firmware[256], serial[256];
    ASSERT_STATUS(vmxt7167_idn_Q(session, hardware, driver, firmware, serial), 0);
    EXPECT_STREQ(hardware, "C");
    EXPECT_STREQ(driver, "C.01.00.01");
    EXPECT_STREQ(firmware, "C.01.00.01");
    EXPECT_STREQ(serial, module->serialNumber().c_str());
    char texts[5][256];
    ASSERT_STATUS(vmxt7167_subIdn_Q(session, texts[0], texts[1], texts[2], texts[3], texts[4]), 0);
    EXPECT_STREQ(texts[0], "RC8011");
    EXPECT_STREQ(texts[3], "A01");

    char text[256];
    vmxt7167_error_message(session, static_cast<std::int32_t>(0xBFFC0D4D), text);
    EXPECT_STREQ(text, "vmxt7167_INSTR_ERROR_CPLD_CONF_FAILED");
    vmxt7167_error_message(session, static_cast<std::int32_t>(0xBFFC0D13), text);
    EXPECT_THAT(text, HasSubstr("range"));
}

TEST_F(K7167, AClosedOrUnknownSessionIsRefusedAndClosesAgain) {
    std::int32_t sectors = 77;
    for (std::uint32_t number : {session, 12345u, 0u}) {
        EXPECT_STATUS(vmxt7167_close(number), 0);
        EXPECT_STATUS(vmxt7167_sectCoun_Q(number, &sectors), 0xBFFC0D30);
    }
    EXPECT_EQ(sectors, 77);
}

TEST(K7167Opening, FailsWithoutASession) {
    test::Environment environment;
    environment.bench("VXI0::5::INSTR K7167 firmware=C.02.00.00\nVXI0::3::INSTR K7163\n");
    std::uint32_t session = 99;
    EXPECT_STATUS(vmxt7167_init("VXI0::5::INSTR", 1, 1, &session), 0xBFFC0D23);
    EXPECT_STATUS(vmxt7167_init("VXI0::3::INSTR", 1, 0, &session), 0xBFFC0011);
    EXPECT_STATUS(vmxt7167_init("VXI0::4::INSTR", 1, 0, &session), 0xBFFF0011);
    EXPECT_EQ(session, 99u);
}

TEST_F(K7167, NumbersHaveTheRangesOfTheManual) {
    using Set = std::int32_t (*)(std::uint32_t, std::int32_t);
#define NUMBER(name, type)                                                                                             \
    {                                                                                                                  \
#name, [](std::uint32_t s, std::int32_t v) { return vmxt7167_##name(s, static_cast<type>(v)); },                  \
     [](std::uint32_t s, std::int32_t) {                                                                               \
         type v = 0;                                                                                                   \
         vmxt7167_##name##_Q(s, &v);                                                                                   \
         return std::int32_t{v};                                                                                       \
     }    \
    }
    struct {
        struct {
            const char* name;
            Set set, query;
        } setting;
        std::int32_t lowest, highest;
    } const cases[] = {
        {NUMBER(sectCoun, std::int32_t), 1, 1024},
        {NUMBER(sectPrePattLeng, std::int32_t), 28, 50000},
        {NUMBER(sectDataLeng, std::int32_t), 12, 1000000},
        {NUMBER(trigSour, std::int16_t), 0, 9},
        {NUMBER(armSour, std::int16_t), 0, 9},
        {NUMBER(sectTrigSour, std::int16_t), 0, 1},
        {NUMBER(writGateDest, std::int16_t), 0, 2},
        {NUMBER(syncWindMode, std::int16_t), 0, 1},
        {NUMBER(outpGateSel, std::int16_t), 0, 127},
        {NUMBER(outpGatePol, std::int16_t), 0, 1},
        {NUMBER(inpGatePol, std::int16_t), 0, 1},
    };
#undef NUMBER
    for (const auto& [setting, lowest, highest] : cases) {
        for (std::int32_t value : {lowest, highest}) {
            EXPECT_STATUS(setting.set(session, value), 0) << setting.name;
            EXPECT_EQ(setting.query(session, 0), value) << setting.name;
        }
        for (std::int32_t value : {lowest - 1, highest + 1})
            EXPECT_STATUS(setting.set(session, value), 0xBFFC0D13) << setting.name;
        EXPECT_EQ(setting.query(session, 0), highest) << setting.name;
    }
}

TEST_F(K7167, TimesAreKeptExactlyAndCheckedAgainstNonsense) {
    struct {
        std::int32_t (*set)(std::uint32_t, double);
        std::int32_t (*query)(std::uint32_t, double*);
        double atReset, lowest, highest;
        const char* failure;
    } const cases[] = {
        {vmxt7167_gatePer, vmxt7167_gatePer_Q, 1e-5, 1e-5, 0.026, "in gatePer()"},
        {vmxt7167_writGateDel, vmxt7167_writGateDel_Q, 1.25e-7, 1.25e-7, 0.025, "in writGateDel()"},
        {vmxt7167_writGateAper, vmxt7167_writGateAper_Q, 1e-6, 1e-6, 0.025, "in writGateAper()"},
        {vmxt7167_readGateDel, vmxt7167_readGateDel_Q, 1.25e-7, 1.25e-7, 0.025, "in radGateDel()"},
        {vmxt7167_readGateAper, vmxt7167_readGateAper_Q, 1e-6, 1e-6, 0.025, "in readGateAper()"},
        {vmxt7167_syncWind, vmxt7167_syncWind_Q, 1e-6, 1e-6, 0.025, "in syncWind()"},
        {vmxt7167_sectTrigEnableDelay, vmxt7167_sectTrigEnableDelay_Q, 1e-6, 1e-6, 0.025, "in sectTrigEnableDelay()"},
        {vmxt7167_errThr, vmxt7167_errThr_Q, 0, 0, 1, "in errThr()"},
    };
    for (const auto& [set, query, atReset, lowest, highest, failure] : cases) {
        double value = -1;
        query(session, &value);
        EXPECT_EQ(value, atReset) << failure;
        EXPECT_STATUS(set(session, lowest), 0);
        EXPECT_STATUS(set(session, highest), 0);
        const double odd = highest / 3;
        EXPECT_STATUS(set(session, odd), 0);
        for (double wrong : {std::nextafter(lowest, -1), std::nextafter(highest, 2), std::nan("")}) {
            EXPECT_STATUS(set(session, wrong), 0xBFFC0D13);
            EXPECT_THAT(error(), StartsWith("Out of Range .\\vmxt7167.cpp ("));
        }
        module->fail(rig::Fault::refuse, "dsp");
        EXPECT_STATUS(set(session, lowest), 0xBFFC0D4A);
        EXPECT_EQ(error(), failure);
        query(session, &value);
        EXPECT_EQ(value, odd);
    }
}

TEST_F(K7167, ErrorsQueueUpAndReachTheHost) {
    struct Heard {
        std::uint32_t session = 0;
        std::vector<std::uint32_t> statuses;
    } heard;
    auto listen = [](std::uint32_t session, std::int32_t status, void* user) {
        auto* heard = static_cast<Heard*>(user);
        heard->session = session;
        heard->statuses.push_back(static_cast<std::uint32_t>(status));
        char text[256];
        vmxt7167_error_message(session, status, text); // the driver may be called again from here
    };
    vmxt7167_set_error_callback(session, listen, &heard);
    vmxt7167_trigSour(session, 10);
    vmxt7167_outpGateSel(session, 128);
    EXPECT_EQ(heard.session, session);
    EXPECT_EQ(heard.statuses, (std::vector<std::uint32_t>{0xBFFC0D13, 0xBFFC0D13}));

    std::uint32_t status = 0;
    EXPECT_THAT(error(&status), StartsWith("Invalid Parameter .\\vmxt7167.cpp ("));
    EXPECT_EQ(status, 0xBFFC0D13u);
    EXPECT_EQ(error(), "in outpGateSel()");
    EXPECT_EQ(error(&status), "No error");
    EXPECT_EQ(status, 0u);

    vmxt7167_set_error_callback(session, nullptr, nullptr);
    for (int i = 0; i < 200; ++i)
        vmxt7167_trigSour(session, 10);
    int kept = 0;
    for (; error(&status), status != 0; ++kept)
        ;
    EXPECT_EQ(kept, 128);
    EXPECT_EQ(heard.statuses.size(), 2u);
}

TEST_F(K7167, PatternsAreCutIntoBytesOfAnyLength) {
    EXPECT_STATUS(vmxt7167_readChanInfoFileName(session, ""), 0xBFFC0D4F);
    std::uint16_t isLoaded = 1;
    vmxt7167_readChanInfoFileStat_Q(session, &isLoaded);
    EXPECT_EQ(isLoaded, 0);

    ASSERT_STATUS(vmxt7167_byteLeng(session, 10), 0);
    const std::uint32_t mark[] = {1, 2, 3, 4};
    ASSERT_STATUS(vmxt7167_firstSyncPatt(session, 4, mark), 0);
    std::int16_t count = 0;
    std::uint32_t bytes[16] = {};
    ASSERT_STATUS(vmxt7167_firstSyncPatt_Q(session, &count, bytes), 0);
    EXPECT_EQ(std::vector(bytes, bytes + count), std::vector(mark, mark + 4));
    std::uint32_t word = 0;
    vmxt7167_dspPeek(session, 0x413002, &word);
    EXPECT_EQ(word, 40u);
    vmxt7167_dspPeek(session, 0x43CE00, &word);
    EXPECT_EQ(word, 0x0040200Cu);

    ASSERT_STATUS(vmxt7167_prePatt(session, 0x3FF), 0);
    ASSERT_STATUS(vmxt7167_prePatt_Q(session, &word), 0);
    EXPECT_EQ(word, 0x3FFu);

    // A whole number of words doesn't fit 16 bytes of 9 bits; still 16 come back.
    ASSERT_STATUS(vmxt7167_byteLeng(session, 9), 0);
    std::uint32_t longMark[16];
    for (std::uint32_t i = 0; i < 16; ++i)
        longMark[i] = 0x1F0 + i;
    ASSERT_STATUS(vmxt7167_firstSyncPatt(session, 16, longMark), 0);
    ASSERT_STATUS(vmxt7167_firstSyncPatt_Q(session, &count, bytes), 0);
    ASSERT_EQ(count, 16);
    EXPECT_EQ(std::vector(bytes, bytes + 16), std::vector(longMark, longMark + 16));

    EXPECT_STATUS(vmxt7167_firstSyncPatt(session, 17, longMark), 0xBFFC0D13);
    EXPECT_STATUS(vmxt7167_firstSyncPatt(session, 0, longMark), 0xBFFC0D13);
    EXPECT_STATUS(vmxt7167_byteLeng(session, 33), 0xBFFC0D13);

    // A length that no byte can have would size every pattern from then on.
    module->fail(rig::Fault::garbage, "dsp 621");
    EXPECT_STATUS(vmxt7167_reset(session), 0xBFFC0D40);
    EXPECT_STATUS(vmxt7167_firstSyncPatt(session, 4, mark), 0);

    ASSERT_STATUS(vmxt7167_userSyncPatt(session, 5, 12, 0xABC00000), 0);
    std::int16_t position = 0, bits = 0;
    ASSERT_STATUS(vmxt7167_userSyncPatt_Q(session, &position, &bits, &word), 0);
    EXPECT_EQ(std::tuple(position, bits, word), std::tuple(5, 12, 0xABC00000u));
}

TEST_F(K7167, DataSegmentsComeBackBitByBit) {
    const std::uint8_t block[] = {0xA5, 0x80};
    std::int16_t segment = -1, random = -1, type = -1;
    ASSERT_STATUS(vmxt7167_segBloc(session, &segment, 9, block), 0);
    ASSERT_STATUS(vmxt7167_segPran(session, &random, 0x1021, 1), 0);
    std::int32_t bits = 0, coefficient = 0, initial = 0;
    std::uint8_t data[4096] = {};
    ASSERT_STATUS(vmxt7167_segBloc_Q(session, segment, &bits, data), 0);
    EXPECT_EQ(bits, 9);
    EXPECT_EQ(data[0], 0xA5);
    EXPECT_EQ(data[1], 0x80);
    ASSERT_STATUS(vmxt7167_segPran_Q(session, random, &coefficient, &initial), 0);
    EXPECT_EQ(std::pair(coefficient, initial), std::pair(0x1021, 1));

    EXPECT_STATUS(vmxt7167_segBitData_Q(session, random, &bits, data), 0);
    EXPECT_EQ(bits, 32768);
    EXPECT_STATUS(vmxt7167_segBloc_Q(session, random, &bits, data), 0xBFFC0D44);
    EXPECT_EQ(error(), "data type(1) is mismatch in segBlocQ()");
    vmxt7167_segCle(session, segment);
    vmxt7167_segType_Q(session, segment, &type);
    EXPECT_EQ(type, 0);
    EXPECT_STATUS(vmxt7167_segBitData_Q(session, segment, &bits, data), 0xBFFC0D45);
    EXPECT_EQ(bits, 0);

    EXPECT_STATUS(vmxt7167_segBloc(session, &segment, 32769, data), 0xBFFC0D13);
    EXPECT_STATUS(vmxt7167_segPran(session, &segment, 2, 1), 0xBFFC0D13);
    EXPECT_STATUS(vmxt7167_segPran(session, &segment, 3, 0), 0xBFFC0D13);
    EXPECT_STATUS(vmxt7167_segCle(session, 4), 0xBFFC0D13);
    for (int i = 0; i < 3; ++i)
        ASSERT_STATUS(vmxt7167_segBloc(session, &segment, 32768, data), 0);
    EXPECT_STATUS(vmxt7167_segBloc(session, &segment, 8, data), 0xBFFC0D43);
}
