#include "tests/support/operator.h"
#include "tools/widgets/dialogs.h"
#include "tools/widgets/fields.h"

#include <gmock/gmock.h>

#include <QSpinBox>
#include <QWindow>
#include <QtTest/qtestkeyboard.h>
#include <QtTest/qtestmouse.h>

namespace widgets {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class Widgets : public testing::Test, protected test::Operator {
protected:
    Widgets() {
        rows.addWidget(&controls);
        dialog.show();
        EXPECT_TRUE(await([this] { return dialog.isActiveWindow(); }));
    }

    template <typename Widget>
    Widget& add(Widget* widget) {
        column.addWidget(widget);
        widget->show();
        return *widget;
    }
    auto note(std::string what) {
        return [this, what](auto...) { acts.push_back(what); };
    }
    std::vector<std::string> takeActs() { return std::exchange(acts, {}); }

    std::vector<std::string> acts;
    QDialog dialog;
    QVBoxLayout rows{&dialog};
    QWidget controls;
    QVBoxLayout column{&controls};
};

TEST_F(Widgets, AFieldCommitsOnceAndBeforeTheClickThatLeavesIt) {
    UserText& radius = add(new UserText({"mm", 0.001}, note("commit")));
    QLabel& label = add(new QLabel("Radius"));
    add(button("Move", note("move")));
    radius.setValue(0.015);
    EXPECT_EQ(radius.field().text(), "15.00");

    enter(radius.field(), "15.5");
    EXPECT_DOUBLE_EQ(std::get<double>(radius.value()), 0.0155);
    EXPECT_EQ(radius.field().text(), "15.50");
    EXPECT_THAT(takeActs(), ElementsAre("commit"));

    type(radius.field(), "16");
    click(label);
    { Busy busy(controls); }
    EXPECT_THAT(takeActs(), IsEmpty()) << "he has not left the field";
    click(dialog, "Move");
    EXPECT_THAT(takeActs(), ElementsAre("commit", "move"));
    EXPECT_DOUBLE_EQ(std::get<double>(radius.value()), 0.016);
}

/// Input that waits in the window system's queue. A test can put only a move of the pointer there, so that move stands
/// for it.
class WaitingInput : public QObject {
public:
    WaitingInput(QWidget& window, std::function<void()> input) : input_(std::move(input)) {
        window.windowHandle()->installEventFilter(this);
        QCursor::setPos(window.mapToGlobal(QPoint(1 + moves_++, 1)));
    }
    bool hasArrived() const { return !input_; }

private:
    bool eventFilter(QObject*, QEvent* event) override {
        if (event->type() == QEvent::MouseMove && input_) std::exchange(input_, {})();
        return false;
    }

