#include "dialogs/OPreviewWnd.h"

#include <QPainter>

#include "dialogs/Look.h"

namespace {

// Engines round the size of a preview; so near to it the pixels stay as they are.
constexpr int Rounding = 2;

}  // namespace

OPreviewWnd::OPreviewWnd(QWidget* parent) : QWidget(parent) {
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    setCursor(Qt::BusyCursor);  // until the first preview, which takes a slow machine seconds
}

QSize OPreviewWnd::PictureSize() const {
    const QSizeF pixels = QSizeF(size()) * devicePixelRatioF();
    return QSizeF(3, 2).scaled(pixels, Qt::KeepAspectRatio).toSize();
}

void OPreviewWnd::Show(const QImage& preview) {
    m_preview = preview;
    unsetCursor();
    update();
}

void OPreviewWnd::paintEvent(QPaintEvent*) {
    if (m_preview.isNull()) return;
    const QSize area = PictureSize();
    QSize shown = m_preview.size().scaled(area, Qt::KeepAspectRatio);
    const QSize difference = shown - m_preview.size();
    if (std::abs(difference.width()) <= Rounding && std::abs(difference.height()) <= Rounding) {
        shown = m_preview.size();
    }

    // In the screen's own pixels, so that none is smeared over two.
    QPainter painter(this);
    const qreal ratio = devicePixelRatioF();
    painter.scale(1 / ratio, 1 / ratio);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    const QSize whole = (QSizeF(size()) * ratio).toSize();
    const QPoint corner((whole.width() - shown.width()) / 2, (whole.height() - shown.height()) / 2);
    // In strips, which Qt draws on this thread. It shares a larger picture that it scales among several, and waits for
    // ever when the system refuses them.
    constexpr int Rows = 64;
    for (int top = 0; top < whole.height(); top += Rows) {
        painter.setClipRect(0, top, whole.width(), Rows);
        painter.drawImage(QRect(corner, shown), m_preview);
    }
}
