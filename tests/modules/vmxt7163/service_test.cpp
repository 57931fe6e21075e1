#include "tests/modules/vmxt7163/fixture.h"

#include <gmock/gmock.h>

#include <numeric>
#include <tuple>

using Texts = std::vector<std::string>;

TEST_F(K7163, TheSelfTestStopsAtTheFirstFailureAndResetsOtherwise) {
    std::int16_t result = -1;
    char text[256];
    vmxt7163_repPatt(session, 7);
    sent();
    refuse(-52, "dsp 20 3");
    ASSERT_STATUS(vmxt7163_self_test(session, &result, text), 0);
    EXPECT_EQ(result, 3444);
    EXPECT_STREQ(text, "Write gate diagnostic failed. Check the signal from front WG port.(&BFFC0D74)");
    EXPECT_EQ(error(), "diag_writ_gate(); ");
    EXPECT_EQ(sent(), Texts({"dsp 20 1", "dsp 20 2", "dsp 20 3"}));
    refuse(-54);
    EXPECT_STATUS(vmxt7163_diagPattMem(session), 0xBFFC0D76);
    EXPECT_STATUS(vmxt7163_diagChanClock(session), 0);
    EXPECT_STATUS(vmxt7163_diagWritGate(session), 0);

    ASSERT_STATUS(vmxt7163_self_test(session, &result, text), 0);
    EXPECT_EQ(result, 0);
    EXPECT_STREQ(text, "No error");
    std::int16_t period = 0;
    vmxt7163_repPatt_Q(session, &period);
    EXPECT_EQ(period, 1) << "reset";
}

TEST_F(K7163, CalibrationDataLiveInTheFlash) {
    std::vector<std::int32_t> settings(1024), readSettings(1024);
    std::vector<double> delays(1024, 2.5e-11), readDelays(1024);
    std::iota(settings.begin(), settings.end(), -5);
    std::int32_t count = 0;
    for (std::int32_t wrong : {0, 1025})
        EXPECT_STATUS(vmxt7163_calDataProgDel(session, wrong, settings.data(), delays.data()), 0xBFFC0D13);
    ASSERT_STATUS(vmxt7163_calDataProgDel(session, 1000, settings.data(), delays.data()), 0);
    EXPECT_STATUS(vmxt7163_calDataProgDelCsum(session, 0xFFFF), 0);
    EXPECT_EQ(sent().back(), "dsp 1122 65535");
    ASSERT_STATUS(vmxt7163_writeCalData(session), 0);
    ASSERT_STATUS(vmxt7163_calDataProgDel(session, 1, settings.data(), delays.data()), 0);
    ASSERT_STATUS(vmxt7163_reset(session), 0);
    auto read = [&] { return vmxt7163_calDataProgDel_Q(session, &count, readSettings.data(), readDelays.data()); };
    ASSERT_STATUS(read(), 0);
    ASSERT_EQ(count, 1000);
    EXPECT_EQ(readSettings[999], 994);
    EXPECT_NEAR(readDelays[999], 2.5e-11, 1e-17);
    module->fail(rig::Fault::garbage, "dsp 1124");
    EXPECT_STATUS(read(), 0xBFFC0D31);
}

TEST_F(K7163, SkewCalibration) {
    std::int16_t state = 0, source = 0;
    std::int32_t first = 0, second = 0, from = 0, to = 0, count = 0, state32 = 0;
    std::uint32_t values[2048] = {};
    auto results = [&] { return vmxt7163_calSkewRes_Q(session, &state, &first, &second, &from, &to, values); };
    ASSERT_STATUS(results(), 0);
    EXPECT_EQ(from, -1) << "no values yet";
    for (double wrong : {9e5, 3.1e9})
        EXPECT_STATUS(vmxt7163_calSkewExec(session, wrong, 1), 0xBFFC0D13);
    ASSERT_STATUS(vmxt7163_calSkewExec(session, 1e9, 1), 0);
    ASSERT_STATUS(results(), 0);
    EXPECT_EQ(std::tuple(from, to), std::tuple(0, 40));
    EXPECT_EQ(values[40], 20u);
    double delays[2048] = {};
    std::int32_t firstValues[2048], secondValues[2048];
    ASSERT_STATUS(vmxt7163_calSkewList_Q(session, &state32, &count, delays, firstValues, secondValues), 0);
    ASSERT_EQ(count, 1);
    EXPECT_NEAR(delays[0], 1e-10, 1e-16);
    EXPECT_EQ(secondValues[0], 41);
    for (rig::Fault fault : {rig::Fault::garbage, rig::Fault::cut}) {
        module->fail(fault, "dsp 114", 2);
        results();
        EXPECT_NE(vmxt7163_calSkewList_Q(session, &state32, &count, delays, firstValues, secondValues), 0);
    }

    std::int32_t interval = 0, delay = 0;
    std::uint16_t on = 0;
    double threshold = 0, low = 0, high = 0;
    EXPECT_STATUS(vmxt7163_calSkewInt(session, 0), 0xBFFC0D13);
    EXPECT_STATUS(vmxt7163_calSkewInt(session, 0x7FFFFFFF), 0);
    EXPECT_STATUS(vmxt7163_calSkewInt_Q(session, &interval), 0);
    EXPECT_EQ(interval, 0x7FFFFFFF);
    EXPECT_STATUS(vmxt7163_calSkewDelVal(session, 2048), 0xBFFC0D13);
    EXPECT_STATUS(vmxt7163_calSkewDel(session, -3), 0);
    EXPECT_STATUS(vmxt7163_calSkewDel_Q(session, &delay), 0);
    EXPECT_EQ(delay, -3);
    EXPECT_STATUS(vmxt7163_calSkewStat(session, 3), 0);
    EXPECT_STATUS(vmxt7163_calSkewStat_Q(session, &on), 0);
    EXPECT_EQ(on, 1);
    EXPECT_STATUS(vmxt7163_calSkewThr(session, 0.25), 0);
    EXPECT_STATUS(vmxt7163_calSkewThr_Q(session, &threshold), 0);
    EXPECT_EQ(threshold, 0.25);
    EXPECT_STATUS(vmxt7163_calSkewDelSweRang(session, -0.5, 1.5), 0);
    EXPECT_STATUS(vmxt7163_calSkewDelSweRang_Q(session, &low, &high), 0);
    EXPECT_EQ(std::tuple(low, high), std::tuple(-0.5, 1.5));
    EXPECT_STATUS(vmxt7163_calSkewSour_Q(session, &source), 0);
}

