/*
 * Compares highlight pixels with their eight neighbours and replaces those that stand out.
 * Zt7HPRemoval and Zt7HPRemovalLowRes wrap the picture in a sample type and run
 * RemoveHighlightPixels, which clamps the pixels and marks ghosts in the ghost map, then has the
 * map filled and the ghosts removed. Its answer decides whether the pattern is removed as well;
 * that step comes last because it needs the finished map. Zt7HPRemoval_MXD stands apart: it uses
 * no ghost map and copies a similar pixel from nearby.
 */
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/HighlightPixelRemoval.h"

#include <algorithm>
#include <cmath>

#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/GhostMap.h"
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/GhostPattern.h"

using FPixelProc2::ColorNoiseModel;
using FPixelProc2::NoiseModel;
using Map = FPixmapTemplate<FPixelClass8Mono>;

namespace {

// One noise model for each sample, in the order in which Samples::Read returns them.
template <class Samples>
using Noise = std::array<NoiseModel, Samples::kCount>;

// The root of a quadratic noise model at level `v`. The linear term takes `size` instead, so the
// caller decides whether the sign counts there. The absolute value keeps the root real when the
// sum is negative.
float Deviation(const NoiseModel& noise, float v, float size) {
    return std::sqrt(std::fabs(noise.c0 + noise.c1 * size + noise.c2 * v * v));
}

// Answers whether it is a ghost.
template <class Samples>
bool RemoveHighlightPixel(const Samples& samples, int x, int y, const Noise<Samples>& noise, bool saturated,
                          bool saturatedToMaximum) {
    typename Samples::Values values = samples.Read(x, y), most, least;
    most.fill(-INFINITY), least.fill(INFINITY);
    for (int j = y - 1; j <= y + 1; ++j)
        for (int i = x - 1; i <= x + 1; ++i) {
            if (i == x && j == y) continue;
            const typename Samples::Values near = samples.Read(i, j);
            for (int c = 0; c < Samples::kCount; ++c) {
                most[c] = std::max(most[c], near[c]);
                least[c] = std::min(least[c], near[c]);
            }
        }

    int brighter = 0;
    for (int c = 0; c < Samples::kCount; ++c) brighter += values[c] > most[c];
    // Judged on the values as read, before clamping, and without a margin for noise. With a blue
    // plane, red, green and three of the four blue samples must exceed their brightest neighbour.
    const bool ghost = values[0] > most[0] && values[1] > most[1] && brighter >= Samples::kBrighterInGhosts;

    for (int c = 0; c < Samples::kCount; ++c) {
        const float v = values[c], size = c < Samples::kChroma ? v : std::fabs(v);
        const float deviation = Deviation(noise[c], v, size);
        // With neighbours from 100 to 120 and a deviation of 5, 130 becomes 120, 123 stays and 90
        // becomes 100. A clipped pixel under `saturatedToMaximum` takes the largest neighbour even
        // if it lay within the range.
        if ((saturated && saturatedToMaximum) || v - most[c] > deviation)
            values[c] = most[c];
        else if (least[c] - v > deviation)
            values[c] = least[c];
    }
    // Here only the blue plane gets the clamped values; the chroma pixel, with its mean blue,
    // keeps its colour.
    if (saturated && !saturatedToMaximum)
        samples.WriteBlue(x, y, values);
    else
        samples.Write(x, y, values);
    return ghost;
}

// Highlight pixels are never neighbours, so each sees its surroundings as they were. Answers whether there are many
// ghosts anywhere.
template <class Samples>
bool RemoveHighlightPixels(const Samples& samples, const Map& saturated, Map& ghostMap, const Noise<Samples>& noise,
                           bool saturatedToMaximum) {
    const int cols = ghostMap.GetCols(), rows = ghostMap.GetRows();
    // Bands do not disturb each other: picture samples are written only in rows that are multiples
    // of 4, and the rows read above and below are never written here, even if they belong to
    // another band.
    ForRowBands(static_cast<uint32_t>(rows), NumSysCores(), [&](int first, int last) {
        for (int y = first; y <= last; ++y) {
            FPixelClass8Mono* ghosts = ghostMap.GetRowPtr(y);
            std::fill(ghosts, ghosts + cols, FPixelClass8Mono{0});
            if (y == 0 || y % kHighlightPixelRows != 0 || y >= rows - 1) continue;
            for (int x = kHighlightPixelCols; x < cols - 1; x += kHighlightPixelCols) {
                const bool clips = *saturated.PixelAt(x, y) == 1;
                // Nothing would be written for such a pixel without a blue plane, so it is not
                // marked as a ghost either.
                if (clips && !saturatedToMaximum && !Samples::kHasBluePlane) continue;
                ghosts[x] = RemoveHighlightPixel(samples, x, y, noise, clips, saturatedToMaximum) ? kGhost : 0;
            }
        }
    });
    const bool many = FillGhostMap(ghostMap);
    Zt7GhostRemoval(samples, ghostMap);
    return many;
}

bool IsHighlightPixel(int x, int y, int cols) {
    return x > 0 && y > 0 && x % kHighlightPixelCols == 0 && y % kHighlightPixelRows == 0 && x < cols - 1;
}

// Whether some neighbour is alike in each channel, not necessarily the same one in all.
bool HasAlikeNeighbours(const ChromaSamples& chroma, int x, int y, const Noise<ChromaSamples>& noise) {
    const ChromaSamples::Values own = chroma.Read(x, y);
    ChromaSamples::Values least;
    least.fill(INFINITY);
    for (int i = 0; i < 9; ++i) {
        const ChromaSamples::Values near = chroma.Read(x - 1 + i % 3, y - 1 + i / 3);
        // Index 4 is the pixel itself; its difference of 0 would make every pixel seem alike.
        for (int c = 0; c < 3 && i != 4; ++c) least[c] = std::min(least[c], std::fabs(near[c] - own[c]));
    }
    // Negated so that a deviation that is no number counts as unlike.
    for (int c = 0; c < 3; ++c)
        if (!(least[c] < Deviation(noise[c], own[c], own[c]))) return false;
    return true;
}

// Sums the differences over the eight neighbours and three channels. The centres are left out,
// since one of them is the pixel in doubt. Both positions must lie at least one pixel inside the
// picture.
float CompareSurroundings(const ChromaSamples& chroma, int x, int y, int otherX, int otherY) {
    float difference = 0;
    for (int i = 0; i < 9; ++i) {
        if (i == 4) continue;
        const ChromaSamples::Values a = chroma.Read(x - 1 + i % 3, y - 1 + i / 3);
        const ChromaSamples::Values b = chroma.Read(otherX - 1 + i % 3, otherY - 1 + i / 3);
        for (int c = 0; c < 3; ++c) difference += std::fabs(a[c] - b[c]);
    }
    return difference;
}

void CorrectHLPixel(const FullSamples& samples, int x, int y, int radius, bool saturated) {
    const ChromaSamples chroma{samples.chroma};
    const int cols = samples.chroma.GetCols(), rows = samples.chroma.GetRows();
    const ChromaSamples::Values own = chroma.Read(x, y);
    float least = INFINITY;
    int bestX = x, bestY = y;
    for (int j = std::max(y - radius, 1); j <= std::min(y + radius, rows - 2); ++j)
        for (int i = std::max(x - radius, 1); i <= std::min(x + radius, cols - 2); ++i) {
            // This also rules out the pixel itself, which would win with a difference of 0.
            if (IsHighlightPixel(i, j, cols)) continue;
            const ChromaSamples::Values other = chroma.Read(i, j);
            bool near = saturated;
            // One channel within half of the pixel's own level is enough: a red of 100 admits 50
            // to 150. For a clipped pixel `near` is already true, so every candidate is compared.
            for (int c = 0; c < 3; ++c) near |= std::fabs(other[c] - own[c]) <= 0.5f * own[c];
            const float difference = near ? CompareSurroundings(chroma, x, y, i, j) : INFINITY;
            // The first of equals wins. If no candidate qualifies, the best position is still the
            // pixel itself, which is then written back unchanged.
            if (difference < least) least = difference, bestX = i, bestY = j;
        }
    *samples.chroma.PixelAt(x, y) = *samples.chroma.PixelAt(bestX, bestY);
    samples.WriteBlue(x, y, samples.Read(bestX, bestY));
}

}  // namespace

