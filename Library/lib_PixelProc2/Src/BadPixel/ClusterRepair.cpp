/*
 * Repairs listed clusters of bad pixels by handing the work to RepairClusters. EarlierLayer tells
 * it, at compile time, how to read this table and where to count from.
 */
#include "Library/lib_PixelProc2/Src/BadPixel/ClusterRepair.h"

#include "Library/lib_PixelProc2/Src/BadPixelZt7/ClusterSearch.h"

namespace FPixelProc2 {

template <class P>
struct EarlierLayer : ChromaLayer {
    using Pixel = P;
    using Record = FBadPixelCluster;
    static constexpr const char* kUnit = "Library/lib_PixelProc2/Src/BadPixel";
    static constexpr int kOrigin = 0;
    static constexpr int kRowBits = 0xFFFF;
    static constexpr int kFirst = 0;
    static constexpr bool kIsCut = false;
    // Only the lowest four bits matter: 5 answers 5, while 13 has bit 3 set and answers 0, no
    // channel.
    static uint32_t GetBadChannels(uint16_t entry) { return entry & 8 ? 0 : entry & 7; }
};

template <class Pixel>
void RepairBadPixelClusters(FPixmapTemplate<Pixel>& picture, std::span<const uint16_t> table, uint32_t clusterClass,
                            uint32_t margin) {
    RepairClusters<EarlierLayer<Pixel>>(picture, table, clusterClass, margin, nullptr, {});
}
// The template's body is not in the header, so callers can link only the types made here.
template void RepairBadPixelClusters(FPixmapTemplate<FPixelClass48SRGB>&, std::span<const uint16_t>, uint32_t,
                                     uint32_t);
template void RepairBadPixelClusters(FPixmapTemplate<FPixelClassFlt32RGB>&, std::span<const uint16_t>, uint32_t,
                                     uint32_t);

}  // namespace FPixelProc2
