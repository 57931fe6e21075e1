// Stagewright: sets up, calibrates and services the micro spinstand K7849.
#include "tools/stagewright/model/spinstand_types.h"
#include "tools/stagewright/windows/windows.h"

int main(int count, char** arguments) {
    using namespace stagewright;
    widgets::Application application(count, arguments, kProgramName);
    const std::filesystem::path directory = QApplication::applicationDirPath().toStdString();
    const auto start = makeStartWindow(directory / kSpinstandTypeFile);
    QObject::connect(start.get(), &QDialog::finished, &application, &QApplication::quit);
    start->show();
    return QApplication::exec();
}
