/*
 * Prepares photographs for training and judging the upscaler. ReadPhotograph cuts out the middle
 * of a picture and turns it into luma, once with the values of the file and once in values
 * proportional to light. ReduceAndEnlarge then shrinks such a luma and enlarges it again with the
 * upscaler's own bicubic steps, so that the result can be set beside the original pixel by pixel.
 * Reducing, halving and blurring share one mechanism: a Window of normalized shares for each
 * column and row to be made, which Filter applies first across and then down.
 */
#include "tools/upscaler/Photographs.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

#include "Library/lib_PixelProc2/Src/SRCNN/ResampleOutputBySRCNN.h"
#include "tools/camera/PictureFile.h"

namespace {

constexpr int kMax = 65535;

// By a sample of a photograph's file: what it is in light.
std::vector<float> MakeLinearTable() {
    // The inverse of the sRGB curve, with one entry for each of the 65536 values of a sample, so
    // any uint16_t is a valid index. The middle, 32768, becomes about 14000, since half of the
    // scale is some 21 % of the light.
    std::vector<float> table;
    for (int i = 0; i <= kMax; ++i) {
        const double v = i / double{kMax};
        table.push_back(static_cast<float>(kMax * (v <= 0.04045 ? v / 12.92 : std::pow((v + 0.055) / 1.055, 2.4))));
    }
    return table;
}

// The middle of a photograph, no larger than `size`.
template <class Convert>
Luma LumaOf(const PictureFile& picture, int size, const Convert& convert) {
    Luma luma(std::min(picture.columns, size), std::min(picture.rows, size));
    const int left = (picture.columns - luma.cols) / 2, top = (picture.rows - luma.rows) / 2;
    for (int y = 0; y < luma.rows; ++y) {
        // The size_t at the front makes the whole product 64 bits wide.
        const auto* row = &picture.pixels[size_t{1} * (top + y) * picture.columns + left];
        for (int x = 0; x < luma.cols; ++x) {
            // Samples are converted before they are weighted, so linear luma is a sum of light and
            // not a converted sum. The weights add up to 1, which keeps luma between 0 and 65535.
            luma[y][x] = 0.299f * convert(row[x][0]) + 0.587f * convert(row[x][1]) + 0.114f * convert(row[x][2]);
        }
    }
    return luma;
}

Luma Middle(const Luma& luma, int size) {
    Luma middle(std::min(luma.cols, size), std::min(luma.rows, size));
    const int left = (luma.cols - middle.cols) / 2, top = (luma.rows - middle.rows) / 2;
    for (int y = 0; y < middle.rows; ++y) std::copy_n(luma[top + y] + left, middle.cols, middle[y]);
    return middle;
}

// The samples that make one of a reduced or blurred row, with their shares.
struct Window {
    int first;
    std::vector<float> shares;
};

// `weigh` tells the weight of a sample by where it begins, counted from the middle of what is made.
template <class Weigh>
Window MakeWindow(double middle, double reach, const Weigh& weigh) {
    // The first sample may lie before the edge, at a negative place; Filter takes care of that.
    Window window = {static_cast<int>(std::floor(middle - reach)), {}};
    double sum = 0;
    for (int i = window.first; i < middle + reach; ++i) sum += window.shares.emplace_back(weigh(i - middle));
    // Shares that add up to 1 leave an even area as bright as it was, also where the weights
    // themselves do not add up to a round number.
    for (float& share : window.shares) share = static_cast<float>(share / sum);
    return window;
}

// Two passes of one dimension stand for one of two, at far fewer products. The first keeps the
// height of the source, because the second needs those rows. Both add to what is in the planes,
// which therefore have to begin at zero.
Luma Filter(const Luma& luma, const std::vector<Window>& columns, const std::vector<Window>& rows) {
    Luma narrow(static_cast<int>(columns.size()), luma.rows), result(narrow.cols, static_cast<int>(rows.size()));
    for (int y = 0; y < narrow.rows; ++y) {
        for (int x = 0; x < narrow.cols; ++x) {
            int at = columns[x].first;
            // Places outside are moved to the nearest edge: -1 and -2 read sample 0 again.
            for (float share : columns[x].shares) narrow[y][x] += share * luma[y][std::clamp(at++, 0, luma.cols - 1)];
        }
    }
    for (int y = 0; y < result.rows; ++y) {
        int at = rows[y].first;
        for (float share : rows[y].shares) {
            const float* from = narrow[std::clamp(at++, 0, luma.rows - 1)];
            for (int x = 0; x < result.cols; ++x) result[y][x] += share * from[x];
        }
    }
    return result;
}

// `step` samples of the original for each of the reduced row.
std::vector<Window> ReducingWindows(int count, double step, Reduction reduction) {
    std::vector<Window> windows;
    for (int i = 0; i < count; ++i) {
        const double middle = (i + 0.5) * step;
        if (reduction == Reduction::AreaMean) {
            windows.push_back(MakeWindow(middle, step / 2, [&](double start) {
                // The weight is how much of the sample lies within the reduced one. With a step of
                // 1.5 the first window has its middle at 0.75 and takes samples 0 and 1 with
                // weights 1 and 0.5, so shares of 2/3 and 1/3.
                return std::min(start + 1, step / 2) - std::max(start, -step / 2);
            }));
        } else {
            windows.push_back(MakeWindow(middle, 3 * step, [&](double start) {
                // Half a sample is added to measure from the middle of the sample, not from its
                // beginning. Dividing by the step widens the filter to three reduced samples on
                // either side. At x = 0 the formula would divide zero by zero, so its limit, 1, is
                // used.
                const double x = std::numbers::pi * (start + 0.5) / step;
                if (std::fabs(x) >= 3 * std::numbers::pi) return 0.0;
                return x == 0 ? 1 : 3 * std::sin(x) * std::sin(x / 3) / (x * x);
            }));
        }
    }
    return windows;
}

// With an odd size the last column or row is left out: 5 columns become 2, from samples 0 to 3.
Luma Halve(const Luma& luma) {
    return Filter(luma, ReducingWindows(luma.cols / 2, 2, Reduction::AreaMean),
                  ReducingWindows(luma.rows / 2, 2, Reduction::AreaMean));
}

}  // namespace

