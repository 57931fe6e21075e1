#include "rig/signal/signal_model.h"
#include "tests/modules/vmxt7167/fixture.h"

#include <gmock/gmock.h>

#include <atomic>
#include <future>
#include <thread>

namespace {

using Handle = std::uint32_t;

enum Operation : std::int16_t { kWrite = 1, kRead = 2 };

/// A session with one segment of each kind, so that a test names only what it is about.
struct K7167Measurement : K7167 {
    K7167Measurement() {
        const std::uint8_t pattern[] = {0x5A};
        const std::int32_t noRegister[] = {-1}, zero[] = {0};
        const double delay[] = {1e-6}, aperture[] = {1e-5};
        EXPECT_STATUS(vmxt7167_segBloc(session, &dataSegment, 8, pattern), 0);
        EXPECT_STATUS(vmxt7167_seqSegDataSeg(session, &data, 1, &dataSegment), 0);
        EXPECT_STATUS(vmxt7167_seqSegReadChanReg(session, &registers, 1, 1, noRegister, zero, zero, zero), 0);
        EXPECT_STATUS(vmxt7167_seqSegExtWritGateDel(session, &delays, 1, delay), 0);
        EXPECT_STATUS(vmxt7167_seqSegExtWritGateAper(session, &apertures, 1, aperture), 0);
    }

    Handle operations(const std::vector<std::int16_t>& values) const {
        Handle handle = 0;
        EXPECT_STATUS(vmxt7167_seqSegOper(session, &handle, static_cast<std::int16_t>(values.size()), values.data()),
                      0);
        return handle;
    }
    std::int32_t define(Handle* sequence, const std::vector<std::int16_t>& counts, Handle operation) const {
        const std::vector<Handle> operations(counts.size(), operation), dataLists(counts.size(), data),
            registerLists(counts.size(), registers), delayLists(counts.size(), delays),
            apertureLists(counts.size(), apertures);
        return vmxt7167_seq(session, sequence, static_cast<std::int16_t>(counts.size()), counts.data(),
                            operations.data(), dataLists.data(), registerLists.data(), delayLists.data(),
                            apertureLists.data());
    }
    /// Runs `points` points of the operation and waits for their end.
    void run(std::int16_t operation, std::int16_t points = 1) const {
        Handle sequence = 0, operationSegment = operations({operation});
        ASSERT_STATUS(define(&sequence, {points}, operationSegment), 0);
        ASSERT_STATUS(vmxt7167_initImmSeq(session, sequence), 0);
        ASSERT_STATUS(vmxt7167_wai(session), 0);
        vmxt7167_seqDel(session, sequence);
        vmxt7167_seqSegOperDel(session, operationSegment);
    }

    std::int16_t dataSegment = 0;
    Handle data = 0, registers = 0, delays = 0, apertures = 0;
};

struct Counts {
    std::int16_t count = 0;
    std::int32_t statuses[1024] = {}, errors[1024] = {}, sectors[1024] = {}, notCounted[1024] = {};
};

} // namespace

TEST_F(K7167Measurement, ErrorsGrowAsTheReaderLeavesTheTrack) {
    vmxt7167_sectCoun(session, 8);
    vmxt7167_sectDataLeng(session, 4096);
    vmxt7167_readErrRep(session, 100);
    run(kWrite);
    std::int32_t before = -1;
    for (double offset : {0.0, 0.25e-6, 0.5e-6}) {
        rig::signalModel().setHeadOffset(offset);
        run(kRead, 3);
        Counts counts;
        ASSERT_STATUS(
            vmxt7167_fetch_Q(session, &counts.count, counts.statuses, counts.errors, counts.sectors, counts.notCounted),
            0);
        ASSERT_EQ(counts.count, 3);
        EXPECT_EQ(counts.sectors[2], 800);
        EXPECT_GT(counts.errors[2], 5 * before);
        before = counts.errors[2];
    }
    rig::signalModel().reset();
}

