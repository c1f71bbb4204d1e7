/*
 * Sets up a job whose output is as large as the active area, neither scaled nor cut; SetOutput
 * changes the size and resets the cut to the whole output.
 */
#pragma once

#include "Library/lib_PixelProc2/Src/Parameters/DevelopJob.h"

// Asks stage 3 for all of what a sensor sees.
struct Stage3Job : DevelopJob {
    Stage3Job(const FSize& sensor, const FRect& active) {
        m_pProfile = &kPellionProfile;
        m_Capture.m_fISOGain = 1;
        m_Geometry.m_rcKeep = m_Geometry.m_rcWindow = Whole(sensor);
        m_Geometry.m_rcActive = active;
        SetOutput(active.GetCols(), active.GetRows());
    }
    void SetOutput(int cols, int rows) {
        m_Geometry.m_szOutput = FSize(cols, rows);
        m_Geometry.m_rcCut = FRect(0, 0, cols, rows);
    }
};
