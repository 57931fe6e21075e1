#include "rig/signal/signal_model.h"
#include "tests/modules/vmxt7163/fixture.h"

#include <gmock/gmock.h>

#include <array>
#include <cmath>
#include <future>
#include <thread>
#include <utility>

namespace {

using Handle = std::uint32_t;
using Texts = std::vector<std::string>;

/// A session with one segment of each kind, so that a test names only what it is about.
struct K7163Output : K7163 {
    K7163Output() {
        const std::vector<double> delay{0}, aperture{1e-6};
        EXPECT_STATUS(vmxt7163_segRep(session, &dataSegment, 10), 0);
        segments[0] = bitRates({1e8});
        EXPECT_STATUS(vmxt7163_seqSegDataSeg(session, &segments[1], 1, &dataSegment), 0);
        EXPECT_STATUS(vmxt7163_seqSegGateDel(session, &segments[2], 1, delay.data()), 0);
        EXPECT_STATUS(vmxt7163_seqSegGateAper(session, &segments[3], 1, aperture.data()), 0);
        EXPECT_STATUS(vmxt7163_seqSegDataDel(session, &segments[4], 1, delay.data()), 0);
        EXPECT_STATUS(vmxt7163_seqSegDataAper(session, &segments[5], 1, aperture.data()), 0);
        sent();
    }

    Handle bitRates(const std::vector<double>& values) const {
        Handle handle = 0;
        EXPECT_STATUS(
            vmxt7163_seqSegChanBitRate(session, &handle, static_cast<std::int16_t>(values.size()), values.data()), 0);
        return handle;
    }
    /// Every step has the segments above.
    std::int32_t define(Handle* sequence, const std::vector<std::int16_t>& points) const {
        std::array<std::vector<Handle>, 6> all;
        for (std::size_t kind = 0; kind < all.size(); ++kind)
            all[kind].assign(points.size(), segments[kind]);
        return vmxt7163_seq(session, sequence, static_cast<std::int16_t>(points.size()), points.data(), all[0].data(),
                            all[1].data(), all[2].data(), all[3].data(), all[4].data(), all[5].data());
    }
    /// Pulses of one sign that lie on the track, in a second.
    static double pulseRate() { return rig::signalModel().readPulseRateHz(0.001); }

    std::int16_t dataSegment = 0;
    std::array<Handle, 6> segments{};
};

} // namespace

TEST_F(K7163Output, SegmentsKeepTheirLimitsAndLeaveNothingWhenRefused) {
    std::vector<double> values(1025, 0.026);
    Handle handle = 0;
    EXPECT_STATUS(vmxt7163_seqSegGateDel(session, &handle, 1024, values.data()), 0);
    EXPECT_EQ(sent().front().substr(0, 29), "dsp 511 3 1024 26000000 26000");
    for (std::int16_t count : {0, -1, 1025})
        EXPECT_STATUS(vmxt7163_seqSegGateDel(session, &handle, count, values.data()), 0xBFFC0D13);
    for (double wrong : {0.0260000001, -1e-12, std::nan("")})
        EXPECT_STATUS(vmxt7163_seqSegGateDel(session, &handle, 1, &wrong), 0xBFFC0D13);
    EXPECT_EQ(error(), "seq_seg_gate_del(); ");
    const double rate = 2e9;
    EXPECT_STATUS(vmxt7163_seqSegChanBitRateRedef(session, segments[0], 1, &rate), 0);
    for (std::int16_t wrong : {0, 257})
        EXPECT_STATUS(vmxt7163_seqSegDataSeg(session, &handle, 1, &wrong), 0xBFFC0D13);
    EXPECT_EQ(sent().size(), 1u) << "what the driver refuses never reaches the module";

    refuse(-21);
    EXPECT_STATUS(vmxt7163_seqSegGateDel(session, &handle, 1, values.data()), 0xBFFC0D52);
    for (int i = 2; i < 128; ++i)
        ASSERT_STATUS(vmxt7163_seqSegGateDel(session, &handle, 1, values.data()), 0) << i;
    EXPECT_STATUS(vmxt7163_seqSegGateDel(session, &handle, 1, values.data()), 0xBFFC0D11);
    EXPECT_STATUS(vmxt7163_seqSegGateDelDel(session, handle), 0);
    EXPECT_STATUS(vmxt7163_seqSegGateDelDel(session, handle), 0xBFFC0D12);
    EXPECT_EQ(error(), "seq_seg_gate_del_del(); ");
    EXPECT_STATUS(vmxt7163_seqSegGateDel(session, &handle, 1, values.data()), 0);

    std::uint32_t older = 0;
    ASSERT_STATUS(vmxt7163_init(kRevisionC, 1, 1, &older), 0);
    EXPECT_STATUS(vmxt7163_seqSegChanBitRate(older, &handle, 1, &rate), 0xBFFC0D13);
    vmxt7163_close(older);
}