TEST_F(K7167Measurement, OnlyReadPointsHaveResultsAndShortSegmentsRepeatTheirLastValue) {
    Handle sequence = 0;
    ASSERT_STATUS(define(&sequence, {4, 0, 2}, operations({kWrite, kRead})), 0);
    ASSERT_STATUS(vmxt7167_initImmSeq(session, sequence), 0);
    Counts counts;
    ASSERT_STATUS(
        vmxt7167_fetch_Q(session, &counts.count, counts.statuses, counts.errors, counts.sectors, counts.notCounted), 0);
    EXPECT_EQ(counts.count, 3 + 1);
}

TEST_F(K7167Measurement, CountsAreHandedOutAsTheModuleKeepsThem) {
    using Count = rig::K7167::Count;
    module->setResults({Count{.errorBytes = 8, .notCounted = 2, .counted = 98, .bursts = 3, .quality = 24}});
    Counts counts;
    auto fetch = [&](auto function) {
        return function(session, &counts.count, counts.statuses, counts.errors, counts.sectors, counts.notCounted);
    };
    ASSERT_STATUS(fetch(vmxt7167_fetch_Q), 0);
    EXPECT_EQ(std::tuple(counts.count, counts.statuses[0], counts.errors[0], counts.sectors[0], counts.notCounted[0]),
              std::tuple(1, 0, 8, 100, 2));
    double quality = 0;
    ASSERT_STATUS(vmxt7167_fetchChanQual_Q(session, &counts.count, &quality, counts.sectors, counts.notCounted), 0);
    EXPECT_EQ(quality, 24.0 / 12);
    EXPECT_EQ(counts.sectors[0], 100);

    // Each kind has its own bits for an overflow.
    module->setResults({Count{.status = 0x4}, Count{.status = 0x1}});
    fetch(vmxt7167_fetch_Q);
    EXPECT_EQ(counts.statuses[0], 0);
    EXPECT_STATUS(counts.statuses[1], 0xBFFC0D41);
    fetch(vmxt7167_fetchSectBurst_Q);
    EXPECT_STATUS(counts.statuses[0], 0xBFFC0D41);
    EXPECT_EQ(counts.statuses[1], 0);
}

TEST_F(K7167Measurement, ManyResultsTakeAHandfulOfAccesses) {
    module->setResults(std::vector<rig::K7167::Count>(1024, {.errorBytes = 5}));
    Counts counts;
    module->startLog();
    ASSERT_STATUS(
        vmxt7167_fetch_Q(session, &counts.count, counts.statuses, counts.errors, counts.sectors, counts.notCounted), 0);
    EXPECT_EQ(counts.count, 1024);
    EXPECT_THAT(counts.errors, testing::Each(5));
    EXPECT_LE(module->log("in ").size() + module->log("out ").size(), 8u);
}

TEST_F(K7167Measurement, ABadAnswerNeverReachesTheCallersArrays) {
    module->setResults({{.errorBytes = 8}});
    std::int16_t count = 0;
    std::int32_t one[4] = {7, 7, 7, 7};
    module->fail(rig::Fault::garbage, "dsp 400");
    EXPECT_STATUS(vmxt7167_fetch_Q(session, &count, one, one + 1, one + 2, one + 3), 0xBFFC0D40);
    module->fail(rig::Fault::cut, "dsp 400");
    EXPECT_STATUS(vmxt7167_fetch_Q(session, &count, one, one + 1, one + 2, one + 3), 0xBFFC0D20);
    EXPECT_THAT(one, testing::Each(7));
    EXPECT_EQ(count, 0);

    // The core asks for the quality after each measurement, also where there is none.
    double quality = 0;
    module->fail(rig::Fault::refuse, "dsp 400");
    EXPECT_STATUS(vmxt7167_fetchRawChanQual_Q(session, &count, &quality), 0xBFFC0D4A);
    EXPECT_EQ(error(), "in fetchQ()");

    module->fail(rig::Fault::garbage, "dsp 313");
    EXPECT_STATUS(vmxt7167_fetchRawChanQual_Q(session, &count, &quality), 0xBFFC0D40) << "no quality for each byte";
}

