/*
 * Runs flat tables of 16-bit words through two converters that must yield the same records, then
 * checks how a selection limits a mask. A table row is its number, pairs of column and flags, and
 * a zero; a zero in place of a row number ends the table, so the nines after it are not read.
 */
#include "Library/lib_PixelProc2/Src/BadPixelZt7/DefectTables.h"

#include <gtest/gtest.h>

#include <array>

using FPixelProc2::FBadPixelZt7;

TEST(DefectTables, ListPixelsRowByRow) {
    using Records = std::vector<std::array<uint16_t, 3>>;
    struct {
        std::vector<uint16_t> table;
        Records expected;
    } cases[] = {
        {{120, 35, 7, 40, 8, 0, 500, 6, 9, 0, 0}, {{120, 35, 7}, {120, 40, 8}, {500, 6, 9}}},
        {{120, 35, 7, 0, 500, 6, 9, 0, 0}, {{120, 35, 7}, {500, 6, 9}}},  // the first row has a single one
        {{120, 35, 7, 0, 130, 0, 140, 1, 2, 0, 0, 9, 9, 9}, {{120, 35, 7}, {140, 1, 2}}},
        {{120, 35, 7, 40, 8}, {{120, 35, 7}, {120, 40, 8}}},  // cut off
        {{120, 35, 7, 40}, {{120, 35, 7}}},
        {{120}, {}},
        {{}, {}},
    };
    for (const auto& c : cases) {
        // One record is there beforehand; the returned count must leave it out, while the size
        // includes it.
        std::vector<FPixelProc2::FBadPixelLumaZt7> luma = {{1, 2, 3}};
        EXPECT_EQ(ConvertTabletoZt6Format(c.table, luma), c.expected.size());
        ASSERT_EQ(luma.size(), c.expected.size() + 1);  // appended
        Records chroma;
        for (const FBadPixelZt7& r : CreateChromaBadpixelTable(c.table)) chroma.push_back({r.row, r.col, r.flags});
        EXPECT_EQ(chroma, c.expected);
    }
}

TEST(DefectTables, MasksCanBeMadeSmaller) {
    // An entry of 0 and an index past the end both leave the given mask; 31 lowers 255 but not 7,
    // and 400 cannot raise 255.
    const uint32_t masks[] = {0, 31, 400};
    const FPixelProc2::DefectSelection selection{0, {}, masks};
    EXPECT_EQ(selection.Mask(0, 255), 255u);
    EXPECT_EQ(selection.Mask(1, 255), 31u);
    EXPECT_EQ(selection.Mask(1, 7), 7u);
    EXPECT_EQ(selection.Mask(2, 255), 255u);
    EXPECT_EQ(selection.Mask(3, 255), 255u);
}
