#include "cross/TavUpdateControlBase.h"

#include <QColorSpace>

#include "VRF_ReadLib/cross/CameraCodes.h"
#include "VRF_ReadLib/cross/ClassImageProcessingConst.h"

namespace {

const TavThreadBase* gDeveloping = nullptr;

int CancelWithJob(int percent) { return percent >= 0 && gDeveloping->IsJobCanceled() ? 1 : 0; }

}  // namespace

TavUpdateControlBase::TavUpdateControlBase(ImageProcess& driver) : m_driver(driver) {
    gDeveloping = this;
    m_driver.progress = CancelWithJob;
}

TavUpdateControlBase::~TavUpdateControlBase() {
    StopThread();
    m_driver.progress = &ImageProcess::progressBarCallBackPreliminary;
    gDeveloping = nullptr;
}

void TavUpdateControlBase::UpdateDevelopParam(const TavDevelopParam& param) {
    bool cancel = false;
    {
        const std::lock_guard guard(m_lock);
        const bool busy = m_pending || m_current;
        if (busy ? param == m_newest : !m_result.isNull() && param == m_resultParam) return;
        m_newest = param;
        // After a cancelled develop the next one runs to its end, so that there is something to see however fast
        // requests come.
        cancel = !m_bLastCancelled;
    }
    // Before the new request is there to be taken, or that might be the one cancelled.
    if (cancel) RequestJobCancel();
    {
        const std::lock_guard guard(m_lock);
        m_pending = param;
    }
    StartThreadJob();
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
    m_developed = QImage(pixels, width, height, rowBytes, QImage::Format_BGR888).convertToFormat(QImage::Format_RGB32);

    QImage image = m_developed;
    const QSize shown = QSizeF(image.size()).scaled(job.width, job.height, Qt::KeepAspectRatio).toSize();
    if (!shown.isEmpty() && shown.width() < width) {
        image = image.scaled(shown, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);  // to means of what was there
    }
    if (getColorSpaceFromTag(m_driver.file()) == 2) {
        image.setColorSpace(QColorSpace::AdobeRgb);
        image.convertToColorSpace(QColorSpace::SRgb);
    }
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