TEST_F(K7167Measurement, ReadDataAreTheWrittenDataWithTheRecordedErrors) {
    constexpr std::int32_t kBytes = 20000, kSector = 2;
    vmxt7167_sectCoun(session, 4);
    vmxt7167_sectDataLeng(session, kBytes);
    run(kWrite);
    rig::signalModel().setHeadOffset(0.6e-6);
    run(kRead);
    rig::signalModel().reset();

    std::vector<std::int32_t> written(kBytes), read(kBytes);
    ASSERT_STATUS(vmxt7167_sectUserData_Q(session, dataSegment, kSector, written.data()), 0);
    ASSERT_STATUS(vmxt7167_fetchSectReadData_Q(session, kSector, read.data()), 0);
    EXPECT_THAT(written, testing::Each(0x5A));

    std::int32_t all = 0, inSector = 0;
    vmxt7167_fetchRawDataSize_Q(session, &all);
    vmxt7167_fetchSectRawDataSize_Q(session, kSector, &inSector);
    ASSERT_GT(inSector, 0);
    ASSERT_GT(all, inSector);
    std::vector<std::int32_t> positions(inSector), bytes(inSector), expected(inSector);
    ASSERT_STATUS(vmxt7167_fetchSectRawData_Q(session, kSector, positions.data(), bytes.data(), expected.data()), 0);
    for (std::int32_t i = 0; i < inSector; ++i) {
        EXPECT_NE(bytes[i], 0x5A);
        EXPECT_EQ(read[positions[i]], bytes[i]);
        read[positions[i]] = expected[i];
    }
    EXPECT_EQ(read, written);

    std::vector<std::int32_t> sectors(all), allPositions(all), allRead(all), allWritten(all);
    ASSERT_STATUS(
        vmxt7167_fetchRawData_Q(session, sectors.data(), allPositions.data(), allRead.data(), allWritten.data()), 0);
    EXPECT_EQ(std::count(sectors.begin(), sectors.end(), kSector), inSector);

    EXPECT_STATUS(vmxt7167_sectUserData_Q(session, dataSegment, 4, written.data()), 0xBFFC0D13);
    EXPECT_STATUS(vmxt7167_sectUserData_Q(session, 3, 0, written.data()), 0xBFFC0D45);
    EXPECT_EQ((error(), error()), "seg(3) is illegal data segment in sectUserDataQ()");
}

TEST_F(K7167Measurement, ASectorWhoseErrorsWereLostIsNotTakenForClean) {
    constexpr std::int32_t kBytes = 20000;
    vmxt7167_sectCoun(session, 2);
    vmxt7167_sectDataLeng(session, kBytes);
    run(kWrite);
    rig::signalModel().setHeadOffset(1.5e-6);
    run(kRead); // the first sector has more errors than the module has room for
    rig::signalModel().reset();
    std::vector<std::int32_t> read(kBytes);
    for (std::int32_t sector : {0, 1})
        EXPECT_STATUS(vmxt7167_fetchSectReadData_Q(session, sector, read.data()), 0xBFFC0D41);
}

