/*
 * Fills both tables with logistic curves that pass one half at level satLevel / gain and at level
 * 300.
 */
#include "Library/lib_PixelProc2/Src/MXDCompose/FrameWeights.h"

#include <algorithm>
#include <cmath>

void MakeFrameWeights(double satLevel, double gain, double* high, double* low) {
    for (int i = 0; i < kFrameWeights; ++i) {
        high[i] = 1 / (std::exp((i * gain - satLevel) * 0.005) + 1);
        low[i] = std::max(1e-10, 1 / (std::exp((300 - i) * 0.015) + 1));
    }
}
