#include "tools/benchrig/status_window.h"

#include <QScreen>

#include <algorithm>

namespace benchrig {

using namespace widgets;

StatusWindow::StatusWindow(Session& session, QWidget& mainWindow, const QWidget& controls, std::function<void()> failed)
    : QWidget(&mainWindow, Qt::Tool), session_(session),
      poll_(controls, std::chrono::milliseconds(500), [this, failed = std::move(failed)] {
          if (!isVisible() || showState()) return;
          poll_.stop();
          clear(); // an old "Stop" must not pass for the present state
          failed();
      }) {
    setWindowTitle("Status window");
    setAttribute(Qt::WA_ShowWithoutActivating);
    auto* states = new QFormLayout;
    addLine(*states, xLock, "X Stage");
    addLine(*states, yLock, "Y Stage");
    addLine(*states, spindle, "Spindle");
    addLine(*states, headLoad, "HLM Status");
    addLine(*states, clamp, "Clamp Status");
    auto* counters = new QFormLayout;
    addLine(*counters, xCounter, "X Stage");
    addLine(*counters, yCounter, "Y Stage");
    addLine(*counters, spindleCounter, "Spindle");
    setLayout(column({frame("Status", states), frame("Counter [cts]", counters)}));
    layout()->setSizeConstraint(QLayout::SetFixedSize);
}

void StatusWindow::addLine(QFormLayout& form, Line line, const QString& name) {
    names_[line] = new QLabel(name);
    names_[line]->setMinimumWidth(digitsWide(13));
    values_[line] = new QLabel;
    values_[line]->setFrameStyle(QFrame::StyledPanel);
    values_[line]->setMargin(2);
    values_[line]->setMinimumWidth(digitsWide(13));
    const bool isNumber = xCounter <= line && line <= spindleCounter;
    values_[line]->setAlignment(isNumber ? Qt::AlignRight | Qt::AlignVCenter : Qt::AlignCenter);
    names_[line]->setBuddy(values_[line]);
    form.addRow(names_[line], values_[line]);
}

void StatusWindow::watch(const StageNames& lockNames, const StageNames& counterNames) {
    for (Axis axis : {kX, kY}) {
        names_[xLock + int{axis}]->setText(lockNames[axis]);
        names_[xCounter + int{axis}]->setText(counterNames[axis]);
    }
    clear();
    moveBesideMainWindow();
    show();
    poll_.start();
}

/// Where the screen ends there, it rather covers a part of the main window.
void StatusWindow::moveBesideMainWindow() {
    const QWidget& main = *parentWidget();
    const QRect screen = main.screen()->availableGeometry();
    const QSize border = main.frameSize() - main.size(); // its own is not known before it shows
    QRect place(main.frameGeometry().topRight() + QPoint(1, 0), sizeHint() + border);
    place.moveRight(std::min(place.right(), screen.right()));
    place.moveBottom(std::min(place.bottom(), screen.bottom()));
    move(place.topLeft());
}

void StatusWindow::dismiss() {
    poll_.stop();
    hide();
}

/// Stops at the first question that fails.
bool StatusWindow::showState() {
    const auto word = [this](Line line, auto state, const char* off, const char* on) {
        if (state) values_[line]->setText(*state == 0 ? off : on);
        return state.has_value();
    };
    const auto count = [this](Line line, Axis axis) {
        const auto counts = session_.getCounter(axis);
        if (counts) values_[line]->setNum(*counts);
        return counts.has_value();
    };
    return word(xLock, session_.getStageLock(kX), "UnLock", "Lockdown") &&
           word(yLock, session_.getStageLock(kY), "UnLock", "Lockdown") &&
           word(spindle, session_.getSpindleAvgVel(), "Stop", "Turning") && count(xCounter, kX) &&
           count(yCounter, kY) && count(spindleCounter, kSpindle) &&
           word(headLoad, session_.getHeadLoad(), "Unload", "Loading") &&
           word(clamp, session_.getClamp(), "Unclamp", "Clamp");
}

void StatusWindow::clear() {
    for (QLabel* value : values_)
        value->clear();
}

} // namespace benchrig
