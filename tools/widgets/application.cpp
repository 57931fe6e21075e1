#include "tools/widgets/application.h"

#include "platform/clock.h"
#include "tools/widgets/dialogs.h"
#include "tools/widgets/fields.h"

#include <QAbstractSpinBox>
#include <QDeadlineTimer>
#include <QSlider>
#include <QTabBar>
#include <QWindow>

#include <algorithm>
#include <utility>

namespace widgets {

namespace {

int holds = 0;

void catchUp() { QApplication::processEvents(holds > 0 ? QEventLoop::ExcludeUserInputEvents : QEventLoop::AllEvents); }

bool wheelWouldChange(const QWidget* widget) {
    return qobject_cast<const QComboBox*>(widget) || qobject_cast<const QAbstractSpinBox*>(widget) ||
           qobject_cast<const QSlider*>(widget) || qobject_cast<const QTabBar*>(widget);
}

/// Enter reaches a button that has the focus, and through a dialog its default button.
bool enterWouldPress(const QWidget* widget, const QKeyEvent& key) {
    return (key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter) && !isBox(*widget->window()) &&
           (qobject_cast<const QAbstractButton*>(widget) || qobject_cast<const QDialog*>(widget));
}

/// The field that the operator leaves by turning to `target`. A click on a label or the background leaves none.
Field* fieldLeftFor(QWidget* target) {
    auto* field = dynamic_cast<Field*>(target->window()->focusWidget());
    for (; field && target && target != field && target->isEnabled(); target = target->parentWidget()) {
        if (target->focusPolicy() != Qt::NoFocus) return field;
        if (target->isWindow()) break;
    }
    return nullptr;
}

class Rules : public QObject {
public:
    using QObject::QObject;

    /// A filter, so that it also sees the events that a child passes on.
    bool eventFilter(QObject* receiver, QEvent* event) override {
        const auto* widget = qobject_cast<QWidget*>(receiver);
        if (widget && event->type() == QEvent::Wheel && wheelWouldChange(widget)) {
            event->ignore(); // what lies around it may scroll
            return true;
        }
        return widget && event->type() == QEvent::KeyPress && enterWouldPress(widget, *static_cast<QKeyEvent*>(event));
    }
};

class PressWatcher : public QObject {
public:
    PressWatcher(QWidget& widget, std::function<void(bool)> action, Qt::MouseButton button)
        : QObject(&widget), action_(std::move(action)), button_(button) {}

    bool eventFilter(QObject* widget, QEvent* event) override {
        if (event->type() != QEvent::MouseButtonPress || !static_cast<QWidget*>(widget)->isEnabled()) return false;
        const auto& press = *static_cast<QMouseEvent*>(event);
        action_(press.button() == button_ && press.modifiers() == (Qt::ControlModifier | Qt::ShiftModifier));
        return press.button() == button_; // another button may have a gesture of its own
    }

private:
    const std::function<void(bool)> action_;
    const Qt::MouseButton button_;
};

} // namespace

Application::Application(int& argc, char** argv, const QString& name) : QApplication(argc, argv) {
    setApplicationName(name);
    QLocale::setDefault(QLocale::c());
    installEventFilter(new Rules(this));
}

bool Application::notify(QObject* receiver, QEvent* event) {
    const bool turnsToIt = event->type() == QEvent::MouseButtonPress || event->type() == QEvent::Shortcut;
    if (turnsToIt && receiver->isWidgetType()) {
        const QPointer<QWidget> target = static_cast<QWidget*>(receiver);
        if (Field* field = fieldLeftFor(target); field && (!field->leave() || !target)) return true;
    }
    return QApplication::notify(receiver, event);
}

Busy::Busy(QWidget& controls)
    : controls_(controls), wasEnabled_(!controls.testAttribute(Qt::WA_ForceDisabled)),
      focus_(controls.window()->focusWidget()) {
    controls_.window()->installEventFilter(this);
    controls_.setEnabled(false);
    catchUp(); // shows it
}

Busy::~Busy() {
    catchUp(); // the clicks that waited meet disabled controls
    controls_.setEnabled(wasEnabled_);
    if (focus_ && focus_->isEnabled() && focus_->isVisible()) focus_->setFocus();
}

bool Busy::eventFilter(QObject*, QEvent* event) {
    if (event->type() == QEvent::Close) {
        event->ignore();
        return true;
    }
    return event->type() == QEvent::KeyPress; // Escape closes a dialog
}

HeldInput::HeldInput() { ++holds; }
HeldInput::~HeldInput() { --holds; }

Poll::Poll(const QWidget& controls, std::chrono::milliseconds interval, std::function<void()> tick) {
    using std::chrono::milliseconds;
    setInterval(std::max(std::chrono::ceil<milliseconds>(platform::Clock::machineDuration(interval)), milliseconds(1)));
    connect(this, &QTimer::timeout, [this, &controls, tick = std::move(tick)] {
        if (isTicking_ || !controls.isEnabled() || isBoxOpen()) return;
        isTicking_ = true;
        tick();
        isTicking_ = false;
    });
}

void awaitPainting(QWidget& window) {
    const QDeadlineTimer patience(std::chrono::seconds(1)); // a desktop may never show it
    do
        QApplication::processEvents();
    while (window.isVisible() && !window.windowHandle()->isExposed() && !patience.hasExpired());
    window.repaint();
}

QPushButton* button(const QString& text, std::function<void()> action) {
    auto* made = new QPushButton(text);
    made->setAutoDefault(false);
    QObject::connect(made, &QPushButton::clicked, std::move(action));
    return made;
}

void onHiddenPress(QWidget& widget, std::function<void(bool)> action, Qt::MouseButton button) {
    widget.setContextMenuPolicy(Qt::PreventContextMenu);
    widget.installEventFilter(new PressWatcher(widget, std::move(action), button));
}

} // namespace widgets
