/*
 * Compares the removal of the ghost pattern with PlainRemoval, a slow version that works out
 * everything anew for each pixel. Run derives a density of ghosts from the map, EvenOut brings
 * three of the four blue samples to the level of the first, and KeepEdges then puts the old values
 * back where the picture has edges. Both versions rewrite the map as they go, so the maps must
 * match as well. The last test covers the variant that has only a map.
 */
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/GhostPattern.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/GhostMap.h"
#include "tests/kit/Pictures.h"

namespace {

using Map = Picture<FPixelClass8Mono>;
using Plane = Picture<FPixelClassFlt32Mono>;
using Image = Picture<FPixelClassFlt32RGB>;

// The removal pixel by pixel, with all of its work for each. `values` holds the nine of a window, row by row.
struct PlainRemoval {
    const Image& chroma;
    Plane& blue;
    Map& map;
    // Members are initialized in this order: the sizes need map, and before needs the sizes.
    const int cols = map.GetCols(), rows = map.GetRows();
    Plane before{2 * cols, 2 * rows};

    using Values = std::vector<double>;
    Values Around(int x, int y, auto value) {
        Values values;
        for (int i = 0; i < 9; ++i) values.push_back(value(x - 1 + i % 3, y - 1 + i / 3));
        return values;
    }
    // Gives the window of one of the four blue samples, with k % 2 as its column and k / 2 as its
    // row. It reads before, so values already evened out don't affect their neighbours.
    Values Phase(int k, int x, int y) {
        return Around(x, y, [&](int i, int j) { return *before.PixelAt(2 * i + k % 2, 2 * j + k / 2); });
    }
    static double HighPass(const Values& v) {
        return v[4] - 0.125 * (v[0] + v[1] + v[2] + v[3] + v[5] + v[6] + v[7] + v[8]);
    }
    // Adds up the middle five of nine values. EvenOut uses only the ratio of two such results, in
    // which the divisor cancels out but for the tiny addend.
    static double Trimmed(Values v) {
        std::sort(v.begin(), v.end());
        return (v[2] + v[3] + v[4] + v[5] + v[6]) / 3;
    }

    // Counts marked cells in a 3 x 3 grid with steps of 16 and 4. Run keeps the start far enough
    // from the left and top, so only the right and bottom need a limit.
    int Count(int x, int y) {
        int count = 0;
        for (int j = y - 4; j <= y + 4; j += 4)
            for (int i = x - 16; i <= x + 16; i += 16)
                count += (*map.PixelAt(std::min(i, cols - 1), std::min(j, rows - 1)) & kManyGhosts) != 0;
        return count;
    }

    void Run() {
        std::copy(blue.begin(), blue.end(), before.begin());
        for (int y = 1; y < rows - 1; ++y)
            for (int x = 1, oldX = -1, sums[4] = {}; x < cols - 1; ++x) {
                // Blocks are held inside the picture, so the last may begin off the grid: with 139
                // columns it starts at 107.
                const int blockY = std::max(8, std::min(y / 4 * 4, rows - 8));
                const int blockX = std::max(32, std::min(x / 16 * 16, cols - 32));
                const bool counts = blockX != oldX;
                if (counts)
                    for (int i = 0; i < 4; ++i) sums[i] = Count(blockX + i % 2 * 16, blockY + i / 2 * 4);
                oldX = blockX;
                // Left of the first block its own count is used unchanged. In the last block x -
                // blockX can pass 16, so right exceeds 1 and left turns negative.
                const double right = blockX > x ? 0 : (x - blockX) / 16.0, left = blockX > x ? 1 : 1 - right;
                const double below = blockY > y ? 0 : (y - blockY) / 4.0, above = blockY > y ? 1 : 1 - below;
                const double density =
                    (above * (left * sums[0] + right * sums[1]) + below * (left * sums[2] + right * sums[3])) / 9;
                // Beyond the last block the density can fall below 0 or rise above 1, hence this
                // test and the limit of 1 for the weight.
                if (density <= 0) continue;
                // Happens only at the first pixel of a block in each row. Later counts read the
                // rewritten cell, so rows and columns must be visited in this order.
                if (counts && sums[0] > 0) *map.PixelAt(x, y) = *map.PixelAt(x, y) & kSomeGhosts ? 253 : 0;
                EvenOut(x, y, std::min(density * 0.75, 1.0));
            }
        KeepEdges();
    }

