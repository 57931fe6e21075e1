#include "core/sequence/status_merge.h"
#include "tests/core/sequence/fixture.h"

namespace test {
namespace {

using CoreResults = Recorded;
using Statuses = std::vector<std::int32_t>;
using enum TestModule;
using testing::ElementsAre;

TEST(CoreStatusMerge, GravestStays) {
    const std::uint32_t cases[][3] = {
        {0x1121, 0x80001113, 0x1121},         {0x1121, 0x1120, 0x1120},
        {0x1120, 0x80001108, 0x80001108},     {0x80001108, 0x80001107, 0x80001107},
        {0x80001118, 0x80001107, 0x80001118}, {0x80001109, 0x80001118, 0x80001109},
        {0x80001118, 0x80001109, 0x80001118}, {0x80001003, 0x80001113, 0x80001113},
    };
    for (const auto& [first, second, expected] : cases) {
        std::int32_t merged = 0;
        accumlateStatus(merged, static_cast<std::int32_t>(first));
        accumlateStatus(merged, static_cast<std::int32_t>(second));
        EXPECT_STATUS(merged, expected);
    }
}

TEST_F(CoreResults, PrimitiveGetsItsOwnPointsAndStatuses) {
    CTestPrimitive *early = read(), *whole = read(), *sectored = read(parametric, Option::taa, true);
    CTestPrimitive* level = read(spectrumAnalyser, Option::level);
    system.points = 8;
    system.pointStatuses = {0, 0, 0, 0x1121, 0, 0, 0, 0x1120};
    run(sequence({segment(2, {early}), segment(2, {whole, level, move(), sectored})}, 2));

    EXPECT_EQ(resultsOf(early), (Values{1, 101, 2, 102}));
    EXPECT_EQ(resultsOf(whole), (Values{3, 103, 6, 106}));
    EXPECT_EQ(status, 0);
    EXPECT_EQ(resultsOf(level), (Values{1, 2}));
    EXPECT_THAT(shapeOf(sectored), ElementsAre(2, 2, 2));
    EXPECT_EQ(resultsOf(sectored), (Values{4, 104, 5, 105, 7, 107, 8, 108}));
    EXPECT_EQ(status, 0x1120);

    auto [made, inSequence, inSegment] = placeOf(sectored);
    Statuses statuses(8, -1);
    EXPECT_EQ(made->qryTestMeasStatList(inSequence, inSegment, nullptr, Option::any, statuses.data()), 0x1120);
    EXPECT_EQ(statuses, (Statuses{0x1121, 0x1121, 0, 0, 0, 0, 0x1120, 0x1120}));
}

TEST_F(CoreResults, AreRefusedWhereNothingWasMeasured) {
    CTestPrimitive *writing = write(readChannel), *reading = read(), *foreign = read();
    CTestPrimitive *dummy = read(readChannel, Option::bitErrorRateDummy), *wave = read(oscilloscope, Option::wave);
    CTestPrimitive* spectrum = read(spectrumAnalyser, Option::spectrum);
    system.points = 1;
    CTestSequence* made = sequence({segment(1, {writing, reading, dummy, wave, spectrum})});
    sequence({segment(1, {foreign})});
    EXPECT_RAISES(resultsOf(reading), 0x80001005);
    run(made);

    EXPECT_THAT(shapeOf(writing), ElementsAre(0, 0, 0));
    EXPECT_THAT(shapeOf(reading, Option::pulseWidth), ElementsAre(0, 0, 0));
    EXPECT_RAISES(resultsOf(writing), 0x80001211);
    EXPECT_EQ(errorOf([&] { resultsOf(writing); }), "..\\ctestseq: No Measurement.");
    EXPECT_RAISES(resultsOf(dummy), 0x80001005);
    EXPECT_RAISES(resultsOf(spectrum), 0x80001005);
    EXPECT_RAISES(resultsOf(wave), 0x80001003);
    int count = 0;
    EXPECT_RAISES(made->qryTestResultRawBertErrLen(count), 0x80001201);

    const Place own = placeOf(reading), other = placeOf(foreign);
    double values[2];
    EXPECT_RAISES(made->qryTestResultList(other.segment, other.primitive, nullptr, Option::any, values), 0x80001210);
    EXPECT_RAISES(made->qryTestResultList(own.segment, other.primitive, nullptr, Option::any, values), 0x80001211);

    env.updateRpm();
    EXPECT_RAISES(resultsOf(reading), 0x80001005);
}

TEST_F(CoreResults, AmplitudesAreThoseAtTheHeadAtTheGainOfTheRun) {
    CTestPrimitive *amplitude = read(), *width = read(parametric, Option::pulseWidth);
    CTestPrimitive* level = read(optSpectrumAnalyser, Option::level);
    system.points = 2;
    system.ampGain = 2.0;
    run(sequence({segment(1, {amplitude, width, level})}));
    system.ampGain = 5.0;
    EXPECT_THAT(resultsOf(amplitude), near({0.5, 50.5}));
    EXPECT_THAT(resultsOf(width), near({2, 102}));
    EXPECT_THAT(resultsOf(level), near({1 - 6.0206}));
}

TEST_F(CoreResults, CalibrationFollowsTheFrequencyOfEachLoop) {
    CTestPrimitive *amplitude = read(), *scope = read(oscilloscope, Option::wave);
    amplitude->setTestParameterMode(Param::bitRate, false);
    scope->setTestParameterMode(Param::bitRate, false);
    CTestSegment* swept = segment(2, {amplitude, scope});
    swept->setTestParameter(Param::bitRate, 1e8, 3e8); // 50 and 150 MHz
    system.decibelsPerHertz = -20 / 1e8;
    system.points = 2;
    run(sequence({swept}));
    EXPECT_THAT(resultsOf(amplitude), near({1, 101, 20, 1020}));
    EXPECT_THAT(waveOf(amplitude, Option::taa), near({10, 1010, 20, 1020}));
    EXPECT_THAT(waveOf(scope, Option::wave), near({1, 2})) << "of the first loop";
}

TEST_F(CoreResults, CalibrationFollowsThePatternAndSectorOfEachPoint) {
    CTestPrimitive *fast = read(), *slow = read(), *flux = read(), *sectored = read(parametric, Option::taa, true);
    auto ownPattern = [&](CTestPrimitive* reading) {
        CTestDataPattern* made = newPattern();
        reading->qryTestModuleList()[0]->setTestProperty(TestProperty::dataPattern, made);
        return made;
    };
    for (CTestPrimitive* reading : {fast, slow, flux})
        reading->setTestParameter(Param::bitRate, 3e8);
    ownPattern(slow)->setPatRep(6);
    ownPattern(flux)->setPatRepFlux(1.5e8);
    sectored->setTestParameter(Param::bitRate, 1e8, 3e8);
    system.decibelsPerHertz = -20 / 1e8; // a tenth is left at 150 MHz
    system.points = 5;
    run(sequence({segment(1, {fast, slow, flux, sectored})}, 2));
    EXPECT_THAT(resultsOf(fast), near({10, 1010}));
    EXPECT_THAT(resultsOf(slow), near({2, 102}));
    EXPECT_THAT(resultsOf(flux), near({30, 1030}));
    EXPECT_THAT(resultsOf(sectored), near({4, 104, 50, 1050}));
}

TEST_F(CoreResults, LateFetchNeverTakesThoseOfAnotherRun) {
    CTestPrimitive *amplitude = read(), *level = read(spectrumAnalyser, Option::level);
    CTestSequence* late = sequence({segment(1, {amplitude, level})});
    late->setFetchTiming(false);
    system.points = 1;
    late->setup();
    EXPECT_RAISES(resultsOf(amplitude), 0x80001005);
    late->exec();
    EXPECT_EQ(system.take("fetch"), Calls{});
    EXPECT_EQ(resultsOf(amplitude), (Values{1, 101}));
    EXPECT_EQ(system.take("fetch"), Calls{"fetchParam"});

    run(sequence({segment(1, {move()})}));
    EXPECT_EQ(resultsOf(amplitude), (Values{1, 101}));
    EXPECT_RAISES(resultsOf(level), 0x80001005);
    EXPECT_RAISES(waveOf(amplitude, Option::taa), 0x80001005);
    EXPECT_EQ(system.take("fetch"), Calls{});
}

TEST_F(CoreResults, ModuleMaySendMoreOrLessThanExpected) {
    CTestPrimitive *amplitude = read(), *errors = read(readChannel, Option::bitErrorRate);
    CTestSequence* made = sequence({segment(2, {amplitude, errors})});
    system.points = 32767;
    run(made);
    EXPECT_EQ(resultsOf(amplitude), (Values{1, 101, 2, 102}));
    system.points = 1;
    run(made);
    EXPECT_RAISES(resultsOf(errors), 0x80001005);
}

TEST_F(CoreResults, SubsegmentsHaveResultsOfTheirOwn) {
    CTestPrimitive* amplitude = read();
    CTestSequence* made = sequence({segment(1, {amplitude})});
    const double boundaries[] = {0, 1e-3};
    made->setTestConfig(Config::subsegments, 2, boundaries);
    system.points = 1;
    const Place place = placeOf(amplitude);
    auto first = [&](std::int16_t subsegment) {
        double values[2] = {};
        made->qrySubsegResultList(place.segment, place.primitive, nullptr, Option::any, subsegment, values);
        return values[0];
    };
    for (bool afterRun : {true, false}) {
        made->setFetchTiming(afterRun);
        run(made);
        EXPECT_EQ(first(1), 2001);
        EXPECT_EQ(first(0), 1001);
        EXPECT_RAISES(first(2), 0x80001005);
        EXPECT_RAISES(first(16), 0x80001003);
        EXPECT_RAISES(first(-1), 0x80001003);
    }
}

TEST_F(CoreResults, WaveformsAreScaledColumnByColumn) {
    struct Case {
        TestModule module;
        Option option;
        const char* fetch;
        Values values;
    };
    const Case cases[] = {
        {parametric, Option::noiseTaa, "fetchTaaWave", {0.1, 10.1, 0.2, 10.2}},
        {parametric, Option::pulseWidth, "fetchPwWave", {1, 101, 2, 102}},
        {parametric, Option::baseline, "fetchBaseHist", {0.1, 101, 201, 0.2, 102, 202}},
        {oscilloscope, Option::wave, "fetchDso", {0.1, 0.2}},
        {spectrumAnalyser, Option::spectrum, "fetchSpectrum", {1, 81, 2, 82}},
        {spectrumAnalyser, Option::level, "fetchLevelWave", {1, 81, 2, 82}},
        {optSpectrumAnalyser, Option::spectrum, "fetchOptSpectrum", {1, 81, 2, 82}},
    };
    system.points = 2;
    system.ampGain = 10.0;
    system.pointStatuses = {0x1120};
    for (const Case& c : cases) {
        CTestPrimitive* reading = read(c.module, c.option);
        run(sequence({segment(1, {reading})}));
        system.take();
        EXPECT_THAT(waveOf(reading, c.option), near(c.values)) << c.fetch;
        EXPECT_EQ(status, 0x1120);
        EXPECT_EQ(system.take(), Calls{c.fetch});
    }

    CTestPrimitive* level = read(spectrumAnalyser, Option::level);
    run(sequence({segment(1, {level})}));
    system.levelWave = false;
    EXPECT_RAISES(waveOf(level, Option::level), 0x8000111F);
    EXPECT_RAISES(waveOf(level, Option::taa), 0x80001003);
}

TEST_F(CoreResults, ReadChannelGivesFiveValuesForPointsAndSectors) {
    CTestPrimitive* errors = read(readChannel, Option::bitErrorRate);
    CTestSequence* made =
        sequence({segment(1, {write(readChannel), read(readChannel, Option::channelQuality), errors})});
    system.points = 2;
    system.ampGain = 2.0;
    system.pointStatuses = {tkr7300_ERROR_INACCURATE_BER, 0};
    run(made);
    EXPECT_EQ(resultsOf(errors), (Values{2, 102, 202, 302, 402}));
    EXPECT_EQ(status, 0);
    EXPECT_EQ(waveOf(errors, Option::bitErrorRate),
              (Values{1001, 1101, 1201, 1301, 1401, 1002, 1102, 1202, 1302, 1402}));

    system.bursts = system.sectorLog = false;
    system.pointStatuses = {0, tkr7300_ERROR_INACCURATE_BER, 0};
    run(made);
    EXPECT_EQ(resultsOf(errors), (Values{2, 102, 202, 302, 0}));
    EXPECT_STATUS(status, 0x80001118);
    EXPECT_EQ(waveOf(errors, Option::bitErrorRateOrQuality), (Values{0, 0, 0, 1301, 0, 0, 0, 0, 1302, 0}));

    system.pointStatuses = {tkr7300_ERROR_INACCURATE_BER};
    run(made);
    waveOf(errors, Option::channelQuality); // without error counts it has the status of the quality
    EXPECT_STATUS(status, 0x80001118);
}

TEST_F(CoreResults, RawRecordsOfASectorAreFetchedOnce) {
    system.points = 2;
    CTestSequence* made = run(sequence({segment(1, {read(readChannel, Option::bitErrorRate)})}));
    system.take();
    Statuses a(2), b(2), c(2), d(2);
    for (int sector : {0, 0, 1}) {
        made->qryTestResultRawBertSectErr(sector, a.data(), b.data(), c.data());
        made->qryTestResultRawBertUserData(sector, d.data());
    }
    EXPECT_EQ(system.take(), (Calls{"fetchRaw0", "fetchData0", "fetchRaw1", "fetchData1"}));
    EXPECT_EQ(c, (Statuses{201, 202}));
    EXPECT_EQ(d, (Statuses{1, 2}));
    EXPECT_RAISES(made->qryTestResultRawBertUserData(2, d.data()), 0x80001003);
    EXPECT_RAISES(made->qryTestResultRawBertUserData(-1, d.data()), 0x80001003);

    made->exec();
    system.take();
    made->qryTestResultRawBertUserData(1, d.data());
    EXPECT_EQ(system.take(), Calls{"fetchData1"});
    env.execOtherSequence();
    EXPECT_RAISES(made->qryTestResultRawBertErr(a.data(), b.data(), c.data(), d.data()), 0x80001005);
    EXPECT_RAISES(made->qryTestResultBertErrLengHist(a.data()), 0x80001005);
}

} // namespace
} // namespace test
