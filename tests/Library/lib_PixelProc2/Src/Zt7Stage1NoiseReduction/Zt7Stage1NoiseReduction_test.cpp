/*
 * Runs the first stage of noise reduction on painted pictures, in colour, in black and white and
 * for the quick display, and measures what is left of noise, spots and edges. A Request holds the
 * job and the parameters of a call. The Stage1 fixture is a Request too and repeats its tests for
 * each entry of kWays, while the plain tests build their own. The full stage works in scratch
 * memory lent by the caller, so m_Scratch has to be set before ReduceNoise; SpotLeft and
 * BlotchesLeft do that themselves.
 */
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/Zt7Stage1NoiseReduction.h"

#include <gtest/gtest.h>
#include <sched.h>

#include <cmath>

#include "Library/lib_Util/Src/FException.h"
#include "tests/Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/Colors.h"
#include "tests/kit/FrameSeries.h"

namespace {

// Several sets m_bComposed, OneLikeSeveral sets only m_bComposedNoise, and One sets neither.
enum Frames { One, Several, OneLikeSeveral };

struct Request {
    Request(Frames frames, bool mono) : m_bMono(mono) {
        m_Job.m_Settings.m_bComposed = frames == Several;
        m_Job.m_Frames = m_Frames.Get();
        m_Job.m_bComposedNoise = frames == OneLikeSeveral;
    }
    // Both functions take the same arguments, so m_bMono only picks which one runs. As this is
    // const, a second call starts from the same settings.
    void ReduceNoise(const ColorPicture& out, const ColorPicture& in) const {
        (m_bMono ? Zt7Stage1NoiseReductionMono : Zt7Stage1NoiseReduction)(out, in, m_Job, m_Params);
    }

