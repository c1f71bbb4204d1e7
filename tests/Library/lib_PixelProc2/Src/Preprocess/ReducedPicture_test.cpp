/*
 * Checks where the parts of a cut from a source picture end up in a smaller frame, for each pixel
 * type of the suite.
 */
#include "Library/lib_PixelProc2/Src/Preprocess/ReducedPicture.h"

#include <gtest/gtest.h>

#include "tests/kit/WindowOf.h"

namespace {

template <class Pixel>
class ReducedPicture : public WindowOf<Pixel> {};
TYPED_TEST_SUITE(ReducedPicture, PixelsOfAStage);

// The picture comes to its place in the frame, and no dark line stays.
TYPED_TEST(ReducedPicture, ShowsThePictureInItsPlace) {
    const Picture<TypeParam> source = this->Random(64, 48);
    // Both rectangles measure 16 x 12, so nothing is scaled, and the offsets 5 and 2 below are 8 -
    // 3 and 4 - 2.
    const FRect picture(8, 4, 24, 16), place(3, 2, 19, 14);
    Picture<TypeParam> frame(23, 17);
    MakeReducedPicture(source, picture, frame, place);
    this->Expect(frame, [&](int x, int y) {
        return source.PixelAt(5 + this->InPicture(x, place.GetLeft(), place.GetRight(), true),
                              2 + this->InPicture(y, place.GetTop(), place.GetBottom(), false));
    });
}

}  // namespace
