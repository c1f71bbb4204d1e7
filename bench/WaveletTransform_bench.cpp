// Transforms a plane over all six levels and back; beside it a plain copy.
#include "Library/lib_PixelProc2/Src/Filters/WaveletTransform.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <vector>

#include "tests/kit/Pictures.h"

template <class Work>
static void Measure(benchmark::State& state, const Work& work) {
    auto plane = Paint<FPixelClassFlt32Mono>(5504, 3712, Noise(0, 8192));
    std::vector<float> memory(plane.Count() + 16);
    MEM_INFO info(memory.data(), memory.size() * sizeof(float));
    LCEData settings(false);
    settings.m_pMemInfo = &info;
    for (auto _ : state) work(plane, memory, settings);
    state.counters["s/pixel"] =
        benchmark::Counter(static_cast<double>(plane.Count()),
                           benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}

static void Copy(benchmark::State& state) {
    Measure(state, [](auto& plane, std::vector<float>& memory, LCEData&) {
        std::copy(plane.begin(), plane.end(), memory.begin());
        benchmark::ClobberMemory();
    });
}
static void ThereAndBack(benchmark::State& state) {
    Measure(state, [](auto& plane, std::vector<float>&, LCEData& settings) {
        Do_DWT_forward(&plane, &settings);
        Do_DWT_backward(&plane, &settings);
    });
}

BENCHMARK(Copy)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(ThereAndBack)->UseRealTime()->Unit(benchmark::kMillisecond);
