#pragma once

#include <cstdint>
#include <memory>
#include <span>

#include "Library/lib_PixelProc2/Src/Color/FColor.h"
#include "Library/lib_PixelProc2/Src/Work/Lanes.h"
#include "Library/lib_PixelProc2/Src/Work/Rounding.h"
#include "Library/lib_Strings/Src/FUnicodeStr.h"

// A curve through a few control points, tabulated once and then read per pixel at the nearest entry.
class PixAdaptLUT {
public:
    // At least two points whose indices ascend from 0 to `size`. The curve reaches the last value in its last entry.
    PixAdaptLUT(const double* values, const int32_t* indices, int32_t count, int32_t size);

    bool IsAvailable() const { return m_pTable != nullptr; }  // false when memory was short: then don't read
    std::span<const float> Entries() const { return {m_pTable.get(), static_cast<size_t>(m_iSize)}; }
    float At(float x) const { return m_pTable[NearestEntry(x, m_iSize - 1)]; }
    Float8 At(Float8 x) const {
        Float8 last = AllFloat8(static_cast<float>(m_iSize - 1));
        return Gather8(m_pTable.get(), ToInt8(RoundHalfUp8(Min8(Max8(x, Float8{}), last))));
    }
    float At(const FColorFloat32& color) const { return At((color.r + color.g + color.b) * 0.33f); }
    void DumpLUT(const FUnicodeStr& path) const;  // the entries as raw floats, for debugging

private:
    std::unique_ptr<float[]> m_pTable;
    int32_t m_iSize;
};

// Where curves by brightness have their points.
constexpr int32_t kLevelSteps[15] = {0, 2, 4, 8, 16, 32, 64, 128, 256, 512, 1024, 2048, 4096, 8192, 16384};
