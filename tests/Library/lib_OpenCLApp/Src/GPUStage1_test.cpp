/*
 * Compares the first noise reduction on the device with that on the processor for seven kinds of
 * job, and checks that a lack of lent memory ends in an exception with no buffer left over. The
 * fixture turns the case into a job and its parameters; Run and RunOnProcessor then pass the same
 * picture, job and parameters to either side, choosing the monochrome or the colour function by
 * the case.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include "Library/lib_OpenCLApp/Src/GPUStages.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/Zt7Stage1NoiseReduction.h"
#include "Library/lib_Util/Src/FException.h"
#include "tests/kit/FrameSeries.h"
#include "tests/kit/Pictures.h"
#include "tests/kit/TestGPU.h"

namespace {

using Colors = Picture<FPixelClassFlt32RGB>;
constexpr int kCols = 71, kRows = 53;

// Patches divides by these gains and the job carries them too, so a grey patch is grey only once
// they are applied again.
constexpr FColorFloat kSunlight = {1.75, 1, 1.5};

// Greys and colours from black to clipping, with the noise of the sensor and a few lights.
Colors Patches() {
    Noise hue(0.8, 1.2), grain(-1, 1);
    const Colors patches = Paint<FPixelClassFlt32RGB>(4, 4, [&](int x, int y, int) {
        // Step 0 gives 365 * 1.85^-9, about 1.4, and step 15 gives 365 * 1.85^6, about 14600. Odd
        // steps draw a factor for each channel and so get a colour.
        const int step = x + 4 * y;
        return 365 * std::pow(1.85, step - 9) * (step % 2 == 0 ? 1 : hue());
    });
    return Paint<FPixelClassFlt32RGB>(kCols, kRows, [&](int x, int y, int c) {
        const FColorFloat32 patch =
            FColorFloat32(*patches.PixelAt(x * 4 / kCols, y * 4 / kRows)) / FColorFloat32(kSunlight);
        const double level = (c == 0 ? patch.r : c == 1 ? patch.g : patch.b) + (x % 13 == 5 && y % 7 == 4 ? 200 : 0);
        // The grain grows with the root of the level: up to 4.5 near black, which takes samples
        // below zero, and 20.5 at 8000.
        return level + grain() * std::sqrt(20 + level / 20);
    });
}

struct Case {
    const char* name;
    bool mono, composed, reduced;
    float ISOGain;
    bool longExposure;
};
// GoogleTest finds this by its name and prints the case with it instead of its bytes.
void PrintTo(const Case& c, std::ostream* out) { *out << c.name; }

class GPUStage1 : public testing::TestWithParam<Case> {
protected:
    GPUStage1() : m_Scratch(30 * kCols * kRows) {
        m_Job.m_Settings.m_bReducedImageProc = GetParam().reduced;
        m_Job.m_Settings.m_bComposed = GetParam().composed;
        m_Job.m_Frames = m_Frames.Get();
        m_Job.m_Capture.m_fISOGain = GetParam().ISOGain;
        m_Job.m_Capture.m_NoiseParams.m_fNoiseScaling = 1;
        m_Job.m_Capture.m_cfWBGains = {1.5, 1, 1.25};
        m_Job.m_Capture.m_cfSunlightWBGains = kSunlight;
        m_Params.m_Score = {0, GetParam().longExposure ? 1.f : 0.f, {0.1f, 0.5f}, 0.5f};
        m_Params.m_fReduction = 0.3f;
        m_Params.m_cfUnitColor = {1.2f, 0.9f, 1.3f};
        m_Params.m_Scratch = MEM_INFO(m_Scratch.data(), m_Scratch.size());
        // Ghosts in a part of the map, which the picture is a window of or fills.
        m_Job.m_Settings.m_uiCameraType = 22;
        m_Job.m_Values.m_bGCRemoval = true;
        m_Job.m_Settings.m_bLoupeReq = !GetParam().reduced;
        // The edge of the ghosts crosses this window: at its first pixel x / 2 + y is 85 + 95 =
        // 180, at its last 120 + 147 = 267, and they begin above 200.
        m_Job.m_Geometry.m_rcHalfWindow = {170, 95, 170 + kCols, 95 + kRows};
        m_Params.m_pGhostMap = &m_Ghosts;
    }

    GPUBuffer Run() const {
        const auto stage = GetParam().mono ? Zt7Stage1NoiseReductionMonoOpenCL : Zt7Stage1NoiseReductionOpenCL;
        return stage(TestGPU(), m_Job, m_Picture, m_Params);
    }
    Colors RunOnProcessor() const {
        const auto stage = GetParam().mono ? Zt7Stage1NoiseReductionMono : Zt7Stage1NoiseReduction;
        Colors out(kCols, kRows);
        stage(out, m_Picture, m_Job, m_Params);
        return out;
    }

    // The parameters point to m_Ghosts and m_Scratch, so these stay declared ahead of them and are
    // destroyed later.
    const FrameSeries m_Frames;
    const Colors m_Picture = Patches();
    const Picture<FPixelClass8Mono> m_Ghosts =
        Paint<FPixelClass8Mono>(331, 203, [](int x, int y, int) { return x / 2 + y > 200 ? 255 : 0; });
    std::vector<unsigned char> m_Scratch;
    DevelopJob m_Job;
    Zt7Stage1ProcParams m_Params;
};

const Case kCases[] = {{"LowISO", false, false, false, 3.99f, true},
                       {"HighISO", false, false, false, 4, false},
                       {"Preview", false, false, true, 4, false},
                       {"Composed", false, true, false, 4, false},
                       {"ComposedPreview", false, true, true, 2, false},
                       {"BlackAndWhite", true, false, false, 2, false},
                       {"ComposedBlackAndWhite", true, true, false, 2, false}};
INSTANTIATE_TEST_SUITE_P(Kinds, GPUStage1, testing::ValuesIn(kCases),
                         [](const auto& kind) { return std::string(kind.param.name); });

TEST_P(GPUStage1, ComesToThePictureOfTheProcessor) {
    const Colors expected = RunOnProcessor();
    Colors result(kCols, kRows);
    GPUStage(TestGPU(), "PNK1").Download(Run(), result);
    for (int y = 0; y < kRows; ++y) {
        for (int x = 0; x < kCols; ++x) {
            const FPixelClassFlt32RGB &actual = *result.PixelAt(x, y), &pixel = *expected.PixelAt(x, y);
            // One part in ten thousand, plus 0.0001 so that black has some room; a NaN on either
            // side fails, as the comparison is then false.
            const auto near = [](float a, float b) { return std::fabs(a - b) <= 1e-4f * (1 + std::fabs(b)); };
            ASSERT_TRUE(near(actual.r, pixel.r) && near(actual.g, pixel.g) && near(actual.b, pixel.b))
                << "at (" << x << ", " << y << "): " << actual.r << ", " << actual.g << ", " << actual.b
                << " instead of " << pixel.r << ", " << pixel.g << ", " << pixel.b;
        }
    }
}

TEST_P(GPUStage1, LeavesNothingOnTheDeviceWithoutMemory) {
    if (GetParam().composed && GetParam().reduced) GTEST_SKIP() << "needs none";
    // 1000 bytes instead of 30 for each of the 71 * 53 pixels, 112890 in all.
    m_Params.m_Scratch = MEM_INFO(m_Scratch.data(), 1000);
    EXPECT_THROW(Run(), FExceptionLentMemory);
    EXPECT_EQ(PretendGPU().buffers, 0);
}

}  // namespace
