/*
 * Splits a picture's lightness into six wavelet levels, amplifies their details and writes the
 * rebuilt lightness back within limits around the old one. The active area is converted to Lab in
 * place; the forward pass reads its first channel into scratch planes and applies the gains there.
 * What the last level leaves is sharpened before the backward pass rebuilds the picture row by
 * row. The planes have to be carved before the conversion, so that a shortage leaves the colours
 * as they were.
 */
#include "Library/lib_PixelProc2/Src/LocalContrast/WaveletLocalContrast.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "Library/lib_PixelProc2/Src/Color/LabConversion.h"
#include "Library/lib_PixelProc2/Src/LocalContrast/WaveletSettings.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Work/Rounding.h"
#include "Library/lib_Util/Src/FDebug.h"
#include "Library/lib_Util/Src/FException.h"

namespace FPixelProc2 {
namespace {

using Plane = FPixmapTemplate<FPixelClassFlt32Mono>;

// The sign is kept and only the magnitude grows. With gain 2, threshold 25 and beyond 0.8, a
// detail of 100 is raised to 200; the 75 above 125 count as 60, so it becomes 185. A detail of 20
// simply becomes 40.
void ApplyGain(const WaveletSettings::DetailGain& settings, float* details, int count) {
    if (settings.gain == 1) return;
    const auto [gain, threshold, beyond] = settings;
    for (int i = 0; i < count; ++i) {
        const float magnitude = std::abs(details[i]), most = magnitude + threshold;
        float raised = gain * magnitude;
        raised = raised > most ? most + (raised - most) * beyond : raised;
        details[i] = std::copysign(raised, details[i]);
    }
}

// Sharpens what the last level left of the picture.
void DWT_LowestSizeSharp(const Plane& smallest, const std::array<float, 9>& weights) {
    const int cols = smallest.GetCols(), rows = smallest.GetRows();
    // The plane is written in place, so the sums need the old neighbours from a copy, which is
    // packed without the rows' padding.
    std::vector<float> copy;
    for (int y = 0; y < rows; ++y)
        for (int x = 0; x < cols; ++x) copy.push_back(*smallest.PixelAt(x, y));
    const float* before = copy.data();
    for (int y = 0; y < rows; ++y)
        for (int x = 0; x < cols; ++x) {
            double sum = 0;
            for (int i = 0; i < 9; ++i) {
                int atX = std::clamp(x + i % 3 - 1, 0, cols - 1), atY = std::clamp(y + i / 3 - 1, 0, rows - 1);
                sum += static_cast<double>(weights[i]) * before[atY * cols + atX];
            }
            *smallest.PixelAt(x, y) = static_cast<float>(sum);
        }
}

std::optional<WaveletLevels> CarveLevels(const FSize& plane, Scratch& scratch) {
    try {
        return CarveWaveletLevels(plane.GetCols(), plane.GetRows(), scratch,
                                  "Insufficient memory. Stage 3-> Sharpen -> Zt7LCE_DWT() -> pTempMonoIn;\n");
    } catch (const FExceptionPixelProc2&) {
        return std::nullopt;
    }
}

}  // namespace

void Zt7LCE_DWT(FPixmapTemplate<FPixelClass48RGB> image, LCEData settings, MEM_INFO& memory) {
    if (settings.IsCancelled()) {
        FDebugPrintf("Zt7 Stage 3-> Sharpen -> Zt7LCE_DWT() -> CANCELLED. LCE radius = %f;\n", 1.0);
        return;
    }
    const WaveletSettings own(settings, {image.GetCols(), image.GetRows()});
    const FRect& area = own.m_rcArea;
    if (area.IsEmpty()) return;
    Scratch scratch(memory);
    const auto levels = CarveLevels(own.m_szPlane, scratch);
    if (!levels) return;

    const auto toLab = settings.m_bComposed ? rgb2lab_Image_MXD : rgb2lab_Image;
    const auto fromLab = settings.m_bComposed ? lab2rgb_Image_MXD : lab2rgb_Image;
    DoThreadedPixZoom(toLab, &image, &image, static_cast<uint32_t>(area.GetBottom()), &settings, NumSysCores(),
                      static_cast<uint32_t>(area.GetTop()));

    // Rows and columns outside the area repeat its nearest pixel, so that its border makes no
    // false edge in the details.
    auto readLightness = [&](int y, float* row) {
        const FPixelClass48RGB* from = image.GetRowPtr(std::clamp(y, area.GetY0(), area.GetY1()));
        std::fill_n(row, area.GetLeft(), from[area.GetX0()].r);
        for (int x = area.GetLeft(); x < area.GetRight(); ++x) row[x] = from[x].r;
        std::fill(row + area.GetRight(), row + levels->front().GetCols(), from[area.GetX1()].r);
    };
    Do_DWT_forward(
        readLightness, [&](int level, float* details, int count) { ApplyGain(own.m_Gains[level], details, count); },
        *levels);

    const Plane& last = levels->back();
    // Half the width and height with the full row length: the top left quarter of the last level.
    DWT_LowestSizeSharp({last.GetBuffer(), last.GetCols() / 2, last.GetRows() / 2, last.GetBytesPerLine()},
                        own.m_Sharpening);

    const float low = 1 - own.m_fRatioLimit, high = 1 + own.m_fRatioLimit;
    Do_DWT_backward(*levels, [&](int y, const float* row) {
        if (y < area.GetTop() || y >= area.GetBottom()) return;
        FPixelClass48RGB* to = image.GetRowPtr(y);
        for (int x = area.GetLeft(); x < area.GetRight(); ++x) {
            // The picture still holds the old lightness here, as the levels have their own memory.
            // 20000 may become 13000 to 27000.
            const float before = to[x].r;
            const float lightness = Limit(row[x], low * before, high * before);
            to[x].r = static_cast<uint16_t>(std::min(lightness + 0.5f, 65535.f));
        }
        const auto here = static_cast<uint32_t>(y);
        // A single row, converted back once it is written. It must not arrive twice, or colour
        // would be read as lightness.
        PixBandRecord record{fromLab, &image, &image, here, here, 0, &settings, nullptr};
        fromLab(&record);
    });
}

}  // namespace FPixelProc2
