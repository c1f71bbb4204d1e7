/*
 * Shrinks a part of one picture into a rectangle of another and fills the rest of that target from
 * the rectangle's edge. MakeReducedPicture lets Resample write through a view of the rectangle,
 * then calls ExpandBorders on the whole target. Resample picks the resampler for the pixel type.
 */
#include "Library/lib_PixelProc2/Src/Preprocess/ReducedPicture.h"

#include <type_traits>

#include "Library/lib_PixelProc2/Src/Filters/CropSizeRotate.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/Parts.h"
#include "Library/lib_PixelProc2/Src/Preprocess/PreprocessWindow.h"

template <class Pixel>
static void Resample(const FPixmapTemplate<Pixel>& source, const FRect& from, FPixmapTemplate<Pixel>& target) {
    const FSize size(target.GetCols(), target.GetRows());
    const FRect all(0, 0, size.GetCols(), size.GetRows());
    // The two resamplers take different arguments, so the choice falls at compile time.
    if constexpr (std::is_same_v<Pixel, FPixelClassFlt32RGB>) {
        FPixelProc2::CropSizeRotateZt6(&source, from, size, size, all, 0, false, &target);
    } else {
        FPixelProc2::CropSizeRotateMono(&source, from, size, size, all, 0, &target);
    }
}

template <class Pixel>
void MakeReducedPicture(const FPixmapTemplate<Pixel>& source, const FRect& picture, FPixmapTemplate<Pixel>& target,
                        const FRect& place) {
    FPixmapTemplate<Pixel> reduced = PartOf(target, place);
    Resample(source, picture, reduced);
    // Has to come last, as it copies edge pixels that Resample has just written. Columns left of
    // `place` take its second column, unless it has only one.
    ExpandBorders(target, place);
}
template void MakeReducedPicture(const FPixmapTemplate<FPixelClassFlt32RGB>&, const FRect&,
                                 FPixmapTemplate<FPixelClassFlt32RGB>&, const FRect&);
template void MakeReducedPicture(const FPixmapTemplate<FPixelClassFlt32Mono>&, const FRect&,
                                 FPixmapTemplate<FPixelClassFlt32Mono>&, const FRect&);
template void MakeReducedPicture(const FPixmapTemplate<FPixelClass16SMono>&, const FRect&,
                                 FPixmapTemplate<FPixelClass16SMono>&, const FRect&);
template void MakeReducedPicture(const FPixmapTemplate<FPixelClass8Mono>&, const FRect&,
                                 FPixmapTemplate<FPixelClass8Mono>&, const FRect&);
