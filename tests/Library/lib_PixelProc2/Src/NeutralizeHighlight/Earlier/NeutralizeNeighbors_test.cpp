/*
 * Shows as small text maps which pixels around a bright one turn grey. FindNeutral paints three
 * rows, places the light, runs one of the functions and writes a letter per pixel: n for neutral,
 * a dot for unchanged, a star for anything else, such as the light itself. Row1 looks for lights
 * in the middle row, Row2 in the rows above and below it.
 */
#include "Library/lib_PixelProc2/Src/NeutralizeHighlight/Earlier/NeutralizeNeighbors.h"

#include <gtest/gtest.h>

#include <string>

#include "Library/lib_Util/Src/FRect.h"
#include "tests/kit/Pictures.h"

namespace FPixelProc2 {
namespace {

// Three rows of reddish pixels, one of which outshines the others: those that became neutral.
template <class Pixel, class Neutralize>
std::string FindNeutral(FPoint light, const FColorInt& color, const Neutralize& neutralize) {
    using Sample = typename Pixel::Sample;
    auto image = Paint<Pixel>(9, 3, [](int, int, int channel) { return channel == 0 ? 1700 : 1000; });
    Pixel& pixel = *image.PixelAt(light.GetX(), light.GetY());
    pixel.r = static_cast<Sample>(color.r), pixel.g = static_cast<Sample>(color.g),
    pixel.b = static_cast<Sample>(color.b);
    neutralize(image);
    std::string found;
    for (const Pixel& p : image) {
        // The grey is the mean of (1700, 1000, 1000), 1233.33 in floats and 1233 in integers; the
        // tolerance admits both.
        const bool neutral = std::abs(p.r - 1233) < 1 && p.r == p.g && p.r == p.b;
        found += neutral ? 'n' : p.r == 1700 && p.g == 1000 ? '.' : '*';
        // Nine letters and a line break make ten characters per row.
        if (found.size() % 10 == 9) found += '\n';
    }
    return found;
}

TEST(NeutralizeNeighbors, WhichOnesItTakes) {
    const NeutralizationValues values = {FColorInt(1000), FColorInt(2000), FColorInt(1365)};
    auto row1 = [&](auto& image) {
        NeutralizeNeighborsRow1({image.GetRowPtr(1), 9}, image.GetRowPtr(0), image.GetRowPtr(2), values);
    };
    auto row2 = [&](auto& image) {
        NeutralizeNeighborsRow2({image.GetRowPtr(1), 9}, image.GetRowPtr(0), image.GetRowPtr(2), values);
    };
    // If 16000 leads to an end of 18000, then 1778.5 leads to about 2000, so this matches
    // `values`.
    auto whole = [&](auto& image) { NeutralizeNeighborsZt6(image, FColorFloat(1), FColorFloat(1778.5)); };
    using S = FPixelClass48SRGB;
    using F = FPixelClassFlt32RGB;
    // `dim` lacks a single step in red, and its much higher blue does not make up for that.
    const FColorInt light(2126, 3000, 1251), dim(2125, 3000, 3000), none(1700, 1000, 1000);
    const std::string around = "...nnn...\n...n*n...\n...nnn...\n", nothing = ".........\n.........\n.........\n";
    EXPECT_EQ(FindNeutral<S>({4, 1}, light, row1), around);
    EXPECT_EQ(FindNeutral<F>({4, 1}, light, whole), around);
    EXPECT_EQ(FindNeutral<S>({4, 1}, dim, row1), ".........\n....*....\n.........\n");
    // In column 1 the light is too close to the edge, and its neighbours are left alone.
    EXPECT_EQ(FindNeutral<S>({1, 1}, light, row1), ".........\n.*.......\n.........\n");
    // A light above reaches two pixels far, without the corners, and also changes its own row; one
    // below leaves its own row as it was.
    EXPECT_EQ(FindNeutral<S>({4, 0}, light, row2), "..nn*nn..\n..nnnnn..\n...nnn...\n");
    EXPECT_EQ(FindNeutral<S>({4, 2}, light, row2), "...nnn...\n..nnnnn..\n....*....\n");
    EXPECT_EQ(FindNeutral<S>({4, 1}, none, row1), nothing);

    // Red has an end of 0, which every pixel exceeds, and no share in the grey. The row must stay
    // untouched.
    const NeutralizationValues unusable = {FColorInt(0), {0, 2000, 2000}, {0, 2048, 2048}};
    EXPECT_EQ(
        FindNeutral<S>(
            {4, 1}, none,
            [&](auto& image) {
                NeutralizeNeighborsRow1({image.GetRowPtr(1), 9}, image.GetRowPtr(0), image.GetRowPtr(2), unusable);
            }),
        nothing);
}

}  // namespace
}  // namespace FPixelProc2
