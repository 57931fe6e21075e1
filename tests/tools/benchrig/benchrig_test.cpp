#include "tests/support/operator.h"
#include "tests/support/window_program.h"
#include "tests/tools/spinstand_bench.h"
#include "tools/benchrig/main_window.h"
#include "tools/benchrig/start.h"

#include <gmock/gmock.h>

#include <QDoubleSpinBox>
#include <QMenuBar>
#include <QPlainTextEdit>
#include <QScreen>

namespace benchrig {
namespace {

using rig::Fault;
using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

std::string errorBox(const std::string& number, const std::string& text) {
    return "Error information: Would you want to abort program?\nerror number:  0x" + number +
           "\nerror message: " + text;
}
const std::string kNoAnswer = errorBox("BFFC0D30", "Communication error occured");
const std::string kNoPort = errorBox("BFFC0DF0", "Can't open serial port");

class Benchrig : public testing::Test, protected test::SpinstandBench, protected test::Operator {
protected:
    void start(const std::string& options = "type=k") {
        powerOn(options);
        ASSERT_TRUE(startUp(session));
        main.emplace(session);
        main->show();
        takeTraffic();
    }
    void startAt(const std::string& tab, const std::string& options = "type=k") {
        start(options);
        pressHidden(Qt::ControlModifier | Qt::ShiftModifier);
        turnTo(tab);
    }

    /// With nothing that asks the controller by itself, and a "Yes" for the exit.
    void startTurning() {
        startAt("Diagnostic");
        willAnswer({"15000", "Yes"});
        click(*main, "Spindle Start");
        turnTo("S/S Data");
        takeTraffic();
    }

    QTabBar& tabs() { return *main->findChild<QTabBar*>(); }
    void pressHidden(Qt::KeyboardModifiers keys) { click(find(*main, "lbHide"), Qt::RightButton, keys); }
    void turnTo(const std::string& tab) { clickTab(tabs(), tab); }
    /// Gives the status bar's message afterwards.
    std::string push(const std::string& text) {
        click(*main, text);
        return message();
    }
    std::string message() { return find<QLabel>(*main, "message").text().toStdString(); }
    bool offers(const std::string& text) { return find(*main, text).isEnabled(); }
    bool isChosen(const std::string& text) { return find<QAbstractButton>(*main, text).isChecked(); }
    bool statusShows(const std::string& text) {
        return await([&] { return shows(*window("Status window"), text); });
    }
    /// One of the six rows of biases.
    template <typename Widget>
    Widget& inRow(int row, const QString& text = {}) {
        auto all = main->findChildren<Widget*>();
        all.removeIf([&](Widget* one) { return !text.isEmpty() && one->property("text") != text; });
        return *all.at(row);
    }

