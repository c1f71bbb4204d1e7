/*
 * Repairs listed clusters in the chroma picture and in the blue plane with one shared search. Both
 * entry points pass their pixels to RepairClusters along with a layer type, which tells the search
 * how to read table entries and how large the compared patches are. The matrix helpers copy
 * between 5 x 5 arrays, and the search runs numbered pixels through them to learn where a turn
 * puts them. Source and target must not overlap, or values would be overwritten before they are
 * read.
 */
#include "Library/lib_PixelProc2/Src/BadPixelZt7/ClusterRepair.h"

#include "Library/lib_PixelProc2/Src/BadPixelZt7/ClusterSearch.h"
#include "Library/lib_Threading/Src/FHiResTimer.h"
#include "Library/lib_Util/Src/FDebug.h"

// The first source row becomes the last column: in a 3 x 3 block, row 0, column 0 goes to row 0,
// column 2.
void RotateMat90Clock(float (*target)[5], const float (*source)[5], short rows, short cols) {
    for (int i = 0; i < rows; ++i)
        for (int j = 0; j < cols; ++j) target[j][cols - 1 - i] = source[i][j];
}

// Swaps row and column: row 0, column 2 goes to row 2, column 0. A FlipMatUpDown afterwards makes
// it a quarter turn.
void RotateMat90AClock(float (*target)[5], const float (*source)[5], short rows, short cols) {
    for (int i = 0; i < rows; ++i)
        for (int j = 0; j < cols; ++j) target[j][i] = source[i][j];
}

void FlipMatUpDown(float (*target)[5], const float (*source)[5], short rows, short cols) {
    for (int i = 0; i < rows; ++i)
        for (int j = 0; j < cols; ++j) target[rows - 1 - i][j] = source[i][j];
}

void FlipMatLeftRight(float (*target)[5], const float (*source)[5], short rows, short cols) {
    for (int i = 0; i < rows; ++i)
        for (int j = 0; j < cols; ++j) target[i][cols - 1 - j] = source[i][j];
}

namespace FPixelProc2 {

namespace {

struct BlueLayer {
    using Pixel = FPixelClassFlt32Mono;
    using Record = FBadPixelClusterLumaZt7;
    static constexpr int kChannels = 1;
    static constexpr int kSize = 5;
    static constexpr const char* kUnit = ChromaLayer::kUnit;
    static constexpr int kOrigin = 0;
    static constexpr int kRowBits = 0x7FFF;
    static constexpr int kFirst = 6;
    static constexpr int kEdge = 6;
    // A readout shift of 10 moves a cluster by 20 here, as in DefectSelection::Place for luma
    // records.
    static constexpr int kScale = 2;
    static constexpr bool kIsCut = true;
    // The low byte is the column: 0x0201 lies one column right of the anchor and two rows below
    // it.
    static FPoint GetOffset(uint16_t entry) { return {entry & 0xFF, entry >> 8}; }
    static uint32_t GetBadChannels(uint16_t) { return 1; }
    static void Turn(float (*target)[5], const float (*source)[5]) { RotateMat90AClock(target, source, kSize, kSize); }
};

}  // namespace

void RepairBadPixelClustersZt7(FPixmapTemplate<FPixelClassFlt32RGB>& picture, std::span<const uint16_t> table,
                               uint32_t clusterClass, uint32_t margin, const FPixmapTemplate<FPixelClass8Mono>* marks,
                               const Readout& readout) {
    FHiResTimer timer;
    timer.Start();
    RepairClusters<ChromaLayer>(picture, table, clusterClass, margin, marks, readout);
    FDebugPrintf("RepairBadPixelClustersZt7() Time: %gs\n", timer.Elapsed());
}

void RepairBadPixelClustersBlueZt7(FPixmapTemplate<FPixelClassFlt32Mono>& plane, std::span<const uint16_t> table,
                                   uint32_t clusterClass, uint32_t margin, const Readout& readout) {
    RepairClusters<BlueLayer>(plane, table, clusterClass, margin, nullptr, readout);
}

}  // namespace FPixelProc2
