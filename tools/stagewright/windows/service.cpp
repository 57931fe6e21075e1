// The two windows of the service engineer: every actuator by hand, and the stored configuration as a whole.
#include "tools/stagewright/model/operations.h"
#include "tools/stagewright/model/spinstand_types.h"
#include "tools/stagewright/windows/windows.h"

#include <cstdint>
#include <vector>

namespace stagewright {

namespace {

using widgets::Acts;

constexpr char kServiceTitle[] = "Micro Stagewright (Service use only)";

/// Option buttons, with their places in the list as ids.
struct OptionGroup {
    OptionGroup(Window& window, const QStringList& texts, const std::function<void(int)>& send)
        : options(new widgets::Options(&window, Acts::forProgramToo,
                                       [&window, send](int id) { window.act([&] { send(id); }); })) {
        for (const QString& text : texts)
            buttons.push_back(options->add(text, static_cast<int>(buttons.size())));
    }

    widgets::Options* options;
    Controls buttons;
    /// Chooses what the device tells.
    Action show;
};

class frmSer : public DeviceWindow {
public:
    explicit frmSer(DeviceWindow& parent) : DeviceWindow(parent, kServiceTitle) {
        auto* direct = new QGridLayout;
        for (int place = 0; QGroupBox * group : {spindleMotor(), headLoader(), external(), stagePosition(), stageJog(),
                                                 region(), stopper(), lockdown(), stageMotor()}) {
            direct->addWidget(group, place / 3, place % 3);
            ++place;
        }
        QLabel* unguarded = warning("Lift the head first: Outer and Inner swing a lowered one into the disk, "
                                    "even while it stands.");
        lay({frame("Direct Operations", {direct, unguarded}), backlashMoves()},
            {command("Piezo Data", [this] { showPiezoInformation(*this); }),
             command("Set Backlash Data", [this] { showBacklashData(*this, Mode::edit); }), kStretch,
             command(
                 "Reset", [this] { reset(); }, refreshing),
             closeButton()});
        poll([this] {
            for (const Action& show : sensors_)
                show();
        });
    }

private:
    void sense(const Sensor& sensor, const std::vector<UserProperty*>& indicators) {
        sensors_.push_back(watch(sensor, indicators, ignore));
    }

    /// For an actuator with two places; the first option is `true`.
    OptionGroup twoWays(const QStringList& texts, HRESULT (Svc::*get)(bool*), HRESULT (Svc::*put)(bool)) {
        OptionGroup group(*this, texts, [=, this](int id) { device.call(put, id == 0); });
        group.show = display([=, this, options = group.options] { options->choose(device.ask(get) ? 0 : 1); });
        return group;
    }

    /// The options are the motor's states from 0, which is off. In a state that has no option it is switched off.
    template <typename MotorState>
    OptionGroup motor(const QStringList& texts, HRESULT (Svc::*get)(MotorState*), HRESULT (Svc::*put)(MotorState)) {
        OptionGroup group(*this, texts, [=, this](int id) { device.call(put, static_cast<MotorState>(id)); });
        group.show = display([=, this, options = group.options] {
            MotorState state = device.ask(get);
            if (state < 0 || state >= texts.size()) device.call(put, state = MotorState{});
            options->choose(state);
        });
        return group;
    }

    QGroupBox* spindleMotor() {
        PropertyGrid* grid = newGrid();
        bind(setting::serviceSpeed()).add(grid, "Speed", kRpm);
        const OptionGroup group = motor({"Off", "Standby", "Run"}, &Svc::get_SpindleState, &Svc::put_SpindleState);
        sense(sensor::spindleState(), {addIndicator(grid, "State")});
        return frame("Spindle Motor", {row(group.buttons), grid});
    }

    QGroupBox* headLoader() {
        const OptionGroup group = twoWays({"Up (Unload)", "Down (Load)"}, &Svc::get_HeadLoader, &Svc::put_HeadLoader);
        PropertyGrid* grid = newGrid();
        sense(sensor::spindleSet(), {addIndicator(grid, "Spindle Set")});
        sense(sensor::vacuum(), {addIndicator(grid, "Vacuum")});
        return frame("Head Loader", {row(group.buttons), grid});
    }

