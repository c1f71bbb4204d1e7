/*
 * Runs the whole second stage on a small noise picture and checks how it treats its surroundings:
 * where source and memory lie, cancelling, divisors and the order of the last steps. The fixture
 * supplies a job, parameters and scratch memory that suffice as they are, and a test changes some
 * of them before it calls the stage. Whole pictures are compared sample by sample with Equal, so
 * there is no tolerance.
 */
#include "Library/lib_PixelProc2/Src/Zt7Stage2Process/Zt7Stage2NoiseReduction.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <vector>

#include "Library/lib_PixelProc2/Src/LensCorrectionTransforms/ChromaticAberration.h"
#include "Library/lib_Util/Src/FException.h"
#include "tests/kit/Pictures.h"

namespace {

constexpr int kCols = 45, kRows = 31;
constexpr size_t kBytes = kCols * kRows * sizeof(FPixelClassFlt32RGB);
using Image = FPixmapTemplate<FPixelClassFlt32RGB>;

class Stage2 : public testing::Test {
protected:
    Stage2() {
        job.m_pProfile = &kPellionProfile;
        job.m_pCancel = &cancel;
        job.m_Settings.m_uiCameraType = 23;
        job.m_Geometry.m_uiISOReduction = 3;
        job.m_Geometry.m_rcReducedActive = FRect(2, 1, kCols, kRows);
        job.m_Capture.m_cfWBGains = {1.5, 1, 1.3};
        job.m_Capture.m_fISOGain = job.m_Capture.m_NoiseParams.m_fPGAGain = 1;
        params.m_mtxColor = FColorMatrix(2.9, -2.9, 1, -1.6, 3.3, -0.7, 1.3, -5, 4.7);
        // One byte more than the picture takes: the cancel test shows that exactly kBytes is
        // refused.
        params.m_Scratch = MEM_INFO(scratch.data(), kBytes + 1);
    }
    // Reads all rows as one run of floats from row 0, so it works only for pictures without gaps
    // between their rows.
    static bool Equal(const Image& a, const Image& b) {
        auto samples = reinterpret_cast<const float*>(a.GetRowPtr(0));
        return std::equal(samples, samples + 3 * kCols * kRows, reinterpret_cast<const float*>(b.GetRowPtr(0)));
    }

    std::vector<unsigned char> scratch = std::vector<unsigned char>(kBytes + 1);
    std::atomic<bool> cancel = false;
    DevelopJob job;
    Zt7Stage2ProcParams params;
    const Picture<FPixelClassFlt32RGB> source = Paint<FPixelClassFlt32RGB>(kCols, kRows, Noise(-10, 900));
    Picture<FPixelClassFlt32RGB> target{kCols, kRows};
};

}  // namespace

TEST_F(Stage2, GivesTheSameWhereverItsSourceLies) {
    Zt7Stage2NoiseReduction(target, source, job, params);
    EXPECT_GT(target.PixelAt(20, 20)->g, 0);

    auto inPlace = Paint<FPixelClassFlt32RGB>(kCols, kRows, Noise(-10, 900));
    Zt7Stage2NoiseReduction(inPlace, inPlace, job, params);
    EXPECT_TRUE(Equal(inPlace, target));

    // Here the source lies in the very scratch memory that the stage is given, so it must not be
    // overwritten before it is read.
    std::memcpy(scratch.data(), source.GetBuffer(), kBytes);
    Picture<FPixelClassFlt32RGB> other(kCols, kRows);
    Zt7Stage2NoiseReduction(other, Image(scratch.data(), kCols, kRows), job, params);
    EXPECT_TRUE(Equal(other, target));
}

TEST_F(Stage2, WritesNothingWhenCancelledOrShortOfMemory) {
    const Picture<FPixelClassFlt32RGB> untouched(kCols, kRows);
    params.m_Scratch.m_ullFree = kBytes;
    EXPECT_THROW(Zt7Stage2NoiseReduction(target, source, job, params), FException);
    params.m_Scratch.m_ullFree = kBytes + 1;
    cancel = true;
    Zt7Stage2NoiseReduction(target, source, job, params);
    EXPECT_TRUE(Equal(target, untouched));
    Zt7Stage2NoiseReductionQuickDis(target, source, job, params);  // is never cancelled
    EXPECT_FALSE(Equal(target, untouched));
}

TEST_F(Stage2, BlendsEachPixelOfACompositionByItsDivisor) {
    job.m_Settings.m_bComposed = true;
    // some goes to the top left and bottom right parts, others to the remaining two, split at
    // column 20 and row 15.
    auto run = [&](double some, double others) {
        const auto divisors = Paint<FPixelClassFlt32Mono>(
            kCols, kRows, [=](int x, int y, int) { return (x < 20) == (y < 15) ? some : others; });
        params.m_pDivisorMap = &divisors;
        Picture<FPixelClassFlt32RGB> result(kCols, kRows);
        Zt7Stage2NoiseReduction(result, source, job, params);
        return result;
    };
    // By the rule in PlainBlend, with binning, a channel of 900 counts as 900 / 100 x 4 = 36 for
    // the divisor 100, well under the knee, and as 360000 for 0.01, far above the range.
    const auto dark = run(100, 100), bright = run(0.01, 0.01), both = run(100, 0.01);
    // The split at 20 runs through the eight pixels from 16 to 23, so both ends of them are
    // checked; 44 comes after the last full eight of a row.
    for (int x : {0, 10, 16, 23, 30, kCols - 1})
        for (int y : {9, 20}) {
            EXPECT_EQ(both.PixelAt(x, y)->g, ((x < 20) == (y < 15) ? dark : bright).PixelAt(x, y)->g) << x;
            EXPECT_NE(dark.PixelAt(x, y)->g, bright.PixelAt(x, y)->g) << x;
        }
}

TEST_F(Stage2, CorrectsAberrationOnceColoursAreDone) {
    const struct {
        decltype(&Zt7Stage2NoiseReduction) develop;
        uint32_t reduction;
    } cases[] = {{Zt7Stage2NoiseReduction, 3}, {Zt7Stage2NoiseReductionQuickDis, 1}};
    FPixelProc2::CACorrectionData lens;
    lens.m_bAutomatic = true;
    lens.m_fRedScale = 1;
    lens.m_acfCoefficients[0] = {1.02, 0, 0.99};
    for (const auto& c : cases) {
        Picture<FPixelClassFlt32RGB> corrected(kCols, kRows), expected(kCols, kRows);
        params.m_CACorrection = lens;
        // Gives the colours alone, since m_bEnabled is still off; expected is then the lens
        // correction of these.
        c.develop(target, source, job, params);  // switched off
        FPixelProc2::CACorrectionTransformZt7(expected, target, job, lens, c.reduction);
        // Without this a correction that does nothing would pass.
        EXPECT_FALSE(Equal(expected, target)) << c.reduction;
        params.m_CACorrection.m_bEnabled = true;
        c.develop(corrected, source, job, params);
        EXPECT_TRUE(Equal(corrected, expected)) << c.reduction;
    }
}
