// The operation check and its settings: the spinstand as a test program drives it.
#include "tools/stagewright/model/operations.h"
#include "tools/stagewright/windows/windows.h"
#include "tools/widgets/dialogs.h"

#include <QToolButton>

#include <array>

namespace stagewright {

namespace {

using setting::answerOf;

class frmIniSetting : public DeviceWindow {
public:
    explicit frmIniSetting(DeviceWindow& parent) : DeviceWindow(parent, "Micro Stagewright : Settings") {
        auto* table = new QGridLayout;
        table->addWidget(loadPositions(), 0, 0, 1, 2);
        table->addWidget(dataArea(), 0, 2);
        table->addWidget(loadMethod(), 1, 0, 2, 1);
        table->addWidget(diskSize(), 1, 1);
        table->addWidget(
            frame("DiskSizeRestriction", {checkBox("Restriction OFF", setting::diskSizeRestriction(), false)}), 2, 1);
        table->addWidget(misc(), 1, 2, 2, 1);
        lay({table}, {importButton(section::kSetting), exportButton(section::kSetting), kStretch, closeButton()});
    }

private:
    /// Entries in such a frame wait for "Set"; "Reset" throws them away.
    QBoxLayout* setAndReset(const Action& set, const Action& show) {
        return row({kStretch, command("Set", set, show), command("Reset", show)});
    }

    QGroupBox* loadPositions() {
        PropertyGrid *loadGrid = newGrid(), *unloadGrid = newGrid();
        Fields& load = loadPosition(SSLOADCONF_LOAD, loadGrid);
        Fields& unload = loadPosition(SSLOADCONF_UNLOAD, unloadGrid);
        const Action set = [&, this] {
            setLoadRadius(device, SSLOADCONF_LOAD, std::get<double>(load.values().front()));
            setLoadRadius(device, SSLOADCONF_UNLOAD, std::get<double>(unload.values().front()));
        };
        const Action show = [&] {
            load.show();
            unload.show();
        };
        return frame("Load/Unload Position",
                     {row({frame("Load", {loadGrid}), frame("Unload", {unloadGrid})}), setAndReset(set, show)});
    }

    Fields& loadPosition(SsLoadConfigType type, PropertyGrid* grid) {
        Fields& fields = bind(setting::loadPosition(type), Commit::waitsForButton);
        lock(fields.add(grid, "Radius", kMetresAsMm).add(grid, "Skew", kDegrees)[1]);
        return fields;
    }

    QGroupBox* dataArea() {
        PropertyGrid* grid = newGrid();
        Fields& area = bind(setting::dataArea(), Commit::waitsForButton);
        area.add(grid, "Inner Radius", kMetresAsMm).add(grid, "Max Track #").add(grid, "Track Pitch", kMetresAsUm);
        area.changed = [&area, outerRadius = addIndicator(grid, "Outer Radius", kMetresAsMm)] {
            const Values values = area.values();
            const double innerRadius = std::get<double>(values[0]), pitch = std::get<double>(values[2]);
            outerRadius->setValue(std::get<std::int32_t>(values[1]) * pitch + innerRadius);
        };
        return frame("Data Area", {grid, setAndReset([&] { area.send(); }, [&] { area.show(); })});
    }

    QGroupBox* loadMethod() {
        UserProperty* method = bind(setting::loadMethod()).addCell("Load Method");
        attempt(report, [&] { offer(method->list(), setting::loadMethods(device)); });
        return frame("Load Method", {method});
    }

    QGroupBox* diskSize() {
        PropertyGrid* grid = newGrid();
        bind(answerOf(&ISpinstand::GetDiskSize)).add(grid, "Min", kMetresAsMm).add(grid, "Max", kMetresAsMm);
        return frame("Disk Size", {grid});
    }

