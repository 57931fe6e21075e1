#include "tools/steptrial/main_window.h"

#include "tools/widgets/application.h"
#include "tools/widgets/dialogs.h"
#include "tools/widgets/layout.h"
#include "tools/widgets/number_text.h"

namespace steptrial {

using namespace widgets;

namespace {

void reportError(std::int32_t status, const std::string& text) {
    warn(QApplication::activeWindow(), "Error information", statusLines(status, QString::fromStdString(text)));
}

} // namespace

MainWindow::MainWindow()
    : trial_(reportError), distance_(new Field([this] { return checkDistance().has_value(); })),
      testWindow_(*this, trial_, [this](const auto& task) { act(task); }) {
    setWindowTitle("Ramp Load Steptrial");
    auto* grid = new QGridLayout(controls_);
    grid->setContentsMargins({});
    grid->addWidget(stepFrame(), 0, 0);
    grid->addWidget(jogFrame(), 0, 1);
    grid->addWidget(frame("Go To", column({taskButton("Goto Ramp Position", [this] { trial_.goTo(Place::ramp); }),
                                           taskButton("Goto Media Position", [this] { trial_.goTo(Place::media); }),
                                           taskButton("Goto Home Position", [this] { trial_.goTo(Place::home); })})),
                    1, 0, 2, 1);
    grid->addWidget(frame("Head", row({taskButton("HGA up", [this] { trial_.setHeadLoad(false); }),
                                       taskButton("HGA down", [this] { trial_.setHeadLoad(true); })})),
                    1, 1);
    grid->addWidget(frame("Ramp", row({taskButton("Ramp In", [this] { trial_.setRampIn(true); }),
                                       taskButton("Ramp Out", [this] { trial_.setRampIn(false); })})),
                    2, 1);
    grid->addWidget(storeFrame(), 3, 0, 1, 2);
    QPushButton* test = button("Test...", [this] {
        testWindow_.show();
        testWindow_.raise();
    });
    grid->addLayout(row({test, nullptr, button("Close", [this] { close(); })}), 4, 0, 1, 2);
    setLayout(column({controls_}));
    layout()->setSizeConstraint(QLayout::SetFixedSize);

    whileSaying("Initializing Program...", [this] {
        trial_.openDriver();
        distance_->setText(QString::number(trial_.getLoadPositions(), 'g', 10));
    });
}

QGroupBox* MainWindow::stepFrame() {
    auto* steps = new Options(this, Acts::forOperator, [this](int tenths) { trial_.setStepSize(tenths / 10.0); });
    auto* options = new QVBoxLayout;
    for (int tenths : {1, 5, 10, 50, 100, 200})
        options->addWidget(steps->add(QString("%1 cts (%2mm)").arg(tenths * 1000).arg(tenths / 10.0), tenths));
    steps->choose(10);
    return frame("Positioning Step", options);
}

QGroupBox* MainWindow::jogFrame() {
    constexpr struct {
        const char* text;
        Direction direction;
        int row, column;
    } kCross[] = {{"Up", Direction::up, 0, 1},
                  {"Left", Direction::left, 1, 0},
                  {"Right", Direction::right, 1, 2},
                  {"Down", Direction::down, 2, 1}};
    auto* cross = new QGridLayout;
    for (const auto& key : kCross) {
        QPushButton* jog = taskButton(key.text, [this, direction = key.direction] { trial_.jogStep(direction); });
        jog->setSizePolicy(QSizePolicy::Minimum, QSizePolicy::Minimum);
        cross->addWidget(jog, key.row, key.column);
    }
    QVBoxLayout* all = column({cross, alarming(new QLabel("Remove the media, or press HGA up first."))});
    all->setStretchFactor(cross, 1);
    return frame("Move by One Step", all);
}

QGroupBox* MainWindow::storeFrame() {
    auto* caption = new QLabel("Ramp to Media Position");
    caption->setBuddy(distance_);
    distance_->setAlignment(Qt::AlignRight);
    distance_->setFixedWidth(digitsWide(9));
    return frame("Load Positions", row({caption, distance_, new QLabel("mm"), nullptr,
                                        taskButton("Store Ramp/Media Position...", [this] { store(); })}));
}

QPushButton* MainWindow::taskButton(const QString& text, std::function<void()> task) {
    return button(text, [this, task = std::move(task)] { act(task); });
}

void MainWindow::act(const std::function<void()>& task) {
    const Busy here(*controls_);
    const Busy there(testWindow_);
    task();
}

void MainWindow::whileSaying(const QString& text, const std::function<void()>& task) {
    QDialog status(this);
    status.setWindowTitle("Ramp Load Steptrial Status");
    auto* label = new QLabel(text);
    label->setAlignment(Qt::AlignCenter);
    label->setMinimumSize(digitsWide(50), digitsWide(8));
    status.setLayout(column({label}));
    status.show();
    awaitPainting(status);
    task();
}

std::optional<double> MainWindow::checkDistance() {
    const auto distance = numberIn(distance_->text().toStdString());
    if (distance && isAllowedDistance(*distance)) return distance;
    warn(this, "Error Information",
         '"' + distance_->text() +
             "\" is not allowed as ramp load position to media load position.\n"
             "Please enter number that between 0 and 100.");
    return std::nullopt;
}

/// The distance that the spinstand had stored was never checked by the field.
void MainWindow::store() {
    const auto distance = checkDistance();
    if (!distance) return;
    const QString question = QString("Store the following positions for %1 face into spin stand memory:\n"
                                     "    Current position as the ramp load position.\n"
                                     "    Current position + %2mm as the media load position.")
                                 .arg(trial_.getHeadFaceDir(), distance_->text());
    if (askOkCancel(this, "Store Position Confirmation", question))
        whileSaying("Storing positions into spin stand memory...", [&] { trial_.storeLoadPositions(*distance); });
}

void MainWindow::closeEvent(QCloseEvent*) {
    trial_.closeDriver();
    testWindow_.close();
}

} // namespace steptrial
