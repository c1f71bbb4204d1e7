/*
 * Holds the picture operations around the network: colour conversion, smoothing along edges,
 * bicubic enlargement and edge masks. Smoothing finds thin edges by their gradient, then checks
 * the 5 x 5 pixels around each for a single line that passes nearly straight through, and averages
 * three pixels along it. The enlargement takes prepared taps, so that these can be shared or
 * shifted by the caller. In masks 0 means edge and 255 flat, with 1 as a passing mark. The
 * conversions keep luma in red, Cr in green and Cb in blue.
 */
#include "Library/lib_PixelProc2/Src/SRCNN/SRCNN_imageproc.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace {

// Sobel's gradient: the differences of both sides, those in the middle counted twice.
template <class T>
void FindGradient(const SRCNNPlane<T>& plane, int x, int y, float& gx, float& gy) {
    // Reads one pixel to each side, so x and y must not be on the border.
    const T *above = plane[y - 1] + x, *here = plane[y] + x, *below = plane[y + 1] + x;
    auto difference = [](T a, T b) { return static_cast<float>(a) - static_cast<float>(b); };
    gx = difference(above[1], above[-1]) + 2 * difference(here[1], here[-1]) + difference(below[1], below[-1]);
    gy = difference(below[-1], above[-1]) + 2 * difference(below[0], above[0]) + difference(below[1], above[1]);
}

// The way to a neighbour; the opposite one lies the other way.
struct Step {
    int x, y;
};
// By the direction in which brightness changes most: horizontal, vertical, and the two diagonals.
constexpr Step kAcrossEdge[] = {{1, 0}, {0, 1}, {1, 1}, {-1, 1}};
// Has the same order as kAcrossEdge, each step at a right angle to the one there, since one
// direction number indexes both.
constexpr Step kAlongEdge[] = {{0, 1}, {1, 0}, {-1, 1}, {1, 1}};

struct Edges {
    SRCNNPlane<uint8_t> found, directions;
};

// Pixels where the gradient is larger than on both sides of the edge.
Edges SRCNN_edgeCanny(const SRCNNPlane<uint16_t>& luma) {
    Edges edges = {{luma.cols, luma.rows}, {luma.cols, luma.rows}};
    SRCNNPlane<float> magnitude(luma.cols, luma.rows);
    for (int y = 1; y < luma.rows - 1; ++y) {
        for (int x = 1; x < luma.cols - 1; ++x) {
            constexpr float kTan = 0.41421357f;  // of 22.5 degrees
            float gx, gy;
            FindGradient(luma, x, y, gx, gy);
            // Equal signs of both differences mean that brightness changes along the diagonal from
            // top left to bottom right.
            const bool isRising = (gx >= 0 && gy >= 0) || (gx <= 0 && gy <= 0);
            magnitude[y][x] = std::fabs(gx) + std::fabs(gy);
            // Splits directions at 22.5 degrees from the axes. With gx = 10, a gy of 3 is below
            // 4.14 and counts as horizontal, while 5 gives a diagonal: 2, or 3 if the signs
            // differ. Flat pixels get 2, but the search below drops them, as 0 isn't larger than
            // any neighbour.
            edges.directions[y][x] = std::fabs(gx) * kTan > std::fabs(gy)   ? 0
                                     : std::fabs(gy) * kTan > std::fabs(gx) ? 1
                                     : isRising                             ? 2
                                                                            : 3;
        }
    }
    // Begins one pixel further in than the magnitudes, because it compares each with its
    // neighbours.
    for (int y = 2; y < luma.rows - 2; ++y) {
        for (int x = 2; x < luma.cols - 2; ++x) {
            const int direction = edges.directions[y][x];
            const Step step = kAcrossEdge[direction];
            // On a diagonal two equal neighbours rule each other out, and neither is found.
            const float own = magnitude[y][x], next = magnitude[y + step.y][x + step.x];
            // Of two equal neighbours in a row or column the first counts.
            edges.found[y][x] =
                own > magnitude[y - step.y][x - step.x] && (own > next || (own == next && direction < 2));
        }
    }
    return edges;
}

// What surrounds an edge pixel, 5 x 5: a bit for each cell of the edge through it, and one between the rows.
struct Window {
    // The sixth, empty bit of each row keeps a shift by one from carrying a cell from the end of a
    // row to the start of the next.
    static constexpr int kRow = 6;
    uint32_t cells;

