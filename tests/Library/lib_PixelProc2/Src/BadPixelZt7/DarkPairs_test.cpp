/*
 * Checks two ways of lifting pairs of dark pixels in the blue plane. Pairs painted into noise have
 * to be found and filled just as a plain loop does it, on many cores and on one. Pairs from a list
 * rise by their own offset times a gain from the calibration, but not above their good neighbours.
 */
#include "Library/lib_PixelProc2/Src/BadPixelZt7/DarkPairs.h"

#include "tests/Library/lib_PixelProc2/Src/BadPixelZt7/PlainForms.h"
#include "tests/Library/lib_PixelProc2/Src/BadPixelZt7/Specks.h"
#include "tests/kit/Calibration.h"

using namespace FPixelProc2;

TEST(DarkPairs, AreFoundAndFilledAsByThePlainLoop) {
    int changed = 0;
    for (FSize size : {FSize(75, 117), FSize(20, 1500), FSize(14, 14), FSize(7, 7), FSize(9, 4)}) {
        auto paint = [&] {
            auto plane = Paint<FPixelClassFlt32Mono>(size.GetCols(), size.GetRows(), Noise(1000, 1030));
            // Made anew in each call, so that before, expected and plane get the same pairs.
            Noise random(0, 1, 3);
            // A pair needs row y + 1 as well, so none starts in the last row. Its pixels get 940
            // to 970 among others of 1000 to 1030 and are thus 30 to 90 darker.
            for (int y = 0; y + 1 < size.GetRows(); y += 6)
                for (int x = 0; x < size.GetCols(); x += 4)
                    for (int dy : {0, 1}) *plane.PixelAt(x, y + dy) = static_cast<float>(940 + 30 * random());
            return plane;
        };
        const auto before = paint(), expected = paint();
        plain::DespeckleDarkPairs(expected, kBluePlaneNoise, 10);
        OnManyCoresAndOne([&] {
            auto plane = paint();
            DespeckleDarkPairsBlueZt7(plane, kBluePlaneNoise, 1, 10);
            changed += ExpectSame(plane, expected, before);
        });
    }
    EXPECT_GT(changed, 100);
}

// A pixel of 700 between one of 1000 and others of 800; the gain is 2.
TEST(DarkPairs, ListedOnesRiseByWhatTheListAllows) {
    constexpr uint16_t kPair = 2 << 13, kOrdinary = 255;
    struct {
        // For a pair the low eight bits are the offset: 20 * 2 lifts 700 to 740. 255 * 2 would
        // lead to 1210, but the rise stops at the brightest neighbour, 1000, or at 800 if that one
        // is listed too. In 256 these bits are 0 and nothing rises.
        uint16_t flags, flagsAbove;  // 0: not listed
        // The camera type decides which entry is read: with type 23 the one that serves type 22
        // has no effect.
        const char* entry;
        uint32_t cameraType;
        int shift;
        float expected;
    } cases[] = {
        {kPair | 20, 0, "SensorAdjustmentGainFact", 22, 0, 740},
        {kPair | 20, 0, "SensorAdjustmentGainFact_HI", 23, 0, 740},
        {kPair | 20, 0, "SensorAdjustmentGainFact_BR_3COL_HI_RGBave", 24, 0, 740},
        {kPair | 20, 0, "SensorAdjustmentGainFact_BR_3COL_HI_RGBave", 24, 3, 740},
        {kPair | 20, 0, "SensorAdjustmentGainFact", 23, 0, 700},
        {kPair | 255, 0, "SensorAdjustmentGainFact", 22, 0, 1000},
        {kPair | 255, kOrdinary, "SensorAdjustmentGainFact", 22, 0, 800},  // a defect is no neighbour
        {kPair | 256, 0, "SensorAdjustmentGainFact", 22, 0, 700},
        {kOrdinary, 0, "SensorAdjustmentGainFact", 22, 0, 700},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.flags << " " << c.entry << " " << c.cameraType);
        Calibration camera;
        // The third value is the one for blue; a 9 in its place would give 700 + 180 = 880 instead
        // of 740.
        camera.Put<float>(c.entry, {9, 9, 2});
        auto plane = Paint<FPixelClassFlt32Mono>(9, 9, Flat{800});
        *plane.PixelAt(4, 4) = 700;
        *plane.PixelAt(4, 3) = 1000;
        // With a shift of 3 the pixel at 4 is listed at 4 + 6 = 10.
        const auto place = static_cast<uint16_t>(4 + 2 * c.shift);
        std::vector<FBadPixelLumaZt7> defects = {{place, place, c.flags}};
        if (c.flagsAbove) defects.push_back({static_cast<uint16_t>(place - 1), place, c.flagsAbove});
        DarkPixelPairOffsetBlueZt7(plane, defects, {0, {c.shift, c.shift, {}, 0}}, camera,
                                   c.cameraType == 24 ? kCorvelProfile : kPellionProfile, c.cameraType);
        EXPECT_EQ(*plane.PixelAt(4, 4), c.expected);
    }
}
