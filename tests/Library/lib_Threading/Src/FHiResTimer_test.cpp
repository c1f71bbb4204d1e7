/*
 * Takes a timer through two intervals: Total adds them up, while Interval gives the one that was
 * stopped last and 0 until the first one has ended.
 */
#include "Library/lib_Threading/Src/FHiResTimer.h"

#include <gtest/gtest.h>

#include "Library/lib_Threading/Src/FIThread.h"

namespace {

TEST(FHiResTimer, AddsUpItsIntervals) {
    FHiResTimer timer;
    timer.Stop();
    EXPECT_EQ(timer.Total(), 0);
    EXPECT_EQ(timer.ClickFreq(), 0);

    timer.Start();
    FSleep(20);
    timer.Start();  // keeps running from the first start
    EXPECT_GE(timer.Total(), 0.02);
    EXPECT_EQ(timer.Interval(), 0);
    timer.Stop();
    double first = timer.Interval();
    EXPECT_GE(first, 0.02);

    timer.Start();
    FSleep(5);
    timer.Stop();
    // A second Stop must add nothing, or the total below would no longer be the sum.
    timer.Stop();
    EXPECT_GE(timer.Interval(), 0.005);
    EXPECT_EQ(timer.Total(), first + timer.Interval());
    EXPECT_GE(timer.Elapsed(), timer.Interval());
}

}  // namespace
