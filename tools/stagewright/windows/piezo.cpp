// The windows of the piezo fine positioner.
#include "tools/stagewright/windows/windows.h"
#include "tools/widgets/number_text.h"

#include <QHeaderView>
#include <QTableWidget>

#include <utility>

namespace stagewright {

namespace {

using setting::answerOf;
using setting::kControlValuesInRow;

constexpr char kInformationTitle[] = "Micro Stagewright : Piezo Information";

struct ControlParameter {
    const char* name;
    const char* unit;
    /// How many of the control bands use it.
    int bands;
};

constexpr int kControlBands = 2;
constexpr ControlParameter kControlParameters[kControlValuesInRow] = {
    {"Lth", "m", 2}, {"Ta", "s", 2}, {"Ks", "m/s", 2}, {"Lstep", "m", 1}, {"Tstep", "s", 1}};

QGridLayout* tableWithHeads(const QString& first, const QString& second) {
    auto* table = new QGridLayout;
    table->addWidget(new QLabel(first), 0, 1, Qt::AlignCenter);
    table->addWidget(new QLabel(second), 0, 2, Qt::AlignCenter);
    return table;
}

/// The units take the same room, so that the fields line up.
void place(QGridLayout* table, int line, int column, UserProperty* cell) {
    cell->text().unit().setMinimumWidth(cell->fontMetrics().horizontalAdvance("m/s"));
    table->addWidget(cell, line, column);
}

QGridLayout* controlData(DeviceWindow& window, Commit commit) {
    Fields& fields = window.bind(setting::piezoControl(), commit);
    QGridLayout* table = tableWithHeads("#0", "#1");
    for (int band = 0; band < kControlBands; ++band) {
        for (int line = 1; const auto& [name, unit, bands] : kControlParameters) {
            if (band == 0) table->addWidget(new QLabel(name), line, 0);
            if (band < bands)
                place(table, line, band + 1, fields.addCell(QString("%1 #%2").arg(name).arg(band), {unit}));
            else
                fields.skip();
            ++line;
        }
    }
    return table;
}

QGroupBox* lockedSerial(DeviceWindow& window) {
    UserProperty* serial = window.bind(setting::piezoSerial(), Commit::locked).addCell("Piezo Serial");
    widen(*serial);
    return frame("Piezo Serial", {serial});
}

class frmIniPiezo : public DeviceWindow {
public:
    explicit frmIniPiezo(DeviceWindow& parent) : DeviceWindow(parent, kInformationTitle) {
        QGroupBox* serial = lockedSerial(*this);
        PropertyGrid* grid = newGrid();
        const Setting resolutionHere = {
            {}, [](const Device& device) -> Values {
                const auto [track, place] = device.askAll(&ISpinstand::GetPosition);
                return {device.ask(&IFinePosPiezo::GetResolutionCoef), place.Radius, place.Skew};
            }};
        bind(resolutionHere).add(grid, "Resolution").add(grid, "Radius", kMetresAsMm).add(grid, "Skew", kDegrees);
        lay({serial, frame("Resolution Coef", {grid})}, {kStretch, closeButton()});
    }
};

class frmSerPiezo : public DeviceWindow {
public:
    explicit frmSerPiezo(DeviceWindow& parent) : DeviceWindow(parent, kInformationTitle) {
        QGroupBox* serial = lockedSerial(*this);
        display([this] { showPiezoCalData(); });
        display([this] { showPiezoControlData(); });
        grdPiezoCal->verticalHeader()->hide();
        grdPiezoControl->verticalHeader()->setSectionResizeMode(QHeaderView::Stretch);
        QGroupBox* calibration = widgets::frame("Piezo Calibration Data", column({grdPiezoCal}));
        lay({row({calibration, column({serial, frame("Piezo Control Data", {grdPiezoControl})})})},
            {exportButton(section::kPiezoInformation), kStretch, closeButton()});
    }

private:
    static QTableWidget* newTable(const QStringList& heads) {
        auto* table = new QTableWidget(0, static_cast<int>(heads.size()));
        table->setHorizontalHeaderLabels(heads);
        table->horizontalHeader()->setSectionResizeMode(QHeaderView::Stretch);
        table->verticalHeader()->setSectionResizeMode(QHeaderView::ResizeToContents);
        table->setEditTriggers(QAbstractItemView::NoEditTriggers);
        table->setTabKeyNavigation(false);
        return table;
    }

    static void put(QTableWidget* table, int line, int column, const std::string& text) {
        auto* item = new QTableWidgetItem(QString::fromStdString(text));
        item->setTextAlignment(Qt::AlignRight | Qt::AlignVCenter);
        table->setItem(line, column, item);
    }

    static std::string shown(double value) { return widgets::formatExp(value, Format().digits); }

