#pragma once

#include "Library/lib_PixelProc2/Src/Color/FColorMatrix.h"

namespace FPixelProc2 {

// One row of a colour-temperature table.
struct ColorTempTableInfo {
    float m_fKelvin = 0;
    FColorFloat32 m_cfGains = {1, 1, 1};
    FColorMatrix m_mtxColor;
};

}  // namespace FPixelProc2
