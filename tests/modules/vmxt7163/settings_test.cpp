#include "tests/modules/vmxt7163/fixture.h"

#include <gmock/gmock.h>

#include <cmath>
#include <tuple>

using testing::ElementsAre;

using Texts = std::vector<std::string>;

TEST_F(K7163, SaysWhoItIsAndNamesItsErrors) {
    char hardware[256], driver[256], firmware[256], serial[256], text[256];
    ASSERT_STATUS(vmxt7163_idn_Q(session, hardware, driver, firmware, serial), 0);
    EXPECT_EQ(Texts({hardware, driver, firmware, serial}), Texts({"D", "C.01.00.01", "C.01.00.01", "JP00000001"}));
    const std::pair<std::uint32_t, const char*> cases[] = {{0, "No error"},
                                                           {0xBFFC0D71, "Diagnosis failed"},
                                                           {0xBFFC0D45, "Invalid Data Handle"},
                                                           {0xBFFC0D13, "Parameter out of range."}};
    for (auto [status, expected] : cases) {
        EXPECT_STATUS(vmxt7163_error_message(session, static_cast<std::int32_t>(status), text), 0);
        EXPECT_STREQ(text, expected);
    }
}

TEST_F(K7163, SessionsThatAreNotOpenAreRefused) {
    std::uint32_t other = 99;
    EXPECT_STATUS(vmxt7163_init("VXI0::5::INSTR", 1, 0, &other), 0xBFFC0011);
    EXPECT_EQ(other, 0u);
    ASSERT_STATUS(vmxt7163_init(kRevisionC, 1, 0, &other), 0);
    EXPECT_STATUS(vmxt7163_close(other), 0);
    EXPECT_STATUS(vmxt7163_close(other), 0);
    EXPECT_STATUS(vmxt7163_gateDel(other, 0), 0xBFFF000E);
    EXPECT_STATUS(vmxt7163_wai(0), 0xBFFF000E);
}

TEST_F(K7163, AResetSendsTheDefaultsInOrder) {
    ASSERT_STATUS(vmxt7163_reset(session), 0);
    const std::string bitRate = "dsp 100 " + std::to_string(std::bit_cast<std::int32_t>(1.3e9f));
    const Texts expected{"dsp 10",       "dsp 110 0",  bitRate,        "dsp 1001",       "dsp 1003",      "dsp 1101 0",
                         "dsp 120 0",    "dsp 1030 1", "dsp 1032 1 2", "dsp 1034 137 1", "dsp 1036 4 10", "dsp 1020 0",
                         "dsp 1040 1 0", "dsp 1042 0", "dsp 1044 0",   "dsp 1060 0",     "dsp 1080 0",    "dsp 1082 50",
                         "dsp 1084 1",   "dsp 1086 0", "dsp 1088 50",  "dsp 1090 0",     "dsp 1086 0",    "dsp 1092 0",
                         "dsp 1088 50",  "dsp 1095 0", "dsp 550 0",    "dsp 560 0"};
    Texts withCalibration{"dsp 1120"};
    withCalibration.insert(withCalibration.end(), expected.begin(), expected.end());
    EXPECT_EQ(sent(), withCalibration);

    std::uint32_t older = 0;
    ASSERT_STATUS(vmxt7163_init(kRevisionC, 1, 0, &older), 0);
    auto olderModule = rig::instrument<rig::K7163>(kRevisionC);
    olderModule->startLog();
    EXPECT_STATUS(vmxt7163_reset(older), 0);
    EXPECT_EQ(olderModule->log("dsp "), expected);
    vmxt7163_close(older);
}

