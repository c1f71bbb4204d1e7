#pragma once

#include <cstdint>

#include "Library/lib_Util/Src/FRect.h"
#include "interface/EngineInterface.h"

class FCamdata;
class FIPManagerRequest;
struct RequestSettings;

// The sizes and rectangles that the stages work with. "Work" is the grid of the colours, half the sensor's in each
// direction unless the request is "LOW".
struct WorkGeometry {
    // Works everything out for a request. May shrink its output, complete its rectangle, and lower its first stage
    // class. Throws nothing; a request whose areas cannot be developed is failed with its error code.
    void Take(FIPManagerRequest& request, RequestSettings const& settings, FCamdata& calibration);

    // The developed window of a loupe and of a zoom request, with the margins that the filters need.
    void CalculateRectSizeAtLoupe(FRect const& image, FRect const& active, bool low);
    void CalculateRectSizeAtZoom(tagAdjustmentParameters const& record, uint16_t rotate, FRect const& keep,
                                 FRect const& active, bool low);
    // Whether the crop has one of the listed proportions and lies far enough from the left.
    static bool CalculateDCCropFlag(FRect const& crop, bool croppedReadout, bool low);

    FSize m_szWork;
    FRect m_rcReducedKeep;  // the sensor's kept area in the developed frame
    FRect m_rcReducedActive;
    FSize m_szReduced;  // of stage 1 and 2
    FSize m_szSharpL;   // of stage 2B
    FRect m_rcTrim;     // the crop; moved when a preview's frame was grown
    bool m_bTrimGrown = false;
    uint32_t m_uiISOReduction = 0;  // 0, 2, 3 or 4: high ISO makes the output smaller
    bool m_bStripOutput = false;    // larger than the developed frame
    bool m_bLargeOutput = false;    // longer than 10,000 pixels
    bool m_bSplitOutput = false;    // larger than the caller's buffer
    FRect m_rcZoom;
    float m_fZoom = 1;
    int32_t m_iZoomDivisor = 1;
    int32_t m_iLoupeMargin = 0;
    FRect m_rcLoupeMargin;
    FRect m_rcWindow;  // the developed part of the sensor
    FRect m_rcHalfWindow;
    FSize m_szWindow;
    FSize m_szHalfWindow;
    FSize m_szRaw;  // of the raw frame
    bool m_bDCCropping = false;

    // The output comes in parts: progress counts through all of them.
    bool InParts() const { return m_bStripOutput || m_bLargeOutput || m_bSplitOutput; }
    void ClearParts() { m_bStripOutput = m_bLargeOutput = m_bSplitOutput = false; }

private:
    void ChooseFrame(FIPManagerRequest const& request, RequestSettings const& settings, FRect const& keep,
                     FRect const& active);
    void ReduceForISO(FIPManagerRequest& request, RequestSettings const& settings, FCamdata& calibration);
    void ChooseParts(FIPManagerRequest& request, RequestSettings const& settings);
    void SetWindowSizes(bool low);
};
