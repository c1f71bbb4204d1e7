/*
 * Checks gamma tables at chosen entries and the curve behind them as a function. The tables are
 * judged at their lower end, where they reach white and in their upper half; the curve must join
 * at its toe and be reversible.
 */
#include "Library/lib_PixelProc2/Src/ToneLUT/Earlier/DisplayGamma.h"

#include <gtest/gtest.h>

#include <vector>

#include "Library/lib_Util/Src/FException.h"

using namespace FPixelProc2;

namespace {

std::vector<uint16_t> Make(FColorSpace space, unsigned int bits) {
    // No case expects the filler 7, so an entry that was not written is noticed.
    std::vector<uint16_t> entries(65536, 7);
    CreateGammaLUT(GammaLUT(entries.data(), 65536), space, bits);
    return entries;
}

}  // namespace

TEST(DisplayGamma, HasAStepAtBlackAndWhiteBeyond4096) {
    struct {
        FColorSpace space;
        unsigned int bits;
        size_t index;
        int value;
    } const cases[] = {{11, 8, 0, 3},          {11, 8, 4096, 244},   {11, 8, 4502, 254},   {11, 8, 4503, 255},
                       {1, 16, 0, 2969},       {1, 16, 4622, 65530}, {1, 16, 4623, 65535}, {1, 16, 32767, 65535},
                       {1, 16, 65536 - 21, 0}, {2, 16, 4643, 65535}, {0, 16, 4328, 65535}, {0, 16, 65535, 0}};
    for (const auto& c : cases) EXPECT_EQ(Make(c.space, c.bits)[c.index], c.value) << (&c - cases) << ": " << c.space;
    // Seen as signed 16-bit numbers, the indices 65515 and 65516 are -21 and -20. For space 1 the
    // table is 0 at the first and still above 0 at the second.
    EXPECT_GT(Make(1, 16)[65536 - 20], 0);
    EXPECT_THROW(Make(12, 16), FExceptionPixelProc2);
}

TEST(DisplayGamma, IsSmoothAndCanBeUndone) {
    for (FColorSpace space : {0u, 1u, 2u, 4u}) {
        const FGammaSpec curve(space);
        const double limit = curve.m_fToeLimit;
        // The two pieces of the curve meet at the toe limit: just above it the value may differ by
        // no more than 1e-7.
        EXPECT_NEAR(curve.GammaCompress2(limit), curve.GammaCompress2(limit + 1e-9), 1e-7);
        for (double x : {0.001, 0.2, 0.9}) EXPECT_NEAR(curve.GammaExpand(curve.GammaCompress(x)), x, 1e-12) << space;
    }
}
