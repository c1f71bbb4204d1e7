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
    const FRect picture(8, 4, 24, 16), place(3, 2, 19, 14);
    Picture<TypeParam> frame(23, 17);
    MakeReducedPicture(source, picture, frame, place);
    this->Expect(frame, [&](int x, int y) {
        return source.PixelAt(5 + this->InPicture(x, place.GetLeft(), place.GetRight(), true),
                              2 + this->InPicture(y, place.GetTop(), place.GetBottom(), false));
    });
}

// What lies in the middle of the picture lies there in the small one, too.
TYPED_TEST(ReducedPicture, MovesNothing) {
    for (int factor : {2, 3, 5, 8}) {
        const FRect picture(10, 10, 10 + 21 * factor, 10 + 21 * factor), place(4, 4, 25, 25);
        const int middle = 10 + 21 * factor / 2;
        const Picture<TypeParam> source = Paint<TypeParam>(200, 200, [&](int x, int y, int) {
            return std::max(0, 100 - 8 * (std::abs(x - middle) + std::abs(y - middle)) / factor);
        });
        Picture<TypeParam> frame(30, 30);
        MakeReducedPicture(source, picture, frame, place);
        double sum = 0, sumX = 0, sumY = 0;
        for (int y = 4; y < 25; ++y) {
            for (int x = 4; x < 25; ++x) {
                const auto value =
                    static_cast<double>(*reinterpret_cast<const typename TypeParam::Sample*>(frame.PixelAt(x, y)));
                sum += value, sumX += value * x, sumY += value * y;
            }
        }
        EXPECT_NEAR(sumX / sum, 14, 0.3) << factor;
        EXPECT_NEAR(sumY / sum, 14, 0.3) << factor;
    }
}

}  // namespace
