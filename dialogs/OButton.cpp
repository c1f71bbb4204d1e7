/*
 * Paints the whole button in paintEvent from its present state (focus, default, pressed, hovered,
 * enabled), without the desktop's style, and puts a title or a sign on top.
 */
#include "dialogs/OButton.h"

#include <QPainter>

#include "dialogs/Look.h"

OButton::OButton(Face face, QWidget* parent) : QPushButton(parent), m_face(face) {
    setFixedSize(16, 16);
    setAutoDefault(false);
    setFocusPolicy(Qt::NoFocus);  // the slider's own keys do the same
    // Holding the button down repeats clicked, so the value keeps moving.
    setAutoRepeat(true);
}

OButton::OButton(const QString& title, QWidget* parent) : QPushButton(title, parent), m_face(Title) {
    setFixedSize(100, 23);
}

void OButton::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    const QColor edge = hasFocus() ? Look::Focus : isDefault() ? Look::DisabledText : Look::Background.darker(160);
    painter.setPen(edge);
    painter.setBrush(isDown() ? Look::ButtonDown : underMouse() && isEnabled() ? Look::ButtonHover : Look::Button);
    // Half a pixel inwards, the outline of one pixel covers whole pixels and stays sharp.
    painter.drawRoundedRect(QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5), 3, 3);

    const QColor text = isEnabled() ? Look::Text : Look::DisabledText;
    if (m_face == Title) {
        painter.setPen(text);
        painter.drawText(rect(), Qt::AlignCenter, this->text());
        return;
    }
    // Both bars are 8 by 2, centred in the 16 by 16 of the small buttons.
    painter.fillRect(QRectF(4, 7, 8, 2), text);
    if (m_face == Plus) painter.fillRect(QRectF(7, 4, 2, 8), text);
}
