/*
 * Turns local contrast into detail pictures and adds such pictures back to images. The functions
 * that make detail compare each inner pixel with the mean of its 3 x 3 by way of SumAround; the
 * colour one then takes the noise off in ColorDetail, the monochrome ones bound the difference in
 * MonoDetail. Layers store detail times four as 16-bit whole numbers, which the functions that add
 * them undo with a factor of 0.25. All loops go through ForPixels, whose margin keeps the windows
 * inside the picture.
 */
#include "Library/lib_PixelProc2/Src/Sharpen/Earlier/DetailLayers.h"

#include <algorithm>

#include "Library/lib_PixelProc2/Src/Sharpen/ColorDetail.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Work/Rounding.h"

namespace {

template <class Work>
void ForPixels(const FPixmap& image, int margin, const Work& work) {
    const int rows = image.GetRows() - 2 * margin;
    // With a picture lower than both margins the count would be negative, and the cast below would
    // make it huge.
    if (rows <= 0) return;
    ForRowBands(static_cast<uint32_t>(rows), NumSysCores(), [&](int first, int last) {
        // Bands count from 0 and include their last row, so the margin is added at both ends.
        for (int y = first + margin; y <= last + margin; ++y)
            for (int x = margin; x < image.GetCols() - margin; ++x) work(x, y);
    });
}

// `sample(x, y)` summed up over the 3 x 3 around a place.
template <class Sample>
float SumAround(int x, int y, const Sample& sample) {
    float sum = 0;
    // Runs from the upper left (i = 0) over the centre (i = 4) to the lower right (i = 8).
    for (int i = 0; i < 9; ++i) sum += sample(x + i % 3 - 1, y + i / 3 - 1);
    return sum;
}

}  // namespace

void CreateColorSharpL(const FPixmapTemplate<FPixelClass48SRGB>& layer, const FPixmapTemplate<FPixelClass48SRGB>& image,
                       float gain) {
    ForPixels(image, 1, [&](int x, int y) {
        Float8 values{}, sums{};
        for (int c = 0; c < 3; ++c) {
            auto sample = [&](int atX, int atY) {
                return std::max<float>(0, reinterpret_cast<const int16_t*>(image.PixelAt(atX, atY))[c]);
            };
            values[c] = sample(x, y);
            sums[c] = SumAround(x, y, sample);
        }
        // For a sample of 3000, a mean of 2000 and gain 1, noise takes about 189 off the
        // difference of 1000, then the bound of 10 % leaves 300, stored as 1200. ColorDetail gives
        // 1200 at most, so the product fits 16 bits. The five unused lanes are 0.
        const Float8 detail = ColorDetail(values, sums, gain) * 4;
        *layer.PixelAt(x, y) = {
            {static_cast<int16_t>(detail[0]), static_cast<int16_t>(detail[1]), static_cast<int16_t>(detail[2])}};
    });
}

void ApplyColorSharpL(const FPixmapTemplate<FPixelClass48RGB>& target, const FPixmapTemplate<FPixelClass48RGB>& source,
                      const FPixmapTemplate<FPixelClass48SRGB>& layer, float amount, EImageSize imageSize) {
    const float share = 0.25f * amount * (imageSize == IMAGE_SIZE_LOW ? 0.70710677f : 1);
    // With no margin this also reads the layer's outermost pixels, which CreateColorSharpL doesn't
    // write: they need a value before, such as 0.
    ForPixels(source, 0, [&](int x, int y) {
        const FPixelClass48RGB& from = *source.PixelAt(x, y);
        const FPixelClass48SRGB& detail = *layer.PixelAt(x, y);
        auto add = [share](int value, int difference) {
            return CutHalfUp(Limit(static_cast<float>(value) + share * static_cast<float>(difference), 0.f, 65534.f));
        };
        *target.PixelAt(x, y) = FColorInt(add(from.r, detail.r), add(from.g, detail.g), add(from.b, detail.b));
    });
}

namespace FPixelProc2 {

void Sharpen(const FPixmapTemplate<FPixelClassFlt32RGB>& target, const FPixmapTemplate<FPixelClassFlt32RGB>& source,
             const FPixmapTemplate<FPixelClass16SMono>& layer, double amount) {
    ForPixels(source, 0, [&](int x, int y) {
        const FPixelClassFlt32RGB& from = *source.PixelAt(x, y);
        const float r = std::max(0.f, from.r), g = std::max(0.f, from.g), b = std::max(0.f, from.b), sum = r + g + b;
        const float detail = Limit(static_cast<float>(0.25 * *layer.PixelAt(x, y) * amount), -500.f, 500.f);
        // Channels of 100, 200 and 100 sum up to 400. A detail of 200 is cut to 80, so the ratio
        // is 1.2 and they become 120, 240 and 100 * 1.2 = 120. Black has no sum to divide by and
        // stays black.
        const float ratio = sum > 0 ? (sum + Limit(detail, -0.2f * sum, 0.2f * sum)) / sum : 0;
        auto limited = [ratio](float v) { return std::min(v * ratio, 32767.f); };
        *target.PixelAt(x, y) = FColorFloat32{limited(r), limited(g), limited(b)};
    });
}

void ApplySharpLBnW(const FPixmapTemplate<FPixelClassFlt32RGB>& image, const FPixmapTemplate<FPixelClass16SMono>& layer,
                    double amount) {
    ForPixels(image, 0, [&](int x, int y) {
        FPixelClassFlt32RGB& pixel = *image.PixelAt(x, y);
        const auto detail = static_cast<float>(0.25 * *layer.PixelAt(x, y) * amount);
        for (float* value : {&pixel.r, &pixel.g, &pixel.b}) *value = Limit(*value + detail, 0.f, 32767.f);
    });
}

namespace {

// `amount` times the difference to the mean, which counts up to `most` and up to 35 % of the sample.
float MonoDetail(const FPixmapTemplate<FPixelClassFlt32Mono>& source, int x, int y, float amount, float most) {
    auto sample = [&](int atX, int atY) { return source.PixelAt(atX, atY)->v; };
    const float value = sample(x, y), part = 0.35f * value * amount;
    // The bound by the sample grows with `amount`, `most` doesn't. For a sample of 100, a mean of
    // 20 and amount 2, the difference of 160 is cut to 70.
    return Limit(Limit((value - SumAround(x, y, sample) / 9) * amount, -most, most), -part, part);
}

}  // namespace

void SharpenBnW(const FPixmapTemplate<FPixelClassFlt32Mono>& source,
                const FPixmapTemplate<FPixelClassFlt32Mono>& detail) {
    // Neighbours are still read after a pixel is done, so `detail` can't be the source itself.
    ForPixels(source, 1, [&](int x, int y) { *detail.PixelAt(x, y) = MonoDetail(source, x, y, 1, 1500); });
}

void SharpenBnW(const FPixmapTemplate<FPixelClassFlt32Mono>& source, const FPixmapTemplate<FPixelClass16SMono>& layer,
                float amount, float iso) {
    // 500 at ISO 100, 800 at 125, 1100 at 160, 1500 from 200 on.
    const float most = iso <= 125   ? 500 + (std::max(iso, 100.f) - 100) * 12
                       : iso <= 160 ? 800 + (iso - 125) * (300 / 35.f)
                                    : 1100 + (std::min(iso, 200.f) - 160) * 10;
    ForPixels(source, 1, [&](int x, int y) {
        const float detail = 4 * MonoDetail(source, x, y, amount, most) + 0.5f;
        *layer.PixelAt(x, y) = static_cast<int16_t>(std::min(8191.f, detail));
    });
}

}  // namespace FPixelProc2
