/*
 * Smooths the chroma of a picture while each pixel keeps its own luma. Each band of rows fills a
 * ring with white-balanced colours and their YUV. From it Smooth() takes eight pixels at a time,
 * counts the neighbours that differ by more than noise, and decides by that and by the mean colour
 * what is smoothed and how it is marked. Source and guide must be different pictures, since a band
 * reads source rows beyond its borders while other bands write the guide.
 */
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/UVPrefilter.h"

#include <algorithm>
#include <cmath>

#include "Library/lib_PixelProc2/Src/Color/YuvConversion.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/RowRing.h"

namespace {

// Planes of the white-balanced picture.
constexpr int kRgb = 0, kYuv = 3, kPlanes = 6;

// What the filter goes by, in levels of the white-balanced picture.
struct Limits {
    float dark;                  // mean luma up to which everything counts as noise
    float fadeStart, fadeWidth;  // where smoothed colours fade out, by mean luma
    float mark;                  // mean luma up to which they are marked

    // `dark` is six standard deviations of red noise at level 0. For a largest gain of 2, colours
    // fade out from luma 400 to 450 and marks end halfway, at 425.
    Limits(const FColorFloat32& gains, const SensorNoise& noise)
        : dark(static_cast<float>(6 * std::sqrt(noise.model.r.c0))) {
        float largest = std::max(gains.r, std::max(gains.g, gains.b));
        fadeWidth = 25 * largest;
        fadeStart = 200 * largest;
        mark = fadeWidth * 0.5f + fadeStart;
    }
};

struct Smoothed {
    Color8 rgb;
    Int8 mark;
};

// Eight pixels from column x on, in the middle one of the rows of a window. Those that are not `inside` the picture
// stay. With a `knownRadius` of 0 the rows tell it.
template <int knownRadius>
Smoothed Smooth(const std::vector<const PlanarRow*>& rows, int x, Int8 inside, const SensorNoise& noise,
                const Limits& limits) {
    const int radius = knownRadius ? knownRadius : static_cast<int>(rows.size() / 2);
    const int side = 2 * radius + 1, pixels = side * side;
    // For radius 1 these are 9 - 7 = 2 and 6 of the 9 pixels. The tests below ask for more than
    // that, so at least 3 or 7.
    const int some = pixels - static_cast<int>(std::ceil(0.66667 * pixels));
    const int many = static_cast<int>(std::ceil(0.6 * pixels));
    const float tap = 1 / static_cast<float>(pixels);
    const PlanarRow* const own = rows[static_cast<size_t>(radius)];
    const Color8 center = own->At(kRgb, x), variance = noise.Estimate_Noise_Variance(center);
    Color8 mean{}, meanYuv{};
    Int8 farRed{}, farGreen{}, farBlue{};  // how many pixels differ by more than noise, counted downwards
    for (int dy = 0; dy < side; ++dy)
        for (int dx = -radius; dx <= radius; ++dx) {
            const PlanarRow* const row = rows[static_cast<size_t>(dy)];
            const Color8 rgb = row->At(kRgb, x + dx), apart = rgb - center, squared = apart * apart;
            mean = mean + rgb * AllFloat8(tap);
            meanYuv = meanYuv + row->At(kYuv, x + dx) * AllFloat8(tap);
            farRed += squared.r > variance.r;
            farGreen += squared.g > variance.g;
            farBlue += squared.b > variance.b;
        }

    const Float8 luma = meanYuv.r;
    const Int8 bright = luma > limits.dark;
    // Structure needs two channels with more than `some` far pixels, or one with more than `many`.
    // A true lane is -1, so two of them bring the sum below -1.
    const Int8 structure = ((farRed < -some) + (farGreen < -some) + (farBlue < -some) < -1) | (farRed < -many) |
                           (farGreen < -many) | (farBlue < -many);
    auto nearOne = [](Float8 ratio) { return (ratio > 0.95f) & (ratio <= 1.05f); };
    // Means below 1 are left out, as the ratios of nearly black colours say little and a divisor
    // could be 0.
    const Int8 grey =
        bright & (mean.r >= 1) & (mean.g >= 1) & (mean.b >= 1) & nearOne(mean.r / mean.b) & nearOne(mean.g / mean.b);
    // Dark pixels and greys are smoothed even where there is structure.
    const Int8 smooth = inside & (~bright | ~structure | grey);
    const Int8 mark = smooth & (grey ? Int8{} + 2 : luma > limits.mark ? Int8{} : Int8{} + 1);

    // The luma that fades colours out has 16 bits.
    const Float8 whole = ToFloat8(ToInt8(Min8(luma, AllFloat8(32767))));
    const Float8 end = AllFloat8(limits.fadeStart + limits.fadeWidth);
    // For a largest gain of 1, luma 212 gets (225 - 212) / 25 = 0.52. Marks end at 212.5, so above
    // that other colours than grey go from about half smoothed to not at all.
    const Float8 fade = whole <= limits.fadeStart ? AllFloat8(1)
                        : whole < end             ? (end - whole) / limits.fadeWidth
                                                  : Float8{};
    const Float8 weight = mark == 2 ? AllFloat8(1) : fade;
    const Color8 filtered = ConvertInDoubles(YUV2RGB<Double4>, {own->At(kYuv, x).r, meanYuv.g, meanYuv.b});
    auto rest = [](Double4 color, Double4 w) { return color * (1 - w); };
    auto blend = [&](Float8 f, Float8 c) { return f * weight + InDoubles(rest, c, weight); };
    // Unmarked pixels take the centre itself, so that the way to YUV and back can't alter them.
    return {Select8(mark == 0, center, ForChannels(blend, filtered, center)), mark};
}

template <int knownRadius>
void FilterWindows(const FPixmapTemplate<FPixelClassFlt32RGB>& guide, const FPixmapTemplate<FPixelClass8Mono>& marks,
                   const FPixmapTemplate<FPixelClassFlt32RGB>& source, const FColorFloat32& gains,
                   const SensorNoise& noise, int radius) {
    const int cols = source.GetCols(), rows = source.GetRows();
    const Limits limits(gains, noise);
    const Color8 allGains = AllColor8(gains);
    ForRowBands(static_cast<uint32_t>(rows), NumSysCores(), [&](int first, int last) {
        RowRing ring(kPlanes, cols, radius);
        std::vector<const PlanarRow*> window(static_cast<size_t>(2 * radius + 1));
        auto balance = [&](PlanarRow& row, int y) {
            for (int x = 0; x < cols; x += 8) {
                // The last block may load fewer than eight pixels, but Set() writes eight; the
                // margin of the row takes what lies beyond the last column.
                const Color8 rgb = LoadColor8(source.PixelAt(x, y), std::min(8, cols - x)) * allGains;
                row.Set(kRgb, x, rgb);
                row.Set(kYuv, x, ConvertInDoubles(RGB2YUV<Double4>, rgb));
            }
        };
        for (int y = first; y <= last; ++y) {
            // Above and below the picture the nearest row stands in, so that each pointer is
            // valid. The ring has a slot for every row of the window, so none is overwritten while
            // in use.
            for (int i = 0; i <= 2 * radius; ++i)
                window[static_cast<size_t>(i)] = &ring.Get(std::clamp(y - radius + i, 0, rows - 1), balance);
            for (int x = 0; x < cols; x += 8) {
                const int count = std::min(8, cols - x);
                const Int8 column = Int8{0, 1, 2, 3, 4, 5, 6, 7} + x;
                // Pixels whose window would leave the picture only get their white balance and
                // mark 0, so what the margins hold never shows.
                const Int8 inside =
                    y >= radius && y < rows - radius ? (column >= radius) & (column < cols - radius) : Int8{};
                const Smoothed pixels = Smooth<knownRadius>(window, x, inside, noise, limits);
                StoreColor8(guide.PixelAt(x, y), pixels.rgb, count);
                for (int i = 0; i < count; ++i) *marks.PixelAt(x + i, y) = static_cast<uint8_t>(pixels.mark[i]);
            }
        }
    });
}

}  // namespace

void UV_ImageFilter(const FPixmapTemplate<FPixelClassFlt32RGB>& guide, const FPixmapTemplate<FPixelClass8Mono>& marks,
                    const FPixmapTemplate<FPixelClassFlt32RGB>& source, const FColorFloat32& gains,
                    const SensorNoise& noise, int radius) {
    // Radius 1 gets loops of a fixed length; with any other the rows tell Smooth() the radius.
    const auto filter = radius == 1 ? FilterWindows<1> : FilterWindows<0>;
    filter(guide, marks, source, gains, noise, radius);
}
