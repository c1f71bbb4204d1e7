#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"

#include <gmock/gmock.h>

#include <array>
#include <atomic>
#include <stdexcept>
#include <thread>

namespace {

using Band = std::array<uint32_t, 2>;

TEST(DoThreadedPixThreads, CutsEqualBandsAndGivesTheRestToTheLast) {
    struct {
        uint32_t startRow, rows, workers;
        std::vector<Band> bands;
    } const cases[] = {
        {0, 10, 4, {{0, 1}, {2, 3}, {4, 5}, {6, 9}}},
        {0, 10, 1, {{0, 9}}},
        {0, 3, 8, {{0, 0}, {1, 1}, {2, 2}}},
        {4, 10, 4, {{4, 4}, {5, 5}, {6, 6}, {7, 9}}},
        {0, 10, 0, {{0, 9}}},
        {0, 0, 4, {}},
        {10, 4, 4, {}},
    };
    for (const auto& c : cases) {
        std::vector<Band> bands(c.bands.size());
        auto note = [](void* record) {
            auto band = static_cast<PixBandRecord*>(record);
            EXPECT_EQ(band->firstMap, band->secondMap);
            static_cast<std::vector<Band>*>(band->params)->at(band->workerIndex) = {band->firstRow, band->lastRow};
        };
        int map = 0;
        DoThreadedPixZoom(note, &map, &map, c.rows, &bands, c.workers, c.startRow);
        EXPECT_EQ(bands, c.bands) << c.startRow << " to " << c.rows << " on " << c.workers;
    }
}

TEST(DoThreadedPixThreads, AddsTheSumsOfAllWorkers) {
    std::vector<int32_t> histogram(256, 1000);
    histogram[7] = INT32_MAX;
    auto count = [](void* record) {
        auto band = static_cast<PixBandRecord*>(record);
        for (uint32_t row = band->firstRow; row <= band->lastRow; row++) band->partialSums[row % 256]++;
    };
    DoThreadedPixWithSumUpPart(count, nullptr, nullptr, 2560, nullptr, 8, histogram);
    EXPECT_EQ(histogram[7], INT32_MIN + 9);
    histogram[7] = 1010;
    EXPECT_THAT(histogram, testing::Each(1010));
}

TEST(DoThreadedPixThreads, AFailedBandReachesTheCallerWhenAllBandsAreDone) {
    std::atomic<int> done = 0;
    auto fail = [&](int, int last) {
        done++;
        if (last % 2) throw std::runtime_error("band");
    };
    for (uint32_t workers : {1u, 8u}) EXPECT_THROW(ForRowBands(8, workers, fail), std::runtime_error) << workers;
    EXPECT_EQ(done, 9);
}

// Several threads fan out, their bands do so again, and the workers are sent home again and again meanwhile.
TEST(DoThreadedPixThreads, FansOutFromEveryThreadAndFromInsideBands) {
    constexpr int kCallers = 4, kRounds = 100, kRows = 16;
    std::atomic<int> rows = 0, running = kCallers;
    std::vector<std::thread> callers;
    for (int i = 0; i < kCallers; i++) {
        callers.emplace_back([&] {
            for (int round = 0; round < kRounds; round++) {
                ForRowBands(kRows, 8, [&](int, int) {
                    ForRowBands(kRows, 8, [&](int first, int last) { rows += last - first + 1; });
                });
            }
            running--;
        });
    }
    while (running) ShutDownPixWorkers();
    for (std::thread& caller : callers) caller.join();
    EXPECT_EQ(rows, kCallers * kRounds * 8 * kRows);
}

}  // namespace
