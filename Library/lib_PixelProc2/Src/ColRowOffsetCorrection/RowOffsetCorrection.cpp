/*
 * Estimates a small offset per picture row and channel and subtracts it. Square patches of five
 * sizes are laid over the area, and each loses a least-squares surface. If what remains is almost
 * uncorrelated between the channels, its row means count as votes. Bands of patches are worked on
 * in parallel, then the votes are summed by picture row. Pixels change only after the last size,
 * so all estimates see the untouched picture and a cancel can still leave it alone. The blue plane
 * goes through the same correction in tiles combined with chroma.
 */
#include "Library/lib_PixelProc2/Src/ColRowOffsetCorrection/RowOffsetCorrection.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "Library/lib_PixelProc2/Src/ColRowOffsetCorrection/PseudoInverse.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_Threading/Src/FHiResTimer.h"
#include "Library/lib_Util/Src/FDebug.h"

namespace FPixelProc2 {

namespace {

using Image = FPixmapTemplate<FPixelClassFlt32RGB>;
using Plane = FPixmapTemplate<FPixelClassFlt32Mono>;

// Fits a smooth surface to square patches. Pixels of a patch count column by column.
class SurfaceFit {
public:
    // Of its terms, x^2, y^2, xy, x, y and 1, as many from the last one on.
    SurfaceFit(int size, int terms) : m_iSize(size), m_Terms{size * size, terms} {
        for (int i = 0; i < size * size; ++i) {
            // Both divisions are of integers, and the origin is the middle pixel: with size 31,
            // pixel 33 is column 1, row 2, so x = 1 - 15 = -14 and y = 2 - 15 = -13.
            const double x = i / size - size / 2, y = i % size - size / 2;
            const double all[] = {x * x, y * y, x * y, x, y, 1};
            // With 3 terms the index starts at all[3], which gives the plane x, y and 1; with 6 it
            // starts at all[0] and takes the full quadratic.
            for (int k = 0; k < terms; ++k) m_Terms.At(i, k) = all[6 - terms + k];
        }
        // The inverse has one column of factors per pixel. m_Terms is kept beside it, because
        // Flatten rebuilds the surface from it.
        m_Inverse = CalculatePseudoInv(m_Terms);
    }
    bool IsUsable() const { return m_Inverse.has_value(); }
    int GetSize() const { return m_iSize; }

