// Whole measurements on the simulated bench.
#include "tests/core/facade/fixture.h"

#include <gmock/gmock.h>

namespace test {
namespace {

using namespace core;
using namespace testing;

class CoreOnBench : public OnTheBench {
protected:
    std::uint32_t move() const { return system.ask(&Core::createPrimitiveMove, instrument::kHeadInterface); }
    std::uint32_t erase() const { return system.ask(&Core::createPrimitiveErase, 0, instrument::kDataGenerator); }
    std::uint32_t write(std::int16_t on) const {
        return system.ask(&Core::createPrimitiveWrite, pattern::kSelected, 0, on);
    }
    std::uint32_t read(std::int16_t on, std::int16_t what) const {
        return system.ask(&Core::createPrimitiveRead, pattern::kSelected, 0, on, what);
    }
    std::uint32_t readAmplitude() const { return read(instrument::kParametric, option::kTaa); }
};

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

} // namespace
} // namespace test
