// The boxes with which a program tells or asks the operator something and waits for the answer. Their texts are
// plain, whatever a device or a file put into them.
#pragma once

#include "tools/widgets/qt.h"

#include <cstdint>
#include <optional>

namespace widgets {

void inform(QWidget* parent, const QString& title, const QString& text);
void warn(QWidget* parent, const QString& title, const QString& text);

/// Which answer Enter gives.
enum class Default { agree, decline };
bool askYesNo(QWidget* parent, const QString& title, const QString& text, Default answer = Default::agree);
bool askOkCancel(QWidget* parent, const QString& title, const QString& text, Default answer = Default::agree);

/// These give nothing when the operator cancels. A filter reads "Data file(*.dat);;All Files(*)".
std::optional<QString> askText(QWidget* parent, const QString& title, const QString& prompt, const QString& proposal);
std::optional<QString> askFileToOpen(QWidget* parent, const QString& title, const QString& filter);
/// `suffix` ("dat") completes a name that has none. A file that is only added to is taken without a question.
enum class Existing { isReplaced, isAddedTo };
std::optional<QString> askFileToSave(QWidget* parent, const QString& title, const QString& filter,
                                     const QString& suffix, Existing existing = Existing::isReplaced);

/// The two lines that tell of a library's status: its number and its text.
QString statusLines(std::int32_t status, const QString& text);

bool isBox(const QWidget& window);
bool isBoxOpen();
/// Counts up, so that a caller can tell whether a handler had something to say.
int boxesShown();

} // namespace widgets
