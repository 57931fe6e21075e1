#include "tests/core/facade/fixture.h"

#include <gmock/gmock.h>

#include <future>
#include <latch>

namespace test {
namespace {

using namespace core;
using CoreLifeCycle = WithoutInstruments;

void expectDefaults(const OpenCore& system) {
    EXPECT_EQ(system.ask(&Core::spindleSpeed_Q), 5400);
    EXPECT_EQ(system.ask(&Core::diskSize_Q), 0.095);
    double radius = 0, pitch = 0;
    std::int32_t tracks = 0;
    system->dataArea_Q(&radius, &tracks, &pitch);
    EXPECT_EQ(std::tuple(radius, tracks, pitch), std::tuple(0.029, 8000, 2e-6));
    EXPECT_EQ(system.ask(&Core::driveState_Q), 0);

    EXPECT_EQ(system.ask(&Core::selectPatternQ), 2);
    EXPECT_EQ(system.ask(&Core::selectBertPatternQ), 31);
    EXPECT_EQ(system.ask(&Core::prbsPatternQ), 137);
    EXPECT_EQ(system.ask(&Core::hfPatternQ), 2);
    EXPECT_EQ(system.ask(&Core::lfPatternQ), 6);
    EXPECT_EQ(system.ask(&Core::isolatedPulsePatternQ), 20);
    EXPECT_EQ(system.ask(&Core::overwriteHfPatternQ), 3);
    EXPECT_EQ(system.ask(&Core::overwriteLfPatternQ), 8);
    for (const std::int16_t slot : {4, 8, 9, 10})
        EXPECT_EQ(system.ask(&Core::repetitivePatternExQ, slot), 10);
    for (const std::int16_t slot : {20, 21, 22, 23})
        EXPECT_EQ(system.ask(&Core::userPatternLenQ, slot), 2);

    EXPECT_EQ(system.ask(&Core::channelBitRateQ), 1e8);
    EXPECT_EQ(system.ask(&Core::eraseAcFrequencyQ), 2e8);
    EXPECT_EQ(system.ask(&Core::eraseTypeQ), 0);
    EXPECT_EQ(system.ask(&Core::writeCurrentQ), 0.0);
    EXPECT_EQ(system.ask(&Core::taaReferenceQ), 0.002333333333333333);
    EXPECT_EQ(system.ask(&Core::waveAverageQ), 20);
    EXPECT_EQ(system.ask(&Core::precompPatternQ, 0, 0), 0);
    for (const auto& [instrument, line] : {std::pair{2, 0}, {3, 1}, {8, 2}, {4, 8}, {10, 9}})
        EXPECT_EQ(system.ask(&Core::triggerPortQ, instrument), line);
}

TEST_F(CoreLifeCycle, OpensWithItsDefaultsAndAResetBringsThemBack) {
    expectDefaults(system);

    system->spindleSpeed(7200);
    system->driveState(1);
    system->hfPattern(7);
    system->selectPattern(0);
    system->channelBitRate(2e8);
    system->eraseType(2);
    system->precompPattern(1, 1, 3);
    system->triggerPort(2, 5);
    const std::int16_t optional = system.ask(&Core::createOptDataPattern);
    const std::uint32_t sequence = system.ask(&Core::createSequence, 1);
    system->reset(nullptr);

    expectDefaults(system);
    EXPECT_FALSE(system.ask(&Core::isOptDataPattern, optional));
    EXPECT_FAILS(system->deleteSequence(sequence), 0x80001201);
}

TEST_F(CoreLifeCycle, TheEntryLeavesItsOutputAloneWhenItFails) {
    Core* untouched = &*system;
    const std::vector<const char*> names(11, "VXI0::1::INSTR");
    std::int32_t statuses[11];
    EXPECT_STATUS(tkr7300core_init(11, names.data(), statuses, &untouched), 0x80001003);
    EXPECT_STATUS(tkr7300core_init(-1, names.data(), statuses, &untouched), 0x80001003);
    EXPECT_STATUS(tkr7300core_init(1, nullptr, statuses, &untouched), 0x80001003);
    EXPECT_STATUS(tkr7300core_init(0, nullptr, nullptr, nullptr), 0x80001003);
    EXPECT_EQ(untouched, &*system);
}

TEST_F(CoreLifeCycle, ASelfTestNeedsTheDriveOffAndEndsWithAReset) {
    system->hfPattern(9);
    system->driveState(1);
    EXPECT_FAILS(system->self_test(nullptr, nullptr, nullptr), 0x80001009);
    EXPECT_EQ(system.ask(&Core::hfPatternQ), 9);
    system->driveState(0);
    system->self_test(nullptr, nullptr, nullptr);
    EXPECT_EQ(system.ask(&Core::hfPatternQ), 2);
}

TEST_F(CoreLifeCycle, AClosedCoreRefusesWithoutHarm) {
    system->close(nullptr);
    EXPECT_FAILS(system->reset(nullptr), 0x8000100E);
    EXPECT_INVALID(system->eraseType(1));
    EXPECT_INVALID(system->initFreeRunWrit());
}

TEST_F(CoreLifeCycle, ReportsComeBackInOrderAndTheCallBackIsOnlyCalledOnRequest) {
    std::vector<std::int32_t> heard;
    system->set_error_callback(
        [](auto, std::int32_t code, void* list) { static_cast<decltype(heard)*>(list)->push_back(code); }, &heard);
    system->errorReport(tkr7300_ERROR_HARD, "first");
    system->errorReport(tkr7300_WARNING_MEAS, "second");
    system->call_error_callback(5);
    std::int32_t code = 0;
    EXPECT_THAT(system.ask(&Core::error_query, &code), testing::HasSubstr("first"));
    EXPECT_STATUS(code, 0x80001111);
    EXPECT_THAT(system.ask(&Core::error_query, &code), testing::HasSubstr("second"));
    EXPECT_EQ(system.ask(&Core::error_query, &code), "No Error.");

    system->reset(nullptr);
    system->call_error_callback(6);
    EXPECT_THAT(heard, testing::ElementsAre(5));

    char revision[256];
    EXPECT_EQ(system.ask(&Core::idnQ, revision), "");
    EXPECT_STREQ(revision, "C.01.00.01");
}

TEST_F(CoreLifeCycle, BesideARunOnlyTheUnlockedOperationsAnswer) {
    std::latch writing(1);
    system->setSeqWaitStartFunc([](void* latch) { static_cast<std::latch*>(latch)->count_down(); }, &writing);
    auto run = std::async(std::launch::async, [&] { return errorOf([&] { system->initFreeRunWrit(); }); });
    writing.wait();

    auto query = std::async(std::launch::async, [&] { return system.ask(&Core::channelBitRateQ); });
    EXPECT_EQ(system.ask(&Core::seqExecStatusQ), 1);
    EXPECT_FAILS(system->wai(0.0), 0xBFFF0015);
    EXPECT_INVALID(system->wai(4000000.5));
    system->chkDrvStat();
    EXPECT_EQ(system.ask(&Core::spindleShroud_Q), 0);
    EXPECT_EQ(query.wait_for(std::chrono::milliseconds(20)), std::future_status::timeout);

    system->aborFreeRunWrit();
    EXPECT_EQ(system.ask(&Core::seqExecStatusQ), 0);
    const CTestErrorInfo error = run.get();
    EXPECT_STATUS(error.qryCode(), 0xBFFF0030);
    EXPECT_STREQ(error.qryDesc(), "Aborted");
    EXPECT_EQ(query.get(), 1e8);
    EXPECT_FAILS(system->checkLastSequenceStatus(), 0xBFFF0030);
    system->wai(4e6);
    system->wai(-1.0);
}

TEST_F(CoreLifeCycle, AHookMayAskAndSetButNotStartOrClose) {
    static int calls;
    calls = 0;
    system->setSeqWaitStartFunc(
        [](void* open) {
            const OpenCore& system = *static_cast<OpenCore*>(open);
            system->hfPattern(5);
            system->abort();
            system->wai(-1.0);
            EXPECT_FAILS(system->execMultiErase(1, 0.0, 1), 0x80001100);
            EXPECT_FAILS(system->checkLastSequenceStatus(), 0x80001100);
            EXPECT_FAILS(system->setSeqWaitStopFunc(nullptr, nullptr), 0x80001100);
            EXPECT_FAILS(system->reset(nullptr), 0x80001100);
            EXPECT_FAILS(system->close(nullptr), 0x80001100);
            ++calls;
        },
        &system);
    system->execMultiWrite(1, 0.0, 0);
    EXPECT_EQ(calls, 1);
    EXPECT_EQ(system.ask(&Core::hfPatternQ), 5);
}

} // namespace
} // namespace test
