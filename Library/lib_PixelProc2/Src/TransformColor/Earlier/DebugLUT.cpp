/*
 * Writes tone tables and tone curves to text files. One template opens the file, reports failure
 * and checks the result around a function that writes the contents. A second one builds the
 * numbered rows of a table on top of it, so the curve only brings its own heading and rows.
 */
#include "Library/lib_PixelProc2/Src/TransformColor/Earlier/DebugLUT.h"

#include <fstream>

#include "Library/lib_Util/Src/FDebug.h"

template <class Write>
static int Dump(const char* path, Write write) {
    std::ofstream file(path);
    if (!file) {
        FDebugPrintf("Failed to open tone LUT debugging file.\n");
        return 1;
    }
    write(file);
    // Errors such as a full disk may show only when the buffer is written, hence the flush.
    return file.flush() ? 0 : 1;
}

template <class Value>
static int Dump(uint32_t size, const char* path, Value value) {
    return Dump(path, [&](std::ostream& file) {
        for (uint32_t i = 0; i < size; ++i) file << i << ',' << value(i) << '\n';
    });
}

int debugLUT(const FPixelProc2::FLUTTemplate<unsigned short, FColorUInt16>& table, const char* path) {
    return Dump(table.GetSize(), path, [&](uint32_t i) { return table[i]; });
}

int debugLUT(const FPixelProc2::FCLUTTemplate<unsigned short, FColorUInt16>& table, const char* path) {
    return Dump(table.GetSize(), path, [&](uint32_t i) { return table[i].r; });
}

int debugLUT(std::span<const ToneCurveEditor::Point> curve, const char* path) {
    return Dump(path, [&](std::ostream& file) {
        file << "x,y\n";
        for (const auto& point : curve) file << point.x << ',' << point.y << '\n';
    });
}
