/*
 * Applies a square kernel to float pictures, in bands of rows on several threads. `Filter` walks
 * over the places where the whole kernel fits and hands runs of samples to `FilterSamples`, first
 * sixteen at a time in vectors, then singly for the rest of the row. The public functions choose
 * the divisor and the precision of the sums. Source and target must be different pictures, since
 * later rows read source pixels where earlier results would already stand.
 */
#include "Library/lib_PixelProc2/Src/Filters/ConvolutionFilters.h"

#include <cstring>
#include <numeric>
#include <type_traits>

#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Work/Lanes.h"
#include "Library/lib_Util/Src/FException.h"

static void Add(double& sum, float value) { sum += value; }
static void Add(float& sum, float value) { sum += value; }
static float Narrow(double v) { return static_cast<float>(v); }
static float Narrow(float v) { return v; }
static Float4 Narrow(Float4 v) { return v; }
static Float4 Narrow(Double4 v) { return __builtin_convertvector(v, Float4); }

// Filters neighbouring samples side by side: `kCount` values, each of four lanes or of a single sample. The products
// are single precision; `Sum` is what they add up in.
template <class Value, class Sum, int kCount, int kChannels>
static void FilterSamples(float* to, const float* from, ptrdiff_t stride, int size, const float* kernel,
                          float divisor) {
    // Samples are counted without regard to pixels, so a vector may begin in the middle of one.
    // That works because the neighbour of a sample in the same channel is always `kChannels`
    // further on.
    constexpr int kLanes = std::is_same_v<Value, float> ? 1 : 4;
    Sum sums[kCount] = {};
    for (int y = 0; y < size; ++y, from += stride)
        for (int x = 0; x < size; ++x, ++kernel)
            for (int i = 0; i < kCount; ++i) {
                Value value;
                std::memcpy(&value, from + x * kChannels + i * kLanes, sizeof value);
                Add(sums[i], value * *kernel);
            }
    for (int i = 0; i < kCount; ++i) {
        Value value = Narrow(sums[i] / divisor);
        std::memcpy(to + i * kLanes, &value, sizeof value);
    }
}

template <class Sum, class Sum4, class Pixel>
static void Filter(const FPixmapTemplate<Pixel>& target, const FPixmapTemplate<Pixel>& source, unsigned int taps,
                   const float* kernel, float divisor, unsigned int threads) {
    // An even size has no middle pixel to take the result.
    if (taps % 2 == 0) throw FExceptionPixelProc2("QelConvFilter: the kernel size is not odd.");
    constexpr int kChannels = sizeof(Pixel) / sizeof(float), kAtOnce = 16;
    // The number of places where the kernel fits: a row of 10 pixels and a size of 3 give 8. The
    // border of `size / 2` target pixels on each side is not written.
    int size = static_cast<int>(taps), cols = source.GetCols() - size + 1, rows = source.GetRows() - size + 1;
    if (cols <= 0 || rows <= 0) return;
    ptrdiff_t stride = source.GetBytesPerLine() / static_cast<ptrdiff_t>(sizeof(float));
    ForRowBands(static_cast<uint32_t>(rows), threads, [&](int first, int last) {
        for (int y = first; y <= last; ++y) {
            // `from` is the top left corner of the kernel's window, while `to` is the pixel in its
            // middle.
            auto from = reinterpret_cast<const float*>(source.GetRowPtr(y));
            auto to = reinterpret_cast<float*>(target.PixelAt(size / 2, y + size / 2));
            // Counts samples: 7 RGB places are 21 samples, of which 16 go at once and 5 singly.
            int i = 0;
            for (; i + kAtOnce <= cols * kChannels; i += kAtOnce)
                FilterSamples<Float4, Sum4, kAtOnce / 4, kChannels>(to + i, from + i, stride, size, kernel, divisor);
            for (; i < cols * kChannels; ++i)
                FilterSamples<float, Sum, 1, kChannels>(to + i, from + i, stride, size, kernel, divisor);
        }
    });
}

void FImageProcFilters::QelConvFilter(FPixmapTemplate<FPixelClassFlt32RGB>* target,
                                      const FPixmapTemplate<FPixelClassFlt32RGB>* source, unsigned int size,
                                      const float* kernel, unsigned int threads) {
    // Dividing by the sum keeps flat areas as bright as they were. A kernel that adds up to 0 is
    // applied undivided.
    float sum = std::accumulate(kernel, kernel + size * size, 0.0f);
    Filter<double, Double4>(*target, *source, size, kernel, sum == 0 ? 1 : sum, threads);
}

// Here the kernel is not normalised: its weights count as given, and the sums stay in single
// precision.
void FImageProcFilters::QelConvFilter(FPixmapTemplate<FPixelClassFlt32Mono>* target,
                                      const FPixmapTemplate<FPixelClassFlt32Mono>* source, unsigned int size,
                                      const float* kernel, unsigned int threads) {
    Filter<float, Float4>(*target, *source, size, kernel, 1, threads);
}
