#include "cross/TavThreadBase.h"

#include <gtest/gtest.h>

#include <atomic>

namespace {

struct Worker : TavThreadBase {
    ~Worker() override { StopThread(); }
    bool IsNextJob() override { return waiting.exchange(false); }
    void DoThreadJob() override { ++done; }
    void OnJobCompleted() override {}

    std::atomic<bool> waiting = false;
    std::atomic<int> done = 0;
};

// However the worker and the main thread meet, also just as the worker falls asleep. A lost job hangs the test.
TEST(TavThreadBaseThreads, DoesEveryJob) {
    Worker worker;
    for (int i = 1; i <= 20000; ++i) {
        worker.waiting = true;
        worker.StartThreadJob();
        while (worker.done < i) {
        }
        if (i % 5000 == 0) worker.StopThread();
    }
    EXPECT_EQ(worker.done, 20000);
}

}  // namespace
