/*
 * Checks how single listed defects are filled from the neighbours that their mask allows. One part
 * damages chosen channels of a slope and expects the old colour back where channels, class and
 * place permit it. The other sets a few neighbours by hand and checks the blue that results. Both
 * use 16-bit and float pictures, whose results may differ.
 */
#include "Library/lib_PixelProc2/Src/BadPixel/PixelReplacement.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include "tests/kit/Pictures.h"

namespace FPixelProc2 {
namespace {

// Packs a record with the row before the column. The mask fills bits 0 to 7, the class starts at
// bit 8 and the channels at bit 12: mask 0xFF, class 4 and channels 7 give 0x74FF.
FBadPixelZt6 Defect(int x, int y, int mask, int defectClass, int channels) {
    return {{static_cast<uint16_t>(y), static_cast<uint16_t>(x),
             static_cast<uint16_t>(mask | defectClass << 8 | channels << 12)}};
}

template <class Pixel>
FColorFloat32 At(const FPixmapTemplate<Pixel>& picture, int x, int y) {
    const Pixel& p = *picture.PixelAt(x, y);
    return {static_cast<float>(p.r), static_cast<float>(p.g), static_cast<float>(p.b)};
}

// On a slope whose channels lie equally far apart everywhere, a defect gets back what it was.
template <class Pixel>
void ExpectSlopesWhole() {
    const Ramp slope{100, 6, 20, 50};
    for (int channels = 0; channels < 16; ++channels)
        for (int y = 0; y < 6; ++y) {
            SCOPED_TRACE(testing::Message() << "channels " << channels << ", row " << y);
            auto picture = Paint<Pixel>(6, 6, slope);
            const FColorFloat32 whole = At(picture, 3, y);
            Pixel& pixel = *picture.PixelAt(3, y);
            if (channels & 4) pixel.r = 9;
            if (channels & 2) pixel.g = 9;
            if (channels & 1) pixel.b = 9;
            const FColorFloat32 damaged = At(picture, 3, y);
            const std::vector list = {Defect(3, y, 0xFF, 4, channels)};
            // Class 4 is below the wanted 5, so this call must leave the damage alone; the same
            // picture then serves for the call that repairs.
            ReplaceBadPixelsZt6(picture, list, {.badness = 5});
            EXPECT_EQ(At(picture, 3, y), damaged);
            ReplaceBadPixelsZt6(picture, list, {.badness = 4});
            // Channels from 8 up carry a bit beyond red 4, green 2 and blue 1 and are left as they
            // are, and so are rows 0, 1 and 5 of the six.
            const bool repairs = channels >= 1 && channels <= 7 && y >= 2 && y <= 4;
            EXPECT_EQ(At(picture, 3, y), repairs ? whole : damaged);
        }
}
TEST(PixelReplacement, GivesSlopesBackWhatTheyWere) {
    ExpectSlopesWhole<FPixelClass48SRGB>();
    ExpectSlopesWhole<FPixelClassFlt32RGB>();
}

TEST(PixelReplacement, ChoosesNeighbours) {
    constexpr int kLeft = 8, kRight = 16, kUp = 2;
    // The neighbours are 100 on the left, 93 on the right and 200 above. All three give the mean
    // 393 / 3 = 131 in 16 bits but the median 100 in float. A limit of up and left drops the right
    // one: (200 + 100) / 2 = 150.
    const struct {
        const char* what;
        int mask;
        uint32_t limit;
        float whole, exact;                              // what blue becomes in either kind of picture
    } cases[] = {{"two", kLeft | kRight, 0, 97, 96.5f},  // whole numbers are cut off
                 {"the middle one of three", kLeft | kRight | kUp, 0, 131, 100},
                 {"fewer by the limit", kLeft | kRight | kUp, kUp | kLeft, 150, 150},
                 {"a limit above them", kLeft, kRight, 100, 100}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        auto check = [&](auto picture, float expected) {
            picture.PixelAt(1, 2)->b = 100;
            picture.PixelAt(3, 2)->b = 93;
            picture.PixelAt(2, 1)->b = 200;
            const uint32_t limits[] = {c.limit};
            ReplaceBadPixelsZt6(picture, std::vector{Defect(2, 2, c.mask, 0, 1)}, {.masks = limits});
            EXPECT_EQ(picture.PixelAt(2, 2)->b, expected);
        };
        check(Paint<FPixelClass48SRGB>(5, 5, Flat{100}), c.whole);
        check(Paint<FPixelClassFlt32RGB>(5, 5, Flat{100}), c.exact);
    }

    // The one neighbour that the mask allows is infinite, so the defect has to keep its 7.
    auto picture = Paint<FPixelClassFlt32RGB>(5, 5, Flat{100});
    picture.PixelAt(1, 2)->b = INFINITY;
    picture.PixelAt(2, 2)->b = 7;
    ReplaceBadPixelsZt6(picture, std::vector{Defect(2, 2, kLeft, 0, 1)}, {});
    EXPECT_EQ(picture.PixelAt(2, 2)->b, 7);
}

}  // namespace
}  // namespace FPixelProc2
