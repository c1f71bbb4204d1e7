#include "Library/lib_PixelProc2/Src/Zt7Stage2Process/Zt7Stage2NoiseReduction.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <vector>

#include "Library/lib_Util/Src/FException.h"
#include "tests/kit/Pictures.h"

namespace {

constexpr int kCols = 45, kRows = 31;
constexpr size_t kBytes = kCols * kRows * sizeof(FPixelClassFlt32RGB);
using Image = FPixmapTemplate<FPixelClassFlt32RGB>;

class Stage2 : public testing::Test {
protected:
    Stage2() {
        params.m_pScratch = scratch.data();
        params.m_uiScratchSize = kBytes + 1;
        params.m_uiCameraType = 23;
        params.m_uiISOReduction = 3;
        params.m_cfWhiteBalanceGains = {1.5, 1, 1.3};
        params.m_mtxColor = FColorMatrix(2.9, -2.9, 1, -1.6, 3.3, -0.7, 1.3, -5, 4.7);
        params.m_pCancel = &cancel;
    }
    static bool Equal(const Image& a, const Image& b, int row = 0, int rows = kRows) {
        auto samples = reinterpret_cast<const float*>(a.GetRowPtr(0));
        return std::equal(samples, samples + 3 * kCols * rows, reinterpret_cast<const float*>(b.GetRowPtr(row)));
    }

    std::vector<unsigned char> scratch = std::vector<unsigned char>(kBytes + 1);
    std::atomic<bool> cancel = false;
    Zt7Stage2ProcParams params;
    const Picture<FPixelClassFlt32RGB> source = Paint<FPixelClassFlt32RGB>(kCols, kRows, Noise(-10, 900));
    Picture<FPixelClassFlt32RGB> target{kCols, kRows};
};

}  // namespace

TEST_F(Stage2, GivesTheSameWhereverItsSourceLies) {
    Zt7Stage2NoiseReduction(target, source, params, kPellionProfile);
    EXPECT_GT(target.PixelAt(20, 20)->g, 0);

    auto inPlace = Paint<FPixelClassFlt32RGB>(kCols, kRows, Noise(-10, 900));
    Zt7Stage2NoiseReduction(inPlace, inPlace, params, kPellionProfile);
    EXPECT_TRUE(Equal(inPlace, target));

    std::memcpy(scratch.data(), source.GetBuffer(), kBytes);
    Picture<FPixelClassFlt32RGB> other(kCols, kRows);
    Zt7Stage2NoiseReduction(other, Image(scratch.data(), kCols, kRows), params, kPellionProfile);
    EXPECT_TRUE(Equal(other, target));
}

TEST_F(Stage2, WritesNothingWhenCancelledOrShortOfMemory) {
    const Picture<FPixelClassFlt32RGB> untouched(kCols, kRows);
    params.m_uiScratchSize = kBytes;
    EXPECT_THROW(Zt7Stage2NoiseReduction(target, source, params, kPellionProfile), FException);
    params.m_uiScratchSize = kBytes + 1;
    cancel = true;
    Zt7Stage2NoiseReduction(target, source, params, kPellionProfile);
    EXPECT_TRUE(Equal(target, untouched));
    Zt7Stage2NoiseReductionQuickDis(target, source, params, kPellionProfile);  // is never cancelled
    EXPECT_FALSE(Equal(target, untouched));
}

TEST_F(Stage2, BlendsEachPixelOfACompositionByItsDivisor) {
    params.m_bComposed = true;
    auto run = [&](double left, double right) {
        const auto divisors =
            Paint<FPixelClassFlt32Mono>(kCols, kRows, [=](int x, int, int) { return x < 20 ? left : right; });
        params.m_pDivisorMap = &divisors;
        Picture<FPixelClassFlt32RGB> result(kCols, kRows);
        Zt7Stage2NoiseReduction(result, source, params, kPellionProfile);
        return result;
    };
    const auto dark = run(100, 100), bright = run(0.01, 0.01), both = run(100, 0.01);
    for (int x : {0, 10, 16, 23, 30, kCols - 1}) {
        EXPECT_EQ(both.PixelAt(x, 9)->g, (x < 20 ? dark : bright).PixelAt(x, 9)->g) << x;
        EXPECT_NE(dark.PixelAt(x, 9)->g, bright.PixelAt(x, 9)->g) << x;
    }
}

TEST_F(Stage2, CorrectsAberrationOnceColoursAreDone) {
    static uint32_t reduction;
    // Turns the picture upside down, as a lens does.
    AberrationTransform correct = [](const Image& to, const Image& from, const Zt7Stage2ProcParams&, uint32_t by) {
        for (int y = 0; y < kRows; ++y) std::copy_n(from.GetRowPtr(kRows - 1 - y), kCols, to.GetRowPtr(y));
        reduction = by;
    };
    Picture<FPixelClassFlt32RGB> corrected(kCols, kRows);
    Zt7Stage2NoiseReduction(target, source, params, kPellionProfile, correct);  // switched off
    params.m_CACorrection.m_bEnabled = true;
    Zt7Stage2NoiseReduction(corrected, source, params, kPellionProfile, correct);
    EXPECT_EQ(reduction, 3u);
    for (int y = 0; y < kRows; ++y)
        ASSERT_TRUE(Equal(Image(corrected.GetRowPtr(y), kCols, 1), target, kRows - 1 - y, 1)) << y;
    Zt7Stage2NoiseReductionQuickDis(corrected, source, params, kPellionProfile, correct);
    EXPECT_EQ(reduction, 1u);
}
