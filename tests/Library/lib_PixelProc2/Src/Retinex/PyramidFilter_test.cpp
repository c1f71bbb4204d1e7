/*
 * Compares the pyramid filter with a slow integer version written out step by step. The plain
 * version halves a grid until it is tiny, matches the level means to that of the input, and then
 * blends the levels back from coarse to fine. Results must be equal to the last bit, so each shift
 * and rounding below is part of what is checked. A second test compares the threaded filter with
 * four separate runs on the quarters.
 */
#include "Library/lib_PixelProc2/Src/Retinex/PyramidFilter.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "Library/lib_PixelProc2/Src/Pixmaps/Parts.h"
#include "Library/lib_PixelProc2/Src/Work/Rounding.h"
#include "Library/lib_Util/Src/FRect.h"
#include "tests/kit/Pictures.h"

namespace {

using Plane = Picture<FPixelClass16SMono>;

// A plane stored row by row as int, which leaves room for sums of weighted 16 bit samples.
struct Grid {
    int cols, rows;
    std::vector<int> v;
    Grid(int c, int r) : cols(c), rows(r), v(static_cast<size_t>(c * r)) {}
    // Coordinates beyond an edge give the nearest edge sample, so the filters below need no
    // special cases: column -1 reads column 0.
    int& operator()(int x, int y) { return v[std::clamp(y, 0, rows - 1) * cols + std::clamp(x, 0, cols - 1)]; }
    double Mean() const {
        double sum = 0;
        for (int value : v) sum += value;
        return sum / static_cast<double>(v.size());
    }
};

// Odd sizes round up, so 231 x 97 becomes 116 x 49.
Grid Halve(Grid& in) {
    Grid out((in.cols + 1) / 2, (in.rows + 1) / 2);
    for (int y = 0; y < out.rows; ++y)
        for (int x = 0; x < out.cols; ++x) {
            // For an odd width the last pair moves back by one: at 231 columns, x = 115 takes
            // columns 229 and 230. An odd last row is instead counted twice, through the clamped
            // access.
            const int left = std::min(2 * x, in.cols - 2);
            out(x, y) = (in(left, 2 * y) + in(left + 1, 2 * y) + in(left, 2 * y + 1) + in(left + 1, 2 * y + 1)) >> 2;
        }
    return out;
}

// Applies `tap(grid, x, y)` to all of a grid.
template <class Tap>
Grid Map(Grid& in, int cols, int rows, const Tap& tap) {
    Grid out(cols, rows);
    for (int y = 0; y < rows; ++y)
        for (int x = 0; x < cols; ++x) out(x, y) = tap(in, x, y);
    return out;
}

// Each sample of the doubled row lies a quarter step from sample k, before it for even i and after
// it for odd i. The weights add up to 32, hence the shift by 5. For i = 5, k is 2 and samples 1 to
// 4 are read, with weight 25 on sample 2 and 9 on sample 3.
int Enlarged(int i, const auto& at) {
    const int k = i / 2;
    return i % 2 ? (-at(k - 1) + 25 * at(k) + 9 * at(k + 1) - at(k + 2)) >> 5
                 : (-at(k - 2) + 9 * at(k - 1) + 25 * at(k) - at(k + 1)) >> 5;
}

Grid Blend(Grid& half, Grid& full, double a, double b) {
    // Smooths the coarse level across and then down, and enlarges it in rows before columns. Each
    // pass rounds down on its own, so another order could give other values.
    Grid s = Map(half, half.cols, half.rows,
                 [](Grid& g, int x, int y) { return (g(x - 1, y) + 2 * g(x, y) + g(x + 1, y)) >> 2; });
    s = Map(s, s.cols, s.rows, [](Grid& g, int x, int y) { return (g(x, y - 1) + 2 * g(x, y) + g(x, y + 1)) >> 2; });
    s = Map(s, s.cols, full.rows, [](Grid& g, int x, int y) { return Enlarged(y, [&](int k) { return g(x, k); }); });
    s = Map(s, full.cols, full.rows, [](Grid& g, int x, int y) { return Enlarged(x, [&](int k) { return g(k, y); }); });
    return Map(s, full.cols, full.rows, [&](Grid& g, int x, int y) {
        // Weights are rounded to 256ths: 0.9 and 0.1 become 230 and 26.
        return (full(x, y) * static_cast<int>(std::lround(256 * b)) +
                g(x, y) * static_cast<int>(std::lround(256 * a))) >>
               8;
    });
}

Grid PlainPyramid(Grid in) {
    const int mean = static_cast<int>(in.Mean());
    std::vector<Grid> levels = {in};
    // Runs parallel to levels; the entry for level 0 is a filler that is never read.
    std::vector<double> means = {0};
    do {
        levels.push_back(Halve(levels.back()));
        // From the second halving on, levels of at most 32 x 32 take over the mean of the level
        // before. For 231 x 97, the level of 29 x 13 uses the mean of 58 x 25.
        const bool small = std::max(levels.back().cols, levels.back().rows) <= 32 && means.size() > 1;
        means.push_back(small ? means.back() : levels.back().Mean());
    } while (levels[levels.size() - 2].cols >= 3 && levels[levels.size() - 2].rows >= 3);
    // Brings the coarsest level to the mean of the input, cut to an integer.
    for (int& value : levels.back().v) value = CutHalfUp(value * (mean / means.back()));
    // The finer level's share shrinks on the way up: 0.9, then 0.585, then about 0.38. Its samples
    // are also scaled to the input's mean, except at level 0, which has that mean already.
    double w = 0.9;
    for (size_t i = levels.size() - 1; i > 0; --i, w *= 0.65)
        levels[i - 1] = Blend(levels[i], levels[i - 1], 1 - w, i > 1 ? w * (mean / means[i - 1]) : w);
    return levels[0];
}

}  // namespace

