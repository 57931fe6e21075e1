// The window beside the main one that shows, twice a second, where the spinstand's parts are.
#pragma once

#include "tools/benchrig/panel.h"

namespace benchrig {

class StatusWindow : public QWidget {
public:
    /// It is not polled while `controls` are disabled. After a failure polling stops and `failed` is called.
    StatusWindow(Session& session, QWidget& mainWindow, const QWidget& controls, std::function<void()> failed);

    /// `lockNames` stand beside the locks, `counterNames` beside the counters.
    void watch(const StageNames& lockNames, const StageNames& counterNames);
    void dismiss();

private:
    enum Line { xLock, yLock, spindle, xCounter, yCounter, spindleCounter, headLoad, clamp, kLines };
    void addLine(QFormLayout& form, Line line, const QString& name);
    void moveBesideMainWindow();
    bool showState();
    void clear();

    Session& session_;
    widgets::Poll poll_;
    QLabel* names_[kLines];
    QLabel* values_[kLines];
};

} // namespace benchrig
