#include "Library/lib_PixelProc2/Src/ToneLUT/GammaTables.h"

#include <gtest/gtest.h>

#include <vector>

#include "Library/lib_Util/Src/FException.h"

using namespace FPixelProc2;

namespace {

std::vector<uint16_t> Make(void (*create)(const GammaLUT&, FColorSpace, unsigned int), FColorSpace space,
                           unsigned int bits) {
    std::vector<uint16_t> entries(65536, 7);
    create(GammaLUT(entries.data(), 65536), space, bits);
    return entries;
}

}  // namespace

TEST(GammaTables, HoldTheCurveOfTheColourSpace) {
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
                       {CreateUngammaLUT_Zt6, 3, 16, 32768, 14263},
                       // The display curve: a step at black, and white beyond 4096.
                       {CreateGammaLUT, 11, 8, 0, 3},
                       {CreateGammaLUT, 11, 8, 4096, 244},
                       {CreateGammaLUT, 11, 8, 4502, 254},
                       {CreateGammaLUT, 11, 8, 4503, 255},
                       {CreateGammaLUT, 1, 16, 0, 2969},
                       {CreateGammaLUT, 1, 16, 4622, 65530},
                       {CreateGammaLUT, 1, 16, 4623, 65535},
                       {CreateGammaLUT, 1, 16, 32767, 65535},
                       {CreateGammaLUT, 1, 16, 65536 - 21, 0},
                       {CreateGammaLUT, 2, 16, 4643, 65535},
                       {CreateGammaLUT, 0, 16, 4328, 65535},
                       {CreateGammaLUT, 0, 16, 65535, 0}};
    for (const auto& c : cases)
        EXPECT_EQ(Make(c.create, c.space, c.bits)[c.index], c.value) << (&c - cases) << ": " << c.space;
    EXPECT_GT(Make(CreateGammaLUT, 1, 16)[65536 - 20], 0);
    EXPECT_THROW(Make(CreateGammaLUT, 12, 16), FExceptionPixelProc2);
}

TEST(GammaTables, DisplayCurvesAreSmoothAndCanBeUndone) {
    for (FColorSpace space : {0u, 1u, 2u, 4u}) {
        const FGammaSpec curve(space);
        const double limit = curve.m_fToeLimit;
        EXPECT_NEAR(curve.GammaCompress2(limit), curve.GammaCompress2(limit + 1e-9), 1e-7);
        for (double x : {0.001, 0.2, 0.9}) EXPECT_NEAR(curve.GammaExpand(curve.GammaCompress(x)), x, 1e-12) << space;
    }
}
