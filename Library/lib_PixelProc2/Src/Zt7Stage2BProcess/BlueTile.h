#pragma once

#include <vector>

#include "Library/lib_PixelProc2/Src/Parameters/NoiseModels.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_Util/Src/FRect.h"

// A piece of the blue plane with what surrounds it, small enough to stay in the cache while a window filter works on
// it. Where the plane ends its edge is repeated. Positions count from the piece's first pixel.
class BlueTile {
public:
    static constexpr int kCols = 512, kRows = 32;
    // Of a border of up to 5 pixels, which the usual windows need: from a row to the next; columns before the first.
    static constexpr int kLine = 544, kLeft = 8;

    explicit BlueTile(int border = 5);
    // Reads the piece at (x, y). With a noise model, single pixels that stand out of all their neighbours by more than
    // noise explains are brought back to the nearest of them.
    void Load(const FPixmapTemplate<FPixelClassFlt32Mono>& plane, int x, int y,
              const FPixelProc2::NoiseModelOf<double>* noise);

    const float* Row(int y) const { return m_afClean.data() + (y + m_iBorder) * m_iLine + m_iLeft; }
    int LastRow() const { return m_iLastRow; }  // of the plane
    int GetLine() const { return m_iLine; }
    int GetLeft() const { return m_iLeft; }      // columns before the first
    FPoint GetPlace() const { return m_Place; }  // in the plane

private:
    void BlueOutlierRemoval(const FPixelProc2::NoiseModelOf<double>& noise);

    int m_iBorder, m_iLeft, m_iLine;
    int m_iLastRow = 0;
    FPoint m_Place;
    std::vector<float> m_afRaw;  // has a row more at top and bottom
    std::vector<float> m_afClean;
};
