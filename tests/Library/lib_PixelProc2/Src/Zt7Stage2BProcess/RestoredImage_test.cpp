/*
 * Checks RestoredImage against PlainRestore, and ApplyRawResidual against numbers worked out by
 * hand. The first test restores rows in pairs into two ResidualRow buffers and compares them
 * without tolerance, once for each adder that GetRestorationAdders offers. Inside the border the
 * expected values come from PlainRestore, in the border they are 0.
 */
#include "Library/lib_PixelProc2/Src/Zt7Stage2BProcess/RestoredImage.h"

#include <gtest/gtest.h>

#include "tests/Library/lib_PixelProc2/Src/Zt7Stage2BProcess/PlainLuma.h"
#include "tests/kit/Pictures.h"

TEST(RestoredImage, EqualsThePlainLoopInsideABlackBorder) {
    for (FSize size : {FSize(54, 22), FSize(37, 21)})
        for (double level : {300.0, 4000.0, 30000.0})
            for (int i = 0; i < 3 * static_cast<int>(GetRestorationAdders().size()); ++i) {
                // i runs through three kinds for each adder: 0 is plain, 1 level-adaptive and 2
                // composed, so i / 3 picks the adder.
                const int kind = i % 3;
                const int cols = size.GetCols(), rows = size.GetRows();
                const ColorEncoding encoding{kind == 2, 9000};
                const auto stage1 = Paint<FPixelClassFlt32RGB>(cols / 2, rows / 2, Noise(-20, level));
                const auto stage2 = Paint<FPixelClassFlt32RGB>(cols / 2, rows / 2, Noise(-20, 3 * level, 2));
                // With 21 rows the last pair begins at row 20 and also asks for row 21, hence the
                // extra row.
                const auto guide = Paint<FPixelClass48RGB>(cols + 16, rows + 1, Noise(0, level, 3));
                const auto blue = Paint<FPixelClassFlt32Mono>(cols + 16, rows + 1, Noise(-20, level, 4));
                const RestorationWeights weights(kind == 1);
                const RestorationInput input{stage1, stage2, encoding, weights};
                RestoredImage restored(input, size, GetRestorationAdders()[i / 3]);
                ResidualRow upper(cols), lower(cols);
                for (int y = 0; y < rows; ++y) {
                    if (y % 2 == 0)
                        restored.Restore(y, {guide.GetRowPtr(y), guide.GetRowPtr(y + 1)},
                                         {&blue.GetRowPtr(y)->v, &blue.GetRowPtr(y + 1)->v}, {&upper, &lower});
                    const ResidualRow& row = y % 2 ? lower : upper;
                    for (int x = 0; x < cols; ++x) {
                        PlainRestored expected{{}, 0};
                        // The border is not symmetrical: of 22 rows 5 to 17 are restored, so five
                        // are black above and four below.
                        if (x >= 5 && x < cols - 5 && y >= 5 && y <= rows - 5)
                            expected = PlainRestore(stage1, stage2, *guide.PixelAt(x, y), *blue.PixelAt(x, y), x, y,
                                                    encoding, kind == 1);
                        ASSERT_EQ(row[ResidualRow::Red][x], expected.color.r) << kind << ": " << x << ", " << y;
                        ASSERT_EQ(row[ResidualRow::Green][x], expected.color.g) << kind << ": " << x << ", " << y;
                        ASSERT_EQ(row[ResidualRow::Blue][x], expected.color.b) << kind << ": " << x << ", " << y;
                        ASSERT_EQ(row[ResidualRow::Ratio][x], expected.ratio) << kind << ": " << x << ", " << y;
                    }
                }
            }
}

TEST(RestoredImage, TheGuideTakesTheBluePlanesDetailWithoutLeavingItsRange) {
    // Colours by blue + 5; the last but one would reach 64 times what 16 bits hold.
    FPixelClass48RGB guide[3] = {};
    guide[0] = FColorInt(100, 200, 15), guide[1] = FColorInt(32000, 32000, 0), guide[2] = FColorInt(7, 8, 9);
    const float blue[11] = {35, 65535, -100};
    // The blue values 35 and 15 give (35 + 5) / (15 + 5) = 2. A negative value counts as 0: 5 / 14
    // turns 7, 8 and 9 into 2.5, 2.86 and 3.21, which come out as 3.
    ApplyRawResidual(blue, 3, guide);
    EXPECT_EQ(FColorInt(guide[0]), FColorInt(200, 400, 30));
    EXPECT_EQ(FColorInt(guide[1]), FColorInt(32767, 32767, 0));
    EXPECT_EQ(FColorInt(guide[2]), FColorInt(3, 3, 3));
}
