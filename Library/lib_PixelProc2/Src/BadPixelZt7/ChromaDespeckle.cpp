/*
 * Finds specks in a three-channel picture and pulls them back to the edge of the range of their
 * neighbours. Each row goes through a coarse test of eight pixels at a time, and the suspects it
 * leaves are decided one by one in Pull(), which also leaves out marked neighbours and has the new
 * colour checked against the nearest ones. DespeckleZt7() picks one of two variants by the
 * exposure and runs it over the rows that have a full window.
 */
#include "Library/lib_PixelProc2/Src/BadPixelZt7/ChromaDespeckle.h"

#include <algorithm>
#include <array>
#include <cfloat>
#include <cstring>

#include "Library/lib_PixelProc2/Src/BadPixelZt7/ColorCheck.h"
#include "Library/lib_PixelProc2/Src/BadPixelZt7/FilterInPlace.h"
#include "Library/lib_PixelProc2/Src/BadPixelZt7/OrderStatistics.h"
#include "Library/lib_PixelProc2/Src/Work/Lanes.h"
#include "Library/lib_Threading/Src/FHiResTimer.h"
#include "Library/lib_Util/Src/FDebug.h"

namespace FPixelProc2 {

namespace {

// The window is 5 by 5 pixels, so two rows and two columns at each border are left as they are.
constexpr int kReach = 2;
constexpr float kSingleChannel = 10;  // times the noise, when a channel stands out alone

struct Offset {
    int x, y;
};
constexpr std::array<Offset, 4> kBeside = {{{-1, 0}, {1, 0}, {0, -1}, {0, 1}}};
constexpr std::array<Offset, 24> kAround = [] {
    std::array<Offset, 24> around{};
    for (int k = 0; k < 24; ++k) {
        // Place 12 is the pixel itself: k = 11 gives place 11, the offset (-1, 0), and k = 12
        // gives place 13, the offset (1, 0).
        int place = k < 12 ? k : k + 1;  // without the middle
        around[static_cast<size_t>(k)] = {place % 5 - kReach, place / 5 - kReach};
    }
    return around;
}();

// For long exposures the second highest and second lowest neighbour bound the range, so a single
// bright neighbour can't hide a speck, and a channel may stand out alone. Otherwise the extremes
// themselves are the bounds and just the sum over the channels decides.
template <bool longExposure>
class Despeckle {
public:
    Despeckle(const ColorNoiseModel& noise, float threshold, const FPixmapTemplate<FPixelClass8Mono>* marks,
              const FColorMatrix& colors)
        : m_aNoise{noise.r, noise.g, noise.b}, m_fThreshold(threshold), m_pMarks(marks), m_Check(colors) {}

    void FilterRow(const PaddedPlanes& planes, int y, int cols, FPixelClassFlt32RGB* row) const {
        const int end = cols - kReach;
        const std::vector<uint8_t> marked = MarkedColumns(y, cols);
        for (int x = kReach; x < end; x += 8) {
            // Near a mark all eight are suspects, because StandOut() doesn't know the marks and a
            // marked neighbour could hide a speck from it.
            Int8 suspects = ~Int8{};
            if (!IsMarkNear(marked, x)) {
                // Who doesn't stand out from a few doesn't stand out from all.
                suspects = StandOut(planes, x, y, kBeside);
                // More neighbours can only widen the range, so the cheap test with four never
                // drops a pixel that the test with 24 would keep.
                if (Any8(suspects)) suspects = StandOut(planes, x, y, kAround);
                if (!Any8(suspects)) continue;
            }
            // The last block may reach beyond the end: with 21 columns the blocks start at 2, 10
            // and 18, and the last one holds a single pixel.
            for (int i = 0; i < std::min(8, end - x); ++i) {
                if (suspects[i] == 0 || IsMarked(x + i, y)) continue;
                FColorFloat32 pixel = row[x + i], pulled = Pull(pixel, planes, x + i, y);
                // A result that isn't finite is dropped, and the old value stays.
                if (pulled != pixel && IsFinite(pulled)) row[x + i] = pulled;
            }
        }
    }

private:
    bool IsMarked(int x, int y) const { return m_pMarks && *m_pMarks->PixelAt(x, y) != 0; }

