/*
 * Writes a tone table as comma-separated rows through one template, which both public overloads
 * call with a function that gives the number to print for an index.
 */
#include "Library/lib_PixelProc2/Src/TransformColor/DebugLUT.h"

#include <fstream>

#include "Library/lib_Util/Src/FDebug.h"

template <class Value>
static int Dump(uint32_t size, const char* path, Value value) {
    std::ofstream file(path);
    if (!file) {
        FDebugPrintf("Failed to open tone LUT debugging file.\n");
        return 1;
    }
    for (uint32_t i = 0; i < size; ++i) file << i << ',' << value(i) << '\n';
    // Flushing here brings out write errors that would otherwise stay hidden until the file
    // closes.
    return file.flush() ? 0 : 1;
}

int debugLUT(const FPixelProc2::FLUTTemplate<unsigned short, FColorUInt16>& table, const char* path) {
    return Dump(table.GetSize(), path, [&](uint32_t i) { return table[i]; });
}

int debugLUT(const FPixelProc2::FCLUTTemplate<unsigned short, FColorUInt16>& table, const char* path) {
    return Dump(table.GetSize(), path, [&](uint32_t i) { return table[i].r; });
}
