/*
 * Checks the mutex, its holder, the event and the wait for one of several objects, first in a
 * single thread and then with four workers. Waiting on an event uses it up, waiting on a mutex
 * does not take it, and timeouts are given in milliseconds.
 */
#include "Library/lib_Threading/Src/FSyncObject.h"

#include <gtest/gtest.h>

#include <thread>
#include <vector>

#include "Library/lib_Threading/Src/FHiResTimer.h"

namespace {

TEST(FMutex, IsTakenOnceAndGivenBackByAnybody) {
    FMutex mutex;
    EXPECT_TRUE(mutex.Wait(0));  // looks, but does not take
    EXPECT_TRUE(mutex.Lock(0));
    EXPECT_FALSE(mutex.Lock(0));
    EXPECT_FALSE(mutex.Lock(-2));
    mutex.Unlock();
    // A second Unlock does not add up: afterwards one Lock succeeds and the next one fails.
    mutex.Unlock();
    EXPECT_TRUE(mutex.Lock(0));
    EXPECT_FALSE(mutex.Lock(0));
}

TEST(FMutexHolder, GivesBackOnlyWhatItTook) {
    FMutex mutex;
    {
        FMutexHolder holder(mutex, 0), second(mutex, 0);
        EXPECT_TRUE(holder);
        EXPECT_FALSE(second);
        // The right to unlock moves along; the mutex stays taken until the block ends and is free
        // after it.
        second = std::move(holder);
        EXPECT_TRUE(second);
        EXPECT_FALSE(mutex.IsSet());
    }
    EXPECT_TRUE(mutex.IsSet());
}

TEST(FEvent, AWaitClearsIt) {
    FEvent event;
    event.Set();
    // Two calls of Set are worth one wait, not two.
    event.Set();
    EXPECT_TRUE(event.Wait(0));
    EXPECT_FALSE(event.Wait(0));
    event.Set();
    event.Clear();
    EXPECT_FALSE(event.IsSet());
}

TEST(FEvent, WaitsTheWholeTimeOut) {
    FEvent event;
    FHiResTimer timer;
    timer.Start();
    EXPECT_FALSE(event.Wait(50));
    EXPECT_GE(timer.Elapsed(), 0.050);
}

TEST(FSyncObject, TheFirstOfManyThatIsSet) {
    FEvent events[3];
    FSyncObject* objects[] = {&events[0], &events[1], &events[2]};
    // Nothing is set, and the call answers -1 although -1 is also its timeout.
    EXPECT_EQ(WaitForAnyObject(objects, 3, -1), -1);
    events[1].Set();
    events[2].Set();
    EXPECT_EQ(WaitForAnyObject(objects, 3, -1), 1);
    // Unlike a wait on the event itself, finding it here does not clear it.
    EXPECT_TRUE(events[1].IsSet());
    EXPECT_EQ(WaitForAnyObject(objects, 0, -1), -1);
}

TEST(FSyncObjectThreads, AMutexGuardsAndEventsHandOverOneByOne) {
    constexpr int Threads = 4, Rounds = 200;
    FMutex mutex;
    FEvent work, done;
    int sum = 0;
    std::vector<std::thread> threads;
    for (int i = 0; i < Threads; ++i) {
        threads.emplace_back([&] {
            for (int round = 0; round < Rounds; ++round) {
                // Odd rounds wait with -1, even ones with a limit of a minute, so both ways of
                // waiting meet the same handover.
                EXPECT_TRUE(work.Wait(round % 2 ? -1 : 60000));
                mutex.Lock();
                ++sum;
                mutex.Unlock();
                done.Set();
            }
        });
    }
    // Each step wakes one worker and waits for its answer before the next, 800 times in all. If
    // one Set let two workers through, the sum would run ahead of i.
    for (int i = 1; i <= Threads * Rounds; ++i) {
        work.Set();
        ASSERT_TRUE(done.Wait(60000));
        FMutexHolder holder(mutex, -1);
        ASSERT_EQ(sum, i);  // each Set let one waiter through
    }
    for (std::thread& thread : threads) thread.join();
}

}  // namespace
