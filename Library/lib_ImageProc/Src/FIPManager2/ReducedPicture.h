#pragma once

#include <cstring>

#include "Library/lib_ImageProc/Src/FIPManager2/PreprocessWindow.h"
#include "Library/lib_ImageProc/Src/FIPManager2/WorkGeometry.h"
#include "Library/lib_PixelProc2/Src/CamfileAccess.h"
#include "Library/lib_PixelProc2/Src/CropSizeRotate.h"

// Makes a preview's frame out of a preprocessed picture: the whole kept area, or at high ISO only the binned part of
// the active area, in its place. The dark border around it takes the colours of the edge.
class ReducedPicture {
public:
    ReducedPicture(WorkGeometry const& geometry, FCamdata& calibration, bool low)
        : m_Geometry(geometry),
          m_rcKeep(GetRectFromCamfile("KeepImageArea", calibration)),
          m_rcActive(GetRectFromCamfile("ActiveImageArea", calibration)),
          m_bLow(low) {}

    // `fullResolution`: the source is the blue plane, with the sensor's own grid.
    template <class Pixel>
    void Make(FPixmapTemplate<Pixel> const& source, FPixmapTemplate<Pixel>& target, bool fullResolution = false) const {
        int divisor = m_bLow || fullResolution ? 1 : 2;
        std::memset(target.GetBuffer(), 0, target.GetBytes());
        FSize const size(target.GetCols(), target.GetRows());
        if (m_Geometry.m_uiISOReduction < 2) {
            Resample(source, Divided(m_rcKeep, divisor), size, target);
        } else {
            int f = static_cast<int>(m_Geometry.m_uiISOReduction);
            FRect part(m_rcActive.GetLeft(), m_rcActive.GetTop(), m_rcActive.GetLeft() + m_rcActive.GetCols() / f,
                       m_rcActive.GetTop() + m_rcActive.GetRows() / f);
            FRect const place = m_Geometry.m_rcReducedActive;
            FPixmapTemplate<Pixel> inside(target.PixelAt(place.GetLeft(), place.GetTop()), place.GetCols(),
                                          place.GetRows(), target.GetBytesPerLine());
            Resample(source, Divided(part, divisor), FSize(place.GetCols(), place.GetRows()), inside);
        }
        ExpandBorders(target, m_Geometry.m_rcReducedActive);
    }

private:
    static FRect Divided(FRect const& r, int d) {
        return {r.GetLeft() / d, r.GetTop() / d, r.GetRight() / d, r.GetBottom() / d};
    }
    static void Resample(FPixmapTemplate<FPixelClassFlt32RGB> const& source, FRect const& from, FSize size,
                         FPixmapTemplate<FPixelClassFlt32RGB>& target) {
        FPixelProc2::CropSizeRotateZt6(&source, from, size, size, FRect(0, 0, size.GetCols(), size.GetRows()), 0, false,
                                       &target);
    }
    template <class Pixel>
    static void Resample(FPixmapTemplate<Pixel> const& source, FRect const& from, FSize size,
                         FPixmapTemplate<Pixel>& target) {
        FPixelProc2::CropSizeRotateMono(&source, from, size, size, FRect(0, 0, size.GetCols(), size.GetRows()), 0,
                                        &target);
    }

    WorkGeometry const& m_Geometry;
    FRect m_rcKeep;
    FRect m_rcActive;
    bool m_bLow;
};
