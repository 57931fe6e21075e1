#include "tools/benchrig/main_window.h"

#include "tools/widgets/dialogs.h"

#include <QDateTime>
#include <QMenuBar>
#include <QScreen>
#include <QStatusBar>

namespace benchrig {

using namespace widgets;

namespace {

constexpr struct {
    const char* caption;
    Panel* (*make)(const Desk&);
} kTabs[] = {
    {"S/S Data", backupPanel},         {"Diagnostic", diagnosisPanel},  {"DAC Bias Adj.", dacBiasPanel},
    {"Phase Offs.", phaseOffsetPanel}, {"Clamp Size", clampSizePanel},  {"Spinstand Type", typePanel},
    {"Stage Control", stagePanel},     {"Direct Control", directPanel}, {"All Reset", allResetPanel},
};
constexpr int kFirstServiceTab = 2;

} // namespace

MainWindow::MainWindow(Session& session)
    : session_(session), status_(session, *this, *tabs_,
                                 [this] {
                                     message_->setText("status is no longer read: open the tab again");
                                     endIfAborted();
                                 }),
      desk_{.session = session,
            .status = status_,
            .act = [this](const QString& message, const auto& task) { act(message, task); },
            .say =
                [this](const QString& message) {
                    message_->setText(message);
                    QApplication::processEvents();
                }} {
    setWindowTitle("Benchrig Tool");
    menuBar()->addAction("&Exit", [this] { close(); });
    addStatusBar();
    addTabs();

    // In the middle of the screen together with the status window, which would else cover "Spindle Stop".
    const QRect room = screen()->availableGeometry();
    const QSize spare = (room.size() - size() - QSize(status_.sizeHint().width(), 0)).expandedTo({0, 0});
    move(room.topLeft() + QPoint(spare.width(), spare.height()) / 2);
}

/// The panels go before what they refer to, and no tab is entered on their way.
MainWindow::~MainWindow() {
    tabs_->disconnect(this);
    delete tabs_;
}

void MainWindow::addTabs() {
    for (const auto& [caption, make] : kTabs)
        tabs_->addTab(make(desk_), caption);
    auto* hidden = new QLabel; // the empty end of the tab strip
    hidden->setObjectName("lbHide");
    hidden->setContentsMargins(digitsWide(6), 0, 0, 0);
    tabs_->setCornerWidget(hidden);
    onHiddenPress(*hidden, [this](bool isGesture) {
        const bool areShown = tabs_->isTabVisible(kFirstServiceTab);
        if (areShown || isGesture) showServiceTabs(!areShown);
    });
    tabs_->setUsesScrollButtons(false);
    setCentralWidget(tabs_);
    resize(minimumSizeHint()); // with room for all tabs
    showServiceTabs(false);
    connect(tabs_, &QTabWidget::currentChanged, this, [this] { turnTo(static_cast<Panel*>(tabs_->currentWidget())); });
}

void MainWindow::addStatusBar() {
    message_->setObjectName("message");
    message_->setIndent(digitsWide(1));
    statusBar()->addWidget(message_, 1);
    auto* date = new QLabel;
    auto* time = new QLabel;
    statusBar()->addPermanentWidget(date);
    statusBar()->addPermanentWidget(time);
    const auto showNow = [date, time] {
        const QDateTime now = QDateTime::currentDateTime();
        date->setText(now.toString("yyyy-MM-dd"));
        time->setText(now.toString("HH:mm"));
    };
    showNow();
    auto* clock = new QTimer(this);
    connect(clock, &QTimer::timeout, showNow);
    clock->start(std::chrono::seconds(1));
}

void MainWindow::showServiceTabs(bool shown) {
    if (!shown) tabs_->setCurrentIndex(0); // else each tab that goes would hand over to its neighbour
    for (int tab = kFirstServiceTab; tab < tabs_->count(); ++tab)
        tabs_->setTabVisible(tab, shown);
}

void MainWindow::turnTo(Panel* panel) {
    act({}, [this, panel] {
        if (panel_) panel_->leave();
        panel_ = panel;
        if (panel_) panel_->enter();
        return true;
    });
}

void MainWindow::act(const QString& message, const std::function<bool()>& task) {
    message_->clear();
    {
        const Busy busy(*tabs_);
        message_->setText(task() ? message : QString());
        if (panel_) panel_->enableButtons();
    }
    endIfAborted();
}

void MainWindow::endIfAborted() {
    if (!session_.isAborted()) return;
    status_.dismiss();
    hide();
    QCoreApplication::exit(EXIT_FAILURE);
}

void MainWindow::closeEvent(QCloseEvent* event) {
    if (!askYesNo(this, "Confirmation", "Do you really want to exit?")) return event->ignore();
    turnTo(nullptr);
    session_.closeSerial();
}

} // namespace benchrig
