// Sequences of the user's own on the built-in bench, from the C interface down to the simulated disk.
#include "tests/capi/fixture.h"

#include "tkr7300/app.h"

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <thread>

namespace test {
namespace {

class CapiSequence : public BenchSession {
protected:
    struct Read {
        std::uint32_t sequence = 0, segmentId = 0, stepId = 0;
    };

    void SetUp() override {
        BenchSession::SetUp();
        driveOn();
        const Read erase = across(25, 3e-6, made(tkr7300_createSeqBaseSegErase, 0, 2));
        ASSERT_STATUS(tkr7300_executeSeq(session, erase.sequence), 0);
    }

    /// The handle that a function gives through its last argument.
    template <typename Function, typename... Arguments>
    std::uint32_t made(Function function, Arguments... arguments) {
        std::uint32_t handle = 0;
        EXPECT_STATUS(function(session, arguments..., &handle), 0) << nextError().text;
        return handle;
    }

    struct Part {
        std::uint32_t segment;
        std::vector<std::uint32_t> steps;
    };
    Part loops(std::int16_t count, const std::vector<std::uint32_t>& steps) {
        return {made(tkr7300_createSeqSeg, count), steps};
    }
    std::uint32_t reading(std::int16_t module, std::int16_t option) {
        return made(tkr7300_createSeqBaseSegRead, -1, 0, module, option);
    }

    /// A sequence that is not set up yet, and the place of each step in it.
    std::vector<Read> compose(const std::vector<Part>& parts) {
        const std::uint32_t sequence = made(tkr7300_createSeq, 1);
        std::vector<Read> places;
        for (const auto& [segment, steps] : parts) {
            std::vector<std::uint32_t> stepIds;
            for (const std::uint32_t step : steps)
                stepIds.push_back(made(tkr7300_addSeqBaseSeg, segment, step));
            made(tkr7300_addSeqBaseSeg, segment, 0);
            const std::uint32_t segmentId = made(tkr7300_addSeqSeg, sequence, segment);
            for (const std::uint32_t stepId : stepIds)
                places.push_back({sequence, segmentId, stepId});
            if (steps.empty()) places.push_back({sequence, segmentId});
        }
        made(tkr7300_addSeqSeg, sequence, 0);
        return places;
    }
    std::int32_t run(const Read& read) {
        const std::int32_t status = tkr7300_setupSeq(session, read.sequence);
        return status != 0 ? status : tkr7300_executeSeq(session, read.sequence);
    }

    /// One segment, whose last step is the read.
    Read setUp(std::uint32_t segment, std::initializer_list<std::uint32_t> steps) {
        const Read read = compose({{segment, steps}}).back();
        EXPECT_STATUS(tkr7300_setupSeq(session, read.sequence), 0) << nextError().text;
        return read;
    }

    std::vector<double> wave;
    std::int32_t waveOf(const Read& read) {
        std::int32_t points = 0;
        std::int16_t values = 0;
        tkr7300_wavePoint_Q(session, read.sequence, read.segmentId, read.stepId, &points, &values);
        dropErrors();
        wave.assign(std::max(points * values, 1), 0);
        return tkr7300_wave_Q(session, read.sequence, read.segmentId, read.stepId, wave.data());
    }

    void writeTrack() {
        const Read write = setUp(made(tkr7300_createSeqSeg, 1), {made(tkr7300_createSeqBaseSegMoveWriteOffset, 0),
                                                                 made(tkr7300_createSeqBaseSegWrite, -1, 0, 2)});
        ASSERT_STATUS(tkr7300_executeSeq(session, write.sequence), 0) << nextError().text;
    }

    /// The step at each of the points between -range and range.
    Read across(std::int16_t points, double range, std::uint32_t step) {
        const std::uint32_t segment = made(tkr7300_createSeqSeg, points);
        const std::uint32_t move = made(tkr7300_createSeqBaseSegMove, 0);
        EXPECT_STATUS(tkr7300_seqBaseSegParameter(session, move, tkr7300_PARAMETER_TRACK_OFFSET, 0, 0), 0);
        EXPECT_STATUS(tkr7300_seqSegParameterSweep(session, segment, tkr7300_PARAMETER_TRACK_OFFSET, -range, range), 0);
        return setUp(segment, {move, step});
    }

    Read profile(std::int16_t points, double range) { return across(points, range, reading(3, tkr7300_OPTION_TAA)); }