    // Takes the surface out of a patch.
    void Flatten(std::vector<FColorFloat>& patch) const {
        // Needs a usable fit and a patch of size * size pixels. The inverse times the patch gives
        // the least-squares factors, which must be complete before the second loop changes the
        // patch.
        std::vector<FColorFloat> factors(static_cast<size_t>(m_Terms.cols));
        for (size_t i = 0; i < patch.size(); ++i)
            for (size_t k = 0; k < factors.size(); ++k)
                factors[k] += patch[i] * m_Inverse->Column(static_cast<int>(i))[k];
        for (size_t k = 0; k < factors.size(); ++k)
            for (size_t i = 0; i < patch.size(); ++i) patch[i] -= factors[k] * m_Terms.Column(static_cast<int>(k))[i];
    }

private:
    int m_iSize;
    Matrix m_Terms;
    std::optional<Matrix> m_Inverse;
};

FColorFloat GetMean(const std::vector<FColorFloat>& colors) {
    FColorFloat sum;
    for (const FColorFloat& c : colors) sum += c;
    return sum / static_cast<double>(colors.size());
}

// The largest correlation between two channels. Not a number where red or blue don't vary.
double GetCorrelation(const std::vector<FColorFloat>& patch) {
    const FColorFloat mean = GetMean(patch);
    FColorFloat squares, products;  // of red and green, green and blue, blue and red
    for (const FColorFloat& c : patch) {
        const FColorFloat d = c - mean;
        squares += d * d;
        products += d * FColorFloat(d.g, d.b, d.r);
    }
    const FColorFloat size(std::sqrt(squares.r), std::sqrt(squares.g), std::sqrt(squares.b));
    const FColorFloat c = fabs(products) / (size * FColorFloat(size.g, size.b, size.r));
    // The order matters: std::max keeps its first argument when a comparison with not-a-number
    // fails. Flat green spoils c.r and c.g, but c.b, blue with red, survives.
    return std::max(std::max(c.b, c.g), c.r);
}

struct Patch {
    int left, top;
    std::vector<FColorFloat> rowOffsets = {};  // none if it is not used
};

void EstimateOffsets(const Image& image, const SurfaceFit& fit, Patch& patch) {
    const int size = fit.GetSize();
    std::vector<FColorFloat> pixels;
    for (int x = 0; x < size; ++x)
        for (int y = 0; y < size; ++y) pixels.emplace_back(*image.PixelAt(patch.left + x, patch.top + y));
    // Measured before flattening, because the surface has a constant term and takes the mean out
    // too.
    const FColorFloat level = GetMean(pixels);
    fit.Flatten(pixels);
    const double most = level.r > 600 && level.g > 600 && level.b > 600 ? 0.1 : 0.06;
    // Negated so that a correlation that is not a number also rejects the patch. Its rowOffsets
    // then stay empty and add nothing to the sums.
    if (!(GetCorrelation(pixels) < most)) return;
    patch.rowOffsets.resize(static_cast<size_t>(size));
    // i % size is the row within the patch. Dividing each pixel by size turns the sum over a row
    // into its mean.
    for (size_t i = 0; i < pixels.size(); ++i) patch.rowOffsets[i % patch.rowOffsets.size()] += pixels[i] / size;
}

// In each eighth of the area as many rows of patches as it takes to cover it, in the last one as many as fit.
std::vector<Patch> PlacePatches(const FRect& area, int size) {
    // With 800 rows and size 31 an eighth has 100 rows: the first seven start patches at 0, 31, 62
    // and 93, the last of them reaching into the next eighth. The final eighth has only 0, 31 and
    // 62.
    const int height = area.GetRows() / 8;
    std::vector<Patch> patches;
    for (int part = 0; part < 8; ++part)
        for (int y = 0; part < 7 ? y < height : y + size <= height; y += size) {
            const int top = area.GetTop() + part * height + y;
            // A patch taller than an eighth can run past the bottom although it starts well inside
            // the area.
            if (top + size > area.GetBottom()) continue;
            for (int x = area.GetLeft(); x + size <= area.GetRight(); x += size) patches.push_back({x, top});
        }
    return patches;
}

}  // namespace

void CROffsetCorrection(Image& image, const FRect& given, float level, const FColorFloat& limits,
                        const CorrectionProgress& progress, bool& cancel) {
    constexpr struct { int size, terms; } kPatches[] = {{31, 3}, {53, 3}, {73, 6}, {97, 6}, {151, 6}};
    FDebugPrintf("CROffsetCorrection: Starting with CROC\n");
    FHiResTimer timer;
    timer.Start();
    // Clipped to the picture, because the patches and the sums are indexed without further checks.
    const FRect area(std::max(given.GetLeft(), 0), std::max(given.GetTop(), 0),
                     std::min(given.GetRight(), image.GetCols()), std::min(given.GetBottom(), image.GetRows()));
    std::vector<FColorFloat> sums(static_cast<size_t>(image.GetRows()));
    std::vector<int> counts(sums.size());
    float done = progress.start;
    for (const auto& [size, terms] : kPatches) {
        std::vector<Patch> patches = PlacePatches(area, size);
        if (!patches.empty()) {
            const SurfaceFit fit(size, terms);
            if (!fit.IsUsable()) {
                FDebugPrintf("**********CROffsetCorrection:No inverse found retuning***********\n");
                return;
            }
            // Both ends of a band are included. Each call writes only to its own patch and just
            // reads the picture, so the bands need no lock.
            ForRowBands(static_cast<uint32_t>(patches.size()), NumSysCores(), [&](int first, int last) {
                for (int i = first; i <= last; ++i) EstimateOffsets(image, fit, patches[static_cast<size_t>(i)]);
            });
        }
        for (const Patch& patch : patches)
            for (size_t i = 0; i < patch.rowOffsets.size(); ++i) {
                const size_t row = static_cast<size_t>(patch.top) + i;
                sums[row] += patch.rowOffsets[i];
                ++counts[row];
            }
        // One fifth for each size, even if no patch of it fitted: start 10 and span 50 report 20,
        // 30, 40, 50 and 60.
        done += progress.span / 5;
        if (progress.report && progress.report(static_cast<int>(done)) == 1) {
            cancel = true;
            break;
        }
    }

    if (cancel) {
        FDebugPrintf("Correlation based Row/Col pattern suppression cancel.\n");
        return;
    }
    const double most = level < 800 ? 12 : 19.2;
    for (int y = area.GetTop(); y < area.GetBottom(); ++y) {
        const auto row = static_cast<size_t>(y);
        // Without a vote the mean would be 0 / 0, and not-a-number would pass the limits below
        // into the pixels.
        if (counts[row] == 0) continue;
        FColorFloat offset = sums[row] / counts[row];
        // Each channel is judged alone: at level 100 with a limit of 1, a mean of 12.5 is dropped
        // and one of 11 is subtracted.
        if (std::fabs(offset.r) > most * limits.r) offset.r = 0;
        if (std::fabs(offset.g) > most * limits.g) offset.g = 0;
        if (std::fabs(offset.b) > most * limits.b) offset.b = 0;
        // Covers the full width, including columns at the right edge that no patch reached.
        for (int x = area.GetLeft(); x < area.GetRight(); ++x) {
            FPixelClassFlt32RGB& pixel = *image.PixelAt(x, y);
            pixel = FColorFloat32(FColorFloat(pixel) - offset);
        }
    }
    FDebugPrintf("Correlation based Row/Col pattern suppression done time: %f\n", timer.Elapsed());
}

void DoZt7CROC(const Image& chroma, Plane& blue) {
    const int cols = chroma.GetCols() / 8, rows = chroma.GetRows() / 2;
    std::vector<FPixelClassFlt32RGB> pixels(static_cast<size_t>(cols) * static_cast<size_t>(rows));
    Image tile(pixels.data(), cols, rows);
    for (int phase = 0; phase < 4; ++phase)
        for (int part = 0; part < 16; ++part) {
            // Part 10 is the third tile of the second row: left = 2 * cols, top = rows. Each phase
            // picks one blue sample per chroma pixel; phase 3 takes the odd columns and odd rows.
            const int left = part % 8 * cols, top = part / 8 * rows;
            auto sample = [&](int x, int y) -> float& {
                return blue.PixelAt(2 * (left + x) + phase % 2, 2 * (top + y) + phase / 2)->v;
            };
            for (int y = 0; y < rows; ++y)
                for (int x = 0; x < cols; ++x) {
                    const FPixelClassFlt32RGB& p = *chroma.PixelAt(left + x, top + y);
                    *tile.PixelAt(x, y) = FColorFloat32(p.r, p.g, sample(x, y));
                }
            bool cancel = false;
            CROffsetCorrection(tile, {0, 0, cols, rows}, 100, {1, 1, 1}, {}, cancel);
            // Only blue goes back. The tile's corrected red and green are dropped, so each phase
            // starts from the same chroma.
            for (int y = 0; y < rows; ++y)
                for (int x = 0; x < cols; ++x) sample(x, y) = tile.PixelAt(x, y)->b;
        }
}

}  // namespace FPixelProc2
