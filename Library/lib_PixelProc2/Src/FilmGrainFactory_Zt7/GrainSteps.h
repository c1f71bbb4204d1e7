#pragma once

#include <cmath>
#include <cstddef>
#include <cstdint>
#include <iterator>
#include <vector>

#include "Library/lib_PixelProc2/Src/Work/Rounding.h"
#include "Library/lib_Util/Src/FRect.h"

inline constexpr int kStrengths = 10;  // by size or softness, 0 to 1
inline int StrengthOf(double setting) { return static_cast<int>(Limit(setting * 10 - 1, 0.0, kStrengths - 1.0)); }

// How the raw grain, in units of 1000, is distributed: from which share of the pixels on, in ten thousandths, a value
// counts.
struct GrainDistribution {
    uint16_t shares[42];  // 0 behind the last one
    int16_t values[42];

    // The entry that a share falls to. The search may begin at a smaller one's.
    size_t Find(uint32_t share, size_t from = 0) const {
        while (from + 1 < std::size(shares) && shares[from + 1] != 0 && shares[from + 1] <= share) ++from;
        return from;
    }
};
extern const GrainDistribution kGrainDistributions[kStrengths];

// The raw grain of a picture: a hash of the place in the whole image, and the sample for each of its results. Samples
// wrap round at 16 bits.
class GrainSource {
public:
    GrainSource(int cols, FPoint origin, int strength, uint32_t seed);
    void MakeRow(int row, int16_t* grain) const;

private:
    uint32_t m_uiLeft, m_uiTop, m_uiSeed;
    std::vector<uint32_t> m_ColumnQuotients[10];
    std::vector<int16_t> m_Samples;
};

// Blends each sample with its neighbours; the outermost ones stay. They stand kStep apart along a row. `between` has
// room for as many.
template <int kStep, class Sample>
void BlendGrain(Sample* samples, ptrdiff_t line, int cols, int rows, float spread, float* between) {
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
