/*
 * Enlarges a strip of a picture in parallel bands of rows. Each band copies the source rows it
 * needs, converts them to luma and colour differences, smooths edges, enlarges by a bicubic filter
 * and refines the luma with the network before converting back. Bands and tiles are computed with
 * extra pixels around them, and only the inner part is kept. The column filter and the network are
 * shared by all bands and only read.
 */
#include "Library/lib_PixelProc2/Src/SRCNN/ResampleOutputBySRCNN.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_Util/Src/FDebug.h"

namespace {

// Each layer has its sizes, then the bias and the weights of each of its filters. What follows the last is not used.
constexpr float kModels[25][400] = {
#include "Library/lib_PixelProc2/Src/SRCNN/SRCNNModels.inc"
};

// Reads the numbers strictly in order, skipping the sizes before each layer. It uses 3 + 160 + 4 +
// 136 + 4 + 73 = 380 of the 400, so the array sizes in SRCNN must match the layout of the data.
SRCNN ReadModel(const float (&numbers)[400]) {
    const float* next = numbers;
    const auto take = [&next](float* target, int count) {
        std::copy_n(next, count, target);
        next += count;
    };
    SRCNN net;
    next += 3;
    for (int i = 0; i < 16; ++i) take(&net.bias1[i], 1), take(net.weights1[i], 9);
    next += 4;
    for (int j = 0; j < 8; ++j) take(&net.bias2[j], 1), take(net.weights2[j], 16);
    next += 4;
    take(&net.bias3, 1);
    for (auto& weights : net.weights3) take(weights, 9);
    return net;
}

// The network looks two pixels far, one for each of its 3 x 3 layers. The mask looks three: one
// each for the gradient, the erosion and the dilation.
constexpr int kMargin = 3;  // how far around a refined pixel the network and its masks look

void Refine(const SRCNN& net, SRCNNPlane<float>& tile, int max, int threshold) {
    const SRCNNMask edges = FindStrongEdges(tile, threshold);
    // The last layer reads the maps of all eight neighbours of an edge pixel, so the maps are
    // needed one pixel beyond the edges.
    SRCNNMask wide = edges;
    SRCNN_erosion(wide, 3);

    // Edges are never at the border, so no neighbour is missing.
    SRCNNPlane<std::array<float, 8>> maps(tile.cols, tile.rows);
    const float range = static_cast<float>(max);
    int count = 0;
    for (int y = 1; y < tile.rows - 1; ++y) {
        for (int x = 1; x < tile.cols - 1; ++x) {
            if (wide[y][x] != 0) continue;
            ++count;
            float first[16];
            for (int i = 0; i < 16; ++i) {
                float sum = range * net.bias1[i];
                // k counts the 3 x 3 pixels row by row: 5 is the middle row, right column.
                for (int k = 0; k < 9; ++k) sum += net.weights1[i][k] * tile[y + k / 3 - 1][x + k % 3 - 1];
                first[i] = std::max(sum, 0.0f);
            }
            for (int j = 0; j < 8; ++j) {
                float sum = range * net.bias2[j];
                for (int i = 0; i < 16; ++i) sum += net.weights2[j][i] * first[i];
                maps[y][x][j] = std::max(sum, 0.0f);
            }
        }
    }
    FDebugPrintf("%d (%f)\n", count, 100.0 * count / (tile.cols * tile.rows));
    // This must wait until all maps are made, as it overwrites the luma from which they are
    // computed.
    for (int y = 1; y < tile.rows - 1; ++y) {
        for (int x = 1; x < tile.cols - 1; ++x) {
            if (edges[y][x] != 0) continue;
            float sum = range * net.bias3;
            for (int j = 0; j < 8; ++j) {
                for (int k = 0; k < 9; ++k) sum += net.weights3[j][k] * maps[y + k / 3 - 1][x + k % 3 - 1][j];
            }
            tile[y][x] = std::clamp(sum, 0.0f, range);
        }
    }
}

// Rows of the strip from `first` to `last`, with `firstRow` the strip's place in the enlarged picture.
void EnlargeRows(const FPixmapTemplate<FPixelClass48RGB>& strip, const FPixmapTemplate<FPixelClass48RGB>& source,
                 std::span<const BicubicTaps> columns, const SRCNN& net, int firstRow, int first, int last, int max) {
    constexpr int kSmoothing = 4;  // how far SRCNN_preprecessing looks
    // SRCNN_subimage leaves the outermost three rows of its plane alone. The extra rows let the
    // band's own first and last rows be refined, except at the ends of the strip, where there are
    // none to add.
    const int top = std::max(first - kMargin, 0), bottom = std::min(last + kMargin, strip.GetRows() - 1);
    // Rows use the step of the columns, so the picture grows equally both ways.
    const float step = static_cast<float>(source.GetCols()) / static_cast<float>(strip.GetCols());
    std::vector<BicubicTaps> rows = SRCNN_indexWeightBicubic(firstRow + top, bottom - top + 1, step, source.GetRows());
    const int sourceTop = std::max(rows.front().index[0] - kSmoothing, 0);
    const int sourceBottom = std::min(rows.back().index[3] + kSmoothing, source.GetRows() - 1);
    // The taps count rows of the whole source, but the copy begins at sourceTop.
    for (BicubicTaps& tap : rows) {
        for (int& index : tap.index) index -= sourceTop;
    }

    // Conversion and smoothing work in place, and other bands read the same source at the same
    // time, so each band needs its own copy.
    SRCNNPlane<FPixelClass48RGB> copy(source.GetCols(), sourceBottom - sourceTop + 1);
    for (int y = 0; y < copy.rows; ++y) std::copy_n(source.GetRowPtr(sourceTop + y), copy.cols, copy[y]);
    const FPixmapTemplate<FPixelClass48RGB> small(copy[0], copy.cols, copy.rows);
    SRCNN_cvtRGB2YCbCr(small, max);
    SRCNN_preprecessing(small, max);

    SRCNNPlane<FPixelClass48RGB> large(strip.GetCols(), bottom - top + 1);
    SRCNN_resizeBicubic(small, columns, rows, max, {large[0], large.cols, large.rows});
    SRCNNPlane<float> luma(large.cols, large.rows);
    // After the conversion the red channel holds luma.
    std::transform(large.values.begin(), large.values.end(), luma.values.begin(),
                   [](const FPixelClass48RGB& p) { return p.r; });
    SRCNN_subimage(net, luma, max, (max + 1) / 2);

    // Only the band's own rows are written; those of the margin belong to its neighbours.
    for (int y = first; y <= last; ++y) {
        FPixelClass48RGB* out = strip.GetRowPtr(y);
        std::copy_n(large[y - top], large.cols, out);
        for (int x = 0; x < large.cols; ++x) out[x].r = static_cast<uint16_t>(std::floor(luma[y - top][x] + 0.5f));
    }
    SRCNN_cvtYCbCr2RGB({strip.GetRowPtr(first), strip.GetCols(), last - first + 1, strip.GetBytesPerLine()}, max);
}

}  // namespace

