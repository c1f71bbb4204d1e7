/*
 * Lifts the grid of less sensitive pixels to the level of their surroundings, in the chroma
 * picture and the blue plane together. GetHighlightPixelGrid finds the grid, which the caller
 * hands on in the capture settings. The main function then straightens the response by the
 * camera's curve, applies the lens gains, copies the samples out, and applies the gains for colour
 * shading and highlight pixels. The steps work in place, each on the result of the one before, so
 * their order matters. A last pass caps the blue plane or refills it from the chroma picture.
 */
#include "Library/lib_PixelProc2/Src/Preprocess/HighlightPixelLevels.h"

#include <algorithm>
#include <cmath>

#include "Library/lib_PixelProc2/Src/CameraData/CamfileAccess.h"
#include "Library/lib_PixelProc2/Src/CorrectionProcess/GainTables.h"
#include "Library/lib_PixelProc2/Src/HLPsGainCorrection/HighlightPixelLUT.h"
#include "Library/lib_PixelProc2/Src/Parameters/ColorShadingGains.h"
#include "Library/lib_PixelProc2/Src/Parameters/SpatialGains.h"
#include "Library/lib_PixelProc2/Src/Preprocess/RawOffset.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Work/Rounding.h"
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/HighlightPixelGains.h"
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/HighlightPixelSamples.h"

using FPixelProc2::SpecialPixInfo;
using Chroma = FPixmapTemplate<FPixelClassFlt32RGB>;
using Blue = FPixmapTemplate<FPixelClassFlt32Mono>;

SpecialPixInfo GetHighlightPixelGrid(const FCamdata& data, bool firstCalibration, int cols, int rows) {
    SpecialPixInfo grid = GetSpecialPixInfoFromCamfile("HighlightPixelsInfo", data);
    // Here the entries for x and y have changed places, so they are swapped back before anything
    // is checked.
    if (firstCalibration)
        grid = {grid.startY, grid.startX, static_cast<int32_t>(grid.stepY), static_cast<uint32_t>(grid.stepX), 0, 0};
    auto fits = [](int64_t start, int64_t step, int size) { return start < size && step >= 1 && step <= size; };
    // Both directions must fit, or the built-in grid replaces the whole entry. The test also rules
    // out a step of 0, by which the sizes below are divided.
    if (!fits(grid.startX, grid.stepX, cols) || !fits(grid.startY, grid.stepY, rows))
        grid = {0, firstCalibration ? 2u : 0u, kHighlightPixelCols, kHighlightPixelRows, 0, 0};
    // Counts whole steps: with 101 columns, a start of 4 and a step of 12, 97 / 12 gives 8.
    grid.SetHPSize((static_cast<uint32_t>(cols) - grid.startX) / static_cast<uint32_t>(grid.stepX),
                   (static_cast<uint32_t>(rows) - grid.startY) / grid.stepY);
    return grid;
}