    static inline int moves_ = 0;
    std::function<void()> input_;
};

TEST_F(Widgets, InputThatFollowsAtOnceWaitsForTheFieldThatIsLeft) {
    std::optional<WaitingInput> waiting;
    std::function<void()> next;
    UserText& first = add(new UserText({}, [&] {
        waiting.emplace(dialog, next);
        Busy busy(controls);
    }));
    UserText& second = add(new UserText);
    QPushButton& save = add(button("Save", note("save")));

    type(first.field(), "1");
    next = [&] { QTest::mouseRelease(&save, Qt::LeftButton); };
    QTest::mousePress(&save, Qt::LeftButton);
    ASSERT_TRUE(await([&] { return waiting->hasArrived(); }));
    EXPECT_THAT(acts, ElementsAre("save"));

    type(first.field(), "2");
    next = [&] { QTest::keyClick(dialog.windowHandle(), '4'); };
    press(first.field(), Qt::Key_Tab);
    ASSERT_TRUE(await([&] { return waiting->hasArrived(); }));
    EXPECT_EQ(second.field().text(), "4");
}

TEST_F(Widgets, AValueStaysExactUnlessAGoodOneIsTyped) {
    UserText& text = add(new UserText({}, note("commit")));
    text.setValue(1.23456789);
    click(text.field());
    press(text.field(), Qt::Key_Tab);
    enter(text.field(), "1.2x");
    EXPECT_EQ(text.value(), Value(1.23456789));
    EXPECT_EQ(text.field().text(), "1.235");
    EXPECT_THAT(takeActs(), ElementsAre("commit", "commit"));

    text.setValue(std::int16_t{7});
    enter(text.field(), "40000");
    EXPECT_EQ(text.value(), Value(std::int16_t{7}));
    text.setValue(std::string("a"));
    enter(text.field(), "12345");
    text.setLocked(true);
    enter(text.field(), "b");
    EXPECT_EQ(text.value(), Value(std::string("12345")));
}

TEST_F(Widgets, ARefusedEntryKeepsTheFocusAndTakesTheClickAway) {
    Field& field = add(new Field([this] {
        warn(&dialog, "Error", "<b>no</b>");
        return true;
    }));
    add(button("Move", note("move")));
    type(field, "x");
    click(dialog, "Move");
    press(field, Qt::Key_Tab);
    EXPECT_THAT(takeBoxes(), ElementsAre("Error: <b>no</b>", "Error: <b>no</b>"));
    EXPECT_THAT(acts, IsEmpty());
    EXPECT_EQ(dialog.focusWidget(), &field);
}

TEST_F(Widgets, EnterPressesNoButtonAndTheWheelChangesNothing) {
    QPushButton& move = add(button("Move", note("move")));
    move.setDefault(true);
    QSpinBox& number = add(new QSpinBox);
    number.setValue(5);
    ChoiceList& list = add(new ChoiceList(Acts::forOperator, note("list")));
    list.add("a", 1);
    list.add("b", 2);
    list.choose(1);

    press(move, Qt::Key_Return);
    press(number, Qt::Key_Enter);
    turnWheel(number);
    turnWheel(list);
    EXPECT_THAT(acts, IsEmpty());
    EXPECT_EQ(number.value(), 5);
    press(move, Qt::Key_Space);
    EXPECT_THAT(acts, ElementsAre("move"));
}

TEST_F(Widgets, TheProgramsChoicesActOnlyWhereAsked) {
    for (Acts who : {Acts::forOperator, Acts::forProgramToo}) {
        CheckBox& box = add(new CheckBox("On", who, note("box")));
        ChoiceList& list = add(new ChoiceList(who, note("list")));
        list.add("a", 4);
        auto* options = new Options(&dialog, who, note("option"));
        QRadioButton& first = add(options->add("1", 1));
        QRadioButton& second = add(options->add("2", 2));
        for (int twice = 0; twice < 2; ++twice) {
            box.choose(true);
            list.choose(4);
            options->choose(1);
        }
        EXPECT_EQ(takeActs().size(), who == Acts::forOperator ? 0U : 3U);

        click(box);
        pick(list, "a");
        click(first);
        click(second);
        list.setLocked(true);
        pick(list, "a");
        EXPECT_THAT(takeActs(), ElementsAre("box", "list", "option", "option"));
    }
}

TEST_F(Widgets, APropertyShowsTheEditorForItsValue) {
    PropertyGrid& grid = add(new PropertyGrid(Acts::forProgramToo));
    UserProperty& property = grid.add("Mode", {}, note("changed"));
    grid.add("Radius", {"mm"}).setValue(1.0);
    for (int id : {4, 2, 1})
        property.list().add(QString("id %1").arg(id), id);
    look(dialog, "property_grid");

    property.setValue(std::int16_t{2});
    EXPECT_EQ(find<QComboBox>(dialog, "Mode").currentIndex(), 1);
    property.setValue(std::int16_t{9});
    EXPECT_EQ(property.value(), Value(std::int16_t{2}));
    property.setValue(true);
    click(find<QCheckBox>(dialog, "Mode"));
    EXPECT_EQ(property.value(), Value(false));
    property.setValue(2.5);
    EXPECT_EQ(find<QLineEdit>(dialog, "Mode").text(), "2.500");
    EXPECT_FALSE(property.list().isVisible());
    EXPECT_EQ(acts.size(), 3U);
}

TEST_F(Widgets, ABusyWindowTakesNoClickStaysOpenAndIsNotPolled) {
    add(button("Move", note("move")));
    int ticks = 0;
    int beats = 0;
    Poll poll(controls, std::chrono::milliseconds(100), [&] { ++ticks; });
    Poll metronome(dialog, std::chrono::milliseconds(100), [&] { ++beats; });
    {
        Busy busy(controls);
        poll.start();
        metronome.start();
        { Busy inner(controls); }
        click(dialog, "Move");
        dialog.close();
        press(dialog, Qt::Key_Escape);
        ASSERT_TRUE(await([&] { return beats > 2; }));
        EXPECT_EQ(ticks, 0);
    }
    EXPECT_TRUE(dialog.isVisible());
    EXPECT_THAT(acts, IsEmpty());
    EXPECT_TRUE(await([&] { return ticks > 0; }));
}

TEST_F(Widgets, BoxesGiveTheirAnswers) {
    willAnswer({"Yes", "Cancel", "42", "Cancel", "/tmp/k7300-no-such-file", "Cancel"});
    EXPECT_TRUE(askYesNo(&dialog, "", "", Default::decline));
    EXPECT_FALSE(askOkCancel(&dialog, "", ""));
    EXPECT_EQ(askText(&dialog, "", "", "1"), "42");
    EXPECT_EQ(askText(&dialog, "", "", "1"), std::nullopt);
    EXPECT_EQ(askFileToSave(&dialog, "", "", "dat"), "/tmp/k7300-no-such-file.dat");
    EXPECT_EQ(askFileToOpen(&dialog, "", ""), std::nullopt);
    EXPECT_FALSE(askYesNo(&dialog, "", "")) << "Escape declines";
    EXPECT_EQ(takeBoxes().size(), 7U);
}

} // namespace
} // namespace widgets
