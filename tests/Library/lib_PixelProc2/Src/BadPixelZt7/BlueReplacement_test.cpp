/*
 * Checks two passes that fill listed defects of the blue plane and share a map of marks. The first
 * works on isolated defects and leaves marks for those that wait; the second fills defects with
 * few good neighbours and heeds the marks, so the order of the calls matters. A table of cases
 * covers kinds, classes, borders and a smaller readout, and a block of adjoining defects shows the
 * waiting.
 */
#include "Library/lib_PixelProc2/Src/BadPixelZt7/BlueReplacement.h"

#include <gtest/gtest.h>

#include "tests/kit/Pictures.h"

using namespace FPixelProc2;

namespace {

constexpr int kSize = 40;

// A pattern that repeats every five columns and every four rows, so that a search finds what belongs to a place.
double Pattern(int x, int y, int) { return 1000 + 300 * (x % 5) + 100 * (y % 4); }

struct Case {
    const char* what;
    double (*show)(int, int, int);
    uint16_t flags;
    float expected;  // of a pixel of 9000
    // In these cases 1 stands for a filled pixel, 2 for an ordinary defect left as it was, and 0
    // for a dark pair or one that is only listed.
    uint8_t mark;    // afterwards
    int x = 18, y = 18, shift = 0;
};

}  // namespace

TEST(BlueReplacement, FillsListedPixels) {
    auto flat = [](int, int y, int) { return 1000.0 + y; };
    // Bits 0 to 7 name the good neighbours, three of them in kFew, and bits 13 and 14 hold the
    // kind of defect.
    constexpr uint16_t kFew = 0b01001010, kNotDirectional = 1 << 13, kPair = 2 << 13, kListedOnly = 3 << 13;
    constexpr uint16_t kClass = 2 << 8, kLowClass = 1 << 8;
    // 18 % 5 = 3 and 18 % 4 = 2 make this 1000 + 900 + 200 = 2100.
    const auto pattern = static_cast<float>(Pattern(18, 18, 0));
    const Case cases[] = {
        {"isolated, flat", flat, 255 | kClass, 1018, 1},
        {"isolated, textured", Pattern, 255 | kClass, pattern, 1},
        {"few neighbours, flat", flat, kFew | kClass, 1018, 1},
        {"few neighbours, textured", Pattern, kFew | kClass, pattern, 1},
        {"few neighbours, not directional", Pattern, kFew | kClass | kNotDirectional, pattern, 1},
        {"not directional", flat, 255 | kClass | kNotDirectional, 9000, 2},
        {"dark pair", flat, 255 | kClass | kPair, 9000, 0},
        {"listed only", flat, kFew | kClass | kListedOnly, 9000, 0},
        {"of a lower class", flat, 255 | kLowClass, 9000, 2},
        {"few, of a lower class", flat, kFew | kLowClass, 9000, 2},
        {"first place", flat, 255 | kClass, 1011, 1, 11, 11},
        {"before it", flat, 255 | kClass, 9000, 2, 10, 11},
        {"last place", flat, kFew | kClass, 1028, 1, 28, 28},
        {"behind it", flat, kFew | kClass, 9000, 2, 28, 29},
        {"smaller readout", flat, 255 | kClass, 1018, 1, 18, 18, 30},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        auto plane = Paint<FPixelClassFlt32Mono>(kSize, kSize, c.show);
        Picture<FPixelClass8Mono> marks(kSize, kSize);
        *plane.PixelAt(c.x, c.y) = 9000;
        // The list keeps the places of the larger readout, and one step of the shift is two pixels
        // of the plane: with 30, row 18 is listed as 78.
        const FBadPixelLumaZt7 record = {static_cast<uint16_t>(c.y + 2 * c.shift),
                                         static_cast<uint16_t>(c.x + 2 * c.shift), c.flags};
        const DefectSelection selection{2, {c.shift, c.shift, {}, 0}};
        BadPixelDirectionalCorrectionSingleBlueZt7(plane, {&record, 1}, selection, &marks);
        ReplaceBadPixelsBlueZt7(plane, {&record, 1}, selection, &marks);
        EXPECT_EQ(*plane.PixelAt(c.x, c.y), c.expected);
        EXPECT_EQ(*marks.PixelAt(c.x, c.y), c.mark);
    }
}

TEST(BlueReplacement, LeavesOutDefectsThatWait) {
    // Only the one on the left knows a good pixel: those in the middle are surrounded.
    std::vector<FBadPixelLumaZt7> defects;
    auto plane = Paint<FPixelClassFlt32Mono>(kSize, kSize, Flat{1000});
    Picture<FPixelClass8Mono> marks(kSize, kSize);
    for (uint16_t row = 18; row < 21; ++row) {
        for (uint16_t col = 18; col < 21; ++col) {
            defects.push_back({row, col, 1});
            *plane.PixelAt(col, row) = 5000;
        }
    }
    // None of the nine has all its neighbours, so this call fills nothing and only leaves the
    // marks that the next one reads.
    BadPixelDirectionalCorrectionSingleBlueZt7(plane, defects, {}, &marks);
    // The centre is put ahead of the corner, whose pixel is then still bad; the other way round
    // the centre could borrow the corner's new value.
    const std::vector<FBadPixelLumaZt7> centreFirst = {defects[4], defects[0]};
    ReplaceBadPixelsBlueZt7(plane, centreFirst, {}, &marks);
    EXPECT_EQ(*plane.PixelAt(19, 19), 5000);
    EXPECT_EQ(*plane.PixelAt(18, 18), 1000);

    // Without a map nothing waits, and only the second pass works.
    *plane.PixelAt(12, 12) = 5000;
    // The mask decides which pass is responsible: 255 belongs to the first, which does nothing
    // without a map, and 1 to the second.
    const FBadPixelLumaZt7 few = {12, 12, 1}, isolated = {12, 12, 255};
    BadPixelDirectionalCorrectionSingleBlueZt7(plane, {&isolated, 1}, {}, nullptr);
    EXPECT_EQ(*plane.PixelAt(12, 12), 5000);
    ReplaceBadPixelsBlueZt7(plane, {&few, 1}, {}, nullptr);
    EXPECT_EQ(*plane.PixelAt(12, 12), 1000);
}
