/*
 * Checks a thread from its creation to Destroy: its exit value, the floating-point mode it begins
 * in, and that Destroy waits for the function. Tests poll HasExited before they read the exit
 * value, and Destroy sets the caller's pointer to null.
 */
#include "Library/lib_Threading/Src/FIThread.h"

#include <gtest/gtest.h>

#include <cfenv>

#include "Library/lib_Threading/Src/FSyncObject.h"

namespace {

TEST(FIThreadThreads, TellsHowItsFunctionEnded) {
    // Both functions first wait for the event, so the thread is certain to be running while that
    // is checked. The second one throws a bool, which shows that the exception need not be of a
    // special class.
    struct {
        int (*function)(void*);
        int exitValue;
    } const cases[] = {
        {[](void* go) { return static_cast<FEvent*>(go)->Wait(-1) ? 7 : 0; }, 7},
        {[](void* go) -> int { throw static_cast<FEvent*>(go)->Wait(-1); }, FIThread::kEndedByException},
    };
    for (const auto& [function, exitValue] : cases) {
        FEvent go;
        FIThread* thread = FIThread::Create(function, &go, FIThread::Normal);
        EXPECT_FALSE(thread->HasExited());
        EXPECT_EQ(thread->GetExitValue(), FIThread::kRunning);
        go.Set();
        while (!thread->HasExited()) FSleep(1);
        EXPECT_EQ(thread->GetExitValue(), exitValue);
        FIThread::Destroy(thread);
        EXPECT_EQ(thread, nullptr);
    }
}

TEST(FIThreadThreads, BeginsInTheDefaultFloatingPointMode) {
    // The rounding mode is changed only around Create; a thread that took over its creator's mode
    // would return FE_DOWNWARD.
    fesetround(FE_DOWNWARD);
    FIThread* thread = FIThread::Create([](void*) { return fegetround(); }, nullptr, FIThread::Normal);
    fesetround(FE_TONEAREST);
    while (!thread->HasExited()) FSleep(1);
    EXPECT_EQ(thread->GetExitValue(), FE_TONEAREST);
    FIThread::Destroy(thread);
}

TEST(FIThreadThreads, DestroyWaitsForTheFunction) {
    bool ended = false;
    auto slow = [](void* flag) {
        FIThread::Sleep(0.02);
        *static_cast<bool*>(flag) = true;
        return 0;
    };
    FIThread* thread = FIThread::Create(slow, &ended, FIThread::Normal);
    FIThread::Destroy(thread);
    EXPECT_TRUE(ended);
    // The pointer is null by now, and destroying it again must do nothing.
    FIThread::Destroy(thread);
}

}  // namespace
