#include "cross/TavUpdateControlBase.h"

#include <QColorSpace>

#include "VRF_ReadLib/cross/CameraCodes.h"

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

// Nothing when it fails or is cancelled.
QImage TavUpdateControlBase::Develop(const TavDevelopParam& job) try {
    if (m_driver.process(job.baseSetting, job.fillLight, E_DEVELOP_PREVIEW, job.width, job.height) != 0) return {};
    const std::span<const uint8_t> bitmap = m_driver.getPreview();
    QImage image = QImage::fromData(bitmap.data(), static_cast<int>(bitmap.size()), "BMP");
    if (getColorSpaceFromTag(m_driver.file()) == 2) {
        image.setColorSpace(QColorSpace::AdobeRgb);
        image.convertToColorSpace(QColorSpace::SRgb);
    }
    return image;
} catch (const std::bad_alloc&) {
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
