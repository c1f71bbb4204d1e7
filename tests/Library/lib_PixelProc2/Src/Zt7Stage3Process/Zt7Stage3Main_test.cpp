/*
 * Runs stage 3 on a picture whose brightness grows evenly across and down, so that the value of an
 * output pixel tells where it came from. Run paints a fresh picture and map, derives the
 * parameters from m_Job and calls the stage; ExpectPlace then checks output and output map against
 * the slope. A test therefore sets its fields in m_Job first, and changes between two runs add up.
 * m_Image also counts as a result, as local contrast is changed in it.
 */
#include "Library/lib_PixelProc2/Src/Zt7Stage3Process/Zt7Stage3Main.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <cstring>
#include <tuple>

#include "Library/lib_Util/Src/FException.h"
#include "tests/Library/lib_PixelProc2/Src/Zt7Stage3Process/Stage3Job.h"
#include "tests/kit/Cores.h"
#include "tests/kit/Pictures.h"

namespace {

using Image = Picture<FPixelClass48RGB>;
using Map = Picture<FPixelClass16SMono>;

constexpr int kCols = 160, kRows = 120;

// Each place has its own brightness; the retinex map holds half of it, at half the size but in previews.
double Slopes(int x, int y, int) { return 1000 + 20 * x + 7 * y; }
// Place (20, 14) of the map belongs to (40, 28) of the picture: 500 + 400 + 98 = 998, half of
// 1996.
double MapOfSlopes(int x, int y, int) { return 500 + 20 * x + 7 * y; }
double MapOfPreview(int x, int y, int) { return Slopes(x, y, 0) / 2; }

class Stage3 : public testing::Test {
protected:
    void Run(double (*scene)(int, int, int) = Slopes) {
        const FRect& cut = m_Job.m_Geometry.m_rcCut;
        // The stage writes into the working image, so each run needs a new one.
        m_Image = Paint<FPixelClass48RGB>(kCols, kRows, scene);
        m_Output = Image(cut.GetCols(), cut.GetRows());
        m_OutputRetinex = Map(cut.GetCols(), cut.GetRows());
        const Map retinex = m_Job.m_Settings.m_bReducedImageProc
                                ? Paint<FPixelClass16SMono>(kCols, kRows, MapOfPreview)
                                : Paint<FPixelClass16SMono>(kCols / 2, kRows / 2, MapOfSlopes);
        const Map sharpL(kCols, kRows);
        Zt7Stage3ProcParams params = Stage3ParamsOf(m_Job);
        params.m_iResidualLevel = m_iLevel;
        params.m_Scratch = MEM_INFO(m_Memory.data(), m_Memory.size());
        Zt7Stage3Main(m_Output, m_Image, retinex, m_OutputRetinex, sharpL, m_Job, params);
    }
    // Tells where in the working image an output pixel comes from.
    void ExpectPlace(int x, int y, double fromX, double fromY) {
        // A tolerance of 60 is 3 columns or about 8 rows; the 30 for the map allows the same
        // distance.
        EXPECT_NEAR(m_Output.PixelAt(x, y)->g, Slopes(0, 0, 0) + 20 * fromX + 7 * fromY, 60) << x << ' ' << y;
        EXPECT_NEAR(m_OutputRetinex.PixelAt(x, y)->v, MapOfSlopes(0, 0, 0) + 10 * fromX + 3.5 * fromY, 30)
            << x << ' ' << y;
    }

    std::vector<unsigned char> m_Memory = std::vector<unsigned char>(size_t{4} << 20);
    Stage3Job m_Job{{kCols, kRows}, {10, 8, 150, 112}};
    int m_iLevel = 0;  // of local contrast; no job asks for one below 0
    Image m_Image{1, 1}, m_Output{1, 1};
    Map m_OutputRetinex{1, 1};
};

}  // namespace

