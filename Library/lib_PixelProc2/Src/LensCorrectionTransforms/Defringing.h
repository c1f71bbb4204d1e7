#pragma once

#include <cstdint>

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"

namespace FPixelProc2 {

// A colour fringe to take away.
struct DefringeData {
    uint16_t enable = 0;
    double hue = 0;         // as a part of the circle from red over green and blue; of magenta less 0.5
    double saturation = 0;  // to take away at this hue, 0 to 1
    double fuzziness = 0;   // widens the range of hues
};

// Takes colour from pixels whose hue is near that of a fringe; their largest channel stays. `output` has the size of
// `input` and may be the same map.
template <class Pixel>  // 48RGB, 48SRGB
void Defringing(const FPixmapTemplate<Pixel>& output, const FPixmapTemplate<Pixel>& input, const DefringeData& green,
                const DefringeData& magenta);

}  // namespace FPixelProc2
