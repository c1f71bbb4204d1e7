/*
 * Converts between slider values and pixels by one geometry, so that the knob is painted where the
 * mouse has put it. PositionOf turns a value into an x for paintEvent, and Follow turns the x of
 * the mouse back into a value. A left press marks the slider as down, moves count only while that
 * lasts, and the release ends it.
 */
#include "dialogs/OFillLightSlider.h"

#include <QMouseEvent>
#include <QPainter>
#include <QStyle>

#include "dialogs/Look.h"

namespace {

constexpr qreal KnobRadius = 6;
constexpr int Ticks = 5;

}  // namespace

OFillLightSlider::OFillLightSlider(QWidget* parent) : QSlider(Qt::Horizontal, parent) {
    setFocusPolicy(Qt::StrongFocus);
    setPageStep(5);
}

qreal OFillLightSlider::PositionOf(qreal value) const {
    // At least 1, as equal ends would divide by zero. From 0 to 100 at a width of 150, the value
    // 50 lies at 7 + 0.5 * 136 = 75, the middle.
    const qreal range = std::max(1, maximum() - minimum());
    return KnobRadius + 1 + (value - minimum()) / range * (width() - 2 * KnobRadius - 2);
}

void OFillLightSlider::Follow(const QMouseEvent& event) {
    // The same inset as in PositionOf. Positions beyond it give the minimum or maximum.
    const int margin = static_cast<int>(KnobRadius) + 1;
    setSliderPosition(QStyle::sliderValueFromPosition(minimum(), maximum(), qRound(event.position().x()) - margin,
                                                      width() - 2 * margin));
}

void OFillLightSlider::mousePressEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton) return event->ignore();
    // Before Follow, since QSlider emits sliderMoved only while it is down.
    setSliderDown(true);
    Follow(*event);
    update();
}

void OFillLightSlider::mouseMoveEvent(QMouseEvent* event) {
    if (isSliderDown()) Follow(*event);
}

void OFillLightSlider::mouseReleaseEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton) return;
    setSliderDown(false);
    update();
}

void OFillLightSlider::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    const qreal y = height() / 2.0 - 1;
    const qreal left = PositionOf(minimum()), right = PositionOf(maximum()), knob = PositionOf(value());
    const qreal middle = PositionOf((minimum() + maximum()) / 2.0);

    for (int i = 0; i < Ticks; ++i) {
        const qreal x = left + (right - left) * i / (Ticks - 1);
        painter.fillRect(QRectF(x - 0.5, y + KnobRadius + 1, 1, 3), Look::DisabledText);
    }
    painter.fillRect(QRectF(left, y - 1, right - left, 2), Look::DisabledText);
    // The knob may be on either side of the middle, so the smaller x starts the bar.
    painter.fillRect(QRectF(std::min(middle, knob), y - 1, std::abs(knob - middle), 2), Look::Text);

    painter.setPen(QPen(hasFocus() ? QColor(Qt::white) : Look::Background.darker(160), hasFocus() ? 1.5 : 1));
    painter.setBrush(isSliderDown() ? Look::Text : Look::FaintText);
    painter.drawEllipse(QPointF(knob, y), KnobRadius, KnobRadius);
}