TEST_F(Stage3, CutsScalesAndTurnsPictureAndMapAlike) {
    Run();
    ExpectPlace(30, 20, 40, 28);

    m_Job.m_Geometry.m_rcCut = FRect(20, 10, 120, 90);
    Run();
    ExpectPlace(30, 20, 60, 38);

    m_Job.SetOutput(70, 52);
    Run();
    // Half the size doubles the steps from the active corner (10, 8): 10 + 2 x 30 = 70 and 8 + 2 x
    // 20 = 48.
    ExpectPlace(30, 20, 70, 48);
    ExpectPlace(0, 0, 10, 8);

    m_Job.m_Settings.m_uiRotate = 90;
    m_Job.SetOutput(104, 140);
    Run();
    // The turned output runs along the rows: y = 20 gives column 10 + 20, and x = 30 counts back
    // from the last active row, 111 - 30 = 81.
    ExpectPlace(30, 20, 30, 81);
}

TEST_F(Stage3, PreviewsHaveAMapOfTheirSize) {
    m_Job.m_Settings.m_bReducedImageProc = true;
    m_Job.m_Geometry.m_rcReducedKeep = m_Job.m_Geometry.m_rcKeep;
    m_Job.m_Geometry.m_rcReducedActive = m_Job.m_Geometry.m_rcActive;
    Run();
    ExpectPlace(30, 20, 40, 28);
    ExpectPlace(120, 90, 130, 98);
}

// Binned pictures lie at the corner of what the sensor sees, in a map of the full size.
TEST_F(Stage3, FindsBinnedPictures) {
    m_Job.m_Capture.m_fISOGain = 8;
    m_Job.m_Geometry.m_uiISOReduction = 2;
    m_Job.m_Geometry.m_rcActive = FRect(6, 4, 154, 116);
    m_Job.m_Geometry.m_rcTrim = FRect(4, 4, 144, 108);
    m_Job.SetOutput(70, 52);
    Run();
    // The crop is halved to (2, 2) before the active corner (6, 4) is added, so the picture starts
    // at (8, 6).
    ExpectPlace(30, 20, 38, 26);

    m_Job.m_Geometry.m_rcTrim = FRect(0, 40, 120, 112);  // at the left edge
    m_Job.SetOutput(60, 36);
    Run();
    ExpectPlace(30, 20, 36, 44);
}

TEST_F(Stage3, WindowsHaveNoFrame) {
    // The working image is already the window here, so neither the window's own place nor the
    // active area shifts anything.
    m_Job.m_Geometry.m_rcWindow = FRect(64, 32, 64 + kCols, 32 + kRows);
    for (bool loupe : {false, true}) {
        m_Job.m_Settings.m_bLoupeReq = loupe;
        m_Job.m_Settings.m_bZoom = !loupe;
        m_Job.SetOutput(loupe ? kCols : kCols / 2, loupe ? kRows : kRows / 2);
        Run();
        ExpectPlace(0, 0, 0, 0);
        const int scale = loupe ? 1 : 2, lastX = kCols / scale - 1, lastY = kRows / scale - 1;
        ExpectPlace(lastX, lastY, lastX * scale, lastY * scale);
    }
}

TEST_F(Stage3, GrainGoesIntoTheThirdChannelOfBlackAndWhite) {
    m_Job.m_Settings.m_bBnW = true;
    for (bool grain : {false, true})
        for (int scale : {1, 2}) {
            m_Job.m_Values.m_bGrain = grain;
            m_Job.SetOutput(140 / scale, 104 / scale);
            Run();
            int different = 0;
            for (const FPixelClass48RGB& pixel : m_Output) {
                different += pixel.b != pixel.r;
                ASSERT_NEAR(pixel.g, pixel.r, 3);
            }
            EXPECT_EQ(different > 0, grain) << scale;
        }

    // A loupe shows the grain of its place in the picture.
    m_Job.SetOutput(140, 104);
    Run();
    // Grain is still on from the loop; the next Run replaces m_Output, so the picture is moved
    // out.
    const Image whole = std::move(m_Output);
    m_Job.m_Settings.m_bLoupeReq = true;
    m_Job.m_Geometry.m_rcWindow = FRect(30, 20, 30 + kCols, 20 + kRows);
    m_Job.SetOutput(kCols, kRows);
    Run();
    // Window minus active corner is (30 - 10, 20 - 8) = (20, 12). Run paints both pictures from
    // the same corner, so their brightness differs by 740 at these places; equal third channels
    // mean that they hold grain alone.
    for (int y = 10; y < 80; ++y)
        for (int x = 10; x < 110; ++x) ASSERT_EQ(m_Output.PixelAt(x, y)->b, whole.PixelAt(x + 20, y + 12)->b);
}

