#include "Library/lib_PixelProc2/Src/Zt7Stage3Process/Zt7Stage3Main.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <cstring>
#include <tuple>

#include "Library/lib_Util/Src/FException.h"
#include "tests/kit/Cores.h"
#include "tests/kit/Pictures.h"

namespace {

using Image = Picture<FPixelClass48RGB>;
using Map = Picture<FPixelClass16SMono>;

constexpr int kCols = 160, kRows = 120;

// Each place has its own brightness; the retinex map holds twice that, at half the size.
double Slopes(int x, int y, int) { return 1000 + 20 * x + 7 * y; }
double MapOfSlopes(int x, int y, int) { return 500 + 20 * x + 7 * y; }

class Stage3 : public testing::Test {
protected:
    Stage3() : m_Memory(size_t{4} << 20) {
        m_Params.m_pWork = m_Memory.data();
        m_Params.m_uiWorkFree = m_Memory.size();
        m_Params.m_rcImageArea = FRect(0, 0, kCols, kRows);
        m_Params.rActiveImage = FRect(10, 8, 150, 112);
        m_Params.m_eImageSize = IMAGE_SIZE_HI;
        m_Params.m_dSharpness = 0;
        SetOutput(140, 104);
    }
    void SetOutput(int cols, int rows) {
        m_Params.m_szOutSize = m_Params.m_szExpectedImageSize = FSize(cols, rows);
        m_Params.crop = FRect(0, 0, cols, rows);
    }
    void Run(double (*scene)(int, int, int) = Slopes) {
        const FRect& crop = m_Params.crop;
        m_Image = Paint<FPixelClass48RGB>(kCols, kRows, scene);
        m_Output = Image(crop.GetCols(), crop.GetRows());
        m_OutputRetinex = Map(crop.GetCols(), crop.GetRows());
        const Map retinex = Paint<FPixelClass16SMono>(kCols / 2, kRows / 2, MapOfSlopes), sharpL(kCols, kRows);
        Zt7Stage3Main(m_Output, m_Image, retinex, m_OutputRetinex, sharpL, m_Params);
    }
    // Tells where in the working image an output pixel comes from.
    void ExpectPlace(int x, int y, double fromX, double fromY) {
        EXPECT_NEAR(m_Output.PixelAt(x, y)->g, Slopes(0, 0, 0) + 20 * fromX + 7 * fromY, 60) << x << ' ' << y;
        EXPECT_NEAR(m_OutputRetinex.PixelAt(x, y)->v, MapOfSlopes(0, 0, 0) + 10 * fromX + 3.5 * fromY, 30)
            << x << ' ' << y;
    }

    std::vector<unsigned char> m_Memory;
    Zt7Stage3ProcParams m_Params;
    Image m_Image{1, 1}, m_Output{1, 1};
    Map m_OutputRetinex{1, 1};
};

}  // namespace

TEST_F(Stage3, CutsScalesAndTurnsPictureAndMapAlike) {
    Run();
    ExpectPlace(30, 20, 40, 28);

    m_Params.crop = FRect(20, 10, 120, 90);
    Run();
    ExpectPlace(30, 20, 60, 38);

    SetOutput(70, 52);
    Run();
    ExpectPlace(30, 20, 70, 48);
    ExpectPlace(0, 0, 10, 8);

    m_Params.m_iRotation = 90;
    SetOutput(104, 140);
    Run();
    ExpectPlace(30, 20, 30, 81);
}

// Binned pictures lie at the corner of what the sensor sees, in a map of the full size.
TEST_F(Stage3, FindsBinnedPictures) {
    m_Params.m_uiISOReduction = 2;
    m_Params.m_rcZoomRect = FRect(6, 4, 154, 116);
    m_Params.m_fISOGain = 8;
    SetOutput(70, 52);
    Run();
    ExpectPlace(30, 20, 38, 26);

    m_Params.rActiveImage = FRect(6, 44, 126, 116);  // a crop at the left edge
    SetOutput(60, 36);
    Run();
    ExpectPlace(30, 20, 36, 44);
}

TEST_F(Stage3, WindowsHaveNoFrame) {
    m_Params.rActiveImage = FRect(0, 0, kCols, kRows);
    for (bool loupe : {false, true}) {
        m_Params.m_bLoupe = loupe;
        m_Params.m_bZoom = !loupe;
        m_Params.m_rcArea = FRect(0, 0, kCols, kRows);
        SetOutput(loupe ? kCols : kCols / 2, loupe ? kRows : kRows / 2);
        Run();
        ExpectPlace(0, 0, 0, 0);
        const int scale = loupe ? 1 : 2, lastX = kCols / scale - 1, lastY = kRows / scale - 1;
        ExpectPlace(lastX, lastY, lastX * scale, lastY * scale);
    }
}

TEST_F(Stage3, GrainGoesIntoTheThirdChannelOfBlackAndWhite) {
    m_Params.m_bBnW = true;
    for (bool grain : {false, true})
        for (int scale : {1, 2}) {
            m_Params.m_bGrain = grain;
            SetOutput(140 / scale, 104 / scale);
            Run();
            int different = 0;
            for (const FPixelClass48RGB& pixel : m_Output) {
                different += pixel.b != pixel.r;
                ASSERT_NEAR(pixel.g, pixel.r, 3);
            }
            EXPECT_EQ(different > 0, grain) << scale;
        }
}

TEST_F(Stage3, SharpnessAndIsoChooseTheWay) {
    auto check = [&] {
        Run();
        const Image first = std::move(m_Output);
        OnManyCoresAndOne([&] {
            Run();
            EXPECT_EQ(std::memcmp(first.begin(), m_Output.begin(), 6 * first.Count()), 0);
        });
        ExpectPlace(30, 20, 40, 28);
    };
    for (float iso : {1.f, 8.f})
        for (double sharpness : {-1.0, 0.0, 2.0}) {
            m_Params.m_fISOGain = iso;
            m_Params.m_dSharpness = sharpness;
            check();
        }
}

TEST_F(Stage3, LevelsBelowZeroLowerLocalContrast) {
    auto spots = [](int x, int y, int) { return 3000.0 + (x / 4 + y / 4) % 2 * 400; };
    for (auto [level, iso, least, most] : {std::tuple{-3, 1.f, 315, 325}, {-3, 8.f, 315, 365}, {0, 1.f, 400, 500}}) {
        m_Params.m_iResidualLevel = level;
        m_Params.m_fISOGain = iso;
        Run(spots);
        const int contrast = m_Image.PixelAt(78, 58)->g - m_Image.PixelAt(82, 58)->g;
        EXPECT_GE(std::abs(contrast), least) << level << ' ' << iso;
        EXPECT_LE(std::abs(contrast), most) << level << ' ' << iso;
    }
}

TEST_F(Stage3, EndsEarlyWhenCancelledAndFailsWithoutMemory) {
    const std::atomic<bool> cancel = true;
    m_Params.m_pCancel = &cancel;
    Run();
    const Image untouched = Paint<FPixelClass48RGB>(kCols, kRows, Slopes);
    EXPECT_EQ(std::memcmp(m_Image.begin(), untouched.begin(), 6 * untouched.Count()), 0);
    EXPECT_EQ(m_Output.PixelAt(30, 20)->g, 0);

    m_Params.m_pCancel = nullptr;
    m_Params.m_uiWorkFree = 1000;
    Run();  // without local contrast
    ExpectPlace(30, 20, 40, 28);
    EXPECT_EQ(m_Output.PixelAt(30, 20)->g, Slopes(40, 28, 1));
    SetOutput(70, 52);
    EXPECT_THROW(Run(), FExceptionPixelProc2);
}
