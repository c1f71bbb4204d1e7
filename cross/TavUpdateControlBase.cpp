#include "cross/TavUpdateControlBase.h"

#include <QColorSpace>
#include <QColorTransform>
#include <array>
#include <cstdlib>

#include "VRF_ReadLib/cross/CameraCodes.h"
#include "VRF_ReadLib/cross/ClassImageProcessingConst.h"
#include "cross/ShrinkPicture.h"

namespace {

TavThreadBase* gDeveloping = nullptr;

int CancelWithJob(int percent) { return percent >= 0 && gDeveloping->IsJobCanceled() ? 1 : 0; }

// What becomes of a colour of red i, green g and blue i stands at g * 256 + i. As both spaces have the same red and the
// same blue, green goes by itself, and each of the others by itself and green: so the table serves all colours.
std::array<QRgb, 65536> AdobeToSRGB() {
    const QColorTransform toSRGB = QColorSpace(QColorSpace::AdobeRgb).transformationToColorSpace(QColorSpace::SRgb);
    std::array<QRgb, 65536> table;
    for (int i = 0; i < 65536; ++i) table[static_cast<size_t>(i)] = toSRGB.map(qRgb(i & 255, i >> 8, i & 255));
    return table;
}

// As Qt does it for a whole picture, but without its threads, which the system may refuse.
void ConvertToSRGB(QImage& picture) {
    // A vector would be freed when the program exits, before the worker ends.
    static const std::array<QRgb, 65536> table = AdobeToSRGB();
    for (int y = 0; y < picture.height(); ++y) {
        auto* row = reinterpret_cast<QRgb*>(picture.scanLine(y));
        for (int x = 0; x < picture.width(); ++x) {
            const QRgb* colors = &table[static_cast<size_t>(qGreen(row[x])) * 256];
            row[x] = (colors[qRed(row[x])] & 0xFFFFFF00) | (colors[qBlue(row[x])] & 0xFF);
        }
    }
}

}  // namespace

TavUpdateControlBase::TavUpdateControlBase(ImageProcess& driver) : m_driver(driver) {
    gDeveloping = this;
    // A program may exit while the window is open: the worker must not go on when the engines go.
    std::atexit([] {
        if (gDeveloping) gDeveloping->StopThread();
    });
    m_driver.progress = CancelWithJob;
}

TavUpdateControlBase::~TavUpdateControlBase() {
    StopThread();
    m_driver.progress = &ImageProcess::progressBarCallBackPreliminary;
    gDeveloping = nullptr;
}

void TavUpdateControlBase::UpdateDevelopParam(const TavDevelopParam& param) {
    bool isNew = true, cancel = false;
    {
        const std::lock_guard guard(m_lock);
        const bool busy = m_pending || m_current;
        if (!busy && !m_result.isNull() && param == m_resultParam) return;
        isNew = !busy || param != m_newest;
        m_newest = param;
        // After a cancelled develop the next one runs to its end, so that there is something to see however fast
        // requests come.
        cancel = isNew && !m_bLastCancelled;
    }
    // Before the new request is there to be taken, or that might be the one cancelled.
    if (cancel) RequestJobCancel();
    if (isNew) {
        const std::lock_guard guard(m_lock);
        m_pending = param;
    }
    StartThreadJob();  // for an earlier request, too: the system may have had no thread for it
}

bool TavUpdateControlBase::IsNextJob() {
    const std::lock_guard guard(m_lock);
    if (!m_pending) return false;
    m_current = std::exchange(m_pending, std::nullopt);
    return true;
}

// Nothing when it fails or is cancelled. A picture developed at the size of the view would have moiré and stair steps
// that the finished one hasn't: this one has two pixels for each of the view, as long as the finished one has as many.
QImage TavUpdateControlBase::Develop(const TavDevelopParam& job) try {
    if (m_driver.process(job.baseSetting, job.fillLight, E_DEVELOP_PREVIEW, 2 * job.width, 2 * job.height) != 0) {
        return {};
    }
    const uint8_t* pixels = m_driver.getPreview().data() + ClassImageProcessingConst::BitmapHeaderSize;
    const auto width = static_cast<int>(m_driver.developedWidth), height = static_cast<int>(m_driver.developedHeight);
    const int rowBytes = 3 * width + static_cast<int>(m_driver.rowPadding);
    const QSize developed(width, height), view(job.width, job.height);
    const QSize fitted = QSizeF(developed).scaled(view, Qt::KeepAspectRatio).toSize().expandedTo({1, 1});
    QImage image = ShrinkPicture(pixels, rowBytes, developed, view.isEmpty() ? developed : fitted.boundedTo(developed));
    if (getColorSpaceFromTag(m_driver.file()) == 2) ConvertToSRGB(image);
    return image;
} catch (...) {
    return {};
}

void TavUpdateControlBase::DoThreadJob() {
    const TavDevelopParam job = *m_current;
    const QImage image = Develop(job);
    const bool cancelled = IsJobCanceled();
    const std::lock_guard guard(m_lock);
    m_current.reset();
    m_bLastCancelled = cancelled;
    if (cancelled || image.isNull()) return;
    m_resultParam = job;
    m_result = image;
}

QImage TavUpdateControlBase::GetResultBitmap() const {
    const std::lock_guard guard(m_lock);
    return m_result;
}

TavDevelopParam TavUpdateControlBase::GetResultParam() const {
    const std::lock_guard guard(m_lock);
    return m_resultParam;
}
