// The head interface leads and the other instruments of the rig follow, each through its own driver.
#include "rig/signal/trigger_lines.h"
#include "tests/modules/vmxt7161/fixture.h"
#include "tkr7164.h"
#include "tkr7300sa.h"
#include "vmx7721.h"
#include "vmxt7154.h"
#include "vmxt7163.h"
#include "vmxt7167.h"

#include <condition_variable>
#include <functional>
#include <future>
#include <mutex>
#include <utility>

namespace {

using namespace testing;
using Reals = std::vector<double>;

enum Bit : std::uint16_t {
    kGenerator = 0x0001,
    kParametric = 0x0002,
    kReadChannel = 0x0004,
    kBnc2 = 0x0800,
    kWrite = 0x1000,
    kSense = 0x2000,
    kMove = 0x4000,
    kMeasure = 0x8000,
};

/// Sees the triggers of the first crate, and where the head is at each of them.
class Probe {
public:
    struct Seen {
        std::vector<int> lines, sectors;
        Reals offsets; // micrometres towards the spindle
    };
    Seen seen(std::size_t atLeast = 0) {
        std::unique_lock lock(mutex_);
        changed_.wait(lock, [&] { return seen_.lines.size() >= atLeast; });
        return seen_;
    }

private:
    std::mutex mutex_; // guards seen_
    std::condition_variable changed_;
    Seen seen_;
    const double radius_ = rig::signalModel().headPositionMetres();
    rig::TriggerInput input_{"VXI0::12::INSTR", rig::TriggerInput::Role::reader, [this](const rig::Trigger& trigger) {
                                 std::lock_guard lock(mutex_);
                                 seen_.lines.push_back(trigger.lines);
                                 seen_.sectors.push_back(trigger.sector);
                                 seen_.offsets.push_back((radius_ - rig::signalModel().headPositionMetres()) * 1e6);
                                 changed_.notify_all();
                                 return platform::Clock::duration{};
                             }};
};

struct K7161Triggers : K7161 {
    struct Point {
        int pattern;
        std::int32_t interval = 1;
    };
    struct Lists {
        Reals micrometres = {}, writeCurrents = {}, stimuli = {};
        std::int16_t mode = 0;
    };

    K7161Triggers() {
        EXPECT_STATUS(vmxt7161_currStat(session, 1), 0);
        EXPECT_STATUS(vmxt7161_writCurrImm(session, 0.04), 0);
        EXPECT_STATUS(vmxt7161_sensCurrImm(session, 0.005), 0);
    }
    ~K7161Triggers() override {
        for (const auto& close : closers)
            close();
    }

    std::uint32_t openOther(decltype(&vmxt7161_init) init, decltype(&vmxt7161_close) close, const char* resource) {
        std::uint32_t other = 0;
        EXPECT_STATUS(init(resource, 1, 1, &other), 0);
        closers.push_back([=] { close(other); });
        return other;
    }

    std::int32_t start(const std::vector<Point>& points, Lists lists,
                       decltype(&vmxt7161_initImmSeq) how = vmxt7161_initImmSeq) {
        std::vector<std::int32_t> intervals;
        std::vector<std::int16_t> patterns;
        for (const Point& point : points) {
            intervals.push_back(point.interval);
            patterns.push_back(static_cast<std::int16_t>(point.pattern));
        }
        Handle interval = 0, pattern = 0, triggers = 0, segment = 0, positions = 0, currents = 0, stimuli = 0;
        std::int16_t count = countOf(points);
        vmxt7161_seqSegTrigInt(session, &interval, count, intervals.data());
        vmxt7161_seqSegTrigPat(session, &pattern, count, patterns.data());
        vmxt7161_seqTrig(session, &triggers, 1, &count, &interval, &pattern);
        for (double& position : lists.micrometres)
            position *= 1e-6;
        if ((count = countOf(lists.micrometres))) {
            vmxt7161_seqSegHeadPosFine(session, &segment, count, lists.micrometres.data(), nullptr);
            vmxt7161_seqHeadPos(session, &positions, 1, &count, &segment);
        }
        if ((count = countOf(lists.writeCurrents))) {
            vmxt7161_seqSegWritCurr(session, &segment, count, lists.writeCurrents.data());
            vmxt7161_seqWritCurr(session, &currents, 1, &count, &segment);
        }
        if ((count = countOf(lists.stimuli))) {
            vmxt7161_seqSegSensStim(session, &segment, lists.mode, count, lists.stimuli.data());
            vmxt7161_seqSensStim(session, &stimuli, 1, &count, &segment);
        }
        EXPECT_THAT(errors(), IsEmpty());
        return how(session, triggers, 0, 0, positions, currents, stimuli);
    }
    void run(const std::vector<Point>& points, const Lists& lists) {
        ASSERT_STATUS(start(points, lists), 0);
        ASSERT_STATUS(vmxt7161_wai(session), 0);
    }