TEST_F(K7167Measurement, SequencesKeepWhatTheyWereGivenAndTheirSegments) {
    Handle sequence = 0, operation = operations({kRead});
    ASSERT_STATUS(define(&sequence, {500, 500, 24}, operation), 0);
    std::int16_t steps = 0, counts[3] = {};
    Handle kept[5][3] = {};
    ASSERT_STATUS(vmxt7167_seq_Q(session, sequence, &steps, counts, kept[0], kept[1], kept[2], kept[3], kept[4]), 0);
    EXPECT_EQ(steps, 3);
    EXPECT_THAT(counts, testing::ElementsAre(500, 500, 24));
    EXPECT_THAT(kept[0], testing::Each(operation));
    EXPECT_THAT(kept[4], testing::Each(apertures));

    EXPECT_STATUS(vmxt7167_seqSegOperDel(session, operation), 0xBFFC0D12);
    EXPECT_EQ(error(), "in seqSegOperDel()");
    const std::int16_t other = kWrite;
    EXPECT_STATUS(vmxt7167_seqSegOperRedef(session, operation, 1, &other), 0);
    ASSERT_STATUS(vmxt7167_seqDel(session, sequence), 0);
    EXPECT_STATUS(vmxt7167_seqSegOperDel(session, operation), 0);

    EXPECT_STATUS(vmxt7167_initImmSeq(session, sequence), 0xBFFC0D12);
    EXPECT_EQ(error(), "in initImmSeq()");
}

TEST_F(K7167Measurement, ARefusedSequenceLeavesNothingBehind) {
    Handle operation = operations({kRead}), sequence = 0;
    EXPECT_STATUS(define(&sequence, {500, 500, 25}, operation), 0xBFFC0D13);
    EXPECT_THAT(error(), testing::StartsWith("Out of Range"));
    EXPECT_EQ(error(), "in seqDef()");
    EXPECT_STATUS(define(&sequence, {1}, data), 0xBFFC0D12);
    for (const char* command : {"dsp 100", "dsp 101"}) {
        module->startLog();
        module->fail(rig::Fault::refuse, command);
        EXPECT_STATUS(define(&sequence, {1}, operation), 0xBFFC0D4A);
    }
    EXPECT_EQ(module->log("dsp 102").size(), 1u);
    EXPECT_EQ(sequence, 0u);
    for (int i = 0; i < 32; ++i)
        ASSERT_STATUS(define(&sequence, {1}, operation), 0);
    EXPECT_STATUS(define(&sequence, {1}, operation), 0xBFFC0D11);
    vmxt7167_reset(session);
    EXPECT_STATUS(vmxt7167_seqDel(session, sequence), 0xBFFC0D12);
    EXPECT_STATUS(vmxt7167_seqSegOperDel(session, operation), 0xBFFC0D12);
}

TEST_F(K7167Measurement, RegisterSegmentsKeepTheirOwnSetting) {
    const std::int32_t addresses[] = {0x3FFFF, -1}, upper[] = {15, 99}, lower[] = {0, 99}, values[] = {0x12345, 1};
    Handle first = 0, second = 0;
    ASSERT_STATUS(vmxt7167_seqSegReadChanReg(session, &first, 2, 2, addresses, upper, lower, values), 0);
    ASSERT_STATUS(vmxt7167_seqSegReadChanReg(session, &second, 1, 1, addresses, upper, lower, values), 0);
    std::int16_t setting = 0, count = 0;
    std::int32_t got[4][2] = {};
    ASSERT_STATUS(vmxt7167_seqSegReadChanReg_Q(session, first, &setting, &count, got[0], got[1], got[2], got[3]), 0);
    EXPECT_EQ(std::pair(setting, count), std::pair(std::int16_t{2}, std::int16_t{2}));
    EXPECT_THAT(got[0], testing::ElementsAre(0x3FFFF, -1));
    EXPECT_THAT(got[3], testing::ElementsAre(0x2345, 1));
    EXPECT_STATUS(vmxt7167_seqSegReadChanReg(session, &second, 17, 1, addresses, upper, lower, values), 0xBFFC0D13);
    const std::int32_t wrong[] = {0x40000};
    EXPECT_STATUS(vmxt7167_seqSegReadChanReg(session, &second, 1, 1, wrong, upper, lower, values), 0xBFFC0D13);
}

