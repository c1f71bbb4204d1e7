#include "Library/lib_PixelProc2/Src/FilmGrainFactory_Zt7/FilmGrain.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <ctime>
#include <vector>

#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Work/Rounding.h"
#include "Library/lib_PixelProc2/Src/Work/XorShift.h"
#include "Library/lib_Util/Src/FDebug.h"

namespace {

constexpr int kStrengths = 10;
constexpr uint32_t kShares = 10000;

// The distribution of the raw grain for each strength: from which share on, in ten thousandths, a value counts.
struct Distribution {
    uint16_t shares[42];  // 0 behind the last one
    int16_t values[42];

    // The entry that a share falls to. The search may begin at a smaller one's.
    size_t Find(uint32_t share, size_t from = 0) const {
        while (from + 1 < std::size(shares) && shares[from + 1] != 0 && shares[from + 1] <= share) ++from;
        return from;
    }
};
constexpr Distribution kDistributions[kStrengths] = {
    {{1,    4,    8,    15,   27,   46,   76,   119,  183,  273,  397,  562,  778,  1052,
      1388, 1792, 2261, 2794, 3381, 4010, 4665, 5330, 5986, 6615, 7202, 7734, 8204, 8607,
      8944, 9217, 9433, 9599, 9723, 9813, 9876, 9920, 9949, 9968, 9980, 9988, 9992, 9995},
     {-21, -20, -19, -18, -17, -16, -15, -14, -13, -12, -11, -10, -9, -8, -7, -6, -5, -4, -3, -2, -1,
      0,   1,   2,   3,   4,   5,   6,   7,   8,   9,   10,  11,  12, 13, 14, 15, 16, 17, 18, 19, 20}},
    {{0,    19,   60,   164,  327,  547,  894,  1330, 2213, 3168, 4161,
      5011, 6140, 6988, 7882, 8745, 9146, 9452, 9699, 9813, 9944, 9980},
     {-32, -30, -24, -21, -18, -16, -13, -10, -7, -5, -2, 1, 4, 6, 9, 12, 15, 17, 20, 23, 26, 31}},
    {{0, 199, 322, 506, 1002, 1592, 2399, 3416, 4723, 5972, 7007, 7774, 8672, 9349, 9736, 9884, 9941},
     {-38, -34, -28, -23, -18, -13, -8, -3, 2, 7, 12, 17, 22, 27, 32, 37, 42}},
    {{0, 135, 277, 506, 1084, 1709, 2784, 3842, 5471, 6634, 7603, 8652, 9349, 9798, 9902, 9981},
     {-50, -43, -36, -29, -22, -15, -8, 0, 7, 14, 21, 28, 35, 42, 49, 56}},
    {{0, 135, 299, 525, 1163, 1974, 3282, 4723, 6150, 7410, 8485, 9316, 9778, 9902, 9981},
     {-63, -53, -44, -34, -24, -15, -5, 4, 14, 23, 33, 42, 52, 61, 71}},
    {{0, 41, 260, 565, 1339, 2322, 3785, 5611, 7084, 8160, 9256, 9818, 9941},
     {-77, -64, -51, -39, -26, -13, 0, 12, 25, 38, 50, 63, 76}},
    {{0, 260, 564, 1500, 2922, 4723, 6557, 7916, 9232, 9818, 9961}, {-80, -62, -45, -27, -9, 8, 26, 43, 61, 79, 96}},
    {{0, 220, 525, 1648, 3509, 5973, 7734, 9295, 9884}, {-110, -83, -55, -28, -1, 27, 54, 81, 109}},
    {{0, 241, 1123, 3282, 6191, 8549, 9840}, {-130, -86, -44, 0, 42, 85, 129}},
    {{0, 1250, 4723, 8310}, {-122, -40, 39, 121}},
};
constexpr uint32_t kSeeds[10] = {521288629, 358562430, 599568567, 569038551, 21370582,
                                 431498043, 96426657,  335283838, 240979229, 405373459};

// How far the grain is spread, by size and then by softness.
constexpr float kSizeSpread[kStrengths] = {0.25f, 0.35f, 0.4f, 0.415f, 0.445f, 0.445f, 0.465f, 0.475f, 0.5f, 0.55f};
constexpr float kSoftnessSpread[kStrengths] = {0.65f, 0.6f, 0.55f, 0.5f, 0.45f, 0.4f, 0.35f, 0.3f, 0.25f, 0.2f};

int StrengthOf(double setting) { return static_cast<int>(Limit(setting * 10 - 1, 0.0, kStrengths - 1.0)); }

// The raw grain of a picture: a hash of the place in the whole image, and the sample for each of its results. Samples
// wrap round at 16 bits.
class GrainSource {
public:
    GrainSource(int cols, FPoint origin, int strength, uint32_t seed)
        : m_uiLeft(static_cast<uint32_t>(origin.GetX())),
          m_uiTop(static_cast<uint32_t>(origin.GetY())),
          m_uiSeed(seed),
          m_Samples(kShares) {
        for (auto& quotients : m_ColumnQuotients)
            for (uint32_t x = 0; x < static_cast<uint32_t>(cols); ++x)
                quotients.push_back(kSeeds[&quotients - m_ColumnQuotients] / std::max(m_uiLeft + x + 1, 1u));
        const Distribution& distribution = kDistributions[strength];
        size_t entry = 0;
        for (uint32_t share = 0; share < kShares; ++share) {
            entry = distribution.Find(share, entry);
            m_Samples[share] = static_cast<int16_t>(distribution.values[entry] * 1000);
        }
    }

