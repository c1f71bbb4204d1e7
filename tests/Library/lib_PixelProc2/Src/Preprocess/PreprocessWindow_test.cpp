/*
 * Tests three helpers that prepare a picture for later stages, the first two for each pixel type
 * of a stage. DetectWindowArea copies a window and fills whatever lies outside the picture from
 * its last row and column. ExpandBorders overwrites everything around the active area with pixels
 * from inside it. GetCamfileVersion maps a process version to a code for calibration entries.
 */
#include "Library/lib_PixelProc2/Src/Preprocess/PreprocessWindow.h"

#include <gtest/gtest.h>

#include "interface/EngineInterface.h"
#include "tests/kit/WindowOf.h"

namespace {

template <class Pixel>
class PreprocessWindow : public WindowOf<Pixel> {};
TYPED_TEST_SUITE(PreprocessWindow, PixelsOfAStage);

TYPED_TEST(PreprocessWindow, IsCutOutOfThePicture) {
    const Picture<TypeParam> whole = this->Random(37, 23);
    for (const FRect& window : {FRect(0, 0, 37, 23), FRect(5, 3, 30, 20), FRect(36, 22, 37, 23), FRect(0, 11, 1, 23),
                                FRect(30, 20, 41, 30), FRect(37, 23, 39, 24), FRect(50, 0, 52, 23)}) {
        Picture<TypeParam> target(window.GetCols(), window.GetRows());
        DetectWindowArea(whole, window, target);
        this->Expect(target, [&](int x, int y) {
            // 36 and 22 are the last column and row. A window wholly outside, such as the one from
            // (37, 23), shows pixel (36, 22) throughout.
            return whole.PixelAt(std::min(x + window.GetLeft(), 36), std::min(y + window.GetTop(), 22));
        });
    }
}

TYPED_TEST(PreprocessWindow, HasNoDarkBorder) {
    const Picture<TypeParam> before = this->Random(19, 11);
    for (const FRect& active : {FRect(2, 1, 6, 4), FRect(0, 0, 19, 11), FRect(18, 10, 19, 11), FRect(5, 0, 6, 11)}) {
        // The same noise as in `before`: the borders are filled in place, so the expected pixels
        // must come from a copy.
        Picture<TypeParam> map = this->Random(19, 11);
        ExpandBorders(map, active);
        this->Expect(map, [&](int x, int y) {
            return before.PixelAt(this->InPicture(x, active.GetLeft(), active.GetRight(), true),
                                  this->InPicture(y, active.GetTop(), active.GetBottom(), false));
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
