/*
 * Three filters pull specks back into the range of their surroundings, and a fourth function fills
 * clusters of bad pixels from similar places. The filters judge every pixel by a copy taken before
 * the first write, so the order of the pixels does not matter. The cluster repair reads the
 * picture it writes: a filled pixel helps to match the next one, so the order of its targets is
 * part of the result. They all write through a const picture, whose pixels stay writable.
 */
#pragma once

#include <algorithm>
#include <array>
#include <cfloat>
#include <cmath>
#include <functional>
#include <span>
#include <vector>

#include "Library/lib_PixelProc2/Src/CameraData/DefectRecords.h"
#include "Library/lib_PixelProc2/Src/Color/FColorMatrix.h"
#include "Library/lib_PixelProc2/Src/Parameters/NoiseModels.h"
#include "Library/lib_Util/Src/FRect.h"
#include "tests/kit/Pictures.h"

// The large loops of the defect repair pixel by pixel: what the fast ones must equal, and what they are measured by.

namespace plain {

using Chroma = FPixmapTemplate<FPixelClassFlt32RGB>;
using Blue = FPixmapTemplate<FPixelClassFlt32Mono>;
using Marks = FPixmapTemplate<FPixelClass8Mono>;
using FPixelProc2::ColorNoiseModel;
using FPixelProc2::NoiseModel;

// The deviation that still passes as noise. With c0 = 100, c1 = 1 and c2 = 0, a value of -44 gives
// the root of 144, which is 12; without the absolute value it would give the root of 56.
inline float Tolerance(const NoiseModel& n, float v) { return std::sqrt(n.c0 + n.c1 * std::fabs(v) + n.c2 * (v * v)); }

template <class Pixel>
std::vector<Pixel> Copy(const FPixmapTemplate<Pixel>& picture) {
    // Takes the buffer as rows without gaps, which is why the callers find a pixel at y * cols +
    // x.
    return {picture.GetBuffer(), picture.GetBuffer() + picture.GetCols() * picture.GetRows()};
}

// The samples around a pixel in ascending order, without itself.
template <class At>
std::vector<float> Around(int reach, const At& at) {
    // Gives 8 values for a reach of 1 and 24 for a reach of 2; the fixed indices of the callers,
    // such as 7 and 23, rest on these counts.
    std::vector<float> values;
    for (int dy = -reach; dy <= reach; ++dy)
        for (int dx = -reach; dx <= reach; ++dx)
            if (dx != 0 || dy != 0) values.push_back(at(dx, dy));
    std::ranges::sort(values);
    return values;
}

// The last row and column of the area, which counts in blue pixels, belong to it.
inline void DespeckleBlue(const Blue& plane, const NoiseModel& noise, FRect area) {
    const std::vector<FPixelClassFlt32Mono> before = Copy(plane);
    const int cols = plane.GetCols();
    // Keeps the window of 5 x 5 inside the plane although the right and bottom bounds are
    // included: with 20 columns x ends at 17 and reads up to 19.
    area.Set(std::max(area.GetLeft(), 3), std::max(area.GetTop(), 3), std::min(area.GetRight(), cols - 3),
             std::min(area.GetBottom(), plane.GetRows() - 3));
    for (int y = area.GetTop(); y <= area.GetBottom(); ++y) {
        for (int x = area.GetLeft(); x <= area.GetRight(); ++x) {
            auto at = [&](int dx, int dy) { return before[(y + dy) * cols + x + dx].v; };
            const float v = at(0, 0);
            // In the rows above and below, columns outside the area are replaced by its border
            // column, so a sample can count twice there. The pixel's own row is read as it is,
            // even beyond the area.
            std::vector<float> close = Around(1, [&](int dx, int dy) {
                return at(dy == 0 ? dx : std::clamp(x + dx, area.GetLeft(), area.GetRight()) - x, dy);
            });
            float high = close[7], low = close[0], darkest = std::min(low, v);
            // In bright places the eight neighbours alone set the range, cut at 16383. In darker
            // ones the 24 samples of the wider window narrow it further.
            if (darkest >= 576) {
                high = std::min(high, 16383.0f);
                low = std::min(low, 16383.0f);
            } else {
                std::vector<float> ring = Around(2, at);
                // Below 288 the third highest and third lowest count, otherwise the second, so two
                // other specks, or one, cannot widen the range.
                size_t rank = darkest < 288 ? 2 : 1;
                high = std::min(high, ring[23 - rank]);
                low = std::max(low, ring[rank]);
            }
            float edge = v > high ? high : low;
            if (v >= low && v <= high) continue;
            // The quadratic part takes the product of limit and value in place of a square. The
            // floor of zero keeps a negative sum from reducing c0.
            float tolerance = std::sqrt(noise.c0 + std::max(0.0f, noise.c1 * edge + noise.c2 * edge * v));
            // The difference must exceed the tolerance; the pixel then gets the nearer limit
            // itself, not a mean.
            if (tolerance < std::fabs(v - edge)) *plane.PixelAt(x, y) = edge;
        }
    }
}

inline void DespeckleChroma(const Chroma& picture, const ColorNoiseModel& noise, const Marks* marks,
                            const FColorMatrix& colors, bool longExposure) {
    static constexpr FColorMatrix kToYuv(0.299, 0.587, 0.114, -0.14713, -0.28886, 0.436, 0.615, -0.51499, -0.10001);
    static constexpr FColorMatrix kFromYuv(1, 0, 1.13983, 1, -0.39465, -0.5806, 1, 2.03211, 0);
    // The way back undoes the two steps in reverse order: first out of YUV, then through the
    // inverse of the colour matrix.
    const FColorMatrix toYuv = kToYuv * colors, fromYuv = FColorMatrixUtils::CalculateInverse(colors) * kFromYuv;
    const std::vector<FPixelClassFlt32RGB> before = Copy(picture);
    const int cols = picture.GetCols(), rows = picture.GetRows();
    const NoiseModel models[] = {noise.r, noise.g, noise.b};
    for (int y = 2; y < rows - 2; ++y) {
        for (int x = 2; x < cols - 2; ++x) {
            auto marked = [&](int dx, int dy) { return marks && *marks->PixelAt(x + dx, y + dy) != 0; };
            auto at = [&](int dx, int dy) { return &before[(y + dy) * cols + x + dx].r; };
            // Marked pixels are neither changed here nor, with one exception below, used to judge
            // others. Without marks every pixel takes part.
            if (marked(0, 0)) continue;
            std::vector<float> around[3];
            std::vector<FColorFloat32> yuv;
            for (int dy = -2; dy <= 2; ++dy) {
                for (int dx = -2; dx <= 2; ++dx) {
                    if (dx == 0 && dy == 0) continue;
                    bool counts = !marked(dx, dy);
                    // Unless the exposure is long, the upper left corner counts even when marked,
                    // so the lists then hold at least one value.
                    for (int c = 0; c < 3; ++c)
                        if (counts || (!longExposure && dx == -2 && dy == -2)) around[c].push_back(at(dx, dy)[c]);
                    if (counts && std::abs(dx) < 2 && std::abs(dy) < 2)
                        yuv.push_back(toYuv * FColorFloat32(at(dx, dy)[0], at(dx, dy)[1], at(dx, dy)[2]));
                }
            }
            // For long exposures the second highest and second lowest samples are the limits, so a
            // single outlier among the neighbours is passed over; this takes at least two samples.
            size_t rank = longExposure ? 1 : 0;
            if (around[0].size() <= rank) continue;
            float above = 0, below = 0, tolerance = 0, high[3], low[3], alone[3];
            bool changes = false;
            for (int c = 0; c < 3; ++c) {
                std::ranges::sort(around[c]);
                high[c] = around[c][around[c].size() - 1 - rank];
                low[c] = around[c][rank];
                float v = alone[c] = at(0, 0)[c], limit = Tolerance(models[c], v);
                // The excess is summed over the channels and compared with the summed tolerances.
                // A channel inside its range adds a negative amount: excesses of 50, 20 and -30
                // make 40, which does not pass a total tolerance of 45.
                above += v - high[c];
                below += low[c] - v;
                tolerance += limit;
                // A channel more than ten times its own tolerance outside is replaced by itself,
                // which catches a speck in one colour that the sums would miss.
                if (longExposure && v - high[c] > 10 * limit) alone[c] = high[c], changes = true;
                if (longExposure && low[c] - v > 10 * limit) alone[c] = low[c], changes = true;
            }
            // The sums go first and replace all three channels, also those within their range;
            // only the last choice keeps the channels that were in order.
            const float* chosen = above > tolerance ? high : below > tolerance ? low : changes ? alone : nullptr;
            if (!chosen) continue;
            FColorFloat32 pulled(chosen[0], chosen[1], chosen[2]), checked = toYuv * pulled;
            // Green and blue hold the two colour differences here. They are held to the range of
            // the unmarked direct neighbours, so that limits taken from different pixels do not
            // make up a colour of their own; the brightness in red stays. If the way back is not
            // finite, the pulled colour is used as it is.
            if (!yuv.empty()) {
                auto [minU, maxU] = std::ranges::minmax(yuv, {}, &FColorFloat32::g);
                auto [minV, maxV] = std::ranges::minmax(yuv, {}, &FColorFloat32::b);
                checked.g = std::clamp(checked.g, minU.g, maxU.g);
                checked.b = std::clamp(checked.b, minV.b, maxV.b);
                checked = fromYuv * checked;
                if (IsFinite(checked)) pulled = checked;
            }
            *picture.PixelAt(x, y) = pulled;
        }
    }
}

inline void DespeckleDarkPairs(const Blue& plane, const NoiseModel& noise, float least) {
    const std::vector<FPixelClassFlt32Mono> before = Copy(plane);
    const int cols = plane.GetCols(), rows = plane.GetRows();
    // Looks at pairs of pixels one above the other, starting on even rows. The lower one is filled
    // from as far as row y + 3, so y ends at rows - 4.
    for (int y = 2; y < rows - 3; y += 2) {
        for (int x = 2; x < cols - 2; ++x) {
            auto at = [&](int dx, int dy) { return before[(y + dy) * cols + x + dx].v; };
            const float top = at(0, 0), bottom = at(0, 1);
            const float ring = std::min({at(-1, -1), at(0, -1), at(1, -1), at(-1, 0), at(1, 0), at(-1, 1), at(1, 1),
                                         at(-1, 2), at(0, 2), at(1, 2)});
            // Both pixels must be darker than the darkest of their ten neighbours, by more than
            // the given least and their own tolerance, and nearly equal to each other.
            if (!(ring - top > least && ring - top > Tolerance(noise, top) && ring - bottom > least &&
                  ring - bottom > Tolerance(noise, bottom) && std::fabs(top - bottom) < 3 * Tolerance(noise, top)))
                continue;
            bool alone = false;
            // Nearer to the border the window of 11 x 11 does not fit, and the pair is repaired
            // without this check.
            if (x >= 5 && x + 5 <= cols - 1 && y >= 5 && y + 6 <= rows - 1) {
                for (int down : {0, 1}) {
                    std::vector<float> window;
                    for (int dy = down - 5; dy <= down + 5; ++dy)
                        for (int dx = -5; dx <= 5; ++dx)
                            if (dx != 0 || dy < 0 || dy > 1) window.push_back(at(dx, dy));
                    std::ranges::sort(window);
                    // The pair itself is not in the window. If even the second darkest of the
                    // other 119 samples is within the tolerance of a pixel or below it, such dark
                    // values belong to the picture and the pair stays.
                    alone |= window[1] - at(0, down) <= Tolerance(noise, at(0, down));
                }
            }
            if (alone) continue;
            // Both measure how far a sample stands out from its two neighbours, two pixels away
            // from the pair. A thin upright line through the pair shows in the rows above and
            // below, making ends large, and the gap is then filled along it from above and below;
            // otherwise from left and right.
            float sides = std::fabs((2 * at(2, 0) - at(2, -1) - at(2, 1)) + (2 * at(-2, 0) - at(-2, -1) - at(-2, 1)));
            float ends = std::fabs((2 * at(0, -2) - at(-1, -2) - at(1, -2)) + (2 * at(0, 2) - at(-1, 2) - at(1, 2)));
            for (int down : {0, 1}) {
                std::vector<float> block = Around(1, [&](int dx, int dy) { return at(dx, dy + down); });
                block.push_back(at(0, down));
                std::ranges::sort(block, std::greater());
                // The distance of two keeps either pixel from being filled with the other. The
                // third highest of the 3 x 3 block around it, itself included, caps the result.
                float filled =
                    ends >= sides ? (at(0, down - 2) + at(0, down + 2)) * 0.5f : (at(-2, down) + at(2, down)) * 0.5f;
                *plane.PixelAt(x, y + down) = std::min(filled, block[2]);
            }
        }
    }
}

// One cluster whose table position is (x, y) in the picture; a bad pixel is {x, y, bad channels as bits from the last}.
template <class Pixel, int size>
void RepairCluster(const FPixmapTemplate<Pixel>& picture, int x, int y, int width, int height, int margin,
                   std::span<const std::array<int, 3>> bad) {
    constexpr int channels = sizeof(Pixel) / sizeof(float), reach = size / 2;
    // The window is the cluster with its margin, cut to the picture; right and bottom are
    // included. Targets and the centres of source patches both come from it.
    const int left = std::max(0, x - margin), top = std::max(0, y - margin);
    const int right = std::min(picture.GetCols() - 1, x + width + margin);
    const int bottom = std::min(picture.GetRows() - 1, y + height + margin);
    const int cols = right - left + 1;
    std::vector<std::array<float, channels>> weights(static_cast<size_t>(cols * (bottom - top + 1)));
    for (auto& weight : weights) weight.fill(1);
    auto weightAt = [&](int px, int py) -> auto& {
        return weights[static_cast<size_t>((py - top) * cols + px - left)];
    };
    auto at = [&](int px, int py) { return reinterpret_cast<float*>(picture.PixelAt(px, py)); };
    // With three channels a code of 4 marks the first, 2 the second and 1 the third. A weight of 0
    // stands for a bad sample.
    for (auto [bx, by, code] : bad)
        for (int c = 0; c < channels; ++c)
            if (code >> (channels - 1 - c) & 1) weightAt(bx, by)[static_cast<size_t>(c)] = 0;
    // The state before any repair. Sources are judged by it, so a filled pixel is never copied on
    // as the centre of a patch.
    const auto listed = weights;

    struct Target {
        int score, x, y;
    };
    std::vector<Target> targets;
    for (int py = top; py <= bottom; ++py) {
        for (int px = left; px <= right; ++px) {
            if (std::ranges::count(weightAt(px, py), 0.0f) == 0) continue;
            int score = 0;
            // Counts the good samples in the 5 x 5 around the target: 72 for a lone pixel bad in
            // three channels. Pixels in the first two columns or rows of the window score 0.
            for (int k = 0; k < 25 && px - left >= 2 && py - top >= 2; ++k) {
                int nx = px - 2 + k % 5, ny = py - 2 + k / 5;
                if (nx <= right && ny <= bottom) score += static_cast<int>(std::ranges::count(weightAt(nx, ny), 1.0f));
            }
            targets.push_back({score, px, py});
        }
    }
    // Targets with the most good samples around them go first and then support the others; the
    // stable sort keeps equal ones in reading order.
    std::ranges::stable_sort(targets, std::greater(), &Target::score);

    for (auto [score, tx, ty] : targets) {
        // The patch around the target must lie within the window, since weights exist only there;
        // a target too close to its border is left as it is.
        if (tx - left < reach || ty - top < reach || tx > right - reach || ty > bottom - reach) continue;
        float best = FLT_MAX, value[channels] = {};
        for (int cy = top + 1; cy <= bottom - 2; ++cy) {
            for (int cx = left + 1; cx <= right - 2; ++cx) {
                // A source may lie near the window's border, as its patch may reach beyond it, but
                // not off the picture. The 3 x 3 around its centre must be free of listed samples.
                bool valid = cx >= reach && cy >= reach;
                for (int k = 0; k < 9; ++k)
                    valid &= std::ranges::count(
                                 listed[static_cast<size_t>((cy - 1 + k / 3 - top) * cols + cx - 1 + k % 3 - left)],
                                 0.0f) == 0;
                for (int turn = 0; turn < 6 && valid; ++turn) {
                    float distance = 0;
                    for (int i = 0; i < size; ++i) {
                        for (int j = 0; j < size; ++j) {
                            // Pairs of row and column for six positions of the patch: as it is,
                            // turned, flipped, mirrored and turned by half. With n = 4 the second
                            // takes row 0, column 1 to row 3, column 0. The third swaps rows and
                            // columns at size 5, but is a quarter turn at other sizes.
                            const int n = size - 1, turned[6][2] = {{i, j},     {n - j, i}, {j, size == 5 ? i : n - i},
                                                                    {n - i, j}, {i, n - j}, {n - i, n - j}};
                            int fx = tx - reach + turned[turn][1], fy = ty - reach + turned[turn][0];
                            for (int c = 0; c < channels; ++c) {
                                // A bad sample in the target's patch has weight 0 and adds
                                // nothing, so only known and already filled samples decide.
                                float weight = weightAt(fx, fy)[static_cast<size_t>(c)];
                                distance +=
                                    std::fabs(weight * at(cx - reach + j, cy - reach + i)[c] - weight * at(fx, fy)[c]);
                            }
                        }
                    }
                    // Only a smaller distance wins, so among equals the first in reading order and
                    // turn stays. All channels are copied from it, also where only one was bad.
                    if (distance < best) {
                        best = distance;
                        std::copy_n(at(cx, cy), channels, value);
                    }
                }
            }
        }
        std::copy_n(value, channels, at(tx, ty));
        // From here on the filled pixel counts as known when later targets are matched.
        weightAt(tx, ty).fill(1);
    }
}

}  // namespace plain
