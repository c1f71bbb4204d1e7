/*
 * Weights the neighbourhood of pixels with a square kernel and writes the results to the same
 * places in another float picture. Both public functions hand their pictures to one template,
 * which checks the kernel size, shares the rows out among threads and goes along each row in runs
 * of 32, then 8, then fewer samples. The two differ in the divisor and in the precision of the
 * sums. Channels lie side by side, so the next tap in a kernel row is kChannels floats further on.
 */
#include "Library/lib_PixelProc2/Src/Filters/Earlier/ConvolutionFilters.h"

#include <algorithm>
#include <numeric>
#include <vector>

#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Work/Lanes.h"
#include "Library/lib_Util/Src/FException.h"

namespace {

// Sums of eight neighbouring samples. The products are single precision; colours add up in double.
struct SingleSums {
    Float8 sums{};

    void Add(const float* samples, float weight) { sums += LoadFloat8(samples) * weight; }
    void Store(float* to, float divisor) const { StoreFloat8(to, sums / divisor); }
};
struct DoubleSums {
    Double4 low{}, high{};

    void Add(const float* samples, float weight) {
        // The product is rounded to single precision before it is widened; widening first would
        // change the low bits of the results.
        low += ToDouble4(LoadFloat4(samples) * weight);
        high += ToDouble4(LoadFloat4(samples + 4) * weight);
    }
    void Store(float* to, float divisor) const {
        StoreSamples(to, ToFloat4(low / divisor));
        StoreSamples(to + 4, ToFloat4(high / divisor));
    }
};

// Filters neighbouring samples, eight in each of `kCount` sums.
template <class Sums, int kCount, int kChannels>
void FilterSamples(float* to, const float* from, ptrdiff_t stride, int size, const float* kernel, float divisor) {
    // The sums start at 0 and are divided once, after the last tap.
    Sums sums[kCount];
    for (int y = 0; y < size; ++y, from += stride)
        for (int x = 0; x < size; ++x, ++kernel)
            for (int i = 0; i < kCount; ++i) sums[i].Add(from + x * kChannels + 8 * i, *kernel);
    for (int i = 0; i < kCount; ++i) sums[i].Store(to + 8 * i, divisor);
}

template <class Sums, class Pixel>
void Filter(const FPixmapTemplate<Pixel>& target, const FPixmapTemplate<Pixel>& source, unsigned int taps,
            const float* kernel, float divisor, unsigned int threads) {
    if (taps % 2 == 0) throw FExceptionPixelProc2("QelConvFilter: the kernel size is not odd.");
    constexpr int kChannels = sizeof(Pixel) / sizeof(float), kAtOnce = 32;
    // Places where the whole kernel fits: with 5 taps, a picture of 100 x 50 has 96 x 46. A kernel
    // larger than the picture leaves the target as it was.
    const int size = static_cast<int>(taps), cols = source.GetCols() - size + 1, rows = source.GetRows() - size + 1;
    if (cols <= 0 || rows <= 0) return;
    const ptrdiff_t stride = source.GetBytesPerLine() / static_cast<ptrdiff_t>(sizeof(float));
    ForRowBands(static_cast<uint32_t>(rows), threads, [&](int first, int last) {
        const int count = cols * kChannels, rest = (size - 1) * kChannels;
        // Eight sums read rest + 8 floats from each kernel row: for 3 taps in colour, 6 + 8 = 14.
        std::vector<float> ends(static_cast<size_t>(size) * (rest + 8));
        for (int y = first; y <= last; ++y) {
            auto from = reinterpret_cast<const float*>(source.GetRowPtr(y));
            // y is the top row under the kernel; the pixel written is the one under its centre.
            auto to = reinterpret_cast<float*>(target.PixelAt(size / 2, y + size / 2));
            int i = 0;
            // 20 places in colour are 60 samples: one run of 32, three of 8, and 4 left for the
            // copy below.
            for (; i + kAtOnce <= count; i += kAtOnce)
                FilterSamples<Sums, kAtOnce / 8, kChannels>(to + i, from + i, stride, size, kernel, divisor);
            for (; i + 8 <= count; i += 8)
                FilterSamples<Sums, 1, kChannels>(to + i, from + i, stride, size, kernel, divisor);
            if (i == count) continue;
            // The last samples have no eight of them behind each tap: they are laid out so that they have.
            for (int row = 0; row < size; ++row)
                std::copy_n(from + row * stride + i, count - i + rest, &ends[static_cast<size_t>(row) * (rest + 8)]);
            // Eight results come out, but only the first count - i belong to the row; the others
            // are dropped.
            float results[8];
            FilterSamples<Sums, 1, kChannels>(results, ends.data(), rest + 8, size, kernel, divisor);
            std::copy_n(results, count - i, to + i);
        }
    });
}

}  // namespace

void FImageProcFilters::QelConvFilter(FPixmapTemplate<FPixelClassFlt32RGB>* target,
                                      const FPixmapTemplate<FPixelClassFlt32RGB>* source, unsigned int size,
                                      const float* kernel, unsigned int threads) {
    // Weights that cancel out, such as 8 amid eight of -1, would otherwise divide by 0.
    float sum = std::accumulate(kernel, kernel + size * size, 0.0f);
    Filter<DoubleSums>(*target, *source, size, kernel, sum == 0 ? 1 : sum, threads);
}

void FImageProcFilters::QelConvFilter(FPixmapTemplate<FPixelClassFlt32Mono>* target,
                                      const FPixmapTemplate<FPixelClassFlt32Mono>* source, unsigned int size,
                                      const float* kernel, unsigned int threads) {
    Filter<SingleSums>(*target, *source, size, kernel, 1, threads);
}
