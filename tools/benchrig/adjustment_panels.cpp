// The panels for what the controller keeps: its backup, the adjustments, the spinstand's type, and the end of it all.
#include "tools/benchrig/panel.h"
#include "tools/widgets/dialogs.h"
#include "tools/widgets/fields.h"
#include "tools/widgets/number_text.h"

#include <QDoubleSpinBox>

#include <algorithm>
#include <cmath>

namespace benchrig {

using namespace widgets;

namespace {

class BackupPanel : public Panel {
public:
    explicit BackupPanel(const Desk& desk)
        : Panel(desk, "Spinstand Data Backup/Restore",
                "A backup holds all variables of the motion controller.\n"
                "A transfer takes some minutes, and the controller is reset at its end: the spindle must stand.") {
        auto* backup = taskButton("Backup", kBackup, [this] {
            return transfer(askFileToSave(this, "Backup", kFilter, "dat"), kBackup, &Session::backupData);
        });
        auto* restore = taskButton("Restore", kRestore, [this] {
            return transfer(askFileToOpen(this, "Restore", kFilter), kRestore, &Session::restoreData);
        });
        column_->addLayout(row({onlyAtRest(backup), onlyAtRest(restore), nullptr}));
        column_->addStretch();
    }

private:
    static constexpr const char* kFilter = "Data file(*.dat);;All Files(*.*)";
    static constexpr const char* kBackup = "backup all of data";
    static constexpr const char* kRestore = "restore all of data";

    bool transfer(const std::optional<QString>& file, const char* what, bool (Session::*run)(const std::string&)) {
        if (!file) return false;
        desk_.say(what + QString(" ..."));
        return (session_.*run)(file->toStdString());
    }
};

/// Keeps all six decimals that the controller is sent, and shows only those that say something. It takes every key
/// and judges the whole text, since a key that is dropped makes another number of it.
class BiasBox : public QDoubleSpinBox {
public:
    BiasBox() {
        setDecimals(6);
        setRange(-kFullScale, kFullScale);
        setAlignment(Qt::AlignRight);
        setMinimumWidth(digitsWide(14));
        connect(lineEdit(), &QLineEdit::textEdited,
                [this](const QString& text) { wrongText_ = biasIn(text) ? std::nullopt : std::optional(text); });
    }

    void showBias(double bias) {
        wrongText_.reset();
        setValue(bias);
    }

    /// Tells the operator when the text is no bias.
    std::optional<double> entry() {
        if (!wrongText_) return value();
        warn(this, "Error", QString("\"%2\" is not a number from -%1 to %1.").arg(kFullScale).arg(*wrongText_));
        return std::nullopt;
    }

private:
    static constexpr double kFullScale = 32768;

    static std::optional<double> biasIn(const QString& text) {
        const auto number = numberIn(text.toStdString());
        return number && std::abs(*number) <= kFullScale ? number : std::nullopt;
    }

    QValidator::State validate(QString&, int&) const override { return QValidator::Acceptable; }
    double valueFromText(const QString& text) const override { return biasIn(text).value_or(value()); }
    QString textFromValue(double value) const override { return wrongText_.value_or(QString::number(value, 'g', 11)); }
    void stepBy(int steps) override {
        if (!wrongText_) QDoubleSpinBox::stepBy(steps);
    }

    std::optional<QString> wrongText_; // stays to be seen until it is mended or the row is read again
};

class DacBiasPanel : public Panel {
public:
    explicit DacBiasPanel(const Desk& desk) : Panel(desk, "Spinstand DAC Bias Adjustment", {}) {
        auto* grid = new QGridLayout;
        grid->setHorizontalSpacing(digitsWide(2));
        grid->addWidget(new QLabel("Bias [DAC counts]"), 0, 2, Qt::AlignCenter);
        grid->addWidget(new QLabel("Check Gain"), 0, 3, 1, 2, Qt::AlignCenter);
        for (int i = 0; i < kRows; ++i)
            addRow(*grid, i);
        auto* saveButton = taskButton("Save", "DAC data have been saved completely", [this] { return save(); });
        grid->addWidget(onlyAtRest(saveButton), kRows + 2, 5);
        grid->setRowMinimumHeight(kRows + 1, digitsWide(1)); // apart from the last "Apply"
        grid->setColumnStretch(6, 1);
        column_->addLayout(grid);
        column_->addStretch();
    }

