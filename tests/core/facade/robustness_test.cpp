// The core under clients that do what they like. These tests say most under the sanitizers.
#include "tests/core/facade/fixture.h"

#include <cmath>
#include <functional>
#include <latch>
#include <random>
#include <set>
#include <thread>

namespace test {
namespace {

using namespace core;
using CoreRobustness = OnTheBench;

/// Becomes an argument of any type: the one number as near as the type allows, or a large buffer.
struct AnyArgument {
    double number;
    std::vector<std::int64_t>* buffer;

    template <typename T>
    operator T() const {
        if constexpr (std::is_floating_point_v<T>)
            return number;
        else if constexpr (std::is_integral_v<T>)
            return std::isnan(number) ? std::numeric_limits<T>::max() : static_cast<T>(static_cast<int>(number));
        else if constexpr (std::is_function_v<std::remove_pointer_t<T>>)
            return nullptr;
        else
            return reinterpret_cast<T>(buffer->data());
    }
};

template <typename Result, typename... Parameters>
void callWith(Core& system, Result (Core::*operation)(Parameters...), const AnyArgument& argument) {
    (system.*operation)(argument.operator Parameters()...);
}

/// Any exception but the core's own error fails the test.
void callEveryOperation(Core& system) {
    const std::set<std::string> leftOut = {"close", "initFreeRunWrit", "self_test", "subIdnQ", "reset"};
    std::vector<std::int64_t> buffer(1 << 17);
    for (const double number : {0.0, 1.0, -1.0, double{NAN}}) {
        const auto attempt = [&](const char* name, auto operation) {
            if (leftOut.contains(name)) return;
            std::fill_n(buffer.begin(), 512, 0);
            EXPECT_NO_THROW(errorOf([&] { callWith(system, operation, {number, &buffer}); })) << name << ' ' << number;
        };
#define OPERATION(Result, name, ...) attempt(#name, &Core::name);
#include "core/interface/operations.def"
    }
}

TEST_F(CoreRobustness, WithoutInstrumentsEveryOperationAnswersOrRefusesAlsoAfterClose) {
    ASSERT_NO_FATAL_FAILURE(open({}));
    callEveryOperation(*system);
    system->reset(nullptr);
    EXPECT_EQ(system.ask(&Core::hfPatternQ), 2);
    system->close(nullptr);
    callEveryOperation(*system);
}

TEST_F(CoreRobustness, OnTheBenchAResetUndoesWhateverWasCalled) {
    ASSERT_NO_FATAL_FAILURE(open());
    callEveryOperation(*system);
    system->reset(system.statuses.data());
    driveOn();
    const Sequence sequence(system, {move(), write(instrument::kDataGenerator), readAmplitude()});
    sequence.run();
    EXPECT_NEAR(sequence.results(2).at(0), 4.3e-4, 2e-5);
}

TEST_F(CoreRobustness, EightThreadsMixSettingsRunsAbortsAndChecksOnTwoCores) {
    ASSERT_NO_FATAL_FAILURE(open());
    driveOn();
    OpenCore bare;
    ASSERT_STATUS(bare.open(), 0);
    bare->driveState(1);
    const Sequence onBench(system, {move(), write(instrument::kDataGenerator), readAmplitude()}, 3);
    const Sequence onBare(bare, {bare.ask(&Core::createPrimitiveRead, -1, 0, instrument::kParametric, option::kTaa)});

    const std::function<void(const Sequence&)> actions[] = {
        [](const Sequence& s) { s.run(); },
        [](const Sequence& s) { s.system->execMultiWrite(2, 0.0, 1); },
        [](const Sequence& s) { s.system->channelBitRate(1e8); },
        [](const Sequence& s) { s.system->hfPattern(3); },
        [](const Sequence& s) { s.system->track(1000); },
        [](const Sequence& s) { s.system->abort(); },
        [](const Sequence& s) { s.system->wai(-1.0); },
        [](const Sequence& s) { s.system.ask(&Core::seqExecStatusQ); },
        [](const Sequence& s) { s.system->chkDrvStat(); },
        [](const Sequence& s) { s.system.ask(&Core::spindleShroud_Q); },
        [](const Sequence& s) { s.system->setSeqWaitStartFunc([](void*) {}, nullptr); },
        [](const Sequence& s) { s.system->systemCalEnable(s.system.ask(&Core::systemCalEnableQ)); },
        [](const Sequence& s) { s.system->settlingTime(0x200001, s.system.ask(&Core::settlingTimeQ, 0x200001)); },
        [](const Sequence& s) { s.system->moduleDebug(instrument::kHeadInterface, 0); },
        [](const Sequence& s) {
            s.system->spinStandInterface_indexTriggerSource(
                s.system.ask(&Core::spinStandInterface_indexTriggerSourceQ));
        },
    };
    {
        std::vector<std::jthread> clients;
        for (unsigned seed = 0; seed < 8; ++seed)
            clients.emplace_back([&, random = std::mt19937(seed)]() mutable {
                for (int i = 0; i < 150; ++i) {
                    const auto& action = actions[random() % std::size(actions)];
                    const CTestErrorInfo error = errorOf([&] { action(random() % 2 ? onBench : onBare); });
                    if (error.qryCode() != static_cast<std::int32_t>(0xBFFF0030)) {
                        EXPECT_STATUS(error.qryCode(), 0) << &action - actions << ": " << error.qryFunc();
                    }
                }
            });
    }
    onBench.run();
    EXPECT_NEAR(onBench.results(2).at(0), 4.3e-4, 2e-5);
}

TEST_F(CoreRobustness, CallsThatTakeNoLockMayMeetTheClose) {
    ASSERT_NO_FATAL_FAILURE(open());
    driveOn();
    const std::function<void()> calls[] = {
        [&] { system->chkDrvStat(); },
        [&] { system.ask(&Core::spindleShroud_Q); },
        [&] { system.ask(&Core::settlingTimeQ, 0x200001); },
        [&] { system.ask(&Core::spinStandInterface_indexTriggerSourceQ); },
    };
    std::latch calling(std::size(calls));
    std::vector<std::jthread> clients;
    for (const auto& call : calls)
        clients.emplace_back([&](std::stop_token stop) {
            calling.count_down();
            for (; !stop.stop_requested(); std::this_thread::yield())
                EXPECT_FAILS(call(), 0);
        });
    calling.wait();
    system->close(system.statuses.data());
}

} // namespace
} // namespace test
