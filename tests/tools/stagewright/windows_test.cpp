#include "tests/support/operator.h"
#include "tests/support/window_program.h"
#include "tests/tools/stagewright/stagewright_fixture.h"
#include "tools/stagewright/windows/windows.h"

#include <QTableWidget>

namespace stagewright {
namespace {

using namespace setting;
namespace bit = spinstand::micro::bit;
using std::int16_t;
using std::int32_t;

constexpr char kMainMenu[] = "Micro Stagewright : Main Menu", kOperationCheck[] = "Micro Stagewright : Operation Check",
               kSettings[] = "Micro Stagewright : Settings",
               kPiezoInformation[] = "Micro Stagewright : Piezo Information",
               kPositions[] = "Micro Stagewright : Measurement Position Settings",
               kStageConfiguration[] = "Micro Stagewright : Stage Configuration",
               kService[] = "Micro Stagewright (Service use only)", kFactory[] = "Micro Stagewright (Factory use only)",
               kVersionData[] = "Version Data (Factory use only)", kPiezoData[] = "Piezo Data (Factory use only)",
               kPiezoControl[] = "Piezo Control Data (Factory use only)",
               kPiezoAdjust[] = "Piezo DAC Adjust (Factory use only)",
               kSpinstandData[] = "Spinstand Data (Factory use only)",
               kSpindleData[] = "Spindle Data (Factory use only)", kStageData[] = "Stage Data (Factory use only)",
               kBacklash[] = "Stage Backlash Compensation Data";

const auto kDriverFailure = StartsWith("Stagewright: K7849A: ");

/// Stands where the main menu would, on the driver object that the test can ask, too.
struct Host : DeviceWindow {
    explicit Host(Device& device) : DeviceWindow(nullptr, device, "") {}
};

class StagewrightWindows : public StagewrightFixture, protected test::Operator {
protected:
    /// Works in the window that `opener` shows, and leaves it by the button `exit` if there is one.
    void in(const std::string& title, const Action& opener, const Action& work, const std::string& exit = "Return") {
        willWorkIn(title, [&](QWidget& window) {
            QWidget* const outer = std::exchange(here, &window);
            window.activateWindow();
            EXPECT_TRUE(await([&] { return window.isActiveWindow(); }));
            work();
            if (!exit.empty()) push(exit);
            here = outer;
        });
        opener();
    }
    Action button(const std::string& text) {
        return [=, this] { push(text); };
    }
    template <typename Show, typename... Arguments>
    Action opening(Show show, Arguments... arguments) {
        return [=, this] {
            Host host(*stand);
            show(host, arguments...);
        };
    }
    Action startWindow() {
        stand.reset();
        start = makeStartWindow(typeFile());
        start->show();
        here = start.get();
        return button("Open");
    }
    static std::filesystem::path typeFile() {
        return QApplication::applicationDirPath().toStdString() + "/Stagewright.ini";
    }

    /// "Frame/Control" looks only in that frame.
    template <typename Widget>
    Widget& control(const std::string& name) {
        const auto slash = name.rfind('/');
        if (slash == name.npos) return find<Widget>(*here, name);
        return find<Widget>(find<QGroupBox>(*here, name.substr(0, slash)), name.substr(slash + 1));
    }
    void push(const std::string& name) { click(control<QAbstractButton>(name)); }
    QLineEdit& field(const std::string& name) { return control<QLineEdit>(name); }
    std::string text(const std::string& name) { return field(name).text().toStdString(); }
    void enter(const std::string& name, const std::string& entry) { Operator::enter(field(name), entry); }
    void pick(const std::string& name, const std::string& entry) { Operator::pick(control<QComboBox>(name), entry); }
    std::string picked(const std::string& name) { return control<QComboBox>(name).currentText().toStdString(); }
    bool isChosen(const std::string& name) { return control<QAbstractButton>(name).isChecked(); }
    bool comesToShow(const std::string& name, const std::string& state) {
        return await([&] { return text(name) == state; });
    }
    void gesture(Qt::MouseButton button, Qt::KeyboardModifiers keys = Qt::ControlModifier | Qt::ShiftModifier) {
        click(*here->childAt(2, 2), button, keys);
    }
    void look(const std::string& name) { Operator::look(*here, "stagewright_" + name); }
    void sense(const spinstand::micro::Bit& signal, bool isActive) {
        device->change([&](DeviceState& state) { state.set(signal, isActive); });
    }