    bool operator[](Step at) const { return cells >> (at.y * kRow + at.x) & 1; }
};
constexpr Step kInnerRing[] = {{1, 1}, {2, 1}, {3, 1}, {3, 2}, {3, 3}, {2, 3}, {1, 3}, {1, 2}};
constexpr Step kOuterRing[] = {{0, 0}, {1, 0}, {2, 0}, {3, 0}, {4, 0}, {4, 1}, {4, 2}, {4, 3},
                               {4, 4}, {3, 4}, {2, 4}, {1, 4}, {0, 4}, {0, 3}, {0, 2}, {0, 1}};

// Calls `use` with the place in the ring where each run of the edge's cells begins.
template <size_t size, class Use>
void ForRuns(const Window& window, const Step (&ring)[size], Use use) {
    for (size_t i = 0; i < size; ++i) {
        // The ring is closed: the cell before the first is the last, so a run over places 15, 0
        // and 1 counts once, beginning at 15. A full or empty ring has no beginning and thus no
        // runs.
        const Step here = ring[i], before = ring[(i + size - 1) % size];
        if (window[here] && !window[before]) use(i);
    }
}

// Whether the edge comes in and leaves once.
bool SRCNN_checkTopologyOfWindow(const SRCNNPlane<uint8_t>& edges, int x, int y, Window& window) {
    uint32_t found = 0;
    for (int i = 0; i < 25; ++i) {
        found |= uint32_t{edges[y + i / 5 - 2][x + i % 5 - 2]} << (i / 5 * Window::kRow + i % 5);
    }
    // Starts from the pixel in the middle, bit 14, which must itself be found. Cells spread to all
    // eight neighbours but only where edges are, until nothing changes. Other edges that merely
    // pass through the window are left out this way.
    window.cells = 1u << (2 * Window::kRow + 2);
    for (uint32_t before = 0; before != window.cells;) {  // neighbours, and theirs
        before = window.cells;
        const uint32_t wide = before | before << 1 | before >> 1;
        window.cells = (wide | wide << Window::kRow | wide >> Window::kRow) & found;
    }
    int inner = 0, outer = 0;
    ForRuns(window, kInnerRing, [&](size_t) { ++inner; });
    ForRuns(window, kOuterRing, [&](size_t) { ++outer; });
    // One run in a ring would be the end of a line, three or more a junction.
    return inner == 2 && outer == 2;
}

// Whether it leaves about opposite to where it came in.
bool SRCNN_checkDirectionalChange(const Window& window) {
    float x = 0, y = 0;
    bool areShort = true;
    ForRuns(window, kOuterRing, [&](size_t start) {
        float sumX = 0, sumY = 0;
        int cells = 0;
        // A run begins after an empty cell, so the walk round the ring stops there at the latest.
        for (Step at = kOuterRing[start]; window[at]; at = kOuterRing[(start + cells) % 16]) {
            sumX += at.x - 2, sumY += at.y - 2;
            ++cells;
        }
        x += sumX / cells, y += sumY / cells;
        areShort = areShort && cells < 3;
    });
    // Opposite places cancel out. An edge from (0, 2) to (4, 2) sums to 0 and 0, and one to (4, 1)
    // to 0 and -1, which still passes; a turn to (2, 0) gives -2 and -2 and fails.
    return areShort && std::fabs(x) < 1.5f && std::fabs(y) < 1.5f;
}

// Harris's corner measure over 3 x 3 pixels, which reads luma up to two pixels away. Division by
// the largest sample lets one threshold serve all depths. A straight vertical edge has yy = xy = 0
// and a negative result, while xx = yy = 0.4 with xy = 0 gives 0.16 - 0.0256 = 0.1344, a corner.
bool SRCNN_checkCorner(const SRCNNPlane<uint16_t>& luma, int x, int y, int max) {
    double xx = 0, yy = 0, xy = 0;
    for (int i = 0; i < 9; ++i) {
        const int col = x + i % 3 - 1, row = y + i / 3 - 1;
        const double dx = static_cast<double>(luma[row][col + 1] - luma[row][col - 1]) / max;
        const double dy = static_cast<double>(luma[row + 1][col] - luma[row - 1][col]) / max;
        xx += dx * dx / 9, yy += dy * dy / 9, xy += dx * dy / 9;
    }
    return xx * yy - xy * xy - 0.04 * (xx + yy) * (xx + yy) > 0.01;
}

template <class Use>
void ForPixels(const FPixmapTemplate<FPixelClass48RGB>& image, Use use) {
    for (int y = 0; y < image.GetRows(); ++y) {
        std::for_each_n(image.GetRowPtr(y), image.GetCols(), use);
    }
}

uint16_t Sample(double value, int max) {
    // Limiting comes before rounding, so the cast fits as long as max does.
    return static_cast<uint16_t>(std::floor(std::clamp<double>(value, 0, max) + 0.5));
}

