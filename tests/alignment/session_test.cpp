// The automatic alignment inside a session, on the simulated bench.
#include "tests/alignment/spinstands.h"
#include "tests/capi/fixture.h"
#include "tkr7300/app.h"
#include "tkr7300ss.h"
#include "tkr7840.h"

#include <cstdio>
#include <filesystem>
#include <fstream>
#include <functional>
#include <future>
#include <thread>
#include <unistd.h>

namespace test {
namespace {

using namespace testing;
using Lines = std::vector<std::string>;

constexpr std::int16_t kAcErase = 2;

class AutoAlignment : public SessionTest {
protected:
    void start(const Spinstand& spinstand = kSpinstands[0]) {
        spinstand.putOnBench(environment);
        std::filesystem::remove_all(logs());
        std::filesystem::create_directory(logs());
        open({kHeadInterface, kFilterMatrix, kDataGenerator, kParametric, kSpinstand});
        driveOn();
        ASSERT_STATUS(tkr7300_headPosition(session, spinstand.radius, 0), 0);
        ASSERT_STATUS(tkr7300_eraseType(session, kAcErase), 0);
    }

    std::filesystem::path logs() const { return environment.directory() / "home" / "bin"; }
    Lines linesOf(const char* log) const {
        Lines lines;
        std::ifstream file(logs() / log);
        for (std::string line; std::getline(file, line);)
            lines.push_back(line);
        return lines;
    }

    std::string state() const {
        char text[tkr7300_LONG_TEXT_SIZE] = "";
        EXPECT_STATUS(tkr7300_autoAlignmentCurrentState_Q(session, text), 0);
        return text;
    }
    /// Runs an alignment in the background and gives its status. `entered` is called on its thread, when it first
    /// speaks to the spinstand in a new state.
    std::int32_t watch(const std::function<void(const std::string&)>& entered) const {
        std::string last;
        Spinstand::controller()->beforeCommands([&] {
            if (read(tkr7300_executeState_Q) && state() != last) entered(last = state());
        });
        EXPECT_STATUS(tkr7300_executionMode(session, 0), 0);
        EXPECT_STATUS(tkr7300_autoAlignment(session), 0);
        EXPECT_STATUS(tkr7300_wai(session, -1), 0);
        Spinstand::controller()->beforeCommands(nullptr);
        return read(tkr7300_lastMeasureState_Q);
    }
    /// For the job's thread, which is inside an instrument and may not call the core. Returns when the abort has made
    /// its request, for only then does it go to sleep and wait for the job.
    std::jthread startAbort() const {
        std::promise<pid_t> started;
        std::future<pid_t> thread = started.get_future();
        std::jthread aborter([this, started = std::move(started)]() mutable {
            started.set_value(gettid());
            EXPECT_STATUS(tkr7300_abort(session), 0);
        });
        const std::string file = "/proc/self/task/" + std::to_string(thread.get()) + "/stat";
        for (std::string id, name, state; std::ifstream(file) >> id >> name >> state && state != "S";)
            std::this_thread::yield();
        return aborter;
    }

