#include "Library/lib_PixelProc2/Src/BadPixelZt7/BlueDespeckle.h"

#include <algorithm>
#include <cfloat>

#include "Library/lib_PixelProc2/Src/BadPixelZt7/FilterInPlace.h"
#include "Library/lib_PixelProc2/Src/MXDCompose/FrameNoise.h"
#include "Library/lib_PixelProc2/Src/Work/Lanes.h"
#include "Library/lib_Threading/Src/FHiResTimer.h"
#include "Library/lib_Util/Src/FDebug.h"

namespace FPixelProc2 {

namespace {

using Plane = FPixmapTemplate<FPixelClassFlt32Mono>;

// Eight pixels side by side among their neighbours.
struct Block {
    const float* at;  // the first one
    ptrdiff_t line;   // from there to the pixel below
    int x, y, count;  // those behind `count` mean nothing
    Float8 v;

    Float8 Beside(int dx, int dy) const { return LoadFloat8(at + dy * line + dx); }
};

struct Range {
    Float8 high, low;

    void Include(Float8 v) {
        high = Max8(high, v);
        low = Min8(low, v);
    }
};

// Pulls the pixels in an area, its last row and column included, back to the edge of their range. `getRange(block)`
// tells it, `isSpeck(block, edge, distance)` which of those outside are too far out.
template <class GetRange, class IsSpeck>
void PullIntoRange(Plane& plane, const FRect& area, int reach, const GetRange& getRange, const IsSpeck& isSpeck) {
    FHiResTimer timer;
    timer.Start();
    auto pullRow = [&](const PaddedPlanes& planes, int y, FPixelClassFlt32Mono* row) {
        for (int x = area.GetLeft(); x <= area.GetRight(); x += 8) {
            const float* at = planes.Row(0, y) + x;
            Block block{at, planes.GetLine(), x, y, std::min(8, area.GetRight() + 1 - x), LoadFloat8(at)};
            Range range = getRange(block);
            Int8 above = block.v > range.high, outside = above | (block.v < range.low);
            Float8 edge = above ? range.high : range.low;
            Float8 distance = above ? block.v - range.high : range.low - block.v;
            Int8 specks = outside & isSpeck(block, edge, distance);
            StoreFloat8(&row[x].v, specks ? edge : block.v, block.count);
        }
    };
    FilterInPlace(plane, area.GetTop(), area.GetBottom(), reach, pullRow);
    FDebugPrintf("DespeckleBlueZt7() Threaded Time: %gs\n", timer.Elapsed());
}

// Of the eight neighbours; above and below only those in the columns from first to last.
[[gnu::always_inline]] inline Range GetClosestRange(const Block& block, int first, int last) {
    Range range{block.Beside(-1, 0), block.Beside(-1, 0)};
    range.Include(block.Beside(1, 0));
    for (int dy : {-1, 1}) {
        Float8 left = block.Beside(-1, dy), middle = block.Beside(0, dy), right = block.Beside(1, dy);
        if (block.x == first) left[0] = middle[0];
        if (last - block.x < 8) right[last - block.x] = middle[last - block.x];
        range.Include(left);
        range.Include(middle);
        range.Include(right);
    }
    return range;
}

template <class IsSpeck>
void PullIntoRange(Plane& plane, const IsSpeck& isSpeck) {
    const int last = plane.GetCols() - 1;
    PullIntoRange(
        plane, {1, 1, last - 1, plane.GetRows() - 2}, 1,
        [=](const Block& block) { return GetClosestRange(block, 0, last); }, isSpeck);
}

// In dark places specks of several pixels don't hide each other: there the range leaves out the highest and lowest of
// the 24 pixels around, and where it is darker still the two highest and lowest.
constexpr float kDark = 576, kDarker = 288, kLimit = 16383;

void NarrowInTheDark(const Block& block, Range& range) {
    const Float8 darkest = Min8(range.low, block.v), limit = AllFloat8(kLimit);
    const Int8 dark = darkest < kDark, darker = darkest < kDarker;
    // Elsewhere levels end at the limit, also for a dark pixel among brighter ones.
    const Range light = {Min8(range.high, limit), Max8(Min8(range.low, limit), -limit)};
    if (!Any8(dark)) {
        range = light;
        return;
    }

    Float8 high[3] = {AllFloat8(-FLT_MAX), AllFloat8(-FLT_MAX), AllFloat8(-FLT_MAX)};
    Float8 low[3] = {AllFloat8(FLT_MAX), AllFloat8(FLT_MAX), AllFloat8(FLT_MAX)};
    for (int dy = -2; dy <= 2; ++dy) {
        for (int dx = -2; dx <= 2; ++dx) {
            if (dx == 0 && dy == 0) continue;
            Float8 higher = block.Beside(dx, dy), lower = higher;
            for (int rank = 0; rank < 3; ++rank) {
                Float8 displaced = Min8(high[rank], higher);
                high[rank] = Max8(high[rank], higher);
                higher = displaced;
                displaced = Max8(low[rank], lower);
                low[rank] = Min8(low[rank], lower);
                lower = displaced;
            }
        }
    }
    range.high = dark ? Min8(range.high, darker ? high[2] : high[1]) : light.high;
    range.low = dark ? Max8(range.low, darker ? low[2] : low[1]) : light.low;
}

}  // namespace

void DespeckleBlueZt7(Plane& plane, const NoiseModel& noise, float threshold, const FRect& area, EImageSize imageSize) {
    constexpr int kMargin = 3;
    const int scale = imageSize == IMAGE_SIZE_LOW ? 1 : 2;  // blue pixels a chroma pixel
    const FRect inside(std::max(scale * area.GetLeft(), kMargin), std::max(scale * area.GetTop(), kMargin),
                       std::min(scale * area.GetRight(), plane.GetCols() - kMargin),
                       std::min(scale * area.GetBottom(), plane.GetRows() - kMargin));
    auto getRange = [&](const Block& block) {
        Range range = GetClosestRange(block, inside.GetLeft(), inside.GetRight());
        NarrowInTheDark(block, range);
        return range;
    };
    PullIntoRange(plane, inside, 2, getRange, [&](const Block& block, Float8 edge, Float8 distance) {
        Float8 shot = noise.c1 * edge + noise.c2 * edge * block.v;
        return threshold * Sqrt8(noise.c0 + Max8(shot, Float8{})) < distance;
    });
}

void DespeckleBlueZt7(Plane& plane, const NoiseModel& noise, float threshold, const Plane* gains) {
    PullIntoRange(plane, [&](const Block& block, Float8, Float8 distance) {
        Float8 level = Max8(block.v, Float8{});
        if (gains) {
            Float8 gain{};
            for (int i = 0; i < block.count; ++i) gain[i] = *gains->PixelAt(block.x + i, block.y);
            level *= gain;
            distance *= gain;
        }
        return threshold * Sqrt8(noise.Variance(level)) < distance;
    });
}

void DespeckleBlueZt7(Plane& plane, const NoiseModelOf<double>& noise, float threshold, const PresentFrames& frames) {
    PullIntoRange(plane, [&](const Block& block, Float8, Float8 distance) {
        const Int8 outside = distance > 0;
        if (!Any8(outside)) return outside;
        return outside & (threshold * Sqrt8(CalculateNoiseVar(Max8(block.v, Float8{}), noise, frames)) < distance);
    });
}

}  // namespace FPixelProc2
