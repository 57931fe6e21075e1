// The thread that owns an object, and the proxies through which all others reach it.
#include "platform/component/apartment.h"
#include "tests/platform/component/lamp.h"
#include "tests/support/expect_status.h"

#include <gtest/gtest.h>

#include <functional>
#include <future>
#include <memory>
#include <set>
#include <stdexcept>
#include <thread>
#include <vector>

namespace {

using namespace platform::component;
using namespace std::chrono_literals;

#define RUNNER_METHODS(METHOD) METHOD(Run, (const std::function<HRESULT()>&, work))
K7300_INTERFACE(IRunner, "{11111111-2222-3333-4444-55555555555B}", RUNNER_METHODS);

using Farewell = std::promise<std::thread::id>;

/// Runs what it is given, and tells on which thread it went.
class Runner final : public Object<IRunner> {
public:
    explicit Runner(std::shared_ptr<Farewell> farewell) : farewell_(std::move(farewell)) {}
    ~Runner() override { farewell_->set_value(std::this_thread::get_id()); }
    HRESULT Run(const std::function<HRESULT()>& work) override { return work(); }

private:
    std::shared_ptr<Farewell> farewell_;
};

class ComponentApartment : public testing::Test {
protected:
    void start(Patience patience = {}) {
        apartment = std::make_unique<Apartment>(create, patience);
        runner = require<IRunner>(apartment->object());
    }

    std::shared_ptr<Farewell> farewell = std::make_shared<Farewell>();
    std::future<std::thread::id> gone = farewell->get_future();
    std::function<Ref<IUnknown>()> create = [farewell = farewell] {
        return Ref<IUnknown>::adopt((new Runner(farewell))->identity());
    };
    std::unique_ptr<Apartment> apartment;
    Ref<IRunner> runner;
};

TEST_F(ComponentApartment, AllCallsAndTheEndHappenOnOneThread) {
    start();
    std::set<std::thread::id> seen; // no lock: the calls come one after the other
    int calls = 0;
    std::vector<std::jthread> clients;
    for (int client = 0; client < 8; ++client)
        clients.emplace_back([&, client] {
            for (int call = 0; call < 50; ++call) {
                const HRESULT result = require<IRunner>(*runner)->Run([&] {
                    seen.insert(std::this_thread::get_id());
                    ++calls;
                    return client;
                });
                EXPECT_EQ(result, client);
            }
        });
    clients.clear();
    apartment.reset();
    EXPECT_EQ(calls, 400);
    EXPECT_EQ(seen, std::set{gone.get()});
    EXPECT_FALSE(seen.contains(std::this_thread::get_id()));
}

TEST_F(ComponentApartment, ACallBackMayUseTheProxy) {
    start();
    EXPECT_EQ(runner->Run([&] { return require<IRunner>(*runner)->Run([] { return 7; }); }), 7);
}

TEST_F(ComponentApartment, NotOfferedDiffersFromGone) {
    start();
    EXPECT_FALSE(query<ILamp>(*runner));
    apartment.reset();
    EXPECT_THROW(query<ILamp>(*runner), Error);
    EXPECT_STATUS(runner->Run([] { return S_OK; }), 0x80010108);
}

TEST_F(ComponentApartment, AFailureWithoutATextDoesNotGetAnEarlierOne) {
    start();
    runner->Run([] {
        setErrorInfo(ErrorInfo{"", "", "earlier"});
        return E_FAIL;
    });
    EXPECT_STATUS(runner->Run([]() -> HRESULT { throw std::runtime_error("careless"); }), 0x80010105);
    EXPECT_FALSE(takeErrorInfo());
}

TEST_F(ComponentApartment, AStopFailsWaitingCallsAndLeavesAStuckOneItsObject) {
    start({.toStop = 1ms});
    std::promise<void> entered, release;
    auto stuck = std::async(std::launch::async, [&] {
        return runner->Run([&] {
            entered.set_value();
            release.get_future().wait();
            return 7;
        });
    });
    entered.get_future().wait();
    auto waiting = std::async(std::launch::async, [&] { return runner->Run([] { return S_OK; }); });
    EXPECT_EQ(waiting.wait_for(50ms), std::future_status::timeout);

    apartment.reset();
    EXPECT_STATUS(waiting.get(), 0x80010108);
    EXPECT_EQ(gone.wait_for(0s), std::future_status::timeout);
    release.set_value();
    EXPECT_EQ(stuck.get(), 7);
    EXPECT_NE(gone.get(), std::this_thread::get_id());
}

TEST_F(ComponentApartment, AnObjectThatComesTooLateGoesAtOnce) {
    std::promise<void> release;
    auto slow = [create = create, released = release.get_future().share()] {
        released.wait();
        return create();
    };
    EXPECT_STATUS((platform::Border{1, 1}.statusOf([&] { Apartment late(slow, {.toStart = 1ms}); })), 0x80004005);
    release.set_value();
    EXPECT_NE(gone.get(), std::this_thread::get_id());
}

} // namespace
