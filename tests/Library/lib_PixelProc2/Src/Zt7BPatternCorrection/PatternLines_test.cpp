/*
 * Checks one-dimensional steps on lines of pixels: finding runs above a limit, marking structure
 * across gaps, and keeping runs of the pattern clear of it. Marks turns segments, both ends
 * inclusive, into a line of 0 and 1, so inputs and expected masks are written alike.
 */
#include "Library/lib_PixelProc2/Src/Zt7BPatternCorrection/PatternLines.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::Field;

static std::vector<uint8_t> Marks(int length, std::initializer_list<Segment> runs) {
    std::vector<uint8_t> marks(static_cast<size_t>(length));
    for (auto [first, last] : runs) std::fill(marks.begin() + first, marks.begin() + last + 1, uint8_t{1});
    return marks;
}

TEST(PatternLines, SegmentsAreAppendedInOrder) {
    // Starts with one segment to show that earlier ones are kept. The limit is exclusive, so a
    // value of 2 does not belong to a run, and a run that reaches the end of the line is closed
    // too.
    std::vector<Segment> segments = {{7, 7}};
    const float values[] = {3, 2, 1, 2.5f, 0, 2, 3};
    GetConsecutiveSegments(std::span<const float>(values), 2.0f, segments);
    auto is = [](int first, int last) { return AllOf(Field(&Segment::first, first), Field(&Segment::last, last)); };
    EXPECT_THAT(segments, ElementsAre(is(7, 7), is(0, 0), is(3, 3), is(6, 6)));
}

TEST(PatternLines, StructureIsMarkedAcrossItsGaps) {
    // The gap of 99 pixels from 30 to 128 is bridged, the 100 from 30 to 129 are not. In that last
    // case the run of three pixels is dropped, while those of ten and four stay.
    const struct {
        std::initializer_list<Segment> contrast;
        float level;
        std::initializer_list<Segment> expected;
    } cases[] = {
        {{{20, 29}}, 400, {}},  // a single edge
        {{{20, 29}, {80, 80}}, 400, {{20, 80}}},
        {{{20, 29}, {80, 80}}, 350, {}},  // darker, it takes more contrast
        {{{20, 29}, {129, 129}}, 400, {{20, 129}}},
        {{{20, 29}, {130, 132}, {290, 293}}, 400, {{20, 29}, {290, 293}}},
    };
    for (const auto& c : cases) {
        std::vector<float> contrast, level(300, c.level);
        for (uint8_t mark : Marks(300, c.contrast)) contrast.push_back(mark ? 0.1f : 0.05f);
        std::vector<uint8_t> mask(300);
        DetectSmallScaleContrast1D(mask, contrast, level);
        EXPECT_EQ(mask, Marks(300, c.expected)) << &c - cases;
    }
}

TEST(PatternLines, RunsOfThePatternAreKeptClearOfStructure) {
    enum Around { None, All };
    // Alone, the run from 50 to 54 loses a pixel at both ends, and a run of four is too short
    // where long runs are asked for. The limit for structure lies between 45 and 46 of 61, or
    // 0.738 and 0.754.
    const struct {
        std::initializer_list<Segment> flags, structure;
        bool longRuns;
        std::initializer_list<Segment> alone,
            amongFlags;  // what stays, by the line's own neighbours and by other lines
    } cases[] = {
        {{{50, 54}}, {}, true, {{51, 53}}, {{50, 54}}},
        {{{50, 53}}, {}, true, {}, {}},
        {{{50, 51}}, {}, false, {}, {{50, 51}}},
        {{{50, 59}}, {{52, 53}}, true, {{51, 51}, {54, 58}}, {{50, 59}}},
        {{{50, 70}}, {{52, 60}}, true, {{50, 70}}, {{50, 70}}},
        {{{50, 70}}, {{0, 99}}, true, {}, {}},
        {{{50, 70}}, {{40, 85}}, true, {}, {}},                  // 46 of 61
        {{{50, 70}}, {{40, 84}}, true, {{50, 70}}, {{50, 70}}},  // 45 of 61
        {{{0, 4}}, {{0, 28}}, true, {}, {{0, 4}}},               // fewer than 30
    };
    for (const auto& c : cases) {
        const std::vector<uint8_t> flags = Marks(100, c.flags), structure = Marks(100, c.structure);
        std::vector<uint8_t> mask(100);
        RefineBPattern(mask, flags, structure, c.longRuns);
        EXPECT_EQ(mask, Marks(100, c.alone)) << &c - cases;

        const std::vector<uint8_t> all(100, 1);
        // Clears the marks of the first call, which could otherwise pass for results of the
        // second.
        std::ranges::fill(mask, uint8_t{0});
        RefineBPatternMulti(mask, {all, all, flags, all, all}, structure, c.longRuns);
        EXPECT_EQ(mask, Marks(100, c.amongFlags)) << &c - cases;
    }

    const std::vector<uint8_t> flags = Marks(100, {{50, 59}}), none(100);
    std::vector<uint8_t> mask(100);
    // One line without flags is enough for structure to count: 52 and 53 are taken out, whereas
    // neighbours that all agreed kept 50 to 59 whole.
    RefineBPatternMulti(mask, {flags, flags, flags, flags, none}, Marks(100, {{52, 53}}), true);
    EXPECT_EQ(mask, Marks(100, {{50, 51}, {54, 59}}));
}
