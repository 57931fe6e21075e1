#include "tests/support/operator.h"

#include "tools/widgets/dialogs.h"

#include <gtest/gtest.h>

#include <QAbstractItemView>
#include <QFileDialog>
#include <QInputDialog>
#include <QMessageBox>
#include <QtCore/qtestsupport_core.h>
#include <QtTest/qtestkeyboard.h>
#include <QtTest/qtestmouse.h>

#include <cstdlib>
#include <utility>

/// The font library keeps its configuration until the process ends.
extern "C" [[gnu::visibility("default")]] const char* __lsan_default_suppressions() { return "leak:libfontconfig\n"; }

namespace test {

namespace {

std::string textOf(const QWidget& widget) {
    QString text;
    if (const auto* button = qobject_cast<const QAbstractButton*>(&widget)) text = button->text().remove('&');
    if (const auto* label = qobject_cast<const QLabel*>(&widget)) text = label->text();
    if (const auto* group = qobject_cast<const QGroupBox*>(&widget)) text = group->title();
    return text.toStdString();
}

void showNoOffscreenWarnings(QtMsgType, const QMessageLogContext&, const QString& message) {
    if (!message.startsWith("This plugin does not support") && !message.contains("XDG_RUNTIME_DIR"))
        std::fprintf(stderr, "%s\n", qPrintable(message));
}

} // namespace

Operator::Operator() {
    static char name[] = "test";
    static char* arguments[] = {name, nullptr};
    static int count = 1;
    setenv("QT_QPA_PLATFORM", "offscreen", 1);
    setenv("XDG_CONFIG_HOME", "/dev/null", 1); // file dialogs would leave their history with the user
    qInstallMessageHandler(showNoOffscreenWarnings);
    application_ = std::make_unique<widgets::Application>(count, arguments, name);
    application_->installEventFilter(this);
}

Operator::~Operator() {
    for (const std::string& box : boxes_)
        ADD_FAILURE() << "a box that was not expected: " << box;
    for (const std::string& answer : answers_)
        ADD_FAILURE() << "no box asked for the answer " << answer;
    for (const auto& [title, work] : work_)
        ADD_FAILURE() << "the window did not open: " << title;
}

void Operator::willAnswer(std::vector<std::string> answers) {
    answers_.insert(answers_.end(), answers.begin(), answers.end());
}

std::vector<std::string> Operator::takeBoxes() { return std::exchange(boxes_, {}); }

void Operator::willWorkIn(const std::string& title, std::function<void(QWidget&)> work) {
    work_.emplace(title, std::move(work));
}

bool Operator::eventFilter(QObject* receiver, QEvent* event) {
    if (auto* dialog = event->type() == QEvent::Show ? qobject_cast<QDialog*>(receiver) : nullptr)
        QTimer::singleShot(0, dialog, [this, dialog] { widgets::isBox(*dialog) ? answer(*dialog) : workIn(*dialog); });
    return false;
}

void Operator::answer(QDialog& box) {
    auto* message = qobject_cast<QMessageBox*>(&box);
    auto* input = qobject_cast<QInputDialog*>(&box);
    const QString text = message ? message->text() : input ? input->labelText() : "file";
    boxes_.push_back((box.windowTitle() + ": " + text).toStdString());
    if (answers_.empty()) return press(box, Qt::Key_Escape);

    const std::string answer = answers_.front();
    answers_.pop_front();
    if (message && !shows(box, answer)) {
        ADD_FAILURE() << answer << " is no answer to " << boxes_.back();
        press(box, Qt::Key_Escape);
    } else if (message || answer == "Cancel") {
        click(box, answer);
    } else {
        QLineEdit& field = input ? *box.findChild<QLineEdit*>() : find<QLineEdit>(box, "fileNameEdit");
        field.setText(QString::fromStdString(answer));
        box.accept();
    }
}

void Operator::workIn(QDialog& window) {
    const std::string title = window.windowTitle().toStdString();
    const auto first = work_.lower_bound(title);
    if (first == work_.end() || first->first != title) return;
    const QPointer<QDialog> alive = &window;
    try {
        work_.extract(first).mapped()(window);
    } catch (const std::exception& error) {
        ADD_FAILURE() << error.what();
    }
    if (!alive || !window.isVisible() || !window.isModal()) return;
    ADD_FAILURE() << "the window stayed open: " << title;
    window.hide();
}

QWidget* Operator::window(const std::string& title) {
    for (QWidget* window : QApplication::topLevelWidgets())
        if (window->isVisible() && window->windowTitle().toStdString() == title) return window;
    return nullptr;
}

std::vector<QWidget*> Operator::candidates(QWidget& window, const std::string& text) {
    QList<QWidget*> found;
    for (QWidget* widget : window.findChildren<QWidget*>()) {
        if (widget->window() != window.window()) continue;
        const bool isNamed =
            widget->objectName().toStdString() == text || widget->accessibleName().toStdString() == text;
        if (!isNamed && textOf(*widget) != text) continue;
        if (auto* label = qobject_cast<QLabel*>(widget); label && label->buddy()) widget = label->buddy();
        found << widget << widget->findChildren<QWidget*>();
    }
    found.removeIf([](const QWidget* widget) { return !widget->isVisible(); });
    return {found.begin(), found.end()};
}

void Operator::click(QWidget& widget, Qt::MouseButton button, Qt::KeyboardModifiers keys) {
    QApplication::sendPostedEvents(nullptr, QEvent::LayoutRequest);
    // Beside its text a check box or option takes no click.
    const bool hasMark = qobject_cast<QCheckBox*>(&widget) || qobject_cast<QRadioButton*>(&widget);
    QTest::mouseClick(&widget, button, keys, hasMark ? QPoint(6, widget.height() / 2) : widget.rect().center());
}

void Operator::type(QLineEdit& field, const std::string& text) {
    click(field);
    field.selectAll();
    press(field, Qt::Key_Delete);
    QTest::keyClicks(&field, QString::fromStdString(text));
}

void Operator::enter(QLineEdit& field, const std::string& text) {
    type(field, text);
    press(field, Qt::Key_Return);
}

void Operator::press(QWidget& widget, Qt::Key key) { QTest::keyClick(&widget, key); }

void Operator::pick(QComboBox& list, const std::string& entry) {
    const int row = list.findText(QString::fromStdString(entry));
    if (row < 0) throw std::runtime_error("the list has no entry " + entry);
    click(list);
    if (!list.view()->isVisible()) return; // locked or disabled
    list.view()->setCurrentIndex(list.model()->index(row, 0));
    press(*list.view(), Qt::Key_Return);
}

void Operator::clickTab(QTabBar& tabs, const std::string& caption) {
    QApplication::sendPostedEvents(nullptr, QEvent::LayoutRequest);
    for (int tab = 0; tab < tabs.count(); ++tab)
        if (tabs.isTabVisible(tab) && tabs.tabText(tab).toStdString() == caption)
            return QTest::mouseClick(&tabs, Qt::LeftButton, {}, tabs.tabRect(tab).center());
    throw std::runtime_error("there is no tab " + caption);
}

void Operator::turnWheel(QWidget& widget) {
    const QPoint at = widget.rect().center();
    QWheelEvent notch(at, widget.mapToGlobal(at), {}, {0, -QWheelEvent::DefaultDeltasPerStep}, Qt::NoButton, {},
                      Qt::NoScrollPhase, false);
    QApplication::sendEvent(&widget, &notch);
}

bool Operator::await(const std::function<bool()>& done) { return QTest::qWaitFor(done, 30'000); }

void Operator::look(QWidget& window, const std::string& name) {
    QApplication::processEvents();
    const QPixmap picture = window.grab();
    for (const QWidget* widget : window.findChildren<QWidget*>()) {
        if (!widget->isVisible() || textOf(*widget).empty()) continue;
        EXPECT_GE(widget->width(), widget->minimumSizeHint().width()) << name << " cuts off " << textOf(*widget);
    }
    if (const char* directory = std::getenv("K7300_SCREENSHOTS"))
        picture.save(QString::fromStdString(std::string(directory) + '/' + name + ".png"));
}

} // namespace test

/// The thread sanitizer can't see how Qt's own threads (painting, directory listings) wait for each other.
extern "C" [[gnu::visibility("default")]] const char* __tsan_default_suppressions() { return "race:libQt6\n"; }