TEST(PyramidFilter, EqualsThePlainPyramid) {
    // Odd, tall and very thin pictures, and one that is halved just once.
    for (FSize size : {FSize(231, 97), FSize(64, 130), FSize(40, 3), FSize(2, 2)}) {
        Plane in = Paint<FPixelClass16SMono>(size.GetCols(), size.GetRows(), Noise(3000, 12000));
        Grid plain(size.GetCols(), size.GetRows());
        std::copy(in.begin(), in.end(), plain.v.begin());
        plain = PlainPyramid(plain);
        MEM_INFO none;
        // Input and output are the same plane, which is why the plain copy is taken first.
        PyramidFilter(in, in, none);
        for (size_t i = 0; i < in.Count(); ++i) ASSERT_EQ(in.begin()[i], plain.v[i]) << size.GetCols() << ": " << i;
    }
}

TEST(PyramidFilter, FiltersQuartersForThemselves) {
    const Plane in = Paint<FPixelClass16SMono>(231, 97, Noise(3000, 12000)), out(231, 97), expected(231, 97);
    std::vector<unsigned char> block(50000);
    MEM_INFO memory(block.data(), block.size()), none;
    const PlaneRange range = ThreadedPyramidFilter(in, out, memory);
    int minimum = 32767, maximum = 0, means = 0;
    for (const FRect& part :
         {FRect(0, 0, 115, 48), FRect(115, 0, 231, 48), FRect(0, 48, 115, 97), FRect(115, 48, 231, 97)}) {
        // Both parts are views of whole planes, so the four results together fill the expected
        // picture.
        const PlaneRange own =
            PyramidFilter(PartOf<FPixelClass16SMono>(in, part), PartOf<FPixelClass16SMono>(expected, part), none);
        minimum = std::min(minimum, own.m_iMinimum), maximum = std::max(maximum, own.m_iMaximum);
        means += own.m_iMean;
    }
    EXPECT_TRUE(std::equal(out.begin(), out.end(), expected.begin()));
    EXPECT_EQ(range.m_iMinimum, minimum);
    EXPECT_EQ(range.m_iMaximum, maximum);
    // The mean is the integer average of the four means, although the quarters differ slightly in
    // size.
    EXPECT_EQ(range.m_iMean, means / 4);
    EXPECT_NEAR(range.m_iMean, 7500, 100);

    Plane row = Paint<FPixelClass16SMono>(9, 1, Ramp(-4, 2));
    // A single row is left as it is: the mean, minimum and maximum taken afterwards are still
    // those of the ramp from -4 to 12.
    EXPECT_EQ(PyramidFilter(row, row, none).m_iMaximum, 0);
    EXPECT_EQ(ImageMean(row, minimum, maximum), 4);
    EXPECT_EQ(minimum, -4);
    EXPECT_EQ(maximum, 12);
}
