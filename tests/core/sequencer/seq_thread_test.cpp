#include "core/sequencer/seq_thread.h"

#include "tests/support/expect_status.h"

#include <atomic>
#include <functional>
#include <future>
#include <latch>
#include <memory>
#include <stdexcept>
#include <vector>

namespace core {
namespace {

using test::statusThrownBy;
using Body = std::function<void()>;

constexpr ErrorSource kJob{"job"};

void call(void* body) { (*static_cast<Body*>(body))(); }

/// A runner whose sequences are functions.
struct Runner {
    explicit Runner(bool noThread) : thread(std::make_unique<CSeqThread>(noThread)) {
        thread->setExecFunc([](void* body, void*) { call(body); }, nullptr);
        thread->setAborFunc([](void*, void* stop) { call(stop); }, &stopHardware);
        thread->setErrorCallback(
            [](void* self, const CTestErrorInfo& error) { static_cast<Runner*>(self)->reported(error); }, this);
    }
    CSeqThread* operator->() const { return thread.get(); }

    std::atomic<int> stops = 0;
    Body stopHardware = [this] { ++stops; };
    std::function<void(const CTestErrorInfo&)> reported = [](const CTestErrorInfo&) { ADD_FAILURE(); };
    std::unique_ptr<CSeqThread> thread;
};

class CoreSeqThread : public testing::TestWithParam<bool> {
protected:
    Runner runner{GetParam()};

    std::future<std::int32_t> start(Body& body) {
        return std::async(std::launch::async, [&] { return statusThrownBy([&] { runner->exec(&body, true); }); });
    }
};
INSTANTIATE_TEST_SUITE_P(InlineAndWorker, CoreSeqThread, testing::Bool());

TEST_P(CoreSeqThread, WhateverIsThrownEndsTheRunAndStaysItsErrorUntilTheNext) {
    const std::vector<std::pair<Body, std::uint32_t>> cases = {
        {[] { kJob.raise(tkr7300_ERROR_HARD); }, 0x80001111},
        {[] { throw std::bad_alloc(); }, 0x80000002},
        {[] { throw 7; }, 0x80001100},
        {[] {}, 0},
    };
    for (auto [body, status] : cases) {
        EXPECT_STATUS(start(body).get(), status);
        EXPECT_TRUE(runner->isIdle());
        for (int again = 0; again < 2; ++again)
            EXPECT_STATUS(statusThrownBy([&] { runner->checkLastSequenceStatus(); }), status);
    }
}

TEST_P(CoreSeqThread, AnAbortBetweenWaitsIsSeenByTheRunAndBeatsItsOwnError) {
    std::latch begun(1);
    Body body = [&] {
        begun.count_down();
        runner->waiAbor(CSeqThread::kNoLimit);
        EXPECT_TRUE(runner->isAbortRequested());
        kJob.raise(tkr7300_ERROR_HARD);
    };
    auto run = start(body);
    begun.wait();
    EXPECT_EQ(runner->seqExecStatusQ(), 1);
    EXPECT_STATUS(statusThrownBy([&] { runner->wai(0); }), 0xBFFF0015);
    runner->abort();
    EXPECT_TRUE(runner->isIdle());
    EXPECT_STATUS(run.get(), 0xBFFF0030);
    EXPECT_EQ(runner.stops, 0);

    body = [&] { EXPECT_STATUS(statusThrownBy([&] { runner->waiAbor(1); }), 0xBFFF0015); };
    EXPECT_STATUS(start(body).get(), 0);
}

TEST_P(CoreSeqThread, TheHardwareIsStoppedOnceByManyAbortsAndAgainAfterAFailure) {
    std::latch waiting(1), stopped(1);
    runner.stopHardware = [&] {
        if (++runner.stops == 1) throw std::runtime_error("bus error");
        runner->abort(); // must not wait for itself
        stopped.count_down();
    };
    Body body = [&] {
        runner->seqWaitStart();
        waiting.count_down();
        stopped.wait();
        runner->seqWaitStop();
    };
    auto run = start(body);
    waiting.wait();
    EXPECT_EQ(runner->seqExecStatusQ(), 2);
    EXPECT_STATUS(statusThrownBy([&] { runner->abort(); }), 0x80001100);
    {
        std::vector<std::jthread> aborters;
        for (int i = 0; i < 4; ++i)
            aborters.emplace_back([&] { runner->abort(); });
    }
    EXPECT_STATUS(run.get(), 0xBFFF0030);
    EXPECT_EQ(runner.stops, 2);
}

TEST_P(CoreSeqThread, AHookNeverWaitsForItsOwnRun) {
    int calls = 0;
    Body nothing = [] {};
    Body hook = [&] {
        runner->abort();
        runner->wai(CSeqThread::kNoLimit);
        EXPECT_STATUS(statusThrownBy([&] { runner->exec(&nothing, true); }), 0x80001100);
        EXPECT_STATUS(statusThrownBy([&] { runner->checkLastSequenceStatus(); }), 0x80001100);
        EXPECT_STATUS(statusThrownBy([&] { runner->setSeqWaitStopFunc(nullptr, nullptr); }), 0x80001100);
        ++calls;
        throw std::runtime_error("dropped");
    };
    runner->setSeqWaitStartFunc(call, &hook);
    runner->setSeqWaitStopFunc(call, &hook);
    Body body = [&] {
        runner->seqWaitStart();
        runner->seqWaitStop();
    };
    EXPECT_STATUS(start(body).get(), 0);
    EXPECT_EQ(calls, 2);
    EXPECT_FALSE(runner->isInsideRun());
}

TEST(CoreSeqThreadWorker, AnErrorBeforeTheFirstWaitIsThrownALaterOneReported) {
    Runner runner(false);
    Body early = [] { kJob.raise(tkr7300_ERROR_INV_SETUP); };
    EXPECT_STATUS(statusThrownBy([&] { runner->exec(&early, false); }), 0x8000111C);

    std::vector<std::int32_t> reported;
    runner.reported = [&](const CTestErrorInfo& error) {
        runner->abort();
        reported.push_back(error.qryCode());
    };
    Body late = [&] {
        runner->seqWaitStart();
        kJob.raise(tkr7300_ERROR_HARD);
    };
    runner->exec(&late, false);
    runner->wai(CSeqThread::kNoLimit);
    EXPECT_EQ(reported, std::vector{tkr7300_ERROR_HARD});
    EXPECT_STATUS(statusThrownBy([&] { runner->checkLastSequenceStatus(); }), 0x80001111);
    runner->clearLastError();
    runner->checkLastSequenceStatus();

    EXPECT_STATUS(statusThrownBy([&] { runner->exec(&late, true); }), 0x80001111);
    EXPECT_EQ(reported.size(), 1U);
}

TEST(CoreSeqThreadWorker, ItsEndAbortsTheRunInTheBackground) {
    std::latch stopped(1);
    std::int32_t reported = 0;
    Runner runner(false);
    runner.stopHardware = [&] { stopped.count_down(); };
    runner.reported = [&](const CTestErrorInfo& error) { reported = error.qryCode(); };
    Body endless = [&, thread = runner.thread.get()] {
        thread->seqWaitStart();
        stopped.wait();
    };
    runner->exec(&endless, false);
    EXPECT_TRUE(runner->isWaiting());
    runner.thread.reset();
    EXPECT_STATUS(reported, 0xBFFF0030);
}

} // namespace
} // namespace core
