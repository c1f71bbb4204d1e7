#include "Library/lib_ImageProc/Src/FIPManager2/ReducedPicture.h"

#include <gtest/gtest.h>

#include "Library/lib_ImageProc/Src/WorkGeometry.h"
#include "tests/kit/WindowOf.h"

namespace {

template <class Pixel>
class ReducedPicture : public WindowOf<Pixel> {};
TYPED_TEST_SUITE(ReducedPicture, PixelsOfAStage);

// At high ISO the binned picture comes to its place in the frame, whichever grid it has, and no dark line stays.
TYPED_TEST(ReducedPicture, ShowsABinnedPictureInItsPlace) {
    WorkGeometry geometry;
    geometry.m_rcKeep = FRect(0, 0, 64, 48);
    geometry.m_rcActive = FRect(8, 4, 56, 40);
    geometry.m_uiISOReduction = 3;
    for (int scale : {1, 2}) {
        const Picture<TypeParam> source = this->Random(64 / scale, 48 / scale);
        const FRect active(3, 2, 3 + 16 / scale, 2 + 12 / scale);
        Picture<TypeParam> frame(23, 17);
        MakeReducedPicture(source, geometry, active, frame);
        this->Expect(frame, [&](int x, int y) {
            return source.PixelAt(8 / scale - 3 + this->InPicture(x, active.GetLeft(), active.GetRight(), true),
                                  4 / scale - 2 + this->InPicture(y, active.GetTop(), active.GetBottom(), false));
        });
    }
}

}  // namespace
