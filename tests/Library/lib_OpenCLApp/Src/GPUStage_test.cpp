/*
 * Takes a picture of two pixels through a GPUStage: two buffers, one kernel, and a download into
 * padded rows. The second test repeats this with a failure at call 1, 2, 3 and so on until a run
 * succeeds, and looks after each for buffers and contexts left over.
 */
#include "Library/lib_OpenCLApp/Src/GPUStage.h"

#include <gtest/gtest.h>

#include <vector>

#include "tests/kit/TestGPU.h"

namespace {

std::vector<float> Brighten(OpenCLApp& app, float gain) {
    std::vector<float> pixels = {1, 2, 3, 0, 4, 5, 6, 0}, result(pixels.size());  // rows of one pixel, padded
    const FPixmapTemplate<FPixelClassFlt32RGB> in(pixels.data(), 1, 2, 16), out(result.data(), 1, 2, 16);
    const GPUStage stage(app, "PNK2");
    const GPUBuffer from = stage.Create("ApplyISOGain", "from", in);
    // 24 bytes are 2 rows of 3 floats without padding, while the pictures' rows take 16 bytes
    // each.
    const GPUBuffer to = stage.Create("ApplyISOGain", "to", 24);
    stage.Run("ApplyISOGain", {1, 2}, to, from, gain);
    stage.Download(to, out);
    return result;
}

TEST(GPUStage, RunsAKernelOverAPicture) {
    EXPECT_EQ(Brighten(TestGPU(), 2), (std::vector<float>{2, 4, 6, 0, 8, 10, 12, 0}));
    EXPECT_EQ(PretendGPU().buffers, 0);
}

TEST(GPUStage, NoFailureLeavesMemoryBehindOrLastsBeyondItsRequest) {
    OpenCLLayer& layer = PretendGPU();
    int64_t call = 1;
    for (bool failed = true; failed; ++call) {
        OpenCLApp& app = TestGPU();
        layer.calls = 0;
        layer.failAt = call;
        failed = false;
        try {
            Brighten(app, 2);
        } catch (const GPUFailure& failure) {
            EXPECT_LT(failure.status, 0);
            failed = true;
            app.CleanContext();
        }
        layer.failAt = 0;
        EXPECT_EQ(layer.buffers, 0) << call;
        EXPECT_EQ(layer.contexts, failed ? 0 : 1) << call;
    }
    // The count goes up once more after the run that succeeds, so this asks for at least 11 calls
    // that can fail.
    EXPECT_GT(call, 12);
}

TEST(GPUStage, SaysWhichProgramIsMissing) {
    OpenCLApp& app = TestGPU();
    try {
        const GPUStage stage(app, "PNK9");
        ADD_FAILURE();
    } catch (const GPUFailure& failure) {
        EXPECT_EQ(failure.status, KernelFile::NOT_READABLE);
    }
}

}  // namespace
