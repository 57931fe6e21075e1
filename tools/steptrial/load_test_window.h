// The window that runs the ramp load test at a speed of the operator's choice. It is hidden when closed, so the speed
// is still there the next time.
#pragma once

#include "tools/steptrial/trial.h"
#include "tools/widgets/qt.h"

namespace steptrial {

class LoadTestWindow : public QWidget {
public:
    /// `act` runs a task while no window of the program takes input.
    LoadTestWindow(QWidget& parent, Trial& trial, std::function<void(const std::function<void()>&)> act);

private:
    std::optional<double> checkHeadSpeed();

    Trial& trial_;
    QLineEdit* speed_ = new QLineEdit("10");
};

} // namespace steptrial
