/*
 * Checks a wavelet transform over several levels against a plain one, and that the backward
 * transform restores the picture. The forward call fetches rows through one callback and passes
 * the detail samples through another before they are final. The levels lie in scratch memory
 * carved from one block, which both directions share, so what the test changes there reaches the
 * backward call.
 */
#include "Library/lib_PixelProc2/Src/Filters/WaveletTransform.h"

#include <gtest/gtest.h>

#include <vector>

#include "Library/lib_Util/Src/FRect.h"
#include "tests/kit/Pictures.h"

namespace {

// The square root of two as a float holds it.
constexpr double kNorm = 1.4142135381698608;

// One level along one direction, in double precision between the rounded results of each step.
std::vector<float> PlainSplit(const std::vector<float>& line) {
    size_t half = line.size() / 2;
    std::vector<float> low(half), high(half), result;
    // An odd sample becomes its distance from the mean of its even neighbours; the last one uses
    // its left neighbour twice. For 1, 2, 3, 4 the details are 0 and 4 - 3 = 1.
    for (size_t i = 0; i < half; ++i)
        high[i] = line[2 * i + 1] - static_cast<float>(0.5 * (line[2 * i] + line[std::min(2 * i + 2, 2 * half - 2)]));
    // Even samples take a quarter of the details on both sides, the first one its own detail
    // twice: 1 and 3 become 1 and 3.25. This needs the finished details.
    for (size_t i = 0; i < half; ++i) low[i] = line[2 * i] + static_cast<float>(0.25 * (high[i ? i - 1 : 0] + high[i]));
    for (float v : low) result.push_back(static_cast<float>(v * kNorm));
    for (float v : high) result.push_back(static_cast<float>(v / kNorm));
    return result;
}

// All levels in place, one inside the top left quarter of the other.
void PlainForward(const Picture<FPixelClassFlt32Mono>& plane) {
    for (int level = 0; level < kWaveletLevels; ++level) {
        int cols = plane.GetCols() >> level, rows = plane.GetRows() >> level;
        auto split = [&](int count, int length, const auto& at) {
            for (int i = 0; i < count; ++i) {
                std::vector<float> line;
                for (int k = 0; k < length; ++k) line.push_back(*at(i, k));
                line = PlainSplit(line);
                for (int k = 0; k < length; ++k) *at(i, k) = line[k];
            }
        };
        // Down the columns first, then along the rows: rounding makes the order matter for an
        // exact comparison.
        split(cols, rows, [&](int x, int y) { return plane.PixelAt(x, y); });
        split(rows, cols, [&](int y, int x) { return plane.PixelAt(x, y); });
    }
}

}  // namespace

TEST(WaveletTransform, EqualsThePlainLoopAndComesBack) {
    for (FSize size : {FSize(256, 128), FSize(128, 384), FSize(64, 64)}) {
        const int cols = size.GetCols(), rows = size.GetRows();
        // Both pictures are painted from equal noise, since the plain transform overwrites its
        // own.
        auto picture = Paint<FPixelClassFlt32Mono>(cols, rows, Noise(0, 8192));
        auto plain = Paint<FPixelClassFlt32Mono>(cols, rows, Noise(0, 8192));
        std::vector<float> block(picture.Count() * 3 / 2 + 16 * kWaveletLevels);
        MEM_INFO memory(block.data(), block.size() * sizeof(float));
        Scratch scratch(memory);
        const WaveletLevels levels = CarveWaveletLevels(cols, rows, scratch, "short");

        // Doubled on the way, so that each sample is seen to pass the change once.
        Do_DWT_forward([&](int y, float* row) { std::copy_n(&picture.GetRowPtr(y)->v, cols, row); },
                       [](int, float* details, int count) {
                           for (int i = 0; i < count; ++i) details[i] *= 2;
                       },
                       levels);
        PlainForward(plain);
        for (int y = 0; y < rows; ++y)
            for (int x = 0; x < cols; ++x) {
                // Finds the deepest level whose area still contains the place; shallower levels
                // are not where its final value is read.
                int level = 0;
                while (level + 1 < kWaveletLevels && x < cols >> (level + 1) && y < rows >> (level + 1)) ++level;
                const bool smallest = x < cols >> kWaveletLevels && y < rows >> kWaveletLevels;
                float& found = levels[level].PixelAt(x, y)->v;
                // Halving through the reference also repairs the stored level, which the backward
                // transform reads next. The smallest picture holds no details and was not doubled.
                if (!smallest) found /= 2;
                ASSERT_EQ(found, plain.PixelAt(x, y)->v) << x << ' ' << y;
            }

        Do_DWT_backward(levels, [&](int y, const float* row) {
            // The mark below would make a second delivery of the same row fail here, as the noise
            // is never negative.
            for (int x = 0; x < cols; ++x) ASSERT_NEAR(row[x], picture.PixelAt(x, y)->v, 0.02) << x << ' ' << y;
            *picture.PixelAt(0, y) = -1;  // delivered
        });
        for (int y = 0; y < rows; ++y) ASSERT_EQ(picture.PixelAt(0, y)->v, -1);
    }
}
