/*
 * Compares the output picture and the output retinex map of stage 3 on the device with the
 * processor's, and checks what cancelling, short memory and failing calls leave behind. A test
 * changes m_Job and calls ExpectProcessorsPicture, which runs the device first and then the
 * processor. The colour picture, the parameters and the outputs are made anew from m_Job for a
 * run, so changes have to come before it and stay in force for the next.
 */
#include <gtest/gtest.h>

#include <cstring>

#include "Library/lib_OpenCLApp/Src/GPUStages.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage2Process/ColorMixing.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage3Process/Zt7Stage3Main.h"
#include "Library/lib_Util/Src/FException.h"
#include "tests/Library/lib_OpenCLApp/Src/Texture.h"
#include "tests/Library/lib_PixelProc2/Src/Zt7Stage3Process/Stage3Job.h"
#include "tests/kit/TestGPU.h"

namespace {

using Image = Picture<FPixelClass48RGB>;
using Map = Picture<FPixelClass16SMono>;

constexpr int kCols = 160, kRows = 120;

class GPUStage3 : public testing::Test {
protected:
    GPUStage3() {
        m_Job.m_Values.m_dSharpness = 1;
        m_Job.m_Values.m_dResidual = 0.5;
        m_Job.m_Values.m_cfMix = FColorFloat(0.5, 1, 0.2);
    }
    Image Paint() const {
        // The method hides the function of the same name inside the class, hence the :: here and
        // below.
        return ::Paint<FPixelClass48RGB>(kCols, kRows, Texture{m_Job.m_Settings.m_bComposed ? 9000. : 16383.});
    }
    Zt7Stage3ProcParams Params() {
        Zt7Stage3ProcParams params = Stage3ParamsOf(m_Job);
        params.m_Scratch = MEM_INFO(m_Memory.data(), m_Memory.size());
        return params;
    }
    void RunOnDevice() {
        const FRect& cut = m_Job.m_Geometry.m_rcCut;
        // New pictures for each run: the tests below take a 0 in them as a sign that nothing was
        // written.
        m_Output = Image(cut.GetCols(), cut.GetRows());
        m_OutputRetinex = Map(cut.GetCols(), cut.GetRows());
        OpenCLApp& app = TestGPU();
        const GPUStage stage(app, "PNK3");
        Zt7Stage3MainOpenCL(app, m_Job, m_Output, m_OutputRetinex,
                            {stage.Create("test", "color", Paint()), stage.Create("test", "sharpL", m_SharpL)},
                            {kCols, kRows}, m_Retinex, Params());
    }
    void ExpectProcessorsPicture(const char* what) {
        RunOnDevice();
        // Takes its size from m_Output, which RunOnDevice has just set.
        Image image = Paint(), expected(m_Output.GetCols(), m_Output.GetRows());
        Map expectedRetinex(m_Output.GetCols(), m_Output.GetRows());
        // The processor's stage 3 needs its colours mixed beforehand; the device gets them unmixed
        // and has to do it itself.
        if (m_Job.m_Settings.m_bBnW) XDoColorMixing(image, m_Job.m_Values.m_cfMix);
        Zt7Stage3Main(expected, image, m_Retinex, expectedRetinex, m_SharpL, m_Job, Params());
        // A code of L*, a* or b* that is rounded the other way moves a few pixels further.
        EXPECT_LT(Differing(m_Output, expected, 2), 0.002) << what;
        EXPECT_EQ(Differing(m_Output, expected, 20), 0) << what;
        // Two bytes to a sample; the map has to be equal to the last bit.
        EXPECT_EQ(std::memcmp(m_OutputRetinex.begin(), expectedRetinex.begin(), 2 * expectedRetinex.Count()), 0)
            << what;
    }

    std::vector<unsigned char> m_Memory = std::vector<unsigned char>(size_t{4} << 20);
    Stage3Job m_Job{{kCols, kRows}, {10, 8, 150, 112}};
    Map m_SharpL = ::Paint<FPixelClass16SMono>(kCols, kRows, Noise(-2000, 2000));
    Map m_Retinex = ::Paint<FPixelClass16SMono>(kCols / 2, kRows / 2, Noise(-2000, 2000));
    Image m_Output{1, 1};
    Map m_OutputRetinex{1, 1};
};

}  // namespace

TEST_F(GPUStage3, MakesTheProcessorsPicture) {
    ExpectProcessorsPicture("cut");
    m_Job.m_Settings.m_bComposed = true;
    ExpectProcessorsPicture("composed");
    // The changes add up: only this one is taken back, so the last two pictures are scaled and
    // turned as well.
    m_Job.m_Settings.m_bComposed = false;
    m_Job.m_Settings.m_uiRotate = 90;
    m_Job.SetOutput(70, 90);
    ExpectProcessorsPicture("scaled and turned");
    m_Job.m_Capture.m_fISOGain = 8;
    ExpectProcessorsPicture("noisy");
    m_Job.m_Geometry.m_uiISOReduction = 2;
    ExpectProcessorsPicture("binned");
}

TEST_F(GPUStage3, MakesTheProcessorsWindowsInBlackAndWhite) {
    // With grain on, the device must lay the same grain as the processor to pass.
    m_Job.m_Settings.m_bBnW = m_Job.m_Values.m_bGrain = true;
    m_Job.m_Settings.m_bLoupeReq = true;
    m_Job.SetOutput(kCols, kRows);
    ExpectProcessorsPicture("loupe");
    m_Job.m_Settings.m_bLoupeReq = false;
    m_Job.m_Settings.m_bZoom = true;
    m_Job.SetOutput(kCols / 2, kRows / 2);
    ExpectProcessorsPicture("zoom");
}

TEST_F(GPUStage3, EndsEarlyWhenCancelledAndFailsWithoutMemory) {
    const std::atomic<bool> cancel = true;
    m_Job.m_pCancel = &cancel;
    RunOnDevice();
    EXPECT_EQ(m_Output.PixelAt(30, 20)->g, 0);

    // With the flag still set, the run could end before it asks for the memory.
    m_Job.m_pCancel = nullptr;
    m_Memory.resize(1000);
    m_Job.SetOutput(70, 52);
    EXPECT_THROW(RunOnDevice(), FExceptionLentMemory);
    EXPECT_EQ(PretendGPU().buffers, 0);
}

TEST_F(GPUStage3, AFailureOfTheDeviceLeavesNothingBehind) {
    OpenCLLayer& layer = PretendGPU();
    int failures = 0;
    // Lets call 1 fail, then 41, 81 and so on, until a run makes fewer calls than that and
    // succeeds.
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
    // Eleven failures mean that a run got as far as call 401, so the loop has tried many places.
    EXPECT_GT(failures, 10);
}