TEST_F(K7163Output, ARefusedRedefinitionKeepsTheNewValues) {
    const double longer[] = {2e-6, 3e-6}, tooLong[] = {1e-6, 1};
    double values[1024] = {};
    std::int16_t count = 0;
    refuse(-24);
    EXPECT_STATUS(vmxt7163_seqSegDataAperRedef(session, segments[5], 2, longer), 0xBFFC0D55);
    EXPECT_STATUS(vmxt7163_seqSegDataAperRedef(session, segments[5], 2, tooLong), 0xBFFC0D13);
    ASSERT_STATUS(vmxt7163_seqSegDataAper_Q(session, segments[5], &count, values), 0);
    EXPECT_EQ(std::vector(values, values + count), std::vector(longer, longer + 2));
}

TEST_F(K7163Output, SequencesNameStepsWithinTheLimits) {
    Handle sequence = 0;
    const Handle* any = segments.data();
    EXPECT_STATUS(vmxt7163_seq(session, &sequence, 0, &dataSegment, any, any, any, any, any, any), 0xBFFC0D13);
    EXPECT_EQ(error(), "seq(); number_of_segments");
    EXPECT_STATUS(define(&sequence, std::vector<std::int16_t>(1025)), 0xBFFC0D13);
    EXPECT_STATUS(define(&sequence, {1025}), 0xBFFC0D13);
    EXPECT_EQ(error(), "seq(); points_in_segment");
    EXPECT_STATUS(define(&sequence, {500, 500, 25}), 0xBFFC0D13);
    EXPECT_EQ(error(), "seq(); total of points_in_segment");
    std::swap(segments[0], segments[1]);
    EXPECT_STATUS(define(&sequence, {1}), 0xBFFC0D12);
    EXPECT_EQ(error(), "seq(); defineSeq");
    std::swap(segments[0], segments[1]);
    EXPECT_EQ(sent(), Texts());
    EXPECT_EQ(sequence, 0u);

    // The module has created the sequence when it refuses the steps.
    refuse(-24, "dsp 501");
    EXPECT_STATUS(define(&sequence, {1}), 0xBFFC0D55);
    const std::string created = sent().back();
    EXPECT_EQ(created.rfind("dsp 504 ", 0), 0u) << created;

    ASSERT_STATUS(define(&sequence, {500, 500, 24}), 0);
    std::int16_t steps = 0, points[1024];
    std::array<Handle[1024], 6> handles;
    ASSERT_STATUS(vmxt7163_seq_Q(session, sequence, &steps, points, handles[0], handles[1], handles[2], handles[3],
                                 handles[4], handles[5]),
                  0);
    EXPECT_EQ(std::vector(points, points + steps), (std::vector<std::int16_t>{500, 500, 24}));
    EXPECT_EQ(handles[5][2], segments[5]);

    EXPECT_STATUS(vmxt7163_seqSegDataDelDel(session, segments[4]), 0xBFFC0D12) << "in use";
    EXPECT_STATUS(vmxt7163_seqDel(session, sequence), 0);
    EXPECT_STATUS(vmxt7163_seqDel(session, sequence), 0xBFFC0D12);
    EXPECT_STATUS(vmxt7163_initImmSeq(session, sequence), 0xBFFC0D12);
    for (int i = 0; i < 64; ++i)
        ASSERT_STATUS(define(&sequence, std::vector<std::int16_t>(1024, 1)), 0) << i;
    EXPECT_STATUS(define(&sequence, {1}), 0xBFFC0D11);
    ASSERT_STATUS(vmxt7163_reset(session), 0);
    EXPECT_STATUS(vmxt7163_seqDel(session, sequence), 0xBFFC0D12);
    EXPECT_STATUS(vmxt7163_seqSegDataDelDel(session, segments[4]), 0xBFFC0D12);
}

