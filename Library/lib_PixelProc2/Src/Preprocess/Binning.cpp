/*
 * Shrinks a picture by replacing blocks of pixels with their means, while the upper left corner of
 * the active area stays where it is. GetBinning chooses which pixels may count, Blocks works out
 * the geometry for each direction, and DoBinning runs two threaded passes over the rows. The first
 * pass writes all means to scratch memory, the second clears the target and copies them in. This
 * order is what allows the target to share the picture's pixels.
 */
#include "Library/lib_PixelProc2/Src/Preprocess/Binning.h"

#include <algorithm>
#include <type_traits>

#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"

// Only the two areas grow; the factor stays. With a scale of 2, an area from column 3 to 10
// becomes 6 to 20, and blocks are still `factor` fine pixels wide.
Binning Binning::operator*(int scale) const {
    auto scaled = [scale](const FRect& r) {
        return FRect(scale * r.GetLeft(), scale * r.GetTop(), scale * r.GetRight(), scale * r.GetBottom());
    };
    return {factor, scaled(activeArea), scaled(countedArea)};
}

Binning GetBinning(int factor, const FRect& activeArea, FSize frame, const SensorProfile& profile) {
    const FRect& area = profile.binningArea;
    // An empty binningFrame in the profile means that its area holds for frames of any size.
    const bool known = profile.binningFrame == FSize() || profile.binningFrame == frame;
    // The active area may reach beyond the profile's area by up to `factor` pixels on each side.
    // If it reaches further, or the frame has another size, the whole frame counts.
    const bool holdsPicture =
        activeArea.GetLeft() >= area.GetLeft() - factor && activeArea.GetTop() >= area.GetTop() - factor &&
        activeArea.GetRight() <= area.GetRight() + factor && activeArea.GetBottom() <= area.GetBottom() + factor;
    return {factor, activeArea, known && holdsPicture ? area : FRect(0, 0, frame.GetCols(), frame.GetRows())};
}

namespace {

// Where blocks of pixels lie along the rows or columns of a picture, and where their means go. One begins at the active
// area and stays there.
struct Blocks {
    int factor;
    int start;   // of the first one; before the picture when it isn't whole
    int target;  // of its mean
    int count;
    int countedFirst, countedEnd;

    // With step 2 and an active area from column 5, start is -1 and blocks begin at -1, 1, 3 and
    // 5. The fourth, block 3, begins at the active area. Target is 5 * 1 / 2 = 2, so the mean of
    // block 3 goes to column 2 + 3 = 5, the same corner. `count` rounds down, so no block ends
    // beyond the picture.
    Blocks(int size, int step, int activeFirst, int first, int end)
        : factor(step),
          start(-((step - activeFirst % step) % step)),
          target(activeFirst * (step - 1) / step),
          count(size / step),
          countedFirst(std::max(first, 0)),
          countedEnd(std::min(end, size)) {}
    // Clipping to the counted area can push First past End. Such a block is empty, and callers
    // must check for it.
    int First(int block) const { return std::max(start + block * factor, countedFirst); }
    int End(int block) const { return std::min(start + (block + 1) * factor, countedEnd); }
};

// The area must hold at least one pixel, since the sums are divided by its size. A pixel is read
// as a plain run of samples, three for RGB and one for mono, so a class with anything else in it
// wouldn't work here.
template <class Pixel>
[[gnu::always_inline]] inline Pixel MeanOf(const FPixmapTemplate<Pixel>& picture, int left, int right, int top,
                                           int bottom) {
    using Sample = typename Pixel::Sample;
    constexpr bool kWhole = std::is_integral_v<Sample>;
    constexpr int kSamples = sizeof(Pixel) / sizeof(Sample);
    std::conditional_t<kWhole, int, float> sums[kSamples] = {};
    for (int y = top; y < bottom; ++y) {
        const auto* samples = reinterpret_cast<const Sample*>(picture.PixelAt(left, y));
        for (int x = left; x < right; ++x) {
            for (auto& sum : sums) sum += *samples++;
        }
    }
    const auto pixels = static_cast<float>((right - left) * (bottom - top));
    Pixel mean;
    // Samples 1, 2, 2 and 2 sum to 7; 7 / 4 + 0.5 is 2.25, which is cut off to 2, where 1.75 alone
    // would give 1.
    constexpr float kNudge = kWhole ? 0.5f : 0;  // before whole numbers are cut off
    std::transform(sums, sums + kSamples, reinterpret_cast<Sample*>(&mean),
                   [&](auto sum) { return static_cast<Sample>(static_cast<float>(sum) / pixels + kNudge); });
    return mean;
}

// A row of means. Nearly all blocks are whole: their loops have a length that the compiler knows.
template <int factor, class Pixel>
void WriteMeans(const FPixmapTemplate<Pixel>& picture, const Blocks& across, int top, int bottom, Pixel* means) {
    for (int x = 0; x < across.count; ++x) {
        const int left = across.First(x), right = across.End(x);
        if (right - left == factor && bottom - top == factor) {
            // Passes left + factor rather than the equal `right`, so that the inlined loops get
            // their constant length.
            means[x] = MeanOf(picture, left, left + factor, top, top + factor);
        } else {
            // Blocks cut by the edge of the counted area take the mean of what is left of them;
            // those with nothing left become 0.
            means[x] = left < right && top < bottom ? MeanOf(picture, left, right, top, bottom) : Pixel{};
        }
    }
}

}  // namespace