namespace {

// Highlight pixels answer to light by a curve of their own.
void Straighten(Chroma& chroma, Blue& blue, const FCamdata& data, const HighlightPixelCapture& capture) {
    // The table works on sensor levels, so samples are multiplied by `scale` before the lookup and
    // by `inverse` after it.
    const auto scale = static_cast<float>(capture.gain / capture.sensorGain.b), inverse = 1 / scale;
    const std::optional<CamfileCLUTUInt16> curve = CreateCLUTFromCamfileUINT16(capture.curve, data);
    // Without a curve, or when either factor isn't finite, as with a blue gain or sensor gain of
    // 0, the pixels stay as they are.
    if (!curve || !std::isfinite(scale) || !std::isfinite(inverse)) return;
    // Channel 2 of the curve is used, since only blue is straightened here. The gain is limited
    // before it becomes a whole number, because converting a negative or too large float is
    // undefined.
    const std::vector<uint16_t> table =
        FPixelProc2::makeLUT({curve->GetChannel(2), curve->GetSize()}, capture.rawOffset,
                             static_cast<unsigned int>(Limit(capture.gain, 1.0f, 65535.0f)));

    const int size = capture.lowRes ? 1 : 2;  // blue samples that a pixel is wide and high
    const SpecialPixInfo& grid = capture.grid;
    if (grid.IsEmpty()) return;
    for (int y = static_cast<int>(grid.startY); y < chroma.GetRows(); y += static_cast<int>(grid.stepY))
        for (int x = static_cast<int>(grid.startX); x < chroma.GetCols(); x += grid.stepX) {
            float sum = 0;
            for (int i = 0; i < size * size; ++i) {
                // At full resolution, chroma pixel (12, 24) covers blue columns 24 and 25 in rows
                // 48 and 49. At low resolution it is the one sample at (12, 24).
                FPixelClassFlt32Mono& sample = *blue.PixelAt(size * x + i % size, size * y + i / size);
                float value[] = {sample * scale};
                FPixelProc2::applyLUT(value, table);
                sample = value[0] * inverse;
                sum += value[0];
            }
            // The chroma pixel's old blue is replaced by the mean of the straightened samples, so
            // both pictures agree. The sum is still in sensor levels and is scaled back once,
            // here.
            chroma.PixelAt(x, y)->b = sum / static_cast<float>(size * size) * inverse;
        }
}

// Both pictures get the same gains on the same grid. The blue plane is left out unless gainBlue is
// set.
void ApplyGains(Chroma& chroma, Blue& blue, const HighlightPixelCapture& capture, const FPixelProc2::FGainGrid& gains) {
    FPixelProc2::ApplySpatialGainForBch(chroma, capture.grid, gains);
    if (capture.gainBlue) FPixelProc2::ApplySpatialGainForBch(blue, capture.grid, gains);
}

// Side by side, as far as there is room.
void CopyHighlightPixels(const Chroma& chroma, Chroma& samples) {
    // Copying starts one step in from the left and top, so the last pixel read is at cols * step.
    // Subtracting 1 keeps that inside: with a step of 12, 96 columns give 7 and column 84, where
    // 96 / 12 would read column 96.
    const int cols = std::min(samples.GetCols(), (chroma.GetCols() - 1) / kHighlightPixelCols);
    const int rows = std::min(samples.GetRows(), (chroma.GetRows() - 1) / kHighlightPixelRows);
    for (int y = 0; y < rows; ++y)
        for (int x = 0; x < cols; ++x)
            *samples.PixelAt(x, y) = *chroma.PixelAt((x + 1) * kHighlightPixelCols, (y + 1) * kHighlightPixelRows);
}

}  // namespace

void ApplyLUTColorShadingGaintoHLPs(Chroma& chroma, Blue& blue, Chroma& samples, const FCamdata& data,
                                    const HighlightPixelCapture& capture) {
    Straighten(chroma, blue, data, capture);
    // Tables that can't be made only skip their own step; the later ones still run. Entry 2 is the
    // one for blue.
    if (auto gains = GenerateSpatialGainTables(data, capture.fstop)) ApplyGains(chroma, blue, capture, (*gains)[2]);
    // Has to stay between the two gains: the samples are to contain the lens correction but not
    // the colour shading.
    CopyHighlightPixels(chroma, samples);
    if (auto gains = GenerateColorShadingGainTables(data, capture.whiteBalance, true))
        ApplyGains(chroma, blue, capture, gains->blue);
    ApplyHLPGain(chroma, blue, capture.grid, capture.fstop, data, capture.gainBlue);

    // Saturation is a sensor level, while the samples here have the gain divided out. With a gain
    // of 4, blue is capped at a quarter of kBlueSaturation.
    const auto full = static_cast<float>(kBlueSaturation / capture.gain);
    ForRowBands(static_cast<uint32_t>(blue.GetRows()), NumSysCores(), [&](int first, int last) {
        for (int y = first; y <= last; ++y) {
            FPixelClassFlt32Mono* row = blue.GetRowPtr(y);
            // At low resolution each blue sample is overwritten with the chroma picture's blue,
            // without the cap, so earlier changes to the blue plane alone are lost.
            for (int x = 0; x < blue.GetCols(); ++x)
                row[x] = capture.lowRes ? chroma.PixelAt(x, y)->b : std::min<float>(row[x], full);
        }
    });
}
