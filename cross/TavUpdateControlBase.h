#pragma once

#include <QImage>
#include <optional>

#include "VRF_ReadLib/cross/ImageProcess.h"
#include "cross/TavThreadBase.h"

// What a preview is developed with.
struct TavDevelopParam {
    int baseSetting = 0;
    float fillLight = 0;
    int width = 0, height = 0;  // pixels of the view that it must fit into

    bool operator==(const TavDevelopParam&) const = default;
};

// Keeps a preview up to date while its settings change faster than it can be developed: the newest request always
// wins, and the last one is always developed. Only one of these may live at a time.
class TavUpdateControlBase : public TavThreadBase {
public:
    explicit TavUpdateControlBase(ImageProcess& driver);  // the driver is its own until its end
    ~TavUpdateControlBase() override;

    void UpdateDevelopParam(const TavDevelopParam& param);

    // The last preview, and what it was made with. Colours are sRGB.
    QImage GetResultBitmap() const;
    TavDevelopParam GetResultParam() const;

protected:
    virtual void InvalidatePreview() = 0;  // on the main thread: there is a new preview

private:
    bool IsNextJob() override;
    void DoThreadJob() override;
    void OnJobCompleted() override { InvalidatePreview(); }
    QImage Develop(const TavDevelopParam& job);

    ImageProcess& m_driver;
    mutable std::mutex m_lock;  // guards all below
    std::optional<TavDevelopParam> m_pending, m_current;
    std::optional<TavDevelopParam> m_newest;  // of all requests
    bool m_bLastCancelled = false;
    TavDevelopParam m_resultParam;
    QImage m_result;
};
