#include "Library/lib_ImageProc/Src/FIPManager2/ReducedPicture.h"

#include <type_traits>

#include "Library/lib_ImageProc/Src/WorkGeometry.h"
#include "Library/lib_PixelProc2/Src/Filters/CropSizeRotate.h"
#include "Library/lib_PixelProc2/Src/Preprocess/PreprocessWindow.h"

template <class Pixel>
static void Resample(const FPixmapTemplate<Pixel>& source, const FRect& from, FPixmapTemplate<Pixel>& target) {
    const FSize size(target.GetCols(), target.GetRows());
    const FRect all(0, 0, size.GetCols(), size.GetRows());
    if constexpr (std::is_same_v<Pixel, FPixelClassFlt32RGB>) {
        FPixelProc2::CropSizeRotateZt6(&source, from, size, size, all, 0, false, &target);
    } else {
        FPixelProc2::CropSizeRotateMono(&source, from, size, size, all, 0, &target);
    }
}

template <class Pixel>
void MakeReducedPicture(const FPixmapTemplate<Pixel>& source, const WorkGeometry& geometry, const FRect& active,
                        FPixmapTemplate<Pixel>& target) {
    if (geometry.m_uiISOReduction < 2) {
        Resample(source, FRect(0, 0, source.GetCols(), source.GetRows()), target);
    } else {
        const int f = static_cast<int>(geometry.m_uiISOReduction);
        const int scale = geometry.m_rcKeep.GetCols() / source.GetCols();  // blue has a finer grid than the others
        const FRect from = geometry.m_rcActive;
        const FRect binned(from.GetLeft() / scale, from.GetTop() / scale, (from.GetLeft() + from.GetCols() / f) / scale,
                           (from.GetTop() + from.GetRows() / f) / scale);
        FPixmapTemplate<Pixel> picture(target.PixelAt(active.GetLeft(), active.GetTop()), active.GetCols(),
                                       active.GetRows(), target.GetBytesPerLine());
        Resample(source, binned, picture);
    }
    ExpandBorders(target, active);
}
template void MakeReducedPicture(const FPixmapTemplate<FPixelClassFlt32RGB>&, const WorkGeometry&, const FRect&,
                                 FPixmapTemplate<FPixelClassFlt32RGB>&);
template void MakeReducedPicture(const FPixmapTemplate<FPixelClassFlt32Mono>&, const WorkGeometry&, const FRect&,
                                 FPixmapTemplate<FPixelClassFlt32Mono>&);
template void MakeReducedPicture(const FPixmapTemplate<FPixelClass16SMono>&, const WorkGeometry&, const FRect&,
                                 FPixmapTemplate<FPixelClass16SMono>&);
template void MakeReducedPicture(const FPixmapTemplate<FPixelClass8Mono>&, const WorkGeometry&, const FRect&,
                                 FPixmapTemplate<FPixelClass8Mono>&);
