/*
 * Times two decoders on the same coded frame and checks that they agree. A Frame makes noisy
 * samples for three planes, codes them into one buffer and holds the room for the decoded floats.
 * Decode builds a new Frame whenever the benchmark library calls it, runs the chosen decoder in
 * the timed loop and compares the floats afterwards. The reference for that comparison outlives
 * the frames, so all of them must code the same samples.
 */
#include <benchmark/benchmark.h>

#include <random>

#include "huffcodec/Huffman31.h"
#include "tests/huffcodec/PlainDecode31.h"
#include "tools/camera/DifferenceCoder.h"

namespace {

// A full frame with the noise of a sensor, one plane at twice the resolution of the others.
struct Frame {
    static constexpr int Columns = 5888, Rows = 3776;
    // Two planes of a quarter of the size and one of full size make 1.5 samples for each position:
    // 5888 * 3776 * 3 / 2 = 33349632.
    static constexpr size_t Samples = size_t{Columns} * Rows * 3 / 2;
    const uint16_t planeColumns[3] = {Columns / 2, Columns / 2, Columns};
    const uint16_t planeRows[3] = {Rows / 2, Rows / 2, Rows};
    const uint16_t initialValues[3] = {2048, 2048, 2048};
    int32_t planeSizes[3];
    uint16_t codes[18] = {}, lengths[18] = {};
    std::vector<uint8_t> coded;
    std::vector<float> output = std::vector<float>(size_t{Columns} * Rows / 4 * 6);

    Frame() {
        // Fifteen codes of 4 bits; the last three of the 18 entries keep a length of 0.
        for (int i = 0; i < 15; ++i) codes[i] = CodeTableEntry(i) >> 4, lengths[i] = 4;
        // The fixed seed gives the same samples to each Frame, on which the comparison in Differs
        // rests.
        std::mt19937 random(1);
        std::normal_distribution<float> noise(3000, 20);
        for (int i = 0; i < 3; ++i) {
            std::vector<uint16_t> samples(size_t{planeColumns[i]} * planeRows[i]);
            for (uint16_t& sample : samples) sample = static_cast<uint16_t>(noise(random));
            const std::vector<uint8_t> plane = CodePlane(samples, planeColumns[i], initialValues[i]);
            planeSizes[i] = static_cast<int32_t>(plane.size());
            coded.insert(coded.end(), plane.begin(), plane.end());
            // Pads with zeros to a multiple of 16, so 33 bytes become 48 and the next plane starts
            // there. planeSizes keeps the size without the padding.
            coded.resize((coded.size() + 15) / 16 * 16);
        }
    }
    void Decode() {
        HuffmanDecode31(coded.data(), output.data(), Columns, Rows, planeSizes, codes, lengths, initialValues, 0, 0, 37,
                        static_cast<uint32_t>(coded.size()), planeColumns, planeRows);
    }
    void DecodePlain() {
        PlainDecode31{coded.data(), output.data(), Columns,      Rows,      planeSizes, codes,
                      lengths,      initialValues, planeColumns, planeRows, false}
            .Decode();
    }
    // From what any decoder wrote first.
    bool Differs() const {
        // Set by the first call, which therefore compares the output with its own copy and finds
        // no difference.
        static const std::vector<float> first = output;
        return output != first;
    }
};

template <void (Frame::*decode)()>
void Decode(benchmark::State& state) {
    Frame frame;
    for (auto _ : state) (frame.*decode)();
    state.counters["per sample"] =
        benchmark::Counter(static_cast<double>(Frame::Samples),
                           benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
    if (frame.Differs()) state.SkipWithError("the floats differ");
}
BENCHMARK(Decode<&Frame::DecodePlain>)->Name("linear search")->Unit(benchmark::kMillisecond);
BENCHMARK(Decode<&Frame::Decode>)->Name("HuffmanDecode31")->Unit(benchmark::kMillisecond);

}  // namespace
