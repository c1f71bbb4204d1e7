/*
 * Resamples pictures to another size in two passes, first down the source rows, then across the
 * columns. For each direction a table of weights and source indices is laid out in the caller's
 * scratch memory; after that the tables are only read, so bands of rows can run on several
 * threads. Each band takes four output rows at a time, one per lane of a Double4, and goes through
 * them in pieces of 128 columns: SumRows, then SumColumns, then conversion to the target's
 * samples. Exact halving with two taps a direction takes a shorter way.
 */
#include "Library/lib_PixelProc2/Src/Filters/ResizeImage.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <type_traits>
#include <utility>
#include <vector>

#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Work/Lanes.h"
#include "Library/lib_PixelProc2/Src/Work/Rounding.h"
#include "Library/lib_Util/Src/FDebug.h"

namespace {

constexpr char kFile[] = "Library/lib_PixelProc2/Src/ResizeImage";

// How one direction is resampled.
struct Axis {
    int source, output;
    float scale;     // output length by source length
    bool antiAlias;  // only where it reduces
    int taps;        // source pixels for one output pixel

    // Where it reduces with anti-aliasing the kernel spans more source pixels: width 4 at scale
    // 0.5 gives 4 / 0.5 + 2 = 10 taps. The 2 extra allow for a centre that lies between pixels.
    Axis(int sourceLength, int outputLength, bool wantsAntiAlias, unsigned int width)
        : source(sourceLength),
          output(outputLength),
          scale(static_cast<float>(outputLength) / static_cast<float>(sourceLength)),
          antiAlias(wantsAntiAlias && scale < 1),
          taps(static_cast<int>(antiAlias ? static_cast<float>(width) / scale : static_cast<float>(width)) + 2) {}
    // Bytes of the tables for so many output pixels, in whole words so that the next table is aligned too.
    uint64_t WeightBytes(int count) const { return 4 * static_cast<uint64_t>(taps) * static_cast<uint64_t>(count); }
    // Indices take half the bytes of the weights, rounded up to a multiple of 4: 5 taps for 3
    // pixels need 60 bytes of weights and 30, so 32, of indices.
    uint64_t IndexBytes(int count) const { return (WeightBytes(count) / 2 + 3) / 4 * 4; }
};

float GetKernelVal(float x, RESIZE_METHODS method, bool antiAlias, float scale) {
    // Stretches the kernel by 1 / scale and lowers it by the same factor: at scale 0.5 a cubic
    // reaches 4 source pixels to each side instead of 2.
    if (antiAlias) return GetKernelVal(x * scale, method, false, 1) * scale;
    float a = std::abs(x);
    switch (method) {
        case RESIZE_LINEAR:
            return 1 - std::min(a, 1.0f);
        case RESIZE_CUBIC:
            // The cubic is negative between 1 and 2, for example -0.0625 at 1.5, so results can
            // overshoot the range of the source and need limiting.
            if (a <= 1) return (1.5f * a - 2.5f) * a * a + 1;
            return a <= 2 ? ((-0.5f * a + 2.5f) * a - 4) * a + 2 : 0;
        case RESIZE_GAUSSIAN:
            return a < 2 ? std::exp(x * x / -0.605f) : 0;
    }
    return 0;
}

// The taps of a run of output pixels, in ascending order; each pixel's weights add up to 1. Those of weight 0 stand
// last and point behind the source, at zeros.
struct Table {
    float* pWeights = nullptr;
    uint16_t* pIndices = nullptr;
    ptrdiff_t taps = 0;
    int used = 0;  // the most that one pixel needs

