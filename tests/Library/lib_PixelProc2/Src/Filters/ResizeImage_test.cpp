/*
 * Checks the resizing of pictures against a slow reference that must match exactly. PlainTaps
 * lists the weighted source pixels behind each output row or column, and ExpectPlainResult applies
 * the rows' taps first and the columns' second, with the rounding of intermediate products that
 * the resizer has. CompareWhole and CompareRows run this over several pixel types and settings,
 * for a whole output and for a band of its rows. The other tests cover constant pictures, equal
 * sizes and the scratch memory, which the caller provides.
 */
#include "Library/lib_PixelProc2/Src/Filters/ResizeImage.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstring>
#include <vector>

#include "Library/lib_Util/Src/FException.h"
#include "tests/kit/Pictures.h"

namespace {

// One weighted source pixel. Near an edge several taps may name the same pixel, and their weights
// then add up.
struct Tap {
    int pixel;
    float weight;
};

// All taps of each output pixel, one after the other.
std::vector<std::vector<Tap>> PlainTaps(int source, int output, bool antiAlias, RESIZE_METHODS method, int width) {
    float scale = static_cast<float>(output) / static_cast<float>(source);
    // Smoothing applies to reductions alone. It stretches the kernel by 1 / scale: 66 columns to
    // 33 with width 2 give scale 0.5 and width 4.
    antiAlias = antiAlias && scale < 1;
    if (antiAlias) width = static_cast<int>(static_cast<float>(width) / scale);
    std::vector<std::vector<Tap>> all;
    for (int i = 0; i < output; ++i) {
        // Pixel centres lie at halves, so output 0 of a reduction by two is centred at 0.5 * 2 -
        // 0.5 = 0.5, midway between source pixels 0 and 1.
        double centre = (i + 0.5) * source / output - 0.5;
        std::vector<Tap> taps;
        float sum = 0;
        for (int tap = 0; tap < width + 2; ++tap) {
            // The division is one of whole numbers. With centre 0.5 and width 4 the six taps are
            // pixels -2 to 3; linear weights before normalizing are 0, 0.125, 0.375, 0.375, 0.125
            // and 0.
            int pixel = static_cast<int>(std::floor(centre - width / 2)) + tap;
            auto x = static_cast<float>(centre - pixel);
            if (antiAlias) x *= scale;
            float a = std::abs(x), weight = 0;
            if (method == RESIZE_LINEAR && a < 1) weight = 1 - a;
            // The cubic is 1 at distance 0 and 0 at distances 1 and 2, so at equal sizes it
            // returns the source pixel itself.
            if (method == RESIZE_CUBIC && a < 2)
                weight = a < 1 ? (1.5f * a - 2.5f) * a * a + 1 : ((-0.5f * a + 2.5f) * a - 4) * a + 2;
            if (method == RESIZE_GAUSSIAN && a < 2) weight = std::exp(x * x / -0.605f);
            if (antiAlias) weight *= scale;
            sum += weight;
            // Pixels beyond the edge are replaced by the edge pixel but keep the weight of their
            // own distance.
            taps.push_back({std::clamp(pixel, 0, source - 1), weight});
        }
        // Gaussian weights do not add up to 1 by themselves, and stretched kernels do so just
        // roughly; without the division a flat picture would change its brightness.
        for (Tap& tap : taps) tap.weight /= sum;
        all.push_back(taps);
    }
    return all;
}

// Resamples sample by sample: first down the columns, then along the rows.
template <class Target, class Source>
void ExpectPlainResult(const FPixmapTemplate<Target>& result, const FPixmapTemplate<Source>& source, int outputRows,
                       int firstRow, bool antiAlias, RESIZE_METHODS method, int width, double low, double high,
                       double add) {
    using From = typename Source::Sample;
    using To = typename Target::Sample;
    constexpr int kChannels = sizeof(Source) / sizeof(From);
    // The taps are laid out for the full output height, and firstRow picks the band from them.
    // Laying them out for the band alone would give another scale.
    auto rows = PlainTaps(source.GetRows(), outputRows, antiAlias, method, width);
    auto cols = PlainTaps(source.GetCols(), result.GetCols(), antiAlias, method, width);
    for (int y = 0; y < result.GetRows(); ++y) {
        // One sum for each channel of each source column: the column pass below reads them in
        // place of pixels.
        std::vector<double> sums(source.GetCols() * kChannels);
        for (Tap row : rows[firstRow + y])
            for (size_t i = 0; i < sums.size(); ++i) {
                From sample = reinterpret_cast<const From*>(source.GetRowPtr(row.pixel))[i];
                // Whole-number colour samples are multiplied in float, all others in double. The
                // rounding differs, and with it the exact comparison would fail.
                if (std::is_integral_v<From> && kChannels == 3)
                    sums[i] += static_cast<float>(sample) * row.weight;
                else
                    sums[i] += static_cast<double>(sample) * static_cast<double>(row.weight);
            }
        for (int x = 0; x < result.GetCols(); ++x)
            for (int c = 0; c < kChannels; ++c) {
                double sum = 0;
                for (Tap col : cols[x]) sum += sums[col.pixel * kChannels + c] * static_cast<double>(col.weight);
                // Clamping comes before the addition: 32767 + 0.5 is cut back to 32767, while
                // adding first could pass the limit of the type.
                ASSERT_EQ(reinterpret_cast<const To*>(result.PixelAt(x, y))[c],
                          static_cast<To>(std::clamp(sum, low, high) + add))
                    << "method " << method << ", width " << width << ", " << result.GetCols() << " columns: " << x
                    << ", " << y;
            }
    }
}

struct Settings {
    int cols, rows;
    bool antiAlias;
    RESIZE_METHODS method;
    // The kernel width handed to the resizer, not the number of taps: the reference uses width + 2
    // of them, so 0 still gives the two that linear needs.
    unsigned int taps;
};
// Enlarged, reduced, both, to the same size and to half of it, with the widths that are in use; pieces of 128 columns
// have a rest.
const Settings kSettings[] = {
    {150, 90, false, RESIZE_LINEAR, 0}, {23, 11, false, RESIZE_CUBIC, 2},     {201, 40, false, RESIZE_CUBIC, 2},
    {66, 40, false, RESIZE_CUBIC, 2},   {9, 130, true, RESIZE_LINEAR, 2},     {31, 20, true, RESIZE_CUBIC, 1},
    {22, 13, true, RESIZE_CUBIC, 2},    {101, 57, false, RESIZE_GAUSSIAN, 4}, {1, 1, true, RESIZE_LINEAR, 0},
    {33, 20, false, RESIZE_LINEAR, 0},  {33, 20, true, RESIZE_LINEAR, 2},     {33, 41, false, RESIZE_LINEAR, 0},
};

template <class Target, class Source>
void CompareWhole(double from, double to, double low, double high, double add) {
    auto source = Paint<Source>(66, 40, Noise(from, to));
    // The same memory serves all settings in turn, so a run must not count on finding it zeroed.
    std::vector<unsigned char> scratch(1 << 18);
    for (const Settings& s : kSettings) {
        Picture<Target> target(s.cols, s.rows);
        ResizeImage(&target, &source, s.antiAlias, s.method, s.taps, scratch.data(), scratch.size());
        ExpectPlainResult(target, source, s.rows, 0, s.antiAlias, s.method, static_cast<int>(s.taps), low, high, add);
    }
}

template <class Pixel>
void CompareRows(double from, double to, double low, double high) {
    auto source = Paint<Pixel>(66, 40, Noise(from, to));
    std::vector<unsigned char> scratch(1 << 18);
    for (const Settings& s :
         {Settings{101, 57, false, RESIZE_GAUSSIAN, 4}, Settings{33, 20, false, RESIZE_LINEAR, 0}}) {
        Picture<Pixel> target(s.cols, 10);
        // Rows 10 to 19, both included, of an output that would have s.rows rows; the target holds
        // just these ten.
        ResizeImage(s.cols, s.rows, 10, 19, &target, &source, s.antiAlias, s.method, s.taps, scratch.data(),
                    scratch.size());
        ExpectPlainResult(target, source, s.rows, 10, s.antiAlias, s.method, static_cast<int>(s.taps), low, high, 0.5);
    }
}

}  // namespace

