/*
 * Fills clusters of bad pixels by comparing their surroundings with those of good pixels nearby.
 * RepairClusters splits the table into records, checks each one of the wanted class and cuts out
 * an area around it. RepairCluster then builds a ClusterMap of that area, marks the bad channels,
 * has the candidates chosen and fills the pixels in order of their score. The order matters:
 * candidates must be found while the marks are complete, because Fill clears them and later fills
 * build on earlier ones. Results go to the picture and to the map's own copy of the samples.
 */
#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <cfloat>
#include <cstring>
#include <functional>
#include <vector>

#include "Library/lib_PixelProc2/Src/BadPixelZt7/ClusterRepair.h"
#include "Library/lib_PixelProc2/Src/Work/Lanes.h"
#include "Library/lib_Util/Src/FDebug.h"

// The search behind ClusterRepair.h, for any picture that has its table of clusters.

namespace FPixelProc2 {

// What the search must know of a picture and its table.
struct ChromaLayer {
    using Pixel = FPixelClassFlt32RGB;
    using Record = FBadPixelClusterZt7;
    static constexpr int kChannels = 3;
    static constexpr int kSize = 3;  // of the patches that are compared, in pixels a side
    static constexpr const char* kUnit = "Library/lib_PixelProc2/Src/BadPixelZt7";
    static constexpr int kOrigin = 1;  // of the positions in the table
    static constexpr int kRowBits = 0x7FFF;
    static constexpr int kFirst = 1;      // row and column where a cluster may begin
    static constexpr int kEdge = 1;       // and how far before the end
    static constexpr int kScale = 1;      // against the readout's shift
    static constexpr bool kIsCut = true;  // a smaller readout cuts clusters at its edge
    // Column in bits 4 to 9, row in the bits above: 0x0412 is column 1, row 1, and its low bits 2
    // mark the middle channel.
    static FPoint GetOffset(uint16_t entry) { return {entry >> 4 & 0x3F, entry >> 10}; }
    // Bit 2 stands for the first channel and bit 0 for the last. Low bits of 0, or bit 3 set, mark
    // the whole pixel.
    static uint32_t GetBadChannels(uint16_t entry) { return (entry & 0xF) == 0 || entry & 8 ? 7 : entry & 7; }
    static void Turn(float (*target)[5], const float (*source)[5]) {  // anticlockwise
        float mirrored[5][5];
        RotateMat90AClock(mirrored, source, kSize, kSize);
        FlipMatUpDown(target, mirrored, kSize, kSize);
    }
};

inline constexpr size_t kTurns = 6;

// For each way to turn a patch, which of its pixels, counted row by row, comes where.
template <class Layer>
auto GetTurnedPlaces() {
    constexpr int kSize = Layer::kSize;
    float upright[5][5], turned[kTurns][5][5];
    // Pixels are numbered in float because the matrix helpers take float; numbers up to 24 are
    // exact.
    for (int i = 0; i < kSize; ++i)
        for (int j = 0; j < kSize; ++j) turned[0][i][j] = upright[i][j] = static_cast<float>(i * kSize + j);
    RotateMat90Clock(turned[1], upright, kSize, kSize);
    Layer::Turn(turned[2], upright);
    FlipMatUpDown(turned[3], upright, kSize, kSize);
    FlipMatLeftRight(turned[4], upright, kSize, kSize);
    // Both flips together make a half turn.
    FlipMatUpDown(turned[5], turned[4], kSize, kSize);

    std::array<std::array<int, kSize * kSize>, kTurns> places;
    for (size_t turn = 0; turn < places.size(); ++turn)
        for (int k = 0; k < kSize * kSize; ++k)
            places[turn][static_cast<size_t>(k)] = static_cast<int>(turned[turn][k / kSize][k % kSize]);
    // For a 3 x 3 patch turned clockwise, places[1][2] is 0: the upper left pixel comes to the
    // upper right.
    return places;
}

// The part of a picture in which one cluster is repaired. Positions count from its corner.
template <class Layer>
class ClusterMap {
public:
    // Lines have a border cell on the left and 8 spare cells on the right, so that loads of eight
    // samples near the end of a row stay inside the line. The arrays start out as zeros, which the
    // border keeps where the area touches the picture's edge.
    ClusterMap(const FPixmapTemplate<typename Layer::Pixel>& picture, const FRect& area)
        : m_Picture(picture),
          m_Area(area),
          m_llLine(area.GetCols() + kBorder + 8),
          m_llPlane(m_llLine * (area.GetRows() + kBorder)),
          m_aSamples(static_cast<size_t>(m_llPlane * Layer::kChannels)),
          m_aBad(static_cast<size_t>(area.GetCols() * area.GetRows())) {
        for (int y = area.GetTop() > 0 ? -kBorder : 0; y < area.GetRows(); ++y)
            for (int x = area.GetLeft() > 0 ? -kBorder : 0; x < area.GetCols(); ++x)
                for (int c = 0; c < Layer::kChannels; ++c) *Sample(x, y, c) = InPicture(x, y)[c];
    }

