/*
 * Runs a whole highlight restoration on a picture in place, with its maps carved from scratch
 * memory. Zt7RestoreHighlightPixels estimates clipped pixels on a copy, repairs defects on the way
 * back into the picture and then fills small features from that copy. Zt7KestaHighlightRestoration
 * instead gathers highlight pixels into a small grid, smoothes and enlarges it, and mixes its
 * chroma into bright pixels. Both build the saturation map before they change the picture, since
 * later steps need the clipping as it was.
 */
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/Earlier/Zt7RestoreHighlightPixels.h"

#include <algorithm>

#include "Library/lib_PixelProc2/Src/BadPixelZt7/Earlier/DarkSubDespeckle.h"
#include "Library/lib_PixelProc2/Src/Filters/ResizeImage.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Work/Rounding.h"
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/Earlier/HighlightBlooming.h"
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/Earlier/HighlightPixelCleaning.h"
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/Earlier/HighlightPixelRestoration.h"
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/HighlightPixelSamples.h"
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/UsableGain.h"
#include "Library/lib_Util/Src/FDebug.h"

using Image = FPixmapTemplate<FPixelClassFlt32RGB>;
using Map = FPixmapTemplate<FPixelClass8Mono>;

namespace {

constexpr const char* kLowMemory = "*** Zt7RestoreHighlightPixels(): Low Memory exiting. ***\n";
constexpr const char* kSkipping = "Skipping highlight restoration using highlight pixel\n";

// The zeros matter: CreateBadPixMap only sets ones, CreateRestoreMaps skips the border, and
// HPRestoration writes codes for some pixels only.
template <class Pixel>
FPixmapTemplate<Pixel> CarveZeroed(Scratch& scratch, int cols, int rows) {
    auto map = scratch.CarveMap<Pixel>(cols, rows, kLowMemory);
    std::fill_n(map.GetBuffer(), static_cast<size_t>(cols) * static_cast<size_t>(rows), Pixel{});
    return map;
}

void Mark(Map& map, const Map& from, bool (*marks)(uint8_t)) {
    for (int y = 0; y < map.GetRows(); ++y)
        for (int x = 0; x < map.GetCols(); ++x) *map.PixelAt(x, y) = marks(*from.PixelAt(x, y));
}

// The colour differences of a white-balanced pixel.
struct Chroma {
    // For grey the factors cancel almost wholly: 1000 in all channels gives about -0.5 for both.
    float u, v;
    explicit Chroma(const FColorFloat32& c)
        : u(0.5f * c.b - 0.3310546875f * c.g - 0.16943359375f * c.r),
          v(0.5f * c.r - 0.41943359375f * c.g - 0.0810546875f * c.b) {}
};

// Highlight pixels side by side, white-balanced; bright ones turn grey.
void GatherHighlightPixels(const Image& image, const HighlightMixing& mixing, const FColorFloat32& gain,
                           Image& pixels) {
    const float scale = mixing.highlightGain;
    // Cell (0, 0) comes from column 16 and row 4. Cells whose pixel would lie outside the image
    // aren't written and keep what `pixels` held.
    for (int j = 0; j < pixels.GetRows() && (j + 1) * kHighlightPixelRows < image.GetRows(); ++j)
        for (int i = 0; i < pixels.GetCols() && (i + 1) * kHighlightPixelCols < image.GetCols(); ++i) {
            const FColorFloat32 own = *image.PixelAt((i + 1) * kHighlightPixelCols, (j + 1) * kHighlightPixelRows);
            const FColorFloat32 color = own * gain * FColorFloat32(mixing.isoGain / scale);
            // A luma of 4000 leaves the colour as it is, 6000 turns it half grey and 8000 wholly.
            // highlightGain is divided out before and multiplied back after, so it only shifts
            // where this begins.
            const float luma = color.r / 3 + color.g / 3 + color.b / 3, grey = Limit((luma - 4000) / 4000, 0.0f, 1.0f);
            *pixels.PixelAt(i, j) =
                (color * FColorFloat32(1 - grey) + FColorFloat32(grey * luma)) * FColorFloat32(scale);
        }
}

// Above a level of 10000 pixels take the chroma of `colors`, from 12000 on all of it. Those lie 9 columns and 2 rows
// before theirs.
void MixHighlights(Image& image, const Image& colors, const FColorFloat32& gain) {
    // The bands count rows of `colors`; the first two rows and nine columns of the image stay as
    // they are. The maximum keeps a picture of fewer than two rows from giving a huge unsigned
    // count.
    ForRowBands(static_cast<uint32_t>(std::max(image.GetRows() - 2, 0)), NumSysCores(), [&](int first, int last) {
        for (int y = first; y <= last; ++y)
            for (int x = 9; x < image.GetCols(); ++x) {
                FPixelClassFlt32RGB& pixel = *image.PixelAt(x, y + 2);
                const FColorFloat32 p = FColorFloat32(pixel) * gain;
                const float luma = 0.3330078125f * (p.r + p.g + p.b);
                // At 11000 half of the chroma comes from `colors`. Up to 10000 the amount is 0,
                // and the pixel comes back nearly as it was.
                const double amount = Limit((luma - 10000) / 2000, 0.0f, 1.0f);
                const Chroma own(p), other(*colors.PixelAt(x - 9, y));
                const auto u = static_cast<float>(amount * other.u + (1 - amount) * own.u);
                const auto v = static_cast<float>(amount * other.v + (1 - amount) * own.v);
                // Turns the pixel's own luma and the mixed chroma back into RGB; dividing by the
                // gain returns to the levels of the input.
                pixel = FColorFloat32(luma - 0.47705078125f * u + 1.171875f * v,
                                      luma - 0.81982421875f * u - 0.94384765625f * v,
                                      luma + 1.2958984375f * u - 0.228515625f * v) /
                        gain;
            }
    });
}

}  // namespace

