#pragma once

#include <QWidget>

// The panel behind the controls, with a line towards the picture.
class OFrameView : public QWidget {
public:
    using QWidget::QWidget;

protected:
    void paintEvent(QPaintEvent*) override;
};