    QGroupBox* external() {
        PropertyGrid* grid = newGrid();
        sense(sensor::emergency(), {addIndicator(grid, "Emergency")});
        sense(sensor::outerCover(), {addIndicator(grid, "Outer Cover")});
        return frame("External", {grid});
    }

    /// Each control with the sensor that tells whether it was obeyed.
    QGridLayout* sensed(const Controls& controls, const Sensor& sensor) {
        auto* table = new QGridLayout;
        std::vector<UserProperty*> indicators;
        for (int line = 0; const widgets::Control& control : controls) {
            table->addWidget(control.widget, line, 0);
            if (indicators.size() < sensor.unknown.size()) {
                const QString name = static_cast<QAbstractButton*>(control.widget)->text() + " Sensor";
                table->addWidget(indicators.emplace_back(newIndicator(name)), line, 1);
            }
            ++line;
        }
        sense(sensor, indicators);
        return table;
    }

    QGroupBox* stagePosition() {
        const auto move = [this](const char* text, StagePositionType to) {
            return command(text, calling(&Svc::put_Position, to), refreshingStage);
        };
        return frame("Stage Position", {sensed({move("Home", STAGEPOS_HOME), move("Outer", STAGEPOS_OUTER),
                                                move("Inner", STAGEPOS_INNER)},
                                               sensor::stagePosition())});
    }

    QGroupBox* stageJog() {
        constexpr std::int16_t kToInner = 0, kToHome = 1;
        constexpr std::int32_t kFirstPulses = 101;
        PropertyGrid* grid = newGrid();
        UserProperty &usrDir = grid->add("Direction"), &usrCount1 = grid->add("Pulse");
        offer(usrDir.list(), {{kToInner, "To Inner"}, {kToHome, "To Home"}});
        usrDir.setValue(kToInner);
        usrCount1.setValue(kFirstPulses);
        const Action jog = [&, this] {
            device.call(&Svc::StageJogControl, usrDir.list().chosen() == kToInner,
                        std::get<std::int32_t>(usrCount1.value()));
        };
        return frame("Stage Jog", {grid, row({kStretch, command("Move", jog, refreshingStage)})});
    }

    QGroupBox* region() {
        PropertyGrid* grid = newGrid();
        sense(sensor::region(), {addIndicator(grid, "Region")});
        return frame("Region", {grid});
    }

    /// The options of a part that the device switches itself when the stage moves.
    Controls ofStage(const OptionGroup& group) {
        stageDisplays_.push_back(group.show);
        return group.buttons;
    }

    QGroupBox* stopper() {
        const Controls options = ofStage(twoWays({"Up", "Down"}, &Svc::get_Stopper, &Svc::put_Stopper));
        return frame("Stopper", {sensed(options, sensor::stopper())});
    }

    QGroupBox* lockdown() {
        const Controls options = ofStage(twoWays({"Lockdown", "Free"}, &Svc::get_Lockdown, &Svc::put_Lockdown));
        return frame("Lockdown", {sensed(options, sensor::lockdown())});
    }

    QGroupBox* stageMotor() {
        return frame("Stage Motor", ofStage(motor({"Off", "Standby"}, &Svc::get_StageMotor, &Svc::put_StageMotor)));
    }

    QGroupBox* backlashMoves() {
        Controls buttons;
        for (const BacklashMove& move : kBacklashMoves)
            buttons.push_back(command(
                move.name, [this, &move] { measureBacklash(device, move, report); },
                [this] { showAfterBacklashMove(); }));
        return frame(
            "Backlash Compensation",
            {row(buttons), warning("A to D sweep the lowered head across the edge of the disk."),
             hint("Each resets the spinstand, which drops unsaved changes, spins up, and leaves the head loaded.")});
    }

    /// Showing a spindle that is not locked would switch it off, and under the head.
    void showAfterBacklashMove() {
        const SpindleStateType spindle = device.ask(&Svc::get_SpindleState);
        if (spindle != SPINDLESTATE_UNLOCK && spindle != SPINDLESTATE_UNKNOWN) refresh();
    }