TEST_F(K7167Measurement, AnAbortEndsTheWaitOfAnotherThread) {
    vmxt7167_readErrRep(session, 1000000000);
    Handle sequence = 0;
    ASSERT_STATUS(define(&sequence, {2}, operations({kRead})), 0);
    for (auto finish : {vmxt7167_abor, vmxt7167_reset, vmxt7167_close}) {
        ASSERT_STATUS(finish == vmxt7167_close ? vmxt7167_frunWrit(session, 0) : vmxt7167_initImmSeq(session, sequence),
                      finish == vmxt7167_close ? 0xBFFC0D48 : 0);
        auto waiting = std::async(std::launch::async, [&] { return vmxt7167_wai(session); });
        EXPECT_STATUS(finish(session), 0);
        waiting.get();
    }
}

TEST_F(K7167Measurement, AnotherSessionOnTheModuleMayStopIt) {
    std::uint32_t other = 0;
    ASSERT_STATUS(vmxt7167_init(kResource, 1, 0, &other), 0);
    ASSERT_STATUS(vmxt7167_frunRead(session, dataSegment), 0);
    auto waiting = std::async(std::launch::async, [&] { return vmxt7167_wai(session); });
    EXPECT_STATUS(vmxt7167_abor(other), 0);
    EXPECT_STATUS(waiting.get(), 0);
    vmxt7167_close(other);
}

TEST_F(K7167Measurement, FreeRunsGoOnUntilTheyAreAborted) {
    ASSERT_STATUS(vmxt7167_frunWrit(session, dataSegment), 0);
    EXPECT_STATUS(vmxt7167_execRead(session, dataSegment), 0xBFFC0D28);
    EXPECT_EQ(error(), "in execRead()");
    EXPECT_STATUS(vmxt7167_abor(session), 0);
    EXPECT_STATUS(vmxt7167_execRead(session, dataSegment), 0);
    EXPECT_STATUS(vmxt7167_wai(session), 0);
    EXPECT_STATUS(vmxt7167_execWrit(session, 3), 0xBFFC0D48);
    EXPECT_STATUS(vmxt7167_execWrit(session, 4), 0xBFFC0D13);
}

TEST_F(K7167Measurement, AStartThatIsRefusedOrUnansweredFailsAndLeavesNothingRunning) {
    for (const auto& [start, command] : {std::pair(&vmxt7167_execRead, "dsp 652"), {&vmxt7167_frunWrit, "dsp 653"}}) {
        for (const auto& [fault, status] :
             {std::pair(rig::Fault::refuse, 0xBFFC0D4A), {rig::Fault::timeOut, 0xBFFC0D20}}) {
            module->fail(fault, command);
            ASSERT_STATUS(start(session, dataSegment), status);
            EXPECT_STATUS(start(session, dataSegment), 0);
            EXPECT_STATUS(vmxt7167_abor(session), 0);
        }
    }
}

TEST(K7167Sessions, OpenMeasureAbortAndCloseOnManyThreads) {
    test::Environment environment;
    environment.bench("VXI0::1::INSTR K7167\nVXI0::2::INSTR K7167\nVXI0::3::INSTR K7167\nVXI0::4::INSTR K7167\n");
    auto work = [](int module) {
        const std::string resource = "VXI0::" + std::to_string(module) + "::INSTR";
        for (int round = 0; round < 25; ++round) {
            std::uint32_t session = 0;
            ASSERT_STATUS(vmxt7167_init(resource.c_str(), 1, 1, &session), 0);
            std::int16_t segment = 0;
            ASSERT_STATUS(vmxt7167_segPran(session, &segment, 0x1021, 1), 0);
            ASSERT_STATUS(vmxt7167_frunRead(session, segment), 0);
            std::thread waiting([session] { vmxt7167_wai(session); });
            std::thread closing([session, round] {
                if (round % 2) vmxt7167_abor(session);
                vmxt7167_close(session);
            });
            vmxt7167_updateState(session);
            waiting.join();
            closing.join();
        }
    };
    std::vector<std::thread> threads;
    for (int module = 1; module <= 4; ++module)
        threads.emplace_back(work, module);
    for (std::thread& thread : threads)
        thread.join();
}
