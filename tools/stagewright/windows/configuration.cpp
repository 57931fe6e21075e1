// The windows for what the settings memory says about the machine: identity, geometry, spindle and stage.
#include "tools/stagewright/windows/windows.h"

#include <utility>

namespace stagewright {

namespace {

using setting::answerOf;

/// To view, it has the texts that the driver read when it opened the spinstand.
class frmVersion : public DeviceWindow {
public:
    frmVersion(DeviceWindow& parent, Mode mode)
        : DeviceWindow(parent,
                       mode == Mode::edit ? "Version Data (Factory use only)"
                                          : "Micro Stagewright : Version Information",
                       mode) {
        const bool isFactory = mode == Mode::edit;
        PropertyGrid* grid = newGrid();
        const auto add = [&, this](const char* caption, const Setting& inService, const Setting& asOpened) {
            widen(bind(isFactory ? inService : asOpened).add(grid, caption)[0]);
        };
        add("Hardware Revision", setting::hardwareRevision(), answerOf(&ISpinstand::GetHwRevision));
        add("Firmware Revision", answerOf(&Svc::GetFirmwareRevision), answerOf(&ISpinstand::GetFwRevision));
        add("Driver Revision", answerOf(&Svc::GetDriverRevision), answerOf(&ISpinstand::GetDrvRevision));
        add("Spinstand Serial Number", setting::serialNumber(), answerOf(&ISpinstand::GetSerialNum));

        Controls buttons = {kStretch};
        if (isFactory)
            buttons.insert(buttons.end(), {command("Recall", calling(&Svc::RecallSystemInfo), refreshing),
                                           command("Save", calling(&Svc::SaveSystemInfo))});
        buttons.push_back(closeButton());
        lay({grid}, buttons);
    }
};

PropertyGrid* stageDistances(DeviceWindow& window, Commit commit) {
    PropertyGrid* grid = newGrid();
    for (const auto& [distance, caption] : {std::pair(STAGECONF_STAGE_TO_SPINDLE, "Stage Center - Spindle Center"),
                                            std::pair(STAGECONF_STAGE_TO_REF, "Stage Center - Reference"),
                                            std::pair(STAGECONF_OFFSET, "Reference - Gap")})
        window.bind(setting::stageConfiguration(distance), commit).add(grid, caption, kMm);
    return grid;
}

class frmCusStageConfig : public DeviceWindow {
public:
    explicit frmCusStageConfig(DeviceWindow& parent) : DeviceWindow(parent, "Micro Stagewright : Stage Configuration") {
        lay({frame("Stage Configuration", {stageDistances(*this, Commit::sendsAndReadsBack)})},
            {importButton(section::kStageConfig), exportButton(section::kStageConfig), kStretch,
             cancelButton(setting::stageDistances()), closeButton("OK")});
    }
};

class frmCus : public DeviceWindow {
public:
    frmCus(DeviceWindow& parent, Mode mode)
        : DeviceWindow(parent, "Micro Stagewright : Measurement Position Settings", mode) {
        QBoxLayout* stoppers = row({stopper("Inner", STOPPERPOS_ID), stopper("Outer", STOPPERPOS_OD)});
        Controls stage = {stageDistances(*this, Commit::locked), kStretch};
        if (mode == Mode::edit)
            stage.push_back(
                column({kStretch, command(
                                      "Advanced", [this] { frmCusStageConfig(*this).run(); }, refreshing)}));
        layStored({stoppers, frame("Stage Configuration", {row(stage)})}, section::kCustomerConfig,
                  &Svc::SaveCustomerConfig, &Svc::RecallCustomerConfig);
    }

private:
    QGroupBox* stopper(const QString& title, StopperPositionType which) {
        PropertyGrid* grid = newGrid();
        Fields& angle = bind(setting::stopperAngle(which)).add(grid, "Stopper", kDegrees);
        Fields& head = bind(answerOf(&Svc::Stopper2RadiusSkew, which));
        head.add(grid, "Radius", kMetresAsMm).add(grid, "Skew", kDegrees);
        angle.changed = [&head] { head.show(); };
        return frame(title, {grid});
    }
};

class frmFacSpinstand : public DeviceWindow {
public:
    frmFacSpinstand(DeviceWindow& parent, Mode mode) : DeviceWindow(parent, "Spinstand Data (Factory use only)", mode) {
        PropertyGrid *kind = newGrid(), *disk = newGrid();
        QCheckBox* unknown = checkBox("Unknown Setting", setting::settingUnknown());
        unknown->setToolTip("While this is saved as set, the spinstand refuses to be initialized.");
        widgets::ChoiceList& types = bind(setting::spinstandType()).add(kind, "Spinstand Type")[0].list();
        attempt(report, [&] { offer(types, setting::spinstandTypes(device)); });
        offer(bind(setting::headFace()).add(kind, "Head Face")[0].list(),
              {{SSHEADFACE_UPFACE, "UP"}, {SSHEADFACE_DOWNFACE, "DOWN"}});
        bind(setting::diskSize()).add(disk, "min. radius", kMm).add(disk, "max. radius", kMm);

        Controls last = {unknown, kStretch};
        if (mode == Mode::edit)
            last.insert(last.end(), {command("Spindle", [this] { showSpindleData(*this, Mode::edit); }),
                                     command("Stage", [this] { showStageData(*this, Mode::edit); })});
        layStored({kind,
                   row({frame("Disk Size", {disk}),
                        frame("Spindle Driver", {gridOf(entriesOf(setting::spindleDriverProperties))})}),
                   row(last)},
                  section::kSpinstandData, &Svc::SaveSpinstandConfig, &Svc::RecallSpinstandConfig);
    }
};

class frmFacSpinstandSpindle : public DeviceWindow {
public:
    frmFacSpinstandSpindle(DeviceWindow& parent, Mode mode)
        : DeviceWindow(parent, "Spindle Data (Factory use only)", mode) {
        constexpr int kDigitsOfClock = 6;
        QBoxLayout* properties = twoColumnsOf(entriesOf(setting::spindleProperties), kDigitsOfClock);
        PropertyGrid *least = newGrid(), *greatest = newGrid();
        bind(setting::spindleSpeedRange()).add(least, "min.", kRpm).add(greatest, "max.", kRpm);
        layStored(
            {frame("Spindle Property", {properties}), frame("Spindle Speed Range", {sideBySide({least, greatest})})},
            section::kSpindleData, &Svc::SaveSpindleProperty, &Svc::RecallSpindleProperty);
    }
};

class frmFacSpinstandStage : public DeviceWindow {
public:
    frmFacSpinstandStage(DeviceWindow& parent, Mode mode)
        : DeviceWindow(parent, "Stage Data (Factory use only)", mode) {
        Properties properties = entriesOf(setting::stageProperties);
        std::erase_if(properties, [](const Property& property) { return property.name == "nBacklash"; });
        layStored(
            {frame("Stage Property", {twoColumnsOf(properties)}),
             row({kStretch, command("Backlash Compensation Settings", [=, this] { showBacklashData(*this, mode); })})},
            section::kStageData, &Svc::SaveStageProperty, &Svc::RecallStageProperty);
    }
};

class frmBacklashCompen : public DeviceWindow {
public:
    frmBacklashCompen(DeviceWindow& parent, Mode mode)
        : DeviceWindow(parent, "Stage Backlash Compensation Data", mode) {
        static constexpr std::pair<const char*, const char*> kCounts[] = {
            {"A (ID to outer)", "Used when moving from ID to Outer direction"},
            {"B (ID to inner)", "Used when moving from ID to Innerdirection"},
            {"C (OD to inner)", "Used when moving from OD to Inner direction"},
            {"D (OD to outer)", "Used when moving from OD to Outer direction"},
            {"E (Home to Inner)", "Used when moving from Home to Inner direction"}};
        PropertyGrid* grid = newGrid();
        for (std::int16_t id = 0; const auto& [caption, use] : kCounts)
            bind(setting::backlashCount(id++), Commit::sends).add(grid, caption, {"pulses"})[0].setToolTip(use);
        bind(answerOf(&Svc::GetBacklashCompenDate)).add(grid, "Last update");
        grid->setEnabled(mode == Mode::edit);
        layStored({frame("Backlash Compensation Pulse Counts", {grid})}, section::kBacklashData,
                  &Svc::SaveBacklashCompenData, &Svc::RecallBacklashCompenData);
    }
};

} // namespace

void showVersion(DeviceWindow& parent, Mode mode) { frmVersion(parent, mode).run(); }
void showMeasurementPositions(DeviceWindow& parent, Mode mode) { frmCus(parent, mode).run(); }
void showSpinstandData(DeviceWindow& parent, Mode mode) { frmFacSpinstand(parent, mode).run(); }
void showSpindleData(DeviceWindow& parent, Mode mode) { frmFacSpinstandSpindle(parent, mode).run(); }
void showStageData(DeviceWindow& parent, Mode mode) { frmFacSpinstandStage(parent, mode).run(); }
void showBacklashData(DeviceWindow& parent, Mode mode) { frmBacklashCompen(parent, mode).run(); }

} // namespace stagewright
