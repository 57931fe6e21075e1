// A change of the head amplifier, resistance measurements and the head's settings, with each kind of exchange failing
// once. Each ends in a measurement, which shows what the head really gets.
#include "rig/modules/k7161/module.h"
#include "tests/scenarios/session.h"
#include "tests/support/amplifier_files.h"
#include "vmxt7163.h"

using namespace test;

namespace {

double ohms = 0, taa = 0, asymmetry = 0; // as measured last
std::string definition;
std::int32_t setUp = 0;

void open() { openSession({kHeadInterface, kFilterMatrix, kDataGenerator, kParametric, kSpinstand}); }

void openAndDriveOn(Environment&) {
    open();
    driveOn();
}

template <typename Value>
double answerOf(std::int32_t (*query)(std::uint32_t, Value*), std::uint32_t of = session) {
    Value value{};
    EXPECT_STATUS(query(of, &value), 0);
    return value;
}

/// The queries of the session give what it keeps, and send nothing.
std::vector<Reading> observe() {
    const rig::K7161::HeadState head = rig::instrument<rig::K7161>(kHeadInterface)->headState();
    double lowest = 0, highest = 0;
    EXPECT_STATUS(tkr7300_writeCurrentRange_Q(session, &lowest, &highest), 0);
    std::uint32_t generator = 0;
    EXPECT_STATUS(tkr7300_instrSession_Q(session, tkr7300_MODULE_DATA_GENERATOR, &generator), 0);
    return {{"the source of the write gate", 1.0 * head.gateSource},
            {"the source of the write data", 1.0 * head.dataSource},
            {"the buffer board's polarity", 1.0 * head.dataPolarity},
            {"the data generator's polarity", answerOf(vmxt7163_writeDataPolMode_Q, generator)},
            {"the amplifier's polarity", 1.0 * head.sensePolarity},
            {"the amplifier's channel", 1.0 * head.channel},
            {"the session's polarity", answerOf(tkr7300_senseStimulusPolarity_Q)},
            {"the session's channel", answerOf(tkr7300_headAmpActiveChannel_Q)},
            {"the highest write current", highest},
            {"the write current", answerOf(tkr7300_writeCurrent_Q)},
            {"the amplifier's gain", answerOf(tkr7300_hampGain_Q)},
            {"the filter's gain", answerOf(tkr7300_filterGain_Q)},
            {"the whole gain", answerOf(tkr7300_ampGain_Q)},
            {"the resistance", ohms, 1e-3},
            {"the amplitude", taa, 0.02 * taa},
            {"the asymmetry", asymmetry, 0.01}};
}

/// A call, and the query of its result.
Step measuring(const Step& step, std::int32_t (*fetch)()) {
    return {step.name, [=] {
                const std::int32_t status = step.call();
                return status != 0 ? status : fetch();
            }};
}

std::int32_t fetchTaa() {
    double first = 0, second = 0;
    return tkr7300_taa_Q(session, &taa, &first, &second, &asymmetry);
}
std::int32_t fetchWriter() { return tkr7300_writeHeadDcr_Q(session, &ohms); }
std::int32_t fetchReader() { return tkr7300_readHeadDcr_Q(session, &ohms); }

/// The same, but its own exchanges never fail.
Step undisturbed(const Step& step) {
    return {step.name, [=] {
                for (const char* resource : {kHeadInterface, kFilterMatrix, kDataGenerator, kParametric})
                    rig::instrument(resource)->failAs(nullptr);
                return step.call();
            }};
}

Step measurement() { return measuring(STEP(measureTaa, 0, 1), fetchTaa); }

} // namespace

TEST(HeadScenarios, AnotherDefinitionWithLowerLimitsMoreGainAndOtherModes) {
    failThenGoOn({
        .prepare =
            [](Environment& environment) {
                definition = defineAmplifier(environment, "other",
                                             {.board = {{"ActiveChanNo=\"0", "ActiveChanNo=\"2"}},
                                              .ic = {{"<SensePolModeElem Mode=\"NormalMode\"/>", ""}},
                                              .calibration = {{"CalMaxVal=\"0.1\"", "CalMaxVal=\"0.002\""},
                                                              {"CalMaxVal=\"0.05\"", "CalMaxVal=\"0.004\""},
                                                              {" Gain=\"100\"", " Gain=\"25\""}}});
                open();
                ASSERT_STATUS(mountHead(), 0);
                ASSERT_STATUS(tkr7300_writeCurrent(session, 0.04), 0);
                ASSERT_STATUS(tkr7300_eraseCurrent(session, 0.04), 0);
                ASSERT_STATUS(tkr7300_senseCurrent(session, 0.005), 0);
                ASSERT_STATUS(tkr7300_setupTaa(session, 0, 1, &setUp), 0);
            },
        .resources = {kHeadInterface, kFilterMatrix, kParametric},
        .steps = {STEP(headAmpInfoFile, definition.c_str()), undisturbed(STEP(driveState, 1)),
                  undisturbed(measuring(STEP(measure, setUp), fetchTaa))},
        .observe = observe,
        .finish = closeSession,
    });
}

