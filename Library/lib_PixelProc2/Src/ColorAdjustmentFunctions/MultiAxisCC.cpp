/*
 * Corrects colours by their hue: a table of turns and gains at the edges of 20 sectors becomes one
 * 3 x 3 matrix per sector, and each pixel gets the matrix of the sector it lies in. Neighbouring
 * matrices agree on the colour of their common edge, so there is no jump between them. The
 * matrices are made once per picture and then only read. The float, single-sector and whole-number
 * versions share the same matrices and the same choice of sector.
 */
#include "Library/lib_PixelProc2/Src/ColorAdjustmentFunctions/MultiAxisCC.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>
#include <string>

#include "Library/lib_PixelProc2/Src/CameraData/CamfileAccess.h"
#include "Library/lib_PixelProc2/Src/Color/FColorMatrix.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Work/Rounding.h"
#include "Library/lib_Threading/Src/FHiResTimer.h"
#include "Library/lib_Util/Src/FDebug.h"

namespace {

using Pixel = FPixelClassFlt32RGB;

constexpr uint32_t kBands = 64;  // more than there are threads: some have more to do
constexpr int kSectors = 20;     // of the colour circle, five in a quadrant

// What happens to the colours at the edges of the sectors; the last edge is the first again.
struct HueTable {
    // Entry k belongs to the edge at 18 * k degrees, so sector s lies between entries s and s + 1.
    // If entry 20 differs from entry 0, colours jump where the circle closes.
    float turn[kSectors + 1];  // degrees
    float gain[kSectors + 1];
};
// Edges 0 to 5 have turn 0 and gain 1, so the matrices of the first quadrant change nothing but
// for rounding. Edge 9, at 162 degrees, moves to 167 and gets a tenth more saturation.
constexpr HueTable kBuiltIn = {
    {0, 0, 0, 0, 0, 0, 5, -6, -3, 5, 0, 0, -4, -6, -6, 0, 5, 5.5f, 5, 0, 0},
    {1, 1, 1, 1, 1, 1, 1, 1, 1, 1.1f, 1, 1, 1.3f, 1.4f, 1.4f, 1, 1.4f, 1.4f, 1.3f, 1.2f, 1},
};

HueTable TableOf(const FUnicodeStr& mode, const FCamdata& data) {
    constexpr int kEdges = kSectors + 1, kHalf = 5 * kEdges;  // each half has more rows, which nothing reads
    const std::string name = std::string("MultiAxisTable_") + mode.GetASCIIString();
    const float* found = MultiAxisColorCorrectionData(name.c_str(), data);
    const auto isWhole = [](const float* row) {
        return std::all_of(row, row + kEdges, [](float v) { return std::isfinite(v); });
    };
    // One value that is not finite rejects both rows, so turns and gains never come from different
    // tables. The turns are floats 0 to 20 and the gains floats 105 to 125, so a found table must
    // hold at least 126.
    if (!found || !isWhole(found) || !isWhole(found + kHalf)) {
        FDebugPrintf("** MultiAxisCC(): No tables found in camfile using some test values. **\n");
        return kBuiltIn;
    }
    HueTable table;
    std::copy_n(found, kEdges, table.turn);
    std::copy_n(found + kHalf, kEdges, table.gain);
    return table;
}

// The colour of luma 1 at a place of the circle. Colours of one gain lie on a square, so the edges of a sector are
// joined by a straight line.
FColorFloat ColorAt(double degrees, double gain) {
    // The columns are for luma and the two colour differences, which are scaled so that their
    // sizes add up to `gain`: at 45 degrees and gain 1 both are 0.5.
    constexpr FColorMatrix kToRgb(1, 0.0030359796f, 1.3994575f, 1, -0.34422842f, -0.7172017f, 1, 1.7724308f,
                                  -0.0061365543f);
    const double angle = degrees / 180 * std::numbers::pi, x = std::cos(angle), y = std::sin(angle);
    return kToRgb * FColorFloat(1, gain * x / (std::abs(x) + std::abs(y)), gain * y / (std::abs(x) + std::abs(y)));
}

// Where a pixel lies on the circle: its sector, or one of these.
enum : int { Grey = kSectors, Unknown };

// Without branches, so that the compiler takes eight pixels at a time.
int SectorOf(const Pixel& p) {
    constexpr float kUnit = 1 / 256.f;
    // The factors of each sum add up to 0, so a grey gives 0 but for rounding. That rounding is
    // why greys are also found by comparing the channels below.
    const float cb = -43 * kUnit * p.r + -85 * kUnit * p.g + 128 * kUnit * p.b;
    const float cr = 128 * kUnit * p.r + -107 * kUnit * p.g + -21 * kUnit * p.b;
    const float x = std::abs(cb), y = std::abs(cr), all = x + y;
    const int up = cr > 0, right = cb > 0, quadrant = up ? 1 - right : 2 + right;
    const float way = (up == right ? x : y) * 2048;  // falls from 2048 to 0 times `all` along the quadrant
    // The limits are 2048 * cos / (cos + sin) at 18, 36, 54 and 72 degrees, which saves an arc
    // tangent and a division. With cb = cr = 1, `all` is 2 and `way` 2048: that is within 3092 and
    // 2372 but not 1724, so the sector is 2, from 36 to 54 degrees.
    const int sector =
        quadrant * 5 + (way <= 1546 * all) + (way <= 1186 * all) + (way <= 862 * all) + (way <= 502 * all);
    const bool isGrey = ((p.r == p.g) & (p.g == p.b)) | (all == 0);
    // The comparison fails for NaN as well as for infinity, so such pixels become Unknown and are
    // left as they are.
    return all < std::numeric_limits<float>::infinity() ? isGrey ? Grey : sector : Unknown;
}

float CutToInt16(float v) {
    // Converting to int32_t is defined only within its range, so larger values and NaN pass
    // through. The rest lose their fraction and keep the low 16 bits: 3.7 becomes 3 and 40000
    // becomes -25536.
    return std::abs(v) < 0x1p31f ? static_cast<float>(static_cast<int16_t>(static_cast<int32_t>(v))) : v;
}

// Takes the colours at the edges of a sector to where they shall be, and white to white.
RotateMatrix MatrixOf(const HueTable& table, int sector) {
    const auto columns = [](const FColorFloat& a, const FColorFloat& b) {
        return FColorMatrix(a.r, b.r, 1, a.g, b.g, 1, a.b, b.b, 1);
    };
    const int end = sector + 1;
    const FColorMatrix from = columns(ColorAt(18 * end, 1), ColorAt(18 * sector, 1));
    const FColorMatrix to = columns(ColorAt(18 * end + table.turn[end], table.gain[end]),
                                    ColorAt(18 * sector + table.turn[sector], table.gain[sector]));
    // This matrix times `from` is `to`, so both must list end edge, start edge and white in the
    // same order. The three columns of `from` are independent, which the inverse needs.
    const FColorMatrix matrix = to * FColorMatrixUtils::CalculateInverse(from);
    RotateMatrix result = {};
    for (int row = 0; row < 3; ++row) {
        // Stored by columns, one for each input channel, so a pixel takes three products and two
        // sums of whole vectors. The fourth lane stays 0.
        result.red[row] = static_cast<float>(matrix.m[3 * row]);
        result.green[row] = static_cast<float>(matrix.m[3 * row + 1]);
        result.blue[row] = static_cast<float>(matrix.m[3 * row + 2]);
    }
    return result;
}

std::vector<RotateMatrix> MatricesOf(const HueTable& table) {
    std::vector<RotateMatrix> matrices;
    for (int sector = 0; sector < kSectors; ++sector) matrices.push_back(MatrixOf(table, sector));
    return matrices;
}

Pixel CutGrey(const Pixel& p) { return {{CutToInt16(p.r), CutToInt16(p.g), CutToInt16(p.b)}}; }

void ApplyMatrx(const RotateMatrix* matrices, Pixel* pixels, int count) {
    constexpr int kChunk = 256;
    int sectors[kChunk];
    for (; count > 0; pixels += kChunk, count -= kChunk) {
        const int size = std::min(count, kChunk);
        // Sectors are found in a pass of their own, because choosing a matrix in the same loop
        // would keep SectorOf from running on several pixels at once.
        for (int i = 0; i < size; ++i) sectors[i] = SectorOf(pixels[i]);
        for (int i = 0; i < size; ++i) {
            Pixel& p = pixels[i];
            if (sectors[i] < kSectors) {
                const RotateMatrix& m = matrices[sectors[i]];
                const Float4 sum = m.red * p.r + m.green * p.g + m.blue * p.b;
                // A channel of exactly 0 counts as no result.
                const bool hasResult = (_mm_movemask_ps(reinterpret_cast<Float4>(sum != 0)) & 7) == 7;
                // The mask 7 leaves out the fourth lane, whose 0 would otherwise fail every pixel.
                // If one of the three channels is 0, the pixel keeps all its old channels.
                if (hasResult) p = FColorFloat32(sum[0], sum[1], sum[2]);
            } else if (sectors[i] == Grey) {
                p = CutGrey(p);
            }
        }
    }
}

}  // namespace

