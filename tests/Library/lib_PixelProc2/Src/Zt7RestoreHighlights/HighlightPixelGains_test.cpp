/*
 * Checks the gains for highlight pixels that are read from calibration data: how they depend on
 * the aperture, how smaller tables are extended and when gains aren't applied. Calibration writes
 * such data in memory with codes that tell their own place, so an expected gain can be worked out
 * as the least gain plus code times step. The same tables are then used through the chroma and
 * luma generators, the median and ApplyHLPGain.
 */
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/HighlightPixelGains.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "tests/kit/Pictures.h"
#include "tools/camera/CalibrationWriter.h"

namespace {

// Calibration data for the apertures 2, 4 and 8, whose gains begin at 1, 2 and 4. Codes tell column and row.
struct Calibration {
    // A value for leastRed replaces the least red gain at all three apertures; the other channels
    // keep theirs.
    explicit Calibration(uint32_t cols = 13, uint32_t rows = 16, std::string_view leastRed = "")
        : bytes(Write(cols, rows, leastRed)), data(bytes.data(), static_cast<unsigned int>(bytes.size())) {}

    static std::vector<uint8_t> Write(uint32_t cols, uint32_t rows, std::string_view leastRed) {
        std::vector<uint8_t> codes;
        // The largest code is 12 + 15 * 16 = 252, which still fits in a byte.
        for (uint32_t i = 0; i < cols * rows; ++i) codes.push_back(static_cast<uint8_t>(i % cols + i / cols * 16));
        CalibrationWriter writer;
        writer.Matrix<float>("SpatialGainHP_Fstop", {3}, {2, 4, 8}).Matrix<uint8_t>("Codes", {rows, cols}, codes);
        const std::string_view stops[3][2] = {
            {"SpatialGainHPProps_0", "1"}, {"SpatialGainHPProps_1", "2"}, {"SpatialGainHPProps_2", "4"}};
        for (auto [name, least] : stops)
            writer.List(name, {{"MinGainsR", leastRed.empty() ? least : leastRed},
                               {"DeltaR", "0.5"},
                               {"GainsTableR", "Codes"},
                               {"MinGainsG", least},
                               {"DeltaG", "0.25"},
                               {"GainsTableG", "Codes"},
                               {"MinGainsBAVE", least},
                               {"DeltaBAVE", "1"},
                               {"GainsTableBAVE", "Codes"},
                               {"MinGainsB0", least},
                               {"DeltaB0", "1"},
                               {"GainsTableB0", "Codes"},
                               {"MinGainsB1", least},
                               {"DeltaB1", "2"},
                               {"GainsTableB1", "Codes"},
                               {"MinGainsB2", least},
                               {"DeltaB2", "3"},
                               {"GainsTableB2", "Codes"},
                               {"MinGainsB3", least},
                               {"DeltaB3", "4"},
                               {"GainsTableB3", "Codes"}});
        return writer.Blocks();
    }

    // Declared before data, which is built from its pointer and size.
    std::vector<uint8_t> bytes;
    const FCamdata data;
};

TEST(HighlightPixelGains, LieBetweenThoseOfTheNearestApertures) {
    Calibration calibration;
    // An aperture of 5 lies a quarter of the way from 4 to 8, so the least gain is 2 + 0.25 * 2 =
    // 2.5. Beyond either end the nearest table is used as it is.
    const struct { float fstop, least; } cases[] = {{1.4f, 1}, {2, 1}, {3, 1.5f}, {4, 2}, {5, 2.5f}, {8, 4}, {22, 4}};
    for (auto [fstop, least] : cases) {
        auto chroma = GenerateSpatialGainHPTablesZt7Chroma(calibration.data, fstop);
        auto luma = GenerateSpatialGainHPTablesZt7Luma(calibration.data, fstop);
        ASSERT_TRUE(chroma && luma);
        // Row 2 and column 3 hold the code 3 + 2 * 16 = 35.
        EXPECT_FLOAT_EQ((*chroma)[0].GetRowPtr(2)[3], least + 35 * 0.5f) << fstop;
        EXPECT_FLOAT_EQ((*luma)[3].GetRowPtr(15)[12], least + 252 * 4) << fstop;
        // Uses the green table. The two middle ones of its 208 sorted codes are 124 and 128, and
        // the upper one is taken.
        EXPECT_FLOAT_EQ(CalcMedianOfHLPsGain(calibration.data, fstop), least + 128 * 0.25f) << fstop;
    }
}

TEST(HighlightPixelGains, OldTablesRepeatTheirLastColumnAndRow) {
    Calibration calibration(12, 15);
    auto gains = GenerateSpatialGainHPTablesZt7Chroma(calibration.data, 2);
    ASSERT_TRUE(gains);
    FPixelProc2::FGainGrid& blue = (*gains)[2];
    ASSERT_EQ(blue.GetCols(), 13u);
    ASSERT_EQ(blue.GetRows(), 16u);
    // Column 12 doesn't exist in the data and repeats column 11.
    EXPECT_EQ(blue.GetRowPtr(3)[12], 1 + 11 + 3 * 16);
    // Here both are missing, so the value comes from column 11 of row 14.
    EXPECT_EQ(blue.GetRowPtr(15)[12], 1 + 11 + 14 * 16);
    EXPECT_EQ(blue.GetRowPtr(15)[0], 1 + 14 * 16);
}

TEST(HighlightPixelGains, MissingOrSmallTablesLeaveThePictureAlone) {
    std::vector<uint8_t> nothing = CalibrationWriter().Matrix<float>("CaptureISO", {1}, {100}).Blocks();
    const FCamdata none(nothing.data(), static_cast<unsigned int>(nothing.size()));
    EXPECT_EQ(CalcMedianOfHLPsGain(none, 4), 1);
    Calibration lacksRed(13, 16, "0"), isLow(13, 15), isNarrow(11, 16), whole;
    // A least red gain of 0 makes the median 0, although the green table is complete. Without
    // tables it is 1.
    EXPECT_EQ(CalcMedianOfHLPsGain(lacksRed.data, 2), 0);

    const FPixelProc2::SpecialPixInfo grid = {0, 0, 16, 4, 2, 2};
    struct {
        // The cases refer to the data above, which must live as long as they do.
        const FCamdata& data;
        float chroma, blue;
    } cases[] = {{none, 1, 1}, {lacksRed.data, 1, 4}, {isLow.data, 1, 1}, {isNarrow.data, 1, 1}, {whole.data, 4, 4}};
    for (const auto& c : cases) {
        auto chroma = Paint<FPixelClassFlt32RGB>(20, 5, Flat{1});
        auto blue = Paint<FPixelClassFlt32Mono>(40, 10, Flat{1});
        // At aperture 8 the gains begin at 4, and the code at the first place is 0. Chroma and
        // blue are decided separately: without a red gain only the blue plane changes.
        ApplyHLPGain(chroma, blue, grid, 8, c.data, true);
        EXPECT_EQ(chroma.PixelAt(0, 0)->r, c.chroma);
        EXPECT_EQ(*blue.PixelAt(1, 1), c.blue);
        // The pixel next to a highlight pixel must stay.
        EXPECT_EQ(chroma.PixelAt(1, 0)->r, 1);
    }
}

}  // namespace
