/*
 * Compares DoBinning with a slow but plain calculation of the same means, for several pixel types
 * and factors. Each target sample is the mean of a block of factor x factor source samples, placed
 * so that the active area's upper left corner doesn't move. Samples outside the counted area are
 * left out of the mean. GetBinning, tested last, picks that counted area from the sensor profile,
 * the frame size and the active area.
 */
#include "Library/lib_PixelProc2/Src/Preprocess/Binning.h"

#include <gtest/gtest.h>

#include "tests/kit/Pictures.h"

// Lets gtest print rectangles in failure messages. It has to stay outside the unnamed namespace,
// as gtest finds it by looking in the namespace of FRect.
static void PrintTo(const FRect& r, std::ostream* out) {
    *out << r.GetLeft() << ", " << r.GetTop() << ", " << r.GetRight() << ", " << r.GetBottom();
}

namespace {

// What a sample becomes: seen from the active area's corner, blocks lie where their means go.
template <class Pixel>
double PlainMean(const Picture<Pixel>& picture, const Binning& binning, int x, int y, int channel) {
    // With factor 2 and an active area starting at 7, target column 10 reads from 7 + 3 x 2 = 13,
    // so columns 13 and 14. Column 3 would start at -1 and becomes 0.
    const int k = binning.factor, left = binning.activeArea.GetLeft(), top = binning.activeArea.GetTop();
    const int firstX = left + (x - left) * k, firstY = top + (y - top) * k;
    // Columns and rows that don't fill a whole block at the far end are unused: of 61 columns,
    // factor 2 reaches 60, so a block starting at 59 gives 0.
    if (firstX < 0 || firstY < 0 || firstX + k > picture.GetCols() / k * k || firstY + k > picture.GetRows() / k * k) {
        return 0;
    }
    double sum = 0, count = 0;
    for (int i = 0; i < k * k; ++i) {
        const int fromX = firstX + i % k, fromY = firstY + i / k;
        // The divisor is the number of samples counted, not the block size. In the first case
        // below, target row 3 reads rows 2 and 3, but counting starts at row 3, so two samples are
        // averaged instead of four.
        const FRect& counted = binning.countedArea;
        if (fromX < counted.GetLeft() || fromX >= counted.GetRight() || fromY < counted.GetTop() ||
            fromY >= counted.GetBottom()) {
            continue;
        }
        sum += reinterpret_cast<const typename Pixel::Sample*>(picture.PixelAt(fromX, fromY))[channel];
        ++count;
    }
    return count == 0 ? 0 : sum / count;
}

template <class Pixel>
void ExpectMeans(const Binning& binning, double low, double high, double error) {
    using Sample = typename Pixel::Sample;
    // Both pictures get the same noise. Binning runs in place, with source and target the same
    // picture, so an untouched copy is needed for the expected means.
    const auto before = Paint<Pixel>(61, 47, Noise(low, high)), after = Paint<Pixel>(61, 47, Noise(low, high));
    std::vector<unsigned char> block(after.GetBytes() / 4 + 64);
    MEM_INFO memory(block.data(), block.size());
    DoBinning(after, binning, after, memory);
    for (int y = 0; y < after.GetRows(); ++y) {
        for (int x = 0; x < after.GetCols(); ++x) {
            for (int c = 0; c < static_cast<int>(sizeof(Pixel) / sizeof(Sample)); ++c) {
                ASSERT_NEAR(reinterpret_cast<const Sample*>(after.PixelAt(x, y))[c],
                            PlainMean(before, binning, x, y, c), error)
                    << x << ", " << y;
            }
        }
    }
}

TEST(Binning, BlocksBecomeTheirMeanAndTheActiveAreaKeepsItsCorner) {
    for (const Binning& binning :
         {Binning{2, {7, 4, 60, 40}, {5, 3, 58, 44}}, Binning{3, {8, 5, 50, 47}, {0, 0, 61, 47}},
          Binning{4, {0, 13, 61, 30}, {6, 0, 70, 60}}}) {
        SCOPED_TRACE(binning.factor);
        ExpectMeans<FPixelClassFlt32RGB>(binning, -100, 14000, 0.01);
        ExpectMeans<FPixelClassFlt32Mono>(binning, -100, 14000, 0.01);
        // Integer samples are rounded to the nearest value, which may be off by a half. The extra
        // 0.001 absorbs errors of calculation.
        ExpectMeans<FPixelClass8Mono>(binning, 0, 255, 0.501);
        ExpectMeans<FPixelClass16SMono>(binning, 0, 20000, 0.501);
    }
}

// The sensor's own counted area holds as long as the active area exceeds it by no more than one
// block. With factor 2, a right edge of 2828 is 2 beyond 2826 and passes, while 2829 makes the
// whole frame count.
TEST(Binning, CountsWhatSeesLight) {
    const struct {
        const SensorProfile& profile;
        FSize frame;
        FRect active, counted;
    } cases[] = {
        {kPellionProfile, {2944, 1888}, {108, 40, 2820, 1848}, {102, 38, 2826, 1850}},
        {kPellionProfile, {2944, 1888}, {100, 36, 2828, 1852}, {102, 38, 2826, 1850}},  // a mean more on each side
        {kPellionProfile, {2944, 1888}, {100, 36, 2829, 1852}, {0, 0, 2944, 1888}},
        {kPellionProfile, {320, 240}, {8, 8, 312, 232}, {0, 0, 320, 240}},  // a frame that the sensor doesn't have
        {kCorvelProfile, {3328, 2240}, {116, 88, 3212, 2152}, {112, 80, 3216, 2160}},
        {kCorvelProfile, {2752, 1840}, {20, 16, 2732, 1824}, {0, 0, 2752, 1840}},
    };
    for (const auto& c : cases) EXPECT_EQ(GetBinning(2, c.active, c.frame, c.profile).countedArea, c.counted);
    // Multiplying a binning scales its counted area as well: 5, 6, 7, 8 becomes 10, 12, 14, 16.
    EXPECT_EQ((Binning{3, {1, 2, 3, 4}, {5, 6, 7, 8}} * 2).countedArea, FRect(10, 12, 14, 16));
}

}  // namespace