    void enter() override {
        const StageNames names = stageNames(familyOf(session_));
        for (Axis axis : {kX, kY})
            axisNames_[axis]->setText(names[axis]);
        read();
    }

    /// A test output must not stay on a motor when nobody sees its tick.
    void leave() override {
        for (Row& row : rows_) {
            if (!row.isTesting) continue;
            if (const auto bias = session_.getDacBias(row.bias)) write(row, *bias);
        }
    }

private:
    static constexpr int kRows = 6;
    struct Row {
        Bias bias;
        BiasBox* value;
        CheckBox* minus;
        CheckBox* plus;
        QPushButton* apply;
        bool isTesting = false; // until the bias is known to be written back
    };

    static Bias splitBiasIndex(int i) { return {static_cast<std::int16_t>(i / 2), static_cast<std::int16_t>(i % 2)}; }

    void addRow(QGridLayout& grid, int i) {
        Row& row = rows_[i];
        row.bias = splitBiasIndex(i);
        row.value = new BiasBox;
        row.minus = new CheckBox("-", Acts::forOperator, [this, &row](bool on) {
            desk_.act("DAC bias negative pol check", [&] { return checkGain(row, on, true); });
        });
        row.plus = new CheckBox("+", Acts::forOperator, [this, &row](bool on) {
            desk_.act("DAC bias positive pol check", [&] { return checkGain(row, on, false); });
        });
        row.apply = taskButton("Apply", "change DAC bias parameters", [this, &row] {
            const bool isWritten = writeEntry(row);
            read();
            return isWritten;
        });
        if (row.bias.phase == 0) grid.addWidget(axisNames_[row.bias.axis], i + 1, 0);
        grid.addWidget(new QLabel(row.bias.phase == 0 ? "Phase A" : "Phase B"), i + 1, 1);
        for (int place = 2; QWidget * control : QWidgetList{row.value, row.minus, row.plus, row.apply})
            grid.addWidget(control, i + 1, place++);
    }

    bool checkGain(Row& row, bool on, bool isMinus) {
        row.isTesting = true;
        row.minus->choose(isMinus);
        row.plus->choose(!isMinus);
        return on ? session_.chkDacBias(row.bias, isMinus) : writeEntry(row);
    }

    bool writeEntry(Row& row) {
        const auto bias = row.value->entry();
        return bias && write(row, *bias);
    }

    bool write(Row& row, double bias) {
        if (!session_.setDacBias(row.bias, bias)) return false;
        endTest(row);
        return true;
    }

    static void endTest(Row& row) {
        row.isTesting = false;
        row.minus->choose(false);
        row.plus->choose(false);
    }

    bool save() {
        const bool isSaved = askYesNo(this, "Comfirmation", "Do you really want to save?") && session_.saveDacBias();
        if (isSaved) std::ranges::for_each(rows_, endTest);
        read();
        return isSaved;
    }

    /// A row whose bias is not known takes no input: its 0 could be applied.
    void read() {
        bool isKnown = true;
        for (Row& row : rows_) {
            const auto bias = isKnown ? session_.getDacBias(row.bias) : std::nullopt;
            isKnown = bias.has_value();
            row.value->showBias(bias.value_or(0));
            for (QWidget* control : QWidgetList{row.value, row.minus, row.plus, row.apply})
                control->setEnabled(isKnown);
        }
    }

    QLabel* axisNames_[3] = {heading("X Stage", 1), heading("Y Stage", 1), heading("Spindle", 1)};
    Row rows_[kRows];
};

class PhaseOffsetPanel : public Panel {
public:
    explicit PhaseOffsetPanel(const Desk& desk) : Panel(desk, "Phase Offset Balance Adjustment", {}) {
        auto* adjust = taskButton("Adjust", "phase offset balance command was sent successfully",
                                  [this] { return session_.phaseOffsetBalance(); });
        auto* finish = taskButton("Finish", "reset Spinstand", [this] { return session_.phaseOffsetBalanceReset(); });
        auto* steps = new QGridLayout;
        steps->setHorizontalSpacing(digitsWide(2));
        steps->addWidget(onlyAtRest(adjust), 0, 0);
        steps->addWidget(new QLabel("Press 'Adjust' to adjust Phase Offset Balance."), 0, 1);
        steps->addWidget(onlyAtRest(finish), 1, 0);
        steps->addWidget(new QLabel("Press 'Finish' after adjustment."), 1, 1);
        steps->setColumnStretch(1, 1);
        column_->addLayout(steps);
        column_->addStretch();
    }
};

class ClampSizePanel : public Panel {
public:
    explicit ClampSizePanel(const Desk& desk)
        : Panel(desk, "Clamp Size Select", "Select clamp size, then press 'SAVE' button") {
        auto* caption = new QLabel("Clamp diameter:");
        caption->setBuddy(diameter_);
        diameter_->setAlignment(Qt::AlignRight);
        diameter_->setFixedWidth(digitsWide(8));
        QVBoxLayout* choice = column({sizes_.add("3.5 inch", 25), sizes_.add("2.5 inch", 20),
                                      sizes_.add("1.8 inch", 12), sizes_.add("other", kOther)});
        choice->addLayout(row({caption, diameter_, new QLabel("[mm]")}));
        column_->addWidget(frame({}, choice), 0, Qt::AlignLeft);
        column_->addLayout(
            row({onlyAtRest(taskButton("SAVE", "clamp size has been changed", [this] { return save(); })), nullptr}));
        column_->addStretch();
    }

