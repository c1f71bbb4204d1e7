/*
 * Runs work over the rows of a picture in bands and checks what the pool of workers promises its
 * callers. A band knows its first and last row, both inclusive, and bodies count what they see in
 * atomics that are read once the call is back. Further tests cover the floating-point mode, merged
 * sums, exceptions, threads that cannot start, and nested calls. ShutDownPixWorkers empties the
 * pool where workers have to start anew.
 */
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"

#include <gmock/gmock.h>
#include <immintrin.h>

#include <atomic>
#include <cfenv>
#include <chrono>
#include <stdexcept>
#include <thread>

#include "tests/kit/MemoryShortage.h"
#include "tests/kit/Process.h"

namespace {

TEST(DoThreadedPixThreads, BandsCoverEachRowOnceAndWorkersKeepToTheirIndex) {
    // rows is the end, not a count: 4 to 10 leaves 6 rows and so at most 6 bands, and a start of
    // 10 with an end of 4 leaves none. Zero workers count as one.
    struct {
        uint32_t startRow, rows, workers, mostBands;
    } const cases[] = {{0, 10, 4, 10}, {0, 10, 1, 1}, {0, 3, 8, 3},     {4, 10, 4, 6},  {0, 10, 0, 1},
                       {0, 0, 4, 0},   {10, 4, 4, 0}, {7, 1000, 3, 99}, {0, 5000, 1, 1}};
    for (const auto& c : cases) {
        struct {
            std::vector<std::atomic<int>> rows, running;
            std::atomic<uint32_t> bands = 0;
        } seen = {std::vector<std::atomic<int>>(c.rows), std::vector<std::atomic<int>>(std::max(c.workers, 1u))};
        // Captures nothing and reaches the counters through params. The old value of running must
        // be 0, or two bands would be using one worker index at the same time.
        auto note = [](void* record) {
            auto band = static_cast<PixBandRecord*>(record);
            auto found = static_cast<decltype(seen)*>(band->params);
            EXPECT_EQ(band->firstMap, band->secondMap);
            EXPECT_EQ(found->running.at(band->workerIndex)++, 0);
            for (uint32_t y = band->firstRow; y <= band->lastRow; y++) found->rows.at(y)++;
            found->bands++;
            found->running[band->workerIndex]--;
        };
        int map = 0;
        DoThreadedPixZoom(note, &map, &map, c.rows, &seen, c.workers, c.startRow);
        for (uint32_t y = 0; y < c.rows; y++) EXPECT_EQ(seen.rows[y], y >= c.startRow) << y;
        EXPECT_LE(seen.bands, c.mostBands) << c.startRow << " to " << c.rows << " on " << c.workers;
    }
}

TEST(DoThreadedPixThreads, ALongBandHoldsUpNoOthers) {
    if (NumSysCores() == 1) GTEST_SKIP() << "There is nobody else.";
    constexpr int kRows = 32;
    std::atomic<int> others = 0;
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(20);
    ForRowBands(kRows, 2, [&](int first, int last) {
        if (first > 0) others += last - first + 1;
        // The first band waits until the others have taken 24 of 32 rows. Were the rows simply
        // halved between two workers, the others would stop at 16 and the wait would last its full
        // 20 seconds.
        while (first == 0 && others < kRows * 3 / 4 && std::chrono::steady_clock::now() < end)
            std::this_thread::yield();
    });
    EXPECT_LT(std::chrono::steady_clock::now(), end);
}

// The host rounds down and drops small numbers, and the workers start meanwhile.
TEST(DoThreadedPixThreads, BandsComputeInTheDefaultMode) {
    ShutDownPixWorkers();
    fesetround(FE_DOWNWARD);
    _mm_setcsr(_mm_getcsr() | 0x8040);
    const uint32_t host = _mm_getcsr();
    std::atomic<int> wrong = 0;
    ForRowBands(1000, 8, [&](int, int) {
        // volatile keeps the divisions for run time. Rounding down changes the last bit of 2 / 3,
        // and 1e-38 / 3 lies below the smallest normal float, so it turns into 0 where such
        // numbers are dropped.
        volatile float two = 2, three = 3, tiny = 1e-38f;
        wrong += two / three != 2 / 3.f || tiny / three == 0;
    });
    EXPECT_EQ(_mm_getcsr(), host);
    fesetenv(FE_DFL_ENV);
    EXPECT_EQ(wrong, 0);
}

TEST(DoThreadedPixThreads, AddsTheSumsOfAllWorkers) {
    std::vector<int32_t> histogram(256, 1000);
    histogram[7] = INT32_MAX;
    auto count = [](void* record) {
        auto band = static_cast<PixBandRecord*>(record);
        for (uint32_t row = band->firstRow; row <= band->lastRow; row++) band->partialSums[row % 256]++;
    };
    DoThreadedPixWithSumUpPart(count, nullptr, nullptr, 2560, nullptr, 8, histogram);
    // 2560 rows add 10 to each of 256 entries, on top of what was there. INT32_MAX + 10 wraps
    // round to INT32_MIN + 9.
    EXPECT_EQ(histogram[7], INT32_MIN + 9);
    histogram[7] = 1010;
    EXPECT_THAT(histogram, testing::Each(1010));
}

TEST(DoThreadedPixThreads, AFailedBandReachesTheCallerWhenAllBandsAreDone) {
    std::atomic<int> done = 0;
    auto fail = [&](int first, int last) {
        done += last - first + 1;
        // The band with row 7 ends on an odd row, so at least one fails however the rows are
        // divided; done must still grow by 8 per call.
        if (last % 2) throw std::runtime_error("band");
    };
    for (uint32_t workers : {1u, 8u}) EXPECT_THROW(ForRowBands(8, workers, fail), std::runtime_error) << workers;
    EXPECT_EQ(done, 16);
}

TEST(DoThreadedPixThreads, WorkersThatCannotStartDoSoLater) {
    std::atomic<int> rows = 0;
    auto count = [&](int first, int last) { rows += last - first + 1; };
    ForRowBands(100, 8, count);
    ShutDownPixWorkers();
    const size_t threads = ThreadCount();
    {
        const MemoryShortage shortage(3);
        ForRowBands(100, 8, count);
    }
    ForRowBands(100, 8, count);
    EXPECT_EQ(rows, 300);
    // The calling thread works too, so the pool has one thread less than there are cores: 3 on a
    // machine with 4, although 8 workers were asked for.
    EXPECT_EQ(ThreadCount(), threads + NumSysCores() - 1);
}

// Several threads fan out, their bands do so again, and the workers are sent home again and again meanwhile.
TEST(DoThreadedPixThreads, FansOutFromEveryThreadAndFromInsideBands) {
    constexpr int kCallers = 4, kRounds = 100, kRows = 16;
    std::atomic<int> rows = 0, running = kCallers;
    std::vector<std::thread> callers;
    for (int i = 0; i < kCallers; i++) {
        callers.emplace_back([&] {
            for (int round = 0; round < kRounds; round++) {
                ForRowBands(8, 8, [&](int first, int last) {
                    for (int y = first; y <= last; y++)
                        ForRowBands(kRows, 8, [&](int from, int to) { rows += to - from + 1; });
                });
            }
            // Falls after the caller's last round, so the shutdowns go on for as long as a caller
            // fans out.
            running--;
        });
    }
    while (running) ShutDownPixWorkers();
    for (std::thread& caller : callers) caller.join();
    EXPECT_EQ(rows, kCallers * kRounds * 8 * kRows);
}

}  // namespace