TEST(ResizeImage, EqualsThePlainLoop) {
    constexpr double kAny = 1e30;
    CompareWhole<FPixelClass48SRGB, FPixelClass48SRGB>(-32768, 32767, -32768, 32767, 0.5);
    // For this pixel type the whole-picture form limits results to 32767 although samples reach
    // 65535. The form for a band of rows, checked below, goes up to 65535.
    CompareWhole<FPixelClass48RGB, FPixelClass48RGB>(0, 65535, 0, 32767, 0.5);
    CompareWhole<FPixelClassFlt32Mono, FPixelClassFlt32Mono>(-1, 1, -kAny, kAny, 0);
    // The small addend lifts a sum such as 0.99999 back over the whole number before the fraction
    // is cut off.
    CompareWhole<FPixelClass8Mono, FPixelClass8Mono>(0, 255, 0, 255, 1e-4);
    CompareWhole<FPixelClassFlt32Mono, FPixelClass16SMono>(-32768, 32767, -kAny, kAny, 0);
    // Float colours are limited to 0 to 32767 whatever the target type, and whole-number targets
    // drop the fraction instead of rounding.
    CompareWhole<FPixelClass48SRGB, FPixelClassFlt32RGB>(-9000, 40000, 0, 32767, 0);
    CompareWhole<FPixelClass48RGB, FPixelClassFlt32RGB>(-9000, 40000, 0, 32767, 0);
    CompareWhole<FPixelClassFlt32RGB, FPixelClassFlt32RGB>(-9000, 40000, 0, 32767, 0);
    CompareWhole<FPixelClass16SMono, FPixelClass16SMono>(-32768, 32767, -32768, 32767, 0.5);
    CompareWhole<FPixelClass16Mono, FPixelClass16Mono>(0, 65535, 0, 65535, 0.5);
    CompareRows<FPixelClass48SRGB>(-32768, 32767, -32768, 32767);
    CompareRows<FPixelClass48RGB>(0, 65535, 0, 65535);
    CompareRows<FPixelClass16SMono>(-32768, 32767, -32768, 32767);
    CompareRows<FPixelClass16Mono>(0, 65535, 0, 65535);
}

