#include "tools/widgets/fields.h"

#include "tools/widgets/application.h"
#include "tools/widgets/dialogs.h"
#include "tools/widgets/number_text.h"

#include <algorithm>
#include <utility>

namespace widgets {

namespace {

QHBoxLayout* rowWithoutMargins(QWidget* widget) {
    auto* row = new QHBoxLayout(widget);
    row->setContentsMargins({});
    return row;
}

} // namespace

Field::Field(std::function<bool()> check) : check_(std::move(check)) {}

bool Field::commit() {
    if (isCommitting_ || isReadOnly() || !isEnabled() || !isVisible()) return true;
    const int boxesBefore = boxesShown();
    isCommitting_ = true;
    const bool isValid = check_();
    const bool isTaken = isValid && boxesShown() == boxesBefore;
    wasPutBack_ = isValid && !isTaken && !isModified();
    isCommitting_ = false;
    if (!isTaken) {
        setFocus();
        selectAll();
    }
    return isTaken;
}

bool Field::leave() {
    const HeldInput held; // the end of the click, or what he types into the next field
    return (std::exchange(wasPutBack_, false) && !isModified()) || commit();
}

/// Only the operator's keys commit here, and his clicks in Application. The focus also goes when a box opens or the
/// controls are disabled, and half an entry must not reach the device then.
bool Field::event(QEvent* event) {
    if (event->type() == QEvent::KeyPress) {
        const int key = static_cast<QKeyEvent*>(event)->key();
        if (key == Qt::Key_Return || key == Qt::Key_Enter) {
            commit();
            return true;
        }
        if ((key == Qt::Key_Tab || key == Qt::Key_Backtab) && !leave()) return true;
    }
    return QLineEdit::event(event);
}

UserText::UserText(Format format, std::function<void()> changeValue)
    : format_(std::move(format)), unit_(new QLabel(format_.unit)) {
    field_ = new Field([this, changeValue = std::move(changeValue)] {
        if (field_->isModified()) value_ = typedValue();
        showValue();
        if (changeValue) changeValue();
        return true;
    });
    QHBoxLayout* row = rowWithoutMargins(this);
    row->addWidget(field_, 1);
    row->addWidget(unit_);
    if (format_.unit.isEmpty()) unit_->hide();
    setFocusProxy(field_);
}

void UserText::setValue(const Value& value) {
    if (value == value_) return;
    value_ = value;
    showValue();
}

void UserText::setLocked(bool isLocked) {
    field_->setReadOnly(isLocked);
    QPalette colours;
    if (isLocked) colours.setBrush(QPalette::Base, colours.window());
    field_->setPalette(colours);
}

Value UserText::typedValue() const {
    const std::string text = field_->text().toStdString();
    const auto orUnchanged = [this](auto number) { return number ? Value(*number) : value_; };
    if (std::holds_alternative<std::string>(value_)) return text;
    if (std::holds_alternative<std::int16_t>(value_)) return orUnchanged(wholeNumberIn<std::int16_t>(text));
    if (std::holds_alternative<std::int32_t>(value_)) return orUnchanged(wholeNumberIn<std::int32_t>(text));
    const auto number = numberIn(text);
    const bool isTaken = std::holds_alternative<double>(value_) && number && std::isfinite(*number * format_.scale);
    return isTaken ? Value(*number * format_.scale) : value_;
}

void UserText::showValue() {
    struct {
        const Format& format;
        std::string operator()(std::monostate) const { return {}; }
        std::string operator()(bool truth) const { return truth ? "True" : "False"; }
        std::string operator()(std::int32_t whole) const { return std::to_string(whole); }
        std::string operator()(double real) const { return formatExp(real / format.scale, format.digits); }
        std::string operator()(const std::string& text) const { return text; }
    } const textOf{format_};
    field_->setText(QString::fromStdString(std::visit(textOf, value_)));
    const bool isText = std::holds_alternative<std::string>(value_);
    field_->setAlignment((isText ? Qt::AlignLeft : Qt::AlignRight) | Qt::AlignVCenter);
}

UserProperty::UserProperty(Format format, Acts acts, std::function<void()> changeValue) {
    const auto changed = [changeValue = std::move(changeValue)](auto...) {
        if (changeValue) changeValue();
    };
    text_ = new UserText(std::move(format), changed);
    list_ = new ChoiceList(acts, changed);
    checkBox_ = new CheckBox({}, acts, changed);
    QHBoxLayout* row = rowWithoutMargins(this);
    for (QWidget* editor : std::initializer_list<QWidget*>{text_, list_, checkBox_}) {
        row->addWidget(editor);
        editor->hide();
    }
    showEditor(text_);
}

Value UserProperty::value() const {
    if (editor_ == list_) return static_cast<std::int16_t>(list_->chosen());
    if (editor_ == checkBox_) return checkBox_->isChecked();
    return text_->value();
}

void UserProperty::setValue(const Value& value) {
    if (const auto* id = std::get_if<std::int16_t>(&value)) {
        showEditor(list_);
        list_->choose(*id);
    } else if (const auto* truth = std::get_if<bool>(&value)) {
        showEditor(checkBox_);
        checkBox_->choose(*truth);
    } else {
        showEditor(text_);
        text_->setValue(value);
    }
}

void UserProperty::setLocked(bool isLocked) {
    text_->setLocked(isLocked);
    list_->setLocked(isLocked);
}

void UserProperty::showEditor(QWidget* editor) {
    if (editor == editor_) return;
    if (editor_) editor_->hide();
    editor_ = editor;
    editor_->show();
    setFocusProxy(editor_);
}

PropertyGrid::PropertyGrid(Acts acts) : acts_(acts), rows_(new QFormLayout(this)) {
    rows_->setContentsMargins({});
    rows_->setFieldGrowthPolicy(QFormLayout::AllNonFixedFieldsGrow);
}

UserProperty& PropertyGrid::add(const QString& caption, Format format, std::function<void()> changeValue) {
    auto* property = new UserProperty(std::move(format), acts_, std::move(changeValue));
    rows_->addRow(caption, property);

    units_.append(&property->text().unit());
    int width = 0;
    for (const QLabel* unit : std::as_const(units_))
        width = std::max(width, unit->text().isEmpty() ? 0 : unit->sizeHint().width());
    for (QLabel* unit : std::as_const(units_)) {
        unit->setMinimumWidth(width);
        unit->setVisible(width > 0);
    }
    return *property;
}

} // namespace widgets
