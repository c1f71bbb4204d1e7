// What a caller waits for who has a series of exposures composed, on full frames and all cores: each frame, then the
// develop of the whole picture and a step of its exposure slider. "copies" is the time in copies of the raw frame on
// one core.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>
#include <cstring>
#include <map>

#include "tests/Library/lib_ImageProc/Src/FIPEngine2/RealStages.h"

namespace {

// Once `work` returns, ClobberMemory makes the compiler assume that all memory is read, so the
// stores of the plain copy, whose target nobody looks at, cannot be optimized away.
template <class Work>
double SecondsOf(const Work& work) {
    const auto start = std::chrono::steady_clock::now();
    work();
    benchmark::ClobberMemory();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// The order counts: FirstFrame to LastFrame have the values 1 to 3, which the constructor of Times
// also passes to Compose as frame numbers. Count sizes the array of times and has to stay last.
enum Call { Copy, FirstFrame, NextFrame, LastFrame, Develop, ExposureStep, Count };

// The shortest times of a few series.
class Times {
public:
    explicit Times(uint32_t dataFormat) {
        // Take keeps the smaller of the old and the new time, so each entry starts at a value that
        // the first measurement undercuts.
        std::fill_n(m_Seconds, Count, 1e9);
        RealStages stages(dataFormat, false, 0, SyntheticCamera::Frame::Real);
        EngineUser& user = stages.user;
        stages.Photograph(LakeScene(), 1);
        std::vector<float> copy(user.raw.size());
        std::vector<uint8_t> output(54 + size_t{6} * (user.record.usWidth + 1) * user.record.usHeight);
        for (int round = 0; round < 4; ++round) {
            user.engine.freeDllMemory(E_FREE_DLL_WINDOW_KEEP_BLOCKS, 1, EngineUser::ReturnBlock);
            user.SendEverything();
            Take(Copy, [&] { std::memcpy(copy.data(), user.raw.data(), copy.size() * sizeof(float)); });
            for (uint16_t frame : {1, 2, 3}) Take(static_cast<Call>(frame), [&] { user.Compose(frame, 3); });
            user.SendOnly({EAdjustmentParameters::srColorExposure});
            for (Call call : {Develop, ExposureStep}) {
                // The exposure rises before either request, so ExposureStep asks for another
                // picture than the Develop just before it, and no round repeats the exposure of an
                // earlier one.
                ++user.record.srColorExposure.iNumerator;
                tagAdjustmentParameters sent = user.record;
                Take(call, [&] {
                    user.engine.requestProcess(&sent, {-1, -1, -1, -1}, MODE_OUTPUT_16, user.raw.data(),
                                               EngineUser::GetBlock, EngineUser::ReturnBlock, EngineUser::Progress, 0,
                                               output.data());
                });
            }
        }
    }
    void Report(benchmark::State& state, Call call) const {
        // Nothing is measured here: the one iteration hands over the stored time, which
        // UseManualTime makes the reported one.
        for (auto _ : state) state.SetIterationTime(m_Seconds[call]);
        state.counters["copies"] = m_Seconds[call] / m_Seconds[Copy];
    }

private:
    template <class Work>
    void Take(Call call, const Work& work) {
        m_Seconds[call] = std::min(m_Seconds[call], SecondsOf(work));
    }
    double m_Seconds[Count];
};

void Series(benchmark::State& state, uint32_t dataFormat, Call call) {
    // The first benchmark of a data format runs the whole series, and the other four read their
    // times from it. try_emplace builds a Times only if the key is new; otherwise each benchmark
    // would repeat the series.
    static std::map<uint32_t, Times> measured;
    measured.try_emplace(dataFormat, dataFormat).first->second.Report(state, call);
}
#define BENCH(name, dataFormat, call)                          \
    BENCHMARK_CAPTURE(Series, name##_##call, dataFormat, call) \
        ->UseManualTime()                                      \
        ->Iterations(1)                                        \
        ->Unit(benchmark::kMillisecond)
#define BENCH_ALL(name, dataFormat)      \
    BENCH(name, dataFormat, FirstFrame); \
    BENCH(name, dataFormat, NextFrame);  \
    BENCH(name, dataFormat, LastFrame);  \
    BENCH(name, dataFormat, Develop);    \
    BENCH(name, dataFormat, ExposureStep)
BENCH_ALL(Pellion, 37);
BENCH_ALL(Corvel, 39);

}  // namespace
