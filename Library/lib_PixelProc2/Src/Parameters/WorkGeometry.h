#pragma once

#include <cstdint>

#include "Library/lib_Util/Src/FRect.h"

// Which part of the sensor a request develops, and at which sizes. Blue has the sensor's own grid. The colours have the
// work grid, half as fine each way; in a "LOW" request the two are the same.
struct WorkGeometry {
    // What the caller gets. Of a loupe and a zoom, the picture that they are a part of.
    FSize m_szOutput;  // smaller than asked for at high ISO, and where a preview has no more samples
    FRect m_rcImage;   // the part of it to develop, as the caller sees it
    FRect m_rcCrop;    // of the sensor's picture, as the caller tells it

    // Of the sensor, on the blue grid. What they say has been checked against the size that frames can have.
    FRect m_rcKeep;        // the raw frame; begins at 0, 0
    FRect m_rcActive;      // the picture in it
    int m_iWorkScale = 2;  // blue pixels in one of the work grid, each way
    FSize m_szWork;        // of the raw frame on the work grid
    // The same of the preprocessed pictures, which start where it does, and of a whole picture after stage 1. At high
    // ISO they show a smaller picture, in the first corner of the active area, and end as soon as stage 1 would not
    // read on.
    FSize m_szPreprocessed;

    // Of the frame that the stages develop, on the work grid; a preview has a smaller one.
    FRect m_rcReducedKeep;
    FRect m_rcReducedActive;
    FSize m_szReduced;  // of stage 2, and of stage 1 except for whole pictures
    FSize m_szSharpL;   // of stage 2B
    FRect m_rcTrim;     // the crop; moved when a preview's frame was grown
    bool m_bTrimGrown = false;

    uint32_t m_uiISOReduction = 0;  // 0, 2, 3 or 4: high ISO makes the output smaller
    bool m_bStripOutput = false;    // larger than the developed frame
    bool m_bLargeOutput = false;    // longer than 10,000 pixels
    bool m_bSplitOutput = false;    // larger than the caller's buffer
    uint32_t m_uiStripCount = 1;    // parts in which the picture is delivered
    bool m_bDCCropping = false;     // the crop has one of the listed proportions and lies far enough from the left

    // The part of the sensor that a loupe or a zoom develops, with margins for the filters: whole pixels of the work
    // grid. Otherwise all of it.
    FRect m_rcWindow;
    FRect m_rcHalfWindow;   // on the work grid
    FRect m_rcLoupeMargin;  // between the wanted part and the edges of the window
    FRect m_rcZoom;         // the wanted part of the zoomed-out picture, as the caller sees it
    FRect m_rcZoomOutput;   // where it lies in what stage 3 delivers
    FSize m_szZoomPicture;  // all of that picture
    int32_t m_iZoomDivisor = 1;

    FRect m_rcCut;        // what stage 3 delivers, as the caller sees it
    FSize m_szDelivered;  // of the finished picture, all parts of it
    // The part of the active area that stage 3 delivers, from the corner of that area and as the sensor lies. It counts
    // the pixels that high ISO leaves.
    FRect m_rcShown;

    // The output comes in parts: progress counts through all of them.
    bool InParts() const { return m_bStripOutput || m_bLargeOutput || m_bSplitOutput; }
    // Stage 4 enlarges what stage 3 delivers. Otherwise the finished picture has its size.
    bool IsEnlarged() const { return m_bStripOutput || m_bLargeOutput; }
    void ClearParts() { m_bStripOutput = m_bLargeOutput = m_bSplitOutput = false; }
    FRect OnWorkGrid(const FRect& r) const {  // an area of the sensor
        return {r.GetLeft() / m_iWorkScale, r.GetTop() / m_iWorkScale, r.GetRight() / m_iWorkScale,
                r.GetBottom() / m_iWorkScale};
    }
};