    float* Weights(int i) const { return pWeights + i * taps; }
    uint16_t* Indices(int i) const { return pIndices + i * taps; }
};
// SumRows writes its sums in fours and so up to 3 of them past the end of the row; the zeros lie
// beyond these.
constexpr int kBehind = 4;  // pixels from the end of the source to the zeros

// Needs both tables and does nothing if one is missing. Indices have 16 bits, so the source length
// plus kBehind must not exceed 65535.
void ComputeResampleWeights(const Axis& axis, RESIZE_METHODS method, int firstOutput, int count, Table& table) {
    if (!table.pWeights && !table.pIndices) AssertError(kFile, __LINE__, "pWeights||pIndices", 0, 0);
    if (!table.pWeights || !table.pIndices) return;
    table.taps = axis.taps;
    for (int i = 0; i < count; ++i) {
        float* weights = table.Weights(i);
        uint16_t* indices = table.Indices(i);
        // Maps pixel centres onto each other: from 4 pixels to 2, output 0 lies at 0.5 x 4 / 2 -
        // 0.5 = 0.5, midway between source pixels 0 and 1.
        double centre = (firstOutput + i + 0.5) * axis.source / axis.output - 0.5;
        int first = static_cast<int>(std::floor(centre)) - (axis.taps - 2) / 2;
        float sum = 0;
        int used = 0;
        for (int pixel = first; pixel < first + axis.taps; ++pixel) {
            float weight = GetKernelVal(static_cast<float>(centre - pixel), method, axis.antiAlias, axis.scale);
            if (weight == 0) continue;
            sum += weight;
            weights[used] = weight;
            // Taps outside the source repeat its edge pixel, so an index may occur more than once,
            // each time with its own weight.
            indices[used++] = static_cast<uint16_t>(std::clamp(pixel, 0, axis.source - 1));
        }
        // The kernel sampled at these places need not add up to 1; without the division, flat
        // areas would change in brightness from pixel to pixel.
        for (int tap = 0; tap < used; ++tap) weights[tap] /= sum;
        std::fill(weights + used, weights + axis.taps, 0.0f);
        // Pixels with fewer taps than table.used still go through the common loop. Their spare
        // taps must read zeros, as 0 times an infinity or a NaN would spoil the sum.
        std::fill(indices + used, indices + axis.taps, static_cast<uint16_t>(axis.source + kBehind));
        table.used = std::max(table.used, used);
    }
}

// Four rows of the output are worked on side by side, in the lanes of the sums. This is one tap of each: a source row
// and its weight. Products of 16-bit colour are single precision, all others double.
template <class Sample, class Product>
struct FourTaps {
    const Sample* samples[4];
    Product weights[4];
};

// Adds up `count` samples of the source rows, from the sample `first` on. The rows end at `end`.
template <class Sample, class Product>
void SumRows(const std::vector<FourTaps<Sample, Product>>& taps, int first, int count, int end, Double4* sums) {
    auto four = [&](int x, const auto& load) {
        Double4 sum[4]{};
        for (const auto& tap : taps)
            for (int i = 0; i < 4; ++i) {
                Float4 samples = load(tap.samples[i] + x);
                if constexpr (std::is_same_v<Product, float>)
                    sum[i] += ToDouble4(samples * tap.weights[i]);
                else
                    sum[i] += ToDouble4(samples) * tap.weights[i];
            }
        // Until here sum[i] holds four neighbouring samples of output row i. Afterwards each
        // element holds one sample for all four rows, which is the layout SumColumns works on.
        Transpose4(sum);
        for (int i = 0; i < 4; ++i) sums[x - first + i] = sum[i];
    };
    int x = first;
    for (; x < first + count && x + 4 <= end; x += 4) four(x, [](const Sample* from) { return LoadFloat4(from); });
    // Fewer than four samples are left in the row, so loading four would read past its end; the
    // missing lanes count as 0.
    if (x < first + count)
        four(x, [rest = end - x](const Sample* from) {
            Float4 samples{};
            for (int i = 0; i < rest; ++i) samples[i] = from[i];
            return samples;
        });
}

// Adds up source pixels for the output columns `first` to `end`. `kTaps` is the number of taps where it is known
// beforehand, else 0.
template <int kChannels, int kTaps>
void SumColumns(const Double4* from, const Table& table, int first, int end, Double4* sums) {
    // A number of taps known at compile time lets the compiler unroll the inner loop.
    const int taps = kTaps ? kTaps : table.used;
    for (int x = first; x < end; ++x) {
        const float* weights = table.Weights(x);
        const uint16_t* indices = table.Indices(x);
        Double4 sum[kChannels]{};
        for (int i = 0; i < taps; ++i)
            for (int c = 0; c < kChannels; ++c)
                sum[c] += from[kChannels * indices[i] + c] * static_cast<double>(weights[i]);
        for (int c = 0; c < kChannels; ++c) *sums++ = sum[c];
    }
}

// A row of half the size, each pixel the mean of 2 x 2. Halves are exact, so the bits are those of the long way.
template <class Pixel>
void HalveRow(const Pixel* upperRow, const Pixel* lowerRow, int cols, const Conversion<typename Pixel::Sample>& convert,
              Pixel* target) {
    using Sample = typename Pixel::Sample;
    constexpr bool kWhole = std::is_integral_v<Sample>;
    constexpr int kChannels = sizeof(Pixel) / sizeof(Sample);
    auto upper = reinterpret_cast<const Sample*>(upperRow), lower = reinterpret_cast<const Sample*>(lowerRow);
    auto to = reinterpret_cast<Sample*>(target);
    auto load = [](const Sample* from) {
        if constexpr (kWhole)
            return LoadInt4(from);
        else
            return ToDouble4(LoadFloat4(from));
    };
    auto down = [&](int i) { return load(upper + i) + load(lower + i); };
    // The sum of four samples is limited and rounded before the division, hence the factor 4. With
    // after = 0.5, samples 1, 2, 2, 2 give (7 + 2) / 4 = 2; an after of 1e-4 becomes 0 here, so
    // the mean is cut off.
    const int most = kWhole ? static_cast<int>(4 * convert.high) : 0, round = static_cast<int>(4 * convert.after);
    int i = 0;
    // In colour the fourth lane holds no valid result; the next pixel's store or the loop for the
    // rest overwrites it. The condition keeps that store inside the row.
    for (; i + 4 <= cols * kChannels; i += kChannels == 1 ? 4 : 3) {  // four samples, or the three of a pixel
        for (const Sample* row : {upper, lower}) __builtin_prefetch(reinterpret_cast<const char*>(row + 2 * i) + 2048);
        auto sum = down(2 * i), next = down(2 * i + (kChannels == 1 ? 4 : 3));
        sum = kChannels == 1 ? AddPairs(sum, next) : sum + next;
        if constexpr (kWhole) {
            sum = (sum < most ? sum : most) + round;
            // Division cuts off towards 0 and a shift rounds down. Signed sums need the former: -7
            // + 2 = -5 gives -1, where a shift would give -2.
            StoreSamples(to + i, std::is_signed_v<Sample> ? sum / 4 : sum >> 2);
        } else {
            StoreSamples(to + i, convert(sum * 0.25));
        }
    }
    for (; i < cols * kChannels; ++i) {
        // Finds the same channel in the two source pixels: in colour, sample 4 is channel 1 of
        // pixel 1, so it reads samples 7 and 10.
        int left = 2 * i - i % kChannels, right = left + kChannels;
        double sum = (0.0 + upper[left] + lower[left]) + (0.0 + upper[right] + lower[right]);
        to[i] = static_cast<Sample>(convert(Double4{sum * 0.25})[0]);
    }
}

uint32_t CountThreads() {
    // At most 6 threads, also on 7 or 8 cores, where no message is printed.
    uint32_t cores = NumSysCores(), threads = std::min(cores, 6u);
    if (cores > 8) FDebugPrintf("Current system has %d cores but we will only use %d.\n", cores, threads);
    return threads;
}

// Writes `rows` rows of the output, from `firstRow` on, to the target's first rows.
template <class Target, class Source>
void Resize(const FSize& output, int firstRow, int rows, const FPixmapTemplate<Target>& target,
            const FPixmapTemplate<Source>& source, bool antiAlias, RESIZE_METHODS method, unsigned int taps,
            void* scratch, uint64_t scratchSize, const Conversion<typename Target::Sample>& convert) {
    using Sample = typename Source::Sample;
    constexpr int kChannels = sizeof(Source) / sizeof(Sample);
    using Product = std::conditional_t<std::is_integral_v<Sample> && kChannels == 3, float, double>;
    const int cols = output.GetCols();
    // Nothing is written for an empty picture or range of rows, and the scratch memory is not
    // touched.
    if (std::min({rows, cols, source.GetCols(), source.GetRows()}) <= 0) return;
    const Axis down(source.GetRows(), output.GetRows(), antiAlias, taps);
    const Axis across(source.GetCols(), cols, antiAlias, taps);

    auto next = static_cast<unsigned char*>(scratch);
    // Takes the next table from the scratch memory, skipping up to 3 bytes to align it for float.
    // At least one byte must remain over, else the result is null and nothing is taken.
    auto carve = [&](uint64_t bytes) -> void* {
        uint64_t skip = -reinterpret_cast<uintptr_t>(next) % sizeof(float);
        if (skip + bytes >= scratchSize) return nullptr;
        scratchSize -= skip + bytes;
        return std::exchange(next, next + skip + bytes) + skip;
    };
    Table rowTable, colTable;
    // Only the rows asked for get table entries, so entry 0 belongs to firstRow; the columns are
    // tabled in full.
    auto pRowWeights = rowTable.pWeights = static_cast<float*>(carve(down.WeightBytes(rows)));
    auto pRowIndices = rowTable.pIndices = static_cast<uint16_t*>(carve(down.IndexBytes(rows)));
    ComputeResampleWeights(down, method, firstRow, rows, rowTable);
    F_ASSERT(kFile, pRowWeights != NULL);
    F_ASSERT(kFile, pRowIndices != NULL);
    auto pColWeights = colTable.pWeights = static_cast<float*>(carve(across.WeightBytes(cols)));
    auto pColIndices = colTable.pIndices = static_cast<uint16_t*>(carve(across.IndexBytes(cols)));
    ComputeResampleWeights(across, method, 0, cols, colTable);
    F_ASSERT(kFile, pColWeights != NULL);
    F_ASSERT(kFile, pColIndices != NULL);

    if constexpr (std::is_same_v<Source, Target>) {
        auto isHalved = [](const Axis& axis, const Table& table) {
            // With twice the length every centre falls midway between two pixels, so two taps have
            // equal weights and the result is a plain mean. A cubic with its usual four taps does
            // not qualify.
            return axis.source == 2 * axis.output && table.used == 2;
        };
        if (isHalved(down, rowTable) && isHalved(across, colTable))
            return ForRowBands(static_cast<uint32_t>(rows), CountThreads(), [&](int first, int last) {
                for (int y = first; y <= last; ++y) {
                    int upper = 2 * (firstRow + y);
                    HalveRow(source.GetRowPtr(upper), source.GetRowPtr(upper + 1), cols, convert, target.GetRowPtr(y));
                }
            });
    }
    // Without anti-aliasing, linear needs at most 2 taps and cubic at most 4, so these counts get
    // loops of their own.
    auto sumColumns = colTable.used == 2   ? SumColumns<kChannels, 2>
                      : colTable.used == 4 ? SumColumns<kChannels, 4>
                                           : SumColumns<kChannels, 0>;
    ForRowBands(static_cast<uint32_t>(rows), CountThreads(), [&](int first, int last) {
        constexpr int kPiece = 128;  // output columns at a time, so that their sums stay in the cache
        const int samples = source.GetCols() * kChannels;
        // The sums are not initialised, since SumRows fills the part each piece reads; only the
        // zeros behind the row must be set, once per band.
        const auto sums = std::make_unique_for_overwrite<Double4[]>(samples + (kBehind + 1) * kChannels);
        std::fill_n(&sums[samples], (kBehind + 1) * kChannels, Double4{});
        std::vector<Double4> results((kPiece + 3) * kChannels);
        std::vector<Sample> zeros(samples);
        std::vector<FourTaps<Sample, Product>> fourTaps(rowTable.used);
        for (int y = first; y <= last; y += 4) {
            const FourRows lanes(y, last);
            for (int tap = 0; tap < rowTable.used; ++tap)
                for (int i = 0; i < 4; ++i) {
                    int row = rowTable.Indices(lanes[i])[tap];
                    // Spare taps carry a row index behind the source; they read a row of zeros
                    // instead of memory outside the picture.
                    fourTaps[tap].samples[i] =
                        row < source.GetRows() ? reinterpret_cast<const Sample*>(source.GetRowPtr(row)) : zeros.data();
                    fourTaps[tap].weights[i] = rowTable.Weights(lanes[i])[tap];
                }
            for (int x = 0; x < cols; x += kPiece) {
                int end = std::min(x + kPiece, cols);
                // Taps of weight 0 are left out, so the pixels after this one may begin a little before it.
                int from = std::max(colTable.Indices(x)[0] - across.taps, 0) * kChannels;
                // No column of the piece reads beyond the last column's first tap plus the full
                // number of taps, nor beyond the end of the row.
                int to = std::min((colTable.Indices(end - 1)[0] + across.taps) * kChannels, samples);
                SumRows(fourTaps, from, to - from, samples, &sums[from]);
                sumColumns(sums.get(), colTable, x, end, results.data());
                typename Target::Sample* targets[4];
                for (int i = 0; i < 4; ++i)
                    targets[i] = reinterpret_cast<typename Target::Sample*>(target.PixelAt(x, lanes[i]));
                ToRows(results.data(), (end - x) * kChannels, convert, targets);
            }
        }
    });
}

template <class Pixel>
using ConversionTo = Conversion<typename Pixel::Sample>;
template <class Pixel>
constexpr ConversionTo<Pixel> Within(double low, double high, double after) {
    return {.low = low, .high = high, .after = after, .limits = true};
}

template <class Target, class Source>
constexpr ConversionTo<Target> ConversionOfWhole() {
    // The order matters: the test for a Flt32RGB source must precede the one for a 48RGB target,
    // or that pair would get the offset of 0.5. Float colour into float colour is limited to
    // 0..32767 as well.
    if (std::is_same_v<Target, FPixelClassFlt32Mono>) return {};
    if (std::is_same_v<Target, FPixelClass8Mono>) return Within<Target>(0, 255, 1e-4);  // weights may add up to less
    if (std::is_same_v<Source, FPixelClassFlt32RGB>) return Within<Target>(0, 32767, 0);
    if (std::is_same_v<Target, FPixelClass48RGB>) return Within<Target>(0, 32767, 0.5);
    if (std::is_same_v<Target, FPixelClass16Mono>) return Within<Target>(0, 65535, 0.5);
    return Within<Target>(-32768, 32767, 0.5);
}

}  // namespace

