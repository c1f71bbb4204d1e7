#include "cross/TavThreadBase.h"

#include <gtest/gtest.h>

#include <QTest>
#include <atomic>

#include "tests/kit/MemoryShortage.h"

namespace {

struct Worker : TavThreadBase {
    ~Worker() override { StopThread(); }
    bool IsNextJob() override { return waiting.exchange(false); }
    void DoThreadJob() override { ++done; }
    void OnJobCompleted() override { ++told; }

    std::atomic<bool> waiting = false;
    std::atomic<int> done = 0;
    int told = 0;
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

TEST(TavThreadBaseThreads, SaysWhatTheWorkerIsAt) {
    Worker worker;
    EXPECT_EQ(worker.GetThreadStatus(), TavThreadBase::NotStarted);
    worker.StartThreadJob();
    while (worker.GetThreadStatus() != TavThreadBase::Idle) {
    }
    EXPECT_FALSE(worker.IsThreadTerminated());
    worker.StopThread();
    EXPECT_EQ(worker.GetThreadStatus(), TavThreadBase::Terminated);
    EXPECT_TRUE(worker.IsThreadTerminated());
}

// These two wait for notices. They are no suite for the thread sanitizer, which doesn't see the toolkit's own locks.
TEST(TavThreadBase, TellsOfAJobOnceThereIsMemory) {
    Worker worker;
    auto finishWithoutMemory = [&] {
        const MemoryShortage shortage(1);
        worker.waiting = true;
        worker.StartThreadJob();
        while (!shortage.WasFelt()) {
        }
    };
    worker.StartThreadJob();
    finishWithoutMemory();
    EXPECT_TRUE(QTest::qWaitFor([&] { return worker.told == 1; }));

    finishWithoutMemory();
    worker.StopThread();
    EXPECT_EQ(worker.done, 2);
}

TEST(TavThreadBase, StartsOnceThereIsAThread) {
    Worker worker;
    worker.waiting = true;
    {
        const ThreadShortage shortage;
        worker.StartThreadJob();
        EXPECT_TRUE(worker.waiting);
    }
    worker.StartThreadJob();
    EXPECT_TRUE(QTest::qWaitFor([&] { return worker.told == 1; }));
}

}  // namespace
