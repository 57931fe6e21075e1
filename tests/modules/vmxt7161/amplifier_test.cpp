// The head amplifier: currents and ranges, the host's call-back, single items of its blocks, resistances.
#include "platform/failure.h"
#include "tests/modules/traffic.h"
#include "tests/modules/vmxt7161/fixture.h"

#include <algorithm>
#include <functional>
#include <thread>
#include <utility>

namespace {

using namespace testing;
using test::real;

struct K7161Amplifier : K7161 {
    K7161Amplifier() {
        auto note = [](std::uint32_t from, std::int32_t flags, void* data) {
            auto& self = *static_cast<K7161Amplifier*>(data);
            EXPECT_EQ(from, self.session);
            self.updates.push_back(flags);
            if (self.onUpdate) std::exchange(self.onUpdate, nullptr)();
        };
        vmxt7161_set_update_headamp_callback(session, note, this);
    }

    struct Line {
        double resistance = -1;
        std::int16_t count = -1;
        std::int32_t crossings[4] = {};
        double gains[5] = {}, offsets[5] = {}, minimum = -1, maximum = -1;
    };
    std::int32_t readSenseLine(std::int16_t mode, Line& line) const {
        return vmxt7161_haCalInfoSensStim_Q(session, mode, &line.resistance, &line.count, line.crossings, line.gains,
                                            line.offsets, &line.minimum, &line.maximum);
    }
    std::int32_t setWriteRange(double highest) const {
        return vmxt7161_haCalInfoWritCurr(session, 0, 0, nullptr, nullptr, nullptr, 0, highest);
    }

