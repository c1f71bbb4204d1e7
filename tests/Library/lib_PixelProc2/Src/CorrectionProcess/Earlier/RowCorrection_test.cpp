/*
 * Checks the correction of a row one step at a time, each case switching on a single part and
 * leaving the others neutral. The polynomial is then tried term by term, and a whole picture shows
 * how drift and gains change from row to row.
 */
#include "Library/lib_PixelProc2/Src/CorrectionProcess/Earlier/RowCorrection.h"

#include <gtest/gtest.h>

#include "tests/kit/Pictures.h"

namespace FPixelProc2 {
namespace {

using Row = std::vector<int>;

TEST(RowCorrection, EachStepAlone) {
    const FColorFloat half(0.5), none;
    const FDriftCorrection::LineDef still;
    const std::vector<FColorFloat32> one = {FColorFloat32(1), FColorFloat32(1)};
    const std::vector<FColorFloat32> rising = {FColorFloat32(1), FColorFloat32(2), FColorFloat32(4)};
    FPostPolyMatrix square;
    // Sets the first term for every channel; as all channels carry the same value, each becomes v
    // + 0.5 * v * v / 16384, so 8192 gives 10240.
    for (auto& coef : square.coef) coef[0] = 0.5f;
    // Even without any correction values stop at 32000. A step adds half the difference to the
    // original left neighbour: 200 + (200 - 100) / 2 = 250. Its square is divided by 16384 and
    // raises falling steps too: 1280 * 1280 / 16384 / 2 = 50. In every third column half the left
    // neighbour and 8 are added, 40 + 15 + 8 = 63; the first pixel has no neighbour and uses
    // itself. A drift of 10 over ten pixels takes off one more at each.
    const struct {
        const char* what;
        CorrectionProcess correction;
        FDriftCorrection::LineDef drift;
        std::vector<FColorFloat32> gains;
        Row before, after;
    } cases[] = {
        {"nothing", {}, still, one, {-32768, 0, 5, 31999, 32000, 32767}, {-32768, 0, 5, 31999, 32000, 32000}},
        {"step", {.diffGain = half}, still, one, {100, 200, 200, 100}, {100, 250, 200, 50}},
        {"square of the step", {.diffSquareGain = half}, still, one, {0, 1280, 0}, {0, 1330, 50}},
        {"every third column",
         {.period = 3, .periodicGain = half, .periodicOffset = FColorFloat(8)},
         still,
         one,
         {10, 20, 30, 40, 50},
         {23, 20, 30, 63, 50}},
        {"period of one", {.period = 1, .periodicGain = half}, still, one, {10, 20}, {10, 20}},
        {"drift and offset",
         {.offset = FColorFloat(2)},
         {FColorFloat(10), FColorFloat(3)},
         one,
         {50, 50, 50, 50, 50, 50, 50, 50, 50, 50},
         {50, 49, 48, 47, 46, 45, 44, 43, 42, 41}},
        {"polynomial", {.polynomial = square}, still, one, {0, 8192, 16384}, {0, 10240, 24576}},
        {"gains",
         {.outGain = half},
         still,
         rising,
         {1000, 1000, 1000, 1000, 1000, 1000, 1000, 1000, 1000, 1000},
         {500, 599, 699, 799, 899, 1000, 1199, 1399, 1599, 1799}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        std::vector<FPixelClass48SRGB> row;
        for (int v : c.before)
            row.push_back({static_cast<int16_t>(v), static_cast<int16_t>(v), static_cast<int16_t>(v)});
        CorrectionProcessRowWithPostPoly(row, c.correction, c.drift, c.gains);
        for (size_t i = 0; i < row.size(); ++i) {
            const int v = c.after[i];
            EXPECT_EQ(FColorInt(row[i]), FColorInt(v, v, v)) << i;
        }
    }
}

TEST(RowCorrection, PolynomialMixesChannels) {
    // Term 0 and 1 are squares, 3 to 5 products of two channels, 6 and 8 cubes, each scaled back
    // by 16384 per extra factor. For term 8, 8192 cubed over 16384 squared is 2048; for term 5,
    // 100 + 8192 * 8192 / 16384 = 4196.
    const struct {
        int term;
        FColorFloat color;
        double red;
    } cases[] = {{0, {16384, 0, 0}, 32768},   {6, {16384, 0, 0}, 32768},    {1, {0, 8192, 0}, 4096},
                 {3, {8192, 8192, 0}, 12288}, {4, {8192, 0, 16384}, 16384}, {5, {100, 8192, 8192}, 4196},
                 {8, {0, 0, 8192}, 2048}};
    for (const auto& c : cases) {
        FPostPolyMatrix matrix;
        // Only the row for red is filled, so green and blue have to come through unchanged.
        matrix.coef[0][c.term] = 1;
        EXPECT_EQ(matrix.Transform(c.color), FColorFloat(c.red, c.color.g, c.color.b)) << c.term;
    }
}

TEST(RowCorrection, ImagesDriftFromRowToRow) {
    const FColorFloat32 table[] = {{1, 1, 1}, {1, 1, 1}, {1, 1, 2}, {1, 1, 2}};
    // The drift for the first row takes 10 off green and that for the last row 30, which leaves 20
    // for the row between.
    const FDriftCorrection drift = {{{}, {0, 10, 0}}, {{}, {0, 30, 0}}};
    auto image = Paint<FPixelClass48SRGB>(4, 3, Flat{100});
    CorrectionProcessImage(image, {}, drift, {table, 2, 2});
    // Blue gains rise from 1 in the top row of the table to 2 in the bottom one, so the middle row
    // gets 1.5.
    for (int y = 0; y < 3; ++y) EXPECT_EQ(FColorInt(*image.PixelAt(2, y)), FColorInt(100, 90 - 10 * y, 100 + 50 * y));
}

}  // namespace
}  // namespace FPixelProc2
