#include "tests/core/facade/fixture.h"

#include <gmock/gmock.h>

#include <cmath>
#include <cstdio>

namespace test {
namespace {

using namespace core;
using testing::ElementsAre;
using CoreUserSequence = WithoutInstruments;
using CoreUserSequenceOnBench = OnTheBench;
using Gate = std::tuple<int, double, double>;

Gate gateOf(const OpenCore& system, void (Core::*query)(std::uint32_t, std::int16_t*, double*, double*),
            std::uint32_t handle) {
    std::int16_t mode = -1;
    double delay = -1, aperture = -1;
    (*system.*query)(handle, &mode, &delay, &aperture);
    return {mode, delay, aperture};
}

TEST_F(CoreUserSequence, IsBuiltRunAndDeletedInItsOrderOnly) {
    system->driveState(1);
    EXPECT_INVALID(system.ask(&Core::createSequence, 0));
    EXPECT_INVALID(system.ask(&Core::createSequence, 81));
    const std::uint32_t sequence = system.ask(&Core::createSequence, 8), segment = system.ask(&Core::createSegment, 2);
    const std::uint32_t primitive = readAmplitude();
    const std::uint32_t primitiveId = system.ask(&Core::addPrimitive, segment, primitive);
    EXPECT_FAILS(system.ask(&Core::addSegment, sequence, segment), 0x80001220);
    EXPECT_EQ(system.ask(&Core::addPrimitive, segment, 0), 0U);
    const std::uint32_t segmentId = system.ask(&Core::addSegment, sequence, segment);
    EXPECT_FAILS(system->setupSequence(sequence), 0x80001222);
    system.ask(&Core::addSegment, sequence, 0);
    EXPECT_FAILS(system.ask(&Core::addSegment, sequence, 0), 0x80001223);
    EXPECT_FAILS(system->executeSequence(sequence, 1), 0x80001224);
    EXPECT_FAILS(system->checkLastSequenceStatus(), 0x80001224);
    system->setupSequence(sequence);
    system->executeSequence(sequence, 0);
    system->checkLastSequenceStatus();

    // No handle passes for one of another kind, and the first wrong one decides.
    double values[4];
    EXPECT_FAILS(system->prmResultQ(segment, sequence, sequence, values), 0x80001201);
    EXPECT_FAILS(system->prmResultQ(sequence, segment, sequence, values), 0x80001210);
    EXPECT_FAILS(system->prmResultQ(sequence, segmentId, primitive, values), 0x80001211);
    EXPECT_FAILS(system->prmResultQ(sequence, segmentId, primitiveId, values), 0x80001005); // nobody measured

    EXPECT_FAILS(system->deleteSegment(segment), 0x80001202);
    EXPECT_FAILS(system->deletePrimitive(primitive), 0x80001203);
    system->deleteSequence(sequence);
    system->deleteSegment(segment);
    system->deletePrimitive(primitive);
    EXPECT_FAILS(system->deleteSequence(sequence), 0x80001201);
}

TEST_F(CoreUserSequence, AHookCannotDeleteTheRunningSequence) {
    system->driveState(1);
    Sequence sequence(system, {readAmplitude()});
    system->setSeqWaitStopFunc(
        [](void* running) {
            const auto& sequence = *static_cast<Sequence*>(running);
            sequence.status = statusThrownBy([&] { sequence.system->deleteSequence(sequence.handle); });
        },
        &sequence);
    sequence.run();
    EXPECT_STATUS(sequence.status, 0x80001100);
}

TEST_F(CoreUserSequence, APrimitiveThatIsRefusedLeavesNothingBehind) {
    const std::int16_t pattern = system.ask(&Core::createOptDataPattern);
    system->optRepetitivePattern(pattern, 3);
    std::uint32_t handle = 7;
    EXPECT_INVALID(system->createPrimitiveRead(pattern, 0, instrument::kParametric, 3, &handle));
    EXPECT_EQ(handle, 0U);
    EXPECT_INVALID(system->createPrimitiveRead(pattern, 0, instrument::kParametric, option::kBer, &handle));
    EXPECT_INVALID(system->createPrimitiveWrite(pattern, 0, instrument::kParametric, &handle));
    EXPECT_INVALID(system->createPrimitiveWrite(pattern, 0, instrument::kReadChannel, &handle));
    EXPECT_INVALID(system->createPrimitiveWrite(31, 0, instrument::kDataGenerator, &handle));
    EXPECT_INVALID(system->createPrimitiveMove(instrument::kSpinstand, &handle));
    EXPECT_INVALID(system->createPrimitiveWriteRead(0, pattern, 2, 0.6, pattern, 3, option::kTaa, 0.5, &handle));
    EXPECT_INVALID(system->createPrimitiveWriteRead(0, pattern, 2, 0.3, pattern, 5, option::kSpectrum, 0.2, &handle));
    EXPECT_INVALID(system->createPrimitiveWriteRead(0, pattern, 2, 0.3, 31, 8, option::kBer, 0.2, &handle));

    system->createPrimitiveWriteRead(0, pattern, 2, 0.3, pattern, 3, option::kTaa, 0.2, &handle);
    EXPECT_INVALID(system->clearOptDataPattern(pattern));
    system->deletePrimitive(handle);
    system->clearOptDataPattern(pattern);
}

TEST_F(CoreUserSequence, ConfigurationItemsAreRoundedCheckedAndGivenBack) {
    const std::uint32_t sequence = system.ask(&Core::createSequence, 1);
    struct Case {
        std::int16_t item;
        double given, stored, refused;
    };
    for (const Case& c : {Case{0, 2e7, 2e7, 6e8},
                          {1, 1e4, 1e4, 2999},
                          {3, 1.995, 2, 1.98},
                          {3, 7, 7, 3e9},
                          {4, 0.4, 0, 2.6},
                          {5, 1e6, 1e6, -1},
                          {6, 3e8, 3e8, 6e8},
                          {7, 1, 1, 0.4},
                          {7, 1.5, 2, 2.5},
                          {10, 0.25, 0.25, NAN},
                          {24, 0.49, 0, 1.5},
                          {100, 1.8e9, 1.8e9, 1.9e9},
                          {105, 1e3, 1e3, -1},
                          {106, 1e9, 1e9, 2e9},
                          {107, 2, 2, 3},
                          {200, 1.995, 2, 3},
                          {1000, 2.5, 3, 0.4},
                          {1000, -1, -1, -2},
                          {1000, 1e6, 1e6, 1000001}}) {
        SCOPED_TRACE(c.item);
        EXPECT_FAILS(system->seqConfig(sequence, c.item, c.given, tkr7300_ERROR_INV_PARAMETER), 0);
        EXPECT_INVALID(system->seqConfig(sequence, c.item, c.refused, tkr7300_ERROR_INV_PARAMETER));
        EXPECT_EQ(system.ask(&Core::seqConfigQ, sequence, c.item), c.stored);
    }
    EXPECT_INVALID(system->seqConfig(sequence, 11, 0, 0));
    EXPECT_FAILS(system->seqConfig(sequence, config::kErrorThreshold, 0.5, 0), 0x8000111F);
    EXPECT_FAILS(system.ask(&Core::seqConfigQ, sequence, config::kErrorThreshold), 0x8000111F);

    const CTestErrorInfo error = errorOf([&] { system->seqConfig(sequence, 0, 7e8, tkr7300_ERROR_INV_SETUP); });
    EXPECT_STATUS(error.qryCode(), 0x8000111C);
    EXPECT_STREQ(error.qryDesc(), "SA center frequency");
    system->seqConfig(sequence, 0, 7e8, tkr7300_ERROR_UNDERFLOW);
    EXPECT_EQ(system.ask(&Core::seqConfigQ, sequence, 0), 7e8);
}

TEST_F(CoreUserSequence, OnlyTheAnalysersGateMustEndWithinItsSector) {
    const std::uint32_t sequence = system.ask(&Core::createSequence, 1), primitive = readAmplitude();
    EXPECT_EQ(gateOf(system, &Core::seqSaGateConfigQ, sequence), Gate(0, 9.91e37, 9.91e37));
    EXPECT_INVALID(system->seqSaGateConfig(sequence, 1, 0.5, 0.5));
    system->seqSaGateConfig(sequence, 1, 0.4, 0.5);
    EXPECT_EQ(gateOf(system, &Core::seqSaGateConfigQ, sequence), Gate(1, 0.4, 0.5));
    system->seqSaGateConfig(sequence, 4, 1e-3, -1);
    EXPECT_EQ(gateOf(system, &Core::seqSaGateConfigQ, sequence), Gate(4, 1e-3, 9.91e37));

    system->prmGateConfig(primitive, 1, 0.6, 0.6);
    for (const auto& [mode, delay, aperture] : {Gate(1, 1.0, 0.1), {2, 1e-3, 0}, {3, -1e-3, 1e-3}, {5, 0, 0}})
        EXPECT_INVALID(system->prmGateConfig(primitive, mode, delay, aperture)) << mode;
    EXPECT_EQ(gateOf(system, &Core::prmGateConfigQ, primitive), Gate(1, 0.6, 0.6));
    EXPECT_FAILS(system->prmWriteReadGateConfig(primitive, 1, 0, 0.1, 1, 0.5, 0.1), 0x80001203);
    EXPECT_FAILS(system->prmGateConfig(write(instrument::kReadChannel), 2, 0, 1e-3), 0x8000111F);
    EXPECT_INVALID(system->prmProperty(primitive, 0, 0));
}

TEST_F(CoreUserSequence, TheReadOfAWriteReadLiesInTheMiddleOfWhatTheWriteLeaves) {
    const std::uint32_t both = system.ask(&Core::createPrimitiveWriteRead, 1, 0, 2, 0.3, 0, 3, option::kTaa, 0.2);
    std::int16_t modes[2];
    double times[4];
    const auto query = [&] {
        system->prmWriteReadGateConfigQ(both, modes, times, times + 1, modes + 1, times + 2, times + 3);
    };
    EXPECT_INVALID(system->prmWriteReadGateConfig(both, 2, 1e-4, 1e-3, 0, 0, 0));
    EXPECT_FAILS(system->prmGateConfig(both, 2, 1e-4, 1e-3), 0x80001203);
    query();
    EXPECT_THAT(modes, ElementsAre(1, 1));
    EXPECT_THAT(times, ElementsAre(0, 0.3, testing::DoubleEq(0.55), 0.2));
    system->prmWriteReadGateConfig(both, 2, 1e-4, 1e-3, 3, 2e-3, 5e-4);
    query();
    EXPECT_THAT(modes, ElementsAre(2, 3));
    EXPECT_THAT(times, ElementsAre(1e-4, 1e-3, 2e-3, 5e-4));
}

TEST_F(CoreUserSequenceOnBench, TheReadChannelHasAGateForWritingOnly) {
    ASSERT_NO_FATAL_FAILURE(open({kHeadInterface, kReadChannel}));
    const std::uint32_t writing = write(instrument::kReadChannel);
    EXPECT_INVALID(system->prmGateConfig(writing, 1, 0.1, 0.1));
    system->prmGateConfig(writing, 2, 1e-4, 1e-3);
    EXPECT_EQ(gateOf(system, &Core::prmGateConfigQ, writing), Gate(2, 1e-4, 1e-3));
    EXPECT_FAILS(system->prmGateConfig(read(instrument::kReadChannel, option::kBer), 2, 1e-4, 1e-3), 0x80001203);
}

TEST_F(CoreUserSequenceOnBench, APrimitiveFollowsTheSettingsUntilItHasAValueOfItsOwn) {
    ASSERT_NO_FATAL_FAILURE(open({kHeadInterface}));
    const std::uint32_t writing = system.ask(&Core::createPrimitiveWrite, -1, 1, instrument::kDataGenerator);
    const std::uint32_t erasing = erase(), reading = readAmplitude();
    system->writeCurrent(0.03);
    system->eraseCurrent(0.04);
    system->senseCurrent(0.002);
    system->precompDelay(2, 1e-9);
    EXPECT_EQ(system.ask(&Core::prmParamQ, writing, parameter::kWriteCurrent, 1), 0.03);
    EXPECT_EQ(system.ask(&Core::prmParamQ, writing, parameter::kPrecompDelay2, 1), 1e-9);
    EXPECT_EQ(system.ask(&Core::prmParamQ, erasing, parameter::kEraseCurrent, 1), 0.04);
    EXPECT_EQ(system.ask(&Core::prmParamQ, reading, parameter::kSenseCurrent, 1), 0.002);
    EXPECT_EQ(system.ask(&Core::prmParamPoinQ, writing, 8), 8);
    EXPECT_EQ(system.ask(&Core::prmParamPoinQ, erasing, 8), 1);
    EXPECT_INVALID(system.ask(&Core::prmParamQ, writing, 11, 1));

    // An offset stays one when an absolute value is refused.
    const Sequence sequence(system, {writing}, 2, 2);
    const double currents[] = {0.02, 0.05};
    system->segListParam(sequence.segment, parameter::kWriteCurrent, 2, currents);
    system->prmParam(writing, parameter::kWriteCurrent, -0.01, 0);
    EXPECT_INVALID(system->prmParam(writing, parameter::kWriteCurrent, 5.0, 1));
    std::vector<double> points(system.ask(&Core::testParamPoinQ, sequence.handle, sequence.segmentId));
    system->testParamQ(sequence.handle, sequence.segmentId, parameter::kWriteCurrent, points.data());
    EXPECT_THAT(points, testing::Pointwise(testing::DoubleEq(), {0.01, 0.01, 0.04, 0.04}));
}

TEST_F(CoreUserSequence, RegisterElementsCrossAsListsOneAfterTheOther) {
    const std::uint32_t segment = system.ask(&Core::createSegment, 3);
    const std::int32_t addresses[] = {5, 9}, high[] = {7, 15}, low[] = {0, 8}, from[] = {0, 10}, to[] = {4, 30};
    const std::int32_t tooLarge[] = {0x10000};
    system->segSweepRegParam(segment, 2, addresses, high, low, from, to);
    for (const std::int16_t count : {0, 17})
        EXPECT_INVALID(system->segRegParam(segment, count, addresses, high, low, from));
    EXPECT_INVALID(system->segRegParam(segment, 1, addresses, high, low, tooLarge));

    ASSERT_EQ(system.ask(&Core::segRegParamPoinQ, segment), 6);
    std::int16_t count = 0;
    std::int32_t lists[4][6];
    system->segRegParamQ(segment, &count, lists[0], lists[1], lists[2], lists[3]);
    EXPECT_EQ(count, 2);
    EXPECT_THAT(lists[0], ElementsAre(5, 9, 5, 9, 5, 9));
    EXPECT_THAT(lists[3], ElementsAre(0, 10, 2, 20, 4, 30));

    // A length that the answer cannot hold would make the client's buffers too small.
    system->segParamPoin(segment, 20000);
    EXPECT_INVALID(system.ask(&Core::segRegParamPoinQ, segment));

    system->segParamPoin(segment, 2);
    system->segListRegParam(segment, 2, 1, addresses, high, low, to);
    system->segRegParamQ(segment, &count, lists[0], lists[1], lists[2], lists[3]);
    EXPECT_EQ(std::tuple(count, lists[0][1], lists[1][1], lists[2][1], lists[3][1]), std::tuple(1, 9, 15, 8, 30));
}

TEST_F(CoreUserSequence, PrintsItselfToAnOpenFileAndToNoOther) {
    const Sequence sequence(system, {readAmplitude()});
    std::FILE* file = std::tmpfile();
    system->printSequence(fileno(file), sequence.handle);
    system->printSequence(987654, sequence.handle);
    std::rewind(file);
    char text[4096] = "";
    EXPECT_GT(std::fread(text, 1, sizeof text - 1, file), 0U);
    EXPECT_EQ(std::fclose(file), 0);
    EXPECT_THAT(text, testing::AllOf(testing::StartsWith("Sequence: "), testing::HasSubstr("      Module: ")));
}

} // namespace
} // namespace test
