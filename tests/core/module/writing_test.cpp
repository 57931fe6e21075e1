// The modules that write, on the simulated rig with their real drivers: the head interface moves the head, what the
// data generator writes is on the disk, and a read channel of any revision counts the errors that its signal has.
#include "core/drivers/loader.h"
#include "core/module/data_generator.h"
#include "core/module/head_interface.h"
#include "core/module/read_channel.h"
#include "rig/signal/signal_model.h"
#include "rig/signal/trigger_lines.h"
#include "tests/support/environment.h"
#include "tests/support/expect_status.h"

#include <gtest/gtest.h>

#include <set>
#include <thread>
#include <vector>

using namespace core;
using rig::signalModel;
using test::statusThrownBy;

namespace {

constexpr char kRevision[] = "C.01.00.01";
constexpr char kOlderChannel[] = "VXI0::10::INSTR";
constexpr double kBlankDisk = 3e-6; // metres beside the track that the rig begins with

class CoreWriting : public testing::Test {
protected:
    CoreWriting() {
        signalModel().reset();
        signalModel().setHeadOffset(kBlankDisk);
    }
    ~CoreWriting() override {
        head.ssIfClose(records[0]);
        generator.datGenClose(records[0]);
        channel.bertClose(records[0]);
        freeAllLibrary(records);
        if (manager) viClose(manager);
    }

    RsrcType& load(const char* name) {
        std::int32_t status = 0;
        EXPECT_EQ(loadRsrc(1, &name, &status, records, &manager), 0) << name;
        return records[0];
    }

    void openChannel(const char* name) {
        channel.bertInit(load(name), 7, kRevision);
        channel.setBertSectCoun(32);
        channel.setBertSectDataLeng(500);
        channel.setBertPatPran(137, 1, &pattern);
    }

    /// One step of these operations.
    void program(std::vector<std::int16_t> operations) {
        const auto points = static_cast<std::int16_t>(operations.size());
        channel.delBertSeq(&sequence);
        channel.setBertSegOper(&segment, points, operations.data());
        channel.setBertSegDataSeg(&segment, 1, &pattern);
        if (segment.regs.driverId == 0)
            channel.setBertSegReadChanReg(&segment, 1, 0, nullptr, nullptr, nullptr, nullptr);
        channel.setBertSegExtWritGateDel(&segment, 0, nullptr);
        channel.setBertSegExtWritGateAper(&segment, 0, nullptr);
        channel.setBertSeq(&sequence, 1, &points, &segment.oper.driverId, &segment.dataSeg.driverId,
                           &segment.regs.driverId, &segment.extWritGateDel.driverId, &segment.extWritGateAper.driverId);
    }
    void run(std::vector<std::int16_t> operations) {
        program(operations);
        channel.bertInitImm(&sequence);
        channel.bertWai(&sequence);
    }

    std::vector<std::int32_t> errorBytes() {
        std::int16_t count = 0;
        std::vector<std::int32_t> statuses(1024), errors(1024), sectors(1024), notCounted(1024);
        EXPECT_EQ(channel.qryBertFetch(&count, statuses.data(), errors.data(), sectors.data(), notCounted.data()), 0);
        errors.resize(count);
        return errors;
    }
    std::vector<double> qualities() {
        std::int16_t count = 0;
        std::vector<double> quality(1024);
        std::vector<std::int32_t> sectors(1024), notCounted(1024);
        channel.qryBertFetchChanQual(&count, quality.data(), sectors.data(), notCounted.data());
        quality.resize(count);
        return quality;
    }

