/*
 * Measures how flat a picture is and averages pictures along their rows and columns, guided by
 * such a map. Zt7CreateEdgeMap counts, for eight pixels at once, the neighbours that differ by
 * more than the noise limit. LocalMean runs SmoothLines over all rows and then, on the result,
 * over all columns; each run goes forward and back once, so its cost doesn't depend on how far
 * colours travel.
 */
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/LocalMean.h"

#include <algorithm>
#include <memory>

#include "Library/lib_PixelProc2/Src/Work/ColorLanes.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Work/ForStrips.h"

using namespace FPixelProc2;

void Zt7CreateEdgeMap(const FPixmapTemplate<FPixelClassFlt32Mono>& map,
                      const FPixmapTemplate<FPixelClassFlt32RGB>& picture, const ColorNoiseModelOf<double>& noise,
                      int window, float factor) {
    const int cols = picture.GetCols(), rows = picture.GetRows(), radius = window / 2;
    const auto others = static_cast<float>(window * window - 1);
    auto threshold = [factor](Float8 level, const NoiseModelOf<double>& model) {
        auto variance = [&](Double4 x) {
            // With a factor of 0 or more, the absolute value keeps the limit from going below 0,
            // so the centre pixel never counts as differing from itself.
            Double4 v = model.Variance(x);
            return v < 0 ? -v : v;
        };
        return InDoubles(variance, level) * factor;
    };
    ForStrips(picture, radius, [&](const PaddedPlanes& planes, int first, int last) {
        for (int y = first; y <= last; ++y) {
            FPixelClassFlt32Mono* to = map.GetRowPtr(y);
            std::fill_n(to, cols, FPixelClassFlt32Mono{0});
            if (radius == 0 || y < radius || y > rows - radius) continue;
            // Stops the window at the last row of the picture, which the window of row rows -
            // radius would pass by one.
            const int down = std::min(radius, rows - 1 - y), end = cols - radius - 1;
            for (int x = radius; x < end; x += 8) {
                const float *r = planes.Row(0, y) + x, *g = planes.Row(1, y) + x, *b = planes.Row(2, y) + x;
                const Color8 center = {LoadFloat8(r), LoadFloat8(g), LoadFloat8(b)};
                const Color8 most = {threshold(center.r, noise.r), threshold(center.g, noise.g),
                                     threshold(center.b, noise.b)};
                Int8 far{};  // counted downwards
                for (int dy = -radius; dy <= down; ++dy)
                    for (int dx = -radius; dx <= radius; ++dx) {
                        const int64_t at = dy * planes.GetLine() + dx;
                        const Color8 apart =
                            Color8{LoadFloat8(r + at), LoadFloat8(g + at), LoadFloat8(b + at)} - center;
                        const Color8 squared = apart * apart;
                        // A comparison that holds is -1 in its lane, so far falls by one for each
                        // differing neighbour; 6 of 24 in a 5 x 5 window make the flatness 0.75.
                        far += (squared.r > most.r) | (squared.g > most.g) | (squared.b > most.b);
                    }
                const Float8 flat = 1 - ToFloat8(-far) / others;
                for (int i = 0; i < std::min(8, end - x); ++i) to[x + i] = flat[i];
            }
        }
    });
}

// Smooths `lines` rows side by side, or columns if `down`. `sums` keeps what has come along from the first side: a
// colour and, in the last lane, its weight.
template <int lines>
static void SmoothLines(const FPixmapTemplate<FPixelClassFlt32RGB>& picture,
                        const FPixmapTemplate<FPixelClassFlt32Mono>& map, bool down, int line, float scale,
                        Float4* sums) {
    const int length = down ? picture.GetRows() : picture.GetCols();
    auto pixel = [&](int i, int k) { return down ? picture.PixelAt(line + i, k) : picture.PixelAt(k, line + i); };
    // What is carried into pixel k is scaled by that pixel's own map value in both directions; a 0
    // there shuts out everything else and the pixel keeps its colour.
    auto passOn = [&](Float4 sum, int i, int k) {
        const float weight = *(down ? map.PixelAt(line + i, k) : map.PixelAt(k, line + i));
        return ToFloat4(ToDouble4(sum) * (static_cast<double>(weight) * scale));
    };
    auto load = [](const FPixelClassFlt32RGB* p) { return Float4{p->r, p->g, p->b, 1}; };

    Float4 sum[lines];
    for (int i = 0; i < lines; ++i) sums[i] = sum[i] = load(pixel(i, 0));
    for (int k = 1; k < length; ++k)
        for (int i = 0; i < lines; ++i) sums[k * lines + i] = sum[i] = passOn(sum[i], i, k) + load(pixel(i, k));
    for (int k = length - 1; k >= 0; --k)
        for (int i = 0; i < lines; ++i) {
            FPixelClassFlt32RGB* at = pixel(i, k);
            const Float4 own = load(at), before = sums[k * lines + i];
            sum[i] = k == length - 1 ? own : passOn(sum[i], i, k) + own;
            // Both sums hold the pixel itself, so it is taken off once. With 10, 20, 50 and a
            // factor of 0.5 the middle has 25 from the left and 45 from the right: 25 + 45 - 20 =
            // 50, weight 1.5 + 1.5 - 1 = 2, mean 25.
            const Float4 all = k == length - 1 ? before : k == 0 ? sum[i] : before + sum[i] - own;
            *at = FColorFloat32(all[0] / all[3], all[1] / all[3], all[2] / all[3]);
        }
}

void LocalMean(const FPixmapTemplate<FPixelClassFlt32RGB>& picture, const FPixmapTemplate<FPixelClassFlt32Mono>& map,
               float scale) {
    constexpr int kLines = 8;  // enough to keep busy while each waits for its own last pixel
    for (bool down : {false, true}) {
        const int count = down ? picture.GetCols() : picture.GetRows();
        const int length = down ? picture.GetRows() : picture.GetCols();
        ForRowBands(static_cast<uint32_t>((count + kLines - 1) / kLines), NumSysCores(), [&](int first, int last) {
            // One buffer serves both calls, being large enough for eight lines; it needs no
            // clearing because the way forward writes each entry before the way back reads it.
            const auto sums = std::make_unique_for_overwrite<Float4[]>(static_cast<size_t>(length) * kLines);
            int line = first * kLines;
            for (; line + kLines <= std::min((last + 1) * kLines, count); line += kLines)
                SmoothLines<kLines>(picture, map, down, line, scale, sums.get());
            // Lines that don't fill a group of eight go one by one: of 20 rows, 16 go in two
            // groups and 4 singly.
            for (; line < std::min((last + 1) * kLines, count); ++line)
                SmoothLines<1>(picture, map, down, line, scale, sums.get());
        });
    }
}
