#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/Zt7Stage1NoiseReduction.h"

#include <gtest/gtest.h>
#include <sched.h>

#include <cmath>
#include <limits>
#include <new>

#include "Library/lib_Util/Src/FException.h"
#include "tests/Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/Colors.h"

namespace {

using Params = Zt7Stage1ProcParams;

// Two frames, one exposed four times as long.
template <class Stage>
void Compose(const Stage& stage) {
    float keys[15] = {1, 4};
    std::fill(keys + 2, keys + 15, std::numeric_limits<float>::max());
    const double ratios[15] = {1, 4};
    const std::vector<double> taper(65536, 1);
    stage({keys, ratios, taper.data(), taper.data()});
}

void Color(const ColorPicture& out, const ColorPicture& in, Params params) { Zt7Stage1NoiseReduction(out, in, params); }
void ComposedColor(const ColorPicture& out, const ColorPicture& in, Params params) {
    params.m_bComposed = true;
    Compose([&](const FrameStatistics& frames) { Zt7Stage1NoiseReduction(out, in, params, frames); });
}
void BlackAndWhite(const ColorPicture& out, const ColorPicture& in, Params params) {
    Zt7Stage1NoiseReductionMono(out, in, params);
}
void ComposedBlackAndWhite(const ColorPicture& out, const ColorPicture& in, Params params) {
    params.m_bComposed = true;
    Compose([&](const FrameStatistics& frames) { Zt7Stage1NoiseReductionMono(out, in, params, frames); });
}
// Compositions that are filtered like a single exposure.
void OneFrameColor(const ColorPicture& out, const ColorPicture& in, Params params) {
    Zt7Stage1NoiseReduction(out, in, params, FrameStatistics());
}
void OneFrameBlackAndWhite(const ColorPicture& out, const ColorPicture& in, Params params) {
    Zt7Stage1NoiseReductionMono(out, in, params, FrameStatistics());
}

struct Way {
    const char* name;
    void (*run)(const ColorPicture& out, const ColorPicture& in, Params params);
    int ISO;
    bool reduced;
    double noiseLeft;  // at most
    double blur = 80;  // beside an edge, at most
};
const Way kWays[] = {{"LowISO", Color, 200, false, 0.05},
                     {"HighISO", Color, 400, false, 0.1},
                     {"Preview", Color, 200, true, 0.1},
                     {"Composed", ComposedColor, 200, false, 0.1},
                     {"BlackAndWhite", BlackAndWhite, 200, false, 0.7},
                     {"ComposedBlackAndWhite", ComposedBlackAndWhite, 200, false, 0.3},
                     {"ComposedAsOneFrame", OneFrameColor, 200, false, 0.1},
                     {"ComposedAsOneFrameHighISO", OneFrameColor, 400, false, 0.1, 160},
                     {"ComposedAsOneFrameBlackAndWhite", OneFrameBlackAndWhite, 200, false, 0.3}};
void PrintTo(const Way& way, std::ostream* out) { *out << way.name; }

class Stage1 : public testing::TestWithParam<Way> {
protected:
    Stage1() : m_Scratch(25 * 90 * 70 + 1000) {
        m_Params.m_NoiseParams.m_iISO = GetParam().ISO;
        m_Params.m_NoiseParams.m_fNoiseScaling = 1;
        m_Params.m_bReducedRes = GetParam().reduced;
        m_Params.m_fBFNoiseScaling[0] = 0.1f;
        m_Params.m_fBFNoiseScaling[1] = 0.5f;
        m_Params.m_fLevelValue = 0.5f;
        m_Params.m_cfWhiteBalanceGains = m_Params.m_cfSunlightWBGains = {1.5, 1, 1.25};
        m_Params.m_pScratch = m_Scratch.data();
        m_Params.m_uiScratchSize = m_Scratch.size();
        m_Params.m_pCancel = &m_bCancel;
        // A grey and a darker one beside it, in the colours of the sensor.
        Noise grain(-1, 1);
        m_In = Paint<Rgb>(90, 70, [&](int x, int, int c) {
            const double level = (x < 45 ? 2400 : 800) / (c == 0 ? 1.5 : c == 1 ? 1 : 1.25);
            return level + grain() * std::sqrt(100 + level / 5) * 1.7;
        });
    }

    // Mean and standard deviation of the chroma in a part of the picture, as red over green.
    static std::pair<double, double> Chroma(const ColorPicture& picture, int left, int right) {
        double sum = 0, squares = 0, count = 0;
        for (int y = 5; y < picture.GetRows() - 5; ++y)
            for (int x = left; x < right; ++x) {
                const double ratio = picture.PixelAt(x, y)->r / picture.PixelAt(x, y)->g;
                sum += ratio, squares += ratio * ratio, ++count;
            }
        return {sum / count, std::sqrt(squares / count - sum / count * sum / count)};
    }

