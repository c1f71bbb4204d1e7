/*
 * Draws small maps as text, runs the functions that clean, close, erode and dilate on them, and
 * compares the drawings that come out. Read stores 7 for a mark and Draw takes whatever lies above
 * 0 as one, so the tests do not depend on the value a function writes. The typed tests run for
 * 8-bit and float pixels alike.
 */
#include "Library/lib_PixelProc2/Src/Zt7BPatternCorrection/Morphology.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "tests/kit/Pictures.h"

using Drawing = std::vector<std::string>;

template <class Pixel>
static Picture<Pixel> Read(const Drawing& drawing) {
    return Paint<Pixel>(static_cast<int>(drawing[0].size()), static_cast<int>(drawing.size()), [&](int x, int y, int) {
        return drawing[static_cast<size_t>(y)][static_cast<size_t>(x)] == '#' ? 7 : 0;
    });
}

template <class Pixel>
static Drawing Draw(const Picture<Pixel>& map) {
    Drawing drawing(static_cast<size_t>(map.GetRows()));
    for (int y = 0; y < map.GetRows(); ++y)
        for (int x = 0; x < map.GetCols(); ++x) drawing[static_cast<size_t>(y)] += *map.PixelAt(x, y) > 0 ? '#' : '.';
    return drawing;
}

template <class Pixel>
class Morphology : public testing::Test {};
using Pixels = testing::Types<FPixelClass8Mono, FPixelClassFlt32Mono>;
TYPED_TEST_SUITE(Morphology, Pixels);

TYPED_TEST(Morphology, CleanClearsPixelsWithoutNeighbours) {
    // A diagonal neighbour is enough to stay: the marks at columns 5 and 4 of the third and fourth
    // rows keep each other. Those on the border stay without any neighbour.
    auto map = Read<TypeParam>({"#......", "...#...", ".#...#.", "....#..", ".......", "#.....#"});
    ImageClean(map);
    EXPECT_EQ(Draw(map), (Drawing{"#......", ".......", ".....#.", "....#..", ".......", "#.....#"}));
}

// A ring, a thin line with a gap, and a speck.
static const Drawing kShapes = {
    "..............",  //
    "..............",  //
    "..###.........",  //
    "..#.#...##.#..",  //
    "..###.........",  //
    "..............",  //
    "......#.......",  //
    "..............",  //
    "..............",
};

TYPED_TEST(Morphology, ElementsCloseShrinkAndGrow) {
    const int cross[] = {0, 1, 0, 1, 1, 1, 0, 1, 0}, left[] = {1, 0, 0}, pair[] = {1, 1};
    Drawing expected = kShapes;
    // The hole of the ring is filled, since growing sets it and the four pixels around it. The gap
    // in the line stays open, for the pixels above and below it are still empty after growing.
    expected[3] = "..###...##.#..";
    auto map = Read<TypeParam>(kShapes);
    Picture<TypeParam> closed(14, 9), shrunk(14, 9), grown(14, 9);
    ImageClose(map, closed, {cross, 3, 3});
    EXPECT_EQ(Draw(closed), expected);

    ImageErode(closed, shrunk, {cross, 3, 3});
    expected = Drawing(9, "..............");
    expected[3] = "...#..........";
    EXPECT_EQ(Draw(shrunk), expected);
    ImageDilate(shrunk, grown, {pair, 2, 1});  // of even sizes the last column counts for nothing
    EXPECT_EQ(Draw(grown), expected);
    // The element says where a pixel looks, not where it spreads: with the left entry set, column
    // 4 takes the mark of column 3, which moves it to the right.
    ImageDilate(shrunk, grown, {left, 3, 1});
    expected[3] = "....#.........";
    EXPECT_EQ(Draw(grown), expected);
}

TEST(Morphology3x3, CrossDoesWhatTheElementDoes) {
    const int cross[] = {0, 1, 0, 1, 1, 1, 0, 1, 0};
    auto first = Paint<FPixelClass8Mono>(
        37, 21, [random = Noise(-1, 1)](int, int, int) mutable { return std::max(random(), 0.0); });
    // Each function gets its own source, because the last check compares what the two leave behind
    // in them.
    auto same = Paint<FPixelClass8Mono>(37, 21, [&](int x, int y, int) { return *first.PixelAt(x, y); });
    Picture<FPixelClass8Mono> closed(37, 21), expected(37, 21);
    ImageClose3x3Cross(first, closed);
    ImageClose(same, expected, {cross, 3, 3});
    EXPECT_EQ(Draw(closed), Draw(expected));
    EXPECT_EQ(Draw(first), Draw(same));
}
