/*
 * Builds the list of settings that the sharpening test runs through, beginning with the unchanged
 * defaults.
 */
#pragma once

#include <vector>

#include "Library/lib_PixelProc2/Src/Parameters/SharpData.h"

// Settings that take sharpening through all of its ways.
inline std::vector<SharpData> SharpeningCases() {
    SharpData plain, colors, low, reduced, monochrome, composed;
    colors.m_fColorAmount = 1.5f;
    colors.m_fISOGain = 2;
    low.m_eImageSize = IMAGE_SIZE_LOW;
    low.m_dSharpness = -0.5;
    reduced.m_uiISOReduction = 2;
    reduced.m_fColorAmount = 0.7f;
    monochrome.m_bBnW = true;
    composed.m_bComposed = true;
    // The order counts: the test paints dark pictures for even places, counted from 1, which are
    // colors, reduced and composed.
    return {plain, colors, low, reduced, monochrome, composed};
}
