// Decodes a full frame; beside it the plain way to do so, and the prefix codes of a general compressor.
#include <benchmark/benchmark.h>
#include <zstd.h>

#include <algorithm>
#include <random>

#include "huffcodec/Huffman06.h"
#include "huffcodec/Huffman31.h"
#include "huffcodec/VRFHuffman.h"
#include "tests/huffcodec/PlainDecode31.h"
#include "tools/camera/DifferenceCoder.h"

namespace {

// A full frame with the noise of a sensor, one plane at twice the resolution of the others.
struct Frame {
    static constexpr int Columns = 5888, Rows = 3776;
    // 1.5 samples for each position, as two planes have a quarter of the positions and the third
    // has all.
    static constexpr size_t Samples = size_t{Columns} * Rows * 3 / 2;
    const uint16_t planeColumns[3] = {Columns / 2, Columns / 2, Columns};
    const uint16_t planeRows[3] = {Rows / 2, Rows / 2, Rows};
    const uint16_t initialValues[3] = {2048, 2048, 2048};
    int32_t planeSizes[3];
    uint16_t codes[18] = {}, lengths[18] = {};
    std::vector<uint8_t> coded;
    // Six floats for each block of 2 by 2 positions: one from each small plane and four from the
    // large one, which makes as many floats as samples.
    std::vector<float> output = std::vector<float>(size_t{Columns} * Rows / 4 * 6);

    Frame() {
        // The lower 4 bits of an entry are cut off to leave the code itself. Entries 15 to 17 stay
        // at 0, with no length.
        for (int i = 0; i < 15; ++i) codes[i] = CodeTableEntry(i) >> 4, lengths[i] = 4;
        // A fixed seed, because a new Frame is built for each call of Decode and its floats are
        // compared with those of an earlier one.
        std::mt19937 random(1);
        std::normal_distribution<float> noise(3000, 20);
        for (int i = 0; i < 3; ++i) {
            std::vector<uint16_t> samples(size_t{planeColumns[i]} * planeRows[i]);
            for (uint16_t& sample : samples) sample = static_cast<uint16_t>(noise(random));
            const std::vector<uint8_t> plane = CodePlane(samples, planeColumns[i], initialValues[i]);
            // Taken before the padding, so the decoders learn the true size of the plane.
            planeSizes[i] = static_cast<int32_t>(plane.size());
            coded.insert(coded.end(), plane.begin(), plane.end());
            // Rounds up to a multiple of 16, so 17 bytes become 32, and the next plane starts on
            // such a bound.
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
        // Shared by all frames and filled by the first call, whose own comparison can therefore
        // not fail.
        static const std::vector<float> first = output;
        return output != first;
    }
};

void CountSamples(benchmark::State& state, size_t samples) {
    // Shown as seconds for one sample, so that decoders of different amounts of data can be
    // compared.
    state.counters["per sample"] = benchmark::Counter(
        static_cast<double>(samples), benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}

template <void (Frame::*decode)()>
void Decode(benchmark::State& state) {
    Frame frame;
    for (auto _ : state) (frame.*decode)();
    CountSamples(state, Frame::Samples);
    // Compared after the loop, so that the check costs no measured time.
    if (frame.Differs()) state.SkipWithError("the floats differ");
}

// Differences like those of the frame above, as symbols of 10 bits.
std::vector<uint16_t> Differences(size_t count) {
    std::mt19937 random(1);
    // The difference of two samples that each spread by 20 spreads by 20 * sqrt(2), about 28. The
    // middle of the 10 bits, 512, stands for no difference.
    std::normal_distribution<float> noise(512, 28);
    std::vector<uint16_t> symbols(count);
    for (uint16_t& symbol : symbols) symbol = static_cast<uint16_t>(noise(random));
    return symbols;
}

void Decode06(benchmark::State& state) {
    constexpr uint32_t columns = 2640, rows = 1760, perRow = 3 * columns, entries = 1024;
    const std::vector<uint16_t> symbols = Differences(size_t{perRow} * rows);
    VRFHuffman coder(10);
    // The coder must see all symbols and build its table before the first row is coded.
    coder.AddTableData(symbols.data(), static_cast<uint32_t>(symbols.size()));
    coder.BuildTable();
    // Two bytes for each symbol of a row. After the coding the decoder gets the same buffer to
    // work in.
    std::vector<uint8_t> coded, row(2 * perRow);
    // Starts with 0 and gains the end of each row, so row y lies between offsets[y] and offsets[y
    // + 1], and there is one entry more than rows.
    std::vector<uint32_t> table(entries), offsets = {0};
    coder.ExportTable(table.data(), entries);
    for (uint32_t y = 0; y < rows; ++y) {
        uint32_t done, written, rest;
        // Each row is started and flushed by itself, so that it begins on a whole byte and its
        // offset is enough to find it.
        coder.EncodeStart();
        coder.Encode(&symbols[size_t{y} * perRow], perRow, done, row.data(), static_cast<uint32_t>(row.size()),
                     written);
        coder.EncodeFlush(&row[written], 1, rest);
        // What the flush wrote follows directly on the coded bytes, so a row takes written + rest
        // bytes.
        coded.insert(coded.end(), row.begin(), row.begin() + written + rest);
        offsets.push_back(static_cast<uint32_t>(coded.size()));
    }
    std::vector<int16_t> deltas(entries), output(symbols.size());
    // Turns a symbol back into its signed difference: 500 becomes -12 and 512 becomes 0.
    for (uint32_t i = 0; i < entries; ++i) deltas[i] = static_cast<int16_t>(i - 512);
    std::vector<uint16_t> decoded(perRow);
    for (auto _ : state) {
        HuffmanDecode06(coded.data(), columns, rows, 10, table.data(), offsets.data(), deltas.data(), 1, decoded.data(),
                        row.data(), perRow, entries, output.data());
    }
    CountSamples(state, symbols.size());
    // The buffer has room for one row and holds the last one after a call, so it is compared with
    // the last perRow symbols.
    if (!std::equal(decoded.begin(), decoded.end(), symbols.end() - perRow)) state.SkipWithError("the symbols differ");
}

// Noise repeats nothing, so that the bytes are prefix codes only.
void Zstd(benchmark::State& state) {
    const std::vector<uint16_t> symbols = Differences(size_t{1} << 24);
    // Keeps the low 8 bits of each symbol: 512 becomes 0, 540 becomes 28 and 500 becomes 244.
    const std::vector<uint8_t> bytes(symbols.begin(), symbols.end());
    std::vector<uint8_t> coded(ZSTD_compressBound(bytes.size())), decoded(bytes.size());
    // The buffer was made for the worst case; this cuts it to the bytes that were written, so that
    // the decoder gets the exact size.
    coded.resize(ZSTD_compress(coded.data(), coded.size(), bytes.data(), bytes.size(), 1));
    for (auto _ : state) ZSTD_decompress(decoded.data(), decoded.size(), coded.data(), coded.size());
    CountSamples(state, bytes.size());
    if (decoded != bytes) state.SkipWithError("the bytes differ");
}

BENCHMARK(Zstd)->Name("zstd")->UseRealTime()->Unit(benchmark::kMillisecond);
// Registered before HuffmanDecode31, so in a run of all benchmarks the plain decoder supplies the
// floats that the fast one must match.
BENCHMARK(Decode<&Frame::DecodePlain>)->Name("linear search")->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(Decode<&Frame::Decode>)->Name("HuffmanDecode31")->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(Decode06)->Name("HuffmanDecode06")->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
