/*
 * Checks the removal of coloured specks against a plain loop, for pictures down to 5 by 5, with
 * and without a map of marks, and for short and long exposures. One expected picture per
 * combination is compared with runs on many cores and on one. A last test passes a colour matrix
 * that can't be inverted.
 */
#include "Library/lib_PixelProc2/Src/BadPixelZt7/ChromaDespeckle.h"

#include "tests/Library/lib_PixelProc2/Src/BadPixelZt7/PlainForms.h"
#include "tests/Library/lib_PixelProc2/Src/BadPixelZt7/Specks.h"

using namespace FPixelProc2;

TEST(ChromaDespeckle, EqualsThePlainLoop) {
    // Read as rows, the numbers add up to 1, as in 2.9 - 1.4 - 0.5, so equal channels stay equal.
    const FColorMatrix colors(2.9, -1.4, -0.5, -0.4, 1.9, -0.5, 0.1, -0.6, 1.5);
    int changed = 0;
    for (FSize size : {FSize(67, 101), FSize(8, 33), FSize(5, 5)}) {
        auto paint = [&] { return Paint<FPixelClassFlt32RGB>(size.GetCols(), size.GetRows(), Specks(900, 20, 600)); };
        const auto before = paint();
        const auto marks = Paint<FPixelClass8Mono>(size.GetCols(), size.GetRows(), Noise(0, 0.51));
        for (auto marked : std::initializer_list<const Picture<FPixelClass8Mono>*>{nullptr, &marks}) {
            for (bool longExposure : {false, true}) {
                SCOPED_TRACE(testing::Message() << size.GetCols() << (marked ? " marked" : " ") << longExposure);
                auto expected = paint();
                plain::DespeckleChroma(expected, kChromaNoise, marked, colors, longExposure);
                OnManyCoresAndOne([&] {
                    // The routine works in place, so a run needs its own untouched copy.
                    auto picture = paint();
                    DespeckleZt7(picture, kChromaNoise, 1, marked, colors, longExposure);
                    changed += ExpectSame(picture, expected, before);
                });
            }
        }
    }
    EXPECT_GT(changed, 1000);
}

TEST(ChromaDespeckle, NeedsNoInverseOfTheColours) {
    auto picture = Paint<FPixelClassFlt32RGB>(9, 9, Flat{1000});
    *picture.PixelAt(4, 4) = 1500;
    // All rows are alike and the determinant is 0; the speck must still come back to 1000.
    DespeckleZt7(picture, kChromaNoise, 1, nullptr, FColorMatrix(1, 1, 1, 1, 1, 1, 1, 1, 1), false);
    EXPECT_EQ(FColorFloat32(*picture.PixelAt(4, 4)), FColorFloat32(1000));
}
