/*
 * Enhances the same picture on the processor and on the device and measures how far the two
 * differ. EnhanceOnBoth uploads the picture, lets the device change the buffer in place and
 * downloads it; only then does the processor work, overwriting the picture it was given. So after
 * the call the returned picture is the device's, and the argument holds what to expect.
 */
#include "Library/lib_OpenCLApp/Src/GPULocalContrast.h"

#include <gtest/gtest.h>

#include "Library/lib_PixelProc2/Src/LocalContrast/FilterLocalContrast.h"
#include "Library/lib_PixelProc2/Src/LocalContrast/WaveletLocalContrast.h"
#include "tests/Library/lib_OpenCLApp/Src/Texture.h"
#include "tests/kit/TestGPU.h"

namespace {

using Image = Picture<FPixelClass48RGB>;

// Enhances the picture on the processor, and returns what the device makes of it.
template <class OnProcessor, class OnDevice>
Image EnhanceOnBoth(const Image& image, const LCEData& settings, OnProcessor onProcessor, OnDevice onDevice) {
    const GPUStage stage(TestGPU(), settings.m_bComposed ? "PNK3_D" : "PNK3");
    // The upload has to come first: the reference to the picture is const, but the processor
    // writes to its pixels below.
    const GPUBuffer color = stage.Create("test", "color", image);
    const FSize size(image.GetCols(), image.GetRows());
    onDevice(stage, color, size, settings);
    Image result(size.GetCols(), size.GetRows());
    stage.Download(color, result);

    std::vector<unsigned char> memory(size_t{8} << 20);
    MEM_INFO info(memory.data(), memory.size());
    onProcessor(image, settings, info);
    return result;
}

}  // namespace

// A code of L*, a* or b* is worth up to 11 of red, and the last bit may decide about one.
TEST(GPULocalContrast, MakesTheProcessorsPictureByWavelet) {
    // The third active area reaches past its picture, from -3 to 200 over 190 columns, and the
    // last picture is only 9 by 5 pixels at level 6.
    struct {
        FSize size;
        FRect active;
        int level;
        bool window, composed;
    } const cases[] = {
        {{301, 187}, {20, 11, 290, 180}, 3, false, false},
        {{301, 187}, {0, 0, 301, 187}, 6, true, false},
        {{190, 230}, {-3, 4, 200, 225}, 6, false, true},
        {{9, 5}, {0, 0, 9, 5}, 6, false, false},
    };
    for (const auto& c : cases) {
        const int cols = c.size.GetCols(), rows = c.size.GetRows();
        LCEData settings;
        settings.m_rcActiveImage = c.active;
        settings.m_rcImageArea = FRect(0, 0, cols, rows);
        settings.m_iLevel = c.level;
        settings.m_bWindow = c.window;
        settings.m_bComposed = c.composed;
        settings.m_fSaturationLevel = 9000;
        const Texture texture{c.composed ? 9000. : 16383.};
        const Image image = Paint<FPixelClass48RGB>(cols, rows, texture);
        const Image result = EnhanceOnBoth(image, settings, FPixelProc2::Zt7LCE_DWT, Zt7LCE_GPU_Lab_Main);
        EXPECT_LT(Differing(result, image, 2), 0.001) << cols;
        EXPECT_EQ(Differing(result, image, 12), 0) << cols;
        // Two versions that did nothing would agree as well, so more than a tenth must be over 50
        // away from a fresh painting.
        EXPECT_GT(Differing(image, Paint<FPixelClass48RGB>(cols, rows, texture), 50), 0.1) << cols;
    }
}

TEST(GPULocalContrast, MakesTheProcessorsPictureByFilter) {
    struct {
        size_t taps;
        double sharpness;
    } const cases[] = {{15, 1}, {7, 0}, {5, -4}};
    // The second picture's 14 columns are fewer than the 15 taps of the first kernel.
    for (const auto& c : cases)
        for (FSize size : {FSize(61, 45), FSize(14, 60)}) {
            LCEData settings;
            settings.m_Kernel.assign(c.taps, 1);
            settings.m_fAmount = 0.4f;
            settings.m_fCoring = 3.3333333f;
            settings.m_fScaleRatio = 8;
            settings.m_fRatioLimit = 0.1f;
            settings.m_fDetailLimit = 200;
            settings.m_dSharpness = c.sharpness;
            const Image image = Paint<FPixelClass48RGB>(size.GetCols(), size.GetRows(), Noise(0, 16383));
            const Image result = EnhanceOnBoth(image, settings, FPixelProc2::Zt7LCE, Zt7LCE_GPU);
            // Unlike the wavelet, the filter is allowed no difference at all.
            EXPECT_EQ(Differing(result, image, 0), 0) << c.taps;
        }
}
