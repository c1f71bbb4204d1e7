#pragma once

#include <cstdint>

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_Util/Src/FRect.h"

class FCamdata;

// One frame of a composition, and what grows from its first frame to its last. All of it is borrowed.
struct MXDCMPData {
    static constexpr int kMostFrames = 15;

    // The frame: black at 0, corrected. Its blue plane is as large as its colours, or has twice their rows and columns;
    // so do the sums.
    const FPixmapTemplate<FPixelClassFlt32RGB>* m_pFrameColor = nullptr;
    const FPixmapTemplate<FPixelClassFlt32Mono>* m_pFrameLuma = nullptr;
    const FCamdata* m_pCamData = nullptr;
    unsigned int m_usFrame = 0;  // from 1; the longest exposure comes first, the shortest last
    bool m_bLastFrame = false;

    // The same for all frames.
    float m_fExposure = 0;      // of the longest one, in the unit of "CaptureShutter"
    double m_dSatLevel = 9000;  // what the brightest spot becomes
    FRect m_rcMaxArea;          // where that spot is looked for, in colour pixels

    // Sums of all frames so far; after the last one the composed picture, and the reciprocals of its weights.
    FPixmapTemplate<FPixelClassFlt32RGB>* m_pColorSum = nullptr;
    FPixmapTemplate<FPixelClassFlt32Mono>* m_pLumaSum = nullptr;
    FPixmapTemplate<FPixelClassFlt32Mono>* m_pColorWeight = nullptr;
    FPixmapTemplate<FPixelClassFlt32Mono>* m_pLumaWeight = nullptr;
    FPixmapTemplate<FPixelClass8Mono>* m_pSatMapResult = nullptr;  // written with the last frame

    // For each frame, how much brighter the longest one is. The caller sets all of them to the largest float first,
    // which marks a frame that is not there. The last frame scales those in double precision to the result.
    double* m_pdFrameFactors = nullptr;
    float* m_pfFrameFactors = nullptr;
    // How much pixels count by their brightest and by their darkest channel: the tables of MakeFrameWeights.
    const double* m_pdHighWeight = nullptr;
    const double* m_pdLowWeight = nullptr;

    // Of MXDComposeMaxSelector only.
    FPixmapTemplate<FPixelClass8Mono>* m_pSelectIdMap = nullptr;  // 0 where no frame was chosen yet
    unsigned int m_usSelectBase = 0;                              // the number of frames
};
