#pragma once

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"

// How far enlarged pictures are sharpened: what a pixel's brightness, the sum of its channels, changes by at most.
constexpr float kSharpLimit8Bit = 93, kSharpLimit16Bit = 24005, kSharpLimit = 1500;

// Gives an enlarged picture its crispness back: pushes each pixel's brightness away from the mean of the 3 x 3 pixels
// around it, by `amount` times the difference, which counts up to the limit and up to 35 % of the brightness. Colours
// stay, and so do the outermost pixels. In place; negative samples become 0.
template <class Pixel>  // 48RGB, 48SRGB
void ResizeSharp(const FPixmapTemplate<Pixel>& image, float amount, float limit = kSharpLimit);
