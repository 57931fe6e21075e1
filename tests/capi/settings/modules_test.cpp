// The settings of read channel, triggers, gains and outputs: distinct values go in and come back, refused ones change
// nothing, and the instruments' drivers hold what was set.
#include "rig/instrument.h"
#include "tests/capi/settings/access.h"
#include "tests/capi/settings/both_channels.h"
#include "tkr7162.h"
#include "tkr7167.h"
#include "vmxt7161.h"
#include "vmxt7167.h"

#include <bit>

namespace test {
namespace {

using testing::ElementsAre;
using testing::FieldsAre;
using testing::Pointwise;

/// What a query of a driver is to answer.
struct Held {
    int channels;
    std::function<Values(std::uint32_t session)> get;
    Values expected;
};

Held heldBy(int channels, std::int16_t module, auto query, Values expected, auto... keys) {
    return {channels, [=](std::uint32_t session) { return answersOf(query, driverOf(session, module), 1, keys...); },
            expected};
}
Held older(auto query, Values expected, auto... keys) {
    return heldBy(kOlder, tkr7300_MODULE_READ_CHANNEL, query, expected, keys...);
}
Held newer(auto query, Values expected, auto... keys) {
    return heldBy(kNewer, tkr7300_MODULE_READ_CHANNEL, query, expected, keys...);
}
Held head(auto query, Values expected) { return heldBy(kBoth, tkr7300_MODULE_HEAD_INTERFACE, query, expected); }
Held filter(auto query, Values expected) { return heldBy(kBoth, tkr7300_MODULE_FILTER_MATRIX, query, expected); }

/// A setting whose values, `size` of them, are in an array behind the keys.
template <typename Element>
Access listed(const char* name, auto set, auto get, std::size_t size, auto... keys) {
    return {name,
            [=](std::uint32_t session, const Values& values) {
                return set(session, keys..., std::vector<Element>(values.begin(), values.end()).data());
            },
            [=](std::uint32_t session) { return answersOf(get, session, size, keys...); }};
}
#define LISTED(name, Element, ...) listed<Element>(#name, tkr7300_##name, tkr7300_##name##_Q, __VA_ARGS__)
#define FIELD(address, msb, lsb)                                                                                       \
    accessTo<std::int32_t>("register " #address, tkr7300_BER_channelIcRegister, tkr7300_BER_channelIcRegister_Q,       \
                           address, msb, lsb)

constexpr std::int32_t kTwoRegisters[] = {0x31, 0x30};

struct Row {
    Access access;
    int channels; // the other one says that it can't
    Values taken;
    Values refused = {}; // differs from `taken` in every value
    std::vector<Held> held = {};
};

// clang-format off
const Row kRows[] = {
    // The format and its data
    {PLAIN(BER_userDataBitRate), kOlder, {1.5e8}, {4.9e7}, {older(tkr7167_userDataRate_Q, {1.5e8})}},
    {PLAIN(BER_trackFormat), kOlder, {2000, 6, 0, 50}, {3000, 1025, 1, 60},
     {older(tkr7167_tracPrePattLeng_Q, {2000}), older(tkr7167_gapLeng_Q, {50})}},
    {PLAIN(BER_sectorCount), kBoth, {6}, {1025}, {older(tkr7167_sectCoun_Q, {6}), newer(vmxt7167_sectCoun_Q, {6})}},
    {PLAIN(BER_sectorFormat), kBoth, {120, 700}, {130, 11},
     {older(tkr7167_sectPrePattLeng_Q, {120}), older(tkr7167_sectDataLeng_Q, {700}),
      newer(vmxt7167_sectPrePattLeng_Q, {120}), newer(vmxt7167_sectDataLeng_Q, {700})}},
    {KEYED(BER_sectorState, std::uint16_t, 5), kNewer, {0}, {},
     {newer(vmxt7167_sectStat_Q, {0}, 5), newer(vmxt7167_sectStat_Q, {1}, 4)}},
    {PLAIN(BER_selectPattern), kBoth, {33}, {37}},
    {PLAIN(BER_userSyncPatternState), kNewer, {1}, {}, {newer(vmxt7167_userSyncStat_Q, {1})}},
    {PLAIN(BER_berDataLoggingMode), kBoth, {1, 2}, {0, 3},
     {older(tkr7167_dataLogMode_Q, {1, 0}), newer(vmxt7167_rawDataAccStat_Q, {0})}},
    {PLAIN(BER_burstThreshold), kNewer, {7, 300}, {8, 4096}, {newer(vmxt7167_burstThr_Q, {7, 300})}},

    // Gates and connectors
    {PLAIN(BER_triggerDelayTime), kOlder, {3e-4}, {0.026}, {older(tkr7167_trigDel_Q, {3e-4})}},
    {PLAIN(BER_sectorGatePeriod), kNewer, {9e-4}, {0.0261}, {newer(vmxt7167_gatePer_Q, {9e-4})}},
    {PLAIN(BER_writeGate), kNewer, {2e-6, 5e-4}, {3e-6, 0.026},
     {newer(vmxt7167_writGateDel_Q, {2e-6}), newer(vmxt7167_writGateAper_Q, {5e-4})}},
    {PLAIN(BER_readGate), kNewer, {4e-6, 6e-4}, {1e-7, 7e-4},
     {newer(vmxt7167_readGateDel_Q, {4e-6}), newer(vmxt7167_readGateAper_Q, {6e-4})}},
    {PLAIN(BER_syncWindow), kNewer, {8e-6}, {9e-7}, {newer(vmxt7167_syncWind_Q, {8e-6})}},
    {PLAIN(BER_syncWindowMode), kNewer, {1}, {2}, {newer(vmxt7167_syncWindMode_Q, {1})}},
    {PLAIN(BER_sectorTriggerSource), kNewer, {1}, {2}, {newer(vmxt7167_sectTrigSour_Q, {1})}},
    {PLAIN(BER_sectorTriggerEnableDelay), kNewer, {7e-6}, {0.026}, {newer(vmxt7167_sectTrigEnableDelay_Q, {7e-6})}},
    {PLAIN(BER_outputGateSource), kNewer, {0x52}, {0x08}, {newer(vmxt7167_outpGateSel_Q, {0x52})}},
    {PLAIN(BER_outputGatePolarity), kNewer, {1}, {2}, {newer(vmxt7167_outpGatePol_Q, {1})}},
    {PLAIN(BER_inputGatePolarity), kNewer, {1}, {2}, {newer(vmxt7167_inpGatePol_Q, {1})}},

    // The channel IC and its board
    {PLAIN(BER_channelIcLowPassFilter), kOlder, {7e7, 9}, {8e7, 16},
     {older(tkr7167_filtProgFc_Q, {7e7}), older(tkr7167_filtProgBoost_Q, {9})}},
    {PLAIN(BER_channelIcDetectorType), kOlder, {3}, {4}, {older(tkr7167_detType_Q, {3})}},
    {PLAIN(BER_channelIcPrecompState), kOlder, {1}, {}, {older(tkr7167_precStat_Q, {1})}},
    {LISTED(BER_channelIcPrecompDelay, double, 3), kOlder, {1e-9, 2e-9, 3e-9}, {4e-9, 5e-9, 1},
     {older(tkr7167_precVal_Q, {1e-9}, 2), older(tkr7167_precVal_Q, {2e-9}, 1), older(tkr7167_precVal_Q, {3e-9}, 3)}},
    {PLAIN(BER_channelIcEndec), kOlder, {1, 17, 0}, {0, 19, 1}, {older(tkr7167_writDataMode_Q, {17, 1, 0})}},
    {PLAIN(BER_selectTestSignal), kOlder, {1}, {4}, {older(tkr7167_testSignSel_Q, {1})}},
    {LISTED(BER_channelIcProperty, double, 1, 3), kOlder, {2.5}, {2e12}, {older(tkr7167_readChanProp_Q, {2.5}, 3)}},
    {FIELD(0x20, 6, 4), kBoth, {5}, {0x10000},
     {older(tkr7167_readChanReg_Q, {0x50}, 0x20, 7, 0), newer(vmxt7167_readChanReg_Q, {0x50}, 0x20, 7, 0)}},
    {LISTED(BER_channelIcMultipleRegisters, std::int32_t, 2, 2, kTwoRegisters), kBoth, {0x12, 0x34}, {0x56, 0x10000},
     {older(tkr7167_readChanReg_Q, {0x34}, 0x30, 7, 0), newer(vmxt7167_readChanReg_Q, {0x34}, 0x30, 7, 0)}},
    {KEYED(BER_channelBoardIoData, std::int32_t, 0x4321), kNewer, {0x5A}, {},
     {newer(vmxt7167_readIo, {0x5A}, 0x4321)}},

    // Triggers: the head interface waits for the sum of the two delays, and the sector is what they leave
    {PLAIN(trigDelayTime), kBoth, {1e-5}, {0.03}},
    {PLAIN(spinStandInterface_indexTriggerDelay), kBoth, {5e-6}, {0.03},
     {head(vmxt7161_indTrigDel_Q, {15e-6}), head(vmxt7161_sectTime_Q, {60.0 / 5400 - 15e-6})}},
    {PLAIN(indexTriggerSource), kBoth, {0}, {2}, {head(vmxt7161_indSour_Q, {1})}},
    {PLAIN(dat_indexTriggerDelayMode), kBoth, {7}},
    {KEYED(triggerPort, std::int16_t, tkr7300_MODULE_READ_CHANNEL), kBoth, {5}, {10},
     {older(tkr7167_trigSour_Q, {5}), newer(vmxt7167_armSour_Q, {5})}},

    // Outputs, gains, the head, and numbered patterns
    {PLAIN(outputState), kBoth, {1}, {}, {head(vmxt7161_currStat_Q, {1})}},
    {PLAIN(outpFlipflop), kBoth, {0}, {}, {older(tkr7167_outpFfl_Q, {0})}},
    {PLAIN(selectFilter), kBoth, {2}, {4}, {filter(tkr7162_filtSel_Q, {2})}},
    {PLAIN(filterGain), kBoth, {20}, {33}, {filter(tkr7162_gain_Q, {20})}},
    {PLAIN(senseStimulusPolarity), kBoth, {1}, {3}},
    {PLAIN(writeReferenceDcr), kBoth, {14}, {0.09}, {head(vmxt7161_writDCRRef_Q, {14})}},
    {PLAIN(senseReferenceDcr), kBoth, {45}, {1000.1}, {head(vmxt7161_sensDCRRef_Q, {45})}},
    {KEYED(repetitivePatternEx, std::int16_t, 8), kBoth, {11}, {51}},
    {KEYED(repetitivePatternEx, std::int16_t, 10), kBoth, {50}, {0}},
};
// clang-format on

class CapiModuleSettings : public BothChannels {
protected:
    /// The answer of each query and of each driver, by row.
    std::vector<std::vector<Values>> everything() const {
        std::vector<std::vector<Values>> all;
        for (const Row& row : kRows) {
            all.emplace_back();
            if (!isOn(row.channels)) continue;
            all.back().push_back(row.access.get(session));
            for (const Held& held : row.held)
                if (isOn(held.channels)) all.back().push_back(held.get(session));
        }
        return all;
    }
};

INSTANTIATE_TEST_SUITE_P(, CapiModuleSettings, testing::Values(kOlder, kNewer), BothChannels::nameOf);

// All are set before any is looked at, so one that lands in the place of another shows.
TEST_P(CapiModuleSettings, ComeBackAsTheyWereTakenUntilAReset) {
    const auto atFirst = everything();
    for (const auto& [access, channels, taken, refused, held] : kRows) {
        SCOPED_TRACE(access.name);
        EXPECT_STATUS(access.set(session, taken), isOn(channels) ? 0 : 0x8000111F) << nextError().text;
        if (isOn(channels) && !refused.empty()) {
            EXPECT_STATUS(access.set(session, refused), 0x80001003);
        }
        dropErrors();
    }
    for (const Row& row : kRows) {
        if (!isOn(row.channels)) continue;
        SCOPED_TRACE(row.access.name);
        EXPECT_THAT(row.access.get(session), Pointwise(Alike(), row.taken));
        for (const Held& held : row.held) {
            if (!isOn(held.channels)) continue;
            EXPECT_THAT(held.get(session), Pointwise(Alike(), held.expected));
        }
    }

    ASSERT_STATUS(tkr7300_reset(session, statuses), 0);
    const auto afterReset = everything();
    for (std::size_t row = 0; row < std::size(kRows); ++row) {
        EXPECT_TRUE(atFirst[row].empty() || atFirst[row][0] != kRows[row].taken) << kRows[row].access.name;
        EXPECT_EQ(afterReset[row], atFirst[row]) << kRows[row].access.name;
    }
}

TEST_P(CapiModuleSettings, PatternsReachTheSectorsBitForBit) {
    std::string text(100, '\0');
    std::int32_t bits = 0;
    ASSERT_STATUS(tkr7300_BER_sectorFormat(session, 100, 12), 0);
    ASSERT_STATUS(tkr7300_BER_userPattern(session, 32, tkr7300_FORMAT_HEX, 24, "b2E401ff"), 0);
    ASSERT_STATUS(tkr7300_BER_prbsPattern(session, 33, 285, 77), 0);
    EXPECT_STATUS(tkr7300_BER_prbsPattern(session, 33, 2, 78), 0x80001003);
    EXPECT_THAT(answersOf(tkr7300_BER_prbsPattern_Q, session, 1, 33), ElementsAre(285, 77));
    EXPECT_STATUS(tkr7300_BER_userPattern(session, 32, tkr7300_FORMAT_HEX, 10, "3F"), 0x80001008);
    EXPECT_THAT(answersOf(tkr7300_BER_patternType_Q, session, 1, 32), ElementsAre(2));
    EXPECT_THAT(answersOf(tkr7300_BER_patternType_Q, session, 1, 33), ElementsAre(1));
    EXPECT_STATUS(tkr7300_BER_userPattern_Q(session, 32, tkr7300_FORMAT_BINARY, &bits, text.data()), 0);
    EXPECT_THAT(std::tuple(bits, std::string(text.c_str())), FieldsAre(24, "101100101110010000000001"));
    EXPECT_EQ(read(tkr7300_BER_channelIcByteSize_Q), 8);
    EXPECT_STATUS(tkr7300_BER_sectorPattern_Q(session, 32, 0, text.data()), 0);
    EXPECT_STREQ(text.c_str(), "B2E401B2E401B2E401B2E401");

    ASSERT_STATUS(tkr7300_userPatternEx(session, 21, tkr7300_FORMAT_HEX, 8, "a5"), 0);
    ASSERT_STATUS(tkr7300_userPatternEx(session, 23, tkr7300_FORMAT_BINARY, 4, "1100"), 0);
    EXPECT_STATUS(tkr7300_userPatternEx_Q(session, 21, tkr7300_FORMAT_BINARY, &bits, text.data()), 0);
    EXPECT_THAT(std::tuple(bits, std::string(text.c_str())), FieldsAre(8, "10100101"));
}

TEST_P(CapiModuleSettings, TheGainIsSharedBetweenAmplifierAndFilterMatrix) {
    const double amplifier = read(tkr7300_hampGain_Q);
    EXPECT_THAT(head(vmxt7161_readGain_Q, {}).get(session), ElementsAre(std::pow(10, amplifier / 20)));
    for (const auto& [wanted, filterGain] : {std::pair{14.0, 14}, {-20, 0}, {60, 32}}) {
        ASSERT_STATUS(tkr7300_ampGain(session, std::pow(10, (amplifier + wanted + 0.01) / 20)), 0);
        EXPECT_THAT(filter(tkr7162_gain_Q, {}).get(session), ElementsAre(filterGain));
        EXPECT_EQ(read(tkr7300_filterGain_Q), filterGain);
        EXPECT_NEAR(20 * std::log10(read(tkr7300_ampGain_Q)), amplifier + filterGain, 1e-9);
    }
}

TEST_P(CapiModuleSettings, TheImmediateFormsActOnTheHeadAndLeaveTheSettings) {
    ASSERT_NO_FATAL_FAILURE(driveOn());
    rig::SignalModel& disk = rig::signalModel();
    ASSERT_STATUS(tkr7300_write(session, 0), 0);
    ASSERT_STATUS(tkr7300_outputState(session, 1), 0);
    const double track = disk.headPositionMetres();
    ASSERT_STATUS(tkr7300_senseCurrentImmediate(session, 0.004), 0);
    const double volts = disk.readAmplitudeVolts();
    ASSERT_STATUS(tkr7300_senseStimulusImmediate(session, 0.002), 0);
    EXPECT_NEAR(disk.readAmplitudeVolts() / volts, 0.5, 0.02);
    const auto headInterface = rig::instrument(kHeadInterface);
    headInterface->startLog();
    ASSERT_STATUS(tkr7300_writeCurrentImmediate(session, 0.01), 0);
    EXPECT_THAT(headInterface->log("dsp"),
                ElementsAre("dsp 252 " + std::to_string(std::bit_cast<std::int32_t>(0.01f))));
    ASSERT_STATUS(tkr7300_trackOffsetImmediate(session, 2e-6), 0);
    EXPECT_NEAR(disk.headPositionMetres(), track - 2e-6, 2e-8);
    EXPECT_THAT(std::tuple(read(tkr7300_senseCurrent_Q), read(tkr7300_writeCurrent_Q), read(tkr7300_readTrackOffset_Q)),
                FieldsAre(0.005, 0.02, 0));
}

using CapiOlderChannelIc = CapiModuleSettings;
INSTANTIATE_TEST_SUITE_P(, CapiOlderChannelIc, testing::Values(kOlder), BothChannels::nameOf);

TEST_P(CapiOlderChannelIc, TellsOfItselfAndKeepsSetsOfRegisters) {
    char name[tkr7300_TEXT_SIZE] = "", description[tkr7300_TEXT_SIZE] = "";
    EXPECT_STATUS(tkr7300_BER_channelIcIdn_Q(session, name), 0);
    EXPECT_STREQ(name, "RC410");
    EXPECT_STATUS(tkr7300_BER_testSignalString_Q(session, 1, name, description), 0);
    EXPECT_EQ(std::string(name) + ": " + description, "RCLK: Recovered clock");
    EXPECT_EQ(read(tkr7300_BER_codeRate_Q), 17.0 / 16);
    EXPECT_STATUS(tkr7300_BER_channelIcReferenceClock(session, 4e7), 0);
    EXPECT_STATUS(tkr7300_BER_channelIcReferenceClock(session, 1.0001e8), 0x80001003);
    EXPECT_EQ(read(tkr7300_BER_channelIcReferenceClock_Q), 4e7);

    const Access taps = FIELD(0x11, 3, 0);
    const Values atFirst = taps.get(session);
    for (const std::int16_t slot : {1, 3}) {
        ASSERT_STATUS(taps.set(session, {10.0 + slot}), 0);
        ASSERT_STATUS(tkr7300_BER_channelIcRegistersSave(session, slot), 0);
    }
    ASSERT_STATUS(tkr7300_BER_channelIcRegistersRecall(session, 1), 0);
    ASSERT_STATUS(tkr7300_BER_channelIcUpdateState(session), 0);
    EXPECT_THAT(taps.get(session), ElementsAre(11));
    ASSERT_STATUS(tkr7300_BER_channelIcFirCoefReset(session), 0);
    EXPECT_EQ(taps.get(session), atFirst);
}

using CapiNewerChannelBoard = CapiModuleSettings;
INSTANTIATE_TEST_SUITE_P(, CapiNewerChannelBoard, testing::Values(kNewer), BothChannels::nameOf);

TEST_P(CapiNewerChannelBoard, KeepsSyncPatternAdaptiveRegistersAndMemory) {
    char text[tkr7300_TEXT_SIZE] = "";
    std::int16_t position = 0;
    std::int32_t bits = 0;
    ASSERT_STATUS(tkr7300_BER_userSyncPattern(session, tkr7300_FORMAT_HEX, 9, 12, "A5C"), 0);
    EXPECT_THAT(newer(vmxt7167_userSyncPatt_Q, {}).get(session), ElementsAre(9, 12, 0xA5C00000));
    EXPECT_STATUS(tkr7300_BER_userSyncPattern_Q(session, tkr7300_FORMAT_BINARY, &position, &bits, text), 0);
    EXPECT_THAT(std::tuple(position, bits, std::string(text)), FieldsAre(9, 12, "101001011100"));

    ASSERT_STATUS(tkr7300_BER_channelIcAdaptiveRegister(session, 2, kTwoRegisters), 0);
    EXPECT_THAT(answersOf(tkr7300_BER_channelIcAdaptiveRegister_Q, session, 2), ElementsAre(2, 0, 0x31, 0x30));

    const auto [first, last] = read(tkr7300_BER_channelBoardRomAddressRange_Q);
    const Access words = LISTED(BER_channelBoardRomData, std::int32_t, 2, last - 1, 2);
    ASSERT_STATUS(words.set(session, {0x1234, 0xFEDC}), 0);
    ASSERT_STATUS(tkr7300_reset(session, statuses), 0);
    EXPECT_THAT(words.get(session), ElementsAre(0x1234, 0xFEDC));
    EXPECT_STATUS(tkr7300_BER_channelBoardRomData(session, first - 1, 0, nullptr), 0x80001003);
}

} // namespace
} // namespace test