TEST(HeadScenarios, AnAmplifierThatChangesUnderTheFlyingHead) {
    const auto exchange = [] {
        rig::instrument<rig::K7161>(kHeadInterface)->invalidateBlock(3);
        return 0;
    };
    failThenGoOn({
        .prepare = openAndDriveOn,
        .resources = {kHeadInterface, kFilterMatrix, kParametric},
        .steps = {STEP(headAmpRegister, 3, 1, 0, 0),
                  undisturbed(measurement()),
                  {"exchange the amplifier", exchange},
                  STEP(updateHeadAmp),
                  undisturbed(measurement())},
        .observe = observe,
        .finish = closeSession,
    });
}

TEST(HeadScenarios, ResistancesUnderTheFlyingHeadThenASeek) {
    failThenGoOn({
        .prepare = openAndDriveOn,
        .resources = {kHeadInterface},
        .steps = {measuring(STEP(measureWriteHeadDcr, 0.01), fetchWriter),
                  measuring(STEP(measureReadHeadDcr, 0.004), fetchReader), undisturbed(STEP(track, 2000)),
                  undisturbed(measurement())},
        .observe = observe,
        .finish = closeSession,
        .faults = {rig::Fault::refuse, rig::Fault::lost, rig::Fault::timeOut},
    });
}

TEST(HeadScenarios, ResistancesWithTheDriveOffLeaveTheCurrentsOff) {
    failThenGoOn({
        .prepare =
            [](Environment&) {
                openSession({kHeadInterface, kFilterMatrix, kDataGenerator, kParametric});
            },
        .resources = {kHeadInterface},
        .steps = {measuring(STEP(measureWriteHeadDcr, 0.01), fetchWriter),
                  measuring(STEP(measureReadHeadDcrEx, 0, 0.004), fetchReader)},
        .observe =
            [] {
                std::vector<Reading> readings = observe();
                const bool areOn = rig::instrument<rig::K7161>(kHeadInterface)->headState().areCurrentsOn;
                readings.push_back({"whether the currents are on", 1.0 * areOn});
                return readings;
            },
        .finish = closeSession,
        .faults = {rig::Fault::refuse, rig::Fault::lost, rig::Fault::timeOut},
    });
}

TEST(HeadScenarios, CurrentsFilterAndGainThenAMeasurement) {
    failThenGoOn({
        .prepare = openAndDriveOn,
        .resources = {kHeadInterface, kFilterMatrix, kParametric},
        .steps = {STEP(writeCurrent, 0.01), STEP(senseStimulusMode, tkr7300_SENSE_VOLTAGE), STEP(senseStimulus, 0.1),
                  STEP(senseStimulusPolarity, 1), STEP(selectFilter, 1), STEP(ampGain, 300), measurement()},
        .observe = observe,
        .finish = closeSession,
    });
}

TEST(HeadScenarios, PolaritiesOfOneMeasurementThenAnother) {
    failThenGoOn({
        .prepare =
            [](Environment& environment) {
                openAndDriveOn(environment);
                ASSERT_STATUS(tkr7300_stabilityConfig(session, 1, 0.3, 0.5), 0);
                ASSERT_STATUS(tkr7300_stabilityWriteModeConfig(session, 1), 0);
            },
        .resources = {kHeadInterface, kDataGenerator},
        // The program does not try it again.
        .steps = {{"measureStability", [] { return tkr7300_measureStability(session, 1, 1, 2), 0; }}, measurement()},
        .observe = [] { return taa == 0 ? std::vector<Reading>() : observe(); },
        .finish = closeSession,
        .kindOf =
            [](std::string_view command) {
                const bool isPolarity = command.starts_with("dsp 560 ") || command.starts_with("dsp 630 ");
                return std::string(isPolarity ? command : "");
            },
    });
}
