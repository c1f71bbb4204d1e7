/*
 * Replaces the bad channels of listed pixels by values made from their neighbours. For each defect
 * that the selection lets through, SumUp adds the neighbours up and Rebuild turns the sums into
 * new values, guided by the channels that are still good. The picture is changed in place and in
 * list order, so a defect whose mask names an earlier one reads the repaired value.
 */
#include "Library/lib_PixelProc2/Src/BadPixel/PixelReplacement.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <type_traits>

#include "Library/lib_PixelProc2/Src/BadPixelZt7/Neighbours.h"

namespace FPixelProc2 {

namespace {

template <class Pixel>
constexpr bool kWhole = std::is_integral_v<typename Pixel::Sample>;
template <class Pixel>  // sums of whole numbers are whole
using Values = std::array<std::conditional_t<kWhole<Pixel>, int, float>, 3>;

template <class Pixel>
Values<Pixel> Read(const Pixel& pixel) {
    return {pixel.r, pixel.g, pixel.b};
}

// Adds the usable neighbours up and answers how many count.
template <class Pixel>
int SumUp(const FPixmapTemplate<Pixel>& picture, int x, int y, uint32_t mask, Values<Pixel>& sums) {
    constexpr Values<Pixel> kNone{};
    Values<Pixel> least{}, most{};
    int count = 0;
    for (size_t i = 0; i < Neighbours::kOffsets.size(); ++i) {
        if (!(mask >> i & 1)) continue;
        const auto near = Read(*picture.PixelAt(x + Neighbours::kOffsets[i].x, y + Neighbours::kOffsets[i].y));
        const bool noLeast = least == kNone, noMost = most == kNone;
        for (size_t c = 0; c < 3; ++c) {
            sums[c] += near[c];
            least[c] = noLeast ? near[c] : std::min(least[c], near[c]);
            most[c] = noMost ? near[c] : std::max(most[c], near[c]);
        }
        ++count;
    }
    // Float pictures drop the extremes of each channel: 1, 2 and 9 sum to 12, and less 1 and 9
    // that leaves 2, counted as one neighbour. One or two neighbours would leave nothing, so those
    // stay.
    if (kWhole<Pixel> || count <= 2) return count;
    for (size_t c = 0; c < 3; ++c) sums[c] = sums[c] - least[c] - most[c];
    return count - 2;
}

// A bad channel becomes the mean, over the good channels, of their old value plus the neighbours'
// mean difference to it. With red bad, green 100, blue 60 and sums of 440, 400 and 200 from 4
// neighbours: (100 + 60 + 10 + 60) / 2 = 115. `count` must not be 0.
template <class Pixel>
void Rebuild(Pixel& pixel, const Values<Pixel>& sums, int count, uint32_t bad) {
    const Values<Pixel> old = Read(pixel);
    Values<Pixel> rebuilt = old;
    // Red is bit 2, green bit 1 and blue bit 0, so a code of 4 means red alone.
    auto isBad = [bad](size_t channel) { return bad >> (2 - channel) & 1; };
    const int good = 3 - std::popcount(bad);
    for (size_t c = 0; c < 3; ++c) {
        if (!isBad(c)) continue;
        auto& value = rebuilt[c] = 0;
        for (size_t k = 0; k < 3; ++k)
            if (!isBad(k)) value += old[k];
        for (size_t k = 0; k < 3; ++k)
            if (!isBad(k)) value += (sums[c] - sums[k]) / count;
        // With no good channel to start from, the neighbours' plain mean is taken.
        value = good ? value / good : sums[c] / count;
    }
    if constexpr (kWhole<Pixel>) {
        using Limits = std::numeric_limits<typename Pixel::Sample>;
        // The differences can carry a value past what the sample type holds, and the casts below
        // would change it.
        for (auto& value : rebuilt) value = std::clamp<int>(value, Limits::min(), Limits::max());
    } else if (!std::ranges::all_of(rebuilt, [](float value) { return std::isfinite(value); })) {
        // One value that isn't finite leaves all three channels as they were.
        return;
    }
    using Sample = typename Pixel::Sample;
    pixel.r = static_cast<Sample>(rebuilt[0]);
    pixel.g = static_cast<Sample>(rebuilt[1]);
    pixel.b = static_cast<Sample>(rebuilt[2]);
}

}  // namespace

template <class Pixel>
void ReplaceBadPixelsZt6(FPixmapTemplate<Pixel>& picture, std::span<const FBadPixelZt6> defects,
                         const DefectSelection& selection) {
    for (size_t i = 0; i < defects.size(); ++i) {
        const FBadPixelZt6& defect = defects[i];
        const FPoint at = selection.Place(defect);
        const uint32_t mask = selection.Mask(i, defect.NeighbourMask()), bad = defect.ChannelCode();
        if (at.GetX() < 2 || at.GetX() > picture.GetCols() - 2 || at.GetY() < 2 || at.GetY() > picture.GetRows() - 2 ||
            defect.DefectClass() < selection.badness || bad == 0 || bad > 7)
            continue;
        Values<Pixel> sums{};
        const int count = SumUp(picture, at.GetX(), at.GetY(), mask, sums);
        // An empty mask leaves the pixel alone, and keeps Rebuild from dividing by 0.
        if (count > 0) Rebuild(*picture.PixelAt(at.GetX(), at.GetY()), sums, count, bad);
    }
}
template void ReplaceBadPixelsZt6(FPixmapTemplate<FPixelClass48SRGB>&, std::span<const FBadPixelZt6>,
                                  const DefectSelection&);
template void ReplaceBadPixelsZt6(FPixmapTemplate<FPixelClassFlt32RGB>&, std::span<const FBadPixelZt6>,
                                  const DefectSelection&);

}  // namespace FPixelProc2