    QGroupBox* misc() {
        PropertyGrid* grid = newGrid();
        watch(sensor::spindleDirection(), {addIndicator(grid, "Spindle Direction")}, report);
        watch(sensor::face(), {addIndicator(grid, "Face")}, report);
        watch(sensor::indexPolarity(), {addIndicator(grid, "Index Polarity")}, report);
        bind(answerOf(&ISpinstand::GetFinePosLimit)).add(grid, "Fine Position Limit", kMetresAsUm);
        return frame("Misc", {grid});
    }
};

class frmIni : public DeviceWindow {
public:
    explicit frmIni(DeviceWindow& parent) : DeviceWindow(parent, "Micro Stagewright : Operation Check") {
        auto* byHand = new QWidget;
        lay({state(), row({headPosition(), column({spindleSpeed(), stateAtHome(), safety()})}), byHand},
            {opening("Setting", [](DeviceWindow& self) { frmIniSetting(self).run(); }),
             opening("Piezo Info", showPiezoResolution),
             opening("Version", [](DeviceWindow& self) { showVersion(self, Mode::viewOnly); }), kStretch,
             command(
                 "Reset", [this] { reset(); }, refreshing),
             closeButton()});

        byHand->setLayout(row({spindleByHand(), headLoaderByHand()}));
        byHand->layout()->setContentsMargins({});
        byHand->hide();
        widgets::onHiddenPress(*controls_, [byHand](bool isGesture) {
            if (isGesture) byHand->setVisible(byHand->isHidden());
        });
        poll([this] { checkSafety(); });
    }

private:
    struct Preset {
        UserProperty* field;
        /// The last one that was reached.
        double radius;
    };

    QPushButton* opening(const QString& text, void (*show)(DeviceWindow&)) {
        return command(
            text, [this, show] { show(*this); }, refreshing);
    }

    QGroupBox* state() {
        PropertyGrid *drive = newGrid(), *head = newGrid();
        states_ = {watch(sensor::driveState(), {addIndicator(drive, "State")}, report),
                   watch(sensor::spindleState(),
                         {addIndicator(drive, "Spindle"), addIndicator(drive, "Media Change OK?")}, ignore)};
        UserProperty* usrInterlock = addIndicator(drive, "Status");
        usrInterlock->setToolTip("The interlock. When it trips, this window closes.");
        safety_ = {watch(sensor::interlock(), {usrInterlock}, ignore)};
        Fields& position = bind(answerOf(&ISpinstand::GetPosition));
        position.add(head, "Track").add(head, "Radius", kMetresAsMm).add(head, "Skew", kDegrees);
        states_.push_back([&position] { position.show(); });
        return frame("State", {sideBySide({drive, head})});
    }

    QGroupBox* headPosition() {
        auto* table = new QGridLayout;
        table->addWidget(new QLabel("--- Radius ---"), 0, 1, Qt::AlignCenter);
        const auto add = [table](QPushButton* button, UserProperty* radius) {
            const int line = table->rowCount();
            table->addWidget(button, line, 0);
            table->addWidget(radius, line, 1);
            return button;
        };
        const auto addStopper = [&, this](const QString& name, StopperPositionType stopper) {
            seeks_.push_back(add(command(name, [=, this] { seek(device, stopperPosition(device, stopper)); }),
                                 radiusOf(name, answerOf(&Svc::Stopper2RadiusSkew, stopper))));
        };

        addStopper("Inner", STOPPERPOS_ID);
        for (int number = 1; Preset & preset : presets_) {
            const QString name = "Pos" + QString::number(number++);
            preset.field = newCell(name + " Radius", kMetresAsMm);
            preset.field->setValue(preset.radius);
            seeks_.push_back(add(command(
                                     name, [this, &preset] { seekPreset(preset); },
                                     [&preset] { preset.field->setValue(preset.radius); }),
                                 preset.field));
        }
        addStopper("Outer", STOPPERPOS_OD);
        table->setRowMinimumHeight(table->rowCount(), fontMetrics().height() / 2);
        add(command("Load", calling(&ISpinstand::LoadHead)), radiusOf("Load", setting::loadPosition(SSLOADCONF_LOAD)));
        add(command("Unload", calling(&ISpinstand::UnloadHead)),
            radiusOf("Unload", setting::loadPosition(SSLOADCONF_UNLOAD)));
        return frame("Head Postion Control", {table});
    }

    UserProperty* radiusOf(const QString& place, const Setting& position) {
        return bind(position, Commit::locked).addCell(place + " Radius", kMetresAsMm);
    }