    std::vector<std::int32_t> updates;
    std::function<void()> onUpdate;
};

TEST_F(K7161Amplifier, ValuesAreCheckedAlwaysAndSentOnlyWithTheCurrentsOn) {
    EXPECT_STATUS(vmxt7161_writCurrImm(session, 0.1), 0);
    EXPECT_STATUS(vmxt7161_sensStimImm(session, 1, -1), 0);
    EXPECT_THAT(sent(), ElementsAre("dsp 260 1"));
    ASSERT_STATUS(vmxt7161_currStat(session, 7), 0);
    EXPECT_THAT(outline(), ElementsAre("2010", "600", "250 1", "259", "258", "258", "258", "255", "257"));
    EXPECT_STATUS(vmxt7161_writCurrImm(session, 0.1), 0);
    EXPECT_STATUS(vmxt7161_sensStimImm(session, 1, -1), 0);
    EXPECT_THAT(sent(), ElementsAre("dsp 252 " + real(0.1f), "dsp 260 1", "dsp 253 1 " + real(-1)));

    EXPECT_STATUS(vmxt7161_sensStimImm(session, 1, -1.0001), kOutOfRange);
    EXPECT_STATUS(vmxt7161_sensCurrImm(session, 0.051), kOutOfRange);
    errors();
    EXPECT_STATUS(vmxt7161_sensStimImm(session, 3, 0), kUnsupported);
    EXPECT_THAT(errors(), ElementsAre(StartsWith("Sense Stimulus Mode .\\vmxt7161.cpp (")));
}

TEST_F(K7161Amplifier, RangesHaveFiveDigitsAndAFailingQueryKeepsTheLastOnes) {
    vmxt7161_haCalInfoSensStim(session, 0, 0, 0, nullptr, nullptr, nullptr, -0.0123456, 0.0123456);
    setWriteRange(0.02);
    double minimum = 1, maximum = 1;
    ASSERT_STATUS(vmxt7161_sensStimRange_Q(session, 0, &minimum, &maximum), 0);
    EXPECT_EQ(std::pair(minimum, maximum), std::pair(-0.012346, 0.012346));
    vmxt7161_updateHaInfo(session);
    EXPECT_THAT(std::exchange(updates, {}), ElementsAre(0x20));

    module->fail(rig::Fault::refuse, "dsp 258", rig::Instrument::kAlways);
    module->fail(rig::Fault::refuse, "dsp 259", rig::Instrument::kAlways);
    EXPECT_STATUS(vmxt7161_updateHaInfo(session), 0);
    EXPECT_THAT(updates, ElementsAre(0x20)) << "they may have changed";
    EXPECT_STATUS(vmxt7161_writCurrImm(session, 0.021), kOutOfRange);
    EXPECT_STATUS(vmxt7161_sensCurrImm(session, 0.013), kOutOfRange);
    EXPECT_STATUS(vmxt7161_writCurrRange_Q(session, &minimum, &maximum), kHardwareError);
    EXPECT_EQ(std::pair(minimum, maximum), std::pair(0.0, 0.0));
}

TEST_F(K7161Amplifier, ARangeThatCouldNotBeReadIsAskedForBeforeAValueIsSent) {
    ASSERT_STATUS(vmxt7161_currStat(session, 1), 0);
    setWriteRange(0.02);
    vmxt7161_haCalInfoSensStim(session, 0, 0, 0, nullptr, nullptr, nullptr, -0.01, 0.01);
    refuse("dsp 259");
    refuse("dsp 258 0");
    ASSERT_STATUS(vmxt7161_updateHaInfo(session), 0);
    EXPECT_STATUS(vmxt7161_writCurrImm(session, 0.021), kOutOfRange);
    EXPECT_STATUS(vmxt7161_sensCurrImm(session, 0.011), kOutOfRange);
    EXPECT_STATUS(vmxt7161_sensCurrImm(session, 0.01), 0);
}

TEST_F(K7161Amplifier, TheHostHearsOfEachChangeOnceAndMayCallBack) {
    EXPECT_STATUS(vmxt7161_haReg(session, 3, 1, 0, 2), 0);
    EXPECT_STATUS(vmxt7161_haReg(session, 3, 1, 0, 2), 0);
    EXPECT_THAT(std::exchange(updates, {}), ElementsAre(0x01));

    double gain = 0, ohms = 0;
    onUpdate = [&] {
        std::thread([&] { vmxt7161_inpImp_Q(session, &ohms); }).join(); // which a held lock would stop
        vmxt7161_haReg(session, 3, 1, 0, 0);
        vmxt7161_readGain_Q(session, &gain);
    };
    EXPECT_STATUS(vmxt7161_haReg(session, 3, 2, 2, 1), 0);
    EXPECT_THAT(std::exchange(updates, {}), ElementsAre(0x02, 0x01));
    EXPECT_EQ(std::pair(gain, ohms), std::pair(50.0, 100.0));
    std::int32_t value = 0;
    EXPECT_STATUS(vmxt7161_haReg_Q(session, 3, 2, 0, &value), 0);
    EXPECT_EQ(value, 4);

    ASSERT_STATUS(vmxt7161_reset(session), 0);
    EXPECT_THAT(updates, ElementsAre(0x03));
}

TEST_F(K7161Amplifier, ABoardBlockIsSentWithTheCurrentsOffAndReadsBack) {
    auto set = [&] { return vmxt7161_haBoardInfoEx(session, 3, 2, -1, "0123456789ABCDEFGH", 9, 9, "A", 0, "", 9, 1); };
    ASSERT_STATUS(set(), 0);
    EXPECT_THAT(outline(), ElementsAre("601 1"));
    const auto words = module->amplifierBlock(1);
    EXPECT_THAT(std::vector(words.begin() + 3, words.end()),
                ElementsAre(3, 'A', 0, 0, '0', '1', '2', '3', '4', '5', '6', '7', '8', '9', 'A', 'B', 'C', 'D', 'E',
                            'F', 0, 1, 0, 1, 2, 0xFFFFFFFF, 1));

    std::int16_t type = 0, active = 0, dummy = 0, method = 0;
    std::uint16_t ioWrite = 7, ioState = 7, out0State = 7, out1State = 7;
    char io[16], out0[16], out1[16];
    ASSERT_STATUS(vmxt7161_haBoardInfoEx_Q(session, &type, &active, &dummy, io, &ioWrite, &ioState, out0, &out0State,
                                           out1, &out1State, &method),
                  0);
    EXPECT_THAT((std::vector<int>{type, active, dummy, ioWrite, ioState, out0State, out1State, method}),
                ElementsAre(3, 2, -1, 1, 1, 0, 1, 1));
    EXPECT_EQ((Texts{io, out0, out1}), (Texts{"0123456789ABCDE", "A", ""}));
    EXPECT_STATUS(vmxt7161_haIoStat_Q(session, 2, &ioState), 0);
    EXPECT_EQ(ioState, 1);

    vmxt7161_currStat(session, 1);
    sent();
    refuse("dsp 601");
    EXPECT_STATUS(set(), kHardwareError);
    EXPECT_THAT(outline(), ElementsAre("250 0", "601 1", "250 1", "259", "258", "258", "258", "255", "257"));
    EXPECT_TRUE(areCurrentsOn());
}

TEST_F(K7161Amplifier, AFailedSwitchOfTheCurrentsIsTakenBackSinceTheModuleMayHaveMadeIt) {
    double ohms = 0;
    refuse("dsp 250 1");
    EXPECT_STATUS(vmxt7161_measDCR(session, 2, 0.004, &ohms), kHardwareError);
    EXPECT_THAT(sent("dsp 250"), ElementsAre("dsp 250 1", "dsp 250 0"));
    EXPECT_FALSE(areCurrentsOn());

    ASSERT_STATUS(vmxt7161_currStat(session, 1), 0);
    sent();
    refuse("dsp 250 0");
    EXPECT_STATUS(vmxt7161_haBoardInfo(session, 1, 0, 1, "", 0, 0, "", 0, "", 0), kHardwareError);
    EXPECT_THAT(outline(), ElementsAre("250 0", "250 1", "259", "258", "258", "258", "255", "257"));
    EXPECT_TRUE(areCurrentsOn());

    // Whoever wants them off never gets them switched on.
    refuse("dsp 250 0");
    EXPECT_STATUS(vmxt7161_currStat(session, 0), kHardwareError);
    EXPECT_THAT(sent(), ElementsAre("dsp 250 0"));
}

TEST_F(K7161Amplifier, OneItemOfTheCalibrationChangesAndTheOthersStay) {
    const std::int32_t crossings[] = {10, 20};
    const double gains[] = {1, 2, 3}, offsets[] = {4, 5, 6};
    ASSERT_STATUS(vmxt7161_haCalInfoSensStim(session, 2, 33, 3, crossings, gains, offsets, -0.5, 0.25), 0);
    ASSERT_STATUS(vmxt7161_haCalInfoGain(session, 1, 3, offsets, gains, gains), 0);
    ASSERT_STATUS(vmxt7161_haCalInfoSensDCR(session, -2, 0.5, 7), 0);
    EXPECT_STATUS(vmxt7161_haCalInfoSensDCR(session, 1e-60, 0, 0), kOutOfRange); // it would travel as 0

    Line line;
    ASSERT_STATUS(readSenseLine(2, line), 0);
    EXPECT_EQ(std::tuple(line.resistance, line.count, line.minimum, line.maximum), std::tuple(33, 3, -0.5, 0.25));
    EXPECT_THAT(line.crossings, ElementsAre(10, 20, 0, 0));
    EXPECT_THAT(line.offsets, ElementsAre(4, 5, 6, 0, 0));
    ASSERT_STATUS(readSenseLine(1, line), 0);
    EXPECT_EQ(line.maximum, 1);

    std::int16_t rows = 0, columns = 0;
    double impedances[3], voltageGains[3], cellGains[3], dcr[3];
    ASSERT_STATUS(vmxt7161_haCalInfoGain_Q(session, &rows, &columns, impedances, voltageGains, cellGains), 0);
    EXPECT_EQ(std::tuple(rows, columns), std::tuple(1, 3));
    EXPECT_THAT(impedances, ElementsAreArray(offsets));
    ASSERT_STATUS(vmxt7161_haCalInfoSensDCR_Q(session, &dcr[0], &dcr[1], &dcr[2]), 0);
    EXPECT_THAT(dcr, ElementsAre(-2, 0.5, 7));
}

TEST_F(K7161Amplifier, ABlockThatCannotBeReadIsNeverReplacedByDefaults) {
    const std::pair<rig::Fault, std::uint32_t> rows[] = {
        {rig::Fault::refuse, kHardwareError}, {rig::Fault::garbage, kInvalidData}, {rig::Fault::cut, kNoAnswer}};
    for (const auto& [fault, status] : rows) {
        Line line;
        module->fail(fault, "dsp 604", 2);
        EXPECT_STATUS(setWriteRange(0.01), status);
        EXPECT_STATUS(readSenseLine(0, line), status);
        EXPECT_EQ(line.count, -1);
    }
    EXPECT_THAT(sent("dsp 601"), IsEmpty());
}

TEST_F(K7161Amplifier, DefaultsServeWhereTheModuleHasNoValidBlock) {
    module->invalidateBlock(4);
    double dcr[3] = {7, 7, 7};
    EXPECT_STATUS(vmxt7161_haCalInfoSensDCR_Q(session, &dcr[0], &dcr[1], &dcr[2]), 0xBFFC0D31);
    EXPECT_THAT(dcr, Each(0));
    EXPECT_THAT(errors(), IsEmpty());
    EXPECT_STATUS(vmxt7161_saveHaInfo(session, 5), kOutOfRange);

    ASSERT_STATUS(setWriteRange(0.25), 0);
    const auto words = module->amplifierBlock(2);
    EXPECT_THAT(std::vector(words.begin() + 3, words.end()),
                ElementsAre(0, 0, 0, wordOf(0.25), 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, // the four lines
                            1, 1, wordOf(50), wordOf(1), wordOf(1), 0, 0, 0, 0));
}

TEST_F(K7161Amplifier, OnlyWhatWasSavedOutlastsAReset) {
    setWriteRange(0.03);
    sent();
    ASSERT_STATUS(vmxt7161_saveHaInfo(session, 5), 0);
    const Texts saved = sent("dsp 602");
    const std::string stamp = saved.at(0).substr(saved[0].rfind(' '));
    EXPECT_EQ(saved, (Texts{"dsp 602 1" + stamp, "dsp 602 13" + stamp, "dsp 602 14" + stamp, "dsp 602 2" + stamp}));
    EXPECT_GT(std::stoll(stamp), 1'600'000'000);

    setWriteRange(0.04);
    ASSERT_STATUS(vmxt7161_saveHaInfo(session, 3), 0);
    EXPECT_THAT(sent("dsp 602"), ElementsAre(StartsWith("dsp 602 14 ")));
    vmxt7161_reset(session);
    double minimum = 0, maximum = 0;
    vmxt7161_writCurrRange_Q(session, &minimum, &maximum);
    EXPECT_EQ(maximum, 0.03);
}

TEST_F(K7161Amplifier, OneOfTheUhaTypeTakesNoFilesButConstants) {
    reopenWith("buffer=K7301-48213B");
    char name[256], description[256] = "old";
    EXPECT_STATUS(vmxt7161_haInfo(session, 5, "Board"), kOutOfRange);
    EXPECT_STATUS(vmxt7161_headAmpIcName_Q(session, name, description), 0);
    EXPECT_EQ((Texts{name, description}), (Texts{"UHA", ""}));
    EXPECT_THAT(sent(), IsEmpty());

    double c[15] = {};
    ASSERT_STATUS(vmxt7161_uhaCstCalInfo(session, 0.1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15), 0);
    ASSERT_STATUS(vmxt7161_uhaCstCalInfo_Q(session, c, c + 1, c + 2, c + 3, c + 4, c + 5, c + 6, c + 7, c + 8, c + 9,
                                           c + 10, c + 11, c + 12, c + 13, c + 14),
                  0);
    EXPECT_THAT(c, ElementsAre(0.1f, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15));
    EXPECT_THAT(outline(), ElementsAre("605 10", "606"));

    module->invalidateBlock(2);
    EXPECT_STATUS(vmxt7161_updateHaInfo(session), kInvalidData);
    EXPECT_THAT(sent("dsp 601"), IsEmpty());
}

TEST_F(K7161Amplifier, ResistancesAreThoseOfTheHead) {
    double ohms = 0;
    EXPECT_STATUS(vmxt7161_measDCR(session, 1, 0.01, &ohms), 0);
    EXPECT_NEAR(ohms, 12, 1e-4);
    EXPECT_STATUS(vmxt7161_measDCR(session, 2, -0.004, &ohms), 0);
    EXPECT_NEAR(ohms, 40, 1e-4);
    EXPECT_FALSE(areCurrentsOn());

    errors();
    EXPECT_STATUS(vmxt7161_measDCR(session, 3, 0.01, &ohms), kOutOfRange);
    EXPECT_STATUS(vmxt7161_measSensDCR(session, 1, 0.1, &ohms), kUnsupported);
    EXPECT_THAT(errors(), ElementsAre("measDCR()", "measDCR()"));
    vmxt7161_haBoardInfoEx(session, 1, 0, 1, "", 0, 0, "", 0, "", 0, 1);
    EXPECT_STATUS(vmxt7161_measSensDCR(session, 1, 0.1, &ohms), 0);
    EXPECT_NEAR(ohms, 40, 1e-4);

    EXPECT_STATUS(vmxt7161_measDCR(session, 1, 0, &ohms), 0xBFFC0D37);
    module->setAmplifierFault(-53, 4);
    EXPECT_STATUS(vmxt7161_measDCR(session, 1, 0.01, &ohms), 0xBFFC0D3F);
    EXPECT_EQ(ohms, 0);
}

TEST_F(K7161Amplifier, AFailingResistanceMeasurementPutsEverythingBack) {
    vmxt7161_writGateSour(session, 1);
    vmxt7161_bufBdWritDataSour(session, 1, 0);
    vmxt7161_bufBdDCMonSour(session, 5);
    auto afterTheFailure = [&](std::int16_t element) {
        refuse("dsp 2020", -9);
        double ohms = 7;
        EXPECT_STATUS(vmxt7161_measDCR(session, element, 0.01, &ohms), 0xBFFC0D37);
        const Texts commands = sent();
        return Texts(std::ranges::find(commands, "dsp 2020 1"), commands.end());
    };
    refuse("dsp 221 5", -9); // a step of the way back that fails doesn't stop the others
    EXPECT_THAT(afterTheFailure(1), ElementsAre(_, "dsp 221 5", "dsp 200 1", "dsp 210 1 0", "dsp 250 0"));
    vmxt7161_currStat(session, 1);
    EXPECT_THAT(afterTheFailure(2), ElementsAre(_, "dsp 221 5", "dsp 652"));

    double ohms = 0;
    module->fail(rig::Fault::lost, "dsp 651");
    EXPECT_STATUS(vmxt7161_measDCR(session, 2, 0.01, &ohms), 0xBFFF0038);
    EXPECT_THAT(outline(), ElementsAre("650", "260", "253", "651", "652"));
}

TEST_F(K7161Amplifier, WhatAResistanceMeasurementCannotPutBackIsSentBeforeTheCurrentsNextGoOn) {
    vmxt7161_writGateSour(session, 1);
    vmxt7161_bufBdWritDataSour(session, 1, 0);
    vmxt7161_bufBdDCMonSour(session, 5);
    ASSERT_STATUS(vmxt7161_currStat(session, 1), 0);
    for (auto [element, back] : {std::pair{1, "dsp 200 1"}, {1, "dsp 210 1 0"}, {1, "dsp 221 5"}, {2, "dsp 652"}}) {
        SCOPED_TRACE(back);
        double ohms = 0;
        module->fail(rig::Fault::refuse, back, 2);
        EXPECT_STATUS(vmxt7161_measDCR(session, static_cast<std::int16_t>(element), 0.01, &ohms), kHardwareError);
        EXPECT_EQ(sent().back(), "dsp 250 0");
        EXPECT_STATUS(vmxt7161_initFreeRun(session, 1, 0, 0, 0, 0, 0, 0, 0, 0), 0xBFFC0D3E);
        EXPECT_STATUS(vmxt7161_currStat(session, 1), kHardwareError);
        EXPECT_THAT(sent("dsp 250"), IsEmpty());

        ASSERT_STATUS(vmxt7161_currStat(session, 1), 0);
        const Texts commands = sent();
        EXPECT_THAT(Texts(commands.begin(), std::ranges::find(commands, "dsp 250 1")), Contains(back));
    }
}

TEST_F(K7161Amplifier, ACommandThatHangsIsAbortedSoThatTheCurrentsGoOff) {
    double ohms = 0;
    module->fail(rig::Fault::timeOut, "dsp 2020");
    EXPECT_STATUS(vmxt7161_measDCR(session, 1, 0.01, &ohms), kNoAnswer);
    const Texts commands = sent();
    EXPECT_THAT(Texts(std::ranges::find(commands, "dsp 2020 1"), commands.end()),
                ElementsAre(_, "dsp 221 0", "dsp 200 0", "dsp 210 0 0", "dsp 250 0"));
}

TEST_F(K7161Amplifier, WhatTheHostFailedToTakeOverIsToldAgainAndNothingRunsMeanwhile) {
    const auto fail = [] { throw platform::Failure{platform::status(0x80001111)}; };
    const auto run = [&] { return vmxt7161_initFreeRun(session, 1, 0, 0, 0, 0, 0, 0, 0, 0); };
    setWriteRange(0.02);
    onUpdate = fail;
    double ohms = 0;
    EXPECT_STATUS(vmxt7161_measDCR(session, 1, 0.01, &ohms), 0x80001111);
    EXPECT_THAT(sent("dsp 250"), ElementsAre("dsp 250 1", "dsp 250 0"));
    ASSERT_STATUS(vmxt7161_currStat(session, 1), 0);

    onUpdate = fail;
    EXPECT_STATUS(vmxt7161_haReg(session, 3, 1, 0, 2), 0x80001111);
    EXPECT_STATUS(run(), 0xBFFC0D3E);
    EXPECT_STATUS(vmxt7161_haReg(session, 3, 2, 2, 1), 0);
    EXPECT_THAT(updates, ElementsAre(0x20, 0x20, 0x01, 0x03));
    EXPECT_STATUS(run(), 0);
}

TEST_F(K7161Amplifier, ItIsHarmToLeaveTheTrackWithTheGateHeldOpenAndTheCurrentsOn) {
    rig::SignalModel& model = rig::signalModel();
    const std::function<void(double)> moves[] = {
        [&](double by) { model.setHeadRadius(model.headPositionMetres() + by); },
        [&](double by) { model.setHeadPlace(model.headPositionMetres() + by, 0); },
        [&](double by) { vmxt7161_headPosFineImm(session, by); }};
    vmxt7161_writGateSour(session, 3);
    for (const auto& move : moves) {
        move(-1e-6);
        vmxt7161_currStat(session, 1);
        EXPECT_THAT(environment.takeHarm(), IsEmpty());
        move(1e-6);
        EXPECT_THAT(environment.takeHarm(), ElementsAre(HasSubstr("write gate held open")));
        vmxt7161_currStat(session, 0);
    }
}

} // namespace
