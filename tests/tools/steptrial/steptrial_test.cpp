#include "tests/support/operator.h"
#include "tests/tools/spinstand_bench.h"
#include "tools/steptrial/main_window.h"

#include <gmock/gmock.h>

#include <QLockFile>

#include <cstdlib>
#include <regex>

namespace steptrial {
namespace {

using rig::Fault;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

const std::string kStore = "Store Ramp/Media Position...";
const std::string kNoAnswer =
    "Error information: error number:  0xBFFC0D30\nerror message: Communication error occured";

class Steptrial : public testing::Test, protected test::SpinstandBench, protected test::Operator {
protected:
    void start(const std::string& options = "type=k") {
        main.reset();
        powerOn(options + " disk=0"); // as the program asks of its operator
        main.emplace();
        main->show();
        takeTraffic();
    }
    QWidget& openTest() {
        click(*main, "Test...");
        return *window("Ramp Load Test");
    }
    QLineEdit& distance() { return find<QLineEdit>(*main, "Ramp to Media Position"); }
    double countsOf(int motor) { return std::stod(machine->execute('#' + std::to_string(motor) + 'P')); }

    /// Of the traffic since the last look: the head (M4), the ramp (M44), the speed (P104) and the moves' targets.
    std::string takeMoves() {
        const std::string traffic = takeTraffic();
        const std::regex wanted(R"(\b(M4|M44|P104|P101)=-?\d+)");
        std::string moves;
        for (std::sregex_iterator found(traffic.begin(), traffic.end(), wanted), end; found != end; ++found)
            moves.append(moves.empty() ? "" : " ").append(found->str());
        return moves;
    }