template <class Use>
void ForNeighbours(SRCNNMask& mask, int x, int y, Use use) {
    for (int row = y - 1; row <= y + 1; ++row) std::for_each_n(mask[row] + x - 1, 3, use);
}

template <class Use>
void ForInside(SRCNNMask& mask, Use use) {
    // Leaves out the border, so ForNeighbours can be called for each pixel given.
    for (int y = 1; y < mask.rows - 1; ++y) {
        for (int x = 1; x < mask.cols - 1; ++x) use(x, y);
    }
}

}  // namespace

void SRCNN_cvtRGB2YCbCr(const FPixmapTemplate<FPixelClass48RGB>& image, int max) {
    const int middle = (max + 1) / 2;
    auto difference = [middle](int channel, int luma, float factor) {
        const float d = static_cast<float>(channel - luma) * factor;
        // The cast cuts towards 0, so negative differences need -0.5 to be rounded to the nearest
        // number.
        return middle + static_cast<int>(d >= 0 ? d + 0.5 : d - 0.5);
    };
    ForPixels(image, [&](FPixelClass48RGB& p) {
        const double blue = 0.114f * p.b, green = 0.587f * p.g;
        const int luma = static_cast<int>(std::floor(blue + (green + p.r * 0.299) + 0.5));
        // Both differences are taken before red is overwritten with luma. With 255 as the largest
        // sample, pure red gives luma 76, Cr 128 + 128 = 256, limited to 255, and Cb 128 - 43 =
        // 85.
        const int cb = difference(p.b, luma, 0.564f), cr = difference(p.r, luma, 0.713f);
        p.r = Sample(luma, max), p.g = Sample(cr, max), p.b = Sample(cb, max);
    });
}

void SRCNN_cvtYCbCr2RGB(const FPixmapTemplate<FPixelClass48RGB>& image, int max) {
    const int middle = (max + 1) / 2;
    ForPixels(image, [&](FPixelClass48RGB& p) {
        const float luma = p.r, cr = static_cast<float>(p.g - middle), cb = static_cast<float>(p.b - middle);
        // The conversion back isn't exact: luma 76, Cr 255 and Cb 85 become red 254, green 0 and
        // blue 0.
        const double green = cb * -0.344 + static_cast<double>(cr * -0.714f + luma);
        p.r = Sample(cr * 1.403f + luma, max);
        p.g = Sample(green, max);
        p.b = Sample(cb * 1.773f + luma, max);
    });
}

void SRCNN_preprecessing(const FPixmapTemplate<FPixelClass48RGB>& image, int max) {
    // Edges and averages are taken from this copy, so pixels already smoothed don't affect later
    // ones.
    SRCNNPlane<uint16_t> luma(image.GetCols(), image.GetRows());
    for (int y = 0; y < luma.rows; ++y) {
        std::transform(image.GetRowPtr(y), image.GetRowPtr(y) + luma.cols, luma[y],
                       [](const FPixelClass48RGB& p) { return p.r; });
    }
    const Edges edges = SRCNN_edgeCanny(luma);
    for (int y = 2; y < luma.rows - 2; ++y) {
        for (int x = 2; x < luma.cols - 2; ++x) {
            Window window;
            // The order matters: the topology check fills the window that the next check reads.
            if (!edges.found[y][x] || !SRCNN_checkTopologyOfWindow(edges.found, x, y, window) ||
                !SRCNN_checkDirectionalChange(window) || SRCNN_checkCorner(luma, x, y, max)) {
                continue;
            }
            const Step step = kAlongEdge[edges.directions[y][x]];
            const int a = luma[y - step.y][x - step.x], b = luma[y + step.y][x + step.x], own = luma[y][x];
            // A pixel over a fifth brighter than both neighbours along the edge, or darker by that
            // measure, is kept as a detail. Between 100 and 110, 140 exceeds 132 and stays, while
            // 120 becomes 330 / 3 = 110.
            const bool isSpot = own > 1.2f * std::max(a, b) || std::min(a, b) > 1.2f * own;
            if (!isSpot) image.PixelAt(x, y)->r = static_cast<uint16_t>((a + b + own) / 3);
        }
    }
}

