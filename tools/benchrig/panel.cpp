#include "tools/benchrig/panel.h"

#include "tools/widgets/dialogs.h"
#include "tools/widgets/number_text.h"

namespace benchrig {

using namespace widgets;

Panel::Panel(const Desk& desk, const QString& title, const QString& explanation)
    : desk_(desk), session_(desk.session), column_(new QVBoxLayout(this)) {
    const int margin = fontMetrics().height();
    column_->setContentsMargins(margin, margin, margin, margin);
    column_->addWidget(heading(title));
    if (!explanation.isEmpty()) column_->addWidget(new QLabel(explanation));
    column_->addSpacing(margin / 2);
}

QPushButton* Panel::taskButton(const QString& text, const QString& message, std::function<bool()> task) {
    QPushButton* made = button(text, [this, message, task = std::move(task)] { desk_.act(message, task); });
    made->setMinimumWidth(std::max(made->sizeHint().width(), digitsWide(16)));
    return made;
}

QPushButton* Panel::onlyAtRest(QPushButton* button) {
    atRest_.append(button);
    return button;
}

void Panel::enableButtons() {
    for (QPushButton* button : std::as_const(atRest_))
        button->setEnabled(!session_.maySpindleTurn());
}

std::optional<std::int32_t> Panel::wholeNumber(const QString& text) {
    const auto number = wholeNumberIn<std::int32_t>(text.toStdString());
    if (!number) warn(this, "Error", '"' + text + "\" is not a valid number.");
    return number;
}

StageNames stageNames(Family family) {
    if (family == Family::a) return {"Spindle Stage", "Piezo Stage"};
    if (family == Family::f) return {"Puck Axis", "T-Plate Axis"};
    return {"X Stage", "Y Stage"};
}

Family familyOf(Session& session) { return familyOf(session.getSpinstandType().value_or(0)); }

QGroupBox* typeChoice(Options& types) {
    constexpr int kRows = 5;
    auto* grid = new QGridLayout;
    grid->setHorizontalSpacing(digitsWide(4));
    for (int place = 0; const auto& [caption, type] : kTypeRows) {
        grid->addWidget(types.add(caption, type), place % kRows, place / kRows);
        ++place;
    }
    return frame({}, grid);
}

} // namespace benchrig
