// The window in which the operator jogs the stage until the head stands over the ramp, stores that position, and
// tries it. It opens the spinstand when it is made and closes it when it is closed.
#pragma once

#include "tools/steptrial/load_test_window.h"
#include "tools/widgets/fields.h"

namespace steptrial {

class MainWindow : public QWidget {
public:
    MainWindow();

private:
    QGroupBox* stepFrame();
    QGroupBox* jogFrame();
    QGroupBox* storeFrame();
    QPushButton* taskButton(const QString& text, std::function<void()> task);
    void act(const std::function<void()>& task);
    void whileSaying(const QString& text, const std::function<void()>& task);
    std::optional<double> checkDistance();
    void store();
    void closeEvent(QCloseEvent* event) override;

    Trial trial_;
    QWidget* controls_ = new QWidget;
    widgets::Field* distance_;
    LoadTestWindow testWindow_;
};

} // namespace steptrial
