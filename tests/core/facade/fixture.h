// An open core for a test, and short ways to ask it and to see it fail.
#pragma once

#include "core/errors/error_info.h"
#include "core/interface/core.h"
#include "tests/support/bench.h"
#include "tests/support/environment.h"
#include "tests/support/expect_status.h"

#include <cstdint>
#include <memory>
#include <string>
#include <tuple>
#include <type_traits>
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

class WithoutInstruments : public testing::Test {
protected:
    void SetUp() override { ASSERT_STATUS(system.open(), 0); }

    Environment environment;
    OpenCore system;
};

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

class OnTheBench : public testing::Test {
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

    Environment environment;
    OpenCore system;
};

} // namespace test
