// An open core for a test, and short ways to ask it and to see it fail.
#pragma once

#include "core/errors/error_info.h"
#include "core/interface/core.h"
#include "tests/support/bench.h"
#include "tests/support/environment.h"
#include "tests/support/expect_status.h"

#include <cstdint>
#include <limits>
#include <memory>
#include <source_location>
#include <string>
#include <tuple>
#include <type_traits>
#include <utility>
#include <vector>

#define EXPECT_FAILS(call, status) EXPECT_STATUS(test::statusThrownBy([&] { call; }), status)
#define EXPECT_INVALID(call) EXPECT_FAILS(call, 0x80001003)

namespace test {

using Core = core::ITkr7300Core;

/// Closes the core when it goes.
class OpenCore {
public:
    std::int32_t open(const std::vector<const char*>& resources = {}) {
        statuses.assign(resources.size(), -1);
        Core* opened = nullptr;
        const auto count = static_cast<std::int16_t>(resources.size());
        const std::int32_t status = tkr7300core_init(count, resources.data(), statuses.data(), &opened);
        core_.reset(opened);
        return status;
    }
    ~OpenCore() {
        if (core_) {
            EXPECT_FAILS(core_->close(statuses.data()), 0);
        }
    }

    Core* operator->() const { return core_.get(); }
    Core& operator*() const { return *core_; }

    /// What an operation gives through its last parameter: `ask(&Core::precompDelayQ, 2)`.
    template <typename Result, typename... Parameters, typename... Arguments>
    auto ask(Result (Core::*operation)(Parameters...), Arguments... arguments) const {
        using Last = std::tuple_element_t<sizeof...(Arguments), std::tuple<Parameters...>>;
        if constexpr (std::is_same_v<Last, char*>) {
            char text[2048] = "?";
            (*core_.*operation)(arguments..., text);
            return std::string(text);
        } else {
            std::remove_pointer_t<Last> answer = 77;
            (*core_.*operation)(arguments..., &answer);
            return answer;
        }
    }

    std::vector<std::int32_t> statuses;

private:
    std::unique_ptr<Core> core_;
};

/// The error that a call throws; code 0 if none.
template <typename Call>
core::CTestErrorInfo errorOf(Call call) {
    try {
        call();
    } catch (const core::CTestErrorInfo& error) {
        return error;
    }
    return {};
}

/// A user sequence of one segment.
struct Sequence {
    Sequence(const OpenCore& system, const std::vector<std::uint32_t>& primitives, std::int16_t loops = 1,
             std::int16_t sectors = 1)
        : system(system), handle(system.ask(&Core::createSequence, sectors)),
          segment(system.ask(&Core::createSegment, loops)) {
        for (const std::uint32_t primitive : primitives)
            primitiveIds.push_back(system.ask(&Core::addPrimitive, segment, primitive));
        system.ask(&Core::addPrimitive, segment, 0);
        segmentId = system.ask(&Core::addSegment, handle, segment);
        system.ask(&Core::addSegment, handle, 0);
    }

    void run() const {
        system->setupSequence(handle);
        system->executeSequence(handle, 1);
    }

    /// Of the primitive at that place.
    std::vector<double> results(std::size_t place) const {
        std::int16_t loops = 0, points = 0, length = 0;
        system->prmResultPoinQ(handle, segmentId, primitiveIds.at(place), &loops, &points, &length);
        std::vector<double> values(loops * points * length);
        status = system->prmResultQ(handle, segmentId, primitiveIds.at(place), values.data());
        return values;
    }

    const OpenCore& system;
    std::uint32_t handle, segment, segmentId = 0;
    std::vector<std::uint32_t> primitiveIds;
    mutable std::int32_t status = 0; // of the last results
};

class CoreTest : public testing::Test {
protected:
    // Primitives that are not sectored and take the selected pattern.
    std::uint32_t move() const { return system.ask(&Core::createPrimitiveMove, core::instrument::kHeadInterface); }
    std::uint32_t erase() const { return system.ask(&Core::createPrimitiveErase, 0, core::instrument::kDataGenerator); }
    std::uint32_t write(std::int16_t instrument) const {
        return system.ask(&Core::createPrimitiveWrite, core::pattern::kSelected, 0, instrument);
    }
    std::uint32_t read(std::int16_t instrument, std::int16_t option) const {
        return system.ask(&Core::createPrimitiveRead, core::pattern::kSelected, 0, instrument, option);
    }
    std::uint32_t readAmplitude() const { return read(core::instrument::kParametric, core::option::kTaa); }

    Environment environment;
    OpenCore system;
};

class WithoutInstruments : public CoreTest {
protected:
    void SetUp() override { ASSERT_STATUS(system.open(), 0); }
};

class OnTheBench : public CoreTest {
protected:
    OnTheBench() { prepareInstallation(); }

    void open(const std::vector<const char*>& resources = kWholeBench) { ASSERT_STATUS(system.open(resources), 0); }
    /// On track 1000, with currents that write and read.
    void driveOn() {
        system->hgaDimension(kBenchHga[0], kBenchHga[1], kBenchHga[2], kBenchHga[3], kBenchHga[4]);
        system->hgaCassette(kBenchCassette);
        system->driveState(1);
        system->track(1000);
        system->writeCurrent(0.02);
        system->eraseCurrent(0.02);
        system->senseCurrent(0.005);
    }
};

/// A setting that takes both its limits, gives them back, and refuses what lies beyond them without a change.
template <typename Value>
void expectLimits(const OpenCore& system, void (Core::*set)(Value), void (Core::*query)(Value*),
                  std::type_identity_t<Value> low, std::type_identity_t<Value> high,
                  std::source_location at = std::source_location::current()) {
    const testing::ScopedTrace trace(at.file_name(), static_cast<int>(at.line()), "");
    const double step = std::is_integral_v<Value> ? 1.0 : (high - low) * 1e-6;
    for (const auto& [limit, beyond] : {std::pair<Value, Value>(low, low - step), {high, high + step}}) {
        EXPECT_FAILS((*system.*set)(limit), 0);
        EXPECT_INVALID((*system.*set)(beyond));
        if constexpr (std::is_floating_point_v<Value>) {
            EXPECT_INVALID((*system.*set)(std::numeric_limits<Value>::quiet_NaN()));
        }
        EXPECT_NEAR(system.ask(query), limit, step * 0.9);
    }
}

} // namespace test