    bool m_bMono;
    FrameSeries m_Frames;
    DevelopJob m_Job;
    Zt7Stage1ProcParams m_Params;
};

// How much of a small grey spot is left in a plain preview.
double SpotLeft(Request& request, float level, float height) {
    // Lent to the request for this call. 25 bytes a pixel and a little more are enough, while 12 a
    // pixel make the stage throw.
    std::vector<unsigned char> scratch(25 * 60 * 60 + 1000);
    request.m_Job.m_Settings.m_bReducedImageProc = true;
    request.m_Job.m_Capture.m_NoiseParams.m_fNoiseScaling = 1;
    request.m_Params.m_Score.m_afBFNoiseScaling[0] = 1;
    request.m_Params.m_Scratch = MEM_INFO(scratch.data(), scratch.size());
    auto picture = Paint<Rgb>(60, 60, Flat{level});
    // i % 2 and i / 2 make a square of two by two pixels.
    for (int i = 0; i < 4; ++i) *picture.PixelAt(30 + i % 2, 30 + i / 2) = FColorFloat32(level + height);
    ColorPicture out(60, 60);
    request.ReduceNoise(out, picture);
    // With a level of 3000 and a height of 1500, a green of 4500 gives 1, the whole spot, and 3000
    // gives 0.
    return (out.PixelAt(30, 30)->g - level) / height;
}

// How much is left of colour noise that is wider than the windows of the fine pass.
double BlotchesLeft(Request& request, double level, double height) {
    constexpr int kSize = 160;
    std::vector<unsigned char> scratch(25 * kSize * kSize + 1000);
    request.m_Job.m_Capture.m_cfSunlightWBGains = {1.5, 1, 1.25};
    request.m_Job.m_Capture.m_cfWBGains = {4, 1, 3};  // of another light, which noise doesn't go by
    request.m_Params.m_Score.m_afBFNoiseScaling[0] = request.m_Params.m_Score.m_afBFNoiseScaling[1] = 1;
    request.m_Params.m_Scratch = MEM_INFO(scratch.data(), scratch.size());
    // Squares of 16 pixels alternate. Adding c gives green the opposite sign of red and blue, so
    // the squares differ in colour and not just in brightness. Dividing by the sunlight gains
    // makes the mean level a grey once it is balanced.
    const auto picture = Paint<Rgb>(kSize, kSize, [=](int x, int y, int c) {
        const double sign = (x / 16 + y / 16 + c) % 2 ? 1 : -1;
        return (level + sign * height) / (c == 0 ? 1.5 : c == 1 ? 1 : 1.25);
    });
    ColorPicture out(kSize, kSize);
    request.ReduceNoise(out, picture);
    // Green over balanced red is 1 for a grey. At a level of 300 and a height of 10 it is 310 /
    // 290 or 290 / 310, so 0.06 to 0.07 away from 1.
    auto chroma = [](const ColorPicture& of) {
        double sum = 0;
        // Only the middle counts, 56 pixels away from each border.
        for (int y = 56; y < 104; ++y)
            for (int x = 56; x < 104; ++x) sum += std::abs(of.PixelAt(x, y)->g / of.PixelAt(x, y)->r / 1.5 - 1);
        return sum;
    };
    return chroma(out) / chroma(picture);
}

struct Way {
    const char* name;
    Frames frames;
    bool mono;
    float ISOGain;
    bool reduced;
    // A part of the input's standard deviation of red over green: 0.05 lets a twentieth of it
    // stay.
    double noiseLeft;  // at most
    // The tolerance around the 800 painted on the darker side, so 80 is a tenth of it.
    double blur = 80;  // beside an edge, at most
};
const Way kWays[] = {{"LowISO", One, false, 3.99f, false, 0.05},
                     {"HighISO", One, false, 4, false, 0.1},
                     {"Preview", One, false, 2, true, 0.1},
                     {"Composed", Several, false, 2, false, 0.1},
                     {"BlackAndWhite", One, true, 2, false, 0.7},
                     {"ComposedBlackAndWhite", Several, true, 2, false, 0.3},
                     {"NoisyAsComposed", OneLikeSeveral, false, 2, false, 0.1},
                     {"NoisyAsComposedHighISO", OneLikeSeveral, false, 4, false, 0.1, 160},
                     {"NoisyAsComposedBlackAndWhite", OneLikeSeveral, true, 2, false, 0.3}};
// GoogleTest finds this by its signature and shows the name in its messages instead of the bytes
// of the struct.
void PrintTo(const Way& way, std::ostream* out) { *out << way.name; }

class Stage1 : public testing::TestWithParam<Way>, protected Request {
protected:
    // GoogleTest sets the parameter before it builds the fixture, so GetParam already works for
    // the base class.
    Stage1() : Request(GetParam().frames, GetParam().mono), m_Scratch(25 * 90 * 70 + 1000) {
        m_Job.m_Settings.m_bReducedImageProc = GetParam().reduced;
        m_Job.m_Capture.m_fISOGain = GetParam().ISOGain;
        m_Job.m_Capture.m_NoiseParams.m_fNoiseScaling = 1;
        m_Job.m_Capture.m_cfWBGains = m_Job.m_Capture.m_cfSunlightWBGains = {1.5, 1, 1.25};
        // The job holds only the address, so a test can cancel by setting m_bCancel later.
        m_Job.m_pCancel = &m_bCancel;
        m_Params.m_Score = {0, 0, {0.1f, 0.5f}, 0.5f};
        m_Params.m_Scratch = MEM_INFO(m_Scratch.data(), m_Scratch.size());
        // A grey and a darker one beside it, in the colours of the sensor.
        Noise grain(-1, 1);
        // On the left red, green and blue are 1600, 2400 and 1920, which the gains make equal. The
        // noise grows with the level: green varies by up to sqrt(100 + 2400 / 5) x 1.7 = 41 there,
        // and by 27 on the right.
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
        // The variance is the mean of the squares less the square of the mean.
        return {sum / count, std::sqrt(squares / count - sum / count * sum / count)};
    }

    std::vector<unsigned char> m_Scratch;
    std::atomic<bool> m_bCancel = false;
    ColorPicture m_In = ColorPicture(90, 70), m_Out = ColorPicture(90, 70);
};

INSTANTIATE_TEST_SUITE_P(Ways, Stage1, testing::ValuesIn(kWays),
                         [](const auto& way) { return std::string(way.param.name); });

}  // namespace

