#include "tools/benchrig/start.h"

#include "tools/benchrig/panel.h"
#include "tools/widgets/dialogs.h"

namespace benchrig {

using namespace widgets;

namespace {

/// 0 when the operator chooses none, nothing when he cancels.
std::optional<std::int16_t> askType(QWidget& parent) {
    QDialog window(&parent);
    window.setWindowTitle("Auto Detection Failed !");
    Options types(nullptr, Acts::forOperator);
    auto* column = new QVBoxLayout(&window);
    column->addWidget(new QLabel("Select spin stand type"));
    column->addWidget(typeChoice(types));
    column->addLayout(
        row({nullptr, button("OK", [&] { window.accept(); }), button("Cancel", [&] { window.reject(); })}));
    if (window.exec() != QDialog::Accepted) return std::nullopt;
    return static_cast<std::int16_t>(std::max(types.checkedId(), 0));
}

void letItBeRead(const QWidget& splash) {
    QEventLoop loop;
    Poll timer(splash, std::chrono::seconds(1), [&] { loop.quit(); });
    timer.start();
    loop.exec(QEventLoop::ExcludeUserInputEvents);
}

} // namespace

bool askToAbort(std::int32_t status, const std::string& text) {
    const QString lines = "Would you want to abort program?\n" + statusLines(status, QString::fromStdString(text));
    return askYesNo(QApplication::activeWindow(), "Error information", lines, Default::decline);
}

bool startUp(Session& session) {
    QDialog splash(nullptr, Qt::SplashScreen);
    splash.setWindowTitle("Benchrig Utility");
    auto* column = new QVBoxLayout(&splash);
    const int margin = 3 * splash.fontMetrics().height();
    column->setContentsMargins(2 * margin, margin, 2 * margin, margin);
    column->addWidget(heading("Benchrig Utility", 2), 0, Qt::AlignCenter);
    column->addWidget(new QLabel("K7840 / K7842 / K7847"), 0, Qt::AlignCenter);
    column->addSpacing(margin);
    column->addWidget(new QLabel("Now Communicating..."), 0, Qt::AlignCenter);
    splash.show();
    letItBeRead(splash);

    if (!session.openSerial(std::nullopt)) {
        const auto type = askType(splash);
        if (!type) return false;
        session.openSerial(type);
    }
    return !session.isAborted();
}

} // namespace benchrig
