// The panels that move the spinstand: diagnosis, stage control and direct commands.
#include "tools/benchrig/status_window.h"
#include "tools/widgets/dialogs.h"

#include <QFontDatabase>
#include <QPlainTextEdit>
#include <QTextBlock>

namespace benchrig {

using namespace widgets;

namespace {

class DiagnosisPanel : public Panel {
public:
    explicit DiagnosisPanel(const Desk& desk) : Panel(desk, "Spinstand Diagnosis", "Spinstand Motion Test Tools.") {
        lock_ = taskButton("Stage Lock", "stage was locked", [this] { return session_.setStageLock(true, axis()); });
        unlock_ =
            taskButton("Stage UnLock", "stage was unlocked", [this] { return session_.setStageLock(false, axis()); });
        auto* homing = taskButton("Homing", "start homing", [this] { return session_.homingStart(axis()); });
        servoOff_ = taskButton("Servo Off", "stage was floated", [this] { return session_.stageFreefloat(axis()); });
        auto* load = taskButton("Load", "loaded", [this] { return session_.setHeadLoad(true); });
        auto* unload = taskButton("UnLoad", "unloaded", [this] { return session_.setHeadLoad(false); });
        auto* clamp = taskButton("Clamp", "clamp media", [this] { return session_.setClamp(true); });
        auto* unclamp = taskButton("UnClamp", "release media", [this] { return session_.setClamp(false); });
        auto* start = taskButton("Spindle Start", "start spindle", [this] { return startSpindle(); });
        auto* stop = taskButton("Spindle Stop", "stop spindle", [this] { return session_.setSpindle(0); });
        auto* reset = taskButton("RESET", "reset Spinstand", [this] { return session_.phaseOffsetBalanceReset(); });

        auto* axes = column({axes_.add("X Stage", kX), axes_.add("Y Stage", kY), axes_.add("Spindle Motor", kSpindle),
                             axes_.add("All Motors", kAllMotors)});
        axes_.choose(kX);
        auto* grid = new QGridLayout;
        grid->addWidget(frame("Axis", axes), 0, 0, 2, 1);
        grid->addWidget(frame("Chosen Axis", column({lock_, unlock_, onlyAtRest(homing), servoOff_})), 0, 1, 2, 1);
        grid->addWidget(frame("Head", row({load, unload})), 0, 2);
        grid->addWidget(frame("Media", row({clamp, onlyAtRest(unclamp)})), 1, 2);
        grid->addWidget(frame("Controller", row({onlyAtRest(reset)})), 2, 0);
        grid->addWidget(frame("Spindle", row({start, stop})), 2, 2);
        grid->setHorizontalSpacing(digitsWide(2));
        column_->addLayout(grid);
        column_->addStretch();
    }

    void enter() override {
        const Family family = familyOf(session_);
        const StageNames names = stageNames(family);
        for (Axis axis : {kX, kY})
            axes_.button(axis)->setText(names[axis]);
        desk_.status.watch({family == Family::f ? "Puck Axise" : names[kX], names[kY]}, names);
    }
    void leave() override { desk_.status.dismiss(); }

private:
    static constexpr std::int32_t kSlowest = 1000; // rpm
    static constexpr std::int32_t kFastest = 20000;

    Axis axis() const { return static_cast<Axis>(axes_.checkedId()); }

    bool startSpindle() {
        const QString answer = askText(this, "RPM", "Enter target RPM(+/-:CW/CCW)", "5400").value_or("");
        const std::int32_t rpm = answer.isEmpty() ? 0 : wholeNumber(answer).value_or(0);
        if (rpm == 0) return false;
        if (rpm < -kFastest || rpm > kFastest || std::abs(rpm) < kSlowest) {
            warn(this, "Error", QString("Out of Range ( %1- %2)").arg(kSlowest).arg(kFastest));
            return false;
        }
        session_.setClamp(true);
        return session_.setSpindle(rpm);
    }

    void enableButtons() override {
        Panel::enableButtons();
        for (QPushButton* forStages : {lock_, unlock_})
            forStages->setEnabled(axis() != kSpindle);
        servoOff_->setEnabled(axis() != kSpindle && !session_.maySpindleTurn());
    }

