#pragma once

#include <span>

#include "Library/lib_PixelProc2/Src/Work/ColorLanes.h"

// What the enlargement of colours adds up over the 5 x 5 colours of half size around a pixel: most of its work.

// Every other pixel of sixteen in a row of the output, the even or the odd ones.
struct RestoredHalf {
    Color8 guide;
    // For distances of a half-size pixel's 15 kinds: up to 2.25 pixels in each direction, in steps of 0.5.
    Float8 nearness[16];
    Float8 range;  // of what looks alike

    Float8 weights;
    Float8 luma;  // sums of weighted samples
    Color8 color;
};

// The colours of both stages in the rows around, a channel in each plane.
using NearColors = const float* [5][6];

// Adds up for sixteen pixels of an even or odd row; `x` is the first one's column in the half-size picture.
struct RestorationAdder {
    int lanes;
    void (*AddUp)(const NearColors& near, int x, bool oddRow, RestoredHalf (&halves)[2]);
};
// Those that this processor has lanes for, the widest one last. All come to the same bits.
std::span<const RestorationAdder> GetRestorationAdders();
