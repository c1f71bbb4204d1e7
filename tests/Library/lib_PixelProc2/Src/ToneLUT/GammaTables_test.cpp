/*
 * Checks single entries of the tables for applying and removing gamma. One list of cases serves
 * both, since the two functions have the same signature and Make takes either as a pointer.
 */
#include "Library/lib_PixelProc2/Src/ToneLUT/GammaTables.h"

#include <gtest/gtest.h>

#include <vector>

using namespace FPixelProc2;

namespace {

std::vector<uint16_t> Make(void (*create)(const GammaLUT&, FColorSpace, unsigned int), FColorSpace space,
                           unsigned int bits) {
    // The filler 7 is no expected value, so an entry that was left out shows.
    std::vector<uint16_t> entries(65536, 7);
    create(GammaLUT(entries.data(), 65536), space, bits);
    return entries;
}

}  // namespace

TEST(GammaTables, HoldTheCurveOfTheColourSpace) {
    // Mid entries follow from the power: space 3 gives 65535 * 0.5^(1/2.2) = 47824 and, undone,
    // 65535 * 0.5^2.2 = 14263; space 4 gives 65535 * 0.5^(1/1.8) = 44590. Entry 2650 lies on the
    // straight part of sRGB, 2650 / 12.92 = 205.
    struct {
        void (*create)(const GammaLUT&, FColorSpace, unsigned int);
        FColorSpace space;
        unsigned int bits;
        size_t index;
        int value;
    } const cases[] = {{CreateGammaLUT_Zt6, 2, 8, 1, 0},
                       {CreateGammaLUT_Zt6, 2, 8, 205, 10},
                       {CreateGammaLUT_Zt6, 2, 8, 32768, 188},
                       {CreateGammaLUT_Zt6, 0, 8, 32768, 188},  // unknown: sRGB
                       {CreateGammaLUT_Zt6, 13, 8, 65535, 255},
                       {CreateGammaLUT_Zt6, 3, 16, 32768, 47824},
                       {CreateGammaLUT_Zt6, 4, 16, 32768, 44590},
                       {CreateUngammaLUT_Zt6, 2, 16, 2650, 205},
                       {CreateUngammaLUT_Zt6, 2, 16, 65535, 65533},
                       {CreateUngammaLUT_Zt6, 3, 16, 32768, 14263}};
    for (const auto& c : cases)
        EXPECT_EQ(Make(c.create, c.space, c.bits)[c.index], c.value) << (&c - cases) << ": " << c.space;
}