// Must match the tables Resize carves out. The extra 4 bytes cover up to 3 for alignment and the
// one that has to remain. A size meant for the full output also suffices for a part of its rows.
uint64_t GetResizeScratchSize(FSize source, FSize output, bool antiAlias, unsigned int taps) {
    if (std::min({source.GetCols(), source.GetRows(), output.GetCols(), output.GetRows()}) <= 0) return 0;
    Axis down(source.GetRows(), output.GetRows(), antiAlias, taps);
    Axis across(source.GetCols(), output.GetCols(), antiAlias, taps);
    return down.WeightBytes(output.GetRows()) + down.IndexBytes(output.GetRows()) +
           across.WeightBytes(output.GetCols()) + across.IndexBytes(output.GetCols()) + sizeof(float);
}

template <class Target, class Source>
void ResizeImage(FPixmapTemplate<Target>* target, const FPixmapTemplate<Source>* source, bool antiAlias,
                 RESIZE_METHODS method, unsigned int taps, void* scratch, uint64_t scratchSize) {
    // The target's own size is the output size, so the scale follows from the two pictures.
    Resize(FSize(target->GetCols(), target->GetRows()), 0, target->GetRows(), *target, *source, antiAlias, method, taps,
           scratch, scratchSize, ConversionOfWhole<Target, Source>());
}