    void showPiezoCalData() {
        const auto [voltages, positions] = device.askAll(&Svc::GetPiezoCalibrationData);
        grdPiezoCal->setRowCount(static_cast<int>(voltages.size()));
        for (int line = 0; line < grdPiezoCal->rowCount(); ++line) {
            put(grdPiezoCal, line, 0, shown(voltages[line]));
            put(grdPiezoCal, line, 1, shown(positions.at(line)));
        }
    }

    void showPiezoControlData() {
        const Values values = setting::piezoControl().get(device);
        grdPiezoControl->setRowCount(kControlValuesInRow);
        for (int line = 0; const auto& [name, unit, bands] : kControlParameters) {
            grdPiezoControl->setVerticalHeaderItem(line, new QTableWidgetItem(name));
            for (int band = 0; band < kControlBands; ++band)
                put(grdPiezoControl, line, band,
                    band < bands ? shown(std::get<double>(values.at(band * kControlValuesInRow + line))) + unit : "-");
            ++line;
        }
    }

    QTableWidget* const grdPiezoCal = newTable({"Volt(V)", "Position(m)"});
    QTableWidget* const grdPiezoControl = newTable({"0", "1"});
};

class frmFacPiezoControl : public DeviceWindow {
public:
    explicit frmFacPiezoControl(DeviceWindow& parent) : DeviceWindow(parent, "Piezo Control Data (Factory use only)") {
        lay({frame("Control Data", {controlData(*this, Commit::sendsAndReadsBack)})},
            {importButton(section::kPiezoControl), exportButton(section::kPiezoControl), kStretch,
             cancelButton({setting::piezoControl()}), closeButton("OK")});
    }
};

class frmFacPiezo : public DeviceWindow {
public:
    explicit frmFacPiezo(DeviceWindow& parent) : DeviceWindow(parent, "Piezo Data (Factory use only)") {
        PropertyGrid* serial = newGrid();
        widen(bind(setting::piezoSerial(), Commit::sends).add(serial, "Piezo Serial")[0]);
        QPushButton* advanced = command(
            "Advanced", [this] { frmFacPiezoControl(*this).run(); }, refreshing);
        layStored({row({serial, kStretch}),
                   row({frame("Adjust", {gridOf(entriesOf(setting::piezoAdjust))}), calibration(),
                        frame("Control Data", {controlData(*this, Commit::locked), row({kStretch, advanced})})})},
                  section::kPiezoData, &Svc::SavePiezoData, &Svc::RecallPiezoData);
    }

private:
    QGroupBox* calibration() {
        Fields& fields = bind(setting::piezoCalibration());
        QGridLayout* ranges = tableWithHeads("Min.", "Max.");
        for (int line = 1; const auto& [name, unit] : {std::pair("Volt", "V"), std::pair("Position", "m")}) {
            ranges->addWidget(new QLabel(name), line, 0);
            place(ranges, line, 1, fields.addCell(name + QString(" Min."), {unit}));
            place(ranges, line++, 2, fields.addCell(name + QString(" Max."), {unit}));
        }
        PropertyGrid *left = newGrid(), *right = newGrid();
        attempt(report, [&] {
            const auto [ids, names] = device.askAll(&Svc::GetPiezoCalCoefList);
            for (std::size_t i = 0; i < names.size(); ++i)
                fields.add(2 * i < names.size() ? left : right, QString::fromStdString(names[i]));
        });
        return frame("Calibration Data", {ranges, frame("Coefficients", {sideBySide({left, right})})});
    }
};

class frmPiezoAdjust : public DeviceWindow {
public:
    explicit frmPiezoAdjust(DeviceWindow& parent) : DeviceWindow(parent, "Piezo DAC Adjust (Factory use only)") {
        UserProperty* balance = newIndicator("Loop Status");
        lay({row({frame("Adjust", {gridOf(entriesOf(setting::piezoAdjust))}),
                  column({frame("Loop Status", {balance}),
                          frame("Piezo Control", {checkBox("Piezo Loop Close", setting::piezoLoop())})})}),
             hint("To keep the values: Factory Settings, Piezo Settings, Save.")},
            {importButton(section::kPiezoAdjust), exportButton(section::kPiezoAdjust), kStretch, closeButton()});
        poll(watch(sensor::piezoBalance(), {balance}, ignore));
    }
};

} // namespace

void showPiezoResolution(DeviceWindow& parent) { frmIniPiezo(parent).run(); }
void showPiezoInformation(DeviceWindow& parent) { frmSerPiezo(parent).run(); }
void showPiezoData(DeviceWindow& parent) { frmFacPiezo(parent).run(); }
void showPiezoAdjust(DeviceWindow& parent) { frmPiezoAdjust(parent).run(); }

} // namespace stagewright