TEST_P(Stage1, TakesColorNoiseAwayAndLeavesColorsAndEdges) {
    // Copied pixel by pixel before the call, to show that the stage leaves its input alone.
    const ColorPicture before = ByPixel(90, 70, [&](int x, int y) { return *m_In.PixelAt(x, y); });
    ReduceNoise(m_Out, m_In);
    EXPECT_TRUE(Same(m_In, before));
    // Both parts stay five pixels away from the borders and from the step at column 45.
    for (auto [left, right] : {std::pair{5, 40}, {50, 85}}) {
        const auto [meanBefore, noiseBefore] = Chroma(m_In, left, right);
        const auto [mean, noise] = Chroma(m_Out, left, right);
        EXPECT_NEAR(mean, meanBefore, 0.02);
        EXPECT_LT(noise, noiseBefore * GetParam().noiseLeft);
    }
    // Columns 42 and 47 are the third on either side of the step. Averaging across it would pull
    // them towards each other.
    for (int y = 0; y < 70; ++y) {
        EXPECT_NEAR(m_Out.PixelAt(42, y)->g, 2400, 120);
        EXPECT_NEAR(m_Out.PixelAt(47, y)->g, 800, GetParam().blur);
    }
}

TEST_P(Stage1, GivesTheSameBitsOnOneCore) {
    ReduceNoise(m_Out, m_In);
    cpu_set_t all, one;
    // The old mask has to be kept and put back below, or the tests that follow would stay on one
    // core as well.
    sched_getaffinity(0, sizeof all, &all);
    CPU_ZERO(&one);
    // The thread is running on this core, so the old mask allows it. Threads that it starts from
    // now on inherit the new mask.
    CPU_SET(sched_getcpu(), &one);
    sched_setaffinity(0, sizeof one, &one);
    ColorPicture again(90, 70);
    ReduceNoise(again, m_In);
    sched_setaffinity(0, sizeof all, &all);
    EXPECT_TRUE(Same(again, m_Out));
}

TEST_P(Stage1, WritesNothingWithoutMemoryOrWhenCancelled) {
    const MEM_INFO enough = m_Params.m_Scratch;
    // Too little memory first, then none at all.
    for (const MEM_INFO& little : {MEM_INFO(m_Scratch.data(), 12 * 90 * 70), MEM_INFO()}) {
        m_Params.m_Scratch = little;
        EXPECT_THROW(ReduceNoise(m_Out, m_In), FExceptionLentMemory);
    }
    // The fixture made m_Out and nothing may have written to it since, so it still equals a new
    // picture.
    EXPECT_TRUE(Same(m_Out, ColorPicture(90, 70)));

    // With enough memory again, only the flag can keep the picture unwritten. Cancelling returns
    // without an exception.
    m_Params.m_Scratch = enough;
    m_bCancel = true;
    ReduceNoise(m_Out, m_In);
    EXPECT_TRUE(Same(m_Out, ColorPicture(90, 70)));
}

// Spots that are no noise stay, except in the bright places of a composition that is filtered like a single exposure.
TEST(Stage1, AveragesBrightPlacesOfCompositionsThatPassForOneFrame) {
    for (float level : {3000.f, 12000.f}) {
        for (const auto& [frames, mono] :
             {std::pair(OneLikeSeveral, false), {OneLikeSeveral, true}, {Several, false}, {Several, true}}) {
            Request request(frames, mono);
            // Only OneLikeSeveral at 12000 loses the spot, in black and white too. A real
            // composition keeps it at both levels.
            const bool averaged = level > 10000 && frames == OneLikeSeveral;
            EXPECT_NEAR(SpotLeft(request, level, level / 2), averaged ? 0 : 1, 0.1) << level;
        }
    }
}

TEST(Stage1, ExpectsLessNoiseOfBinnedPixelsAndMoreOfCompositions) {
    // The second case is the first with a reduction of 2, the fourth is the third with
    // OneLikeSeveral. So a height of 30 passes for noise until pixels are binned, and 90 does so
    // only with the noise of a composition.
    const struct {
        Frames frames;
        uint32_t reduction;
        float height;
        double left;
    } cases[] = {{One, 0, 30, 0}, {One, 2, 30, 1}, {One, 0, 90, 1}, {OneLikeSeveral, 0, 90, 0}};
    for (const auto& [frames, reduction, height, left] : cases) {
        Request request(frames, false);
        request.m_Job.m_Geometry.m_uiISOReduction = reduction;
        EXPECT_NEAR(SpotLeft(request, 3000, height), left, 0.1) << frames << ' ' << height;
    }
}