    Session session{askToAbort};
    std::optional<MainWindow> main;
};

TEST(BenchrigProgram, OpensTheControllerShowsItsWindowAndCloses) {
    const test::SpinstandBench bench;
    bench.bench("ASRL1::INSTR K7840 log=" + bench.path("traffic"));
    const test::Outcome outcome = test::runUntilWindow(bench, BENCHRIG, "Benchrig Tool");
    EXPECT_EQ(outcome.output, "Benchrig Utility\nBenchrig Tool\n");
    EXPECT_EQ(outcome.exitCode, 0);
    EXPECT_THAT(bench.read("traffic"), HasSubstr("I529\nI3=2\nI9=0\n$$$\n"));
}

TEST_F(Benchrig, SearchesThePortsInTurn) {
    powerOn("", "ASRL3::INSTR");
    willWorkIn("Benchrig Utility", [](QWidget& splash) { look(splash, "benchrig_splash"); });
    EXPECT_TRUE(startUp(session));
    EXPECT_THAT(takeBoxes(), ElementsAre(kNoPort, kNoPort));
    EXPECT_EQ(session.getSpinstandType(), 14);
}

TEST_F(Benchrig, TheOperatorMayEndTheSearch) {
    powerOn("", "ASRL2::INSTR");
    willAnswer({"Yes"});
    EXPECT_FALSE(startUp(session));
    EXPECT_THAT(takeBoxes(), ElementsAre(kNoPort));
    EXPECT_EQ(takeTraffic(), "");
}

TEST_F(Benchrig, SaysThatItsLibraryIsMissing) {
    setenv("K7300_LIBRARIES", directory().c_str(), 1);
    willAnswer({"Yes"});
    EXPECT_FALSE(startUp(session));
    unsetenv("K7300_LIBRARIES");
    EXPECT_THAT(takeBoxes(), ElementsAre(errorBox("BFFF009E", "Unknown Error!!\nCan't convert status.")));
}

TEST_F(Benchrig, AsksForATypeThatTheControllerDoesNotKnow) {
    const std::string title = "Auto Detection Failed !";
    powerOn("type=h set=P855=0");
    willWorkIn(title, [](QWidget& types) { click(types, "Cancel"); });
    EXPECT_FALSE(startUp(session));

    willWorkIn(title, [](QWidget& types) { click(types, "OK"); });
    EXPECT_TRUE(startUp(session));
    EXPECT_THAT(takeBoxes(), IsEmpty());
    EXPECT_FALSE(session.saveSettings());
    EXPECT_THAT(takeBoxes(), ElementsAre(errorBox("BFFC0DFA", "Invalid id")));

    willWorkIn(title, [](QWidget& types) {
        click(types, "K7847A");
        look(types, "benchrig_types");
        click(types, "OK");
    });
    EXPECT_TRUE(startUp(session));
    EXPECT_EQ(machine->value("P855"), 17);
}

TEST_F(Benchrig, ServiceTabsComeWithTheGestureAndGoWithAnyPress) {
    start();
    look(*main, "benchrig_start");
    pressHidden(Qt::ControlModifier);
    click(find(*main, "lbHide"), Qt::LeftButton, Qt::ControlModifier | Qt::ShiftModifier);
    EXPECT_FALSE(tabs().isTabVisible(2));

    pressHidden(Qt::ControlModifier | Qt::ShiftModifier);
    for (int tab = 0; tab < 9; ++tab) {
        turnTo(tabs().tabText(tab).toStdString());
        EXPECT_EQ(tabs().currentIndex(), tab);
        EXPECT_EQ(window("Status window") != nullptr, tab == 1 || tab == 6);
        look(*main, "benchrig_tab" + std::to_string(tab + 1));
    }
    EXPECT_GE(find(*main, "lbHide").x(), tabs().geometry().right());
    EXPECT_GE(find(*main, "lbHide").width(), 30) << "it can be hit";
    turnTo("Stage Control");
    pressHidden({});
    EXPECT_FALSE(tabs().isTabVisible(8));
    EXPECT_TRUE(shows(*main, "Backup"));
    EXPECT_EQ(window("Status window"), nullptr);
}

TEST_F(Benchrig, ExitsAfterAQuestion) {
    start();
    willAnswer({"No", "Yes"});
    main->menuBar()->actions().at(0)->trigger();
    EXPECT_TRUE(main->isVisible());
    EXPECT_EQ(takeTraffic(), "");
    main->close();
    EXPECT_FALSE(main->isVisible());
    EXPECT_EQ(takeTraffic(), "I3=2|I9=0|$$$");
    EXPECT_THAT(takeBoxes(), testing::Each("Confirmation: Do you really want to exit?"));
}

TEST_F(Benchrig, YesInAnErrorBoxEndsTheProgramInTheMiddleOfATask) {
    startAt("Diagnostic");
    machine->fail(Fault::timeOut, "M2=1");
    willAnswer({"5400", "Yes"});
    click(*main, "Spindle Start");
    EXPECT_EQ(takeBoxes().back(), kNoAnswer);
    EXPECT_THAT(takeTraffic(), EndsWith("M2=1|I3=2|I9=0|$$$"));
    EXPECT_FALSE(main->isVisible());
}

TEST_F(Benchrig, BacksUpAndRestores) {
    start();
    willAnswer({"Cancel", path("stand"), path("stand.dat")});
    EXPECT_EQ(push("Backup"), "");
    EXPECT_EQ(takeTraffic(), "");
    EXPECT_EQ(push("Backup"), "backup all of data");
    machine->set("P104", 1);
    EXPECT_EQ(push("Restore"), "restore all of data");
    EXPECT_EQ(machine->value("P104"), 400);
    EXPECT_EQ(takeBoxes().size(), 3U);

    machine->set("P104", 1);
    machine->fail(Fault::refuse, "P104=", rig::Instrument::kAlways);
    willAnswer({path("stand.dat"), "No"});
    EXPECT_EQ(push("Restore"), "") << "no word of success";
    EXPECT_THAT(takeBoxes().back(), testing::AllOf(HasSubstr("BFFC0D72"), HasSubstr("all others are restored")));
}

TEST_F(Benchrig, DiagnosisButtonsActOnTheChosenAxis) {
    startAt("Diagnostic");
    click(*main, "Piezo Stage");
    const struct {
        const char* button;
        const char* command;
        const char* message;
    } cases[] = {
        {"Stage UnLock", "P30=1", "stage was unlocked"},
        {"Stage Lock", "P30=0", "stage was locked"},
        {"Homing", "P900=3", "start homing"},
        {"Servo Off", "#3K", "stage was floated"},
        {"Load", "M4=1", "loaded"},
        {"UnLoad", "M4=0", "unloaded"},
        {"Clamp", "M2=1", "clamp media"},
        {"UnClamp", "M2=0", "release media"},
        {"RESET", "$$$", "reset Spinstand"},
    };
    for (const auto& [button, command, message] : cases) {
        EXPECT_EQ(push(button), message);
        EXPECT_THAT(takeTraffic(), HasSubstr(command));
    }
    machine->fail(Fault::timeOut, "M4=1");
    EXPECT_EQ(push("Load"), "") << "no word of success";
    EXPECT_THAT(takeBoxes(), ElementsAre(kNoAnswer));

    click(*main, "Spindle Motor");
    EXPECT_FALSE(offers("Stage Lock") || offers("Stage UnLock") || offers("Servo Off"));
    click(*main, "All Motors");
    EXPECT_TRUE(offers("Stage Lock") && offers("Stage UnLock") && offers("Servo Off"));
}

TEST_F(Benchrig, ATurningSpindleKeepsTheDangerousButtonsOff) {
    startAt("Diagnostic");
    for (const char* answer : {"Cancel", "", "0", "fast", "500", "-20001"}) {
        willAnswer({answer});
        EXPECT_EQ(push("Spindle Start"), "");
    }
    const auto boxes = takeBoxes();
    EXPECT_EQ(boxes.size(), 9U);
    EXPECT_EQ(boxes.back(), "Error: Out of Range ( 1000- 20000)");
    EXPECT_THAT(takeTraffic(), Not(HasSubstr("=")));

    willAnswer({"-7200"});
    EXPECT_EQ(push("Spindle Start"), "start spindle");
    EXPECT_TRUE(await([&] { return std::abs(machine->value("M595") + 7200) < 1; }));
    EXPECT_TRUE(statusShows("Turning") && statusShows("Clamp"));
    look(*window("Status window"), "benchrig_status");
    click(*main, "All Motors");
    machine->fail(Fault::timeOut, "#5J/");
    click(*main, "Spindle Stop");
    EXPECT_THAT(takeBoxes(), ElementsAre("RPM: Enter target RPM(+/-:CW/CCW)", kNoAnswer));
    EXPECT_FALSE(offers("UnClamp") || offers("Homing") || offers("Servo Off") || offers("RESET"));

    EXPECT_EQ(push("Spindle Stop"), "stop spindle");
    EXPECT_TRUE(statusShows("Stop"));
    EXPECT_TRUE(offers("UnClamp") && offers("Homing") && offers("Servo Off") && offers("RESET"));
}

TEST_F(Benchrig, NoTabResetsOrSavesUnderATurningSpindle) {
    const std::pair<const char*, const char*> buttons[] = {
        {"S/S Data", "Backup"},    {"S/S Data", "Restore"}, {"DAC Bias Adj.", "Save"},  {"Phase Offs.", "Adjust"},
        {"Phase Offs.", "Finish"}, {"Clamp Size", "SAVE"},  {"Spinstand Type", "SAVE"}, {"All Reset", "All Reset"}};
    startAt("Diagnostic");
    willAnswer({"15000"});
    for (const std::string spindle : {"Spindle Start", "Spindle Stop"}) {
        turnTo("Diagnostic");
        click(*main, spindle);
        for (const auto& [tab, button] : buttons) {
            turnTo(tab);
            EXPECT_EQ(offers(button), spindle == "Spindle Stop") << tab << ", " << button;
            if (spindle == "Spindle Start" && button == std::string("Backup")) look(*main, "benchrig_turning");
        }
    }
    EXPECT_EQ(takeBoxes().size(), 1U);
}

TEST_F(Benchrig, TheExitLiftsTheHeadAndStopsTheSpindleBeforeItsReset) {
    for (const std::string stuck : {"nothing", "M4=0"}) {
        startAt("Diagnostic", "fail=refuse:" + stuck);
        willAnswer({"15000", "Yes"});
        click(*main, "Spindle Start");
        machine->fail(Fault::refuse, "#5J/");
        main->close();
        EXPECT_THAT(takeTraffic(), testing::AllOf(HasSubstr("M4=0|I576=1000|#5J/|I576=1000|#5J/|M595"),
                                                  EndsWith("#5K|I569=0|I3=2|I9=0|$$$")));
        EXPECT_EQ(takeBoxes().size(), 2U);
    }
}

TEST_F(Benchrig, TheExitLeavesADiskClampedThatDoesNotStop) {
    startTurning();
    machine->set("M595", 15000);
    machine->damageAnswers("M595", 1);
    main->close();
    EXPECT_THAT(takeTraffic(), testing::AllOf(HasSubstr("M4=0|I576=1000|#5J/|M595"), Not(HasSubstr("$$$"))));
    EXPECT_EQ(machine->value("M12"), 1);
    EXPECT_EQ(takeBoxes().size(), 2U);
}

TEST_F(Benchrig, TheExitDoesNotWaitLongForADeadLine) {
    startTurning();
    machine->pullCableAfter(0);
    main->close();
    EXPECT_EQ(takeTraffic(), "M4=0|M4=0");
    EXPECT_EQ(takeBoxes().size(), 2U);
}

TEST_F(Benchrig, TheStatusWindowStandsBesideTheMainOneAsFarAsTheScreenGoes) {
    start();
    const QRect screen = main->screen()->availableGeometry();
    const auto statusBeside = [&](QPoint topRight) {
        turnTo("S/S Data");
        main->move(topRight - QPoint(main->frameGeometry().width() - 1, 0));
        turnTo("Diagnostic");
        return window("Status window")->frameGeometry();
    };
    EXPECT_TRUE(screen.contains(statusBeside(screen.bottomRight() - QPoint(50, 50))));
    EXPECT_LE((statusBeside({300, 40}).topLeft() - QPoint(300, 40)).manhattanLength(), 5) << "a border or so";
}

TEST_F(Benchrig, AFailedPollIsReportedOnceAndStops) {
    startAt("Diagnostic", "type=h");
    EXPECT_TRUE(statusShows("Lockdown") && statusShows("T-Plate Axis") && statusShows("Unload"));
    machine->pullCableAfter(0);
    ASSERT_TRUE(await([&] { return !message().empty(); }));
    EXPECT_THAT(takeBoxes(), ElementsAre(kNoAnswer));
    EXPECT_FALSE(shows(*window("Status window"), "Lockdown"));

    machine->plugCable();
    takeTraffic();
    int beats = 0;
    widgets::Poll metronome(*main, std::chrono::milliseconds(500), [&] { ++beats; });
    metronome.start();
    ASSERT_TRUE(await([&] { return beats > 3; }));
    EXPECT_EQ(takeTraffic(), "");
    turnTo("S/S Data");
    turnTo("Diagnostic");
    EXPECT_TRUE(statusShows("Lockdown"));
}

TEST_F(Benchrig, MovesAnAxisOnlyToANumber) {
    startAt("Stage Control");
    willAnswer({"12mm", "OK", "", "123456"});
    click(*main, "Piezo Stage");
    click(*main, "Piezo Stage");
    EXPECT_THAT(takeTraffic(), Not(HasSubstr("=")));
    click(*main, "Piezo Stage");
    EXPECT_THAT(takeTraffic(), HasSubstr("P11=2|P103=12|&1B2R"));
    EXPECT_TRUE(statusShows("120000"));
    EXPECT_EQ(takeBoxes().back(), "Target position: HLM stage target count.(unit cts)");
}

TEST_F(Benchrig, ATestOutputLastsAsLongAsItsTick) {
    startAt("DAC Bias Adj.", "set=I329=100.125");
    EXPECT_EQ(inRow<QDoubleSpinBox>(3).text(), "100.125");
    click(inRow<QCheckBox>(3, "-"));
    EXPECT_EQ(message(), "DAC bias negative pol check");
    click(inRow<QCheckBox>(3, "+"));
    EXPECT_FALSE(inRow<QCheckBox>(3, "-").isChecked());
    click(inRow<QCheckBox>(3, "+"));
    EXPECT_EQ(takeTraffic(), "I329=-3176.875000|I329=3377.125000|I329=100.125000");

    click(inRow<QCheckBox>(3, "+"));
    machine->fail(Fault::timeOut, "I329");
    click(inRow<QCheckBox>(3, "+"));
    EXPECT_THAT(takeBoxes(), ElementsAre(kNoAnswer));
    EXPECT_TRUE(inRow<QCheckBox>(3, "+").isChecked());
    type(*inRow<QDoubleSpinBox>(3).findChild<QLineEdit*>(), "7");
    turnTo("Phase Offs.");
    EXPECT_EQ(machine->value("I329"), 100.125) << "not what was typed and never applied";
    EXPECT_FALSE(inRow<QCheckBox>(3, "+").isChecked());
}

TEST_F(Benchrig, AppliesAndSavesBiases) {
    startAt("DAC Bias Adj.", "type=h");
    type(*inRow<QDoubleSpinBox>(0).findChild<QLineEdit*>(), "-12");
    click(inRow<QPushButton>(0, "Apply"));
    EXPECT_EQ(takeTraffic(), "I279=-12.000000");
    click(inRow<QCheckBox>(5, "+"));

    willAnswer({"No", "Yes"});
    EXPECT_EQ(push("Save"), "");
    EXPECT_THAT(takeTraffic(), Not(HasSubstr("SAVE")));
    EXPECT_EQ(push("Save"), "DAC data have been saved completely");
    EXPECT_FALSE(inRow<QCheckBox>(5, "+").isChecked());
    EXPECT_THAT(takeBoxes(), testing::Each("Comfirmation: Do you really want to save?"));

    turnTo("Phase Offs.");
    EXPECT_EQ(push("Adjust"), "phase offset balance command was sent successfully");
    EXPECT_EQ(push("Finish"), "reset Spinstand");
    EXPECT_THAT(takeTraffic(), EndsWith("P10=0#1o0#2o0#3o0|$$$|I3=2"));
    EXPECT_EQ(machine->execute("I279 I329"), "-12\r0\r");
}

TEST_F(Benchrig, ABiasIsSentAsItWasTypedOrNotAtAll) {
    startAt("DAC Bias Adj.", "set=I179=7");
    auto& box = inRow<QDoubleSpinBox>(0);
    auto& field = *box.findChild<QLineEdit*>();
    for (const std::string wrong : {"12,5", "40000", "-"}) {
        type(field, wrong);
        press(box, Qt::Key_Return);
        click(inRow<QPushButton>(0, "Apply"));
        EXPECT_THAT(takeBoxes(), ElementsAre("Error: \"" + wrong + "\" is not a number from -32768 to 32768."));
        EXPECT_EQ(box.text(), "7");
    }
    EXPECT_EQ(takeTraffic(), "");

    click(inRow<QCheckBox>(0, "+"));
    type(field, "12,5");
    click(inRow<QCheckBox>(0, "+"));
    EXPECT_EQ(takeBoxes().size(), 1U);
    EXPECT_TRUE(inRow<QCheckBox>(0, "+").isChecked());
    type(field, "1e3");
    press(box, Qt::Key_Up);
    click(inRow<QPushButton>(0, "Apply"));
    EXPECT_EQ(takeTraffic(), "I179=3284.000000|I179=1001.000000");
}

TEST_F(Benchrig, SavesOnlyAClampSizeThatWasTaken) {
    startAt("Clamp Size", "set=M954=30");
    auto& diameter = find<QLineEdit>(*main, "Clamp diameter:");
    EXPECT_TRUE(isChosen("other"));
    EXPECT_EQ(diameter.text(), "30");

    for (const char* wrong : {"wide", "41"}) {
        type(diameter, wrong);
        EXPECT_EQ(push("SAVE"), "");
    }
    EXPECT_THAT(takeBoxes(),
                ElementsAre("Error: \"wide\" is not a valid number.", errorBox("BFFC0DF5", "Invalid Paramete(s)")));
    EXPECT_EQ(takeTraffic(), "M954|M954");

    type(diameter, "20");
    EXPECT_EQ(push("SAVE"), "clamp size has been changed");
    EXPECT_TRUE(isChosen("2.5 inch"));
    EXPECT_FALSE(diameter.isEnabled());
    click(*main, "1.8 inch");
    click(*main, "SAVE");
    EXPECT_THAT(takeTraffic(), testing::AllOf(HasSubstr("M954=12.000000"), EndsWith("SAVE|M954")));
}

TEST_F(Benchrig, SavesOnlyATypeOfTheFamily) {
    startAt("Spinstand Type");
    EXPECT_TRUE(isChosen("K7840C-AP"));
    EXPECT_FALSE(offers("K7842A") || offers("K7847A"));
    click(*main, "QM27");
    EXPECT_EQ(push("SAVE"), "");
    EXPECT_THAT(takeBoxes(), ElementsAre(errorBox("BFFC0DFB", "spinstand type mismatch")));
    EXPECT_EQ(takeTraffic(), "");
    EXPECT_TRUE(isChosen("K7840C-AP"));

    click(*main, "K7840C");
    EXPECT_EQ(push("SAVE"), "spinstand type has been changed");
    EXPECT_THAT(takeTraffic(), testing::AllOf(HasSubstr("M955=13"), EndsWith("SAVE")));
}

TEST_F(Benchrig, ListsDirectCommandsNewestFirst) {
    startAt("Direct Control");
    auto& command = find<QLineEdit>(*main, "Command");
    enter(command, "P77=5");
    EXPECT_EQ(takeTraffic(), "");
    click(*main, "Send Command");
    type(command, "P77");
    click(*main, "Query Command");
    EXPECT_EQ(find<QPlainTextEdit>(*main, "Traffic").toPlainText(),
              " Send    | Receive\n---------+---------\nP77\t | 5\nP77=5\t |");
    EXPECT_EQ(find<QComboBox>(*main, "Command").itemText(1), "P77=5");
    look(*main, "benchrig_tab8");
}

TEST_F(Benchrig, NoticesASpindleThatADirectCommandHasStarted) {
    startAt("Direct Control");
    const auto offersBackupAfter = [&](const std::string& command, double velocity) {
        turnTo("Direct Control");
        type(find<QLineEdit>(*main, "Command"), command);
        click(*main, "Send Command");
        EXPECT_TRUE(await([&] { return machine->value("M595") <= velocity; }));
        machine->damageAnswers("M595", 1);
        turnTo("S/S Data");
        return offers("Backup");
    };
    EXPECT_TRUE(offersBackupAfter("M2=1 I522=200", 0));
    EXPECT_FALSE(offersBackupAfter("#5J-", -1000));
    willAnswer({"Yes"});
    main->close();
    EXPECT_THAT(takeTraffic(), testing::AllOf(HasSubstr("M4=0|I576=1000|#5J/"), EndsWith("$$$")));
    EXPECT_EQ(takeBoxes().size(), 1U);
}

TEST_F(Benchrig, ClearsTheControllerOnlyAfterAQuestion) {
    startAt("All Reset");
    willAnswer({"Cancel", "OK"});
    EXPECT_EQ(push("All Reset"), "");
    EXPECT_EQ(takeTraffic(), "");
    EXPECT_EQ(push("All Reset"), "all of data have been cleared");
    EXPECT_EQ(machine->value("M955"), 0);
    EXPECT_EQ(takeBoxes().back(), "Confirmation: Command was successful");
}

} // namespace
} // namespace benchrig
