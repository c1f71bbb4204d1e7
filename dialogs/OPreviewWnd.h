#pragma once

#include <QImage>
#include <QWidget>

// Shows the preview in the middle, in an area of 3:2 whatever the size of the window.
class OPreviewWnd : public QWidget {
public:
    explicit OPreviewWnd(QWidget* parent);

    void Show(const QImage& preview);
    bool IsEmpty() const { return m_preview.isNull(); }
    QSize PictureSize() const;  // of that area, in the screen's own pixels
    QSize sizeHint() const override { return {615, 410}; }

protected:
    void paintEvent(QPaintEvent*) override;

private:
    QImage m_preview;
};
