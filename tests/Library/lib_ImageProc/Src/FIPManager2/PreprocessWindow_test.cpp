/*
 * Checks how a window is cut out of a picture, how borders around the active area are filled and
 * how a reduced picture is placed, for four kinds of pixels. The pictures are noise, so a shift by
 * a single pixel shows. A test hands Expect a function that names the source pixel for each place,
 * and InPicture works out that place independently for the borders. The last test stands apart and
 * maps process versions to the codes of calibration entries.
 */
#include "Library/lib_ImageProc/Src/FIPManager2/PreprocessWindow.h"

#include <gtest/gtest.h>

#include <vector>

#include "Library/lib_ImageProc/Src/FIPManager2/ReducedPicture.h"
#include "Library/lib_ImageProc/Src/WorkGeometry.h"
#include "interface/EngineInterface.h"
#include "tests/kit/Pictures.h"

namespace {

template <class Pixel>
class PreprocessWindow : public testing::Test {
protected:
    // Values from 0 to 120 fit the narrowest kind of pixel, one of 8 bits, so the same noise
    // serves all kinds.
    static Picture<Pixel> Random(int columns, int rows) { return Paint<Pixel>(columns, rows, Noise(0, 120)); }
    // Every pixel of `map` is the one that `source` answers for its place.
    template <class Source>
    static void Expect(const FPixmapTemplate<Pixel>& map, const Source& source) {
        using Sample = typename Pixel::Sample;
        // Takes a pixel apart into its samples, so one comparison works for one and for three
        // channels and a failure prints the values.
        auto samples = [](const Pixel* pixel) {
            const auto* first = reinterpret_cast<const Sample*>(pixel);
            return std::vector<Sample>(first, first + sizeof(Pixel) / sizeof(Sample));
        };
        for (int y = 0; y < map.GetRows(); ++y) {
            for (int x = 0; x < map.GetCols(); ++x) {
                ASSERT_EQ(samples(map.PixelAt(x, y)), samples(source(x, y))) << "at " << x << ", " << y;
            }
        }
    }
    // Where the border at x, or y, takes its value from.
    static int InPicture(int x, int first, int end, bool takesSecond) {
        // With first 2 and end 6, x = 0 gives 3 if the second one is taken, else 2, and x = 9
        // gives 5. An area one wide has no second column, so its first is used.
        if (x < first) return takesSecond && first + 1 < end ? first + 1 : first;
        return std::min(x, end - 1);
    }
};
using Pixels = testing::Types<FPixelClassFlt32RGB, FPixelClassFlt32Mono, FPixelClass16SMono, FPixelClass8Mono>;
TYPED_TEST_SUITE(PreprocessWindow, Pixels);

TYPED_TEST(PreprocessWindow, IsCutOutOfThePicture) {
    const Picture<TypeParam> whole = this->Random(37, 23);
    // The right and bottom edges are exclusive: the second window has 25 by 17 pixels, and its
    // corner is pixel 5, 3 of the whole. The third is the last pixel alone.
    for (const FRect& window : {FRect(0, 0, 37, 23), FRect(5, 3, 30, 20), FRect(36, 22, 37, 23), FRect(0, 11, 1, 23)}) {
        Picture<TypeParam> target(window.GetCols(), window.GetRows());
        DetectWindowArea(whole, window, target);
        this->Expect(target, [&](int x, int y) { return whole.PixelAt(x + window.GetLeft(), y + window.GetTop()); });
    }
}

TYPED_TEST(PreprocessWindow, HasNoDarkBorder) {
    const Picture<TypeParam> before = this->Random(19, 11);
    for (const FRect& active : {FRect(2, 1, 6, 4), FRect(0, 0, 19, 11), FRect(18, 10, 19, 11), FRect(5, 0, 6, 11)}) {
        // The same call has to give the same noise again, since `before` serves as the untouched
        // copy of this map.
        Picture<TypeParam> map = this->Random(19, 11);
        ExpandBorders(map, active);
        this->Expect(map, [&](int x, int y) {
            // Columns on the left take the second active column, but rows above take the first
            // active row. For the area of one pixel at 18, 10 the whole map becomes that pixel.
            return before.PixelAt(this->InPicture(x, active.GetLeft(), active.GetRight(), true),
                                  this->InPicture(y, active.GetTop(), active.GetBottom(), false));
        });
    }
}

// At high ISO the binned picture comes to its place in the frame, whichever grid it has, and no dark line stays.
TYPED_TEST(PreprocessWindow, ShowsABinnedPictureInItsPlace) {
    WorkGeometry geometry;
    geometry.m_rcKeep = FRect(0, 0, 64, 48);
    geometry.m_rcActive = FRect(8, 4, 56, 40);
    geometry.m_uiISOReduction = 3;
    for (int scale : {1, 2}) {
        const Picture<TypeParam> source = this->Random(64 / scale, 48 / scale);
        // The active area of 48 by 36 shrinks by 3 to 16 by 12, and by the scale again. At scale
        // 1, frame column 3 shows source column 8; at scale 2 it shows column 4, since 8 / 2 - 3 +
        // 3 = 4.
        const FRect active(3, 2, 3 + 16 / scale, 2 + 12 / scale);
        Picture<TypeParam> frame(23, 17);
        MakeReducedPicture(source, geometry, active, frame);
        this->Expect(frame, [&](int x, int y) {
            return source.PixelAt(8 / scale - 3 + this->InPicture(x, active.GetLeft(), active.GetRight(), true),
                                  4 / scale - 2 + this->InPicture(y, active.GetTop(), active.GetBottom(), false));
        });
    }
}

TEST(GetCamfileVersion, ChoosesTheCalibrationEntries) {
    struct {
        uint64_t version;
        uint32_t code;
    } const cases[] = {{ProcessVersion(2, 0, 0, 0), 1}, {ProcessVersion(2, 0, 0, 1), 2},
                       {ProcessVersion(2, 0, 2, 0), 3}, {ProcessVersion(2, 0, 2, 1), 0},
                       {ProcessVersion(2, 1, 1, 0), 1}, {ProcessVersion(3, 0, 0, 0), 3}};
    for (const auto& c : cases) EXPECT_EQ(GetCamfileVersion(c.version), c.code) << std::hex << c.version;
}

}  // namespace