// Does nothing, and leaves the target as it was, when the factor is below 2 or the active area
// begins outside the picture.
template <class Pixel>
void DoBinning(const FPixmapTemplate<Pixel>& picture, const Binning& binning, const FPixmapTemplate<Pixel>& target,
               MEM_INFO& memory) {
    const FRect &active = binning.activeArea, &counted = binning.countedArea;
    const int cols = picture.GetCols(), rows = picture.GetRows();
    if (binning.factor < 2 || active.GetLeft() < 0 || active.GetLeft() >= cols || active.GetTop() < 0 ||
        active.GetTop() >= rows) {
        return;
    }
    const Blocks across(cols, binning.factor, active.GetLeft(), counted.GetLeft(), counted.GetRight());
    const Blocks down(rows, binning.factor, active.GetTop(), counted.GetTop(), counted.GetBottom());
    Scratch scratch(memory);
    // The means need a place of their own: a target over the same pixels would overwrite samples
    // that other blocks still have to read.
    const auto means = scratch.CarveMap<Pixel>(across.count, down.count, "DoBinning(): No memory\n");
    // A factor above 4 also gets the version for 4. Its blocks don't match that length, so they
    // take the general path and their means are still right.
    const auto writeMeans = binning.factor == 2   ? WriteMeans<2, Pixel>
                            : binning.factor == 3 ? WriteMeans<3, Pixel>
                                                  : WriteMeans<4, Pixel>;
    ForRowBands(static_cast<uint32_t>(down.count), NumSysCores(), [&](int first, int last) {
        for (int y = first; y <= last; ++y) writeMeans(picture, across, down.First(y), down.End(y), means.GetRowPtr(y));
    });
    // Block 0 is skipped when it begins before the picture. In a picture of 10 columns with the
    // active area at 5 and factor 2, there are 5 blocks, and means 1 to 4 go to columns 3 to 6.
    const int left = across.start < 0, top = down.start < 0;  // the first whole blocks
    // Means that would land beyond the target's right edge are dropped.
    const int end = std::min(across.count, target.GetCols() - across.target);
    ForRowBands(static_cast<uint32_t>(target.GetRows()), NumSysCores(), [&](int first, int last) {
        for (int y = first; y <= last; ++y) {
            Pixel* row = target.GetRowPtr(y);
            std::fill_n(row, target.GetCols(), Pixel{});
            const int block = y - down.target;
            // The row is already cleared, so rows without a block stay 0. The test of `end` keeps
            // std::copy from getting a range that runs backwards.
            if (block < top || block >= down.count || end <= left) continue;
            std::copy(means.GetRowPtr(block) + left, means.GetRowPtr(block) + end, row + across.target + left);
        }
    });
}
// The template is defined in this source file, so a further pixel class needs a line here before
// other files can link to it. The class must also have a `Sample` type.
template void DoBinning(const FPixmapTemplate<FPixelClassFlt32RGB>&, const Binning&,
                        const FPixmapTemplate<FPixelClassFlt32RGB>&, MEM_INFO&);
template void DoBinning(const FPixmapTemplate<FPixelClassFlt32Mono>&, const Binning&,
                        const FPixmapTemplate<FPixelClassFlt32Mono>&, MEM_INFO&);
template void DoBinning(const FPixmapTemplate<FPixelClass8Mono>&, const Binning&,
                        const FPixmapTemplate<FPixelClass8Mono>&, MEM_INFO&);
template void DoBinning(const FPixmapTemplate<FPixelClass16SMono>&, const Binning&,
                        const FPixmapTemplate<FPixelClass16SMono>&, MEM_INFO&);
