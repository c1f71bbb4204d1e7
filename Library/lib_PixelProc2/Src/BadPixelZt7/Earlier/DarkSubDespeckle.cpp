/*
 * Runs a 3 x 3 median over float pictures, in bands of rows side by side. Blocks are read from the
 * source and never from the target, so no median depends on another one and the bands share no
 * output.
 */
#include "Library/lib_PixelProc2/Src/BadPixelZt7/Earlier/DarkSubDespeckle.h"

#include <algorithm>

#include "Library/lib_PixelProc2/Src/BadPixelZt7/Earlier/OrderStatistics.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_Threading/Src/FHiResTimer.h"
#include "Library/lib_Util/Src/FDebug.h"

namespace FPixelProc2 {

template <class Pixel>
void DarkSubDespeckle(FPixmapTemplate<Pixel>& target, const FPixmapTemplate<Pixel>& source) {
    // A pixel counts as packed floats: three for RGB, one for mono.
    constexpr int kChannels = sizeof(Pixel) / sizeof(float);
    FHiResTimer timer;
    timer.Start();
    ForRowBands(static_cast<uint32_t>(source.GetRows()), NumSysCores(), [&](int first, int last) {
        // A band includes its last row, hence the <=. The limits leave a row above and below; a
        // picture with fewer than three rows has nothing to do.
        for (int y = std::max(first, 1); y <= std::min(last, source.GetRows() - 2); ++y)
            for (int x = 1; x < source.GetCols() - 1; ++x)
                for (int c = 0; c < kChannels; ++c) {
                    auto sample = [c](Pixel* pixel) -> float& { return reinterpret_cast<float*>(pixel)[c]; };
                    float nine[9];
                    // Row by row: i = 5 reads (x + 1, y).
                    for (int i = 0; i < 9; ++i) nine[i] = sample(source.PixelAt(x - 1 + i % 3, y - 1 + i / 3));
                    sample(target.PixelAt(x, y)) = heapMedian3(nine);
                }
    });
    FDebugPrintf("DarkSubDespeckle() for %s Threaded Time: %gs\n", kChannels == 3 ? "RGB" : "Blue", timer.Elapsed());
}
template void DarkSubDespeckle(FPixmapTemplate<FPixelClassFlt32RGB>&, const FPixmapTemplate<FPixelClassFlt32RGB>&);
template void DarkSubDespeckle(FPixmapTemplate<FPixelClassFlt32Mono>&, const FPixmapTemplate<FPixelClassFlt32Mono>&);

}  // namespace FPixelProc2