    /// Exports, lets `change` spoil what was exported, and imports it again.
    void exportAndImport(const std::string& subject, const Action& change) {
        const std::string file = environment.directory() / subject;
        willAnswer({file});
        push("Export");
        change();
        willAnswer({file + ".csv"});
        push("Import");
        EXPECT_THAT(takeBoxes(), ElementsAre("Export " + subject + ": file", "Import " + subject + ": file"));
    }

    /// A field goes to the driver at once, to a file and back, and to the settings memory only with Save.
    void expectStored(const std::string& subject, const std::string& name, const Setting& setting,
                      const std::string& entry, const Variant& meaning, std::size_t index = 0) {
        SCOPED_TRACE(name);
        const std::string before = text(name);
        enter(name, entry);
        EXPECT_EQ(get(setting).at(index), meaning);
        const std::string after = text(name);
        exportAndImport(subject, [&] {
            push("Recall");
            EXPECT_EQ(text(name), before);
        });
        EXPECT_EQ(text(name), after);
        push("Save");
        enter(name, before);
        push("Recall");
        EXPECT_EQ(text(name), after);
    }

    void expectViewOnly() {
        for (const char* hidden : {"Save", "Recall", "Import", "Export", "Advanced"})
            EXPECT_FALSE(shows(*here, hidden)) << hidden;
        for (const QLineEdit* each : here->findChildren<QLineEdit*>())
            EXPECT_TRUE(each->isReadOnly()) << each->text().toStdString();
    }