    std::vector<unsigned char> m_Scratch;
    std::atomic<bool> m_bCancel = false;
    Params m_Params;
    ColorPicture m_In = ColorPicture(90, 70), m_Out = ColorPicture(90, 70);
};

INSTANTIATE_TEST_SUITE_P(Ways, Stage1, testing::ValuesIn(kWays),
                         [](const auto& way) { return std::string(way.param.name); });

}  // namespace

TEST_P(Stage1, TakesColorNoiseAwayAndLeavesColorsAndEdges) {
    const ColorPicture before = ByPixel(90, 70, [&](int x, int y) { return *m_In.PixelAt(x, y); });
    GetParam().run(m_Out, m_In, m_Params);
    EXPECT_TRUE(Same(m_In, before));
    for (auto [left, right] : {std::pair{5, 40}, {50, 85}}) {
        const auto [meanBefore, noiseBefore] = Chroma(m_In, left, right);
        const auto [mean, noise] = Chroma(m_Out, left, right);
        EXPECT_NEAR(mean, meanBefore, 0.02);
        EXPECT_LT(noise, noiseBefore * GetParam().noiseLeft);
    }
    for (int y = 0; y < 70; ++y) {
        EXPECT_NEAR(m_Out.PixelAt(42, y)->g, 2400, 120);
        EXPECT_NEAR(m_Out.PixelAt(47, y)->g, 800, GetParam().blur);
    }
}

TEST_P(Stage1, GivesTheSameBitsOnOneCore) {
    GetParam().run(m_Out, m_In, m_Params);
    cpu_set_t all, one;
    sched_getaffinity(0, sizeof all, &all);
    CPU_ZERO(&one);
    CPU_SET(sched_getcpu(), &one);
    sched_setaffinity(0, sizeof one, &one);
    ColorPicture again(90, 70);
    GetParam().run(again, m_In, m_Params);
    sched_setaffinity(0, sizeof all, &all);
    EXPECT_TRUE(Same(again, m_Out));
}

TEST_P(Stage1, WritesNothingWithoutMemoryOrWhenCancelled) {
    m_Params.m_uiScratchSize = 12 * 90 * 70;
    EXPECT_THROW(GetParam().run(m_Out, m_In, m_Params), FExceptionLentMemory);
    m_Params.m_pScratch = nullptr;
    m_Params.m_uiScratchSize = 0;
    EXPECT_THROW(GetParam().run(m_Out, m_In, m_Params), FExceptionLentMemory);
    EXPECT_TRUE(Same(m_Out, ColorPicture(90, 70)));

    m_Params.m_pScratch = m_Scratch.data();
    m_Params.m_uiScratchSize = m_Scratch.size();
    m_bCancel = true;
    GetParam().run(m_Out, m_In, m_Params);
    EXPECT_TRUE(Same(m_Out, ColorPicture(90, 70)));
}

// Spots that are no noise stay, except in the bright places of a composition that is filtered like a single exposure.
TEST(Stage1, AveragesBrightPlacesOfCompositionsThatPassForOneFrame) {
    std::vector<unsigned char> scratch(25 * 60 * 60 + 1000);
    Params params;
    params.m_pScratch = scratch.data();
    params.m_uiScratchSize = scratch.size();
    params.m_bReducedRes = true;
    params.m_NoiseParams.m_fNoiseScaling = params.m_fBFNoiseScaling[0] = 1;
    for (float level : {3000.f, 12000.f}) {
        auto picture = Paint<Rgb>(60, 60, Flat{level});
        for (int i = 0; i < 4; ++i) *picture.PixelAt(30 + i % 2, 30 + i / 2) = FColorFloat32(level * 1.5f);
        for (const auto& run : {OneFrameColor, OneFrameBlackAndWhite, ComposedColor, ComposedBlackAndWhite}) {
            ColorPicture out(60, 60);
            run(out, picture, params);
            const bool averaged = level > 10000 && (run == OneFrameColor || run == OneFrameBlackAndWhite);
            EXPECT_NEAR(out.PixelAt(30, 30)->g / level, averaged ? 1 : 1.5, 0.05) << level;
        }
    }
}

TEST(Stage1QuickDisplay, SmoothsACopyAsFarAsMemoryGoes) {
    const ColorPicture in = Paint<Rgb>(90, 70, Noise(995, 1005));
    std::vector<unsigned char> scratch(4 * 90 * 70 + 64);
    std::atomic<bool> cancel = false;
    Params params;
    params.m_pScratch = scratch.data();
    params.m_pCancel = &cancel;
    auto run = [&] {
        ColorPicture out(90, 70);
        Zt7Stage1NoiseReductionQuickDis(out, in, params);
        return out;
    };
    EXPECT_TRUE(Same(run(), in));  // no memory
    params.m_uiScratchSize = scratch.size();
    EXPECT_NEAR(run().PixelAt(45, 35)->g, 1000, 1.5);
    params.m_bComposed = true;
    EXPECT_TRUE(Same(run(), in));
    cancel = true;
    EXPECT_TRUE(Same(run(), ColorPicture(90, 70)));
}