TEST(Stage1, TheCoarsePassHasItsOwnSettings) {
    const struct {
        const char* what;
        Frames frames;
        double level, height;
        // These go to m_fStrength and m_fLevelValue. The last two cases differ only in coarsePart:
        // going from 1 to 0 raises what is left from 0.79 to 1.
        float strength, coarsePart;
        double left;
    } cases[] = {{"narrow weights", One, 300, 10, 0, 1, 0.53},
                 {"a long exposure, smoothed less in the dark", One, 300, 5, 0.75f, 1, 0.53},
                 {"balanced by sunlight", One, 600, 5, 0, 1, 0.15},
                 {"a composition", Several, 300, 20, 0, 1, 0.79},
                 {"one that takes nothing of the coarse pass", Several, 300, 20, 0, 0, 1}};
    for (const auto& c : cases) {
        Request request(c.frames, false);
        // BlotchesLeft sets gains and noise scaling but neither of these two, so they can be set
        // before it.
        request.m_Params.m_Score.m_fStrength = c.strength;
        request.m_Params.m_Score.m_fLevelValue = c.coarsePart;
        EXPECT_NEAR(BlotchesLeft(request, c.level, c.height), c.left, 0.05) << c.what;
    }
}

TEST(Stage1, TheLightsOfOneFrameStayAsTheyAre) {
    std::vector<unsigned char> scratch(25 * 60 * 60 + 1000);
    const auto lights = Paint<Rgb>(60, 60, Noise(14800, 15200));
    for (Frames frames : {One, OneLikeSeveral}) {
        Request request(frames, false);
        request.m_Params.m_Scratch = MEM_INFO(scratch.data(), scratch.size());
        ColorPicture out(60, 60);
        request.ReduceNoise(out, lights);
        // With One each green has to come out exactly as it went in; with OneLikeSeveral each has
        // to have changed.
        for (int x = 10; x < 50; ++x) EXPECT_EQ(out.PixelAt(x, 30)->g == lights.PixelAt(x, 30)->g, frames == One) << x;
    }
}

// These stand out by more than the noise of an exposure, and by less than that of a composition.
TEST(Stage1, BlackAndWhiteLosesBlueSpecksThatAreNoNoise) {
    for (Frames frames : {One, OneLikeSeveral, Several}) {
        Request request(frames, true);
        std::vector<unsigned char> scratch(25 * 40 * 40 + 1000);
        request.m_Params.m_Scratch = MEM_INFO(scratch.data(), scratch.size());
        request.m_Job.m_Capture.m_NoiseParams.m_fNoiseScaling = 1e4f;  // averages nothing
        const auto picture = Paint<Rgb>(40, 40, Flat{8000});
        // Only blue differs from the flat 8000, by 150 for a composition and by 75 otherwise.
        picture.PixelAt(20, 20)->b = frames == Several ? 8150 : 8075;
        ColorPicture out(40, 40);
        request.ReduceNoise(out, picture);
        // One has to bring 8075 down to 8020 or less, while the other two keep their specks above
        // that.
        EXPECT_EQ(out.PixelAt(20, 20)->b > 8020, frames != One) << frames;
    }
}

TEST(Stage1QuickDisplay, SmoothsACopyAsFarAsMemoryGoes) {
    const ColorPicture in = Paint<Rgb>(90, 70, Noise(995, 1005));
    std::vector<unsigned char> scratch(4 * 90 * 70 + 64);
    std::atomic<bool> cancel = false;
    DevelopJob job;
    job.m_pCancel = &cancel;
    Zt7Stage1ProcParams params;
    // Captures by reference, so each run sees the job and the parameters as they have been changed
    // up to then, and starts with a new output.
    auto run = [&] {
        ColorPicture out(90, 70);
        Zt7Stage1NoiseReductionQuickDis(out, in, job, params);
        return out;
    };
    // Without memory the quick display hands on the picture as it is, where the full stage throws.
    EXPECT_TRUE(Same(run(), in));  // no memory
    params.m_Scratch = MEM_INFO(scratch.data(), scratch.size());
    EXPECT_NEAR(run().PixelAt(45, 35)->g, 1000, 1.5);
    job.m_Settings.m_bComposed = true;
    // There is memory now, so it is the composition that makes this a plain copy.
    EXPECT_TRUE(Same(run(), in));
    // Comes last because it wins over the copy: a cancelled run doesn't even hand on the input.
    cancel = true;
    EXPECT_TRUE(Same(run(), ColorPicture(90, 70)));
}