    void MakeRow(int row, int16_t* grain) const {
        const uint32_t y = m_uiTop + static_cast<uint32_t>(row);
        uint32_t quotients[10];
        for (int i = 0; i < 10; ++i) quotients[i] = kSeeds[i] / std::max(y + 1, 1u);
        for (uint32_t column = 0; uint32_t ofColumn : m_ColumnQuotients[(m_uiSeed + y) % 10]) {
            const uint32_t x = m_uiLeft + column++;
            const uint32_t hash = FPixelProc2::XorShiftFixed(quotients[(x + m_uiSeed) % 10] + x + 123456789,
                                                             x * y + ofColumn + 362436069);
            *grain++ = m_Samples[hash % kShares];
        }
    }

private:
    uint32_t m_uiLeft, m_uiTop, m_uiSeed;
    std::vector<uint32_t> m_ColumnQuotients[10];
    std::vector<int16_t> m_Samples;
};

// Blends each sample with its neighbours; the outermost ones stay. They stand kStep apart along a row. `between` has
// room for as many.
template <int kStep, class Sample>
void Blend(Sample* samples, ptrdiff_t line, int cols, int rows, float spread, float* between) {
    const double side = std::exp(-1 / (2.0 * spread * spread)), sum = side + 1 + side;
    const auto a = static_cast<float>(side / sum), b = static_cast<float>(1 / sum);
    for (int y = 0; y < rows; ++y) {
        const Sample* from = samples + y * line;
        float* to = between + static_cast<ptrdiff_t>(y) * cols;
        for (int x = 1; x < cols - 1; ++x)
            to[x] = a * from[(x - 1) * kStep] + b * from[x * kStep] + a * from[(x + 1) * kStep];
    }
    for (int y = 1; y < rows - 1; ++y) {
        const float *here = between + static_cast<ptrdiff_t>(y) * cols, *above = here - cols, *below = here + cols;
        Sample* to = samples + y * line;
        for (int x = 1; x < cols - 1; ++x)
            to[x * kStep] = static_cast<Sample>(a * above[x] + b * here[x] + a * below[x]);
    }
}

// Some neighbouring rows of grain.
class GrainRows {
public:
    GrainRows(int cols, int rows)
        : m_iCols(cols),
          m_iRows(rows),
          m_Samples(static_cast<size_t>(cols) * static_cast<size_t>(rows)),
          m_Between(m_Samples.size()) {}
    int16_t* Row(int y) { return m_Samples.data() + static_cast<ptrdiff_t>(y) * m_iCols; }

