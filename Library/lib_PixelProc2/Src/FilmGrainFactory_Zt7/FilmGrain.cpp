/*
 * Replaces the blue channel of an unsigned picture with film grain, or overwrites such grain with
 * red. InsertGrains works through short strips: for each it makes raw rows with some spare ones
 * around them, blends them twice, first by size and then by softness, treats the picture's edges
 * and writes the rows out. Strips share only the GrainSource, so bands can run side by side.
 */
#include "Library/lib_PixelProc2/Src/FilmGrainFactory_Zt7/FilmGrain.h"

#include <algorithm>
#include <vector>

#include "Library/lib_PixelProc2/Src/FilmGrainFactory_Zt7/GrainSteps.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_Util/Src/FDebug.h"

namespace {

// How far the grain is spread, by size and then by softness.
constexpr float kSizeSpread[kStrengths] = {0.25f, 0.35f, 0.4f, 0.415f, 0.445f, 0.445f, 0.465f, 0.475f, 0.5f, 0.55f};
// Indexed by StrengthOf(softness) and falling where the table above rises: index 0 spreads by
// 0.65, index 9 by 0.2.
constexpr float kSoftnessSpread[kStrengths] = {0.65f, 0.6f, 0.55f, 0.5f, 0.45f, 0.4f, 0.35f, 0.3f, 0.25f, 0.2f};

// Some neighbouring rows of grain.
class GrainRows {
public:
    GrainRows(int cols, int rows)
        : m_iCols(cols),
          m_iRows(rows),
          m_Samples(static_cast<size_t>(cols) * static_cast<size_t>(rows)),
          m_Between(m_Samples.size()) {}
    int16_t* Row(int y) { return m_Samples.data() + static_cast<ptrdiff_t>(y) * m_iCols; }

    void AppyGaussian(float spread) {
        BlendGrain<1>(m_Samples.data(), m_iCols, m_iCols, m_iRows, spread, m_Between.data());
    }

private:
    int m_iCols, m_iRows;
    // Must stay declared before m_Between, whose size is taken from it during construction.
    std::vector<int16_t> m_Samples;
    std::vector<float> m_Between;
};

// The cast cuts towards 0: 10 and 21 give 17.7 and so 17.
int16_t BlendEdge(int16_t few, int16_t most) { return static_cast<int16_t>(0.3f * few + 0.7f * most); }

}  // namespace

void InsertGrains(const FPixmapTemplate<FPixelClass48RGB>& image, FPoint origin, double size, double softness,
                  uint32_t seed) {
    const int cols = image.GetCols(), rows = image.GetRows(), strength = StrengthOf(size);
    const GrainSource source(cols, origin, strength, seed);
    const float softSpread = kSoftnessSpread[StrengthOf(softness)];
    auto fill = [&](int first, int last) {
        // Two rows beside these are blended into them, and one more is needed at the picture's edge.
        const int top = std::max(first - 3, 0), bottom = std::min(last + 3, rows - 1);
        // Rows in the buffer count from `top`. For rows 40 to 79 of 100 it holds rows 37 to 82, 46
        // in all.
        GrainRows grain(cols, bottom - top + 1);
        for (int y = top; y <= bottom; ++y) source.MakeRow(y, grain.Row(y - top));
        grain.AppyGaussian(kSizeSpread[strength]);
        grain.AppyGaussian(softSpread);

        auto blendRows = [&](int16_t* to, const int16_t* few, const int16_t* most) {
            for (int x = 0; x < cols; ++x) to[x] = BlendEdge(few[x], most[x]);
        };
        int16_t *edge = grain.Row(0), *end = grain.Row(bottom - top);
        // Only a strip that reaches the picture's first or last row has an edge to treat. A
        // picture of a single row has no neighbour to blend with, and `edge + cols` would lie past
        // the buffer.
        if (top == 0 && rows > 1) blendRows(edge, edge, edge + cols);
        if (bottom == rows - 1 && rows > 1) blendRows(end, end - cols, end);
        for (int y = first; y <= last; ++y) {
            int16_t* from = grain.Row(y - top);
            if (cols > 1) {
                // Runs after the edge rows were blended, so a corner takes in its neighbours both
                // ways.
                from[0] = BlendEdge(from[0], from[1]);
                from[cols - 1] = BlendEdge(from[cols - 1], from[cols - 2]);
            }
            FPixelClass48RGB* to = image.GetRowPtr(y);
            // Grain 0 is stored as 32767; samples from -32767 to 32767 fill 0 to 65534 without
            // wrapping.
            for (int x = 0; x < cols; ++x) to[x].b = static_cast<uint16_t>(from[x] + 32767);
        }
    };
    ForRowBands(static_cast<uint32_t>(rows), NumSysCores(), [&](int first, int last) {
        constexpr int kStrip = 40;  // rows whose grain stays in the cache
        for (int y = first; y <= last; y += kStrip) fill(y, std::min(y + kStrip - 1, last));
    });
}

// Copies red over blue instead of subtracting anything, so it needs no knowledge of the grain, and
// what blue held is lost.
template <class Pixel>
void RemoveGrains(const FPixmapTemplate<Pixel>& image) {
    ForRowBands(static_cast<uint32_t>(image.GetRows()), NumSysCores(), [&](int first, int last) {
        for (int y = first; y <= last; ++y)
            for (Pixel *pixel = image.GetRowPtr(y), *end = pixel + image.GetCols(); pixel < end; ++pixel)
                pixel->b = pixel->r;
    });
    FDebugPrintf("Grains removed from Stage2B if any\n");
}
template void RemoveGrains(const FPixmapTemplate<FPixelClass48RGB>&);
template void RemoveGrains(const FPixmapTemplate<FPixelClass48SRGB>&);
