#include <benchmark/benchmark.h>

#include <cstdio>
#include <cstring>
#include <fstream>

#include "BuildSettings.h"
#include "Library/lib_ImageProc/Src/FIPManager.h"
#include "Library/lib_Util/Src/FDebug.h"
#include "tests/kit/EngineUser.h"
#include "tests/kit/StandInExecutor.h"
#include "tests/kit/TempFolder.h"

// What the pipeline manager itself costs on full frames: its stages end at once. "moved" and "spilled" are the
// megabytes that a request moves on its surfaces and writes to spill files. Beside it a plain copy of an intermediate.

namespace {

using Field = EAdjustmentParameters;

uint64_t gMoved;

uint64_t WrittenBytes() {
    std::ifstream counters("/proc/self/io");
    std::string name;
    uint64_t read = 0, written = 0;
    counters >> name >> read >> name >> written;
    return written;
}

class Window {
public:
    Window() : m_Library(kPellionProfile) {
        StandInExecutor::Install();
        StandInExecutor::Rest(true);
        m_pUser = std::make_unique<EngineUser>(EntriesOf(m_Library), 37, SyntheticCamera::Frame::Real);
        m_pUser->record.usWidth = 1356;
        m_pUser->record.usHeight = 904;
        tagDllCapabilityData capability;
        m_pUser->engine.initialize(ENGINE_HANDSHAKE, &capability, m_Spill.Path().c_str());
    }

    void Preview(benchmark::State& state) {
        tagAdjustmentParameters sent = m_pUser->record;
        int answer = m_pUser->engine.requestProcess(&sent, {-1, -1, -1, -1}, MODE_PREVIEW, m_pUser->raw.data(),
                                                    EngineUser::GetBlock, EngineUser::ReturnBlock, EngineUser::Progress,
                                                    0, m_Output.data());
        if (answer != 0) state.SkipWithError("the preview failed");
        EngineUser::sm_aProgress.clear();
    }

    // Each preview changes one setting.
    void Run(benchmark::State& state, tagSRATIONAL tagAdjustmentParameters::*setting, Field field) {
        m_pUser->SendEverything();
        Preview(state);
        auto change = [&] {
            (m_pUser->record.*setting).iNumerator ^= 1;
            m_pUser->SendOnly({field});
        };
        Count(state, change);
        for (auto _ : state) {
            change();
            Preview(state);
        }
    }
    void RunFirst(benchmark::State& state) {
        m_pUser->SendEverything();
        auto forget = [&] { m_pUser->engine.freeDllMemory(E_FREE_DLL_WINDOW_KEEP_BLOCKS, 1, EngineUser::ReturnBlock); };
        Count(state, forget);
        for (auto _ : state) {
            forget();
            Preview(state);
        }
    }

private:
    template <class Prepare>
    void Count(benchmark::State& state, Prepare prepare) {
        prepare();
        gMoved = 0;
        uint64_t written = WrittenBytes();
        SetDebugListener([](const char* text) {
            unsigned int bytes;
            if (std::sscanf(text, "Moved %u bytes", &bytes) == 1) gMoved += bytes;
        });
        Preview(state);
        SetDebugListener(nullptr);
        state.counters["moved"] = static_cast<double>(gMoved) / 1e6;
        state.counters["spilled"] = static_cast<double>(WrittenBytes() - written) / 1e6;
    }

    TempFolder m_Spill;
    EngineLibrary m_Library;
    std::unique_ptr<EngineUser> m_pUser;
    std::vector<uint8_t> m_Output = std::vector<uint8_t>(16 << 20);
};

Window& TheWindow() {
    static Window window;
    return window;
}

void FirstPreview(benchmark::State& state) { TheWindow().RunFirst(state); }
void AfterExposure(benchmark::State& state) {
    TheWindow().Run(state, &tagAdjustmentParameters::srColorExposure, Field::srColorExposure);
}
void AfterSharpness(benchmark::State& state) {
    TheWindow().Run(state, &tagAdjustmentParameters::srColorSharpness, Field::srColorSharpness);
}
void AfterChroma(benchmark::State& state) {
    TheWindow().Run(state, &tagAdjustmentParameters::srChroma, Field::srChroma);
}
void PlainCopy(benchmark::State& state) {
    std::vector<uint8_t> from(12 * 2944 * 1888, 1), to(from.size());
    for (auto _ : state) {
        std::memcpy(to.data(), from.data(), from.size());
        benchmark::ClobberMemory();
    }
}
BENCHMARK(FirstPreview)->Unit(benchmark::kMillisecond);
BENCHMARK(AfterExposure)->Unit(benchmark::kMillisecond);
BENCHMARK(AfterSharpness)->Unit(benchmark::kMillisecond);
BENCHMARK(AfterChroma)->Unit(benchmark::kMillisecond);
BENCHMARK(PlainCopy)->Unit(benchmark::kMillisecond);

}  // namespace