TEST_F(K7163, NumbersHaveTheRangesOfTheManual) {
    struct Setting {
        const char* name;
        std::int32_t (*set)(std::uint32_t, std::int16_t);
        std::int32_t (*query)(std::uint32_t, std::int16_t*);
    };
#define SETTING(name)                                                                                                  \
    Setting { #name, vmxt7163_##name, vmxt7163_##name##_Q }
    struct {
        Setting setting;
        std::int16_t lowest, highest, atReset;
        const char *outside, *failure;
    } const cases[] = {
        {SETTING(clocOutSour), 0, 1, 0, "cloc_out_sour() ", "cloc_out_sour(); "},
        {SETTING(repPatt), 1, 128, 1, "rep_patt();  period_bits", "rep_patt();"},
        {SETTING(preDataPol), 0, 1, 0, "pre_data_pol();  pos_neg", "pre_data_pol();"},
        {SETTING(postDataPol), 0, 1, 0, "post_data_pol();", "post_data_pol();"},
        {SETTING(trigSour), 0, 10, 0, "trig_sour();  sour", "trig_sour();"},
        {SETTING(gateDest), 0, 2, 1, "gate_dest();  destination", "gate_dest();"},
        {SETTING(gateContMode), 0, 1, 0, "cont_mode(2) is illegal in gate_cont_mode()", "gate_cont_mode(); "},
        {SETTING(writeDataPolMode), 0, 1, 0, "write_data_pol_mode(); ", "write_data_pol_mode(); "},
        {SETTING(calSkewSour), 0, 2, 0, "cal_skew_sour() ", "cal_skew_sour(); "},
    };
#undef SETTING
    for (const auto& [setting, lowest, highest, atReset, outside, failure] : cases) {
        std::int16_t value = -1;
        EXPECT_STATUS(setting.query(session, &value), 0) << setting.name;
        EXPECT_EQ(value, atReset) << setting.name;
        for (std::int16_t good : {highest, lowest}) {
            EXPECT_STATUS(setting.set(session, good), 0) << setting.name;
            EXPECT_STATUS(setting.query(session, &value), 0) << setting.name;
            EXPECT_EQ(value, good) << setting.name;
        }
        sent();
        EXPECT_STATUS(setting.set(session, static_cast<std::int16_t>(lowest - 1)), 0xBFFC0D13) << setting.name;
        EXPECT_STATUS(setting.set(session, static_cast<std::int16_t>(highest + 1)), 0xBFFC0D13) << setting.name;
        EXPECT_EQ(error(), outside);
        EXPECT_EQ(sent(), Texts()) << setting.name;

        refuse(-12);
        EXPECT_STATUS(setting.set(session, highest), 0xBFFC0D43) << setting.name;
        EXPECT_EQ(error(), failure);
        setting.query(session, &value);
        EXPECT_EQ(value, lowest) << setting.name;
    }
}

TEST_F(K7163, TimesAreSentInNanoseconds) {
    struct {
        std::int32_t (*set)(std::uint32_t, double);
        std::int32_t (*query)(std::uint32_t, double*);
        double atReset, lowest;
        const char *command, *failure;
    } const cases[] = {
        {vmxt7163_gateDel, vmxt7163_gateDel_Q, 0, 0, "dsp 1080 ", "gate_del();"},
        {vmxt7163_gateAper, vmxt7163_gateAper_Q, 5e-8, 5e-8, "dsp 1082 ", "gate_aper();"},
        {vmxt7163_dataDel, vmxt7163_dataDel_Q, 0, 0, "dsp 1086 ", "data_del();"},
        {vmxt7163_dataAper, vmxt7163_dataAper_Q, 5e-8, 5e-8, "dsp 1088 ", "data_aper();"},
    };
    for (const auto& [set, query, atReset, lowest, command, failure] : cases) {
        double value = -1;
        query(session, &value);
        EXPECT_EQ(value, atReset) << failure;
        sent();
        EXPECT_STATUS(set(session, lowest), 0);
        EXPECT_STATUS(set(session, 0.026), 0);
        EXPECT_STATUS(set(session, 1.2345e-6), 0);
        for (double wrong : {std::nextafter(lowest, -1), 0.0260000001, std::nan("")}) {
            EXPECT_STATUS(set(session, wrong), 0xBFFC0D13) << failure << wrong;
            EXPECT_EQ(error(), failure);
        }
        auto with = [&](const char* nanoseconds) { return std::string(command) + nanoseconds; };
        EXPECT_THAT(sent(), ElementsAre(with(lowest == 0 ? "0" : "50"), with("26000000"), with("1235")));
        query(session, &value);
        EXPECT_EQ(value, 1.2345e-6);
    }
}

TEST_F(K7163, OffsetsMoveTheDataAgainstTheGate) {
    double seconds = 0;
    ASSERT_STATUS(vmxt7163_gateDel(session, 1e-6), 0);
    sent();
    ASSERT_STATUS(vmxt7163_dataDelOffset(session, 2e-7), 0);
    EXPECT_EQ(sent(), Texts({"dsp 1090 200", "dsp 1086 1200"}));
    vmxt7163_dataDel_Q(session, &seconds);
    EXPECT_DOUBLE_EQ(seconds, 1.2e-6);
    // The module has the offset, but the delay would be negative.
    EXPECT_STATUS(vmxt7163_dataDelOffset(session, -2e-6), 0xBFFC0D13);
    EXPECT_EQ(sent(), Texts({"dsp 1090 -2000"}));
    ASSERT_STATUS(vmxt7163_dataDelOffset_Q(session, &seconds), 0);
    EXPECT_DOUBLE_EQ(seconds, -2e-6);
    for (double wild : {std::nan(""), 1e30})
        EXPECT_STATUS(vmxt7163_dataAperOffset(session, wild), 0xBFFC0D13);
}

TEST_F(K7163, TheBitRateFollowsTheClockGenerator) {
    double value = 0, highest = 0;
    std::int16_t divider = 0;
    EXPECT_STATUS(vmxt7163_chanBitRateRang_Q(session, &value, &highest), 0);
    EXPECT_EQ(std::tuple(value, highest), std::tuple(1e6, 3e9));
    ASSERT_STATUS(vmxt7163_chanBitRateImm(session, 8e8), 0);
    vmxt7163_vcoFreqDiv_Q(session, &divider);
    EXPECT_EQ(divider, 2);
    ASSERT_STATUS(vmxt7163_vcoFreq(session, 2.4e9), 0);
    vmxt7163_chanBitRate_Q(session, &value);
    EXPECT_EQ(value, 1.2e9);
    for (std::int16_t good : {1, 2, 4, 8, 2032, 16})
        EXPECT_STATUS(vmxt7163_vcoFreqDiv(session, good), 0);
    for (std::int16_t wrong : {0, 3, 6, 9, 24, 2048})
        EXPECT_STATUS(vmxt7163_vcoFreqDiv(session, wrong), 0xBFFC0D13);
    vmxt7163_chanBitRate_Q(session, &value);
    EXPECT_EQ(value, 1.5e8);
    for (double wrong : {999999.0, 3.1e9, std::nan("")})
        EXPECT_STATUS(vmxt7163_chanBitRateImm(session, wrong), 0xBFFC0D13);

    std::uint32_t older = 0;
    ASSERT_STATUS(vmxt7163_init(kRevisionC, 1, 0, &older), 0);
    EXPECT_STATUS(vmxt7163_vcoFreq(older, 2.6e9), 0);
    vmxt7163_chanBitRate_Q(older, &value);
    EXPECT_EQ(value, 2.6e9) << "the divider starts at 1 without a reset, too";
    EXPECT_STATUS(vmxt7163_chanBitRateImm(older, 1.9e9), 0);
    EXPECT_STATUS(vmxt7163_chanBitRateImm(older, 2.5e9), 0xBFFC0D13);
    vmxt7163_close(older);
}

TEST_F(K7163, ErrorsAreTakenLatestFirstAndReachTheHost) {
    static std::vector<std::tuple<std::uint32_t, std::uint32_t, void*>> heard;
    heard.clear();
    auto listen = [](std::uint32_t from, std::int32_t status, void* user) {
        heard.emplace_back(from, static_cast<std::uint32_t>(status), user);
        double seconds;
        vmxt7163_gateDel_Q(from, &seconds); // the driver may be called again from here
    };
    int first = 0, second = 0;
    vmxt7163_set_error_callback(session, listen, &first);
    vmxt7163_set_error_callback(session, listen, &second); // the same function: nothing changes
    vmxt7163_trigSour(session, 11);
    vmxt7163_set_error_callback(session, nullptr, nullptr);
    vmxt7163_gateDest(session, -1);
    EXPECT_THAT(heard, ElementsAre(std::tuple(session, 0xBFFC0D13, &first)));
    EXPECT_EQ(error(), "gate_dest();  destination");
    EXPECT_EQ(error(), "trig_sour();  sour");
    EXPECT_EQ(error(), "No error");
}
