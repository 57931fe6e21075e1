// A setting that is changed while measurements are set up acts like one that was made first: when these run, the
// modules have the gates, input ranges and periods that they have in a fresh session.
#include "core/drivers/function_tables.h"
#include "tests/capi/settings/both_channels.h"

#include <atomic>
#include <map>

namespace test {
namespace {

struct Change {
    const char* name;
    int channels;
    std::int32_t (*make)(std::uint32_t session);
};

// clang-format off
#define CHANGE(channels, calls) {#calls, channels, [](std::uint32_t s) -> std::int32_t { return calls; }}
// A status that is not 0 ends the calls of a row.
const Change kChanges[] = {
    CHANGE(kBoth, tkr7300_spindleSpeed(s, 7200)),
    CHANGE(kBoth, tkr7300_filterGain(s, 10)),
    CHANGE(kBoth, tkr7300_isolatedPulseReference(s, 1e-3, 2e-7)),
    CHANGE(kBoth, tkr7300_measurementMode(s, 1) || tkr7300_inputRange(s, 3e-3)),
    CHANGE(kBoth, tkr7300_trackOffsetCompPatternState(s, 1) || tkr7300_trackOffsetCompPattern(s, 1e8, 1e-6, 0.002)),
    CHANGE(kBoth, tkr7300_positionControlState(s, 1) || tkr7300_positionControlMarkGateConfig(s, 0, 9e-4, 1e-5, 2e-4)),
    CHANGE(kOlder, tkr7300_positionControlState(s, 1)),
    CHANGE(kNewer, tkr7300_channelBitRate(s, 2e8)),
    CHANGE(kNewer, tkr7300_hfPattern(s, 4)),
    CHANGE(kNewer, tkr7300_lfPattern(s, 3)),
    CHANGE(kNewer, tkr7300_dat_indexTriggerDelayMode(s, 0) || tkr7300_spinStandInterface_indexTriggerDelay(s, 2e-5)),
    CHANGE(kNewer, tkr7300_stabilityConfig(s, 0, 0.3, 0.5)),
    CHANGE(kNewer, tkr7300_waveAverage(s, 30) || tkr7300_waveOverSampleRate(s, 8)),
    CHANGE(kNewer, tkr7300_BER_writeGate(s, 2e-6, 5e-4)),
    CHANGE(kOlder, tkr7300_BER_userDataBitRate(s, 1.5e8)),
    CHANGE(kOlder, tkr7300_BER_triggerDelayTime(s, 3e-4)),
    CHANGE(kOlder, tkr7300_BER_sectorFormat(s, 200, 2001)),
};
// clang-format on

/// By measurement and quantity.
using State = std::map<std::string, Values>;

/// The sequence that the core has started last through a driver's table.
template <auto& table>
class Started {
public:
    Started() { real = std::exchange(table.initImmSeq, start); }
    ~Started() { table.initImmSeq = real; }

    /// What the segments in these columns of the sequence hold, step by step; nothing if none was started.
    template <typename... Queries>
    Values take(std::uint32_t driver, std::pair<int, Queries>... columns) {
        constexpr std::size_t kMost = 64; // steps, and values of a segment
        Values values;
        if (const std::uint32_t sequence = last.exchange(kNone); sequence != kNone) {
            const Values steps = answersOf(table.seq_Q, driver, kMost, sequence);
            const auto add = [&](double segment, auto query) {
                const Values held = answersOf(query, driver, kMost, static_cast<std::uint32_t>(segment));
                values.insert(values.end(), &held[kMost], &held[kMost] + static_cast<std::size_t>(held[0]));
            };
            for (std::size_t step = 0; step < steps[0]; ++step)
                (add(steps[(2 + columns.first) * kMost + step], columns.second), ...);
        }
        return values;
    }

private:
    static std::int32_t start(std::uint32_t driver, std::uint32_t sequence) {
        last = sequence;
        return real(driver, sequence);
    }
    static constexpr std::uint32_t kNone = UINT32_MAX;
    static inline std::int32_t (*real)(std::uint32_t, std::uint32_t);
    static inline std::atomic<std::uint32_t> last = kNone;
};

class CapiOrderOfSettings : public BothChannels {
protected:
    void setUpMeasurements() {
        driveOn();
        EXPECT_STATUS(tkr7300_selectPattern(session, tkr7300_PATTERN_HF), 0);
        if (isOn(kOlder)) {
            EXPECT_STATUS(tkr7300_BER_trackFormat(session, 1000, 7, /*gapLengthAuto=*/1, 0), 0);
        }
        EXPECT_STATUS(tkr7300_setupParametric(session, 1, &setUps["parametric"]), 0);
        EXPECT_STATUS(tkr7300_setupStability(session, 1, 4, 1, &setUps["stability"]), 0);
        EXPECT_STATUS(tkr7300_setupWave(session, 1, &setUps["wave"]), 0);
        EXPECT_STATUS(tkr7300_setupNarrowBandTaa(session, 1, 1, &setUps["level"]), 0);
        EXPECT_STATUS(tkr7300_BER_setupWriteMultiple(session, 0, 1, &setUps["data"]), 0);
    }

