// Shorthand for the layouts that our windows have most: rows and columns of controls, and frames around them.
#pragma once

#include "tools/widgets/qt.h"

#include <cstddef>
#include <vector>

namespace widgets {

/// A widget or a layout. A null pointer is the space that takes what is left.
struct Control {
    Control(QWidget* widget) : widget(widget) {}
    Control(QLayout* layout) : layout(layout) {}
    Control(std::nullptr_t) {}
    QWidget* widget = nullptr;
    QLayout* layout = nullptr;
};
using Controls = std::vector<Control>;
inline constexpr std::nullptr_t kStretch = nullptr;

template <typename Layout>
Layout* lineOf(const Controls& controls) {
    auto* line = new Layout;
    for (const auto& [widget, layout] : controls)
        widget ? line->addWidget(widget) : layout ? line->addLayout(layout) : line->addStretch();
    return line;
}
inline QHBoxLayout* row(const Controls& controls) { return lineOf<QHBoxLayout>(controls); }
inline QVBoxLayout* column(const Controls& controls) { return lineOf<QVBoxLayout>(controls); }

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

inline constexpr QRgb kAlarmColour = 0xC62828;

/// Makes the label a warning of what can do harm.
inline QLabel* alarming(QLabel* label) {
    QPalette colours;
    colours.setColor(QPalette::WindowText, kAlarmColour);
    label->setPalette(colours);
    return label;
}

/// The width of so many digits, for sizes that follow the font.
inline int digitsWide(int digits) { return digits * QFontMetrics(QApplication::font()).horizontalAdvance('0'); }

} // namespace widgets
