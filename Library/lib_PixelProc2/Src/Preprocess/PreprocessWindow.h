#pragma once

#include <cstdint>

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_Util/Src/FRect.h"

// Cutting reduced frames and windows out of the preprocessed picture.

// Copies a window of a picture into a map of its size. Right of the picture and below it its edge is repeated.
template <class Pixel>
void DetectWindowArea(const FPixmapTemplate<Pixel>& whole, const FRect& window, FPixmapTemplate<Pixel>& target);

// Overwrites the sensor's dark border with the edge of the picture, so that filters see none. `active` lies in the map.
template <class Pixel>
void ExpandBorders(FPixmapTemplate<Pixel>& map, const FRect& active);

uint32_t CalculateLowestCommon(int a, int b);  // both positive

// Which set of calibration entries a packed calibration-data version wants, 0 to 3.
uint32_t GetCamfileVersion(uint64_t version);
