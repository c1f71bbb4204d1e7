#pragma once

#include "Library/lib_PixelProc2/Src/Parameters/DevelopJob.h"
#include "Library/lib_PixelProc2/Src/Parameters/LensDetails.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"

// Lateral chromatic aberration: a lens draws the red and the blue image a little larger or smaller than the green one.
// The correction takes red and blue from where the lens put them.
namespace FPixelProc2 {

// Chooses the lens's coefficients and answers the largest displacement in pixels over a picture of the size of `area`.
// A scale that would move its colour by more than 15 pixels is lowered. Without coefficients the correction is switched
// off.
float preCACorrectionTiled(const FRect& area, float& redScale, float& blueScale, const LensDetails& lens,
                           CACorrectionData& ca);

// Writes all of `target` from `source`, another picture of the same size: the job's whole frame, or the window of it
// that a loupe or a zoom develops. The picture in the frame may have been made smaller by `reduction`, from its first
// corner on. What lies outside it stays as it is.
void CACorrectionTransformZt7(const FPixmapTemplate<FPixelClassFlt32RGB>& target,
                              const FPixmapTemplate<FPixelClassFlt32RGB>& source, const DevelopJob& job,
                              const CACorrectionData& ca, uint32_t reduction);

// Where the lens puts one colour, by the radius of green. Radii count from the centre of the picture, where they are 0,
// to its corners.
struct LensRadius {
    double c0, c1, c2, c3;

    double operator()(double r) const { return (c0 + (c1 + (c2 + c3 * r) * r) * r) * r; }
};

// Where a colour is taken from: by the lens, and a share of its distance from green or, by hand, up to `m_fScale`
// further out from about half way on.
struct ColorShift {
    LensRadius m_Lens;
    double m_fScale;
    bool m_bAutomatic;
    float m_fSlope;
};

// What the transform works out for a map of that size before it looks at any pixel.
struct AberrationPlan {
    ColorShift m_Red, m_Blue;
    FSize m_szPicture;  // that the lens drew
    FPoint m_Origin;    // the map's first pixel, counted from the picture's
    FRect m_rcRange;    // the pixels of the map to correct, and to take colours from
};
AberrationPlan PlanCACorrectionZt7(const FSize& size, const DevelopJob& job, const CACorrectionData& ca,
                                   uint32_t reduction);

// What no stage calls.

// The same for all pixels of a tile that begins at `origin` of a picture of the size of `area`.
void CACorrectionTransformTiled(const FPixmapTemplate<FPixelClassFlt32RGB>& target,
                                const FPixmapTemplate<FPixelClassFlt32RGB>& source, const CACorrectionData& ca,
                                const FPoint& origin, const FRect& area);
// The same in place for whole numbers, with margins of 48 columns and 32 rows around the area, times the two factors.
void CACorrectionTransform(const FPixmapTemplate<FPixelClass48SRGB>& image, const FRect& area, double columnMargins,
                           double rowMargins, const CACorrectionData& ca);
// The radii from which red and blue are taken, by those of the lens, of green, and of the lens at the corners.
FColorFloat ScaleRaduis(const FColorFloat& lens, const FColorFloat& green, const FColorFloat& corner, bool automatic,
                        float redScale, float blueScale);

}  // namespace FPixelProc2
