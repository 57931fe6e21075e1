#include "tools/steptrial/load_test_window.h"

#include "tools/widgets/application.h"
#include "tools/widgets/dialogs.h"
#include "tools/widgets/layout.h"
#include "tools/widgets/number_text.h"

namespace steptrial {

using namespace widgets;

namespace {

constexpr const char* kSequence = R"(Head Position Sequence:
  1. Moves the ramp in
  2. Moves the HGA to the stored Ramp Load position
      from the home position
  3. Load the HGA on Ramp
  4. Move the HGA to the Media Load position with the
      specified speed
  5. Move the ramp out)";

QGroupBox* caution() {
    QLabel* word = alarming(heading("CAUTION:", 1));
    auto* text = new QLabel("Media must be removed before this test, since media does not rotate.");
    return frame({}, column({word, text}));
}

} // namespace

LoadTestWindow::LoadTestWindow(QWidget& parent, Trial& trial, std::function<void(const std::function<void()>&)> act)
    : QWidget(&parent, Qt::Dialog), trial_(trial) {
    setWindowTitle("Ramp Load Test");
    auto* caption = new QLabel("Head Speed On Ramp");
    caption->setBuddy(speed_);
    speed_->setAlignment(Qt::AlignRight);
    speed_->setFixedWidth(digitsWide(9));

    const auto testButton = [&](const QString& text, void (Trial::*test)(double)) {
        return button(text, [this, act, test] {
            act([&] {
                if (const auto speed = checkHeadSpeed()) (trial_.*test)(*speed);
            });
        });
    };
    QPushButton* load = testButton("Load Test", &Trial::loadTest);
    QPushButton* unload = testButton("Unload Test", &Trial::unloadTest);

    auto* all = new QVBoxLayout(this);
    all->setSizeConstraint(QLayout::SetFixedSize);
    all->setSpacing(fontMetrics().height() * 2 / 3);
    all->addLayout(row({caption, speed_, new QLabel("mm/sec"), nullptr}));
    all->addWidget(new QLabel(kSequence));
    all->addWidget(caution());
    all->addLayout(row({load, unload, nullptr, button("Close", [this] { close(); })}));
    unload->setEnabled(false); // not offered to operators
    unload->hide();
}

std::optional<double> LoadTestWindow::checkHeadSpeed() {
    const auto range = trial_.getStageVelocityRange();
    if (!range) return std::nullopt;
    const auto speed = numberIn(speed_->text().toStdString());
    if (speed && range->min <= *speed && *speed <= range->max) return speed;
    warn(this, "Error Information",
         QString("\"%1\" is not %2 as head speed on ramp.\nPlease enter number between %3 and %4 mm/sec.")
             .arg(speed_->text(), speed ? "valid" : "allowed", QString::number(range->min),
                  QString::number(range->max)));
    return std::nullopt;
}

} // namespace steptrial
