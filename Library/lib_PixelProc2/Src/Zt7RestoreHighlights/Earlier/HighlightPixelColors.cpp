/*
 * Spreads the colours of sparse highlight pixels over a full-size picture and uses such colours to
 * lift clipped channels. The two resize functions compare a pixel with the places where highlight
 * pixels lie and average their colours by likeness, one through MeanHighlightPixels in bands of
 * rows, the other in plain loops. HLPsRestoCorr takes colours at full size and corrects the image
 * in place.
 */
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/Earlier/HighlightPixelColors.h"

#include <algorithm>
#include <cmath>

#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Work/Power.h"
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/HighlightPixelMeans.h"

using Image = FPixmapTemplate<FPixelClassFlt32RGB>;

void ResizeBilateral2(Image& target, const Image& image, const Image& highlightPixels) {
    ForRowBands(static_cast<uint32_t>(image.GetRows()), NumSysCores(), [&](int first, int last) {
        for (int y = first; y <= last; ++y)
            for (int x = 0; x < image.GetCols(); x += 8)
                MeanHighlightPixels(
                    image, x, y, std::min(8, image.GetCols() - x), highlightPixels, highlightPixels.GetCols(),
                    highlightPixels.GetRows(),
                    [](Float8 distance, const Float8(&unlike)[3]) {
                        // The terms are added, so likeness in one channel is enough: the sum is 3
                        // if all are alike and about 1 if only one is. Above the floor of 1e-11
                        // distance still decides where none is.
                        const Float8 like = Exp8(-unlike[0]) + Exp8(-unlike[1]) + Exp8(-unlike[2]);
                        return Exp8(distance) * Max8(like, AllFloat8(1e-11f));
                    },
                    target.PixelAt(x, y));
    });
}

void ResizeBilateral(Image& target, const Image& image, const Image& highlightPixels, float similarity,
                     const FColorMatrix& kernel) {
    const int cols = image.GetCols(), rows = image.GetRows();
    auto mean = [&](int x, int y) {
        const FPixelClassFlt32RGB& p = *image.PixelAt(std::min(x, cols - 1), std::min(y, rows - 1));
        return (p.r + p.g + p.b) / 3;
    };
    // Where highlight pixels lie the kernel is applied.
    auto sample = [&](int x, int y) {
        if (x % kHighlightPixelCols != 0 || y % kHighlightPixelRows != 0) return mean(x, y);
        double sum = 0;
        for (int i = 0; i < 9; ++i) sum += kernel.m[i] * mean(x - 1 + i % 3, y - 1 + i / 3);
        return static_cast<float>(sum);
    };
    constexpr int kWindow = 8;  // highlight pixels below each other; two side by side
    for (int i = 1; i + kWindow - 1 <= highlightPixels.GetRows(); ++i)
        for (int j = 1; j < highlightPixels.GetCols(); ++j) {
            float references[2 * kWindow];
            for (int k = 0; k < 2 * kWindow; ++k)
                references[k] = sample(kHighlightPixelCols * (j + k % 2), kHighlightPixelRows * (i + k / 2));
            // Fills the cell below the fourth row of the window. For i = j = 1 the references lie
            // at rows 4 to 32 and columns 16 and 32, the cell at rows 16 to 19 and columns 16 to
            // 31.
            for (int y = kHighlightPixelRows * (i + 3); y < std::min(kHighlightPixelRows * (i + 4), rows); ++y)
                for (int x = kHighlightPixelCols * j; x < std::min(kHighlightPixelCols * (j + 1), cols); ++x) {
                    const float own = sample(x, y);
                    FColorFloat32 sum;
                    float weights = 0;
                    for (int k = 0; k < 2 * kWindow; ++k) {
                        const float difference = own - references[k];
                        const float weight = std::max(1e-12f, Exp(-similarity * (difference * difference)));
                        // Index 0 holds the highlight pixel of column 16 and row 4, hence the
                        // offset of 1 against `references`.
                        const FPixelClassFlt32RGB& q = *highlightPixels.PixelAt(j - 1 + k % 2, i - 1 + k / 2);
                        sum += FColorFloat32(q.r * weight, q.g * weight, q.b * weight);
                        weights += weight;
                    }
                    *target.PixelAt(x, y) = sum / FColorFloat32(weights);
                }
        }
}

void HLPsRestoCorr(Image& image, const Image& weights, const Image& highlightColors,
                   FPixmapTemplate<FPixelClassFlt32Mono>& blueWeights) {
    auto finite = [](float v) { return std::isfinite(v) ? v : 0; };
    for (int y = 0; y < image.GetRows(); ++y)
        for (int x = 0; x < image.GetCols(); ++x) {
            FPixelClassFlt32RGB& p = *image.PixelAt(x, y);
            const FPixelClassFlt32RGB &weight = *weights.PixelAt(x, y), &h = *highlightColors.PixelAt(x, y);
            // A weight counts only where red or blue is lower against green than in the highlight
            // colour. 0 / 0 compares false and so leaves the channel alone.
            const float redWeight = p.r / p.g < h.r / h.g ? weight.r : 0,
                        blueWeight = p.b / p.g < h.b / h.g ? weight.b : 0;
            // Red goes halfway to its estimate, blue all the way. With red and green 100, h.r 300,
            // h.g 149 and weight 1 the estimate is 300 / 150 * 100 = 200, so red becomes 150.
            const float red = (1 - redWeight) * p.r + std::max(p.r, (h.r / (h.g + 1) * p.g + p.r) * 0.5f) * redWeight;
            const float blue = (1 - blueWeight) * p.b + std::max(p.b, h.b / (h.g + 1) * p.g) * blueWeight;
            // Uses red and blue as just lifted, whereas those two were computed from the green of
            // the input.
            const float green = (1 - weight.g) * p.g + std::max(p.g, (red + blue) / 2) * weight.g;
            p = FColorFloat32(finite(red), finite(green), finite(blue));
            *blueWeights.PixelAt(x, y) = blueWeight;
        }
}