    std::vector<double> amplitudes(const Read& read) {
        std::int16_t loops = 0, points = 0, values = 0;
        EXPECT_STATUS(
            tkr7300_resultPoint_Q(session, read.sequence, read.segmentId, read.stepId, &loops, &points, &values), 0);
        std::vector<double> pairs(loops * points * values), sums;
        EXPECT_EQ(values, 2);
        EXPECT_THAT(tkr7300_result_Q(session, read.sequence, read.segmentId, read.stepId, pairs.data()),
                    testing::AnyOf(0, tkr7300_WARNING_MEAS_UNDER, tkr7300_ERROR_UNDERFLOW));
        for (std::size_t i = 0; i + 1 < pairs.size(); i += 2)
            sums.push_back(pairs[i] + pairs[i + 1]);
        return sums;
    }
};

TEST_F(CapiSequence, AWrittenTrackIsFoundWhereItWasPut) {
    ASSERT_STATUS(tkr7300_writeTrackOffset(session, 4e-7), 0);
    writeTrack();
    const Read read = profile(11, 2e-6);
    ASSERT_STATUS(tkr7300_executeSeq(session, read.sequence), 0) << nextError().text;
    const std::vector<double> found = amplitudes(read);
    ASSERT_EQ(found.size(), 11u);
    EXPECT_EQ(std::ranges::max_element(found) - found.begin(), 6) << testing::PrintToString(found);
    EXPECT_LT(found.front(), found[6] / 10);
}

TEST_F(CapiSequence, ALongOneIsAbortedInTheBackgroundAndTheNextOneRuns) {
    writeTrack();
    const Read shortRead = profile(3, 1e-7);
    ASSERT_STATUS(tkr7300_trackOffsetUserSettlingTime(session, 1), 0);
    const Read longRead = profile(400, 1e-6);
    ASSERT_STATUS(tkr7300_executionMode(session, 0), 0);
    ASSERT_STATUS(tkr7300_executeSeq(session, longRead.sequence), 0);
    EXPECT_EQ(read(tkr7300_executeState_Q), 1);
    EXPECT_STATUS(read(tkr7300_lastMeasureState_Q), 0xBFFF0030);

    ASSERT_STATUS(tkr7300_trackOffsetUserSettlingTime(session, 0), 0);
    ASSERT_STATUS(tkr7300_executeSeq(session, shortRead.sequence), 0);
    ASSERT_STATUS(tkr7300_wai(session, -1), 0);
    EXPECT_EQ(read(tkr7300_lastMeasureState_Q), 0);
    EXPECT_THAT(amplitudes(shortRead), testing::Each(testing::Gt(1e-5)));
}

TEST_F(CapiSequence, TheStandardPrimitivesEraseTheTrack) {
    writeTrack();
    const Read read = profile(3, 1e-7);
    ASSERT_STATUS(tkr7300_executeSeq(session, read.sequence), 0);
    const double written = amplitudes(read).at(1);

    const std::uint32_t band = made(tkr7300_createSeqSeg, 1);
    tkr7300opt_app(session)->addStandardPrimitives(band);
    tkr7300opt_app(session)->runSequence(setUp(band, {}).sequence);
    ASSERT_STATUS(tkr7300_executeSeq(session, read.sequence), 0);
    EXPECT_LT(amplitudes(read).at(1), written / 10);

    // The user's segment still holds them.
    EXPECT_STATUS(tkr7300_reset(session, statuses), 0);
    EXPECT_STATUS(tkr7300_deleteSeqSeg(session, band), 0x80001202);
}

TEST_F(CapiSequence, RegisterListsComePointByPointAndTheirLengthMustFit) {
    const std::uint32_t segment = made(tkr7300_createSeqSeg, 3);
    const std::vector<std::int32_t> addresses = {1, 2, 1, 2, 1, 2}, msbs(6, 7), lsbs(6, 0),
                                    values = {10, 20, 11, 21, 12, 22};
    ASSERT_STATUS(tkr7300_BER_seqSegRegisterList(session, segment, 3, 2, addresses.data(), msbs.data(), lsbs.data(),
                                                 values.data()),
                  0);
    std::int16_t elements = 0, count = 0;
    ASSERT_STATUS(tkr7300_BER_seqSegRegisterPoint_Q(session, segment, &elements), 0);
    ASSERT_EQ(elements, 6);
    std::vector<std::int32_t> unused(6), back(6);
    ASSERT_STATUS(tkr7300_BER_seqSegRegister_Q(session, segment, &count, unused.data(), unused.data(), unused.data(),
                                               back.data()),
                  0);
    EXPECT_EQ(count, 2);
    EXPECT_EQ(back, values);

    ASSERT_STATUS(tkr7300_seqSegParameterPoint(session, segment, 20000), 0);
    EXPECT_STATUS(tkr7300_BER_seqSegRegisterPoint_Q(session, segment, &elements), 0x80001003);
}

TEST_F(CapiSequence, ThePointsOfASegmentTellOfAllRegistersThatAStepSets) {
    const std::int32_t addresses[] = {1, 2}, msbs[] = {7, 7}, lsbs[] = {0, 0}, values[] = {10, 20};
    const std::uint32_t errors = reading(8, tkr7300_OPTION_BER);
    ASSERT_STATUS(tkr7300_BER_seqBaseSegRegister(session, errors, 2, addresses, msbs, lsbs, values, 1), 0);
    const Read at = compose({loops(2, {errors})}).front();
    ASSERT_STATUS(run(at), 0) << nextError().text;
    std::int32_t held = 0;
    ASSERT_STATUS(tkr7300_BER_channelIcRegister_Q(session, 2, 7, 0, &held), 0);
    EXPECT_EQ(held, 20);

    std::int16_t elements = 0, count = 0;
    ASSERT_STATUS(tkr7300_BER_testRegisterPoint_Q(session, at.sequence, at.segmentId, &elements), 0);
    EXPECT_EQ(elements, 4);
    std::int32_t lists[4][4] = {};
    ASSERT_STATUS(
        tkr7300_BER_testRegister_Q(session, at.sequence, at.segmentId, &count, lists[0], lists[1], lists[2], lists[3]),
        0);
    EXPECT_EQ(count, 2);
    EXPECT_THAT(lists[0], testing::ElementsAre(1, 2, 1, 2));
    EXPECT_THAT(lists[3], testing::ElementsAre(10, 20, 10, 20));
}

TEST_F(CapiSequence, ASumOfSegmentAndStepStaysWithinTheRangeOfItsParameter) {
    const std::uint32_t amplitude = reading(3, tkr7300_OPTION_TAA);
    const struct {
        std::uint32_t step;
        std::int16_t parameter, stimulusMode;
        double most;
    } rows[] = {
        {made(tkr7300_createSeqBaseSegWrite, -1, 0, 2), tkr7300_PARAMETER_WRITE_CURRENT, tkr7300_SENSE_CURRENT,
         std::get<1>(read(tkr7300_writeCurrentRange_Q))},
        {made(tkr7300_createSeqBaseSegErase, 0, 2), tkr7300_PARAMETER_ERASE_CURRENT, tkr7300_SENSE_CURRENT,
         std::get<1>(read(tkr7300_writeCurrentRange_Q))},
        {amplitude, tkr7300_PARAMETER_SENSE_CURRENT, tkr7300_SENSE_CURRENT,
         std::get<1>(read(tkr7300_senseCurrentRange_Q))},
        {amplitude, tkr7300_PARAMETER_SENSE_VOLTAGE, tkr7300_SENSE_VOLTAGE, 1},
        {made(tkr7300_createSeqBaseSegMove, 0), tkr7300_PARAMETER_TRACK_OFFSET, tkr7300_SENSE_CURRENT, 6e-6},
    };
    for (const auto& [step, parameter, stimulusMode, most] : rows) {
        SCOPED_TRACE(parameter);
        ASSERT_THAT(tkr7300_senseStimulusMode(session, stimulusMode), testing::AnyOf(0, tkr7300_ERROR_CAL_FAILED));
        const Part part = loops(2, {step});
        const Read at = compose({part}).front();
        ASSERT_STATUS(tkr7300_seqSegParameterSweep(session, part.segment, parameter, most / 4, most / 2), 0);
        // Before the set-up, and after it.
        for (const auto& [share, status] : {std::pair{0.6, 0x80001003}, {0.5, 0}, {0.6, 0x80001003}, {0.4, 0}}) {
            ASSERT_STATUS(tkr7300_seqBaseSegParameter(session, step, parameter, share * most, 0), 0);
            EXPECT_STATUS(run(at), status) << share;
        }
    }
}

TEST_F(CapiSequence, OnlyTheReadWhoseRawDataAModuleHoldsGetsThem) {
    constexpr std::uint32_t kNotLastSegment = 0x80001210, kNotLastStep = 0x80001211, kNoData = 0x80001005;
    writeTrack();
    const std::uint32_t amplitude = reading(3, tkr7300_OPTION_TAA), width = reading(3, tkr7300_OPTION_PW);
    const std::uint32_t errors = reading(8, tkr7300_OPTION_BER), dummy = reading(8, tkr7300_OPTION_BER_DUMMY);
    const std::uint32_t scope = reading(4, tkr7300_OPTION_WAVE);
    const struct {
        const char* name;
        std::vector<Part> parts;
        std::uint32_t first, last;
    } rows[] = {
        {"width after amplitude", {loops(1, {amplitude, width})}, kNotLastStep, 0},
        {"amplitude after width", {loops(1, {width}), loops(2, {amplitude})}, kNotLastSegment, 0},
        {"no loops", {loops(1, {amplitude}), loops(0, {amplitude})}, 0, kNotLastSegment},
        {"two modules", {loops(1, {amplitude, scope})}, 0, 0},
        {"oscilloscope twice", {loops(1, {scope, scope})}, kNotLastStep, kNoData},
        {"oscilloscope without loops", {loops(0, {scope}), loops(1, {scope})}, kNotLastSegment, 0},
        {"dummy first", {loops(1, {dummy, errors})}, kNotLastStep, 0},
        {"dummy last", {loops(1, {errors, dummy})}, kNotLastStep, 0x80001003},
    };
    std::vector<Read> places;
    for (const auto& [name, parts, first, last] : rows) {
        places = compose(parts);
        ASSERT_STATUS(run(places.front()), 0) << name << nextError().text;
        EXPECT_STATUS(waveOf(places.front()), first) << name;
        EXPECT_STATUS(waveOf(places.back()), last) << name;
    }
    const Read counted = places.front();
    std::int32_t count = 0, histogram[10];
    EXPECT_ERROR(tkr7300_BER_sectorDataPoint_Q(session, counted.sequence, counted.segmentId, counted.stepId, 0, &count),
                 kNotLastStep, "Not Last Primitive.");
    EXPECT_ERROR(tkr7300_BER_errorHistogram_Q(session, counted.sequence, histogram), kNoData, "");
}

TEST_F(CapiSequence, BothAnalysersReadOneTrackInOneSequence) {
    writeTrack();
    const std::uint32_t level = reading(5, tkr7300_OPTION_LEVEL), optional = reading(10, tkr7300_OPTION_LEVEL);
    const auto levelOf = [&](const Read& read) {
        double dbm = 0;
        EXPECT_STATUS(tkr7300_result_Q(session, read.sequence, read.segmentId, read.stepId, &dbm), 0);
        return dbm;
    };
    for (const auto& [first, second] : {std::pair{level, optional}, {optional, level}}) {
        const std::vector<Read> reads = compose({loops(1, {first}), loops(1, {second})});
        for (const int analyser : {0, +tkr7300_CONFIG_OPTIONAL_SA})
            ASSERT_STATUS(tkr7300_seqConfiguration(session, reads[0].sequence,
                                                   static_cast<std::int16_t>(tkr7300_CONFIG_SA_CENTER + analyser),
                                                   read(tkr7300_channelBitRate_Q) / 8),
                          0);
        ASSERT_STATUS(run(reads[0]), 0) << nextError().text;
        EXPECT_NEAR(levelOf(reads[0]), -88, 0.2);
        EXPECT_NEAR(levelOf(reads[1]), -88, 0.2);
    }
}

TEST_F(CapiSequence, NoModuleTakesTheTriggerOfAnother) {
    constexpr std::uint32_t kRefused = 0x80001225;
    const std::uint32_t level = reading(5, tkr7300_OPTION_LEVEL), optional = reading(10, tkr7300_OPTION_LEVEL);
    const std::uint32_t move = made(tkr7300_createSeqBaseSegMove, 0);
    // An analyser on the GPIB hears no line of the backplane.
    for (const std::int16_t line : {9, 3}) {
        ASSERT_STATUS(tkr7300_triggerPort(session, 5, line), 0);
        for (const auto& [first, second] : {std::pair{level, optional}, {optional, level}})
            EXPECT_STATUS(run(compose({loops(1, {first, move, second})}).front()), kRefused) << line;
    }

    ASSERT_STATUS(tkr7300_triggerPort(session, 5, 8), 0); // cabled to BNC 1 it hears only its own
    EXPECT_STATUS(tkr7300_setupSeq(session, compose({loops(1, {optional, move, level})}).front().sequence), 0);

    // A line may be given to a second module after the set-up.
    std::int32_t taa = 0;
    ASSERT_STATUS(tkr7300_setupTaa(session, 0, 1, &taa), 0);
    ASSERT_STATUS(tkr7300_triggerPort(session, 3, 0), 0);
    EXPECT_STATUS(tkr7300_measure(session, taa), kRefused);
    ASSERT_STATUS(tkr7300_triggerPort(session, 2, 1), 0);
    ASSERT_STATUS(tkr7300_measure(session, taa), 0);
    EXPECT_NEAR(std::get<0>(read(tkr7300_taa_Q)), 0.865e-3, 1e-5);
}

TEST_F(CapiSequence, AnImmediateTriggerLeavesNoLineToStepsThatHadNone) {
    const std::uint32_t pulse = made(tkr7300_createSeqBaseSegMove, 7);
    const Read write = compose({loops(1, {pulse, made(tkr7300_createSeqBaseSegWrite, -1, 0, 2)})}).front();
    ASSERT_STATUS(run(write), 0);
    ASSERT_STATUS(tkr7300_triggerImmediate(session, 5, 0, 1e-3), 0);
    EXPECT_STATUS(run(write), 0) << "the first line is that of the data generator";
    EXPECT_STATUS(tkr7300_triggerPort(session, 7, -100), 0x80001003) << "its way back is not the user's";
}

using CapiBench = BenchSession;

TEST_F(CapiBench, ItIdentifiesAndTestsEachResource) {
    std::vector<std::string> buffers(30, std::string(tkr7300_LONG_TEXT_SIZE, '\0'));
    std::vector<char*> texts;
    for (std::string& buffer : buffers)
        texts.push_back(buffer.data());
    ASSERT_STATUS(tkr7300_subIdn_Q(session, &texts[0], &texts[10], &texts[20]), 0);
    EXPECT_STREQ(texts[0], "K7161B");
    EXPECT_STREQ(texts[2], "K7163D");
    EXPECT_STREQ(texts[3], "K7164B");

    std::vector<std::int16_t> results(kWholeBench.size(), -7);
    ASSERT_STATUS(tkr7300_noiseReference(session, 0.01), 0);
    EXPECT_STATUS(tkr7300_self_test(session, results.data(), texts.data(), statuses), 0) << nextError().text;
    EXPECT_THAT(results, testing::Each(0));
    EXPECT_EQ(read(tkr7300_noiseReference_Q), 1e-4);
    EXPECT_STATUS(tkr7300_burstFrequencyConfig(session, 2e8), 0);
}

using CapiExitDeathTest = SessionTest;

TEST_F(CapiExitDeathTest, AProgramMayEndWithItsSessionOpen) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto program = [this] {
        std::atexit(
            [] { std::this_thread::sleep_for(std::chrono::milliseconds(50)); }); // a slow end, as of many libraries
        open(kWholeBench);
        driveOn();
        tkr7300_driveCheckMode(session, 1, 0);
        std::filesystem::remove_all(environment.directory());
        std::exit(0);
    };
    EXPECT_EXIT(program(), testing::ExitedWithCode(0), "");
}

TEST_F(CapiBench, TheSenseCurrentFunctionsNeedTheCurrentMode) {
    double current = 0, lowest = 0, highest = 0;
    ASSERT_THAT(tkr7300_senseStimulusMode(session, tkr7300_SENSE_VOLTAGE), testing::AnyOf(0, tkr7300_ERROR_CAL_FAILED));
    EXPECT_STATUS(tkr7300_senseCurrentRange_Q(session, &lowest, &highest), 0);
    EXPECT_ERROR(tkr7300_senseCurrent(session, highest), 0x8000111C, "");
    EXPECT_ERROR(tkr7300_senseCurrent_Q(session, &current), 0x8000111C, "");
    EXPECT_ERROR(tkr7300_senseCurrentImmediate(session, highest), 0x8000111C, "");
    ASSERT_STATUS(tkr7300_senseStimulusMode(session, tkr7300_SENSE_CURRENT), 0);
    EXPECT_STATUS(tkr7300_senseCurrent(session, highest), 0);
    EXPECT_EQ(read(tkr7300_senseStimulus_Q), highest);
}

TEST_F(CapiBench, AResistanceIsThereOnlyOnceItWasMeasured) {
    double ohms = 0;
    EXPECT_ERROR(tkr7300_readHeadDcr_Q(session, &ohms), 0x80001005, "");
    ASSERT_STATUS(tkr7300_measureReadHeadDcr(session, 0.005), 0) << nextError().text;
    EXPECT_GT(read(tkr7300_readHeadDcr_Q), 1);
    EXPECT_ERROR(tkr7300_writeHeadDcr_Q(session, &ohms), 0x80001005, "");
}

} // namespace
} // namespace test
