#include "Library/lib_PixelProc2/Src/Parameters/NoiseParams.h"

#include <gtest/gtest.h>

#include "Library/lib_Util/Src/FException.h"
#include "interface/EngineInterface.h"
#include "tests/kit/Calibration.h"

namespace {

using FPixelProc2::NoiseParams;

NoiseSource At(float iso, const NoiseAmounts& amounts = {0.5, 0.5, 0.5}, EImageSize size = IMAGE_SIZE_HI) {
    NoiseSource source;
    source.m_fEstimatedISO = iso;
    source.m_Amounts = amounts;
    source.m_eImageSize = size;
    source.m_iCamfileVersion = 3;
    return source;
}

NoiseParams Params(const NoiseSource& source, const FCamdata& data) {
    NoiseParams params;
    SetUpNoiseParamsZt6(params, source, data);
    return params;
}

// A table of two rows in which every setting is `low` at ISO 100 and `high` at ISO 300.
std::vector<float> TwoRows(float low, float high) {
    std::vector<float> table(26, low);
    std::fill(table.begin() + 13, table.end(), high);
    table[0] = 100, table[13] = 300;
    return table;
}

TEST(NoiseParams, GrowWithTheISO) {
    Calibration bare;
    const struct {
        float iso, taken, edge, blending;
        float scale;  // of the filters, in eighths
    } cases[] = {{50, 100, 0.7f, 0, 1},
                 {100, 100, 0.7f, 0, 1},
                 {1600, 1600, 0.7f, 0.5f, 0.375f},
                 {1200, 1200, 0.7f, 0.375f, 0.5f},
                 {20000, 12800, 0.7f, 1, 0.375f},
                 {NAN, 100, 0.7f, 0, 1}};
    for (const auto& [iso, taken, edge, blending, scale] : cases) {
        const NoiseParams params = Params(At(iso), bare);
        EXPECT_EQ(params.m_iISO, taken) << iso;
        EXPECT_FLOAT_EQ(params.m_fEdgeMapStrength, edge) << iso;
        EXPECT_FLOAT_EQ(params.m_fResidualRCPS_Blending, blending) << iso;
        EXPECT_EQ(params.m_fScale, scale) << iso;
        EXPECT_EQ(params.m_iKernelSize, 21) << iso;
    }
    EXPECT_EQ(Params(At(1600, {}, IMAGE_SIZE_LOW), bare).m_fScale, 1);
    EXPECT_EQ(Params(At(12800, {}, IMAGE_SIZE_MED), bare).m_fScale, 0.5f);
}

TEST(NoiseParams, FollowTheSliders) {
    Calibration bare;
    const struct {
        double amount;
        float scaling, luma, detail, localMean;
        int window;
    } cases[] = {{0, 0, 4, 0.625f, 0.95f, 15},
                 {0.25, 1, 6, 0.5f, 0.5f, 21},
                 {0.6, 2, 16, 0.375f, 0.5f, 27},
                 {7, 4, 16, 0.125f, 0.5f, 39},
                 {-1, 0, 4, 0.625f, 0.95f, 15}};
    for (const auto& [amount, scaling, luma, detail, localMean, window] : cases) {
        const NoiseParams params = Params(At(100, {amount, amount, amount}), bare);
        EXPECT_EQ(params.m_fNoiseScaling, scaling) << amount;
        EXPECT_EQ(params.m_fLumaStepValue, luma) << amount;
        EXPECT_EQ(params.m_fSliderFactor, detail) << amount;
        EXPECT_FLOAT_EQ(params.m_fLocalMeanDecay, localMean) << amount;
        EXPECT_EQ(params.m_iSliderWindow, window) << amount;
    }
    // Each slider has its own settings.
    EXPECT_EQ(Params(At(100, {0, 0.5, 0.5}), bare).m_fIsoCol9, 0.25f);
    EXPECT_EQ(Params(At(100, {0, 0.5, 0.5}), bare).m_fIsoCol8, 1);
    EXPECT_FLOAT_EQ(Params(At(800, {}), bare).m_fSliderFactor, 0.625f * 1.3333f);
    EXPECT_FLOAT_EQ(Params(At(800, {}, IMAGE_SIZE_LOW), bare).m_fSliderFactor, 0.875f * 1.2f);
}

TEST(NoiseParams, CalibratedTablesReplaceTheBuiltInOnes) {
    Calibration camera;
    camera.Put<float>("ISONoiseSettings", {2, 13}, TwoRows(0.25f, 0.75f));
    camera.Put<float>("AdditionalISONoiseSettings", {2, 13}, TwoRows(1, 3));
    NoiseSource source = At(200);
    EXPECT_FLOAT_EQ(Params(source, camera).m_fIsoCol1, 0.5f);
    EXPECT_FLOAT_EQ(Params(source, camera).m_fAddCol4, 2);
    EXPECT_EQ(Params(source, camera).m_iAddCol6, 2);
    source.m_iCamfileVersion = 2;
    EXPECT_FLOAT_EQ(Params(source, camera).m_fIsoCol1, 1);

    std::vector<float> equal = TwoRows(0.25f, 0.75f), fromZero = equal;
    equal[13] = 100, fromZero[0] = 0;
    for (const std::vector<float>& rows : {equal, fromZero, std::vector<float>(13, 100), std::vector<float>()}) {
        Calibration damaged;
        damaged.Put<float>("ISONoiseSettings", {static_cast<uint32_t>(rows.size() / 13), 13}, rows);
        EXPECT_FLOAT_EQ(Params(At(200), damaged).m_fIsoCol1, 1) << rows.size();
    }
    for (const char* entry : {"ISONoiseSettings", "AdditionalISONoiseSettings", "DenoisingSlidersStep"}) {
        Calibration narrow;
        narrow.Put<float>(entry, {5, 12}, std::vector<float>(60, 1));
        EXPECT_THROW(Params(At(200), narrow), FException) << entry;
    }
}

TEST(NoiseParams, MonochromeScalingGoesByVersionAndISO) {
    Calibration bare;
    const struct {
        uint64_t version;
        float iso;
        EImageSize size;
        float scaling;
    } cases[] = {{ProcessVersion(2, 0, 0, 0), 100, IMAGE_SIZE_HI, 0.65f},
                 {ProcessVersion(2, 0, 0, 0), 9600, IMAGE_SIZE_HI, 0.825f},
                 {ProcessVersion(2, 0, 1, 0), 12800, IMAGE_SIZE_HI, 1.5f},
                 {ProcessVersion(2, 0, 1, 0), 1600, IMAGE_SIZE_LOW, 0.9f},
                 {ProcessVersion(3, 0, 0, 0), 1600, IMAGE_SIZE_MED, 4},
                 {ProcessVersion(3, 0, 0, 0), 1600, IMAGE_SIZE_LOW, 2}};
    for (const auto& [version, iso, size, scaling] : cases) {
        NoiseSource source = At(iso, {0.5, 0, 0}, size);
        source.m_bBnW = true;
        source.m_ullProcessVersion = version;
        const NoiseParams params = Params(source, bare);
        EXPECT_FLOAT_EQ(params.m_fNoiseScaling, scaling) << iso << size;
        EXPECT_EQ(params.m_fScale, 1) << iso << size;
    }
}

TEST(NoiseParams, AreaOfTheDarkShield) {
    Calibration camera;
    camera.Put<int32_t>("DarkShieldTop", {10, 2, 99, 5}).Put<int32_t>("ActiveImageArea", {20, 30, 79, 89});
    NoiseSource source = At(100);
    EXPECT_TRUE(Params(source, camera).m_rcNoiseArea == FRect());
    source.m_bNoiseArea = true;
    EXPECT_TRUE(Params(source, camera).m_rcNoiseArea == FRect(10, 30, 100, 90));
}

}  // namespace
