/*
 * Gives a window its colours and its first size. Apply fills the colours of the Look namespace
 * into one style sheet and sets it on the window, from which the widgets inside take it. Resize
 * cuts a wanted size down to what the screens can hold.
 */
#include "dialogs/Look.h"

#include <QGuiApplication>
#include <QScreen>
#include <QWidget>

void Look::Apply(QWidget& window) {
    auto fill = [](QString sheet, std::initializer_list<std::pair<const char*, QColor>> colors) {
        // name() gives "#rrggbb", so "@text", which is Grey(228), becomes "#e4e4e4". Every match
        // in the sheet is replaced: no name may be the beginning of another.
        for (const auto& [name, color] : colors) sheet.replace(name, color.name());
        return sheet;
    };
    // An indicator with the focus has 9 pixels and a border of 2, the others 11 and a border of 1:
    // both are 13 wide, so nothing moves when the focus does.
    window.setStyleSheet(
        fill("* { font-size: 12px; color: @text; }"
             "*:disabled { color: @disabled; }"
             "QDialog { background: @background; }"
             "QLabel[faint=\"true\"] { color: @faint; }"
             "QRadioButton, QCheckBox { spacing: 7px; outline: none; }"
             "QRadioButton::indicator, QCheckBox::indicator { width: 11px; height: 11px; border: 1px solid @faint;"
             "  background: @background; }"
             "QRadioButton::indicator { border-radius: 6px; }"
             "QRadioButton::indicator:checked { background: qradialgradient(cx:.5, cy:.5, radius:.5, fx:.5, fy:.5,"
             "  stop:0 @text, stop:.52 @text, stop:.62 @background, stop:1 @background); border-color: @text; }"
             "QCheckBox::indicator:checked { background: @text; }"
             "QRadioButton::indicator:disabled, QCheckBox::indicator:disabled { border-color: @line; }"
             "QRadioButton::indicator:focus, QCheckBox::indicator:focus { width: 9px; height: 9px;"
             "  border: 2px solid white; }"
             "QMessageBox QPushButton { background: @button; border: 1px solid @faint; border-radius: 3px;"
             "  min-width: 84px; min-height: 21px; }"
             "QMessageBox QPushButton:pressed { background: @down; }"
             "QProgressBar { background: @panel; border: none; max-height: 4px; }"
             "QProgressBar::chunk { background: @text; }"
             "QToolTip { color: @text; background: @panel; border: 1px solid @line; }",
             {{"@text", Text},
              {"@disabled", DisabledText},
              {"@background", Background},
              {"@faint", FaintText},
              {"@line", Line},
              {"@button", Button},
              {"@down", ButtonDown},
              {"@panel", Panel}}));
}

void Look::Resize(QWidget& window, QSize size) {
    constexpr QSize Frame(10, 40);  // with the title; until the window is open nobody knows it, nor the screen
    // Each screen cuts the size further, so it fits the narrowest and the lowest of them. With
    // 1366 by 728 available, 1400 by 700 becomes 1356 by 688.
    for (const QScreen* screen : QGuiApplication::screens()) size = size.boundedTo(screen->availableSize() - Frame);
    window.resize(size);
}
