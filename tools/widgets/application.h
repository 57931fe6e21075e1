// How all our programs with windows take the operator's input. A click here can move a head, so nothing acts by
// accident: Enter presses no button, the wheel changes no value, and what is clicked while the program works is lost.
#pragma once

#include "tools/widgets/qt.h"

#include <chrono>
#include <functional>

namespace widgets {

/// Keeps those rules for every window of the program; only the boxes of dialogs.h answer to Enter. It also commits a
/// Field before the click that leaves it.
class Application : public QApplication {
public:
    Application(int& argc, char** argv, const QString& name);
    bool notify(QObject* receiver, QEvent* event) override;
};

/// For as long as a handler works: the controls are disabled, and their window can't be closed. May be nested.
class Busy : private QObject {
public:
    explicit Busy(QWidget& controls);
    ~Busy() override;

private:
    bool eventFilter(QObject* window, QEvent* event) override;

    QWidget& controls_;
    const bool wasEnabled_;
    const QPointer<QWidget> focus_;
};

/// While there is one, Busy leaves the operator's input waiting for afterwards instead of losing it.
class HeldInput {
public:
    HeldInput();
    ~HeldInput();
    HeldInput(const HeldInput&) = delete;
    HeldInput& operator=(const HeldInput&) = delete;
};

/// A timer on the system's clock that stands still while a handler works or a box is open, and never runs twice at
/// once.
class Poll : public QTimer {
public:
    /// `controls`: what Busy disables. The timer waits for start().
    Poll(const QWidget& controls, std::chrono::milliseconds interval, std::function<void()> tick);

private:
    bool isTicking_ = false;
};

/// Lets a window that was just shown appear, before work that keeps the program from painting it.
void awaitPainting(QWidget& window);

QPushButton* button(const QString& text, std::function<void()> action);

/// For hidden controls: tells of every mouse press on a widget that seems to do nothing, and whether it was the gesture
/// of those who know, Ctrl+Shift and `button`.
void onHiddenPress(QWidget& widget, std::function<void(bool isGesture)> action,
                   Qt::MouseButton button = Qt::RightButton);

} // namespace widgets