std::vector<BicubicTaps> SRCNN_indexWeightBicubic(int first, int count, float step, int sourceCount) {
    constexpr float a = -0.75f;
    std::vector<BicubicTaps> taps;
    for (int i = first; i < first + count; ++i) {
        // Maps the middle of a target pixel to the source: with step 0.5, pixel 3 lies at 1.25 and
        // uses 0 to 3. Their weights are about -0.105, 0.879, 0.262 and -0.035, which add up to 1.
        const float x = (static_cast<float>(i) + 0.5f) * step - 0.5f;
        // A cast would cut -0.25 to 0 instead of -1, so negative places have their own case.
        const int start = x < 0 ? -2 : static_cast<int>(x) - 1;
        BicubicTaps& tap = taps.emplace_back();
        for (int k = 0; k < 4; ++k) {
            const float d = std::fabs(x - static_cast<float>(start + k));
            // Beyond the border its pixel is repeated, while the weight still follows the distance
            // to the unlimited place.
            tap.index[k] = std::clamp(start + k, 0, sourceCount - 1);
            tap.weight[k] = d <= 1 ? ((a + 2) * d - (a + 3)) * d * d + 1 : d <= 2 ? a * (((d - 5) * d + 8) * d - 4) : 0;
        }
    }
    return taps;
}

void SRCNN_resizeBicubic(const FPixmapTemplate<FPixelClass48RGB>& source, std::span<const BicubicTaps> columns,
                         std::span<const BicubicTaps> rows, int max, const FPixmapTemplate<FPixelClass48RGB>& target) {
    const int cols = static_cast<int>(columns.size());
    // Filters along the rows first and keeps fractions and overshoot; rounding and limiting happen
    // once, after the columns. The row taps must index rows of this source.
    SRCNNPlane<FPixelClassFlt32RGB> wide(cols, source.GetRows());
    auto sum = [](const BicubicTaps& tap, auto pixelAt) {
        FPixelClassFlt32RGB result = {};
        for (int k = 0; k < 4; ++k) {
            const auto& p = pixelAt(tap.index[k]);
            result.r += tap.weight[k] * p.r, result.g += tap.weight[k] * p.g, result.b += tap.weight[k] * p.b;
        }
        return result;
    };
    for (int y = 0; y < wide.rows; ++y) {
        const FPixelClass48RGB* row = source.GetRowPtr(y);
        for (int x = 0; x < cols; ++x)
            wide[y][x] = sum(
                columns[x], [row](int i) -> auto& { return row[i]; });
    }
    for (int y = 0; y < static_cast<int>(rows.size()); ++y) {
        FPixelClass48RGB* out = target.GetRowPtr(y);
        for (int x = 0; x < cols; ++x) {
            const FPixelClassFlt32RGB p = sum(
                rows[y], [&](int i) -> auto& { return wide[i][x]; });
            out[x].r = Sample(p.r, max), out[x].g = Sample(p.g, max), out[x].b = Sample(p.b, max);
        }
    }
}

SRCNNMask SRCNN_edgeSobel(const SRCNNPlane<float>& image, int threshold) {
    SRCNNMask mask(image.cols, image.rows);
    // The border has no full set of neighbours and stays flat.
    std::fill(mask.values.begin(), mask.values.end(), uint8_t{255});
    ForInside(mask, [&](int x, int y) {
        float gx, gy;
        FindGradient(image, x, y, gx, gy);
        // A vertical step of 32 gives gx = 4 * 32 = 128, just enough for a threshold of 128.
        // Fractions are cut off before the sum.
        if (std::abs(static_cast<int>(gx)) + std::abs(static_cast<int>(gy)) >= threshold) mask[y][x] = 0;
    });
    return mask;
}

// New edge or flat pixels are 1 for a while, so that they don't spread in the same pass.
void SRCNN_erosion(SRCNNMask& mask, int size) {
    // Each pass widens edges by one pixel all round, so size 3 takes one pass and size 5 two.
    for (int pass = 0; pass < (size - 1) / 2; ++pass) {
        ForInside(mask, [&](int x, int y) {
            if (mask[y][x] == 0) {
                ForNeighbours(mask, x, y, [](uint8_t& m) { m = m == 255 ? 1 : m; });
            }
        });
        // Marks on the border keep their 1, which a later dilation doesn't take for flat.
        ForInside(mask, [&](int x, int y) { mask[y][x] = mask[y][x] == 1 ? 0 : mask[y][x]; });
    }
}

void SRCNN_dilation(SRCNNMask& mask, int size) {
    for (int pass = 0; pass < (size - 1) / 2; ++pass) {
        ForInside(mask, [&](int x, int y) {
            bool isAtFlat = false;
            ForNeighbours(mask, x, y, [&](uint8_t m) { isAtFlat |= m == 255; });
            // Marking with 1 instead of 255 keeps the flat area from growing by more than one
            // pixel in a pass.
            if (mask[y][x] == 0 && isAtFlat) mask[y][x] = 1;
        });
        ForInside(mask, [&](int x, int y) { mask[y][x] = mask[y][x] == 1 ? 255 : mask[y][x]; });
    }
}