    Options axes_{nullptr, Acts::forOperator, [this](int) { enableButtons(); }};
    QPushButton *lock_, *unlock_, *servoOff_;
};

class StagePanel : public Panel {
public:
    explicit StagePanel(const Desk& desk)
        : Panel(desk, "Spinstand Stage Control", "Moves an axis to a whole millimetre; 10000 counts are 1 mm.") {
        buttons_[kX] = taskButton("X Stage", {}, [this] { return move(kX, "Spindle stage target count.(unit cts)"); });
        buttons_[kY] = taskButton("Y Stage", {}, [this] { return move(kY, "HLM stage target count.(unit cts)"); });
        column_->addLayout(row({buttons_[kX], buttons_[kY], nullptr}));
        column_->addStretch();
    }

    void enter() override {
        const StageNames names = stageNames(familyOf(session_));
        for (Axis axis : {kX, kY})
            buttons_[axis]->setText(names[axis]);
        desk_.status.watch(names, names);
    }
    void leave() override { desk_.status.dismiss(); }

private:
    bool move(Axis axis, const QString& prompt) {
        const auto now = session_.getCounter(axis);
        if (session_.isAborted()) return false;
        const QString answer = askText(this, "Target position", prompt, now ? QString::number(*now) : "").value_or("");
        const auto target = answer.isEmpty() ? std::nullopt : wholeNumber(answer);
        return target && session_.setCounter(*target, axis);
    }

    QPushButton* buttons_[2];
};

class DirectPanel : public Panel {
public:
    explicit DirectPanel(const Desk& desk) : Panel(desk, "Low Level Spinstand Control", "Send commands directly.") {
        command_->setEditable(true);
        command_->setAccessibleName("Command");
        command_->setInsertPolicy(QComboBox::NoInsert);
        command_->setCompleter(nullptr); // "P1" must not become an earlier "P10=1"
        command_->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
        list_->setAccessibleName("Traffic");
        list_->setReadOnly(true);
        list_->setLineWrapMode(QPlainTextEdit::NoWrap);
        QFont fixed = QFontDatabase::systemFont(QFontDatabase::FixedFont);
        fixed.setStyleHint(QFont::Monospace);
        list_->setFont(fixed);
        list_->setTabStopDistance(8 * QFontMetricsF(fixed).horizontalAdvance(' '));

        QHBoxLayout* entry = row({command_, taskButton("Send Command", {}, [this] { return send(); }),
                                  taskButton("Query Command", {}, [this] { return query(); })});
        entry->setStretch(0, 1);
        column_->addLayout(entry);
        column_->addWidget(list_);
    }

    /// Any of the commands may have started the spindle.
    void leave() override {
        if (command_->count() > 0) session_.checkSpindle();
    }

private:
    bool send() { return session_.sendCommand(takeCommand()) && note(""); }

    bool query() {
        const auto reply = session_.queryCommand(takeCommand());
        return reply && note(' ' + QString::fromStdString(*reply));
    }

    std::string takeCommand() {
        command_->insertItem(0, command_->currentText());
        command_->setCurrentIndex(0);
        return command_->currentText().toStdString();
    }

    /// The newest line stands right under the headers.
    bool note(const QString& reply) {
        QTextCursor cursor(list_->document()->findBlockByNumber(1));
        cursor.movePosition(QTextCursor::EndOfBlock);
        cursor.insertText('\n' + command_->currentText() + "\t |" + reply);
        list_->moveCursor(QTextCursor::Start);
        return true;
    }

    QComboBox* command_ = new QComboBox;
    QPlainTextEdit* list_ = new QPlainTextEdit(" Send    | Receive\n---------+---------");
};

} // namespace

Panel* diagnosisPanel(const Desk& desk) { return new DiagnosisPanel(desk); }
Panel* stagePanel(const Desk& desk) { return new StagePanel(desk); }
Panel* directPanel(const Desk& desk) { return new DirectPanel(desk); }

} // namespace benchrig
