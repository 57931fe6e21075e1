// Segments and sequences: their messages, their limits, and what a failure leaves.
#include "tests/modules/traffic.h"
#include "tests/modules/vmxt7161/fixture.h"

#include <array>
#include <cmath>
#include <tuple>

namespace {

using namespace testing;
using test::real;
using K7161Sequences = K7161;

TEST_F(K7161Sequences, EachKindOfSegmentHasItsTypeAndItsForm) {
    const std::int16_t patterns[] = {-0x8000};
    const std::int32_t intervals[] = {-1000000};
    const double first[] = {0, 1e-4}, second[] = {0.026};
    Handle segment = 0, bases[2] = {};
    EXPECT_STATUS(vmxt7161_seqBaseSegHeadPosFine(session, &bases[1], -1e-4), 0);
    EXPECT_STATUS(vmxt7161_seqSegTrigPat(session, &segment, 1, patterns), 0);
    EXPECT_STATUS(vmxt7161_seqSegTrigInt(session, &segment, 1, intervals), 0);
    EXPECT_STATUS(vmxt7161_seqSegTrigBNC1(session, &segment, 1, first, second), 0);
    EXPECT_STATUS(vmxt7161_seqSegTrigBNC2(session, &segment, 1, second, second), 0);
    EXPECT_STATUS(vmxt7161_seqSegWritCurr(session, &segment, 1, second), 0);
    EXPECT_STATUS(vmxt7161_seqSegSensStim(session, &segment, 2, 1, second), 0);
    EXPECT_STATUS(vmxt7161_seqSegHeadPosFine(session, &segment, 1, &first[1], &bases[1]), 0);
    EXPECT_STATUS(vmxt7161_seqSegHeadPosFineRedef(session, segment, 1, first, nullptr), 0);
    EXPECT_STATUS(vmxt7161_seqSegHeadPosFineDel(session, segment), 0);
    EXPECT_STATUS(vmxt7161_seqBaseSegHeadPosFineDel(session, bases[1]), 0);
    const std::string value = real(0.026f);
    EXPECT_EQ(sent(), (Texts{"dsp 310 11 0 -1 0 " + real(-1e-4f), "dsp 320 1 0 -1 1 0 -1 -32768",
                             "dsp 320 2 0 -1 1 0 -1 -1000000", "dsp 320 3 0 -1 1 0 -1 0 " + value,
                             "dsp 320 4 0 -1 1 0 -1 " + value + " " + value, "dsp 320 9 0 -1 1 0 -1 " + value,
                             "dsp 320 10 0 -1 1 2 -1 " + value, "dsp 320 11 0 -1 1 0 0 " + real(1e-4f),
                             "dsp 320 11 1 6 1 0 -1 0", "dsp 320 11 2 6 0 0", "dsp 310 11 2 0 0 0"}));
}

TEST_F(K7161Sequences, ASenselessHandleOfTheModuleDefinesNothing) {
    const double values[] = {0};
    const std::int16_t points = 1;
    Handle segment = 0, sequence = 0;
    for (const char* command : {"dsp 310", "dsp 320", "dsp 330"})
        module->fail(rig::Fault::garbage, command);
    EXPECT_STATUS(vmxt7161_seqBaseSegHeadPosFine(session, &segment, 0), kNoAnswer);
    EXPECT_STATUS(vmxt7161_seqSegWritCurr(session, &segment, 1, values), kNoAnswer);
    ASSERT_STATUS(vmxt7161_seqSegWritCurr(session, &segment, 1, values), 0);
    EXPECT_STATUS(vmxt7161_seqWritCurr(session, &sequence, 1, &points, &segment), kNoAnswer);
    EXPECT_STATUS(vmxt7161_seqSegWritCurrDel(session, segment), 0);
}

TEST_F(K7161Sequences, ValuesAndCountsOutsideTheLimitsAreRefusedByName) {
    Handle segment = 0;
    auto refused = [&](std::int32_t status, const char* text) {
        EXPECT_STATUS(status, kOutOfRange) << text;
        EXPECT_THAT(errors(), ElementsAre(text));
    };
    const std::vector<double> zeros(1025);
    const std::int32_t intervals[] = {129, -1000001};
    const double values[] = {0.5000001, 1.1e-4, NAN, 0.11, 5.1};
    const Handle noBase = 12345;
    refused(vmxt7161_seqSegTrigInt(session, &segment, 1, &intervals[0]), "seqSegTrigInt()");
    refused(vmxt7161_seqSegTrigInt(session, &segment, 1, &intervals[1]), "seqSegTrigInt()");
    refused(vmxt7161_seqSegTrigBNC1(session, &segment, 1, zeros.data(), zeros.data()), "seqSegTrigBNC1()");
    refused(vmxt7161_seqSegWritCurr(session, &segment, 1, &values[0]), "seqSegWritCurr()");
    refused(vmxt7161_seqSegWritCurr(session, &segment, 1, &values[2]), "seqSegWritCurr()");
    refused(vmxt7161_seqSegWritCurr(session, &segment, 0, zeros.data()), "seqSegWritCurr()");
    refused(vmxt7161_seqSegHeadPosFine(session, &segment, 1025, zeros.data(), nullptr), "seqSegHeadPosFine()");
    refused(vmxt7161_seqSegHeadPosFine(session, &segment, 1, &values[1], nullptr), "seqSegHeadPosFine()");
    refused(vmxt7161_seqSegHeadPosFine(session, &segment, 1, zeros.data(), &noBase), "seqSegHeadPosFine()");
    refused(vmxt7161_seqBaseSegHeadPosFine(session, &segment, -1.1e-4), "seqBaseSegHeadPosFine()");
    refused(vmxt7161_seqSegSensCurr(session, &segment, 1, &values[3]), "seqSegSensCurr()");
    refused(vmxt7161_seqSegSensStim(session, &segment, 1, 1, &values[4]), "seqSegSensCurr()");
    refused(vmxt7161_seqSegSensStim(session, &segment, 3, 1, zeros.data()), "seqSegSensCurr()");
    EXPECT_THAT(sent(), IsEmpty());
    EXPECT_EQ(segment, 0u);
    EXPECT_STATUS(vmxt7161_seqSegSensStim(session, &segment, 1, 1, &values[3]), 0);
    EXPECT_STATUS(vmxt7161_seqSegHeadPosFine(session, &segment, 1024, zeros.data(), nullptr), 0);
}

TEST_F(K7161Sequences, QueriesGiveWhatWasDefinedWithoutTheModule) {
    const double delays[] = {0, 1e-5}, widths[] = {1e-6, 2e-6};
    Handle pulses = 0, positions = 0, bases[2] = {}, foundBases[2] = {7, 7};
    vmxt7161_seqSegTrigBNC2(session, &pulses, 2, delays, widths);
    vmxt7161_seqBaseSegHeadPosFine(session, &bases[1], 3e-6);
    vmxt7161_seqSegHeadPosFine(session, &positions, 2, widths, bases);
    sent();

    std::int16_t count = 0;
    double first[2] = {}, second[2] = {};
    ASSERT_STATUS(vmxt7161_seqSegTrigBNC2_Q(session, pulses, &count, first, second), 0);
    EXPECT_THAT(first, ElementsAreArray(delays));
    EXPECT_THAT(second, ElementsAreArray(widths));
    ASSERT_STATUS(vmxt7161_seqSegHeadPosFine_Q(session, positions, &count, first, foundBases), 0);
    EXPECT_THAT(foundBases, ElementsAreArray(bases));
    ASSERT_STATUS(vmxt7161_seqBaseSegHeadPosFine_Q(session, bases[1], first), 0);
    EXPECT_EQ(first[0], 3e-6);
    EXPECT_STATUS(vmxt7161_seqSegTrigBNC1_Q(session, pulses, &count, first, second), kUnknownHandle);
    EXPECT_STATUS(vmxt7161_seqBaseSegHeadPosFineDel(session, bases[1]), kUnknownHandle) << "it is in use";
    EXPECT_THAT(errors(), ElementsAre("seqSegTrigBNC1_Q()", "seqBaseSegHeadPosFineDel()"));
    EXPECT_THAT(sent(), IsEmpty());
}

TEST_F(K7161Sequences, ANewModeAloneReachesTheModuleAndARefusedOneLeavesTheOld) {
    const double value = 0.001, other = 0.002;
    Handle segment = 0;
    vmxt7161_seqSegSensCurr(session, &segment, 1, &value);
    sent();
    ASSERT_STATUS(vmxt7161_seqSegSensStimRedef(session, segment, 1, 1, &value), 0);
    EXPECT_THAT(sent(), ElementsAre("dsp 320 10 1 0 1 1 -1 " + real(0.001f)));

    refuse("dsp 320");
    EXPECT_STATUS(vmxt7161_seqSegSensStimRedef(session, segment, 2, 1, &other), kHardwareError);
    std::int16_t mode = 0, count = 0;
    double found = 0;
    ASSERT_STATUS(vmxt7161_seqSegSensStim_Q(session, segment, &mode, &count, &found), 0);
    EXPECT_EQ(std::tuple(mode, count, found), std::tuple(1, 1, value));
    EXPECT_STATUS(vmxt7161_seqSegSensCurr_Q(session, segment, &count, &found), kOutOfRange);
}

TEST_F(K7161Sequences, ASequenceHoldsItsSegmentsUntilItIsDeletedOrReset) {
    const std::int32_t interval = 1;
    const std::int16_t pattern = 0, counts[] = {3, 0};
    Handle intervals[2] = {}, patterns[2] = {}, sequence = 0;
    vmxt7161_seqSegTrigInt(session, &intervals[0], 1, &interval);
    vmxt7161_seqSegTrigPat(session, &patterns[0], 1, &pattern);
    intervals[1] = intervals[0];
    patterns[1] = patterns[0];
    sent();
    EXPECT_STATUS(vmxt7161_seqTrig(session, &sequence, 0, counts, intervals, patterns), kOutOfRange);
    EXPECT_STATUS(vmxt7161_seqTrig(session, &sequence, 1, counts, patterns, intervals), kUnknownHandle);
    ASSERT_STATUS(vmxt7161_seqTrig(session, &sequence, 2, counts, intervals, patterns), 0);
    EXPECT_THAT(sent(), ElementsAre("dsp 330 1 0 -1 2 3 0 1 0"));

    std::int16_t steps = 0, foundCounts[2] = {};
    Handle foundIntervals[2] = {}, foundPatterns[2] = {};
    ASSERT_STATUS(vmxt7161_seqTrig_Q(session, sequence, &steps, foundCounts, foundIntervals, foundPatterns), 0);
    EXPECT_THAT(foundCounts, ElementsAreArray(counts));
    EXPECT_THAT(foundPatterns, ElementsAreArray(patterns));
    EXPECT_STATUS(vmxt7161_seqSegTrigPatDel(session, patterns[0]), kUnknownHandle);
    EXPECT_STATUS(vmxt7161_initImmSeq(session, 0, sequence, 0, 0, 0, 0), kUnknownHandle);
    EXPECT_STATUS(vmxt7161_seqTrigDel(session, sequence), 0);
    EXPECT_STATUS(vmxt7161_seqSegTrigPatDel(session, patterns[0]), 0);
    EXPECT_THAT(sent(), ElementsAre("dsp 330 1 2 0 0", "dsp 320 1 2 1 0 0"));

    ASSERT_STATUS(vmxt7161_reset(session), 0);
    EXPECT_STATUS(vmxt7161_seqSegTrigIntDel(session, intervals[0]), kUnknownHandle);
}

TEST_F(K7161Sequences, AllSixKindsStartTogetherAlsoWithoutAnyPoint) {
    const std::int16_t none = 0;
    const std::int32_t interval = 1;
    const double value = 1e-6;
    Handle segments[7] = {}, sequences[6] = {};
    vmxt7161_seqSegTrigInt(session, &segments[0], 1, &interval);
    vmxt7161_seqSegTrigPat(session, &segments[1], 1, &none);
    vmxt7161_seqSegTrigBNC1(session, &segments[2], 1, &value, &value);
    vmxt7161_seqSegTrigBNC2(session, &segments[3], 1, &value, &value);
    vmxt7161_seqSegHeadPosFine(session, &segments[4], 1, &value, nullptr);
    vmxt7161_seqSegWritCurr(session, &segments[5], 1, &value);
    vmxt7161_seqSegSensCurr(session, &segments[6], 1, &value);
    sent();
    vmxt7161_seqTrig(session, &sequences[0], 1, &none, &segments[0], &segments[1]);
    vmxt7161_seqTrigBNC1(session, &sequences[1], 1, &none, &segments[2]);
    vmxt7161_seqTrigBNC2(session, &sequences[2], 1, &none, &segments[3]);
    vmxt7161_seqHeadPos(session, &sequences[3], 1, &none, &segments[4]);
    vmxt7161_seqWritCurr(session, &sequences[4], 1, &none, &segments[5]);
    vmxt7161_seqSensCurr(session, &sequences[5], 1, &none, &segments[6]);
    EXPECT_STATUS(std::apply(vmxt7161_initImmSeq, std::tuple_cat(std::tuple(session), std::to_array(sequences))), 0);
    EXPECT_STATUS(vmxt7161_wai(session), 0);
    EXPECT_THAT(sent(), ElementsAre("dsp 330 1 0 -1 1 0 0 1", "dsp 330 5 0 -1 1 0 2", "dsp 330 6 0 -1 1 0 3",
                                    "dsp 330 4 0 -1 1 0 4", "dsp 330 2 0 -1 1 0 5", "dsp 330 3 0 -1 1 0 6",
                                    "dsp 2000 0 0 1 2 3 4 5"));

    const decltype(&vmxt7161_seqTrigDel) deletions[] = {vmxt7161_seqTrigDel,     vmxt7161_seqTrigBNC1Del,
                                                        vmxt7161_seqTrigBNC2Del, vmxt7161_seqHeadPosDel,
                                                        vmxt7161_seqWritCurrDel, vmxt7161_seqSensStimDel};
    for (int kind = 0; kind < 6; ++kind)
        EXPECT_STATUS(deletions[kind](session, sequences[kind]), 0) << "the others' deletions have left it";
    EXPECT_THAT(sent(), ElementsAre("dsp 330 1 2 0 0", "dsp 330 5 2 1 0", "dsp 330 6 2 2 0", "dsp 330 4 2 3 0",
                                    "dsp 330 2 2 4 0", "dsp 330 3 2 5 0"));
}

TEST_F(K7161Sequences, ThereIsRoomFor256OfEachKindAndARefusedOneTakesNone) {
    const std::int16_t one = 1;
    const double value = 0;
    Handle segment = 0, sequence = 0;
    refuse("dsp 320", -10);
    EXPECT_STATUS(vmxt7161_seqSegWritCurr(session, &segment, 1, &value), 0xBFFC0D11);
    for (int i = 0; i < 256; ++i) {
        ASSERT_STATUS(vmxt7161_seqSegWritCurr(session, &segment, 1, &value), 0);
        ASSERT_STATUS(vmxt7161_seqWritCurr(session, &sequence, 1, &one, &segment), 0);
    }
    EXPECT_STATUS(vmxt7161_seqWritCurr(session, &sequence, 1, &one, &segment), 0xBFFC0D11);
    EXPECT_STATUS(vmxt7161_seqSegWritCurr(session, &segment, 1, &value), 0xBFFC0D11);
    EXPECT_STATUS(vmxt7161_seqSegSensCurr(session, &segment, 1, &value), 0);
}

} // namespace
