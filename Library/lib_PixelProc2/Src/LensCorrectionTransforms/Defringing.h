#pragma once

#include <cstdint>

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"

namespace FPixelProc2 {

struct DefringeData {
    uint16_t enable = 0;    // 1: this fringe is taken away
    double hue = 0;         // a part of the circle from red over green and blue; magenta's less 0.5
    double saturation = 0;  // how much of it is taken away, 0 to 1
    double fuzziness = 0;   // how far other hues go with it
};

// Takes colour from pixels whose hue is near that of a fringe; their brightest channel stays. `output` has the size of
// `input` and may be the same map.
template <class Pixel>  // 48RGB, 48SRGB
void Defringing(const FPixmapTemplate<Pixel>& output, const FPixmapTemplate<Pixel>& input, const DefringeData& green,
                const DefringeData& magenta);

}  // namespace FPixelProc2
