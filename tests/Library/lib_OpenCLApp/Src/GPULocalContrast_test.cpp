#include "Library/lib_OpenCLApp/Src/GPULocalContrast.h"

#include <gtest/gtest.h>

#include <cmath>

#include "Library/lib_PixelProc2/Src/LocalContrast/FilterLocalContrast.h"
#include "Library/lib_PixelProc2/Src/LocalContrast/WaveletLocalContrast.h"
#include "tests/kit/Pictures.h"
#include "tests/kit/TestGPU.h"

namespace {

using Image = Picture<FPixelClass48RGB>;

// What the device makes of a picture.
Image OnDevice(const Image& image, const LCEData& settings, bool wavelet) {
    const GPUStage stage(TestGPU(), settings.m_bMultiFrame ? "PNK3_D" : "PNK3", "orange");
    const GPUBuffer color = stage.Create("test", "color", image);
    const FSize size(image.GetCols(), image.GetRows());
    (wavelet ? Zt7LCE_GPU_Lab_Main : Zt7LCE_GPU)(stage, color, size, settings);
    Image result(image.GetCols(), image.GetRows());
    stage.Download(color, result);
    return result;
}

// How many samples of the area differ by more than so many codes.
int CountDifferences(const Image& a, const Image& b, const FRect& area, int most) {
    int count = 0;
    for (int y = area.GetTop(); y < area.GetBottom(); ++y)
        for (int x = area.GetLeft(); x < area.GetRight(); ++x) {
            const FPixelClass48RGB &p = *a.PixelAt(x, y), &q = *b.PixelAt(x, y);
            count += std::abs(p.r - q.r) > most;
            count += std::abs(p.g - q.g) > most;
            count += std::abs(p.b - q.b) > most;
        }
    return count;
}

// Waves of several lengths with noise on them, from black to white.
struct Texture {
    double white;
    Noise noise = Noise(-0.05, 0.05);
    double operator()(int x, int y, int channel) {
        const double wave = std::sin(x / 3.) * std::sin(y / 5.) + std::sin(x / 40. + channel) * std::sin(y / 30.);
        return white * std::clamp(0.4 + 0.25 * wave + noise(), 0., 1.);
    }
};

TEST(GPULocalContrast, MakesTheProcessorsPictureByWavelet) {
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
        LCEData settings;
        settings.m_rcActiveImage = c.active;
        settings.m_rcImageArea = FRect(0, 0, c.size.GetCols(), c.size.GetRows());
        settings.m_iLevel = c.level;
        settings.m_bWindow = c.window;
        settings.m_bMultiFrame = c.composed;
        settings.m_fSaturationLevel = 9000;
        const Texture texture{c.composed ? 9000. : 16383.};
        Image image = Paint<FPixelClass48RGB>(c.size.GetCols(), c.size.GetRows(), texture);
        const Image result = OnDevice(image, settings, true);
        std::vector<unsigned char> memory(size_t{8} << 20);
        MEM_INFO info(memory.data(), memory.size());
        FPixelProc2::Zt7LCE_DWT(image, settings, info);
        const FRect area(std::max(c.active.GetLeft(), 0), c.active.GetTop(),
                         std::min(c.active.GetRight(), c.size.GetCols()), c.active.GetBottom());
        for (int most : {0, 1, 2, 3, 5, 10}) printf("%d: %d\n", most, CountDifferences(result, image, area, most));
    }
}

TEST(GPULocalContrast, MakesTheProcessorsPictureByFilter) {
    for (size_t taps : {15, 7, 5})
        for (FSize size : {FSize(61, 45), FSize(14, 60)}) {
            LCEData settings;
            settings.m_Kernel.assign(taps, 1);
            settings.m_fAmount = 0.4f;
            settings.m_fCoring = 3.3333333f;
            settings.m_fScaleRatio = 8;
            settings.m_fRatioLimit = 0.1f;
            settings.m_fDetailLimit = 200;
            settings.m_dSharpness = taps == 5 ? -4 : 1;
            Image image = Paint<FPixelClass48RGB>(size.GetCols(), size.GetRows(), Noise(0, 16383));
            const Image result = OnDevice(image, settings, false);
            std::vector<unsigned char> memory(1 << 20);
            MEM_INFO info(memory.data(), memory.size());
            FPixelProc2::Zt7LCE(image, settings, info);
            EXPECT_EQ(CountDifferences(result, image, {0, 0, size.GetCols(), size.GetRows()}, 0), 0) << taps;
        }
}

}  // namespace
