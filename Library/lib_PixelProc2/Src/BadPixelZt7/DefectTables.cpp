/*
 * Unpacks defect tables into flat records, repeating the row in each. Both overloads share
 * Convert, which appends and leaves earlier records alone.
 */
#include "Library/lib_PixelProc2/Src/BadPixelZt7/DefectTables.h"

#include "Library/lib_Threading/Src/FHiResTimer.h"
#include "Library/lib_Util/Src/FDebug.h"

template <class Record>
static uint32_t Convert(std::span<const uint16_t> table, std::vector<Record>& records, const char* layer) {
    FHiResTimer timer;
    timer.Start();
    size_t before = records.size(), at = 0;
    // Reading past the end gives 0, which closes both loops.
    auto next = [&] { return at < table.size() ? table[at++] : uint16_t{0}; };
    // The words 5, 10, 1, 12, 2, 0, 0 give (5, 10, 1) and (5, 12, 2). A last column without flags
    // is dropped.
    while (uint16_t row = next())
        for (uint16_t col; (col = next()) != 0 && at < table.size();) records.push_back({row, col, next()});
    FDebugPrintf("ConvertTableToZt6Format() - %s Time: %gs\n", layer, timer.Elapsed());
    return static_cast<uint32_t>(records.size() - before);
}

uint32_t ConvertTabletoZt6Format(std::span<const uint16_t> table, std::vector<FPixelProc2::FBadPixelZt7>& records) {
    return Convert(table, records, "chroma");
}

uint32_t ConvertTabletoZt6Format(std::span<const uint16_t> table, std::vector<FPixelProc2::FBadPixelLumaZt7>& records) {
    return Convert(table, records, "Luma");
}
