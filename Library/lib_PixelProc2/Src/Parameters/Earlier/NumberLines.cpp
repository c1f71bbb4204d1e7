/*
 * Reads one line per call and parses a number from it. The result is true for a line that doesn't
 * start with '%', even if it holds no number and `value` stays as it was.
 */
#include "Library/lib_PixelProc2/Src/Parameters/Earlier/NumberLines.h"

#include <cstdio>

#include "Library/lib_FileIO/Src/FFileInput.h"

// False for comments.
static bool ReadValueLine(FFileInput* file, FString& line) {
    if (!file) return false;
    line = file->ReadLine();
    return *static_cast<const char*>(line) != '%';
}

bool GetLineFloat(FFileInput* file, double& value) {
    FString line;
    if (!ReadValueLine(file, line)) return false;
    // Parsed in single precision, although the result is a double.
    float number;
    if (std::sscanf(line, "%f", &number) == 1) value = number;
    return true;
}

bool GetLineInt(FFileInput* file, unsigned int& value) {
    FString line;
    if (!ReadValueLine(file, line)) return false;
    std::sscanf(line, "%u", &value);
    return true;
}
