#include "tools/widgets/choices.h"

#include <QStylePainter>

#include <utility>

namespace widgets {

CheckBox::CheckBox(const QString& text, Acts acts, std::function<void(bool)> action)
    : QCheckBox(text), acts_(acts), action_(std::move(action)) {
    connect(this, &QCheckBox::clicked, action_);
}

void CheckBox::choose(bool checked) {
    if (checked == isChecked()) return;
    setChecked(checked);
    if (acts_ == Acts::forProgramToo) action_(checked);
}

ChoiceList::ChoiceList(Acts acts, std::function<void(int)> action) : acts_(acts), action_(std::move(action)) {
    connect(this, &QComboBox::activated, [this] { action_(chosen()); });
}

void ChoiceList::add(const QString& text, int id) {
    const int before = currentIndex();
    addItem(text, id);
    setCurrentIndex(before);
}

void ChoiceList::choose(int id) {
    int index = count() - 1;
    while (index >= 0 && itemData(index).toInt() != id)
        --index;
    if (index < 0 || index == currentIndex()) return;
    setCurrentIndex(index);
    if (acts_ == Acts::forProgramToo) action_(id);
}

void ChoiceList::setLocked(bool isLocked) {
    isLocked_ = isLocked;
    setFocusPolicy(isLocked ? Qt::NoFocus : Qt::StrongFocus);
    update();
}

bool ChoiceList::event(QEvent* event) {
    const bool wouldChoose = event->type() == QEvent::MouseButtonPress || event->type() == QEvent::KeyPress ||
                             event->type() == QEvent::MouseButtonDblClick;
    return (isLocked_ && wouldChoose) || QComboBox::event(event);
}

/// Locked, it looks like a field that can only be read: an arrow would promise a choice.
void ChoiceList::paintEvent(QPaintEvent* event) {
    if (!isLocked_) return QComboBox::paintEvent(event);
    QStyleOptionFrame panel;
    panel.initFrom(this);
    panel.lineWidth = style()->pixelMetric(QStyle::PM_DefaultFrameWidth, &panel, this);
    panel.state |= QStyle::State_Sunken | QStyle::State_ReadOnly;
    panel.palette.setBrush(QPalette::Base, palette().window());
    const int margin = fontMetrics().averageCharWidth() / 2;
    QStylePainter painter(this);
    painter.drawPrimitive(QStyle::PE_PanelLineEdit, panel);
    painter.drawItemText(rect().adjusted(margin, 0, -margin, 0), Qt::AlignVCenter, palette(), isEnabled(),
                         currentText(), QPalette::Text);
}

Options::Options(QObject* parent, Acts acts, std::function<void(int)> action) : QButtonGroup(parent), acts_(acts) {
    if (!action) return;
    // The arrow keys change the choice without a click, and a click on the chosen one changes nothing.
    connect(this, &QButtonGroup::idToggled, [this, action](int id, bool isChosen) {
        if (isChosen && !isQuiet_) action(id);
    });
    connect(this, &QButtonGroup::idPressed, [this] { chosenAtPress_ = checkedId(); });
    connect(this, &QButtonGroup::idClicked, [this, action](int id) {
        if (id == chosenAtPress_) action(id);
    });
}

QRadioButton* Options::add(const QString& text, int id) {
    auto* option = new QRadioButton(text);
    addButton(option, id);
    return option;
}

void Options::choose(int id) {
    isQuiet_ = acts_ == Acts::forOperator;
    if (QAbstractButton* option = button(id)) option->setChecked(true);
    isQuiet_ = false;
}

} // namespace widgets
