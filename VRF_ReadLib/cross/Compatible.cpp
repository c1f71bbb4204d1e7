/*
 * Finds the plug-in's folder and parses decimal numbers independently of the process locale.
 */
#include "VRF_ReadLib/cross/Compatible.h"

#include <locale.h>

#include <cerrno>
#include <cmath>
#include <cstdlib>

#include "Library/lib_FileIO/Src/OwnFolder.h"

std::string getCurrentDirA() { return OwnFolder(); }

bool floatParse(std::string text, float& value) {
    static const locale_t plain = newlocale(LC_ALL_MASK, "C", nullptr);
    if (size_t comma = text.find(','); comma != text.npos) text[comma] = '.';
    char* end;
    errno = 0;
    value = strtof_l(text.c_str(), &end, plain);
    // ERANGE refuses numbers too large or too small for a float, isfinite a literal "inf" or
    // "nan".
    const bool parsed = end != text.c_str() && errno != ERANGE && std::isfinite(value);
    if (!parsed) value = 0;
    return parsed;
}
