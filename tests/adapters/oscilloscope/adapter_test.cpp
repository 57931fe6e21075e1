// The oscilloscope adapter over the stand-in of the maker's driver, whose operations show in the instrument's log.
#include "adapters/oscilloscope/statuses.h"
#include "platform/library.h"
#include "platform/visa/visa.h"
#include "rig/instrument.h"
#include "rig/signal/signal_model.h"
#include "tests/support/environment.h"
#include "tests/support/expect_status.h"
#include "tests/support/instrument_log.h"
#include "tests/support/library_directory.h"
#include "tkr7300dso.h"
#include "vmxt7161.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <functional>
#include <future>

namespace {

using namespace testing;
using Texts = std::vector<std::string>;

constexpr std::uint32_t kInvalidSession = 0xBFFC0D04, kInstrumentError = 0xBFFC0D06, kTimeOut = 0xBFFF0015;

struct OscilloscopeAdapter : Test {
    static constexpr char kResource[] = "GPIB0::7::INSTR";

    OscilloscopeAdapter() {
        rig::signalModel().reset();
        viOpenDefaultRM(&manager);
        scope = rig::instrument(kResource);
        scope->startLog();
        EXPECT_STATUS(tkr7300dso_init(kResource, 1, 1, &session), 0);
        EXPECT_THAT(sent(), ElementsAre("init 1 1", "acquire 2 100 1 8000"));
    }
    ~OscilloscopeAdapter() override {
        tkr7300dso_close(session);
        viClose(manager);
    }

    Texts sent() const { return test::takeLog(*scope); }
    std::vector<double> wave() const {
        std::vector<double> volts(8000);
        EXPECT_STATUS(tkr7300dso_wave_Q(session, 1, 8000, volts.data()), 0);
        return volts;
    }
    bool isComplete() const {
        std::int16_t complete = 0;
        EXPECT_STATUS(tkr7300dso_opc_Q(session, &complete), 0);
        return complete != 0;
    }

