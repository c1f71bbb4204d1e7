// What each stage of a develop costs on a full frame and all cores, in copies of the raw frame on one core.
#include <benchmark/benchmark.h>

#include <array>
#include <chrono>
#include <cstring>
#include <map>
#include <string>

#include "tests/Library/lib_ImageProc/Src/FIPEngine2/RealStages.h"

namespace {

using Clock = std::chrono::steady_clock;

double SecondsSince(Clock::time_point start) { return std::chrono::duration<double>(Clock::now() - start).count(); }

// Takes the shortest of five copies, as other work on the machine can only lengthen a run. The
// search starts from one second, which is therefore also the most it can return.
double CopyTime(const std::vector<float>& raw) {
    std::vector<float> copy(raw.size());
    double best = 1;
    for (int i = 0; i < 5; ++i) {
        const auto start = Clock::now();
        std::memcpy(copy.data(), raw.data(), raw.size() * sizeof(float));
        benchmark::ClobberMemory();
        best = std::min(best, SecondsSince(start));
    }
    return best;
}

// The shortest time of each stage in a few develops, and that of a copy.
struct Times {
    // Indexed by request type; zero means that the stage has not been seen yet.
    std::array<double, FIPERequest::TypeCount> stages = {};
    double copy;

    explicit Times(uint32_t dataFormat) {
        RealStages develop(dataFormat, false, 0, SyntheticCamera::Frame::Real);
        develop.Photograph(LakeScene(), 1);
        copy = CopyTime(develop.user.raw);
        Clock::time_point start;
        // The watcher runs before and after a request and restarts the clock each time, so a
        // finished request is measured from the call just before it. It holds references to
        // locals, which is fine as the develops end within this constructor.
        develop.Watch<FIPERequest>([&](FIPERequest& request, bool done) {
            double& best = stages[request.Type()];
            // Zero needs its own case, since a plain minimum would keep it for ever: 0, then 30
            // ms, then 25 ms must give 25 ms.
            if (done) best = best == 0 ? SecondsSince(start) : std::min(best, SecondsSince(start));
            start = Clock::now();
        });
        for (int i = 0; i < 4; ++i) {
            develop.user.engine.freeDllMemory(E_FREE_DLL_WINDOW_KEEP_BLOCKS, 1, EngineUser::ReturnBlock);
            develop.Develop();
        }
    }
};

// The variable exists only so that its initializer runs before main and registers a benchmark for
// each pair of sensor and stage.
[[maybe_unused]] const bool gRegistered = [] {
    constexpr struct {
        const char* name;
        uint32_t type;
    } kStages[] = {{"Preprocess", FIPERequest::PreprocessStage},
                   {"AutoParameters", FIPERequest::StageAutoParam},
                   {"Stage1", FIPERequest::Stage1},
                   {"Stage2", FIPERequest::Stage2},
                   {"Stage2B", FIPERequest::Stage2B},
                   {"Stage3", FIPERequest::Stage3},
                   {"ToneTable", FIPERequest::GenerateToneLUT},
                   {"Stage4", FIPERequest::Stage4}};
    for (const char* sensor : {"Pellion", "Corvel"}) {
        for (const auto& stage : kStages) {
            // The report runs long after this function has returned, so it holds the type by
            // value; the sensor is a pointer to a literal, which stays valid.
            auto report = [sensor, type = stage.type](benchmark::State& state) {
                // All reports are copies of one lambda type and share this map, so the develops
                // run once per sensor and not once for each of its eight stages.
                static std::map<std::string, Times> measured;
                const Times& times = measured.try_emplace(sensor, sensor[0] == 'P' ? 37 : 39).first->second;
                // Nothing is measured here: the stored time is handed over, which is why the
                // registration asks for manual time and one iteration.
                for (auto _ : state) state.SetIterationTime(times.stages[type]);
                // A stage of 120 ms beside a copy of 20 ms gives 6.
                state.counters["copies"] = times.stages[type] / times.copy;
            };
            benchmark::RegisterBenchmark((std::string(sensor) + "/" + stage.name).c_str(), report)
                ->UseManualTime()
                ->Iterations(1)
                ->Unit(benchmark::kMillisecond);
        }
    }
    return true;
}();

}  // namespace
