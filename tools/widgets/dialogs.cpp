#include "tools/widgets/dialogs.h"

#include <QFileDialog>
#include <QInputDialog>
#include <QMessageBox>

namespace widgets {

namespace {

int openBoxes = 0;
int shownBoxes = 0;

int run(QDialog& box) {
    ++shownBoxes;
    ++openBoxes;
    const int answer = box.exec();
    --openBoxes;
    return answer;
}

void tell(QMessageBox::Icon icon, QWidget* parent, const QString& title, const QString& text) {
    QMessageBox box(icon, title, text, QMessageBox::Ok, parent);
    box.setTextFormat(Qt::PlainText);
    run(box);
}

bool ask(QWidget* parent, const QString& title, const QString& text, QMessageBox::StandardButton agree,
         QMessageBox::StandardButton decline, Default answer) {
    QMessageBox box(answer == Default::agree ? QMessageBox::Question : QMessageBox::Warning, title, text,
                    agree | decline, parent);
    box.setTextFormat(Qt::PlainText);
    box.setDefaultButton(answer == Default::agree ? agree : decline);
    return run(box) == agree;
}

std::optional<QString> fileChosenIn(QFileDialog& box) {
    if (run(box) != QDialog::Accepted || box.selectedFiles().isEmpty()) return std::nullopt;
    return box.selectedFiles().constFirst();
}

} // namespace

void inform(QWidget* parent, const QString& title, const QString& text) {
    tell(QMessageBox::Information, parent, title, text);
}

void warn(QWidget* parent, const QString& title, const QString& text) {
    tell(QMessageBox::Warning, parent, title, text);
}

bool askYesNo(QWidget* parent, const QString& title, const QString& text, Default answer) {
    return ask(parent, title, text, QMessageBox::Yes, QMessageBox::No, answer);
}

bool askOkCancel(QWidget* parent, const QString& title, const QString& text, Default answer) {
    return ask(parent, title, text, QMessageBox::Ok, QMessageBox::Cancel, answer);
}

std::optional<QString> askText(QWidget* parent, const QString& title, const QString& prompt, const QString& proposal) {
    QInputDialog box(parent);
    box.setWindowTitle(title);
    box.setLabelText(prompt);
    box.setTextValue(proposal);
    return run(box) == QDialog::Accepted ? std::optional(box.textValue()) : std::nullopt;
}

std::optional<QString> askFileToOpen(QWidget* parent, const QString& title, const QString& filter) {
    QFileDialog box(parent, title, {}, filter);
    box.setFileMode(QFileDialog::ExistingFile);
    return fileChosenIn(box);
}

std::optional<QString> askFileToSave(QWidget* parent, const QString& title, const QString& filter,
                                     const QString& suffix, Existing existing) {
    QFileDialog box(parent, title, {}, filter);
    box.setAcceptMode(QFileDialog::AcceptSave);
    box.setDefaultSuffix(suffix);
    box.setOption(QFileDialog::DontConfirmOverwrite, existing == Existing::isAddedTo);
    return fileChosenIn(box);
}

QString statusLines(std::int32_t status, const QString& text) {
    return "error number:  0x" + QString::number(static_cast<std::uint32_t>(status), 16).toUpper() +
           "\nerror message: " + text;
}

bool isBox(const QWidget& window) {
    return qobject_cast<const QMessageBox*>(&window) || qobject_cast<const QInputDialog*>(&window) ||
           qobject_cast<const QFileDialog*>(&window);
}

bool isBoxOpen() { return openBoxes > 0; }

int boxesShown() { return shownBoxes; }

} // namespace widgets
