#pragma once

#include <optional>

#include "Library/lib_PixelProc2/Src/CameraData/FCamdata.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FLUT.h"
#include "Library/lib_Strings/Src/FUnicodeStr.h"

// Gains against the sensor's colour cast, which depends on the place in the picture and on the light. Green needs none.
struct ColorShadingGains {
    FPixelProc2::FGainGrid red;
    FPixelProc2::FGainGrid blue;
};

// For a white balance ("Auto", "Sunlight", "ColorTemp", "Custom" ...). `asShot`: the one that the camera worked with,
// else one chosen since. Nothing when the calibration data lacks a part of it.
std::optional<ColorShadingGains> GenerateColorShadingGainTables(const FCamdata& data, const FUnicodeStr& whiteBalance,
                                                                bool asShot);

// What takes a picture from the gains it was shot with to new ones. Nothing when either is missing.
std::optional<ColorShadingGains> GenerateCompensationColorShadingGainTables(
    const std::optional<ColorShadingGains>& shot, const std::optional<ColorShadingGains>& chosen);
