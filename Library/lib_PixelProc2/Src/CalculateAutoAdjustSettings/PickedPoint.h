#pragma once

#include <optional>

#include "Library/lib_PixelProc2/Src/Color/FColor.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_Util/Src/FRect.h"

// What a picture says at a point that the user picked in it.

// A place in a picture, in parts of its size.
struct PictureOffset {
    float m_fX = 0;
    float m_fY = 0;
};

// Where a point is seen in a picture that shows the area `shown` of the sensor, turned clockwise. Area and point are
// told as the sensor lies. Nothing when the point lies outside.
std::optional<PictureOffset> NormalizeOffsetsAtPiker(float x, float y, const FRect& shown, int degrees);

// The mean colour around a place: as much of the picture as 8 x 8 pixels are of a picture of the size `full`, but at
// least 3 x 3 pixels, as far as the picture reaches.
FColorFloat CalculateMeanAround(const FPixmapTemplate<FPixelClass48RGB>& image, const PictureOffset& place, FSize full);

// The colour adjustment that makes this colour grey; the largest gain is 1. Colours without red, green or blue cannot
// become grey: they leave all as it is. Those of composed pictures are encoded, the gains never.
FColorFloat GetGrayBalanceGains(const FColorFloat& color, bool composed);