TEST_F(Stage3, SharpnessAndIsoChooseTheWay) {
    auto check = [&] {
        Run();
        const Image first = std::move(m_Output);
        // The result must not depend on how many cores share the work, to the last byte; a pixel
        // has three channels of two bytes, hence the 6.
        OnManyCoresAndOne([&] {
            Run();
            EXPECT_EQ(std::memcmp(first.begin(), m_Output.begin(), 6 * first.Count()), 0);
        });
        ExpectPlace(30, 20, 40, 28);
    };
    for (float iso : {1.f, 8.f})
        for (double sharpness : {-1.0, 0.0, 2.0}) {
            m_Job.m_Capture.m_fISOGain = iso;
            m_Job.m_Values.m_dSharpness = sharpness;
            m_Job.m_Settings.m_bComposed = sharpness == 0;
            check();
        }
}

TEST_F(Stage3, LevelsBelowZeroLowerLocalContrast) {
    // Squares of 4 x 4 pixels alternate between 3000 and 3400, so a step of 4 to the right crosses
    // from one kind to the other, a contrast of 400 before the stage.
    auto spots = [](int x, int y, int) { return 3000.0 + (x / 4 + y / 4) % 2 * 400; };
    for (auto [level, iso, least, most] : {std::tuple{-3, 1.f, 315, 325}, {-3, 8.f, 315, 365}, {0, 1.f, 400, 500}}) {
        m_iLevel = level;
        m_Job.m_Capture.m_fISOGain = iso;
        Run(spots);
        for (FPoint at : {FPoint(78, 58), FPoint(12, 58), FPoint(142, 58), FPoint(78, 10), FPoint(78, 108)}) {
            const int contrast =
                m_Image.PixelAt(at.GetX(), at.GetY())->g - m_Image.PixelAt(at.GetX() + 4, at.GetY())->g;
            EXPECT_GE(std::abs(contrast), least) << level << ' ' << iso << ' ' << at.GetX();
            EXPECT_LE(std::abs(contrast), most) << level << ' ' << iso << ' ' << at.GetX();
        }
    }
}

TEST_F(Stage3, EndsEarlyWhenCancelledAndFailsWithoutMemory) {
    const std::atomic<bool> cancel = true;
    m_Job.m_pCancel = &cancel;
    Run();
    const Image untouched = Paint<FPixelClass48RGB>(kCols, kRows, Slopes);
    EXPECT_EQ(std::memcmp(m_Image.begin(), untouched.begin(), 6 * untouched.Count()), 0);
    EXPECT_EQ(m_Output.PixelAt(30, 20)->g, 0);

    m_Job.m_pCancel = nullptr;
    m_Memory.resize(1000);
    // 1000 bytes are too few for local contrast, which is then left out, so the pixel is exactly
    // 1000 + 800 + 196 = 1996. Scaling cannot do without memory and throws.
    Run();  // without local contrast
    ExpectPlace(30, 20, 40, 28);
    EXPECT_EQ(m_Output.PixelAt(30, 20)->g, Slopes(40, 28, 1));
    m_Job.SetOutput(70, 52);
    EXPECT_THROW(Run(), FExceptionPixelProc2);
}
