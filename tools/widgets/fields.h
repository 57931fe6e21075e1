// Fields whose entry counts when the operator commits it: he presses Enter or leaves the field. A plain Field holds a
// text, a UserText a typed value with its unit, a UserProperty any value in the editor that suits it, and a
// PropertyGrid lines up such properties under their captions.
#pragma once

#include "tools/widgets/choices.h"
#include "tools/widgets/qt.h"

#include <cstdint>
#include <functional>
#include <string>
#include <variant>

namespace widgets {

class Field : public QLineEdit {
public:
    /// `check` runs at every commit. When it gives false or shows a box, the operator stays in the field, and the
    /// click with which he wanted to leave does nothing.
    explicit Field(std::function<bool()> check);
    bool commit();
    /// Commits, but lets the operator go from a field that has put its value back after a box: with a device that
    /// fails every call he could otherwise reach no button.
    bool leave();

private:
    bool event(QEvent* event) override;

    const std::function<bool()> check_;
    bool isCommitting_ = false;
    bool wasPutBack_ = false;
};

using Value = std::variant<std::monostate, std::int16_t, std::int32_t, double, bool, std::string>;

/// How a real number is shown: value / scale with so many significant digits, and the unit beside it.
struct Format {
    QString unit = {};
    double scale = 1;
    int digits = 4;
};

/// What is typed becomes a value of the type that the field holds. A text that can't be taken, or that the operator
/// did not touch, leaves the value exactly as it is. `changeValue` is called after every commit, never for setValue().
class UserText : public QWidget {
public:
    explicit UserText(Format format = {}, std::function<void()> changeValue = {});

    const Value& value() const { return value_; }
    /// A value equal to the one it holds leaves alone what the operator is typing.
    void setValue(const Value& value);
    /// A locked field can't be typed into and commits nothing.
    void setLocked(bool isLocked);
    Field& field() const { return *field_; }
    QLabel& unit() const { return *unit_; }

private:
    Value typedValue() const;
    void showValue();

    const Format format_;
    Value value_;
    Field* field_;
    QLabel* unit_;
};

/// The type of its value chooses the editor: a list for 16-bit numbers, which are ids of its entries, a check box for
/// truth values, a UserText for the rest.
class UserProperty : public QWidget {
public:
    UserProperty(Format format, Acts acts, std::function<void()> changeValue);

    Value value() const;
    void setValue(const Value& value);
    /// The check box is never locked.
    void setLocked(bool isLocked);
    UserText& text() const { return *text_; }
    ChoiceList& list() const { return *list_; }
    CheckBox& checkBox() const { return *checkBox_; }

private:
    void showEditor(QWidget* editor);

    UserText* text_;
    ChoiceList* list_;
    CheckBox* checkBox_;
    QWidget* editor_ = nullptr;
};

/// Captions, editors and units each stand in a column.
class PropertyGrid : public QWidget {
public:
    explicit PropertyGrid(Acts acts);
    UserProperty& add(const QString& caption, Format format = {}, std::function<void()> changeValue = {});

private:
    const Acts acts_;
    QFormLayout* rows_;
    QList<QLabel*> units_;
};

} // namespace widgets