template <class Pixel>
void ResizeImage(unsigned int outputCols, unsigned int outputRows, unsigned int firstRow, unsigned int lastRow,
                 FPixmapTemplate<Pixel>* target, const FPixmapTemplate<Pixel>* source, bool antiAlias,
                 RESIZE_METHODS method, unsigned int taps, void* scratch, uint64_t scratchSize) {
    constexpr bool kSigned = std::is_signed_v<typename Pixel::Sample>;
    // lastRow is included: rows 10 to 19 are 10 rows and go to the target's rows 0 to 9. The
    // limits follow from the sample type alone, unlike those for whole pictures, which stop 48RGB
    // at 32767.
    Resize(FSize(static_cast<int>(outputCols), static_cast<int>(outputRows)), static_cast<int>(firstRow),
           static_cast<int>(lastRow) - static_cast<int>(firstRow) + 1, *target, *source, antiAlias, method, taps,
           scratch, scratchSize, kSigned ? Within<Pixel>(-32768, 32767, 0.5) : Within<Pixel>(0, 65535, 0.5));
}

// The templates are defined in this source file, so callers can link only to the pairs
// instantiated here; a new pair needs its own line.
#define WHOLE(Target, Source)                                                                                 \
    template void ResizeImage(FPixmapTemplate<Target>*, const FPixmapTemplate<Source>*, bool, RESIZE_METHODS, \
                              unsigned, void*, uint64_t)