    // Whether a mark lies in each column of the rows that the window of row y covers.
    std::vector<uint8_t> MarkedColumns(int y, int cols) const {
        // The eight extra zeros let IsMarkNear() read past the last column: its furthest byte is x
        // + 9, and x is at most cols - 3.
        std::vector<uint8_t> marked(static_cast<size_t>(cols) + 8);
        for (int row = y - kReach; m_pMarks && row <= y + kReach; ++row) {
            const FPixelClass8Mono* marks = m_pMarks->GetRowPtr(row);
            for (int x = 0; x < cols; ++x) marked[static_cast<size_t>(x)] |= marks[x].v;
        }
        return marked;
    }
    // Whether the windows of the eight pixels from x on hold a mark.
    static bool IsMarkNear(const std::vector<uint8_t>& marked, int x) {
        // The two reads overlap and together cover the columns from x - 2 to x + 9, for x = 10
        // those from 8 to 19. That is what the windows of x to x + 7 span.
        uint64_t left, right;
        std::memcpy(&left, &marked[x - kReach], 8);
        std::memcpy(&right, &marked[x + kReach], 8);
        return (left | right) != 0;
    }

    // Which of eight pixels stand out from these neighbours.
    template <size_t Count>
    Int8 StandOut(const PaddedPlanes& planes, int x, int y, const std::array<Offset, Count>& neighbours) const {
        Float8 above{}, below{}, tolerance{};
        Int8 alone{};
        for (int c = 0; c < 3; ++c) {
            const float* at = planes.Row(c, y) + x;
            Float8 high = AllFloat8(-FLT_MAX), low = AllFloat8(FLT_MAX), secondHigh = high, secondLow = low;
#pragma GCC unroll 24
            for (const Offset& offset : neighbours) {
                Float8 neighbour = LoadFloat8(at + offset.y * planes.GetLine() + offset.x);
                // The seconds must be updated before the extremes, as they need the old ones. For
                // 5, 9, 7 the highest goes 5, 9, 9 and the second highest ends as 5, then 7.
                secondHigh = Max8(secondHigh, Min8(high, neighbour));
                secondLow = Min8(secondLow, Max8(low, neighbour));
                high = Max8(high, neighbour);
                low = Min8(low, neighbour);
            }
            if (longExposure) high = secondHigh, low = secondLow;

            Float8 v = LoadFloat8(at);
            Float8 channelTolerance = m_fThreshold * Sqrt8(m_aNoise[static_cast<size_t>(c)].Variance(Max8(v, -v)));
            // A channel inside its range adds a negative amount and so offsets the others:
            // excesses of 6, -1 and -1 sum to 4, which is above a tolerance of 1 per channel, 3 in
            // all.
            above += v - high;
            below += low - v;
            tolerance += channelTolerance;
            // The limit is ten times the channel's tolerance, which already contains the
            // threshold. With a tolerance of 1 a red excess of 12 is enough, however far the other
            // channels are inside their range.
            alone |= (v - high > kSingleChannel * channelTolerance) | (low - v > kSingleChannel * channelTolerance);
        }
        return (above > tolerance) | (below > tolerance) | (longExposure ? alone : Int8{});
    }

