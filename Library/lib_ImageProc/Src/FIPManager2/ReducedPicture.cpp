/*
 * Shrinks the picture in a preprocessed frame to a given rectangle of a smaller frame and fills
 * the border around it. MakeReducedPicture works out where the picture lies on the grid of the
 * source, resamples it straight into the target's memory and then spreads its edge outwards. The
 * same code serves four pixel types, instantiated at the end, and Resample picks the filter that
 * suits each.
 */
#include "Library/lib_ImageProc/Src/FIPManager2/ReducedPicture.h"

#include <algorithm>
#include <type_traits>

#include "Library/lib_ImageProc/Src/WorkGeometry.h"
#include "Library/lib_PixelProc2/Src/Filters/CropSizeRotate.h"
#include "Library/lib_PixelProc2/Src/Preprocess/PreprocessWindow.h"

template <class Pixel>
static void Resample(const FPixmapTemplate<Pixel>& source, const FRect& from, FPixmapTemplate<Pixel>& target) {
    const FSize size(target.GetCols(), target.GetRows());
    const FRect all(0, 0, size.GetCols(), size.GetRows());
    // Decided at compile time, since the colour filter takes one argument more than the one for
    // single channels.
    if constexpr (std::is_same_v<Pixel, FPixelClassFlt32RGB>) {
        FPixelProc2::CropSizeRotateZt6(&source, from, size, size, all, 0, false, &target);
    } else {
        FPixelProc2::CropSizeRotateMono(&source, from, size, size, all, 0, &target);
    }
}

template <class Pixel>
void MakeReducedPicture(const FPixmapTemplate<Pixel>& source, const WorkGeometry& geometry, const FRect& active,
                        FPixmapTemplate<Pixel>& target) {
    // A reduction of 0 counts as 1, as it divides below.
    const int f = std::max(static_cast<int>(geometry.m_uiISOReduction), 1);
    // The geometry is in pixels of the kept frame, so 6000 columns there and 3000 in the source
    // give 2. The source must not be wider than the kept frame.
    const int scale = geometry.m_rcKeep.GetCols() / source.GetCols();  // blue has a finer grid than the others
    const FRect& from = geometry.m_rcActive;
    // Binning shortens the extent but not the origin. With left 200, 6000 columns, f 2 and scale
    // 2, the picture runs from 100 to (200 + 3000) / 2 = 1600.
    FRect picture(from.GetLeft() / scale, from.GetTop() / scale, (from.GetLeft() + from.GetCols() / f) / scale,
                  (from.GetTop() + from.GetRows() / f) / scale);
    // A new pixel is sampled at the first one of those that it covers. The middle one has its place in the picture.
    picture.OffsetRect(picture.GetCols() / active.GetCols() / 2, picture.GetRows() / active.GetRows() / 2);
    // This is a view into the target, with the target's line length, so the resampled pixels need
    // no copy.
    FPixmapTemplate<Pixel> reduced(target.PixelAt(active.GetLeft(), active.GetTop()), active.GetCols(),
                                   active.GetRows(), target.GetBytesPerLine());
    Resample(source, picture, reduced);
    // Has to come last, because it reads the edge of the picture just written.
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