TEST_F(K7163Output, TheModuleNeverRunsOutOfHandles) {
    module->setCommandTime({});
    for (int i = 0; i < 0x10000; ++i) {
        ASSERT_STATUS(vmxt7163_seqSegChanBitRateDel(session, std::exchange(segments[0], bitRates({1e8}))), 0) << i;
        module->startLog();
    }
    Handle sequence = 0;
    EXPECT_STATUS(define(&sequence, {1}), 0);
}

TEST_F(K7163Output, ASequenceWritesPointByPoint) {
    // Three points with two bit rates: the last one stays, or all begin again.
    segments[0] = bitRates({1e8, 2e8});
    Handle sequence = 0;
    ASSERT_STATUS(define(&sequence, {0, 3}), 0);
    for (auto [loops, rate] : {std::pair<std::uint16_t, double>{0, 2e8}, {7, 1e8}}) {
        std::uint16_t kept = 9;
        ASSERT_STATUS(vmxt7163_segLoopMode(session, loops), 0);
        ASSERT_STATUS(vmxt7163_segLoopMode_Q(session, &kept), 0);
        EXPECT_EQ(kept, loops != 0);
        ASSERT_STATUS(vmxt7163_initImmSeq(session, sequence), 0);
        ASSERT_STATUS(vmxt7163_wai(session), 0);
        EXPECT_NEAR(pulseRate(), rate / 20, 1);
    }
}

TEST_F(K7163Output, ThePatternForNonlinearShiftsHasNoFifthHarmonic) {
    std::int16_t harmonic = 0;
    ASSERT_STATUS(vmxt7163_segHarmElim(session, &harmonic), 0);
    ASSERT_STATUS(vmxt7163_segDataSel(session, harmonic), 0);
    ASSERT_STATUS(vmxt7163_chanBitRateImm(session, 3e8), 0);
    ASSERT_STATUS(vmxt7163_initImm(session), 0);
    ASSERT_STATUS(vmxt7163_wai(session), 0);
    auto level = [](double frequencyHz) { return rig::signalModel().readLevelDbm(frequencyHz, 1e4); };
    EXPECT_LT(level(5e7), level(3e7) - 30);
    EXPECT_LT(level(5e7), level(7e7) - 30);
}

TEST_F(K7163Output, OneStartWritesForEachTrigger) {
    for (std::int32_t wrong : {-2, 0, 1000001})
        EXPECT_STATUS(vmxt7163_trigCoun(session, wrong), 0xBFFC0D13);
    ASSERT_STATUS(vmxt7163_trigCoun(session, 3), 0);
    ASSERT_STATUS(vmxt7163_chanBitRateImm(session, 5e7), 0);
    ASSERT_STATUS(vmxt7163_segDataSel(session, dataSegment), 0);
    sent();
    ASSERT_STATUS(vmxt7163_initImm(session), 0);
    ASSERT_STATUS(vmxt7163_initImm(session), 0) << "waits for the first output";
    ASSERT_STATUS(vmxt7163_wai(session), 0);
    EXPECT_EQ(sent(), Texts({"dsp 1074", "dsp 1070 3", "dsp 1074", "dsp 1070 3"}));
    EXPECT_NEAR(pulseRate(), 5e7 / 20, 1);

    std::int16_t level = 0;
    ASSERT_STATUS(vmxt7163_segErase(session, &level, 1), 0);
    ASSERT_STATUS(vmxt7163_segDataSel(session, level), 0);
    ASSERT_STATUS(vmxt7163_initImm(session), 0);
    ASSERT_STATUS(vmxt7163_wai(session), 0);
    EXPECT_EQ(pulseRate(), 0) << "erased";
}

