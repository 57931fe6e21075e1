#include "modules/common/sequences/seq_set.h"
#include "tests/support/expect_status.h"

#include <gtest/gtest.h>

#include <cmath>
#include <set>

using namespace modules;

namespace {

/// Keeps what a module would know, and refuses on demand.
class FakeModule : public CSegDsp, public CSeqDsp {
public:
    std::int32_t define(const SegmentMessage& segment) override {
        refuse();
        segments.insert(++last);
        sent = segment.words;
        return last;
    }
    void redefine(std::int32_t, const SegmentMessage& segment) override {
        refuse();
        sent = segment.words;
    }
    void remove(int, std::int32_t dspHandle) override { segments.erase(dspHandle); }
    void removeAll(int) override { segments.clear(); }

    std::int32_t define(std::size_t, std::span<const std::uint32_t> words) override {
        refuse();
        sent.assign(words.begin(), words.end());
        return ++last;
    }
    void remove(std::int32_t) override {}
    void removeAll() override {}

    bool refusing = false;
    std::int32_t last = 100;
    std::set<std::int32_t> segments;
    std::vector<std::uint32_t> sent;

private:
    void refuse() const {
        if (refusing) throw CSeqSegErr(platform::status(0xBFFC0D43));
    }
};

using Segments = CSegList<double>;

Segments::Rules rules(Segments::Refused refused = Segments::Refused::keepsNewValues) {
    return {.type = 4,
            .maxCount = 3,
            .capacity = 2,
            .allowed = within(1.0, 2.0),
            .encode = [](const auto& segment) { return std::vector<std::uint32_t>(segment.values.size(), 7); },
            .redefinition = refused};
}

} // namespace

TEST(ModuleSegmentList, ARefusedDefinitionUsesNoPlace) {
    FakeModule module;
    Segments list(rules(), module);
    for (const auto& values : std::vector<std::vector<double>>{{}, {1, 1, 1, 1}, {0.999}, {2.001}, {1, std::nan("")}})
        EXPECT_EQ(test::statusThrownBy([&] { list.defineSeg({.values = values}); }), 0xBFFC0D13u);
    module.refusing = true;
    for (int i = 0; i < 3; ++i)
        EXPECT_EQ(test::statusThrownBy([&] { list.defineSeg({.values = {1}}); }), 0xBFFC0D43u);
    module.refusing = false;

    std::uint32_t first = list.defineSeg({.values = {1, 2}});
    list.defineSeg({.values = {1}});
    EXPECT_EQ(test::statusThrownBy([&] { list.defineSeg({.values = {1}}); }), 0xBFFC0D11u);
    list.deleteSeg(first);
    EXPECT_EQ(test::statusThrownBy([&] { list.querySeg(first); }), 0xBFFC0D12u);
    EXPECT_NE(list.defineSeg({.values = {1}}), first);
    EXPECT_EQ(module.segments.size(), 2u);
}

TEST(ModuleSegmentList, ARefusedRedefinitionLeavesWhatTheDriverWants) {
    for (auto [refused, left] :
         {std::pair{Segments::Refused::keepsNewValues, 2.0}, std::pair{Segments::Refused::restoresOldValues, 1.0}}) {
        FakeModule module;
        Segments list(rules(refused), module);
        std::uint32_t handle = list.defineSeg({.values = {1}});
        module.refusing = true;
        EXPECT_EQ(test::statusThrownBy([&] { list.redefineSeg(handle, {.values = {2}}); }), 0xBFFC0D43u);
        EXPECT_EQ(list.querySeg(handle).values, std::vector{left});
    }
}

TEST(ModuleSegmentList, LinkedBaseSegmentsAreInUse) {
    FakeModule module;
    Segments base(rules(), module), list(rules(), module, &base);
    std::uint32_t one = base.defineSeg({.values = {1}}), other = base.defineSeg({.values = {1}});
    std::uint32_t handle = list.defineSeg({.values = {1, 1}, .links = {one, 0}});
    EXPECT_EQ(test::statusThrownBy([&] { list.defineSeg({.values = {1}, .links = {handle}}); }), 0xBFFC0D13u);
    EXPECT_EQ(test::statusThrownBy([&] { base.defineSeg({.values = {1}, .links = {one}}); }), 0xBFFC0D11u);
    EXPECT_EQ(test::statusThrownBy([&] { base.deleteSeg(one); }), 0xBFFC0D12u);
    list.redefineSeg(handle, {.values = {1}, .links = {other}});
    base.deleteSeg(one);
    list.deleteSegAll();
    base.deleteSeg(other);
}

TEST(ModuleSequenceSet, KeepsItsSegmentsAndLeavesNothingWhenItFails) {
    FakeModule module;
    Segments delays(rules(), module), apertures(rules(), module);
    CSeqSet sequences({.sequences = 1}, {&delays, &apertures}, module);
    std::uint32_t delay = delays.defineSeg({.values = {1}}), aperture = apertures.defineSeg({.values = {1}});

    EXPECT_EQ(test::statusThrownBy([&] { sequences.defineSeq({{1}, {{aperture}, {delay}}}); }), 0xBFFC0D12u);
    module.refusing = true;
    EXPECT_EQ(test::statusThrownBy([&] { sequences.defineSeq({{1}, {{delay}, {aperture}}}); }), 0xBFFC0D43u);
    module.refusing = false;
    std::uint32_t sequence = sequences.defineSeq({{3, 0}, {{delay, delay}, {aperture, aperture}}});
    EXPECT_EQ(module.sent, (std::vector<std::uint32_t>{3, 101, 102, 0, 101, 102}));
    EXPECT_EQ(test::statusThrownBy([&] { sequences.defineSeq({{1}, {{delay}, {aperture}}}); }), 0xBFFC0D11u);

    EXPECT_EQ(test::statusThrownBy([&] { delays.deleteSeg(delay); }), 0xBFFC0D12u);
    sequences.deleteSeq(sequence);
    delays.deleteSeg(delay);
    EXPECT_EQ(test::statusThrownBy([&] { sequences.deleteSeq(sequence); }), 0xBFFC0D12u);
}

TEST(ModuleSequenceSet, PointsAddUpToALimit) {
    FakeModule module;
    CSeqSet sequences({.sequences = 1}, {}, module);
    EXPECT_TRUE(sequences.pointsFit(std::vector{500, 500, 24}));
    EXPECT_FALSE(sequences.pointsFit(std::vector{500, 500, 25}));
    EXPECT_FALSE(sequences.pointsFit(std::vector{2, -1}));
    EXPECT_FALSE(sequences.pointsFit(std::vector{0x7FFFFFFF, 0x7FFFFFFF, 2}));
    EXPECT_TRUE(sequences.stepsFit(1024));
    EXPECT_FALSE(sequences.stepsFit(0));
    EXPECT_FALSE(sequences.stepsFit(1025));
}