    test::Environment environment;
    ViSession manager = 0;
    std::shared_ptr<rig::Instrument> scope;
    std::uint32_t session = 0;
};

TEST_F(OscilloscopeAdapter, EachSetUpGoesToTheDriverAndStopsAtItsFirstFailure) {
    const struct {
        std::function<std::int32_t()> call;
        Texts operations;
    } rows[] = {
        {[&] { return tkr7300dso_delayTime(session, 0.5); }, {"timebase?", "timebase 0.001 0 0.5 0 1"}},
        {[&] { return tkr7300dso_sampCloc(session, 3e6); }, {"timebase?", "timebase 0.0001 1 0.5 1 0"}},
        {[&] { return tkr7300dso_acqSetup(session, 2, 2e9, 7); }, {"acquire 2 100 1 8000", "timebase 5e-07 1 2 1 0"}},
        {[&] { return tkr7300dso_acqPoin(session, 1000); }, {"acquire 2 100 1 8000"}},
        {[&] { return tkr7300dso_acqTime(session, 1); }, {}},
        {[&] { return tkr7300dso_chanSetup(session, 1, 0.75, 0.1); }, {"channel 1 0.75 0.1 2 1 0"}},
        {[&] { return tkr7300dso_chanSetup(session, 7, 2, 0); }, {"channel 2 2 0 2 1 0"}},
        {[&] { return tkr7300dso_trigSetup(session, 2, 1.4, 5); }, {"triggerEdge 2 1.4 1"}},
        {[&] { return tkr7300dso_dig(session, 1); }, {"digitize 1 0"}},
        {[&] { return tkr7300dso_dig(session, 4); }, {"digitize 0 1"}},
        {[&] { return tkr7300dso_timeOut(session, 5000); }, {"timeOut 5000"}},
        {[&] { return tkr7300dso_errorQueryDetect(session, 0); }, {"errorQueryDetect 0"}},
        {[&] { return tkr7300dso_dcl(session); }, {"dcl"}},
        {[&] { return tkr7300dso_reset(session); }, {"reset", "acquire 2 100 1 8000"}},
    };
    for (const auto& [call, operations] : rows) {
        if (!operations.empty()) {
            scope->fail(rig::Fault::refuse);
            EXPECT_STATUS(call(), kInstrumentError);
            EXPECT_THAT(sent(), ElementsAre(operations.front()));
        }
        EXPECT_STATUS(call(), 0);
        EXPECT_EQ(sent(), operations);
    }
    EXPECT_STATUS(tkr7300dso_trigSetup(session, 3, 0, 1), 0xBFFC0003);
    EXPECT_THAT(sent(), IsEmpty());
}

TEST_F(OscilloscopeAdapter, TheSampleClockIsRoundedUpToAStepAndSettingsReadBack) {
    for (auto [asked, set] : {std::pair{1.0, 10.0}, {10, 10}, {10.5, 25}, {3e6, 5e6}, {2.5e8, 2.5e8}, {2e9, 1e9}}) {
        double clock = 0, seconds = 0;
        EXPECT_STATUS(tkr7300dso_sampCloc(session, asked), 0);
        tkr7300dso_sampCloc_Q(session, &clock);
        tkr7300dso_acqTime_Q(session, &seconds);
        EXPECT_DOUBLE_EQ(clock, set);
        EXPECT_DOUBLE_EQ(seconds, 8000 / set);
    }
    double first = 0, second = 0, third = 0;
    tkr7300dso_acqSetup(session, 2e-4, 1e8, 0);
    EXPECT_STATUS(tkr7300dso_acqSetup_Q(session, &first, &second, &third), 0);
    EXPECT_THAT((std::vector{first, second, third}), ElementsAre(2e-4, DoubleEq(1e8), DoubleEq(8e-5)));
    tkr7300dso_chanSetup(session, 2, 3, -1);
    EXPECT_STATUS(tkr7300dso_chanSetup_Q(session, 0, &first, &second), 0);
    EXPECT_EQ(std::pair(first, second), std::pair(3.0, -1.0));

    for (std::int16_t channel : {2, 1}) {
        std::int16_t source = 0, slope = 9;
        tkr7300dso_trigSetup(session, channel, channel * 0.5, 0);
        EXPECT_STATUS(tkr7300dso_trigSetup_Q(session, &source, &first, &slope), 0);
        EXPECT_EQ(std::tuple(source, first, slope), std::tuple(channel, channel * 0.5, 0));
    }
}

TEST_F(OscilloscopeAdapter, AMissingTimeValueReadsAsThePresets) {
    double clock = 7, seconds = 7;
    scope->fail(rig::Fault::cut, "timebase?", 2);
    EXPECT_STATUS(tkr7300dso_sampCloc_Q(session, &clock), 0);
    EXPECT_STATUS(tkr7300dso_acqTime_Q(session, &seconds), 0);
    EXPECT_EQ(std::pair(clock, seconds), std::pair(1e9, 0.0));
}

TEST_F(OscilloscopeAdapter, WithoutASessionQueriesLeaveTheirPresetsAndLimitsAndTextsStillAnswer) {
    double a = 7, b = 7, c = 7, data[3] = {7, 7, 7};
    std::int16_t first = 7, second = 7;
    std::int32_t number = 7, highest = 7;
    char text[256] = "old";
    EXPECT_STATUS(tkr7300dso_acqSetup_Q(0, &a, &b, &c), kInvalidSession);
    EXPECT_EQ(std::tuple(a, b, c), std::tuple(0, 1e9, 0));
    EXPECT_STATUS(tkr7300dso_trigSetup_Q(0, &first, &a, &second), kInvalidSession);
    EXPECT_EQ(std::tuple(first, a, second), std::tuple(1, -310, 1));
    EXPECT_STATUS(tkr7300dso_self_test(0, &first, text), kInvalidSession);
    EXPECT_EQ(std::tuple(first, text[0]), std::tuple(-1, '\0'));
    EXPECT_STATUS(tkr7300dso_acqPoin_Q(session + 1, &number), kInvalidSession);
    EXPECT_EQ(number, 500);
    EXPECT_STATUS(tkr7300dso_wave_Q(0, 1, 2, data), kInvalidSession);
    EXPECT_THAT(data, ElementsAre(0, 0, 7));
    EXPECT_STATUS(tkr7300dso_close(0), kInvalidSession);
    EXPECT_STATUS(tkr7300dso_sampCloc_Q(session, nullptr), 0xBFFC0003);

    EXPECT_STATUS(tkr7300dso_acqPoinLimit_Q(0, &number, &highest), 0);
    EXPECT_EQ(std::pair(number, highest), std::pair(8000, 8000));
    EXPECT_STATUS(tkr7300dso_error_message(0, static_cast<std::int32_t>(kTimeOut), text), 0);
    EXPECT_STREQ(text, "The instrument does not answer.");
}

TEST(OscilloscopeStatuses, MoveDownByOneAndOthersPass) {
    for (auto [driver, adapter] : {std::pair{0xBFFC0D03u, 0xBFFC0D02u},
                                   {0xBFFC0D08, 0xBFFC0D07},
                                   {0xBFFC0D09, 0xBFFC0D09},
                                   {0xBFFF003C, 0xBFFC0D08},
                                   {0x3FFC0D03, 0x3FFC0D03}})
        EXPECT_STATUS(adapters::dso::mapDsoStatus(platform::status(driver)), adapter);
}

TEST_F(OscilloscopeAdapter, AFailedInitLeavesNoSessionHereOrInTheDriver) {
    std::uint32_t other = 7;
    scope->fail(rig::Fault::timeOut, "init");
    EXPECT_STATUS(tkr7300dso_init(kResource, 1, 1, &other), kTimeOut);
    EXPECT_EQ(other, 0u);
    sent();

    other = 7;
    scope->fail(rig::Fault::timeOut, "acquire");
    EXPECT_STATUS(tkr7300dso_init(kResource, 0, 1, &other), 0xBFFC0D02);
    EXPECT_EQ(other, 0u);
    EXPECT_THAT(sent(), ElementsAre("init 0 1", "acquire 2 100 1 8000", "close"));

    test::LibraryDirectory libraries(environment.directory());
    libraries.remove("libtkr2960_32.so");
    EXPECT_STATUS(tkr7300dso_init(kResource, 1, 1, &other), 0xBFFC0D01);
}

TEST_F(OscilloscopeAdapter, TheSelfTestGetsAMinuteAndTheTimeOutComesBackAlsoAfterAFailure) {
    tkr7300dso_timeOut(session, 1234);
    sent();
    std::int16_t result = 7;
    char message[256];
    scope->fail(rig::Fault::timeOut, "self_test");
    EXPECT_STATUS(tkr7300dso_self_test(session, &result, message), kTimeOut);
    EXPECT_EQ(result, -1);
    EXPECT_THAT(sent(), ElementsAre("timeOut?", "timeOut 60000", "self_test", "timeOut 1234"));
    scope->fail(rig::Fault::refuse, "timeOut 1234");
    EXPECT_STATUS(tkr7300dso_self_test(session, &result, message), kInstrumentError);
    EXPECT_EQ(result, 0);
}

/// An error call-back that holds the failing call in its middle.
struct Gate {
    static void hold(std::uint32_t, std::int32_t, void* gate) {
        static_cast<Gate*>(gate)->reached.set_value();
        static_cast<Gate*>(gate)->open.get_future().wait();
    }
    std::promise<void> reached, open;
};

TEST_F(OscilloscopeAdapter, ACloseWaitsForTheCallInProgressWhileADeviceClearPasses) {
    Gate gate;
    ASSERT_STATUS(tkr7300dso_set_error_callback(session, Gate::hold, &gate), 0);
    scope->fail(rig::Fault::refuse, "self_test");
    std::int16_t result = 0;
    char message[256];
    auto testing = std::async(std::launch::async, tkr7300dso_self_test, session, &result, message);
    gate.reached.get_future().wait();
    EXPECT_STATUS(tkr7300dso_dcl(session), 0);
    auto closing = std::async(std::launch::async, tkr7300dso_close, session);
    EXPECT_EQ(closing.wait_for(std::chrono::milliseconds(50)), std::future_status::timeout);
    gate.open.set_value();
    EXPECT_STATUS(testing.get(), kInstrumentError);
    EXPECT_STATUS(closing.get(), 0);
    EXPECT_THAT(sent(), ElementsAre("timeOut?", "timeOut 60000", "self_test", "dcl", "timeOut 10000", "close"));
}

TEST_F(OscilloscopeAdapter, ACloseWaitsAlsoForACallWithoutTheLock) {
    Gate gate;
    ASSERT_STATUS(tkr7300dso_set_error_callback(session, Gate::hold, &gate), 0);
    scope->fail(rig::Fault::refuse, "dcl");
    auto clearing = std::async(std::launch::async, tkr7300dso_dcl, session);
    gate.reached.get_future().wait();
    auto closing = std::async(std::launch::async, tkr7300dso_close, session);
    EXPECT_EQ(closing.wait_for(std::chrono::milliseconds(50)), std::future_status::timeout);
    gate.open.set_value();
    EXPECT_STATUS(clearing.get(), kInstrumentError);
    EXPECT_STATUS(closing.get(), 0);
}

TEST_F(OscilloscopeAdapter, TheErrorCallBackMayCloseItsSession) {
    auto close = [](std::uint32_t, std::int32_t, void* own) {
        EXPECT_STATUS(tkr7300dso_close(*static_cast<std::uint32_t*>(own)), 0);
    };
    ASSERT_STATUS(tkr7300dso_set_error_callback(session, close, &session), 0);
    scope->fail(rig::Fault::refuse, "dcl");
    EXPECT_STATUS(tkr7300dso_dcl(session), kInstrumentError);
    EXPECT_THAT(sent(), ElementsAre("dcl", "close"));
}

TEST(OscilloscopeExports, EachOfThe37OrdinalsLeadsToAFunction) {
    const auto library = platform::Library::load("tkr7300dso_32.dll");
    for (std::uint32_t ordinal = 0; ordinal <= 38; ++ordinal)
        EXPECT_EQ(library->find(ordinal) != nullptr, 1 <= ordinal && ordinal <= 37) << ordinal;
    for (auto [ordinal, name] :
         {std::pair{1u, "tkr7300dso_init"}, {21, "tkr7300dso_dig"}, {30, "tkr7300dso_acqTime_Q"}})
        EXPECT_EQ(library->find(ordinal), library->find(name));
}

TEST_F(OscilloscopeAdapter, AWaveformShowsThePulsesOfTheTrackWithinTheRange) {
    tkr7300dso_acqSetup(session, 4e-8, 1e9, 0); // the track of 10 MHz has its first pulse there
    tkr7300dso_chanSetup(session, 1, 0.75, 0);
    ASSERT_STATUS(tkr7300dso_dig(session, 1), 0);
    EXPECT_TRUE(isComplete());
    const std::vector<double> volts = wave();
    const double peak = rig::signalModel().readAmplitudeVolts() / 2;
    for (auto [sample, expected] : {std::pair{0, peak}, {1, peak / 2}, {25, 0}, {50, -peak}, {7900, peak}})
        EXPECT_NEAR(volts[sample], expected, 0.007) << sample;

    tkr7300dso_chanSetup(session, 1, 0.2, 0);
    tkr7300dso_dig(session, 1);
    EXPECT_NEAR(std::ranges::min(wave()), -0.1, 1e-9);

    double other = 0;
    sent();
    EXPECT_STATUS(tkr7300dso_wave_Q(session, 9, 1, &other), 0xBFFC0D05);
    EXPECT_THAT(sent(), ElementsAre("wave? 6 1"));
}

TEST_F(OscilloscopeAdapter, UnderAHeadInterfaceItDigitizesAtTheTriggerOnBnc1) {
    std::uint32_t head = 0;
    ASSERT_STATUS(vmxt7161_init("VXI0::1::INSTR", 1, 1, &head), 0);
    vmxt7161_currStat(head, 1);
    tkr7300dso_sampCloc(session, 1e9);
    tkr7300dso_trigSetup(session, 2, 1.4, 1);
    tkr7300dso_timeOut(session, 10);
    ASSERT_STATUS(tkr7300dso_dig(session, 1), 0);
    double none = 0;
    EXPECT_STATUS(tkr7300dso_wave_Q(session, 1, 1, &none), kTimeOut);
    EXPECT_FALSE(isComplete());

    tkr7300dso_timeOut(session, INT32_MAX);
    ASSERT_STATUS(vmxt7161_initFreeRun(head, 1, 0x2400, 0, 1e-6, 0, 0, 0, 0.01, 0), 0);
    EXPECT_NEAR(std::ranges::max(wave()), 0.39, 0.02); // twice the usual sense current
    EXPECT_TRUE(isComplete());
    vmxt7161_close(head);
}

} // namespace
