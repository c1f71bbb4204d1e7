/*
 * Checks how a listed defect in a colour picture takes its colour from its neighbours. A case
 * paints a slope, puts in one defect and sends the same record through two passes, the first for
 * defects with all eight neighbours good, the second for those with fewer. The pass that the mask
 * doesn't suit must leave the pixel alone, so one expected colour covers both.
 */
#include "Library/lib_PixelProc2/Src/BadPixelZt7/ChromaReplacement.h"

#include <gtest/gtest.h>

#include "tests/kit/Pictures.h"

using namespace FPixelProc2;

namespace {

const FColorMatrix kIdentity(1, 0, 0, 0, 1, 0, 0, 0, 1), kGrey(1, 1, 1, 1, 1, 1, 1, 1, 1);
constexpr uint32_t kLevel = 2;

// A defect in a slope of colours (1000, 600, 400) that rise by 10 from row to row.
struct Case {
    const char* what;
    uint16_t flags;
    FColorFloat32 defect, expected;
    bool forced = false;
    // Type 22 lifts the demand on the class in the first pass, the only one that is told the type.
    // A defect with few neighbours still needs the class.
    uint32_t cameraType = 23;
    uint8_t mark = 0;
    // Places from 2 to 9 get repaired in the 11 by 11 picture, as the cases at the corners show.
    int x = 5, y = 5, shift = 0;
    const FColorMatrix& colors = kIdentity;
};

// Channels are red 4, green 2 and blue 1. Mask 255, class 2 and channels 7 give 0x72FF.
constexpr uint16_t Flags(uint32_t mask, uint32_t channels, uint32_t defectClass = kLevel) {
    return static_cast<uint16_t>(mask | defectClass << 8 | channels << 12);
}

void Check(const Case& c) {
    SCOPED_TRACE(c.what);
    auto picture = Paint<FPixelClassFlt32RGB>(11, 11, [](int, int y, int channel) {
        return (channel == 0 ? 950 : channel == 1 ? 550 : 350) + 10 * y;
    });
    auto marks = Paint<FPixelClass8Mono>(11, 11, Flat{static_cast<double>(c.mark)});
    *picture.PixelAt(c.x, c.y) = c.defect;
    // One step of the shift is one pixel of this picture: with 20, row 5 is listed as 25.
    const FBadPixelZt7 record = {static_cast<uint16_t>(c.y + c.shift), static_cast<uint16_t>(c.x + c.shift), c.flags};
    const DefectSelection selection{kLevel, {c.shift, c.shift, {}, 0}};
    ReplaceBadPixelsSingleZt7(picture, {&record, 1}, selection, &marks, kChromaNoise, c.colors, c.forced, c.cameraType);
    ReplaceBadPixelsZt7(picture, {&record, 1}, selection, c.mark ? &marks : nullptr, kChromaNoise, c.forced);
    const FPixelClassFlt32RGB& pixel = *picture.PixelAt(c.x, c.y);
    EXPECT_NEAR(pixel.r, c.expected.r, 0.1);
    EXPECT_NEAR(pixel.g, c.expected.g, 0.1);
    EXPECT_NEAR(pixel.b, c.expected.b, 0.1);
}

}  // namespace

TEST(ChromaReplacement, TakesTheColourOfTheNeighbours) {
    const FColorFloat32 sound(1000, 600, 400), hot(3000, 3000, 3000), close(1012, 602, 402);
    // Good channels carry the brightness: green 610 and blue 410 lie 10 above the neighbours, so
    // red becomes 1000 + 10. With only the pixel above, (990, 590, 390), they lie 20 higher and
    // red is 990 + 20 = 1010. The reds above, left and below are 990, 1000 and 1010: all three
    // give the middle 1000, the first two the mean 995.
    const Case cases[] = {
        {"all channels", Flags(255, 7), hot, sound},
        {"0 means all", Flags(255, 0), hot, sound},
        {"red from the others", Flags(255, 4), {3000, 610, 410}, {1010, 610, 410}},
        {"green and blue from red", Flags(255, 3), {1010, 10, 3000}, {1010, 610, 410}},
        {"good channels don't count", Flags(255, 1), {3000, 3000, 400}, {3000, 3000, 400}},
        {"within the noise", Flags(255, 7), close, close},
        {"forced", Flags(255, 7), close, sound, true},
        {"forced, but blue is sound", Flags(255, 6), close, close, true},
        {"of a lower class", Flags(255, 7, 1), hot, hot},
        {"of any class", Flags(255, 7, 1), hot, sound, false, 22},
        {"marked", Flags(255, 7), hot, hot, false, 23, 1},
        {"no neighbour", Flags(0, 7), hot, hot},
        {"first place", Flags(255, 7), hot, {970, 570, 370}, false, 23, 0, 2, 2},
        {"before it", Flags(255, 7), hot, hot, false, 23, 0, 1, 5},
        {"last place", Flags(255, 7), hot, {1040, 640, 440}, false, 23, 0, 9, 9},
        {"behind it", Flags(255, 7), hot, hot, false, 23, 0, 5, 10},
        {"smaller readout", Flags(255, 7), hot, sound, false, 23, 0, 5, 5, 20},
        {"colours without an inverse", Flags(255, 7), hot, sound, false, 23, 0, 5, 5, 0, kGrey},
        // Bits 1, 3 and 6: above, left and below.
        {"middle one of three", Flags(0b01001010, 7), hot, sound},
        {"mean of two", Flags(0b00001010, 7), hot, {995, 595, 395}},
        {"red from one", Flags(0b00000010, 4), {3000, 610, 410}, {1010, 610, 410}},
        {"few, of a lower class", Flags(0b01001010, 7, 1), hot, hot, false, 22},
        {"few, marked", Flags(0b01001010, 7), hot, hot, false, 23, 1},
    };
    for (const Case& c : cases) Check(c);
}

TEST(ChromaReplacement, KeepsTheChromaOfTheNeighbours) {
    auto picture = Paint<FPixelClassFlt32RGB>(7, 7, Flat{1000});
    // The 1150 named below is 1100 raised by 50, the mean of the 100 and 0 by which the red and
    // green of the defect exceed those of these two pixels.
    for (int y : {2, 4}) *picture.PixelAt(3, y) = FColorFloat32(900, 1000, 1100);
    *picture.PixelAt(3, 3) = FColorFloat32(1000, 1000, 5000);
    const FBadPixelZt7 record = {3, 3, Flags(255, 1)};
    ReplaceBadPixelsSingleZt7(picture, {&record, 1}, {}, nullptr, kChromaNoise, kIdentity, false, 23);
    EXPECT_NEAR(picture.PixelAt(3, 3)->b, 1135.6, 0.1);  // from 1150, which is bluer than any of them
}
