// Check boxes, lists and groups of options that call a handler. The operator's choice always acts, also when he picks
// the entry that is already chosen. Whether one that the program makes with choose() acts is said once, by Acts.
#pragma once

#include "tools/widgets/qt.h"

#include <functional>

namespace widgets {

enum class Acts {
    forOperator,
    forProgramToo, // when it changes what is chosen
};

class CheckBox : public QCheckBox {
public:
    CheckBox(const QString& text, Acts acts, std::function<void(bool isChecked)> action);
    void choose(bool isChecked);

private:
    const Acts acts_;
    const std::function<void(bool)> action_;
};

/// Entries have an id, and none is chosen at first.
class ChoiceList : public QComboBox {
public:
    ChoiceList(Acts acts, std::function<void(int id)> action);
    void add(const QString& text, int id);
    /// The last entry with this id; without one the choice stays.
    void choose(int id);
    int chosen() const { return currentData().toInt(); }
    /// A locked list shows its choice and lets the operator make none.
    void setLocked(bool isLocked);

private:
    bool event(QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

    const Acts acts_;
    const std::function<void(int)> action_;
    bool isLocked_ = false;
};

/// checkedId() is -1 while none is chosen.
class Options : public QButtonGroup {
public:
    Options(QObject* parent, Acts acts, std::function<void(int id)> action = {});
    /// The caller gives the button its place in a layout.
    QRadioButton* add(const QString& text, int id);
    void choose(int id);

private:
    bool isQuiet_ = false;
    int chosenAtPress_ = -1;
    const Acts acts_;
};

} // namespace widgets
