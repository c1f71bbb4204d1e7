#pragma once

#include <cstdint>

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_Util/Src/FRect.h"

class FCamdata;

// What a multi-frame composition carries from frame to frame. All maps and tables are borrowed.
struct MXDCMPData {
    double m_dSatLevel = 9000;
    FCamdata* m_pCamData = nullptr;
    float m_fExposureTime = 0;
    double* m_pdExposureRatios = nullptr;
    float* m_pfExposureRatios = nullptr;
    uint16_t m_usFrame = 0;  // from 1
    FPixmap* m_pColorSum = nullptr;
    FPixmap* m_pBlueSum = nullptr;
    FPixmap* m_pScaleMap = nullptr;
    FPixmap* m_pSelectIdMap = nullptr;
    double* m_pdWeights[2] = {};  // 65,536 entries each
    FPixmap* m_apMaps[2] = {};
    bool m_abFlags[2] = {};
    uint32_t m_uiRows = 0;
    uint32_t m_uiCols = 0;
    FRect m_rcArea;
    FPixmap* m_pSatMapOut = nullptr;
    void* m_pExtra = nullptr;
};
