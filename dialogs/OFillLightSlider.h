#pragma once

#include <QSlider>

// A slider whose track is filled from the middle to its value. It jumps to where one clicks and follows from there.
class OFillLightSlider : public QSlider {
public:
    explicit OFillLightSlider(QWidget* parent);
    QSize sizeHint() const override { return {150, 20}; }

protected:
    void paintEvent(QPaintEvent*) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    qreal PositionOf(qreal value) const;
    void Follow(const QMouseEvent& event);
};
