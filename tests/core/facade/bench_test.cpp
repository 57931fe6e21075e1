// Whole measurements on the simulated bench.
#include "core/drivers/function_tables.h"
#include "rig/built_in_bench.h"
#include "rig/instrument.h"
#include "rig/signal/signal_model.h"
#include "tests/core/facade/fixture.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <functional>
#include <future>
#include <latch>

namespace test {
namespace {

using namespace core;
using namespace testing;

using CoreOnBench = OnTheBench;

class CoreOnEachRoute : public CoreOnBench, public testing::WithParamInterface<std::string> {};
INSTANTIATE_TEST_SUITE_P(, CoreOnEachRoute, Values("Adapter", "PlugIn", "Component"),
                         [](auto route) { return route.param; });

TEST_P(CoreOnEachRoute, WritesATrackAndMeasuresItsAmplitudeAndErrors) {
    if (GetParam() == "PlugIn") usePlugInSpinstand();
    if (GetParam() == "Component") useComponentSpinstand();
    ASSERT_NO_FATAL_FAILURE(open());
    EXPECT_THAT(system.statuses, Each(0));
    driveOn();
    EXPECT_EQ(system.ask(&Core::track_Q), 1000);

    const Sequence amplitude(system,
                             {move(), erase(), readAmplitude(), write(instrument::kDataGenerator), readAmplitude()});
    amplitude.run();
    EXPECT_THAT(amplitude.results(2), AllOf(SizeIs(2), Each(Lt(1e-5))));
    EXPECT_THAT(amplitude.results(4), AllOf(SizeIs(2), Each(DoubleNear(4.3e-4, 2e-5))));
    EXPECT_EQ(amplitude.status, 0);

    const Sequence look(system, {move(), readAmplitude()});
    for (const auto& [track, written] : {std::pair{1010, false}, {1000, true}}) {
        system->track(track);
        double radius = 0, skew = 0;
        system->headPosition_Q(&radius, &skew);
        EXPECT_NEAR(rig::signalModel().headPositionMetres(), radius, 1e-7);
        look.run();
        EXPECT_EQ(look.results(1).at(0) > 4e-4, written) << track;
    }

    // The track is read where it was written, and then from a micrometre beside it.
    Sequence(system, {move(), write(instrument::kReadChannel)}).run();
    const Sequence errors(system, {move(), read(instrument::kReadChannel, option::kBer)});
    system->sectorCount(16);
    errors.run();
    const std::vector<double> onTrack = errors.results(1);
    system->readTrackOffset(1e-6);
    errors.run();
    const std::vector<double> offTrack = errors.results(1);
    constexpr std::size_t kSectorsRead = 0, kErrorBytes = 2;
    EXPECT_EQ(onTrack.at(kSectorsRead), 16);
    EXPECT_LT(onTrack.at(kErrorBytes), 5);
    EXPECT_GT(offTrack.at(kErrorBytes), 50);

    system->close(system.statuses.data());
    EXPECT_THAT(system.statuses, Each(0));
}

TEST_F(CoreOnBench, MeasuresOnTheMicroSpinstand) {
    useComponentSpinstand("vmxt7849_32", "Vmxt7849.CoDriver");
    ASSERT_NO_FATAL_FAILURE(open());
    system->driveState(1);
    system->writeCurrent(0.02);
    system->senseCurrent(0.005);
    system->track(0);
    Sequence(system, {move(), write(instrument::kDataGenerator)}).run();

    // Its stoppers bring the head back to the very place.
    const Sequence look(system, {move(), readAmplitude()});
    for (const auto& [track, volts] : {std::pair{237720, 0.0}, {0, 4.3e-4}}) {
        system->track(track);
        look.run();
        EXPECT_NEAR(look.results(1).at(0), volts, 2e-5) << track;
    }
}

TEST_F(CoreOnBench, ASweepAcrossTheTrackFindsItWhereItWasWritten) {
    ASSERT_NO_FATAL_FAILURE(open());
    driveOn();
    system->writeTrackOffset(1e-6);
    const std::uint32_t toWriteOffset = system.ask(&Core::createPrimitiveMoveWriteOffset, instrument::kHeadInterface);
    Sequence(system, {move(), erase(), toWriteOffset, write(instrument::kDataGenerator)}).run();

    const std::uint32_t toSweep = move();
    system->prmParam(toSweep, parameter::kTrackOffset, 0.0, /*absolute=*/0);
    const Sequence profile(system, {toSweep, readAmplitude()}, 9);
    system->segSweepParam(profile.segment, parameter::kTrackOffset, -2e-6, 2e-6);
    profile.run();
    const std::vector<double> amplitudes = profile.results(1);
    ASSERT_EQ(amplitudes.size(), 18U);
    EXPECT_EQ((std::ranges::max_element(amplitudes) - amplitudes.begin()) / 2, 6);
}

TEST_F(CoreOnBench, ASequenceFollowsTheSettingsAndLosesItsResultsWithThem) {
    ASSERT_NO_FATAL_FAILURE(open());
    driveOn();
    const Sequence sequence(system, {move(), write(instrument::kDataGenerator), readAmplitude()});
    sequence.run();
    const double first = sequence.results(2).at(0);

    const std::function<void()> changes[] = {
        [&] { system->ampGain(400); },           [&] { system->track(1200); },
        [&] { system->spindleSpeed(7200); },     [&] { system->triggerPort(instrument::kParametric, 5); },
        [&] { system->triggerDelayTime(1e-3); }, [&] { system->inputRange(0.002); },
        [&] { system->sectorCount(8); },         [&] { system->writeGate(1e-6, 5e-6); },
    };
    for (const auto& change : changes) {
        change();
        EXPECT_FAILS(sequence.results(2), 0x80001005);
        system->executeSequence(sequence.handle, 1);
        EXPECT_NEAR(sequence.results(2).at(0), first, 0.05 * first) << &change - changes;
    }
    system->senseCurrent(0.0025);
    system->executeSequence(sequence.handle, 1);
    EXPECT_NEAR(sequence.results(2).at(0), first / 2, 0.05 * first);
    system->senseStimulusMode(kSenseVoltageMode);
    EXPECT_FAILS(sequence.results(2), 0x80001005);
}

TEST_F(CoreOnBench, ASequenceHearsOfAValueThatComesBackAfterSomethingElseChangedIt) {
    ASSERT_NO_FATAL_FAILURE(open());
    driveOn();
    const auto reset = [&] { system->reset(system.statuses.data()), driveOn(); };
    const auto reload = [&] { system->driveState(0), system->driveState(1); };
    const struct {
        std::function<void()> set, somethingElse;
    } cases[] = {
        {[&] { system->spindleSpeed(7200); }, reset},
        {[&] { system->track(1000); }, reload},
        {[&] { system->ampGain(400); }, [&] { system->isolatedPulseReference(0.004, 5e-7); }},
        {[&] { system->ampGain(400); }, [&] { system->measurementMode(1); }},
        {[&] { system->ampGain(400); }, [&] { system->inputRange(0.004); }},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        c.set();
        c.somethingElse();
        const Sequence sequence(system, {move(), write(instrument::kDataGenerator), readAmplitude()});
        sequence.run();
        c.set();
        EXPECT_FAILS(sequence.results(2), 0x80001005);
    }
}

TEST_F(CoreOnBench, ASequenceKeepsItsResultsThroughALoadAndGetsTheRangeOfTheNewRadius) {
    ASSERT_NO_FATAL_FAILURE(open());
    driveOn();
    system->selectPattern(pattern::kHighFrequency); // its amplitude depends most on the radius
    system->channelBitRate(2e8);
    static double range; // as the parametric module was last told
    static const auto redefine = paramFunctionSlots.seqSegRangRedef;
    paramFunctionSlots.seqSegRangRedef = [](auto session, auto segment, auto count, auto ranges) {
        range = ranges[0];
        return redefine(session, segment, count, ranges);
    };
    const Sequence sequence(system, {move(), readAmplitude()});
    const auto rangeOfARun = [&] { return system->executeSequence(sequence.handle, 1), range; };
    const auto reload = [&] { system->driveState(0), system->driveState(1); };
    sequence.run();

    system->track(8000);
    const double onLastTrack = rangeOfARun();
    reload();
    EXPECT_THAT(sequence.results(1), SizeIs(2));
    EXPECT_NE(rangeOfARun(), onLastTrack);

    system->track(8000);
    reload();
    system->setupSequence(sequence.handle);
    system->track(8000);
    EXPECT_EQ(rangeOfARun(), onLastTrack);
    paramFunctionSlots.seqSegRangRedef = redefine;
}

TEST_F(CoreOnBench, SubSegmentsOfAGateHaveResultsOfTheirOwn) {
    ASSERT_NO_FATAL_FAILURE(open());
    driveOn();
    const std::uint32_t mark = write(instrument::kDataGenerator), look = readAmplitude();
    system->prmGateConfig(mark, gate::kTimes, 0.0002, 0.004);
    system->prmGateConfig(look, gate::kTimes, 0.001, 0.008);
    const Sequence sequence(system, {move(), erase(), mark, look});
    const double lengths[] = {0.002, 0.003, 0.002};
    system->seqSubsegConfig(sequence.handle, 3, lengths);
    std::int16_t count = 0;
    std::vector<double> kept(16);
    system->seqSubsegConfigQ(sequence.handle, &count, kept.data());
    kept.resize(count);
    EXPECT_THAT(kept, ElementsAreArray(lengths));

    sequence.run();
    const auto amplitudeOf = [&](std::int16_t part) {
        double volts[2] = {};
        system->prmSubsegResultQ(sequence.handle, sequence.segmentId, sequence.primitiveIds[3], part, volts);
        return volts[0];
    };
    EXPECT_GT(amplitudeOf(0), 4e-4);
    EXPECT_LT(amplitudeOf(2), 2e-5);
    EXPECT_FAILS(amplitudeOf(3), 0x80001005);
}

TEST_F(CoreOnBench, AWaveformIsAsLongAsAskedForUnlessTheOscilloscopeCannot) {
    ASSERT_NO_FATAL_FAILURE(open());
    driveOn();
    const Sequence sequence(
        system, {move(), write(instrument::kDataGenerator), read(instrument::kOscilloscope, option::kWaveform)});
    system->seqConfig(sequence.handle, config::kWaveSampleRate, 1e8, 0);
    system->seqConfig(sequence.handle, config::kWavePoints, 500, 0);
    EXPECT_FAILS(sequence.run(), 0x80001001);
    system->seqConfig(sequence.handle, config::kWavePoints, 40, 0);
    sequence.run();
    std::int32_t count = 0;
    std::int16_t length = 0;
    system->wavePoinQ(sequence.handle, sequence.segmentId, sequence.primitiveIds[2], &count, &length);
    EXPECT_GE(count, 40 * 20 * 4); // bits, averaged periods, samples for each bit
    std::vector<double> volts(count * length);
    system->waveQ(sequence.handle, sequence.segmentId, sequence.primitiveIds[2], volts.data());
    const auto [lowest, highest] = std::ranges::minmax(volts);
    EXPECT_NEAR(highest - lowest, 2 * 4.3e-4, 1e-4); // the amplitude of each sign
    EXPECT_FAILS(system->wavePoinQ(sequence.handle, sequence.segmentId, sequence.primitiveIds[1], &count, &length),
                 0x80001211);
}

TEST_F(CoreOnBench, RawErrorsAreThoseOfTheLastReadOnly) {
    ASSERT_NO_FATAL_FAILURE(open());
    driveOn();
    system->bertPrbsPattern(31, 137, 1);
    system->sectorCount(4);
    const std::uint32_t beside = move();
    system->prmParam(beside, parameter::kTrackOffset, 1e-6, 1);
    const std::uint32_t errors = read(instrument::kReadChannel, option::kBer);
    const Sequence sequence(system, {move(), write(instrument::kReadChannel), errors, beside, errors});
    sequence.run();
    const std::uint32_t handle = sequence.handle, segment = sequence.segmentId, last = sequence.primitiveIds[4];

    std::int32_t count = -1;
    for (const auto& [place, text] : {std::pair{1, "No Measurement."}, {2, "Not Last Primitive."}}) {
        const auto error = errorOf([&] { system->rawErrPoinQ(handle, segment, sequence.primitiveIds[place], &count); });
        EXPECT_STATUS(error.qryCode(), 0x80001211);
        EXPECT_STREQ(error.qryDesc(), text);
        EXPECT_EQ(count, 0);
    }

    count = system.ask(&Core::rawErrPoinQ, handle, segment, last);
    EXPECT_EQ(count, sequence.results(4).at(2));
    std::vector<std::int32_t> sectors(count), positions(count), wrong(count), right(count);
    system->rawErrQ(handle, segment, last, sectors.data(), positions.data(), wrong.data(), right.data());
    ASSERT_GT(count, 0);
    const std::int32_t sector = sectors[0];
    EXPECT_EQ(system.ask(&Core::rawErrSectPoinQ, handle, segment, last, sector), std::ranges::count(sectors, sector));

    std::vector<std::int32_t> asRead(system.ask(&Core::rawBertSectUserDataPoinQ, handle, segment, last, sector));
    std::vector<std::int32_t> asWritten(asRead.size());
    system->rawBertSectUserDataQ(handle, segment, last, sector, asRead.data(), asWritten.data());
    EXPECT_EQ(asRead.at(positions[0]), wrong[0]);
    EXPECT_EQ(asWritten.at(positions[0]), right[0]);
    EXPECT_INVALID(system->rawBertSectUserDataQ(handle, segment, last, 4, asRead.data(), asWritten.data()));

    std::int32_t records = 0;
    std::int16_t length = 0;
    system->wavePoinQ(handle, segment, last, &records, &length);
    EXPECT_EQ(std::pair(records, int{length}), std::pair(4, 5));
}

TEST_F(CoreOnBench, TheOlderReadChannelOptimisesItselfRunAfterRun) {
    ASSERT_NO_FATAL_FAILURE(open({kHeadInterface, kOlderReadChannel, kSpinstand}));
    driveOn();
    const std::int16_t category = 1, steps = system.ask(&Core::channelIcOptimizeSweepLengthQ);
    const Sequence sweep(
        system, {move(), write(instrument::kReadChannel), read(instrument::kReadChannel, option::kChannelQuality)},
        steps);
    const Sequence tooShort(system, {read(instrument::kReadChannel, option::kChannelQuality)});
    system->initChannelIcOptimize(1, &category);
    EXPECT_INVALID(system.ask(&Core::defineBertChanOptHndl, 5, 0, 0));
    EXPECT_FAILS(system.ask(&Core::defineBertChanOptHndl, category, sweep.handle, sweep.segmentId), 0x80001224);
    system->setupSequence(tooShort.handle);
    EXPECT_FAILS(system.ask(&Core::defineBertChanOptHndl, category, tooShort.handle, tooShort.segmentId), 0x80001202);
    system->setupSequence(sweep.handle);
    EXPECT_FAILS(system.ask(&Core::defineBertChanOptHndl, category, sweep.handle, tooShort.segmentId), 0x80001210);

    const std::uint32_t optimisation =
        system.ask(&Core::defineBertChanOptHndl, category, sweep.handle, sweep.segmentId);
    EXPECT_FAILS(system.ask(&Core::execBertChanOpt, sweep.handle, optimisation), 0x80001005);
    int runs = 0;
    do {
        system->executeSequence(sweep.handle, 1);
    } while (++runs < 100 && system.ask(&Core::execBertChanOpt, sweep.handle, optimisation));
    EXPECT_THAT(runs, AllOf(Gt(1), Lt(100)));
    system->deleteBertChanOptHndl(optimisation);
}

TEST_F(CoreOnBench, AnAbortEndsALongSequenceAndTheNextOneRuns) {
    ASSERT_NO_FATAL_FAILURE(open());
    driveOn();
    const Sequence endless(system, {move(), read(instrument::kReadChannel, option::kBer)}, 100);
    system->readErrorRepetition(1000000);
    std::latch waiting(1);
    system->setSeqWaitStartFunc([](void* latch) { static_cast<std::latch*>(latch)->count_down(); }, &waiting);
    auto run = std::async(std::launch::async, [&] { return statusThrownBy([&] { endless.run(); }); });
    waiting.wait();
    system->abort();
    EXPECT_STATUS(run.get(), 0xBFFF0030);
    EXPECT_FAILS(endless.results(1), 0x80001005);

    system->setSeqWaitStartFunc(nullptr, nullptr);
    system->readErrorRepetition(1);
    system->executeSequence(endless.handle, 1);
    system->checkLastSequenceStatus();
    EXPECT_EQ(endless.results(1).size(), 500U);
}

TEST_F(CoreOnBench, NamesItsInstrumentsAndTestsThem) {
    ASSERT_NO_FATAL_FAILURE(open({kDataGenerator, kSpectrumAnalyser}));
    char texts[3][2][1024];
    char *names[] = {texts[0][0], texts[0][1]}, *firmware[] = {texts[1][0], texts[1][1]};
    char* serials[] = {texts[2][0], texts[2][1]};
    system->subIdnQ(names, firmware, serials);
    EXPECT_STREQ(names[0], "K7163D");
    EXPECT_STREQ(names[1], "7720A");
    EXPECT_NE(system.ask(&Core::instrSessionQ, instrument::kSpectrumAnalyser), 0U);
    EXPECT_EQ(system.ask(&Core::instrSessionQ, instrument::kReadChannel), 0U);
    EXPECT_INVALID(system.ask(&Core::instrSessionQ, instrument::kNone));
    EXPECT_INVALID(system.ask(&Core::instrSessionQ, 11));

    std::int16_t results[] = {-1, -1};
    system.statuses = {-1, -1};
    system->self_test(results, names, system.statuses.data());
    EXPECT_THAT(results, Each(0));
    EXPECT_THAT(system.statuses, Each(0));
}

TEST_F(CoreOnBench, AModuleThatWillNotFreeAPatternIsStillResetAndTested) {
    ASSERT_NO_FATAL_FAILURE(open({kDataGenerator}));
    system->hfPattern(7);
    rig::instrument(kDataGenerator)->fail(rig::Fault::refuse);
    EXPECT_LT(statusThrownBy([&] { system->reset(system.statuses.data()); }), 0);
    EXPECT_EQ(system.ask(&Core::hfPatternQ), 2);

    std::int16_t result = -1;
    char text[1024], *message = text;
    rig::instrument(kDataGenerator)->fail(rig::Fault::refuse);
    EXPECT_LT(statusThrownBy([&] { system->self_test(&result, &message, system.statuses.data()); }), 0);
    EXPECT_EQ(result, 0);
}

TEST_F(CoreOnBench, AFailingOpenReleasesEverythingAndKeepsTheFailingStatus) {
    EXPECT_STATUS(system.open({kDataGenerator, "VXI0::8::INSTR"}), 0x80000003);
    EXPECT_THAT(system.statuses, Each(tkr7300_ERROR_OPEN));

    // The newer read channel needs the head interface's measurement trigger: this fails at the very end.
    EXPECT_STATUS(system.open({kSpinstand, kParametric, kReadChannel}), 0x8000100D);
    EXPECT_EQ(paramFunctionSlots.init, nullptr) << "nobody uses the driver";

    environment.bench("ASRL1::INSTR K7840\nVXI0::3::INSTR K7163 revision=D fail=refuse\nVXI0::4::INSTR K7164");
    EXPECT_LT(system.open({kSpinstand, kDataGenerator, kParametric}), 0);
    EXPECT_THAT(system.statuses, ElementsAre(0, Lt(0), 0));

    // The spinstand's adapter serves one session at a time, so this shows that none was left.
    EXPECT_STATUS(system.open({kSpinstand, kParametric}), 0);
    EXPECT_NE(paramFunctionSlots.init, nullptr);
}

TEST_F(CoreOnBench, CloseGoesOnAfterAFailureAndThrowsItAtTheEnd) {
    environment.bench(rig::kBuiltInBench); // one of its own, since the generator stays broken
    ASSERT_NO_FATAL_FAILURE(open({kDataGenerator, kParametric, kSpinstand}));
    rig::instrument(kDataGenerator)->fail(rig::Fault::refuse, "", rig::Instrument::kAlways);
    const CTestErrorInfo error = errorOf([&] { system->close(system.statuses.data()); });
    EXPECT_LT(error.qryCode(), 0);
    EXPECT_STREQ(error.qryFile(), "..\\ctkr7300");
    EXPECT_EQ(paramFunctionSlots.init, nullptr) << "nobody uses the driver";
    EXPECT_STATUS(OpenCore().open({kSpinstand}), 0);
}

} // namespace
} // namespace test
