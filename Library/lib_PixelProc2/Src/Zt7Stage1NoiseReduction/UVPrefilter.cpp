#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/UVPrefilter.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "Library/lib_PixelProc2/Src/Color/YuvConversion.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"

namespace {

// A row of the white-balanced picture as planes, as it is and in luma and chroma, with room to read beside it.
class Row {
public:
    explicit Row(int cols) : m_iLine(cols + 24), m_afSamples(static_cast<size_t>(6 * m_iLine)) {}

    void Fill(const FPixelClassFlt32RGB* from, int cols, const Color8& gains) {
        for (int x = 0; x < cols; x += 8) {
            Color8 rgb = LoadColor8(from + x, std::min(8, cols - x)) * gains;
            Store(0, x, rgb);
            Store(3, x, ConvertInDoubles(RGB2YUV<Double4>, rgb));
        }
    }
    Color8 Rgb(int x) const { return {Load(0, x), Load(1, x), Load(2, x)}; }
    Color8 Yuv(int x) const { return {Load(3, x), Load(4, x), Load(5, x)}; }
    FColorFloat32 At(int x) const { return {Load(0, x)[0], Load(1, x)[0], Load(2, x)[0]}; }

private:
    static constexpr int kLeft = 8;
    Float8 Load(int plane, int x) const {
        return LoadFloat8(&m_afSamples[static_cast<size_t>(plane * m_iLine + kLeft + x)]);
    }
    void Store(int plane, int x, const Color8& c) {
        float* to = &m_afSamples[static_cast<size_t>(plane * m_iLine + kLeft + x)];
        StoreFloat8(to, c.r);
        StoreFloat8(to + m_iLine, c.g);
        StoreFloat8(to + 2 * m_iLine, c.b);
    }

    int m_iLine;
    std::vector<float> m_afSamples;
};

// What the filter goes by, in levels of the white-balanced picture.
struct Limits {
    float dark;                  // mean luma up to which everything counts as noise
    float fadeStart, fadeWidth;  // where smoothed colours fade out, by mean luma
    float mark;                  // mean luma up to which they are marked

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

// Eight pixels from column x on, in the middle one of three rows.
Smoothed Smooth(const Row* const (&rows)[3], int x, const SensorNoise& noise, const Limits& limits) {
    constexpr float kTap = 1 / 9.f;
    const Color8 center = rows[1]->Rgb(x), variance = noise.Estimate_Noise_Variance(center);
    Color8 mean{}, meanYuv{};
    Int8 farRed{}, farGreen{}, farBlue{};  // how many pixels differ by more than noise, counted downwards
    for (const Row* row : rows)
        for (int dx = -1; dx <= 1; ++dx) {
            const Color8 rgb = row->Rgb(x + dx), apart = rgb - center, squared = apart * apart;
            mean = mean + rgb * AllFloat8(kTap);
            meanYuv = meanYuv + row->Yuv(x + dx) * AllFloat8(kTap);
            farRed += squared.r > variance.r;
            farGreen += squared.g > variance.g;
            farBlue += squared.b > variance.b;
        }

    const Float8 luma = meanYuv.r;
    const Int8 bright = luma > limits.dark;
    const Int8 structure =
        ((farRed < -2) + (farGreen < -2) + (farBlue < -2) < -1) | (farRed < -6) | (farGreen < -6) | (farBlue < -6);
    auto nearOne = [](Float8 ratio) { return (ratio > 0.95f) & (ratio <= 1.05f); };
    const Int8 grey =
        bright & (mean.r >= 1) & (mean.g >= 1) & (mean.b >= 1) & nearOne(mean.r / mean.b) & nearOne(mean.g / mean.b);
    const Int8 smooth = ~bright | ~structure | grey;
    const Int8 mark = smooth & (grey ? Int8{} + 2 : luma > limits.mark ? Int8{} : Int8{} + 1);

    // The luma that fades colours out has 16 bits.
    const Float8 whole = ToFloat8(ToInt8(Min8(luma, AllFloat8(32767))));
    const Float8 end = AllFloat8(limits.fadeStart + limits.fadeWidth);
    const Float8 fade = whole <= limits.fadeStart ? AllFloat8(1)
                        : whole < end             ? (end - whole) / limits.fadeWidth
                                                  : Float8{};
    const Float8 weight = mark == 2 ? AllFloat8(1) : fade;
    const Color8 filtered = ConvertInDoubles(YUV2RGB<Double4>, {rows[1]->Yuv(x).r, meanYuv.g, meanYuv.b});
    auto rest = [](Double4 color, Double4 w) { return color * (1 - w); };
    auto blend = [&](Float8 f, Float8 c) { return f * weight + InDoubles(rest, c, weight); };
    return {Select8(mark == 0, center, ForChannels(blend, filtered, center)), mark};
}

}  // namespace

void UV_ImageFilter(const FPixmapTemplate<FPixelClassFlt32RGB>& guide, const FPixmapTemplate<FPixelClass8Mono>& marks,
                    const FPixmapTemplate<FPixelClassFlt32RGB>& source, const FColorFloat32& gains,
                    const SensorNoise& noise) {
    const int cols = source.GetCols(), rows = source.GetRows();
    const Limits limits(gains, noise);
    const Color8 allGains = AllColor8(gains);
    ForRowBands(static_cast<uint32_t>(rows), NumSysCores(), [&](int first, int last) {
        std::vector<Row> ring(3, Row(cols));
        auto fill = [&](int y) {
            if (y >= 0 && y < rows) ring[static_cast<size_t>(y % 3)].Fill(source.GetRowPtr(y), cols, allGains);
        };
        fill(first - 1);
        fill(first);
        for (int y = first; y <= last; ++y) {
            fill(y + 1);
            const Row* window[3] = {&ring[static_cast<size_t>((y + 2) % 3)], &ring[static_cast<size_t>(y % 3)],
                                    &ring[static_cast<size_t>((y + 1) % 3)]};
            const bool edge = y == 0 || y == rows - 1;
            for (int x = 0; x < cols; x += 8) {
                const int count = std::min(8, cols - x);
                Smoothed pixels = edge ? Smoothed{window[1]->Rgb(x), {}} : Smooth(window, x, noise, limits);
                StoreColor8(guide.GetRowPtr(y) + x, pixels.rgb, count);
                for (int i = 0; i < count; ++i) *marks.PixelAt(x + i, y) = static_cast<uint8_t>(pixels.mark[i]);
            }
            for (int x : {0, cols - 1}) {
                *guide.PixelAt(x, y) = window[1]->At(x);
                *marks.PixelAt(x, y) = 0;
            }
        }
    });
}
