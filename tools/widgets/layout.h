// Shorthand for the layouts that our windows have most: rows and columns of controls, and frames around them.
#pragma once

#include "tools/widgets/qt.h"

#include <initializer_list>

namespace widgets {

/// A null pointer among the controls is the space that takes what is left.
using Controls = std::initializer_list<QWidget*>;

template <typename Layout>
Layout* lineOf(Controls controls) {
    auto* line = new Layout;
    for (QWidget* control : controls)
        control ? line->addWidget(control) : line->addStretch();
    return line;
}
inline QHBoxLayout* row(Controls controls) { return lineOf<QHBoxLayout>(controls); }
inline QVBoxLayout* column(Controls controls) { return lineOf<QVBoxLayout>(controls); }

inline QGroupBox* frame(const QString& title, QLayout* content) {
    auto* box = new QGroupBox(title);
    box->setLayout(content);
    return box;
}

/// Bold, and so many times as large as the desktop's text.
inline QLabel* heading(const QString& text, double size = 1.25) {
    auto* label = new QLabel(text);
    QFont font = label->font();
    font.setBold(true);
    font.setPointSizeF(font.pointSizeF() * size);
    label->setFont(font);
    return label;
}

/// The width of so many digits, for sizes that follow the font.
inline int digitsWide(int digits) { return digits * QFontMetrics(QApplication::font()).horizontalAdvance('0'); }

} // namespace widgets