    bool Has(int x, int y) const { return x >= 0 && x < m_Area.GetCols() && y >= 0 && y < m_Area.GetRows(); }
    void MarkBad(int x, int y, uint32_t channels) { m_aBad[Index(x, y)] |= static_cast<uint8_t>(channels); }
    uint32_t GetBad(int x, int y) const { return m_aBad[Index(x, y)]; }

    // How many samples of the 5 x 5 pixels around are good; 0 close to the upper and the left edge.
    int GetScore(int x, int y) const {
        // Positions beyond the right and lower edges add nothing, so pixels there score lower too.
        // The highest score is 75 with three channels and 25 with one.
        if (x < 2 || y < 2) return 0;
        int score = 0;
        for (int row = y - 2; row <= y + 2; ++row)
            for (int col = x - 2; col <= x + 2; ++col)
                if (Has(col, row)) score += Layer::kChannels - std::popcount(GetBad(col, row));
        return score;
    }

    // Chooses the pixels that a bad one may be compared with: those among good ones. Before anything is filled.
    void FindCandidates() {
        // Stays as it is while pixels are filled, so a filled pixel does not become a candidate
        // itself. The loops begin where a patch still lies inside the picture, and end two short
        // of the map, as far as the larger patch reaches.
        m_aCandidates.resize(static_cast<size_t>(m_llPlane));
        for (int y = std::max(1, kReach - m_Area.GetTop()); y < m_Area.GetRows() - 2; ++y)
            for (int x = std::max(1, kReach - m_Area.GetLeft()); x < m_Area.GetCols() - 2; ++x) {
                // One bad channel in the nine pixels rules the candidate out.
                uint32_t bad = 0;
                for (int k = 0; k < 9; ++k) bad |= GetBad(x - 1 + k % 3, y - 1 + k / 3);
                m_aCandidates[static_cast<size_t>(y * m_llLine + x)] = bad == 0;
            }
    }

    void Fill(int x, int y) {
        // A patch here would leave the map, so the pixel keeps its value and its mark.
        if (x < kReach || x >= m_Area.GetCols() - kReach || y < kReach || y >= m_Area.GetRows() - kReach) return;
        const Patches patches = GetPatches(x, y);
        // With no good sample around, the distances are 0 and the first candidate in row order
        // wins.
        float best = FLT_MAX;
        const float* match = nullptr;
        for (int row = 1; row < m_Area.GetRows() - 2; ++row) {
            for (int col = 1; col < m_Area.GetCols() - 2; col += 8) {
                uint64_t candidates;
                // Eight flags are read as one number, so that stretches without candidates are
                // skipped at once. Byte i belongs to lane i.
                std::memcpy(&candidates, &m_aCandidates[static_cast<size_t>(row * m_llLine + col)], 8);
                if (candidates == 0) continue;
                const float* at = Sample(col, row, 0);
                Float8 distance = patches.GetDistance(at);
                // Most of the cost is in the distances; the lanes are looked at one by one when at
                // least one beats the best so far.
                if (!Any8(distance < best)) continue;
                for (int i = 0; i < 8; ++i) {
                    // The strict comparison keeps the earlier of two equal matches, and written
                    // this way it also rejects a distance that is not a number.
                    if (!(distance[i] < best) || (candidates >> 8 * i & 1) == 0) continue;
                    best = distance[i];
                    match = at + i;
                }
            }
        }
        // Channels are taken from the same match, so good ones of a bad pixel are replaced as
        // well. Without a match the pixel becomes 0.
        for (int c = 0; c < Layer::kChannels; ++c)
            *Sample(x, y, c) = InPicture(x, y)[c] =
                static_cast<typename Layer::Pixel::Sample>(match ? match[c * m_llPlane] : 0);
        // From here on the pixel counts as good, and patches of its neighbours include its new
        // value.
        m_aBad[Index(x, y)] = 0;
    }

private:
    static constexpr int kReach = Layer::kSize / 2;
    static constexpr int kBorder = 1;  // as far as patches reach beyond the map
    static constexpr int kTaps = Layer::kSize * Layer::kSize * Layer::kChannels;

