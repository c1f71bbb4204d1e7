/*
 * Sharpens a picture in place, with blocks of rows worked on in parallel. As a pixel needs the old
 * brightness of its neighbours, a first pass saves the outer rows of each block before a second
 * pass changes anything. Within a block, rows go from top to bottom and a ring of three keeps the
 * old brightness of those that are still needed. The pixels themselves are scaled by one ratio for
 * all channels, eight at a time.
 */
#include "Library/lib_PixelProc2/Src/Sharpen/ResizeSharp.h"

#include <algorithm>
#include <type_traits>
#include <vector>

#include "Library/lib_PixelProc2/Src/Work/ColorLanes.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"

namespace {

// Rows of brightness, each with some space for the ends.
class BrightnessRows {
public:
    BrightnessRows(int rows, int cols)
        : m_iLine(cols + 16), m_Samples(static_cast<size_t>(rows) * static_cast<size_t>(m_iLine)) {}
    // Column 0 lies 8 samples in, so windows may start at column -1 and groups of eight may run
    // past the last column.
    float* operator[](int i) { return m_Samples.data() + static_cast<ptrdiff_t>(i) * m_iLine + 8; }

private:
    int m_iLine;
    std::vector<float> m_Samples;
};

}  // namespace

template <class Pixel>
void ResizeSharp(const FPixmapTemplate<Pixel>& image, float amount, float limit) {
    constexpr bool kSigned = std::is_signed_v<typename Pixel::Sample>;
    constexpr int kBlock = 32;  // rows that are worked on in order
    const int cols = image.GetCols(), rows = image.GetRows(), blocks = (rows + kBlock - 1) / kBlock;
    if (cols < 3 || rows < 3) return;

    auto load = [&](int x, int y) {
        const Color8 c = LoadColor8(reinterpret_cast<const FPixelClass48RGB*>(image.PixelAt(x, y)), cols - x);
        // Signed samples are loaded as unsigned ones, so -1 arrives as 65535. Whatever is 32768 or
        // more was negative and becomes 0.
        return ForChannels([](Float8 v) { return kSigned ? Only8(v < 32768, v) : v; }, c);
    };
    auto addChannels = [&](int y, float* brightness) {
        for (int x = 0; x < cols; x += 8) {
            const Color8 c = load(x, y);
            StoreFloat8(brightness + x, c.r + c.g + c.b);
        }
    };
    auto forBlocks = [&](auto work) {
        ForRowBands(static_cast<uint32_t>(blocks), NumSysCores(), [&](int firstBlock, int lastBlock) {
            // 70 rows make three blocks: 0 to 31, 32 to 63 and 64 to 69, the last row included.
            for (int i = firstBlock; i <= lastBlock; ++i) work(i, i * kBlock, std::min((i + 1) * kBlock, rows) - 1);
        });
    };

    // The first and last row of each block as they were, for its neighbours.
    BrightnessRows edges(2 * blocks, cols);
    // This pass has to be over before the next one starts, or a block would save rows that are
    // already sharpened.
    forBlocks([&](int block, int first, int last) {
        addChannels(first, edges[2 * block]);
        addChannels(last, edges[2 * block + 1]);
    });
    forBlocks([&](int block, int first, int last) {
        BrightnessRows own(3, cols);
        // The first block has no row above it. The null pointer isn't read, since row 0 is skipped
        // and `above` is set after it.
        const float* above = block > 0 ? edges[2 * block - 1] : nullptr;
        const float* here = edges[2 * block];
        for (int y = first; y <= last; ++y) {
            // Counts for the block's last row, which needs the first one of the next block. In the
            // last block the index is only kept in range, as the picture's last row isn't
            // sharpened.
            const float* below = edges[std::min(2 * block + 2, 2 * blocks - 1)];
            // Row y + 1 is still unchanged here. Its slot y % 3 last held row y - 2, which no
            // window needs any more.
            if (y < last) addChannels(y + 1, own[y % 3]), below = own[y % 3];
            for (int x = 1; x < cols - 1 && y > 0 && y < rows - 1; x += 8) {
                Float8 sum{};
                for (const float* row : {above, here, below})
                    sum += LoadFloat8(row + x - 1) + LoadFloat8(row + x) + LoadFloat8(row + x + 1);
                const Float8 brightness = LoadFloat8(here + x), most = Min8(brightness * 0.35f, AllFloat8(limit));
                const Float8 detail = Max8(Min8(brightness - Divide8(sum, 9), most), -most);
                // A brightness of 3000 with a mean of 2400 and amount 0.5 gives 1 + 600 * 0.5 /
                // 3000 = 1.1. Where brightness is 0 the quotient is dropped and the ratio is 1.
                const Float8 ratio = 1 + Only8(brightness > 0, detail * amount / brightness);
                const Color8 sharp = ForChannels(
                    [ratio](Float8 v) { return Max8(Min8(v * ratio, AllFloat8(kSigned ? 32767 : 65535)), Float8{}); },
                    load(x, y));
                // The count ends before the last column, which has no full window.
                StoreColor8(reinterpret_cast<FPixelClass48RGB*>(image.PixelAt(x, y)), sharp, cols - 1 - x);
            }
            above = here;
            here = below;
        }
    });
}
template void ResizeSharp(const FPixmapTemplate<FPixelClass48RGB>&, float, float);
template void ResizeSharp(const FPixmapTemplate<FPixelClass48SRGB>&, float, float);
