/*
 * Times how an image object goes to the memory bridge and comes back, with a memcpy of the same
 * bytes as the measure. The fixture sets the bridge's memory and folder before each run, makes the
 * image object from its own block of memory, and clears the bridge and the cache's objects
 * afterwards. Send flushes and sends in the loop, while Access sends once and then fetches
 * repeatedly.
 */
#include <benchmark/benchmark.h>

#include <cstring>
#include <vector>

#include "Library/lib_ImageProc/Src/FIPMCommon.h"
#include "tests/kit/TempFolder.h"

// A full frame's intermediate on its way to the memory bridge and back, to files (0) and in memory (512), beside a
// plain copy of the same memory.

namespace {

class MemBridge : public benchmark::Fixture {
public:
    static constexpr uint32_t kCols = 2944, kRows = 1888;

    void SetUp(benchmark::State& state) override {
        // The argument counts mebibytes: 512 << 20 is 536870912 bytes. The cast comes first, as
        // the shift needs an unsigned 64-bit value for larger arguments.
        m_pCache->SetMemBridgeMemory(static_cast<uint64_t>(state.range(0)) << 20);
        m_pCache->SetMemBridgeLocation(m_Folder.Path().c_str());
        m_pImage = FIPMCommon::CreateCahceImageFromPtr(m_Memory.data(), static_cast<uint32_t>(m_Memory.size()), "image",
                                                       "image", FPixmap::Flt32RGB, kCols, kRows);
    }
    void TearDown(benchmark::State& state) override {
        m_pCache->DeleteMemBridge();
        m_pCache->FreeCallerMemoryObjects();
        // Done after the loop, when the number of iterations is final; it gives all three
        // benchmarks a throughput in bytes.
        state.SetBytesProcessed(static_cast<int64_t>(state.iterations()) * static_cast<int64_t>(m_Memory.size()));
    }

protected:
    TempFolder m_Folder;
    FICache* m_pCache = FICache::Create();
    // Three floats, 12 bytes, for each pixel and 1184 bytes more: 66700448 in all.
    std::vector<unsigned char> m_Memory = std::vector<unsigned char>(1184 + 12 * kCols * kRows, 1);
    FICacheObject* m_pImage = nullptr;
};

BENCHMARK_DEFINE_F(MemBridge, PlainCopy)(benchmark::State& state) {
    std::vector<unsigned char> copy(m_Memory.size());
    for (auto _ : state) {
        memcpy(copy.data(), m_Memory.data(), copy.size());
        benchmark::ClobberMemory();
    }
}

BENCHMARK_DEFINE_F(MemBridge, Send)(benchmark::State& state) {
    FUnicodeStr label = "image";
    for (auto _ : state) {
        // Part of the measured time, as it comes before each send.
        m_pCache->FlushMemBridgeFile(label);
        m_pCache->SendObjectToMemBridge(m_pImage, nullptr);
    }
}

BENCHMARK_DEFINE_F(MemBridge, Access)(benchmark::State& state) {
    // Puts the object in the bridge first, so that the loop has something to fetch under the name
    // given in SetUp.
    m_pCache->SendObjectToMemBridge(m_pImage, nullptr);
    for (auto _ : state) m_pCache->AccessObjectFromMemBridge("image", m_pImage);
}
// The copy doesn't use the argument, but SetUp reads range(0) and so needs one.
BENCHMARK_REGISTER_F(MemBridge, PlainCopy)->Arg(0);
BENCHMARK_REGISTER_F(MemBridge, Send)->Arg(0)->Arg(512);
BENCHMARK_REGISTER_F(MemBridge, Access)->Arg(0)->Arg(512);

}  // namespace