    // The pixel, or what it becomes if it is a speck.
    FColorFloat32 Pull(const FColorFloat32& pixel, const PaddedPlanes& planes, int x, int y) const {
        // Unmarked neighbours that touch the pixel; they serve the colour check, while the range
        // comes from the whole window.
        std::array<FColorFloat32, 8> ring;
        size_t ringCount = 0;
        float around[3][24];
        short count = 0;
        for (const Offset& offset : kAround) {
            // In a short exposure the first one counts even if it is marked.
            bool first = &offset == kAround.begin() && !longExposure;
            if (IsMarked(x + offset.x, y + offset.y) && !first) continue;
            for (int c = 0; c < 3; ++c) around[c][count] = planes.Row(c, y + offset.y)[x + offset.x];
            if (std::abs(offset.x) <= 1 && std::abs(offset.y) <= 1)
                ring[ringCount++] = {around[0][count], around[1][count], around[2][count]};
            ++count;
        }
        // A second highest value needs two neighbours; with fewer the pixel stays.
        if (count < (longExposure ? 2 : 1)) return pixel;

        auto high = [&](int c) {
            return longExposure ? FindSecondMax(around[c], count) : *std::max_element(around[c], around[c] + count);
        };
        auto low = [&](int c) {
            return longExposure ? FindSecondMin(around[c], count) : *std::min_element(around[c], around[c] + count);
        };
        FColorFloat32 highest(high(0), high(1), high(2)), lowest(low(0), low(1), low(2));
        FColorFloat32 tolerance(m_aNoise[0].Deviation(pixel.r), m_aNoise[1].Deviation(pixel.g),
                                m_aNoise[2].Deviation(pixel.b));
        tolerance *= m_fThreshold;

        auto sum = [](const FColorFloat32& color) { return color.r + color.g + color.b; };
        FColorFloat32 pulled = pixel;
        // The same test as in StandOut(), now without the marked neighbours. If the colour as a
        // whole stands out, all three channels move to the edge together; single channels are
        // looked at only if it doesn't.
        if (sum(pixel - highest) > sum(tolerance)) {
            pulled = highest;
        } else if (sum(lowest - pixel) > sum(tolerance)) {
            pulled = lowest;
        } else if (longExposure) {
            for (float FColorFloat32::*channel : {&FColorFloat32::r, &FColorFloat32::g, &FColorFloat32::b}) {
                float limit = kSingleChannel * tolerance.*channel;
                if (pixel.*channel - highest.*channel > limit) pulled.*channel = highest.*channel;
                if (lowest.*channel - pixel.*channel > limit) pulled.*channel = lowest.*channel;
            }
        }
        // An unchanged pixel skips the colour check, so FilterRow() sees it as equal and writes
        // nothing.
        return pulled == pixel ? pixel : m_Check.DoColorCheck({ring.data(), ringCount}, pulled);
    }

    std::array<NoiseModel, 3> m_aNoise;
    float m_fThreshold;
    // May be null, then nothing is marked. It is only pointed to, so the map has to outlive this
    // object.
    const FPixmapTemplate<FPixelClass8Mono>* m_pMarks;
    ColorCheck m_Check;
};

}  // namespace

void DespeckleZt7(FPixmapTemplate<FPixelClassFlt32RGB>& picture, const ColorNoiseModel& noise, float threshold,
                  const FPixmapTemplate<FPixelClass8Mono>* marks, const FColorMatrix& colors, bool longExposure) {
    FHiResTimer timer;
    timer.Start();
    // The two variants are different types, hence the generic parameter. FilterRow() is const and
    // keeps nothing from one row to the next.
    auto run = [&](const auto& despeckle) {
        FilterInPlace(picture, kReach, picture.GetRows() - 1 - kReach, kReach,
                      [&](const PaddedPlanes& planes, int y, FPixelClassFlt32RGB* row) {
                          despeckle.FilterRow(planes, y, picture.GetCols(), row);
                      });
    };
    if (longExposure)
        run(Despeckle<true>(noise, threshold, marks, colors));
    else
        run(Despeckle<false>(noise, threshold, marks, colors));
    FDebugPrintf("DespeckleZt7() Threaded Time: %gs\n", timer.Elapsed());
}

}  // namespace FPixelProc2
