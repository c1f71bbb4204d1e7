/*
 * Checks that the array tests every index and that it can insert, find and append, even itself. A
 * failed index throws an exception with a fixed text.
 */
#include "Library/lib_Util/Src/FArray.h"

#include <gtest/gtest.h>

#include <string>

namespace {

// Returns what was thrown as one line, so a test can compare the class name and the reason
// together; "nothing" means that no exception came.
template <class Action>
std::string WhyThrown(Action action) {
    try {
        action();
    } catch (const FException& exception) {
        return exception.What() + std::string(": ") + exception.Why();
    }
    return "nothing";
}

TEST(FArray, ChecksEveryIndex) {
    FArray<int> array;
    EXPECT_EQ(WhyThrown([&] { array[0]; }), "FArrayException: Index out of range.");
    array.Add(1);
    EXPECT_THROW(array[-1], FArrayException);
    EXPECT_THROW(array.RemoveAt(1), FArrayException);
    EXPECT_EQ(array[0], 1);
}

TEST(FArray, InsertsFindsAndAppendsItself) {
    FArray<std::string> array;
    // A position behind the end means the end, so no gap arises and "b" becomes the first element.
    array.InsertAt(5, "b");
    array.InsertAt(0, "a");
    array.Append(array);
    EXPECT_EQ(std::vector<std::string>(array.begin(), array.end()), (std::vector<std::string>{"a", "b", "a", "b"}));
    EXPECT_EQ(array.Find("b"), 1u);
    // This value means not found.
    EXPECT_EQ(array.Find("c"), 0xFFFFFFFFu);
    array.RemoveAt(0);
    EXPECT_EQ(array.Find("a"), 1u);
}

}  // namespace