    void AppyGaussian(float spread) { Blend<1>(m_Samples.data(), m_iCols, m_iCols, m_iRows, spread, m_Between.data()); }

private:
    int m_iCols, m_iRows;
    std::vector<int16_t> m_Samples;
    std::vector<float> m_Between;
};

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
        GrainRows grain(cols, bottom - top + 1);
        for (int y = top; y <= bottom; ++y) source.MakeRow(y, grain.Row(y - top));
        grain.AppyGaussian(kSizeSpread[strength]);
        grain.AppyGaussian(softSpread);

        auto blendRows = [&](int16_t* to, const int16_t* few, const int16_t* most) {
            for (int x = 0; x < cols; ++x) to[x] = BlendEdge(few[x], most[x]);
        };
        int16_t *edge = grain.Row(0), *end = grain.Row(bottom - top);
        if (top == 0 && rows > 1) blendRows(edge, edge, edge + cols);
        if (bottom == rows - 1 && rows > 1) blendRows(end, end - cols, end);
        for (int y = first; y <= last; ++y) {
            int16_t* from = grain.Row(y - top);
            if (cols > 1) {
                from[0] = BlendEdge(from[0], from[1]);
                from[cols - 1] = BlendEdge(from[cols - 1], from[cols - 2]);
            }
            FPixelClass48RGB* to = image.GetRowPtr(y);
            for (int x = 0; x < cols; ++x) to[x].b = static_cast<uint16_t>(from[x] + 32767);
        }
    };
    ForRowBands(static_cast<uint32_t>(rows), NumSysCores(), [&](int first, int last) {
        constexpr int kStrip = 40;  // rows whose grain stays in the cache
        for (int y = first; y <= last; y += kStrip) fill(y, std::min(y + kStrip - 1, last));
    });
}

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

float FindMeanofGrain(const FPixmapTemplate<FPixelClass48SRGB>& image) {
    float sum = 0;
    for (int y = 0; y < image.GetRows(); ++y)
        for (int x = 0; x < image.GetCols(); ++x) sum += image.PixelAt(x, y)->b;
    const float mean = sum / (static_cast<float>(image.GetCols()) * static_cast<float>(image.GetRows()));
    FDebugPrintf("Mean of Grains: %f\n", mean);
    return mean;
}

int index_s(double size, uint32_t share) {
    const Distribution& distribution = kDistributions[StrengthOf(size)];
    return distribution.values[distribution.Find(share)];
}

void buildGrain(const FPixmapTemplate<FPixelClass48SRGB>& image, FPoint origin, double size, uint32_t seed) {
    const GrainSource source(image.GetCols(), origin, StrengthOf(size), seed);
    ForRowBands(static_cast<uint32_t>(image.GetRows()), NumSysCores(), [&](int first, int last) {
        std::vector<int16_t> grain(static_cast<size_t>(image.GetCols()));
        for (int y = first; y <= last; ++y) {
            source.MakeRow(y, grain.data());
            for (FPixelClass48SRGB* pixel = image.GetRowPtr(y); int16_t sample : grain) pixel++->b = sample;
        }
    });
}

template <int kStep, class Sample>
static void BlendAll(const FPixmap& image, Sample* samples, float spread) {
    const int cols = image.GetCols(), rows = image.GetRows();
    std::vector<float> between(static_cast<size_t>(cols) * static_cast<size_t>(rows));
    Blend<kStep>(samples, image.GetBytesPerLine() / static_cast<ptrdiff_t>(sizeof(Sample)), cols, rows, spread,
                 between.data());
}
void AppyGaussian(const FPixmapTemplate<FPixelClass48SRGB>& image, float spread) {
    BlendAll<3>(image, &image.GetBuffer()->b, spread);
}
void AppyGaussian(const FPixmapTemplate<FPixelClassFlt32Mono>& plane, float spread) {
    BlendAll<1>(plane, &plane.GetBuffer()->v, spread);
}

int settable() {
    std::srand(static_cast<unsigned int>(std::time(nullptr)));
    int value = 0;
    for (int i = 0; i < 256; ++i) value = std::rand();
    return value;
}