TEST(ResizeImage, KeepsWhatIsConstantAndWhatHasTheSize) {
    std::vector<unsigned char> scratch(1 << 16);
    auto ones = Paint<FPixelClass8Mono>(20, 10, Flat{1});
    Picture<FPixelClass8Mono> enlarged(60, 30);
    ResizeImage(&enlarged, &ones, true, RESIZE_LINEAR, 0, scratch.data(), scratch.size());
    // Weights that add up to a hair less than 1 would turn these ones into zeros if the fraction
    // were simply cut off.
    for (int value : enlarged) ASSERT_EQ(value, 1);

    auto noise = Paint<FPixelClass16Mono>(20, 10, Noise(0, 65535));
    Picture<FPixelClass16Mono> same(20, 10);
    ResizeImage(&same, &noise, true, RESIZE_CUBIC, 2, scratch.data(), scratch.size());
    EXPECT_TRUE(std::equal(same.begin(), same.end(), noise.begin()));
}

TEST(ResizeImage, NeedsTheScratchItAsksFor) {
    auto source = Paint<FPixelClass16Mono>(21, 13, Flat{7});
    std::vector<unsigned char> scratch(1 << 16);
    // Reductions by 7, 15 and 63 are where rounding could make two widths of one table.
    for (FSize size : {FSize(3, 13), FSize(21, 1), FSize(40, 33), FSize(5, 4)}) {
        uint64_t needed = GetResizeScratchSize(FSize(21, 13), size, true, 2);
        for (size_t offset : {0, 1, 2, 3}) {  // wherever the memory begins
            Picture<FPixelClass16Mono> target(size.GetCols(), size.GetRows());
            // Marks the bytes just behind the memory handed over; the first of them must survive
            // the call.
            std::memset(&scratch[offset + needed], 0x5A, 8);
            ResizeImage(&target, &source, true, RESIZE_CUBIC, 2, &scratch[offset], needed);
            EXPECT_EQ(*target.PixelAt(0, 0), 7);
            EXPECT_EQ(scratch[offset + needed], 0x5A);
        }
    }
    Picture<FPixelClass16Mono> target(40, 33);
    // The sizes grow through 0, 528, 1092, 1432 and 1592 bytes, and the check that fails moves
    // from the tables of the rows to those of the columns.
    struct {
        uint64_t size;
        const char* report;
    } const cases[] = {{0, "pWeights||pIndices"},
                       {4 * 33 * 4, "pRowWeights != NULL"},
                       {6 * 33 * 4 + 300, "pWeights||pIndices"},
                       {6 * 33 * 4 + 4 * 40 * 4, "pColWeights != NULL"},
                       {6 * 33 * 4 + 5 * 40 * 4, "pColIndices != NULL"}};
    for (const auto& c : cases) {
        try {
            ResizeImage(&target, &source, true, RESIZE_CUBIC, 2, scratch.data(), c.size);
            ADD_FAILURE() << c.size;
        } catch (const FException& error) {
            EXPECT_NE(std::strstr(error.Why(), c.report), nullptr) << error.Why();
        }
    }
    // The failed calls must not have written a single pixel.
    for (int value : target) ASSERT_EQ(value, 0);
}
