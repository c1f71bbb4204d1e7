#include "VRF_ReadLib/cross/Compatible.h"

#include <dlfcn.h>
#include <locale.h>

#include <cerrno>
#include <cmath>
#include <cstdlib>
#include <filesystem>

std::string getCurrentDirA() {
    Dl_info own;
    std::error_code error;
    if (!dladdr(reinterpret_cast<void*>(&getCurrentDirA), &own)) return {};
    return std::filesystem::absolute(own.dli_fname, error).replace_filename("");
}

bool floatParse(std::string text, float& value) {
    static const locale_t plain = newlocale(LC_ALL_MASK, "C", nullptr);
    if (size_t comma = text.find(','); comma != text.npos) text[comma] = '.';
    char* end;
    errno = 0;
    value = strtof_l(text.c_str(), &end, plain);
    const bool parsed = end != text.c_str() && errno != ERANGE && std::isfinite(value);
    if (!parsed) value = 0;
    return parsed;
}
