#include <gtest/gtest.h>

#include <cstring>

#include "Library/lib_OpenCLApp/Src/GPUStages.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage2Process/ColorMixing.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage3Process/Zt7Stage3Main.h"
#include "Library/lib_Util/Src/FException.h"
#include "tests/Library/lib_OpenCLApp/Src/Texture.h"
#include "tests/kit/TestGPU.h"

namespace {

using Image = Picture<FPixelClass48RGB>;
using Map = Picture<FPixelClass16SMono>;

constexpr int kCols = 160, kRows = 120;

class GPUStage3 : public testing::Test {
protected:
    GPUStage3() : m_Memory(size_t{4} << 20) {
        m_Params.m_pWork = m_Memory.data();
        m_Params.m_uiWorkFree = m_Memory.size();
        m_Params.m_rcImageArea = FRect(0, 0, kCols, kRows);
        m_Params.rActiveImage = FRect(10, 8, 150, 112);
        m_Params.m_eImageSize = IMAGE_SIZE_HI;
        m_Params.m_dSharpness = 1;
        m_Params.m_iResidualLevel = 3;
        m_Params.m_cfColorMixing = FColorFloat(0.5, 1, 0.2);
        m_Params.m_fSatThreshold = 9000;
        SetOutput(140, 104);
    }
    void SetOutput(int cols, int rows) {
        m_Params.m_szOutSize = m_Params.m_szExpectedImageSize = FSize(cols, rows);
        m_Params.crop = FRect(0, 0, cols, rows);
    }
    Image Paint() const {
        return ::Paint<FPixelClass48RGB>(kCols, kRows, Texture{m_Params.m_bComposed ? 9000. : 16383.});
    }
    void RunOnDevice() {
        const FRect& crop = m_Params.crop;
        m_Output = Image(crop.GetCols(), crop.GetRows());
        m_OutputRetinex = Map(crop.GetCols(), crop.GetRows());
        OpenCLApp& app = TestGPU();
        const GPUStage stage(app, "PNK3");
        const FrameStatistics frames;
        Zt7Stage3MainOpenCL(app, m_Output, m_OutputRetinex,
                            {stage.Create("test", "color", Paint()), stage.Create("test", "sharpL", m_SharpL)},
                            {kCols, kRows}, m_Retinex, m_Params, m_Params.m_bComposed ? &frames : nullptr);
    }
    void ExpectProcessorsPicture(const char* what) {
        RunOnDevice();
        Image image = Paint(), expected(m_Output.GetCols(), m_Output.GetRows());
        Map expectedRetinex(m_Output.GetCols(), m_Output.GetRows());
        if (m_Params.m_bBnW) XDoColorMixing(image, m_Params.m_cfColorMixing);
        Zt7Stage3Main(expected, image, m_Retinex, expectedRetinex, m_SharpL, m_Params);
        // A code of L*, a* or b* that is rounded the other way moves a few pixels further.
        EXPECT_LT(Differing(m_Output, expected, 2), 0.002) << what;
        EXPECT_EQ(Differing(m_Output, expected, 20), 0) << what;
        EXPECT_EQ(std::memcmp(m_OutputRetinex.begin(), expectedRetinex.begin(), 2 * expectedRetinex.Count()), 0)
            << what;
    }

    std::vector<unsigned char> m_Memory;
    Zt7Stage3ProcParams m_Params;
    Map m_SharpL = ::Paint<FPixelClass16SMono>(kCols, kRows, Noise(-2000, 2000));
    Map m_Retinex = ::Paint<FPixelClass16SMono>(kCols / 2, kRows / 2, Noise(-2000, 2000));
    Image m_Output{1, 1};
    Map m_OutputRetinex{1, 1};
};

}  // namespace

TEST_F(GPUStage3, MakesTheProcessorsPicture) {
    ExpectProcessorsPicture("cut");
    m_Params.m_bComposed = true;
    ExpectProcessorsPicture("composed");
    m_Params.m_bComposed = false;
    m_Params.m_iRotation = 90;
    SetOutput(70, 90);
    ExpectProcessorsPicture("scaled and turned");
    m_Params.m_fISOGain = 8;
    ExpectProcessorsPicture("noisy");
    m_Params.m_uiISOReduction = 2;
    ExpectProcessorsPicture("binned");
}

TEST_F(GPUStage3, MakesTheProcessorsWindowsInBlackAndWhite) {
    m_Params.m_bBnW = m_Params.m_bGrain = true;
    m_Params.rActiveImage = m_Params.m_rcArea = FRect(0, 0, kCols, kRows);
    m_Params.m_bLoupe = true;
    SetOutput(kCols, kRows);
    ExpectProcessorsPicture("loupe");
    m_Params.m_bLoupe = false;
    m_Params.m_bZoom = true;
    SetOutput(kCols / 2, kRows / 2);
    ExpectProcessorsPicture("zoom");
}

TEST_F(GPUStage3, EndsEarlyWhenCancelledAndFailsWithoutMemory) {
    const std::atomic<bool> cancel = true;
    m_Params.m_pCancel = &cancel;
    RunOnDevice();
    EXPECT_EQ(m_Output.PixelAt(30, 20)->g, 0);

    m_Params.m_pCancel = nullptr;
    m_Params.m_uiWorkFree = 1000;
    SetOutput(70, 52);
    EXPECT_THROW(RunOnDevice(), FExceptionLentMemory);
    EXPECT_EQ(PretendGPU().buffers, 0);
}

TEST_F(GPUStage3, AFailureOfTheDeviceLeavesNothingBehind) {
    OpenCLLayer& layer = PretendGPU();
    int failures = 0;
    for (bool failed = true; failed; failures += failed) {
        layer.calls = 0;
        layer.failAt = 1 + 40 * failures;
        failed = false;
        try {
            RunOnDevice();
        } catch (const GPUFailure&) {
            failed = true;
            EXPECT_EQ(m_Output.PixelAt(30, 20)->g, 0);
        }
        EXPECT_EQ(layer.buffers, 0);
    }
    layer.failAt = 0;
    EXPECT_GT(failures, 10);
}
