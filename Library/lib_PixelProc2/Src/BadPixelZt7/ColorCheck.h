#pragma once

#include <span>

#include "Library/lib_PixelProc2/Src/Color/FColorMatrix.h"

namespace FPixelProc2 {

// Makes the colour of a repaired pixel match its neighbours.
class ColorCheck {
public:
    // `colors` takes pixels to the colours that are compared.
    explicit ColorCheck(const FColorMatrix& colors);

    // The pixel with its luma, and its chroma kept within that of its neighbours (8 at most). As it was when there are
    // none or `colors` has no inverse.
    FColorFloat32 DoColorCheck(std::span<const FColorFloat32> neighbours, const FColorFloat32& pixel) const;

private:
    FColorMatrix m_ToYuv;
    FColorMatrix m_FromYuv;
};

}  // namespace FPixelProc2
