/*
 * Prepares a map of saturated pixels, hands it with the picture to one of two highlight pixel
 * removals, and then thins the map out. The order matters: the removal gets the marks with their
 * neighbours, and only afterwards does KeepHighlightPixels erase the rest. Ghosts go straight into
 * the caller's map for a single or first frame; later frames of a composition use a map of their
 * own that is merged in.
 */
#include "Library/lib_PixelProc2/Src/Preprocess/Qd23HLPsRemoval.h"

#include <algorithm>

#include "Library/lib_PixelProc2/Src/Preprocess/RawOffset.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/HighlightPixelRemoval.h"
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/HighlightPixelSamples.h"
#include "Library/lib_Util/Src/FDebug.h"

using Chroma = FPixmapTemplate<FPixelClassFlt32RGB>;
using Map = FPixmapTemplate<FPixelClass8Mono>;

namespace {

// 1 at pixels with a full channel and at their neighbours. The outermost rows and columns take no marks from others.
void MarkSaturationArea(const Chroma& image, float full, Map& saturated, MEM_INFO& memory) {
    Scratch scratch(memory);
    const int cols = image.GetCols(), rows = image.GetRows();
    // The first marks need a map of their own: spread in place, a mark would be read again as a
    // source and run on across the picture.
    Map clipped = scratch.CarveMap<FPixelClass8Mono>(cols, rows, "MarkSaturationArea(): No memory\n");
    ForRowBands(static_cast<uint32_t>(rows), NumSysCores(), [&](int first, int last) {
        for (int y = first; y <= last; ++y) {
            const FPixelClassFlt32RGB* pixel = image.GetRowPtr(y);
            FPixelClass8Mono* mark = clipped.GetRowPtr(y);
            for (int x = 0; x < cols; ++x) mark[x] = pixel[x].r >= full || pixel[x].g >= full || pixel[x].b >= full;
        }
    });
    ForRowBands(static_cast<uint32_t>(rows), NumSysCores(), [&](int first, int last) {
        for (int y = first; y <= last; ++y) {
            const FPixelClass8Mono* mark = clipped.GetRowPtr(y);
            FPixelClass8Mono* area = saturated.GetRowPtr(y);
            std::copy_n(mark, cols, area);
            // These rows lack a neighbour above or below and keep just their own marks.
            if (y == 0 || y == rows - 1) continue;
            const FPixelClass8Mono *above = clipped.GetRowPtr(y - 1), *below = clipped.GetRowPtr(y + 1);
            for (int x = 1; x < cols - 1; ++x)
                for (const FPixelClass8Mono* row : {above, mark, below})
                    area[x] = area[x] | row[x - 1] | row[x] | row[x + 1];
        }
    });
}

void Clear(Map& map, int row) { std::fill_n(map.GetRowPtr(row), map.GetCols(), FPixelClass8Mono{0}); }

// Leaves marks at highlight pixels only.
void KeepHighlightPixels(Map& saturated) {
    // Highlight pixels sit where row and column are both multiples of their spacing, row 0 and
    // column 0 excluded.
    for (int y = 0; y < saturated.GetRows(); ++y) {
        if (y == 0 || y % kHighlightPixelRows != 0) {
            Clear(saturated, y);
            continue;
        }
        FPixelClass8Mono* row = saturated.GetRowPtr(y);
        for (int x = 0; x < saturated.GetCols(); ++x)
            if (x == 0 || x % kHighlightPixelCols != 0) row[x] = 0;
    }
}

}  // namespace

void Qd23HLPsRemoval(Chroma& chroma, FPixmapTemplate<FPixelClassFlt32Mono>& blue, Map& ghostMap, Map& saturated,
                     const HighlightPixelFrame& frame, MEM_INFO& memory, const std::atomic<bool>* cancel) {
    // The limit is divided by the gain: at gain 2 it is 7150. When nothing is searched the map
    // must still be cleared, since the removal gets it either way.
    if (!frame.noSaturation && frame.composed == 0)
        MarkSaturationArea(chroma, static_cast<float>(kBlueSaturation / frame.gain), saturated, memory);
    else
        for (int y = 0; y < saturated.GetRows(); ++y) Clear(saturated, y);
    // Up to here only `saturated` has changed. After a cancel it holds the wide marks, not the
    // thinned ones.
    if (cancel && *cancel) {
        FDebugPrintf("priProcessZt7PreProcessStage(): Cancelled\n.");
        return;
    }

    Scratch scratch(memory);
    const bool gather = frame.composed > 1;
    Map ghosts = gather ? scratch.CarveMap<FPixelClass8Mono>(chroma.GetCols(), chroma.GetRows(),
                                                             "Qd23HLPsRemoval(): No memory\n")
                        : ghostMap;
    if (frame.lowRes)
        Zt7HPRemovalLowRes(chroma, saturated, ghosts, frame.chromaNoise, frame.noSaturation);
    else
        Zt7HPRemoval(chroma, blue, saturated, ghosts, frame.chromaNoise, frame.blueNoise, frame.noSaturation, memory);
    // The larger mark of each pixel wins, so ghosts of earlier frames stay. Without gathering the
    // loop ends at once.
    for (int y = 0; y < ghostMap.GetRows() && gather; ++y)
        std::transform(ghosts.GetRowPtr(y), ghosts.GetRowPtr(y) + ghostMap.GetCols(), ghostMap.GetRowPtr(y),
                       ghostMap.GetRowPtr(y), [](auto a, auto b) { return FPixelClass8Mono{std::max(a.v, b.v)}; });
    if (!frame.noSaturation) KeepHighlightPixels(saturated);
}
