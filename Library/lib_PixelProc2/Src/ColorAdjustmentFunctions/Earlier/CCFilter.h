#pragma once

#include "Library/lib_PixelProc2/Src/Color/FColor.h"
#include "interface/EngineInterface.h"

// Colour gains told as colour-compensation filters, for programs that load an engine; no picture needs them here. A
// filter takes light from one channel: cyan (C) from red, magenta (M) from green, yellow (Y) from blue. Its strength is
// the density in hundredths: 30M passes half of the green. Filters hold C, M and Y in the places of red, green and
// blue.

// Whole densities for the ratios of the gains. A channel without gain gets the largest number there is.
LIBRARY_ENTRY FColorInt RGBGainsToCMYFilter(FColorFloat gains);
LIBRARY_ENTRY FColorFloat CMYFilterToRGBGains(FColorInt filter);
// The same as text, such as "20C+10Y", or "0" for no filter. It takes up to 24 characters with its end.
LIBRARY_ENTRY void RGBGainsToCCString(FColorFloat gains, char* text);
LIBRARY_ENTRY FColorFloat CCStringToRGBGains(const char* text);
