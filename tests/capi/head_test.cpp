// The head amplifier and the measurements at the head, from the C interface down to the simulated module.
#include "rig/modules/k7161/module.h"
#include "tests/capi/measuring.h"
#include "tests/support/amplifier_files.h"
#include "vmxt7161.h"

#include <functional>
#include <memory>
#include <utility>

namespace test {
namespace {

using testing::ElementsAre;

class CapiHead : public SessionTest {
protected:
    void SetUp() override {
        rig::signalModel().reset();
        open({kHeadInterface, kFilterMatrix, kDataGenerator, kParametric, kSpinstand});
        module = rig::instrument<rig::K7161>(kHeadInterface);
    }

    std::int32_t load(const AmplifierEdits& edits) {
        return tkr7300_headAmpInfoFile(session, defineAmplifier(environment, "other", edits).c_str());
    }
    std::string text(std::int32_t (*query)(std::uint32_t, char*)) const {
        char answer[512] = "old";
        EXPECT_STATUS(query(session, answer), 0);
        return answer;
    }

    std::shared_ptr<rig::K7161> module;
};

TEST_F(CapiHead, TheBoardsAndTheIcTellWhoTheyAre) {
    const std::pair<std::int32_t (*)(std::uint32_t, char*), const char*> rows[] = {
        {tkr7300_headAmpName_Q, "HA4020 board"},
        {tkr7300_headAmpSerialNumber_Q, "JP73010003"},
        {tkr7300_headAmpBufferName_Q, "Buffer board"},
        {tkr7300_headAmpBufferSerialNumber_Q, "JP73010002"},
        {tkr7300_headAmpInfoFile_Q, ""}};
    for (const auto& [query, expected] : rows)
        EXPECT_EQ(text(query), expected);

    ASSERT_STATUS(load({.ic = {{"ChipName=\"HA4020", "ChipName=\"HA8"}}}), 0);
    EXPECT_THAT(text(tkr7300_headAmpInfoFile_Q), testing::EndsWith("other/Board.xml"));
    char name[tkr7300_TEXT_SIZE] = "", description[tkr7300_TEXT_SIZE] = "";
    EXPECT_STATUS(tkr7300_headAmpIcName_Q(session, name, description), 0);
    EXPECT_STREQ(name, "HA8");
    EXPECT_STREQ(description, "Read/write amplifier for four heads");

    module->setAmplifierFault(0, 0x24);
    EXPECT_EQ(read(tkr7300_headAmpFaultStat_Q), 0x24);
    double property = 0;
    EXPECT_STATUS(tkr7300_headAmpProperty(session, 1, 2), 0x8000111F);
    EXPECT_STATUS(tkr7300_headAmpProperty_Q(session, 1, &property), 0x8000111F);
}

TEST_F(CapiHead, EachOperationReachesTheModuleAndItsAnswerComesBack) {
    const auto field = [&](std::int16_t upperBit, std::int16_t lowerBit) {
        std::int32_t value = 0;
        EXPECT_STATUS(tkr7300_headAmpRegister_Q(session, 5, upperBit, lowerBit, &value), 0);
        return value;
    };
    const auto flowing = [&] { return module->headState(); };
    struct Row {
        const char* name;
        std::function<std::int32_t()> call;
        std::function<double()> answer;
        double expected;
    };
#define ROW(call, answer, expected)                                                                                    \
    Row {                                                                                                              \
#call, [&] { return tkr7300_##call; }, [&] { return 1.0 * (answer); }, expected                                \
    }
    const Row rows[] = {
        ROW(headAmpRegister(session, 5, 7, 2, 0x2D), field(9, 4), 0x0B),
        ROW(headAmpRegister(session, 3, 1, 0, 3), read(tkr7300_hampGain_Q), 46.0206),
        ROW(headAmpRegister(session, 3, 2, 2, 1), read(tkr7300_headAmpInputImpedance_Q), 100),
        ROW(writeReferenceDcr(session, 17), read(tkr7300_writeReferenceDcr_Q), 17),
        ROW(senseReferenceDcr(session, 63), read(tkr7300_senseReferenceDcr_Q) - read(tkr7300_writeReferenceDcr_Q), 46),
        ROW(selectCalibrateOutputPort(session, 5), read(tkr7300_selectCalibrateOutputPort_Q), 5),
        ROW(senseCurrentPolarity(session, 2), read(tkr7300_senseStimulusPolarity_Q), 2),
        ROW(measureWriteHeadDcr(session, 0.03), read(tkr7300_writeHeadDcr_Q), 12),
        ROW(outputState(session, 1), flowing().sensePolarity, 2),
        ROW(writeCurrentImmediate(session, 0.013), flowing().writeAmperes, 0.013),
        ROW(senseCurrentImmediate(session, 0.003), flowing().senseAmperes, 0.003),
        ROW(measureHeadAmpReadDcv(session), read(tkr7300_headAmpReadDcv_Q), 0.12),
        ROW(senseStimulusMode(session, tkr7300_SENSE_POWER), read(tkr7300_senseStimulusMode_Q), 2),
        ROW(senseStimulusImmediate(session, 0.001), flowing().senseAmperes, 0.005),
        ROW(measureReadHeadDcrEx(session, tkr7300_SENSE_CURRENT, 0.007), read(tkr7300_readHeadDcr_Q), 40),
        ROW(measureHeadAmpReadDcv(session), read(tkr7300_headAmpReadDcv_Q), 0.28), // the stimulus has stayed
        ROW(outputState(session, 0), flowing().areCurrentsOn, 0),
    };
#undef ROW
    for (const Row& row : rows) {
        ASSERT_STATUS(row.call(), 0) << row.name;
        EXPECT_THAT(row.answer(), near(row.expected, 1e-5)) << row.name;
    }
}

TEST_F(CapiHead, AResistanceIsMeasuredInTheModeThatTheBoardBiasesWith) {
    EXPECT_ERROR(tkr7300_measureReadHeadDcrEx(session, tkr7300_SENSE_VOLTAGE, 0.2), 0x8000111B, "sense stimulus mode");
    ASSERT_STATUS(load({.board = {{"CurrentBiasDirect", "VoltageBiasBHC"}}}), 0);
    ASSERT_STATUS(tkr7300_outputState(session, 1), 0);
    ASSERT_STATUS(tkr7300_measureReadHeadDcrEx(session, tkr7300_SENSE_VOLTAGE, 0.2), 0);
    EXPECT_THAT(read(tkr7300_readHeadDcr_Q), near(40, 1e-5));
    EXPECT_THAT(module->headState().senseAmperes, near(0.005, 1e-5));
}

TEST_F(CapiHead, TheSessionFollowsADefinitionThatDiffersOnlyInItsChannel) {
    ASSERT_STATUS(load({.board = {{"ActiveChanNo=\"0", "ActiveChanNo=\"2"}}}), 0);
    EXPECT_EQ(read(tkr7300_headAmpActiveChannel_Q), 2);
    EXPECT_EQ(read(tkr7300_headAmpActiveChannelRange_Q), std::tuple(2, 2));
    EXPECT_STATUS(tkr7300_headAmpActiveChannel(session, 0), 0x80001003);
    module->startLog();
    EXPECT_STATUS(tkr7300_headAmpActiveChannel(session, 2), 0);
    EXPECT_THAT(module->log("dsp "), ElementsAre("dsp 611 2 1"));
}

TEST_F(CapiHead, ThePolarityIsTheAmplifiersDefaultWhileItLacksTheChosenOne) {
    const Edits withoutMode0 = {{"<SensePolModeElem Mode=\"NormalMode\"/>", ""}};
    for (const Edits& gain : {Edits{}, Edits{{" Gain=\"100\"", " Gain=\"25\""}}}) {
        ASSERT_STATUS(load({.ic = withoutMode0, .calibration = gain}), 0);
        EXPECT_EQ(read(tkr7300_senseStimulusPolarity_Q), 2);
        EXPECT_EQ(module->headState().sensePolarity, 2);
        EXPECT_STATUS(tkr7300_senseStimulusPolarity(session, 0), 0x80001104);
        ASSERT_STATUS(load({}), 0);
        EXPECT_EQ(read(tkr7300_senseStimulusPolarity_Q), 0);
        EXPECT_EQ(module->headState().sensePolarity, 0);
    }
}

TEST_F(CapiHead, AnAmplifierWithoutPolarityModesMeasuresAllTheSame) {
    ASSERT_STATUS(load({.ic = {{"<SensePolModeElem", "<Other"}}}), 0);
    driveOn();
    EXPECT_STATUS(tkr7300_measureTaa(session, 0, 1), 0);
}

TEST_F(CapiHead, APolarityThatWasOnlyTriedDoesNotStay) {
    module->failAs([isTried = false, hasFailed = false](std::string_view command) mutable {
        isTried = isTried || command == "dsp 241 1";
        const bool fails = isTried && command == "dsp 241 0" && !std::exchange(hasFailed, true);
        return fails ? rig::Fault::refuse : rig::Fault::none;
    });
    EXPECT_LT(tkr7300_headAmpRegister(session, 3, 1, 0, 0), 0);
    ASSERT_STATUS(tkr7300_outputState(session, 1), 0);
    EXPECT_EQ(module->headState().dataPolarity, 0);
}

TEST_F(CapiHead, AFailedQueryLeavesTheGainAsItWas) {
    const double gain = read(tkr7300_ampGain_Q);
    module->fail(rig::Fault::refuse, "dsp 255");
    EXPECT_LT(tkr7300_selectFilter(session, 0), 0);
    EXPECT_EQ(read(tkr7300_hampGain_Q), 40);
    ASSERT_STATUS(tkr7300_selectFilter(session, 0), 0);
    EXPECT_EQ(read(tkr7300_ampGain_Q), gain);
}

TEST_F(CapiHead, ASenselessGainScalesNoAmplitude) {
    driveOn();
    module->fail(rig::Fault::garbage, "dsp 255");
    EXPECT_STATUS(tkr7300_measureTaa(session, 0, 1), 0x80040D20);
    ASSERT_STATUS(tkr7300_measureTaa(session, 0, 1), 0);
    EXPECT_NEAR(std::get<0>(read(tkr7300_taa_Q)), 865e-6, 10e-6);
}

TEST_F(CapiHead, AnAmplifierThatInvertsMeasuresTheSameAlsoOnceItWasSaved) {
    ASSERT_STATUS(load({.calibration = {{" Gain=\"", " Gain=\"-"}}}), 0);
    EXPECT_EQ(read(tkr7300_hampGain_Q), 40);
    std::uint32_t headInterface = 0;
    ASSERT_STATUS(tkr7300_instrSession_Q(session, tkr7300_MODULE_HEAD_INTERFACE, &headInterface), 0);
    ASSERT_STATUS(vmxt7161_saveHaInfo(headInterface, 5), 0);
    ASSERT_STATUS(tkr7300_close(session, statuses), 0);

    open({kHeadInterface, kFilterMatrix, kDataGenerator, kParametric, kSpinstand});
    EXPECT_EQ(read(tkr7300_hampGain_Q), 40);
    driveOn();
    ASSERT_STATUS(tkr7300_write(session, 0), 0);
    ASSERT_STATUS(tkr7300_measureTaa(session, 0, 1), 0);
    EXPECT_NEAR(std::get<0>(read(tkr7300_taa_Q)), 865e-6, 10e-6);
}

TEST_F(CapiHead, TheGainFollowsARegisterWhoseAnswerWasLost) {
    module->fail(rig::Fault::lost, "dsp 621");
    EXPECT_LT(tkr7300_headAmpRegister(session, 3, 1, 0, 3), 0);
    EXPECT_THAT(read(tkr7300_hampGain_Q), near(46.02));
}

TEST_F(CapiHead, TheHeadStaysWhereItIsWhileItsWriteGateMayBeOpen) {
    driveOn();
    module->failAs([isSilent = false](std::string_view command) mutable {
        isSilent = isSilent || command.starts_with("dsp 2020");
        return isSilent ? rig::Fault::timeOut : rig::Fault::none;
    });
    EXPECT_LT(tkr7300_measureWriteHeadDcr(session, 0.01), 0);
    EXPECT_LT(tkr7300_track(session, 2000), 0);
    module->failAs(nullptr);
    EXPECT_STATUS(tkr7300_trackOffsetImmediate(session, 1e-6), 0);
    ASSERT_STATUS(tkr7300_track(session, 2000), 0);
    ASSERT_STATUS(tkr7300_measureTaa(session, 0, 1), 0);
    EXPECT_THAT(std::get<0>(read(tkr7300_taa_Q)), near(kTrackVolts));
}

TEST_F(CapiHead, AResistanceMeasurementThatFailsAsItBeginsLeavesTheCurrentsOff) {
    module->fail(rig::Fault::refuse, "dsp 255", 2);
    EXPECT_LT(tkr7300_measureWriteHeadDcr(session, 0.01), 0);
    EXPECT_FALSE(module->headState().areCurrentsOn);
}

TEST_F(CapiHead, TheDriveGoesOffAfterACommandThatHangs) {
    driveOn();
    module->fail(rig::Fault::timeOut, "dsp 2020");
    EXPECT_STATUS(tkr7300_measureHeadAmpReadDcv(session), 0x80040D20);
    EXPECT_STATUS(tkr7300_driveState(session, 0), 0);
    EXPECT_FALSE(module->headState().areCurrentsOn);
}

TEST_F(CapiHead, AnOutputThatAFailureHasSwitchedOffRefusesMeasurementsUntilItIsOnAgain) {
    driveOn();
    module->fail(rig::Fault::refuse, "dsp 200 1");
    EXPECT_LT(tkr7300_measureWriteHeadDcr(session, 0.01), 0);
    EXPECT_EQ(read(tkr7300_outputState_Q), 0);
    tkr7300_initiateFreeRunWrite(session); // would switch the output on and off again
    EXPECT_STATUS(tkr7300_measureTaa(session, 0, 1), 0x80001112);

    ASSERT_STATUS(tkr7300_driveState(session, 1), 0);
    ASSERT_STATUS(tkr7300_track(session, 2000), 0);
    ASSERT_STATUS(tkr7300_measureTaa(session, 0, 1), 0);
    EXPECT_THAT(std::get<0>(read(tkr7300_taa_Q)), near(kTrackVolts));
}

TEST_F(CapiHead, ASectorSourceIsNotKeptAndAMeasurementSetsItsOwnTriggerDelay) {
    ASSERT_STATUS(tkr7300_sectSourExt(session, 1), 0);
    ASSERT_STATUS(tkr7300_inpSectCoun(session, 64), 0);
    EXPECT_EQ(read(tkr7300_sectSourExt_Q), 0);
    EXPECT_EQ(read(tkr7300_inpSectCoun_Q), 0);

    driveOn();
    ASSERT_STATUS(tkr7300_trigDelayTime(session, 1e-3), 0);
    ASSERT_STATUS(tkr7300_spinStandInterface_indexTriggerDelay(session, 3e-4), 0);
    EXPECT_EQ(read(tkr7300_trigDelayTime_Q), 1e-3);
    ASSERT_STATUS(tkr7300_measureTaa(session, 0, 1), 0);
    EXPECT_EQ(read(tkr7300_trigDelayTime_Q), 2e-7);
    EXPECT_EQ(read(tkr7300_spinStandInterface_indexTriggerDelay_Q), 3e-4);
    ASSERT_STATUS(tkr7300_track(session, 2000), 0);
    EXPECT_EQ(read(tkr7300_spinStandInterface_indexTriggerDelay_Q), read(tkr7300_spinStand_indexDelay_Q));
}

} // namespace
} // namespace test
