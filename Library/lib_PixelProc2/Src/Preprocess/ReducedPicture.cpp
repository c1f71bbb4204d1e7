#include "Library/lib_PixelProc2/Src/Preprocess/ReducedPicture.h"

#include <type_traits>

#include "Library/lib_PixelProc2/Src/Filters/CropSizeRotate.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/Parts.h"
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
void MakeReducedPicture(const FPixmapTemplate<Pixel>& source, FRect picture, FPixmapTemplate<Pixel>& target,
                        const FRect& place) {
    // A new pixel is sampled at the first one of those that it covers. The middle one has its place in the picture.
    picture.OffsetRect(picture.GetCols() / place.GetCols() / 2, picture.GetRows() / place.GetRows() / 2);
    FPixmapTemplate<Pixel> reduced = PartOf(target, place);
    Resample(source, picture, reduced);
    ExpandBorders(target, place);
}
template void MakeReducedPicture(const FPixmapTemplate<FPixelClassFlt32RGB>&, FRect,
                                 FPixmapTemplate<FPixelClassFlt32RGB>&, const FRect&);
template void MakeReducedPicture(const FPixmapTemplate<FPixelClassFlt32Mono>&, FRect,
                                 FPixmapTemplate<FPixelClassFlt32Mono>&, const FRect&);
template void MakeReducedPicture(const FPixmapTemplate<FPixelClass16SMono>&, FRect,
                                 FPixmapTemplate<FPixelClass16SMono>&, const FRect&);
template void MakeReducedPicture(const FPixmapTemplate<FPixelClass8Mono>&, FRect, FPixmapTemplate<FPixelClass8Mono>&,
                                 const FRect&);