    std::optional<MainWindow> main;
};

TEST_F(Steptrial, JogsByTheChosenStep) {
    for (const auto& [type, xMotor, yMotor, right] : {std::tuple("type=k", 1, 3, 1), {"type=h", 1, 2, -1}}) {
        start(type);
        const double x = countsOf(xMotor);
        const double y = countsOf(yMotor);
        click(*main, "Right");
        EXPECT_EQ(countsOf(xMotor), x + right * 10000);
        click(*main, "50000 cts (5mm)");
        click(*main, "Up");
        EXPECT_EQ(countsOf(yMotor), y + 50000);
        click(*main, "1000 cts (0.1mm)");
        click(*main, "Left");
        click(*main, "Down");
        EXPECT_NEAR(countsOf(xMotor), x + right * 9000, 1e-6);
        EXPECT_NEAR(countsOf(yMotor), y + 49000, 1e-6);
    }
    look(*main, "steptrial");
}

TEST_F(Steptrial, WarnsThatAJogTakesALoweredHeadAcrossTheDisk) {
    powerOn();
    main.emplace();
    main->show();
    EXPECT_TRUE(shows(*main, "Remove the media, or press HGA up first."));
    click(*main, "200000 cts (20mm)");
    for (const bool isUp : {true, false}) {
        click(*main, "Goto Home Position");
        click(*main, isUp ? "HGA up" : "HGA down");
        click(*main, "Right");
        click(*main, "Right");
        EXPECT_EQ(takeHarm().empty(), isUp);
    }
}

TEST_F(Steptrial, DoesNotJogOrStoreFromAPlaceThatItCannotRead) {
    start();
    machine->fail(Fault::timeOut, "#3P", 2);
    click(*main, "Right");
    EXPECT_THAT(takeBoxes(), ElementsAre(kNoAnswer));
    willAnswer({"OK"});
    click(*main, kStore);
    EXPECT_EQ(takeBoxes().back(), kNoAnswer);
    EXPECT_THAT(takeTraffic(), Not(HasSubstr("=")));
}

TEST_F(Steptrial, GoesToAPlaceOnlyWithTheHeadUp) {
    start();
    const std::pair<const char*, const char*> cases[] = {
        {"HGA down", "M4=1"},
        {"Goto Ramp Position", "M4=0 M44=1 P101=0"},
        {"Goto Media Position", "M4=0 P101=5 M44=0"},
        {"Ramp In", "M44=1"},
        {"Ramp Out", "M44=0"},
        {"Goto Home Position", "M4=0 P101=-48 M4=1"},
        {"HGA up", "M4=0"},
    };
    for (const auto& [button, moves] : cases) {
        click(*main, button);
        EXPECT_EQ(takeMoves(), moves) << button;
    }
    machine->set("M55", 0); // the head never reports that it is up
    click(*main, "Goto Ramp Position");
    EXPECT_THAT(takeBoxes(), ElementsAre(HasSubstr("0xBFFC0D90")));
    EXPECT_THAT(takeMoves(), testing::MatchesRegex("M4=0( M4=0)*"));
}

TEST_F(Steptrial, StoresThePositionsInWholeCounts) {
    start();
    EXPECT_EQ(distance().text(), "5");
    machine->execute("P101=0.12346 P103=-0.00502 &1B2R");
    ASSERT_TRUE(await([&] { return machine->execute("#1P #3P") == "1234.6\r-50.2\r"; }));
    type(distance(), "20");
    willAnswer({"Cancel", "OK"});
    click(*main, kStore);
    EXPECT_THAT(takeTraffic(), Not(HasSubstr("=")));
    willWorkIn("Ramp Load Steptrial Status", [](QWidget& status) { look(status, "steptrial_status"); });
    click(*main, kStore);
    EXPECT_EQ(takeBoxes().back(),
              "Store Position Confirmation: Store the following positions for Up face into spin stand memory:\n"
              "    Current position as the ramp load position.\n"
              "    Current position + 20mm as the media load position.");
    machine->execute("$$$");
    EXPECT_EQ(machine->execute("P667 P767 P669 P769"), "1235\r-50\r201235\r-50\r");
}

TEST_F(Steptrial, RefusesADistanceOutsideItsRange) {
    start("set=P669=-10000");
    click(*main, kStore); // with the stored distance of -1
    for (const char* wrong : {"100.5", "-1", ""}) {
        type(distance(), wrong);
        click(*main, "Right");
    }
    const auto boxes = takeBoxes();
    EXPECT_EQ(boxes.size(), 4U);
    EXPECT_EQ(boxes.at(1), "Error Information: \"100.5\" is not allowed as ramp load position to media load position.\n"
                           "Please enter number that between 0 and 100.");
    EXPECT_EQ(takeTraffic(), "");
    enter(distance(), "100");
    EXPECT_THAT(takeBoxes(), IsEmpty());
}

TEST_F(Steptrial, TheLoadTestRunsAtASpeedWithinTheRange) {
    start();
    QWidget& test = openTest();
    look(test, "steptrial_test");
    EXPECT_FALSE(shows(test, "Unload Test"));
    auto& speed = find<QLineEdit>(test, "Head Speed On Ramp");
    for (const char* wrong : {"slow", "0.39", "400.1"}) {
        type(speed, wrong);
        click(test, "Load Test");
    }
    const std::string rest = " as head speed on ramp.\nPlease enter number between 0.4 and 400 mm/sec.";
    EXPECT_THAT(takeBoxes(), ElementsAre("Error Information: \"slow\" is not allowed" + rest,
                                         "Error Information: \"0.39\" is not valid" + rest,
                                         "Error Information: \"400.1\" is not valid" + rest));
    EXPECT_EQ(takeMoves(), "");

    type(speed, "400");
    click(test, "Load Test");
    EXPECT_THAT(takeMoves(), HasSubstr("P104=400 P101=5"));
    type(speed, "50");
    click(test, "Close");
    click(openTest(), "Load Test");
    EXPECT_EQ(takeMoves(), "P101=-48 M4=1 M4=0 M44=1 P101=0 M4=1 P104=50 P101=5 M44=0 P104=400");

    click(*main, "Close");
    EXPECT_EQ(window("Ramp Load Test"), nullptr);
    EXPECT_THAT(takeTraffic(), Not(IsEmpty())) << "the driver closes";
}

TEST_F(Steptrial, AFailedLoadTestStopsLiftsTheHeadAndRestoresTheSpeed) {
    start();
    machine->fail(Fault::timeOut, "P101=5");
    click(openTest(), "Load Test");
    EXPECT_THAT(takeBoxes(), ElementsAre(kNoAnswer));
    EXPECT_THAT(takeMoves(), testing::EndsWith("M4=1 P104=10 P101=5 M4=0 P104=400"));

    machine->fail(Fault::timeOut, "P101=0");
    click(openTest(), "Load Test");
    EXPECT_THAT(takeBoxes(), ElementsAre(kNoAnswer));
    EXPECT_THAT(takeMoves(), testing::EndsWith("P101=0 M4=0 P104=400")) << "the head is not lowered beside the ramp";
}

TEST_F(Steptrial, TheUnloadTestTakesTheHeadBackHome) {
    powerOn("disk=0");
    Trial trial([](std::int32_t, const std::string& text) { ADD_FAILURE() << text; });
    trial.openDriver();
    takeMoves();
    trial.unloadTest(50);
    EXPECT_EQ(takeMoves(), "P101=5 P104=50 M44=1 P101=0 P104=400 M4=0 P101=-48 M4=1 M44=0 M4=1");
}

TEST_F(Steptrial, WithoutASpinstandEveryTaskSaysSo) {
    bench("");
    main.emplace();
    main->show();
    EXPECT_EQ(takeBoxes().size(), 2U);
    EXPECT_EQ(distance().text(), "20");
    click(*main, "HGA down");
    EXPECT_THAT(takeBoxes(), ElementsAre(HasSubstr("0xBFFC0D81\nerror message: Invalid ID")));
}

TEST_F(Steptrial, ASecondStartLeavesTheSpinstandAlone) {
    bench("ASRL1::INSTR K7840 log=" + path("traffic"));
    QLockFile first(QString::fromStdString(path("steptrial.lock")));
    ASSERT_TRUE(first.tryLock());
    const std::string line = "XDG_RUNTIME_DIR='" + directory().string() + "' '" STEPTRIAL "' 2>'" + path("said") + "'";
    EXPECT_NE(std::system(line.c_str()), 0);
    EXPECT_THAT(read("said"), HasSubstr("steptrial is running already"));
    EXPECT_EQ(read("traffic"), "");
}

} // namespace
} // namespace steptrial
