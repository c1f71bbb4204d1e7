#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "Library/lib_OpenCLApp/Src/GPUStages.h"
#include "Library/lib_PixelProc2/Src/ColorAdjustmentFunctions/MultiAxisCC.h"
#include "Library/lib_PixelProc2/Src/LensCorrectionTransforms/ChromaticAberration.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage2Process/Zt7Stage2NoiseReduction.h"
#include "interface/EngineInterface.h"
#include "tests/kit/Calibration.h"
#include "tests/kit/Pictures.h"
#include "tests/kit/TestGPU.h"

namespace {

constexpr int kCols = 203, kRows = 157;
using Colors = Picture<FPixelClassFlt32RGB>;

const FPoint kBroken(50, 20);

// Colours from black to clipped, with noise, and a broken pixel.
Colors Scene() {
    Colors scene = Paint<FPixelClassFlt32RGB>(kCols, kRows, [noise = Noise(0.8, 1.2)](int x, int y, int c) mutable {
        return 6 * std::exp(x / 27.0) * (1 + 0.5 * std::sin(y / 9.0 + c)) * noise() - 3;
    });
    scene.PixelAt(kBroken.GetX(), kBroken.GetY())->g = NAN;
    return scene;
}

Zt7Stage2ProcParams Params(const FCamdata& camera) {
    Zt7Stage2ProcParams params;
    params.m_szImage = FSize(kCols, kRows);
    params.m_uiCameraType = 23;
    params.m_ISOGain = 4;
    params.m_fRequestValue = 2;
    params.m_cfWhiteBalanceGains = {1.5, 1, 1.3};
    params.m_mtxColor = FColorMatrix(2.9, -2.9, 1, -1.6, 3.3, -0.7, 1.3, -5, 4.7) * 0.25;
    params.m_rcArea = FRect(11, 9, 99, 99);
    params.m_rcActiveArea = FRect(6, 4, kCols - 3, kRows - 8);
    params.m_pCamData = &camera;
    return params;
}

void CorrectFringes(Zt7Stage2ProcParams& params, bool automatic) {
    FPixelProc2::CACorrectionData& ca = params.m_CACorrection;
    ca.m_bEnabled = true;
    ca.m_bAutomatic = automatic;
    ca.m_fRedScale = 0.5f;
    ca.m_fBlueScale = 4;
    ca.m_acfCoefficients[0] = {1.02, 0, 0.99};
    ca.m_acfCoefficients[1] = {0.01, 0, -0.005};
}

Colors OnProcessor(const Colors& source, Zt7Stage2ProcParams params, const SensorProfile& profile) {
    Colors result(kCols, kRows), scratch(kCols, kRows + 1);
    params.m_pScratch = reinterpret_cast<unsigned char*>(scratch.begin());
    params.m_uiScratchSize = static_cast<uint64_t>(scratch.GetBytes());
    Zt7Stage2NoiseReduction(result, source, params, profile, FPixelProc2::CACorrectionTransformZt7);
    if (params.m_ullCamfileVersion) MultiAxisCC(result, params.m_usText, *params.m_pCamData);
    return result;
}

Colors OnGPU(const Colors& source, const Zt7Stage2ProcParams& params, const SensorProfile& profile) {
    OpenCLApp& app = TestGPU();
    const GPUStage device(app, "PNK2");
    const FrameStatistics frames;
    Colors result(kCols, kRows);
    device.Download(Zt7Stage2MainOpenCL(app, device.Create("test", "source", source), params, profile,
                                        params.m_bComposed ? &frames : nullptr),
                    result);
    return result;
}

}  // namespace

TEST(GPUStage2, MakesThePictureOfTheProcessor) {
    using Record = Zt7Stage2ProcParams;
    static const auto rebuilt = Paint<FPixelClass8Mono>(
        kCols / 2, kRows / 2, [](int x, int y, int) { return (7 * x + 5 * y) % 31 == 0 ? 1.0 : 0.0; });
    const struct {
        const char* what;
        const SensorProfile& profile;
        void (*change)(Record&);
    } cases[] = {
        {"as it is", kPellionProfile, [](Record&) {}},
        {"older camera, early grey", kPellionProfile,
         [](Record& p) { p.m_uiCameraType = 22, p.m_bHighlightBypass = true, p.m_fHighlightBlend = 0.5f; }},
        {"binned, fringes of the lens", kPellionProfile,
         [](Record& p) { p.m_uiISOReduction = 2, CorrectFringes(p, true); }},
        {"fringes by hand, hues", kPellionProfile,
         [](Record& p) { CorrectFringes(p, false), p.m_ullCamfileVersion = ProcessVersion(3, 0, 4, 0); }},
        {"fringes up to the last pixels", kPellionProfile,
         [](Record& p) { CorrectFringes(p, true), p.m_rcActiveArea = FRect(6, 4, kCols, kRows); }},
        {"loupe", kPellionProfile, [](Record& p) { p.m_bLoupe = true, CorrectFringes(p, true); }},
        {"monochrome", kPellionProfile, [](Record& p) { p.m_bBnW = true; }},
        {"composed", kPellionProfile, [](Record& p) { p.m_bComposed = true; }},
        {"digital gain", kCorvelProfile, [](Record& p) { p.m_cfDigitalISOGain.b = 1.5f, p.m_pGhostMap = &rebuilt; }},
        {"digital gain, zoom", kCorvelProfile,
         [](Record& p) { p.m_cfDigitalISOGain.b = 1.5f, p.m_pGhostMap = &rebuilt, p.m_bZoom = true; }},
    };
    Calibration camera;
    const Colors source = Scene();
    for (const auto& c : cases) {
        Record params = Params(camera);
        c.change(params);
        const Colors expected = OnProcessor(source, params, c.profile), result = OnGPU(source, params, c.profile);
        size_t others = 0;
        for (size_t i = 0; i < result.Count(); ++i) {
            const FColorFloat32 wanted(expected.begin()[i]), difference = FColorFloat32(result.begin()[i]) - wanted;
            const auto size = [](const FColorFloat32& v) { return std::abs(v.r) + std::abs(v.g) + std::abs(v.b); };
            others += !(size(difference) <= 1e-4f * std::max(size(wanted), 10.f));
        }
        EXPECT_LE(others, result.Count() / 1000) << c.what;
        const FColorFloat32 mended(*result.PixelAt(kBroken.GetX(), kBroken.GetY()));
        EXPECT_TRUE(std::isfinite(mended.r + mended.g + mended.b)) << c.what;
    }
}