    /// As the driver has it.
    std::pair<double, double> calibration() const {
        std::uint32_t adapter = 0, driver = 0;
        std::pair<double, double> centre;
        EXPECT_STATUS(tkr7300_instrSession_Q(session, tkr7300_MODULE_SPINSTAND, &adapter), 0);
        EXPECT_STATUS(tkr7300ss_instrSession_Q(adapter, &driver), 0);
        EXPECT_STATUS(tkr7840_calData_Q(driver, &centre.first, &centre.second), 0);
        return centre;
    }
    void expectAllAsBefore() const {
        EXPECT_THAT(calibration(), Pair(380000, 0));
        EXPECT_EQ(Spinstand::controller()->value("M127"), 380000);
        EXPECT_EQ(Spinstand::controller()->value("M327"), 0);
        EXPECT_EQ(read(tkr7300_eraseType_Q), kAcErase);
    }
};

class AutoAlignmentOfEachSpinstand : public AutoAlignment, public WithParamInterface<Spinstand> {};

TEST_P(AutoAlignmentOfEachSpinstand, StoresTheTrueCentre) {
    start(GetParam());
    ASSERT_STATUS(tkr7300_autoAlignment(session), 0) << nextError().text;
    GetParam().expectStoredCentreIsTrue();
    EXPECT_EQ(state(), "Finished");
    EXPECT_THAT(read(tkr7300_headPosition_Q), FieldsAre(GetParam().radius, 0));
    EXPECT_EQ(read(tkr7300_eraseType_Q), kAcErase);
    EXPECT_EQ(read(tkr7300_isolatedPulseReferenceTaaAuto_Q), 1);
    EXPECT_THAT(linesOf(GetParam().face == 0 ? "AutoAlignUp.log" : "AutoAlignDown.log"), SizeIs(3));
}
INSTANTIATE_TEST_SUITE_P(, AutoAlignmentOfEachSpinstand, ValuesIn(kSpinstands), PrintToStringParamName());

class AutoAlignmentOfEachFace : public AutoAlignmentOfEachSpinstand {};

TEST_P(AutoAlignmentOfEachFace, WorksFourTimesOnOneDiskAndLogsEachTime) {
    start(GetParam());
    for (int run = 0; run < 4; ++run) {
        ASSERT_STATUS(tkr7300_autoAlignment(session), 0) << nextError().text;
        GetParam().expectStoredCentreIsTrue(run == 0 ? 2 : 5);
    }

    const Lines log = linesOf(GetParam().face == 0 ? "AutoAlignUp.log" : "AutoAlignDown.log");
    ASSERT_THAT(log, SizeIs(2 + 4));
    EXPECT_EQ(log[0], "AUTO ALIGNMENT LOGs");
    EXPECT_EQ(log[1], "          Time          ,    TD(mm)    ,    SG(mm)    ,    TIP(mm)   ,  BOTTOM(mm)  ,"
                      "  BOSS ID(mm) , Cassette Name,    DATA X    ,    DATA Y     ");
    char centre[64];
    std::snprintf(centre, sizeof centre, "%13.5f ,%13.5f", calibration().first, calibration().second);
    EXPECT_THAT(log[5].substr(0, 25), MatchesRegex("[0-3][0-9]/[A-Z][a-z]{2}/[0-9]{4} [0-9]{2}(:[0-9]{2}){2} {4},"));
    EXPECT_EQ(log[5].substr(25), "           60 ,            1 ,            2 ,            0 ,            5 ,"
                                 "  K7846_88137 ," +
                                     std::string(centre));
    EXPECT_THAT(linesOf("error.log"), IsEmpty());
}
INSTANTIATE_TEST_SUITE_P(, AutoAlignmentOfEachFace, Values(kSpinstands[0], kSpinstands[1]), PrintToStringParamName());

TEST_F(AutoAlignment, GoesThroughItsStatesInOrder) {
    start();
    char text[tkr7300_LONG_TEXT_SIZE];
    EXPECT_STATUS(tkr7300_autoAlignmentCurrentState_Q(session, text), 0x80001005);
    const double positive[] = {10, 12.5, 20}, negative[] = {-10, -3, -20};
    ASSERT_STATUS(tkr7300_autoAlignmentFineTuneSkew(session, 3, positive, negative), 0);

    Lines states;
    EXPECT_STATUS(watch([&](const std::string& state) { states.push_back(state); }), 0);
    EXPECT_THAT(states,
                ElementsAre("Preprocessing", "Rough tune", "Fine tune first step", "Fine tune at skew=0, 10, -10",
                            "Fine tune at skew=0, 12.5, -3", "Fine tune at skew=0, 20, -20", "Storing data"));
    EXPECT_EQ(state(), "Finished");

    ASSERT_STATUS(tkr7300_write(session, 0), 0);
    EXPECT_STATUS(tkr7300_autoAlignmentCurrentState_Q(session, text), 0x80001005);
}

class AutoAlignmentInEachState : public AutoAlignment, public WithParamInterface<const char*> {};

TEST_P(AutoAlignmentInEachState, AnAbortLeavesAllAsItWas) {
    start();
    environment.write("home/bin/error.log", "of last week");
    std::jthread aborter;
    const std::int32_t status = watch([&](const std::string& state) {
        if (state == GetParam()) aborter = startAbort();
    });
    EXPECT_STATUS(status, 0xBFFF0030);
    EXPECT_EQ(state(), "Aborted");
    expectAllAsBefore();
    EXPECT_EQ(read(tkr7300_isolatedPulseReferenceTaaAuto_Q), 1);
    EXPECT_THAT(linesOf("error.log"), ElementsAre("of last week"));
    EXPECT_THAT(linesOf("AutoAlignUp.log"), IsEmpty());
}
INSTANTIATE_TEST_SUITE_P(, AutoAlignmentInEachState,
                         Values("Preprocessing", "Rough tune", "Fine tune first step", "Fine tune at skew=0, 10, -10",
                                "Fine tune at skew=0, 20, -20", "Storing data"));

TEST_F(AutoAlignment, ALostAnswerEndsItAndLeavesALogOfItsSearches) {
    const auto loseCounterIn = [](const char* fatal) {
        return [fatal](const std::string& state) {
            if (state == fatal) Spinstand::controller()->fail(rig::Fault::timeOut, "#1P");
        };
    };
    start();
    EXPECT_THAT(watch(loseCounterIn("Fine tune first step")), platform::status(0xBFFC0D30));
    EXPECT_THAT(nextError().text, HasSubstr("readCounters for X @  AutoAlignment"));
    expectAllAsBefore();

    // By now the first two circles have changed the calibration.
    ASSERT_STATUS(tkr7300_headPosition(session, 0.036, 0), 0);
    EXPECT_THAT(watch(loseCounterIn("Fine tune at skew=0, 20, -20")), Lt(0));
    EXPECT_EQ(state(), "Error occurred");
    expectAllAsBefore();

    const Lines log = linesOf("error.log");
    ASSERT_THAT(log, SizeIs(Gt(12)));
    EXPECT_THAT(log[2], EndsWith(" 380000.00000 ,      0.00000"));
    EXPECT_EQ(log[3], "");
    EXPECT_EQ(log[4], "        Offset,   Ref Crossed,      Peak TAA,       Ref TAA,   X Stage CTS,   Y Stage CTS,"
                      "     Est X Pos,     Est Y Pos,   X Cent Data,   Y Cent Data,        Radius,          Skew");
    EXPECT_THAT(log[5], MatchesRegex("  9.600000e-07,             2,  8[.][0-9]{6}e-04,  4[.][0-9]{6}e-04,"
                                     "      399000.0,     -199500.0,           0.0,           0.0,"
                                     "      380000.0,           0.0,      0.036000,     [ -]0.000000"));
    EXPECT_EQ(log[7].substr(60, 29), log[7].substr(90, 29)); // the first step found the track where it looked for it
    EXPECT_THAT(linesOf("AutoAlignUp.log"), IsEmpty());
}

TEST_F(AutoAlignment, FailsWhenItStartsTooFarFromSkewZero) {
    start();
    ASSERT_STATUS(tkr7300_headPosition(session, 0.036, 12), 0);
    EXPECT_ERROR(tkr7300_autoAlignment(session), 0x80001006, "too many steps on rough tune");
    expectAllAsBefore();
}

TEST_F(AutoAlignment, ACentreThatCannotBeStoredStaysInForce) {
    start();
    Spinstand::controller()->fail(rig::Fault::refuse, "M327=");
    EXPECT_STATUS(tkr7300_autoAlignment(session), 0xBFFC0D72);
    EXPECT_THAT(nextError().text, HasSubstr("storeCalData @  AutoAlignment"));
    EXPECT_EQ(state(), "Error occurred");
    EXPECT_THAT(calibration(), Pair(DoubleNear(379800, 20), DoubleNear(5000, 2)));
    EXPECT_EQ(read(tkr7300_eraseType_Q), kAcErase);
    EXPECT_EQ(Spinstand::controller()->execute("M127 M327"), "380000\r0\r");
    EXPECT_STATUS(tkr7300_reset(session, statuses), 0) << "the checksum holds";
}

TEST_F(AutoAlignment, ALogThatCannotBeWrittenIsReportedButTheCentreIsStored) {
    start();
    std::filesystem::create_symlink("/dev/full", logs() / "AutoAlignUp.log");
    EXPECT_ERROR(tkr7300_autoAlignment(session), 0x80001145, "C:\\Program Files\\Corvane\\K7300\\bin\\AutoAlignUp.log");
    EXPECT_EQ(state(), "Finished");
    kSpinstands[0].expectStoredCentreIsTrue();

    platform::createRegKey(platform::kVersionKey);
    platform::writeRegText(platform::kVersionKey, "InstallDir", "/nowhere");
    EXPECT_ERROR(tkr7300_autoAlignment(session), 0x80001145, "/nowhere\\bin\\AutoAlignUp.log");
}

TEST_F(AutoAlignment, NeedsTheDriveOnAndASpinstandBehindTheAdapter) {
    open({kHeadInterface});
    EXPECT_STATUS(tkr7300_autoAlignment(session), 0x80001009);
    ASSERT_STATUS(tkr7300_close(session, statuses), 0);

    open({kHeadInterface, kFilterMatrix, kDataGenerator, kParametric});
    ASSERT_STATUS(tkr7300_driveState(session, 1), 0);
    EXPECT_ERROR(tkr7300_autoAlignment(session), 0x8000111B, "tkr7300ss session id");
    ASSERT_STATUS(tkr7300_close(session, statuses), 0);

    usePlugInSpinstand();
    open({kHeadInterface, kFilterMatrix, kDataGenerator, kParametric, kSpinstand});
    ASSERT_STATUS(tkr7300_driveState(session, 1), 0);
    EXPECT_THAT(tkr7300_autoAlignment(session), Lt(0));
    EXPECT_THAT(nextError().text, HasSubstr("sessionQueryFunc"));
}

} // namespace
} // namespace test