    /// It writes a square wave of 10 MHz at each of so many triggers.
    std::uint32_t armGenerator(std::int32_t writes) {
        const std::uint32_t generator = openOther(vmxt7163_init, vmxt7163_close, "VXI0::3::INSTR");
        std::int16_t data = 0;
        vmxt7163_chanBitRateImm(generator, 1e8);
        vmxt7163_segRep(generator, &data, 5);
        vmxt7163_segDataSel(generator, data);
        vmxt7163_gateAper(generator, 0.01);
        vmxt7163_trigCoun(generator, writes);
        EXPECT_STATUS(vmxt7163_initImm(generator), 0);
        return generator;
    }

    std::uint32_t armParametric(std::int16_t points, const char* resource = "VXI0::4::INSTR") {
        const std::uint32_t parametric = openOther(tkr7164_init, tkr7164_close, resource);
        const std::int16_t amplitude = 0, period = 5;
        const double rate = 1e8, aperture = 1e-3, delay = 0, range = 0.8;
        Handle segments[6] = {}, sequence = 0;
        tkr7164_seqSegMeasPar(parametric, &segments[0], 1, &amplitude);
        tkr7164_seqSegChanBitRate(parametric, &segments[1], 1, &rate);
        tkr7164_seqSegChanBitRepPer(parametric, &segments[2], 1, &period);
        tkr7164_seqSegAper(parametric, &segments[3], 1, &aperture);
        tkr7164_seqSegTrigDel(parametric, &segments[4], 1, &delay);
        tkr7164_seqSegRang(parametric, &segments[5], 1, &range);
        tkr7164_seq(parametric, &sequence, 1, &points, &segments[0], &segments[1], &segments[2], &segments[3],
                    &segments[4], &segments[5]);
        tkr7164_trigSour(parametric, 1);
        EXPECT_STATUS(tkr7164_initImmSeq(parametric, sequence), 0);
        return parametric;
    }
    /// As parts of what a saturated track gives to a reader with 5 mA right above it.
    static Reals amplitudes(std::uint32_t parametric) {
        constexpr double kFullVolts = 0.398;
        Reals positive(1024), negative(1024);
        std::int16_t points = 0;
        EXPECT_GE(tkr7164_fetch_Q(parametric, &points, positive.data(), negative.data()), 0);
        positive.resize(points);
        for (std::size_t i = 0; i < positive.size(); ++i)
            positive[i] = (positive[i] + negative[i]) / kFullVolts;
        return positive;
    }

