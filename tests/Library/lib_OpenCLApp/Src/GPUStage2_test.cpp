/*
 * Runs stage 2 on the processor and on the device over one synthetic picture, for a list of jobs,
 * and compares the results pixel by pixel. Each case gets a Develop of its own, which holds the
 * job, its parameters and the records they point to, and changes it before both runs. OnProcessor
 * adds the correction of hues as a second step where the process version asks for it, while the
 * device does everything in one call.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "Library/lib_OpenCLApp/Src/GPUStages.h"
#include "Library/lib_PixelProc2/Src/ColorAdjustmentFunctions/MultiAxisCC.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage2Process/Zt7Stage2NoiseReduction.h"
#include "tests/kit/Calibration.h"
#include "tests/kit/Pictures.h"
#include "tests/kit/TestGPU.h"

namespace {

constexpr int kCols = 203, kRows = 157;
using Colors = Picture<FPixelClassFlt32RGB>;

const FPoint kBroken(50, 20);

// Colours from black to clipped, with noise, and a broken pixel.
Colors Scene() {
    // The level rises by the factor e every 27 columns, and the sine gives each channel another
    // phase, hence the colours. The darkest samples are 6 * 0.5 * 0.8 - 3 = -0.6, below zero, the
    // brightest near 19000.
    Colors scene = Paint<FPixelClassFlt32RGB>(kCols, kRows, [noise = Noise(0.8, 1.2)](int x, int y, int c) mutable {
        return 6 * std::exp(x / 27.0) * (1 + 0.5 * std::sin(y / 9.0 + c)) * noise() - 3;
    });
    scene.PixelAt(kBroken.GetX(), kBroken.GetY())->g = NAN;
    return scene;
}

// What is asked for, with what stage 2 makes of it.
struct Develop {
    Develop() {
        job.m_pProfile = &kPellionProfile;
        job.m_pCambData = &static_cast<const FCamdata&>(camera);
        job.m_pParameters = &record;
        job.m_Settings.m_uiCameraType = 23;
        job.m_Capture.m_fISOGain = 4;
        job.m_Capture.m_NoiseParams.m_fPGAGain = 2;
        job.m_Capture.m_cfWBGains = {1.5, 1, 1.3};
        job.m_Geometry.m_rcHalfWindow = FRect(11, 9, 11 + kCols, 9 + kRows);
        job.m_Geometry.m_rcReducedActive = FRect(6, 4, kCols - 3, kRows - 8);
        params.m_mtxColor = FColorMatrix(2.9, -2.9, 1, -1.6, 3.3, -0.7, 1.3, -5, 4.7) * 0.25;
    }
    // The job points to this object's own camera and record; a copy's job would still point to the
    // original's.
    Develop(const Develop&) = delete;

    Calibration camera;
    tagAdjustmentParameters record = {};
    DevelopJob job;
    Zt7Stage2ProcParams params;
};

// Both the scales and the coefficients are filled in whichever way is asked for; only the flag
// tells the two ways apart.
void CorrectFringes(Develop& d, bool automatic) {
    FPixelProc2::CACorrectionData& ca = d.params.m_CACorrection;
    ca.m_bEnabled = true;
    ca.m_bAutomatic = automatic;
    ca.m_fRedScale = 0.5f;
    ca.m_fBlueScale = 4;
    ca.m_acfCoefficients[0] = {1.02, 0, 0.99};
    ca.m_acfCoefficients[1] = {0.01, 0, -0.005};
}

// Keeps the address of the map, which has to outlive its use by the Develop.
void RebuildLights(Develop& d, const FPixmapTemplate<FPixelClass8Mono>& map) {
    d.job.m_pProfile = &kCorvelProfile;
    d.job.m_Capture.m_cfDigitalISOGain.b = 1.5;
    d.params.m_pGhostMap = &map;
}

Colors OnProcessor(const Colors& source, Develop& d) {
    Colors result(kCols, kRows), scratch(kCols, kRows + 1);
    d.params.m_Scratch = MEM_INFO(scratch.begin(), static_cast<uint64_t>(scratch.GetBytes()));
    Zt7Stage2NoiseReduction(result, source, d.job, d.params);
    // The cases that leave the record zeroed have version 0 and skip this step.
    if (d.record.ullProcessVersion >= ProcessVersion(3, 0, 4, 0)) MultiAxisCC(result, "", d.camera);
    return result;
}

Colors OnGPU(const Colors& source, const Develop& d) {
    OpenCLApp& app = TestGPU();
    const GPUStage device(app, "PNK2");
    Colors result(kCols, kRows);
    device.Download(
        Zt7Stage2MainOpenCL(app, d.job, device.Create("test", "source", source), FSize(kCols, kRows), d.params),
        result);
    return result;
}

}  // namespace

TEST(GPUStage2, MakesThePictureOfTheProcessor) {
    // Static, because the changes below are plain function pointers: their lambdas can't capture,
    // but they can use a static variable.
    static const auto rebuilt = Paint<FPixelClass8Mono>(
        kCols / 2, kRows / 2, [](int x, int y, int) { return (7 * x + 5 * y) % 31 == 0 ? 1.0 : 0.0; });
    const struct {
        const char* what;
        void (*change)(Develop&);
    } cases[] = {
        {"as it is", [](Develop&) {}},
        {"older camera, early grey",
         [](Develop& d) {
             d.job.m_Settings.m_uiCameraType = 22;
             d.job.m_Values.m_bHPByPass = true;
             d.job.m_Values.m_dHighB = 0.5;
         }},
        {"binned, fringes of the lens",
         [](Develop& d) { d.job.m_Geometry.m_uiISOReduction = 2, CorrectFringes(d, true); }},
        {"fringes by hand, hues",
         [](Develop& d) { CorrectFringes(d, false), d.record.ullProcessVersion = ProcessVersion(3, 0, 4, 0); }},
        {"fringes up to the last pixels",
         [](Develop& d) { CorrectFringes(d, true), d.job.m_Geometry.m_rcReducedActive = FRect(6, 4, kCols, kRows); }},
        {"loupe", [](Develop& d) { d.job.m_Settings.m_bLoupeReq = true, CorrectFringes(d, true); }},
        {"monochrome", [](Develop& d) { d.job.m_Settings.m_bBnW = true; }},
        {"composed", [](Develop& d) { d.job.m_Settings.m_bComposed = true; }},
        {"digital gain", [](Develop& d) { RebuildLights(d, rebuilt); }},
        {"digital gain, a part of the map",
         [](Develop& d) { RebuildLights(d, rebuilt), d.params.m_rcInGhostMap = FRect(11, 9, 11 + kCols, 9 + kRows); }},
    };
    const Colors source = Scene();
    for (const auto& c : cases) {
        Develop develop;
        c.change(develop);
        const Colors expected = OnProcessor(source, develop), result = OnGPU(source, develop);
        size_t others = 0;
        for (size_t i = 0; i < result.Count(); ++i) {
            const FColorFloat32 wanted(expected.begin()[i]), difference = FColorFloat32(result.begin()[i]) - wanted;
            const auto size = [](const FColorFloat32& v) { return std::abs(v.r) + std::abs(v.g) + std::abs(v.b); };
            // Written as a negation so that a NaN counts as different. The tolerance is a
            // ten-thousandth of the pixel's sum, and 0.001 at least.
            others += !(size(difference) <= 1e-4f * std::max(size(wanted), 10.f));
        }
        EXPECT_LE(others, result.Count() / 1000) << c.what;
        // The limit above lets 31 of the 31871 pixels differ, and the broken one could hide among
        // them, so it is looked at by itself. The sum is finite only if all three channels are.
        const FColorFloat32 mended(*result.PixelAt(kBroken.GetX(), kBroken.GetY()));
        EXPECT_TRUE(std::isfinite(mended.r + mended.g + mended.b)) << c.what;
    }
}
