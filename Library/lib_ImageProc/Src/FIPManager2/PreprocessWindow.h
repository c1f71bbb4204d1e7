#pragma once

#include <cstdint>

#include "Library/lib_ImageProc/Src/FPixmap.h"
#include "Library/lib_Util/Src/FRect.h"

// Cutting reduced frames and windows out of the preprocessed picture. Rectangles must lie inside both maps.

// The frame that shows `active` at the output's size (laid landscape, as the sensor): its whole and its active part.
void CalcReducedRects(FRect const& whole, FRect const& active, FSize output, FRect& reducedWhole, FRect& reducedActive);

// Copy the zoom rectangle into a window of its size.
void DetectZoomAreaLuma(FPixmapTemplate<FPixelClassFlt32Mono> const& whole,
                        FPixmapTemplate<FPixelClassFlt32Mono>& window, FRect const& zoom);
void DetectZoomAreaChroma(FPixmapTemplate<FPixelClassFlt32RGB> const& whole,
                          FPixmapTemplate<FPixelClassFlt32RGB>& window, FRect const& zoom);
void DetectZoomAreaRtnx(FPixmapTemplate<FPixelClass16SMono> const& whole, FPixmapTemplate<FPixelClass16SMono>& window,
                        FRect const& zoom);
void DetectZoomAreaSatMap(FPixmapTemplate<FPixelClass8Mono> const& whole, FPixmapTemplate<FPixelClass8Mono>& window,
                          FRect const& zoom);
// The same for a rectangle that counts from the corner of the active area.
void DetectLoupeAreaLuma(FPixmapTemplate<FPixelClassFlt32Mono> const& whole,
                         FPixmapTemplate<FPixelClassFlt32Mono>& window, FRect const& loupe, FRect const& active);
void DetectLoupeAreaChroma(FPixmapTemplate<FPixelClassFlt32RGB> const& whole,
                           FPixmapTemplate<FPixelClassFlt32RGB>& window, FRect const& loupe, FRect const& active);
void DetectLoupeAreaRtnx(FPixmapTemplate<FPixelClass16SMono> const& whole, FPixmapTemplate<FPixelClass16SMono>& window,
                         FRect const& loupe, FRect const& active);
void DetectLoupeAreaSatMap(FPixmapTemplate<FPixelClass8Mono> const& whole, FPixmapTemplate<FPixelClass8Mono>& window,
                           FRect const& loupe, FRect const& active);

// Overwrites the sensor's dark border with the edge of the picture, so that filters see none. Here right and bottom of
// `active` are the last column and row themselves.
template <class Pixel>
void ExpandBorders(FPixmapTemplate<Pixel>& map, FRect const& active);

uint32_t CalculateLowestCommon(int a, int b);  // both positive

// Which set of calibration entries a packed calibration-data version wants, 0 to 3.
uint32_t GetCamfileVersion(uint64_t version);