    QWidget* here = nullptr;
    std::unique_ptr<QDialog> start;
};

// Start window and menus

TEST(StagewrightProgram, ShowsItsStartWindow) {
    const test::Environment environment;
    const test::Outcome outcome = test::runUntilWindow(environment, STAGEWRIGHT, "Micro Stagewright");
    EXPECT_EQ(outcome.exitCode, 0);
    EXPECT_EQ(outcome.output, "Micro Stagewright\n");
}

TEST_F(StagewrightWindows, TheMenuRevealsItsLevelsAndClosesTheSpinstand) {
    const Action open = startWindow();
    look("start");
    const auto level = [this] { return shows(*here, "Service Settings") + shows(*here, "Piezo Adjust"); };
    in(
        kMainMenu, open,
        [&] {
            look("menu");
            gesture(Qt::RightButton, Qt::ControlModifier);
            EXPECT_EQ(level(), 0);
            const std::pair<Qt::MouseButton, int> steps[] = {
                {Qt::LeftButton, 0}, {Qt::RightButton, 1}, {Qt::RightButton, 0}, {Qt::RightButton, 1},
                {Qt::LeftButton, 2}, {Qt::RightButton, 2}, {Qt::LeftButton, 1},  {Qt::LeftButton, 2}};
            for (const auto& [mouseButton, expected] : steps) {
                gesture(mouseButton);
                EXPECT_EQ(level(), expected);
            }
            look("menu_full");
            press(*here, Qt::Key_Escape);
            EXPECT_TRUE(here->isVisible());

            in(kPositions, button("Measurement Position Settings"), [&] { EXPECT_TRUE(shows(*here, "Save")); });
            in(kService, button("Service Operations"), [&] { EXPECT_TRUE(shows(*here, "Stage Jog")); });
            in(kService, button("Service Settings"),
               [&] { EXPECT_EQ(control<QComboBox>("Spinstand Type").count(), 3); });
            in(kPiezoAdjust, button("Piezo Adjust"), [] {});
            in(kFactory, button("Factory Settings"), [&] {
                look("factory");
                in(kVersionData, button("Version"), [] {});
                in(kPiezoData, button("Piezo Settings"), [] {});
                in(kSpinstandData, button("Spinstand Settings"), [&] { EXPECT_TRUE(shows(*here, "Save")); });
            });
            sent();
        },
        "Close");
    EXPECT_EQ(sent(), "02");
    in(
        kMainMenu, open, [&] { EXPECT_EQ(level(), 0); }, "Close");
}

TEST_F(StagewrightWindows, AFailedOpenIsToldAndCanBeTriedAgain) {
    const Action open = startWindow();
    unregisterLibrary("vmxt7849_32.dll");
    open();
    EXPECT_THAT(takeBoxes(), ElementsAre(HasSubstr("k7300register vmxt7849_32")));

    registerLibrary("vmxt7849_32.dll");
    device->vanishAfter(0);
    open();
    EXPECT_THAT(takeBoxes(), ElementsAre(kDriverFailure));

    device->plugIn();
    in(
        kMainMenu, open, [] {}, "Close");
    push("Exit");
    EXPECT_FALSE(start->isVisible());
}

TEST_F(StagewrightWindows, EveryOperationCheckBeginsAtHome) {
    in(
        kMainMenu, startWindow(),
        [&] {
            device->fail(Fault::refuse, "01");
            push("Operation Check");
            EXPECT_THAT(takeBoxes(), ElementsAre(kDriverFailure));

            in(kOperationCheck, button("Operation Check"), button("Load"));
            in(kOperationCheck, button("Operation Check"), [&] { EXPECT_EQ(text("State/State"), "HOME(OFF)"); });
        },
        "Close");
}

// Operation check

TEST_F(StagewrightWindows, TheHeadIsMovedOnlyWhileItIsOnTheDisk) {
    in(kOperationCheck, opening(showOperationCheck), [&] {
        look("check_home");
        EXPECT_EQ(text("Media Change OK?"), "Yes");
        for (const char* place : {"Inner", "Outer", "Pos1", "Pos2", "Pos3"})
            EXPECT_FALSE(control<QPushButton>(place).isEnabled()) << place;

        push("Load");
        EXPECT_EQ(text("State/State"), "LOADED");
        EXPECT_EQ(text("Spindle"), "RUN");
        EXPECT_EQ(text("Media Change OK?"), "No");
        for (const std::string place : {"Inner", "Outer", "Pos1", "Pos3", "Pos2"}) {
            push(place);
            EXPECT_EQ(text("Radius"), text(place + " Radius"));
        }
        look("check_loaded");

        type(field("Pos2 Radius"), "35");
        push("Pos2");
        EXPECT_DOUBLE_EQ(headRadius(), 0.035);
        push("Pos1");
        enter("Pos2 Radius", "99");
        push("Pos2");
        EXPECT_THAT(takeBoxes(), ElementsAre(kDriverFailure));
        EXPECT_EQ(text("Pos2 Radius"), "35.00");

        push("Unload");
        EXPECT_FALSE(control<QPushButton>("Pos1").isEnabled());
        push("Reset");
        EXPECT_EQ(text("Pos2 Radius"), "32.11");
    });
}

TEST_F(StagewrightWindows, TheSpindleTakesItsSpeedAndItsStateAtHome) {
    in(kOperationCheck, opening(showOperationCheck), [&] {
        enter("Speed", "7200");
        push("Faster");
        EXPECT_EQ(text("Speed"), "10000");
        push("Slower");
        enter("Speed", "20000");
        EXPECT_THAT(takeBoxes(), ElementsAre(kDriverFailure));
        EXPECT_EQ(text("Speed"), "7200");

        EXPECT_EQ(picked("Spindle Setting at Home"), "Off (i.e. Media Change)");
        pick("Spindle Setting at Home", "Run");
        EXPECT_EQ(text("State/State"), "HOME(RUN)");
        sent();
        pick("Spindle Setting at Home", "Run");
        EXPECT_THAT(device->log("03"), ElementsAre("03 02")) << "the chosen entry acts, too";
    });
}

TEST_F(StagewrightWindows, TheHiddenFramesSwitchSpindleAndLoaderByHand) {
    in(kOperationCheck, opening(showOperationCheck), [&] {
        EXPECT_FALSE(shows(*here, "Head Loader"));
        gesture(Qt::RightButton);
        push("Spindle State/Run");
        EXPECT_EQ(text("Clamp") + ", " + text("Motor"), "Clamp On, Motor On");
        look("check_by_hand");
        push("Standby");
        EXPECT_EQ(text("Clamp") + ", " + text("Motor"), "Clamp On, Motor Off");
        push("Off");
        EXPECT_EQ(text("Clamp"), "Clamp Off");
        push("Up (unload)");
        EXPECT_EQ(text("Loader"), "Unload");
        push("Dn (load)");
        EXPECT_EQ(text("Loader"), "Load");

        EXPECT_TRUE(shows(*here, "Unload the head first: Standby stops the disk under it."));
        push("Load");
        push("Standby");
        EXPECT_THAT(environment.takeHarm(), testing::SizeIs(1)) << "as the window warns";
        push("Unload");
        gesture(Qt::RightButton);
        EXPECT_FALSE(shows(*here, "Head Loader"));
    });

    device->fail(Fault::refuse, "49");
    stand->probeHeadLoader();
    initializeOrReset(*stand);
    in(kOperationCheck, opening(showOperationCheck), [&] {
        gesture(Qt::RightButton);
        sent();
        push("Up (unload)");
        EXPECT_EQ(text("Loader"), "Load");
        EXPECT_THAT(device->log("4A"), IsEmpty());
    });
}

TEST_F(StagewrightWindows, AnInterlockIsToldOnceAndClosesTheOperationCheck) {
    in(
        kOperationCheck, opening(showOperationCheck),
        [&] {
            sense(bit::kCoverIsOpen, true);
            EXPECT_TRUE(comesToShow("Outer Cover", "Open"));
            sense(bit::kEmergency, true);
            EXPECT_TRUE(await([&] { return !here->isVisible(); }));
        },
        "");
    EXPECT_THAT(takeBoxes(), ElementsAre("Stagewright: Interlock is detected."));
}

TEST_F(StagewrightWindows, ALostConnectionNeverLooksHarmless) {
    in(kOperationCheck, opening(showOperationCheck), [&] {
        push("Load");
        device->vanishAfter(0);
        for (const char* polled : {"Status", "Emergency", "Outer Cover"})
            EXPECT_TRUE(comesToShow(polled, "UNKNOWN")) << polled;
        EXPECT_THAT(takeBoxes(), IsEmpty());

        enter("Speed", "5400");
        EXPECT_THAT(takeBoxes(), Not(IsEmpty()));
        EXPECT_EQ(text("Speed") + text("Radius"), "");
        EXPECT_EQ(text("Spindle"), "UNKNOWN");
        EXPECT_EQ(text("Media Change OK?"), "No");
        look("check_lost");
    }); // and the field lets him reach Return
}

TEST_F(StagewrightWindows, SettingsWaitForSet) {
    const Action work = [&] {
        look("settings");
        EXPECT_EQ(text("Face") + ", " + text("Index Polarity") + ", " + text("Max"), "UP, Falling, 47.50");
        const Values area = get(dataArea());
        enter("Inner Radius", "20");
        enter("Max Track #", "1000");
        type(field("Track Pitch"), "2");
        press(field("Track Pitch"), Qt::Key_Tab);
        EXPECT_EQ(text("Outer Radius"), "22.00");
        EXPECT_EQ(get(dataArea()), area);
        push("Data Area/Set");
        EXPECT_EQ(get(dataArea()), (Values{0.02, 1000, 2e-6}));

        enter("Inner Radius", "21");
        push("Data Area/Reset");
        EXPECT_EQ(text("Outer Radius"), "22.00");
        enter("Track Pitch", "0");
        push("Data Area/Set");
        EXPECT_THAT(takeBoxes(), ElementsAre(kDriverFailure));
        EXPECT_EQ(text("Track Pitch"), "2.000");

        push("Restriction OFF");
        enter("Load/Radius", "50");
        enter("Unload/Radius", "25");
        push("Load/Unload Position/Set");
        EXPECT_DOUBLE_EQ(value<double>(loadPosition(SSLOADCONF_UNLOAD)), 0.025);
        exportAndImport("Setting", [&] { push("Restriction OFF"); });
        EXPECT_TRUE(isChosen("Restriction OFF"));
    };
    in(kOperationCheck, opening(showOperationCheck), [&] {
        in(kSettings, button("Setting"), work);
        EXPECT_EQ(text("Load Radius"), "50.00");
    });
}

TEST_F(StagewrightWindows, TheOperatorMayReadVersionAndResolution) {
    in(kOperationCheck, opening(showOperationCheck), [&] {
        push("Load");
        push("Inner");
        in(kPiezoInformation, button("Piezo Info"), [&] {
            look("piezo_resolution");
            EXPECT_EQ(text("Resolution") + ", " + text("Radius") + ", " + text("Skew"), "1.023, 20.23, -12.05");
            expectViewOnly();
        });
        in("Micro Stagewright : Version Information", button("Version"), [&] {
            look("version");
            EXPECT_EQ(text("Firmware Revision"), "K7849 1.00");
            expectViewOnly();
        });
    });
}

// Configuration

TEST_F(StagewrightWindows, AStopperShowsItsRadiusAndKeepsItsExactAngle) {
    set(stopperAngle(STOPPERPOS_OD), {43.312345});
    in(kPositions, opening(showMeasurementPositions, Mode::edit), [&] {
        look("positions");
        click(field("Outer/Stopper"));
        click(field("Inner/Stopper"));
        EXPECT_EQ(value<double>(stopperAngle(STOPPERPOS_OD)), 43.312345);

        expectStored("Customer Configuration", "Inner/Stopper", stopperAngle(STOPPERPOS_ID), "60", 60.0);
        enter("Inner/Stopper", "70.28");
        EXPECT_EQ(text("Inner/Radius"), "20.23");

        willAnswer({"Cancel", "Cancel"});
        push("Export");
        push("Import");
        EXPECT_EQ(takeBoxes().size(), 2u);
        EXPECT_EQ(value<double>(stopperAngle(STOPPERPOS_ID)), 70.28) << "the file from before was imported";
    });
}

TEST_F(StagewrightWindows, CancelUndoesTheStageConfigurationAndOkKeepsIt) {
    const Setting gap = stageConfiguration(STAGECONF_OFFSET), reference = stageConfiguration(STAGECONF_STAGE_TO_REF);
    const Values before = get(reference);
    in(kPositions, opening(showMeasurementPositions, Mode::edit), [&] {
        EXPECT_TRUE(field("Reference - Gap").isReadOnly());
        in(
            kStageConfiguration, button("Advanced"),
            [&] {
                look("stage_configuration");
                enter("Stage Center - Reference", "51");
                exportAndImport("Customer Stage Configuration", [&] { enter("Stage Center - Reference", "52"); });
                EXPECT_EQ(value<double>(reference), 51);
                type(field("Reference - Gap"), "2");
            },
            "Cancel");
        EXPECT_EQ(get(reference), before);
        EXPECT_EQ(value<double>(gap), 0);

        in(
            kStageConfiguration, button("Advanced"), [&] { type(field("Reference - Gap"), "1.5"); }, "OK");
        EXPECT_EQ(text("Reference - Gap"), "1.500");
    });
}

TEST_F(StagewrightWindows, TheFactorySetsTheIdentity) {
    in(kVersionData, opening(showVersion, Mode::edit), [&] {
        look("version_factory");
        EXPECT_TRUE(field("Driver Revision").isReadOnly());
        enter("Spinstand Serial Number", "00123");
        enter("Hardware Revision", "C");
        push("Save");
        enter("Spinstand Serial Number", "unsaved");
        push("Recall");
        EXPECT_EQ(text("Spinstand Serial Number") + text("Hardware Revision"), "00123C");
    });
}

TEST_F(StagewrightWindows, TheFactorySetsSpinstandSpindleAndStage) {
    in(kSpinstandData, opening(showSpinstandData, Mode::edit), [&] {
        EXPECT_EQ(device->log("3B").size(), 1u) << "the type that is shown is sent back, once";
        look("spinstand");
        EXPECT_EQ(picked("Spindle Driver/Spindle"), "CW");
        expectStored("Spinstand Configuration", "max. radius", diskSize(), "46", 46.0, 1);
        pick("Head Face", "DOWN");
        pick("Spinstand Type", "7200rpm 2.5inch Vertical");
        push("Unknown Setting");
        EXPECT_EQ(device->state().faceDown, 1u);
        EXPECT_EQ(device->state().type, 0u);
        EXPECT_TRUE(value<bool>(settingUnknown()));

        in(kSpindleData, button("Spindle"), [&] {
            look("spindle");
            EXPECT_EQ(text("RefFreq"), "12.0960E+6");
            pick("RefClock", "External");
            pick("Driver", "K7849-47306");
            EXPECT_EQ(value<int16_t>(spindleProperty(2)), 2);
            EXPECT_EQ(value<int16_t>(spindleProperty(6)), 4) << "by its id, not its place";
            expectStored("Spindle Property", "tLockSettle", spindleProperty(12), "35", 35);
            enter("max.", "12000");
            EXPECT_EQ(get(spindleSpeedRange()), (Values{4000, 12000}));
        });
        in(kStageData, button("Stage"), [&] {
            look("stage");
            EXPECT_FALSE(shows(*here, "nBacklash"));
            expectStored("Stage Property", "tMotorOff", stageProperty(10), "25", 25);
            in(kBacklash, button("Backlash Compensation Settings"), [&] {
                look("backlash");
                expectStored("Backlash Compensation Data", "C (OD to inner)", backlashCount(2), "-12", -12);
                enter("C (OD to inner)", "70000");
                EXPECT_THAT(takeBoxes(), ElementsAre(kDriverFailure));
                EXPECT_EQ(text("C (OD to inner)"), "-12") << "which is what Save would store";
            });
        });
    });
}

// Piezo

TEST_F(StagewrightWindows, ACalibrationIsSentWholeAndControlDataCanBeUndone) {
    const Values control = {1e-9, 0.002, 3.0, 4e-8, 5e-4, 6e-7, 0.007, 800.0, 9e-8, 1e-3};
    set(piezoControl(), control);
    in(kPiezoData, opening(showPiezoData), [&] {
        look("piezo_data");
        Values calibration = get(piezoCalibration());
        enter("Coef #2", "1e-8");
        enter("Position Min.", "-4e-6");
        calibration[6] = 1e-8;
        calibration[2] = -4e-6;
        EXPECT_EQ(get(piezoCalibration()), calibration);

        EXPECT_TRUE(field("Ks #1").isReadOnly());
        in(
            kPiezoControl, button("Advanced"),
            [&] {
                look("piezo_control");
                EXPECT_FALSE(shows(*here, "Tstep #1"));
                enter("Ks #1", "700");
                Values edited = control;
                edited[7] = 700.0;
                exportAndImport("Piezo Control Data", [&] { enter("Ta #0", "1"); });
                EXPECT_EQ(get(piezoControl()), edited);
            },
            "Cancel");
        EXPECT_EQ(get(piezoControl()), control);
        in(
            kPiezoControl, button("Advanced"), [&] { enter("Ks #1", "700"); }, "OK");
        EXPECT_EQ(text("Ks #1"), "700.0");

        expectStored("Piezo Data", "Piezo Serial", piezoSerial(), "P 17,\"b\"", "P 17,\"b\"");
    });
}

TEST_F(StagewrightWindows, ThePiezoLoopIsAdjustedWhileItsBalanceIsWatched) {
    set(piezoLoop(), {true});
    sent();
    in(kPiezoAdjust, opening(showPiezoAdjust), [&] {
        EXPECT_THAT(device->log("E5"), ElementsAre("E5 01")) << "the state that is shown is sent back";
        EXPECT_EQ(text("Loop Status"), "Balanced");
        look("piezo_adjust");
        push("Piezo Loop Close");
        EXPECT_EQ(device->state().piezoLoop, 0u);
        enter("DAC #4", "77");
        exportAndImport("Piezo Adjust Data", [&] { enter("DAC #4", "1"); });
        EXPECT_EQ(device->state().dacs[4], 77u);
        device->vanishAfter(0);
        EXPECT_TRUE(comesToShow("Loop Status", "Unbalance"));
    });
}

// Service

TEST_F(StagewrightWindows, TheServiceEngineerDrivesEveryActuator) {
    in(
        kService, opening(showServiceOperations),
        [&] {
            look("service");
            EXPECT_TRUE(control<QPushButton>("Return").hasFocus()) << "a stray key must move nothing";
            push("Up (Unload)");
            enter("Speed", "5400");
            push("Run");
            EXPECT_TRUE(comesToShow("State", "RUN"));
            EXPECT_EQ(value<int32_t>(serviceSpeed()), 5400);
            push("Inner");
            EXPECT_TRUE(comesToShow("Inner Sensor", "INNER"));
            EXPECT_EQ(text("Home Sensor") + text("Outer Sensor"), "");
            push("Down");
            push("Lockdown/Lockdown");
            EXPECT_TRUE(comesToShow("Lockdown Sensor", "LOCK"));
            EXPECT_EQ(text("Up Sensor") + text("Down Sensor"), "DN");
            look("service_running");

            sent();
            device->change([](DeviceState& state) { state.lockdown = 0; });
            push("Move");
            EXPECT_TRUE(isChosen("Free"));
            pick("Direction", "To Home");
            type(field("Pulse"), "16");
            push("Move");
            EXPECT_THAT(device->log("28"), ElementsAre("28 01 00 65", "28 00 00 10"));
            EXPECT_THAT(device->log("20"), ElementsAre("20 00")) << "only an option that changes is sent back";

            sent();
            push("Reset");
            EXPECT_THAT(device->log("01"), Not(IsEmpty()));
            push("Stage Motor/Standby");
            EXPECT_EQ(device->state().stageMotor, 1u);
            here->close();
        },
        "");
    EXPECT_EQ(device->state().stageMotor, 0u);
}

TEST_F(StagewrightWindows, EachServiceButtonSendsItsOwnCommand) {
    // In an order that harms nothing.
    const std::pair<const char*, const char*> buttons[] = {
        {"Up (Unload)", "4A 10"},       {"Spindle Motor/Standby", "03 01"},
        {"Spindle Motor/Run", "03 02"}, {"Stage Position/Outer", "05 01"},
        {"Down (Load)", "4A 20"},       {"Stage Position/Inner", "05 00"},
        {"Up (Unload)", "4A 10"},       {"Stage Position/Home", "05 02"},
        {"Spindle Motor/Off", "03 00"}, {"Stopper/Down", "22 01"},
        {"Stopper/Up", "22 00"},        {"Lockdown/Lockdown", "20 01"},
        {"Lockdown/Free", "20 00"},     {"Stage Motor/Standby", "24 01"},
        {"Stage Motor/Off", "24 00"}};
    in(kService, opening(showServiceOperations), [&] {
        EXPECT_TRUE(isChosen("Down (Load)"));
        for (const auto& [name, packet] : buttons) {
            sent();
            push(name);
            EXPECT_THAT(device->log(std::string(packet, 2)), ElementsAre(packet)) << name;
        }
    });
}

TEST_F(StagewrightWindows, AfterABacklashMoveTheChoicesShowTheLoadedHead) {
    set(stopperAngle(STOPPERPOS_ID), {72.0}); // a radius within 3 mm of a stopper would mean the stopper
    stand->call(&Svc::SaveCustomerConfig);
    in(kService, opening(showServiceOperations), [&] {
        for (const BacklashMove& move : kBacklashMoves) {
            SCOPED_TRACE(move.name);
            push("Up (Unload)");
            push("Spindle Motor/Off");
            push(move.name);
            EXPECT_EQ(headRadius(), move.radius);
            EXPECT_TRUE(isChosen("Spindle Motor/Run") && isChosen("Down (Load)"));
            EXPECT_EQ(environment.takeHarm().size(), move.from ? 1u : 0u) << "as the window warns";
        }
        look("service_backlash");

        device->change([](DeviceState& state) { state.motor = SPINDLESTATE_UNLOCK; });
        device->refuse(0x21, "4A 10");
        sent();
        push("E(HOME->INNER)");
        EXPECT_THAT(takeBoxes(), ElementsAre(kDriverFailure));
        EXPECT_THAT(device->log("03"), IsEmpty()) << "a spindle that is not locked is not stopped under the head";
    });
}

TEST_F(StagewrightWindows, ServiceOperationsBeginWithOddMotorsOffAndAdmitWhatTheyCannotRead) {
    device->change([](DeviceState& state) {
        state.motor = SPINDLESTATE_UNLOCK;
        state.stageMotor = STAGEMOTOR_STANDBY;
    });
    in(kService, opening(showServiceOperations), [&] {
        EXPECT_EQ(device->state().motor + device->state().stageMotor, 0u);
        EXPECT_TRUE(isChosen("Spindle Motor/Off"));

        device->vanishAfter(0);
        for (const char* sensor : {"State", "Emergency", "Outer Cover", "Vacuum", "Spindle Set", "Lockdown Sensor",
                                   "Down Sensor", "Home Sensor", "Region/Region"})
            EXPECT_TRUE(comesToShow(sensor, "UNKNOWN")) << sensor;
        look("service_lost");
        EXPECT_THAT(takeBoxes(), IsEmpty());
    });
    EXPECT_THAT(takeBoxes(), ElementsAre(kDriverFailure)) << "the stage motor could not be switched off";
}

TEST_F(StagewrightWindows, ServiceSeesThePiezoTablesAndSetsTheBacklash) {
    in(kService, opening(showServiceOperations), [&] {
        in(kPiezoInformation, button("Piezo Data"), [&] {
            look("piezo_information");
            const auto& points = control<QTableWidget>("Piezo Calibration Data");
            const auto& bands = control<QTableWidget>("Piezo Control Data");
            ASSERT_EQ(points.rowCount(), 41);
            EXPECT_EQ(points.item(40, 1)->text(), "4.500E-6");
            EXPECT_EQ(bands.item(2, 1)->text(), "666.7m/s");
            EXPECT_EQ(bands.item(4, 1)->text(), "-");

            sent();
            const auto file = environment.directory() / "piezo.csv";
            willAnswer({file});
            push("Export");
            EXPECT_THAT(takeBoxes(), ElementsAre("Export Piezo Information: file"));
            EXPECT_THAT(contentOf(file), HasSubstr("\n%PiezoCalData\r\n"));
            EXPECT_THAT(device->log("E2"), IsEmpty()) << "the window behind does not poll";
            EXPECT_FALSE(here->parentWidget()->close()) << "nor can it be closed";
        });
        in(kBacklash, button("Set Backlash Data"), [&] { enter("E (Home to Inner)", "3"); });
        EXPECT_EQ(value<int32_t>(backlashCount(4)), 3);
    });
}

TEST_F(StagewrightWindows, ATypeIsAppliedAtOnceAndKeptOnlyBySave) {
    in(kService, opening(showServiceSettings, typeFile()), [&] {
        look("service_settings");
        EXPECT_EQ(picked("Spinstand Type"), "Recalled");
        sent();
        pick("Spinstand Type", "Recalled");
        EXPECT_EQ(sent(), "");

        pick("Spinstand Type", "7200rpm 2.5inch Vertical");
        EXPECT_THAT(takeBoxes(), ElementsAre("Stagewright: Warning : Invalid Spindle Driver."));
        EXPECT_EQ(value<double>(diskSize(), 1), 32.5);
        push("Recall Setting from EEPROM");
        EXPECT_EQ(picked("Spinstand Type"), "Recalled");
        EXPECT_EQ(value<double>(diskSize(), 1), 47.5);

        enter("Serial Number", "S2");
        push("Service");
        set(stageProperty(1), {41});
        set(spindleProperty(1), {42});
        set(stageConfiguration(STAGECONF_OFFSET), {0.5});
        push("Save Setting to EEPROM");
    });
    stand->call(&Svc::SvcInit);
    const std::pair<Setting, Variant> saved[] = {{serialNumber(), "S2"},
                                                 {settingUnknown(), true},
                                                 {stageProperty(1), 41},
                                                 {spindleProperty(1), 42},
                                                 {stageConfiguration(STAGECONF_OFFSET), 0.5}};
    for (const auto& [setting, expected] : saved)
        EXPECT_EQ(get(setting), Values{expected});
}

TEST_F(StagewrightWindows, ServiceOnlyViewsTheParametersAlsoWithoutATypeFile) {
    set(settingUnknown(), {true});
    in(kService, opening(showServiceSettings, environment.directory() / "none.ini"), [&] {
        EXPECT_THAT(takeBoxes(), ElementsAre(HasSubstr("none.ini")));
        EXPECT_EQ(control<QComboBox>("Spinstand Type").count(), 1);
        EXPECT_TRUE(isChosen("Service"));

        in(kSpinstandData, button("View Spinstand Parameters"), [&] {
            look("spinstand_view");
            expectViewOnly();
            pick("Head Face", "DOWN");
            push("Unknown Setting");
            EXPECT_EQ(value<int16_t>(headFace()), SSHEADFACE_UPFACE);
            EXPECT_TRUE(value<bool>(settingUnknown()));
        });
        in(kSpindleData, button("View Spindle Parameters"), [&] { expectViewOnly(); });
        in(kPositions, button("View Measurement Position"), [&] { expectViewOnly(); });
        in(kStageData, button("View Stage Parameters"), [&] {
            look("stage_view");
            expectViewOnly();
            in(kBacklash, button("Backlash Compensation Settings"), [&] { expectViewOnly(); });
        });
        in(kBacklash, button("Backlash Compensation"), [&] { EXPECT_TRUE(shows(*here, "Save")); });
    });
}

} // namespace
} // namespace stagewright