    // The good samples around a bad pixel, turned in each way.
    struct Patches {
        struct Tap {
            ptrdiff_t offset;  // from a candidate to the sample that lies where this one does
            float value;
        };
        // By sample first, then by turn, the order in which GetDistance reads them.
        std::array<std::array<Tap, kTurns>, kTaps> taps;
        size_t count = 0;

        // How unlike the surroundings of eight candidates are, turned so that they fit best.
        Float8 GetDistance(const float* candidates) const {
            // Sums of absolute differences, one for each turn. They need no division by the count,
            // as it is the same for the candidates compared.
            std::array<Float8, kTurns> sums{};
            for (size_t i = 0; i < count; ++i) {
                for (size_t turn = 0; turn < kTurns; ++turn) {
                    const Tap& tap = taps[i][turn];
                    Float8 difference = LoadFloat8(candidates + tap.offset) - tap.value;
                    sums[turn] += Max8(difference, -difference);
                }
            }
            Float8 least = sums[0];
            for (Float8 sum : sums) least = Min8(least, sum);
            return least;
        }
    };

    Patches GetPatches(int x, int y) {
        static const auto places = GetTurnedPlaces<Layer>();
        Patches patches;
        for (size_t turn = 0; turn < kTurns; ++turn) {
            // Each turn visits the same pixels in another order and leaves out the same bad
            // samples, so the count ends up equal and the sums can be compared.
            patches.count = 0;
            for (int k = 0; k < Layer::kSize * Layer::kSize; ++k) {
                int from = places[turn][static_cast<size_t>(k)];
                int col = x - kReach + from % Layer::kSize, row = y - kReach + from / Layer::kSize;
                for (int c = 0; c < Layer::kChannels; ++c) {
                    // Channel 0 has the highest bit, as in GetBadChannels.
                    if (GetBad(col, row) >> (Layer::kChannels - 1 - c) & 1) continue;
                    ptrdiff_t offset = (k / Layer::kSize - kReach) * m_llLine + k % Layer::kSize - kReach;
                    // The value comes from the unturned place around the bad pixel, the offset
                    // from the turned one. Clockwise in a 3 x 3 patch, the upper left value is
                    // compared with the sample at offset 1 - m_llLine.
                    patches.taps[patches.count++][turn] = {offset + c * m_llPlane, *Sample(col, row, c)};
                }
            }
        }
        return patches;
    }

    size_t Index(int x, int y) const { return size_t{1} * y * m_Area.GetCols() + x; }
    float* Sample(int x, int y, int c) {
        // Takes x and y from -1, the border. m_aBad and m_aCandidates have no such border.
        return &m_aSamples[static_cast<size_t>(c * m_llPlane + (y + kBorder) * m_llLine + x + kBorder)];
    }
    typename Layer::Pixel::Sample* InPicture(int x, int y) const {
        return reinterpret_cast<typename Layer::Pixel::Sample*>(
            m_Picture.PixelAt(m_Area.GetLeft() + x, m_Area.GetTop() + y));
    }

