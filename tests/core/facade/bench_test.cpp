// Whole measurements on the simulated bench.
#include "tests/core/facade/fixture.h"

#include <gmock/gmock.h>

namespace test {
namespace {

using namespace core;
using testing::Each;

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

class CoreOnEachRoute : public CoreOnBench, public testing::WithParamInterface<bool> {};
INSTANTIATE_TEST_SUITE_P(AdapterAndPlugIn, CoreOnEachRoute, testing::Bool());

TEST_P(CoreOnEachRoute, WritesATrackAndMeasuresItsAmplitudeAndErrors) try {
    if (GetParam()) usePlugInSpinstand();
    ASSERT_NO_FATAL_FAILURE(open());
    EXPECT_THAT(system.statuses, Each(0));
    driveOn();
    EXPECT_EQ(system.ask(&Core::track_Q), 1000);

    const Sequence amplitude(system, {move(), erase(), readAmplitude(), write(instrument::kDataGenerator), readAmplitude()});
    amplitude.run();
    for (int i : {2,4}) { for (double v : amplitude.results(i)) std::cout << v << " "; std::cout << std::hex<<amplitude.status<<std::dec<<"\n"; }

    const Sequence errors(system, {move(), write(instrument::kReadChannel), read(instrument::kReadChannel, option::kBer)});
    errors.run();
    for (double v : errors.results(2)) std::cout << v << " "; 
    std::cout << std::hex<<errors.status<<std::dec<<"\n";

    const Sequence profile(system, {move(), readAmplitude(), read(instrument::kReadChannel, option::kBer)}, 5);
    system->segSweepParam(profile.segment, parameter::kTrackOffset, -1e-6, 1e-6);
    std::uint32_t m = move();
    system->prmParam(m, parameter::kTrackOffset, 0, 0);
    const Sequence p2(system, {m, readAmplitude(), read(instrument::kReadChannel, option::kBer)}, 5);
    system->segSweepParam(p2.segment, parameter::kTrackOffset, -1e-6, 1e-6);
    p2.run();
    for (int i : {1,2}) { for (double v : p2.results(i)) std::cout << v << " "; std::cout << "\n"; }
    system->execMultiWrite(2, 0, 1);
    system->execMultiErase(2, 0, 1);
    system->execSegmentWrite(4, 0, 1e8, 0, 1e-3, 1e-5, 1e-4, 0, 0, 1);
    std::int32_t sections = 0;
    system->execHistSample(100, 0, 1e-5, 1e-4, 2e-4, 1e-4, 1e-3, 0, 0, &sections, 1);
    std::cout << sections << "\n";
    system->execDualCounComptr(100, 0, 1e-5, 1e-4, 2e-4, 1e-4, 1e-4, -1e-4, 0, 0, 0, &sections, 1);
    std::int32_t a, b; system->dualCounComptrQ(&a, &b);
    std::cout << sections << " " << a << " " << b << "\n";
    const Sequence sa(system, {write(2), read(instrument::kSpectrumAnalyser, option::kLevel), read(instrument::kOptionalAnalyser, option::kLevel), read(3, option::kPulseWidth)});
    system->seqConfig(sa.handle, 0, 2.5e6, 0);
    system->seqConfig(sa.handle, 100, 2.5e6, 0);
    sa.run();
    for (int i : {1,2,3}) { for (double v : sa.results(i)) std::cout << v << " "; std::cout << "\n"; }
    system->reset(system.statuses.data());
} catch (const CTestErrorInfo& e) { char t[256]; std::int32_t c; e.qryTestErrorDesc(c, t); FAIL() << std::hex << c << t; }

} // namespace
} // namespace test