TEST_F(K7163Output, AnAbortFromAnotherThreadEndsTheWait) {
    ASSERT_STATUS(vmxt7163_abor(session), 0);
    EXPECT_EQ(module->log(), Texts()) << "nothing runs, so nothing is sent";

    ASSERT_STATUS(vmxt7163_trigCoun(session, -1), 0);
    ASSERT_STATUS(vmxt7163_initImm(session), 0);
    auto waiting = std::async(std::launch::async, [this] { return vmxt7163_wai(session); });
    EXPECT_STATUS(vmxt7163_trigImm(session), 0);
    EXPECT_STATUS(vmxt7163_abor(session), 0);
    EXPECT_STATUS(waiting.get(), 0);

    // A start that the module doesn't answer ends with an abort, too.
    module->fail(rig::Fault::timeOut, "dsp 1070");
    module->startLog();
    auto starting = std::async(std::launch::async, [this] { return vmxt7163_initImm(session); });
    test::awaitLog(*module, "dsp 1070");
    EXPECT_STATUS(vmxt7163_abor(session), 0);
    EXPECT_STATUS(starting.get(), 0xBFFC0D61);

    refuse(-23, "dsp 1070");
    EXPECT_STATUS(vmxt7163_initImm(session), 0xBFFC0D54);
    EXPECT_EQ(error(), "init_imm();");
    module->startLog();
    ASSERT_STATUS(vmxt7163_abor(session), 0);
    EXPECT_EQ(module->log(), Texts()) << "a refused start leaves nothing to abort";
}

TEST_F(K7163Output, AFreeRunLastsUntilItIsStopped) {
    ASSERT_STATUS(vmxt7163_initFrun(session), 0);
    EXPECT_STATUS(vmxt7163_initImm(session), 0xBFFC0D43);
    EXPECT_STATUS(vmxt7163_aborFrun(session), 0);
    ASSERT_STATUS(vmxt7163_initFrun(session), 0);
    sent();
    EXPECT_STATUS(vmxt7163_abor(session), 0);
    EXPECT_STATUS(vmxt7163_abor(session), 0);
    EXPECT_EQ(sent(), Texts({"dsp 1073"}));
    EXPECT_STATUS(vmxt7163_initImm(session), 0);
    EXPECT_STATUS(vmxt7163_wai(session), 0);
}

TEST_F(K7163Output, ItIsHarmWhenTheHeadLeavesItsTrackDuringAFreeRun) {
    environment.expectHarm("during a free-running write");
    ASSERT_STATUS(vmxt7163_initFrun(session), 0);
    rig::signalModel().moveHeadRadius(1e-6);
    while (module->log("harm").empty())
        std::this_thread::yield();
    EXPECT_STATUS(vmxt7163_aborFrun(session), 0);
    rig::signalModel().reset();
}

TEST_F(K7163Output, AClosedSessionPutsOutNothingThoughACallStillRuns) {
    struct Host {
        std::promise<void> hears, goesOn;
    } host;
    auto listen = [](std::uint32_t, std::int32_t, void* user) {
        auto& host = *static_cast<Host*>(user);
        host.hears.set_value();
        host.goesOn.get_future().wait();
    };
    vmxt7163_set_error_callback(session, listen, &host);
    ASSERT_STATUS(vmxt7163_initFrun(session), 0);
    auto failing = std::async(std::launch::async, [this] { return vmxt7163_trigSour(session, 11); });
    host.hears.get_future().wait();
    sent();
    EXPECT_STATUS(vmxt7163_close(session), 0);
    EXPECT_EQ(sent(), Texts({"dsp 1073"}));
    host.goesOn.set_value();
    EXPECT_STATUS(failing.get(), 0xBFFC0D13);
    EXPECT_EQ(sent(), Texts()) << "another session may put something out by now";
}

