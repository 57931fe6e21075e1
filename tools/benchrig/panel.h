// What stands behind a tab of the main window, and the few things that all panels are made of.
#pragma once

#include "tools/benchrig/session.h"
#include "tools/widgets/application.h"
#include "tools/widgets/choices.h"
#include "tools/widgets/layout.h"

#include <array>

namespace benchrig {

class StatusWindow;

/// What the main window gives its panels.
struct Desk {
    Session& session;
    StatusWindow& status;
    /// Runs a task while the window takes no input. Its message goes into the status bar when it gives true.
    std::function<void(const QString& message, const std::function<bool()>& task)> act;
    /// Puts a text there at once.
    std::function<void(const QString& message)> say;
};

class Panel : public QWidget {
public:
    /// Each time its tab is chosen, and left.
    virtual void enter() {}
    virtual void leave() {}
    /// Follows each task and each change of the tab.
    virtual void enableButtons();

protected:
    Panel(const Desk& desk, const QString& title, const QString& explanation);
    QPushButton* taskButton(const QString& text, const QString& message, std::function<bool()> task);
    /// Turns a button off while the spindle may turn. A reset would open the clamp then, and a save would keep the
    /// spindle's running settings for good.
    QPushButton* onlyAtRest(QPushButton* button);
    /// Tells the operator when the text is none.
    std::optional<std::int32_t> wholeNumber(const QString& text);

    const Desk& desk_;
    Session& session_;
    QVBoxLayout* const column_;

private:
    QList<QPushButton*> atRest_;
};

/// In the order of their tabs.
Panel* backupPanel(const Desk& desk);
Panel* diagnosisPanel(const Desk& desk);
Panel* dacBiasPanel(const Desk& desk);
Panel* phaseOffsetPanel(const Desk& desk);
Panel* clampSizePanel(const Desk& desk);
Panel* typePanel(const Desk& desk);
Panel* stagePanel(const Desk& desk);
Panel* directPanel(const Desk& desk);
Panel* allResetPanel(const Desk& desk);

/// What the X and the Y axis are called on this spinstand.
using StageNames = std::array<QString, 2>;
StageNames stageNames(Family family);
Family familyOf(Session& session);

/// A frame with an option for each type, whose id is the type.
QGroupBox* typeChoice(widgets::Options& types);

} // namespace benchrig
