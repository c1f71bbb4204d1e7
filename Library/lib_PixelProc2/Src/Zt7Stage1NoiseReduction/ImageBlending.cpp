/*
 * Mixes a full-resolution picture with a half-resolution one, which is enlarged row by row, eight
 * pixels at a time and in parallel bands of rows. BlendByTexture weighs by detail: Texture
 * measures it on the fine picture, shadows hold it down, brightness of the original raises the
 * fine part, and a closing step may bring the original's colours back. BlendImages weighs by
 * brightness and, if wanted, by how well both pictures agree. The rings and resamplers work row
 * after row, so each band makes its own.
 */
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/ImageBlending.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "Library/lib_PixelProc2/Src/Work/ColorLanes.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/HighlightFade.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/Resampling.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/RowRing.h"

using Picture = FPixmapTemplate<FPixelClassFlt32RGB>;

namespace {

Float8 Limit8(Float8 v, float low, float high) { return Min8(Max8(v, AllFloat8(low)), AllFloat8(high)); }
Float8 Mean(const Color8& c) { return (c.r + c.g + c.b) / 3; }

// x part + y (1 - part), the second product in double precision.
Color8 Blend(const Color8& x, const Color8& y, Float8 part) {
    auto rest = [](Double4 v, Double4 p) { return v * (1 - p); };
    return ForChannels([&](Float8 a, Float8 b) { return a * part + InDoubles(rest, b, part); }, x, y);
}

// Reads a column to either side of the eight lanes, so rows need a margin there; what it yields in
// the outermost columns rests on that margin, and the callers overwrite it.
Float8 Weigh(const PlanarRow* const (&rows)[3], int x, const float (&kernel)[3][3]) {
    Float8 sum{};
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j) sum += kernel[i][j] * LoadFloat8(rows[i]->Plane(0) + x - 1 + j);
    return sum;
}

// How much texture there is around the pixels of a picture: 0 where they are as bright as the mean of their neighbours,
// 1 from a tenth of difference on. The outermost rows and columns have none.
class Texture {
public:
    explicit Texture(const Picture& picture)
        : m_Picture(picture), m_Means(1, picture.GetCols()), m_Texture(1, picture.GetCols()) {}

    // Making a texture row asks for three rows of means, which live in a ring of their own and so
    // can't displace texture rows still in use.
    const PlanarRow& Row(int y) {
        return m_Texture.Get(y, [this](PlanarRow& row, int at) { Make(row, at); });
    }

private:
    const PlanarRow& Means(int y) {
        return m_Means.Get(y, [this](PlanarRow& row, int at) {
            const int cols = m_Picture.GetCols();
            for (int x = 0; x < cols; x += 8)
                StoreFloat8(row.Plane(0) + x, Mean(LoadColor8(m_Picture.PixelAt(x, at), std::min(8, cols - x))));
        });
    }

    void Make(PlanarRow& row, int y) {
        const int cols = m_Picture.GetCols();
        float* to = row.Plane(0);
        if (y == 0 || y == m_Picture.GetRows() - 1) {
            std::fill_n(to, cols, 0.f);
            return;
        }
        constexpr float kNeighbours[3][3] = {{0.125f, 0.125f, 0.125f}, {0.125f, 0, 0.125f}, {0.125f, 0.125f, 0.125f}};
        const PlanarRow* rows[3] = {&Means(y - 1), &Means(y), &Means(y + 1)};
        for (int x = 0; x < cols; x += 8) {
            const Float8 around = Weigh(rows, x, kNeighbours), own = LoadFloat8(rows[1]->Plane(0) + x);
            // Taking the larger of the two quotients treats brighter and darker pixels alike: 105
            // among 100 gives 1.05, hence texture 0.5.
            const Float8 apart = Max8(around / own, own / around) - 1;
            const Float8 texture = InDoubles([](Double4 v) { return Limit(v / 0.1, 0, 1); }, apart);
            StoreFloat8(to + x, Only8((around != 0) & (own != 0), texture));
        }
        to[0] = to[cols - 1] = 0;
    }

    const Picture& m_Picture;
    RowRing m_Means;
    RowRing m_Texture;
};

// `finish(old, mixed)` makes the result of the original's colours and the blended ones.
template <class Finish>
void BlendFlatPlaces(const Picture& target, const Picture& fine, const Picture& coarse, const Picture& original,
                     const Finish& finish) {
    // The weights add up to 4 and the sum is cut at 1 later: a pixel's own full texture is enough
    // for full detail, that of one direct neighbour for half.
    constexpr float kAround[3][3] = {{0.25f, 0.5f, 0.25f}, {0.5f, 1, 0.5f}, {0.25f, 0.5f, 0.25f}};
    const int cols = fine.GetCols(), rows = fine.GetRows();
    ForRowBands(static_cast<uint32_t>(rows), NumSysCores(), [&](int first, int last) {
        Texture texture(fine);
        RowResampler coarseRows(coarse, kDoubleSize, cols);
        for (int y = first; y <= last; ++y) {
            const FPixelClassFlt32RGB *from = fine.GetRowPtr(y), *before = original.GetRowPtr(y);
            FPixelClassFlt32RGB* to = target.GetRowPtr(y);
            // The first and last rows have no neighbours on one side; they come from `fine` as
            // they are and skip `finish`.
            if (y == 0 || y == rows - 1) {
                std::copy_n(from, cols, to);
                continue;
            }
            const PlanarRow* window[3] = {&texture.Row(y - 1), &texture.Row(y), &texture.Row(y + 1)};
            const FPixelClassFlt32RGB* smooth = coarseRows.Row(y);
            for (int x = 0; x < cols; x += 8) {
                const int count = std::min(8, cols - x);
                const Color8 own = LoadColor8(from + x, count), old = LoadColor8(before + x, count);
                // Near black the fade is almost 1 and shadows almost 0, so even strong texture
                // doesn't keep the fine picture there; at 1434 shadows has reached about 0.999 and
                // hardly limits texture.
                const Float8 shadows = Limit8(1 - HighlightFade(Mean(own), 0, 0), 0, 1);
                const Float8 detail = Min8(Limit8(Weigh(window, x, kAround), 0, 1), shadows);
                const Float8 bright = Limit8((Mean(old) - 9000) / 2000, 0, 1);
                // Both reasons for the fine picture add up: detail 0.3 and an original mean of
                // 10000, which makes bright 0.5, give 0.8 fine and 0.2 coarse.
                const Color8 mixed = Blend(own, LoadColor8(smooth + x, count), Limit8(detail + bright, 0, 1));
                StoreColor8(to + x, finish(old, mixed), count);
            }
            to[0] = from[0];
            to[cols - 1] = from[cols - 1];
        }
    });
}

}  // namespace

