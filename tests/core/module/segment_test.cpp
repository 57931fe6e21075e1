// How the module classes program hardware segments, seen in what the driver gets.
#include "core/module/segment.h"

#include "core/module/parametric.h"
#include "tests/core/module/fake_driver.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using namespace core;

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

constexpr std::uint32_t kInUse = 0xBFFC0D12;
constexpr ModuleDescription kAnyModule = {
    .file = "",
    .index = ModuleIndex::parametric,
    .driver = {basicFunctions<paramFunctionSlots>, {}},
};

class SegmentTest : public testing::Test {
protected:
    SegmentTest() {
        module.paramInit(record, 0, "");
        fake.takeCalls();
    }

    void set(CParamSegId& id, std::vector<double> apertures) {
        module.setParamSegAper(&id, static_cast<int>(apertures.size()), apertures.data());
    }

    FakeDriver fake{paramFunctionSlots};
    RsrcType record;
    CParamModule module;
    CParamSegId id, other;
};

TEST_F(SegmentTest, ProgramsOnlyWhatChanged) {
    set(id, {1e-5, 2e-5});
    std::uint32_t segment = id.aper.driverId;
    ASSERT_NE(segment, 0u);
    std::string handle = std::to_string(segment);
    EXPECT_THAT(fake.takeCalls(), ElementsAre("seqSegAper 2 [1e-05 2e-05]"));

    set(id, {1e-5, 2e-5}); // the definition has kept no values
    EXPECT_THAT(fake.takeCalls(), ElementsAre("seqSegAperRedef " + handle + " 2 [1e-05 2e-05]"));
    set(id, {1e-5, 2e-5});
    EXPECT_THAT(fake.takeCalls(), IsEmpty());

    fake.statuses["seqSegAperRedef"] = 0xBFFC0D13;
    EXPECT_THROW(set(id, {3e-5}), CTestErrorInfo);
    fake.statuses.clear();
    fake.takeCalls();
    set(id, {3e-5}); // once more, since the driver refused it
    EXPECT_THAT(fake.takeCalls(), ElementsAre("seqSegAperRedef " + handle + " 1 [3e-05]"));

    module.delParamSegAper(&id);
    EXPECT_EQ(id.aper.driverId, 0u);
    EXPECT_THAT(fake.takeCalls(), ElementsAre("seqSegAperDel " + handle));
}

TEST_F(SegmentTest, IdentifiersWithoutValuesShareOneDefaultSegment) {
    set(id, {});
    set(other, {});
    EXPECT_NE(id.aper.driverId, 0u);
    EXPECT_EQ(id.aper.driverId, other.aper.driverId);
    EXPECT_THAT(fake.takeCalls(), ElementsAre("seqSegAper 1 [5e-06]"));

    module.delParamSegAper(&other);
    EXPECT_EQ(other.aper.driverId, 0u);
    EXPECT_THAT(fake.takeCalls(), IsEmpty());

    module.paramReset(record); // the module has forgotten all segments
    fake.takeCalls();
    set(other, {});
    EXPECT_THAT(fake.takeCalls(), ElementsAre("seqSegAper 1 [5e-06]"));
}

TEST_F(SegmentTest, ValuesNeverGoToTheSharedSegment) {
    set(id, {});
    set(other, {});
    std::uint32_t shared = id.aper.driverId;
    fake.takeCalls();

    set(id, {1e-5});
    EXPECT_NE(id.aper.driverId, shared);
    EXPECT_EQ(other.aper.driverId, shared);
    EXPECT_THAT(fake.takeCalls(), ElementsAre("seqSegAper 1 [1e-05]"));
}

TEST_F(SegmentTest, TheOldSegmentGoesWhenTheSharedOneTakesItsPlace) {
    set(id, {1e-5});
    std::string own = std::to_string(id.aper.driverId);
    fake.takeCalls();

    set(id, {});
    EXPECT_THAT(fake.takeCalls(), ElementsAre("seqSegAper 1 [5e-06]", "seqSegAperDel " + own));
    set(other, {});
    EXPECT_EQ(id.aper.driverId, other.aper.driverId);
}

