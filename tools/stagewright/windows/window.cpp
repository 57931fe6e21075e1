#include "tools/stagewright/windows/window.h"

#include "tools/widgets/dialogs.h"

#include <chrono>

namespace stagewright {

namespace {

constexpr std::chrono::milliseconds kPollInterval(200);

} // namespace

QBoxLayout* sideBySide(const Controls& grids) {
    QBoxLayout* box = row(grids);
    box->setSpacing(widgets::digitsWide(3));
    return box;
}

QGroupBox* frame(const QString& title, Controls controls) {
    controls.push_back(kStretch);
    return widgets::frame(title, column(controls));
}

QLabel* hint(const QString& text) {
    auto* label = new QLabel(text);
    label->setForegroundRole(QPalette::PlaceholderText);
    return label;
}

QLabel* warning(const QString& text) { return widgets::alarming(new QLabel(text)); }

Window::Window(QWidget* parent, const QString& title) : QDialog(parent) {
    setWindowTitle(title);
    setLayout(column({controls_}));
    layout()->setContentsMargins({});
    layout()->setSizeConstraint(QLayout::SetFixedSize); // it follows the controls that are shown
}

void Window::run() {
    act([this] { load(); });
    if (firstFocus_) firstFocus_->setFocus();
    exec();
    lastTold_.reset();
    attempt(report, [this] { unload(); });
}

void Window::act(const Action& work, const Action& after) {
    const bool isOutermost = controls_->isEnabled();
    if (isOutermost) lastTold_.reset();
    const widgets::Busy busy(*controls_);
    attempt(report, work);
    if (isOutermost) settle();
    if (after) attempt(report, after);
}

void Window::tell(const Message& message) {
    if (message.isFromDriver && message == lastTold_) return;
    lastTold_ = message;
    widgets::warn(this, QString::fromStdString(message.title), QString::fromStdString(message.text));
}

void Window::lay(Controls contents, const Controls& buttons) {
    if (!buttons.empty()) contents.push_back(row(buttons));
    controls_->setLayout(column(contents));
}

QPushButton* Window::command(const QString& text, const Action& work, const Action& after) {
    return widgets::button(text, [=, this] { act(work, after); });
}

QPushButton* Window::closeButton(const QString& text) {
    firstFocus_ = widgets::button(text, [this] { accept(); });
    return firstFocus_;
}

void Window::poll(const Action& tick) {
    auto* timer = new widgets::Poll(*controls_, kPollInterval, [this, tick] {
        if (isVisible()) tick();
    });
    timer->setParent(this);
    timer->start();
}

/// A second Escape, meant for a message box, must not close the spinstand.
void Window::keyPressEvent(QKeyEvent* event) {
    if (event->key() != Qt::Key_Escape) QDialog::keyPressEvent(event);
}

} // namespace stagewright