TEST_F(K7163, MonitorsMemoryAndLights) {
    double value = 0;
    std::int16_t channel = 0, steps = 0, port = 0;
    ASSERT_STATUS(vmxt7163_dcBus_Q(session, 3, &value), 0);
    EXPECT_NEAR(value, -5.2, 1e-6);
    vmxt7163_selDcBus_Q(session, &channel);
    EXPECT_EQ(channel, 3);
    ASSERT_STATUS(vmxt7163_selDcBus(session, 4), 0);
    ASSERT_STATUS(vmxt7163_dcBusAd_Q(session, &steps), 0);
    EXPECT_EQ(steps, -200);
    EXPECT_STATUS(vmxt7163_temp_Q(session, 1, &value), 0);
    EXPECT_EQ(value, 41);
    EXPECT_STATUS(vmxt7163_temp_Q(session, 2, &value), 0xBFFC0D13);
    EXPECT_STATUS(vmxt7163_skewMonAd_Q(session, 12, &steps), 0);
    EXPECT_STATUS(vmxt7163_skewMonAd_Q(session, 7, &steps), 0xBFFC0D13);
    EXPECT_STATUS(vmxt7163_outpPortAux(session, -2), 0);
    EXPECT_STATUS(vmxt7163_outpPortAux_Q(session, &port), 0);
    EXPECT_EQ(port, -2);

    std::int32_t word = 0;
    EXPECT_STATUS(vmxt7163_parenWrite(session, 63, -1), 0);
    EXPECT_STATUS(vmxt7163_parenRead(session, 63, &word), 0);
    EXPECT_EQ(word, -1);
    EXPECT_STATUS(vmxt7163_parenWrite(session, 64, 0), 0xBFFC0D13);
    EXPECT_EQ(error(), "paren_write();  address");

    std::vector<std::uint32_t> words(4096), read(4096);
    std::iota(words.begin(), words.end(), 0xFFFFFFF0);
    EXPECT_STATUS(vmxt7163_patMem(session, 4096, 0x1F000, words.data()), 0);
    EXPECT_STATUS(vmxt7163_patMem_Q(session, 4096, 0x1F000, read.data()), 0);
    EXPECT_EQ(read, words);
    EXPECT_STATUS(vmxt7163_patMem(session, 4097, 0, words.data()), 0xBFFC0D13);
    EXPECT_STATUS(vmxt7163_patMem_Q(session, 1, 0x20000, read.data()), 0xBFFC0D13);
    std::uint32_t peeked = 0;
    EXPECT_STATUS(vmxt7163_dspPoke(session, 0x410000, 0xCAFE), 0);
    EXPECT_STATUS(vmxt7163_dspPeek(session, 0x410000, &peeked), 0);
    EXPECT_EQ(peeked, 0xCAFEu);

    module->startLog();
    for (std::int16_t state = 0; state <= 3; ++state)
        EXPECT_STATUS(vmxt7163_statLED(session, state), 0);
    EXPECT_STATUS(vmxt7163_statLED(session, 4), 0xBFFC0D13);
    EXPECT_EQ(module->log("out A16"), Texts({"out A16 0x000012 0x0000", "out A16 0x000012 0x0002",
                                             "out A16 0x000012 0x0001", "out A16 0x000012 0x0003"}));
}