WHOLE(FPixelClass48SRGB, FPixelClass48SRGB);
WHOLE(FPixelClass48RGB, FPixelClass48RGB);
WHOLE(FPixelClassFlt32Mono, FPixelClassFlt32Mono);
WHOLE(FPixelClass8Mono, FPixelClass8Mono);
WHOLE(FPixelClassFlt32Mono, FPixelClass16SMono);
WHOLE(FPixelClass48SRGB, FPixelClassFlt32RGB);
WHOLE(FPixelClass48RGB, FPixelClassFlt32RGB);
WHOLE(FPixelClassFlt32RGB, FPixelClassFlt32RGB);
WHOLE(FPixelClass16SMono, FPixelClass16SMono);
WHOLE(FPixelClass16Mono, FPixelClass16Mono);
// Parts of a picture are resized within one pixel type, and only for these four.
#define ROWS(Pixel)                                                                            \
    template void ResizeImage(unsigned, unsigned, unsigned, unsigned, FPixmapTemplate<Pixel>*, \
                              const FPixmapTemplate<Pixel>*, bool, RESIZE_METHODS, unsigned, void*, uint64_t)
ROWS(FPixelClass48SRGB);
ROWS(FPixelClass48RGB);
ROWS(FPixelClass16SMono);
ROWS(FPixelClass16Mono);