void Zt7HPRemoval_MXD(FPixmapTemplate<FPixelClassFlt32RGB>& chroma, FPixmapTemplate<FPixelClassFlt32Mono>& blue,
                      const Map& saturated, const ColorNoiseModel& chromaNoise) {
    constexpr int kRadius = 5;
    const Noise<ChromaSamples> noise = {chromaNoise.r, chromaNoise.g, chromaNoise.b};
    // Stays in one thread: the surroundings compared can include the highlight pixel four rows
    // above, already corrected, so the result depends on the order of rows.
    for (int y = 2 * kHighlightPixelRows; y < chroma.GetRows() - kRadius; y += kHighlightPixelRows)
        for (int x = kHighlightPixelCols; x < chroma.GetCols() - kRadius; x += kHighlightPixelCols)
            if (!HasAlikeNeighbours(ChromaSamples{chroma}, x, y, noise))
                CorrectHLPixel(FullSamples{chroma, blue}, x, y, kRadius, *saturated.PixelAt(x, y) != 0);
}

void Zt7HPRemoval(FPixmapTemplate<FPixelClassFlt32RGB>& chroma, FPixmapTemplate<FPixelClassFlt32Mono>& blue,
                  const Map& saturated, Map& ghostMap, const ColorNoiseModel& chromaNoise, const NoiseModel& blueNoise,
                  bool saturatedToMaximum, MEM_INFO& memory) {
    const FullSamples samples{chroma, blue};
    // The blue model of the chroma picture is not needed, because blue is judged by its four
    // samples in the blue plane.
    const Noise<FullSamples> noise = {chromaNoise.r, chromaNoise.g, blueNoise, blueNoise, blueNoise, blueNoise};
    if (RemoveHighlightPixels(samples, saturated, ghostMap, noise, saturatedToMaximum)) {
        Zt7RemoveGhostPattern(samples, ghostMap, memory);
    }
}

void Zt7HPRemovalLowRes(FPixmapTemplate<FPixelClassFlt32RGB>& chroma, const Map& saturated, Map& ghostMap,
                        const ColorNoiseModel& chromaNoise, bool saturatedToMaximum) {
    const Noise<ChromaSamples> noise = {chromaNoise.r, chromaNoise.g, chromaNoise.b};
    if (RemoveHighlightPixels(ChromaSamples{chroma}, saturated, ghostMap, noise, saturatedToMaximum)) {
        Zt7RemoveGhostPatternLowRes(ghostMap);
    }
}