    void enter() override {
        const auto metres = session_.getClampSize();
        const auto millimetres = static_cast<int>(std::lround(metres.value_or(0) * 1000));
        diameter_->setText(metres ? QString::number(millimetres) : "");
        sizes_.choose(sizes_.button(millimetres) ? millimetres : kOther);
        diameter_->setEnabled(sizes_.checkedId() == kOther);
    }

private:
    static constexpr int kOther = 0; // the id of every other option is its diameter in mm

    bool save() {
        const int chosen = sizes_.checkedId();
        const auto millimetres = chosen == kOther ? wholeNumber(diameter_->text()) : chosen;
        if (!millimetres) return false;
        const bool isSaved = session_.setClampSize(*millimetres / 1000.0) && session_.saveSettings();
        enter();
        return isSaved;
    }

    Field* diameter_ = new Field([this] { return !diameter_->isModified() || wholeNumber(diameter_->text()); });
    Options sizes_{nullptr, Acts::forOperator, [this](int size) {
                       diameter_->setEnabled(size == kOther);
                       if (size != kOther) diameter_->setText(QString::number(size));
                   }};
};

class TypePanel : public Panel {
public:
    explicit TypePanel(const Desk& desk)
        : Panel(desk, "Spinstand Type Select", "Select spinstand type, then press 'SAVE' button.") {
        column_->addWidget(typeChoice(types_), 0, Qt::AlignLeft);
        column_->addLayout(row(
            {onlyAtRest(taskButton("SAVE", "spinstand type has been changed", [this] { return save(); })), nullptr}));
        column_->addStretch();
    }

    void enter() override {
        constexpr std::int16_t kAlwaysOffered = 18;
        const auto present = session_.getSpinstandType();
        if (!present) return;
        for (const TypeRow& row : kTypeRows)
            types_.button(row.type)->setEnabled(row.type == kAlwaysOffered || familyOf(row.type) == familyOf(*present));
        types_.choose(*present);
    }

private:
    bool save() {
        const auto type = static_cast<std::int16_t>(types_.checkedId());
        const bool isSaved = type > 0 && session_.setSpinstandType(type) && session_.saveSettings();
        enter();
        return isSaved;
    }

    Options types_{nullptr, Acts::forOperator};
};

class AllResetPanel : public Panel {
public:
    explicit AllResetPanel(const Desk& desk)
        : Panel(desk, "Spinstand All Reset",
                "This operation resets all of data and programs stored in the Spinstand.") {
        column_->addLayout(
            row({onlyAtRest(taskButton("All Reset", "all of data have been cleared", [this] { return reset(); })),
                 nullptr}));
        column_->addStretch();
    }

private:
    bool reset() {
        if (!askOkCancel(this, "Confirmation", "Are you really OK?", Default::decline) || !session_.pmacAllReset())
            return false;
        inform(this, "Confirmation", "Command was successful");
        return true;
    }
};

} // namespace

Panel* backupPanel(const Desk& desk) { return new BackupPanel(desk); }
Panel* dacBiasPanel(const Desk& desk) { return new DacBiasPanel(desk); }
Panel* phaseOffsetPanel(const Desk& desk) { return new PhaseOffsetPanel(desk); }
Panel* clampSizePanel(const Desk& desk) { return new ClampSizePanel(desk); }
Panel* typePanel(const Desk& desk) { return new TypePanel(desk); }
Panel* allResetPanel(const Desk& desk) { return new AllResetPanel(desk); }

} // namespace benchrig