TEST_F(SegmentTest, OneThatASequenceUsesStaysWithItsIdentifierAndGetsTheDefault) {
    set(other, {});
    set(id, {1e-5});
    set(id, {1e-5});
    std::string own = std::to_string(id.aper.driverId);
    fake.takeCalls();

    fake.statuses["seqSegAperDel"] = kInUse;
    set(id, {});
    set(id, {1e-5}); // the values that it had before are a change now
    EXPECT_THAT(fake.takeCalls(), ElementsAre("seqSegAperDel " + own, "seqSegAperRedef " + own + " 1 [5e-06]",
                                              "seqSegAperRedef " + own + " 1 [1e-05]"));

    EXPECT_THROW(module.delParamSegAper(&id), CTestErrorInfo);
    EXPECT_EQ(std::to_string(id.aper.driverId), own);
}

TEST_F(SegmentTest, OneThatTheModuleFailedToDeleteIsDefinedAnew) {
    set(other, {});
    set(id, {1e-5});
    fake.statuses["seqSegAperDel"] = 0xBFFC0D20;
    EXPECT_THROW(set(id, {}), CTestErrorInfo);
    fake.takeCalls();
    set(id, {2e-5});
    EXPECT_THAT(fake.takeCalls(), ElementsAre("seqSegAper 1 [2e-05]"));
}

TEST_F(SegmentTest, AKindMayShareOneSegmentForEachMode) {
    ModuleDriver driver(kAnyModule);
    driver.init(record, 0, "");
    fake.takeCalls();
    std::uint32_t shared[2] = {};
    auto mode = [&](int number) {
        return Segment(driver, SEGMENT_FUNCTIONS(paramFunctionSlots, seqSegAper), id.aper, shared[number], shared);
    };
    const double aperture = 1e-5;
    mode(0).set(0, &aperture);
    mode(1).set(0, &aperture); // the first one stays for others
    EXPECT_EQ(id.aper.driverId, shared[1]);
    mode(0).set(1, &aperture); // goes to neither
    EXPECT_THAT(fake.takeCalls(), ElementsAre("seqSegAper 1 [5e-06]", "seqSegAper 1 [5e-06]", "seqSegAper 1 [1e-05]"));
    mode(0).set(0, &aperture);
    fake.takeCalls();
    mode(1).remove();
    EXPECT_EQ(id.aper.driverId, 0u);
    EXPECT_THAT(fake.takeCalls(), IsEmpty());
}

TEST_F(SegmentTest, RefusesMoreValuesThanAnyDriverCounts) {
    std::vector<double> many(65537, 1e-5);
    EXPECT_THROW(set(id, many), CTestErrorInfo);
    EXPECT_THAT(fake.takeCalls(), IsEmpty());
}

TEST_F(SegmentTest, ServesIdentifiersWithSeveralListsAndDriversThatWantMore) {
    ModuleDriver driver(kAnyModule);
    driver.init(record, 0, "");

    std::vector<std::string> calls;
    auto log = [&](const char* function, int output, int count, const double* delays, const double* widths) {
        std::ostringstream text;
        text << function << ' ' << output << ':';
        for (int i = 0; i < count; ++i)
            text << ' ' << delays[i] << '/' << widths[i];
        calls.push_back(text.str());
        return 0;
    };
    SegmentFunctions bnc2{
        [&](std::uint32_t, std::uint32_t* segment, std::int16_t count, const double* delays, const double* widths) {
            *segment = 77;
            return log("define", 2, count, delays, widths);
        },
        [&](std::uint32_t, std::uint32_t, std::int16_t count, const double* delays, const double* widths) {
            return log("redefine", 2, count, delays, widths);
        },
        [&](std::uint32_t, std::uint32_t) { return 0; },
    };
    CBncSegId gate;
    std::uint32_t shared = 0;
    Segment segment(driver, bnc2, gate.bnc, shared);
    const double delays[] = {0.001, 0.002}, widths[] = {1e-6, 1e-6}, wider[] = {1e-6, 2e-6};
    segment.set(2, delays, widths);
    segment.set(2, delays, widths);
    segment.set(2, delays, widths);
    segment.set(2, delays, wider);
    EXPECT_THAT(calls, ElementsAre("define 2: 0.001/1e-06 0.002/1e-06", "redefine 2: 0.001/1e-06 0.002/1e-06",
                                   "redefine 2: 0.001/1e-06 0.002/2e-06"));
    calls.clear();
    segment.set(0, delays, widths);
    EXPECT_THAT(calls, ElementsAre("define 2: 0/1e-07"));
}

} // namespace
