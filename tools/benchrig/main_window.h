// The frame of the service program: two tabs for everybody, seven more for those who know the gesture, a status bar
// with the last message, and the way out.
#pragma once

#include "tools/benchrig/status_window.h"

#include <QMainWindow>
#include <QTabWidget>

namespace benchrig {

class MainWindow : public QMainWindow {
public:
    explicit MainWindow(Session& session);
    ~MainWindow() override;

private:
    void addTabs();
    void addStatusBar();
    void showServiceTabs(bool shown);
    void turnTo(Panel* panel);
    void act(const QString& message, const std::function<bool()>& task);
    void endIfAborted();
    void closeEvent(QCloseEvent* event) override;

    Session& session_;
    QTabWidget* tabs_ = new QTabWidget;
    QLabel* message_ = new QLabel;
    StatusWindow status_;
    const Desk desk_;
    Panel* panel_ = nullptr; // that was entered
};

} // namespace benchrig
