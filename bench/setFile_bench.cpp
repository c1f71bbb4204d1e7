// Opens a full frame as the plug-in does; beside it a plain copy of the frame as the engine gets it.
#include <benchmark/benchmark.h>

#include <cstring>
#include <fstream>

#include "VRF_ReadLib/cross/ImageProcess.h"
#include "tests/kit/ScriptedEngine/ScriptedEngine.h"
#include "tests/kit/TempFolder.h"
#include "tools/camera/SyntheticCamera.h"

static void SetFile(benchmark::State& state) {
    // Declared first and so destroyed last: the engine and the driver below use files in this
    // folder.
    TempFolder folder;
    ScriptedEngine engine(folder.Path("Sensor/engine.dylib"));
    engine->capability.ullProcessVersion = ProcessVersion(3, 1, 3, 0);
    // The driver is pointed at this folder for its libraries, so the built ones are linked into it
    // beside the engine.
    for (const char* name : {"huffcodec.dylib", "surfacebroker.dylib"}) {
        std::filesystem::create_symlink(std::string(PRODUCT_DIR "/") + name, folder.Path(name));
    }
    const SyntheticCamera camera(37, SyntheticCamera::Frame::Real);
    const std::vector<uint8_t> file = camera.Write(camera.Expose(PatchesScene(), 20));
    // The stream is a temporary that closes at the end of the statement, so the file is complete
    // before the driver opens it.
    std::ofstream(folder.Path("a.vrf"), std::ios::binary)
        .write(reinterpret_cast<const char*>(file.data()), static_cast<std::streamsize>(file.size()));

    ImageProcess driver;
    if (driver.initDll(folder.Path("Temp"), folder.Path()) != 0) return state.SkipWithError("no libraries");
    // The same driver opens the same file again in each run; loading the libraries is done once,
    // before the clock starts.
    for (auto _ : state) {
        if (driver.setFile(folder.Path("a.vrf")) != 0) return state.SkipWithError("not opened");
    }
}

static void Copy(benchmark::State& state) {
    // 133,398,528 bytes: six for each pixel of the frame.
    constexpr size_t frame = size_t{5888} * 3776 * 6;
    const std::vector<uint8_t> from(frame, 1);
    std::vector<uint8_t> to(frame);
    for (auto _ : state) {
        std::memcpy(to.data(), from.data(), frame);
        benchmark::ClobberMemory();
    }
}

BENCHMARK(Copy)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(SetFile)->UseRealTime()->Unit(benchmark::kMillisecond);
