// What a program finds that goes on after a failure of the read channel or the data generator, without making the
// failed call again.
#include "tests/capi/channel/bench.h"
#include "tests/support/instrument_log.h"

namespace test {
namespace {

using rig::Fault;

class CapiAfterAFailure : public ChannelBench {
protected:
    void SetUp() override {
        ChannelBench::SetUp();
        prepareChannel();
        ASSERT_STATUS(tkr7300_BER_berMeasByteCount(session, 1e6), 0);
        ASSERT_STATUS(tkr7300_executionMode(session, 0), 0);
    }

    static rig::Instrument& channel() { return *rig::instrument(kReadChannel); }

    /// The status of a job that was started; one that never ends fails the test.
    std::int32_t awaited(std::int32_t status) const {
        if (status != 0) return status;
        EXPECT_STATUS(tkr7300_wai(session, 2000), 0);
        return read(tkr7300_lastMeasureState_Q);
    }
    /// Of a track that is written anew, 0.75 um beside it.
    void expectRightRate() const {
        ASSERT_STATUS(tkr7300_readTrackOffset(session, 0.75e-6), 0);
        ASSERT_STATUS(awaited(tkr7300_BER_measureBer(session, 0, 1)), 0) << nextError().text;
        EXPECT_THAT(std::get<0>(read(tkr7300_BER_ber_Q)), near(1e-3, 0.1));
    }
};

TEST_F(CapiAfterAFailure, AModuleListensOnTheLineThatTheSessionNames) {
    constexpr std::int16_t kGenerator = 2, kChannel = 8;
    for (const bool isPutBackRefused : {false, true}) {
        for (const auto& [resource, module, command] :
             {std::tuple(kDataGenerator, kGenerator, "dsp 1060"), {kReadChannel, kChannel, "dsp 162"}}) {
            rig::instrument(resource)->fail(Fault::lost, command);
            if (isPutBackRefused) rig::instrument(resource)->fail(Fault::refuse, command);
            EXPECT_LT(tkr7300_triggerPort(session, module, 4), 0);
        }
        EXPECT_STATUS(awaited(tkr7300_measureTaa(session, 0, 1)), 0);
        expectRightRate();
    }
}

TEST_F(CapiAfterAFailure, TheReadChannelHoldsTheTimesThatTheSessionNames) {
    struct Row {
        std::int32_t (*set)(std::uint32_t session, double seconds);
        Fault fault;
        const char *failing, *watched;
    };
    const auto writeGate = [](std::uint32_t session, double time) {
        return tkr7300_BER_writeGate(session, time, time);
    };
    const auto readGate = [](std::uint32_t session, double time) { return tkr7300_BER_readGate(session, time, time); };
    const Row rows[] = {
        {writeGate, Fault::refuse, "dsp 346", "dsp 344"},
        {readGate, Fault::refuse, "dsp 350", "dsp 348"},
        {readGate, Fault::lost, "dsp 350", "dsp 350"},
        {tkr7300_BER_sectorGatePeriod, Fault::lost, "dsp 342", "dsp 342"},
        {tkr7300_BER_syncWindow, Fault::lost, "dsp 360", "dsp 360"},
        {tkr7300_BER_sectorTriggerEnableDelay, Fault::lost, "dsp 334", "dsp 334"},
    };
    for (const Row& row : rows) {
        channel().startLog();
        ASSERT_STATUS(row.set(session, 2e-5), 0);
        channel().fail(row.fault, row.failing);
        EXPECT_LT(row.set(session, 3e-5), 0);
        const auto sent = channel().log(row.watched);
        EXPECT_EQ(sent.back(), sent.front());
    }
}

TEST_F(CapiAfterAFailure, ARepetitionCountWhoseAnswerWasLostDoesNotStay) {
    expectRightRate();
    const std::int32_t sectorsRead = std::get<2>(read(tkr7300_BER_ber_Q));
    channel().fail(Fault::lost, "dsp 420");
    ASSERT_STATUS(tkr7300_BER_berMeasByteCount(session, 1), 0);
    EXPECT_LT(awaited(tkr7300_BER_measureBer(session, 0, 1)), 0);
    ASSERT_STATUS(tkr7300_BER_berMeasByteCount(session, 1e6), 0);
    expectRightRate();
    EXPECT_EQ(std::get<2>(read(tkr7300_BER_ber_Q)), sectorsRead);
}

TEST_F(CapiAfterAFailure, AnErrorThresholdWhoseAnswerWasLostDoesNotStay) {
    ASSERT_STATUS(tkr7300_BER_errorThreshold(session, 1e-5), 0);
    channel().fail(Fault::lost, "dsp 372");
    EXPECT_LT(awaited(tkr7300_BER_measureTrackProfile(session, 0, 11, 3, 1e-6, 1)), 0);
    expectRightRate();
}

TEST_F(CapiAfterAFailure, APatternWhoseAnswerWasLostTakesNoPlace) {
    channel().fail(Fault::lost, "dsp 170 2");
    EXPECT_LT(tkr7300_BER_userPattern(session, kOwnData, 0, 8, "C5"), 0);
    expectRightRate();
    channel().fail(Fault::garbage, "dsp 170 1");
    EXPECT_STATUS(tkr7300_BER_prbsPattern(session, kOwnData, 0x1021, 1), 0x80001005);
    EXPECT_STATUS(tkr7300_BER_prbsPattern(session, kOwnData, 0x1021, 1), 0);
    expectRightRate();
}

TEST_F(CapiAfterAFailure, ASenselessNumberOfTheDataGeneratorSpoilsNoLaterMeasurement) {
    for (const auto& [command, period] : {std::pair("dsp 511 6 1 100", 20), {"dsp 601", 30}}) {
        SCOPED_TRACE(command);
        rig::instrument(kDataGenerator)->fail(Fault::garbage, command);
        const auto measure = [&, period = period] {
            const std::int32_t status = tkr7300_isolatedPulsePattern(session, period);
            return status != 0 ? status : awaited(tkr7300_measureTaa(session, 0, 1));
        };
        EXPECT_LT(measure(), 0);
        ASSERT_STATUS(measure(), 0) << nextError().text;
        EXPECT_THAT(std::get<0>(read(tkr7300_taa_Q)), near(kTrackVolts));
    }
}

TEST_F(CapiAfterAFailure, AStartThatFailsIsNoMeasurement) {
    for (const Fault fault : {Fault::refuse, Fault::timeOut}) {
        expectRightRate();
        channel().fail(fault, "dsp 111");
        EXPECT_LT(awaited(tkr7300_BER_measureBer(session, 2, 1)), 0);
        channel().fail(fault, "dsp 111");
        EXPECT_LT(awaited(tkr7300_BER_write(session, 0)), 0);
    }
    expectRightRate();
}

TEST_F(CapiAfterAFailure, ASenselessFormatGivesNoRate) {
    for (const char* query : {"dsp 621", "dsp 313", "dsp 301"}) {
        SCOPED_TRACE(query);
        channel().fail(Fault::garbage, query);
        std::int32_t status = awaited(tkr7300_BER_measureBer(session, 0, 1)), count = 0;
        double rate = 0;
        if (status == 0) status = tkr7300_BER_ber_Q(session, &rate, &count, &count, &count);
        EXPECT_STATUS(status, 0x80001005) << rate;
        expectRightRate();
    }
}

} // namespace
} // namespace test