    void stageMotorOff() { attempt(report, calling(&Svc::put_StageMotor, STAGEMOTOR_OFF)); }

    void reset() {
        device.call(&Svc::SvcReset);
        stageMotorOff();
    }

    void load() override {
        stageMotorOff();
        refresh();
    }

    void unload() override { stageMotorOff(); }

    std::vector<Action> sensors_;
    std::vector<Action> stageDisplays_;
    const Action refreshingStage = [this] {
        for (const Action& show : stageDisplays_)
            show();
    };
};

class frmSerSet : public DeviceWindow {
public:
    frmSerSet(DeviceWindow& parent, const std::filesystem::path& typeFile)
        : DeviceWindow(parent, kServiceTitle), gSpinstandTypes(readSpinstandTypeFile(typeFile, report)) {
        for (int index = 0; !getSpinstandTypeName(gSpinstandTypes, index).empty(); ++index)
            cmbSpinstand->add(QString::fromStdString(getSpinstandTypeName(gSpinstandTypes, index)), index);
        cmbSpinstand->add("Recalled", kRecalled);
        cmbSpinstand->choose(kRecalled);
        cmbSpinstand->setAccessibleName("Spinstand Type");

        PropertyGrid* identity = newGrid();
        bind(setting::hardwareRevision(), Commit::locked).add(identity, "Hardware Rev");
        widen(bind(setting::serialNumber(), Commit::sends).add(identity, "Serial Number")[0]);

        const OptionGroup status(*this, {"Normal", "Service"},
                                 [this](int id) { setting::settingUnknown().set(device, {id == 1}); });
        display([this, options = status.options] { options->choose(device.ask(&Svc::GetSettingUnknownFlag)); });

        lay({row({column({frame("Spinstand Type", {cmbSpinstand, identity}),
                          frame("Setting Status", {row(status.buttons)})}),
                  frame("Parameters",
                        {viewing("View Spinstand Parameters", showSpinstandData),
                         viewing("View Spindle Parameters", showSpindleData),
                         viewing("View Stage Parameters", showStageData),
                         viewing("View Measurement Position", showMeasurementPositions),
                         command("Backlash Compensation", [this] { showBacklashData(*this, Mode::edit); })})}),
             hint("A type replaces all parameters at once, but a reset drops them unless they are saved.")},
            {command(
                 "Recall Setting from EEPROM", [this] { recall(); }, refreshing),
             command("Save Setting to EEPROM", [this] { save(); }), kStretch, closeButton()});
    }

private:
    /// The entry for the configuration that the spinstand holds.
    static constexpr int kRecalled = -1;

    QPushButton* viewing(const QString& text, void (*show)(DeviceWindow&, Mode)) {
        return command(text, [this, show] { show(*this, Mode::viewOnly); });
    }

    void applyType(int index) {
        if (index == kRecalled) return;
        act([&] { applySpinstandType(device, gSpinstandTypes.at(index), report); }, refreshing);
    }

    void save() {
        for (const auto group : {&Svc::SaveSystemInfo, &Svc::SaveSpinstandConfig, &Svc::SaveSpindleProperty,
                                 &Svc::SaveStageProperty, &Svc::SaveCustomerConfig})
            device.call(group);
    }

    void recall() {
        for (const auto group : {&Svc::RecallSystemInfo, &Svc::RecallSpinstandConfig, &Svc::RecallSpindleProperty,
                                 &Svc::RecallStageProperty, &Svc::RecallCustomerConfig})
            device.call(group);
        cmbSpinstand->choose(kRecalled);
    }

    const std::vector<SpinstandTypeRecord> gSpinstandTypes;
    widgets::ChoiceList* const cmbSpinstand =
        new widgets::ChoiceList(Acts::forProgramToo, [this](int index) { applyType(index); });
};

} // namespace

void showServiceOperations(DeviceWindow& parent) { frmSer(parent).run(); }

void showServiceSettings(DeviceWindow& parent, const std::filesystem::path& typeFile) {
    frmSerSet(parent, typeFile).run();
}

} // namespace stagewright