    QGroupBox* spindleSpeed() {
        PropertyGrid* grid = newGrid();
        Fields& speed = bind(setting::spindleSpeed()).add(grid, "Speed", kRpm);
        bind(answerOf(&ISpinstand::GetSpindleSpeedRange)).add(grid, "Min", kRpm).add(grid, "Max", kRpm);
        const auto arrow = [&, this](const QString& name, Qt::ArrowType direction, Step step) {
            auto* button = new QToolButton;
            button->setArrowType(direction);
            button->setAccessibleName(name);
            button->setToolTip(name);
            connect(button, &QToolButton::clicked,
                    [this, &speed, step] { act([&] { stepSpindleSpeed(device, step); }, [&] { speed.show(); }); });
            return button;
        };
        QBoxLayout* arrows = row({arrow("Slower", Qt::DownArrow, Step::down), arrow("Faster", Qt::UpArrow, Step::up)});
        arrows->setSpacing(0);
        return frame("Spindle Speed", {row({grid, column({arrows, kStretch})})});
    }

    QGroupBox* stateAtHome() {
        Fields& home = bind(setting::homeState());
        UserProperty* list = home.addCell("Spindle Setting at Home");
        offer(list->list(),
              {{SSSPINDLE_RUN, "Run"}, {SSSPINDLE_STANDBY, "Standby"}, {SSSPINDLE_STOP, "Off (i.e. Media Change)"}});
        states_.push_back([&home] { home.show(); });
        return frame("Spindle Setting at Home", {list});
    }

    QGroupBox* safety() {
        PropertyGrid* grid = newGrid();
        safety_.push_back(watch(sensor::emergency(), {addIndicator(grid, "Emergency")}, ignore));
        safety_.push_back(watch(sensor::outerCover(), {addIndicator(grid, "Outer Cover")}, ignore));
        return frame("Emergency / Outer Cover Status", {grid});
    }

    UserProperty* indicatorOf(const QString& name, const Sensor& sensor) {
        UserProperty* indicator = newIndicator(name);
        states_.push_back(watch(sensor, {indicator}, report));
        return indicator;
    }

    QGroupBox* spindleByHand() {
        const auto switching = [this](SsSpindleMode to) { return [this, to] { switchSpindle(device, to); }; };
        return frame("Spindle State",
                     {row({indicatorOf("Clamp", sensor::clamp()), indicatorOf("Motor", sensor::motor())}),
                      row({command("Off", switching(SSSPINDLE_STOP)), command("Standby", switching(SSSPINDLE_STANDBY)),
                           command("Run", switching(SSSPINDLE_RUN))}),
                      warning("Unload the head first: Standby stops the disk under it.")});
    }

    QGroupBox* headLoaderByHand() {
        const auto moving = [this](bool down) {
            return [this, down] {
                if (device.hasHeadLoader()) device.call(&IHeadLoader::SetHeadLoader, down);
            };
        };
        return frame("Head Loader", {indicatorOf("Loader", sensor::headLoader()),
                                     row({command("Up (unload)", moving(false)), command("Dn (load)", moving(true))})});
    }

    void load() override {
        refresh();
        initPresetPositions();
    }

    void settle() override {
        for (const Action& show : states_)
            show();
        bool isOnDisk = false;
        attempt(ignore, [&] { isOnDisk = device.ask(&ISpinstand::GetDriveState) == SSDRIVE_HEADONDISK; });
        for (QPushButton* button : seeks_)
            button->setEnabled(isOnDisk);
    }

    void initPresetPositions() {
        const auto radii = presetPositions(stopperPosition(device, STOPPERPOS_ID).Radius,
                                           stopperPosition(device, STOPPERPOS_OD).Radius);
        for (std::size_t i = 0; i < presets_.size(); ++i) {
            presets_[i].radius = radii[i];
            presets_[i].field->setValue(radii[i]);
        }
    }

    void seekPreset(Preset& preset) {
        const double radius = std::get<double>(preset.field->value());
        seek(device, {radius, 0});
        preset.radius = radius;
    }

    void reset() {
        device.call(&ISpinstand::Reset);
        initPresetPositions();
    }

    void checkSafety() {
        bool isInterlocked = false;
        attempt(ignore, [&] { isInterlocked = device.ask(&IInterlock::GetInterlock); });
        for (const Action& show : safety_)
            show();
        if (!isInterlocked) return;
        widgets::warn(this, kProgramName, "Interlock is detected.");
        reject();
    }

    std::vector<Action> states_; // shown after every handler
    std::vector<Action> safety_; // polled
    std::vector<QPushButton*> seeks_;
    std::array<Preset, 3> presets_ = {};
};

} // namespace

void showOperationCheck(DeviceWindow& parent) { frmIni(parent).run(); }

} // namespace stagewright
