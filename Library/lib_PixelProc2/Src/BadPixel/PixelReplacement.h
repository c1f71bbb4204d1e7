#pragma once

#include <bit>
#include <cstdint>
#include <span>

#include "Library/lib_PixelProc2/Src/BadPixelZt7/DefectTables.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"

namespace FPixelProc2 {

// A defect of earlier cameras: a channel code outside 1 to 7 names nothing.
struct FBadPixelZt6 : FBadPixelZt7 {
    uint32_t ChannelCode() const { return flags >> 12; }
};

// Rebuilds listed defects from their usable neighbours, in place and in the order of the list: bad channels keep the
// neighbours' distance from the good ones. In a float picture the extreme neighbours don't count, if there are more
// than two. No stage needs it: it serves earlier cameras.
template <class Pixel>  // 48SRGB, Flt32RGB
void ReplaceBadPixelsZt6(FPixmapTemplate<Pixel>& picture, std::span<const FBadPixelZt6> defects,
                         const DefectSelection& selection);

}  // namespace FPixelProc2

// The number of bits that are set, for other callers.
constexpr uint32_t bitcount(uint32_t value) { return static_cast<uint32_t>(std::popcount(value)); }