    State runThem() const {
        using std::pair;
        State state;
        Started<core::dgenK7163CFunctionSlots> writer;
        Started<core::paramFunctionSlots> reader;
        Started<core::bertK7167CFunctionSlots> channel;
        for (const auto& [name, handle] : setUps) {
            EXPECT_STATUS(tkr7300_measure(session, handle), 0) << name << ' ' << nextError().text;
#define DRIVER(module) driverOf(session, tkr7300_MODULE_##module)
#define NOTE(module, query, ...)                                                                                       \
    state[name + " " #query] = answersOf(query, DRIVER(module) __VA_OPT__(, 1, __VA_ARGS__))
            NOTE(HEAD_INTERFACE, vmxt7161_trackTime_Q);
            NOTE(HEAD_INTERFACE, vmxt7161_indTrigDel_Q);
            NOTE(HEAD_INTERFACE, vmxt7161_sectTime_Q);
            NOTE(FILTER_MATRIX, tkr7162_gain_Q);
            if (name == "wave") {
                NOTE(OSCILLOSCOPE, tkr7300dso_chanSetup_Q, 1);
                NOTE(OSCILLOSCOPE, tkr7300dso_acqSetup_Q);
            } else if (name == "level") {
                NOTE(ANALYSER, tkr7300sa_delayTime_Q);
                NOTE(ANALYSER, tkr7300sa_apertureTime_Q);
            } else if (name == "data" && isOn(kOlder)) {
                NOTE(READ_CHANNEL, tkr7167_inpRang_Q);
                NOTE(READ_CHANNEL, tkr7167_trigDel_Q);
                NOTE(READ_CHANNEL, tkr7167_gapLeng_Q);
                NOTE(READ_CHANNEL, tkr7167_tracGatePer_Q);
            }
            state[name + " writes"] =
                writer.take(DRIVER(DATA_GENERATOR), pair{0, &vmxt7163_seqSegChanBitRate_Q},
                            pair{2, &vmxt7163_seqSegGateDel_Q}, pair{3, &vmxt7163_seqSegGateAper_Q});
            state[name + " reads"] = reader.take(
                DRIVER(PARAMETRIC), pair{1, &tkr7164_seqSegChanBitRate_Q}, pair{2, &tkr7164_seqSegChanBitRepPer_Q},
                pair{3, &tkr7164_seqSegAper_Q}, pair{4, &tkr7164_seqSegTrigDel_Q}, pair{5, &tkr7164_seqSegRang_Q});
            state[name + " write gates"] = channel.take(DRIVER(READ_CHANNEL), pair{3, &vmxt7167_seqSegExtWritGateDel_Q},
                                                        pair{4, &vmxt7167_seqSegExtWritGateAper_Q});
#undef NOTE
#undef DRIVER
        }
        return state;
    }

    static void expectAlike(const State& state, const State& fresh, const char* when) {
        for (const auto& [quantity, values] : fresh)
            EXPECT_THAT(state.at(quantity), testing::Pointwise(Alike(), values)) << quantity << ", " << when;
    }

    std::map<std::string, std::int32_t> setUps;
};

INSTANTIATE_TEST_SUITE_P(, CapiOrderOfSettings, testing::Values(kOlder, kNewer), BothChannels::nameOf);

TEST_P(CapiOrderOfSettings, OneThatIsChangedLaterActsLikeOneMadeFirst) {
    setUpMeasurements();
    const State unchanged = runThem();
    for (const auto& [name, channels, make] : kChanges) {
        if (!isOn(channels)) continue;
        SCOPED_TRACE(name);
        ASSERT_NO_FATAL_FAILURE(openAnew());
        ASSERT_STATUS(make(session), 0) << nextError().text;
        setUpMeasurements();
        const State first = runThem();
        EXPECT_NE(first, unchanged);

        ASSERT_STATUS(tkr7300_reset(session, statuses), 0);
        setUpMeasurements();
        expectAlike(runThem(), unchanged, "after a reset");
        ASSERT_STATUS(make(session), 0) << nextError().text;
        expectAlike(runThem(), first, "changed later");
    }
}

} // namespace
} // namespace test
