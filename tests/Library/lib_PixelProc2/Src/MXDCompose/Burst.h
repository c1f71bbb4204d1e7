/*
 * Owns the pictures, factor lists and weight tables that a composition works on and lends them out
 * through the pointers of MXDCMPData. A test sets the size once, then for each frame paints the
 * two frame pictures and calls SetFrame before it composes. Sums, weights and factors stay in the
 * object from one frame to the next.
 */
#pragma once

#include <limits>
#include <vector>

#include "Library/lib_PixelProc2/Src/MXDCompose/FrameWeights.h"
#include "Library/lib_PixelProc2/Src/MXDCompose/MXDCompose.h"
#include "tests/kit/Calibration.h"
#include "tests/kit/Pictures.h"

// A series of exposures on its way into one picture. `scale`: pixels of the blue plane for each colour pixel, across
// and down.
class Burst : public MXDCMPData {
public:
    Burst(int cols, int rows, int scale)
        : m_FrameColor(cols, rows),
          m_FrameLuma(scale * cols, scale * rows),
          m_Color(cols, rows),
          m_Luma(scale * cols, scale * rows),
          m_ColorWeight(cols, rows),
          m_BlueWeight(scale * cols, scale * rows),
          m_SatMap(cols, rows),
          m_SelectIdMap(cols, rows) {
        // These addresses lead into this very object, so it must outlive their use, and resizing
        // one of the vectors would leave its pointer dangling.
        m_pFrameColor = &m_FrameColor;
        m_pFrameLuma = &m_FrameLuma;
        m_pColorSum = &m_Color;
        m_pLumaSum = &m_Luma;
        m_pColorWeight = &m_ColorWeight;
        m_pLumaWeight = &m_BlueWeight;
        m_pSatMapResult = &m_SatMap;
        m_pSelectIdMap = &m_SelectIdMap;
        m_pdFrameFactors = m_Factors.data();
        m_pfFrameFactors = m_FloatFactors.data();
        m_pdHighWeight = m_High.data();
        m_pdLowWeight = m_Low.data();
        m_fExposure = 1;
        // The bounds themselves lie outside the area, so a search from left + 1 to right - 1
        // covers columns 0 to cols - 1.
        m_rcMaxArea = {-1, -1, cols, rows};
    }

    // What the camera tells of the next frame.
    void SetFrame(unsigned int number, bool last, float shutter, float sensorISO = 100) {
        m_usFrame = number;
        m_bLastFrame = last;
        m_Camera = {};
        m_Camera.Put<float>("CaptureShutter", {shutter});
        m_pCamData = &static_cast<const FCamdata&>(m_Camera);
        // The gain is 1 at ISO 100 and 4 at ISO 400.
        MakeFrameWeights(m_dSatLevel, sensorISO / 100, m_High.data(), m_Low.data());
    }

    Picture<FPixelClassFlt32RGB> m_FrameColor;
    Picture<FPixelClassFlt32Mono> m_FrameLuma;
    Picture<FPixelClassFlt32RGB> m_Color;
    Picture<FPixelClassFlt32Mono> m_Luma, m_ColorWeight, m_BlueWeight;
    Picture<FPixelClass8Mono> m_SatMap, m_SelectIdMap;
    // The largest float marks a slot without a frame, in both lists alike.
    std::vector<double> m_Factors = std::vector<double>(kMostFrames, std::numeric_limits<float>::max());
    std::vector<float> m_FloatFactors = std::vector<float>(kMostFrames, std::numeric_limits<float>::max());

private:
    std::vector<double> m_High = std::vector<double>(kFrameWeights), m_Low = m_High;
    Calibration m_Camera;
};