std::array<Photograph, 2> ReadPhotograph(const std::string& folder, const std::string& name) {
    constexpr int kSize = 1000;
    static const std::vector<float> kLinear = MakeLinearTable();
    // Up to 2000 x 2000 pixels are taken. The inner 1000 x 1000 stay as they are, and the full cut
    // is halved to the same size, so it shows twice as much of the scene across.
    const PictureFile picture = ReadPicture(folder + "/" + name);
    const Luma shown = LumaOf(picture, 2 * kSize, [](uint16_t v) { return static_cast<float>(v); });
    const Luma linear = LumaOf(picture, 2 * kSize, [](uint16_t v) { return kLinear[v]; });
    return {{{name, Middle(shown, kSize), Halve(shown)}, {name + " (linear)", Middle(linear, kSize), Halve(linear)}}};
}

Luma Blur(const Luma& luma, float radius) {
    const auto windows = [radius](int count) {
        std::vector<Window> all;
        for (int i = 0; i < count; ++i) {
            // A bell curve whose deviation is the radius, cut off a little beyond three
            // deviations. There is a window for each column and row, so the size stays. The radius
            // must be above 0, as the curve divides by it.
            all.push_back(MakeWindow(i + 0.5, 3 * radius + 1, [radius](double start) {
                return std::exp(-(start + 0.5) * (start + 0.5) / (2 * radius * radius));
            }));
        }
        return all;
    };
    return Filter(luma, windows(luma.cols), windows(luma.rows));
}

Enlarged ReduceAndEnlarge(const Luma& original, float factor, Reduction reduction) {
    const int smallCols = static_cast<int>(original.cols / factor),
              smallRows = static_cast<int>(original.rows / factor);
    // The small size is a whole number, so the real step can differ from the factor: 1000 columns
    // at 1.375 give 727 small ones, 727 x 1.375 rounds to 1000, and the step is 1000 / 727. This
    // step then serves both directions, and neither size goes beyond the original.
    const int cols = std::min<int>(std::lround(smallCols * factor), original.cols);
    const double step = static_cast<double>(cols) / smallCols;
    const int rows = std::min(static_cast<int>(smallRows * step), original.rows);

    const Luma reduced =
        Filter(original, ReducingWindows(smallCols, step, reduction), ReducingWindows(smallRows, step, reduction));
    SRCNNPlane<FPixelClass48RGB> small(smallCols, smallRows), large(cols, rows);
    std::transform(reduced.values.begin(), reduced.values.end(), small.values.begin(), [](float v) {
        FPixelClass48RGB pixel;
        // Luma travels in the red channel, with the other two at their middle value. Lanczos can
        // overshoot, so values are clamped before they become 16 bits wide; without this they
        // would wrap around.
        pixel.r = static_cast<uint16_t>(std::lround(std::clamp<float>(v, 0, kMax)));
        pixel.g = pixel.b = (kMax + 1) / 2;
        return pixel;
    });
    const FPixmapTemplate<FPixelClass48RGB> source(small[0], small.cols, small.rows);
    SRCNN_preprecessing(source, kMax);
    // The way back: how far one enlarged pixel moves in the small picture.
    const float back = static_cast<float>(1 / step);
    SRCNN_resizeBicubic(source, SRCNN_indexWeightBicubic(0, cols, back, smallCols),
                        SRCNN_indexWeightBicubic(0, rows, back, smallRows), kMax, {large[0], cols, rows});

    Enlarged result = {{cols, rows}, {cols, rows}, {cols, rows}};
    std::transform(large.values.begin(), large.values.end(), result.luma.values.begin(),
                   [](const FPixelClass48RGB& p) { return p.r; });
    // The windows began at the top left corner, so that part of the original, cut to the enlarged
    // size, matches the result pixel for pixel.
    for (int y = 0; y < rows; ++y) std::copy_n(original[y], cols, result.original[y]);
    // The edges are sought in the enlarged luma, not in the original, which the upscaler would not
    // have.
    result.mask = FindStrongEdges(result.luma, (kMax + 1) / 2);
    return result;
}