TEST_F(K7163Output, ContinuousInitiationStartsAgainAndAgain) {
    std::uint16_t on = 9;
    ASSERT_STATUS(vmxt7163_initCont(session, 5), 0);
    vmxt7163_initCont_Q(session, &on);
    EXPECT_EQ(on, 1);
    EXPECT_STATUS(vmxt7163_initImm(session), 0xBFFC0D28);
    while (module->log("dsp 1070").size() < 4)
        ASSERT_STATUS(vmxt7163_wai(session), 0);
    ASSERT_STATUS(vmxt7163_initCont(session, 0), 0);
    EXPECT_STATUS(vmxt7163_initImm(session), 0) << "after the last output";
    ASSERT_STATUS(vmxt7163_abor(session), 0);

    ASSERT_STATUS(vmxt7163_initCont(session, 1), 0);
    ASSERT_STATUS(vmxt7163_reset(session), 0);
    vmxt7163_initCont_Q(session, &on);
    EXPECT_EQ(on, 0);
    EXPECT_STATUS(vmxt7163_wai(session), 0);
}

TEST(K7163Sessions, ManyRoundsOnSeveralThreads) {
    test::Environment environment;
    environment.bench("VXI0::1::INSTR K7163\nVXI0::2::INSTR K7163 revision=C\nVXI0::3::INSTR K7163\n"
                      "VXI0::4::INSTR K7163\n");
    auto work = [](int module) {
        const std::string resource = "VXI0::" + std::to_string(module) + "::INSTR";
        std::uint32_t session = 0;
        std::int16_t segment = 0;
        for (int round = 0; round < 25; ++round) {
            ASSERT_STATUS(vmxt7163_init(resource.c_str(), 1, round == 0, &session), 0);
            ASSERT_STATUS(vmxt7163_segRep(session, &segment, 4), 0);
            vmxt7163_trigCoun(session, -1);
            std::thread ending([session, round] {
                if (round % 2) vmxt7163_abor(session);
                vmxt7163_close(session);
            });
            // Each of these may find the session closed, or ended by the abort.
            vmxt7163_initImm(session);
            vmxt7163_wai(session);
            vmxt7163_initFrun(session);
            ending.join();
        }
        ASSERT_STATUS(vmxt7163_init(resource.c_str(), 1, 0, &session), 0);
        EXPECT_STATUS(vmxt7163_initFrun(session), 0) << "no session has left an output behind";
        vmxt7163_close(session);
    };
    std::vector<std::jthread> threads;
    for (int module = 1; module <= 4; ++module)
        threads.emplace_back(work, module);
}

TEST_F(K7163, SessionsOnOneModuleGetTheirOwnAnswers) {
    auto work = [](std::int16_t period) {
        for (int round = 0; round < 25; ++round) {
            std::uint32_t own = 0;
            ASSERT_STATUS(vmxt7163_init(kResource, 1, 0, &own), 0);
            for (int i = 0; i < 10; ++i) {
                std::int16_t segment = 0, kept = 0;
                ASSERT_STATUS(vmxt7163_segRep(own, &segment, period), 0);
                ASSERT_STATUS(vmxt7163_segRep_Q(own, segment, &kept), 0);
                ASSERT_EQ(kept, period);
                ASSERT_STATUS(vmxt7163_segCle(own, segment), 0);
            }
            vmxt7163_initImm(own); // refused while another session puts something out
            ASSERT_STATUS(vmxt7163_wai(own), 0);
            ASSERT_STATUS(vmxt7163_close(own), 0);
        }
    };
    std::vector<std::jthread> threads;
    for (std::int16_t period = 1; period <= 4; ++period)
        threads.emplace_back(work, period);
}
