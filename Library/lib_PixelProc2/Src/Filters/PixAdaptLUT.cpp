/*
 * Fills a table by straight lines between control points, walking the segments once in ascending
 * order, and can dump it to a file.
 */
#include "Library/lib_PixelProc2/Src/Filters/PixAdaptLUT.h"

#include <cstdio>
#include <new>

#include "Library/lib_Util/Src/FDebug.h"

PixAdaptLUT::PixAdaptLUT(const double* values, const int32_t* indices, int32_t count, int32_t size)
    : m_pTable(new (std::nothrow) float[size]()), m_iSize(size) {
    if (!m_pTable) return;
    int32_t filled = 0;
    for (int32_t k = 0; k + 1 < count; ++k) {
        // A segment without entries of its own is skipped, so run is not 0 below.
        if (filled >= indices[k + 1]) continue;
        auto start = static_cast<float>(values[k]);
        auto rise = static_cast<float>(values[k + 1] - values[k]);
        auto run = static_cast<float>(indices[k + 1] - indices[k]);
        for (; filled < indices[k + 1]; ++filled)
            m_pTable[filled] = static_cast<float>(filled - indices[k]) / run * rise + start;
    }
    // Values 1 and 2 at indices 0 and 4 give 1, 1.25, 1.5, 1.75; the last becomes 2.
    if (filled > 0) m_pTable[filled - 1] = static_cast<float>(values[count - 1]);
}

void PixAdaptLUT::DumpLUT(const FUnicodeStr& path) const {
    if (!IsAvailable()) return;
    std::FILE* file = std::fopen(path.GetASCIIString(), "wb");
    size_t written = file ? std::fwrite(m_pTable.get(), sizeof(float), static_cast<size_t>(m_iSize), file) : 0;
    // Buffered data may fail to reach the file only on closing, so that counts too.
    bool closed = file && std::fclose(file) == 0;
    if (written != static_cast<size_t>(m_iSize) || !closed) FDebugPrintf("PixAdaptLUT: the table was not written\n");
}
