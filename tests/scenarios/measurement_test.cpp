// Settings followed by a measurement, with each kind of exchange failing once.
#include "rig/signal/signal_model.h"
#include "tests/scenarios/session.h"

#include <cmath>

using namespace test;

namespace {

double result = 0; // of the last query
std::int32_t handle = 0, failedSteps = 0;

/// One failure never makes a step fail twice.
std::vector<Step> repeatable(std::vector<Step> steps) {
    for (Step& step : steps)
        step.call = [step] {
            const std::int32_t status = step.call();
            failedSteps += status < 0;
            EXPECT_LE(failedSteps, 1) << step.name << ": " << std::hex << status;
            return status;
        };
    return steps;
}

/// Results are fetched when they are asked for, so measuring and asking are one step.
Step followedBy(const Step& measurement, std::int32_t (*query)()) {
    return {measurement.name, [=] {
                const std::int32_t status = measurement.call();
                return status != 0 ? status : query();
            }};
}

std::int32_t amplitude() {
    double unused = 0;
    return tkr7300_taa_Q(session, &result, &unused, &unused, &unused);
}

std::int32_t spikes() {
    std::int32_t positive = 0, negative = 0;
    const std::int32_t status = tkr7300_popcornNoiseCt_Q(session, &positive, &negative);
    result = positive;
    return status;
}

std::int32_t errorRate() {
    std::int32_t unused = 0;
    return tkr7300_BER_ber_Q(session, &result, &unused, &unused, &unused);
}

std::int32_t outerErrorRate() {
    double offsets[3] = {}, rates[3] = {};
    const std::int32_t status = tkr7300_BER_trackProfileData_Q(session, 16, offsets, rates);
    result = rates[0];
    return status;
}

/// The dual counter has no commands, only registers. Its "measure" is no exchange, and fails by never ending.
std::string kindOf(std::string_view command) {
    if (command == "measure") return "";
    const bool isRegister = command.starts_with("in A24") || command.starts_with("out A24");
    return isRegister ? std::string(command.substr(0, command.find(" 0x") + 9)) : Scenario::usualKind(command);
}

/// `share` is how far the result may lie from that of the undisturbed run.
void play(std::vector<const char*> modules, std::vector<std::string> failing, std::vector<Step> steps, double share) {
    modules.insert(modules.end(), {kHeadInterface, kFilterMatrix, kDataGenerator, kParametric, kSpinstand});
    failThenGoOn({
        .prepare =
            [=](Environment&) {
                openSession(modules);
                driveOn();
            },
        .resources = std::move(failing),
        .steps = repeatable(std::move(steps)),
        .observe =
            [=] {
                return std::vector<Reading>{
                    {"the result's logarithm", std::log(result + 1e-12), share},
                    {"the rate of pulses on the track", rig::signalModel().readPulseRateHz(0), 1}};
            },
        .finish = closeSession,
        .kindOf = kindOf,
    });
}

} // namespace

TEST(MeasurementScenarios, PatternBitRateAndTriggersThenTheAmplitude) {
    play({}, {kHeadInterface, kDataGenerator},
         {STEP(repetitivePattern, 2), STEP(selectPattern, 4), STEP(channelBitRate, 4e8), STEP(triggerPort, 2, 4),
          STEP(spinStandInterface_indexTriggerDelay, 1e-4), followedBy(STEP(measureTaa, 0, 2), amplitude)},
         0.01);
}

TEST(MeasurementScenarios, ASetUpFollowsTheSettings) {
    play({}, {kHeadInterface, kDataGenerator},
         {STEP(selectPattern, 4), STEP(setupTaa, 0, 2, &handle), STEP(repetitivePattern, 2), STEP(channelBitRate, 4e8),
          STEP(triggerPort, 3, 5), followedBy(STEP(measure, handle), amplitude)},
         0.01);
}

TEST(MeasurementScenarios, WritesThenTheDualCounter) {
    play({kDualCounter}, {kHeadInterface, kDataGenerator, kDualCounter},
         {STEP(writeMultiple, 0, 2), STEP(popcornNoiseCtConfig, 1e-4, -1e-4, 1e-4, 1e-6, 2e-5),
          followedBy(STEP(measurePopcornNoiseCt, 10), spikes)},
         0.01);
}

TEST(MeasurementScenarios, FormatPatternAndGatesThenTheErrorRate) {
    play({kReadChannel}, {kReadChannel},
         {STEP(readTrackOffset, 0.75e-6), STEP(BER_berMeasByteCount, 5e5), STEP(BER_berDataLoggingMode, 0, 2),
          STEP(BER_sectorCount, 4), STEP(BER_sectorFormat, 100, 40000), STEP(BER_userPattern, 31, 0, 16, "B2E4"),
          STEP(BER_sectorGatePeriod, 1e-3), STEP(BER_writeGate, 1e-6, 5e-4), STEP(BER_readGate, 2e-6, 4e-4),
          STEP(triggerPort, 8, 4), followedBy(STEP(BER_measureBer, 0, 1), errorRate),
          STEP(BER_userPattern, 31, 0, 8, "D1"), STEP(BER_write, 0.25e-6),
          followedBy(STEP(BER_measureBer, 2, 1), errorRate)},
         0.3);
}

TEST(MeasurementScenarios, ARegisterSweepThenTheProfileOfTheErrorRate) {
    static constexpr std::int32_t kValues[] = {1, 2};
    play({kReadChannel}, {kReadChannel},
         {STEP(BER_berMeasByteCount, 2e5), STEP(BER_sectorFormat, 100, 50000), STEP(BER_prbsPattern, 31, 0x1021, 1),
          STEP(BER_channelIcUpdateState), STEP(BER_measureChannelIcRegisterSweep, 1, 2, 7, 0, 2, kValues),
          STEP(BER_errorThreshold, 0.1),
          followedBy(STEP(BER_measureTrackProfile, 1, 11, 3, 0.75e-6, 1), outerErrorRate)},
         0.3);
}
