/*
 * Fills the widget, then draws its rightmost pixel column over that as the line.
 */
#include "dialogs/OView.h"

#include <QPainter>

#include "dialogs/Look.h"

void OFrameView::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.fillRect(rect(), Look::Panel);
    painter.fillRect(QRect(width() - 1, 0, 1, height()), Look::Line);
}