int SRCNN_modelFor(float factor) {
    if (factor < 1.08) return 0;
    if (factor >= 4) return 24;
    const int hundredths = static_cast<int>(factor * 100.0), rest = hundredths % 25;
    // Quarters get even numbers and the eighths between them odd ones. 1.10 gives 110: 4 * 2 - 7 =
    // 1. 1.24 is counted to the next quarter: 4 * 2 - 6 = 2, the same as 1.25 with 5 * 2 - 8.
    return hundredths / 25 * 2 - (rest < 3 ? 8 : rest < 15 ? 7 : 6);
}

// The first call unpacks all networks, later ones only look them up. The index isn't checked and
// must be from 0 to 24, as SRCNN_modelFor gives it.
const SRCNN& SRCNN_loadmodel(int model) {
    static const std::array<SRCNN, 25> models = [] {
        std::array<SRCNN, 25> all;
        std::transform(std::begin(kModels), std::end(kModels), all.begin(), ReadModel);
        return all;
    }();
    return models[model];
}

SRCNNMask FindStrongEdges(const SRCNNPlane<float>& luma, int threshold) {
    // In the mask 0 is an edge and 255 is flat. Erosion therefore widens edges by a pixel, and
    // dilation takes it back only next to pixels that are still flat.
    SRCNNMask mask = SRCNN_edgeSobel(luma, threshold);
    SRCNN_erosion(mask, 3);
    SRCNN_dilation(mask, 3);  // gaps are closed now
    return mask;
}

void SRCNN_subimage(const SRCNN& net, SRCNNPlane<float>& luma, int max, int threshold) {
    constexpr int kSize = 256;  // of the tiles that hold the maps
    FDebugPrintf("EdgeThr = %d\n", threshold);
    // Tiles overlap by six pixels, so they must be cut from unrefined luma, not from what an
    // earlier tile has written.
    const SRCNNPlane<float> before = luma;
    // Tiles begin 250 apart and keep all but three pixels on each side: the first fills 3 to 252,
    // the second 253 to 502. The loop's bound ensures that the last tile has at least one pixel to
    // keep; planes of six rows or fewer stay unchanged.
    for (int top = 0; top < luma.rows - 2 * kMargin; top += kSize - 2 * kMargin) {
        for (int left = 0; left < luma.cols - 2 * kMargin; left += kSize - 2 * kMargin) {
            FDebugPrintf("(%d, %d)\n", top, left);
            SRCNNPlane<float> tile(std::min(kSize, luma.cols - left), std::min(kSize, luma.rows - top));
            for (int y = 0; y < tile.rows; ++y) std::copy_n(before[top + y] + left, tile.cols, tile[y]);
            Refine(net, tile, max, threshold);
            for (int y = kMargin; y < tile.rows - kMargin; ++y) {
                std::copy_n(tile[y] + kMargin, tile.cols - 2 * kMargin, luma[top + y] + left + kMargin);
            }
        }
    }
}

void FPixelProc2::ResampleOutputBySRCNN(const FPixmapTemplate<FPixelClass48RGB>& strip,
                                        const FPixmapTemplate<FPixelClass48RGB>& source, int firstRow,
                                        FPixmap::Type outType) {
    constexpr uint32_t kMostWorkers = 6;
    const uint32_t cores = NumSysCores();
    if (cores > 8) FDebugPrintf("Current system has %d cores but we will only use %d.\n", cores, kMostWorkers);
    const int max = outType == FPixmap::RGB48 ? 65535 : 255;
    const float factor = static_cast<float>(strip.GetCols()) / static_cast<float>(source.GetCols());
    const SRCNN& net = SRCNN_loadmodel(SRCNN_modelFor(factor));
    const std::vector<BicubicTaps> columns = SRCNN_indexWeightBicubic(
        0, strip.GetCols(), static_cast<float>(source.GetCols()) / strip.GetCols(), source.GetCols());
    ForRowBands(strip.GetRows(), std::min(cores, kMostWorkers),
                [&](int first, int last) { EnlargeRows(strip, source, columns, net, firstRow, first, last, max); });
}
