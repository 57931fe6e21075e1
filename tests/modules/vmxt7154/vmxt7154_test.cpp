#include "modules/vmxt7154/registers.h"
#include "rig/signal/signal_model.h"
#include "tests/modules/vmxt7154/fixture.h"

#include <atomic>
#include <cmath>
#include <thread>
#include <vector>

namespace {

constexpr int32_t code(uint32_t value) { return static_cast<int32_t>(value); }
constexpr int32_t kBusy = code(0xBFFC0D10), kOutOfRange = code(0xBFFC0D13), kChecksum = code(0xBFFC0D31),
                  kInvalidCalibration = code(0xBFFC0D32), kInvalidSetup = code(0xBFFC0D33), kCpld = code(0xBFFC0D34),
                  kDataCorrupt = code(0xBFFC0D36), kNoSession = code(0xBFFF000E);

TEST_F(K7154, IdentifiesItselfAndNamesItsErrors) {
    char hardware[256], driver[256], firmware[256], serial[256], text[256];
    EXPECT_EQ(vmxt7154_idn_Q(session, hardware, driver, firmware, serial), 0);
    EXPECT_STREQ(driver, "C.01.00.01");
    EXPECT_STREQ(firmware, "Not Available");
    EXPECT_STREQ(serial, "JP00000001");
    EXPECT_EQ(vmxt7154_error_message(session, code(0xBFFC0D35), text), 0);
    EXPECT_STREQ(text, "Overflow error.");

    static std::vector<int32_t> heard;
    heard.clear();
    vmxt7154_set_error_callback(
        session, [](uint32_t, int32_t status, void*) { heard.push_back(status); }, nullptr);
    EXPECT_EQ(vmxt7154_ledStat(session, 4), kOutOfRange);
    EXPECT_EQ(heard, std::vector{kOutOfRange});
    EXPECT_EQ(lastError().rfind("Invalid Parameter .\\vmxt7154.cpp (", 0), 0u);

    uint32_t wrong = 0;
    EXPECT_EQ(vmxt7154_init("VXI0::5::INSTR", 1, 0, &wrong), code(0xBFFC0011));
    EXPECT_LT(vmxt7154_init(nullptr, 1, 0, &wrong), 0);
    EXPECT_EQ(wrong, 0u);
    EXPECT_EQ(vmxt7154_trigPol(session + 1000, 1), kNoSession);
    EXPECT_EQ(vmxt7154_close(session + 1000), 0);
}

TEST_F(K7154, InputsAndWindowGoIntoTheirRegisters) {
    EXPECT_EQ(peek(2) & 0xFF, 0x99);
    EXPECT_EQ(vmxt7154_trigPol(session, 0), 0);
    EXPECT_EQ(peek(2) & 0x0F, 8);
    EXPECT_EQ(vmxt7154_trigSour(session, 3), 0);
    EXPECT_EQ(vmxt7154_trigPol(session, 1), 0);
    EXPECT_EQ(peek(2) & 0x0F, 3);
    EXPECT_EQ(vmxt7154_trigSour(session, 8), 0);
    EXPECT_EQ(peek(2) & 0x0F, 9);
    int16_t source = 0;
    for (int16_t arm = 0; arm <= 9; ++arm) {
        EXPECT_EQ(vmxt7154_armSour(session, arm), 0);
        EXPECT_EQ(vmxt7154_armSour_Q(session, &source), 0);
        EXPECT_EQ(source, arm);
    }
    EXPECT_EQ(vmxt7154_armSour(session, 10), kOutOfRange);
    EXPECT_EQ(vmxt7154_gatePol(session, 1), 0);
    EXPECT_EQ(peek(2), 0x1A9);

    EXPECT_EQ(vmxt7154_trigCoun(session, 0x12345), 0);
    EXPECT_EQ(peek(10), 1);
    EXPECT_EQ(peek(14), 0x2345);
    EXPECT_EQ(vmxt7154_trigCoun(session, 0), kOutOfRange);

    EXPECT_EQ(vmxt7154_trigDel(session, 0.024), 0);
    EXPECT_EQ(vmxt7154_aper(session, 0.025), 0);
    EXPECT_EQ(peek(26) << 16 | peek(30), 1959995);
    for (double seconds : {0.0251, 2.4e-8, std::nan("")})
        EXPECT_EQ(vmxt7154_aper(session, seconds), kOutOfRange);
    double kept = 0;
    EXPECT_EQ(vmxt7154_aper_Q(session, &kept), 0);
    EXPECT_EQ(kept, 0.025);
}

TEST_F(K7154, ThresholdsChooseAttenuatorAndConverterCodes) {
    uint16_t positiveCode, negativeCode;
    ASSERT_EQ(vmxt7154_thr(session, 0.8, -0.8), 0);
    ASSERT_EQ(vmxt7154_thrDac_Q(session, &positiveCode, &negativeCode), 0);
    EXPECT_EQ(positiveCode, 1924);
    EXPECT_EQ(negativeCode, 1924);
    module().startLog();
    ASSERT_EQ(vmxt7154_initImmSeq(session), 0);
    ASSERT_EQ(vmxt7154_wai(session), 0);
    auto attenuations = module().log("out A24 0x000042");
    ASSERT_EQ(attenuations.size(), 2u);
    EXPECT_EQ(attenuations[0], "out A24 0x000042 0x0018") << "25 dB";

    EXPECT_EQ(vmxt7154_thr(session, 0.5, -0.05), 0);
    EXPECT_EQ(vmxt7154_thr(session, 0.5, -0.049), kOutOfRange);
    EXPECT_EQ(vmxt7154_thr(session, 0.0049, -0.5), kOutOfRange);
    EXPECT_EQ(vmxt7154_thr(session, std::nan(""), -0.5), kOutOfRange);
    double positive = 0, negative = 0;
    EXPECT_EQ(vmxt7154_thr_Q(session, &positive, &negative), 0);
    EXPECT_EQ(positive, 0.5);
    EXPECT_EQ(negative, -0.05);
    EXPECT_EQ(vmxt7154_calcThr(session, 0, 1, 1924, 0, &positive, &negative), 0);
    EXPECT_NEAR(positive, 0.045, 1e-9);
    EXPECT_EQ(negative, 0);

    for (int16_t decibels = 0; decibels <= 40; ++decibels) {
        int16_t readBack = -1;
        EXPECT_EQ(vmxt7154_att(session, decibels), 0);
        EXPECT_EQ(vmxt7154_att_Q(session, &readBack), 0);
        EXPECT_EQ(readBack, decibels);
    }
    EXPECT_EQ(vmxt7154_hystProgVolt(session, -6.275), 0);
    EXPECT_EQ(peek(82), 0);
    EXPECT_EQ(vmxt7154_hystProgVolt(session, -4.1718), 0);
    EXPECT_EQ(peek(82), 4095);
    double volts = 0;
    EXPECT_EQ(vmxt7154_measDCV_Q(session, 0, &volts), 0);
    EXPECT_EQ(volts, 0x500 / 2048.0);
    EXPECT_EQ(vmxt7154_measDCV_Q(session, 3, &volts), kOutOfRange);
}

TEST_F(K7154, CountsThePulsesThatPassTheThresholds) {
    int32_t first, second;
    EXPECT_EQ(vmxt7154_fetch_Q(session, &first, &second), kDataCorrupt);
    // 1e8 bits a second with a change in every fifth: 1e7 pulses of each sign.
    rig::signalModel().write({1e8, {true, true, true, true, true, false, false, false, false, false}});
    const double height = rig::signalModel().readAmplitudeVolts() / 2;
    ASSERT_GT(height, 0.01);
    ASSERT_EQ(vmxt7154_thr(session, height / 2, -height * 1.5), 0);
    ASSERT_EQ(vmxt7154_aper(session, 1e-3), 0);
    ASSERT_EQ(vmxt7154_trigCoun(session, 10), 0);
    ASSERT_EQ(vmxt7154_initImmSeq(session), 0);
    ASSERT_EQ(vmxt7154_fetch_Q(session, &first, &second), 0);
    EXPECT_EQ(first, 100000);
    EXPECT_EQ(second, 0);

    ASSERT_EQ(vmxt7154_ovflBit(session, 16, 16), 0);
    ASSERT_EQ(vmxt7154_initImmSeq(session), 0);
    ASSERT_EQ(vmxt7154_fetch_Q(session, &first, &second), 0);
    EXPECT_EQ(first, 0x7FFFFFFF);
    EXPECT_EQ(vmxt7154_hyst(session, 1), 0);
    EXPECT_EQ(vmxt7154_fetch_Q(session, &first, &second), kDataCorrupt) << "a setting has changed since";
}

TEST_F(K7154, OneMeasurementAtATimeAndAbortsFromOtherThreads) {
    module().fail(rig::Fault::timeOut, "measure", 3);
    ASSERT_EQ(vmxt7154_initImmSeq(session), 0);
    EXPECT_EQ(vmxt7154_initImmSeq(session), kBusy);
    EXPECT_EQ(vmxt7154_initFrun(session), kBusy);
    std::thread waiter([&] { EXPECT_EQ(vmxt7154_wai(session), 0); });
    EXPECT_EQ(vmxt7154_abor(session), 0);
    waiter.join();

    EXPECT_EQ(vmxt7154_armSour(session, 4), 0);
    ASSERT_EQ(vmxt7154_initFrun(session), 0);
    EXPECT_EQ(vmxt7154_initImmSeq(session), kBusy);
    EXPECT_EQ(lastError(), "in initImmSeq()");
    EXPECT_EQ(vmxt7154_abor(session), 0) << "does not end free run";
    EXPECT_EQ(vmxt7154_initFrun(session), kBusy);
    EXPECT_EQ(vmxt7154_aborFrun(session), 0);
    int16_t source = 0;
    EXPECT_EQ(vmxt7154_armSour_Q(session, &source), 0);
    EXPECT_EQ(source, 4);

    EXPECT_EQ(vmxt7154_trigSour(session, 4), 0);
    EXPECT_EQ(vmxt7154_initImmSeq(session), kInvalidSetup);
    EXPECT_EQ(vmxt7154_initFrun(session), kBusy) << "a refused start needs an abort first";
    EXPECT_EQ(vmxt7154_abor(session), 0);
    EXPECT_EQ(vmxt7154_initFrun(session), 0);
}

TEST_F(K7154, ANewMeasurementFollowsAnAbortedOne) {
    int32_t first, second;
    module().fail(rig::Fault::timeOut, "measure");
    ASSERT_EQ(vmxt7154_initImmSeq(session), 0);
    ASSERT_EQ(vmxt7154_abor(session), 0);
    EXPECT_EQ(vmxt7154_fetch_Q(session, &first, &second), kDataCorrupt);
    ASSERT_EQ(vmxt7154_initImmSeq(session), 0);
    EXPECT_EQ(vmxt7154_fetch_Q(session, &first, &second), 0);
}

TEST_F(K7154, AnAbortEndsTheWaitForAModuleThatHasDied) {
    module().fail(rig::Fault::timeOut, "measure");
    ASSERT_EQ(vmxt7154_initImmSeq(session), 0);
    module().fail(rig::Fault::timeOut, "", rig::Instrument::kAlways);
    std::thread waiter([&] { EXPECT_EQ(vmxt7154_wai(session), 0); });
    EXPECT_EQ(vmxt7154_abor(session), code(0xBFFF0015));
    waiter.join();
}

TEST_F(K7154, CalibrationDataLivesInTheFlash) {
    const int16_t decibels[] = {20, 0, 10};
    const double positive[] = {0.05, 1, 0.3}, negative[] = {0.06, 1.5, 0.4};
    ASSERT_EQ(vmxt7154_attGainCalData(session, 3, decibels, positive, negative), 0);
    EXPECT_EQ(vmxt7154_attGainCalData(session, 42, decibels, positive, negative), kOutOfRange);
    EXPECT_EQ(vmxt7154_refGainCalData(session, 10, 0, 1), kOutOfRange);
    ASSERT_EQ(vmxt7154_saveCalData(session), 0);
    ASSERT_EQ(vmxt7154_defaultAllCalData(session), 0);
    ASSERT_EQ(vmxt7154_reset(session), 0);

    int32_t count = 0;
    int16_t readDecibels[41];
    double readPositive[41], readNegative[41];
    auto read = [&] { return vmxt7154_attGainCalData_Q(session, &count, readDecibels, readPositive, readNegative); };
    ASSERT_EQ(read(), 0);
    ASSERT_EQ(count, 3);
    EXPECT_EQ(readDecibels[1], 10);
    EXPECT_NEAR(readNegative[2], 0.06, 1e-7);

    std::vector<uint32_t> block(150);
    ASSERT_EQ(vmxt7154_flashData_Q(session, 7, 150, block.data()), 0);
    EXPECT_EQ(block[5], 0xC0200001) << "check word of the reference gains";
    EXPECT_EQ(vmxt7154_flashData_Q(session, 7, 149, block.data()), kChecksum);
    EXPECT_EQ(vmxt7154_flashData(session, 7, 4095, block.data()), kOutOfRange);

    // A sound check word over a table without rows, and a damaged one beside it: both items get their defaults.
    block[6] -= 3;
    block[130] -= 3;
    ASSERT_EQ(vmxt7154_flashData(session, 7, 150, block.data()), 0);
    EXPECT_EQ(vmxt7154_loadCalData(session), kInvalidCalibration);
    EXPECT_EQ(read(), 0);
    EXPECT_EQ(count, 41);
    block[5] ^= 1;
    ASSERT_EQ(vmxt7154_flashData(session, 7, 150, block.data()), 0);
    EXPECT_EQ(vmxt7154_reset(session), kChecksum);
    EXPECT_EQ(read(), 0);
    EXPECT_EQ(count, 41);

    ASSERT_EQ(vmxt7154_eraseCalData(session), 0);
    EXPECT_EQ(vmxt7154_reset(session), kChecksum);
    EXPECT_EQ(vmxt7154_thr(session, 0.8, -0.8), 0) << "the module is set up all the same";
}

TEST_F(K7154, FailuresOfTheModuleAreReportedInTime) {
    module().fail(rig::Fault::timeOut, "flash");
    EXPECT_EQ(vmxt7154_saveCalData(session), kChecksum);
    EXPECT_EQ(lastError(), "flashWaitCmp");
    EXPECT_EQ(peek(2) & 0xFF, 0x99) << "the registers are back";

    module().fail(rig::Fault::refuse, "configure");
    EXPECT_EQ(vmxt7154_reset(session), kCpld);
    module().flash().setCell(modules::k7154::kFlashSectorSize + modules::k7154::kCpldRevisionOffset, 'B');
    EXPECT_EQ(vmxt7154_reset(session), kCpld);
    uint32_t second = 0;
    EXPECT_EQ(vmxt7154_init(kResource, 1, 1, &second), kCpld);
    EXPECT_EQ(second, 0u);
}

TEST(K7154Sessions, ManyRoundsOnSeveralThreads) {
    test::Environment environment;
    environment.bench("VXI0::1::INSTR K7154\nVXI0::2::INSTR K7154\nVXI0::3::INSTR K7154\nVXI0::4::INSTR K7154\n");
    std::atomic<int> failures = 0;
    auto rounds = [&](int module) {
        const std::string resource = "VXI0::" + std::to_string(module) + "::INSTR";
        for (int i = 0; i < 25; ++i) {
            uint32_t own = 0;
            int32_t first, second;
            if (vmxt7154_init(resource.c_str(), 1, 0, &own)) ++failures;
            vmxt7154_initImmSeq(own);
            vmxt7154_fetch_Q(own, &first, &second);
            std::thread closer([&] { vmxt7154_close(own); });
            vmxt7154_abor(own);
            closer.join();
        }
    };
    std::thread threads[] = {std::thread(rounds, 1), std::thread(rounds, 2), std::thread(rounds, 3),
                             std::thread(rounds, 4)};
    for (auto& thread : threads)
        thread.join();
    EXPECT_EQ(failures, 0);
}

} // namespace