void BlendByTexture(const Picture& target, const Picture& fine, const Picture& coarse, const Picture& original,
                    const FColorFloat32* weights) {
    if (!weights)
        return BlendFlatPlaces(target, fine, coarse, original,
                               [](const Color8&, const Color8& mixed) { return mixed; });
    BlendFlatPlaces(target, fine, coarse, original,
                    [all = AllColor8(*weights)](const Color8& old, const Color8& mixed) {
                        // Looking at old and mixed also catches a pixel whose highlight the
                        // blending has lowered: at 12500 half the original returns, from 14000 on
                        // all of it.
                        const Float8 highest = Max8(Brightest(all * old), Brightest(all * mixed));
                        return Blend(old, mixed, Limit8((highest - 11000) / 3000, 0, 1));
                    });
}

// How far two colours agree: 1 if they are equal, almost 0 if they differ much. In the darkest places all do.
static Float8 Agreement(const Color8& fine, const Color8& coarse) {
    static const std::vector<float> kTable = [] {  // by the difference, from 0 to 3
        std::vector<float> table(1024);
        for (size_t i = 0; i < table.size(); ++i) table[i] = static_cast<float>(std::tanh(-3.0 * i / 1023)) + 1;
        return table;
    }();
    auto power = [](Double4 v) {  // of 1.5
        const Double4 size = v < 0 ? -v : v;
        return size * Double4(_mm256_sqrt_pd(size));
    };
    const Color8 apart = ForChannels([&](Float8 v) { return InDoubles(power, v); }, coarse - fine);
    const Color8 ratio = apart / coarse;
    const Float8 light = Limit8(Brightest(coarse) - 200, 0, 2800);
    // The table turns this into 1 - tanh(difference). With coarse 1600 and fine 1500 in all
    // channels, 100 to the power of 1.5 is 1000, and over 1600 that makes 0.625; light / 2800 is
    // 0.5, so the three channels give 0.94 and an agreement of about 0.27.
    const Float8 difference = light / 2800 * (ratio.r + ratio.g + ratio.b);
    const Float8 entry = InDoubles([](Double4 v) { return RoundHalfUp(v); }, Limit8(difference, 0, 3) / 3 * 1023);
    const Int8 positive = (coarse.r > 0) & (coarse.g > 0) & (coarse.b > 0);
    // Division by a coarse channel of 0 or below gives nothing usable, so the mask keeps those
    // lanes from the table and they count as agreeing.
    return positive ? Gather8(kTable.data(), ToInt8(entry), positive) : AllFloat8(1);
}

template <bool differencesCount>
static void BlendByBrightness(const Picture& target, const Picture& fine, const Picture& coarse, float leastWeight,
                              float factor) {
    const int cols = fine.GetCols();
    ForRowBands(static_cast<uint32_t>(fine.GetRows()), NumSysCores(), [&](int first, int last) {
        RowResampler coarseRows(coarse, kDoubleSize, cols);
        for (int y = first; y <= last; ++y) {
            const FPixelClassFlt32RGB *from = fine.GetRowPtr(y), *smooth = coarseRows.Row(y);
            for (int x = 0; x < cols; x += 8) {
                const int count = std::min(8, cols - x);
                const Color8 own = LoadColor8(from + x, count), other = LoadColor8(smooth + x, count);
                // The offset of 1 cancels the smallest level the fade knows, so up to 448.21875
                // the weight is exactly 1.
                Float8 weight = HighlightFade(Brightest(own), 448.21875, 1);
                if constexpr (differencesCount) weight *= Agreement(own, other);
                // The floor comes before the factor: weight 0.1, floor 0.3 and factor 0.5 take
                // 0.15 of coarse.
                if (leastWeight > 0) weight = Max8(weight, AllFloat8(leastWeight));
                StoreColor8(target.GetRowPtr(y) + x, Blend(other, own, weight * factor), count);
            }
        }
    });
}

void BlendImages(const Picture& target, const Picture& fine, const Picture& coarse, float leastWeight, float factor,
                 bool differencesCount) {
    const auto blend = differencesCount ? BlendByBrightness<true> : BlendByBrightness<false>;
    blend(target, fine, coarse, leastWeight, factor);
}