    static constexpr std::int16_t kWrite = 1, kRead = 2, kQuality = 3;
    test::Environment environment;
    RsrcTable records;
    ViSession manager = VI_NULL;
    CSsIfModule head;
    CDatGenModule generator;
    CBertModule channel;
    CBertSegId segment;
    CTestSeqId sequence;
    std::int16_t pattern = -1;
};

TEST_F(CoreWriting, TheHeadInterfaceKeepsItsTimingAndKnowsItsAmplifierAndHead) {
    head.ssIfInit(load("VXI0::1::INSTR"), 7, kRevision);
    EXPECT_EQ(head.qrySsIfRpm(), 2308);
    head.setSsIfOutTrigSectCoun(100);
    head.setSsIfRpm(6100);
    EXPECT_STATUS(statusThrownBy([&] { head.setSsIfMainTriggerDelay(0.01); }), 0x80001003);
    EXPECT_EQ(head.qrySsIfRpm(), 6100);
    EXPECT_EQ(head.qrySsIfMainTriggerDelay(), head.qrySsIfMainTriggerDelayMin());

    EXPECT_EQ(head.qrySsIfHeadampStatus(), 0);
    EXPECT_TRUE(head.qrySsIfSensCurrPolModeSupport(head.qrySsIfSensCurrPolMode()));
    EXPECT_TRUE(head.qrySsIfWritDataPolModeSupport(head.qrySsIfWritDataPolMode()));
    double ohms = 0;
    EXPECT_EQ(head.measSsIfReadHeadDcr(0.002, &ohms), 0);
    EXPECT_NEAR(ohms, rig::SignalModel::kReaderOhms, 1);
    EXPECT_EQ(head.measSsIfWriteHeadDcr(0.02, &ohms), 0);
    EXPECT_NEAR(ohms, rig::SignalModel::kWriterOhms, 1);

    head.ssIfReset(records[0]);
    EXPECT_EQ(head.qrySsIfRpm(), 2308);
}

TEST_F(CoreWriting, TheHeadInterfacesSequenceMovesTheHeadAndFollowsItsSegment) {
    head.ssIfInit(load("VXI0::1::INSTR"), 7, kRevision);
    head.setSsIfPiezCalData(0, nullptr, nullptr);
    head.setSsIfDataPiezCont(0, 0, 0);
    head.setSsIfHeadPosStat(1);
    head.ssIfHeadPosImm(0);
    const double centre = signalModel().headPositionMetres();

    CTrigSegId trigger;
    CHeadPosSegId position;
    CTestSeqId moves, none;
    const std::int16_t points = 2;
    const auto move = static_cast<std::int16_t>(head.qrySsIfTrigPat(true, ModuleTrigLineType{10}));
    const double offsets[] = {1e-6, 2e-6};
    head.setSsIfSegTrigInt(&trigger, 0, nullptr);
    head.setSsIfSegTrigPat(&trigger, 1, &move);
    head.setSsIfSegHeadPos(&position, points, offsets);
    head.setSsIfSeqTrig(&sequence, 1, &points, &trigger.trigInt.driverId, &trigger.trigPat.driverId);
    head.setSsIfSeqHeadPos(&moves, 1, &points, &position.headPos.driverId);
    auto offsetAfterRun = [&] {
        head.ssIfInitImm(&sequence, &none, &none, &moves, &none, &none);
        head.ssIfWai(&sequence);
        return centre - signalModel().headPositionMetres();
    };
    EXPECT_NEAR(offsetAfterRun(), 2e-6, 1e-8);

    head.setSsIfSegHeadPos(&position, 0, nullptr); // the sequence holds on to the segment
    EXPECT_NEAR(offsetAfterRun(), 0, 1e-8);
    EXPECT_STATUS(statusThrownBy([&] { head.delSsIfSegHeadPos(&position); }), 0x80040D12);
    head.delSsIfSeqHeadPos(&moves);
    head.delSsIfSegHeadPos(&position);
}

TEST_F(CoreWriting, TheDataGeneratorsSequenceWritesTheDiskAndLeavesNoSegmentBehind) {
    generator.datGenInit(load("VXI0::3::INSTR"), 7, kRevision);
    generator.setDatGenPatUser(12, "\xB7\x50", &pattern);
    std::int32_t count = 0;
    char bits[3] = "";
    generator.qryDatGenPatData(pattern, &count, bits);
    EXPECT_EQ(count, 12);
    EXPECT_STREQ(bits, "\xB7\x50");

    CDatGenSegId id;
    const double rate = 1e8;
    const std::int16_t points = 1;
    generator.setDatGenSegDatPat(&id, 1, &pattern);
    generator.setDatGenSegBitRate(&id, 1, &rate);
    generator.setDatGenSegGateDel(&id, 0, nullptr);
    generator.setDatGenSegDataDel(&id, 0, nullptr);
    generator.setDatGenSegGateAper(&id, 0, nullptr);
    generator.setDatGenSegDataAper(&id, 0, nullptr);
    generator.setDatGenSeq(&sequence, 1, &points, &id.bitRate.driverId, &id.datPat.driverId, &id.gateAper.driverId,
                           &id.dataAper.driverId, nullptr, nullptr, nullptr, nullptr, &id.gateDel.driverId,
                           &id.dataDel.driverId);

    std::set<std::uint32_t> handles;
    for (int change = 0; change < 300; ++change) {
        generator.setDatGenSegDatPat(&id, 0, nullptr);
        generator.setDatGenSegDatPat(&id, 1, &pattern);
        handles.insert(id.datPat.driverId);
    }
    EXPECT_EQ(handles.size(), 1u);

    const double blank = signalModel().readAmplitudeVolts();
    generator.datGenInitImm(&sequence);
    generator.datGenWai(&sequence);
    EXPECT_GT(signalModel().readAmplitudeVolts(), 20 * blank);

    EXPECT_STATUS(statusThrownBy([&] { generator.setDatGenPatRep(129, &pattern); }), 0x80001003);
    EXPECT_EQ(pattern, -1);
}

class CoreReadChannelOnRig : public CoreWriting, public testing::WithParamInterface<const char*> {};
INSTANTIATE_TEST_SUITE_P(Revisions, CoreReadChannelOnRig,
                         testing::Values("VXI0::9::INSTR", kOlderChannel, "VXI0::5::INSTR"));

TEST_P(CoreReadChannelOnRig, CountsMoreErrorsBesideTheTrackAndTellsWhichBytesWereWrong) {
    openChannel(GetParam());
    channel.setBertDataLogMode(1, 1);
    run({kRead, kWrite, kRead});
    ASSERT_EQ(errorBytes().size(), 2u);
    EXPECT_GT(errorBytes()[0], 15000);
    EXPECT_LT(errorBytes()[1], 5);

    signalModel().setHeadOffset(kBlankDisk + 0.75e-6);
    run({kRead});
    const std::int32_t errors = errorBytes().at(0);
    const double expected = 32 * 500 * 8 * signalModel().readBitErrorRate();
    EXPECT_GT(errors, 0.7 * expected);
    EXPECT_LT(errors, 2.5 * expected); // the older IC is not tuned yet

    ASSERT_EQ(channel.qryBertFetchRawDataSize(), errors);
    std::vector<std::int32_t> sectors(errors), positions(errors), read(errors), written(errors), data(500);
    channel.qryBertFetchRawData(sectors.data(), positions.data(), read.data(), written.data());
    EXPECT_NE(read[0], written[0]);
    channel.qryBertSectUserData(pattern, sectors[0], data.data());
    EXPECT_EQ(data.at(positions[0]), written[0]);
    channel.qryBertFetchSectReadData(sectors[0], data.data());
    EXPECT_EQ(data.at(positions[0]), read[0]);
}

TEST_P(CoreReadChannelOnRig, EachPointSetsItsOwnGroupOfRegisters) {
    openChannel(GetParam());
    const std::int32_t address[] = {2, 3, 2, 3}, upper[] = {3, 7, 3, 7}, lower[] = {0, 4, 0, 4}, value[] = {1, 2, 5, 6};
    channel.setBertSegReadChanReg(&segment, 2, 4, address, upper, lower, value);
    run({kRead, kRead});
    std::int32_t first = 0, second = 0;
    channel.qryBertReadChanReg(2, 3, 0, &first);
    channel.qryBertReadChanReg(3, 7, 4, &second);
    EXPECT_EQ(first, 5);
    EXPECT_EQ(second, 6);
}

TEST_P(CoreReadChannelOnRig, KeepsItsPatternsAndHasAsManyPlacesAsItSays) {
    openChannel(GetParam());
    EXPECT_EQ(channel.qryBertPatType(pattern), BertPatType::pseudoRandom);
    channel.setBertPatBloc(12, "\xB7\x50", &pattern);
    EXPECT_EQ(channel.qryBertPatType(pattern), BertPatType::block);
    std::int32_t count = 0;
    char bits[8] = "";
    channel.qryBertPatBloc(pattern, &count, bits);
    EXPECT_EQ(count, 12);
    EXPECT_STREQ(bits, "\xB7\x50");

    auto another = [&] {
        std::int16_t number = -1;
        channel.setBertPatPran(137, 1, &number);
    };
    for (int place = 1; place < channel.qryBertPatCoun(); ++place)
        another();
    EXPECT_STATUS(statusThrownBy(another), 0x80000002);
}

TEST_F(CoreWriting, TheOlderChannelsHistogramAddsUpToItsErrors) {
    openChannel(kOlderChannel);
    run({kWrite});
    signalModel().setHeadOffset(kBlankDisk + 1e-6);
    run({kRead});
    std::vector<std::int32_t> runs(channel.qryBertFetchErrLengHistSize());
    EXPECT_EQ(channel.qryBertFetchErrLengHist(runs.data()), 0);
    EXPECT_GT(runs[0], runs[1]);
    EXPECT_GT(runs[1], 0);
    int bytes = 0;
    for (int length = 1; length <= 10; ++length)
        bytes += length * runs[length - 1];
    EXPECT_NEAR(bytes, errorBytes().at(0), 10);
}

TEST_F(CoreWriting, OptimisationTunesTheOlderChannelAndOneThatIsGivenUpChangesNothing) {
    openChannel(kOlderChannel);
    run({kWrite, kQuality});
    const double untuned = qualities().at(0);
    const std::vector<std::int16_t> sweep(channel.qryBertChanOptSwpSize(), kQuality);

    std::uint32_t handle = channel.defBertChanOptHndl(BertOptCategType{0}, &segment);
    EXPECT_STATUS(statusThrownBy([&] { channel.execBertChanOpt(handle); }), 0x80001005);
    run(sweep);
    EXPECT_GT(qualities().front(), 2 * qualities().back());
    channel.delBertChanOptHndl(handle);
    run({kQuality});
    EXPECT_NEAR(qualities().at(0), untuned, 0.02 * untuned);

    for (int category = 0; category < 4; ++category) {
        handle = channel.defBertChanOptHndl(BertOptCategType{category}, &segment);
        int runs = 0;
        do
            run(sweep);
        while (channel.execBertChanOpt(handle) && ++runs < 10);
        channel.delBertChanOptHndl(handle);
    }
    run({kQuality});
    EXPECT_NEAR(qualities().at(0), untuned / 1.863, 0.02 * untuned);

    channel.saveBertReadChanReg(BertRegConfType{2});
    channel.resetBertReadChan();
    run({kQuality});
    EXPECT_NEAR(qualities().at(0), untuned, 0.02 * untuned);
    channel.recallBertReadChanReg(BertRegConfType{2});
    run({kQuality});
    EXPECT_LT(qualities().at(0), 0.6 * untuned);
}

TEST_F(CoreWriting, TheOlderChannelsQualityClipsUntilItsLevelIsAdjusted) {
    openChannel(kOlderChannel);
    run({kWrite});
    signalModel().setHeadOffset(kBlankDisk + 0.5e-6);
    run({kQuality});
    const double quality = qualities().at(0);
    channel.setBertInitChanQualLevel();
    run({kQuality});
    EXPECT_LT(qualities().at(0), 0.5 * quality);
    for (int runs = 0; runs < 10 && channel.adjustBertChanQualLevel(); ++runs)
        run({kQuality});
    EXPECT_EQ(channel.adjustBertChanQualLevel(), 0);
    EXPECT_NEAR(qualities().at(0), quality, 0.02 * quality);
}

TEST_F(CoreWriting, TheOlderChannelSpreadsItsSectorsOverTheTrackPeriod) {
    openChannel(kOlderChannel);
    channel.setBertTracGatePer(0.01);
    EXPECT_NEAR(channel.qryBertTracGatePer(), 0.01, 32 * 8e-8);
    EXPECT_EQ(channel.qryBertGapLeng(), 3271);
    EXPECT_STATUS(statusThrownBy([&] { channel.setBertTracGatePer(0.001); }), 0x8000111C);
}

TEST_F(CoreWriting, TheOlderChannelDoesOnePointForEachTriggerOnItsLine) {
    openChannel(kOlderChannel);
    rig::TriggerOutput lines("VXI0::1::INSTR");
    channel.setBertTrigPort(ModuleTrigLineType{3});
    program({kWrite, kRead, kRead});
    channel.bertInitImm(&sequence);
    lines.raise({rig::backplaneLine(3)});
    lines.raise({rig::backplaneLine(3)});
    lines.raise({rig::backplaneLine(2)});
    signalModel().setHeadOffset(2 * kBlankDisk);
    lines.raise({rig::backplaneLine(3)});
    EXPECT_LT(errorBytes().at(0), 5);
    EXPECT_GT(errorBytes().at(1), 15000);

    channel.bertInitImm(&sequence);
    std::jthread other([&] { channel.bertAbor(); });
    channel.bertWai(&sequence);
    EXPECT_STATUS(statusThrownBy([&] { errorBytes(); }), 0x80001005);
}

} // namespace
