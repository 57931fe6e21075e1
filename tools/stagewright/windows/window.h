// What all windows of the program have in common. A handler runs with the controls disabled, its failure becomes a
// message box, and then the window shows what the spinstand really holds.
#pragma once

#include "tools/stagewright/model/problems.h"
#include "tools/widgets/application.h"
#include "tools/widgets/layout.h"

#include <optional>

namespace stagewright {

using widgets::column;
using widgets::Controls;
using widgets::kAlarmColour;
using widgets::kStretch;
using widgets::row;

/// A row with room between its grids.
QBoxLayout* sideBySide(const Controls& grids);
/// The controls from the top down, under a title.
QGroupBox* frame(const QString& title, Controls controls);
/// Small print.
QLabel* hint(const QString& text);
/// Of what can ruin a head.
QLabel* warning(const QString& text);

class Window : public QDialog {
public:
    /// Shows the window modally, and returns when it is closed.
    void run();

    /// The frame of every handler. `after` runs whether the work failed or not.
    void act(const Action& work, const Action& after = {});
    /// Shows a message, but within one handler not the same of the driver again: a lost connection fails every call.
    const Report report = [this](const Message& message) { tell(message); };

protected:
    Window(QWidget* parent, const QString& title);

    /// The contents, and below them a row of buttons if there are any.
    void lay(Controls contents, const Controls& buttons = {});
    QPushButton* command(const QString& text, const Action& work, const Action& after = {});
    QPushButton* closeButton(const QString& text = "Return");
    /// Five times a second while the window waits for the operator.
    void poll(const Action& tick);

    virtual void load() {}
    virtual void unload() {}
    /// Ends every handler.
    virtual void settle() {}

    QWidget* const controls_ = new QWidget;

private:
    void tell(const Message& message);
    void keyPressEvent(QKeyEvent* event) override;

    /// The button that closes: in a field or an option, a stray key would reach the device.
    QPushButton* firstFocus_ = nullptr;
    std::optional<Message> lastTold_;
};

} // namespace stagewright