std::vector<RotateMatrix> MultiAxisMatrices(const FUnicodeStr& mode, const FCamdata& data) {
    return MatricesOf(TableOf(mode, data));
}

void ApplyMatrx(const FPixmapTemplate<Pixel>& source, const FPixmapTemplate<Pixel>& target, const RotateMatrix& matrix,
                int sector) {
    ForRowBands(static_cast<uint32_t>(source.GetRows()), kBands, [&](int first, int last) {
        for (int y = first; y <= last; ++y)
            for (int x = 0; x < source.GetCols(); ++x) {
                const Pixel& p = *source.PixelAt(x, y);
                Pixel& to = *target.PixelAt(x, y);
                const int found = SectorOf(p);
                // Greys are set, not added, so calls for several sectors on one target don't pile
                // them up. Other colours belong to one sector each, so such calls build up the
                // picture in a target that starts at zero.
                if (found == Grey) to = CutGrey(p);
                if (found != sector) continue;
                const Float4 sum = matrix.red * p.r + matrix.green * p.g + matrix.blue * p.b;
                to = FColorFloat32(to) + FColorFloat32(sum[0], sum[1], sum[2]);
            }
    });
}

void MultiAxisCC(const FPixmapTemplate<Pixel>& image, const FUnicodeStr& mode, const FCamdata& data) {
    FHiResTimer timer;
    timer.Start();
    const std::vector<RotateMatrix> matrices = MultiAxisMatrices(mode, data);
    // A band writes only its own rows, so the bands need no lock.
    ForRowBands(static_cast<uint32_t>(image.GetRows()), kBands, [&](int first, int last) {
        for (int y = first; y <= last; ++y) ApplyMatrx(matrices.data(), image.GetRowPtr(y), image.GetCols());
    });
    FDebugPrintf("MultiAxisCC() - Time: %gs\n", timer.Elapsed());
}

void MultiAxisCC(const FPixmapTemplate<FPixelClass48SRGB>& image) {
    HueTable table = kBuiltIn;
    // Unlike the float version, edge 9 keeps its saturation here and is only turned, which changes
    // sectors 8 and 9.
    table.gain[9] = 1;
    const std::vector<RotateMatrix> matrices = MatricesOf(table);
    // Limited first, as a float outside the range has no defined conversion to int16_t; the
    // fraction is then cut toward 0.
    const auto toSample = [](float v) { return static_cast<int16_t>(Limit(v, -32768.f, 32767.f)); };
    for (int y = 0; y < image.GetRows(); ++y) {
        for (int x = 0; x < image.GetCols(); ++x) {
            FPixelClass48SRGB& pixel = *image.PixelAt(x, y);
            Pixel wide;
            wide = FColorFloat32(FColorInt(pixel));
            ApplyMatrx(matrices.data(), &wide, 1);
            pixel.r = toSample(wide.r), pixel.g = toSample(wide.g), pixel.b = toSample(wide.b);
        }
    }
}