    void EvenOut(int x, int y, double weight) {
        double texture = 0;
        // The addend avoids a division by zero where the sample is 0.
        auto add = [&](const Values& v) { texture += std::pow(HighPass(v) / (v[4] + 0.000001), 2); };
        for (int k = 0; k < 4; ++k) add(Phase(k, x, y));
        for (auto channel : {&FPixelClassFlt32RGB::r, &FPixelClassFlt32RGB::g, &FPixelClassFlt32RGB::b})
            add(Around(x, y, [&](int i, int j) { return chroma.PixelAt(i, j)->*channel; }));
        // Rounds to steps of 1/1023. A texture of 0.3 gives 102, for which smooth is about 0.46; a
        // flat area gives 1 and a busy one nearly 0.
        const double index = std::floor(std::min(texture / 3, 1.0) * 1023 + 0.5);
        const double smooth = 1 + std::tanh(-2 * index / 1023 * 3);
        // Starts at 1 because the first sample is the reference and stays.
        for (int k = 1; k < 4; ++k) {
            const double own = Phase(k, x, y)[4];
            // With 1000 around the first sample and 1200 around this one, a value of 1260 becomes
            // 1050.
            const double even = Trimmed(Phase(0, x, y)) * own / (Trimmed(Phase(k, x, y)) + 0.00001);
            *blue.PixelAt(2 * x + k % 2, 2 * y + k / 2) =
                static_cast<float>((own * (1 - smooth) + even * smooth) * weight + own * (1 - weight));
        }
    }

    void KeepEdges() {
        Plane medians(cols, rows);
        // All medians must be ready before the second loop, which overwrites the blue samples they
        // are made from.
        for (int y = 1; y < rows - 1; ++y)
            for (int x = 1; x < cols - 1; ++x) {
                Values means = Around(x, y, [&](int i, int j) {
                    const auto *upper = blue.PixelAt(2 * i, 2 * j), *lower = blue.PixelAt(2 * i, 2 * j + 1);
                    return 0.25 * (upper[0] + upper[1] + lower[0] + lower[1]);
                });
                std::sort(means.begin(), means.end());
                *medians.PixelAt(x, y) = static_cast<float>(means[4]);
            }
        for (int y = 1; y < rows - 1; ++y)
            for (int x = 1; x < cols - 1; ++x) {
                const double step = HighPass(Around(x, y, [&](int i, int j) { return *medians.PixelAt(i, j); }));
                // A step of 50 brings back a quarter of the old value, and one of 200 or more all
                // of it.
                const double edge = std::min(std::abs(step), 200.0) / 200;
                for (int i = 0; i < 4; ++i) {
                    auto& sample = *blue.PixelAt(2 * x + i % 2, 2 * y + i / 2);
                    const double old = *before.PixelAt(2 * x + i % 2, 2 * y + i / 2);
                    sample = static_cast<float>(old * edge + sample * (1 - edge));
                }
            }
    }
};

TEST(GhostPattern, EqualsThePixelsOneByOne) {
    for (auto [cols, rows] : {std::pair(200, 60), {139, 41}, {96, 32}}) {
        auto chroma = Paint<FPixelClassFlt32RGB>(cols, rows, Noise(1000, 1500));
        // Three of four blue samples lie higher than the first.
        auto pattern = [noise = Noise(0, 300)](int x, int y, int) mutable {
            // Columns here are those of the blue plane. The jump of 4000 after column 150 gives
            // KeepEdges an edge to preserve.
            return (x % 2 || y % 2 ? 1200 : 1000) + noise() + (x > 150 ? 4000 : 0);
        };
        auto blue = Paint<FPixelClassFlt32Mono>(2 * cols, 2 * rows, pattern);
        // Both planes must start with the same noise, or the comparison means nothing.
        auto expected = Paint<FPixelClassFlt32Mono>(2 * cols, 2 * rows, pattern);
        Map map(cols, rows), expectedMap(cols, rows);
        Noise chance(0, 1);
        for (int y = 4; y < rows - 1; y += 4)
            for (int x = 16; x < cols - 1; x += 16)
                *map.PixelAt(x, y) = *expectedMap.PixelAt(x, y) = chance() < 0.15 ? 7 : chance() < 0.3 ? 5 : 0;

        std::vector<uint8_t> block(16 * map.Count() + 128);
        MEM_INFO memory(block.data(), block.size());
        Zt7RemoveGhostPattern(FullSamples{chroma, blue}, map, memory);
        PlainRemoval{chroma, expected, expectedMap}.Run();
        for (size_t i = 0; i < map.Count(); ++i) ASSERT_EQ(map.begin()[i], expectedMap.begin()[i]) << cols << ": " << i;
        for (size_t i = 0; i < blue.Count(); ++i)
            ASSERT_NEAR(blue.begin()[i], expected.begin()[i], 0.4) << cols << ": " << i;
    }
}

TEST(GhostPattern, WithoutABluePlaneOnlyTheMapIsRewritten) {
    Map map(96, 32);
    *map.PixelAt(48, 12) = 7;
    *map.PixelAt(64, 16) = 5;
    *map.PixelAt(16, 28) = 5;  // far from many ghosts
    Zt7RemoveGhostPatternLowRes(map);
    EXPECT_EQ(*map.PixelAt(48, 12), 253);
    // The window around this cell includes (48, 12). That cell now holds 253, which lacks the bit
    // that sets 7 apart from 5.
    EXPECT_EQ(*map.PixelAt(64, 16), 5);  // the one before no longer counts
    EXPECT_EQ(*map.PixelAt(16, 28), 5);
}

}  // namespace
