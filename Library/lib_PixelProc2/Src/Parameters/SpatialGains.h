#pragma once

#include <array>
#include <optional>

#include "Library/lib_PixelProc2/Src/CameraData/FCamdata.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FLUT.h"

// Gains that even out a lens's falloff of light, from the calibration data. A grid covers the whole picture.

using SpatialGains = std::array<FPixelProc2::FGainGrid, 3>;  // red, green, blue

// For the aperture and lens of this capture. Nothing when the calibration data lacks one of the grids that it takes.
std::optional<SpatialGains> GenerateSpatialGainTables(const FCamdata& data, float fstop);

// Grids are stored as codes of 8 bits. `list` tells what a code means, under keys that end in the channel's name: "R",
// "G", "B" here, others for highlight pixels. Nothing when one is missing or infinite.
std::optional<FPixelProc2::FGainGrid> ConvertGains(const FCamdata& data, const char* list, const char* channel);

// Point by point a * weightA + b * weightB. Nothing when one is missing or infinite, or their sizes differ.
std::optional<FPixelProc2::FGainGrid> BlendGains(const std::optional<FPixelProc2::FGainGrid>& a, double weightA,
                                                 const std::optional<FPixelProc2::FGainGrid>& b, double weightB);
