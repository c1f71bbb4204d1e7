#include "Library/lib_ImageProc/Src/FIPManager2/ReducedPicture.h"

#include <type_traits>

#include "Library/lib_ImageProc/Src/FIPManager2/PreprocessWindow.h"
#include "Library/lib_ImageProc/Src/FIPManager2/WorkGeometry.h"
#include "Library/lib_PixelProc2/Src/CropSizeRotate.h"

template <class Pixel>
static void Resample(FPixmapTemplate<Pixel> const& source, FRect const& from, FPixmapTemplate<Pixel>& target) {
    FSize const size(target.GetCols(), target.GetRows());
    FRect const all(0, 0, size.GetCols(), size.GetRows());
    if constexpr (std::is_same_v<Pixel, FPixelClassFlt32RGB>) {
        FPixelProc2::CropSizeRotateZt6(&source, from, size, size, all, 0, false, &target);
    } else {
        FPixelProc2::CropSizeRotateMono(&source, from, size, size, all, 0, &target);
    }
}

template <class Pixel>
void MakeReducedPicture(FPixmapTemplate<Pixel> const& source, WorkGeometry const& geometry, FRect const& active,
                        FPixmapTemplate<Pixel>& target) {
    if (geometry.m_uiISOReduction < 2) {
        Resample(source, FRect(0, 0, source.GetCols(), source.GetRows()), target);
    } else {
        int const f = static_cast<int>(geometry.m_uiISOReduction);
        int const scale = geometry.m_rcKeep.GetCols() / source.GetCols();  // blue has a finer grid than the others
        FRect const from = geometry.m_rcActive;
        FRect const binned(from.GetLeft() / scale, from.GetTop() / scale, (from.GetLeft() + from.GetCols() / f) / scale,
                           (from.GetTop() + from.GetRows() / f) / scale);
        FPixmapTemplate<Pixel> picture(target.PixelAt(active.GetLeft(), active.GetTop()), active.GetCols(),
                                       active.GetRows(), target.GetBytesPerLine());
        Resample(source, binned, picture);
    }
    ExpandBorders(target, active);
}
template void MakeReducedPicture(FPixmapTemplate<FPixelClassFlt32RGB> const&, WorkGeometry const&, FRect const&,
                                 FPixmapTemplate<FPixelClassFlt32RGB>&);
template void MakeReducedPicture(FPixmapTemplate<FPixelClassFlt32Mono> const&, WorkGeometry const&, FRect const&,
                                 FPixmapTemplate<FPixelClassFlt32Mono>&);
template void MakeReducedPicture(FPixmapTemplate<FPixelClass16SMono> const&, WorkGeometry const&, FRect const&,
                                 FPixmapTemplate<FPixelClass16SMono>&);
template void MakeReducedPicture(FPixmapTemplate<FPixelClass8Mono> const&, WorkGeometry const&, FRect const&,
                                 FPixmapTemplate<FPixelClass8Mono>&);
