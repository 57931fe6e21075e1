// The person in front of a program with windows: he finds controls by what they say, clicks, types and answers
// boxes. It needs no display. Make one before the first widget; link test_operator.
#pragma once

#include "tools/widgets/application.h"

#include <QTabBar>

#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <stdexcept>
#include <string>
#include <vector>

namespace test {

class Operator : private QObject {
public:
    Operator();
    /// Fails the test for answers that nobody asked for, and for boxes that takeBoxes() has not given.
    ~Operator() override;

    /// Answers for the next boxes, in their order: the text of a button, or what to enter into a box that asks for a
    /// text or a file. "Cancel" cancels those, too. A box for which there is no answer is closed with Escape.
    void willAnswer(std::vector<std::string> answers);
    /// The boxes since the last call, each as "title: text".
    std::vector<std::string> takeBoxes();
    /// What to do in a dialog when it shows next, while the click that opened it waits. If `work` leaves a modal
    /// one open, the test fails.
    void willWorkIn(const std::string& title, std::function<void(QWidget& window)> work);

    /// The visible window with this title; null when there is none.
    static QWidget* window(const std::string& title);
    /// The visible widget that says `text` (a button or label; "&" does not count), has it as its object name or
    /// accessible name, or stands beside it in a form. Throws when there is none.
    template <typename Widget = QWidget>
    static Widget& find(QWidget& window, const std::string& text) {
        for (QWidget* widget : candidates(window, text))
            if (auto* found = dynamic_cast<Widget*>(widget)) return *found;
        throw std::runtime_error("nothing in the window is called " + text);
    }
    static bool shows(QWidget& window, const std::string& text) { return !candidates(window, text).empty(); }

    static void click(QWidget& widget, Qt::MouseButton button = Qt::LeftButton, Qt::KeyboardModifiers keys = {});
    static void click(QWidget& window, const std::string& text) { click(find<QAbstractButton>(window, text)); }
    /// Clicks into the field and replaces its text. The entry is not committed.
    static void type(QLineEdit& field, const std::string& text);
    /// Types and presses Enter.
    static void enter(QLineEdit& field, const std::string& text);
    static void press(QWidget& widget, Qt::Key key);
    static void pick(QComboBox& list, const std::string& entry);
    static void clickTab(QTabBar& tabs, const std::string& caption);
    static void turnWheel(QWidget& widget);
    /// Lets the program run until `done`; false after half a minute.
    [[nodiscard]] static bool await(const std::function<bool()>& done);

    /// Fails the test when a text in the window is cut off. Where K7300_SCREENSHOTS names a directory, a picture is
    /// saved there as NAME.png.
    static void look(QWidget& window, const std::string& name);

private:
    static std::vector<QWidget*> candidates(QWidget& window, const std::string& text);
    bool eventFilter(QObject* receiver, QEvent* event) override;
    void answer(QDialog& box);
    void workIn(QDialog& window);

    std::unique_ptr<widgets::Application> application_;
    std::deque<std::string> answers_;
    std::vector<std::string> boxes_;
    std::multimap<std::string, std::function<void(QWidget&)>> work_; // by title
};

} // namespace test