    std::vector<std::function<void()>> closers;
};

auto near(Reals expected, double tolerance = 0.02) { return Pointwise(DoubleNear(tolerance), expected); }

TEST_F(K7161Triggers, OneSequenceWritesATrackAndMeasuresItsProfile) {
    const std::uint32_t generator = armGenerator(1), parametric = armParametric(6);
    const Point read{kMove | kParametric};
    run({read, {kMove | kGenerator}, read, read, read, read, read}, {.micrometres = {4, 4, 3.4, 3.7, 4, 4.3, 4.6}});
    EXPECT_STATUS(vmxt7163_wai(generator), 0);
    EXPECT_THAT(amplitudes(parametric), near({0, 0, 0.32, 0.98, 0.32, 0}));
}

TEST_F(K7161Triggers, IntervalsSayHowOftenThePointsRiseAndListsGoOnOnlyWithTheirBit) {
    ASSERT_STATUS(vmxt7161_sectCoun(session, 3), 0);
    ASSERT_STATUS(vmxt7161_measTrigDest(session, 0x80), 0);
    Probe probe;
    run({{kMove | 0x001, 0}, {0x602, 2}, {kMove | kMeasure | 0x004, -2}, {kMove | kBnc2, 1}, {kMove, 1}},
        {.micrometres = {1, 2, 3, 4, 5}});
    const Probe::Seen seen = probe.seen();
    EXPECT_THAT(seen.lines, ElementsAre(1, 1, 1, 0x602, 0x84, 0x84, 0x800, 0));
    EXPECT_THAT(seen.sectors, ElementsAre(0, 1, 2, 0, 0, 0, 0, 0));
    EXPECT_THAT(seen.offsets, near({1, 2, 3, 3, 4, 4, 5, 5}, 1e-4));
}

TEST_F(K7161Triggers, WritersHaveATriggerBeforeReadersAndOtherCratesNotAtAll) {
    using Role = rig::TriggerInput::Role;
    std::string order;
    auto noting = [&order](char letter) {
        return [&order, letter](const rig::Trigger&) {
            order += letter;
            return platform::Clock::duration{};
        };
    };
    {
        const rig::TriggerInput reader("GPIB0::1::INSTR", Role::reader, noting('r')),
            stranger("VXI1::1::INSTR", Role::writer, noting('s')), writer("VXI0::12::INSTR", Role::writer, noting('w'));
        run({{1}}, {});
    }
    EXPECT_EQ(order, "wr");
}

TEST_F(K7161Triggers, ShortSegmentsHoldOrLoopAndPositionsCountFromBaseAndZero) {
    const std::int32_t everyRevolution = 1;
    const std::int16_t move = kMove, points = 3;
    const double positions[] = {1e-6, 2e-6};
    Handle interval = 0, pattern = 0, triggers = 0, bases[2] = {}, segment = 0, sequence = 0;
    vmxt7161_seqSegTrigInt(session, &interval, 1, &everyRevolution);
    vmxt7161_seqSegTrigPat(session, &pattern, 1, &move);
    vmxt7161_seqTrig(session, &triggers, 1, &points, &interval, &pattern);
    vmxt7161_seqBaseSegHeadPosFine(session, &bases[1], 3e-6);
    vmxt7161_seqSegHeadPosFine(session, &segment, 2, positions, bases);
    vmxt7161_seqHeadPos(session, &sequence, 1, &points, &segment);

    Probe probe;
    auto pass = [&] {
        EXPECT_STATUS(vmxt7161_initImmSeq(session, triggers, 0, 0, sequence, 0, 0), 0);
        EXPECT_STATUS(vmxt7161_wai(session), 0);
    };
    pass();
    vmxt7161_segLoopMode(session, 1);
    vmxt7161_seqBaseSegHeadPosFineRedef(session, bases[1], -3e-6);
    vmxt7161_headPosFineZero(session, 0.5e-6);
    pass();
    vmxt7161_headPosFineStat(session, 0);
    pass();
    EXPECT_THAT(probe.seen().offsets, near({1, 5, 5, 1.5, -0.5, 1.5, 0, 0, 0}, 1e-4));
}

TEST_F(K7161Triggers, TheTrackGrowsWithTheWriteCurrentUpToSaturation) {
    armGenerator(4);
    const std::uint32_t parametric = armParametric(4);
    const Point both{kMove | kWrite | kGenerator | kParametric};
    run({both, both, both, both}, {.micrometres = {-6, -4, 4, 6}, .writeCurrents = {0, 0.005, 0.05, 0.1}});
    EXPECT_THAT(amplitudes(parametric), near({0, 0.39, 0.99, 1}));
}

TEST_F(K7161Triggers, WithTheCurrentsOffATrackIsNeitherWrittenOverNorRead) {
    vmxt7161_currStat(session, 0);
    armGenerator(1);
    const std::uint32_t parametric = armParametric(2);
    run({{kWrite | kGenerator}, {kSense | kParametric}}, {.writeCurrents = {0.001}, .stimuli = {0.005}});
    vmxt7161_currStat(session, 1);
    run({{kParametric}}, {});
    EXPECT_THAT(amplitudes(parametric), near({0, 0.98}));
}

TEST_F(K7161Triggers, TheSignalFollowsTheSenseStimulusInEachModeAndTheGainRegister) {
    const std::uint32_t parametric = armParametric(5);
    const Point read{kSense | kParametric};
    run({read, read}, {.stimuli = {0.0025, 0.005}, .mode = 0});
    run({read}, {.stimuli = {0.05}, .mode = 1});    // volts on 40 ohms
    run({read}, {.stimuli = {0.00025}, .mode = 2}); // watts
    ASSERT_STATUS(vmxt7161_haReg(session, 3, 1, 0, 3), 0);
    run({{kParametric}}, {});
    EXPECT_THAT(amplitudes(parametric), near({0.49, 0.98, 0.245, 0.49, 0.98}));
}

TEST_F(K7161Triggers, TheReadChannelNeedsItsArmingLineAndTheMeasurementTrigger) {
    const std::uint32_t channel = openOther(vmxt7167_init, vmxt7167_close, "VXI0::5::INSTR");
    const std::int16_t operations[] = {1, 2}, points = 3; // write, then read
    const std::int32_t noRegister = -1, none = 0;
    const double delay = 1e-6, aperture = 1e-5;
    std::int16_t data = 0;
    Handle segments[5] = {}, sequence = 0;
    vmxt7167_sectDataLeng(channel, 4096);
    vmxt7167_segPran(channel, &data, 0x1021, 1);
    vmxt7167_seqSegOper(channel, &segments[0], 2, operations);
    vmxt7167_seqSegDataSeg(channel, &segments[1], 1, &data);
    vmxt7167_seqSegReadChanReg(channel, &segments[2], 1, 1, &noRegister, &none, &none, &none);
    vmxt7167_seqSegExtWritGateDel(channel, &segments[3], 1, &delay);
    vmxt7167_seqSegExtWritGateAper(channel, &segments[4], 1, &aperture);
    vmxt7167_seq(channel, &sequence, 1, &points, &segments[0], &segments[1], &segments[2], &segments[3], &segments[4]);
    vmxt7167_armSour(channel, 2);
    vmxt7167_trigSour(channel, 7);
    vmxt7161_measTrigDest(session, 0x80);
    ASSERT_STATUS(vmxt7167_initImmSeq(channel, sequence), 0);

    const Point full{kMove | kReadChannel | kMeasure}, notArmed{kMove | kMeasure}, onlyArmed{kMove | kReadChannel};
    run({full, notArmed, onlyArmed, notArmed, notArmed, full}, {.micrometres = {4, 7, 7, 4, 4, 5}});
    ASSERT_STATUS(vmxt7167_wai(channel), 0);
    std::int16_t reads = 0;
    std::int32_t statuses[3], wrongBytes[3], sectors[3], notCounted[3];
    ASSERT_STATUS(vmxt7167_fetch_Q(channel, &reads, statuses, wrongBytes, sectors, notCounted), 0);
    ASSERT_EQ(reads, 2);
    EXPECT_LT(wrongBytes[0], 5);
    EXPECT_NEAR(wrongBytes[1], 316, 80); // one bit in a hundred, a micrometre off
}

TEST_F(K7161Triggers, AnalysersListenToBnc2OrToTheirLine) {
    const std::uint32_t second = openOther(vmx7721_init, vmx7721_close, "GPIB0::19::INSTR"),
                        onGpib = openOther(tkr7300sa_init, tkr7300sa_close, "GPIB0::18::INSTR"),
                        inCrate = openOther(tkr7300sa_init, tkr7300sa_close, "VXI0::7::INSTR");
    tkr7300sa_trigSour(inCrate, 3);
    vmx7721_levelMeas(second, 1e7, 1, 2);
    tkr7300sa_levelMeas(onGpib, 1e7, 1, 2);
    tkr7300sa_levelMeas(inCrate, 1e7, 1, 2);
    std::int16_t isComplete = 1;
    vmx7721_opc_Q(second, &isComplete);
    EXPECT_EQ(isComplete, 0);
    EXPECT_STATUS(vmx7721_wai(second, 10), 0xBFFF0015);

    run({{kMove | 8}, {kMove | kBnc2 | 8}, {kMove | kBnc2}}, {.micrometres = {0.3, 0, 0.3}});
    constexpr double kLoss = 9.78; // decibels, just beyond the edge of the track
    double levels[2] = {};
    ASSERT_STATUS(vmx7721_levelData_Q(second, levels), 0);
    EXPECT_NEAR(levels[0] - levels[1], kLoss, 0.1);
    ASSERT_STATUS(tkr7300sa_levelData_Q(onGpib, levels), 0);
    EXPECT_NEAR(levels[0] - levels[1], kLoss, 0.1);
    ASSERT_STATUS(tkr7300sa_levelData_Q(inCrate, levels), 0);
    EXPECT_NEAR(levels[1] - levels[0], kLoss, 0.1);
}

TEST_F(K7161Triggers, TheCounterAddsOneWindowForEachTrigger) {
    const std::uint32_t counter = openOther(vmxt7154_init, vmxt7154_close, "VXI0::6::INSTR");
    vmxt7154_thr(counter, 0.1, -0.1);
    vmxt7154_aper(counter, 1e-3);
    vmxt7154_trigCoun(counter, 3);
    vmxt7154_armSour(counter, 4);
    vmxt7154_trigSour(counter, 5);
    ASSERT_STATUS(vmxt7154_initImmSeq(counter), 0);
    const Point window{kMove | 0x20};
    run({window, {0x10}, window, window, window, window}, {.micrometres = {0, 0, 2, 0, 0}});
    std::int32_t positive = 0, negative = 0;
    ASSERT_STATUS(vmxt7154_fetch_Q(counter, &positive, &negative), 0);
    EXPECT_EQ(positive, 20000); // two of its three windows lie on the track
}

TEST_F(K7161Triggers, TheGeneratorCountsATriggerOfItsOwnAmongThoseItWaitsFor) {
    const std::uint32_t generator = armGenerator(2), parametric = armParametric(2);
    vmxt7161_headPosFineImm(session, 3e-6);
    ASSERT_STATUS(vmxt7163_trigImm(generator), 0);
    const Point write{kMove | kGenerator}, read{kMove | kParametric};
    run({write, write, read, read}, {.micrometres = {5, 7, 3, 7}});
    EXPECT_THAT(amplitudes(parametric), near({0.98, 0}));
}

TEST_F(K7161Triggers, AFreeRunSetsItsValuesAndTriggersUntilItIsAborted) {
    const std::uint32_t generator = armGenerator(3), parametric = armParametric(5);
    vmxt7161_sectCoun(session, 2);
    Probe probe;
    const auto pattern = kMove | kWrite | kSense | kGenerator | kParametric;
    ASSERT_STATUS(vmxt7161_initFreeRun(session, 0, pattern, 0, 0, 0, 0, 0.005, 0.01, 5e-6), 0);
    EXPECT_STATUS(vmxt7161_wai(session), 0) << "nobody waits for a free run";
    EXPECT_STATUS(vmxt7163_wai(generator), 0);
    EXPECT_THAT(amplitudes(parametric), near(Reals(5, 0.79)));
    EXPECT_STATUS(start({{0}}, {}), 0xBFFC0D04);
    errors();

    sent();
    EXPECT_STATUS(vmxt7161_abor(session), 0);
    EXPECT_THAT(sent(), ElementsAre("dsp 151 0"));
    const std::size_t triggers = probe.seen().lines.size();
    run({{0x100, 3}}, {});
    EXPECT_EQ(probe.seen().lines.size(), triggers + 1);
    EXPECT_EQ(probe.seen().sectors[3], 1);
}

TEST_F(K7161Triggers, RepeatedSequencesGoOnAfterTheWaitUntilTheSessionCloses) {
    Probe probe;
    ASSERT_STATUS(start({{kMove | 1}, {kMove | 2}}, {.micrometres = {1, 2}}, vmxt7161_initImmSeqFrun), 0);
    ASSERT_STATUS(vmxt7161_wai(session), 0);
    EXPECT_GE(probe.seen().lines.size(), 2u);
    EXPECT_NEAR(probe.seen(5).offsets[4], 1, 1e-4);

    std::uint32_t next = 0;
    ASSERT_STATUS(vmxt7161_init(kResource, 1, 0, &next), 0);
    vmxt7161_close(std::exchange(session, next));
    run({{4}}, {});
    EXPECT_EQ(probe.seen().lines.back(), 4);
}

TEST_F(K7161Triggers, AFreeRunEndsWithItsSessionAlsoWhenTheFirstAbortFails) {
    ASSERT_STATUS(vmxt7161_initFreeRun(session, 0, 1, 0, 0, 0, 0, 0, 0, 0), 0);
    std::uint32_t next = 0;
    ASSERT_STATUS(vmxt7161_init(kResource, 1, 0, &next), 0);
    module->fail(rig::Fault::timeOut, "out A16");
    EXPECT_STATUS(vmxt7161_close(std::exchange(session, next)), 0);
    run({{4}}, {});
}

TEST_F(K7161Triggers, AbortsFromAnotherThreadEndAllWaitsAndTheNextRunWorks) {
    const std::uint32_t generator = armGenerator(1), parametric = armParametric(1);
    Probe probe;
    ASSERT_STATUS(start({{0x100, -1000000}}, {}), 0);
    EXPECT_STATUS(start({{0}}, {}), 0xBFFC0D28);
    errors();
    auto leader = std::async(std::launch::async, vmxt7161_wai, session);
    auto writer = std::async(std::launch::async, vmxt7163_wai, generator);
    auto reader = std::async(std::launch::async, tkr7164_fetch_Q, parametric, nullptr, nullptr, nullptr);
    probe.seen(3);
    for (auto* waiting : {&leader, &writer, &reader})
        EXPECT_EQ(waiting->wait_for(std::chrono::seconds(0)), std::future_status::timeout);
    tkr7164_abor(parametric);
    vmxt7163_abor(generator);
    vmxt7161_abor(session);
    EXPECT_STATUS(leader.get(), 0);
    EXPECT_STATUS(writer.get(), 0);
    EXPECT_STATUS(reader.get(), 0xBFFC0D32);

    const std::uint32_t again = armParametric(1);
    run({{kParametric}}, {});
    EXPECT_THAT(amplitudes(again), near({0.98}));
}

TEST_F(K7161Triggers, InstrumentsRunByThemselvesInAnotherCrateAndWhenTheHeadInterfaceIsClosed) {
    EXPECT_THAT(amplitudes(armParametric(2, "VXI1::4::INSTR")), near({0.98, 0.98}));
    vmxt7161_headPosFineImm(session, 3e-6);
    vmxt7161_currStat(session, 0);
    close();
    EXPECT_STATUS(vmxt7163_wai(armGenerator(2)), 0);
    EXPECT_THAT(amplitudes(armParametric(1)), near({0.98}));
}

TEST_F(K7161Triggers, ItIsHarmWhenASequenceAsksMoreThanTheAmplifiersRange) {
    const std::pair<Lists, std::size_t> rows[] = {{{.writeCurrents = {0.1}, .stimuli = {-0.05}}, 0},
                                                  {{.writeCurrents = {0.101}}, 1},
                                                  {{.stimuli = {-0.051}}, 1},
                                                  {{.stimuli = {1.01}, .mode = 1}, 1},
                                                  {{.stimuli = {0.011}, .mode = 2}, 1}};
    for (const auto& [lists, harms] : rows) {
        ASSERT_STATUS(start({{kWrite | kSense}}, lists), 0);
        ASSERT_STATUS(vmxt7161_wai(session), 0);
        EXPECT_THAT(environment.takeHarm(), AllOf(SizeIs(harms), Each(HasSubstr("beyond the amplifier's range"))));
    }
}

} // namespace
