// Cuts, scales and turns a picture, on one core and on all; beside it a plain copy of the output, and OpenCV's resize
// with as many source pixels behind each output pixel.
#include "Library/lib_PixelProc2/Src/Filters/CropSizeRotate.h"

#include "bench/BesideOpenCV.h"

namespace {

template <class Pixel>
void Copy(benchmark::State& state) {
    MeasureCopy<Pixel>(state, Percent(state.range(0)), state.range(2));
}

template <class Pixel>
void Scale(benchmark::State& state) {
    FSize size = Percent(state.range(0));
    auto rotation = static_cast<unsigned int>(state.range(1));
    // A quarter turn swaps the sides of the output: 90 % 180 is 90, so rows and columns change
    // places, while 0 and 180 leave the size as it is.
    if (rotation % 180) size = FSize(size.GetRows(), size.GetCols());
    // `all` spans the whole output and `from` the whole source, so the time covers every pixel of
    // both.
    FRect all(0, 0, size.GetCols(), size.GetRows()), from(0, 0, kCols, kRows);
    Measure<Pixel>(state, size, state.range(2), [&](const Picture<Pixel>& picture, Picture<Pixel>& target) {
        // A pixel as large as one sample has a single channel. The choice is made at compile time,
        // so each pixel type needs to fit only the function that it is passed to.
        if constexpr (sizeof(Pixel) == sizeof(typename Pixel::Sample))
            FPixelProc2::CropSizeRotateMono(&picture, from, size, size, all, rotation, &target);
        else
            FPixelProc2::CropSizeRotateZt6(&picture, from, size, size, all, rotation, true, &target);
    });
}

template <class Pixel>
void OpenCV(benchmark::State& state) {
    MeasureOpenCV<Pixel>(state, Percent(state.range(0)), state.range(2), true);
}

// Each line gets {1, 0} as its last list, so every case runs on one core and then on all. The
// first Scale line makes 4 sizes * 2 turns * 2 = 16 runs.
#define BENCH(work, ...)                             \
    BENCHMARK(work)                                  \
        ->UseRealTime()                              \
        ->Unit(benchmark::kMillisecond)              \
        ->ArgNames({"percent", "turned", "onecore"}) \
        ->ArgsProduct({__VA_ARGS__, {1, 0}})
BENCH(Copy<FPixelClass48RGB>, {80}, {0});
BENCH(Scale<FPixelClass48RGB>, {50, 80, 100, 130}, {0, 90});
BENCH(OpenCV<FPixelClass48RGB>, {50, 80, 130}, {0});
BENCH(Scale<FPixelClassFlt32RGB>, {50, 80, 130}, {0});
BENCH(OpenCV<FPixelClassFlt32RGB>, {50, 80, 130}, {0});
BENCH(Scale<FPixelClass16SMono>, {50, 80, 130}, {0, 90});
BENCH(OpenCV<FPixelClass16SMono>, {50, 80, 130}, {0});

}  // namespace
