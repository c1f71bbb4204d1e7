/*
 * Times requests to one engine that all benchmarks share: previews, a quick display, full-size
 * develops and measurements of the picture. TheWindow() builds the engine with its raw frame on
 * first use, and settings that one benchmark changes stay in its record for the next. Each
 * benchmark gives Window a preparation, which sets up the change and is not timed, and the work to
 * time. Window::Time first brings the engine to a common start with a full preview, then runs the
 * pair once to count bytes and afterwards in the timed loop. The including file has to define
 * kStagesRest.
 */
#pragma once

#include <benchmark/benchmark.h>

#include <chrono>
#include <cstdio>
#include <cstring>
#include <fstream>

#include "BuildSettings.h"
#include "Library/lib_ImageProc/Src/FIPManager.h"
#include "Library/lib_Util/Src/FDebug.h"
#include "tests/kit/EngineUser.h"
#include "tests/kit/StandInExecutor.h"
#include "tests/kit/TempFolder.h"

// What a photographer waits for, on full frames: first every step of a slider in a dialog's preview, then a
// quick display and whole develops. "moved" and "spilled" are the megabytes that a request moves on its surfaces and
// writes to spill files; "copies" is the time in copies of the raw frame on one core. Whoever includes this says
// whether the stages work or end at once.
extern const bool kStagesRest;