    const FPixmapTemplate<typename Layer::Pixel>& m_Picture;
    FRect m_Area;
    ptrdiff_t m_llLine, m_llPlane;
    std::vector<float> m_aSamples;       // a plane for each channel
    std::vector<uint8_t> m_aBad;         // a bit for each channel
    std::vector<uint8_t> m_aCandidates;  // 0 or 1, in lines like the samples
};

template <class Layer>
void RepairCluster(const FPixmapTemplate<typename Layer::Pixel>& picture, const typename Layer::Record& cluster,
                   FPoint anchor, const FRect& area, const FPixmapTemplate<FPixelClass8Mono>* marks) {
    ClusterMap<Layer> map(picture, area);
    const int left = anchor.GetX() - area.GetLeft(), top = anchor.GetY() - area.GetTop();
    size_t uiNumBadPix = 0;
    for (uint16_t entry : std::span(cluster.Pixels(), cluster.count)) {
        FPoint offset = Layer::GetOffset(entry);
        int x = left + offset.GetX(), y = top + offset.GetY();
        // Cut pixels are left out of the count too, or the check below would fail.
        if (Layer::kIsCut && (x + area.GetLeft() >= picture.GetCols() || y + area.GetTop() >= picture.GetRows()))
            continue;
        ++uiNumBadPix;
        if (map.Has(x, y)) map.MarkBad(x, y, Layer::GetBadChannels(entry));
    }
    map.FindCandidates();

    struct Target {
        int score, x, y;
    };
    std::vector<Target> targets;
    // Searches the cluster's box and one pixel around it. A pixel listed twice is found once but
    // counted twice, and so fails the check.
    for (int y = top - 1; y <= top + static_cast<int>(cluster.Height()) + 1; ++y)
        for (int x = left - 1; x <= left + static_cast<int>(cluster.Width()) + 1; ++x)
            if (map.Has(x, y) && map.GetBad(x, y) != 0) targets.push_back({map.GetScore(x, y), x, y});
    const size_t bp = targets.size();
    F_ASSERT(Layer::kUnit, bp == uiNumBadPix);

    // Pixels with the most good samples around go first, so that the others can lean on their
    // results. Scores are not renewed in between, and equal ones stay in row order.
    std::ranges::stable_sort(targets, std::greater(), &Target::score);
    // A marked pixel keeps its bad channels, which therefore stay out of its neighbours' patches.
    for (auto [score, x, y] : targets)
        if (!marks || *marks->PixelAt(area.GetLeft() + x, area.GetTop() + y) == 0) map.Fill(x, y);
}

template <class Layer>
void RepairClusters(const FPixmapTemplate<typename Layer::Pixel>& picture, std::span<const uint16_t> table,
                    uint32_t clusterClass, uint32_t margin, const FPixmapTemplate<FPixelClass8Mono>* marks,
                    const Readout& readout) {
    constexpr int kLongestSide = 25, kLargestMap = 10000, kLeastMargin = 5;
    std::vector<const typename Layer::Record*> clusters;
    // Records differ in length and follow one another; sizes in bytes are halved to count table
    // words. One that runs past the end of the table stops the reading.
    while (table.size() >= sizeof(typename Layer::Record) / 2) {
        auto cluster = reinterpret_cast<const typename Layer::Record*>(table.data());
        if (cluster->Bytes() / 2 > table.size()) break;
        clusters.push_back(cluster);
        table = table.subspan(cluster->Bytes() / 2);
    }

    for (size_t i = 0; i < clusters.size(); ++i) {
        const typename Layer::Record& cluster = *clusters[i];
        if (cluster.Class() != clusterClass) continue;
        // A chroma column of 101 with a shift of 10 gives 101 - 1 - 10 = 90; a blue one of 200
        // gives 200 - 20 = 180.
        const FPoint anchor(cluster.col - Layer::kOrigin - Layer::kScale * readout.colShift,
                            (cluster.row & Layer::kRowBits) - Layer::kOrigin - Layer::kScale * readout.rowShift);
        const int x = anchor.GetX(), y = anchor.GetY();
        FDebugPrintf("BAD CLUSTER AT Row %d Col %d\n", y, x);
        if (x < Layer::kFirst || x > picture.GetCols() - Layer::kEdge || y < Layer::kFirst ||
            y > picture.GetRows() - Layer::kEdge) {
            // The table lists the full frame: others of its clusters may lie in a smaller readout.
            if (readout.rowShift != 0 || readout.colShift != 0) continue;
            // In an unshifted readout such a position ends the whole pass; clusters before it stay
            // repaired.
            return;
        }
        const int width = static_cast<int>(cluster.Width()), height = static_cast<int>(cluster.Height());
        if (width > kLongestSide || height > kLongestSide) return;
        // A listed margin of 12 and a limit of 8 give 8, but a limit of 3 still gives 5.
        const int reach = std::max(kLeastMargin, static_cast<int>(std::min<uint32_t>(cluster.margin, margin)));
        const FRect area(std::max(0, x - reach), std::max(0, y - reach),
                         std::min(picture.GetCols(), x + width + reach + 1),
                         std::min(picture.GetRows(), y + height + reach + 1));
        const int mapSize = area.GetCols() * area.GetRows();
        FDebugPrintf("Badcluster #%d - row = %d; col = %d; wid = %d; ht = %d; mapSize = %d\n",
                     static_cast<int>(clusters.size() - i), y, x, width, height, mapSize);
        // A cluster 25 wide and high with a reach of 37 makes 100 x 100 pixels and just passes. A
        // larger map ends the pass, not just this cluster.
        if (mapSize > kLargestMap) return;
        RepairCluster<Layer>(picture, cluster, anchor, area, marks);
    }
}

}  // namespace FPixelProc2
