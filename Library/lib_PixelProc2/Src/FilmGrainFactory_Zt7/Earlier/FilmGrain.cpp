/*
 * Makes and measures grain in the `b` channel of signed pictures, in separate steps over the whole
 * picture. buildGrain overwrites `b` with raw samples, so it has to run before AppyGaussian blends
 * them and FindMeanofGrain averages them. Red and green stay as they are.
 */
#include "Library/lib_PixelProc2/Src/FilmGrainFactory_Zt7/Earlier/FilmGrain.h"

#include <cstdlib>
#include <ctime>
#include <vector>

#include "Library/lib_PixelProc2/Src/FilmGrainFactory_Zt7/GrainSteps.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_Util/Src/FDebug.h"

int index_s(double size, uint32_t share) {
    const GrainDistribution& distribution = kGrainDistributions[StrengthOf(size)];
    return distribution.values[distribution.Find(share)];
}

void buildGrain(const FPixmapTemplate<FPixelClass48SRGB>& image, FPoint origin, double size, uint32_t seed) {
    const GrainSource source(image.GetCols(), origin, StrengthOf(size), seed);
    ForRowBands(static_cast<uint32_t>(image.GetRows()), NumSysCores(), [&](int first, int last) {
        // Each band has a row buffer of its own, while the one GrainSource serves all bands.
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
    // Step and line length count in samples, not pixels: from one `b` to the next are 3 samples,
    // in a plane 1.
    BlendGrain<kStep>(samples, image.GetBytesPerLine() / static_cast<ptrdiff_t>(sizeof(Sample)), cols, rows, spread,
                      between.data());
}
void AppyGaussian(const FPixmapTemplate<FPixelClass48SRGB>& image, float spread) {
    BlendAll<3>(image, &image.GetBuffer()->b, spread);
}
void AppyGaussian(const FPixmapTemplate<FPixelClassFlt32Mono>& plane, float spread) {
    BlendAll<1>(plane, &plane.GetBuffer()->v, spread);
}

// Sums in single precision. An empty picture gives 0 / 0, which is NaN.
float FindMeanofGrain(const FPixmapTemplate<FPixelClass48SRGB>& image) {
    float sum = 0;
    for (int y = 0; y < image.GetRows(); ++y)
        for (int x = 0; x < image.GetCols(); ++x) sum += image.PixelAt(x, y)->b;
    const float mean = sum / (static_cast<float>(image.GetCols()) * static_cast<float>(image.GetRows()));
    FDebugPrintf("Mean of Grains: %f\n", mean);
    return mean;
}

// The seed is the time in whole seconds, so two calls within one second answer the same. It also
// resets the sequence for other users of std::rand.
int settable() {
    std::srand(static_cast<unsigned int>(std::time(nullptr)));
    int value = 0;
    for (int i = 0; i < 256; ++i) value = std::rand();
    return value;
}