namespace {

using Field = EAdjustmentParameters;

// Global because the listener in Time captures nothing; Time sets it to zero before it counts.
uint64_t gMoved;

// The first two lines of this file are "rchar: n" and "wchar: n", so the second number is what the
// process has passed to write calls so far, whether or not it reached a disk. If the file cannot
// be read, the result is 0.
uint64_t WrittenBytes() {
    std::ifstream counters("/proc/self/io");
    std::string name;
    uint64_t read = 0, written = 0;
    counters >> name >> read >> name >> written;
    return written;
}

// Seconds for a plain copy of the raw frame.
double CopyTime() {
    // Filled with ones so that the source is real memory of the raw frame's size, about 133 MB.
    const std::vector<uint8_t> from(size_t{24} * 2944 * 1888, 1);
    std::vector<uint8_t> to(from.size());
    // The shortest of five runs, and at most one second, which is the starting value.
    double best = 1;
    for (int i = 0; i < 5; ++i) {
        const auto start = std::chrono::steady_clock::now();
        std::memcpy(to.data(), from.data(), from.size());
        benchmark::ClobberMemory();
        best = std::min(best, std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
    }
    return best;
}

class Window {
public:
    Window() : m_Library(kPellionProfile) {
        if (kStagesRest) {
            StandInExecutor::Install();
            StandInExecutor::Rest(true);
        }
        // Made in the body because it needs m_Library, which is declared after m_pUser and so is
        // not yet built when the initializer of m_pUser would run.
        m_pUser = std::make_unique<EngineUser>(EntriesOf(m_Library), 37, SyntheticCamera::Frame::Real);
        tagDllCapabilityData capability;
        m_pUser->engine.initialize(ENGINE_HANDSHAKE, &capability, m_Spill.Path().c_str());
    }

    void Develop(benchmark::State& state, uint32_t mode) {
        // The sizes go into a copy, so the shared record keeps its own. Every mode but the preview
        // asks for 5424 x 3616, the quick display too.
        tagAdjustmentParameters sent = m_pUser->record;
        const bool preview = mode == MODE_PREVIEW;
        sent.usWidth = preview ? 900 : 5424;
        sent.usHeight = preview ? 600 : 3616;
        int answer =
            m_pUser->engine.requestProcess(&sent, {-1, -1, -1, -1}, mode, m_pUser->raw.data(), EngineUser::GetBlock,
                                           EngineUser::ReturnBlock, EngineUser::Progress, 0, m_Output.data());
        if (answer != 0) state.SkipWithError("the develop failed");
        // The list of progress reports is static and would otherwise grow with every request.
        EngineUser::sm_aProgress.clear();
    }

    // At a point of the preview; its answer is not taken over.
    void Measure(benchmark::State& state, E_SELF_ADJ kind) {
        tagAdjustmentParameters sent = m_pUser->record;
        sent.usWidth = 900;
        sent.usHeight = 600;
        const int answer =
            m_pUser->engine.querySelfAdjustment(&sent, MODE_PREVIEW, m_pUser->raw.data(), kind, 2000, 1500,
                                                EngineUser::GetBlock, EngineUser::ReturnBlock, EngineUser::Progress);
        if (answer != 0) state.SkipWithError("the measurement failed");
        EngineUser::sm_aProgress.clear();
    }

    template <class Prepare>
    void Run(benchmark::State& state, uint32_t mode, Prepare prepare) {
        Time(state, prepare, [&] { Develop(state, mode); });
    }
    // Each piece of work comes after a preparation.
    template <class Prepare, class Work>
    void Time(benchmark::State& state, Prepare prepare, Work work) {
        // Whatever the benchmark before has left, the preparation starts from an engine that got
        // all settings and has shown a preview.
        m_pUser->SendEverything();
        Develop(state, MODE_PREVIEW);
        prepare();
        gMoved = 0;
        uint64_t written = WrittenBytes();
        // Bytes are counted in one run outside the timed loop, and the listener is taken away
        // again, so that reading the messages costs the timed runs nothing.
        SetDebugListener([](const char* text) {
            unsigned int bytes;
            if (std::sscanf(text, "Moved %u bytes", &bytes) == 1) gMoved += bytes;
        });
        work();
        SetDebugListener(nullptr);
        state.counters["moved"] = static_cast<double>(gMoved) / 1e6;
        state.counters["spilled"] = static_cast<double>(WrittenBytes() - written) / 1e6;

        double seconds = 0;
        for (auto _ : state) {
            // Runs before every timed piece of work but outside the clock; without it, all passes
            // after the first would repeat a request with nothing changed.
            prepare();
            const auto start = std::chrono::steady_clock::now();
            work();
            const double time = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
            state.SetIterationTime(time);
            seconds += time;
        }
        // Measured once for the whole program. A mean of 300 ms beside a copy of 20 ms shows as 15
        // copies.
        static const double copy = CopyTime();
        state.counters["copies"] = seconds / static_cast<double>(state.iterations()) / copy;
    }

    std::unique_ptr<EngineUser> m_pUser;

private:
    TempFolder m_Spill;
    EngineLibrary m_Library;
    // Room for the largest request of Develop, six bytes for each of 5424 x 3616 pixels and 54
    // more. It has to grow with the sizes there.
    std::vector<uint8_t> m_Output = std::vector<uint8_t>(size_t{5424} * 6 * 3616 + 54);
};

Window& TheWindow() {
    static Window window;
    return window;
}

// `change` must alter the very field that is sent as changed; STEP ensures this by making both
// from one name.
void Step(benchmark::State& state, Field field, void (*change)(tagAdjustmentParameters&)) {
    Window& window = TheWindow();
    window.Run(state, MODE_PREVIEW, [&] {
        change(window.m_pUser->record);
        window.m_pUser->SendOnly({field});
    });
}
#define STEP(name, change)                                                                        \
    BENCHMARK_CAPTURE(Step, name, Field::name, [](tagAdjustmentParameters& r) { r.name change; }) \
        ->Unit(benchmark::kMillisecond)                                                           \
        ->UseManualTime()
// Flips the lowest bit, so the value goes to and fro between two neighbours, such as 4 and 5: each
// request differs from the last one, yet the setting never drifts.
#define SLIDER(name) STEP(name, .iNumerator ^= 1)
SLIDER(srColorExposure);
SLIDER(srColorFillLight);
SLIDER(srColorSharpness);
SLIDER(srColorLuma);
SLIDER(srHighlightBlend);
SLIDER(srChroma);
// Flipping both low bits swaps 1 and 2.
STEP(usWhiteBalance, ^= 3);  // automatic, daylight

void QuickDisplay(benchmark::State& state) {
    Window& window = TheWindow();
    window.Run(state, MODE_QUICK_DISPLAY, [&] {
        window.m_pUser->record.srColorExposure.iNumerator ^= 1;
        window.m_pUser->SendOnly({Field::srColorExposure});
    });
}
BENCHMARK(QuickDisplay)->Unit(benchmark::kMillisecond)->UseManualTime();

// Time has just run a preview, so this frees the engine's memory and sends all settings anew, to
// keep the next request from starting where that preview ended.
void Forget(Window& window) {
    window.m_pUser->engine.freeDllMemory(E_FREE_DLL_WINDOW_KEEP_BLOCKS, 1, EngineUser::ReturnBlock);
    window.m_pUser->SendEverything();
}
void FirstPreview(benchmark::State& state) {
    TheWindow().Run(state, MODE_PREVIEW, [] { Forget(TheWindow()); });
}
void WholeDevelop(benchmark::State& state) {
    TheWindow().Run(state, MODE_OUTPUT_16, [] { Forget(TheWindow()); });
}
// High ISO makes a smaller picture.
void WholeDevelopAtISO(benchmark::State& state) {
    if (kStagesRest) return state.SkipWithError("stages that rest don't make it");
    EngineUser& user = *TheWindow().m_pUser;
    user.SetISO(static_cast<float>(state.range()));
    WholeDevelop(state);
    // The engine's user is shared, so the benchmarks that follow need the usual ISO back.
    user.SetISO(100);
}
void WholeDevelopAfterPreviews(benchmark::State& state) {
    // The preview belongs to the preparation and is not timed. The empty list then says that no
    // setting has changed between it and the whole develop.
    TheWindow().Run(state, MODE_OUTPUT_16, [&] {
        TheWindow().Develop(state, MODE_PREVIEW);
        TheWindow().m_pUser->SendOnly({});
    });
}
// Measures with nothing changed since the preview, whereas MeasureFirst makes the engine forget
// before each measurement.
void MeasureTheShown(benchmark::State& state, E_SELF_ADJ kind) {
    Window& window = TheWindow();
    window.Time(
        state, [&] { window.m_pUser->SendOnly({}); }, [&] { window.Measure(state, kind); });
}
void MeasureFirst(benchmark::State& state, E_SELF_ADJ kind) {
    Window& window = TheWindow();
    window.Time(
        state, [&] { Forget(window); }, [&] { window.Measure(state, kind); });
}
#define MEASUREMENT(name, kind) \
    BENCHMARK_CAPTURE(name, kind, E_SELF_ADJ_##kind)->Unit(benchmark::kMillisecond)->UseManualTime()
MEASUREMENT(MeasureTheShown, AUTO);
MEASUREMENT(MeasureTheShown, AUTO_AT_POINT);
MEASUREMENT(MeasureTheShown, GRAY_BALANCE);
MEASUREMENT(MeasureTheShown, DEFRINGE);
MEASUREMENT(MeasureFirst, AUTO);
MEASUREMENT(MeasureFirst, GRAY_BALANCE);
BENCHMARK(FirstPreview)->Unit(benchmark::kMillisecond)->UseManualTime();
BENCHMARK(WholeDevelop)->Unit(benchmark::kMillisecond)->UseManualTime();
BENCHMARK(WholeDevelopAtISO)->Arg(800)->Arg(6400)->Unit(benchmark::kMillisecond)->UseManualTime();
BENCHMARK(WholeDevelopAfterPreviews)->Unit(benchmark::kMillisecond)->UseManualTime();

}  // namespace
