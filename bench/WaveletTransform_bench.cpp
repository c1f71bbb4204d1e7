// Transforms a plane over all six levels and back; beside it a plain copy.
#include "Library/lib_PixelProc2/Src/Filters/WaveletTransform.h"

#include "bench/BesideOpenCV.h"

namespace {

void Copy(benchmark::State& state) { MeasureCopy<FPixelClassFlt32Mono>(state, {5376, kRows}, state.range(0)); }

void ThereAndBack(benchmark::State& state) {
    // Both sides divide by 64, so six halvings leave whole numbers, 84 and 56.
    const int cols = 5376, rows = 3584;
    // One and a half times the plane, 28,901,376 floats. The levels are carved from this block, so
    // it has to outlive them.
    std::vector<float> block(static_cast<size_t>(cols) * rows * 3 / 2);
    MEM_INFO memory(block.data(), block.size() * sizeof(float));
    Scratch scratch(memory);
    const WaveletLevels levels = CarveWaveletLevels(cols, rows, scratch, "short");
    Measure<FPixelClassFlt32Mono>(state, {cols, rows}, state.range(0), [&](const auto& picture, auto& target) {
        // Rows come in through the first callback; the second has nothing to do here. The backward
        // pass rebuilds the plane from what this pass leaves in the levels, so the two cannot
        // change places.
        Do_DWT_forward([&](int y, float* row) { std::copy_n(&picture.GetRowPtr(y)->v, cols, row); },
                       [](int, float*, int) {}, levels);
        Do_DWT_backward(levels, [&](int y, const float* row) { std::copy_n(row, cols, &target.GetRowPtr(y)->v); });
    });
}

#define BENCH(work) BENCHMARK(work)->UseRealTime()->Unit(benchmark::kMillisecond)->ArgName("onecore")->Arg(1)->Arg(0)
BENCH(Copy);
BENCH(ThereAndBack);

}  // namespace