void Zt7RestoreHighlightPixels(Image& image, Map& map, float clip, bool restores, bool skips,
                               std::span<const FPixelProc2::FBadPixelZt7> defects, const FRect& area,
                               const std::atomic<bool>* cancel, MEM_INFO& memory) {
    auto isCancelled = [cancel] {
        if (!cancel || !*cancel) return false;
        FDebugPrintf("Zt7RestoreHighlightPixels(): Cancelled.\n");
        return true;
    };
    const int cols = image.GetCols(), rows = image.GetRows();
    Scratch scratch(memory);
    auto restored = scratch.CarveMap<FPixelClassFlt32RGB>(cols, rows, kLowMemory);
    auto saturation = CarveZeroed<FPixelClass8Mono>(scratch, cols, rows);
    auto areas = CarveZeroed<FPixelClass8Mono>(scratch, cols, rows);
    auto remaining = CarveZeroed<FPixelClass8Mono>(scratch, cols, rows);
    auto marked = CarveZeroed<FPixelClass8Mono>(scratch, cols, rows);

    GenerateSatMap(image, saturation, clip);
    if (skips) {
        FDebugPrintf("%s", kSkipping);
        // Here the map marks pixels that clip in any channel, whereas a full run marks those with
        // kAllClipped.
        Mark(map, saturation, [](uint8_t clipped) { return clipped != 0; });
        HPColorCheck(image);
        return;
    }
    CreateRestoreMaps(saturation, areas);
    CreateBadPixMap(marked, defects);
    // Stopping here leaves picture and map untouched. At the second check the picture already
    // holds the result of HPRestoration, but the map isn't written yet.
    if (isCancelled()) return;
    for (int y = 0; y < rows; ++y) std::copy_n(image.GetRowPtr(y), cols, restored.GetRowPtr(y));
    HPRestoration(restored, saturation, areas, remaining, marked, restores, clip, area);
    HPBadPixelRemoval(restored, image, saturation, defects);
    if (isCancelled()) return;
    RestoreSmallFeatures(image, restored, saturation, remaining);
    HPSatHLPRemoval(image, saturation, true);
    // Has to follow RestoreSmallFeatures, which can still set kAllClipped.
    Mark(map, remaining, [](uint8_t code) { return code == kAllClipped; });
    HPColorCheck(image);
}

void Zt7KestaHighlightRestoration(Image& image, Map& weights, const HighlightMixing& mixing, bool skips,
                                  MEM_INFO& memory) {
    const FColorFloat32 gain = UsableGain(mixing.wbGain);
    FDebugPrintf("Zt7KestaHighlightRestoration(): Parameters: \n");
    FDebugPrintf("Zt7KestaHighlightRestoration(): wb: [%f %f %f] \n", gain.r, gain.g, gain.b);
    FDebugPrintf("Zt7KestaHighlightRestoration(): ISOGain: %f\n", mixing.isoGain);

    const int cols = image.GetCols(), rows = image.GetRows();
    const auto gridCols = static_cast<int>(mixing.grid.countX), gridRows = static_cast<int>(mixing.grid.countY);
    Scratch scratch(memory);
    auto colors = scratch.CarveMap<FPixelClassFlt32RGB>(cols, rows, kLowMemory);
    auto saturation = scratch.CarveMap<FPixelClass8Mono>(cols, rows, kLowMemory);
    auto pixels = CarveZeroed<FPixelClassFlt32RGB>(scratch, gridCols, gridRows);
    auto medians = CarveZeroed<FPixelClassFlt32RGB>(scratch, gridCols, gridRows);
    // Has to be asked with the same sizes, flag and count that ResizeImage gets below.
    const uint64_t size = GetResizeScratchSize({gridCols, gridRows}, {cols, rows}, false, 2);
    auto tables = scratch.Carve<unsigned char>(size, kLowMemory);

    GenerateSatMap(image, saturation, mixing.clip);
    // Comes before the blooming correction gets the picture, so the grid holds the colours as they
    // came in.
    GatherHighlightPixels(image, mixing, gain, pixels);
    Zt7HighightBloomingCorrection(image, weights, gain, mixing.isoGain, skips, memory);
    if (skips || gridCols == 0 || gridRows == 0) {
        FDebugPrintf("%s", kSkipping);
    } else {
        FPixelProc2::DarkSubDespeckle(medians, pixels);  // of 3 x 3
        ResizeImage(&colors, &medians, false, RESIZE_CUBIC, 2, tables, size);
        // These are the factors that GatherHighlightPixels applied, so both chromas are on one
        // scale.
        MixHighlights(image, colors, gain * FColorFloat32(mixing.isoGain));
    }
    HPColorCheck(image);
    // `saturation` still tells the clipping from before the blooming correction and the mixing.
    HPSatHLPRemoval(image, saturation, true);
}
